/*
 * Text helpers in three groups: number formatting and parsing without a locale, byte-wise editing
 * and comparing, and conversion between UTF-8, UTF-16 and code points. The detail functions append
 * to a string piece by piece, with UpToHole moving through the format. NextCodePoint and
 * AppendCodePoint carry the conversions; both put U+FFFD in place of what is no valid code point,
 * so a conversion goes through to the end whatever its input.
 */
#include "engine/base/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace engine {

namespace detail {
// Gives the shortest digits that read back as the same value; the 40 bytes are ample, as a double
// needs at most 24.
template <class T>
static void AppendNumber(std::string& out, T value) {
    char buffer[40];
    auto end = std::to_chars(buffer, buffer + sizeof buffer, value).ptr;
    out.append(buffer, end);
}
void Append(std::string& out, bool value) {
    out += value ? "true" : "false";
}
void Append(std::string& out, int64_t value) {
    AppendNumber(out, value);
}
void Append(std::string& out, uint64_t value) {
    AppendNumber(out, value);
}
// Without the detour over int64_t, 1e15 would come out as "1e+15" instead of 1000000000000000.
// Minus zero is kept from it because an integer would lose the sign, and NaN fails the first
// comparison.
void Append(std::string& out, double value) {
    // Whole numbers that a double holds to the last digit are written with all of them: ids pass through here.
    if (std::abs(value) <= 9007199254740992.0 && std::trunc(value) == value && !(value == 0 && std::signbit(value)))
        return AppendNumber(out, int64_t(value));
    AppendNumber(out, value);
}
void Append(std::string& out, float value) {
    AppendNumber(out, value);
}
void Append(std::string& out, std::string_view value) {
    out += value;
}
void Append(std::string& out, const void* value) {
    out += "0x";
    char buffer[20];
    out.append(buffer, std::to_chars(buffer, buffer + sizeof buffer, reinterpret_cast<uintptr_t>(value), 16).ptr);
}
// Appends what stands before the next "{}" and returns what follows it: "a {} b" appends "a " and
// returns " b". Without a hole all of the format is appended and nothing is left. Single braces
// are plain text, which lets JSON be written through a format.
std::string_view UpToHole(std::string& out, std::string_view format) {
    auto hole = format.find("{}");
    out += format.substr(0, hole);
    return hole == std::string_view::npos ? std::string_view() : format.substr(hole + 2);
}
}  // namespace detail

// Changes ASCII letters only. Bytes of longer UTF-8 sequences are all 0x80 or above and stay as
// they are, and so does the length.
std::string ToLower(std::string_view text) {
    std::string out(text);
    for (char& c : out)
        if (c >= 'A' && c <= 'Z') c += 32;
    return out;
}

std::string ToUpper(std::string_view text) {
    std::string out(text);
    for (char& c : out)
        if (c >= 'a' && c <= 'z') c -= 32;
    return out;
}

std::string_view Trim(std::string_view text) {
    constexpr std::string_view space = " \t\r\n\v\f";
    auto first = text.find_first_not_of(space);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(space) - first + 1);
}

// Gives one part more than there are separators: "a,,b" becomes "a", "" and "b", and an empty text
// becomes one empty part.
std::vector<std::string> Split(std::string_view text, char separator) {
    std::vector<std::string> parts;
    for (;;) {
        auto end = text.find(separator);
        parts.emplace_back(text.substr(0, end));
        if (end == std::string_view::npos) return parts;
        text.remove_prefix(end + 1);
    }
}

std::string Join(const std::vector<std::string>& parts, std::string_view separator) {
    std::string out;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i) out += separator;
        out += parts[i];
    }
    return out;
}

std::string Replace(std::string_view text, std::string_view from, std::string_view to) {
    // An empty `from` would be found at 0 each time without shortening the text, and the loop
    // would not end.
    if (from.empty()) return std::string(text);
    std::string out;
    for (;;) {
        auto at = text.find(from);
        out += text.substr(0, at);
        if (at == std::string_view::npos) return out;
        // What is put in is not searched again, and matches don't overlap: "aaa" with "aa"
        // replaced by "b" becomes "ba".
        out += to;
        text.remove_prefix(at + from.size());
    }
}

