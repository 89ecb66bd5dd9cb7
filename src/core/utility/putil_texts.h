#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "core/utility/format.h"

/// Formats, codecs and the filter of forbidden words.
/// Errors: a broken format, bad Base64 and damaged data throw to the caller.
namespace ZQ::Utility {

class PUtilTexts {
public:
    template <class... T>
    static std::string Format(std::string_view format, const T&... values) {
        return Utility::Format(format, values...);
    }
    template <class... T>
    static std::string StringBuilder(const T&... values) {
        std::string text;
        ((text += FormatArgument(values).Text()), ...);
        return text;
    }
    /// Every byte as two hexadecimal digits behind a percent sign.
    static std::string UrlEncode(std::string_view text);
    static std::string Guid();
    /// Packed, mixed with the key's bytes unless it is empty, and written as Base64.
    static std::string SimpleEncodeString(std::string_view text, std::string_view key);
    static std::string SimpleDecodeString(std::string_view text, std::string_view key);
    /// Opens a text that the build tools scrambled (see ClientSettings::scramble).
    static std::string checkData(std::string_view text);

    /// With `AesKey` and `AesIv`; gives its input back while one of them is empty.
    static std::string AesDecryptString_ForFiles(const std::string& data);
    static std::string switch_ForFiles(std::string_view bytes);
    /// Always false; texts are filtered, not judged.
    static bool CheckSensitiveWord(const std::string& text) { return false; }
};

}  // namespace ZQ::Utility
