// How much the bindings cost beside functions written by hand on the Lua C API that make the same checks.
// Prints ratios of one run; best of many rounds each.
#include <cstdio>

#include "core/lua_manager.h"
#include "engine/scene/script_waits.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "measure.h"

COUNT_ALLOCATIONS

namespace engine {

// The class both sides call. Its methods do next to nothing, so the time is that of the call.
class Thing : public Object {
public:
    float sum = 0;
    size_t letters = 0;
    void Add(float value) { sum += value; }
    void Say(std::string_view text) { letters += text.size(); }
};
DESCRIBE(Thing) {
    type.Base<Object>();
    type.Methods<&Thing::Add, &Thing::Say>();
    type.Fields<&Thing::sum>();
}

/// What a careful hand would write: count, class, liveness, kind of the argument.
struct HandBox {
    // `mark` tells this userdata from others of the same size; slot and generation tell whether
    // the object still lives. `thing` does not own it.
    uint32_t mark, slot, generation;
    Thing* thing;
};
// The order matters: size before `mark`, so that no smaller foreign block is read as a box, and
// liveness before the pointer is handed out. luaL_error does not return.
static Thing* HandSelf(lua_State* L) {
    auto* box = static_cast<HandBox*>(lua_touserdata(L, 1));
    if (!box || lua_objlen(L, 1) != sizeof(HandBox) || box->mark != 7) luaL_error(L, "wants a thing");
    if (!IsLive(box->slot, box->generation)) luaL_error(L, "the thing is gone");
    return box->thing;
}
static int HandAdd(lua_State* L) {
    if (lua_gettop(L) != 2) return luaL_error(L, "invalid arguments");
    HandSelf(L)->Add(float(luaL_checknumber(L, 2)));
    return 0;
}
static int HandSay(lua_State* L) {
    if (lua_gettop(L) != 2) return luaL_error(L, "invalid arguments");
    size_t size;
    // The text belongs to Lua and is used only while the argument is on the stack.
    const char* text = luaL_checklstring(L, 2, &size);
    HandSelf(L)->Say({text, size});
    return 0;
}

constexpr int rounds = 100, calls = 200000;  // of each round
// Divides the best round by its calls: 0.01 s a round is 50 ns a call. The verdict is on the ratio
// of ours to the hand-written one.
static void Compare(const char* what, double limit, auto&& ours, auto&& byHand) {
    auto [b, h] = bench::Best(rounds, ours, byHand);
    std::printf("%.1f ns, by hand %.1f ns: ", b * 1e9 / calls, h * 1e9 / calls);
    bench::Verdict(what, b / h, limit);
}

/// A game that does nothing but hold its objects, sweep them, and look at the clock each frame.
static void IdleFrames() {
    World world;
    auto* host = world.NewObject("host")->AddComponent<ZQ::Mgr::LuaManager>();
    // The global `held` keeps the 3,000 objects from being collected.
    host->DoString(
        "held = {} for i = 1, 3000 do held[i] = engine.SceneObject.New('o' .. i) end "
        "frames = 0 engine.onFrame:Add(function(seconds) frames = frames + 1 end)");
    host->StartLooper();
    for (int i = 0; i < 300; ++i) world.Frame(0.02);  // the scripts are compiled meanwhile
    // The first answer counts in units of 1,024 bytes and the second gives the bytes left over, as
    // with Lua's own count queries.
    auto bytes = [&] { return host->LuaGC(3, 0) * 1024 + host->LuaGC(4, 0); };
    size_t before = bench::allocations;
    int scripts = bytes();
    constexpr int frames = 600;
    for (int i = 0; i < frames; ++i) world.Frame(0.02);
    std::printf("idle frame, 3,000 objects held by scripts: %.2f allocations, %.2f bytes of the scripts (none)\n",
                double(bench::allocations - before) / frames, double(bytes() - scripts) / frames);
}

/// What the scripts' host costs a loop of theirs, in a shipped game and while one is developed.
static void LoopsOverTables() {
    // The chunk builds its tables once and returns a function, so only the search is timed: 200
    // passes over 1,000 entries, 200,000 steps a call.
    constexpr const char* text = R"(
        local all, me = {}, { x = 3, y = 4 }
        for i = 1, 1000 do all[i] = { x = i % 37, y = i % 11 } end
        return function()
            local nearest
            for _ = 1, 200 do
                local least = 1e9
                for i = 1, #all do
                    local one = all[i]
                    local x = one.x - me.x
                    local y = one.y - me.y
                    local far = x * x + y * y
                    if far < least then
                        least = far
                        nearest = one
                    end
                end
            end
            return nearest
        end)";
    lua_State* plain = luaL_newstate();
    luaL_openlibs(plain);
    if (luaL_dostring(plain, text)) return void(std::puts(lua_tostring(plain, -1)));
    for (bool developed : {false, true}) {
        ZQ::Mgr::LuaManager::stopsEndlessLoops = developed;
        World world;
        auto* host = world.NewObject("host")->AddComponent<ZQ::Mgr::LuaManager>();
        LuaFunction loop = host->DoString(text)[0].Function();
        auto inPlain = [&] {
            // The chunk's function stays at the top of the stack; each call uses up a copy of it
            // and drops the result.
            lua_pushvalue(plain, -1);
            lua_call(plain, 0, 0);
        };
        auto [ours, bare] = bench::Best(
            rounds, [&] { loop.Call(); }, inPlain);
        std::printf("%.2f ms, plain interpreter %.2f ms: ", ours * 1e3, bare * 1e3);
        bench::Verdict(developed ? "loop over small tables, while a game is developed" : "loop over small tables",
                       ours / bare, developed ? 3 : 1.1);
    }
    lua_close(plain);
}

