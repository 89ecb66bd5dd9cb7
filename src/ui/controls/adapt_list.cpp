/*
 * Keeps a scrolled list small: mChild holds a run of neighbouring items, the first of which has
 * the index topRealIndex. Scrolling calls CheckWrapContent, which fills items that came into
 * range, grows and trims both ends and then reports what entered or left the view. Removed items
 * wait in hideItemList for reuse. Callbacks may rebuild the list in the middle of this, so each
 * pass and each clearing raises fills_, and a loop that finds it changed stops.
 */
#include "ui/controls/adapt_list.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::RectTransform;
using engine::Ref;
using engine::SceneObject;
using engine::vec2;
using engine::vec3;

void GridAndLoopAdapt::WhenCreated() {
    mScroll = Owner().GetComponentAbove<engine::ScrollView>();
    if (!mScroll || !mScroll->content) return;
    // The scroll view keeps the listener, so it tests a reference instead of relying on a bare
    // this.
    Ref<GridAndLoopAdapt> self = this;
    mScroll->onValueChanged.Add([self](vec2) {
        if (self) self->CheckWrapContent();
    });
    viewPort = mScroll->ViewRect();
    content = mScroll->content;
    startPos = content->LocalPosition();
    restrictor = mScroll->Owner().GetComponent<ScrollRestrictor>();
    // A restrictor that is already there keeps its own corner. For a new one the number of
    // startCorner picks from the table, and the clamp keeps an odd number inside it.
    if (!restrictor) {
        restrictor = mScroll->Owner().AddComponent<ScrollRestrictor>();
        constexpr ScrollRestrictor::StartCorner corners[] = {
            ScrollRestrictor::StartCorner::Top, ScrollRestrictor::StartCorner::Left,
            ScrollRestrictor::StartCorner::Bottom, ScrollRestrictor::StartCorner::Right};
        restrictor->startCorner = corners[std::clamp(int(startCorner), 0, 3)];
    }
    // Update uses minSize in place of a size of 0, so it must not be 0 or less itself.
    if (minSize < 2) minSize = 1;
    content->SetSizeDelta(vec2(0));
    auto& children = content->Owner().Children();
    if (!itemSeed && !children.empty()) itemSeed = children.front();
    if (!itemSeed) return;
    // The seed may be a child of the content, where it would otherwise be seen beside the items
    // made from it.
    itemSeed->SetActive(false);
    InitChildItems();
}
void GridAndLoopAdapt::SetItemSeed(SceneObject* seed) {
    if (!seed) return;
    seed->name = "seed";
    itemSeed = seed;
    seed->SetActive(false);
}

// --- measures -------------------------------------------------------------------------------------------------------

GridAndLoopAdapt::Span GridAndLoopAdapt::Measure(const RectTransform& rect, const RectTransform* space) const {
    vec2 min, max;
    ScrollRestrictor::GetLocalRectMinMax(min, max, rect, space);
    int axis = Axis();
    // Turns the extent round where the list runs towards negative coordinates: -300 to -200
    // becomes 200 to 300. So start is before end for each corner, and the code below needs no
    // cases for directions.
    return Way() > 0 ? Span{min[axis], max[axis]} : Span{-max[axis], -min[axis]};
}
void GridAndLoopAdapt::Shift(RectTransform& rect, float way) const {
    vec3 place = rect.LocalPosition();
    // Takes distances in the sense of Measure: a positive way moves towards the end of the list,
    // whichever direction that is.
    place[Axis()] += way * Way();
    rect.SetLocalPosition(place);
}

// --- items ----------------------------------------------------------------------------------------------------------

