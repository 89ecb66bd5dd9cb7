#include "ui/controls/button.h"

#include <algorithm>

#include "engine/input/input.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "ui/controls/gray_state.h"
#include "ui/controls/tweens.h"

using engine::PointerEventData;
using engine::Selectable;

/// As it is when the button is created, or disabled before that; a copy of a grey one gets it from there.
void UIButton::KeepTextColor() {
    if (btnText && !btnTextColor) btnTextColor = btnText->GetColor();
}
void UIButton::SetState(bool enable) {
    SetInteractable(enable);
    if (!mCheckGrayComponentExist) {
        mCheckGrayComponentExist = true;
        sceneObjectGrayState = Owner().GetOrAddComponent<SceneObjectGrayState>();
    }
    if (sceneObjectGrayState) sceneObjectGrayState->SetGray(!Interactable());
    KeepTextColor();
    if (btnText) btnText->SetColor(enable ? *btnTextColor : btnGrayTextColor);
}
void UIButton::ReleasePoint() {
    if (!isPress) return;
    auto empty = engine::Make<PointerEventData>();
    OnPointerUp(*empty);
}

void UIButton::PlayTween() {
    for (BaseTween* tween : Owner().GetComponentsBelow<BaseTween>(true))
        if (tween->Alive() && !tween->ignoreAutoTween) tween->Play();
}
void UIButton::PauseTween() {
    if (!autoTween) return;
    for (BaseTween* tween : Owner().GetComponentsBelow<BaseTween>(true))
        if (tween->Alive() && !tween->ignoreAutoTween) tween->PauseTween();
}
void UIButton::Release() {
    if (!isPress && !isPointDown) return;
    isPress = isPointDown = false;
    PauseTween();
}

// --- press ----------------------------------------------------------------------------------------------------------

void UIButton::OnPointerDown(PointerEventData& data) {
    Selectable::OnPointerDown(data);
    eventData = &data;
    if (!IsInteractable()) return;
    isPress = isPointDown = true;
    isLongPress = false;                                                     // a press decides only about itself
    if (auto running = std::exchange(longPress_, nullptr)) running->Stop();  // a second finger begins anew
    if (actionLongPress && Owner().Active()) longPress_ = StartRoutine(LongPress());
    actionPress();
    if (autoTween && Alive()) PlayTween();
}

engine::Routine UIButton::LongPress() {
    double start = GetWorld().clock.realTime;
    while (isPress && IsInteractable()) {
        if (GetWorld().clock.realTime - start > longPressTime) {
            isLongPress = true;
            actionLongPress();
            co_return;
        }
        co_await engine::NextFrame();
    }
}

void UIButton::OnPointerUp(PointerEventData& data) {
    Selectable::OnPointerUp(data);
    eventData = &data;
    // A button that was disabled or dragged while it was held ends its press all the same, without a word.
    if (!IsInteractable() || data.dragging) return Release();
    isPress = isPointDown = false;
    auto& touches = GetWorld().Get<engine::Input>().Touches();
    int clicks = touches.empty() ? data.clickCount : touches.front().tapCount;
    isSingleClick = clicks == 1;
    if (clicks == 2)
        actionDoubleClick();
    else if (clicks >= 3)
        actionMultiClick(data.clickCount);
    actionRelease();
    if (Alive()) PauseTween();
}

void UIButton::OnPointerExit(PointerEventData& data) {
    Selectable::OnPointerExit(data);
    eventData = &data;
    if (!IsInteractable()) return;
    isPress = false;
    actionExit();
}

void UIButton::WhenFocused(bool focused) {
    Selectable::WhenFocused(focused);
    if (!focused && IsInteractable() && isPointDown) Release();
}

// --- click ----------------------------------------------------------------------------------------------------------

void UIButton::OnPointerClick(PointerEventData& data) {
    eventData = &data;
    if (!actionClick || !IsInteractable() || data.dragging) return;
    double now = GetWorld().clock.realTime;
    if (clickCd > 0 && now - prevClickTime <= clickCd) return;  // one frame may have several clicks
    prevClickTime = now;
    StartRoutine(SingleClick());
}

