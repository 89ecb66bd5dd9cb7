/*
 * Parses text into a tree of `Json` values, searches and changes that tree, and writes it back as
 * text. `JsonParser` descends recursively over one cursor and throws at the first error, while the
 * accessors answer a wrong kind with a fallback, an empty list or the shared `absentJson`, so
 * lookups can be chained unchecked. Members live in a plain list in source order, duplicates
 * included; a long list gets a hash index at its first search, which readers may race to make and
 * which changes must keep in step or drop. Writing goes through `WriteJson`, whose `indent` serves
 * as both depth and choice of style.
 */
#include "engine/base/json.h"

#include <locale.h>

#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <functional>

#include "engine/base/log.h"
#include "engine/base/text.h"

namespace engine {
namespace detail {

// Positions in the list by hash, open addressing; 0 is free, else position + 1. A later member of the same name
// takes the earlier one's place.
struct JsonIndex {
    // The size is a power of two, so that `size - 1` works as a mask. At least one slot must stay
    // free, or a search for an absent name would never end.
    std::vector<uint32_t> slots;

    void Put(const std::vector<Json::Member>& list, size_t position) {
        size_t mask = slots.size() - 1;
        // Starts at the hash's slot and walks on, wrapping at the end, until a slot is free or
        // holds the same name. Putting positions in rising order therefore leaves the last
        // duplicate in the index.
        for (size_t at = std::hash<std::string_view>()(list[position].first) & mask;; at = (at + 1) & mask)
            if (!slots[at] || list[slots[at] - 1].first == list[position].first) {
                slots[at] = uint32_t(position + 1);
                return;
            }
    }
};

// Up to this many members a plain walk is used and no index is made.
constexpr size_t longJsonList = 16;

// The index stays behind; the copy makes its own when a long list is first searched. A move can
// take it along, as it holds positions and no addresses.
JsonMembers::JsonMembers(const JsonMembers& other) : list(other.list) {}
JsonMembers::JsonMembers(JsonMembers&& other) noexcept
    : list(std::move(other.list)), index_(other.index_.exchange(nullptr)) {}
JsonMembers& JsonMembers::operator=(JsonMembers other) noexcept {
    list.swap(other.list);
    // Exchanges the two indexes just as the lists were swapped. The old ones go with `other`,
    // which was passed by value, so assigning a value to itself works too.
    other.index_.store(index_.exchange(other.index_.load()));
    return *this;
}
JsonMembers::~JsonMembers() {
    DropIndex();
}
void JsonMembers::DropIndex() {
    delete index_.exchange(nullptr);
}

const Json* JsonMembers::Find(std::string_view key) const {
    if (list.size() <= longJsonList) {
        // Backwards, so that the last of several members with one name wins, as it does in the
        // index.
        for (size_t i = list.size(); i-- > 0;)
            if (list[i].first == key) return &list[i].second;
        return nullptr;
    }
    JsonIndex* found = index_.load(std::memory_order_acquire);
    if (!found) {
        auto* made = new JsonIndex;
        // At most a quarter of the slots are taken at first: 17 members want 68, so 64 is doubled
        // to 128.
        size_t room = 64;
        while (room < list.size() * 4) room *= 2;
        made->slots.resize(room);
        for (size_t i = 0; i < list.size(); ++i) made->Put(list, i);
        // Several readers may get here at once, and one index is published. For the others the
        // failed exchange puts the winner's into `found`, and they delete their own.
        if (index_.compare_exchange_strong(found, made, std::memory_order_acq_rel))
            found = made;
        else
            delete made;  // another reader was faster
    }
    size_t mask = found->slots.size() - 1;
    // A free slot ends the search: had the name been put in, it would stand before that slot.
    for (size_t at = std::hash<std::string_view>()(key) & mask; found->slots[at]; at = (at + 1) & mask)
        if (auto& member = list[found->slots[at] - 1]; member.first == key) return &member.second;
    return nullptr;
}

Json& JsonMembers::Add(std::string key, Json value) {
    list.emplace_back(std::move(key), std::move(value));
    if (JsonIndex* known = index_.load()) {
        // Keeps the index at most half full. With 128 slots the 64th member still goes in, the
        // 65th drops the index, and the next search makes one with 512. Dropping needs the tree
        // alone, as a reader could still be using it.
        if (known->slots.size() < list.size() * 2)
            DropIndex();
        else
            known->Put(list, list.size() - 1);
    }
    return list.back().second;
}

bool JsonMembers::Remove(std::string_view key) {
    if (!Find(key)) return false;
    // Erasing shifts the later positions, so the index would point at wrong members. All members
    // of this name go, or an earlier duplicate would come to light.
    DropIndex();
    std::erase_if(list, [&](auto& member) { return member.first == key; });
    return true;
}
}  // namespace detail

namespace {
// What the const `operator[]` gives for anything missing. It is null and has no members or
// entries, so a further `[]` on it lands here again.
constinit const Json absentJson;

class JsonParser {
public:
    JsonParser(std::string_view text, std::string_view name, JsonRules rules)
        : at_(text.data()), end_(text.data() + text.size()), name_(name), written_(rules == JsonRules::Written) {
        // Columns are counted from behind the mark, so the first visible character is in column 1.
        if (text.starts_with("\xEF\xBB\xBF")) at_ += 3;
        lineStart_ = at_;
    }

