/*
 * Keeps a number between two ends and shows it through the anchors of a fill and a handle. Presses
 * and drags become a fraction of the track, arrow keys a step, and both end in `SetValue`, which
 * holds the value to the range, places the parts and then tells the listeners. A press on the
 * handle stores its offset in `grip_`, which later drags subtract.
 */
#include "engine/ui/slider.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/rectangles.h"

namespace engine {

float Slider::Held(float value) const {
    // Only NaN is unequal to itself; it becomes the lower end.
    if (!(value == value)) value = min_;
    value = std::max(min_, std::min(value, max_));
    return whole_ ? std::round(value) : value;
}
void Slider::SetValue(float value) {
    value = Held(value);
    // An unchanged value tells nobody, so a listener may set the same value again without an
    // endless round.
    if (value == value_) return;
    value_ = value;
    Show();
    onValueChanged(value);
}
void Slider::SetMinValue(float value) {
    min_ = value;
    SetValue(value_), Show();
}
void Slider::SetMaxValue(float value) {
    max_ = value;
    // `SetValue` returns early when the value still fits, yet its place has moved: 5 of 10 is 0.5,
    // 5 of 20 is 0.25. Hence the second `Show`.
    SetValue(value_), Show();
}
void Slider::SetWholeNumbers(bool whole) {
    whole_ = whole;
    SetValue(value_);
}
float Slider::NormalizedValue() const {
    return max_ > min_ ? (value_ - min_) / (max_ - min_) : 0;
}
void Slider::SetNormalizedValue(float value) {
    SetValue(min_ + (max_ - min_) * value);
}

void Slider::Show() {
    if (!ActiveAndEnabled()) return;  // again when it is: while a template is read, its parts aren't whole
    float part = NormalizedValue();
    int axis = Axis();
    if (RectTransform* fill = fillRect.Get()) {
        Image* image = fill->OwnerOrNone() ? fill->Owner().GetComponent<Image>() : nullptr;
        if (image && image->Type() == ImageType::Filled) {
            image->SetFillAmount(part);
        } else {
            vec2 min(0), max(1);
            if (Reversed())
                min[axis] = 1 - part;
            else
                max[axis] = part;
            fill->SetAnchorMin(min), fill->SetAnchorMax(max);
        }
    }
    if (RectTransform* handle = handleRect.Get()) {
        vec2 min(0), max(1);
        min[axis] = max[axis] = Reversed() ? 1 - part : part;
        handle->SetAnchorMin(min), handle->SetAnchorMax(max);
    }
}
void Slider::WhenEnabled() {
    Selectable::WhenEnabled();
    // Held without calling the listeners.
    value_ = Held(value_);
    Show();
}

void Slider::Follow(PointerEventData& data) {
    RectTransform* part = handleRect ? handleRect.Get() : fillRect.Get();
    RectTransform* way = part && part->Owner().Parent() ? part->Owner().Parent()->Rectangle() : nullptr;
    vec2 local;
    if (!way || !ScreenToLocal(*way, data.position, data.PressCamera(), local)) return;
    Rect area = way->Rectangle();
    float length = Axis() ? area.height : area.width;
    if (length <= 0) return;
    // With an area from -100 and 200 wide, a pointer at 50 gives 150 / 200 = 0.75.
    float place = (local[Axis()] - grip_[Axis()] - (Axis() ? area.y : area.x)) / length;
    SetNormalizedValue(std::clamp(Reversed() ? 1 - place : place, 0.0f, 1.0f));
}
void Slider::OnPointerDown(PointerEventData& data) {
    Selectable::OnPointerDown(data);
    if (data.button != 0 || !IsInteractable()) return;
    vec2 local;
    grip_ = vec2(0);
    if (handleRect && ScreenToLocal(*handleRect, data.position, data.PressCamera(), local) &&
        handleRect->Rectangle().Contains(local)) {
        Rect area = handleRect->Rectangle();
        grip_ = local - vec2(area.x + area.width / 2, area.y + area.height / 2);
    } else {
        Follow(data);
    }
}
void Slider::OnDrag(PointerEventData& data) {
    if (data.button == 0 && ActiveAndEnabled() && IsInteractable()) Follow(data);
}
void Slider::OnMove(AxisEventData& data) {
    float way = data.moveVector[Axis()];
    // Moves across the slider's axis are left to the base class.
    if (way == 0 || !IsInteractable()) return Selectable::OnMove(data);
    float step = whole_ ? 1 : (max_ - min_) * 0.1f;
    SetValue(value_ + (Reversed() ? -way : way) * step);
}
}  // namespace engine
