#include "core/utility/base64.h"

#include <array>
#include <cstdint>
#include <stdexcept>

namespace ZQ::Utility {

static constexpr std::string_view base64Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

std::string BASE64::encode(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        uint32_t group = 0;
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? static_cast<uint8_t>(bytes[i + k]) : 0);
        for (size_t k = 0; k < 4; ++k) text += k <= count ? base64Alphabet[group >> (18 - 6 * k) & 63] : '=';
    }
    return text;
}

std::string BASE64::decode(std::string_view text) {
    static const auto values = [] {
        std::array<int8_t, 256> table;
        table.fill(-1);
        for (size_t i = 0; i < base64Alphabet.size(); ++i) table[static_cast<uint8_t>(base64Alphabet[i])] = int8_t(i);
        return table;
    }();
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3);
    uint32_t group = 0;
    size_t digits = 0, padding = 0;
    for (char c : text) {
        if (c == ' ' || c == '\t' || c == '\r' || c == '\n') continue;
        const int value = values[static_cast<uint8_t>(c)];
        if (c == '=') ++padding;
        else if (value < 0 || padding > 0) throw std::invalid_argument("no valid Base64 text");
        group = group << 6 | (value < 0 ? 0 : value);
        if (++digits % 4) continue;
        if (padding > 2) break;
        for (size_t k = 0; k < 3 - padding; ++k) bytes += static_cast<char>(group >> (16 - 8 * k));
    }
    if (digits % 4 || padding > 2) throw std::invalid_argument("no valid Base64 text");
    return bytes;
}

}  // namespace ZQ::Utility
