/*
 * Parses a Base64 DER key with OpenSSL and writes its numbers as XML. Both converters load the key
 * through LoadRsaKey, which refuses other key types, and build each element with RsaElement, which
 * gets its content from RsaComponent. Smart pointers own the OpenSSL objects, so these are freed
 * when a step throws, too.
 */
#include "core/utility/rsa_converter.h"

#include <openssl/bn.h>
#include <openssl/core_names.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/x509.h>

#include <memory>
#include <stdexcept>

#include "core/utility/base64.h"

namespace ZQ::Utility {

using RsaKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

static RsaKey LoadRsaKey(std::string_view base64, bool isPrivate) {
    const std::string der = BASE64::decode(base64);
    // The d2i functions move the pointer they are given past what they read, so they get this
    // variable of its own.
    const auto* p = reinterpret_cast<const unsigned char*>(der.data());
    RsaKey key(nullptr, EVP_PKEY_free);
    if (isPrivate) {
        std::unique_ptr<PKCS8_PRIV_KEY_INFO, decltype(&PKCS8_PRIV_KEY_INFO_free)> info(
            d2i_PKCS8_PRIV_KEY_INFO(nullptr, &p, long(der.size())), PKCS8_PRIV_KEY_INFO_free);
        // The key is built as a separate object, so the parsed wrapper may be freed at the end of
        // this block.
        if (info) key.reset(EVP_PKCS82PKEY(info.get()));
    } else {
        key.reset(d2i_PUBKEY(nullptr, &p, long(der.size())));
    }
    // A failed parse leaves entries in the thread's OpenSSL error queue, where a later, unrelated
    // call could take them for its own.
    ERR_clear_error();
    // The null test comes first, as the type can only be asked of a key that was parsed.
    if (!key || EVP_PKEY_get_base_id(key.get()) != EVP_PKEY_RSA) throw std::invalid_argument("no RSA key of this kind");
    return key;
}

static std::string RsaComponent(EVP_PKEY* key, const char* name) {
    // Must start as null: OpenSSL then allocates the number, and the caller has to free it.
    BIGNUM* raw = nullptr;
    if (!EVP_PKEY_get_bn_param(key, name, &raw)) throw std::invalid_argument("the RSA key is incomplete");
    // Wipes the number's memory before freeing it, since it may be part of a private key.
    std::unique_ptr<BIGNUM, decltype(&BN_clear_free)> number(raw, BN_clear_free);
    // The length is the smallest that holds the number, with the highest byte first: the exponent
    // 65537 is the bytes 01 00 01, written as "AQAB".
    std::string bytes(BN_num_bytes(raw), '\0');
    BN_bn2bin(raw, reinterpret_cast<unsigned char*>(bytes.data()));
    return BASE64::encode(bytes);
}

static std::string RsaElement(EVP_PKEY* key, std::string_view element, const char* name) {
    std::string xml;
    xml.append("<").append(element).append(">").append(RsaComponent(key, name));
    return xml.append("</").append(element).append(">");
}

std::string RSAConverter::RSAPublicKeyDerToXml(std::string_view base64) {
    const auto key = LoadRsaKey(base64, false);
    return "<RSAKeyValue>" + RsaElement(key.get(), "Modulus", OSSL_PKEY_PARAM_RSA_N) +
           RsaElement(key.get(), "Exponent", OSSL_PKEY_PARAM_RSA_E) + "</RSAKeyValue>";
}

std::string RSAConverter::RSAPrivateKeyDerToXml(std::string_view base64) {
    const auto key = LoadRsaKey(base64, true);
    static constexpr std::pair<std::string_view, const char*> parts[] = {{"Modulus", OSSL_PKEY_PARAM_RSA_N},
                                                                         {"Exponent", OSSL_PKEY_PARAM_RSA_E},
                                                                         {"P", OSSL_PKEY_PARAM_RSA_FACTOR1},
                                                                         {"Q", OSSL_PKEY_PARAM_RSA_FACTOR2},
                                                                         {"DP", OSSL_PKEY_PARAM_RSA_EXPONENT1},
                                                                         {"DQ", OSSL_PKEY_PARAM_RSA_EXPONENT2},
                                                                         {"InverseQ", OSSL_PKEY_PARAM_RSA_COEFFICIENT1},
                                                                         {"D", OSSL_PKEY_PARAM_RSA_D}};
    std::string xml = "<RSAKeyValue>";
    // If the key lacks one of these numbers, RsaComponent throws and no partial XML is returned.
    for (const auto& [element, name] : parts) xml += RsaElement(key.get(), element, name);
    return xml + "</RSAKeyValue>";
}

}  // namespace ZQ::Utility
