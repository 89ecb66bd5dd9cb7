#include "engine/scene/script_waits.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "engine/script/limits.h"

namespace engine {
using testing::ElementsAre;
using testing::HasSubstr;

struct ScriptTimeTest : testing::Test {
    ScriptTimeTest() {
        host = world.NewObject("host")->AddComponent<ScriptLooper>();
        Open(lua);
        listener = AddLogListener([this](const LogLine& line) {
            if (line.level >= LogLevel::Warning) logged += line.text + "\n" + line.trace + "\n";
        });
    }
    ~ScriptTimeTest() override { RemoveLogListener(listener); }
    void Open(Interpreter& which) {
        OpenWaits(which, *host);
        which.DoString("heard = {} function say(what) heard[#heard + 1] = what end");
    }
    std::vector<std::string> Heard(Interpreter& which) {
        auto heard = which.Globals().Get<LuaTable>("heard").List<std::string>();
        which.DoString("heard = {}");
        return heard;
    }
    std::vector<std::string> Heard() { return Heard(lua); }
    World world;
    Interpreter lua;
    ScriptLooper* host;
    int listener;
    std::string logged;
};

TEST_F(ScriptTimeTest, CoroutinesWaitForTheirMoment) {
    world.At(Stage::Physics, [this] { lua.DoString("say 'physics'"); });
    world.At(Stage::Draw, [this] { lua.DoString("say 'draw'"); });
    lua.DoString(R"(
        engine.start(function(what)
            say(what)
            engine.wait() say 'frame'
            engine.wait(0.1) say 'later'
            engine.wait("fixedStep") say 'step'
            engine.wait("frameEnd") say 'end'
        end, 'begin'))");
    EXPECT_THAT(Heard(), ElementsAre("begin"));
    world.clock.fixedDelta = 0.05f;
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("frame", "draw"));
    world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("draw"));
    world.Frame(0.09);
    EXPECT_THAT(Heard(), ElementsAre("physics", "physics", "later", "draw"));
    world.Frame(0.05);
    EXPECT_THAT(Heard(), ElementsAre("physics", "step", "draw", "end"));
}

TEST_F(ScriptTimeTest, ACoroutineThatGrowsWithoutEndLeavesTheOthersTheirRoom) {
    const size_t before = std::exchange(mostScriptMemory, size_t(50) << 20);
    for (const std::string first : {"engine.wait()", ""}) {  // without a wait it ends in the middle of its starter
        lua.DoString(R"(
            engine.start(function()
                for _ = 1, 2 do engine.wait() end
                local all = {}
                for i = 1, 3e5 do all[i] = { i } end
                say(tostring(#all))
            end)
            engine.start(function()
                local all = {} )" +
                     first + R"(
                for i = 1, 1e9 do all[i] = { i } end
            end))");
        for (int i = 0; i < 3; ++i) world.Frame(0.01);
        EXPECT_THAT(Heard(), ElementsAre("300000")) << first;
        EXPECT_THAT(logged, testing::HasSubstr("not enough memory"));
    }
    mostScriptMemory = before;
}

TEST_F(ScriptTimeTest, CoroutinesWaitForAnythingUnderWay) {
    struct Load : Steppable {
        bool done = false;
        bool Step() override { return !done; }
        bool Over() override { return done; }
        bool Done() const override { return done; }
    };
    auto load = Make<Load>();
    lua.Globals().Set("load", Value(load));
    lua.DoString(R"(
        local inner = engine.start(function() engine.wait(load) say 'loaded' end)
        engine.start(function() engine.wait(inner) say 'inner is through' engine.wait(load) say 'at once' end)
        stopped = engine.start(function() engine.wait() say 'never' end)
        stopped:Stop())");
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre());
    load->done = true;
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("loaded", "inner is through", "at once"));
    EXPECT_TRUE(lua.DoString("return stopped.done")[0].Bool());
}

