/*
 * Provides the two RSA pairs that server and client share out between them. Load reads them from a
 * JSON file or, if there is none, has MakePair make both and saves them when a path was given.
 * GiveToClient then copies the client's half of those keys into its settings. A file that can't be
 * written ends in an exception.
 */
#include "keys.h"

#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>
#include <sys/stat.h>

#include <memory>
#include <stdexcept>

#include "core/utility/base64.h"
#include "engine/base/files.h"
#include "engine/base/json.h"

using engine::Json;
using ZQ::Utility::BASE64;

static void MakePair(std::string& privateKey, std::string& publicKey) {
    std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_RSA_gen(1024), EVP_PKEY_free);
    if (!key) throw std::runtime_error("no RSA key could be made");
    std::unique_ptr<PKCS8_PRIV_KEY_INFO, decltype(&PKCS8_PRIV_KEY_INFO_free)> info(EVP_PKEY2PKCS8(key.get()),
                                                                                   PKCS8_PRIV_KEY_INFO_free);
    // With a null pointer OpenSSL allocates the buffer itself, and it has to be freed here.
    unsigned char* der = nullptr;
    int size = i2d_PKCS8_PRIV_KEY_INFO(info.get(), &der);
    privateKey = BASE64::encode({reinterpret_cast<char*>(der), size_t(size)});
    // The buffer holds the private key, so it is wiped before it is freed.
    OPENSSL_clear_free(der, size_t(size));
    // Without this reset the next call would write into the freed buffer.
    der = nullptr;
    size = i2d_PUBKEY(key.get(), &der);
    publicKey = BASE64::encode({reinterpret_cast<char*>(der), size_t(size)});
    OPENSSL_free(der);
}

GameKeys GameKeys::Load(const std::string& file) {
    GameKeys keys;
    if (const auto text = file.empty() ? std::nullopt : engine::ReadFile(file)) {
        const Json json = Json::Parse(*text, file);
        keys = {json["serverPrivate"].Text(), json["serverPublic"].Text(), json["clientPrivate"].Text(),
                json["clientPublic"].Text()};
        if (!keys.clientPublic.empty()) return keys;
        throw std::runtime_error(file + " holds no keys; delete it to get new ones");
    }
    MakePair(keys.serverPrivate, keys.serverPublic);
    MakePair(keys.clientPrivate, keys.clientPublic);
    if (file.empty()) return keys;
    Json json;
    json.Set("serverPrivate", keys.serverPrivate);
    json.Set("serverPublic", keys.serverPublic);
    json.Set("clientPrivate", keys.clientPrivate);
    json.Set("clientPublic", keys.clientPublic);
    // The mask keeps group and others out of the new file. It holds for the whole process, so it
    // is put back before anything is thrown.
    const mode_t before = umask(0077);
    const bool written = engine::WriteFile(file, json.Pretty());
    umask(before);
    if (!written) throw std::runtime_error(file + " can't be written");
    return keys;
}

void GameKeys::GiveToClient(const std::string& settingsFile) const {
    const auto text = engine::ReadFile(settingsFile);
    Json settings = text ? Json::Parse(*text, settingsFile, engine::JsonRules::Written) : Json::Object();
    Json network = settings["network"];
    if (network["clientPrivateKey"].Text() == clientPrivate && network["serverPublicKey"].Text() == serverPublic)
        return;
    network.Set("clientPrivateKey", clientPrivate);
    network.Set("serverPublicKey", serverPublic);
    // network is a separate value, so it has to be set back; the other settings stay.
    settings.Set("network", std::move(network));
    if (!engine::WriteFile(settingsFile, settings.Pretty()))
        throw std::runtime_error(settingsFile + " can't be written");
}
