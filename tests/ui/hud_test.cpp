/*
 * Checks the two touch controls of the game's display, a stick for walking and a pan for looking
 * round and zooming. Each fixture builds its control from plain boxes and pictures and writes what
 * the callbacks report into told. The tests feed touches, keys or the wheel and compare the
 * reports; both Told methods empty the list, so each question covers what came since the last one.
 * A stick's drag takes three touches: the press, a first move that places the stick, and a second
 * one that steers.
 */
#include "engine/ui/interface_test.h"
#include "engine/ui/scroll_view.h"
#include "ui/hud/joy_stick.h"
#include "ui/hud/touch_pan.h"

using namespace engine;
using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

// --- the stick -------------------------------------------------------------------------------------------------------

/// In the lower left corner; a unit of its canvas is a pixel.
struct JoyStickTest : InterfaceTest {
    // Made before the constructor's body runs, which hangs the parts of the stick below it.
    SceneObject* object = Box("Stick", {0, 0, 300, 300});
    Glimora::Panel::JoyStick* stick = nullptr;
    std::vector<vec2> told;

    JoyStickTest() {
        root->AddComponent<CanvasScaler>()->referenceResolution = {800, 600};
        Box("MoveArea", {0, 0, 300, 300}, object);
        for (const char* name : {"HotArea", "HotArea2"}) Box(name, {0, 0, 10, 10}, object)->AddComponent<Image>();
        Image* ring = Picture("Ring", {100, 100, 100, 100}, {}, object);
        Image* knob = Picture("Knob", {100, 100, 100, 100}, {}, object);
        stick = object->AddComponent<Glimora::Panel::JoyStick>();
        stick->background = ring, stick->joyStickHandler = knob;
        stick->actionNavigateChange = [this](float x, float y) { told.push_back({x, y}); };
        Frame();
        // Drops what the stick may have told in its first frame.
        told.clear();
    }
    // The callback writes into told, a member that is gone by the time the base class is
    // destroyed. So the world has to end here, while the list still exists.
    ~JoyStickTest() override { world.Shutdown(); }  // it tells its end
    vec2 Told() {
        // A stick tells values from -1 to 1, so -9 can only mean that nothing was told.
        vec2 last = told.empty() ? vec2(-9) : told.back();
        told.clear();
        return last;
    }
    vec2 Knob() { return vec2(stick->joyStickHandler->GetTransform().Position()); }
};

TEST_F(JoyStickTest, FollowsItsFingerFromWhereItWasPressed) {
    Touch(TouchPhase::Began, {180, 160});
    EXPECT_THAT(told, IsEmpty()) << "pressed, not moved";
    Touch(TouchPhase::Moved, {190, 160});
    EXPECT_THAT(told, IsEmpty()) << "it jumps to the finger first";
    EXPECT_EQ(Knob(), vec2(180, 160));
    Touch(TouchPhase::Moved, {190, 160});
    // With returnNormalized the length is left out: 10 pixels to the right already give a full 1.
    EXPECT_EQ(Told(), vec2(1, 0));
    EXPECT_EQ(Knob(), vec2(190, 160));
    Touch(TouchPhase::Moved, {180, 300});
    EXPECT_EQ(Told(), vec2(0, 1));
    // The finger is 140 above the centre at 160, but the knob stops 60 from it, at 220.
    EXPECT_EQ(Knob(), vec2(180, 220)) << "the knob stays within the ring";
    stick->returnNormalized = false;
    Touch(TouchPhase::Moved, {180, 175});
    // Now the length counts: 15 of the 60 pixels that the knob can go are 0.25.
    EXPECT_THAT(Told().y, FloatNear(0.25f, 1e-4f));

    Touch(TouchPhase::Began, {120, 160}, 1);
    Touch(TouchPhase::Ended, {120, 160}, 1);
    // Told emptied the list just before, so this value was told anew while the second finger came
    // and went.
    EXPECT_THAT(Told().y, FloatNear(0.25f, 1e-4f)) << "a second finger changes nothing, its release neither";
    Touch(TouchPhase::Ended, {180, 175});
    EXPECT_EQ(Told(), vec2(0));
}