SceneObject* GridAndLoopAdapt::NewItem(int index) {
    SceneObject* item = nullptr;
    // Hidden items are used first, and those whose object is gone are dropped on the way.
    while (!item && !hideItemList.empty()) {
        item = hideItemList.front().object.Get();
        hideItemList.erase(hideItemList.begin());
    }
    // Where there is a custom function the seed isn't tried, even if the function returns nothing.
    if (!item && customNewChildItem)
        item = customNewChildItem(index);
    else if (!item && itemSeed) {
        item = engine::Instantiate(*itemSeed, &content->Owner());
        item->GetTransform().SetRotation(itemSeed->GetTransform().Rotation());
    }
    if (!item || !item->Rectangle()) return nullptr;
    // Remove hides items by a scale of 0, so a reused one has to get its size back.
    item->GetTransform().SetLocalScale(vec3(1));
    return item;
}
void GridAndLoopAdapt::Update(size_t place) {
    // A copy, not a reference into mChild: onUpdateItem may change the list or destroy the item,
    // which is why it is checked again after the call.
    Ref<RectTransform> rect = mChild[place].rect;
    if (!rect) return;
    // Hidden items have no size: it is measured right behind this.
    const int index = topRealIndex + int(place);
    rect->SetLocalScale(vec3(InRange(index) ? 1 : 0));
    if (InRange(index)) onUpdateItem(&rect->Owner(), index);
    if (!rect) return;
    vec2 size = rect->Size();
    if (size.x != 0 && size.y != 0) return;
    // An item without extent would bring Fill no nearer to the edge of the view.
    rect->SetSize({size.x == 0 ? float(minSize) : size.x, size.y == 0 ? float(minSize) : size.y});
}
bool GridAndLoopAdapt::AddAtEnd() {
    SceneObject* item = NewItem(topRealIndex + std::max(0, int(mChild.size()) - 1));
    if (!item) return false;
    item->SetSiblingIndex(int(content->Owner().Children().size()));
    mChild.push_back({item->Rectangle(), false});
    // Update calls out, and the handler may clear or refill the list. Then the new item may no
    // longer be the last, and false tells the caller to stop.
    int mine = fills_;
    Update(mChild.size() - 1);
    if (mine != fills_) return false;
    size_t last = mChild.size() - 1;
    // Both spans are measured in the content. If the item before ends at 200, the spacing is 10
    // and the new one starts at 0, it moves by 210.
    if (last > 0 && mChild[last].rect) Shift(*mChild[last].rect, Of(last - 1).end + spacing - Of(last).start);
    return true;
}
bool GridAndLoopAdapt::AddAtFront() {
    SceneObject* item = NewItem(0);
    if (!item) return false;
    item->SetSiblingIndex(0);
    mChild.insert(mChild.begin(), {item->Rectangle(), false});
    // Lowered before Update, which derives the index from it: with 5 at the front, the new item is
    // filled as 4 and the others keep their indices.
    --topRealIndex;
    int mine = fills_;
    Update(0);
    if (mine != fills_) return false;
    if (mChild.size() > 1 && mChild[0].rect) Shift(*mChild[0].rect, Of(1).start - spacing - Of(0).end);
    return true;
}
void GridAndLoopAdapt::Remove(size_t place) {
    if (place >= mChild.size()) return;
    // Item and index are taken before the erasure, which shifts the places behind it.
    Item item = mChild[place];
    int index = topRealIndex + int(place);
    mChild.erase(mChild.begin() + long(place));
    // Keeps the indices of the rest: 5, 6, 7 without the first are 6, 7, so topRealIndex becomes
    // 6.
    if (place == 0) ++topRealIndex;
    if (!item.rect) return;
    item.rect->SetLocalScale(vec3(0));
    SceneObject& object = item.rect->Owner();
    object.SetSiblingIndex(place == 0 ? int(content->Owner().Children().size()) : 0);
    hideItemList.push_back({&object, index});
    // Comes last, when the item is already out of mChild and among the hidden ones, so a handler
    // finds both lists settled.
    if (item.inView) onChildExitViewPort(&object, index);
}

