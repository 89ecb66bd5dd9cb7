#include <cmath>
#include <stdexcept>

#include "engine/base/text.h"
#include "engine/script/int64.h"
#include "engine/script/pb/detail/state.h"
#include "engine/script/pb/detail/wire.h"

namespace engine::pb {
namespace {

/// Writes from the back to the front: when a length is due, what it measures stands there already.
class BackBuffer {
public:
    explicit BackBuffer(std::vector<uint8_t>& kept) : kept(kept) {
        bytes.swap(kept);
        if (bytes.size() < 1024) bytes.resize(1024);
        front = bytes.data() + bytes.size();
    }
    ~BackBuffer() {
        if (bytes.size() <= (size_t(1) << 20)) kept.swap(bytes);
    }
    BackBuffer(const BackBuffer&) = delete;
    BackBuffer& operator=(const BackBuffer&) = delete;

    const uint8_t* Data() const { return front; }
    size_t Size() const { return bytes.data() + bytes.size() - front; }
    /// Takes back what was written since the buffer had this size.
    void Shrink(size_t size) { front = bytes.data() + bytes.size() - size; }

    void Raw(const void* data, size_t size) {
        Reserve(size);
        front -= size;
        std::memcpy(front, data, size);
    }
    template <class T>
    void Fixed(T value) {
        Raw(&value, sizeof value);
    }
    void Varint(uint64_t value) {
        Reserve(10);
        if (value < 0x80) {
            *--front = uint8_t(value);
            return;
        }
        int size = (63 - __builtin_clzll(value)) / 7 + 1;
        front -= size;
        uint8_t* p = front;
        for (; value >= 0x80; value >>= 7) *p++ = uint8_t(value) | 0x80;
        *p = uint8_t(value);
    }

private:
    void Reserve(size_t size) {
        if (size_t(front - bytes.data()) < size) [[unlikely]]
            Grow(size);
    }
    [[gnu::noinline]] void Grow(size_t size) {
        std::vector<uint8_t> larger((bytes.size() + size) * 2);
        size_t used = Size();
        std::memcpy(larger.data() + larger.size() - used, front, used);
        bytes.swap(larger);
        Shrink(used);
    }

    std::vector<uint8_t>& kept;
    std::vector<uint8_t> bytes;
    uint8_t* front;
};

/// Reads a table's fields with one call of a Lua function made for its type, `return t.id, t.name, t.hp`, and writes
/// the values from the last to the first.
class Encoder : public Call {
public:
    explicit Encoder(lua_State* L) : Call(L, "pb.encode", true), out(state.buffer) {}

    int Run() {
        const MessageType& type = NamedType();
        Trail top{nullptr, &type};
        trail = &top;
        Message(type, DataSlot);
        lua_pushlstring(L, reinterpret_cast<const char*>(out.Data()), out.Size());
        return 1;
    }

private:
    void Message(const MessageType& type, int value) {
        if (!lua_istable(L, value)) FailValue("a table", value);
        if (++depth > maxDepth) Fail("the nesting is too deep, or a table contains itself");
        luaL_checkstack(L, Plans::getterFields + 16, "pb.encode");
        const int top = lua_gettop(L);
        if (hooksOn) {
            lua_pushvalue(L, value);
            RunHook(type);
            value = top + 1;
            if (!lua_istable(L, value)) FailValue("a table from the hook", value);
        }
        // Only what the table itself holds is written, not the defaults that a metatable shows.
        bool plain = !lua_getmetatable(L, value);
        if (!plain) lua_pop(L, 1);

        Trail here{trail, &type};
        trail = &here;
        int left = int(type.fields.size());
        for (int chunk = (left - 1) / Plans::getterFields; left > 0; --chunk) {
            const int first = chunk * Plans::getterFields, count = left - first, base = lua_gettop(L) + 1;
            const Field* fields = &type.fields[first];
            if (plain) {
                lua_rawgeti(L, FunctionsSlot, type.firstGetter + chunk);
                if (lua_isnil(L, -1)) PushGetter(type, chunk, count);
                lua_pushvalue(L, value);
                lua_call(L, 1, count);
            } else {
                for (int i = 0; i < count; ++i) {
                    lua_rawgeti(L, NamesSlot, fields[i].name);
                    lua_rawget(L, value);
                }
            }
            for (int i = count; i-- > 0;) {
                here.field = &fields[i];
                OneField(fields[i], base + i);
            }
            lua_settop(L, base - 1);
            left = first;
        }
        trail = here.outer;
        lua_settop(L, top);
        --depth;
    }

