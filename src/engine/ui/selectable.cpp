/*
 * Keeps what pointer, selection and focus do to a control as flags, and turns them into one state
 * that is shown as a tint or a sprite. The handlers set a flag and call `UpdateState`, which asks
 * `State` for the strongest one and hands it to `ShowState`. Which control is selected is held by
 * the `EventSystem`; `selected_` follows it through the select and deselect events and is read
 * again on enabling. `Button` adds the click, for pointer and submit alike.
 */
#include "engine/ui/selectable.h"

#include <glm/geometric.hpp>

#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"

namespace engine {

bool Selectable::GroupsAllow() const {
    // Goes upwards from the control itself, and the first active group that refuses decides. A
    // group that ignores its parents is still asked itself before the walk ends.
    for (SceneObject* object = &Owner(); object; object = object->Parent()) {
        auto* group = object->GetComponent<CanvasGroup>();
        if (!group || !group->ActiveAndEnabled()) continue;
        if (!group->Interactable()) return false;
        if (group->IgnoreParentGroups()) break;
    }
    return true;
}
bool Selectable::IsInteractable() const {
    // Without an owner there is no parent chain to ask, so only its own flag counts.
    return interactable_ && (!OwnerOrNone() || GroupsAllow());
}

void Selectable::SetInteractable(bool interactable) {
    if (interactable_ == interactable) return;
    interactable_ = interactable;
    if (!OwnerOrNone()) return;
    if (!interactable) {
        EventSystem* events = EventSystem::Current();
        // A control that can't be used gives up the selection before its new look is chosen.
        if (events && events->Selected() == &Owner()) events->SetSelected(nullptr);
    }
    UpdateState();
}
void Selectable::SetTargetGraphic(Graphic* graphic) {
    targetGraphic_ = graphic;
    // Before the first showing there is nothing to correct; enabling will show the state.
    if (shown_) UpdateState(true);
}

SelectionState Selectable::State() const {
    // The order is the rank: a pressed control under the pointer shows as pressed. Disabled only
    // hides the flags, so the right state comes back once the control can be used again.
    if (!IsInteractable()) return SelectionState::Disabled;
    if (pressed_) return SelectionState::Pressed;
    if (selected_) return SelectionState::Selected;
    if (inside_) return SelectionState::Highlighted;
    return SelectionState::Normal;
}
void Selectable::UpdateState(bool instant) {
    if (!OwnerOrNone() || !ActiveAndEnabled()) return;
    shown_ = true;
    shownState_ = State();
    ShowState(shownState_, instant);
}

void Selectable::ShowState(SelectionState state, bool instant) {
    Graphic* graphic = targetGraphic_.Get();
    if (!graphic) return;
    if (transition == Transition::ColorTint) {
        // Indexed by `SelectionState`, like the sprites below, so both lists must keep the order
        // of that enum.
        const Color* tints[] = {&colors.normalColor, &colors.highlightedColor, &colors.pressedColor,
                                &colors.selectedColor, &colors.disabledColor};
        Color tint = *tints[int(state)];
        // The strength scales alpha as well, not just the colours.
        float m = colors.strength;
        graphic->SetTint({tint.r * m, tint.g * m, tint.b * m, tint.a * m}, instant ? 0 : colors.fadeDuration);
    } else if (transition == Transition::SpriteSwap) {
        auto* image = dynamic_cast<Image*>(graphic);
        if (!image) return;
        const Ref<Sprite> sprites[] = {nullptr, spriteState.highlightedSprite, spriteState.pressedSprite,
                                       spriteState.selectedSprite, spriteState.disabledSprite};
        image->SetOverrideSprite(sprites[int(state)].Get());
    }
}

void Selectable::Select() {
    if (EventSystem* events = EventSystem::Current()) events->SetSelected(&Owner());
}

Selectable* Selectable::FindSelectable(vec3 direction) const {
    direction = Normalized(direction);
    auto center = [](const Selectable& s) {
        RectTransform* rect = s.Owner().Rectangle();
        if (!rect) return s.GetTransform().Position();
        Rect area = rect->Rectangle();
        return rect->PointToWorld({area.x + area.width / 2, area.y + area.height / 2, 0});
    };
    Canvas* canvas = Owner().GetComponentAbove<Canvas>();
    if (!canvas) return nullptr;
    vec3 from = center(*this);
    Selectable* best = nullptr;
    float bestScore = 0;
    // Searches the whole tree below the root canvas, not just the nearest canvas.
    for (Selectable* other : canvas->Root()->Owner().GetComponentsBelow<Selectable>()) {
        if (other == this || !other->IsInteractable() || !other->ActiveAndEnabled()) continue;
        vec3 way = center(*other) - from;
        float along = glm::dot(direction, way), length = glm::dot(way, way);
        // Drops what lies behind or beside, and what shares the same middle, which would divide by
        // zero.
        if (along <= 0 || length <= 0) continue;
        // `length` is the squared distance: 50 straight ahead scores 0.02, 100 straight ahead
        // 0.01, and 100 ahead with 100 aside 0.005.
        float score = along / length;  // near and straight ahead
        if (score > bestScore) bestScore = score, best = other;
    }
    return best;
}

void Selectable::OnPointerDown(PointerEventData& data) {
    if (data.button != 0) return;
    if (IsInteractable()) Select();
    // Noted even if the control can't be used now; `State` still puts Disabled first.
    pressed_ = true;
    UpdateState();
}
void Selectable::OnPointerUp(PointerEventData& data) {
    if (data.button != 0) return;
    pressed_ = false;
    UpdateState();
}
void Selectable::OnPointerEnter(PointerEventData&) {
    inside_ = true;
    UpdateState();
}
void Selectable::OnPointerExit(PointerEventData&) {
    inside_ = false;
    UpdateState();
}
void Selectable::OnSelect(EventData&) {
    selected_ = true;
    UpdateState();
}
void Selectable::OnDeselect(EventData&) {
    selected_ = false;
    UpdateState();
}
void Selectable::OnMove(AxisEventData& data) {
    // Indexed by `MoveDirection`, so the order must match it. The way is turned with the control,
    // so up means its own up.
    constexpr vec3 ways[] = {{-1, 0, 0}, {0, 1, 0}, {1, 0, 0}, {0, -1, 0}, {0, 0, 0}};
    if (data.moveDirection == MoveDirection::None) return;
    if (Selectable* next = FindSelectable(GetTransform().Rotation() * ways[int(data.moveDirection)])) next->Select();
}

void Selectable::WhenCreated() {
    if (!targetGraphic_) targetGraphic_ = Owner().GetComponent<Graphic>();
}
void Selectable::WhenEnabled() {
    // Pointer events may have been missed while the control was off, so these flags start afresh.
    pressed_ = inside_ = false;
    EventSystem* events = EventSystem::Current();
    selected_ = events && events->Selected() == &Owner();
    UpdateState(true);
}
void Selectable::WhenDisabled() {
    EventSystem* events = EventSystem::Current();
    pressed_ = inside_ = selected_ = false;
    if (events && events->Selected() == &Owner()) events->SetSelected(nullptr);
    // Goes straight to `ShowState`, since `UpdateState` does nothing for an inactive control.
    // Groups aren't asked here, only its own flag.
    if (!Dying() && shown_) ShowState(interactable_ ? SelectionState::Normal : SelectionState::Disabled, true);
}
void Selectable::WhenFocused(bool focused) {
    if (focused || !pressed_) return;
    // The release may never arrive once the focus is lost, and the control would stay pressed.
    pressed_ = false;
    UpdateState(true);
}

void Button::Press() {
    // Clicks and submits both end here, so a control that is off or disabled ignores either.
    if (ActiveAndEnabled() && IsInteractable()) onClick();
}
void Button::OnPointerClick(PointerEventData& data) {
    if (data.button == 0) Press();
}
void Button::OnSubmit(EventData&) {
    Press();
}
}  // namespace engine