bool EqualNoCase(std::string_view a, std::string_view b) {
    auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) { return lower(x) == lower(y); });
}

// The whole trimmed text must be the number: "12px" fails, as does 3000000000 for an int32_t, and
// `value` then keeps what it held. The floating types also take "inf" and "nan", on which the
// preferences rely for such values.
template <class T>
static bool ParseNumber(std::string_view text, T& value) {
    text = Trim(text);
    // std::from_chars takes no plus sign, so one is removed; "+-5" keeps its plus and is refused.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    T parsed{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), parsed);
    if (error != std::errc() || end != text.data() + text.size() || text.empty()) return false;
    value = parsed;
    return true;
}
bool Parse(std::string_view text, int32_t& value) {
    return ParseNumber(text, value);
}
bool Parse(std::string_view text, int64_t& value) {
    return ParseNumber(text, value);
}
bool Parse(std::string_view text, float& value) {
    return ParseNumber(text, value);
}
bool Parse(std::string_view text, double& value) {
    return ParseNumber(text, value);
}

// Reads one code point at `i` and moves `i` on by at least one byte, so loops over a text end. A
// bad sequence gives U+FFFD and moves just one byte, so what follows is looked at afresh: E2 82 at
// the end of a text gives two of them.
char32_t NextCodePoint(std::string_view text, size_t& i) {
    auto byte = [&](size_t k) { return k < text.size() ? static_cast<unsigned char>(text[k]) : 0u; };
    unsigned c = byte(i);
    int more = c < 0x80 ? 0 : c >= 0xC2 && c < 0xE0 ? 1 : c >= 0xE0 && c < 0xF0 ? 2 : c >= 0xF0 && c < 0xF5 ? 3 : -1;
    // The mask leaves the lead byte's payload, 0x0F for two further bytes. E2 82 AC starts with 2,
    // grows to 0x82 and ends as 0x20AC.
    char32_t point = more == 0 ? c : more > 0 ? c & (0x3F >> more) : 0xFFFD;
    bool good = more >= 0;
    for (int k = 1; good && k <= more; ++k) {
        // Past the end `byte` gives 0, which is no continuation byte, so a sequence cut short
        // fails here.
        good = (byte(i + k) & 0xC0) == 0x80;
        point = point << 6 | (byte(i + k) & 0x3F);
    }
    constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
    // `good` must be tested first: with a bad lead byte `more` is -1 and no index into `least`.
    // The rest refuses forms longer than needed, surrogates and values beyond Unicode.
    good = good && point >= least[more] && point <= 0x10FFFF && (point < 0xD800 || point > 0xDFFF);
    i += good ? more + 1 : 1;
    return good ? point : char32_t(0xFFFD);
}

// Accepts just the sequences that NextCodePoint decodes without a fault, but from the bytes alone.
// The two have to stay in step.
bool IsUtf8(std::string_view text) {
    auto* at = reinterpret_cast<const unsigned char*>(text.data());
    auto* end = at + text.size();
    while (at < end) {
        unsigned char c = *at;
        if (c < 0x80) {
            ++at;
            continue;
        }
        int more = c >= 0xC2 && c < 0xE0 ? 1 : (c & 0xF0) == 0xE0 ? 2 : c >= 0xF0 && c < 0xF5 ? 3 : 0;
        if (!more || end - at <= more) return false;
        for (int i = 1; i <= more; ++i)
            if ((at[i] & 0xC0) != 0x80) return false;
        // The second byte alone shows these cases: E0 and F0 with a low one are longer than
        // needed, ED A0 would begin the surrogates at 0xD800, and F4 90 lies beyond 0x10FFFF.
        if ((c == 0xE0 && at[1] < 0xA0) || (c == 0xED && at[1] > 0x9F) || (c == 0xF0 && at[1] < 0x90) ||
            (c == 0xF4 && at[1] > 0x8F))
            return false;
        at += more + 1;
    }
    return true;
}

