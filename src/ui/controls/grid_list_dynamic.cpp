/*
 * Fills a recycling grid with items that it creates, or takes from a cache shared by such grids.
 * Layout and scrolling change the records in mChild, and Update copies a record to its item once
 * that item is loaded, so the grid can be laid out and scrolled before its items exist. Enabling
 * sets up the geometry, creates the records and starts the routine MakeItems; disabling hands the
 * items to the cache or destroys them. Script callbacks can change mChild, so its size is tested
 * again after they run.
 */
#include "ui/controls/grid_list_dynamic.h"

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

/// Records, with their items, of grids that are closed.
static std::vector<GridAndLoopDynamic::LoopItem>& CachedItems() {
    // One list for the whole program, created at the first call. A grid can thus take over items
    // that another one left, if they came from the same source.
    static std::vector<GridAndLoopDynamic::LoopItem> items;
    return items;
}

void GridAndLoopDynamic::WhenEnabled() {
    // First, because the layout in InitChildItems needs the corner pivot, the directions and a
    // ConstraintCount of at least 1.
    Initialize();
    InitChildItems();
}
void GridAndLoopDynamic::WhenDisabled() {
    ClearChild();
    if (making_) making_->Stop();
    making_ = nullptr;
    onInitializeItem = nullptr;
}
void GridAndLoopDynamic::WhenDestroyed() {
    // If the grid was disabled before, this finds no records and no routine left.
    WhenDisabled();
}

GridAndLoopDynamic::LoopItem GridAndLoopDynamic::TakeRecord() {
    auto& cache = CachedItems();
    // Items can be destroyed while they wait in the cache; their records go before the search.
    std::erase_if(cache, [](auto& record) { return !record.transform; });
    auto found = std::find_if(cache.begin(), cache.end(), [this](auto& record) {
        // An item fits if it was made by the same callback or, without a callback, copied from the
        // same template. Otherwise a grid could receive rows of another kind.
        return customNewChildItem ? record.madeBy == customNewChildItem
                                  : !record.madeBy && record.madeFrom == firstLoopItem;
    });
    LoopItem record;
    if (found == cache.end()) return record;
    // Only the item, its pivot and its origin are taken over. The rest keeps its defaults;
    // isLoaded stays false, so Update leaves the item alone until MakeItems reaches its slot.
    record.transform = found->transform, record.recTransform = found->recTransform, record.pivot = found->pivot;
    record.madeFrom = found->madeFrom, record.madeBy = found->madeBy;
    cache.erase(found);
    if (record.transform->Parent() != &Owner()) record.transform->SetParent(&Owner(), false);
    return record;
}

void GridAndLoopDynamic::InitChildItems() {
    ClearChild();
    SceneObject* parent = Owner().Parent();
    float height = parent && parent->Rectangle() ? parent->Rectangle()->Size().y : 0;
    // Lines that fill the parent's height, plus the spare ones. Height 450 with cell_y 100 and
    // overLine 1 gives 5 + 1 = 6 lines, or 18 records with 3 in a line.
    double lines = overLine + double(std::clamp(std::ceil(height / Cell(1)), 0.0f, 10000.0f));
    // More than a screen can show is a slip in the numbers, and would fill the memory.
    int count = int(std::clamp(std::max(1, ConstraintCount) * lines, 0.0, 100000.0));
    for (int i = 0; i < count; ++i) mChild.push_back(TakeRecord());
    if (firstLoopItem) firstLoopItem->GetTransform().SetLocalScale(vec3(0));
    // Places the records before the routine starts, so an item finds its position ready when it is
    // made.
    RePosition();
    // An older routine would go on filling the slots of the new list next to the new one.
    if (making_) making_->Stop();
    making_ = ActiveAndEnabled() && Owner().Active() ? StartRoutine(MakeItems()) : nullptr;
}
void GridAndLoopDynamic::ClearChild() {
    // The records are moved out first, so a destroyChildItem that calls back into the grid finds
    // an empty list and not one in the middle of a walk.
    auto records = std::exchange(mChild, {});
    for (auto& record : records) {
        if (!record.transform) continue;
        // Caching comes first, then the script's own way of destroying, then the engine's. A dying
        // grid caches nothing.
        if (isCacheItem && !Dying())
            CachedItems().push_back(std::move(record));
        else if (destroyChildItem)
            destroyChildItem(record.transform.Get());
        else
            engine::Destroy(record.transform.Get());
    }
}