static int Main() {
    Interpreter lua;
    lua_State* L = lua.State();
    Thing thing;
    lua.Globals().Set("bound", &thing);
    auto* box = static_cast<HandBox*>(lua_newuserdata(L, sizeof(HandBox)));
    *box = {7, thing.Slot(), thing.Generation(), &thing};
    // Two tables, the metatable below and its methods above: the functions go into the upper one,
    // which becomes `__index` of the lower, which then goes onto the box.
    lua_newtable(L);
    lua_newtable(L);
    lua_pushcfunction(L, &HandAdd), lua_setfield(L, -2, "Add");
    lua_pushcfunction(L, &HandSay), lua_setfield(L, -2, "Say");
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_setglobal(L, "hand");

    // The counting loop is in Lua on both sides, so its cost is in both times and draws the ratio
    // a little towards 1.
    auto loop = [&](const char* call) {
        return lua
            .DoString("return function() for i = 1, " + std::to_string(calls) + " do " + std::string(call) +
                      " end end")[0]
            .Function();
    };
    LuaFunction boundNumber = loop("bound:Add(1)"), handNumber = loop("hand:Add(1)");
    LuaFunction boundText = loop("bound:Say('hello')"), handText = loop("hand:Say('hello')");
    Compare(
        "method with a number", 1.25, [&] { boundNumber.Call(); }, [&] { handNumber.Call(); });
    Compare(
        "method with a text", 1.5, [&] { boundText.Call(); }, [&] { handText.Call(); });

    LuaFunction twice = lua.DoString("return function(n) return n * 2 end")[0].Function();
    int traceback = 1;  // the interpreter keeps its handler at the bottom of the stack
    twice.Push(L);
    // Pops the function and keeps it in the registry, from where the hand-written side fetches it
    // for each call.
    int function = luaL_ref(L, LUA_REGISTRYINDEX);
    double sum = 0;
    auto call = [&] {
        for (int i = 0; i < calls; ++i) sum += twice.Call<double>(double(i));
    };
    auto callByHand = [&] {
        for (int i = 0; i < calls; ++i) {
            // Function and argument are used up by the call and the result is popped, so the stack
            // is level after each turn. On an error the round ends.
            lua_rawgeti(L, LUA_REGISTRYINDEX, function);
            lua_pushnumber(L, i);
            if (lua_pcall(L, 1, 1, traceback)) return;
            sum += lua_tonumber(L, -1);
            lua_pop(L, 1);
        }
    };
    Compare("C++ calls Lua", 1.5, call, callByHand);
    // Each full round adds 39,999,800,000, so a sum of 0 means that the calls failed.
    if (sum <= 0) std::puts("the calls gave nothing");
    return 0;
}
}  // namespace engine

int main() {
    engine::IdleFrames();
    engine::LoopsOverTables();
    return engine::Main();
}
