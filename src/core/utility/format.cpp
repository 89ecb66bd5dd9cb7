/*
 * Turns numbers and other values into text and fills the places of composite formats with them.
 * FormatAll walks the format and asks the argument of a place for its text; numbers go from there
 * to NumberAs, which breaks them into DecimalDigits and picks the short form, a standard format
 * such as F2 or a custom one. Rounding works on the decimal digits, not on the binary value. A
 * custom section is read twice by ReadSection: first into a SectionPlan, which fixes scaling and
 * rounding, then by a SectionWriter, which puts the rounded digits into their places.
 */
#include "core/utility/format.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/base/text.h"
#include "engine/script/value.h"

namespace ZQ::Utility {

namespace {
constexpr const char* brokenFormat = "Input string was not in a correct format.";

/// A number as it reads: 0.DIGITS x 10^point, without zeros at either end of the digits.
struct DecimalDigits {
    bool negative = false;
    // 1234.5 is held as digits 12345 and point 4, 0.05 as digits 5 and point -1.
    std::string digits;
    int point = 0;

    bool IsZero() const { return digits.empty(); }
    // Each zero cut from the front moves the point one down, so the value stays the same. When no
    // digits are left, the point goes to 0 and the sign is dropped, so zero is never negative.
    void Trim() {
        size_t zeros = std::min(digits.find_first_not_of('0'), digits.size());
        digits.erase(0, zeros);
        point -= int(zeros);
        while (!digits.empty() && digits.back() == '0') digits.pop_back();
        if (digits.empty()) point = 0, negative = false;
    }
    /// Keeps `count` digits, halves away from zero.
    void Round(int count) {
        if (count >= int(digits.size())) return;
        // A negative count means that the number lies more than a place below the last one kept,
        // so it becomes zero. With count 0 the first digit can still round up: 0.005 to two
        // decimals has digits 5 and point -2, and becomes 0.01.
        bool up = count >= 0 && digits[size_t(count)] >= '5';
        digits.resize(size_t(std::max(count, 0)));
        if (up) {
            // Carries through nines: 9.99 kept to two digits turns 99 into 00, gets a 1 in front
            // and point 2, and is trimmed to digits 1, which reads as 10.
            int i = count - 1;
            while (i >= 0 && digits[size_t(i)] == '9') digits[size_t(i--)] = '0';
            if (i >= 0)
                ++digits[size_t(i)];
            else
                digits.insert(digits.begin(), '1'), ++point;
        }
        Trim();
    }
    // Places outside the digits read as 0, which lets Whole fill up digits 5 with point 3 to 500,
    // and Fraction give 05 for 0.05.
    char At(int place) const { return place >= 0 && place < int(digits.size()) ? digits[size_t(place)] : '0'; }
    std::string Whole() const {
        std::string text;
        for (int i = 0; i < point; ++i) text += At(i);
        return text.empty() ? "0" : text;
    }
    std::string Fraction(int count) const {
        std::string text;
        for (int i = 0; i < count; ++i) text += At(point + i);
        return text;
    }
};

template <class T>
DecimalDigits DigitsOf(T value) {
    char buffer[64];
    DecimalDigits number;
    if constexpr (std::is_floating_point_v<T>) {
        // Gives the shortest digits that read back as the same value of this type, so 0.1 as a
        // float has one digit and no binary remainder. The value must be finite, as the text of a
        // NaN or an infinity has no exponent to read; NumberAs returns before this for those.
        auto end = std::to_chars(buffer, buffer + sizeof buffer, std::abs(value), std::chars_format::scientific).ptr;
        std::string_view text(buffer, size_t(end - buffer));
        size_t e = text.find('e');
        int exponent = 0;
        const char* from = text.data() + e + 1;
        std::from_chars(*from == '+' ? from + 1 : from, end, exponent);
        for (char c : text.substr(0, e))
            if (c != '.') number.digits += c;
        number.point = exponent + 1;
        number.negative = std::signbit(value);
    } else {
        auto end = std::to_chars(buffer, buffer + sizeof buffer, value).ptr;
        number.negative = value < 0;
        // The minus is cut from the text instead of negating the value, which would overflow for
        // the lowest integer.
        number.digits.assign(buffer + (value < 0), end);
        number.point = int(number.digits.size());
    }
    number.Trim();
    return number;
}

std::string Signed(const DecimalDigits& number, std::string text) {
    return number.negative ? "-" + text : text;
}

std::string ExponentText(char letter, int exponent, int digits, bool plus) {
    std::string text = std::to_string(std::abs(exponent));
    if (int(text.size()) < digits) text.insert(0, size_t(digits) - text.size(), '0');
    return letter + std::string(exponent < 0 ? "-" : plus ? "+" : "") + text;
}

/// `widest`: with more digits before the point than this the number is written with an exponent.
std::string GeneralText(const DecimalDigits& number, int widest, char letter) {
    if (number.IsZero()) return "0";
    // Small numbers are written out down to 0.0001, whose point is -3; 0.00001 becomes 1E-05.
    if (number.point > widest || number.point < -3) {
        std::string text(1, number.digits[0]);
        if (number.digits.size() > 1) text += "." + number.digits.substr(1);
        return Signed(number, text + ExponentText(letter, number.point - 1, 2, true));
    }
    std::string text = number.Whole();
    int fraction = int(number.digits.size()) - number.point;
    if (fraction > 0) text += "." + number.Fraction(fraction);
    return Signed(number, text);
}

std::string Grouped(std::string whole) {
    for (int at = int(whole.size()) - 3; at > 0; at -= 3) whole.insert(size_t(at), 1, ',');
    return whole;
}

std::string FixedText(DecimalDigits number, int decimals, bool grouped = false) {
    // Rounding comes before the sign is asked for: -0.001 with two decimals loses its digits and
    // its minus, and gives 0.00.
    number.Round(number.point + decimals);
    std::string text = grouped ? Grouped(number.Whole()) : number.Whole();
    if (decimals > 0) text += "." + number.Fraction(decimals);
    return Signed(number, text);
}

/// The parts of a custom format between its ';': for positive numbers, negative ones and zero.
std::vector<std::string_view> SectionsOf(std::string_view format) {
    std::vector<std::string_view> sections;
    size_t begin = 0;
    char quote = 0;
    // Goes one step past the text, where the end closes the last section as a ';' does. A ';' in
    // quotes or after a backslash doesn't split.
    for (size_t i = 0; i <= format.size(); ++i) {
        if (i < format.size() && quote) {
            if (format[i] == quote) quote = 0;
        } else if (i < format.size() && (format[i] == '\'' || format[i] == '"')) {
            quote = format[i];
        } else if (i < format.size() && format[i] == '\\') {
            ++i;
        } else if (i >= format.size() || format[i] == ';') {
            sections.push_back(format.substr(begin, i - begin));
            begin = i + 1;
        }
    }
    if (sections.empty()) sections.push_back(format);  // a quote that never ends
    return sections;
}

/// Tells `reader` what stands in a section, from left to right.
template <class Reader>
void ReadSection(std::string_view section, Reader& reader) {
    for (size_t i = 0; i < section.size(); ++i) {
        char c = section[i];
        if (c == '\'' || c == '"') {
            for (++i; i < section.size() && section[i] != c; ++i) reader.Literal(section[i]);
        } else if (c == '\\') {
            if (++i < section.size()) reader.Literal(section[i]);
        } else if (c == '0' || c == '#') {
            reader.Place(c);
        } else if (c == '.') {
            reader.Point();
        } else if (c == ',') {
            reader.Comma();
        } else if (size_t digits = i + 1 + (i + 1 < section.size() && (section[i + 1] == '+' || section[i + 1] == '-'));
                   (c == 'E' || c == 'e') && digits < section.size() && section[digits] == '0') {
            // An E is an exponent only with a 0 right behind it or behind its sign, otherwise it
            // is a literal. In 0.0E+00 the two zeros ask for two digits, and i is left on the last
            // of them.
            size_t end = std::min(section.find_first_not_of('0', digits), section.size());
            reader.Exponent(c, section[i + 1] == '+', int(end - digits));
            i = end - 1;
        } else {
            reader.Literal(c);
        }
    }
}

/// What a section wants of the number.
struct SectionPlan {
    int whole = 0, fraction = 0;              // places
    int firstZero = INT32_MAX, lastZero = 0;  // zeros that are written anyway: place before, count after the point
    bool grouped = false, scientific = false, point = false;
    int divide = 0, multiply = 0;  // by powers of ten
    int commas = 0;                // since the last place

