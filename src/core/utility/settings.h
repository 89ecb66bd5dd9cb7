#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/base/json.h"

/// What a build of the client is set to: "settings.json" in the package, with defaults for all that it leaves out.
///
///     {"settingsFile": {"key": "...", "vector": "..."},          opens the encrypted settings text "jmcon"
///      "fileNames": {"from": "abc...", "to": "qwe..."},          36 characters and the same in another order
///      "scramble": {"0": "ĀāĂă", "1": "ĄąĆć", ...},              four stand-ins for each character of scrambled texts
///      "scripts": {"allowByteCode": false},                      compiled scripts, which the interpreter can't check
///      "errorReport": {"address": "https://..."},                gets what goes wrong at players', see core/game_log.h
///      "version": "1.0.0"}                                       of the client; a server may announce a newer one
///
/// Other parts read members of their own from `all`. Values here may be secrets: never log them.
/// Threads: read once, at first use on the main thread; afterwards any thread may read.
/// Example: ClientSettings::Get().all["errorReport"]["address"].Text()
namespace ZQ::Utility {

struct ClientSettings {
    std::string aesKey = "Tq7wXb2LmZ4cRv9P";
    std::string aesIv = "Hk3dYp8NsW5gJe6U";
    std::string fileNamesFrom = "abcdefghijklmnopqrstuvwxyz0123456789";
    std::string fileNamesTo = "q7wz3emx0rvk5tnb9yuc1jla8hsd2gfp6io4";
    std::vector<std::pair<std::string, std::u32string>> scramble;  // in the order of decoding
    engine::Json all;

    ClientSettings();
    /// What doesn't fit is left at its default, with a warning that names the member and not the value.
    static ClientSettings Read(const engine::Json& json, const std::string& path);
    static const ClientSettings& Get();
    /// For tests and tools; before anything else reads.
    static void Set(ClientSettings settings);
};

}  // namespace ZQ::Utility
