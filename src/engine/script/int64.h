#pragma once
#include <cstdint>

struct lua_State;

/// 64-bit whole numbers in Lua, above all the ids of entities.
///
/// Up to 2^53 an id is a plain number. Beyond that, where a number would lose digits, it is a boxed value: one box for
/// each id in a state, so that equal ids are equal values and serve as table keys. Boxes print as decimal text, join
/// with `..` and order among each other and beside numbers (`id > 0`). Arithmetic with them is a script error.
/// Everything lives in the state itself; boxes that no script holds are collected.
///
/// Threads: the state's. Failures: reading answers false and leaves `out`; pushing raises Lua's memory error only.
/// Example: PushInt64(L, entity.id);  int64_t id; if (!ReadInt64(L, 1, id)) return luaL_argerror(L, 1, "id expected");
namespace engine {

/// What lua_type says of a box: a kind of value that LuaJIT has beyond Lua's own.
constexpr int boxedInt64Type = 10;

void PushInt64(lua_State* L, int64_t value);
/// Values up to the largest signed one are the same boxes that PushInt64 hands out.
void PushUInt64(lua_State* L, uint64_t value);

/// Accepts a number (cut toward zero), a box, decimal text, and text behind a '#', there also "#0x1F" and "#-0x1F".
/// Leaves the value on the stack as it is.
bool ReadInt64(lua_State* L, int index, int64_t& out);
bool ReadUInt64(lua_State* L, int index, uint64_t& out);

}  // namespace engine