    /// Replaces the nil on top.
    void PushGetter(const MessageType& type, int chunk, int count) {
        lua_pop(L, 1);
        std::string source = "return function(t) return ";
        for (int i = 0; i < count; ++i)
            source += Print("{}t[\"{}\"]", i ? "," : "", type.fields[chunk * Plans::getterFields + i].text);
        source += " end";
        if (luaL_loadbuffer(L, source.data(), source.size(), "=pb fields")) lua_error(L);
        lua_call(L, 0, 1);
        lua_pushvalue(L, -1);
        lua_rawseti(L, FunctionsSlot, type.firstGetter + chunk);
    }

    void OneField(const Field& field, int value) {
        int kind = lua_type(L, value);
        if (kind == LUA_TNIL) return;
        if (field.repeated) {
            if (kind != LUA_TTABLE) FailValue("a table", value);
            if (field.map)
                Map(field, value);
            else
                List(field, value);
            return;
        }
        size_t before = out.Size();
        if (Value(field, value) && !field.presence && !options.encodeDefaults) return out.Shrink(before);
        out.Varint(field.tag);
    }

    void List(const Field& field, int list) {
        size_t before = out.Size();
        int count = int(lua_objlen(L, list));
        if (count == 0) return;
        for (int i = count; i > 0; --i) {
            trail->element = i;
            lua_rawgeti(L, list, i);
            Value(field, lua_gettop(L));
            if (!field.packed) out.Varint(field.tag);
            lua_pop(L, 1);
        }
        trail->element = 0;
        if (!field.packed) return;
        out.Varint(out.Size() - before);
        out.Varint((field.tag & ~7u) | WireBytes);
    }

    void Map(const Field& field, int map) {
        const MessageType& entry = MessageOf(field);
        lua_pushnil(L);
        while (lua_next(L, map)) {
            size_t before = out.Size();
            const int value = lua_gettop(L);
            Value(entry.fields[1], value);
            out.Varint(entry.fields[1].tag);
            lua_pushvalue(L, value - 1);  // reading a number as text changes the value on the stack
            Value(entry.fields[0], value + 1);
            out.Varint(entry.fields[0].tag);
            out.Varint(out.Size() - before);
            out.Varint(field.tag);
            lua_settop(L, value - 1);
        }
    }

