/*
 * Keeps one settings object for the whole process. Get creates it with defaults at first use and
 * replaces it with what Read makes of the file; a file that is missing or can't be parsed leaves
 * the defaults. Set fills the same object, and after it Get no longer reads the file.
 */
#include "core/utility/settings.h"

#include <algorithm>
#include <optional>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace ZQ::Utility {

namespace {
/// Zero first, then the others: digits, letters, and the marks of addresses and lists.
constexpr std::string_view scrambled = "0123456789abcdefghijklmnopqrstuvwxyz\",[].:/";
std::optional<ClientSettings> current;

// Takes copies because it sorts them. Once sorted, repeated characters are neighbours, so "aab"
// and "aba" fail although they match: each character may occur only once.
bool SameCharacters(std::string a, std::string b) {
    std::sort(a.begin(), a.end()), std::sort(b.begin(), b.end());
    return a == b && std::adjacent_find(a.begin(), a.end()) == a.end();
}
}  // namespace

ClientSettings::ClientSettings() {
    char32_t next = 0x100;
    for (char c : scrambled) {
        scramble.emplace_back(std::string(1, c), std::u32string{next, next + 1, next + 2, next + 3});
        next += 4;
    }
}

ClientSettings ClientSettings::Read(const engine::Json& json, const std::string& path) {
    ClientSettings settings;
    settings.all = json;
    auto take = [&](const char* group, const char* member, size_t length, std::string& value) {
        const engine::Json& given = json[group][member];
        // A member left out keeps its default without a warning.
        if (given.IsNull()) return;
        if (given.IsText() && given.Text().size() == length)
            value = given.Text();
        else
            engine::Warn("{}:{}: {}.{} wants a text of {} characters; the default stands", path, given.line, group,
                         member, length);
    };
    take("settingsFile", "key", 16, settings.aesKey);
    take("settingsFile", "vector", 16, settings.aesIv);
    const ClientSettings defaults;
    take("fileNames", "from", 36, settings.fileNamesFrom);
    take("fileNames", "to", 36, settings.fileNamesTo);
    // Checked after both are taken, so a file that gives only one is compared with the other's
    // default. Both are reset together, as they are valid only as a pair.
    if (!SameCharacters(settings.fileNamesFrom, settings.fileNamesTo)) {
        engine::Warn("{}: fileNames.from and .to must hold the same 36 characters; the defaults stand", path);
        settings.fileNamesFrom = defaults.fileNamesFrom, settings.fileNamesTo = defaults.fileNamesTo;
    }
    if (json["scramble"].IsObject()) {
        // A given table replaces the default one entirely; the two aren't merged.
        settings.scramble.clear();
        for (auto& [character, standIns] : json["scramble"].Members())
            settings.scramble.emplace_back(character, engine::Decode(standIns.Text()));
    }
    return settings;
}

const ClientSettings& ClientSettings::Get() {
    if (!current) {
        const std::string path = engine::TheFolders().package + "/settings.json";
        // The defaults go in first, so they remain if reading fails or parsing throws before the
        // assignment below.
        current.emplace();
        if (auto text = engine::ReadFile(path)) {
            try {
                current = Read(engine::Json::Parse(*text, path, engine::JsonRules::Written), path);
            } catch (const engine::JsonError& error) {
                engine::Error("{}; the default settings stand", error.what());
            }
        }
    }
    return *current;
}

void ClientSettings::Set(ClientSettings settings) {
    current = std::move(settings);
}

}  // namespace ZQ::Utility
