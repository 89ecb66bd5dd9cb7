/*
 * Plays frames at chosen rates and checks which of two actions a frame capture calls. Watch starts
 * a capture that counts into low and high, and Play feeds it frames of equal length. The last test
 * drives the same manager from Lua.
 */
#include "platform/performance_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ::Mgr {

struct FrameWatchTest : testing::Test {
    GameTest game;
    PerformanceManager& manager = *dynamic_cast<PerformanceManager*>(game.Add("ZQ.Mgr.PerformanceManager"));
    int low = 0, high = 0;
    void Watch(int id, float window = 2) {
        manager.StartFrameCapture(
            id, window, 20, 29, [this] { ++low; }, [this] { ++high; });
    }
    // The number of frames is cut to a whole one: 1.9 seconds at 15 a second are 28 frames, or
    // 1.87 seconds, still short of the window of 2.
    void Play(double seconds, int rate) { game.Frames(int(seconds * rate), 1.0 / rate); }
};

TEST(FrameWatchSurface, ScriptsReachIt) {
    EXPECT_THAT(MissingFromList(R"(
ZQ.Mgr.PerformanceManager: NextInstanceId StartFrameCapture StopFrameCapture ResetFrameCapture StopAllFrameCapture
    ResetAllFrameCapture systemMemorySize)"),
                testing::IsEmpty());
}

TEST_F(FrameWatchTest, CallsOnceTheWindowIsFull) {
    for (auto [rate, wantsLow, wantsHigh] : {std::tuple{15, true, false}, {25, false, false}, {45, false, true}}) {
        // The id is the same in each round, so a new start has to drop the earlier frames;
        // otherwise the check after 1.9 seconds would already see calls.
        Watch(1);
        low = high = 0;
        Play(1.9, rate);
        EXPECT_EQ(low + high, 0) << rate;
        Play(1, rate);
        EXPECT_EQ(low > 5, wantsLow) << rate;
        EXPECT_EQ(high > 5, wantsHigh) << rate;
    }
}

TEST_F(FrameWatchTest, TimeInTheBackgroundDoesntCount) {
    Watch(1);
    Play(3, 25);
    game.world.SetPaused(true);  // no frames now
    game.world.SetPaused(false);
    // This single frame lasts 60 seconds. If it counted, the rate would fall far below 20 and the
    // low action would be called.
    game.Frames(1, 60);
    Play(1.9, 25);
    game.world.SetFocused(false);
    game.world.SetFocused(true);
    game.Frames(1, 60);
    Play(3, 25);
    EXPECT_EQ(low, 0);
}

TEST_F(FrameWatchTest, ScriptsStopAndRestartFromTheAction) {
    game.StartScripts();
    auto run = [&](const char* text) { return game.Lua().DoString(text)[0].Int(); };
    // The first action replaces its own capture while it runs, and the second one stops itself. So
    // calls is 1 after 1.5 seconds, then 1 + 10 = 11, and stays there.
    EXPECT_EQ(run(R"(
        watch, calls = ZQ.AppFacade.perfManager, 0
        local id = watch:NextInstanceId()
        watch:StopFrameCapture(99)
        watch:StartFrameCapture(id, 1, 20, 29, function()
            calls = calls + 1
            if calls == 1 then watch:StartFrameCapture(id, 1, 20, 29, function() calls = calls + 10 watch:StopFrameCapture(id) end, nil) end
        end, nil)
        return id)"),
              1);
    Play(1.5, 10);
    EXPECT_EQ(run("return calls"), 1);
    Play(4, 10);
    EXPECT_EQ(run("return calls"), 11);
    EXPECT_GT(run("return watch.systemMemorySize"), 100);
}
}  // namespace ZQ::Mgr
