/*
 * Runs an action once a condition holds, polled from outside: Start hands the wait to the request
 * manager, and Update does nothing until isDone gives true, then takes the action out and runs it.
 * Routines wait on the enumerator instead, which asks the same condition.
 */
#include "core/utility/custom_wait_until.h"

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

engine::Ptr<CustomWaitUntilEnumerator> CustomWaitUntil::enumerator() {
    // The plain pointer doesn't keep the enumerator alive. Its destructor sets the pointer back to
    // null, so a later call makes a new one.
    if (!_enumerator) _enumerator = new CustomWaitUntilEnumerator(this);
    return _enumerator;
}

void CustomWaitUntil::Start() {
    Mgr::AsyncRequestManager* manager = FrameworkFacade::asyncManager();
    if (!manager) throw engine::ScriptError("a wait can't start: there is no manager of requests");
    manager->HoldWait(this);
}

void CustomWaitUntil::Update() {
    if (!isDone()) return;
    engine::Callback<void()> action = std::exchange(_action, nullptr);  // it may set another one
    action();
}

DESCRIBE(CustomWaitUntil) {
    type.Base<engine::Counted>();
    type.Summary("A condition to wait for, with an action that runs once when it holds.");
    type.Constructor<engine::Callback<bool()>, std::optional<engine::Value>>();
    type.Properties<&CustomWaitUntil::isDone, &CustomWaitUntil::target, &CustomWaitUntil::enumerator>();
    type.Methods<&CustomWaitUntil::AddAction, &CustomWaitUntil::Start, &CustomWaitUntil::Update>();
}
DESCRIBE(CustomWaitUntilEnumerator) {
    type.Base<engine::Steppable>();
    type.Properties<&CustomWaitUntilEnumerator::keepWaiting>();
}

}  // namespace ZQ::Utility
