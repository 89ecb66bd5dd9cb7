#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

/// Composite formats, as the client's log lines, paths and script texts use them: "{0}", "{0:F2}", "{1,8:0.00}", "{{".
/// Numbers are written the same everywhere: a point, no locale, their short form unless a format asks for another.
/// Booleans print "True" and "False", a missing value prints nothing. Fractions are rounded as they read: 2.675 with
/// F2 gives 2.68.
/// Threads: any. Errors: FormatError for a broken format and for a place without a value.
/// Example: Format("{0}/{1}", folder, 7)    Format("{0:F1} %", 12.34)
namespace engine {
class Value;
}

namespace ZQ::Utility {

struct FormatError : std::invalid_argument {
    using invalid_argument::invalid_argument;
};

/// One value to print; views of texts live as long as the call.
class FormatArgument {
public:
    using Any =
        std::variant<std::monostate, bool, int32_t, int64_t, uint64_t, float, double, std::string_view, std::string>;

    FormatArgument() = default;
    FormatArgument(std::nullptr_t) {}
    template <class T>
    requires std::is_same_v<T, bool> FormatArgument(T value) : any(value) {}
    template <class T>
    requires((std::is_integral_v<T> && !std::is_same_v<T, bool>) || std::is_enum_v<T>) FormatArgument(T value) {
        if constexpr (std::is_enum_v<T> || (std::is_signed_v<T> && sizeof(T) <= 4))
            any = int32_t(value);
        else if constexpr (std::is_signed_v<T>)
            any = int64_t(value);
        else
            any = uint64_t(value);
    }
    FormatArgument(float value) : any(value) {}
    FormatArgument(double value) : any(value) {}
    FormatArgument(std::string_view value) : any(value) {}
    FormatArgument(const std::string& value) : any(std::string_view(value)) {}
    FormatArgument(const char* value) {
        if (value) any = std::string_view(value);
    }
    template <class T>
    FormatArgument(const std::optional<T>& value) {
        if (value) *this = FormatArgument(*value);
    }
    FormatArgument(const engine::Value& value);

    /// What `{0}` and `{0:format}` print.
    std::string Text(std::string_view format = {}) const;

    Any any;
};

std::string FormatAll(std::string_view format, std::span<const FormatArgument> arguments);

template <class... T>
std::string Format(std::string_view format, const T&... values) {
    const FormatArgument arguments[sizeof...(T) + 1]{FormatArgument(values)...};
    return FormatAll(format, {arguments, sizeof...(T)});
}

/// The short form: "1", "1.5", "5E-05".
std::string NumberText(float value);
std::string NumberText(double value);

}  // namespace ZQ::Utility
