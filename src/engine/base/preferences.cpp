/*
 * Keeps small named values in a map under one lock and mirrors them to a JSON file. Open replaces
 * the map by what the file holds; Put and the deletions alter only memory and raise two flags;
 * Save and SaveChanges hand over to Write, which builds the whole file anew. changed_ asks for the
 * next quick write, while unsaved_ lasts until a flushed one succeeds. Write takes no lock itself:
 * its callers hold lock_, and one thread can't lock a std::mutex twice.
 */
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
    // The cast must give the number back, or it doesn't fit: 3000000000 would become -1294967296
    // and is refused.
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
    std::lock_guard guard(lock_);
    file_ = std::move(newFile);
    values_.clear();
    changed_ = unsaved_ = warned_ = false;
    if (!FileExists(file_)) return;
    std::string fault;
    if (auto text = ReadFile(file_)) {
        try {
            Json json = Json::Parse(*text, file_);
            if (!json.IsObject()) throw JsonError(file_ + ":1:1: no preferences");
            std::vector<std::string> unread;
            for (auto& [section, entries] : json.Members()) {
                if (!entries.IsObject()) unread.push_back(Print("{} in line {}", section, entries.line));
                for (auto& [key, written] : entries.Members()) {
                    // An entry that doesn't fit costs only itself; a key found in two sections
                    // keeps the value read last.
                    if (auto value = PreferenceFrom(section, written))
                        values_[key] = std::move(*value);
                    else
                        unread.push_back(Print("{}.{} in line {}", section, key, written.line));
                }
            }
            if (!unread.empty())
                Warn("{}: can't be read and are left out: {}; they begin anew", file_, Join(unread, ", "));
            return;
        } catch (const JsonError& e) {
            fault = e.what();
        }
    } else {
        fault = Print("{}: {}", file_, std::strerror(errno));
    }
    // Out of the way first: the next Write puts a whole new file at file_, and the old content
    // would be gone.
    MoveFile(file_, file_ + ".damaged");
    Warn("{}; the preferences start empty, the old file is kept as {}.damaged", fault, file_);
}

bool Preferences::Has(std::string_view key) const {
    std::lock_guard guard(lock_);
    return values_.find(key) != values_.end();
}

void Preferences::Put(std::string_view key, Value value) {
    std::lock_guard guard(lock_);
    auto [place, isNew] = values_.try_emplace(std::string(key), value);
    // Setting an equal value again raises no flag and so causes no write. Variants of different
    // kinds are unequal: 1 over 1.0 counts as a change.
    if (!isNew && place->second == value) return;
    place->second = std::move(value);
    changed_ = unsaved_ = true;
}

void Preferences::Delete(std::string_view key) {
    std::lock_guard guard(lock_);
    auto found = values_.find(key);
    if (found == values_.end()) return;
    values_.erase(found);
    changed_ = unsaved_ = true;
}

void Preferences::DeleteAll() {
    std::lock_guard guard(lock_);
    if (values_.empty()) return;
    values_.clear();
    changed_ = unsaved_ = true;
}

bool Preferences::Save() {
    std::lock_guard guard(lock_);
    return !unsaved_ || Write(true);
}

void Preferences::SaveChanges() {
    std::lock_guard guard(lock_);
    if (changed_) Write(false);
}

bool Preferences::Write(bool flush) {
    // Cleared before the attempt, so that SaveChanges doesn't repeat a failing write each frame;
    // unsaved_ stays set, and Save tries again.
    changed_ = false;
    if (file_.empty()) return false;
    Json json = Json::Object();
    // All sections exist before the loop, even those that stay empty, as the loop writes through
    // what Find gives it.
    for (auto section : {"int", "float", "text", "bytes"}) json.Set(section, Json::Object());
    for (auto& [key, value] : values_) {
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
    if (!WriteFile(file_, json.Pretty(), flush)) {
        if (!warned_) Warn("{}: {}; the preferences are not saved", file_, std::strerror(errno));
        warned_ = true;
        return false;
    }
    warned_ = false;
    // After an unflushed write the flag stays, so a later Save writes once more, with the flush,
    // even if no value changed.
    if (flush) unsaved_ = false;
    return true;
}

Preferences& ThePreferences() {
    static Preferences* preferences = new Preferences;  // outlives the other statics
    return *preferences;
}
}  // namespace engine
