#pragma once
#include <string>
#include <string_view>

/// Turns Base64 DER keys into their XML form. Throws std::invalid_argument when the text holds no RSA key.
/// The private form carries the whole private key: never log it.
namespace ZQ::Utility {

class RSAConverter {
public:
    /// From an X.509 subject-public-key structure.
    static std::string RSAPublicKeyDerToXml(std::string_view base64);
    /// From a PKCS #8 private-key structure.
    static std::string RSAPrivateKeyDerToXml(std::string_view base64);
};

}  // namespace ZQ::Utility
