#pragma once
#include "engine/scene/routine.h"
#include "ui/controls/grid_list.h"

/// The recycling grid that makes its own items, one line a frame, from a template or a callback. It works on records;
/// an item takes its record's place when the record is applied. Disabling it gives the items away and clears
/// `onInitializeItem`: scripts set it again after each enabling.
/// Example:
///     grid->firstLoopItem = row, grid->maxIndex = 500;
///     grid->SetEnabled(true);
///     grid->onInitializeItem = [](SceneObject* item, int place, int index) { ... };
class GridAndLoopDynamic : public RecyclingGrid {
public:
    using OnInitializeItem = engine::Callback<void(engine::SceneObject* item, int place, int index)>;
    using CustomNewChildItem = engine::Callback<engine::SceneObject*(int place)>;
    using DestroyChildItem = engine::Callback<void(engine::SceneObject* item)>;

    struct LoopItem {
        engine::Ref<engine::SceneObject> transform;  // none until it was made
        engine::Ref<engine::RectTransform> recTransform;
        engine::vec2 anchorMin{0.5f}, anchorMax{0.5f}, pivot{0.5f};
        engine::vec3 localPosition{0}, localScale{1};
        int wrapIndex = 0, realIndex = 0;  // slot, and the index that it shows
        bool isLoaded = false;
        engine::Ref<engine::SceneObject> madeFrom;  // template, or
        CustomNewChildItem madeBy;
    };

    OnInitializeItem onInitializeItem;
    CustomNewChildItem customNewChildItem;
    DestroyChildItem destroyChildItem;
    int overLine = 1;                                // lines beyond those that fill the view
    bool isCacheItem = false;                        // the items wait for the next opening instead of being destroyed
    engine::Ref<engine::SceneObject> firstLoopItem;  // the template; hidden by scale 0

    void InitChildItems();
    void ClearChild();
    virtual void RePosition();
    void ResetPosition();
    void RefreshChildData();
    engine::vec3 getRealShouldPos(int realIndex) const;
    int getIndexWithRealIndex(int realIndex) const { return mChild.empty() ? 0 : realIndex % int(mChild.size()); }
    /// Shows an index, counted from 1, at the start of the view.
    void WrapChildPosWithRealIndex(int luaRealIndex);
    int ChildCount() const { return int(mChild.size()); }

    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

protected:
    void Wrap() override;

private:
    engine::Routine MakeItems();
    engine::SceneObject* MakeItem(int slot);
    void Update(size_t slot, int realIndex);
    LoopItem TakeRecord();

    std::vector<LoopItem> mChild;  // by slot
    engine::Ptr<engine::RoutineRun> making_;
};