TEST_F(JoyStickTest, LetsGoWhenItsFingerIsLostOrItDisappears) {
    Touch(TouchPhase::Began, {180, 160}), Touch(TouchPhase::Moved, {190, 160}), Touch(TouchPhase::Moved, {191, 160});
    EXPECT_EQ(Told(), vec2(1, 0));
    Touch(TouchPhase::Canceled, {190, 160});
    EXPECT_EQ(Told(), vec2(0));
    for (SceneObject* hidden : {object, root}) {  // with the root the event system goes first, and lifts the finger
        Touch(TouchPhase::Began, {180, 160}), Touch(TouchPhase::Moved, {190, 160}),
            Touch(TouchPhase::Moved, {191, 160});
        EXPECT_EQ(Told(), vec2(1, 0));
        hidden->SetActive(false);
        // No frame has run since the object was hidden: the 0 must come from the hiding itself.
        EXPECT_EQ(Told(), vec2(0)) << "or the hero would walk on for ever";
        // The finger is still down for the input, so it is lifted before the next round presses
        // again.
        Touch(TouchPhase::Ended, {191, 160});
        hidden->SetActive(true);
    }
}

TEST_F(JoyStickTest, ScriptsHideAndShowItAtRest) {
    for (bool shown : {false, true}) {
        stick->defaultShowJoyStick = shown;
        // Called directly, without a touch; defaultShowJoyStick alone decides whether the ring is
        // left visible.
        stick->OnActionRelease();
        EXPECT_EQ(stick->background->Owner().ActiveSelf(), shown);
    }
}

TEST_F(JoyStickTest, KeysWinOverTheFinger) {
    Touch(TouchPhase::Began, {180, 160}), Touch(TouchPhase::Moved, {190, 160}), Touch(TouchPhase::Moved, {191, 160});
    input.FeedKey("w", true), input.FeedKey("d", true);
    Frame();
    // Up and right together are brought to length 1, which makes 0.7071 on each axis.
    EXPECT_THAT(Told().x, FloatNear(0.7071f, 1e-3f));
    input.FeedKey("w", false), input.FeedKey("d", false);
    Frame();
    EXPECT_THAT(told, ElementsAre(vec2(0), vec2(1, 0))) << "once 0, then the finger again";
    Touch(TouchPhase::Ended, {191, 160});
    input.FeedKey("w", true);
    Frame();
    EXPECT_EQ(Told(), vec2(0, 1));
    // The key w is still down here; ignoring the keys has to end its walk with a 0.
    stick->ignoreProcessKey = true;  // a text is written from now on
    Frame();
    EXPECT_EQ(Told(), vec2(0));
}

TEST_F(JoyStickTest, TellsWhenItIsWiggled) {
    int shakes = 0;
    stick->actionInputShake = [&] { ++shakes; };
    stick->SetInputShakeActive(true);
    Touch(TouchPhase::Began, {150, 150}), Touch(TouchPhase::Moved, {151, 150});
    auto flip = [&](int times) {
        // Swings between 170 and 130, either side of the press at 150. Three moves cross the
        // middle twice, six cross it five times, and these five must give one shake, not several.
        for (int i = 0; i < times; ++i) Touch(TouchPhase::Moved, {i % 2 ? 130 : 170, 150});
    };
    flip(3);
    EXPECT_EQ(shakes, 0) << "twice through the middle";
    Frame(1.1);
    flip(6);
    EXPECT_EQ(shakes, 1);
}

// --- the pan ---------------------------------------------------------------------------------------------------------

struct TouchPanTest : InterfaceTest {
    // The right half of the screen; "Beside" covers the left half, so touches there land on
    // something that is not the pan.
    SceneObject* object = Box("Pan", {400, 0, 400, 600});
    Glimora::Panel::TouchPan* pan = nullptr;
    std::vector<std::string> told;

    TouchPanTest() {
        object->AddComponent<Image>();
        Picture("Beside", {0, 0, 400, 600});
        pan = object->AddComponent<Glimora::Panel::TouchPan>();
        // Makes a callback that notes a fixed word. `what` is copied into it, since the callback
        // outlives this call.
        auto note = [this](std::string what) { return [this, what] { told.push_back(what); }; };
        pan->actionPress = [this](PointerEventData*) { told.push_back("press"); };
        pan->actionRelease = note("release"), pan->actionClick = note("click");
        pan->actionDrag = [this](vec2 way) { told.push_back(Print("drag {} {}", way.x, way.y)); };
        pan->actionZoom = [this](float amount) { told.push_back(Print("zoom {}", amount)); };
        Frame();
    }
    std::vector<std::string> Told() { return std::exchange(told, {}); }
};