    explicit SectionPlan(std::string_view section) {
        ReadSection(section, *this);
        // Commas behind the last place divide by a thousand each: #,##0,, shows 1234567890 as
        // 1,235. With a point in the section, Point has counted the commas right before it.
        if (!point) divide = commas * 3;
    }
    void Literal(char c) {
        if (c == '%') multiply += 2;
    }
    void Place(char c) {
        // A comma between two whole places groups, so a place settles what the commas before it
        // meant and starts their count again.
        if (commas && !point && whole) grouped = true;
        commas = 0;
        if (point) {
            ++fraction;
            if (c == '0') lastZero = fraction;
        } else {
            if (c == '0') firstZero = std::min(firstZero, whole);
            ++whole;
        }
    }
    void Point() {
        if (!point) divide = commas * 3;
        commas = 0, point = true;
    }
    void Comma() { ++commas; }
    void Exponent(char, bool, int) { scientific = true; }
};

/// Puts a number that is rounded already into the places of its section.
struct SectionWriter {
    // Both are references, so plan and number must outlive the writer. `whole` and `fraction` are
    // taken from the number when the writer is made, so rounding must be over by then.
    const SectionPlan& plan;
    const DecimalDigits& number;
    const int exponent;
    std::string text, whole = number.point > 0 ? number.Whole() : "";
    // As many places as the number has digits for, but no fewer than the zeros demand: 1.5 in
    // 0.0## gets one.
    int fraction = std::max(plan.lastZero, std::min(plan.fraction, int(number.digits.size()) - number.point));
    int placesLeft = plan.whole, written = 0;
    bool point = false;

