/*
 * Stands in for a target control: it receives the player's input, passes each event to the target
 * go and then runs the matching script callback. The Invoke methods send made-up events down the
 * same path, and changing the target ends the old one's press with a PointerUp. A second part
 * finds panels under the UI canvas, either the one that holds this object or another one that lies
 * at the same point of the screen.
 */
#include "ui/controls/guide_event_filter.h"

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/event_system.h"
#include "engine/ui/rectangles.h"
#include "ui/controls/button.h"
#include "ui/controls/tabs.h"

using engine::EventSystem;
using engine::UiEvent;

// --- handing on ------------------------------------------------------------------------------------------------------

void GuideEventFilter::OnPointerClick(Pointer& data) {
    // The target comes first in each of these handlers, so a callback that changes or releases the
    // target does so after the old one has had its event.
    EventSystem::Execute(go.Get(), UiEvent::PointerClick, data);
    // A click at the end of a drag still reaches the target, but the script is not told, so a
    // lesson does not advance because of it.
    if (!data.dragging) actionClick();
}
void GuideEventFilter::OnPointerDown(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::PointerDown, data);
    actionPointDown();
}
void GuideEventFilter::OnPointerUp(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::PointerUp, data);
    actionPointUp();
}
void GuideEventFilter::OnDrag(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::Drag, data);
    actionDrag();
}
void GuideEventFilter::OnBeginDrag(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::BeginDrag, data);
    actionBeginDrag();
}
void GuideEventFilter::OnEndDrag(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::EndDrag, data);
    actionEndDrag();
}
void GuideEventFilter::OnPointerEnter(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::PointerEnter, data);
    actionPointEnter();
}
void GuideEventFilter::OnPointerExit(Pointer& data) {
    EventSystem::Execute(go.Get(), UiEvent::PointerExit, data);
    actionPointExit();
}
void GuideEventFilter::OnSelect(engine::EventData& data) {
    EventSystem::Execute(go.Get(), UiEvent::Select, data);
    actionSelect();
}
void GuideEventFilter::OnDeselect(engine::EventData& data) {
    EventSystem::Execute(go.Get(), UiEvent::Deselect, data);
    actionDeselect();
}
void GuideEventFilter::OnMove(engine::AxisEventData& data) {
    EventSystem::Execute(go.Get(), UiEvent::Move, data);
    actionMove();
}

// --- by hand ---------------------------------------------------------------------------------------------------------

void GuideEventFilter::InvokePointDown() {
    // A fresh event without a position or pressed object from the player. It goes through the
    // normal handler, so both the target and actionPointDown are reached.
    auto data = engine::Make<Pointer>();
    OnPointerDown(*data);
}
void GuideEventFilter::InvokePointUp() {
    auto data = engine::Make<Pointer>();
    OnPointerUp(*data);
}
void GuideEventFilter::InvokePointClick() {
    auto data = engine::Make<Pointer>();
    OnPointerClick(*data);
}
void GuideEventFilter::SetGuideTarget(engine::SceneObject* object) {
    // Before go changes, so that the old target gets its PointerUp. This also happens when the
    // same object is set again.
    ReleaseGuideTarget();
    go = object;
}
void GuideEventFilter::ReleaseGuideTarget() {
    if (!go) return;
    // Sent while go is still set, or the event would have no receiver; a control that was held
    // down is let go. actionPointUp runs as well, so that callback must not release the target
    // itself.
    InvokePointUp();
    go = nullptr;
}
// Works on the given object directly: go and the script callbacks of this filter are not involved.
// A button is preferred to a tab on the same object, and an object with neither gets a PointerUp
// instead of a click.
void GuideEventFilter::TriggerBtnEvent(engine::SceneObject* object) {
    if (!object) return;
    auto data = engine::Make<Pointer>();
    if (auto* button = object->GetComponent<UIButton>())
        button->OnPointerClick(*data);
    else if (auto* tab = object->GetComponent<UITab>())
        tab->OnPointerClick(*data);
    else
        EventSystem::Execute(object, UiEvent::PointerUp, *data);
}

// --- panels ----------------------------------------------------------------------------------------------------------

engine::Canvas* GuideEventFilter::uiRootCanvas() {
    // Looked up by name at the first call and kept. The search is repeated while nothing was
    // found, so a canvas that appears later is picked up.
    if (!rootCanvas)
        if (auto* object = GetWorld().Find("UICanvas")) rootCanvas = object->GetComponent<engine::Canvas>();
    return rootCanvas.Get();
}
engine::Transform* GuideEventFilter::guideRoot() {
    // Kept after the first success. Moving this object to another panel later does not change the
    // result while the old panel is still there.
    if (!_guideRoot) _guideRoot = GetUIRoot(&GetTransform());
    return _guideRoot.Get();
}
// Climbs until it meets the object two levels below the canvas. In canvas / layer / panel /
// button, both the button and the panel give the panel; the layer and the canvas itself give null,
// as does an object outside the canvas.
engine::Transform* GuideEventFilter::GetUIRoot(engine::Transform* transform) {
    engine::Canvas* canvas = uiRootCanvas();
    if (!canvas) return nullptr;
    for (; transform; transform = transform->Parent()) {
        engine::Transform* layer = transform->Parent();
        if (layer && layer->Parent() == &canvas->GetTransform()) return transform;
    }
    return nullptr;
}
engine::Transform* GuideEventFilter::GetCastUIRoot() {
    EventSystem* events = EventSystem::Current();
    engine::Canvas* canvas = uiRootCanvas();
    if (!events || !canvas) return nullptr;
    auto data = events->NewEvent();
    // The ray goes through the point where this object appears on the screen, not through the
    // player's pointer.
    data->position = engine::WorldToScreen(canvas->WorldCamera(), GetTransform().Position());
    std::vector<engine::UiHit> hits;
    events->RaycastAll(*data, hits);
    for (auto& hit : hits) {
        engine::Transform* root = hit.object ? GetUIRoot(&hit.object->GetTransform()) : nullptr;
        // This object's own panel can be among the hits, so it is passed over. The first other
        // panel in the order of the hits wins; hits outside a panel are ignored.
        if (root && root != guideRoot()) return root;
    }
    return nullptr;
}

DESCRIBE(GuideEventFilter) {
    using Self = GuideEventFilter;
    type.Base<engine::Component>();
    type.Summary("Hands all that the player does on to the control that a lesson points at.");
    // The target go is not listed. Scripts change it through SetGuideTarget and
    // ReleaseGuideTarget, which send the closing PointerUp.
    type.States<&Self::actionClick, &Self::actionPointDown, &Self::actionPointUp, &Self::actionDrag,
                &Self::actionBeginDrag, &Self::actionEndDrag, &Self::actionPointEnter, &Self::actionPointExit,
                &Self::actionSelect, &Self::actionDeselect, &Self::actionMove>();
    type.Properties<&Self::uiRootCanvas, &Self::guideRoot>();
    type.Methods<&Self::SetGuideTarget, &Self::ReleaseGuideTarget, &Self::InvokePointDown, &Self::InvokePointUp,
                 &Self::InvokePointClick, &Self::TriggerBtnEvent, &Self::GetCastUIRoot, &Self::OnPointerClick,
                 &Self::OnPointerDown, &Self::OnPointerUp, &Self::OnDrag, &Self::OnBeginDrag, &Self::OnEndDrag,
                 &Self::OnPointerEnter, &Self::OnPointerExit, &Self::OnSelect, &Self::OnDeselect, &Self::OnMove>();
}
