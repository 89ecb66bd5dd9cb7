#pragma once
#include "core/utility/component_singleton.h"
#include "engine/script/callback.h"

/// Runs or destroys something after some seconds of game time, a frame later at the earliest. Nothing can be called
/// back; all of it is dropped when the scene ends.
/// Threads: main thread.
/// Example: UIDelayScheduler::instance()->DelayRun([] { ... }, 0.5f);
class UIDelayScheduler : public ComponentSingleton<UIDelayScheduler> {
public:
    /// Dropped when the scheduler's object is inactive.
    void RunRoutine(const engine::Routine& routine);
    /// One that is gone by then is fine.
    void DelayDestroy(engine::SceneObject* go, float delay) { StartRoutine(CoDelayDestroy(go, delay)); }
    void DelayRun(engine::Callback<void()> a, float delay) { StartRoutine(CoDelayRun(a, delay)); }

    static engine::Routine CoDelayDestroy(engine::Ref<engine::SceneObject> go, float delay);
    static engine::Routine CoDelayRun(engine::Callback<void()> a, float delay);
};