void GridAndLoopAdapt::InitChildItems() {
    // Does nothing while there are items, so ClearChild has to come first to build the list anew.
    if (!mChild.empty() || !content) return;
    if (!AddAtEnd()) return;
    // The first item must stand at the start of the content before the gaps to the view are
    // measured.
    ResetPosition();
    CheckWrapContent();
}
void GridAndLoopAdapt::ClearChild() {
    // Stops a pass that is running when a callback clears the list.
    ++fills_;
    // Both lists are emptied before anything is disposed of, so that a handler sees an empty list
    // and not items half gone. If onDestroyChildItem is set, getting rid of the object is left to
    // it.
    auto items = std::exchange(mChild, {});
    auto hidden = std::exchange(hideItemList, {});
    auto dispose = [this](SceneObject* object, int index) {
        if (!object) return;
        if (onDestroyChildItem)
            onDestroyChildItem(object, index);
        else
            engine::Destroy(object);
    };
    for (size_t i = items.size(); i-- > 0;)
        dispose(items[i].rect ? &items[i].rect->Owner() : nullptr, topRealIndex + int(i));
    for (auto& item : hidden) dispose(item.object.Get(), item.index);
}
void GridAndLoopAdapt::RefreshChildData() {
    // Fills the items again but moves none. If sizes may have changed, Reposition or ResetPosition
    // has to follow.
    for (size_t i = 0; i < mChild.size(); ++i) Update(i);
}
void GridAndLoopAdapt::Reposition() {
    // The first item is the anchor, and each later one depends on the one before, so the order
    // matters. With sizes 100 and 50 from 0 and a spacing of 10, the second starts at 110 and the
    // third at 170.
    for (size_t i = 1; i < mChild.size(); ++i)
        if (mChild[i].rect) Shift(*mChild[i].rect, Of(i - 1).end + spacing - Of(i).start);
}
void GridAndLoopAdapt::ResetPosition() {
    if (mChild.empty() || !mChild[0].rect || !mScroll) return;
    vec3 place = content->LocalPosition();
    // Goes back just along the axes that scroll; the other coordinate keeps what it has.
    if (mScroll->horizontal) place.x = startPos.x;
    if (mScroll->vertical) place.y = startPos.y;
    content->SetLocalPosition(place);
    Shift(*mChild[0].rect, Measure(*content, content.Get()).start - Of(0).start);
    Reposition();
}
void GridAndLoopAdapt::LocationToRealIndexOnTop(int realIndex) {
    // The items there are given new indices instead of being replaced: eight items with 40 on top
    // show 40 to 47. The index has to be set before the refresh, which reads it.
    topRealIndex = realIndex;
    RefreshChildData();
    ResetPosition();
}

// --- scrolling ------------------------------------------------------------------------------------------------------

void GridAndLoopAdapt::CheckWrapContent() {
    if (!content || !viewPort) return;
    // A callback may get here again. The inner pass then raises the number once more, and the
    // outer one gives up its remaining steps.
    int mine = ++fills_;
    FillWhatCameIntoRange();
    if (mine == fills_) Fill();
    if (mine == fills_) Cull();
}
/// What was out of range is hidden and was never filled for this index. Those that are shown stay where they are.
void GridAndLoopAdapt::FillWhatCameIntoRange() {
    auto hidden = [this](size_t i) { return mChild[i].rect && mChild[i].rect->LocalScale() == vec3(0); };
    size_t shown = 0;
    while (shown < mChild.size() && hidden(shown)) ++shown;
    // The first item already shown is the fixed point. Its start is kept, because filling those in
    // front of it pushes it away.
    const float start = shown < mChild.size() ? Of(shown).start : 0;
    const int mine = fills_;
    bool came = false;
    for (size_t i = 0; i < mChild.size(); ++i) {
        if (!InRange(topRealIndex + int(i)) || !hidden(i)) continue;
        came = true;
        Update(i);
        if (mine != fills_) return;
    }
    if (!came) return;
    // Nothing was shown before, so there is no place to keep and the list starts at its beginning.
    if (shown == mChild.size()) return ResetPosition();
    // This first pass shows how far the fixed item is pushed. If it was at 300 and lands at 500,
    // the front item moves by -200, and the second pass brings the others after it.
    Reposition();
    if (shown == 0 || !mChild[0].rect) return;
    Shift(*mChild[0].rect, start - Of(shown).start);
    Reposition();
}

/// In a column a hidden item, which has no size, counts as the least one.
float GridAndLoopAdapt::HiddenSize(const Item& item) const {
    return startCorner == StartCorner::Top && item.rect && item.rect->LocalScale() == vec3(0) ? float(minSize) : 0;
}
/// Items go further away than they come, so that one that just came stays.
bool GridAndLoopAdapt::EndIsFar(float viewEnd) const {
    // Fill adds while the last end is less than cullOffset + 0.1 beyond the view. With an offset
    // of 100 and a spacing of 10, a new item so starts below 110.1, and it leaves beyond 110.2.
    // Without that margin it could be added and removed in turn without end. The size check keeps
    // one item as an anchor.
    return mChild.size() > 1 &&
           Of(mChild.size() - 1).start + HiddenSize(mChild.back()) - viewEnd > cullOffset + spacing + 0.2f;
}
bool GridAndLoopAdapt::FrontIsFar(float viewStart) const {
    return mChild.size() > 1 && viewStart + HiddenSize(mChild.front()) - Of(0).end > cullOffset + spacing + 0.2f;
}

