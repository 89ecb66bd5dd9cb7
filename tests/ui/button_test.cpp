/*
 * Drives buttons with simulated touches and compares the order of their callbacks with the
 * expected one. Make gives a button recorders that append to one shared list, and Told hands that
 * list over and empties it, so a check sees what happened since the last one. Wait lets time pass
 * in short frames, which the long press, the cool-down and the double click depend on. The later
 * tests cover buttons that are disabled, copied, destroyed by their own click or stacked on each
 * other, and the component that turns graphics grey.
 */
#include "ui/controls/button.h"

#include "engine/base/log.h"
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"
#include "ui/controls/gray_state.h"
#include "ui/controls/tweens.h"

using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

struct ButtonTest : InterfaceTest {
    std::vector<std::string> told;

    // Press and release are recorded under fixed words, but a click under the button's name, so
    // that tests with several buttons can tell who was clicked.
    template <class T = UIButton>
    T* Make(const std::string& name, Rect place = {100, 100, 100, 50}, SceneObject* parent = nullptr) {
        T* button = Picture(name, place, {}, parent)->Owner().AddComponent<T>();
        button->actionPress = [this] { told.push_back("press"); };
        button->actionRelease = [this] { told.push_back("release"); };
        button->actionClick = [this, name] { told.push_back(name); };
        return button;
    }
    std::vector<std::string> Told() { return std::exchange(told, {}); }
    void Wait(double seconds) {
        // The limit lies just above zero because repeated subtraction of 0.05 may leave a tiny
        // rest, which would cost an extra frame.
        for (; seconds > 0.001; seconds -= 0.05) Frame(0.05);
    }
    const vec2 on{150, 120};
};

TEST_F(ButtonTest, TapsClicksAndLongPresses) {
    UIButton* button = Make("click");
    button->actionExit = [&] { told.push_back("exit"); };
    Tap(on);
    EXPECT_THAT(Told(), ElementsAre("press", "release", "click", "exit"));
    button->actionExit = nullptr, button->actionPress = nullptr, button->actionRelease = nullptr;

    // The first click was at the start, so a tap after 0.3 seconds is dropped and one after 0.6
    // counts. The dropped tap must not start the 0.5 seconds again, or the second would be lost as
    // well.
    button->clickCd = 0.5;
    Wait(0.3), Tap(on);
    EXPECT_THAT(Told(), IsEmpty());
    Wait(0.3), Tap(on);
    EXPECT_THAT(Told(), ElementsAre("click"));
    button->clickCd = 0;

    Wait(1);
    button->actionLongPress = [&] { told.push_back("long"); };
    // The long press comes between 0.9 and 1.1 seconds, while the finger is still down. Without a
    // double click set, letting go afterwards still clicks.
    Touch(TouchPhase::Began, on), Wait(0.9);
    EXPECT_THAT(Told(), IsEmpty());
    Wait(0.2);
    Touch(TouchPhase::Ended, on);
    EXPECT_THAT(Told(), ElementsAre("long", "click"));

    // With a double click set, the single one waits for it, and a long press swallows it.
    button->actionDoubleClick = [&] { told.push_back("double"); };
    button->actionMultiClick = [&](int clicks) { told.push_back(std::to_string(clicks)); };
    // A single tap is held back for between 0.2 and 0.4 seconds, until no second one can follow.
    Wait(1), Tap(on), Wait(0.2);
    EXPECT_THAT(Told(), IsEmpty());
    Wait(0.2);
    EXPECT_THAT(Told(), ElementsAre("click"));
    Wait(1), Tap(on), Tap(on), Wait(1);
    EXPECT_THAT(Told(), ElementsAre("double"));
    // The double click is told at the second tap; the count follows once the series is over, and
    // for exactly two taps it is left out.
    Tap(on), Tap(on), Tap(on), Wait(1);
    EXPECT_THAT(Told(), ElementsAre("double", "3"));
    Touch(TouchPhase::Began, on), Wait(1.1), Touch(TouchPhase::Ended, on), Wait(1);
    EXPECT_THAT(Told(), ElementsAre("long"));

    // Two fingers hold it: one long press.
    Touch(TouchPhase::Began, on), Touch(TouchPhase::Began, on, 1), Wait(1.2);
    EXPECT_THAT(Told(), ElementsAre("long"));
    Touch(TouchPhase::Ended, on), Touch(TouchPhase::Ended, on, 1), Wait(1), Told();

    // One that ends beside the button does not cost the next tap its click.
    Touch(TouchPhase::Began, on), Wait(1.1), Touch(TouchPhase::Moved, {600, 500}), Touch(TouchPhase::Ended, {600, 500}),
        Wait(1);
    EXPECT_THAT(Told(), ElementsAre("long"));
    // If the mark that swallows the click outlived the long press, this tap would be lost.
    Tap(on), Wait(1);
    EXPECT_THAT(Told(), ElementsAre("click"));
}

