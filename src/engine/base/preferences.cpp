#include "engine/base/preferences.h"

#include <cerrno>
#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/log.h"

namespace engine {

/// A preference as its section of the file holds it; none when it doesn't fit there.
static std::optional<std::variant<int32_t, float, std::string>> PreferenceFrom(std::string_view section,
                                                                               const Json& written) {
    if (section == "int" && written.IsInteger() && written.Int() == int32_t(written.Int()))
        return int32_t(written.Int());
    if (section == "float" && written.IsNumber()) return written.Float();
    if (float number; section == "float" && written.IsText() && Parse(written.Text(), number))
        return number;  // infinite or none
    if (section == "text" && written.IsText()) return written.Text();
    if (section == "bytes" && written.IsText())
        if (auto bytes = Base64Decode(written.Text())) return std::move(*bytes);
    return {};
}

// The file has one section for each kind, so that 1 and 1.0 stay apart. Texts that are no UTF-8, which scripts can
// store, go into "bytes" as Base64.
void Preferences::Open(std::string newFile) {
    std::lock_guard guard(lock);
    file = std::move(newFile);
    values.clear();
    changed = unsaved = warned = false;
    if (!FileExists(file)) return;
    std::string fault;
    if (auto text = ReadFile(file)) {
        try {
            Json json = Json::Parse(*text, file);
            if (!json.IsObject()) throw JsonError(file + ":1:1: no preferences");
            std::vector<std::string> unread;
            for (auto& [section, entries] : json.Members()) {
                if (!entries.IsObject()) unread.push_back(Print("{} in line {}", section, entries.line));
                for (auto& [key, written] : entries.Members()) {
                    if (auto value = PreferenceFrom(section, written))
                        values[key] = std::move(*value);
                    else
                        unread.push_back(Print("{}.{} in line {}", section, key, written.line));
                }
            }
            if (!unread.empty())
                Warn("{}: can't be read and are left out: {}; they begin anew", file, Join(unread, ", "));
            return;
        } catch (const JsonError& e) {
            fault = e.what();
        }
    } else {
        fault = Print("{}: {}", file, std::strerror(errno));
    }
    MoveFile(file, file + ".damaged");
    Warn("{}; the preferences start empty, the old file is kept as {}.damaged", fault, file);
}

bool Preferences::Has(std::string_view key) const {
    std::lock_guard guard(lock);
    return values.find(key) != values.end();
}

void Preferences::Put(std::string_view key, Value value) {
    std::lock_guard guard(lock);
    auto [place, isNew] = values.try_emplace(std::string(key), value);
    if (!isNew && place->second == value) return;
    place->second = std::move(value);
    changed = unsaved = true;
}

void Preferences::Delete(std::string_view key) {
    std::lock_guard guard(lock);
    auto found = values.find(key);
    if (found == values.end()) return;
    values.erase(found);
    changed = unsaved = true;
}

void Preferences::DeleteAll() {
    std::lock_guard guard(lock);
    if (values.empty()) return;
    values.clear();
    changed = unsaved = true;
}

bool Preferences::Save() {
    std::lock_guard guard(lock);
    return !unsaved || Write(true);
}

void Preferences::SaveChanges() {
    std::lock_guard guard(lock);
    if (changed) Write(false);
}

bool Preferences::Write(bool flush) {
    changed = false;
    if (file.empty()) return false;
    Json json = Json::Object();
    for (auto section : {"int", "float", "text", "bytes"}) json.Set(section, Json::Object());
    for (auto& [key, value] : values) {
        if (auto* number = std::get_if<int32_t>(&value)) {
            json.Find("int")->Set(key, *number);
        } else if (auto* fraction = std::get_if<float>(&value)) {
            json.Find("float")->Set(key, std::isfinite(*fraction) ? Json(*fraction) : Json(Print("{}", *fraction)));
        } else {
            auto& text = std::get<std::string>(value);
            bool clean = IsUtf8(text);
            json.Find(clean ? "text" : "bytes")->Set(key, clean ? text : Base64Encode(text));
        }
    }
    if (!WriteFile(file, json.Pretty(), flush)) {
        if (!warned) Warn("{}: {}; the preferences are not saved", file, std::strerror(errno));
        warned = true;
        return false;
    }
    warned = false;
    if (flush) unsaved = false;
    return true;
}

Preferences& ThePreferences() {
    static Preferences* preferences = new Preferences;  // outlives the other statics
    return *preferences;
}
}  // namespace engine