void GridAndLoopAdapt::Fill() {
    vec3 scale = GetTransform().WorldScale();
    // At a scale of 0 in any direction the measures would say nothing about the gaps, and without
    // an item there is nothing to grow from.
    if ((!isLoopMode && minIndex == maxIndex) || scale.x * scale.y * scale.z == 0 || mChild.empty()) return;
    Span view = Measure(*viewPort, content.Get());
    float near = cullOffset + 0.1f;
    int mine = fills_;
    // The last item always stays: both ends grow from what is there. After a jump, what falls behind on the other side
    // leaves at once, so that the way there needs no more items than the view does.
    while (!mChild.empty()) {
        if (Of(mChild.size() - 1).end + HiddenSize(mChild.back()) - view.end < near) {
            // maxIndex is one beyond the last index. With 5 on top and four items the next would
            // be 9, which is added if maxIndex is at least 10.
            if (topRealIndex + int(mChild.size()) >= maxIndex || !AddAtEnd() || mine != fills_) break;
            while (FrontIsFar(view.start)) Remove(0);
        } else {
            if ((!isLoopMode && topRealIndex + int(mChild.size()) - 1 <= minIndex) || !EndIsFar(view.end)) break;
            Remove(mChild.size() - 1);
        }
        // Remove may call onChildExitViewPort, whose handler can rebuild the list too.
        if (mine != fills_) return;
    }
    while (!mChild.empty()) {
        if (view.start + HiddenSize(mChild.front()) - Of(0).start < near) {
            if (topRealIndex <= minIndex || !AddAtFront() || mine != fills_) break;
            while (EndIsFar(view.end)) Remove(mChild.size() - 1);
        } else {
            if ((!isLoopMode && topRealIndex >= maxIndex - 1) || !FrontIsFar(view.start)) break;
            Remove(0);
        }
        if (mine != fills_) return;
    }
    // Left out if a callback has cleared or refilled the list meanwhile.
    if (mine == fills_) onRefreshComplete();
}

void GridAndLoopAdapt::Cull() {
    vec2 viewMin, viewMax;
    ScrollRestrictor::GetLocalRectMinMax(viewMin, viewMax, *viewPort, content.Get());
    int mine = fills_;
    for (size_t i = 0; i < mChild.size() && mine == fills_; ++i) {
        Ref<RectTransform> rect = mChild[i].rect;
        if (!rect) continue;
        int index = topRealIndex + int(i);
        // Set before measuring, since an item still scaled to 0 would have no extent to compare.
        rect->SetLocalScale(vec3(InRange(index) ? 1 : 0));
        vec2 min, max;
        ScrollRestrictor::GetLocalRectMinMax(min, max, *rect, content.Get());
        // Compares both axes, and touching counts as in view: an item from 0 to 100 is seen by a
        // view that begins at 100.
        bool inView = min.x <= viewMax.x && max.x >= viewMin.x && min.y <= viewMax.y && max.y >= viewMin.y;
        if (inView == mChild[i].inView) continue;
        // Stored before the callback, so a pass that the handler starts doesn't report the same
        // change again.
        mChild[i].inView = inView;
        (inView ? onChildEnterViewPort : onChildExitViewPort)(&rect->Owner(), index);
    }
}

// --- ends -----------------------------------------------------------------------------------------------------------

