#pragma once
#include <charconv>
#include <cmath>
#include <string>

/// Numbers as the tools' files have them: 7 significant digits, 15 for doubles, and "1E+07" for the very large and the
/// very small. Any thread.
namespace tools {

/// Writes to `out`, which has room for 32 characters, and answers the end.
template <class T>
char* WriteNumber(char* out, T value) {
    if constexpr (std::is_floating_point_v<T>) {
        if (std::isnan(value)) return out + std::string("NaN").copy(out, 3);
        if (std::isinf(value)) return out + std::string(value < 0 ? "-Infinity" : "Infinity").copy(out, 9);
        if (value == 0) return *out = '0', out + 1;  // without the sign
        char* end = std::to_chars(out, out + 32, value, std::chars_format::general, sizeof(T) == 4 ? 7 : 15).ptr;
        for (char* at : {end - 4, end - 5})  // the exponent has a sign and two or three digits
            if (at > out && *at == 'e') *at = 'E';
        return end;
    } else {
        return std::to_chars(out, out + 32, value).ptr;
    }
}
template <class T>
std::string NumberText(T value) {
    char text[32];
    return {text, WriteNumber(text, value)};
}
}  // namespace tools
