#include "engine/script/describe.h"
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"

namespace engine {
using testing::ElementsAre;

static std::vector<std::string> told;

/// Writes down what it is told.
struct Listener : Component, IPointerEnter, IPointerExit, IPointerDown, IPointerUp, IPointerClick {
    Ptr<PointerEventData> last;
    std::function<void(PointerEventData&)> onDown, onClick;
    void Say(const char* what, PointerEventData& data) {
        told.push_back(Owner().name + " " + what + (data.dragging ? " dragging" : ""));
        last = &data;
    }
    void OnPointerEnter(PointerEventData& d) override { Say("enter", d); }
    void OnPointerExit(PointerEventData& d) override { Say("exit", d); }
    void OnPointerDown(PointerEventData& d) override {
        Say("down", d);
        if (onDown) onDown(d);
    }
    void OnPointerUp(PointerEventData& d) override { Say("up", d); }
    void OnPointerClick(PointerEventData& d) override {
        Say("click", d);
        if (onClick) onClick(d);
    }
};
struct DragListener : Listener, IBeginDrag, IDrag, IEndDrag {
    void OnBeginDrag(PointerEventData& d) override { Say("begin", d); }
    std::function<void(PointerEventData&)> onDrag;
    void OnDrag(PointerEventData& d) override {
        Say("drag", d);
        if (onDrag) onDrag(d);
    }
    void OnEndDrag(PointerEventData& d) override { Say("end", d); }
};
DESCRIBE(Listener) {
    type.Base<Component>();
}
DESCRIBE(DragListener) {
    type.Base<Listener>();
}

struct EventsTest : InterfaceTest {
    EventsTest() { told.clear(); }
    std::vector<std::string> Told() { return std::exchange(told, {}); }
};

TEST_F(EventsTest, OrderOfATapAndOfADrag) {
    auto* slot = Picture("slot", {100, 100, 100, 100})->Owner().AddComponent<DragListener>();
    Tap({150, 150});
    EXPECT_THAT(Told(), ElementsAre("slot enter", "slot down", "slot up", "slot click", "slot exit"));
    Ptr<PointerEventData> press = slot->last;
    EXPECT_EQ(press->clickCount, 1);

    Touch(TouchPhase::Began, {150, 150});
    EXPECT_NE(slot->last, press);  // a new press is a new event; the old one stays as it was
    press = slot->last;
    EXPECT_EQ(press->clickCount, 2);
    Touch(TouchPhase::Moved, {155, 150});
    Told();
    Touch(TouchPhase::Moved, {165, 150});
    Touch(TouchPhase::Stationary, {165, 150});
    EXPECT_THAT(Told(), ElementsAre("slot begin dragging", "slot drag dragging"));
    EXPECT_EQ(slot->last, press);
    Touch(TouchPhase::Moved, {500, 150});
    EXPECT_THAT(Told(), ElementsAre("slot exit dragging", "slot drag dragging"));
    Touch(TouchPhase::Moved, {150, 150});
    Told();
    Touch(TouchPhase::Ended, {150, 150});  // over the pressed handler, however far it went
    EXPECT_THAT(Told(), ElementsAre("slot up dragging", "slot click dragging", "slot end dragging", "slot exit"));
}

TEST_F(EventsTest, TheOuterOneTakesTheDrag) {
    Image* list = Picture("list", {100, 100, 200, 200});
    list->Owner().AddComponent<DragListener>();
    Picture("row", {0, 0, 200, 50}, {}, &list->Owner())->Owner().AddComponent<Listener>();
    Touch(TouchPhase::Began, {150, 120});
    Told();
    Touch(TouchPhase::Moved, {150, 160});
    EXPECT_THAT(Told(), ElementsAre("row exit", "list begin dragging", "row up dragging", "list drag dragging"));
    Touch(TouchPhase::Ended, {150, 120});
    EXPECT_THAT(Told(), testing::Not(testing::Contains("row click")));
}

TEST_F(EventsTest, WhatCanNotBeHit) {
    Image* below = Picture("below", {100, 100, 100, 100});
    below->Owner().AddComponent<Listener>();
    Image* above =
        Picture("above", {0, 0, 100, 100}, {}, &Picture("parent", {100, 100, 100, 100}, {}, nullptr)->Owner());
    auto* listener = above->Owner().AddComponent<Listener>();
    above->Owner().Parent()->GetComponent<Image>()->raycastTarget = false;
    auto* group = above->Owner().AddComponent<CanvasGroup>();
    struct Case {
        const char* name;
        std::function<void(bool)> hide;
    } cases[] = {
        {"inactive", [&](bool on) { above->Owner().SetActive(!on); }},
        {"scale zero", [&](bool on) { above->GetTransform().SetLocalScale(vec3(on ? 0 : 1)); }},
        {"parent's scale zero",
         [&](bool on) { above->Owner().Parent()->GetTransform().SetLocalScale(vec3(on ? 0 : 1)); }},
        {"no target", [&](bool on) { above->raycastTarget = !on; }},
        {"its group lets through", [&](bool on) { group->SetBlocksRaycasts(!on); }},
        {"outside a mask",
         [&](bool on) {
             SceneObject* parent = above->Owner().Parent();
             if (on)
                 parent->AddComponent<RectMask>(), parent->Rectangle()->SetSizeDelta({10, 10});
             else
                 DestroyNow(parent->GetComponent<RectMask>()), parent->Rectangle()->SetSizeDelta({100, 100});
         }},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.name);
        Tap({180, 180});
        EXPECT_THAT(Told(), testing::Contains("above click"));
        c.hide(true);
        Tap({180, 180});
        EXPECT_THAT(Told(),
                    testing::AllOf(testing::Contains("below click"), testing::Not(testing::Contains("above click"))));
        c.hide(false);
    }
    listener->SetEnabled(false);  // it still covers, but isn't told
    Tap({180, 180});
    EXPECT_THAT(Told(), testing::Not(testing::Contains("above click")));
}