    Json Whole() {
        Json json = Value(0);
        Space();
        if (at_ != end_) Fail("nothing may follow the value");
        return json;
    }

private:
    // Bounds the recursion, and with it the stack that a text can use up. The outermost value has
    // depth 0; 512 still passes, 513 fails.
    static constexpr int deepest = 512;

    [[noreturn]] void Fail(std::string_view what) const { FailAt(at_, what); }
    // `place` must lie in the current line, as the column is counted in bytes from `lineStart_`.
    // Texts and numbers never run over a line's end, so their beginnings qualify.
    [[noreturn]] void FailAt(const char* place, std::string_view what) const {
        throw JsonError(Print("{}:{}:{}: {}", name_, line_, place - lineStart_ + 1, what));
    }

    void Space() {
        for (; at_ != end_; ++at_) {
            if (*at_ == '\n') {
                ++line_;
                lineStart_ = at_ + 1;
            } else if (written_ && *at_ == '/' && end_ - at_ > 1 && at_[1] == '/') {
                auto* stop = static_cast<const char*>(std::memchr(at_, '\n', size_t(end_ - at_)));
                // Stops one byte short, so the loop's own step lands on the line end and counts
                // it, or on `end_` when the comment is the last thing.
                at_ = (stop ? stop : end_) - 1;
            } else if (*at_ != ' ' && *at_ != '\t' && *at_ != '\r') {
                return;
            }
        }
    }

    bool Take(char c) {
        Space();
        if (at_ == end_ || *at_ != c) return false;
        ++at_;
        return true;
    }

    // Checks no further than the word itself: in `truex` the `x` is left for the caller, which
    // finds no comma, bracket or end there and fails.
    void Word(std::string_view word) {
        if (std::string_view(at_, size_t(end_ - at_)).starts_with(word))
            at_ += word.size();
        else
            Fail("a value is expected here");
    }

    Json Value(int depth) {
        Space();
        if (at_ == end_) Fail("the text ends too early");
        if (depth > deepest) Fail("nested too deeply");
        // Kept from before the value is read, since a list or an object moves `line_` on. It is
        // stored last because the assignments to `json` replace its `line` as well.
        int here = line_;
        Json json;
        switch (*at_) {
            case '{':
                json = ObjectValue(depth);
                break;
            case '[':
                json = ArrayValue(depth);
                break;
            case '"':
                json = TextValue();
                break;
            case 't':
                Word("true"), json = true;
                break;
            case 'f':
                Word("false"), json = false;
                break;
            case 'n':
                Word("null");
                break;
            default:
                json = NumberValue();
        }
        json.line = here;
        return json;
    }

