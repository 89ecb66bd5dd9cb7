/*
 * Feeds keys, buttons, touches and text to an Input and checks what game code sees of them frame
 * by frame. The order matters throughout: events are fed first, a frame is run, and then the
 * queries are made. Where more changes of one key or finger arrive than a single frame can show,
 * the tests run further frames until the rest has come out. EditText switches between playing and
 * writing, which decides whether a press counts as a key or as text. The last two tests start from
 * SDL events and so also cover their translation into Feed calls.
 */
#include "engine/input/input.h"

#include <SDL2/SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/input/sdl_input.h"
#include "engine/scene/world.h"

namespace engine {

// The world stands before the reference because members are initialised in the order of their
// declaration, and the Input is fetched from that world.
struct InputTest : testing::Test {
    World world;
    Input& input = world.Get<Input>();
    void Frame(double seconds = 0.02) { world.Frame(seconds); }
};

TEST_F(InputTest, NothingThatHappenedBetweenTwoFramesIsLost) {
    // One frame shows one change of a key. Down, up, down therefore takes three frames to come
    // out, and the fourth finds the key merely held.
    input.FeedKey("a", true), input.FeedKey("a", false), input.FeedKey("a", true);
    Frame();
    EXPECT_TRUE(input.KeyDown("a") && input.Key("a"));
    Frame();
    EXPECT_TRUE(input.KeyUp("a") && !input.Key("a"));
    Frame();
    EXPECT_TRUE(input.KeyDown("a"));
    Frame();
    EXPECT_TRUE(!input.KeyDown("a") && input.Key("a"));

    input.FeedTouch(0, TouchPhase::Began, {10, 10});
    // The two moves of 10 are folded into the moment of lifting, which is why the first Ended
    // below carries a delta of 20.
    input.FeedTouch(0, TouchPhase::Moved, {20, 10});
    input.FeedTouch(0, TouchPhase::Moved, {30, 10});
    input.FeedTouch(0, TouchPhase::Ended, {30, 10});
    input.FeedTouch(0, TouchPhase::Began, {30, 10});
    input.FeedTouch(0, TouchPhase::Ended, {30, 10});
    std::vector<std::pair<TouchPhase, float>> lived, seen;
    for (int i = 0; i < 3; ++i) {
        Frame();
        // Inside the callback Touches() shows one moment of the frame, outside it the frame as a
        // whole. The short first press is thus found in "lived" but not in "seen".
        input.EachMoment([&] {
            for (auto& touch : input.Touches()) lived.emplace_back(touch.phase, touch.delta.x);
        });
        for (auto& touch : input.Touches()) seen.emplace_back(touch.phase, touch.delta.x);
    }
    using P = std::pair<TouchPhase, float>;
    EXPECT_THAT(lived, testing::ElementsAre(P(TouchPhase::Began, 0), P(TouchPhase::Ended, 20), P(TouchPhase::Began, 0),
                                            P(TouchPhase::Ended, 0)));
    EXPECT_THAT(seen, testing::ElementsAre(P(TouchPhase::Began, 0), P(TouchPhase::Ended, 0))) << "the last press";
}

TEST_F(InputTest, AFrameOfManyMomentsIsSeenAsAWhole) {
    // These two fingers get a frame of their own, so that the next one begins with both already
    // down.
    input.FeedTouch(1, TouchPhase::Began, {0, 0}), input.FeedTouch(2, TouchPhase::Began, {0, 50});
    Frame();
    // One finger drags all the time, another one goes up, a third one taps twice; so does the mouse.
    for (int tap = 0; tap < 2; ++tap) {
        input.FeedTouch(1, TouchPhase::Moved, {10.0f * float(tap + 1), 0});
        input.FeedTouch(3, TouchPhase::Began, {100, 0}), input.FeedTouch(3, TouchPhase::Ended, {100, 0});
        // The loop lifts finger 2 twice, yet it must be listed once.
        input.FeedTouch(2, TouchPhase::Ended, {0, 50});
        input.FeedButton(0, true), input.FeedButton(0, false);
    }
    Frame();
    std::string seen;
    for (auto& touch : input.Touches()) seen += Print("{} {} {}, ", touch.fingerId, int(touch.phase), touch.delta.x);
    // Each group is finger, phase, delta. Finger 1 went from 0 to 10 to 20, so its moves add up to
    // 20. Finger 3 counts as begun although it has already lifted; its end is left for the next
    // frame.
    EXPECT_EQ(seen, "1 1 20, 2 3 0, 3 0 0, ");
    EXPECT_TRUE(input.ButtonDown(0) && input.Button(0));
    Frame();
    // Finger 1, still down, and finger 3, whose end shows now. Finger 2 is gone.
    EXPECT_EQ(input.TouchCount(), 2);
    EXPECT_TRUE(input.ButtonUp(0) && !input.Button(0));
}

TEST_F(InputTest, TypingNeverWaitsForTheNextFrame) {
    for (const char* key : {"a", "b", "a"}) input.FeedKey(key, true), input.FeedText(key), input.FeedKey(key, false);
    input.FeedKey("left ctrl", true), input.FeedKey("v", true), input.FeedKey("v", false);
    input.FeedKey("left ctrl", false), input.FeedKey("left", true);
    Frame(0.5);
    EXPECT_EQ(input.Text(), "aba");
    std::string typed;
    for (auto& one : input.TypedNow()) typed += (one.control ? "^" : "") + one.key + one.text + " ";
    // A press and its text are separate entries, hence every letter twice. Releases add none, and
    // ctrl itself already counts as pressed with control.
    EXPECT_EQ(typed, "a a b b a a ^left ctrl ^v left ");
    EXPECT_TRUE(input.KeyDown("a") && input.KeyDown("b") && input.KeyDown("left"));
    Frame();
    // The second press of "a" has to wait for the release of the first, while "b" and "left" are
    // not held up by it.
    EXPECT_TRUE(input.KeyUp("a") && input.KeyUp("b") && input.Key("left")) << "only what belongs to one key waits";
    Frame();
    EXPECT_TRUE(input.KeyDown("a"));
}

TEST_F(InputTest, WhoWritesPressesNoKeysOfTheGame) {
    auto type = [this](const char* key) { input.FeedKey(key, true), input.FeedText(key), input.FeedKey(key, false); };
    input.FeedKey("w", true);
    Frame();
    type("d");
    // This Rect lives until the end of the statement, while writing goes on until
    // EditText(nullptr), so nothing may depend on it after the call.
    input.EditText(std::make_unique<Rect>().get());
    EXPECT_FALSE(input.Key("w")) << "held since before";
    Frame(), Frame();
    // The key has been down since before the writing began, so its repeated press must not put a
    // letter into the text. Once released and pressed anew, it does.
    input.FeedKey("w", true), input.FeedText("w");  // repeats itself
    Frame();
    EXPECT_EQ(input.Text(), "");
    input.FeedKey("w", false), type("w");
    Frame();
    EXPECT_EQ(input.Text(), "w");
    for (const char* key : {"a", "1", "a"}) type(key);
    input.FeedKey("escape", true);
    Frame();
    EXPECT_TRUE(input.KeyDown("escape") && !input.KeyDown("a") && !input.KeyDown("1") && !input.Key("d"));
    input.EditText(nullptr);
    // "a" was typed twice above. At one change a frame, two presses kept back would need four
    // frames to come out, which these checks span.
    for (int i = 0; i < 5; ++i, Frame()) EXPECT_FALSE(input.KeyDown("a") || input.KeyDown("1")) << "later";
    type("a");
    Frame();
    EXPECT_TRUE(input.KeyDown("a"));
}

TEST_F(InputTest, NothingStaysHeldWhenThePlayerHasGoneElsewhere) {
    input.LetGo();
    Frame();
    EXPECT_FALSE(input.HasMouse()) << "a phone has none after a pause, either";
    input.FeedTouch(1, TouchPhase::Began, {10, 10}), input.FeedButton(0, true), input.FeedKey("w", true);
    Frame();
    // No frame has seen this finger yet when everything is let go, so events still waiting must
    // not bring it back afterwards.
    input.FeedTouch(2, TouchPhase::Began, {20, 10});
    input.LetGo();
    for (int i = 0; i < 3; ++i) Frame();
    EXPECT_TRUE(input.Touches().empty() && !input.AnyKey());
}

TEST_F(InputTest, AxesAndTypedText) {
    input.FeedKey("left", true);
    input.FeedAxis("Vertical", 0.5f);
    // The control character between the two letters is dropped from the text.
    input.FeedText("你\x01好");
    Frame();
    EXPECT_EQ(input.Axis("Horizontal"), -1);
    EXPECT_EQ(input.Axis("Vertical"), 0.5f);
    EXPECT_EQ(input.Text(), "你好");
    Frame();
    EXPECT_EQ(input.Text(), "");
}

TEST_F(InputTest, WindowEventsArriveInPixelsOfThePicture) {
    PictureSize picture{200, 100};
    SDL_Event event{};
    event.type = SDL_MOUSEBUTTONDOWN;
    event.button.button = SDL_BUTTON_RIGHT;
    event.button.x = 10, event.button.y = 0;  // without a window, its pixels are those of the picture
    EXPECT_TRUE(FeedWindowEvent(input, event, picture));
    // SDL_Event is a union, so what is left of the last event would be read as fields of the next
    // one.
    event = {};
    event.type = SDL_FINGERDOWN;
    event.tfinger.x = 0.25f, event.tfinger.y = 0.1f;
    FeedWindowEvent(input, event, picture);
    event = {};
    event.type = SDL_KEYDOWN;
    event.key.keysym.sym = SDLK_AC_BACK;
    FeedWindowEvent(input, event, picture);
    Frame();
    // The middle of the pixel, with y counted from the bottom: 10 + 0.5 and 100 - 0 - 0.5.
    EXPECT_EQ(input.MousePosition(), vec2(10.5f, 99.5f));
    EXPECT_TRUE(input.ButtonDown(1));
    // Fingers come as fractions of the window: 0.25 * 200 = 50 and (1 - 0.1) * 100 = 90.
    EXPECT_NEAR(input.Touches()[0].position.x, 50, 1e-3f);
    EXPECT_NEAR(input.Touches()[0].position.y, 90, 1e-3f);
    EXPECT_TRUE(input.KeyDown("escape"));
}

TEST_F(InputTest, TheInputMethodIsOnWhileATextIsWritten) {
    UseWindowText(input, [] { return PictureSize{200, 100}; });
    EXPECT_FALSE(SDL_IsTextInputActive());
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym = {.sym = 'a', .mod = KMOD_LSHIFT};
    // The same event is fed again below. This one comes before any text is being written and must
    // add no letter, so the result is a single "A".
    FeedWindowEvent(input, event, {200, 100});
    Rect place{10, 10, 50, 20};
    input.EditText(&place);
    EXPECT_TRUE(SDL_IsTextInputActive());
    FeedWindowEvent(input, event, {200, 100});
    Frame();
    EXPECT_EQ(input.Text(), "A") << "the key's own letter, as long as the window tells none";
    input.EditText(nullptr);
    EXPECT_FALSE(SDL_IsTextInputActive());
}
}  // namespace engine
