#include "core/utility/rsa_converter.h"

#include <openssl/bn.h>
#include <openssl/core_names.h>

#include <memory>
#include <stdexcept>

#include "core/utility/base64.h"
#include "core/utility/detail/rsa_key.h"

namespace ZQ::Utility {

static std::string RsaComponent(EVP_PKEY* key, const char* name) {
    BIGNUM* raw = nullptr;
    if (!EVP_PKEY_get_bn_param(key, name, &raw)) throw std::invalid_argument("the RSA key is incomplete");
    std::unique_ptr<BIGNUM, decltype(&BN_clear_free)> number(raw, BN_clear_free);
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
    const auto key = detail::LoadRsaKey(base64, false);
    return "<RSAKeyValue>" + RsaElement(key.get(), "Modulus", OSSL_PKEY_PARAM_RSA_N) +
           RsaElement(key.get(), "Exponent", OSSL_PKEY_PARAM_RSA_E) + "</RSAKeyValue>";
}

std::string RSAConverter::RSAPrivateKeyDerToXml(std::string_view base64) {
    const auto key = detail::LoadRsaKey(base64, true);
    static constexpr std::pair<std::string_view, const char*> parts[] = {
        {"Modulus", OSSL_PKEY_PARAM_RSA_N},         {"Exponent", OSSL_PKEY_PARAM_RSA_E},
        {"P", OSSL_PKEY_PARAM_RSA_FACTOR1},         {"Q", OSSL_PKEY_PARAM_RSA_FACTOR2},
        {"DP", OSSL_PKEY_PARAM_RSA_EXPONENT1},      {"DQ", OSSL_PKEY_PARAM_RSA_EXPONENT2},
        {"InverseQ", OSSL_PKEY_PARAM_RSA_COEFFICIENT1}, {"D", OSSL_PKEY_PARAM_RSA_D}};
    std::string xml = "<RSAKeyValue>";
    for (const auto& [element, name] : parts) xml += RsaElement(key.get(), element, name);
    return xml + "</RSAKeyValue>";
}

}  // namespace ZQ::Utility
