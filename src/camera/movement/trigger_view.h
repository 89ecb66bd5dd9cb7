#pragma once
#include <vector>

#include "core/ui_page.h"
#include "engine/physics/collider.h"
#include "engine/script/callback.h"

/// Regions that belong to entities, and who reports that the main player is in them.
namespace ZQ::Entites {
class DisplayEntity;
}

namespace ZQ::FwGame {

/// Says whose the trigger colliders on its object are.
/// Example:
///     auto* view = object->AddComponent<TriggerView>();
///     view->Initialize(chest, 3);
///     view->CreateSphereTrigger(2, 1.5f);           // radius, height above the object
class TriggerView : public Core::UIPage {
public:
    using vec3 = engine::vec3;
    void Initialize(Entites::DisplayEntity* entity, int triggerType);
    void SetTrigger(int64_t entityId, int triggerType);
    void CreateSphereTrigger(float radius, vec3 center);
    void CreateSphereTrigger(float radius, float y) { CreateSphereTrigger(radius, vec3(0, y, 0)); }
    void CreateCapsuleTrigger(float radius, float height, vec3 center);
    void CreateCapsuleTrigger(float radius, float height, float y) {
        CreateCapsuleTrigger(radius, height, vec3(0, y, 0));
    }
    void CreateBoxTrigger(vec3 size, vec3 center);
    /// Makes the listener on this object follow who enters and leaves.
    void RegisterListener();
    void UnregisterListener();

    int64_t entityId() const { return entityId_; }
    engine::Collider* trigger() const { return trigger_.Get(); }
    int triggerType = 0;
    engine::Ref<Entites::DisplayEntity> entity;

private:
    template <class T>
    T* AddTrigger();
    using Handler = engine::Event<int64_t, int>::Function;
    // That they are there makes a listener follow.
    Handler onEnter_ = [](int64_t, int) {}, onExit_ = [](int64_t, int) {};
    int64_t entityId_ = 0;
    engine::Ref<engine::Collider> trigger_;
};

/// Sits on what moves, and calls its actions with id and type of each view whose trigger it enters or leaves. What ends
/// inside is told by "TRIGGER_DISABLED"; the listener's own end leaves all.
class TriggerListener : public Core::UIPage, public engine::TriggerEvents {
public:
    engine::Event<int64_t, int> actionTriggerEnter, actionTriggerExit;
    const std::vector<engine::Ref<TriggerView>>& ActiveTriggers() const { return activeTriggerList; }

    const Core::MessageTable& Handlers() const override;
    void WhenTriggerEntered(engine::Collider& other) override;
    void WhenTriggerExited(engine::Collider& other) override;
    void WhenDestroyed() override;

private:
    void OnTriggerDisabled(Core::IMessage& message);
    std::vector<engine::Ref<TriggerView>> activeTriggerList;  // each once
};
}  // namespace ZQ::FwGame
