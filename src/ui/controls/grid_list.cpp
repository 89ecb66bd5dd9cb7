/*
 * Places a limited set of cells in lines and reuses them for a longer list while the scroll view
 * moves. A cell's local position is the source of truth: HomeOf turns a number into a position,
 * and getRealIndex turns a position back into the index to show. Each scroll event reaches Wrap,
 * which measures the view, lets MoveToOtherEnd shift far cells by whole grid lengths and tells the
 * scripts the new index. Initialize must run before any layout, since it sets the direction of
 * growth and the scroll axis that the other methods use.
 */
#include "ui/controls/grid_list.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::RectTransform;
using engine::Ref;
using engine::vec2;
using engine::vec3;

// --- geometry -------------------------------------------------------------------------------------------------------

void RecyclingGrid::Initialize() {
    if (ConstraintCount <= 0) ConstraintCount = 1;
    if (minIndex > maxIndex) minIndex = maxIndex;
    if (!mScroll) mScroll = Owner().GetComponentAbove<engine::ScrollView>();
    RectTransform* rect = Owner().Rectangle();
    if (!rect || !mScroll) return;
    // Axis() follows this flag, while extents is measured by arrangeType, so the two must agree:
    // rows (Horizontal) need a view that scrolls along y, columns (Vertical) one that scrolls
    // along x.
    mHorizontal = mScroll->horizontal;
    if (HasCorner()) {
        bool right = startConner == StartConner::UpRight || startConner == StartConner::LowRight;
        bool up = startConner == StartConner::UpLeft || startConner == StartConner::UpRight;
        // The pivot goes to the corner of index 0, so cell positions count from there. UpLeft
        // gives pivot (0, 1) and mDirect (1, -1): columns grow to the right, rows downwards.
        rect->SetPivot({right ? 1 : 0, up ? 1 : 0});
        mDirect = {right ? -1 : 1, up ? -1 : 1};
    }
    if (!onScroll_) {
        Ref<RecyclingGrid> self = this;
        onScroll_ = [self](vec2) {
            if (self) self->Wrap();
        };
    }
    // Initialize can run again, at each enabling for instance. Removing the same stored callback
    // first keeps one scroll from calling Wrap twice.
    mScroll->onValueChanged.Remove(onScroll_);
    mScroll->onValueChanged.Add(onScroll_);
    // ResetPosition returns the grid to this place.
    startPos = vec2(rect->LocalPosition());
}

void RecyclingGrid::BeginLayout(int cells) {
    // Rounds up to whole lines: 10 cells with 3 in a line take 4 lines. With cell_y 100 that is a
    // length of 400, so extents is 200.
    int inLine = std::max(1, ConstraintCount), lines = (cells + inLine - 1) / inLine;
    if (arrangeType == ArrangeType::Horizontal) extents = float(cell_y) * float(lines) * 0.5f;
    if (arrangeType == ArrangeType::Vertical) extents = float(cell_x) * float(lines) * 0.5f;
    if (RectTransform* rect = Owner().Rectangle()) rect->SetSizeDelta(vec2(0));
}
// Position of a cell in the untouched layout. With rows of 3, cells of 100, pivot 0.5 and UpLeft,
// number 4 is column 1, row 1 and lies at (150, -150).
vec3 RecyclingGrid::HomeOf(int number, vec2 pivot) const {
    int inLine = std::max(1, ConstraintCount), column = 0, row = 0;
    if (arrangeType == ArrangeType::Horizontal) column = number % inLine, row = number / inLine;
    if (arrangeType == ArrangeType::Vertical) column = number / inLine, row = number % inLine;
    return {mDirect.x * (float(column) + pivot.x) * Cell(0), mDirect.y * (float(row) + pivot.y) * Cell(1), 0};
}