TEST_F(ButtonTest, LeavingEndsALongPressAndADragEndsInSilence) {
    Image* view = Picture("view", {0, 0, 400, 400}, {0.5f, 0.5f, 0.5f, 1});
    auto* scroll = view->Owner().AddComponent<ScrollView>();
    scroll->content = Box("content", {0, 0, 400, 800}, &view->Owner())->Rectangle();
    UIButton* button = Make("click", {100, 100, 100, 50}, &scroll->content->Owner());
    auto* bounce = button->Owner().AddComponent<ScaleTween>();
    bounce->_duration = 0.1f;
    Touch(TouchPhase::Began, on), Wait(0.3);
    EXPECT_FLOAT_EQ(button->GetTransform().LocalScale().x, 1.1f);
    // Moving 40 units makes it a drag of the scroll view. The button then drops its press: no
    // release, no click, and the scale goes back to 1.
    Touch(TouchPhase::Moved, on + vec2(0, 40));
    Touch(TouchPhase::Ended, on + vec2(0, 40));
    EXPECT_THAT(Told(), ElementsAre("press"));
    EXPECT_FLOAT_EQ(button->GetTransform().LocalScale().x, 1);
    EXPECT_FALSE(button->isPress);
    // The drag has moved the content, so it is placed where the touch point hits the button again,
    // and left to settle.
    scroll->content->SetAnchoredPosition({200, 400});
    scroll->StopMovement();
    Wait(0.5);

    button->actionLongPress = [&] { told.push_back("long"); };
    button->actionExit = [&] { told.push_back("exit"); };
    // Without the scroll view the next movement is no drag, so what is tested is the finger
    // leaving the button.
    scroll->SetEnabled(false);
    // 0.5 seconds on the button and 1 beside it would be enough for a long press, but leaving has
    // ended it. The finger is still down, so isPointDown holds until the window loses focus.
    Touch(TouchPhase::Began, on), Wait(0.5), Touch(TouchPhase::Moved, {300, 300}), Wait(1);
    EXPECT_THAT(Told(), ElementsAre("press", "exit"));
    EXPECT_TRUE(button->isPointDown);
    world.SetFocused(false);
    EXPECT_FALSE(button->isPointDown);
    EXPECT_FLOAT_EQ(button->GetTransform().LocalScale().x, 1);
}

TEST_F(ButtonTest, DisabledOnesAreGreyAndSilent) {
    UIButton* button = Make("click");
    Text* label = Box("label", {0, 0, 100, 50}, &button->Owner())->AddComponent<Text>();
    label->SetColor({1, 0, 0, 1});
    UIButton* copy = nullptr;
    {  // the label's colour is taken when the button is created
        SceneObject* holder = world.NewObject("later", root, true);
        holder->Rectangle()->Stretch();
        // The button must not start before btnText is set, or it would have no label to take the
        // colour from.
        holder->SetActive(false);
        copy = Make("copy", {300, 100, 100, 50}, holder);
        copy->btnText = label;
        holder->SetActive(true);
    }
    auto* gray = copy->Owner().AddComponent<SceneObjectGrayState>();
    gray->goColorList = {{&copy->Owner()}};
    gray->ProcessChange();
    copy->SetState(false);
    EXPECT_EQ(label->GetColor(), copy->btnGrayTextColor);
    EXPECT_EQ(copy->TargetGraphic()->GetColor(), (Color{0.5f, 0.5f, 0.5f, 1}));
    Tap({350, 120});
    EXPECT_THAT(Told(), IsEmpty());
    copy->SetState(true);
    EXPECT_EQ(label->GetColor(), (Color{1, 0, 0, 1}));
    EXPECT_EQ(copy->TargetGraphic()->GetColor(), (Color{1, 1, 1, 1}));

    // Disabled before its page opens, and copied while it is grey.
    SceneObject* page = Box("page", {0, 0, 100, 100});
    page->SetActive(false);
    UIButton* early = Make("early", {}, page);
    early->btnText = Box("label", {}, &early->Owner())->AddComponent<Text>();
    early->btnText->SetColor({1, 0, 0, 1});
    // The button has not started yet, but it has to remember the red before it paints the label
    // grey.
    early->SetState(false);
    page->SetActive(true);
    // The list is complete before the first pass, so the copy is made while the original is still
    // disabled. It must know the red too, although its label shows grey at that moment.
    for (UIButton* made : {early, Instantiate(early->Owner(), page)->GetComponent<UIButton>()}) {
        EXPECT_EQ(made->btnText->GetColor(), made->btnGrayTextColor);
        made->SetState(true);
        EXPECT_EQ(made->btnText->GetColor(), (Color{1, 0, 0, 1}));
        made->SetState(false);
    }

    // A copy keeps the colour that the label was given since.
    early->SetState(true);
    early->btnText->SetColor({0, 1, 0, 1});
    UIButton* coloured = Instantiate(early->Owner(), page)->GetComponent<UIButton>();
    coloured->SetState(true);
    EXPECT_EQ(coloured->btnText->GetColor(), (Color{0, 1, 0, 1}));

    // Switched off while it is held: the press ends without a word.
    button->actionLongPress = [&] { told.push_back("long"); };
    button->Owner().AddComponent<ScaleTween>()->_duration = 0.1f;
    Touch(TouchPhase::Began, on), Wait(0.2);
    button->SetState(false);
    // The hold goes on well past the time of a long press, and neither that nor letting go may be
    // told.
    Wait(1.5), Touch(TouchPhase::Ended, on);
    EXPECT_THAT(Told(), ElementsAre("press"));
    EXPECT_FALSE(button->isPress || button->isPointDown);
    EXPECT_FLOAT_EQ(button->GetTransform().LocalScale().x, 1);

    button->SetState(true);
    // With no finger down there is nothing to release. During a press it ends the press with a
    // release but without a click.
    button->ReleasePoint();
    EXPECT_THAT(Told(), IsEmpty());
    Touch(TouchPhase::Began, on);
    button->ReleasePoint();
    EXPECT_THAT(Told(), ElementsAre("press", "release"));
}

