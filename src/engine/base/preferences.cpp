#include "engine/base/preferences.h"

#include <cerrno>
#include <cmath>
#include <cstring>

#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/log.h"

namespace engine {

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
            for (auto& [key, value] : json["int"].Members()) values[key] = int32_t(value.Int());
            for (auto& [key, value] : json["float"].Members())
                values[key] = value.IsNumber() ? value.Float() : std::strtof(value.Text().c_str(), nullptr);
            for (auto& [key, value] : json["text"].Members()) values[key] = value.Text();
            for (auto& [key, value] : json["bytes"].Members())
                values[key] = Base64Decode(value.Text()).value_or(std::string());
            return;
        } catch (const JsonError& e) {
            fault = e.what();
        }
    } else {
        fault = Print("{}: {}", file, std::strerror(errno));
    }
    values.clear();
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
            bool clean = Encode(Decode(text)) == text;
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
    static Preferences* preferences = new Preferences;   // outlives the other statics
    return *preferences;
}
}  // namespace engine
