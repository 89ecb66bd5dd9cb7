#pragma once
#include "engine/scene/clock.h"
#include "engine/scene/routine.h"

/// What the clocks end: the wait of routines and of the scripts' coroutines for a moment of the frame, or for a time.
/// Threads: main thread.
/// Example: auto wait = ClockWait::For(ClockWait::GameTime, 0.5);  ... each frame: if (wait.Over()) GoOn();
namespace engine {

struct ClockWait {
    enum Kind { None, Frame, FixedStep, FrameEnd, GameTime, RealTime };
    Kind kind = None;
    int64_t since = 0;  // the frame or step in which it began: it takes one more at least
    double due = 0;

    static ClockWait For(Kind kind, double seconds = 0) {
        const Clock& clock = Clock::Current();
        return {kind,
                kind == FixedStep  ? clock.fixedSteps
                : kind == FrameEnd ? clock.frameEnds
                                   : clock.frame,
                (kind == RealTime ? clock.realTime : clock.time) + seconds};
    }
    bool Over() const {
        const Clock& clock = Clock::Current();
        switch (kind) {
            case None:
                return true;
            case Frame:
                return clock.frame > since;
            case FixedStep:
                return clock.fixedSteps > since;
            case FrameEnd:
                return clock.frameEnds > since;
            case GameTime:
                return clock.frame > since && clock.time >= due;
            case RealTime:
                return clock.frame > since && clock.realTime >= due;
        }
        return true;
    }
    Moment When() const {
        return kind == FixedStep ? Moment::FixedStep : kind == FrameEnd ? Moment::FrameEnd : Moment::Frame;
    }
};
}  // namespace engine
