#include "ui/controls/loop_scroll.h"

#include <cstdlib>

#include "engine/scene/template.h"
#include "engine/script/describe.h"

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
    item->name = model.name;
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
    engine::RectTransform* own = Owner().Rectangle();
    if (!init || !own || !content) return;
    float view = GetDimension(own->Size()), size = GetDimension(content->Size());
    float place = GetDimension(vec2(content->LocalPosition())) * float(OneOrMinusOne());
    if (size < view) return;
    if (size < place) {
        ++itemTypeEnd;
        NewItem(itemTypeEnd);
    } else if (place < -view) {
        itemTypeStart = StepBack(itemTypeStart);
        SceneObject* item = NewItem(itemTypeStart);
        if (!item) return;
        item->SetSiblingIndex(0);
        vec2 way = GetVector(GetSize(*item));
        MoveContent(way);
        dragOffset += way;
    } else {
        vec2 back(0);  // what is seen stays where it is
        for (SceneObject* child : std::vector(content->Owner().Children())) {
            if (!child->ActiveSelf()) continue;
            float past = GetPos(*child), length = GetSize(*child);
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
}

void UILoopScroll::OnBeginDrag(engine::PointerEventData& data) {
    dragOffset = vec2(0);
    ScrollView::OnBeginDrag(data);
}
void UILoopScroll::OnDrag(engine::PointerEventData& data) {
    if (dragOffset != vec2(0)) {  // the drag goes on from where the content is now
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
    return -item.GetTransform().LocalPosition().x - content->LocalPosition().x;
}
float UILoopVerticalScroll::GetPos(const SceneObject& item) const {
    return item.GetTransform().LocalPosition().y + content->LocalPosition().y;
}

void ScrollItem::OnInitItem(int idx) {
    constexpr float widths[] = {100, 150, 300};
    Owner().name += engine::Print("{}", idx);
    if (!element) return;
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
