#include "ui/controls/grid_list.h"

#include <algorithm>
#include <cmath>

#include "engine/script/describe.h"

using engine::RectTransform;
using engine::Ref;
using engine::vec2;
using engine::vec3;

/// Whole cells up to a distance; what fits no number counts as the last one that does.
static int CellsUpTo(float distance) {
    float cells = std::ceil(distance);
    return cells > -1e9f ? int(std::min(cells, 1e9f)) : cells <= -1e9f ? -1000000000 : 0;
}

void GridAndLoop::WhenCreated() {
    Initialize();
    InitChildItems();
    if (!mChild.empty()) RePosition();
}

void GridAndLoop::Initialize() {
    if (ConstraintCount <= 0) ConstraintCount = 1;
    if (minIndex > maxIndex) minIndex = maxIndex;
    if (!mScroll) mScroll = Owner().GetComponentAbove<engine::ScrollView>();
    RectTransform* rect = Owner().Rectangle();
    if (!rect || !mScroll) return;
    mHorizontal = mScroll->horizontal;
    if (startConner >= StartConner::UpLeft && startConner <= StartConner::LowRight) {
        bool right = startConner == StartConner::UpRight || startConner == StartConner::LowRight;
        bool up = startConner == StartConner::UpLeft || startConner == StartConner::UpRight;
        rect->SetPivot({right ? 1 : 0, up ? 1 : 0});
        mDirect = {right ? -1 : 1, up ? -1 : 1};
    }
    Ref<GridAndLoop> self = this;
    mScroll->onValueChanged.Add([self](vec2) { if (self) self->Wrap(); });
    startPos = vec2(rect->LocalPosition());
}

void GridAndLoop::InitChildItems() {
    mChild.clear();
    for (engine::SceneObject* child : Owner().Children())
        if (child->Rectangle()) mChild.push_back(child->Rectangle());
    GridAndLoop::RePosition();
}

void GridAndLoop::Tell(int place, int index) {
    if (mChild[size_t(place)]) onInitializeItem(&mChild[size_t(place)]->Owner(), place, index);
}

// --- layout ---------------------------------------------------------------------------------------------------------

void GridAndLoop::RePosition() {
    RectTransform* rect = Owner().Rectangle();
    if (!rect) return;
    int count = int(mChild.size()), inLine = std::max(1, ConstraintCount), lines = (count + inLine - 1) / inLine;
    if (arrangeType == ArrangeType::Horizontal) extents = float(cell_y) * float(lines) * 0.5f;
    if (arrangeType == ArrangeType::Vertical) extents = float(cell_x) * float(lines) * 0.5f;
    rect->SetSizeDelta(vec2(0));
    bool corner = startConner >= StartConner::UpLeft && startConner <= StartConner::LowRight;
    for (int i = 0; i < count && i < int(mChild.size()); ++i) {
        Ref<RectTransform> child = mChild[size_t(i)];
        if (!child) continue;
        if (corner) child->SetAnchorMin(rect->Pivot()), child->SetAnchorMax(rect->Pivot());
        int column = 0, row = 0;
        if (arrangeType == ArrangeType::Horizontal) column = i % inLine, row = i / inLine;
        if (arrangeType == ArrangeType::Vertical) column = i / inLine, row = i % inLine;
        vec2 pivot = child->Pivot();
        child->SetLocalPosition({mDirect.x * (float(column) + pivot.x) * float(cell_x), mDirect.y * (float(row) + pivot.y) * float(cell_y), 0});
        child->SetLocalScale(vec3(InRange(i) ? 1 : 0));
        if (!InRange(i)) continue;
        SizeFor(*child);
        Tell(i, i);
    }
}
void GridAndLoop::ResetPosition() {
    Place().SetLocalPosition(vec3(startPos, 0));
    RePosition();
}

void GridAndLoop::SizeFor(const RectTransform& item) {
    RectTransform& rect = *Owner().Rectangle();
    vec2 cell{float(cell_x), float(cell_y)}, reach = vec2(item.LocalPosition()) * mDirect;
    if (arrangeType == ArrangeType::Vertical) {
        if (reach.x >= 0) rect.SetSizeDelta({reach.x + item.Pivot().x * cell.x, cell.y * float(ConstraintCount)});
    } else if (reach.y >= 0) {
        rect.SetSizeDelta({cell.x * float(ConstraintCount), reach.y + item.Pivot().y * cell.y});
    }
}
void GridAndLoop::SizeForAll() {
    vec2 cell{float(cell_x), float(cell_y)};
    bool columns = arrangeType == ArrangeType::Vertical;
    if (RectTransform* rect = Owner().Rectangle())
        rect->SetSizeDelta({cell.x * float(columns ? maxIndex : ConstraintCount), cell.y * float(columns ? ConstraintCount : maxIndex)});
}