void RecyclingGrid::SizeFor(vec3 place, vec2 pivot) {
    RectTransform* rect = Owner().Rectangle();
    // Multiplying by mDirect makes the distance from the corner positive in the direction of
    // growth. For (150, -150) above, the reach is 150 each way, and the size becomes 300 wide (3
    // cells) and 150 + 50 = 200 high. A negative reach leaves the size alone.
    vec2 reach = vec2(place) * mDirect;
    if (!rect) return;
    if (arrangeType == ArrangeType::Vertical) {
        if (reach.x >= 0) rect->SetSizeDelta({reach.x + pivot.x * Cell(0), Cell(1) * float(ConstraintCount)});
    } else if (reach.y >= 0) {
        rect->SetSizeDelta({Cell(0) * float(ConstraintCount), reach.y + pivot.y * Cell(1)});
    }
}

/// Whole cells up to a distance; what fits no number counts as the last one that does.
static int CellsUpTo(float distance) {
    float cells = std::ceil(distance);
    // Converting a float that does not fit an int is undefined, and a cell size of 0 gives
    // infinity or NaN. Infinities end at plus or minus 1e9; NaN fails both comparisons and gives
    // 0.
    return cells > -1e9f ? int(std::min(cells, 1e9f)) : cells <= -1e9f ? -1000000000 : 0;
}
// Inverse of HomeOf. Place (150, -150) with cells of 100 and 3 in a line gives column 2 and row 2,
// counted from 1, hence 3 * 1 + 2 - 1 = 4. Because of the rounding up, a place exactly on a cell's
// near edge counts as the cell before it, so pivots must lie inside.
int RecyclingGrid::getRealIndex(vec3 place) const {
    int64_t column = CellsUpTo(place.x * mDirect.x / Cell(0)), row = CellsUpTo(place.y * mDirect.y / Cell(1));
    int64_t inLine = std::max(1, ConstraintCount);
    // In 64 bits, since up to 1e9 lines times the cells in a line can exceed an int.
    int64_t index =
        arrangeType == ArrangeType::Horizontal ? inLine * (row - 1) + column - 1 : inLine * (column - 1) + row - 1;
    return int(std::clamp<int64_t>(index, INT32_MIN, INT32_MAX));
}
vec3 RecyclingGrid::PlaceFor(int realIndex, vec3 first) const {
    // The division drops the remainder, so the cell keeps its place within the line. If first
    // shows 0 and there are 3 in a line, index 7 lies 2 lines on.
    int64_t lines = (int64_t(realIndex) - getRealIndex(first)) / std::max(1, ConstraintCount);
    first[Axis()] += mDirect[Axis()] * float(lines) * Cell(Axis());
    return first;
}

bool RecyclingGrid::ViewNow(View& view) const {
    RectTransform* rect = Owner().Rectangle();
    RectTransform* window = mScroll ? mScroll->Owner().Rectangle() : nullptr;
    if (!rect || !window) return false;
    vec3 corners[4];
    window->WorldCorners(corners);
    // The window's corners are brought into the grid's space so that they compare directly with
    // the local positions of cells.
    view.low = rect->PointToLocal(corners[0])[Axis()], view.high = rect->PointToLocal(corners[2])[Axis()];
    view.middle = (view.low + view.high) / 2;
    return true;
}
// A cell may lie at most extents from the middle of the view; beyond that it jumps by the full
// grid length, 2 * extents, towards the view. With extents 200, a cell at -250 from the middle
// lands at +150. The order of cells within a line is kept because the jump runs along the scroll
// axis.
bool RecyclingGrid::MoveToOtherEnd(vec3& place, vec2 pivot, const View& view) {
    const int axis = Axis();
    const float way = place[axis] - view.middle, length = way < 0 ? 2 * extents : -2 * extents;
    if (!(extents > 0 && std::abs(way) > extents)) return false;
    auto after = [&](float times) {
        vec3 there = place;
        there[axis] += length * times;
        return there;
    };
    // The view may have leapt by many lengths.
    float times = std::ceil((std::abs(way) - extents) / (2 * extents));
    if (const int there = getRealIndex(after(times)); !InRange(there)) {  // near the list's end: as far as it goes
        const int64_t here = getRealIndex(place), step = getRealIndex(after(1)) - here;
        const int64_t end = there < minIndex ? minIndex : int64_t(maxIndex) - 1;
        // step is how many indices one jump passes. With 12 cells, maxIndex 100 and a cell at
        // index 5, at most (99 - 5) / 12 = 7 jumps fit, which ends at index 89. If not even one
        // fits, the cell stays where it is.
        const float most = step == 0 ? 0 : float((end - here) / step);
        if (most < 1 || most > times || !InRange(getRealIndex(after(most)))) return false;
        times = most;
    }
    place = after(times);
    // Only a jump in the direction of growth resizes the content; a jump back keeps the length
    // already reached.
    if (length * mDirect[axis] > 0) SizeFor(place, pivot);
    return true;
}