TEST_F(TouchPanTest, TellsTapsAndDragsApart) {
    Tap({500, 300});
    EXPECT_THAT(Told(), ElementsAre("press", "release", "click"));
    Touch(TouchPhase::Began, {500, 300}), Touch(TouchPhase::Moved, {520, 300}), Touch(TouchPhase::Moved, {525, 310});
    Touch(TouchPhase::Ended, {525, 310});
    auto drag = Told();
    // A drag tells the step since the last move, 525 - 520 and 310 - 300, not the way from the
    // press.
    EXPECT_THAT(drag, testing::Contains("drag 5 10"));
    EXPECT_THAT(drag, testing::Not(testing::Contains("click")));
    input.FeedMouse({500, 300}), input.FeedWheel({0, 1});
    Frame();
    EXPECT_THAT(Told(), ElementsAre("zoom -2"));
}

TEST_F(TouchPanTest, PinchesOnlyWithFingersThatWerePressedOnIt) {
    // Finger 7 stays down to the end of the test, so what follows must hold with a foreign finger
    // on the screen.
    Touch(TouchPhase::Began, {100, 300}, 7);  // the left thumb on the stick
    Touch(TouchPhase::Began, {500, 300}, 1);
    Touch(TouchPhase::Moved, {520, 300}, 1), Touch(TouchPhase::Moved, {530, 300}, 1);
    EXPECT_THAT(Told(), ElementsAre("press", "drag 20 0", "drag 10 0")) << "the right one still looks round";

    Touch(TouchPhase::Began, {630, 300}, 2);
    EXPECT_TRUE(pan->isInGestureZoom);
    Told();
    Touch(TouchPhase::Moved, {640, 300}, 2);
    // The distance of the fingers grows from 630 - 530 = 100 to 640 - 530 = 110; the zoom is the
    // old one less the new one.
    EXPECT_THAT(Told(), ElementsAre("zoom -10"));
    Touch(TouchPhase::Moved, {0, 300}, 7);
    EXPECT_THAT(Told(), IsEmpty()) << "the left thumb zooms nothing";
    Touch(TouchPhase::Began, {700, 300}, 3);
    // Two fingers make the pinch. A third is not counted, and lifting it must not take one of the
    // two away.
    EXPECT_EQ(pan->fingerCount, 2);
    Touch(TouchPhase::Ended, {700, 300}, 3);
    EXPECT_EQ(pan->fingerCount, 2);

    Touch(TouchPhase::Ended, {640, 300}, 2), Touch(TouchPhase::Ended, {530, 300}, 1);
    Told();
    Touch(TouchPhase::Began, {600, 300}, 4), Touch(TouchPhase::Moved, {600, 330}, 4);
    EXPECT_THAT(Told(), ElementsAre("press", "drag 0 30")) << "lifted, it looks again";
}

TEST_F(TouchPanTest, HandsDragsToItsScrollView) {
    SceneObject* list = Box("List", {400, 0, 100, 100});
    auto* scroll = list->AddComponent<ScrollView>();
    scroll->content = Box("Rows", {0, 0, 100, 1000}, list)->Rectangle();
    scroll->movementType = MovementType::Unrestricted;
    pan->scroll = scroll;
    // The list was made later and would lie above the pan. Put last among its siblings, the pan
    // gets the touches and can hand them on.
    object->SetSiblingIndex(99);
    auto drag = [&] {
        Touch(TouchPhase::Began, {450, 50}), Touch(TouchPhase::Moved, {450, 80}), Touch(TouchPhase::Moved, {450, 90});
        Touch(TouchPhase::Ended, {450, 90});
        return Told();
    };
    float before = scroll->content->AnchoredPosition().y;
    // The movement goes to the scroll view, so no drag is told, and no click either, as the finger
    // did move.
    EXPECT_THAT(drag(), ElementsAre("press", "release"));
    EXPECT_NE(scroll->content->AnchoredPosition().y, before);
    // With isDragItem the pan tells its drags again even though it has a scroll view.
    pan->isDragItem = true;
    EXPECT_THAT(drag(), testing::Contains("drag 0 10"));
}
