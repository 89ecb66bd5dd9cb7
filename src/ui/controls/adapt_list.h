#pragma once
#include <vector>

#include "ui/controls/scroll_helpers.h"

/// A column or row of items of unequal sizes on a scroll view, with items only around what is seen. An item that has
/// left is hidden by scale 0 and used again. `onUpdateItem` fills an item and thereby gives it its size.
/// The seed is inactive, and so are its copies until the scripts switch them on.
/// Example:
///     list->SetItemSeed(row);
///     list->onUpdateItem = [](SceneObject* row, int index) { row->SetActive(true); Fill(*row, lines[index]); };
///     list->SetWrapLimit(0, int(lines.size()));
///     list->InitChildItems();
class GridAndLoopAdapt : public engine::Component {
public:
    enum class StartCorner { Top, Left, Bottom, Right };  // where the first index sits; the list grows away from it
    using CustomNewChildItem = engine::Callback<engine::SceneObject*(int index)>;
    using ItemCallback = engine::Callback<void(engine::SceneObject* item, int index)>;

    CustomNewChildItem customNewChildItem;  // none: copies of the seed
    ItemCallback onDestroyChildItem;        // none: destroys it
    ItemCallback onUpdateItem, onChildEnterViewPort, onChildExitViewPort;
    engine::Callback<void()> onRefreshComplete;
    StartCorner startCorner = StartCorner::Top;
    bool isLoopMode = false;
    int minIndex = 0, maxIndex = 0;
    float spacing = 0, cullOffset = 10;         // how far beyond the view items stay
    int minSize = 10;                           // of an item that has no width or height
    engine::Ref<engine::SceneObject> itemSeed;  // none: the content's first child

    int ChildCount() const { return int(mChild.size()); }
    void SetItemSeed(engine::SceneObject* seed);
    void InitChildItems();
    void ClearChild();
    /// Adds and removes items for where the view is now, and tells who is seen.
    void CheckWrapContent();
    void SetWrapLimit(int min, int max) { minIndex = min, maxIndex = max; }
    void ResetTopRealIndex(int realIndex) { topRealIndex = realIndex; }
    /// A jump that puts this index first.
    void LocationToRealIndexOnTop(int realIndex);
    void RefreshChildData();
    void Reposition();
    void ResetPosition();
    void SetContentToCurTrail();
    void SetContentToCurTop();
    bool CheckScrollInTop() const;
    bool CheckScrollInTrail() const;

    void WhenCreated() override;

private:
    struct Item {
        engine::Ref<engine::RectTransform> rect;
        bool inView = false;
    };
    struct Hidden {
        engine::Ref<engine::SceneObject> object;
        int index;  // shown last
    };
    /// From start to end in the way in which the list grows.
    struct Span {
        float start, end;
    };
    int Axis() const { return startCorner == StartCorner::Left || startCorner == StartCorner::Right ? 0 : 1; }
    float Way() const { return startCorner == StartCorner::Top || startCorner == StartCorner::Right ? -1.0f : 1.0f; }
    Span Measure(const engine::RectTransform& rect, const engine::RectTransform* space) const;
    Span Of(size_t place) const {
        return mChild[place].rect ? Measure(*mChild[place].rect, content.Get()) : Span{0, 0};
    }
    void Shift(engine::RectTransform& rect, float way) const;
    bool InRange(int index) const { return isLoopMode || (minIndex <= index && index < maxIndex); }

    engine::SceneObject* NewItem(int index);
    void Update(size_t place);
    bool AddAtEnd();
    bool AddAtFront();
    void Remove(size_t place);
    float HiddenSize(const Item& item) const;
    bool EndIsFar(float end) const;
    bool FrontIsFar(float start) const;
    void FillWhatCameIntoRange();
    void Fill();
    void Cull();

    engine::Ref<engine::ScrollView> mScroll;
    engine::Ref<engine::RectTransform> viewPort, content;
    engine::Ref<ScrollRestrictor> restrictor;
    std::vector<Item> mChild;  // in order of data
    std::vector<Hidden> hideItemList;
    int topRealIndex = 0;  // of the first item
    engine::vec3 startPos{0};
    int fills_ = 0;  // tells a pass that a callback has run another one
};