    Json ObjectValue(int depth) {
        ++at_;
        detail::JsonMembers members;
        if (!Take('}')) {
            for (;;) {
                Space();
                if (at_ == end_ || *at_ != '"') Fail("a member's name in double quotes is expected here");
                std::string key = TextValue();
                if (!Take(':')) Fail("a ':' is expected after a member's name");
                // Appends without looking for the name, so duplicates stay in the list and reading
                // a long object needs no index.
                members.Add(std::move(key), Value(depth + 1));
                if (Take('}')) break;
                if (!Take(',')) Fail("a ',' or a '}' is expected here");
                // Looked for only after a comma, so `{"a": 1,}` passes in written files while
                // `{,}` fails under either rules.
                if (written_ && Take('}')) break;
            }
        }
        return Json(std::move(members));
    }

    Json ArrayValue(int depth) {
        ++at_;
        Json::Array items;
        if (!Take(']')) {
            for (;;) {
                items.push_back(Value(depth + 1));
                if (Take(']')) break;
                if (!Take(',')) Fail("a ',' or a ']' is expected here");
                if (written_ && Take(']')) break;
            }
        }
        return items;
    }

    // Leaves the cursor behind the last digit, or on the character that is no digit, so that the
    // error points there.
    char32_t Unit() {  // four hexadecimal digits
        char32_t unit = 0;
        for (int i = 0; i < 4; ++i, ++at_) {
            if (at_ == end_) Fail("the text ends too early");
            int digit = HexDigit(*at_);
            if (digit < 0) Fail("four hexadecimal digits are expected after \\u");
            unit = unit * 16 + char32_t(digit);
        }
        return unit;
    }

    std::string TextValue() {
        const char* open = at_++;
        std::string text;
        for (;;) {
            // Copies whole runs between quotes, escapes and control characters. The cast matters
            // where `char` is signed: bytes of UTF-8 from 0x80 up would otherwise count as below
            // 0x20.
            const char* run = at_;
            while (at_ != end_ && *at_ != '"' && *at_ != '\\' && static_cast<unsigned char>(*at_) >= 0x20) ++at_;
            text.append(run, at_);
            if (at_ == end_) FailAt(open, "this text has no closing quote");
            char c = *at_;
            if (c == '"') break;
            if (c != '\\') {
                // Blames the opening quote, because a forgotten closing one shows up only at the
                // line's end.
                if (c == '\n') FailAt(open, "this text has no closing quote in its line");
                if (c != '\t' || !written_) Fail("a control character must be written as an escape");
                text += c;
                ++at_;
                continue;
            }
            if (++at_ == end_) FailAt(open, "this text has no closing quote");
            switch (char escape = *at_++) {
                case '"':
                case '\\':
                case '/':
                    text += escape;
                    break;
                case 'b':
                    text += '\b';
                    break;
                case 'f':
                    text += '\f';
                    break;
                case 'n':
                    text += '\n';
                    break;
                case 'r':
                    text += '\r';
                    break;
                case 't':
                    text += '\t';
                    break;
                case 'u': {
                    char32_t c = Unit();
                    // Characters above U+FFFF are written as two escapes. D83D and DE00 give
                    // 0x10000 + (0x3D << 10) + 0x200 = 0x1F600. Six more bytes are needed for the
                    // second escape.
                    if (c >= 0xD800 && c < 0xDC00 && end_ - at_ >= 6 && at_[0] == '\\' && at_[1] == 'u') {
                        const char* back = at_;
                        at_ += 2;
                        char32_t low = Unit();
                        if (low >= 0xDC00 && low < 0xE000)
                            c = 0x10000 + ((c - 0xD800) << 10) + (low - 0xDC00);
                        else
                            at_ = back;
                    }
                    AppendCodePoint(text, c >= 0xD800 && c < 0xE000 ? U'\xFFFD' : c);
                    break;
                }
                default:
                    // Back onto the letter after the backslash, where the error belongs.
                    --at_, Fail("no such escape");
            }
        }
        ++at_;
        // Done on the finished text, and only when needed, so a valid one isn't converted twice.
        if (!IsUtf8(text)) text = Encode(Decode(text));
        return text;
    }

