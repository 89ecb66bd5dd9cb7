#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "core/utility/parse_util.h"
#include "engine/base/preferences.h"

/// Typed access to the program's preferences. Booleans are kept as 1 and 0, objects as XML texts.
/// Threads: main thread. Errors: those of ParseUtil; a failed SetObject stores nothing. Keys of the engine's own are
/// refused.
/// Example: PrefsUtil::SetBool("isFirstEnter", false);
namespace ZQ::Utility {

class PrefsUtil {
public:
    static void SetInt(std::string_view key, int32_t value) { engine::ThePreferences().Set(OfGame(key), value); }
    static void SetBool(std::string_view key, bool value) { SetInt(key, value); }
    static void SetFloat(std::string_view key, float value) { engine::ThePreferences().Set(OfGame(key), value); }
    static void SetString(std::string_view key, std::string_view value) {
        engine::ThePreferences().Set(OfGame(key), value);
    }
    template <class T>
    static void SetObject(std::string_view key, const T& value) {
        SetString(key, ParseUtil::ToXML(value));
    }

    static int32_t GetInt(std::string_view key, int32_t defaultValue = 0) {
        return engine::ThePreferences().Int(key, defaultValue);
    }
    /// True for exactly 1.
    static bool GetBool(std::string_view key, bool defaultValue = false) { return GetInt(key, defaultValue) == 1; }
    static float GetFloat(std::string_view key, float defaultValue = 0) {
        return engine::ThePreferences().Float(key, defaultValue);
    }
    static std::string GetString(std::string_view key, std::string_view defaultValue = {}) {
        return engine::ThePreferences().Text(key, defaultValue);
    }
    template <class T>
    static T GetObject(std::string_view key, const T& defaultValue = T()) {
        const std::string text = GetString(key);
        return text.empty() ? defaultValue : ParseUtil::LoadFromXML<T>(text);
    }

private:
    static std::string_view OfGame(std::string_view key) {
        constexpr auto own = engine::Preferences::ownKeys;
        if (key.starts_with(own))
            throw engine::ScriptError(engine::Print("keys with \"{}\" belong to the engine", own));
        return key;
    }
};

}  // namespace ZQ::Utility
