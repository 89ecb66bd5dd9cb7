#include "engine/script/int64.h"

#include <bit>
#include <charconv>
#include <cstring>
#include <lua.hpp>
#include <string_view>

namespace engine {
namespace {

constexpr int64_t exactLimit = int64_t(1) << 53;

/// A signed box, or an unsigned one for what no signed number holds.
enum BoxKind { SignedBox, UnsignedBox };
/// The addresses are keys of the registry: the metatables of the two kinds. At [1] each keeps its boxes, weakly.
const char boxKeys[2] = {};

/// Sign and size apart, so that both kinds of 64-bit number fit.
struct WideNumber {
    bool negative;
    uint64_t size;
};

bool PushBoxMetatable(lua_State* L, BoxKind kind) {
    lua_pushlightuserdata(L, const_cast<char*>(&boxKeys[kind]));
    lua_rawget(L, LUA_REGISTRYINDEX);
    return lua_istable(L, -1);
}

bool ReadBox(lua_State* L, int index, WideNumber& out) {
    if (lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) != sizeof(uint64_t)) return false;
    const void* data = lua_touserdata(L, index);
    if (!lua_getmetatable(L, index)) return false;
    bool isSigned = PushBoxMetatable(L, SignedBox) && lua_rawequal(L, -1, -2);
    lua_pop(L, 1);
    bool isUnsigned = !isSigned && PushBoxMetatable(L, UnsignedBox) && lua_rawequal(L, -1, -2);
    lua_pop(L, isSigned ? 1 : 2);
    if (!isSigned && !isUnsigned) return false;
    uint64_t bits;
    std::memcpy(&bits, data, sizeof bits);
    out.negative = isSigned && int64_t(bits) < 0;
    out.size = out.negative ? 0 - bits : bits;
    return true;
}

bool ParseWide(std::string_view text, WideNumber& out) {
    bool marked = !text.empty() && text[0] == '#';
    if (marked) text.remove_prefix(1);
    bool negative = !text.empty() && text[0] == '-';
    if (negative || (!text.empty() && text[0] == '+')) text.remove_prefix(1);
    int base = 10;
    if (marked && text.size() > 2 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) {
        base = 16;
        text.remove_prefix(2);
    }
    uint64_t size;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), size, base);
    if (error != std::errc() || end != text.data() + text.size()) return false;
    out = {negative, size};
    return true;
}

bool ReadWide(lua_State* L, int index, WideNumber& out) {
    switch (lua_type(L, index)) {
        case LUA_TNUMBER: {
            double value = lua_tonumber(L, index), size = value < 0 ? -value : value;
            if (!(size < 18446744073709551616.0)) return false;
            out = {value < 0, uint64_t(size)};
            return true;
        }
        case LUA_TSTRING: {
            size_t size;
            const char* text = lua_tolstring(L, index, &size);
            return ParseWide({text, size}, out);
        }
        default:
            return ReadBox(L, index, out);
    }
}

void PushBoxText(lua_State* L, int index) {
    WideNumber value;
    if (!ReadBox(L, index, value)) {
        if (!lua_isstring(L, index)) luaL_error(L, "attempt to concatenate a %s value", luaL_typename(L, index));
        lua_pushvalue(L, index);
        return;
    }
    char text[24];
    text[0] = '-';
    char* end = std::to_chars(text + 1, text + sizeof text, value.size).ptr;
    const char* begin = value.negative ? text : text + 1;
    lua_pushlstring(L, begin, end - begin);
}

int BoxToString(lua_State* L) {
    PushBoxText(L, 1);
    return 1;
}

int BoxConcat(lua_State* L) {
    lua_settop(L, 2);
    PushBoxText(L, 1);
    PushBoxText(L, 2);
    lua_concat(L, 2);
    return 1;
}

/// Negative, 0 or positive, as the first box is less than, equal to or greater than the second.
int CompareBoxes(lua_State* L) {
    WideNumber a, b;
    if (!ReadBox(L, 1, a) || !ReadBox(L, 2, b)) luaL_error(L, "a 64-bit id compares with another one only");
    if (a.negative != b.negative) return a.negative ? -1 : 1;
    int order = a.size < b.size ? -1 : a.size > b.size;
    return a.negative ? -order : order;
}

int BoxLess(lua_State* L) {
    lua_pushboolean(L, CompareBoxes(L) < 0);
    return 1;
}

