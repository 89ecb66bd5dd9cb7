/*
 * Bends, settles, centres and fades the items of scroll views. The annular view glides in the late
 * frame towards a goal that is worked out anew when a drag ends or the column's height changes.
 * Centring picks the nearest item after a drag and either jumps there or leaves the way to the
 * frame update. The fading runs when the view reports a new value through `onValueChanged`, which
 * the centring calls itself after a jump. The last component watches another object's scale frame
 * by frame.
 */
#include "ui/controls/scroll_effects.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::RectTransform;
using engine::Ref;
using engine::SceneObject;
using engine::vec2;
using engine::vec3;

// Goes `part` of the way: from (0, 0) to (10, 0) with 0.25 gives (2.5, 0). The glides below pass a
// rate times the frame's seconds, so their steps shrink as the goal comes near.
static vec2 Towards(vec2 from, vec2 to, float part) {
    return vec2(engine::Lerp(vec3(from, 0), vec3(to, 0), part));
}

// --- rings ----------------------------------------------------------------------------------------------------------

void AnnularLayoutGroup::SetLayoutHorizontal() {
    // The group's own y is added to the child's, so the bend changes as the content scrolls. With
    // `startPosY` 0 and `height` 100, a child at -150 in a group at 100 lies 50 below the start
    // and takes the curve at 0.5.
    float own = Rectangle().AnchoredPosition().y;
    for (SceneObject* child : Owner().Children()) {
        RectTransform* rect = child->Rectangle();
        if (!rect) continue;
        float below = startPosY - (rect->AnchoredPosition().y + own);
        // Items outside the stretch take the curve's value at 0, as does everything when `height`
        // is 0, which would otherwise be a divisor.
        float t = below >= 0 && below <= height && height > 0 ? below / height : 0;
        rect->SetAnchoredPosition({horizOffset * offsetCurve.Evaluate(t), rect->AnchoredPosition().y});
    }
}

void AnnularScroll::WhenEnabled() {
    ScrollView::WhenEnabled();
    if (content) m_annularLayout = content->Owner().GetComponent<AnnularLayoutGroup>();
}
// Picks the goal from where the content is now. With cells of 100, offset 0, 8 active items and 5
// a page, the content can scroll by 3 cells: at y 230 the sum is 280, cell 2, goal 200; at 260 it
// is 310, cell 3, goal 300.
void AnnularScroll::RecalEndPos() {
    if (!content || cellHeight == 0) return;
    auto& children = content->Owner().Children();
    int items =
        int(std::count_if(children.begin(), children.end(), [](SceneObject* child) { return child->ActiveSelf(); }));
    partCount = std::max(0, items - maxElementPerPage);
    float place = content->AnchoredPosition().y - float(offset) + 50;  // half of an ordinary cell
    // The float is bounded before the cast, as a value outside the range of int has no defined
    // result. Negative cells are raised to 0 below.
    int cell = int(std::clamp(place, -1e9f, 1e9f)) / cellHeight;
    endPos = {content->AnchoredPosition().x, float(offset + std::clamp(cell, 0, partCount) * cellHeight)};
}
// The goal moves too, or the next late frame would glide back to the old one.
void AnnularScroll::SetPositionDirectly(vec2 position) {
    endPos = position;
    SetContentPosition(position);
}
void AnnularScroll::OnBeginDrag(engine::PointerEventData& data) {
    ScrollView::OnBeginDrag(data);
    isDrag = true;
}
void AnnularScroll::OnEndDrag(engine::PointerEventData& data) {
    ScrollView::OnEndDrag(data);
    // The fling is ended first, so that it doesn't carry the content away from the cell chosen
    // next.
    StopMovement();
    RecalEndPos();
    isDrag = false;
}
void AnnularScroll::EachLateFrame(float seconds) {
    ScrollView::EachLateFrame(seconds);
    // Bends during drags too, since the sideways shift depends on the content's height at the
    // moment.
    if (m_annularLayout) m_annularLayout->SetLayoutHorizontal();
    if (isDrag || !content) return;
    if (m_annularLayout) {
        float now = m_annularLayout->PreferredHeight();
        // Items that come or go change the height and with it the range of cells. The remembered
        // height starts at 0, so the first frame with a real height also sets the first goal.
        // Without a ring, only a drag's end or a direct call sets one.
        if (std::abs(now - layoutPreferredHeight) > 0.1f) RecalEndPos();
        layoutPreferredHeight = now;
    }
    // With smoothness 10 and a frame of 0.02 seconds the content covers a fifth of what is left:
    // 60 of 300 units, then 48 of 240.
    SetContentPosition(Towards(content->AnchoredPosition(), endPos, seconds * float(smoothness)));
}

