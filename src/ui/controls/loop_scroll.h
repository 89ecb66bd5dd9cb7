#pragma once
#include <vector>

#include "engine/ui/layout.h"
#include "engine/ui/scroll_view.h"

/// A scroll view that never runs out of content: copies of a template come at either end and go when they are far away.
/// The content carries a layout group, the items a layout element with their size. A new item is told its number by its
/// method "OnInitItem".
class UILoopScroll : public engine::ScrollView {
public:
    std::vector<engine::Ref<engine::RectTransform>> templateItems;  // the first one is copied
    bool initOnCreate = false;
    bool init = false;  // started
    int itemTypeStart = 0, itemTypeEnd = 0;
    engine::vec2 dragOffset{0};  // by how much changes at the start have moved the content in this drag

    void SetTemplateItems(engine::RectTransform* item);
    void Init() { init = true; }

    virtual float GetSize(const engine::SceneObject& item) const = 0;
    virtual float GetDimension(engine::vec2 vector) const = 0;
    virtual engine::vec2 GetVector(float value) const = 0;
    virtual float GetPos(const engine::SceneObject& item) const = 0;  // how far it has gone past the start
    virtual int OneOrMinusOne() const = 0;

    void OnBeginDrag(engine::PointerEventData& data) override;
    void OnDrag(engine::PointerEventData& data) override;
    void WhenCreated() override {
        ScrollView::WhenCreated();
        init |= initOnCreate;
    }
    void EachFrame(float seconds) override;

private:
    engine::SceneObject* NewItem(int number);
    int StepBack(int counter) const { return counter == 0 ? int(templateItems.size()) - 1 : counter - 1; }
    void MoveContent(engine::vec2 way);
};

class UILoopHorizontalScroll : public UILoopScroll {
public:
    float GetSize(const engine::SceneObject& item) const override;
    float GetDimension(engine::vec2 vector) const override { return vector.x; }
    engine::vec2 GetVector(float value) const override { return {-value, 0}; }
    float GetPos(const engine::SceneObject& item) const override;
    int OneOrMinusOne() const override { return -1; }
};
class UILoopVerticalScroll : public UILoopScroll {
public:
    float GetSize(const engine::SceneObject& item) const override;
    float GetDimension(engine::vec2 vector) const override { return vector.y; }
    engine::vec2 GetVector(float value) const override { return {0, value}; }
    float GetPos(const engine::SceneObject& item) const override;
    int OneOrMinusOne() const override { return 1; }
};

/// An item that shows its number by its name and width.
class ScrollItem : public engine::Component {
public:
    engine::Ref<engine::LayoutElement> element;
    void OnInitItem(int idx);
};