// The callback takes precedence over the template. With neither, the slot stays empty.
SceneObject* GridAndLoopDynamic::MakeItem(int slot) {
    if (customNewChildItem) return customNewChildItem(slot);
    return firstLoopItem ? engine::Instantiate(*firstLoopItem, &Owner()) : nullptr;
}
engine::Routine GridAndLoopDynamic::MakeItems() {
    int inLine = std::max(1, ConstraintCount);
    for (int slot = 0; size_t(slot) < mChild.size(); ++slot) {
        if (slot % inLine == 0) co_await engine::NextFrame();  // a line a frame
        // The list may have been cleared or replaced during the frame of waiting. With 3 in a
        // line, the routine waits before slots 0, 3, 6 and so on.
        if (size_t(slot) >= mChild.size()) co_return;
        if (!mChild[size_t(slot)].transform) {
            Ref<SceneObject> object = MakeItem(slot);
            // The callback may have shortened the list, and an object without a rectangle cannot
            // be placed. Such a slot stays without an item while the loop goes on.
            if (size_t(slot) >= mChild.size() || !object || !object->Rectangle()) continue;
            LoopItem& record = mChild[size_t(slot)];
            record.transform = object, record.recTransform = object->Rectangle();
            // Remembers the origin that TakeRecord compares when the item is reused.
            record.madeBy = customNewChildItem;
            if (!customNewChildItem) record.madeFrom = firstLoopItem;
        }
        // Must precede Update, which otherwise stops before it touches the item. The index comes
        // from the record, since scrolling may have given the slot another one while it waited.
        mChild[size_t(slot)].isLoaded = true;
        mChild[size_t(slot)].wrapIndex = slot;
        Update(size_t(slot), mChild[size_t(slot)].realIndex);
    }
}

void GridAndLoopDynamic::Update(size_t slot, int realIndex) {
    LoopItem& record = mChild[slot];
    record.realIndex = realIndex;
    if (!record.isLoaded || !record.recTransform) return;
    RectTransform& rect = *record.recTransform;
    rect.SetAnchorMin(record.anchorMin), rect.SetAnchorMax(record.anchorMax);
    rect.SetPivot(record.pivot);
    rect.SetLocalPosition(record.localPosition);
    rect.SetLocalScale(record.localScale);
    // Last, so that the script sees the item in place. It may also change mChild, after which the
    // reference to the record must not be used.
    onInitializeItem(record.transform.Get(), record.wrapIndex, realIndex);
}

void GridAndLoopDynamic::RePosition() {
    RectTransform* rect = Owner().Rectangle();
    if (!rect) return;
    BeginLayout(int(mChild.size()));
    for (size_t i = 0; i < mChild.size(); ++i) {
        LoopItem& record = mChild[i];
        if (HasCorner()) record.anchorMin = record.anchorMax = rect->Pivot();
        record.localPosition = HomeOf(int(i), record.pivot);
        record.localScale = vec3(InRange(int(i)) ? 1 : 0);
        if (!InRange(int(i))) continue;
        SizeFor(record.localPosition, record.pivot);
        Update(i, int(i));
    }
}
void GridAndLoopDynamic::ResetPosition() {
    GetTransform().SetLocalPosition(vec3(startPos, 0));
    RePosition();
}

