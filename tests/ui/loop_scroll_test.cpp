/*
 * Checks two endless lists: a loop scroll that adds and removes items at its ends, and a wheel
 * that picks a value from a range. In the first, the test moves the content by hand and reads the
 * children's names to see which items came and went. In the second, SetRange gives the values and
 * Turn drags the column with a finger, while Shown reads the active texts from top to bottom. Both
 * tests run frames between a move and the check, as the lists do their work there.
 */
#include "ui/controls/loop_scroll.h"

#include "engine/ui/interface_test.h"
#include "ui/controls/scroll_select.h"

using namespace engine;
using testing::ElementsAre;

struct LoopScrollTest : InterfaceTest {
    template <class T>
    T* Build(bool horizontal) {
        SceneObject* view = &Picture("view", {0, 0, 300, 300})->Owner();
        view->Rectangle()->SetPivot(vec2(0, 1));
        view->Rectangle()->SetAnchoredPosition({0, 300});
        T* scroll = view->template AddComponent<T>();
        SceneObject* content = Box("content", {0, 0, 300, 300}, view);
        RectTransform& rect = *content->Rectangle();
        // Pivot and anchors at the upper left make the content grow to the right and down, so its
        // start stays in place when items are added at the end.
        rect.SetPivot({0, 1}), rect.SetAnchorMin({0, 1}), rect.SetAnchorMax({0, 1}), rect.SetAnchoredPosition(vec2(0));
        LinearLayoutGroup* group = horizontal
                                       ? static_cast<LinearLayoutGroup*>(content->AddComponent<HorizontalLayoutGroup>())
                                       : content->AddComponent<VerticalLayoutGroup>();
        group->childControlWidth = group->childControlHeight = true;
        auto* fitter = content->AddComponent<SizeFitter>();
        // The content takes its length from its items, so three of 150 make 450 in a view of 300.
        fitter->horizontalFit = fitter->verticalFit = FitMode::PreferredSize;
        scroll->content = &rect, scroll->horizontal = horizontal, scroll->vertical = !horizontal;
        scroll->movementType = MovementType::Unrestricted;
        SceneObject* model = &Picture("item", {0, 0, 100, 100}, {1, 0, 0, 1})->Owner();
        auto* element = model->AddComponent<LayoutElement>();
        element->preferredWidth = element->preferredHeight = 150;
        // Horizontal items get a ScrollItem, which adds the index to the name; vertical ones keep
        // the model's plain name.
        if (horizontal) model->AddComponent<ScrollItem>()->element = element;
        // The model itself is not shown. Its copies are switched on one by one below.
        model->SetActive(false);
        scroll->SetTemplateItems(model->Rectangle());
        for (int i = 0; i < 3; ++i) {
            SceneObject* item = Instantiate(*model, content);
            item->name = std::string(1, char('a' + i));
            item->SetActive(true);
        }
        Frame();
        return scroll;
    }
};