void GridAndLoopAdapt::SetContentToCurTrail() {
    if (!restrictor) return;
    // The end of the list lies opposite the corner it starts from, so a list from the top goes to
    // the bottom.
    if (startCorner == StartCorner::Top)
        restrictor->SetBottom();
    else if (startCorner == StartCorner::Left)
        restrictor->SetRight();
    else if (startCorner == StartCorner::Right)
        restrictor->SetLeft();
    else
        restrictor->SetTop();
}
void GridAndLoopAdapt::SetContentToCurTop() {
    if (!restrictor) return;
    if (startCorner == StartCorner::Top)
        restrictor->SetTop();
    else if (startCorner == StartCorner::Left)
        restrictor->SetLeft();
    else if (startCorner == StartCorner::Right)
        restrictor->SetRight();
    else
        restrictor->SetBottom();
}
bool GridAndLoopAdapt::CheckScrollInTop() const {
    // Relies on the inView marks of the last Cull, so it tells the state as of that pass.
    auto first = std::find_if(mChild.begin(), mChild.end(), [](const Item& item) { return item.inView; });
    if (isLoopMode || maxIndex <= minIndex || first == mChild.end() || !first->rect) return false;
    int index = topRealIndex + int(first - mChild.begin());
    if (index != minIndex) return index < minIndex;
    // Both are measured in the owner's rectangle to be comparable. The small tolerance absorbs
    // rounding: an item that starts 20 before the view gives -20, so the list isn't at its top.
    return Measure(*first->rect, Owner().Rectangle()).start - Measure(*viewPort, Owner().Rectangle()).start > -0.001f;
}
bool GridAndLoopAdapt::CheckScrollInTrail() const {
    auto last = std::find_if(mChild.rbegin(), mChild.rend(), [](const Item& item) { return item.inView; });
    if (isLoopMode || maxIndex <= minIndex || last == mChild.rend() || !last->rect) return false;
    // Turns the reverse position into an index: with 5 on top and the third item the last one
    // seen, 5 + 3 - 1 is 7. The list is at its end if maxIndex is 8 and that item ends within the
    // view.
    int index = topRealIndex + int(mChild.rend() - last) - 1;
    if (index + 1 != maxIndex) return index + 1 > maxIndex;
    return Measure(*viewPort, Owner().Rectangle()).end - Measure(*last->rect, Owner().Rectangle()).end > -0.001f;
}

DESCRIBE(GridAndLoopAdapt::StartCorner) {
    type.Value("Top", GridAndLoopAdapt::StartCorner::Top);
    type.Value("Left", GridAndLoopAdapt::StartCorner::Left);
    type.Value("Bottom", GridAndLoopAdapt::StartCorner::Bottom);
    type.Value("Right", GridAndLoopAdapt::StartCorner::Right);
}
DESCRIBE(GridAndLoopAdapt) {
    type.Base<engine::Component>();
    type.Summary("A list of unequal items that keeps only those around what is seen.");
    type.States<&GridAndLoopAdapt::customNewChildItem, &GridAndLoopAdapt::onDestroyChildItem,
                &GridAndLoopAdapt::onUpdateItem, &GridAndLoopAdapt::onChildEnterViewPort,
                &GridAndLoopAdapt::onChildExitViewPort, &GridAndLoopAdapt::onRefreshComplete>();
    type.Fields<&GridAndLoopAdapt::startCorner, &GridAndLoopAdapt::isLoopMode, &GridAndLoopAdapt::minIndex,
                &GridAndLoopAdapt::maxIndex, &GridAndLoopAdapt::spacing, &GridAndLoopAdapt::cullOffset,
                &GridAndLoopAdapt::minSize, &GridAndLoopAdapt::itemSeed>();
    type.Property<&GridAndLoopAdapt::ChildCount>("childCount");
    type.Methods<&GridAndLoopAdapt::SetItemSeed, &GridAndLoopAdapt::InitChildItems, &GridAndLoopAdapt::ClearChild,
                 &GridAndLoopAdapt::CheckWrapContent, &GridAndLoopAdapt::SetWrapLimit,
                 &GridAndLoopAdapt::ResetTopRealIndex, &GridAndLoopAdapt::LocationToRealIndexOnTop,
                 &GridAndLoopAdapt::RefreshChildData, &GridAndLoopAdapt::Reposition, &GridAndLoopAdapt::ResetPosition,
                 &GridAndLoopAdapt::SetContentToCurTrail, &GridAndLoopAdapt::SetContentToCurTop,
                 &GridAndLoopAdapt::CheckScrollInTop, &GridAndLoopAdapt::CheckScrollInTrail>();
}

GROWS(GridAndLoopAdapt::mChild);
GROWS(GridAndLoopAdapt::hideItemList);