TEST_F(ButtonTest, AClickThatEndsItsOwnPanel) {
    UIButton* button = Make("click");
    // The callback destroys the button that is calling it, so the button may not touch its own
    // members once the callback returns. The Ref turns false when its object is gone, and the
    // extra frame shows that input copes with it.
    button->actionClick = [&] { DestroyNow(&button->Owner()); };
    Ref<UIButton> ref = button;
    Tap(on);
    EXPECT_FALSE(ref);
    Frame();
}

TEST_F(ButtonTest, FilterButtonsPassTheirClickOn) {
    Make("below");
    auto* filter = Make<UIRaycastFilterButton>("filter");
    filter->actionPress = nullptr, filter->actionRelease = nullptr;
    Tap(on);
    // The lower button still records press and release, so this also shows that just the click is
    // passed on.
    EXPECT_THAT(Told(), ElementsAre("filter", "below"));
    // Its own icon lies on the second level now.
    Picture("icon", {0, 0, 100, 50}, {}, &filter->Owner());
    Tap(on);
    EXPECT_THAT(Told(), ElementsAre("filter", "below"));
    // Nothing lies that deep under the finger, so the click ends with the filter.
    filter->level = 9;
    Tap(on);
    EXPECT_THAT(Told(), ElementsAre("filter"));
    // Another one above it, with an icon, too: each is told once, from the top down.
    filter->level = 2;
    auto* upper = Make<UIRaycastFilterButton>("upper");
    upper->actionPress = nullptr, upper->actionRelease = nullptr;
    Picture("icon", {0, 0, 100, 50}, {}, &upper->Owner());
    Tap(on);
    EXPECT_THAT(Told(), ElementsAre("upper", "filter", "below"));
    // A panel that is one, with a plain picture over the button in it: nothing behind the panel hears of the tap.
    auto* panel = Make<UIRaycastFilterButton>("panel");
    panel->actionPress = nullptr, panel->actionRelease = nullptr;
    Make("inner", {0, 0, 100, 50}, &panel->Owner());
    Picture("picture", {0, 0, 100, 50}, {}, &panel->Owner());
    Tap(on);
    EXPECT_THAT(Told(), ElementsAre("panel", "inner"));
}

TEST_F(ButtonTest, EachClickOfAFrameCounts) {
    Make("click")->actionPress = nullptr;
    // All six events arrive before a frame runs, so they must be worked off as a sequence and not
    // as the last state of the finger.
    for (int i = 0; i < 3; ++i) input.FeedTouch(0, TouchPhase::Began, on), input.FeedTouch(0, TouchPhase::Ended, on);
    Frame(0.2), Frame(0.2);
    EXPECT_EQ(std::ranges::count(told, "click"), 3);
}

TEST_F(ButtonTest, GreyStateTakesColoursOnceAndEachObjectOnce) {
    Image* a = Picture("a", {0, 0, 10, 10}, {1, 0, 0, 1});
    SceneObject* plain = Box("plain", {0, 0, 10, 10});
    auto* gray = root->AddComponent<SceneObjectGrayState>();
    // The second entry repeats an object and the third has nothing to colour; both are reported
    // and emptied, but keep their places in the list.
    gray->goColorList = {{&a->Owner(), {0, 1, 0, 1}, {1, 0, 0, 1}}, {&a->Owner()}, {plain}};
    std::vector<std::string> warnings;
    int listener = AddLogListener([&](const LogLine& line) { warnings.push_back(line.text); });
    // Nothing changes colour yet, because the entries have not been taken over. The state is
    // remembered and applied by ProcessChange, with a plain grey and not a colour written in the
    // entry.
    gray->SetGray(true);
    EXPECT_EQ(a->GetColor(), (Color{1, 0, 0, 1}));
    gray->ProcessChange();
    RemoveLogListener(listener);
    EXPECT_THAT(warnings, ElementsAre("sceneObject a is already exist", "plain need a graphic"));
    EXPECT_EQ(a->GetColor(), (Color{0.5f, 0.5f, 0.5f, 1}));
    EXPECT_FALSE(gray->goColorList[1].go || gray->goColorList[2].go);
    gray->SetGray(false);
    EXPECT_EQ(a->GetColor(), (Color{1, 0, 0, 1}));
}
