/*
 * Turns a Lua table into the bytes of a message, written from the end of a buffer towards its
 * start, so that a nested length is known once its content stands. One encoder serves one call: it
 * borrows the buffer kept in the state, walks the fields from last to first and returns a Lua
 * string. Nested messages recurse, with their values at absolute places on the Lua stack. The top
 * of that stack is passed down instead of asked for, so pushes and pops must match what the
 * callers count. Type descriptions gain their getter functions when their first table is written.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "engine/base/text.h"
#include "engine/script/calling_line.h"
#include "engine/script/int64.h"
#include "engine/script/pb/detail/state.h"
#include "engine/script/pb/detail/wire.h"

namespace engine::pb {
namespace {

/// Writes from the back to the front: when a length is due, what it measures stands there already.
/// Numbers are written as eight bytes that end where they should; what is too much is written over by what follows.
class BackBuffer {
public:
    // The kept vector is empty while this one is in use, so an encode that a hook starts meanwhile
    // gets memory of its own. `front_` begins one past the last byte, which means that nothing is
    // written yet.
    explicit BackBuffer(std::vector<uint8_t>& kept) : kept_(kept) {
        bytes_.swap(kept);
        if (bytes_.size() < 1024) bytes_.resize(1024);
        start_ = bytes_.data();
        front_ = start_ + bytes_.size();
    }
    ~BackBuffer() {
        // Up to 1 MiB the memory goes back for the next call; a larger buffer is freed, so one
        // huge message doesn't hold its memory for good. After a nested encode the swap puts the
        // outer buffer in the place of the inner one.
        if (bytes_.size() <= (size_t(1) << 20)) kept_.swap(bytes_);
    }
    BackBuffer(const BackBuffer&) = delete;
    BackBuffer& operator=(const BackBuffer&) = delete;

    const uint8_t* Data() const { return front_; }
    // Callers remember sizes and not pointers: growing moves the bytes but leaves their distance
    // from the end alone.
    size_t Size() const { return bytes_.data() + bytes_.size() - front_; }

    void Raw(const void* data, size_t size) {
        // Exactly `size` bytes are touched here, without the overhang that numbers have.
        front_ = Room(size) - size;
        std::memcpy(front_, data, size);
    }
    void Fixed32(const WrittenTag& tag, uint32_t value) {
        // The value goes in first because the tag must stand before it. Shifted by 32 bits, its
        // four bytes are the last of the eight on a little-endian machine. The two stores reach
        // back 4 + 8 = 12 bytes, within the 16 asked for.
        front_ = Put(Put(Room(16), uint64_t(value) << 32, 4), tag.ending, tag.size);
    }
    // Here the stores reach back 8 + 8 bytes, all of the room asked for.
    void Fixed64(const WrittenTag& tag, uint64_t value) { front_ = Put(Put(Room(16), value, 8), tag.ending, tag.size); }
    /// The lengths of numbers change all the time, so up to 28 bits no branch hangs on them.
    void Varint(const WrittenTag& tag, uint64_t value) {
        // At worst ten bytes of number and the eight-byte store of the tag, 18 in all.
        uint8_t* p = Room(24);
        if (value < 0x80) {
            p = Put(p, value << 56, 1);
        } else if (value >> 28) [[unlikely]] {
            p = PutLong(p, value);
        } else {
            // `more` is how many bytes follow the first: the place of the highest bit divided by
            // seven. Times 37 and a shift by 8 gives that exactly for the places 7 to 27, the ones
            // that get here.
            uint32_t number = uint32_t(value), more = (31 - __builtin_clz(number | 1)) * 37 >> 8;  // divided by 7
            // Spreads the groups of seven bits to one per byte, first the halves of 14 bits, then
            // the groups within each half; the third step marks all bytes but the last as
            // continued. For 300, which is 0x12C, the highest bit is 8 and `more` is 1; the spread
            // gives 0x22C, the mark 0x2AC, and the bytes are AC 02.
            number = (number & 0x3FFF) | (number & 0xFFFC000) << 2;
            number = (number & 0x7F007F) | (number & 0x3F803F80) << 1;
            number |= 0x808080 & ((1u << more * 8) - 1);
            p = Put(p, uint64_t(number) << (56 - more * 8), more + 1);
        }
        // An empty tag has the size 0 and doesn't move the front, so the same code writes bare
        // numbers.
        front_ = Put(p, tag.ending, tag.size);
    }

private:
    /// The front, with at least so many bytes before it.
    uint8_t* Room(size_t size) {
        // Growing moves the buffer, so a pointer into it must be taken from the answer of this
        // method and not from before the call.
        if (size_t(front_ - start_) < size) [[unlikely]]
            Grow(size);
        return front_;
    }
    static uint8_t* Put(uint8_t* p, uint64_t ending, uint32_t size) {
        // Stores eight bytes that end at `p`, of which only the last `size` count. The others fall
        // on free bytes, so eight of them must lie before `p` even when a single byte is written.
        std::memcpy(p - 8, &ending, 8);
        return p - size;
    }
    [[gnu::noinline]] static uint8_t* PutLong(uint8_t* p, uint64_t value) {
        // These bytes are written forwards, so their count comes first: 2^28 takes 28 / 7 + 1 = 5,
        // and a number with its top bit set takes ten. A zero would make `__builtin_clzll`
        // undefined, but only values from 2^28 on come here.
        uint8_t* first = p -= (63 - __builtin_clzll(value)) / 7 + 1;
        for (; value >= 0x80; value >>= 7) *p++ = uint8_t(value) | 0x80;
        *p = uint8_t(value);
        return first;
    }
    [[gnu::noinline]] void Grow(size_t size) {
        // Adding `size` before doubling makes enough room even for a text larger than the whole
        // buffer.
        std::vector<uint8_t> larger((bytes_.size() + size) * 2);
        // Taken before the swap, because Size measures against the vector that `front_` points
        // into.
        size_t used = Size();
        std::memcpy(larger.data() + larger.size() - used, front_, used);
        bytes_.swap(larger);
        start_ = bytes_.data();
        front_ = start_ + bytes_.size() - used;
    }

    std::vector<uint8_t>& kept_;
    std::vector<uint8_t> bytes_;
    uint8_t *start_, *front_;
};

/// Reads a table's fields with one call of a Lua function made for its type, `return t.id, t.name, t.hp`, and writes
/// the values from the last to the first.
///
/// Each call into Lua's API costs as much as writing a number. So a value is read as what it should be, and looked at
/// more closely when that gives nothing; and the functions know the top of the stack instead of asking for it.
class Encoder : public Call {
public:
    // The base is built first, so `state_` is there when the buffer is borrowed from it.
    explicit Encoder(lua_State* L) : Call(L, "pb.encode", true), out_(state_.buffer) {}

    int Run() {
        const MessageType& type = NamedType();
        Trail here{nullptr, &type};
        trail_ = &here;
        Message(type, DataSlot, Top);
        // Lua copies the bytes, so the buffer can go back to the state when the encoder ends.
        lua_pushlstring(L_, reinterpret_cast<const char*>(out_.Data()), out_.Size());
        return 1;
    }

private:
    /// Which values are written: all of them, so that nil is a fault; all but nil; all but nil and the kind's default.
    enum Rule { Always, WhenThere, WhenNotZero };

    // Bounds the stack that a long list takes. Message reserves room by this number.
    static constexpr int listPart = 16;  // so many values of a list stand on the stack at once
    // So many tables of a type are searched for unknown names; later ones cost a comparison only.
    static constexpr int looks = 8;

    /// Writes the fields of the table at `value`. The stack ends at `top`, then and afterwards.
    void Message(const MessageType& type, int value, int top) {
        // Level 100 is still written and level 101 fails, which also ends the recursion of a table
        // that holds itself.
        if (++depth_ > maxDepth) Fail("the nesting is too deep, or a table contains itself");
        const int oldTop = top;
        if (hooksOn_) {
            luaL_checkstack(L_, 16, "pb.encode");
            // The hook gets a second reference to the table, and its result takes that slot. From
            // here on `value` and `top` mean the result, while the caller's table stays where it
            // was.
            lua_pushvalue(L_, value);
            RunHook(type);
            value = ++top;
            if (!lua_istable(L_, value)) FailValue("a table from the hook", value);
        }
        if (!type.hasGetters) [[unlikely]]
            MakeGetters(type);
        if (type.looked < looks) [[unlikely]]
            LookForSlips(type, value);
        // Each level of nesting reserves its own share: one chunk of field values, one part of a
        // list, and some room for keys and calls.
        if (!lua_checkstack(L_, Plans::getterFields + listPart + 16)) Fail("there is no more room on Lua's stack");
        // Only what the table itself holds is written, not the defaults that a metatable shows.
        bool plain = !lua_getmetatable(L_, value);
        if (!plain) lua_pop(L_, 1);

        Trail here{trail_, &type};
        trail_ = &here;
        int left = int(type.fields.size());
        // The last chunk, which may be a short one, goes first, so the bytes end up in the order
        // of `fields`. Were `getterFields` 50, then 120 fields would go as 100 to 119, 50 to 99
        // and 0 to 49. Without fields the loop doesn't run and the message is empty.
        for (int chunk = (left - 1) / Plans::getterFields; left > 0; --chunk) {
            const int first = chunk * Plans::getterFields, count = left - first;
            const Field* fields = &type.fields[first];
            if (plain) {
                // The getter leaves `count` values, nil for absent ones, so the field at i - 1
                // stands at top + i whatever the table holds.
                lua_rawgeti(L_, FunctionsSlot, type.firstGetter + chunk);
                lua_pushvalue(L_, value);
                lua_call(L_, 1, count);
            } else {
                // Raw reads lay the values out in the same way but pass by `__index`, at the price
                // of two API calls per field.
                for (int i = 0; i < count; ++i) {
                    lua_rawgeti(L_, NamesSlot, fields[i].name);
                    lua_rawget(L_, value);
                }
            }
            for (int i = count; i > 0; --i) {
                const Field& field = fields[i - 1];
                here.field = &field;
                // A field that tells absence from zero keeps a zero that is there; another one
                // leaves it out unless the options ask for it. Lists and maps take no such rule,
                // as their elements are written even when zero.
                if (field.repeated)
                    Repeated(field, top + i, top + count);
                else
                    Value(field, top + i, top + count, field.written,
                          field.presence || options_.encodeDefaults ? WhenThere : WhenNotZero);
            }
            // Drops this chunk before the next is read, so a type with many fields needs no more
            // stack than one chunk.
            lua_settop(L_, top);
            left = first;
        }
        trail_ = here.outer;
        // Takes the hook's result off, so the caller finds the stack as it was. After an exception
        // these last steps don't run, and the encoder isn't used again then.
        if (top != oldTop) lua_settop(L_, oldTop);
        --depth_;
    }

    /// LuaJIT doesn't compile these functions: a trace holds for one set of present fields, and where that changes from
    /// table to table, the ways out of the traces take twice as long as the plain interpreter.
    void MakeGetters(const MessageType& type) {
        // A type with more fields than `getterFields` gets several functions, at consecutive
        // numbers from `firstGetter` on, which is how Message finds them by chunk.
        for (size_t first = 0; first < type.fields.size(); first += Plans::getterFields) {
            std::string source = "return function(t) return ";
            for (size_t i = first; i < std::min(first + Plans::getterFields, type.fields.size()); ++i)
                source += Print("{}t[{}]", i > first ? "," : "", QuotedForLua(type.fields[i].text));
            source += " end";
            if (luaL_loadbuffer(L_, source.data(), source.size(), "=pb fields")) lua_error(L_);
            // The loaded chunk is run once to get the getter that it returns.
            lua_call(L_, 0, 1);
            luaJIT_setmode(L_, -1, LUAJIT_MODE_FUNC | LUAJIT_MODE_OFF);
            lua_rawseti(L_, FunctionsSlot, type.firstGetter + int(first / Plans::getterFields));
        }
        // Set last, so that a failure on the way leaves the functions to be made again.
        type.hasGetters = true;
    }

    /// A name that the message doesn't have is a slip of the pen, which its first tables show already.
    void LookForSlips(const MessageType& type, int value) {
        ++type.looked;
        luaL_checkstack(L_, 8, "pb.encode");
        lua_pushnil(L_);
        while (lua_next(L_, value)) {
            // The value goes at once; the key stays, because lua_next needs it for the next step.
            lua_pop(L_, 1);
            // The kind is asked first, since reading a number key as text would change it in place
            // and lead lua_next astray.
            if (lua_type(L_, -1) != LUA_TSTRING) continue;
            const std::string_view name = lua_tostring(L_, -1);
            auto is = [&](const Field& field) { return field.text == name; };
            if (std::ranges::any_of(type.fields, is)) continue;
            std::vector<std::string> known;
            for (const Field& field : type.fields) known.push_back(field.text);
            WarnScript(
                Print("the message {} has no \"{}\"{}; it isn't sent", type.name, name, DidYouMean(name, known)));
        }
    }

    void Repeated(const Field& field, int value, int top) {
        int kind = lua_type(L_, value);
        // An absent list and an empty one come out alike, as no bytes.
        if (kind == LUA_TNIL) return;
        if (kind != LUA_TTABLE) FailValue("a table", value);
        if (field.map)
            Map(field, value, top);
        else
            List(field, value, top);
    }

    void List(const Field& field, int list, int top) {
        const size_t before = out_.Size();
        // Packed elements stand bare behind one common tag and length, so they get the empty tag.
        const WrittenTag tag = field.packed ? WrittenTag() : field.written;
        // Parts are taken from the end. Of 20 elements the first round pushes 5 to 20 and writes
        // them from 20 down, the second does the same with 1 to 4. The length is that of Lua's
        // `#`; a hole within it is read as nil, which is a fault for an element.
        for (int left = int(lua_objlen(L_, list)); left > 0;) {
            const int first = std::max(left - listPart, 0);
            for (int i = first; i < left;) lua_rawgeti(L_, list, ++i);
            for (const int partTop = top + left - first; left > first; --left) {
                trail_->element = left;
                Element(field, top + left - first, partTop, tag);
            }
            lua_settop(L_, top);
        }
        trail_->element = 0;
        // An empty packed list leaves nothing, not even a tag with the length 0.
        if (field.packed && out_.Size() != before) out_.Varint(field.written, out_.Size() - before);
    }

    void Map(const Field& field, int map, int top) {
        const MessageType& entry = MessageOf(field);
        // A map is written as a list of small messages, with the key as the first field and the
        // value as the second.
        const Field &key = entry.fields[0], &value = entry.fields[1];
        lua_pushnil(L_);
        while (lua_next(L_, map)) {
            size_t before = out_.Size();
            // The value goes first, so that the key comes to stand before it. Both are written
            // even when zero or empty.
            Element(value, top + 2, top + 2, value.written);
            lua_pushvalue(L_, top + 1);  // reading a number as text changes the value on the stack
            Element(key, top + 3, top + 3, key.written);
            out_.Varint(field.written, out_.Size() - before);
            // Leaves the untouched key, from which lua_next goes on. Entries follow the order of
            // that walk, so tables with equal content may give different bytes.
            lua_settop(L_, top + 1);
        }
    }

    void Element(const Field& field, int value, int top, const WrittenTag& tag) {
        Value(field, value, top, tag, Always);
    }

    /// Writes one value behind its tag.
    [[gnu::always_inline]] void Value(const Field& field, int value, int top, const WrittenTag& tag, Rule rule) {
        switch (field.kind) {
            case Kind::Double:
                // The bits are compared and not the number, so a negative zero is written although
                // it equals 0.
                if (double number; ReadNumber(value, rule, number) && !Omits(rule, std::bit_cast<uint64_t>(number)))
                    out_.Fixed64(tag, std::bit_cast<uint64_t>(number));
                return;
            case Kind::Float:
                // Judged after rounding: 1e-60 becomes zero as a float and is then left out like
                // any zero under WhenNotZero.
                if (double number; ReadNumber(value, rule, number))
                    if (uint32_t bits = std::bit_cast<uint32_t>(float(number)); !Omits(rule, bits))
                        out_.Fixed32(tag, bits);
                return;
            case Kind::Int32:
                // The sign is extended to 64 bits, as the format wants it, so -1 takes ten bytes.
                if (int32_t number; ReadWhole32(value, rule, number)) out_.Varint(tag, uint64_t(int64_t(number)));
                return;
            case Kind::UInt32:
                // No sign is extended here: 4294967295 takes five bytes.
                if (int32_t number; ReadWhole32(value, rule, number)) out_.Varint(tag, uint32_t(number));
                return;
            case Kind::SInt32:
                // Zigzag keeps numbers near zero short whatever their sign: -3 becomes 5 and 3
                // becomes 6.
                if (int32_t number; ReadWhole32(value, rule, number))
                    out_.Varint(tag, uint32_t(number) << 1 ^ uint32_t(number >> 31));
                return;
            case Kind::Fixed32:
            case Kind::SFixed32:
                if (int32_t number; ReadWhole32(value, rule, number)) out_.Fixed32(tag, uint32_t(number));
                return;
            case Kind::Int64:
                if (int64_t number; ReadWhole64(value, rule, number)) out_.Varint(tag, uint64_t(number));
                return;
            case Kind::SInt64:
                if (int64_t number; ReadWhole64(value, rule, number))
                    out_.Varint(tag, uint64_t(number) << 1 ^ uint64_t(number >> 63));
                return;
            case Kind::SFixed64:
                if (int64_t number; ReadWhole64(value, rule, number)) out_.Fixed64(tag, uint64_t(number));
                return;
            case Kind::UInt64:
                if (uint64_t number; ReadUnsigned64(value, rule, number)) out_.Varint(tag, number);
                return;
            case Kind::Fixed64:
                if (uint64_t number; ReadUnsigned64(value, rule, number)) out_.Fixed64(tag, number);
                return;
            case Kind::Bool: {
                int kind = lua_type(L_, value);
                if (kind == LUA_TNIL && rule != Always) return;
                if (kind != LUA_TBOOLEAN && kind != LUA_TNUMBER) FailValue("true or false", value);
                // The number 0 means false here, although Lua itself counts it as true.
                bool yes = kind == LUA_TBOOLEAN ? lua_toboolean(L_, value) != 0 : lua_tonumber(L_, value) != 0;
                if (!Omits(rule, yes)) out_.Varint(tag, yes);
                return;
            }
            case Kind::Enum:
                // Only a text is looked up. A number is sent whether or not the enum has it.
                if (int32_t number; lua_type(L_, value) == LUA_TSTRING) {
                    number = EnumNumber(field, value);
                    if (!Omits(rule, number)) out_.Varint(tag, uint64_t(int64_t(number)));
                } else if (ReadWhole32(value, rule, number)) {
                    out_.Varint(tag, uint64_t(int64_t(number)));
                }
                return;
            case Kind::String:
            case Kind::Bytes: {
                size_t size;
                // This takes numbers too, which Lua turns into text in their slot: 12 is sent as
                // "12". Null is left for nil and for values that are neither, such as boxed ids.
                if (const char* text = lua_tolstring(L_, value, &size)) {
                    if (Omits(rule, size)) return;
                    out_.Raw(text, size);
                    out_.Varint(tag, size);
                } else if (rule == Always || !lua_isnil(L_, value)) {
                    IdText(value, tag);
                }
                return;
            }
            case Kind::Group:
            case Kind::Message: {
                int kind = lua_type(L_, value);
                // Presence hangs on nil alone: an empty table is still written, as a tag and the
                // length 0.
                if (kind == LUA_TNIL && rule != Always) return;
                if (kind != LUA_TTABLE) FailValue("a table", value);
                if (field.kind == Kind::Group) {
                    // Going backwards, the closing tag comes first. For field 1 it is 12 and the
                    // opening one 11: the same field number with another wire type.
                    out_.Varint({}, (field.tag & ~7u) | WireGroupEnd);
                    Message(MessageOf(field), value, top);
                    out_.Varint({}, field.tag);
                } else {
                    size_t before = out_.Size();
                    Message(MessageOf(field), value, top);
                    out_.Varint(tag, out_.Size() - before);
                }
            }
        }
    }

    [[gnu::noinline]] void IdText(int value, const WrittenTag& tag) {
        uint64_t size;
        int64_t id;
        std::string digits;
        // The unsigned reading is tried first, and the signed one takes what it refuses.
        if (ReadUInt64(L_, value, size))
            digits = Print("{}", size);
        else if (ReadInt64(L_, value, id))
            digits = Print("{}", id);
        else
            FailValue("a text", value);
        out_.Raw(digits.data(), digits.size());
        out_.Varint(tag, digits.size());
    }

    static bool Omits(Rule rule, uint64_t value) { return value == 0 && rule == WhenNotZero; }

    /// These answer false when there is nothing to write.
    bool ReadNumber(int value, Rule rule, double& number) {
        // lua_tonumber gives 0 for what is no number, so other results are settled with one call.
        // A zero is looked at closer: it may be real, nil, a text or a boxed id. A real one
        // answers true even under WhenNotZero, because the callers judge the converted value by
        // Omits.
        number = lua_tonumber(L_, value);
        if (number != 0) return true;
        int kind = lua_type(L_, value);
        if (kind == LUA_TNIL && rule != Always) return false;
        return kind == LUA_TNUMBER || ReadOddNumber(value, number);
    }
    /// Zero as a text, or a boxed id.
    [[gnu::noinline]] bool ReadOddNumber(int value, double& number) {
        // `number` already holds the 0 of such a text.
        if (lua_isnumber(L_, value)) return true;
        int64_t whole;
        uint64_t size;
        if (ReadInt64(L_, value, whole))
            number = double(whole);
        else if (ReadUInt64(L_, value, size))
            number = double(size);
        else
            FailValue("a number", value);
        return true;
    }
    /// Signed and unsigned numbers alike: the results of bit operations are signed in Lua.
    bool ReadWhole32(int value, Rule rule, int32_t& whole) {
        double number;
        if (!ReadNumber(value, rule, number)) return false;
        // Negating the whole test makes NaN fail too. The lower bound is one below the smallest
        // int32_t because fractions are cut off: -2147483648.5 still fits.
        if (!(number > -2147483649.0 && number < 4294967296.0)) FailValue("a whole number of 32 bits", value);
        // The way through 64 bits keeps the upper half of the range defined: 4294967295 becomes
        // -1, which has the same 32 bits.
        whole = int32_t(int64_t(number));
        // Judged after the cut, so 0.5 counts as zero.
        return !Omits(rule, uint32_t(whole));
    }
    bool ReadWhole64(int value, Rule rule, int64_t& whole) {
        int kind = lua_type(L_, value);
        if (kind == LUA_TNIL && rule != Always) return false;
        // NaN fails both comparisons below, which sends texts and boxed numbers to ReadInt64.
        double number = kind == LUA_TNUMBER ? lua_tonumber(L_, value) : NAN;
        // The bounds lie inside int64_t, whose largest value is about 9.22e18, so the cast can't
        // overflow.
        if (number > -9e18 && number < 9e18) [[likely]]
            whole = int64_t(number);
        else if (!ReadInt64(L_, value, whole))
            FailValue("a whole number of 64 bits", value);
        return !Omits(rule, uint64_t(whole));
    }
    bool ReadUnsigned64(int value, Rule rule, uint64_t& whole) {
        if (lua_isnil(L_, value) && rule != Always) return false;
        if (!ReadUInt64(L_, value, whole)) FailValue("a whole number of 64 bits without a sign", value);
        return !Omits(rule, whole);
    }

    [[gnu::noinline]] int32_t EnumNumber(const Field& field, int value) {
        const EnumType& type = EnumOf(field);
        size_t size;
        const char* text = lua_tolstring(L_, value, &size);
        if (auto found = type.numbers.find({text, size}); found != type.numbers.end()) return found->second;
        // Digits given as a text count as a number if it fits into 32 bits, even one that the enum
        // doesn't have.
        if (int64_t number; ReadInt64(L_, value, number) && number == int32_t(number)) return int32_t(number);
        std::vector<std::string> names;
        for (const auto& entry : type.values) names.push_back(entry.first);
        std::string_view wanted(text, size);
        Fail(Print("the enum \"{}\" has no \"{}\"{}", type.name, wanted, DidYouMean(wanted, names)));
    }

    [[noreturn, gnu::cold, gnu::noinline]] void FailValue(std::string_view wanted, int value) {
        std::string found = luaL_typename(L_, value);
        // Tested by lua_type, because lua_tostring would turn a number into a text in its slot. Of
        // a long text 60 bytes are shown.
        if (lua_type(L_, value) == LUA_TSTRING)
            found = Print("the text \"{}\"", std::string_view(lua_tostring(L_, value)).substr(0, 60));
        if (lua_type(L_, value) == LUA_TNUMBER) found = Print("{}", lua_tonumber(L_, value));
        Fail(Print("{} is expected, not {}", wanted, found));
    }

    BackBuffer out_;
};
}  // namespace

int Encode(lua_State* L) {
    // Makes the four slots that the constructor of Call counts on; missing arguments become nil.
    // The type is checked before the encoder exists, so an error raised there passes over no
    // destructor of it.
    lua_settop(L, 4);
    luaL_checktype(L, 2, LUA_TTABLE);
    return Encoder(L).Run();
}
}  // namespace engine::pb