void GridAndLoopDynamic::Wrap() {
    View view;
    if (!ViewNow(view)) return;
    // Cells stay visible up to overLine cells beyond the view: 2 spare lines of 100 give a margin
    // of 200.
    float over = Cell(Axis()) * float(overLine);
    for (size_t i = 0; i < mChild.size(); ++i) {
        if (MoveToOtherEnd(mChild[i].localPosition, mChild[i].pivot, view)) {
            mChild[i].localScale = vec3(1);  // it may have been hidden where it came from
            Update(i, getRealIndex(mChild[i].localPosition));
            // The script called by Update may have shortened the list, and the lines below would
            // read past its end.
            if (i >= mChild.size()) return;
        }
        // The item follows when its record is applied again.
        float place = mChild[i].localPosition[Axis()];
        if (!InRange(getRealIndex(mChild[i].localPosition)))
            mChild[i].localScale = vec3(0);
        else if (cullContent)
            mChild[i].localScale = vec3(place > view.low - over && place < view.high + over ? 1 : 0);
    }
}
void GridAndLoopDynamic::RefreshChildData() {
    for (size_t i = 0; i < mChild.size(); ++i) {
        int index = getRealIndex(mChild[i].localPosition);
        mChild[i].localScale = vec3(InRange(index) ? 1 : 0);
        // Indices out of range go through Update as well, since that is what puts scale 0 on the
        // item. onInitializeItem therefore receives them too.
        Update(i, index);
    }
}
vec3 GridAndLoopDynamic::getRealShouldPos(int realIndex) const {
    return mChild.empty() ? vec3(0) : PlaceFor(realIndex, mChild.front().localPosition);
}

void GridAndLoopDynamic::WrapChildPosWithRealIndex(int luaRealIndex) {
    RectTransform* rect = Owner().Rectangle();
    if (mChild.empty() || !rect || !mScroll) return;
    // Otherwise the remaining scroll speed would carry the content away from the index.
    mScroll->StopMovement();
    int index = luaRealIndex - 1, count = int(mChild.size()), axis = Axis(), inLine = std::max(1, ConstraintCount);
    // PlaceFor drops remainders, so it needs the start of a line. With 3 in a line and the first
    // cell at 9, index 7 would give (7 - 9) / 3 = 0 lines, but its line start 6 gives the right
    // -1.
    int lineStart = index - (index % inLine + inLine) % inLine;  // the line that holds it, also on the way back
    float target = getRealShouldPos(lineStart)[axis],
          move = target - mChild[size_t((index % count + count) % count)].localPosition[axis];
    vec2 place = rect->AnchoredPosition();
    // Puts the target line at the start of the view. For line start 6 with 3 in a line, cells of
    // 100, pivot 0.5 and UpLeft, target is -250 and the content goes to -50 + 250 = 200, two lines
    // up.
    place[axis] = mDirect[axis] * Cell(axis) * 0.5f - target;
    rect->SetAnchoredPosition(place);
    for (auto& record : mChild) record.localPosition[axis] += move;
    // After the content has moved, because Wrap measures the view from its new position.
    // RefreshChildData then applies the shifted records to the items that Wrap left alone.
    Wrap();
    RefreshChildData();
    // As long as the cells reach: a shorter content would be pulled back from the index at once.
    const LoopItem* last = nullptr;
    // Finds the shown cell farthest in the direction of growth; the size is set from it alone.
    for (auto& record : mChild)
        if (InRange(record.realIndex) &&
            (!last || record.localPosition[axis] * mDirect[axis] > last->localPosition[axis] * mDirect[axis]))
            last = &record;
    if (last) SizeFor(last->localPosition, last->pivot);
}

DESCRIBE(GridAndLoopDynamic) {
    type.Base<RecyclingGrid>();
    type.Summary("The grid that makes its own items, one line a frame.");
    type.States<&GridAndLoopDynamic::onInitializeItem, &GridAndLoopDynamic::customNewChildItem,
                &GridAndLoopDynamic::destroyChildItem>();
    type.Fields<&GridAndLoopDynamic::overLine, &GridAndLoopDynamic::isCacheItem, &GridAndLoopDynamic::firstLoopItem>();
    type.Methods<&GridAndLoopDynamic::InitChildItems, &GridAndLoopDynamic::ClearChild, &GridAndLoopDynamic::RePosition,
                 &GridAndLoopDynamic::ResetPosition, &GridAndLoopDynamic::RefreshChildData,
                 &GridAndLoopDynamic::getRealShouldPos, &GridAndLoopDynamic::getIndexWithRealIndex,
                 &GridAndLoopDynamic::WrapChildPosWithRealIndex>();
}

GROWS(GridAndLoopDynamic::mChild);
