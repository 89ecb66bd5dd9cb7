/*
 * Keeps a scroll view filled by making items at both ends of its content and destroying those far
 * outside the view. Each frame measures how far the content reaches past the view, adds items
 * where the reserve is short, and removes distant ones only in a frame that added none. Changes at
 * the front would shift everything behind them, so the content is moved against them and the sum
 * is kept in `dragOffset`, from which the drag handler sees that it must start anew. The two
 * subclasses supply the axis and its sign; nothing happens until `init` is set and there is a view
 * and a content.
 */
#include "ui/controls/loop_scroll.h"

#include <cstdlib>

#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "ui/controls/scroll_helpers.h"

using engine::SceneObject;
using engine::vec2;
using engine::vec3;

void UILoopScroll::SetTemplateItems(engine::RectTransform* item) {
    if (item) templateItems.push_back(item);
}

SceneObject* UILoopScroll::NewItem(int number) {
    if (templateItems.empty() || !templateItems.front()) return nullptr;
    SceneObject& model = templateItems.front()->Owner();
    engine::Ref<SceneObject> item = engine::Instantiate(model);
    // The copy starts with the template's plain name, to which `ScrollItem` appends the number.
    item->name = model.name;
    // Told before it gets its parent and before its size is read, so the method may still set the
    // size. It may also destroy the item, hence the test that follows.
    item->Tell("OnInitItem", {engine::Value(number)});
    if (!item) return nullptr;
    item->SetParent(&content->Owner(), false);
    item->SetActive(true);
    return item.Get();
}
void UILoopScroll::MoveContent(vec2 way) {
    content->SetLocalPosition(content->LocalPosition() + vec3(way, 0));
}

void UILoopScroll::EachFrame(float) {
    engine::RectTransform* own = ViewRect();
    if (!init || !own || !content) return;
    // How far the content reaches beyond the view's two edges.
    vec2 min, max, front = GetVector(1);
    ScrollRestrictor::GetLocalRectMinMax(min, max, *content, own);
    const engine::Rect area = own->Rectangle();
    const int axis = front.x != 0 ? 0 : 1;
    const float low = axis ? area.y : area.x, view = axis ? area.height : area.width;
    // For a vertical view from 0 to 400 and content from -300 to 500, `before` is 100 and `after`
    // is 300. Horizontally the start is at the low edge, so the two are swapped.
    float before = max[axis] - low - view, after = low - min[axis];
    if (front[axis] < 0) std::swap(before, after);

    // Half a view lies ready at either end, so that the next move finds it.
    bool grown = false;
    auto grow = [&](float& reserve, auto&& add) {
        // At most 100 items for each end in one frame. An item without a size ends it at once,
        // since the reserve would never fill.
        for (int i = 0; i < 100 && reserve < view / 2; ++i) {
            SceneObject* item = add();
            const float size = item ? GetSize(*item) : 0;
            if (size <= 0) return;
            reserve += size, grown = true;
        }
    };
    // Counted up before use: the first item made here has number 1.
    grow(after, [&] { return NewItem(++itemTypeEnd); });
    grow(before, [&] {
        // From 0 it goes to the last template's index: with three templates the numbers run 2, 1,
        // 0, 2.
        itemTypeStart = StepBack(itemTypeStart);
        SceneObject* item = NewItem(itemTypeStart);
        if (!item) return item;
        // First among its siblings, so the layout pushes all others back by its size; moving the
        // content the other way by as much hides that.
        item->SetSiblingIndex(0);
        vec2 way = GetVector(GetSize(*item));
        MoveContent(way);
        dragOffset += way;
        return item;
    });
    if (grown) return;  // the layout places them first

    vec2 back(0);  // what is seen stays where it is
    // Goes over a copy of the list, as items are destroyed on the way.
    for (SceneObject* child : std::vector(content->Owner().Children())) {
        if (!child->ActiveSelf()) continue;
        float past = GetPos(*child), length = GetSize(*child);
        // Items are made up to half a view outside but go only beyond two. With a view of 400,
        // that is 200 against 800, so an item just made isn't dropped again at once.
        if (past > 2 * view) {
            engine::Destroy(child);
            back -= GetVector(length);
            ++itemTypeStart;
        } else if (past < -(2 * view + length)) {
            engine::Destroy(child);
            itemTypeEnd = StepBack(itemTypeEnd);
        }
    }
    if (back == vec2(0)) return;
    MoveContent(back);
    dragOffset += back;
}

void UILoopScroll::OnBeginDrag(engine::PointerEventData& data) {
    dragOffset = vec2(0);
    ScrollView::OnBeginDrag(data);
}
void UILoopScroll::OnDrag(engine::PointerEventData& data) {
    if (dragOffset != vec2(0)) {  // the drag goes on from where the content is now
        // Ending and beginning again makes the base class take a new starting point. `OnBeginDrag`
        // clears the offset, so this happens once for each shift.
        ScrollView::OnEndDrag(data);
        OnBeginDrag(data);
    }
    ScrollView::OnDrag(data);
}

/// Along one axis, with the gap to the next item.
static float LoopItemSize(const SceneObject& item, const engine::RectTransform* content, bool horizontal) {
    float size = 0, spacing = 0;
    if (auto* element = item.GetComponent<engine::LayoutElement>()) {
        size = horizontal ? element->preferredWidth : element->preferredHeight;
        // The minimum size stands in where no preferred one is set. A preferred 100 with a spacing
        // of 10 counts as 110.
        if (size <= 0.001f) size = horizontal ? element->minWidth : element->minHeight;
    }
    if (auto* group = content ? content->Owner().GetComponent<engine::LinearLayoutGroup>() : nullptr)
        spacing = group->spacing;
    return size + spacing;
}
float UILoopHorizontalScroll::GetSize(const SceneObject& item) const {
    return LoopItemSize(item, content.Get(), true);
}
float UILoopVerticalScroll::GetSize(const SceneObject& item) const {
    return LoopItemSize(item, content.Get(), false);
}
float UILoopHorizontalScroll::GetPos(const SceneObject& item) const {
    // Content at -300 and an item at 100 in it give 200: the item is that far past the left edge.
    return -item.GetTransform().LocalPosition().x - content->LocalPosition().x;
}
float UILoopVerticalScroll::GetPos(const SceneObject& item) const {
    return item.GetTransform().LocalPosition().y + content->LocalPosition().y;
}

void ScrollItem::OnInitItem(int idx) {
    constexpr float widths[] = {100, 150, 300};
    Owner().name += engine::Print("{}", idx);
    if (!element) return;
    // Number 5 gets 300, number -1 gets 150. The wider type is there because the smallest int has
    // no positive counterpart.
    element->preferredWidth = widths[std::abs(int64_t(idx)) % 3];
    element->SetDirty();
}

DESCRIBE(UILoopScroll) {
    type.Base<engine::ScrollView>();
    type.Summary("A scroll view that never runs out of content.");
    type.Fields<&UILoopScroll::templateItems, &UILoopScroll::initOnCreate>();
    type.Methods<&UILoopScroll::SetTemplateItems, &UILoopScroll::Init>();
}
DESCRIBE(UILoopHorizontalScroll) {
    type.Base<UILoopScroll>();
}
DESCRIBE(UILoopVerticalScroll) {
    type.Base<UILoopScroll>();
}
DESCRIBE(ScrollItem) {
    type.Base<engine::Component>();
    type.Fields<&ScrollItem::element>();
    type.Methods<&ScrollItem::OnInitItem>();
}

GROWS(UILoopScroll::templateItems);