int BoxLessOrEqual(lua_State* L) {
    lua_pushboolean(L, CompareBoxes(L) <= 0);
    return 1;
}

int BoxArithmetic(lua_State* L) {
    lua_settop(L, 2);
    WideNumber value;
    PushBoxText(L, ReadBox(L, 1, value) ? 1 : 2);
    return luaL_error(L, "no arithmetic on the 64-bit id %s: a number would lose its last digits", lua_tostring(L, -1));
}

/// Both metatables at once: Lua orders two values only when they share the very same function.
void MakeBoxMetatables(lua_State* L) {
    const luaL_Reg functions[] = {{"__tostring", BoxToString}, {"__concat", BoxConcat},  {"__lt", BoxLess},
                                  {"__le", BoxLessOrEqual},    {"__add", BoxArithmetic}, {"__sub", BoxArithmetic},
                                  {"__mul", BoxArithmetic},    {"__div", BoxArithmetic}, {"__mod", BoxArithmetic},
                                  {"__pow", BoxArithmetic},    {"__unm", BoxArithmetic}};
    lua_createtable(L, 1, 12);
    lua_createtable(L, 1, 12);
    for (const auto& [name, function] : functions) {
        lua_pushcfunction(L, function);
        lua_pushvalue(L, -1);
        lua_setfield(L, -4, name);
        lua_setfield(L, -2, name);
    }
    for (int kind : {UnsignedBox, SignedBox}) {
        lua_pushliteral(L, "int64");
        lua_setfield(L, -2, "__metatable");
        lua_newtable(L);
        lua_createtable(L, 0, 1);
        lua_pushliteral(L, "v");
        lua_setfield(L, -2, "__mode");
        lua_setmetatable(L, -2);
        lua_rawseti(L, -2, 1);
        lua_pushlightuserdata(L, const_cast<char*>(&boxKeys[kind]));
        lua_insert(L, -2);
        lua_rawset(L, LUA_REGISTRYINDEX);
    }
}

/// The bits read as a number are a key without a text to make. Where that number is no number, or so small that the
/// processor may take it for zero, the eight bytes themselves are the key.
void PushBoxKey(lua_State* L, uint64_t bits) {
    unsigned exponent = bits >> 52 & 0x7FF;
    if (exponent == 0 || exponent == 0x7FF)
        lua_pushlstring(L, reinterpret_cast<const char*>(&bits), sizeof bits);
    else
        lua_pushnumber(L, std::bit_cast<double>(bits));
}

void PushBox(lua_State* L, uint64_t bits, BoxKind kind) {
    luaL_checkstack(L, 8, "64-bit id");
    if (!PushBoxMetatable(L, kind)) {
        lua_pop(L, 1);
        MakeBoxMetatables(L);
        PushBoxMetatable(L, kind);
    }
    lua_rawgeti(L, -1, 1);
    PushBoxKey(L, bits);
    lua_rawget(L, -2);
    if (lua_isnil(L, -1)) {
        lua_pop(L, 1);
        std::memcpy(lua_newuserdata(L, sizeof bits), &bits, sizeof bits);
        lua_pushvalue(L, -3);
        lua_setmetatable(L, -2);
        PushBoxKey(L, bits);
        lua_pushvalue(L, -2);
        lua_rawset(L, -4);
    }
    lua_replace(L, -3);
    lua_pop(L, 1);
}
}  // namespace

void PushInt64(lua_State* L, int64_t value) {
    if (value >= -exactLimit && value <= exactLimit)
        lua_pushnumber(L, double(value));
    else
        PushBox(L, uint64_t(value), SignedBox);
}

void PushUInt64(lua_State* L, uint64_t value) {
    if (value <= uint64_t(INT64_MAX))
        PushInt64(L, int64_t(value));
    else
        PushBox(L, value, UnsignedBox);
}

bool ReadInt64(lua_State* L, int index, int64_t& out) {
    WideNumber value;
    if (!ReadWide(L, index, value) || value.size > uint64_t(INT64_MAX) + value.negative) return false;
    out = int64_t(value.negative ? 0 - value.size : value.size);
    return true;
}

bool ReadUInt64(lua_State* L, int index, uint64_t& out) {
    WideNumber value;
    if (!ReadWide(L, index, value) || (value.negative && value.size != 0)) return false;
    out = value.size;
    return true;
}
}  // namespace engine
