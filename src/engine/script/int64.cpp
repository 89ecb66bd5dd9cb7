#include "engine/script/int64.h"

#include <bit>
#include <charconv>
#include <compare>
#include <cstring>
#include <iterator>
#include <lua.hpp>
#include <string_view>

namespace engine {
namespace {

constexpr int64_t exactLimit = int64_t(1) << 53;

/// A signed box, or an unsigned one for what no signed number holds.
enum BoxKind { SignedBox = 1, UnsignedBox = 2 };
/// The registry's key of a table that holds, under each kind, its boxes by their bits, and what is named here.
const char boxHomeKey = 0;
enum BoxHome { BoxType = 3, IsBox, CTypes };
/// As scripts' C types see it. A box takes more room than its place among the boxes: otherwise that table could grow
/// faster than the collector sweeps it. Numbers only: scripts would read any memory through an array.
struct BoxedId {
    uint64_t bits;
    uint64_t kind;
    uint64_t a, b, c, d;
};

/// Sign and size apart, so that both kinds of 64-bit number fit.
struct WideNumber {
    bool negative;
    uint64_t size;
};

bool PushBoxHome(lua_State* L) {
    lua_pushlightuserdata(L, const_cast<char*>(&boxHomeKey));
    lua_rawget(L, LUA_REGISTRYINDEX);
    return lua_istable(L, -1);
}

bool ReadBox(lua_State* L, int index, WideNumber& out) {
    if (lua_type(L, index) != boxedInt64Type) return false;
    luaL_checkstack(L, 5, "64-bit id");
    lua_pushvalue(L, index);
    bool isBox = false;
    if (PushBoxHome(L)) {
        lua_rawgeti(L, -1, IsBox);
        lua_rawgeti(L, -2, BoxType);
        lua_pushvalue(L, -4);
        lua_call(L, 2, 1);
        isBox = lua_toboolean(L, -1);
        lua_pop(L, 1);
    }
    lua_pop(L, 2);
    if (!isBox) return false;
    auto* box = static_cast<const BoxedId*>(lua_topointer(L, index));
    out.negative = box->kind == SignedBox && int64_t(box->bits) < 0;
    out.size = out.negative ? 0 - box->bits : box->bits;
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

/// Of two boxes, or a box and a number.
std::partial_ordering CompareBoxes(lua_State* L) {
    WideNumber sides[2];
    for (int i : {0, 1}) {
        if (ReadBox(L, i + 1, sides[i])) continue;
        if (lua_type(L, i + 1) != LUA_TNUMBER)
            luaL_error(L, "a 64-bit id compares with numbers and other ids, not with a %s", luaL_typename(L, i + 1));
        double number = lua_tonumber(L, i + 1);
        // What stands behind the point doesn't count: boxes begin at 2^53.
        if (!ReadWide(L, i + 1, sides[i])) return i == 0 ? number <=> 0 : 0 <=> number;
    }
    const auto& [a, b] = sides;
    if (a.negative != b.negative) return b.negative <=> a.negative;
    return a.negative ? b.size <=> a.size : a.size <=> b.size;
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

void MakeBoxHome(lua_State* L) {
    lua_createtable(L, 5, 0);
    for (BoxKind kind : {SignedBox, UnsignedBox}) {
        lua_newtable(L);
        lua_createtable(L, 0, 1);
        lua_pushliteral(L, "v");
        lua_setfield(L, -2, "__mode");
        lua_setmetatable(L, -2);
        lua_rawseti(L, -2, kind);
    }
    if (luaL_loadstring(L,
                        "local ffi, behaviour = ... "
                        "return ffi.metatype('struct { const uint32_t low, high; const uint64_t kind, a, b, c, d; }', "
                        "behaviour), ffi.istype"))
        lua_error(L);
    // Opened once a state: another opening would forget the type of the boxes. It also names itself for `require`, but
    // with C types scripts could reach any memory.
    lua_pushcfunction(L, luaopen_ffi);
    lua_call(L, 0, 1);
    // Machine code refers to this table without holding it: collected, it would take the type of the boxes with it.
    lua_pushvalue(L, -1);
    lua_rawseti(L, -4, CTypes);
    luaL_findtable(L, LUA_REGISTRYINDEX, "_LOADED", 16);
    lua_pushnil(L);
    lua_setfield(L, -2, "ffi");
    lua_pop(L, 1);
    const luaL_Reg functions[] = {{"__tostring", BoxToString}, {"__concat", BoxConcat},  {"__lt", BoxLess},
                                  {"__le", BoxLessOrEqual},    {"__add", BoxArithmetic}, {"__sub", BoxArithmetic},
                                  {"__mul", BoxArithmetic},    {"__div", BoxArithmetic}, {"__mod", BoxArithmetic},
                                  {"__pow", BoxArithmetic},    {"__unm", BoxArithmetic}};
    lua_createtable(L, 0, int(std::size(functions)));
    for (const auto& [name, function] : functions) {
        lua_pushcfunction(L, function);
        lua_setfield(L, -2, name);
    }
    lua_call(L, 2, 2);
    lua_rawseti(L, -3, IsBox);
    lua_rawseti(L, -2, BoxType);
    lua_pushlightuserdata(L, const_cast<char*>(&boxHomeKey));
    lua_insert(L, -2);
    lua_rawset(L, LUA_REGISTRYINDEX);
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
    luaL_checkstack(L, 10, "64-bit id");
    if (!PushBoxHome(L)) {
        lua_pop(L, 1);
        MakeBoxHome(L);
        PushBoxHome(L);
    }
    lua_rawgeti(L, -1, kind);
    PushBoxKey(L, bits);
    lua_rawget(L, -2);
    if (lua_isnil(L, -1)) {
        lua_pop(L, 1);
        lua_rawgeti(L, -2, BoxType);
        lua_pushnumber(L, double(uint32_t(bits)));
        lua_pushnumber(L, double(bits >> 32));
        lua_pushnumber(L, kind);
        lua_call(L, 3, 1);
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