int GridAndLoop::getRealIndex(vec3 place) const {
    int64_t column = CellsUpTo(place.x * mDirect.x / float(cell_x)), row = CellsUpTo(place.y * mDirect.y / float(cell_y));
    int64_t inLine = std::max(1, ConstraintCount);
    int64_t index = arrangeType == ArrangeType::Horizontal ? inLine * (row - 1) + column - 1 : inLine * (column - 1) + row - 1;
    return int(std::clamp<int64_t>(index, INT32_MIN, INT32_MAX));
}

// --- scrolling ------------------------------------------------------------------------------------------------------

void GridAndLoop::Wrap() {
    RectTransform* rect = Owner().Rectangle();
    RectTransform* view = mScroll ? mScroll->Owner().Rectangle() : nullptr;
    if (!rect || !view) return;
    vec3 corners[4];
    view->WorldCorners(corners);
    int axis = Axis();
    float low = rect->PointToLocal(corners[0])[axis], high = rect->PointToLocal(corners[2])[axis], middle = (low + high) / 2;
    float cell = float(axis == 0 ? cell_x : cell_y);
    for (int i = 0, count = int(mChild.size()); i < count && i < int(mChild.size()); ++i) {
        Ref<RectTransform> child = mChild[size_t(i)];
        if (!child) continue;
        vec3 place = child->LocalPosition();
        float way = place[axis] - middle;
        if (std::abs(way) > extents) {
            float move = way < 0 ? 2 * extents : -2 * extents;
            vec3 candidate = place;
            candidate[axis] += move;
            int index = getRealIndex(candidate);
            if (InRange(index)) {
                child->SetLocalPosition(candidate);
                if (move * mDirect[axis] > 0) SizeFor(*child);
                Tell(i, index);
                if (!child) continue;
            }
        }
        place = child->LocalPosition();
        if (!InRange(getRealIndex(place))) child->SetLocalScale(vec3(0));
        else if (cullContent) child->SetLocalScale(vec3(place[axis] > low - cell && place[axis] < high + cell ? 1 : 0));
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
    SizeForAll();
}

vec3 GridAndLoop::getRealShouldPos(int realIndex) const {
    if (mChild.empty() || !mChild.front()) return vec3(0);
    vec3 place = mChild.front()->LocalPosition();
    int lines = (realIndex - getRealIndex(place)) / std::max(1, ConstraintCount), axis = Axis();
    place[axis] += mDirect[axis] * float(lines) * float(axis == 0 ? cell_x : cell_y);
    return place;
}
void GridAndLoop::WrapChildPosWithRealIndex(int realIndex) {
    if (mChild.empty()) return;
    int count = int(mChild.size()), axis = Axis();
    const Ref<RectTransform>& shown = mChild[size_t((realIndex % count + count) % count)];
    if (!shown) return;
    // Along the scroll axis only: the item that will show the index may sit in any column.
    float move = getRealShouldPos(realIndex)[axis] - shown->LocalPosition()[axis];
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

DESCRIBE(GridAndLoop::ArrangeType) {
    type.Value("Horizontal", GridAndLoop::ArrangeType::Horizontal);
    type.Value("Vertical", GridAndLoop::ArrangeType::Vertical);
}
DESCRIBE(GridAndLoop::StartConner) {
    type.Value("UpLeft", GridAndLoop::StartConner::UpLeft);
    type.Value("UpRight", GridAndLoop::StartConner::UpRight);
    type.Value("LowLeft", GridAndLoop::StartConner::LowLeft);
    type.Value("LowRight", GridAndLoop::StartConner::LowRight);
}
DESCRIBE(GridAndLoop) {
    type.Base<engine::Component>();
    type.Summary("A grid of a few items that presents a list of any length.");
    type.State<&GridAndLoop::onInitializeItem>("onInitializeItem");
    type.Field<&GridAndLoop::mScroll>("mScroll");
    type.Field<&GridAndLoop::cell_x>("cell_x");
    type.Field<&GridAndLoop::cell_y>("cell_y");
    type.Field<&GridAndLoop::cullContent>("cullContent");
    type.Field<&GridAndLoop::minIndex>("minIndex");
    type.Field<&GridAndLoop::maxIndex>("maxIndex");
    type.Field<&GridAndLoop::arrangeType>("arrangeType");
    type.Field<&GridAndLoop::startConner>("startConner");
    type.Field<&GridAndLoop::isLoopMode>("isLoopMode");
    type.Field<&GridAndLoop::ConstraintCount>("ConstraintCount");
    type.Method<&GridAndLoop::InitChildItems>("InitChildItems");
    type.Method<&GridAndLoop::ClearChild>("ClearChild");
    type.Method<&GridAndLoop::RePosition>("RePosition");
    type.Method<&GridAndLoop::ResetPosition>("ResetPosition");
    type.Method<&GridAndLoop::SetMinMaxIndex>("SetMinMaxIndex");
    type.Method<&GridAndLoop::RefreshChildData>("RefreshChildData");
    type.Method<&GridAndLoop::getRealShouldPos>("getRealShouldPos");
    type.Method<&GridAndLoop::getIndexWithRealIndex>("getIndexWithRealIndex");
    type.Method<&GridAndLoop::WrapChildPosWithRealIndex>("WrapChildPosWithRealIndex");
}
