#pragma once
#include <vector>

#include "engine/base/curve.h"
#include "engine/ui/event_data.h"
#include "engine/ui/text.h"

/// A number picker like a wheel: a column of texts shows consecutive values, the one on the band is selected, and drags
/// turn the column value by value, round and round.
/// Example:
///     month->SetRange(1, 12, 5, 1);
///     int chosen = month->GetCurrentValue();
class UIScrollSelect : public engine::Component,
                       public engine::IBeginDrag,
                       public engine::IDrag,
                       public engine::IEndDrag {
public:
    engine::Ref<engine::RectTransform> contentRect;  // the column, with a vertical layout group
    engine::Ref<engine::RectTransform> targetRect;   // the band
    engine::Ref<engine::Text> itemText;              // the template
    engine::Curve curve_scale, curve_color;          // what scale and colour lose by the distance from the band
    int itemNum = 10;
    engine::Color selectColor{1, 1, 1, 1}, otherColor{0, 0, 0, 1};
    std::vector<engine::Ref<engine::Text>> textList;  // copies of `itemText`

    /// start, start + step, ... up to end; `curValue` is held between them.
    void SetRange(int start, int end, int curValue, int step);
    int GetCurrentValue() const;
    void RefreshItemList();

    void OnBeginDrag(engine::PointerEventData& data) override;
    void OnDrag(engine::PointerEventData& data) override;
    void OnEndDrag(engine::PointerEventData& data) override;
    void WhenEnabled() override { isNew = true; }
    void WhenStarted() override { Initialize(); }
    void EachLateFrame(float seconds) override;

private:
    void Initialize();
    void Rest();
    void Settle();
    void Step(bool forward);

    bool isNew = false;  // set anew, or shown again: its colours are stale
    std::vector<int> numList;
    int selectIndex = 0, startIndex = 0, endIndex = 0;  // places in numList
    int showNum = 10;                                   // texts in use
    float itemHeight = 0, contentParentHeight = 0, contentSpacing = 0;
    float itemHeight_min = 0, itemHeight_max = 0, conentLimit = 0;
    engine::vec2 oldDragPos{0}, newDragPos{0};
};