    /// Writes a value without its tag; true when it is the default of its kind.
    bool Value(const Field& field, int value) {
        switch (field.kind) {
            case Kind::Double: {
                double number = Number(value);
                out.Fixed(number);
                return number == 0 && !std::signbit(number);
            }
            case Kind::Float: {
                float number = float(Number(value));
                out.Fixed(number);
                return number == 0 && !std::signbit(number);
            }
            case Kind::Int32: {
                int32_t number = Whole32(value);
                out.Varint(uint64_t(int64_t(number)));
                return number == 0;
            }
            case Kind::UInt32: {
                uint32_t number = uint32_t(Whole32(value));
                out.Varint(number);
                return number == 0;
            }
            case Kind::SInt32: {
                uint32_t number = uint32_t(Whole32(value));
                out.Varint(number << 1 ^ (0 - (number >> 31)));
                return number == 0;
            }
            case Kind::Fixed32:
            case Kind::SFixed32: {
                int32_t number = Whole32(value);
                out.Fixed(number);
                return number == 0;
            }
            case Kind::Int64:
            case Kind::SInt64:
            case Kind::SFixed64: {
                int64_t number;
                if (!ReadInt64(L, value, number)) FailValue("a whole number of 64 bits", value);
                if (field.kind == Kind::SFixed64)
                    out.Fixed(number);
                else if (field.kind == Kind::Int64)
                    out.Varint(uint64_t(number));
                else
                    out.Varint(uint64_t(number) << 1 ^ uint64_t(number >> 63));
                return number == 0;
            }
            case Kind::UInt64:
            case Kind::Fixed64: {
                uint64_t number;
                if (!ReadUInt64(L, value, number)) FailValue("a whole number of 64 bits without a sign", value);
                if (field.kind == Kind::Fixed64)
                    out.Fixed(number);
                else
                    out.Varint(number);
                return number == 0;
            }
            case Kind::Bool: {
                int kind = lua_type(L, value);
                if (kind != LUA_TBOOLEAN && kind != LUA_TNUMBER) FailValue("true or false", value);
                bool yes = kind == LUA_TBOOLEAN ? lua_toboolean(L, value) != 0 : lua_tonumber(L, value) != 0;
                out.Varint(yes);
                return !yes;
            }
            case Kind::Enum: {
                int32_t number = EnumNumber(field, value);
                out.Varint(uint64_t(int64_t(number)));
                return number == 0;
            }
            case Kind::String:
            case Kind::Bytes:
                return Text(value);
            case Kind::Message: {
                size_t before = out.Size();
                Message(MessageOf(field), value);
                out.Varint(out.Size() - before);
                return false;
            }
            case Kind::Group:
                out.Varint((field.tag & ~7u) | WireGroupEnd);
                Message(MessageOf(field), value);
                return false;
        }
        return false;
    }

    double Number(int value) {
        double number = lua_tonumber(L, value);
        if (number == 0 && !lua_isnumber(L, value)) {
            int64_t whole;
            if (!ReadInt64(L, value, whole)) FailValue("a number", value);
            return double(whole);
        }
        return number;
    }

    /// Signed and unsigned 32-bit numbers alike: the results of bit operations are signed in Lua.
    int32_t Whole32(int value) {
        double number = Number(value);
        if (!(number > -2147483649.0 && number < 4294967296.0)) FailValue("a whole number of 32 bits", value);
        return int32_t(int64_t(number));
    }

    int32_t EnumNumber(const Field& field, int value) {
        if (lua_type(L, value) != LUA_TSTRING) return Whole32(value);
        const EnumType& type = EnumOf(field);
        size_t size;
        const char* text = lua_tolstring(L, value, &size);
        if (auto found = type.numbers.find({text, size}); found != type.numbers.end()) return found->second;
        std::vector<std::string> names;
        for (const auto& entry : type.values) names.push_back(entry.first);
        std::string near = Nearest({text, size}, names);
        Fail(Print("the enum \"{}\" has no \"{}\"{}", type.name, std::string_view(text, size),
                   near.empty() ? "" : Print(" (did you mean \"{}\"?)", near)));
    }

    bool Text(int value) {
        size_t size;
        if (const char* text = lua_tolstring(L, value, &size)) {
            out.Raw(text, size);
        } else if (int64_t id; ReadInt64(L, value, id)) {
            std::string digits = Print("{}", id);
            out.Raw(digits.data(), size = digits.size());
        } else {
            FailValue("a text", value);
        }
        out.Varint(size);
        return size == 0;
    }

    [[noreturn, gnu::cold, gnu::noinline]] void FailValue(std::string_view wanted, int value) {
        std::string found = luaL_typename(L, value);
        if (lua_type(L, value) == LUA_TSTRING)
            found = Print("the text \"{}\"", std::string_view(lua_tostring(L, value)).substr(0, 60));
        if (lua_type(L, value) == LUA_TNUMBER) found = Print("{}", lua_tonumber(L, value));
        Fail(Print("{} is expected, not {}", wanted, found));
    }

    BackBuffer out;
};
}  // namespace

int Encode(lua_State* L) {
    lua_settop(L, 4);
    luaL_checktype(L, 2, LUA_TTABLE);
    return Encoder(L).Run();
}
}  // namespace engine::pb