TEST_F(ScriptTimeTest, TheScriptsOwnCoroutinesWaitToo) {
    lua.DoString(R"(
        co = coroutine.create(function(a)
            say(a) engine.wait() say 'frame'
            say(coroutine.yield('given')) engine.wait() say 'again'
        end)
        say(tostring(select('#', coroutine.resume(co, 'a')))))");
    EXPECT_THAT(Heard(), ElementsAre("a", "1"));
    world.Frame(0.01);
    world.Frame(0.01);  // now it waits for the script itself
    EXPECT_THAT(Heard(), ElementsAre("frame"));
    lua.DoString("coroutine.resume(co, 'by hand')");
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("by hand", "again"));
    world.Frame(0.01);
    EXPECT_EQ(logged, "");
}

TEST_F(ScriptTimeTest, MistakesAreNamed) {
    auto error = [&](const char* text) -> std::string {
        try {
            lua.DoString(text);
        } catch (const ScriptError& error) {
            return error.what();
        }
        return "no error";
    };
    EXPECT_THAT(error("engine.wait(1)"), HasSubstr("run it with engine.start"));
    EXPECT_THAT(error("engine.start(3)"), HasSubstr("wants a function"));
    // From inside a coroutine, but through the client.
    lua.DoString("engine.onCall = nil engine.start(function() engine.start(function() end) engine.wait('soon') end)");
    EXPECT_THAT(logged, HasSubstr("knows \"fixedStep\""));
    auto events = OpenFrameEvents(lua);
    lua.DoString("engine.onFrame:Add(function() engine.wait(1) end)");
    events->onFrame(0.1f);
    EXPECT_THAT(logged, HasSubstr("can't suspend"));
    logged.clear();
    lua.DoString("engine.start(function() engine.wait() local nothing = nil nothing.x = 1 end)");
    world.Frame(0.01);
    EXPECT_THAT(logged, HasSubstr("attempt to index local 'nothing'"));
    EXPECT_THAT(logged, HasSubstr("in function <"));  // where it was
}

TEST_F(ScriptTimeTest, EverythingEndsWithTheHostOrTheInterpreter) {
    Interpreter other;
    Open(other);
    for (Interpreter* which : {&lua, &other})
        which->DoString("engine.start(function() while true do engine.wait() say 'x' end end)");
    world.Frame(0.01);
    EXPECT_EQ(Heard().size(), 1u);
    EXPECT_EQ(Heard(other).size(), 1u);
    other.Close();
    world.Frame(0.01);
    EXPECT_EQ(Heard().size(), 1u);
    DestroyNow(host);
    world.Frame(0.01);
    EXPECT_EQ(Heard().size(), 0u);
    EXPECT_THROW(lua.DoString("engine.start(function() end)"), ScriptError);
    EXPECT_EQ(logged, "");
}

TEST_F(ScriptTimeTest, EndlessStartsAreAScriptError) {
    lua.DoString("local function f() engine.start(f) end f()");
    EXPECT_THAT(logged, HasSubstr("overflow"));
    EXPECT_TRUE(lua.DoString("return 1")[0].Int() == 1);
}

TEST_F(ScriptTimeTest, FrameEventsAllowChangesWhileTheyRun) {
    host->events = OpenFrameEvents(lua);
    lua.DoString(R"(
        local function once(seconds) say('once ' .. seconds) engine.onFrame:Remove(once) end
        engine.onFrame:Add(once)
        engine.onFrame:Add(function() error('bad') end)
        engine.onFrame:Add(function() say 'after the bad one' end)
        engine.onLateFrame:Add(function() say 'late' end)
        engine.onFixedStep:Add(function() say 'step' end))");
    world.Frame(0.02);
    EXPECT_THAT(Heard(), ElementsAre("step", "once 0.019999999552965", "after the bad one", "late"));
    EXPECT_THAT(logged, HasSubstr("bad"));
    world.Frame(0.01);
    EXPECT_THAT(Heard(), ElementsAre("after the bad one", "late"));
}
}  // namespace engine
