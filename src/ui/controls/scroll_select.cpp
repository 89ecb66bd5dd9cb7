/*
 * Builds a wheel of number texts and turns it by drags. Initialize copies the template text into a
 * column, and SetRange fills numList and decides which value each row shows. OnDrag shifts the
 * column by one row at a time; Settle then puts it back at rest while Step moves a row to the
 * other end and gives it the next value, so a few texts serve a long list. SetRange has to come
 * before a drag or GetCurrentValue has an effect. Colours follow from laid-out positions, so after
 * a new range they wait for EachLateFrame.
 */
#include "ui/controls/scroll_select.h"

#include <algorithm>
#include <cmath>

#include "core/game_log.h"
#include "engine/base/limit.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/ui/layout.h"
#include "engine/ui/rectangles.h"
#include "engine/ui/ui_system.h"

using engine::RectTransform;
using engine::vec2;
using engine::vec3;

/// A copy of a wheel brings its texts along.
void UIScrollSelect::Initialize() {
    // Repeated calls cost nothing until itemNum differs from the number of texts. SetRange calls
    // this too, so a range may be given before WhenStarted has run.
    if (itemHeight > 0 && itemNum == int(textList.size())) return;
    if (!contentRect || !itemText || !itemText->Owner().Rectangle()) return;
    engine::Limit(itemNum, 1000, "UIScrollSelect.itemNum");
    for (size_t i = size_t(std::max(itemNum, 0)); i < textList.size(); ++i)
        if (textList[i]) engine::Destroy(&textList[i]->Owner());
    textList.resize(size_t(std::max(itemNum, 0)));
    itemText->Owner().SetActive(true);
    for (auto& text : textList)
        if (!text) text = engine::Instantiate(itemText->Owner(), &contentRect->Owner())->GetComponent<engine::Text>();
    itemText->Owner().SetActive(false);

    RectTransform* parent = contentRect->Owner().Parent() ? contentRect->Owner().Parent()->Rectangle() : nullptr;
    contentParentHeight = parent ? parent->Size().y : 0;
    if (auto* group = contentRect->Owner().GetComponent<engine::VerticalLayoutGroup>()) {
        contentSpacing = group->spacing;
        // Half a spacing at both ends makes the column a whole number of rows: five texts of 40
        // with spacing 10 take 200 + 40 + 10 = 250, five times an itemHeight of 50.
        group->padding.top = group->padding.bottom = int(contentSpacing * 0.5f);
        group->SetDirty();
    }
    itemHeight = itemText->Owner().Rectangle()->Size().y + contentSpacing;
    Rest();
}
// Works out the places of the first and last row in the column, and where the column rests. With
// itemHeight 50 and five rows, itemHeight_min is -25 and itemHeight_max is 25 - 250 = -225.
void UIScrollSelect::Rest() {
    itemHeight_min = -0.5f * itemHeight;
    itemHeight_max = 0.5f * itemHeight - itemHeight * float(showNum);
    // An even number of rows has no middle one, so the column rests half a row off to bring a row
    // onto the band.
    conentLimit = showNum % 2 ? 0 : -0.5f * itemHeight;
    contentRect->SetAnchoredPosition({contentRect->AnchoredPosition().x, conentLimit});
}

void UIScrollSelect::SetRange(int start, int end, int curValue, int step) {
    if (step < 1 || start > end) {
        ZQ::Utility::GameLog::LogError(
            engine::Print("{}: no values from {} to {} by {}", Owner().Describe(), start, end, step));
        return;
    }
    Initialize();
    if (!contentRect || textList.empty()) return;
    curValue = std::clamp(curValue, start, end);
    // In 64 bits, so that a range across most of int doesn't overflow. From 1 to 12 by 5 gives 11
    // / 5 + 1 = 3 values: 1, 6 and 11.
    int64_t values = (int64_t(end) - start) / step + 1;
    engine::Limit(values, int64_t(100000), "the number of values in a UIScrollSelect");
    numList.clear();
    for (int64_t i = 0; i < values; ++i) numList.push_back(int(start + i * step));
    int count = int(numList.size());
    auto found = std::find(numList.begin(), numList.end(), curValue);
    // A value between two steps isn't found; the former index then stays, held within the new
    // list.
    selectIndex = found != numList.end() ? int(found - numList.begin()) : std::clamp(selectIndex, 0, count - 1);
    // No more rows than values, so that no value shows twice.
    showNum = std::min(itemNum, count);
    // Adding count keeps the sum from going negative. With 12 values, index 4 and five rows this
    // is 14 % 12 = 2, and endIndex is 6. With four rows it is 3, which puts the chosen one in the
    // second row.
    startIndex = (count + selectIndex + (showNum % 2 ? 0 : 1) - showNum / 2) % count;
    endIndex = (selectIndex + showNum / 2) % count;
    for (int i = 0; i < itemNum; ++i) {
        engine::Text* text = textList[size_t(i)].Get();
        if (!text) continue;
        text->Owner().SetActive(i < showNum);
        if (i >= showNum) continue;
        text->SetText(engine::Print("{}", numList[size_t((i + startIndex) % count)]));
        // Step reorders the children but not textList, so the order is restored here.
        text->Owner().SetSiblingIndex(i);
    }
    Rest();
    isNew = true;
}
int UIScrollSelect::GetCurrentValue() const {
    if (numList.empty()) {
        ZQ::Utility::GameLog::LogError(Owner().Describe() + ": no range yet");
        return 0;
    }
    return numList[size_t(selectIndex)];
}

