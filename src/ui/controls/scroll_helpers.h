#pragma once
#include "engine/ui/scroll_view.h"

/// Companions of scroll views.

/// Holds a scroll view's content inside the view by its shown children (those at scale 1, active or not) instead of its
/// rectangle. Content smaller than the view is held at the start edge. It takes over the view's own holding and moving.
/// Stands beside the scroll view, after it.
class ScrollRestrictor : public engine::Component,
                         public engine::IBeginDrag,
                         public engine::IDrag,
                         public engine::IEndDrag {
public:
    enum class MoveMentType { Unrestricted, Elastic, Clamped };
    enum class StartCorner { Top, Bottom, Left, Right };

    MoveMentType movementType = MoveMentType::Clamped;
    float ElasticDamp = 0.5f;
    StartCorner startCorner = StartCorner::Top;
    static constexpr float EPS = 0.001f;  // squared lengths up to it don't count

    /// Lower left and upper right corner of a rectangle, seen from another one; without one, in the world.
    static void GetLocalRectMinMax(engine::vec2& min, engine::vec2& max, const engine::RectTransform& target,
                                   const engine::RectTransform* relative);
    /// Of all shown children, in the content's space; both (0, 0) without any.
    void GetContentMinMaxWithInActiveChildren(engine::vec2& localMin, engine::vec2& localMax) const;
    /// How far the content must move to be inside the view.
    engine::vec3 CalContentBoundOffset() const;
    float RubberDelta(float overStretching, float viewSize) const;
    void RestrictScrollQuickly();
    void SetContentPosCoverOffset(engine::vec3 offset);
    void SetTop() { SetAlignmentWithDirect(StartCorner::Top); }
    void SetBottom() { SetAlignmentWithDirect(StartCorner::Bottom); }
    void SetLeft() { SetAlignmentWithDirect(StartCorner::Left); }
    void SetRight() { SetAlignmentWithDirect(StartCorner::Right); }
    /// Moves the content back when it sticks out past that edge.
    void SetAlignmentWithDirect(StartCorner direct);

    void OnBeginDrag(engine::PointerEventData&) override { mDraing = true; }
    void OnDrag(engine::PointerEventData& data) override;
    void OnEndDrag(engine::PointerEventData&) override { mDraing = false; }
    void WhenCreated() override;
    void WhenDisabled() override { mDraing = false; }
    void EachLateFrame(float seconds) override;

private:
    engine::Ref<engine::ScrollView> mScroll;
    engine::Ref<engine::RectTransform> content, viewPort;
    bool mDraing = false;
    engine::vec2 mVelocity{0};  // of its own movement, units a second
};

/// A scroll view that tells its drags.
class ScrollViewDrag : public engine::ScrollView {
public:
    engine::Callback<void()> callBackOnBeginDrag, callBackOnDrag, callBackOnEndDrag;
    void OnBeginDrag(engine::PointerEventData& data) override;
    void OnDrag(engine::PointerEventData& data) override;
    void OnEndDrag(engine::PointerEventData& data) override;
};
