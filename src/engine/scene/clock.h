#pragma once
#include <cstdint>

/// The clocks of the game. The frame moves them by the seconds it is given, so a stepped run is exact.
///   time      game time: stands still at timeScale 0       realTime   since the start, never scaled
/// Threads: main thread.
namespace engine {

struct Clock {
    double time = 0, realTime = 0;
    float delta = 0, realDelta = 0;  // length of this frame; of this step inside a fixed step
    float smoothDelta = 0;
    float timeScale = 1;
    float fixedDelta = 0.02f;
    double fixedTime = 0;
    float longestDelta = 1.0f / 3;  // a longer frame counts as this long in game time
    int64_t frame = 0, fixedSteps = 0, frameEnds = 0;

    /// That of the current world.
    static Clock& Current();
};

/// Milliseconds since 1970 (UTC). Tests and stepped runs put their own clock in place.
int64_t WallClock();
void SetWallClock(int64_t (*clock)());  // none: the machine's
}  // namespace engine