TEST_F(EventsTest, HandlersMayDestroyEverything) {
    auto* slot = Picture("slot", {100, 100, 100, 100})->Owner().AddComponent<Listener>();
    slot->onDown = [&](PointerEventData&) { DestroyNow(&slot->Owner()); };
    Ref<Listener> held = slot;
    Tap({150, 150});
    EXPECT_FALSE(held);
    EXPECT_THAT(Told(), ElementsAre("slot enter", "slot down"));
}

TEST_F(EventsTest, TwoFingersAndTheMouse) {
    auto* a = Picture("a", {100, 100, 100, 100})->Owner().AddComponent<Listener>();
    auto* b = Picture("b", {300, 100, 100, 100})->Owner().AddComponent<Listener>();
    input.FeedTouch(0, TouchPhase::Began, {150, 150});
    input.FeedTouch(7, TouchPhase::Began, {350, 150});
    Frame();
    EXPECT_EQ(a->last->pointerId, 0);
    EXPECT_EQ(b->last->pointerId, 7);
    input.FeedTouch(0, TouchPhase::Ended, {150, 150});
    Frame();
    EXPECT_THAT(Told(), ElementsAre("a enter", "a down", "b enter", "b down", "a up", "a click", "a exit"));
    input.FeedTouch(7, TouchPhase::Canceled, {350, 150});
    Frame();
    EXPECT_THAT(Told(), ElementsAre("b up", "b exit"));

    // A click that begins and ends between two frames is one all the same.
    input.FeedMouse({150, 150}), input.FeedButton(0, true), input.FeedButton(0, false);
    Frame(), Frame();
    EXPECT_THAT(Told(), ElementsAre("a enter", "a down", "a up", "a click"));
    EXPECT_EQ(a->last->pointerId, -1);

    // Who goes to another window with the button down hasn't clicked.
    input.FeedButton(0, true);
    Frame();
    world.SetFocused(false), input.LetGo();
    Frame(), Frame();
    EXPECT_THAT(Told(), ElementsAre("a down", "a up", "a exit", "a enter"));
}

TEST_F(EventsTest, TapsNeverPileUpAndEachMeetsWhatIsThere) {
    Picture("below", {100, 100, 100, 100})->Owner().AddComponent<Listener>();
    auto* above = Picture("above", {100, 100, 100, 100})->Owner().AddComponent<Listener>();
    Picture("other", {300, 100, 100, 100})->Owner().AddComponent<Listener>();
    above->onClick = [&](PointerEventData&) { Destroy(&above->Owner()); };
    auto tap = [&](int finger, vec2 place) {
        input.FeedTouch(finger, TouchPhase::Began, place), input.FeedTouch(finger, TouchPhase::Ended, place);
    };
    tap(0, {150, 150}), tap(0, {150, 150}), tap(1, {350, 150});
    Frame(0.2), Frame(0.2);
    std::erase_if(told, [](const std::string& line) { return line.ends_with("enter") || line.ends_with("exit"); });
    EXPECT_THAT(Told(), ElementsAre("above down", "above up", "above click", "below down", "below up", "below click",
                                    "other down", "other up", "other click"));

    // The mouse, and a drag between two taps.
    auto* list = Picture("list", {500, 100, 100, 100})->Owner().AddComponent<DragListener>();
    float way = 0;
    list->onDrag = [&](PointerEventData& data) { way += data.delta.x; };
    input.FeedMouse({350, 150}), input.FeedButton(0, true), input.FeedButton(0, false);
    input.FeedMouse({510, 150}), input.FeedButton(0, true), input.FeedMouse({550, 150}), input.FeedMouse({590, 150});
    input.FeedButton(0, false);
    input.FeedMouse({350, 150}), input.FeedButton(0, true), input.FeedButton(0, false);
    Frame(0.2), Frame(0.2);
    EXPECT_EQ(std::ranges::count(Told(), "other click"), 2);
    EXPECT_EQ(way, 80);
}

