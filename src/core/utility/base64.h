#pragma once
#include <string>
#include <string_view>

/// Standard Base64 (RFC 4648, standard alphabet, padded, no line breaks).
namespace ZQ::Utility {

class BASE64 {
public:
    static std::string encode(std::string_view bytes);
    /// Line breaks and spaces are skipped; throws std::invalid_argument on anything else that is no Base64.
    static std::string decode(std::string_view text);
};

}  // namespace ZQ::Utility