engine::Routine UIButton::SingleClick() {
    if (!actionDoubleClick) {
        actionClick();
        co_return;
    }
    while (isSingleClick) {
        if (isLongPress) {
            isLongPress = false;
            co_return;
        }
        if (GetWorld().clock.realTime - prevClickTime > offsetTime) {
            actionClick();
            co_return;
        }
        co_await engine::NextFrame();
    }
}

// --- life -----------------------------------------------------------------------------------------------------------

void UIButton::WhenCreated() {
    Selectable::WhenCreated();
    // A copy whose original's label was given another colour since.
    if (btnText && btnText->GetColor() != btnGrayTextColor) btnTextColor.reset();
    KeepTextColor();
}
void UIButton::WhenDisabled() {
    Selectable::WhenDisabled();
    isPress = isPointDown = false;  // its release will not reach it
    if (!Dying()) PauseTween();
}
void UIButton::WhenDestroyed() {
    for (Callback* action :
         {&actionPress, &actionRelease, &actionClick, &actionLongPress, &actionDoubleClick, &actionExit})
        *action = nullptr;
    actionMultiClick = nullptr;
}

// --- passing clicks on ----------------------------------------------------------------------------------------------

void UIRaycastFilterButton::OnPointerUp(PointerEventData& data) {
    UIButton::OnPointerUp(data);
    isSingleClick = false;
}
void UIRaycastFilterButton::OnPointerClick(PointerEventData& data) {
    eventData = &data;
    if (!eventSystem)
        if (engine::SceneObject* object = GetWorld().Find("UICanvas/EventSystem"))
            eventSystem = object->GetComponent<engine::EventSystem>();
    raycastResultCache.clear();
    if (eventSystem) eventSystem->RaycastAll(data, raycastResultCache);

    // Its own background and icon may lie on several levels, and so may those of the buttons that passed the click on
    // to this one: nobody gets it twice.
    static std::vector<const engine::SceneObject*> had;
    struct Turn {
        explicit Turn(const engine::SceneObject& owner) { had.push_back(&owner); }
        ~Turn() { had.pop_back(); }
    } turn(Owner());
    engine::UiHit chosen;
    engine::Ref<engine::SceneObject> handler;
    int count = 0;
    for (auto& hit : raycastResultCache) {
        if (!hit.object || ++count < level) continue;
        engine::SceneObject* found = engine::EventSystem::HandlerOf(hit.object.Get(), engine::UiEvent::PointerClick);
        if (std::ranges::count(had, found)) continue;
        chosen = hit, handler = found;
        break;
    }
    data.currentRaycast = chosen;
    if (actionClick && IsInteractable()) {
        isSingleClick = false;
        actionClick();
    }
    if (handler) engine::EventSystem::Execute(handler.Get(), engine::UiEvent::PointerClick, data);
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(UIButton) {
    type.Base<Selectable>();
    type.Summary("The buttons of the panels.");
    type.Fields<&UIButton::autoTween, &UIButton::longPressTime, &UIButton::clickCd, &UIButton::btnText,
                &UIButton::btnTextColor, &UIButton::btnGrayTextColor>();
    type.Property<&UIButton::PressSprite, &UIButton::SetPressSprite>("uiBtnPressSprite");
    type.States<&UIButton::actionPress, &UIButton::actionRelease, &UIButton::actionClick, &UIButton::actionLongPress,
                &UIButton::actionDoubleClick, &UIButton::actionExit, &UIButton::actionMultiClick,
                &UIButton::eventData>();
    type.Methods<&UIButton::SetState, &UIButton::ReleasePoint, &UIButton::PlayTween, &UIButton::PauseTween,
                 &UIButton::OnPointerClick, &UIButton::OnPointerExit, &UIButton::OnPointerDown,
                 &UIButton::OnPointerUp>();
}
DESCRIBE(UIRaycastFilterButton) {
    type.Base<UIButton>();
    type.Summary("Tells its click at once and passes it on to what lies below.");
    type.Fields<&UIRaycastFilterButton::level>();
}

GROWS(UIRaycastFilterButton::raycastResultCache);