// --- centring -------------------------------------------------------------------------------------------------------

void CenterOnChild::WhenCreated() {
    scroll = Owner().GetComponentAbove<engine::ScrollView>();
    if (scroll) content = scroll->content;
}
// The world point that an item is brought to. Callers must have checked `scroll`, `content` and
// the view's rectangle. Corners are taken as half the size around the local origin, so the view's
// pivot has to be in its middle.
vec3 CenterOnChild::PickingPoint() const {
    RectTransform* view = scroll->Owner().Rectangle();
    vec2 half = view->Size() * 0.5f;
    if (centerMode == CenterMode::centerOnChild || centerMode == CenterMode::centerOnChildDelay) {
        vec3 middle = (view->PointToWorld({half.x, -half.y, 0}) + view->PointToWorld({-half.x, half.y, 0})) * 0.5f;
        return {middle.x, middle.y, 0};
    }
    auto& children = content->Owner().Children();
    vec2 cell =
        children.empty() || !children.front()->Rectangle() ? vec2(0) : children.front()->Rectangle()->Size() * 0.5f;
    // The middle of a cell that sits flush in the corner: a view of 400 by 300 with cells of 100
    // by 60 gives (-150, 120). Without a first cell it is the corner itself.
    return view->PointToWorld({-half.x + cell.x, half.y - cell.y, 0});
}
// Compares squared distances in the world's x and y, which order the items as the real ones would.
// On a tie the earlier child wins; without an active child nothing moves and no callback runs.
void CenterOnChild::reCenter(bool quickCenter) {
    if (!scroll || !content || !scroll->Owner().Rectangle()) return;
    vec3 point = PickingPoint();
    SceneObject* nearest = nullptr;
    float least = 0;
    for (SceneObject* child : content->Owner().Children()) {
        if (!child->Active()) continue;
        vec2 way = vec2(child->GetTransform().Position() - point);
        float distance = glm::dot(way, way);
        if (!nearest || distance < least) nearest = child, least = distance;
    }
    if (nearest) CenterOn(&nearest->GetTransform(), point, quickCenter);
}
void CenterOnChild::CenterOn(engine::Transform* target, bool quickCenter) {
    if (target && scroll && content && scroll->Owner().Rectangle()) CenterOn(target, PickingPoint(), quickCenter);
}
void CenterOnChild::CenterOn(engine::Transform* target, vec3 centerPos, bool quickCenter) {
    if (!target || !scroll || !content || !content->Parent()) return;
    centeredObject = &target->Owner();
    // Both points are taken into the space of the content's parent, where the content's local
    // position is counted. An item at x 120 with the centre at 0 gives -120, so content at -30
    // goes to -150. An axis that the view doesn't scroll stays put.
    vec3 way = content->Parent()->PointToLocal(centerPos) - content->Parent()->PointToLocal(target->Position());
    targetPos = content->LocalPosition() + vec3(scroll->horizontal ? way.x : 0, scroll->vertical ? way.y : 0, 0);
    centering = !quickCenter;
    // The callback comes after the goal is stored, so one that calls `CenterOn` again replaces it.
    // `EachFrame` does the rest.
    if (!quickCenter) return onCenterCallBack(centeredObject.Get());
    scroll->StopMovement();
    onCenterCallBack(centeredObject.Get());
    // The callback may have destroyed the view or its content.
    if (!scroll || !content) return;
    content->SetLocalPosition(targetPos);
    // Setting the position by hand is followed by telling the listeners, so that the fading
    // matches the jump.
    scroll->onValueChanged(content->AnchoredPosition());
    onCenterFinshed(centeredObject.Get());
    centering = false;
}
void CenterOnChild::EachFrame(float seconds) {
    if (!scroll || !content) return;
    vec3 place = content->LocalPosition();
    if (centering) {
        vec2 now = Towards(vec2(place), vec2(targetPos), speed * seconds);
        // Steps that are a share of the remaining way needn't ever land on the goal, so the last
        // hundredth is skipped.
        bool there = glm::distance(now, vec2(targetPos)) < 0.01f;
        content->SetLocalPosition(there ? targetPos : vec3(now, 0));
        if (!there) return;
        // Cleared before the callback, which may start the next glide.
        centering = false;
        onCenterFinshed(centeredObject.Get());
    } else if (delayCentering && seconds > 0) {
        // Speed needs two samples, so the first frame after a drag only stores one. A move of 3
        // units in 0.02 seconds is 150 a second, just slow enough for the default `stopSpeed`.
        if (lastFramePos && glm::distance(vec2(place), *lastFramePos) / seconds <= stopSpeed) {
            scroll->StopMovement();
            reCenter(false);
            delayCentering = false;
        }
        lastFramePos = vec2(place);
    }
}
void CenterOnChild::OnEndDrag(engine::PointerEventData&) {
    if (centerMode == CenterMode::centerOnChildDelay) {
        // A position from before would give a false speed in the first frame.
        lastFramePos.reset();
        delayCentering = true;
        return;
    }
    if (scroll) scroll->StopMovement();
    reCenter(false);
}
void CenterOnChild::OnBeginDrag(engine::PointerEventData&) {
    // A new drag drops a running glide as well as the wait for one; `onCenterFinshed` isn't called
    // for it.
    delayCentering = centering = false;
    targetPos = vec3(0);
}

