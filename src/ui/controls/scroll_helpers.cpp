/*
 * Keeps the content of a scroll view in bounds that are measured from its children, and reports
 * drags. One calculation gives the offset that brings the content back inside; dragging, the late
 * frame and the quick restriction all apply it, in full or softened. During a drag only the drag
 * handler corrects; after it the late frame clamps at once or springs back, taking over the view's
 * velocity. The second class passes each drag event to its base before its own callback.
 */
#include "ui/controls/scroll_helpers.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::RectTransform;
using engine::vec2;
using engine::vec3;

void ScrollRestrictor::WhenCreated() {
    mScroll = Owner().GetComponent<engine::ScrollView>();
    if (!mScroll) return;
    content = mScroll->content;
    viewPort = mScroll->ViewRect();
    // The view's own limits are switched off, or both would correct the same content by different
    // bounds. The references are taken once, here.
    mScroll->movementType = engine::MovementType::Unrestricted;
}

// --- measures -------------------------------------------------------------------------------------------------------

void ScrollRestrictor::GetLocalRectMinMax(vec2& min, vec2& max, const RectTransform& target,
                                          const RectTransform* relative) {
    vec3 corners[4];
    target.WorldCorners(corners);
    min = vec2(relative ? relative->PointToLocal(corners[0]) : corners[0]);
    max = vec2(relative ? relative->PointToLocal(corners[2]) : corners[2]);
}
void ScrollRestrictor::GetContentMinMaxWithInActiveChildren(vec2& localMin, vec2& localMax) const {
    localMin = localMax = vec2(0);
    bool any = false;
    if (!content) return;
    for (engine::SceneObject* child : content->Owner().Children()) {
        // Scale decides, not the active state: a child at any scale but 1 is left out.
        if (!child->Rectangle() || !engine::Near(child->GetTransform().LocalScale(), vec3(1))) continue;
        vec2 low, high;
        GetLocalRectMinMax(low, high, *child->Rectangle(), content.Get());
        // Seen from a turned or mirrored content the two corners can swap sides, so they are
        // sorted for each axis.
        vec2 least(std::min(low.x, high.x), std::min(low.y, high.y)),
            most(std::max(low.x, high.x), std::max(low.y, high.y));
        // The first child replaces the (0, 0) from above, which would otherwise stretch the box to
        // the content's origin.
        localMin = any ? vec2(std::min(localMin.x, least.x), std::min(localMin.y, least.y)) : least;
        localMax = any ? vec2(std::max(localMax.x, most.x), std::max(localMax.y, most.y)) : most;
        any = true;
    }
}

// The result is measured in the content's space but added to its local position, so it fits
// content that isn't scaled or turned itself.
vec3 ScrollRestrictor::CalContentBoundOffset() const {
    if (!mScroll || !content || !viewPort) return vec3(0);
    vec2 cMin, cMax, vMin, vMax;
    GetContentMinMaxWithInActiveChildren(cMin, cMax);
    // Two zeros mean that no child is shown; the content's own rectangle then stands in.
    if (cMin == vec2(0) && cMax == vec2(0)) GetLocalRectMinMax(cMin, cMax, *content, content.Get());
    GetLocalRectMinMax(vMin, vMax, *viewPort, content.Get());
    // One axis decides whether the content counts as big; when both scroll, it is the horizontal
    // one.
    int along = mScroll->horizontal ? 0 : 1;
    bool big = cMax[along] - cMin[along] > vMax[along] - vMin[along];

    float dx, dy;
    if (startCorner == StartCorner::Left) {
        // Big content that reaches the left edge only has to close a gap on the right: with the
        // view from 0 to 300 and content from -100 to 250, dx is 50. Otherwise the left edges are
        // joined: content from 20 to 370 gives -20.
        if (big && cMin.x <= vMin.x)
            dx = cMax.x < vMax.x ? vMax.x - cMax.x : 0;
        else
            dx = vMin.x - cMin.x;
    } else {
        if (big && cMax.x >= vMax.x)
            dx = cMin.x > vMin.x ? vMin.x - cMin.x : 0;
        else
            dx = vMax.x - cMax.x;
    }
    if (startCorner == StartCorner::Top) {
        // Works like the left case, from the top: in a view from -300 to 0, content from -500 to
        // -40 moves up by 40.
        if (cMax.y < vMax.y || !big)
            dy = vMax.y - cMax.y;
        else
            dy = cMin.y > vMin.y ? vMin.y - cMin.y : 0;
    } else {
        // Applies to each corner but `Top`: small content rests on the bottom edge, big content
        // closes whichever gap there is, the bottom one first.
        if (!big)
            dy = vMin.y - cMin.y;
        else
            dy = cMin.y > vMin.y ? vMin.y - cMin.y : cMax.y < vMax.y ? vMax.y - cMax.y : 0;
    }
    return {mScroll->horizontal ? dx : 0, mScroll->vertical ? dy : 0, 0};
}

