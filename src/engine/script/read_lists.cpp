/*
 * Catches scripts that change the copy of a list they read from a field without assigning it back.
 * Note passes a fresh copy to a small Lua chunk, which stores it beside a snapshot; Check later
 * has the chunk compare the two, read the field again where they differ, and warns about what is
 * left. The entries live inside the chunk, and noted_ tells Check whether there is work. While
 * Check runs, checking_ makes Note return at once, so the chunk's own reads add no entries.
 */
#include "engine/script/read_lists.h"

#include <lua.hpp>

#include "engine/base/log.h"
#include "engine/script/guard.h"
#include "engine/script/type.h"

namespace engine {

static constexpr int mostListReads = 20;  // in a function
static constexpr size_t longestList = 200;

// Both functions returned share `noted`. If a script reads {1, 2} and inserts 3, list and snapshot
// differ: a field that still gives {1, 2} is reported, one that gives {1, 2, 3} by now was
// assigned and is not. copy would not end on a table that holds itself, which is why Note turns
// such kinds away.
static constexpr const char* listFunctions = R"(
    local noted = {}
    local function copy(value)
        if type(value) ~= "table" then return value end
        local all = {}
        for k, v in pairs(value) do all[k] = copy(v) end
        return all
    end
    local function same(a, b)
        if type(a) ~= "table" or type(b) ~= "table" then return a == b end
        for k, v in pairs(a) do if not same(v, b[k]) then return false end end
        for k in pairs(b) do if a[k] == nil then return false end end
        return true
    end
    return function(owner, field, list, place)
        noted[#noted + 1] = { owner = owner, field = field, list = list, was = copy(list), place = place }
    end, function()
        local all, lost = noted, {}
        noted = {}
        for _, it in ipairs(all) do
            if not same(it.list, it.was) then
                local good, now = pcall(function() return it.owner[it.field] end)
                if good and not same(now, it.list) then lost[#lost + 1] = it.place lost[#lost + 1] = it.field end
            end
        end
        return lost
    end)";

/// How often the function that reads the list has read one before. The counts go with the functions.
static int ReadsBefore(lua_State* L) {
    static const char key = 0;
    lua_Debug caller;
    if (!lua_getstack(L, 1, &caller)) return 0;
    lua_pushlightuserdata(L, const_cast<char*>(&key));
    lua_rawget(L, LUA_REGISTRYINDEX);
    if (!lua_istable(L, -1)) {
        lua_pop(L, 1);
        lua_newtable(L);
        lua_createtable(L, 0, 1);
        lua_pushliteral(L, "k");
        lua_setfield(L, -2, "__mode");
        lua_setmetatable(L, -2);
        lua_pushlightuserdata(L, const_cast<char*>(&key));
        lua_pushvalue(L, -2);
        lua_rawset(L, LUA_REGISTRYINDEX);
    }
    lua_getinfo(L, "f", &caller);
    lua_pushvalue(L, -1);
    lua_rawget(L, -3);
    const int before = int(lua_tointeger(L, -1));
    lua_pop(L, 1);
    // The 20th read finds 19 and stores 20; from then on the count stays.
    if (before < mostListReads) {
        lua_pushinteger(L, before + 1);
        lua_rawset(L, -3);
        lua_pop(L, 1);
    } else {
        lua_pop(L, 2);
    }
    return before;
}

// `owner` has to be an absolute index: the chunk's function is pushed before it is used, which
// would shift a relative one.
void ReadLists::Note(lua_State* L, const Field& field, int owner) {
    if (checking_ || field.readOnly || field.kind->floats || !lua_istable(L, -1)) return;
    int& reads = reads_[&field];
    if (reads < 0 || lua_objlen(L, -1) > longestList) return;
    const std::string_view kind = field.kind->name();
    // Tables and whatever else scripts put in may hold themselves.
    if (!kind.starts_with("list of ") || kind.ends_with("table") || kind.ends_with("any value")) {
        reads = -1;
        return;
    }
    // Comes after the other checks because it counts: reads refused above don't use up the
    // function's share.
    if (ReadsBefore(L) >= mostListReads) return;
    if (!note_) {
        if (luaL_loadbuffer(L, listFunctions, std::char_traits<char>::length(listFunctions), "=lists") ||
            lua_pcall(L, 0, 2, 0))
            return lua_pop(L, 1);
        // The second result lies on top, so check_ is taken first.
        check_ = luaL_ref(L, LUA_REGISTRYINDEX);
        note_ = luaL_ref(L, LUA_REGISTRYINDEX);
    }
    lua_rawgeti(L, LUA_REGISTRYINDEX, note_);
    lua_pushvalue(L, owner);
    lua_pushlstring(L, field.name.data(), field.name.size());
    lua_pushvalue(L, -4);
    luaL_where(L, 1);
    if (lua_pcall(L, 4, 0, 0)) lua_pop(L, 1);
    ++noted_;
}

void ReadLists::Check(lua_State* L) {
    if (!noted_) return;
    noted_ = 0;
    checking_ = true;
    lua_rawgeti(L, LUA_REGISTRYINDEX, check_);
    if (lua_pcall(L, 0, 1, 0) == 0) {
        for (int i = 1; i < int(lua_objlen(L, -1)); i += 2) {
            lua_rawgeti(L, -1, i);
            lua_rawgeti(L, -2, i + 1);
            // Copied before the pop, after which Lua may collect the strings.
            const std::string place = lua_tostring(L, -2), field = lua_tostring(L, -1);
            lua_pop(L, 2);
            if (told_.insert(place + field).second)
                Warn(
                    "{}the list \"{}\" was changed, but what is read is a copy. To change the object's own, assign it: "
                    "local list = object.{}  table.insert(list, more)  object.{} = list",
                    place, field, field, field);
        }
    }
    // One value in both cases, the result or the error text.
    lua_pop(L, 1);
    checking_ = false;
}
}  // namespace engine