    // Checks the form by hand first, because `from_chars` would also take things that JSON
    // forbids, such as `01` or `inf`. The checked range is then converted to the narrowest kind
    // that holds it.
    Json NumberValue() {
        const char* start = at_;
        auto digits = [&] {
            const char* first = at_;
            while (at_ != end_ && *at_ >= '0' && *at_ <= '9') ++at_;
            return at_ != first;
        };
        if (*at_ == '-') ++at_;
        const char* whole = at_;
        if (!digits()) FailAt(start, "a value is expected here");
        if (*whole == '0' && at_ - whole > 1) FailAt(start, "a number can't begin with 0");
        bool integer = true;
        if (at_ != end_ && *at_ == '.') {
            ++at_;
            integer = false;
            if (!digits()) FailAt(start, "digits are expected after the point");
        }
        if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
            ++at_;
            integer = false;
            if (at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
            if (!digits()) FailAt(start, "digits are expected in the exponent");
        }
        // A double keeps the sign of -0, which an integer would lose. Leading zeros were refused
        // above, so a first digit 0 here means zero itself.
        if (integer && !(*start == '-' && *whole == '0')) {  // -0 is a fraction's zero
            int64_t number;
            if (std::from_chars(start, at_, number).ec == std::errc()) return number;
            // For 9223372036854775808 and up to 2^64 - 1. Anything larger, or below -2^63, falls
            // through and becomes a double.
            uint64_t big;
            if (std::from_chars(start, at_, big).ec == std::errc()) return big;
        }
        double number = 0;
        // `from_chars` leaves `number` alone when it is out of range, so `strtod_l` decides: 1e400
        // becomes infinite and 1e-400 zero. It needs a text with a closing zero byte, hence the
        // copy.
        if (std::from_chars(start, at_, number).ec == std::errc::result_out_of_range) {  // zero or infinite
            static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);          // scripts may set another one
            number = strtod_l(std::string(start, at_).c_str(), nullptr, plain);
        }
        return number;
    }

    const char* at_;
    const char* end_;
    const char* lineStart_;
    int line_ = 1;
    std::string_view name_;
    bool written_;
};

void WriteJsonText(std::string& out, const std::string& text) {
    // The converted text is valid, so this calls itself once at most.
    if (!IsUtf8(text)) return WriteJsonText(out, Encode(Decode(text)));
    out += '"';
    // Everything before `done` is already written. Plain characters are only passed over and then
    // appended in one piece before the next escape or at the end.
    size_t done = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (static_cast<unsigned char>(c) >= 0x20 && c != '"' && c != '\\') continue;
        out.append(text, done, i - done);
        done = i + 1;
        out += '\\';
        switch (c) {
            case '"':
            case '\\':
                out += c;
                break;
            case '\b':
                out += 'b';
                break;
            case '\f':
                out += 'f';
                break;
            case '\n':
                out += 'n';
                break;
            case '\r':
                out += 'r';
                break;
            case '\t':
                out += 't';
                break;
            default:
                out += "u00";
                out += "0123456789abcdef"[c >> 4];
                out += "0123456789abcdef"[c & 15];
        }
    }
    out.append(text, done);
    out += '"';
}

