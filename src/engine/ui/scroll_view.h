#pragma once
#include "engine/script/callback.h"
#include "engine/ui/selectable.h"

/// Content larger than its window, moved by drags, the wheel and scroll bars.
/// A drag is measured from where content and pointer were when it began: what others do to the content meanwhile is
/// overwritten by the next step of the drag. Derived views override the drag steps, `SetContentPosition`, the late step
/// and the enabling step; all may be called by hand with a pointer event. Example:
///     auto* list = object->AddComponent<ScrollView>();
///     list->content = rows->Rectangle(), list->horizontal = false;
///     list->onValueChanged.Add([](vec2 place) { ... });   // 0 to 1; y = 1 is the top
namespace engine {

class ScrollBar : public Selectable, public IPotentialDrag, public IBeginDrag, public IDrag {
public:
    enum class Direction { LeftToRight, RightToLeft, BottomToTop, TopToBottom };
    Ref<RectTransform> handleRect;  // moves inside its parent
    Direction direction = Direction::LeftToRight;
    float Value() const { return value_; }
    void SetValue(float value);  // held to 0..1
    /// How much of the way the handle takes.
    float Size() const { return size_; }
    void SetSize(float size);
    Event<float> onValueChanged;

    void OnPotentialDrag(PointerEventData& data) override { data.useDragThreshold = false; }
    void OnBeginDrag(PointerEventData& data) override;
    void OnDrag(PointerEventData& data) override;
    void OnPointerDown(PointerEventData& data) override;
    void WhenEnabled() override;

private:
    void ShowHandle();
    int Axis() const { return direction >= Direction::BottomToTop; }
    bool Reversed() const { return direction == Direction::RightToLeft || direction == Direction::TopToBottom; }
    float value_ = 0, size_ = 0.2f;
    vec2 grip_{0};  // from the handle's middle to the finger
};

enum class MovementType { Unrestricted, Elastic, Clamped };

class ScrollView : public Component,
                   public IPotentialDrag,
                   public IBeginDrag,
                   public IDrag,
                   public IEndDrag,
                   public IScroll {
public:
    Ref<RectTransform> content;
    Ref<RectTransform> viewport;  // none: its own rectangle
    Ref<ScrollBar> horizontalScrollbar, verticalScrollbar;
    bool horizontal = true, vertical = true;
    MovementType movementType = MovementType::Elastic;
    float elasticity = 0.1f;  // seconds that the content takes to come back
    bool inertia = true;
    float decelerationRate = 0.135f;  // of the speed that is left after a second
    float scrollSensitivity = 60;     // units for a notch of the wheel
    vec2 velocity{0};                 // units a second

    /// Told every change of the content's place, as 0 to 1 of the way. May be raised by hand.
    Event<vec2> onValueChanged;

    RectTransform* ViewRect() const;
    void StopMovement() { velocity = vec2(0); }
    /// 0 to 1 of the way from the lower left; 1 for y shows the top.
    vec2 NormalizedPosition() const;
    void SetNormalizedPosition(vec2 position);
    void SetNormalizedPosition(float position, int axis);

    void OnPotentialDrag(PointerEventData& data) override;
    void OnBeginDrag(PointerEventData& data) override;
    void OnDrag(PointerEventData& data) override;
    void OnEndDrag(PointerEventData& data) override;
    void OnScroll(PointerEventData& data) override;
    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    /// Sizes and places the scroll bars; the layout calls it.
    void ShowBars();
    /// Inertia and elasticity; then tells the change.
    void EachLateFrame(float seconds) override;

protected:
    /// Every move of the content by the view itself goes through here.
    virtual void SetContentPosition(vec2 anchoredPosition);

private:
    struct Space {  // of view and content, in the view's space
        vec2 viewMin{0}, viewMax{0}, contentMin{0}, contentMax{0};
    };
    bool Measure(Space& space) const;
    vec2 Offset(vec2 delta) const;  // that brings the content back, after it was moved by delta
    void ConnectBars(bool on);
    vec2 pointerStart_{0}, contentStart_{0}, lastPosition_{0};
    Ref<RectTransform> known_;  // whose place that is
    int dragger_ = -1;          // of several fingers the last one that began
    bool dragging_ = false, scrolling_ = false, showing_ = false;
    Callback<void(float)> barCalls_[2];
};
}  // namespace engine
