/*
 * Loads Lua chunks and switches the JIT compiler off for the functions in them that loop over
 * pairs. LoadChunk compiles the text and hands the function to a guard written in Lua, which
 * PushLoopGuard builds once for each state and keeps in the registry.
 */
#include "engine/script/load_chunk.h"

#include <lua.hpp>

namespace engine {
namespace {
const char loopGuardKey = 0;

// The two sample functions differ only in pairs, so their first differing operation is the one
// that marks such a loop. No number of LuaJIT's byte code has to be written down here. Functions
// inside a function are found among its constants, which have negative indices.
constexpr const char* loopGuard = R"(
    local util, off = require 'jit.util', jit.off
    local info, instruction, constant = util.funcinfo, util.funcbc, util.funck
    local function operation(code, place) return instruction(code, place) % 256 end

    -- What a loop over pairs begins with, and no other loop.
    local function walks(t) for _ in pairs(t) do end end
    local function calls(t) for _ in other(t) do end end
    local place = 1
    while operation(walks, place) == operation(calls, place) do place = place + 1 end
    local walk = operation(walks, place)

    local function guard(code)
        local about = info(code)
        for i = 1, about.bytecodes - 1 do
            if operation(code, i) == walk then
                off(code)
                break
            end
        end
        for i = -1, about.children and -about.gcconsts or 0, -1 do
            local inner = constant(code, i)
            if type(inner) == 'proto' then guard(inner) end
        end
        return code
    end
    return guard)";
}  // namespace

void PushLoopGuard(lua_State* L) {
    lua_pushlightuserdata(L, const_cast<char*>(&loopGuardKey));
    lua_rawget(L, LUA_REGISTRYINDEX);
    if (!lua_isnil(L, -1)) return;
    lua_pop(L, 1);
    // Needs `jit.util`, which ConfineScripts takes out of `package`, so the guard must be made
    // before that.
    if (luaL_loadstring(L, loopGuard)) lua_error(L);
    lua_call(L, 0, 1);
    lua_pushlightuserdata(L, const_cast<char*>(&loopGuardKey));
    lua_pushvalue(L, -2);
    lua_rawset(L, LUA_REGISTRYINDEX);
}

int LoadChunk(lua_State* L, std::string_view text, const char* name) {
    if (int fault = luaL_loadbuffer(L, text.data(), text.size(), name)) return fault;
    PushLoopGuard(L);
    lua_insert(L, -2);
    // The guard returns the function it was given, so the stack ends as luaL_loadbuffer leaves it.
    return lua_pcall(L, 1, 1, 0);
}
}  // namespace engine