// --- items of the scripts -------------------------------------------------------------------------------------------

void GridAndLoop::WhenCreated() {
    Initialize();
    InitChildItems();
    // InitChildItems has laid the items out with this class's own RePosition. This call is
    // virtual, so the layout of a derived class takes effect here.
    if (!mChild.empty()) RePosition();
}
void GridAndLoop::InitChildItems() {
    mChild.clear();
    // Children without a rectangle are left out, so the place told to scripts counts in mChild and
    // can differ from the child's number under the owner.
    for (engine::SceneObject* child : Owner().Children())
        if (child->Rectangle()) mChild.push_back(child->Rectangle());
    GridAndLoop::RePosition();
}
void GridAndLoop::Tell(int place, int index) {
    if (mChild[size_t(place)]) onInitializeItem(&mChild[size_t(place)]->Owner(), place, index);
}

void GridAndLoop::RePosition() {
    RectTransform* rect = Owner().Rectangle();
    if (!rect) return;
    int count = int(mChild.size());
    BeginLayout(count);
    // Tell runs script code, which may clear or rebuild mChild. The size is therefore tested again
    // each round, and the child is held by a copy of its Ref, not by a reference into the vector.
    for (int i = 0; i < count && i < int(mChild.size()); ++i) {
        Ref<RectTransform> child = mChild[size_t(i)];
        if (!child) continue;
        // Anchored to the corner where the list starts, cells keep their distance from it when
        // SizeFor changes the size of the grid.
        if (HasCorner()) child->SetAnchorMin(rect->Pivot()), child->SetAnchorMax(rect->Pivot());
        child->SetLocalPosition(HomeOf(i, child->Pivot()));
        child->SetLocalScale(vec3(InRange(i) ? 1 : 0));
        if (!InRange(i)) continue;
        // Numbers rise through the loop, so the last item in range decides the final size.
        SizeFor(child->LocalPosition(), child->Pivot());
        Tell(i, i);
    }
}
void GridAndLoop::ResetPosition() {
    GetTransform().SetLocalPosition(vec3(startPos, 0));
    RePosition();
}

void GridAndLoop::Wrap() {
    View view;
    if (!ViewNow(view)) return;
    float cell = Cell(Axis());
    for (int i = 0, count = int(mChild.size()); i < count && i < int(mChild.size()); ++i) {
        Ref<RectTransform> child = mChild[size_t(i)];
        if (!child) continue;
        vec3 place = child->LocalPosition();
        if (MoveToOtherEnd(place, child->Pivot(), view)) {
            child->SetLocalPosition(place);
            Tell(i, getRealIndex(place));
            // The script may have destroyed the item or moved it, so both are looked up again
            // before the culling below.
            if (!child) continue;
            place = child->LocalPosition();
        }
        if (!InRange(getRealIndex(place)))
            child->SetLocalScale(vec3(0));
        else if (cullContent)
            child->SetLocalScale(vec3(place[Axis()] > view.low - cell && place[Axis()] < view.high + cell ? 1 : 0));
    }
}