TEST_F(EventsTest, ButtonsClickAndShowTheirStates) {
    auto* button = Picture("button", {100, 100, 100, 100})->Owner().AddComponent<Button>();
    int clicks = 0;
    button->onClick.Add([&] { ++clicks; });
    button->colors.fadeDuration = 0;
    button->colors.pressedColor = {1, 0, 0, 1};
    Touch(TouchPhase::Began, {150, 150});
    EXPECT_EQ(Screen().At(150, 150), (std::array<uint8_t, 4>{255, 0, 0, 255}));
    Touch(TouchPhase::Ended, {150, 150});
    EXPECT_EQ(clicks, 1);
    auto* group = root->AddComponent<CanvasGroup>();
    group->SetInteractable(false);
    Tap({150, 150});
    group->SetInteractable(true);
    button->SetInteractable(false);
    Tap({150, 150});
    EXPECT_EQ(clicks, 1);
}

TEST_F(EventsTest, ScrollViewFollowsTheFingerAndComesBack) {
    Image* window = Picture("window", {100, 100, 200, 200});
    window->Owner().AddComponent<RectMask>();
    SceneObject* content = Box("content", {0, -300, 200, 500}, &window->Owner());
    auto* view = window->Owner().AddComponent<ScrollView>();
    view->content = content->Rectangle();
    view->horizontal = false;
    std::vector<float> places;
    view->onValueChanged.Add([&](vec2 place) { places.push_back(place.y); });
    Frame();
    EXPECT_NEAR(view->NormalizedPosition().y, 1, 1e-4f);  // the top shows
    float top = content->Rectangle()->AnchoredPosition().y;

    Touch(TouchPhase::Began, {150, 150});
    for (int i = 1; i <= 10; ++i) Touch(TouchPhase::Moved, {150, 150.0f + 10 * float(i)});
    EXPECT_NEAR(content->Rectangle()->AnchoredPosition().y, top + 85, 6);  // from where the drag began
    EXPECT_FALSE(places.empty());
    Touch(TouchPhase::Ended, {150, 250});
    float released = content->Rectangle()->AnchoredPosition().y;
    for (int i = 0; i < 10; ++i) Frame();
    EXPECT_GT(content->Rectangle()->AnchoredPosition().y, released + 5);  // it flies on

    // Nothing to scroll: it lies at 0, whatever the numbers round to.
    for (float height : {33.3f, 100.1f, 199.9f}) {
        content->Rectangle()->SetSize({200, height});
        EXPECT_EQ(view->NormalizedPosition().y, 0) << height;
    }
    content->Rectangle()->SetSize({200, 500});

    // Beyond the end it resists, then comes back.
    view->StopMovement();
    view->SetNormalizedPosition(1, 1);
    Touch(TouchPhase::Began, {150, 250});
    for (int i = 1; i <= 10; ++i) Touch(TouchPhase::Moved, {150, 250.0f - 10 * float(i)});
    float beyond = top - content->Rectangle()->AnchoredPosition().y;
    EXPECT_GT(beyond, 10);
    EXPECT_LT(beyond, 80);
    Touch(TouchPhase::Ended, {150, 150});
    for (int i = 0; i < 100; ++i) Frame();
    EXPECT_NEAR(content->Rectangle()->AnchoredPosition().y, top, 0.5f);

    // The wheel, towards the player and back beyond the start.
    input.FeedMouse({150, 150});
    input.FeedWheel({0, -1}), Frame();
    EXPECT_NEAR(content->Rectangle()->AnchoredPosition().y, top + 60, 0.5f);
    input.FeedWheel({0, 3}), Frame(), Frame();
    EXPECT_NEAR(content->Rectangle()->AnchoredPosition().y, top, 0.5f);
}
}  // namespace engine
