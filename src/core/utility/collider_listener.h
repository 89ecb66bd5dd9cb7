#pragma once
#include "engine/physics/collider.h"
#include "engine/script/callback.h"

namespace ZQ::Utility {

/// Hands trigger contacts of its object on to the functions in its actions. Threads: main thread.
class ColliderListener : public engine::Component, public engine::TriggerEvents {
public:
    using ActionColliderFunc = engine::Callback<void(engine::Collider*)>;
    ActionColliderFunc actionTriggerEnter, actionTriggerStay, actionTriggerExit;
    void WhenTriggerEntered(engine::Collider& other) override { actionTriggerEnter(&other); }
    void EachTriggerStep(engine::Collider& other) override { actionTriggerStay(&other); }
    void WhenTriggerExited(engine::Collider& other) override { actionTriggerExit(&other); }
};
}  // namespace ZQ::Utility