void GridAndLoop::RefreshChildData() {
    for (int i = 0, count = int(mChild.size()); i < count && i < int(mChild.size()); ++i) {
        Ref<RectTransform> child = mChild[size_t(i)];
        if (!child) continue;
        int index = getRealIndex(child->LocalPosition());
        child->SetLocalScale(vec3(InRange(index) ? 1 : 0));
        if (InRange(index)) Tell(i, index);
    }
    bool columns = arrangeType == ArrangeType::Vertical;
    if (RectTransform* rect = Owner().Rectangle())
        rect->SetSizeDelta({Cell(0) * float(columns ? maxIndex : ConstraintCount),
                            Cell(1) * float(columns ? ConstraintCount : maxIndex)});
}

vec3 GridAndLoop::getRealShouldPos(int realIndex) const {
    return mChild.empty() || !mChild.front() ? vec3(0) : PlaceFor(realIndex, mChild.front()->LocalPosition());
}
void GridAndLoop::WrapChildPosWithRealIndex(int realIndex) {
    if (mChild.empty()) return;
    int count = int(mChild.size()), axis = Axis();
    // The second modulo keeps the slot valid for negative indices, which loop mode allows: -1 with
    // 12 items gives slot 11.
    const Ref<RectTransform>& shown = mChild[size_t((realIndex % count + count) % count)];
    if (!shown) return;
    // Along the scroll axis only: the item that will show the index may sit in any column.
    float move = getRealShouldPos(realIndex)[axis] - shown->LocalPosition()[axis];
    // The same shift for the whole set keeps the spacing. Wrap then brings back items that ended
    // too far from the view, and RefreshChildData tells the new index also to those that Wrap did
    // not move.
    for (auto& child : mChild) {
        if (!child) continue;
        vec3 place = child->LocalPosition();
        place[axis] += move;
        child->SetLocalPosition(place);
    }
    Wrap();
    RefreshChildData();
}

// --- for scripts and files ------------------------------------------------------------------------------------------

DESCRIBE(RecyclingGrid::ArrangeType) {
    // Registered under GridAndLoop although the enum belongs to the base class; scripts and files
    // use this name.
    type.Name("GridAndLoop.ArrangeType");
    type.Value("Horizontal", RecyclingGrid::ArrangeType::Horizontal);
    type.Value("Vertical", RecyclingGrid::ArrangeType::Vertical);
}
DESCRIBE(RecyclingGrid::StartConner) {
    type.Name("GridAndLoop.StartConner");
    type.Value("UpLeft", RecyclingGrid::StartConner::UpLeft);
    type.Value("UpRight", RecyclingGrid::StartConner::UpRight);
    type.Value("LowLeft", RecyclingGrid::StartConner::LowLeft);
    type.Value("LowRight", RecyclingGrid::StartConner::LowRight);
}
DESCRIBE(RecyclingGrid) {
    type.Base<engine::Component>();
    type.Summary("A grid of a few cells that presents a list of any length.");
    type.Fields<&RecyclingGrid::mScroll, &RecyclingGrid::cell_x, &RecyclingGrid::cell_y, &RecyclingGrid::cullContent,
                &RecyclingGrid::minIndex, &RecyclingGrid::maxIndex, &RecyclingGrid::arrangeType,
                &RecyclingGrid::startConner, &RecyclingGrid::isLoopMode, &RecyclingGrid::ConstraintCount>();
    type.Methods<&RecyclingGrid::SetMinMaxIndex>();
}
DESCRIBE(GridAndLoop) {
    type.Base<RecyclingGrid>();
    type.Summary("The grid whose items the scripts make.");
    type.States<&GridAndLoop::onInitializeItem>();
    type.Methods<&GridAndLoop::InitChildItems, &GridAndLoop::ClearChild, &GridAndLoop::RePosition,
                 &GridAndLoop::ResetPosition, &GridAndLoop::RefreshChildData, &GridAndLoop::getRealShouldPos,
                 &GridAndLoop::getIndexWithRealIndex, &GridAndLoop::WrapChildPosWithRealIndex>();
}

GROWS(GridAndLoop::mChild);
