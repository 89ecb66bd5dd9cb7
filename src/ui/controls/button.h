#pragma once
#include <optional>
#include <vector>

#include "engine/scene/routine.h"
#include "engine/ui/event_system.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"

class SceneObjectGrayState;

/// The buttons of the panels: press, release, click, long press, double and multi click, a look for the disabled state,
/// and the tweens below them play while they are held.
/// With `actionDoubleClick` a single click is told `offsetTime` later, a double one only as such, and a tap that ended
/// a long press not at all. A drag that began on the button ends in no callback. Times are real seconds.
/// Example:
///     button->actionClick = [panel] { panel->Close(); };
///     button->SetState(false);   // grey, and deaf
class UIButton : public engine::Selectable, public engine::IPointerClick {
public:
    using Callback = engine::Callback<void()>;

    bool autoTween = true;  // play the tweens below while it is held
    double longPressTime = 1;
    double clickCd = 0;  // clicks closer than this to the last accepted one are ignored
    engine::Ref<engine::Text> btnText;
    std::optional<engine::Color> btnTextColor;  // the label's own, while the button is not grey
    engine::Color btnGrayTextColor{0.7568f, 0.7568f, 0.7647f, 1};
    Callback actionPress, actionRelease, actionClick, actionLongPress, actionDoubleClick, actionExit;
    engine::Callback<void(int clicks)> actionMultiClick;  // three or more quick ones
    engine::Ptr<engine::PointerEventData> eventData;      // the last one

    bool isPress = false;      // held, the pointer over it
    bool isPointDown = false;  // held
    double prevClickTime = 0, offsetTime = 0.3;
    bool isSingleClick = false, isLongPress = false;

    engine::Sprite* PressSprite() const { return spriteState.pressedSprite.Get(); }
    void SetPressSprite(engine::Sprite* sprite) { spriteState.pressedSprite = sprite; }

    /// Interactable or not, with the grey look.
    void SetState(bool enable);
    /// Ends a press as if the finger went up.
    void ReleasePoint();
    void PlayTween();
    void PauseTween();

    void OnPointerDown(engine::PointerEventData& data) override;
    void OnPointerUp(engine::PointerEventData& data) override;
    void OnPointerExit(engine::PointerEventData& data) override;
    void OnPointerClick(engine::PointerEventData& data) override;
    void WhenCreated() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    void WhenFocused(bool focused) override;

private:
    void KeepTextColor();
    engine::Routine LongPress();
    engine::Routine SingleClick();
    void Release();

    engine::Ptr<engine::RoutineRun> longPress_;
    bool mCheckGrayComponentExist = false;
    engine::Ref<SceneObjectGrayState> sceneObjectGrayState;
};

/// A button that tells its click at once and then passes it on to what lies below.
class UIRaycastFilterButton : public UIButton {
public:
    int level = 2;  // which hit under the pointer gets it, its own one counted
    void OnPointerUp(engine::PointerEventData& data) override;
    void OnPointerClick(engine::PointerEventData& data) override;

private:
    std::vector<engine::UiHit> raycastResultCache;
    engine::Ref<engine::EventSystem> eventSystem;
};