    void Literal(char c) { text += c; }
    void Place(char) {
        if (point) {
            if (written < fraction) text += number.At(number.point + written++);
            return;
        }
        // The first place takes all digits that have none of their own.
        while (int(whole.size()) - written >= placesLeft && written < int(whole.size())) {
            // 12345 in 0-00 gives 123-45: with three places for five digits, the first place
            // writes digits until only two are left for the other two.
            text += whole[size_t(written++)];
            size_t left = whole.size() - size_t(written);
            if (plan.grouped && left && left % 3 == 0) text += ',';
            if (int(left) < placesLeft) break;
        }
        --placesLeft;
    }
    void Point() {
        if (point) return;
        // Without a whole place, as in .0, nothing has written the whole digits yet, and 12.5
        // would lose its 12.
        if (!plan.whole) text += whole;
        point = true, written = 0;
        if (fraction > 0) text += '.';
    }
    void Comma() {}
    void Exponent(char letter, bool plus, int digits) { text += ExponentText(letter, exponent, digits, plus); }
};

/// "0.00", "#,##0", "0%;-0%;none" and the like.
std::string CustomText(DecimalDigits number, std::string_view format) {
    const auto sections = SectionsOf(format);
    // Kept apart from number.negative, which rounding to zero can clear. A section for negative
    // numbers brings its own sign, so no minus is added for it.
    const bool ownNegative = number.negative && sections.size() > 1 && !sections[1].empty();
    const std::string_view section = number.IsZero() && sections.size() > 2 && !sections[2].empty() ? sections[2]
                                     : ownNegative                                                  ? sections[1]
                                                                                                    : sections[0];
    const SectionPlan plan(section);
    int exponent = 0;
    // Zero must keep point 0: moved by a percent sign, it would have 00 before the point. Other
    // numbers move: 0.256 in 0% goes from point 0 to 2 and is rounded to 26.
    if (!number.IsZero()) {
        number.point += plan.multiply - plan.divide;
        if (plan.scientific) {
            exponent = number.point - plan.whole;
            number.Round(plan.whole + plan.fraction);
            // Taken again because rounding can carry: 9.99 in 0.0E+0 becomes digits 1 with point
            // 2, so the exponent is 1 and the text 1.0E+1.
            if (!number.IsZero()) exponent = number.point - plan.whole, number.point = plan.whole;
        } else {
            number.Round(number.point + plan.fraction);
        }
    }
    SectionWriter writer{plan, number, exponent};
    // 7 in 000 has its first zero at place 0, so it needs three digits and becomes 007.
    const int least = plan.firstZero == INT32_MAX ? 0 : plan.whole - plan.firstZero;
    if (int(writer.whole.size()) < least) writer.whole.insert(0, size_t(least) - writer.whole.size(), '0');
    if (number.negative && !ownNegative) writer.text = "-";
    ReadSection(section, writer);
    return writer.text;
}

std::string HexText(uint64_t value, bool upper, int least) {
    char buffer[20];
    std::string text(buffer, std::to_chars(buffer, buffer + sizeof buffer, value, 16).ptr);
    if (int(text.size()) < least) text.insert(0, size_t(least) - text.size(), '0');
    return upper ? engine::ToUpper(text) : text;
}

/// `widest` as in GeneralText; `exact` for whole numbers, whose short form never has an exponent.
template <class T>
std::string NumberAs(T value, std::string_view format, int widest) {
    constexpr bool exact = std::is_integral_v<T>;
    if constexpr (!exact) {
        if (std::isnan(value)) return "NaN";
        if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    }
    DecimalDigits number = DigitsOf(value);
    if (format.empty()) return GeneralText(number, widest, 'E');

    const char kind = format[0];
    int precision = -1;
    const char* end = format.data() + format.size();
    // A letter with at most two digits behind it is a standard format. Other texts, such as 0.00
    // or F123, are read as custom ones.
    bool standard = ((kind >= 'a' && kind <= 'z') || (kind >= 'A' && kind <= 'Z')) && format.size() <= 3 &&
                    (format.size() == 1 || std::from_chars(format.data() + 1, end, precision).ptr == end);
    if (!standard) return CustomText(number, format);
    switch (kind & ~0x20) {
        case 'F':
            return FixedText(number, precision < 0 ? 2 : precision);
        case 'N':
            return FixedText(number, precision < 0 ? 2 : precision, true);
        case 'P':
            if (!number.IsZero()) number.point += 2;
            return FixedText(number, precision < 0 ? 2 : precision, true) + " %";
        case 'C': {
            bool negative = std::exchange(number.negative, false);
            std::string text = "¤" + FixedText(number, precision < 0 ? 2 : precision, true);
            return negative ? "(" + text + ")" : text;
        }
        case 'E': {
            if (precision < 0) precision = 6;
            // One digit stands before the point and `precision` behind it: 12345.678 with E2 keeps
            // 123 and gives 1.23E+004.
            number.Round(precision + 1);
            std::string text(1, number.At(0));
            if (precision) text += ".";
            for (int i = 1; i <= precision; ++i) text += number.At(i);
            return Signed(number, text + ExponentText(kind, number.IsZero() ? 0 : number.point - 1, 3, true));
        }
        case 'G':
            if (precision <= 0) return GeneralText(number, widest, kind == 'g' ? 'e' : 'E');
            // The precision is also the limit for the exponent form: 12345.6 with G3 keeps 123,
            // and as point 5 is over 3, it gives 1.23E+04.
            number.Round(precision);
            return GeneralText(number, precision, kind == 'g' ? 'e' : 'E');
        case 'R':
            if (!exact) return GeneralText(number, widest, 'E');
            break;
        case 'D':
        case 'X':
            // Scripts have no whole numbers of their own: theirs count as whole when they are.
            if constexpr (!exact) {
                // The range is checked first, because a cast to int64_t is undefined for a value
                // that doesn't fit. 3.0 with D3 goes on as the integer 3 and gives 003.
                if (!(std::abs(value) < T(9.2e18)) || value != std::trunc(value))
                    throw FormatError("Format specifier was invalid.");
                return NumberAs(int64_t(value), format, 99);
            } else if ((kind & ~0x20) == 'X') {
                // Negative numbers show their two's complement in the width of their type: -1
                // gives 8 digits as int32_t and 16 as int64_t.
                return HexText(sizeof(T) == 4 ? uint32_t(value) : uint64_t(value), kind == 'X', precision);
            } else {
                std::string text = number.Whole();
                if (int(text.size()) < precision) text.insert(0, size_t(precision) - text.size(), '0');
                return Signed(number, text);
            }
    }
    throw FormatError("Format specifier was invalid.");
}
}  // namespace

std::string NumberText(float value) {
    return NumberAs(value, {}, 7);
}
std::string NumberText(double value) {
    return NumberAs(value, {}, 15);
}

// Texts are viewed, not copied, so the Value must outlive the argument.
FormatArgument::FormatArgument(const engine::Value& value) {
    if (value.IsNone()) return;
    if (auto* yes = std::get_if<bool>(&value.any))
        any = *yes;
    else if (auto* number = std::get_if<double>(&value.any)) {
        // Scripts have one kind of number: an id is written with all its digits.
        bool isId = std::abs(*number) >= 1e15 && std::abs(*number) <= 9007199254740992.0;
        // As a double, 1234567890123456 would get an exponent, having 16 digits where 15 are
        // allowed; as int64_t it is written out. Up to the upper bound a double holds every whole
        // number exactly.
        if (isId)
            any = int64_t(*number);
        else
            any = *number;
    } else if (auto* id = std::get_if<int64_t>(&value.any))
        any = *id;
    else if (auto* wide = std::get_if<uint64_t>(&value.any))
        any = *wide;
    else if (auto* text = std::get_if<std::string>(&value.any))
        any = std::string_view(*text);
    else
        any = value.Show();
}

std::string FormatArgument::Text(std::string_view format) const {
    // The format matters for numbers only. bool is asked for before the integral types, as it is
    // one of them. The limit of 99 is beyond the digits of any integer here, so these get no
    // exponent in the short form.
    return std::visit(
        [&]<class T>(const T& value) -> std::string {
            if constexpr (std::is_same_v<T, std::monostate>)
                return {};
            else if constexpr (std::is_same_v<T, bool>)
                return value ? "True" : "False";
            else if constexpr (std::is_same_v<T, float>)
                return NumberAs(value, format, 7);
            else if constexpr (std::is_same_v<T, double>)
                return NumberAs(value, format, 15);
            else if constexpr (std::is_integral_v<T>)
                return NumberAs(value, format, 99);
            else
                return std::string(value);
        },
        any);
}

std::string FormatAll(std::string_view format, std::span<const FormatArgument> arguments) {
    std::string out;
    out.reserve(format.size() + 8 * arguments.size());
    size_t i = 0;
    // Throws at the end of the format. Since `spaces` and `number` stop on a character that `next`
    // has seen, the plain format[i] after them stays in range.
    auto next = [&] {
        if (i >= format.size()) throw FormatError(brokenFormat);
        return format[i];
    };
    auto spaces = [&] {
        while (next() == ' ') ++i;
    };
    auto number = [&](size_t limit) {
        if (next() < '0' || format[i] > '9') throw FormatError(brokenFormat);
        size_t value = 0;
        // The limit is tested at each digit, so a long run of digits can't overflow.
        for (; next() >= '0' && format[i] <= '9'; ++i)
            if ((value = value * 10 + size_t(format[i] - '0')) >= limit) throw FormatError(brokenFormat);
        return value;
    };
    while (i < format.size()) {
        char c = format[i++];
        if (c != '{' && c != '}') {
            out += c;
            continue;
        }
        if (i < format.size() && format[i] == c) {
            out += c, ++i;
            continue;
        }
        if (c == '}') throw FormatError(brokenFormat);
        // {1,-8:F2} is read as index 1, left, width 8 and format F2.
        size_t index = number(1000000);
        spaces();
        bool left = false;
        size_t width = 0;
        if (format[i] == ',') {
            ++i;
            spaces();
            if (format[i] == '-') left = true, ++i;
            width = number(1000000);
            spaces();
        }
        std::string_view how;
        if (format[i] == ':') {
            size_t end = format.find('}', i);
            if (end == std::string_view::npos) throw FormatError(brokenFormat);
            how = format.substr(i + 1, end - i - 1);
            i = end;
        }
        if (format[i++] != '}') throw FormatError(brokenFormat);
        if (index >= arguments.size())
            throw FormatError(
                "Index (zero based) must be greater than or equal to zero and less than the size of the argument "
                "list.");
        std::string text = arguments[index].Text(how);
        // The width counts UTF-16 units, not bytes, so a letter that takes two bytes in UTF-8
        // still fills one column. A text longer than the width isn't cut.
        size_t length = width ? engine::ToUtf16(text).size() : 0;
        if (length < width) text.insert(left ? text.size() : 0, width - length, ' ');
        out += text;
    }
    return out;
}

}  // namespace ZQ::Utility
