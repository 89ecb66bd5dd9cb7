#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <variant>

/// Small settings that outlive the program: numbers and texts by name, in one readable file.
/// Threads: any. Errors: a file that can't be read or written gives one warning; the values stay usable in memory.
/// Example:
///     ThePreferences().Open(TheFolders().data + "/preferences.json");
///     int quality = ThePreferences().Int("quality", 2);
///     ThePreferences().Set("quality", 1);
namespace engine {

class Preferences {
public:
    /// How keys begin that belong to the engine: the game has all others.
    static constexpr std::string_view ownKeys = "engine:";

    /// Reads the file, if there is one, in place of the values held so far. A file that is no JSON is kept beside it
    /// under ".damaged", and the store starts empty. Before the first call values live in memory only.
    void Open(std::string file);

    /// A key that is missing, or was set as another kind, gives the fallback.
    int32_t Int(std::string_view key, int32_t fallback = 0) const { return Get<int32_t>(key, fallback); }
    float Float(std::string_view key, float fallback = 0) const { return Get<float>(key, fallback); }
    std::string Text(std::string_view key, std::string_view fallback = {}) const {
        return Get<std::string>(key, std::string(fallback));
    }

    void Set(std::string_view key, int32_t value) { Put(key, value); }
    void Set(std::string_view key, float value) { Put(key, value); }
    void Set(std::string_view key, std::string_view value) { Put(key, std::string(value)); }
    void Set(std::string_view key, const char* value) { Put(key, std::string(value)); }

    bool Has(std::string_view key) const;
    void Delete(std::string_view key);
    void DeleteAll();

    /// Writes what changed, at once and lastingly. True when the file holds all values.
    bool Save();
    /// The same for the end of each frame: fast, nothing when nothing changed, and no second try before the next
    /// change.
    void SaveChanges();

private:
    using Value = std::variant<int32_t, float, std::string>;
    template <class T>
    T Get(std::string_view key, T fallback) const {
        std::lock_guard guard(lock_);
        auto found = values_.find(key);
        if (found == values_.end()) return fallback;
        auto* value = std::get_if<T>(&found->second);
        return value ? *value : fallback;
    }
    void Put(std::string_view key, Value value);
    bool Write(bool flush);

    mutable std::mutex lock_;
    std::map<std::string, Value, std::less<>> values_;
    std::string file_;
    bool changed_ = false;  // since the last try to write
    bool unsaved_ = false;  // the file lags behind, or was never flushed
    bool warned_ = false;
};

/// The program's own store.
Preferences& ThePreferences();
}  // namespace engine
