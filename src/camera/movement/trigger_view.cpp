/*
 * Reports which entity's region an object has entered or left. A TriggerView labels the colliders
 * of its object with an entity id and a type; a TriggerListener on the moving object reads that
 * label from the collider it meets and passes it to its actions. An exit is told in three ways:
 * the collider is left, the view is disabled, or the listener ends. The last two go by
 * activeTriggerList, which the enter event fills.
 */
#include "camera/movement/trigger_view.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/script/script_ref.h"
#include "entities/display_entity.h"

namespace ZQ::FwGame {

// --- whose it is ----------------------------------------------------------------------------------------------------

void TriggerView::Initialize(Entites::DisplayEntity* of, int type) {
    entity = of;
    SetTrigger(of ? of->id : 0, type);
}
// Takes up a collider that is already on the object. A Create call afterwards puts its new
// collider into trigger_ instead.
void TriggerView::SetTrigger(int64_t entityId, int type) {
    entityId_ = entityId;
    triggerType = type;
    trigger_ = Owner().GetComponent<engine::Collider>();
}
// Each call adds a further collider and leaves earlier ones on the object; trigger_ holds the
// newest.
template <class T>
T* TriggerView::AddTrigger() {
    T* collider = Owner().AddComponent<T>();
    collider->SetTrigger(true);
    trigger_ = collider;
    return collider;
}
void TriggerView::CreateSphereTrigger(float radius, vec3 center) {
    auto* ball = AddTrigger<engine::SphereCollider>();
    ball->SetCenter(center), ball->SetRadius(radius);
}
void TriggerView::CreateCapsuleTrigger(float radius, float height, vec3 center) {
    auto* capsule = AddTrigger<engine::CapsuleCollider>();
    capsule->SetCenter(center), capsule->SetRadius(radius), capsule->SetHeight(height);
}
void TriggerView::CreateBoxTrigger(vec3 size, vec3 center) {
    auto* box = AddTrigger<engine::BoxCollider>();
    box->SetCenter(center), box->SetSize(size);
}

// The two handlers do nothing, but they keep the events from being empty, and with an empty event
// the listener ignores what it meets.
void TriggerView::RegisterListener() {
    auto* listener = Owner().GetOrAddComponent<TriggerListener>();
    listener->actionTriggerEnter.Add(onEnter_);
    listener->actionTriggerExit.Add(onExit_);
}
void TriggerView::UnregisterListener() {
    auto* listener = Owner().GetOrAddComponent<TriggerListener>();
    listener->actionTriggerEnter.Remove(onEnter_);
    listener->actionTriggerExit.Remove(onExit_);
}

// --- who is inside --------------------------------------------------------------------------------------------------

const Core::MessageTable& TriggerListener::Handlers() const {
    static const Core::MessageTable table{{"TRIGGER_DISABLED", &TriggerListener::OnTriggerDisabled}};
    return table;
}

void TriggerListener::WhenTriggerEntered(engine::Collider& other) {
    auto* view = other.Owner().GetComponent<TriggerView>();
    if (actionTriggerEnter.Empty() || !view) return;
    // A view entered through two colliders is listed once, while the action below runs for each
    // entry.
    if (std::find(activeTriggerList.begin(), activeTriggerList.end(), view) == activeTriggerList.end())
        activeTriggerList.push_back(view);
    actionTriggerEnter(view->entityId(), view->triggerType);
}
void TriggerListener::WhenTriggerExited(engine::Collider& other) {
    engine::Ref<TriggerView> view = other.Owner().GetComponent<TriggerView>();
    if (actionTriggerExit.Empty() || !view) return;
    actionTriggerExit(view->entityId(), view->triggerType);
    // Taken out after the action, so ActiveTriggers can still show the view while the handlers
    // run.
    std::erase(activeTriggerList, view);
}
void TriggerListener::OnTriggerDisabled(Core::IMessage& message) {
    message.SetHandled(false);  // every listener may be inside
    engine::Ref<TriggerView> view = dynamic_cast<TriggerView*>(message.body().AnyInstance());
    // Only a view still in the list is told, so one that was already left through its collider
    // gets no second exit.
    if (!view || std::find(activeTriggerList.begin(), activeTriggerList.end(), view) == activeTriggerList.end()) return;
    actionTriggerExit(view->entityId(), view->triggerType);
    std::erase(activeTriggerList, view);
}
// The list is emptied before the first call, so a "TRIGGER_DISABLED" sent by a handler finds
// nothing in it: the loop stays valid and no exit is told twice.
void TriggerListener::WhenDestroyed() {
    // The handlers may send "TRIGGER_DISABLED", which changes the list.
    for (auto& view : std::exchange(activeTriggerList, {})) {
        try {
            if (view) actionTriggerExit(view->entityId(), view->triggerType);
        } catch (const std::exception& error) {  // a script that fails keeps no other exit from being told
            engine::LogException(error, Describe());
        }
    }
}

DESCRIBE(TriggerView) {
    type.Base<Core::UIPage>();
    type.Summary("Says whose the trigger colliders on its object are.");
    type.Properties<&TriggerView::entityId, &TriggerView::trigger>();
    type.States<&TriggerView::triggerType>();
    type.Methods<&TriggerView::Initialize, &TriggerView::SetTrigger, &TriggerView::CreateBoxTrigger,
                 &TriggerView::RegisterListener, &TriggerView::UnregisterListener>();
    // The cast picks one of two overloads; both forms are registered under the same name.
    type.Method<static_cast<void (TriggerView::*)(float, engine::vec3)>(&TriggerView::CreateSphereTrigger)>(
        "CreateSphereTrigger");
    type.Method<static_cast<void (TriggerView::*)(float, float)>(&TriggerView::CreateSphereTrigger)>(
        "CreateSphereTrigger");
    type.Method<static_cast<void (TriggerView::*)(float, float, engine::vec3)>(&TriggerView::CreateCapsuleTrigger)>(
        "CreateCapsuleTrigger");
    type.Method<static_cast<void (TriggerView::*)(float, float, float)>(&TriggerView::CreateCapsuleTrigger)>(
        "CreateCapsuleTrigger");
}
DESCRIBE(TriggerListener) {
    type.Base<Core::UIPage>();
    type.Summary("Tells whose triggers its object enters and leaves.");
    type.States<&TriggerListener::actionTriggerEnter, &TriggerListener::actionTriggerExit>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::TriggerListener::activeTriggerList);
