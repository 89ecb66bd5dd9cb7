#pragma once
#include "engine/scene/component.h"
#include "engine/script/callback.h"

/// Time for scripts: coroutines that wait, and functions that are called each frame.
///
///     engine.start(function(door)            -- begins at once; errors are logged
///         engine.wait(0.5)                   -- seconds of game time
///         engine.wait()                      -- the next frame
///         engine.wait("fixedStep")           -- the next step of the physics; "frameEnd": after drawing
///         engine.wait(request)               -- anything under way: load handles, requests, other coroutines
///     end, door)
///     local run = engine.start(f)  run:Stop()  run.done
///     engine.onFrame:Add(function(seconds) ... end)      -- also onLateFrame, onFixedStep
///
/// `engine.wait` works in every coroutine, also in those made by `coroutine.create` and `wrap`; there the code that
/// resumed it goes on. Where nothing can be suspended (outside of coroutines, or in a function that the client called
/// from inside one) it is a script error that says so.
/// Lifetime: everything ends with the host component or the interpreter, whichever goes first.
/// Threads: main thread.
namespace engine {

class Interpreter;

/// Adds `engine.start` and `engine.wait`; the host component runs the coroutines.
void OpenWaits(Interpreter& lua, Component& host);

/// The events that scripts add their functions to. One that fails is logged, the others still run.
struct FrameEvents : Counted {
    Event<float> onFrame, onLateFrame, onFixedStep;
};
/// Adds the three events; they are silent until a looper raises them.
Ptr<FrameEvents> OpenFrameEvents(Interpreter& lua);

/// Raises frame events for as long as it lives.
class ScriptLooper : public Component {
public:
    Ptr<FrameEvents> events;
    void EachFrame(float seconds) override { events ? events->onFrame(seconds) : void(); }
    void EachLateFrame(float seconds) override { events ? events->onLateFrame(seconds) : void(); }
    void EachFixedStep(float seconds) override { events ? events->onFixedStep(seconds) : void(); }
};
}  // namespace engine
