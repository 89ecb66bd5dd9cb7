/*
 * Moves content inside a view by drag, wheel, scroll bar and inertia, and keeps bars and content
 * in step. `Measure` brings view and content into the view's space, and `Offset` derives from it
 * how far the content has to go back to leave no gap. Input handlers place the content at once,
 * while the late step does the springing back and coasting and then raises `onValueChanged` if the
 * place has changed. `ShowBars` writes to the bars and the bars call back into the view, so
 * `showing_` breaks that circle.
 */
#include "engine/ui/scroll_view.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/world.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/ui_system.h"

namespace engine {

// --- scroll bar -----------------------------------------------------------------------------------------------------

void ScrollBar::SetValue(float value) {
    // Written so that NaN fails the comparison and becomes 0.
    value = value > 0 ? std::min(value, 1.0f) : 0;
    // An unchanged value raises no event, so listeners that set the bar again come to rest.
    if (value == value_) return;
    value_ = value;
    ShowHandle();
    onValueChanged(value);
}
void ScrollBar::SetSize(float size) {
    size = size > 0 ? std::min(size, 1.0f) : 0;
    if (size == size_) return;
    size_ = size;
    ShowHandle();
}
void ScrollBar::ShowHandle() {
    RectTransform* handle = handleRect.Get();
    if (!handle) return;
    vec2 min = handle->AnchorMin(), max = handle->AnchorMax();
    // The handle's start runs over the part that it doesn't fill: value 0.5 at size 0.2 gives
    // anchors 0.4 to 0.6. Across the axis it fills its parent.
    float from = (Reversed() ? 1 - value_ : value_) * (1 - size_);
    min[1 - Axis()] = 0, max[1 - Axis()] = 1;
    min[Axis()] = from, max[Axis()] = from + size_;
    handle->SetAnchorMin(min), handle->SetAnchorMax(max);
}
void ScrollBar::WhenEnabled() {
    Selectable::WhenEnabled();
    ShowHandle();
}
void ScrollBar::OnPointerDown(PointerEventData& data) {
    Selectable::OnPointerDown(data);
    RectTransform* handle = handleRect.Get();
    if (data.button != 0 || !handle || !IsInteractable()) return;
    // Without a grip, a press beside the handle brings its middle under the finger. A press on the
    // handle keeps the distance instead, so that it doesn't jump when the drag starts.
    grip_ = vec2(0);
    vec2 local;
    if (ScreenToLocal(*handle, data.position, data.PressCamera(), local) && handle->Rectangle().Contains(local)) {
        Rect area = handle->Rectangle();
        grip_ = local - vec2(area.x + area.width / 2, area.y + area.height / 2);
    } else {
        OnDrag(data);  // beside the handle: it comes
    }
}
// Nothing is left to do here: `OnPointerDown` has already set the grip.
void ScrollBar::OnBeginDrag(PointerEventData&) {}
void ScrollBar::OnDrag(PointerEventData& data) {
    RectTransform* handle = handleRect.Get();
    RectTransform* way = handle && handle->Owner().Parent() ? handle->Owner().Parent()->Rectangle() : nullptr;
    vec2 local;
    if (data.button != 0 || !way || !ActiveAndEnabled() || !IsInteractable() ||
        !ScreenToLocal(*way, data.position, data.PressCamera(), local))
        return;
    Rect area = way->Rectangle();
    float length = Axis() ? area.height : area.width, free = length * (1 - size_);
    // A handle that fills the whole way can't move, and `free` is a divisor below.
    if (free <= 0) return;
    // On a way from -100 to 100 with size 0.2 the handle is 40 long and 160 are free. A finger at
    // 0 without grip gives 0 + 100 - 20 = 80, which is value 0.5. Beyond the ends, `SetValue`
    // clamps.
    float start = local[Axis()] - grip_[Axis()] - (Axis() ? area.y : area.x) - length * size_ / 2;
    SetValue(Reversed() ? 1 - start / free : start / free);
}

// --- view -----------------------------------------------------------------------------------------------------------

RectTransform* ScrollView::ViewRect() const {
    return viewport ? viewport.Get() : Owner().Rectangle();
}

bool ScrollView::Measure(Space& space) const {
    RectTransform *view = ViewRect(), *inner = content.Get();
    if (!view || !inner) return false;
    Rect area = view->Rectangle();
    space.viewMin = {area.x, area.y}, space.viewMax = {area.x + area.width, area.y + area.height};
    vec3 corners[4];
    inner->WorldCorners(corners);
    mat4 toView = view->ToLocal();
    space.contentMin = vec2(3.4e38f), space.contentMax = vec2(-3.4e38f);
    // The corners go through the world, so scale and rotation of the content count; the result is
    // the upright box around them in the view's space.
    for (vec3 corner : corners) {
        vec2 p = vec2(toView * vec4(corner, 1));
        space.contentMin = {std::min(space.contentMin.x, p.x), std::min(space.contentMin.y, p.y)};
        space.contentMax = {std::max(space.contentMax.x, p.x), std::max(space.contentMax.y, p.y)};
    }
    // Smaller than the view: it counts as large as the view, held at its own pivot.
    vec2 free = (space.viewMax - space.viewMin) - (space.contentMax - space.contentMin), pivot = inner->Pivot();
    // For a view 100 high and content 60 high with pivot y = 1, the 40 left over are all added
    // below, so the content rests at the top. Afterwards the content is at least as large as the
    // view on both axes.
    for (int axis = 0; axis < 2; ++axis) {
        if (free[axis] <= 0) continue;
        space.contentMin[axis] -= free[axis] * pivot[axis];
        space.contentMax[axis] += free[axis] * (1 - pivot[axis]);
    }
    return true;
}

vec2 ScrollView::Offset(vec2 delta) const {
    vec2 offset(0);
    Space space;
    if (movementType == MovementType::Unrestricted || !Measure(space)) return offset;
    for (int axis = 0; axis < 2; ++axis) {
        if (!(axis == 0 ? horizontal : vertical)) continue;
        // A positive `high` is a gap at the upper or right edge, a negative `low` one at the lower
        // or left edge. With a view of 0 to 100, content from 20 to 220 gives low = -20, and
        // moving by -20 closes the gap. Both can't happen at once, since `Measure` makes the
        // content no smaller than the view.
        float low = space.viewMin[axis] - (space.contentMin[axis] + delta[axis]),
              high = space.viewMax[axis] - (space.contentMax[axis] + delta[axis]);
        if (high > 0.001f)
            offset[axis] = high;
        else if (low < -0.001f)
            offset[axis] = low;
    }
    return offset;
}

void ScrollView::SetContentPosition(vec2 position) {
    RectTransform* inner = content.Get();
    if (!inner) return;
    // An axis that doesn't scroll keeps its place, whatever the caller asks for.
    if (!horizontal) position.x = inner->AnchoredPosition().x;
    if (!vertical) position.y = inner->AnchoredPosition().y;
    inner->SetAnchoredPosition(position);
}

vec2 ScrollView::NormalizedPosition() const {
    Space space;
    vec2 result(0);
    if (!Measure(space)) return result;
    for (int axis = 0; axis < 2; ++axis) {
        // The way is what the content has more than the view: view 0 to 100 and content -50 to 150
        // leave 100, and the place is 50 / 100 = 0.5. Without any way to go, the answer is only 0
        // or 1, to avoid dividing by almost nothing.
        float way = (space.contentMax[axis] - space.contentMin[axis]) - (space.viewMax[axis] - space.viewMin[axis]);
        if (way <= 0.001f)
            result[axis] = space.viewMin[axis] > space.contentMin[axis] + 0.01f ? 1 : 0;
        else
            result[axis] = (space.viewMin[axis] - space.contentMin[axis]) / way;
    }
    return result;
}
void ScrollView::SetNormalizedPosition(vec2 position) {
    SetNormalizedPosition(position.x, 0);
    SetNormalizedPosition(position.y, 1);
}
void ScrollView::SetNormalizedPosition(float position, int axis) {
    Space space;
    RectTransform* inner = content.Get();
    // Fails without content, too, so `inner` needs no check of its own.
    if (!Measure(space)) return;
    float way = (space.contentMax[axis] - space.contentMin[axis]) - (space.viewMax[axis] - space.viewMin[axis]);
    // The reverse of `NormalizedPosition`: for 0.5 of a way of 100, content that starts at -20
    // moves by -30, to start at -50.
    float move = space.viewMin[axis] - position * way - space.contentMin[axis];
    if (std::abs(move) < 0.01f) return;
    vec2 place = inner->AnchoredPosition();
    place[axis] += move;
    // This sets the place directly, not through `SetContentPosition`, so it also moves an axis
    // whose scrolling is off.
    inner->SetAnchoredPosition(place);
    // Otherwise inertia would carry the content away from the place just set.
    velocity[axis] = 0;
}

void ScrollView::OnPotentialDrag(PointerEventData& data) {
    // A finger put down stops content that is still coasting.
    if (data.button == 0) velocity = vec2(0);
}
void ScrollView::OnBeginDrag(PointerEventData& data) {
    RectTransform* view = ViewRect();
    if (data.button != 0 || !ActiveAndEnabled() || !view || !content) return;
    ScreenToLocal(*view, data.position, data.PressCamera(), pointerStart_);
    contentStart_ = lastPosition_ = content->AnchoredPosition();
    dragging_ = true;
    dragger_ = data.pointerId;
}
void ScrollView::OnDrag(PointerEventData& data) {
    RectTransform* view = ViewRect();
    vec2 local;
    if (!dragging_ || data.button != 0 || data.pointerId != dragger_ || !ActiveAndEnabled() || !view || !content ||
        !ScreenToLocal(*view, data.position, data.PressCamera(), local))
        return;
    vec2 position = contentStart_ + local - pointerStart_;
    // `Offset` measures the content where it is now, so it needs the step from there, not from the
    // start of the drag.
    vec2 offset = Offset(position - content->AnchoredPosition());
    position += offset;
    if (movementType == MovementType::Elastic) {
        vec2 size = view->Size();
        for (int axis = 0; axis < 2; ++axis) {  // the further out, the heavier
            if (offset[axis] == 0 || size[axis] <= 0) continue;
            float over = std::abs(offset[axis]);
            // `position` is at the edge by now, and only part of the overshoot is given back. With
            // a view of 100, a finger 100 too far moves the content about 35 out; however far it
            // goes, the result stays below the view's size.
            float rubber = (1 - 1 / (over * 0.55f / size[axis] + 1)) * size[axis];
            position[axis] -= offset[axis] > 0 ? rubber : -rubber;
        }
    }
    SetContentPosition(position);
}
void ScrollView::OnEndDrag(PointerEventData& data) {
    // Another finger that lifts doesn't end the drag.
    if (data.button == 0 && data.pointerId == dragger_) dragging_ = false;
}
void ScrollView::OnScroll(PointerEventData& data) {
    if (!ActiveAndEnabled() || !content) return;
    vec2 lines = data.scrollDelta;
    lines.y = -lines.y;  // the wheel towards the player: on towards the end
    // A view with one axis also takes the wheel's other axis when its own is still.
    if (vertical && !horizontal) lines = {0, lines.y != 0 ? lines.y : lines.x};
    if (horizontal && !vertical) lines = {lines.x != 0 ? lines.x : lines.y, 0};
    vec2 position = content->AnchoredPosition() + lines * scrollSensitivity;
    // The wheel stops at the edge even in an elastic view.
    if (movementType != MovementType::Unrestricted) position += Offset(position - content->AnchoredPosition());
    scrolling_ = true;
    SetContentPosition(position);
}

void ScrollView::WhenEnabled() {
    ConnectBars(true);
    GetWorld().Get<UiSystem>().Add(*this);
}
void ScrollView::WhenDisabled() {
    ConnectBars(false);
    GetWorld().Get<UiSystem>().Remove(*this);
    // A drag cut off here must begin anew; moves that still arrive are ignored.
    dragging_ = false;
    velocity = vec2(0);
}
void ScrollView::ConnectBars(bool on) {
    Ref<ScrollBar> bars[2] = {horizontalScrollbar, verticalScrollbar};
    for (int axis = 0; axis < 2; ++axis) {
        if (!bars[axis]) continue;
        // Made once and kept, so that `Remove` is given the same callback that was added.
        if (!barCalls_[axis]) {
            barCalls_[axis] = While(this, [this, axis](float value) {
                if (!showing_) SetNormalizedPosition(value, axis);
            });
        }
        // Removing first keeps a second enabling from connecting the bar twice.
        bars[axis]->onValueChanged.Remove(barCalls_[axis]);
        if (on) bars[axis]->onValueChanged.Add(barCalls_[axis]);
    }
}
void ScrollView::ShowBars() {
    Space space;
    if ((!horizontalScrollbar && !verticalScrollbar) || !Measure(space)) return;
    vec2 place = NormalizedPosition(), offset = Offset(vec2(0));
    showing_ = true;
    Ref<ScrollBar> bars[2] = {horizontalScrollbar, verticalScrollbar};
    for (int axis = 0; axis < 2; ++axis) {
        if (!bars[axis]) continue;
        float size = space.contentMax[axis] - space.contentMin[axis], view = space.viewMax[axis] - space.viewMin[axis];
        // A view of 100 on content of 400 gives 0.25. Pulled out by 20, the handle shrinks to 80 /
        // 400 = 0.2.
        bars[axis]->SetSize(size > 0 ? (view - std::abs(offset[axis])) / size : 1);
        bars[axis]->SetValue(place[axis]);
    }
    showing_ = false;
}

/// What moves the content before its first frame, or while the view is hidden, is told, too.
void ScrollView::WhenCreated() {
    known_ = content.Get();
    if (known_) lastPosition_ = content->AnchoredPosition();
}

void ScrollView::EachLateFrame(float) {
    RectTransform* inner = content.Get();
    if (!inner) return;
    // Starting from zero, new content at any other place is told at the end of this step.
    if (known_ != inner) known_ = inner, lastPosition_ = vec2(0);  // a script gave it, and may have moved it since
    float seconds = GetWorld().clock.realDelta;
    // No time passed means no motion and no division by zero, but a change made by others is still
    // told below.
    if (seconds > 0) {
        vec2 offset = Offset(vec2(0)), position = inner->AnchoredPosition();
        if (!dragging_ && (offset != vec2(0) || velocity != vec2(0))) {
            for (int axis = 0; axis < 2; ++axis) {
                if (movementType == MovementType::Elastic && offset[axis] != 0) {
                    // After the wheel the spring takes three times as long.
                    float speed = velocity[axis], time = scrolling_ ? elasticity * 3 : elasticity;
                    position[axis] =
                        SmoothDamp(position[axis], position[axis] + offset[axis], speed, time, 3.4e38f, seconds);
                    // Speeds below one unit a second are cut to 0, so that the motion comes to an
                    // end.
                    velocity[axis] = std::abs(speed) < 1 ? 0 : speed;
                } else if (inertia) {
                    // The power makes the slowdown independent of the frame rate: at a rate of
                    // 0.135, half a second leaves about 0.37 of the speed.
                    velocity[axis] *= std::pow(decelerationRate, seconds);
                    if (std::abs(velocity[axis]) < 1) velocity[axis] = 0;
                    position[axis] += velocity[axis] * seconds;
                } else {
                    velocity[axis] = 0;
                }
            }
            // Coasting may have gone past the edge in this step; a clamped view takes that back
            // before the content is placed.
            if (movementType == MovementType::Clamped) position += Offset(position - inner->AnchoredPosition());
            SetContentPosition(position);
        }
        if (dragging_ && inertia) {
            vec2 speed = (inner->AnchoredPosition() - lastPosition_) / seconds;
            // Follows the finger's speed smoothly, so that the content coasts on after the drag
            // ends: a frame of 0.02 s takes over a fifth of the difference, one of 0.1 s or more
            // all of it.
            velocity += (speed - velocity) * std::min(1.0f, seconds * 10);
        }
        scrolling_ = false;
    }
    vec2 now = inner->AnchoredPosition();
    if (now == lastPosition_) return;
    // Stored before the event, so that a listener who moves the content gets that change told in
    // the next step.
    lastPosition_ = now;
    onValueChanged(NormalizedPosition());
}
}  // namespace engine