// How much of an overstretch remains visible, with its sign. It grows ever more slowly and stays
// below the view's size: with damping 0.5 and a view of 400, 100 beyond the edge shows as about 44
// and 800 as 200.
float ScrollRestrictor::RubberDelta(float over, float viewSize) const {
    if (viewSize == 0) return 0;
    float size = (1 - 1 / (std::abs(over) * ElasticDamp / viewSize + 1)) * viewSize;
    return over < 0 ? -size : over > 0 ? size : 0;
}

// --- moves ----------------------------------------------------------------------------------------------------------

void ScrollRestrictor::SetContentPosCoverOffset(vec3 offset) {
    if (!mScroll || !content) return;
    if (!mScroll->horizontal) offset.x = 0;
    if (!mScroll->vertical) offset.y = 0;
    // Tested after the locked axes are cleared, so an offset along those alone doesn't stop a
    // running scroll.
    if (glm::dot(offset, offset) <= EPS) return;
    mScroll->StopMovement();
    content->SetLocalPosition(content->LocalPosition() + offset);
}
void ScrollRestrictor::RestrictScrollQuickly() {
    if (movementType != MoveMentType::Unrestricted) SetContentPosCoverOffset(CalContentBoundOffset());
}
void ScrollRestrictor::SetAlignmentWithDirect(StartCorner direct) {
    if (!mScroll || !content || !viewPort) return;
    mScroll->StopMovement();
    vec2 cMin, cMax, vMin, vMax;
    GetContentMinMaxWithInActiveChildren(cMin, cMax);
    // Without shown children nothing is aligned; the content's rectangle isn't used instead here.
    if (cMin == vec2(0) && cMax == vec2(0)) return;
    GetLocalRectMinMax(vMin, vMax, *viewPort, content.Get());
    vec3 offset(0);
    // Each edge corrects in one direction only. For `Bottom` with the view's lower edge at -300,
    // content down to -500 moves up by 200, while content that ends at -250 stays.
    if (direct == StartCorner::Bottom)
        offset.y = std::max(0.0f, vMin.y - cMin.y);
    else if (direct == StartCorner::Left)
        offset.x = std::max(0.0f, vMin.x - cMin.x);
    else if (direct == StartCorner::Right)
        offset.x = std::min(0.0f, vMax.x - cMax.x);
    else
        offset.y = std::min(0.0f, vMax.y - cMax.y);
    SetContentPosCoverOffset(offset);
}

void ScrollRestrictor::OnDrag(engine::PointerEventData&) {
    if (movementType == MoveMentType::Unrestricted || !content || !viewPort) return;
    vec3 offset = CalContentBoundOffset();
    if (glm::dot(offset, offset) <= EPS) return;
    // This is the place fully inside the view, where `Clamped` leaves it. `Elastic` gives part of
    // the stretch back: for an offset of -100 and a view of 400 the content ends about 44 past the
    // edge.
    vec3 place = content->LocalPosition() + offset;
    if (movementType == MoveMentType::Elastic) {
        vec3 view = content->VectorToLocal(viewPort->VectorToWorld(vec3(viewPort->Size(), 0)));
        for (int axis = 0; axis < 2; ++axis)
            if (offset[axis] != 0) place[axis] -= RubberDelta(offset[axis], view[axis]);
    }
    content->SetLocalPosition(place);
}