std::u32string Decode(std::string_view text) {
    std::u32string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size();) out += NextCodePoint(text, i);
    return out;
}

void AppendCodePoint(std::string& out, char32_t c) {
    if (c > 0x10FFFF || (c >= 0xD800 && c <= 0xDFFF)) c = 0xFFFD;
    if (c < 0x80) {
        out += char(c);
    } else if (c < 0x800) {
        out += char(0xC0 | c >> 6);
        out += char(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
        out += char(0xE0 | c >> 12);
        out += char(0x80 | (c >> 6 & 0x3F));
        out += char(0x80 | (c & 0x3F));
    } else {
        out += char(0xF0 | c >> 18);
        out += char(0x80 | (c >> 12 & 0x3F));
        out += char(0x80 | (c >> 6 & 0x3F));
        out += char(0x80 | (c & 0x3F));
    }
}

std::string Encode(std::u32string_view text) {
    std::string out;
    for (char32_t c : text) AppendCodePoint(out, c);
    return out;
}

std::u16string ToUtf16(std::string_view text) {
    std::u16string out;
    for (char32_t c : Decode(text)) {
        if (c < 0x10000) {
            out += char16_t(c);
        } else {
            // U+1F600 less 0x10000 is 0xF600; its upper bits, 0x3D, give D83D, its lower ten,
            // 0x200, give DE00.
            out += char16_t(0xD800 + ((c - 0x10000) >> 10));
            out += char16_t(0xDC00 + ((c - 0x10000) & 0x3FF));
        }
    }
    return out;
}

std::string FromUtf16(std::u16string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        char32_t c = text[i];
        // Only a high half followed by a low one is joined, and `++i` uses up the second. A half
        // on its own becomes U+FFFD in AppendCodePoint.
        if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000)
            c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
        AppendCodePoint(out, c);
    }
    return out;
}

// Finds the candidate with the fewest inserted, removed or replaced bytes, ASCII case aside. Up to
// a third of the word's length may change, but two in any case: two for 8 bytes, four for 12. Of
// equally near ones the first wins; when none is near enough the result is empty.
std::string Nearest(std::string_view word, const std::vector<std::string>& candidates) {
    std::string lower = ToLower(word), best;
    size_t least = std::max<size_t>(2, word.size() / 3) + 1;
    std::vector<size_t> row;
    for (const auto& candidate : candidates) {
        std::string other = ToLower(candidate);
        // Few are left to be compared closely: each letter that only one of them has is a change.
        std::array<int, 256> letters{};
        for (unsigned char c : lower) ++letters[c];
        for (unsigned char c : other) --letters[c];
        size_t more = 0, fewer = 0;
        for (int count : letters) (count > 0 ? more : fewer) += size_t(std::abs(count));
        // One replacement can settle a surplus and a lack at once, so the larger of the two is the
        // least number of changes possible. `least` shrinks with each better find, which makes
        // this test stricter.
        if (std::max(more, fewer) >= least) continue;
        row.resize(other.size() + 1);
        for (size_t j = 0; j < row.size(); ++j) row[j] = j;
        for (size_t i = 1; i <= lower.size(); ++i) {
            // A single row serves for the whole table: `diagonal` saves the value up and to the
            // left before it is overwritten.
            size_t diagonal = row[0];
            row[0] = i;
            for (size_t j = 1; j < row.size(); ++j) {
                size_t change = diagonal + (lower[i - 1] != other[j - 1]);
                diagonal = row[j];
                row[j] = std::min({row[j] + 1, row[j - 1] + 1, change});
            }
        }
        if (row.back() < least) {
            least = row.back();
            best = candidate;
        }
    }
    return best;
}

std::string DidYouMean(std::string_view word, const std::vector<std::string>& candidates) {
    std::string near = Nearest(word, candidates);
    // Empty when nothing is near, so it can be put at the end of a message without a test.
    return near.empty() ? "" : Print(" (did you mean \"{}\"?)", near);
}
}  // namespace engine