TEST_F(LoopScrollTest, ItemsComeAndGoAtBothEnds) {
    for (bool horizontal : {true, false}) {
        UILoopScroll* scroll = horizontal ? static_cast<UILoopScroll*>(Build<UILoopHorizontalScroll>(true))
                                          : Build<UILoopVerticalScroll>(false);
        RectTransform& content = *scroll->content;
        // A positive way scrolls towards the end: the content goes left or up.
        auto move = [&](float way) { content.SetAnchoredPosition(horizontal ? vec2(-way, 0) : vec2(0, way)); };
        auto names = [&] {
            std::string all;
            for (SceneObject* item : content.Owner().Children()) all += item->name + " ";
            return all;
        };
        // Already 10 past the end of the three items, and still none is added, because Init has
        // not been called.
        move(460), Frame();
        EXPECT_EQ(names(), "a b c ") << "not started";
        scroll->Init();
        Frame();
        EXPECT_EQ(names(), horizontal ? "a b c item1 item2 item3 " : "a b c item item item item ")
            << "half a view lies ready behind what is seen";
        // Far past an item at the start: it goes, and the others stay where they are seen.
        move(700);
        Frame(), Frame();
        std::string before = names();
        // When "a" is taken from the start, the content has to move by the same length, or the
        // items left would jump. The last item's place on the screen shows whether it did.
        vec3 place = content.Owner().Children().back()->GetTransform().Position();
        Frame();
        EXPECT_EQ(content.Owner().Children().front()->name, "b") << before;
        EXPECT_TRUE(Near(content.Owner().Children().back()->GetTransform().Position(), place)) << horizontal;
        // Far before the start: a new one is put there.
        move(-350), Frame(), Frame();
        // The content now starts 350 inside the view, and this room has to be filled before "b".
        EXPECT_NE(content.Owner().Children().front()->name, "b");
        DestroyNow(&scroll->Owner());
    }
    auto* element = Box("x", {0, 0, 1, 1})->AddComponent<LayoutElement>();
    auto* item = element->Owner().AddComponent<ScrollItem>();
    item->element = element;
    item->OnInitItem(-4);
    EXPECT_EQ(element->preferredWidth, 150);
    // A negative index goes into the name with its sign: "x" and -4 give "x-4".
    EXPECT_EQ(element->Owner().name, "x-4");
}

struct ScrollSelectTest : InterfaceTest {
    UIScrollSelect* wheel = nullptr;
    RectTransform* column = nullptr;

    void Build(int items, float spacing = 0) {
        // The frame is 200 high and holds five items of 40. The band for the chosen value lies
        // from 80 to 120, just where the third of them stands.
        Image* frame = Picture("frame", {100, 100, 100, 200}, {0.1f, 0.2f, 0.3f, 1});
        column = Box("column", {0, 0, 100, 200}, &frame->Owner())->Rectangle();
        column->SetPivot({0.5f, 1}), column->SetAnchorMin({0.5f, 1}), column->SetAnchorMax({0.5f, 1}),
            column->SetAnchoredPosition(vec2(0));
        column->Owner().AddComponent<VerticalLayoutGroup>()->spacing = spacing;
        SceneObject* text = Box("text", {0, 0, 100, 40}, &column->Owner());
        text->AddComponent<Text>()->SetFont(ChineseFont());
        wheel = frame->Owner().AddComponent<UIScrollSelect>();
        wheel->contentRect = column, wheel->itemText = text->GetComponent<Text>(), wheel->itemNum = items;
        wheel->targetRect = Box("band", {0, 80, 100, 40}, &frame->Owner())->Rectangle();
        wheel->curve_color = wheel->curve_scale = Curve::Line(0, 0, 1, 1);
        // Pure red, unlike the other items, so a test can find the chosen one by its colour.
        wheel->selectColor = {1, 0, 0, 1};
    }
    /// From top to bottom.
    std::string Shown() {
        std::string all;
        for (SceneObject* child : column->Owner().Children())
            if (child->ActiveSelf()) all += child->GetComponent<Text>()->GetText() + " ";
        return all;
    }
    void Turn(int items) {  // up
        // A positive count drags up and leads to higher values. One item is its height of 40 plus
        // the spacing, so the same turn works with and without gaps.
        float way = items < 0 ? -1 : 1, height = 40 + column->Owner().GetComponent<VerticalLayoutGroup>()->spacing;
        Touch(TouchPhase::Began, {150, 200});
        Touch(TouchPhase::Moved, {150, 200 + way * 20});  // the drag begins here
        for (int i = 1; i <= std::abs(items); ++i)
            Touch(TouchPhase::Moved, {150, 200 + way * (20 + height * float(i))});
        Touch(TouchPhase::Ended, {150, 200 + way * (20 + height * float(std::abs(items)))});
    }
};

