#pragma once
#include <vector>

#include "engine/ui/scroll_view.h"

/// A few dozen cells that present a list of any length on the content of a scroll view: as the view moves, cells that
/// drifted out at one end go to the other and show another index. This is their common geometry. Cells are placed by
/// their pivots, which lie inside them.
class RecyclingGrid : public engine::Component {
public:
    enum class ArrangeType {
        Horizontal,  // lines are rows; the list grows along y
        Vertical     // lines are columns; it grows along x
    };
    enum class StartConner { UpLeft, UpRight, LowLeft, LowRight };  // where index 0 sits

    engine::Ref<engine::ScrollView> mScroll;  // none: the nearest one above
    int cell_x = 100, cell_y = 100;
    bool cullContent = true;         // hides cells that lie far outside the view, too
    int minIndex = 0, maxIndex = 0;  // minIndex <= index < maxIndex is shown
    ArrangeType arrangeType = ArrangeType::Horizontal;
    StartConner startConner = StartConner::UpLeft;
    bool isLoopMode = false;  // every index is shown
    int ConstraintCount = 0;  // cells in a line

    void SetMinMaxIndex(int min, int max) { minIndex = min, maxIndex = max; }
    int getRealIndex(engine::vec3 localPosition) const;

protected:
    struct View {
        float low, high, middle;  // along the scroll axis, in the grid's space
    };
    /// Takes the scroll view and listens to it, and gives the grid the pivot of its corner.
    void Initialize();
    virtual void Wrap() = 0;
    bool ViewNow(View& view) const;
    bool InRange(int index) const { return isLoopMode || (minIndex <= index && index < maxIndex); }
    int Axis() const { return mHorizontal ? 0 : 1; }
    float Cell(int axis) const { return float(axis == 0 ? cell_x : cell_y); }
    bool HasCorner() const { return startConner >= StartConner::UpLeft && startConner <= StartConner::LowRight; }
    /// Empties the grid's rectangle and measures what so many cells take.
    void BeginLayout(int cells);
    engine::vec3 HomeOf(int number, engine::vec2 pivot) const;
    /// Where a cell belongs now. True when it moves; the grid then reaches as far as it does.
    bool MoveToOtherEnd(engine::vec3& place, engine::vec2 pivot, const View& view);
    void SizeFor(engine::vec3 place, engine::vec2 pivot);
    engine::vec3 PlaceFor(int realIndex, engine::vec3 first) const;  // of the first cell, if it showed this index

    engine::vec2 mDirect{1};  // the way in which the list grows on each axis
    float extents = 0;        // half the grid's length along the scroll axis
    engine::vec2 startPos{0};
    bool mHorizontal = false;  // as the scroll view was at the start

private:
    engine::Callback<void(engine::vec2)> onScroll_;
};

/// The grid whose items the scripts make, as its children. An item is hidden by scale 0.
/// Example:
///     grid->onInitializeItem = [](SceneObject* item, int place, int index) { Fill(*item, rows[index]); };
///     grid->SetMinMaxIndex(0, 1000);
///     grid->InitChildItems();
class GridAndLoop : public RecyclingGrid {
public:
    /// `place` among the children; `index` is what it shows now.
    using OnInitializeItem = engine::Callback<void(engine::SceneObject* item, int place, int index)>;
    OnInitializeItem onInitializeItem;

    /// Takes the children anew and lays them out.
    void InitChildItems();
    void ClearChild() { mChild.clear(); }
    virtual void RePosition();
    void ResetPosition();
    /// Tells every item its index again.
    void RefreshChildData();
    /// Where the first item would lie if it showed this index.
    engine::vec3 getRealShouldPos(int realIndex) const;
    int getIndexWithRealIndex(int realIndex) const { return mChild.empty() ? 0 : realIndex % int(mChild.size()); }
    /// Moves the items so that this index is among them. The content stays where it is.
    void WrapChildPosWithRealIndex(int realIndex);

    void WhenCreated() override;

protected:
    void Wrap() override;
    void Tell(int place, int index);
    std::vector<engine::Ref<engine::RectTransform>> mChild;
};
