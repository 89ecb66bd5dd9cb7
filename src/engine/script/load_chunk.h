#pragma once
#include <string_view>

struct lua_State;

/// Compiles scripts around a fault of LuaJIT 2.1 (2022): machine code for a loop over `pairs` may keep half of an
/// address, and the program crashes. Functions with such a loop stay with LuaJIT's interpreter, where the loop takes
/// hardly longer. All others are compiled as ever.
///
/// Threads: the state's. The first call needs the libraries and the original `require`.
namespace engine {

/// As luaL_loadbuffer: pushes the function and answers 0, or pushes the cause.
int LoadChunk(lua_State* L, std::string_view text, const char* name);

/// Pushes a Lua function that treats a function with all functions inside it, and returns it.
void PushLoopGuard(lua_State* L);

}  // namespace engine