TEST_F(ScrollSelectTest, RangesAndTurns) {
    for (float spacing : {0.0f, 5.0f}) {
        Build(5, spacing);
        // Smallest value, largest value, chosen value and step, in this order.
        wheel->SetRange(1, 12, 5, 1);
        Frame();
        EXPECT_EQ(Shown(), "3 4 5 6 7 ");
        EXPECT_EQ(wheel->GetCurrentValue(), 5);
        Turn(2);
        EXPECT_EQ(Shown(), "5 6 7 8 9 ") << spacing;
        EXPECT_EQ(wheel->GetCurrentValue(), 7);
        // Seven back from 7 would be 0; below 1 the range starts again from its end, at 12.
        Turn(-7);
        EXPECT_EQ(wheel->GetCurrentValue(), 12) << "round the start";
        EXPECT_EQ(Shown(), "10 11 12 1 2 ");
        for (int i = 0; i < 5; ++i) Frame();
        for (SceneObject* child : column->Owner().Children()) {
            auto* text = child->GetComponent<Text>();
            // Among the active items, the one that reads 12 must be red and no other.
            EXPECT_TRUE(!child->ActiveSelf() || (text->GetColor().r == 1) == (text->GetText() == "12"))
                << text->GetText();
        }
        DestroyNow(&wheel->Owner());
    }
    Build(10);
    wheel->SetRange(0, 10, 4, 2);
    EXPECT_EQ(wheel->GetCurrentValue(), 4);
    wheel->SetRange(1, 3, 15, 1);
    // 15 is above the range and becomes its largest value, 3.
    EXPECT_EQ(wheel->GetCurrentValue(), 3);
    Frame();
    // Three values are too few for ten items: three are shown, with the chosen one in the middle,
    // and the others are switched off.
    EXPECT_EQ(Shown(), "2 3 1 ");
    // The first call leaves the wheel far along, at 90, before the range shrinks to 0, 3, 6 and 9.
    // The 4 is none of these, so the test asks only for a multiple of 3.
    wheel->SetRange(1, 100, 90, 1), wheel->SetRange(0, 9, 4, 3);  // off the steps: some value of the range
    EXPECT_EQ(wheel->GetCurrentValue() % 3, 0);
    // Refused because the smallest value is above the largest, or because the step is 0.
    wheel->SetRange(5, 1, 3, 1), wheel->SetRange(1, 5, 3, 0);  // refused
    EXPECT_EQ(wheel->GetCurrentValue() % 3, 0);
}

TEST_F(ScrollSelectTest, ColoursAreRightFromTheFirstFrameOn) {
    auto coloured = [](SceneObject& column) {
        std::string marked;
        for (SceneObject* child : column.Children())
            if (auto* text = child->GetComponent<Text>(); child->ActiveSelf() && text->GetColor().r == 1)
                marked += text->GetText() + " ";
        return marked;
    };
    for (bool byScale : {false, true}) {
        Build(5);
        SceneObject& page = wheel->Owner();
        // Two ways to hide a page, by scale 0 or by switching it off. The range is set while it is
        // hidden, and the first frame after it shows must already have the colour right.
        byScale ? page.GetTransform().SetLocalScale(vec3(0)) : page.SetActive(false);
        wheel->SetRange(1, 12, 5, 1);
        for (int i = 0; i < 9; ++i) Frame();
        byScale ? page.GetTransform().SetLocalScale(vec3(1)) : page.SetActive(true);
        Frame();
        EXPECT_EQ(coloured(column->Owner()), "5 ") << byScale;

        // The copy is made from a wheel that already has its items. It must use those it was
        // copied with: the same number of children, not a second set.
        auto* copy = Instantiate(page, root)->GetComponent<UIScrollSelect>();
        copy->SetRange(1, 12, 8, 1);
        Frame();
        EXPECT_EQ(copy->contentRect->Owner().Children().size(), column->Owner().Children().size());
        EXPECT_EQ(coloured(copy->contentRect->Owner()), "8 ");
        DestroyNow(&copy->Owner()), DestroyNow(&page);
    }
}
