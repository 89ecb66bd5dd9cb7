/*
 * Waits in a coroutine, then destroys an object or calls a callback; wait and action share one
 * routine, so dropping it drops the action too.
 */
#include "core/utility/ui_delay_scheduler.h"

#include "engine/script/describe.h"

void UIDelayScheduler::RunRoutine(const engine::Routine& routine) {
    if (Owner().ActiveSelf()) StartRoutine(routine);
}

// Parameters are held by value because the routine outlives the call that made it. The reference
// is resolved only after the wait.
engine::Routine UIDelayScheduler::CoDelayDestroy(engine::Ref<engine::SceneObject> go, float delay) {
    co_await engine::Seconds(delay);
    engine::Destroy(go.Get());
}

engine::Routine UIDelayScheduler::CoDelayRun(engine::Callback<void()> a, float delay) {
    co_await engine::Seconds(delay);
    a();
}

DESCRIBE(UIDelayScheduler) {
    type.Base<engine::Component>();
    type.Summary("Runs or destroys something after some seconds.");
    type.StaticProperty<&UIDelayScheduler::instance>("instance");
    type.Methods<&UIDelayScheduler::DelayDestroy, &UIDelayScheduler::DelayRun>();
}
