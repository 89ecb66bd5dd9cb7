/*
 * Turns protobuf wire bytes into Lua tables. Decode and DecodeLent lay out the Lua stack and start
 * a Decoder, whose Run picks or makes the outermost table and hands it to Fields. Fields reads one
 * tag after another and passes the bytes behind it to List, PackedList, Map, MessageInto or Value;
 * nested messages come back to Fields through MessageInto. Results travel on the Lua stack, so
 * each step must leave it as the next expects. The nesting depth, the memory count and the trail
 * of open messages are shared by the whole run.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "engine/base/text.h"
#include "engine/script/pb/detail/state.h"
#include "engine/script/pb/detail/wire.h"

namespace engine::pb {
namespace {
// Fixed copies wire bytes straight into a number, and the wire is little-endian: on another
// machine the bytes would come out swapped.
static_assert(std::endian::native == std::endian::little);

/// For the tables of one message. Two bytes can ask for a table with all the defaults of its type.
constexpr size_t maxTableBytes = size_t(128) << 20;
/// At most: tables grow by doubling.
constexpr size_t emptyTable = 64, tableEntry = 48;

// The lowest bit is the sign, the rest the size: 0, 1, 2, 3 become 0, -1, 1, -2. For 3, 3 >> 1 is
// 1, and XOR with all ones gives -2.
int64_t ZigZag(uint64_t value) {
    return int64_t(value >> 1 ^ (0 - (value & 1)));
}

/// Reads messages from wire bytes. Values are pushed beside their names and put into the table one by one; tables with
/// defaults come from a Lua function made for each type, whose constant tables Lua copies as a whole.
class Decoder : public Call {
public:
    // The bytes aren't copied, so they must stay valid until Run returns.
    Decoder(lua_State* L, const uint8_t* data, size_t size)
        : Call(L, "pb.decode", false), begin_(data), end_(data + size), names_(NamesSlot) {}

    int Run() {
        const MessageType& type = NamedType();
        Trail top{nullptr, &type};
        trail_ = &top;
        // A table that the caller gives is added to: lists grow, messages merge, single values are
        // replaced. It isn't fresh, so Fields looks up what it holds before it writes lists, maps
        // and messages.
        bool given = lua_istable(L_, GivenSlot);
        if (given)
            lua_pushvalue(L_, GivenSlot);
        else
            PushTable(type, end_ - begin_);
        Fields(type, begin_, end_, !given, 0);
        if (hooksOn_) RunHook(type);
        return 1;
    }

private:
    using Bytes = const uint8_t*;

    uint64_t Varint(Bytes& p, Bytes end) {
        uint64_t value;
        if (!ReadVarint(p, end, value)) [[unlikely]]
            FailAt(p, p < end ? "a number is too long" : "the bytes end inside a number");
        return value;
    }

    /// Tags and lengths have five bytes at most. Of a tag's, 32 bits count: protoc's own reader does the same.
    uint32_t Tag(Bytes& p, Bytes end) {
        // Five bytes carry 35 bits, enough for any 32-bit number. A tag is the field number times
        // 8 plus the wire type, so a tag below 8 means field 0, which doesn't exist: 10 is field 1
        // with wire type 2.
        Bytes start = p;
        uint32_t tag = uint32_t(Varint(p, end));
        if (tag < 8 || p - start > 5) [[unlikely]]
            FailAt(start, "there is no such field number");
        return tag;
    }

    template <class T>
    T Fixed(Bytes& p, Bytes end) {
        // Compares what is left instead of moving `p` first, so `p` never passes `end`. The copy
        // below is needed because wire numbers may lie at any address, aligned or not.
        if (size_t(end - p) < sizeof(T)) [[unlikely]]
            FailAt(p, "the bytes end inside a number");
        T value;
        std::memcpy(&value, p, sizeof value);
        p += sizeof value;
        return value;
    }

    size_t Length(Bytes& p, Bytes end) {
        Bytes start = p;
        uint64_t length = Varint(p, end);
        // Callers add the length to `p` without another check, so it must be proven here to fit
        // what is left.
        if (length > size_t(end - p) || p - start > 5) [[unlikely]]
            FailAt(p, Print("a length of {} where {} bytes are left", length, size_t(end - p)));
        return size_t(length);
    }

    // The place counts from the start of the whole input, in nested messages too, as `begin_`
    // never moves.
    [[noreturn, gnu::cold, gnu::noinline]] void FailAt(Bytes p, std::string_view cause) {
        Fail(Print("{} (at byte {})", cause, size_t(p - begin_)));
    }

    // An estimate that only grows during a run. Callers charge before they make a table or add to
    // it, so a message that is too big fails before its memory is taken.
    void Charge(size_t bytes) {
        tableBytes_ += bytes;
        if (tableBytes_ > maxTableBytes) [[unlikely]]
            Fail("the message needs too much memory");
    }

    void Skip(uint32_t tag, Bytes& p, Bytes end) {
        switch (tag & 7) {
            case WireVarint:
                Varint(p, end);
                return;
            case WireFixed64:
                Fixed<uint64_t>(p, end);
                return;
            case WireFixed32:
                Fixed<uint32_t>(p, end);
                return;
            case WireBytes: {
                size_t length = Length(p, end);
                p += length;
                return;
            }
            case WireGroup:
                // A group has no length; it lasts until the end tag with its own field number. For
                // field 2 the start tag is 19 and the end tag 20. An end tag of another number
                // reaches the default case and fails. Depth is shared with Fields, so unknown
                // groups can't nest deeper than known messages.
                if (++depth_ > maxDepth) FailAt(p, "the nesting is too deep");
                for (uint32_t inner; (inner = Tag(p, end)) != ((tag & ~7u) | WireGroupEnd);) Skip(inner, p, end);
                --depth_;
                return;
            default:
                FailAt(p, Print("no wire type {}", tag & 7));
        }
    }

    void PushTable(const MessageType& type, size_t length) {
        Defaults defaults = options_.defaults;
        // Auto follows the syntax of the type: proto3 messages get their defaults as values,
        // others none.
        if (defaults == Defaults::Auto) defaults = type.proto3 ? Defaults::Values : Defaults::None;
        if (defaults == Defaults::None && !options_.defaultArrays) {
            // A field takes two bytes at least.
            size_t fields = std::min(type.fields.size(), length / 2);
            // The smaller count wins, so a short message of a large type doesn't reserve much: 6
            // bytes and 10 fields give room for 3, charged as 64 + 3 * 48 = 208.
            Charge(emptyTable + fields * tableEntry);
            lua_createtable(L_, 0, int(fields));
            return;
        }
        const size_t values = defaults == Defaults::Values ? type.fields.size() : type.lists;
        // The constructor fills in its defaults however short the message is, so `length` doesn't
        // count here. With 5 fields, 2 of them lists, Values costs 64 * 3 + 48 * 5 = 432;
        // otherwise only the lists count, 64 * 3 + 48 * 2 = 288.
        Charge(emptyTable * (1 + type.lists) + tableEntry * values);
        // Functions are kept under the type's index and metatables under its negative. Indices
        // start at 1, so the two never meet.
        lua_rawgeti(L_, FunctionsSlot, type.index);
        if (lua_isnil(L_, -1)) {
            lua_pop(L_, 1);
            PushConstructor(type, defaults);
        }
        lua_call(L_, 0, 1);
        if (defaults == Defaults::Metatable) {
            lua_rawgeti(L_, FunctionsSlot, -type.index);
            lua_setmetatable(L_, -2);
        }
    }

    void PushConstructor(const MessageType& type, Defaults defaults);

    /// Reads fields into the table on top, up to `end` or, in a group, behind the tag that closes it. `fresh`: the
    /// table holds defaults at most.
    Bytes Fields(const MessageType& type, Bytes p, Bytes end, bool fresh, uint32_t groupEnd) {
        if (++depth_ > maxDepth) FailAt(p, "the nesting is too deep");
        luaL_checkstack(L_, 24, "pb.decode");
        // An absolute index, as names and values are pushed above the table while it is filled.
        const int table = lua_gettop(L_);
        Trail here{trail_, &type};
        trail_ = &here;
        // Fields mostly come in order, so a number above all others is there for the first time.
        int highest = fresh ? 0 : INT32_MAX;
        while (p < end) {
            uint32_t tag = Tag(p, end);
            const Field* field = type.Find(tag >> 3);
            // Outside groups `groupEnd` is 0, which no tag equals because Tag refuses anything
            // below 8. Zero after the loop therefore means that the group was closed or that there
            // was none.
            if (tag == groupEnd) {
                groupEnd = 0;
                break;
            }
            if (!field) {
                Skip(tag, p, end);
                continue;
            }
            here.field = field;
            // With fields 1, 2, 5, 2 the first three are new, and the last is looked up because 2
            // isn't above 5. A field that comes late, such as 1 after 3, is looked up in vain,
            // which costs time but changes nothing.
            bool first = field->number > highest;
            if (field->repeated) {
                if ((tag & 7) == field->wire)
                    field->map ? Map(*field, p, end, table, first) : List(*field, p, end, table, first);
                else if ((tag & 7) == WireBytes && field->CanPack())
                    PackedList(*field, p, end, table, first);
                else
                    Skip(tag, p, end);
            } else if ((tag & 7) != field->wire) {
                // A wire type that doesn't fit the declaration is treated like an unknown field:
                // its bytes are passed over and the table stays as it was.
                Skip(tag, p, end);
            } else {
                if (field->oneof) SelectMember(*field, table);
                lua_rawgeti(L_, names_, field->name);
                // A message that comes again is merged into the table already there, while a
                // single value simply replaces the earlier one. The name is copied because the
                // lookup uses up one and the store below needs the other.
                if (field->IsMessage() && !first) {
                    lua_pushvalue(L_, -1);
                    lua_rawget(L_, table);
                    MessageInto(*field, p, end);
                } else {
                    Value(*field, p, end);
                }
                lua_rawset(L_, table);
            }
            highest = std::max(highest, field->number);
        }
        // The trail shouldn't point to the last field when the fault is that the group itself
        // never ends.
        here.field = nullptr;
        if (groupEnd) FailAt(p, "the bytes end inside a group");
        trail_ = here.outer;
        --depth_;
        return p;
    }

    /// The last member of a oneof that comes is the one that counts.
    void SelectMember(const Field& field, int table) {
        lua_rawgeti(L_, names_, field.oneof);
        lua_pushvalue(L_, -1);
        lua_rawget(L_, table);
        lua_rawgeti(L_, names_, field.name);
        // The oneof's own name holds the name of its chosen member. If `a` was chosen and `b`
        // comes, `a` is removed and the entry becomes "b". The same member again must keep its
        // value, or a message in two parts couldn't be merged.
        if (lua_isstring(L_, -2) && !lua_rawequal(L_, -1, -2)) {
            lua_pushvalue(L_, -2);
            lua_pushnil(L_);
            lua_rawset(L_, table);
        }
        lua_replace(L_, -2);
        lua_rawset(L_, table);
    }

    /// Pushes the list or map that a field holds already, or else a new one with room for `count`, which is put into
    /// the table.
    bool PushHeld(const Field& field, int table, bool first, int list, int map) {
        lua_rawgeti(L_, names_, field.name);
        if (!first) {
            lua_pushvalue(L_, -1);
            // Raw access passes by the metatable, so shared defaults behind `__index` are never
            // taken for the field's own list and changed.
            lua_rawget(L_, table);
            if (lua_istable(L_, -1)) {
                lua_replace(L_, -2);
                return false;
            }
            lua_pop(L_, 1);
        }
        Charge(emptyTable + size_t(list) * 8 + size_t(map) * tableEntry);
        lua_createtable(L_, list, map);
        lua_pushvalue(L_, -1);
        // One reference goes below the name: storing uses up the name and the other reference, and
        // the new table stays on top for the caller.
        lua_insert(L_, -3);
        lua_rawset(L_, table);
        return true;
    }

    /// How many values with the same tag follow one another, so that their list is made at its full size.
    int CountRun(const Field& field, Bytes p, Bytes end) {
        // `p` stands behind the first tag, so one value is certain. Three one-letter strings, 0A
        // 01 61 0A 01 62 0A 01 63, give 3. Broken bytes only end the count; the actual reading
        // reports them.
        int count = 1;
        if (field.wire != WireBytes) return count;
        for (;; ++count) {
            uint64_t length, tag;
            if (!ReadVarint(p, end, length) || length > size_t(end - p)) return count;
            p += length;
            if (!ReadVarint(p, end, tag) || tag != field.tag) return count;
        }
    }

    // Moves `p` only when the tag matches; any other tag is left for Fields to read.
    bool SameTagFollows(const Field& field, Bytes& p, Bytes end) {
        Bytes next = p;
        uint64_t tag;
        if (!ReadVarint(next, end, tag) || tag != field.tag) return false;
        p = next;
        return true;
    }

    void List(const Field& field, Bytes& p, Bytes end, int table, bool first) {
        // A list that is there already is continued: with 2 elements in it, the next goes to place
        // 3.
        int count = PushHeld(field, table, first, CountRun(field, p, end), 0) ? 0 : int(lua_objlen(L_, -1));
        do {
            trail_->element = ++count;
            Charge(8);
            Value(field, p, end);
            lua_rawseti(L_, -2, count);
        } while (SameTagFollows(field, p, end));
        trail_->element = 0;
        lua_pop(L_, 1);
    }

    void PackedList(const Field& field, Bytes& p, Bytes end, int table, bool first) {
        size_t length = Length(p, end);
        Bytes stop = p + length;
        size_t values = field.wire == WireFixed64 ? length / 8 : field.wire == WireFixed32 ? length / 4 : 0;
        // The last byte of each varint is the only one below 0x80. The bytes 01 AC 02 hold 1 and
        // 300, and two of them are below 0x80.
        if (field.wire == WireVarint) values = std::count_if(p, stop, [](uint8_t byte) { return byte < 0x80; });
        Charge(values * 8);
        int count = PushHeld(field, table, first, int(values), 0) ? 0 : int(lua_objlen(L_, -1));
        // Values are read up to `stop`, not `end`, so one that is cut off fails instead of taking
        // bytes from the next field.
        while (p < stop) {
            Value(field, p, stop);
            lua_rawseti(L_, -2, ++count);
        }
        lua_pop(L_, 1);
    }

    void Map(const Field& field, Bytes& p, Bytes end, int table, bool first) {
        const MessageType& entry = MessageOf(field);
        const Field &key = entry.fields[0], &value = entry.fields[1];
        PushHeld(field, table, first, 0, CountRun(field, p, end));
        const int map = lua_gettop(L_);
        do {
            size_t length = Length(p, end);
            Bytes stop = p + length;
            // Places for the key, at `map` + 1, and the value, at `map` + 2. Both may come in any
            // order, repeatedly or not at all. A message value must be on top for MessageInto, and
            // it is, since a key is moved down as soon as it is read.
            lua_pushnil(L_);
            lua_pushnil(L_);
            Charge(32);
            while (p < stop) {
                uint32_t tag = Tag(p, stop);
                if (tag == key.tag) {
                    Value(key, p, stop);
                    lua_replace(L_, map + 1);
                } else if (tag == value.tag) {
                    if (value.IsMessage())
                        MessageInto(value, p, stop);
                    else
                        Value(value, p, stop), lua_replace(L_, map + 2);
                } else {
                    Skip(tag, p, stop);
                }
            }
            // Both gaps must be filled before the store: Lua refuses a nil key, and a nil value
            // would remove the entry. A key that comes again replaces the earlier entry.
            if (lua_isnil(L_, map + 2)) PushMissing(value), lua_replace(L_, map + 2);
            if (lua_isnil(L_, map + 1)) PushMissing(key), lua_replace(L_, map + 1);
            lua_rawset(L_, map);
        } while (SameTagFollows(field, p, end));
        lua_pop(L_, 1);
    }

    /// What a map's entry leaves out.
    void PushMissing(const Field& field) {
        // What PushDefault doesn't push is a message, made as if it had been read from zero bytes,
        // its hook included.
        if (PushDefault(L_, field, field.kind == Kind::Enum ? &EnumOf(field) : nullptr, options_)) return;
        const MessageType& type = MessageOf(field);
        PushTable(type, 0);
        if (hooksOn_) RunHook(type);
    }

    /// Reads a message into the table on top, or in the place of another value there.
    void MessageInto(const Field& field, Bytes& p, Bytes end) {
        const MessageType& type = MessageOf(field);
        size_t length = field.kind == Kind::Group ? 0 : Length(p, end);
        // Callers put nil on top to ask for a new table; a table found there is merged into.
        bool fresh = !lua_istable(L_, -1);
        if (fresh) {
            lua_pop(L_, 1);
            PushTable(type, field.kind == Kind::Group ? end - p : length);
        }
        p = field.kind == Kind::Group ? Fields(type, p, end, fresh, (field.tag & ~7u) | WireGroupEnd)
                                      : Fields(type, p, p + length, fresh, 0);
        // Runs after the fields are read, so inner messages have their hooks run before outer
        // ones. A message that comes in two parts has it run after each.
        if (hooksOn_) RunHook(type);
    }

    /// Pushes one value.
    void Value(const Field& field, Bytes& p, Bytes end) {
        const LongForm longs = options_.longs;
        switch (field.kind) {
            case Kind::Double:
                lua_pushnumber(L_, Fixed<double>(p, end));
                return;
            case Kind::Float:
                lua_pushnumber(L_, Fixed<float>(p, end));
                return;
            case Kind::Int64:
                PushLong(L_, int64_t(Varint(p, end)), longs);
                return;
            case Kind::UInt64:
                PushUnsignedLong(L_, Varint(p, end), longs);
                return;
            case Kind::Int32:
                // Negative numbers come as ten bytes, extended to 64 bits; the cast keeps the
                // lower 32, so -1 stays -1. Lua's doubles hold every 32-bit number exactly, so
                // only the 64-bit kinds need `longs`.
                lua_pushnumber(L_, int32_t(Varint(p, end)));
                return;
            case Kind::Fixed64:
                PushUnsignedLong(L_, Fixed<uint64_t>(p, end), longs);
                return;
            case Kind::Fixed32:
                lua_pushnumber(L_, Fixed<uint32_t>(p, end));
                return;
            case Kind::Bool:
                lua_pushboolean(L_, Varint(p, end) != 0);
                return;
            case Kind::UInt32:
                lua_pushnumber(L_, uint32_t(Varint(p, end)));
                return;
            case Kind::SFixed32:
                lua_pushnumber(L_, Fixed<int32_t>(p, end));
                return;
            case Kind::SFixed64:
                PushLong(L_, Fixed<int64_t>(p, end), longs);
                return;
            case Kind::SInt32:
                lua_pushnumber(L_, int32_t(ZigZag(uint32_t(Varint(p, end)))));
                return;
            case Kind::SInt64:
                PushLong(L_, ZigZag(Varint(p, end)), longs);
                return;
            case Kind::String:
            case Kind::Bytes: {
                size_t length = Length(p, end);
                // Lua makes its own copy by length, so zero bytes are kept and the result doesn't
                // depend on the input afterwards.
                lua_pushlstring(L_, reinterpret_cast<const char*>(p), length);
                p += length;
                return;
            }
            case Kind::Enum: {
                int32_t number = int32_t(Varint(p, end));
                if (!options_.enumAsValue) {
                    const EnumType& type = EnumOf(field);
                    // Numbers without a name in the schema come through as numbers, so nothing is
                    // lost.
                    if (auto found = type.names.find(number); found != type.names.end())
                        return lua_rawgeti(L_, names_, found->second);
                }
                lua_pushnumber(L_, number);
                return;
            }
            case Kind::Group:
            case Kind::Message:
                lua_pushnil(L_);
                MessageInto(field, p, end);
        }
    }

    const Bytes begin_, end_;
    const int names_;
    size_t tableBytes_ = 0;
};

/// Pushes a function that makes a table with the defaults of a type, and keeps it.
void Decoder::PushConstructor(const MessageType& type, Defaults defaults) {
    for (const Field& field : type.fields)
        if (field.kind == Kind::Enum) EnumOf(field);
    PushDefaults(L_, StateSlot, type, options_);
    const int values = lua_gettop(L_);
    // Builds Lua source with one entry for each default. A number `id` and a list `tags` give
    // roughly {["id"]=0,["tags"]={},}. Each call runs the braces anew, so no two messages share a
    // list.
    std::string source = "local values = ... return function() return {";
    lua_pushnil(L_);
    while (lua_next(L_, values)) {
        int kind = lua_type(L_, -1);
        // Without Values only the lists are written out. The check for a string key also protects
        // the loop: lua_tolstring would turn a number key into a string in place and confuse
        // lua_next.
        if (lua_type(L_, -2) == LUA_TSTRING && (defaults == Defaults::Values || kind == LUA_TTABLE)) {
            size_t size;
            const char* text = lua_tolstring(L_, -2, &size);
            std::string key = QuotedForLua({text, size});
            source += "[" + key + "]=";
            double number = lua_tonumber(L_, -1);
            // Only values that can be written as literals are. Infinity, NaN and the rest are
            // fetched from `values`, which the function keeps, so objects among them are shared by
            // all messages of the type.
            if (kind == LUA_TTABLE && lua_objlen(L_, -1) == 0)
                source += "{}";
            else if (kind == LUA_TBOOLEAN)
                source += lua_toboolean(L_, -1) ? "true" : "false";
            else if (kind == LUA_TNUMBER && std::isfinite(number))
                source += Print("{}", number);
            else if (kind == LUA_TSTRING)
                text = lua_tolstring(L_, -1, &size), source += QuotedForLua({text, size});
            else
                source += "values[" + key + "]";
            source += ",";
        }
        lua_pop(L_, 1);
    }
    source += "} end";
    if (luaL_loadbuffer(L_, source.data(), source.size(), "=pb defaults")) lua_error(L_);
    // The chunk takes the defaults as its argument and returns the inner function, which is what
    // gets kept.
    lua_pushvalue(L_, values);
    lua_call(L_, 1, 1);
    lua_pushvalue(L_, -1);
    lua_rawseti(L_, FunctionsSlot, type.index);
    if (defaults == Defaults::Metatable) {
        lua_createtable(L_, 0, 1);
        lua_pushvalue(L_, values);
        lua_setfield(L_, -2, "__index");
        lua_rawseti(L_, FunctionsSlot, -type.index);
    }
    // The function takes the place of the defaults, so exactly one value is left for PushTable to
    // call.
    lua_replace(L_, values);
}
}  // namespace

int Decode(lua_State* L) {
    // Missing arguments become nil and surplus ones are dropped, so the value pushed below always
    // lands in slot 4: here the optional table to fill, in DecodeLent nil.
    lua_settop(L, 3);
    if (!lua_isnil(L, 3)) luaL_checktype(L, 3, LUA_TTABLE);
    size_t size;
    // The string stays on the stack as argument 2, which keeps Lua from collecting it while the
    // decoder points into it.
    const char* data = luaL_checklstring(L, 2, &size);
    lua_pushvalue(L, 3);
    return Decoder(L, reinterpret_cast<const uint8_t*>(data), size).Run();
}

int DecodeLent(lua_State* L) {
    lua_settop(L, 3);
    size_t size;
    const uint8_t* data = CheckLent(L, 2, size);
    lua_pushnil(L);
    return Decoder(L, data, size).Run();
}
}  // namespace engine::pb