// --- turning --------------------------------------------------------------------------------------------------------

void UIScrollSelect::OnBeginDrag(engine::PointerEventData& data) {
    oldDragPos = data.position;
}
void UIScrollSelect::OnDrag(engine::PointerEventData& data) {
    vec3 place;
    if (!contentRect || numList.empty() || itemHeight <= 0 ||
        !engine::ScreenToWorld(*contentRect, data.position, data.PressCamera(), place))
        return;
    newDragPos = data.position;
    float way = newDragPos.y - oldDragPos.y;
    // One row for each event; the rest of the way stays in oldDragPos for the next. With rows of
    // 50, a drag from 100 to 170 moves the column by 50 and leaves 20 to count.
    if (std::abs(way) >= itemHeight) {
        float step = way > 0 ? itemHeight : -itemHeight;
        contentRect->SetAnchoredPosition(contentRect->AnchoredPosition() + vec2(0, step));
        oldDragPos.y += step;
    }
    // Before settling, because the shifted texts already lie where Settle will leave those that
    // stay, while a new order of children still needs a layout.
    RefreshItemList();
    Settle();
}
void UIScrollSelect::OnEndDrag(engine::PointerEventData& data) {
    // OnDrag may return early, so Settle is called once more; on a column at rest it does nothing.
    OnDrag(data);
    if (contentRect && !numList.empty()) Settle();
}
// Above its resting place the column steps forward, below it backward, and moves one row the other
// way. The remaining rows therefore seem to stay where the drag brought them.
void UIScrollSelect::Settle() {
    for (bool forward : {true, false}) {
        vec2 place = contentRect->AnchoredPosition();
        if (forward ? place.y <= conentLimit : place.y >= conentLimit) continue;
        Step(forward);
        contentRect->SetAnchoredPosition({place.x, place.y + (forward ? -itemHeight : itemHeight)});
    }
}
void UIScrollSelect::Step(bool forward) {
    engine::UiSystem::Current().UpdateNow();  // the last step may have changed their order in this frame
    int count = int(numList.size());
    float slack = itemHeight * 0.25f;  // the margins are whole numbers, half a spacing may not be
    // Looks for the row at the end that was left. Forward with rows of 50, the text at -25 passes
    // the bound of -37.5 and goes last, while the next one at -75 is skipped.
    for (int i = 0; i < showNum; ++i) {
        engine::Text* text = textList[size_t(i)].Get();
        if (!text) continue;
        float y = text->Rectangle().AnchoredPosition().y;
        if (forward ? y < itemHeight_min - slack : y > itemHeight_max + slack) continue;
        text->Owner().SetSiblingIndex(forward ? int(contentRect->Owner().Children().size()) : 0);
        // Going back adds count - 1 rather than taking 1 away, so the remainder never gets
        // negative: with 12 values, index 0 becomes 11.
        int way = forward ? 1 : count - 1;
        selectIndex = (selectIndex + way) % count, startIndex = (startIndex + way) % count,
        endIndex = (endIndex + way) % count;
        text->SetText(engine::Print("{}", numList[size_t(forward ? endIndex : startIndex)]));
    }
}

/// Where the texts lie is known once the layout has placed them, and only while they are shown.
void UIScrollSelect::EachLateFrame(float) {
    // A page hidden by a zero scale keeps the flag, so its colours are made in the first late
    // frame in which it shows.
    if (!isNew || GetTransform().WorldScale().y == 0) return;
    isNew = false;
    engine::UiSystem::Current().UpdateNow();
    RefreshItemList();
}
void UIScrollSelect::RefreshItemList() {
    if (!targetRect || !targetRect->Parent() || contentParentHeight <= 0) return;
    for (int i = 0; i < showNum && i < int(textList.size()); ++i) {
        engine::Text* text = textList[size_t(i)].Get();
        if (!text) continue;
        // The text's position is taken into the space of the band's parent, where the two heights
        // can be compared.
        float away = std::abs(targetRect->Parent()->PointToLocal(text->GetTransform().Position()).y -
                              targetRect->LocalPosition().y),
              part = away / contentParentHeight;
        engine::Color color = selectColor;
        // Within half a row of the band a text has the full selectColor. Farther off the curve
        // takes from the alpha: 50 away in a parent 250 high reads the curve at 0.2, and a value
        // of 0.3 there leaves 0.7.
        if (away >= 0.5f * itemHeight) color = otherColor, color.a = 1 - std::abs(curve_color.Evaluate(part));
        text->SetColor(color);
        text->GetTransform().SetLocalScale(vec3(1 - std::abs(curve_scale.Evaluate(part))));
    }
}

DESCRIBE(UIScrollSelect) {
    type.Base<engine::Component>();
    type.Summary("A number picker like a wheel.");
    type.Fields<&UIScrollSelect::contentRect, &UIScrollSelect::targetRect, &UIScrollSelect::itemText,
                &UIScrollSelect::curve_scale, &UIScrollSelect::curve_color, &UIScrollSelect::itemNum,
                &UIScrollSelect::selectColor, &UIScrollSelect::otherColor, &UIScrollSelect::textList>();
    type.Methods<&UIScrollSelect::SetRange, &UIScrollSelect::GetCurrentValue, &UIScrollSelect::RefreshItemList,
                 &UIScrollSelect::OnBeginDrag, &UIScrollSelect::OnDrag, &UIScrollSelect::OnEndDrag>();
}

GROWS(UIScrollSelect::textList);
GROWS(UIScrollSelect::numList);
