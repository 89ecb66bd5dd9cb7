/*
 * Follows the pointers pressed on a rectangle and passes their movement on as callbacks. Down and
 * up events maintain two things: `touch`, the pointer whose position is reported, and fingers_,
 * the ids that are down. CountFingers derives the zoom state from that list and has to run after
 * each change to it, because the drag handlers test that state before anything else. Pinches don't
 * come from events; the frame step measures them from the raw touches while the zoom state is on.
 */
#include "ui/hud/touch_pan.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/input/input.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/scroll_view.h"
#include "ui/controls/tweens.h"

namespace Glimora::Panel {
using engine::vec2;
using Data = engine::PointerEventData;

void TouchPan::WhenStarted() {
    auto* camera = GetWorld().Find("UICanvas/Camera");
    uiCam = camera ? camera->GetComponent<engine::Camera>() : nullptr;
    UpdateAnchors();
}
vec2 TouchPan::localPos() const {
    vec2 local{0};
    // pos() is the held pointer's position, or the last recorded one after its release. Without a
    // rectangle the result stays (0, 0).
    if (auto* rect = Owner().Rectangle()) engine::ScreenToLocal(*rect, pos(), uiCam.Get(), local);
    return local;
}

void TouchPan::PlayTween() {
    if (!autoTween) return;
    for (BaseTween* tween : Owner().GetComponentsBelow<BaseTween>(true))
        if (tween->Alive() && !tween->ignoreAutoTween) tween->Play();
}
void TouchPan::PauseTween() {
    if (!autoTween) return;
    for (BaseTween* tween : Owner().GetComponentsBelow<BaseTween>(true))
        if (tween->Alive() && !tween->ignoreAutoTween) tween->PauseTween();
}

// --- fingers ---------------------------------------------------------------------------------------------------------

void TouchPan::CountFingers() {
    // Capped at 2, so a third finger changes neither the count nor the zoom state.
    fingerCount = std::min(int(fingers_.size()), 2);
    isInGestureZoom = fingerCount > 1;
}
void TouchPan::OnPointerDown(Data& data) {
    // Only a press that finds `touch` empty is reported. A second finger just adds its id, which
    // turns zooming on.
    if (!touch) {
        touch = &data;
        lastFrameTouchPos = data.position;
        actionPress(&data);
    }
    fingers_.push_back(data.pointerId);
    CountFingers();
    PlayTween();
}
void TouchPan::OnPointerUp(Data& data) {
    if (touch == &data) {
        // Cleared before the callback, so pos() gives the recorded position while actionRelease
        // runs. A finger that is still down doesn't take over; the next press does.
        touch = nullptr;
        actionRelease();
    }
    std::erase(fingers_, data.pointerId);
    CountFingers();
    PauseTween();
}
void TouchPan::OnPointerClick(Data& data) {
    // The release that ends a drag is no tap.
    if (!data.dragging) actionClick();
}

void TouchPan::OnBeginDrag(Data& data) {
    // The order of tests is the same in all three drag handlers: zooming silences drags, then a
    // scroll view takes them, and only what remains reaches the callbacks.
    if (isInGestureZoom) return;
    if (Scrolls()) return scroll->OnBeginDrag(data);
    actionDragBegin(data.position);
}
void TouchPan::OnDrag(Data& data) {
    if (isInGestureZoom) return;
    if (Scrolls()) return scroll->OnDrag(data);
    float factor = engine::Input::Current().ButtonDown(0) ? mouseDragSensitivity : gustureDragSensitivity;
    // With the default factors and a pixel factor of 1, a delta of (4, 0) goes out as (12, 0) for
    // the mouse and (4, 0) for a finger.
    actionDrag(data.delta * factor * PixelFactor());
}
void TouchPan::OnEndDrag(Data& data) {
    if (isInGestureZoom) return;
    if (Scrolls()) return scroll->OnEndDrag(data);
    actionDragEnd(data.position);
}
void TouchPan::OnScroll(Data& data) {
    // The default factor is negative, so a wheel step of +1 gives -2. The pixel factor isn't
    // applied here.
    actionZoom(mouseZoomSensitivity * data.scrollDelta.y);
}

/// The two fingers on it that came last; touches beside the pan don't count.
void TouchPan::Pinch() {
    const engine::Touch *a = nullptr, *b = nullptr;
    const auto& touches = engine::Input::Current().Touches();
    // Each match shifts the pair along: after f1, f2 and f3, a is f2 and b is f3. With fewer than
    // two matches a stays null.
    for (const engine::Touch& finger : touches)
        if (std::find(fingers_.begin(), fingers_.end(), finger.fingerId) != fingers_.end())
            a = std::exchange(b, &finger);
    // Fewer than two listed fingers are among the current touches, so zooming ends here. The next
    // CountFingers decides anew from the ids.
    if (!a) return void(isInGestureZoom = false);
    if (a->phase != engine::TouchPhase::Moved && b->phase != engine::TouchPhase::Moved) return;
    // Subtracting the deltas gives the earlier positions. A distance that shrinks from 100 to 80
    // gives -20, and the default factor of -1 turns it into +20.
    float before = glm::distance(a->position - a->delta, b->position - b->delta);
    float amount = glm::distance(a->position, b->position) - before;
    actionZoom(amount * gustureZoomSensitivity * PixelFactor());
}

void TouchPan::EachFrame(float) {
    if (isInGestureZoom) Pinch();
    // Recorded while the pointer is held, because pos() needs it once `touch` is null.
    if (touch) lastFrameTouchPos = touch->position;
}
void TouchPan::WhenDisabled() {
    touch = nullptr;
    // An id left over from before would make the next single press count as two fingers and start
    // a zoom. actionRelease isn't called on this path.
    fingers_.clear();
    CountFingers();
    PauseTween();
}
void TouchPan::WhenDestroyed() {
    actionPress = nullptr;
    actionRelease = actionClick = nullptr;
    actionDrag = actionDragBegin = actionDragEnd = nullptr;
    actionZoom = nullptr;
}

DESCRIBE(TouchPan) {
    using Self = TouchPan;
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Turns fingers and mouse on a rectangle into calls: presses, taps, drags, pinches.");
    type.Fields<&Self::autoTween, &Self::gustureDragSensitivity, &Self::gustureZoomSensitivity,
                &Self::mouseDragSensitivity, &Self::mouseZoomSensitivity, &Self::useGusturePixelSizeAdjustment,
                &Self::scroll, &Self::isDragItem>();
    type.States<&Self::lastFrameTouchPos, &Self::touch, &Self::fingerCount, &Self::uiCam, &Self::isInGestureZoom,
                &Self::pixelSizeAdjustment, &Self::actionPress, &Self::actionRelease, &Self::actionClick,
                &Self::actionEnter, &Self::actionExit, &Self::actionDrag, &Self::actionDragBegin, &Self::actionDragEnd,
                &Self::actionZoom>();
    type.Properties<&Self::pos, &Self::localPos>();
    type.Methods<&Self::UpdateAnchors, &Self::PauseTween, &Self::SetEventData, &Self::OnPointerClick,
                 &Self::OnPointerEnter, &Self::OnPointerExit, &Self::OnPointerDown, &Self::OnPointerUp,
                 &Self::OnBeginDrag, &Self::OnDrag, &Self::OnEndDrag, &Self::OnScroll>();
}
}  // namespace Glimora::Panel

GROWS(Glimora::Panel::TouchPan::fingers_);