void ScrollRestrictor::EachLateFrame(float) {
    if (mDraing || movementType == MoveMentType::Unrestricted || !mScroll || !content) return;
    vec3 offset = CalContentBoundOffset(), place = content->LocalPosition();
    // Within the bounds the view's own movement goes on untouched.
    if (glm::dot(offset, offset) <= EPS) return;
    if (movementType == MoveMentType::Clamped) {
        mScroll->StopMovement();
        content->SetLocalPosition(place + offset);
        return;
    }
    // Takes over the fling's speed and stops the view, so that just one of the two moves the
    // content on the way back.
    if (mScroll->velocity != vec2(0)) {
        mVelocity = mScroll->velocity;
        mScroll->StopMovement();
    }
    float seconds = GetWorld().clock.realDelta;
    if (seconds <= 0) return;
    for (int axis = 0; axis < 2; ++axis) {
        if (offset[axis] != 0) {
            place[axis] = engine::SmoothDamp(place[axis], place[axis] + offset[axis], mVelocity[axis],
                                             mScroll->elasticity, 3.4e38f, seconds);
        } else if (mScroll->inertia) {
            // The view was stopped on both axes, so an axis still within bounds coasts on here.
            // The rate is what remains after a second, whatever the frame length: at 0.25, a speed
            // of 800 is 400 after half a second.
            mVelocity[axis] *= std::pow(mScroll->decelerationRate, seconds);
            // The power alone would never reach 0.
            if (std::abs(mVelocity[axis]) < 1) mVelocity[axis] = 0;
            place[axis] += seconds * mVelocity[axis];
        } else {
            mVelocity[axis] = 0;
        }
    }
    content->SetLocalPosition(place);
}

// --- drags told -----------------------------------------------------------------------------------------------------

void ScrollViewDrag::OnBeginDrag(engine::PointerEventData& data) {
    ScrollView::OnBeginDrag(data);
    // Called after the base class, as in the two methods below, so listeners find the view with
    // the event already handled.
    callBackOnBeginDrag();
}
void ScrollViewDrag::OnDrag(engine::PointerEventData& data) {
    ScrollView::OnDrag(data);
    callBackOnDrag();
}
void ScrollViewDrag::OnEndDrag(engine::PointerEventData& data) {
    ScrollView::OnEndDrag(data);
    callBackOnEndDrag();
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(ScrollRestrictor::MoveMentType) {
    type.Value("Unrestricted", ScrollRestrictor::MoveMentType::Unrestricted);
    type.Value("Elastic", ScrollRestrictor::MoveMentType::Elastic);
    type.Value("Clamped", ScrollRestrictor::MoveMentType::Clamped);
}
DESCRIBE(ScrollRestrictor::StartCorner) {
    type.Value("Top", ScrollRestrictor::StartCorner::Top);
    type.Value("Bottom", ScrollRestrictor::StartCorner::Bottom);
    type.Value("Left", ScrollRestrictor::StartCorner::Left);
    type.Value("Right", ScrollRestrictor::StartCorner::Right);
}
DESCRIBE(ScrollRestrictor) {
    type.Base<engine::Component>();
    type.Summary("Holds a scroll view's content by its shown children.");
    type.Fields<&ScrollRestrictor::movementType, &ScrollRestrictor::ElasticDamp, &ScrollRestrictor::startCorner>();
}
DESCRIBE(ScrollViewDrag) {
    type.Base<engine::ScrollView>();
    type.Summary("A scroll view that tells its drags.");
    type.States<&ScrollViewDrag::callBackOnBeginDrag, &ScrollViewDrag::callBackOnDrag,
                &ScrollViewDrag::callBackOnEndDrag>();
}
