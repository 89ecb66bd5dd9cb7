#pragma once
#include <openssl/evp.h>

#include <memory>
#include <string_view>

namespace ZQ::Utility::detail {

using RsaKey = std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)>;

/// Reads a Base64 DER key: X.509 subject-public-key when public, PKCS #8 when private.
RsaKey LoadRsaKey(std::string_view base64, bool isPrivate);

}  // namespace ZQ::Utility::detail
