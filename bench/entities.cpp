// What entities cost: a call into an entity's script table beside the same call by the bare Lua API.
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "entities/display_entity.h"
#include "measure.h"

using namespace engine;

int main() {
    World world;
    Interpreter lua;
    lua.DoString(
        "hits = 0 proxy = { hp = 10, onHit = function(self, damage) hits = hits + damage return self.hp end }");
    auto* entity = world.NewObject("wolf")->AddComponent<ZQ::Entites::DisplayEntity>();
    entity->proxy = lua.Table("proxy");

    lua_State* L = lua.State();
    lua_getglobal(L, "proxy");
    int proxy = luaL_ref(L, LUA_REGISTRYINDEX), sum = 0;
    constexpr int calls = 100000;
    auto [ours, bare] = bench::Best(
        200,
        [&] {
            for (int i = 0; i < calls; ++i) sum += entity->CallLua<int>("onHit", 1);
        },
        [&] {
            for (int i = 0; i < calls; ++i) {
                lua_rawgeti(L, LUA_REGISTRYINDEX, proxy);
                lua_getfield(L, -1, "onHit");
                lua_insert(L, -2);
                lua_pushnumber(L, 1);
                lua_pcall(L, 2, 1, 0);
                sum += int(lua_tonumber(L, -1));
                lua_pop(L, 1);
            }
        });
    std::printf("a call into an entity's table: %.0f ns, bare %.0f ns (%d)\n", ours * 1e9 / calls, bare * 1e9 / calls,
                sum);
    bench::Verdict("against the bare Lua API, lookup by name included", ours / bare, 2);
}