// --- fading ---------------------------------------------------------------------------------------------------------

void ScrollViewEffect::WhenCreated() {
    scroll = Owner().GetComponentAbove<engine::ScrollView>();
    // The handler stays with the view, so it holds a reference that it can test instead of a bare
    // `this`.
    Ref<ScrollViewEffect> self = this;
    if (scroll)
        scroll->onValueChanged.Add([self](vec2) {
            if (self) self->Adjust();
        });
}
void ScrollViewEffect::CacheContents() {
    contents.clear();
    for (SceneObject* child : Owner().Children())
        if (SceneObject* part = child->Find("Content"))
            if (auto* group = part->GetComponent<engine::CanvasGroup>()) contents.push_back(group);
}
void ScrollViewEffect::Adjust() {
    RectTransform* view = scroll ? scroll->Owner().Rectangle() : nullptr;
    if (!view) return;
    // Filled by itself only while empty; later items need a call of `CacheContents`.
    if (contents.empty()) CacheContents();
    float half = view->Size().x * 0.5f;
    if (half <= 0) return;
    // Walks a copy, so that a `CacheContents` called meanwhile doesn't disturb the loop.
    for (auto& group : std::vector(contents)) {
        if (!group) continue;
        vec3 place = view->PointToLocal(group->GetTransform().Position());
        vec2 from(scroll->horizontal ? place.x : 0, scroll->vertical ? place.y : 0);
        // 1 at the centre, 0 at half the view's width from it. In a view 400 wide, an item 100 to
        // the left gets 0.5 and, with the defaults, alpha 0.5; 100 to the right it gets 0.75, as
        // that side starts from 0.5.
        float t = 1 - glm::length(from) / half;
        bool left = from.x < 0;
        group->SetAlpha(engine::Lerp(left ? leftAalpha : rightAlpha, middleAlpha, t));
        vec3 scale = engine::Lerp(left ? leftScale : rightScale, middleScale, t);
        group->GetTransform().SetLocalScale(scale);
        group->GetTransform().SetLocalPosition(vec3(Towards(left ? leftPos : rightPos, middlePos, t), 0));
        if (!hideOther) continue;
        // The end is recognised by scale, so with `hideOther` the end scales must differ from the
        // middle one, or centred parts would vanish too. Hidden parts are still measured and come
        // back.
        bool atEnd = engine::Near(scale, leftScale) || engine::Near(scale, rightScale);
        if (group->Owner().ActiveSelf() == atEnd) group->Owner().SetActive(!atEnd);
    }
}

