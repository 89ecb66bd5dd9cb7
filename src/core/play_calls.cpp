/*
 * Gives play files a global `game` that compiles a text in the game's interpreter, calls it with
 * the remaining arguments and hands back its results. Tables are copied on both ways: the
 * arguments going in and the results coming out.
 */
#include "engine/scene/play_calls.h"

#include "core/app_facade.h"
#include "engine/script/describe.h"

/// `game(text, ...)` for play files: runs text in the game's own interpreter.
namespace ZQ {
using engine::LuaTable;
using engine::Value;

/// Tables belong to one interpreter: the other one gets a copy.
static Value CopyTo(engine::Interpreter& other, const Value& value, int depth = 0) {
    // Other values, and tables already at home there, pass as they are. The depth limit ends the
    // walk through a table that contains itself.
    if (!value.IsTable() || value.Table().Home() == &other || depth > 20) return value;
    LuaTable copy = other.NewTable();
    value.Table().ForEach([&](lua_State* L, int key, int item) {
        Value copied = CopyTo(other, engine::Read<Value>(L, item), depth + 1);
        // The key's own type decides, so the number 1 and the text "1" stay two entries.
        if (lua_type(L, key) == LUA_TNUMBER)
            copy.Set(int64_t(lua_tonumber(L, key)), copied);
        else
            copy.Set(std::string_view(engine::Read<Value>(L, key).Text()), copied);
    });
    return copy;
}
static std::vector<Value> CopyAll(engine::Interpreter& other, const std::vector<Value>& values) {
    std::vector<Value> copies;
    for (const Value& value : values) copies.push_back(CopyTo(other, value));
    return copies;
}

static int RunInGame(lua_State* L) {
    return engine::detail::Guarded(L, [L] {
        auto* play = engine::Interpreter::Of(L);
        auto all = engine::Read<engine::Rest>(L, 1).values;
        Mgr::LuaManager* lua = AppFacade::luaManager();
        if (!lua || !lua->lua()) throw engine::ScriptError("the game has no scripts yet");
        if (all.empty() || !all[0].IsText()) throw engine::ScriptError("game wants the text to run");
        std::string text = all[0].Text();
        all.erase(all.begin());
        // The wrapper lets the text read its arguments as `...`: game("return ... + 1", 2) gives
        // 3. The line break keeps a comment at the end of the text from swallowing `end`.
        auto function = lua->lua()->DoString("return function(...) " + text + "\nend", "game")[0].Function();
        auto results = function.Call<engine::Rest>(engine::Rest{CopyAll(*lua->lua(), all)});
        return engine::detail::PushResult(L, engine::Rest{CopyAll(*play, results.values)});
    });
}

PLAY_CALLS(lua, world) {
    lua_pushcfunction(lua.State(), &RunInGame);
    lua_setglobal(lua.State(), "game");
}
}  // namespace ZQ