// `indent` below 0 writes everything on one line.
void WriteJson(std::string& out, const Json& json, int indent) {
    auto line = [&](int depth) {
        if (indent < 0) return;
        out += '\n';
        out.append(size_t(depth) * 2, ' ');
    };
    // A negative indent is handed down unchanged, so everything inside stays on one line too.
    int inner = indent < 0 ? indent : indent + 1;
    if (json.IsObject()) {
        out += '{';
        bool first = true;
        for (auto& [key, value] : json.Members()) {
            if (!first) out += ',';
            first = false;
            line(inner);
            WriteJsonText(out, key);
            out += indent < 0 ? ":" : ": ";
            WriteJson(out, value, inner);
        }
        if (!first) line(indent);
        out += '}';
    } else if (json.IsArray()) {
        // Just lists of at most 16 entries, all numbers, stay on one line; one text or list among
        // them puts each entry on its own.
        bool flat = indent >= 0 && json.size() <= 16;
        for (size_t i = 0; flat && i < json.size(); ++i) flat = json[i].IsNumber();
        out += '[';
        bool first = true;
        for (const Json& item : json) {
            if (!first) out += flat ? ", " : ",";
            first = false;
            if (!flat) line(inner);
            WriteJson(out, item, inner);
        }
        if (!first && !flat) line(indent);
        out += ']';
    } else if (json.IsText()) {
        WriteJsonText(out, json.Text());
    } else if (json.IsBool()) {
        out += json.Bool() ? "true" : "false";
    } else if (json.IsInteger()) {
        // Asks with two fallbacks to learn whether the number fits int64_t. For 2^63 the answers
        // are -1 and 0, both tests fail, and it is written unsigned; -1 itself passes the second
        // test.
        if (int64_t number = json.Int(-1); number >= 0 || json.Int(0) < 0)
            detail::Append(out, number);
        else
            detail::Append(out, json.UInt());
    } else if (json.IsNumber() && std::isfinite(json.Number())) {
        detail::Append(out, json.Number());
    } else {
        out += "null";
    }
}
}  // namespace

Json::Json(float number) {
    double same = number;
    if (std::isfinite(number)) {
        char buffer[40];
        auto end = std::to_chars(buffer, buffer + sizeof buffer, number).ptr;
        // Reads the shortest text back as a double: 0.1f widened directly would be
        // 0.10000000149011612, this way it is 0.1. Infinite numbers and NaN are just widened.
        std::from_chars(buffer, end, same);
    }
    value_ = same;
}

Json Json::Parse(std::string_view text, std::string_view sourceName, JsonRules rules) {
    return JsonParser(text, sourceName, rules).Whole();
}

std::string Json::Compact() const {
    std::string out;
    WriteJson(out, *this, -1);
    return out;
}

std::string Json::Pretty() const {
    std::string out;
    WriteJson(out, *this, 0);
    out += '\n';
    return out;
}

const char* Json::KindName() const {
    // In the order of the alternatives in `value_`; a change there must be made here too. The
    // three kinds of number share one name, so `Expect` doesn't tell them apart.
    constexpr const char* names[] = {"null",     "true or false", "a number", "a number",
                                     "a number", "a text",        "a list",   "an object"};
    return names[value_.index()];
}

void Json::Expect(std::string_view kind, std::initializer_list<std::string_view> keys, std::string_view file) const {
    // Absent and null members pass silently, so null can stand for a setting left out. `kind` must
    // be spelled exactly as `KindName` has it.
    for (std::string_view key : keys)
        if (const Json* member = Find(key); member && !member->IsNull() && member->KindName() != kind)
            Warn("{}:{}: \"{}\" wants {}, not {}", file, member->line, key, kind, member->KindName());
}

bool Json::Bool(bool fallback) const {
    auto* found = std::get_if<bool>(&value_);
    return found ? *found : fallback;
}

double Json::Number(double fallback) const {
    if (auto* number = std::get_if<double>(&value_)) return *number;
    if (auto* number = std::get_if<int64_t>(&value_)) return double(*number);
    if (auto* number = std::get_if<uint64_t>(&value_)) return double(*number);
    return fallback;
}

