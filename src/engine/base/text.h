#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

/// Text tools that need no locale. All text is UTF-8. Threads: any.
/// Example: Print("{} of {}", 3, name)
namespace engine {

namespace detail {
void Append(std::string& out, bool value);
void Append(std::string& out, int64_t value);
void Append(std::string& out, uint64_t value);
void Append(std::string& out, double value);
void Append(std::string& out, float value);
void Append(std::string& out, std::string_view value);
void Append(std::string& out, const void* value);

template <class T>
void AppendAny(std::string& out, const T& value) {
    if constexpr (std::is_same_v<T, bool>)
        Append(out, value);
    else if constexpr (std::is_enum_v<T>)
        Append(out, static_cast<int64_t>(value));
    else if constexpr (std::is_same_v<T, float>)
        Append(out, value);
    else if constexpr (std::is_floating_point_v<T>)
        Append(out, static_cast<double>(value));
    else if constexpr (std::is_same_v<T, char>)
        out += value;
    else if constexpr (std::is_integral_v<T> && std::is_signed_v<T>)
        Append(out, static_cast<int64_t>(value));
    else if constexpr (std::is_integral_v<T>)
        Append(out, static_cast<uint64_t>(value));
    else if constexpr (std::is_convertible_v<const T&, std::string_view>)
        Append(out, std::string_view(value));
    else
        Append(out, static_cast<const void*>(value));
}
/// Copies `format` up to the next `{}` and answers the rest.
std::string_view UpToHole(std::string& out, std::string_view format);
}  // namespace detail

/// Puts the values into the `{}` of `format`: whole numbers up to 2^53 with all digits, others in their shortest form
/// that reads back the same.
template <class... T>
std::string Print(std::string_view format, const T&... values) {
    std::string out;
    ((format = detail::UpToHole(out, format), detail::AppendAny(out, values)), ...);
    out += format;
    return out;
}

std::string ToLower(std::string_view text);  // ASCII letters only
std::string ToUpper(std::string_view text);
std::string_view Trim(std::string_view text);
std::vector<std::string> Split(std::string_view text, char separator);
std::string Join(const std::vector<std::string>& parts, std::string_view separator);
std::string Replace(std::string_view text, std::string_view from, std::string_view to);
bool EqualNoCase(std::string_view a, std::string_view b);
/// The value of a hexadecimal digit, in small or capital letters; -1 for anything else.
constexpr int HexDigit(char c) {
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
}

/// A name that is an argument of a template.
template <size_t size>
struct FixedName {
    constexpr FixedName(const char (&text)[size]) {
        for (size_t i = 0; i < size; ++i) name[i] = text[i];
    }
    char name[size];
};

/// Whole-text numbers; surrounding white space is allowed, anything else gives false and leaves `value`.
bool Parse(std::string_view text, int32_t& value);
bool Parse(std::string_view text, int64_t& value);
bool Parse(std::string_view text, float& value);
bool Parse(std::string_view text, double& value);

bool IsUtf8(std::string_view text);
/// UTF-8 to code points and back. Invalid bytes become U+FFFD, one for each.
std::u32string Decode(std::string_view text);
/// The same one by one: reads the code point at byte `i` (below the text's size) and moves `i` behind it.
char32_t NextCodePoint(std::string_view text, size_t& i);
std::string Encode(std::u32string_view text);
void AppendCodePoint(std::string& out, char32_t c);
/// UTF-16 units, for the few rules that count them.
std::u16string ToUtf16(std::string_view text);
std::string FromUtf16(std::u16string_view text);

/// The candidate nearest to `word`, or an empty text when none is near.
std::string Nearest(std::string_view word, const std::vector<std::string>& candidates);
/// The same for the end of a complaint: ` (did you mean "speed"?)`, or an empty text.
std::string DidYouMean(std::string_view word, const std::vector<std::string>& candidates);
}  // namespace engine
