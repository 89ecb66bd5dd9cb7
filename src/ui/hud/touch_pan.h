#pragma once
#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/script/callback.h"
#include "engine/ui/event_data.h"

/// Turns what fingers and mouse do on a rectangle into calls: presses, taps, drags, pinches and the wheel. Screen-wide
/// it turns and zooms the camera; on a button it makes one that can also be dragged.
///
///     pan.actionDrag = function(delta) inputManager:InGameCameraDrag(delta) end
///     pan.actionZoom = function(amount) inputManager:InGameCameraZoom(amount) end   -- pinching together: above 0
///
/// Only fingers that were pressed on it count. The first of them drags; with two, drags rest and pinches zoom.
/// With a scroll view at `scroll`, drags go there. Threads: main thread.
namespace engine {
class ScrollView;
}
namespace Glimora::Panel {

class TouchPan : public ZQ::Core::UIPage,
                 public engine::IPointerClick,
                 public engine::IPointerEnter,
                 public engine::IPointerExit,
                 public engine::IPointerDown,
                 public engine::IPointerUp,
                 public engine::IDrag,
                 public engine::IScroll,
                 public engine::IBeginDrag,
                 public engine::IEndDrag {
public:
    template <class F>
    using Action = engine::Callback<F>;
    using Data = engine::PointerEventData;
    using vec2 = engine::vec2;
    vec2 lastFrameTouchPos{0};
    engine::Ptr<Data> touch;  // the first one that was pressed
    int fingerCount = 0;
    engine::Ref<engine::Camera> uiCam;
    bool autoTween = true;  // plays the tweens below it while it is pressed
    float gustureDragSensitivity = 1, gustureZoomSensitivity = -1, mouseDragSensitivity = 3, mouseZoomSensitivity = -2;
    bool isInGestureZoom = false, useGusturePixelSizeAdjustment = true;
    float pixelSizeAdjustment = 1;
    engine::Ref<engine::ScrollView> scroll;
    bool isDragItem = false;  // drags are ours in spite of `scroll`
    Action<void(Data*)> actionPress;
    Action<void()> actionRelease, actionClick, actionEnter, actionExit;
    Action<void(vec2)> actionDrag, actionDragBegin, actionDragEnd;
    Action<void(float)> actionZoom;

    vec2 pos() const { return touch ? touch->position : lastFrameTouchPos; }
    vec2 localPos() const;  // in its own rectangle
    void UpdateAnchors() { pixelSizeAdjustment = 1; }
    void PauseTween();
    void SetEventData(Data* data) { touch = data, isInGestureZoom = false; }

    void OnPointerClick(Data& data) override;
    void OnPointerEnter(Data&) override { actionEnter(); }
    void OnPointerExit(Data&) override { actionExit(); }
    void OnPointerDown(Data& data) override;
    void OnPointerUp(Data& data) override;
    void OnBeginDrag(Data& data) override;
    void OnDrag(Data& data) override;
    void OnEndDrag(Data& data) override;
    void OnScroll(Data& data) override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

private:
    std::vector<int> fingers_;  // that were pressed on it
    void CountFingers();
    void PlayTween();
    void Pinch();
    bool Scrolls() const { return scroll && !isDragItem; }
    float PixelFactor() const { return useGusturePixelSizeAdjustment ? pixelSizeAdjustment : 1; }
};
}  // namespace Glimora::Panel