int64_t Json::Int(int64_t fallback) const {
    if (auto* number = std::get_if<int64_t>(&value_)) return *number;
    if (auto* number = std::get_if<uint64_t>(&value_))
        return *number <= uint64_t(INT64_MAX) ? int64_t(*number) : fallback;
    if (auto* number = std::get_if<double>(&value_))
        if (*number >= -0x1p63 && *number < 0x1p63) return int64_t(*number);
    return fallback;
}

uint64_t Json::UInt(uint64_t fallback) const {
    if (auto* number = std::get_if<uint64_t>(&value_)) return *number;
    if (auto* number = std::get_if<int64_t>(&value_)) return *number >= 0 ? uint64_t(*number) : fallback;
    if (auto* number = std::get_if<double>(&value_))
        if (*number > -1 && *number < 0x1p64) return uint64_t(*number);
    return fallback;
}

std::string Json::Text(std::string_view fallback) const {
    auto* found = std::get_if<std::string>(&value_);
    return found ? *found : std::string(fallback);
}

const Json* Json::Find(std::string_view key) const {
    auto* members = std::get_if<detail::JsonMembers>(&value_);
    return members ? members->Find(key) : nullptr;
}

Json* Json::Find(std::string_view key) {
    // Casting const away is allowed, as this object isn't const. Through the pointer a value may
    // change but not its name, so an index stays right.
    return const_cast<Json*>(std::as_const(*this).Find(key));
}

const Json& Json::operator[](std::string_view key) const {
    auto* found = Find(key);
    return found ? *found : absentJson;
}

const std::vector<Json::Member>& Json::Members() const {
    static const std::vector<Member> none;
    auto* members = std::get_if<detail::JsonMembers>(&value_);
    return members ? members->list : none;
}

Json& Json::Set(std::string_view key, Json member) {
    if (!IsObject()) value_ = detail::JsonMembers();
    // Replaces the value in place: order and index stay as they are. Of several members with this
    // name only the last, the one that `Find` sees, is changed.
    if (Json* found = Find(key)) return *found = std::move(member);
    return std::get<detail::JsonMembers>(value_).Add(std::string(key), std::move(member));
}

bool Json::Remove(std::string_view key) {
    auto* members = std::get_if<detail::JsonMembers>(&value_);
    return members && members->Remove(key);
}

const Json& Json::operator[](size_t index) const {
    auto& items = Items();
    return index < items.size() ? items[index] : absentJson;
}

const Json::Array& Json::Items() const {
    static const Array none;
    auto* items = std::get_if<Array>(&value_);
    return items ? *items : none;
}

size_t Json::size() const {
    // Duplicate members count one by one; a text, a number or null has size 0.
    return IsObject() ? Members().size() : Items().size();
}

Json& Json::Add(Json item) {
    // Any other content is discarded first. The reference given back holds until the list grows
    // again.
    if (!IsArray()) value_ = Array();
    return std::get<Array>(value_).emplace_back(std::move(item));
}

bool Json::operator==(const Json& other) const {
    if (IsNumber() && other.IsNumber()) {
        // Both are needed, as each gives 0 for what it can't hold: 0 and 2^63 agree in `Int` but
        // not in `UInt`, -1 and 0 the other way round.
        if (IsInteger() && other.IsInteger()) return Int() == other.Int() && UInt() == other.UInt();
        // An integer and a fraction meet as doubles, so 3 equals 3.0.
        return Number() == other.Number();
    }
    if (value_.index() != other.value_.index()) return false;
    if (IsObject()) return Members() == other.Members();
    if (IsArray()) return Items() == other.Items();
    if (IsText()) return std::get<std::string>(value_) == std::get<std::string>(other.value_);
    // Two nulls get here as well; both give the fallback false and so are equal.
    return Bool() == other.Bool();
}
}  // namespace engine
