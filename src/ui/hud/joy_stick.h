#pragma once
#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/script/callback.h"
#include "engine/ui/event_data.h"
#include "engine/ui/image.h"

/// The stick under the left thumb. Pressed anywhere in its areas, it jumps there once the finger moves, and tells a
/// direction each frame; the keys for "Horizontal" and "Vertical" do the same and win over it.
///
///     stick.actionNavigateChange = function(x, y) inputManager:InGameNaviMove({ x = x, y = y }) end   -- 0, 0: idle
///
/// Its object has the children "MoveArea" (where the stick may stand), "HotArea" and "HotArea2" (what can be pressed,
/// sized with the screen). Lengths are units of the canvas, which is as wide as its scaler's reference. It follows one
/// finger; when that is lost, it lets go. Threads: main thread.
namespace engine {
class Canvas;
class CanvasScaler;
}  // namespace engine
namespace Glimora::Panel {

class JoyStick : public ZQ::Core::UIPage,
                 public engine::IPointerDown,
                 public engine::IPointerUp,
                 public engine::IPointerClick {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using vec2 = engine::vec2;
    using vec3 = engine::vec3;
    bool defaultShowJoyStick = true;
    engine::Callback<void(float x, float y)> actionNavigateChange;
    engine::Callback<void(vec2)> onClickHandler;
    engine::Callback<void()> actionInputShake;
    Ref<engine::Transform> stickLight;
    Ref<engine::Image> joyStickHandler, background;
    bool ignoreProcessKey = false;
    bool returnNormalized = true;  // false: the closer to the centre, the slower
    float widthPercent = 1, heightPrecent = 1;
    engine::Color bkgPressColor, bkgReleaseColor;
    Ref<engine::Sprite> touchSprite, untouchedSprite;
    float stickRadius = 30, backgroundRadius = 90;
    float resetStickPosRedius = 1;  // squared
    float shekeThreshold = 30, shakeTimer = 1, keyFactor = 2.5f;

    bool isInputShakeActive() const { return isInputShakeActive_; }
    /// Tells `actionInputShake` when the stick is wiggled through its centre.
    void SetInputShakeActive(bool active);
    void UpdateAnchors();
    void ResetHotArea() { sizedFor_ = {0, 0}; }
    void OnActionPress(engine::PointerEventData& data);
    /// Back to its home, seen there or not as `defaultShowJoyStick` says; also without a finger on it.
    void OnActionRelease();

    void OnPointerDown(engine::PointerEventData& data) override { OnActionPress(data); }
    void OnPointerUp(engine::PointerEventData& data) override;
    void OnPointerClick(engine::PointerEventData& data) override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

private:
    static constexpr float heightPercentage = 0.353f, heightPercentage2 = 0.469f, hotAreaRate = 1.643f,
                           hotAreaRate2 = 0.857f;
    float PixelsPerUnit() const;
    engine::Camera* UiCamera() const;
    vec3 CanvasToWorld(vec2 point) const;
    vec2 WorldToCanvas(vec3 point) const;
    vec2 ClampPosition(vec2 point, float radius) const;
    bool FindFinger(vec2& place) const;  // false: it is lost
    void SizeHotAreas();
    void ProcessKeys();
    void ProcessStick();
    void Report(vec2 direction);
    void Look(engine::Color color, engine::Sprite* knob, bool shown);
    void WatchShakes();
    void ResetShake();

    float adjuestStickRange = 60, sqrAdjuestStickRange = 3600;  // how far the knob travels
    bool isKeyNavigateActive = false, isTouch = false, isInputShakeActive_ = false;
    bool isInitStickPosition = false;  // it has jumped to the pressed point
    int fingerId = -1;
    vec2 pos{0}, centerPoint{0};  // that was pressed; the same, held inside the move area
    vec2 naviValue{0}, told_{0};  // the direction; what the subscriber heard last
    Ref<engine::RectTransform> moveArea_, hotArea_, hotArea2_;
    vec2 moveAreaCenter_{0}, moveAreaSize_{0}, sizedFor_{0};
    Ref<engine::Canvas> canvas_;  // the outermost that it lies on
    Ref<engine::CanvasScaler> scaler_;
    double shakeStartTime = 0;
    float shakeAccumulate = 0;
    vec2 lastDirection_{0};
};
}  // namespace Glimora::Panel
