#pragma once
#include "engine/ui/scroll_view.h"

/// A value between two ends, chosen with a handle. Without `interactable`, a progress bar.
/// Example: slider->SetMaxValue(100), slider->onValueChanged.Add([](float volume) { ... });
namespace engine {

class Slider : public Selectable, public IPotentialDrag, public IDrag {
public:
    using Direction = ScrollBar::Direction;
    Ref<RectTransform> fillRect;    // grows inside its parent; a filled image changes its amount
    Ref<RectTransform> handleRect;  // moves inside its parent
    Direction direction = Direction::LeftToRight;
    float MinValue() const { return min_; }
    void SetMinValue(float value);
    float MaxValue() const { return max_; }
    void SetMaxValue(float value);
    bool WholeNumbers() const { return whole_; }
    void SetWholeNumbers(bool whole);
    float Value() const { return value_; }
    void SetValue(float value);  // held between the ends
    float NormalizedValue() const;
    void SetNormalizedValue(float value);
    Event<float> onValueChanged;

    void OnPotentialDrag(PointerEventData& data) override { data.useDragThreshold = false; }
    void OnPointerDown(PointerEventData& data) override;
    void OnDrag(PointerEventData& data) override;
    void OnMove(AxisEventData& data) override;
    void WhenEnabled() override;

private:
    float Held(float value) const;
    void Show();
    void Follow(PointerEventData& data);
    int Axis() const { return direction >= Direction::BottomToTop; }
    bool Reversed() const { return direction == Direction::RightToLeft || direction == Direction::TopToBottom; }
    float min_ = 0, max_ = 1, value_ = 0;
    bool whole_ = false;
    vec2 grip_{0};
};
}  // namespace engine
