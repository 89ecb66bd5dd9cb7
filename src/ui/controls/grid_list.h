#pragma once
#include <vector>

#include "engine/ui/scroll_view.h"

/// A few dozen items that present a list of any length: a grid of equal cells on the content of a scroll view, whose
/// items move from one end to the other as the view moves and are told which index they show now.
/// The scripts make the items as children of the grid. An item is hidden by scale 0. Its pivot lies inside its cell.
/// Example:
///     grid->onInitializeItem = [](SceneObject* item, int place, int index) { Fill(*item, rows[index]); };
///     grid->SetMinMaxIndex(0, 1000);
///     grid->InitChildItems();
class GridAndLoop : public engine::Component {
public:
    enum class ArrangeType {
        Horizontal,   // lines are rows; the list grows along y
        Vertical      // lines are columns; it grows along x
    };
    enum class StartConner { UpLeft, UpRight, LowLeft, LowRight };   // where index 0 sits
    /// (item, its place among the children, the index that it shows now)
    using OnInitializeItem = engine::Callback<void(engine::SceneObject*, int, int)>;

    OnInitializeItem onInitializeItem;
    engine::Ref<engine::ScrollView> mScroll;   // none: the nearest one above
    int cell_x = 100, cell_y = 100;
    bool cullContent = true;                   // hides items that lie more than a cell outside the view, too
    int minIndex = 0, maxIndex = 0;            // minIndex <= index < maxIndex is shown
    ArrangeType arrangeType = ArrangeType::Horizontal;
    StartConner startConner = StartConner::UpLeft;
    bool isLoopMode = false;                   // every index is shown
    int ConstraintCount = 0;                   // cells in a line

    /// Takes the children anew and lays them out.
    void InitChildItems();
    void ClearChild() { mChild.clear(); }
    virtual void RePosition();
    void ResetPosition();
    void SetMinMaxIndex(int min, int max) { minIndex = min, maxIndex = max; }
    /// Tells every item its index again.
    void RefreshChildData();
    /// Where the first item would lie if it showed this index.
    engine::vec3 getRealShouldPos(int realIndex) const;
    int getIndexWithRealIndex(int realIndex) const { return mChild.empty() ? 0 : realIndex % int(mChild.size()); }
    /// Moves the items so that this index is among them. The content stays where it is.
    void WrapChildPosWithRealIndex(int realIndex);
    int getRealIndex(engine::vec3 localPosition) const;

    void WhenCreated() override;

protected:
    void Initialize();
    bool InRange(int index) const { return isLoopMode || (minIndex <= index && index < maxIndex); }
    void Wrap();
    /// Makes the grid reach as far as this item.
    void SizeFor(const engine::RectTransform& item);
    void SizeForAll();
    void Tell(int place, int index);
    int Axis() const { return mHorizontal ? 0 : 1; }

    engine::vec2 mDirect{1};     // the way in which the list grows on each axis
    std::vector<engine::Ref<engine::RectTransform>> mChild;
    float extents = 0;           // half the grid's length along the scroll axis
    engine::vec2 startPos{0};
    bool mHorizontal = false;    // as the scroll view was at the start
};
