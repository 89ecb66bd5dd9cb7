#pragma once
#include <string>

/// The RSA keys of the sample game, 1024 bits, as Base64 of DER. The client gets its own private key and the server's
/// public one, the server the other two.
struct GameKeys {
    std::string serverPrivate, serverPublic, clientPrivate, clientPublic;

    /// Reads them from a JSON file, which is made when it isn't there; without a file they last as long as the server.
    static GameKeys Load(const std::string& file);
    /// Puts the client's two into the "settings.json" of its package, if they aren't there yet.
    void GiveToClient(const std::string& settingsFile) const;
};