void AdjustCanvasAlphaByScale::WhenStarted() {
    canvasGroup = Owner().GetComponent<engine::CanvasGroup>();
    // Needed at once: `lastScaleX` starts at 0, so a target that starts near 0 wouldn't pass the
    // threshold in `EachFrame`.
    Adjust();
}
void AdjustCanvasAlphaByScale::EachFrame(float) {
    // Compared with the scale last applied, not the last frame's, so slow changes add up: at 0.004
    // a frame the third one triggers.
    if (target && std::abs(target->GetTransform().LocalScale().x - lastScaleX) > 0.01f) Adjust();
}
void AdjustCanvasAlphaByScale::Adjust() {
    if (!target || !canvasGroup) return;
    lastScaleX = target->GetTransform().LocalScale().x;
    canvasGroup->SetAlpha(proportionCurve.Evaluate(lastScaleX));
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(AnnularLayoutGroup) {
    type.Base<engine::VerticalLayoutGroup>();
    type.Summary("A column whose items bend sideways along a curve.");
    type.Fields<&AnnularLayoutGroup::offsetCurve, &AnnularLayoutGroup::horizOffset, &AnnularLayoutGroup::height,
                &AnnularLayoutGroup::startPosY>();
}
DESCRIBE(AnnularScroll) {
    type.Base<engine::ScrollView>();
    type.Summary("A scroll view that settles on whole cells.");
    type.Fields<&AnnularScroll::maxElementPerPage, &AnnularScroll::cellHeight, &AnnularScroll::offset,
                &AnnularScroll::smoothness>();
    type.Methods<&AnnularScroll::RecalEndPos, &AnnularScroll::SetPositionDirectly,
                 &AnnularScroll::SetPositionToEndPosDirectly>();
}
DESCRIBE(CenterOnChild::CenterMode) {
    type.Value("centerOnChild", CenterOnChild::CenterMode::centerOnChild);
    type.Value("centerOnItem", CenterOnChild::CenterMode::centerOnItem);
    type.Value("centerOnChildDelay", CenterOnChild::CenterMode::centerOnChildDelay);
}
DESCRIBE(CenterOnChild) {
    type.Base<engine::Component>();
    type.Summary("Brings the nearest item to the view's centre when a drag ends.");
    type.States<&CenterOnChild::onCenterCallBack, &CenterOnChild::onCenterFinshed>();
    type.Fields<&CenterOnChild::centerMode, &CenterOnChild::speed, &CenterOnChild::stopSpeed>();
    type.Property<&CenterOnChild::CenteredObject>("centeredObject");
    type.Methods<&CenterOnChild::reCenter>();
    // The cast chooses the overload, as the bare name fits both.
    type.Method<(void(CenterOnChild::*)(engine::Transform*, bool)) & CenterOnChild::CenterOn>("CenterOn");
    type.Method<(void(CenterOnChild::*)(engine::Transform*, vec3, bool)) & CenterOnChild::CenterOn>("CenterOn");
    type.Methods<&CenterOnChild::OnEndDrag, &CenterOnChild::OnBeginDrag>();
}
DESCRIBE(ScrollViewEffect) {
    type.Base<engine::Component>();
    type.Summary("Fades, shifts and scales items by their distance from the view's centre.");
    type.Fields<&ScrollViewEffect::leftAalpha, &ScrollViewEffect::rightAlpha, &ScrollViewEffect::middleAlpha,
                &ScrollViewEffect::leftPos, &ScrollViewEffect::rightPos, &ScrollViewEffect::middlePos,
                &ScrollViewEffect::leftScale, &ScrollViewEffect::rightScale, &ScrollViewEffect::middleScale,
                &ScrollViewEffect::hideOther>();
    type.Methods<&ScrollViewEffect::CacheContents>();
}
DESCRIBE(AdjustCanvasAlphaByScale) {
    type.Base<engine::Component>();
    type.Summary("Fades its group by another object's scale.");
    type.Fields<&AdjustCanvasAlphaByScale::target, &AdjustCanvasAlphaByScale::proportionCurve>();
}

GROWS(ScrollViewEffect::contents);
