/*
 * Runs the script kit for panels inside a whole game and checks it from outside. The constructor
 * loads the script, Lua code then builds the scene and registers callbacks, and C++ feeds fingers
 * or the mouse and reads what the callbacks wrote into the list `told`. The first test follows a
 * tap to whatever is foremost, a button, a stick's ring or an object in the world. The second
 * looks for the script's button texts among all texts of the world.
 */
#include "engine/graphics/camera.h"
#include "engine/physics/collider.h"
#include "engine/ui/text.h"
#include "ui/ui_manager_test.h"

/// The short ways that scripts have for panels, as base/scripts/ui/kit.lua defines them.
namespace ZQ::Mgr {
using engine::TouchPhase;
using engine::vec2;

struct KitTest : UIManagerTest {
    engine::Input& input = game.world.Get<engine::Input>();
    KitTest() {
        // The script runs as the body of a function, and what it returns becomes the global `ui`
        // that the tests use.
        game.Lua().DoString("zq.ui = {} ui = (function() " + *engine::ReadFile("base/scripts/ui/kit.lua") + " end)()");
        game.Frames(2);
    }
};

TEST_F(KitTest, ATapMeetsWhatIsSeen) {
    game.world.NewObject("Camera")->AddComponent<engine::Camera>()->Owner().tag = "MainCamera";
    // The tap is registered for the lamp, but its child, the glass, has the collider and is
    // reported as the part. Its middle is at z = 10 and it is 1 thick, so the ray meets its front
    // at 9.5.
    game.Lua().DoString(R"(
        local new = engine.SceneObject.New
        lamp = new("lamp")
        lamp.transform.position = { x = 0, y = 0, z = 10 }
        glass = new("glass", lamp)
        glass:AddComponent(engine.BoxCollider).size = { x = 4, y = 4, z = 1 }
        ui.onTap(lamp, function(part, place) table.insert(told, ("%s at %g"):format(part.name, place.z)) end)
        local canvas = ZQ.AppFacade.uiManager.uiRootCanvas.object
        button = new("button", canvas)
        button.rectangle.sizeDelta = { x = 100, y = 100 }
        button:AddComponent(engine.Image)
        button:AddComponent(engine.Button).onClick:Add(function() table.insert(told, "button") end)
        take())");
    auto finger = [&](TouchPhase phase, vec2 at) { input.FeedTouch(3, phase, at), game.Frames(1); };
    auto mouse = [&](bool down, vec2 at) { input.FeedMouse(at), input.FeedButton(0, down), game.Frames(1); };
    const auto& screen = game.world.Get<engine::Graphics>();
    // `beside` is far enough from the middle to miss the button, which reaches 50 up, and near
    // enough to meet the glass.
    const vec2 middle = vec2(screen.Width(), screen.Height()) / 2.0f, beside = middle + vec2(0, 90);
    for (bool touches : {true, false}) {
        // Presses, waits the given frames and lifts. Only a short press that ends near its start
        // is a tap: 60 pixels aside or 20 frames of holding are too much.
        auto tap = [&](vec2 from, vec2 to, int frames) {
            touches ? finger(TouchPhase::Began, from) : mouse(true, from);
            game.Frames(frames);
            touches ? finger(TouchPhase::Ended, to) : mouse(false, to);
            return Told();
        };
        EXPECT_EQ(tap(beside, beside, 1), "glass at 9.5") << "once, though it was held for two frames";
        EXPECT_EQ(tap(middle, middle, 1), "button");
        EXPECT_EQ(tap({5, 5}, {5, 5}, 1), "") << "the sky";
        EXPECT_EQ(tap(beside, beside + vec2(60, 0), 1), "") << "a drag";
        EXPECT_EQ(tap(beside, beside, 20), "") << "held for long";
    }
    // The stick's area lets taps through, its ring doesn't.
    game.Lua().DoString(R"(
        local stick = button:AddComponent(Glimora.Panel.JoyStick)
        engine.SceneObject.DestroyNow(button:GetComponent(engine.Button))
        stick.background = engine.SceneObject.New("ring", button):AddComponent(engine.Image)
        stick.background.object.rectangle.sizeDelta = { x = 20, y = 20 })");
    // The commas keep the order: press, lift, then read what was told, which is the result.
    auto tap = [&](vec2 at) { return finger(TouchPhase::Began, at), finger(TouchPhase::Ended, at), Told(); };
    game.Frames(1);
    // The ring is 20 wide, so it takes a tap in the middle and not one 30 aside. That one still
    // lies on the stick's object of 100 x 100 and yet has to reach the glass.
    EXPECT_EQ(tap(middle), "");
    EXPECT_EQ(tap(middle + vec2(30, 0)), "glass at 9.5");

    // Without a function the call takes the earlier one away.
    game.Lua().DoString("ui.onTap(lamp)");
    EXPECT_EQ(tap(beside), "");
}

TEST_F(KitTest, ButtonsSpeakTheGamesLanguage) {
    // The question names its own "Ja" but no word for the other button, so "Zurück" can only come
    // from ui.cancel, which has to be set before the question is asked.
    game.Lua().DoString(R"(
        ui.ok, ui.cancel = "Gut", "Zurück"
        ui.ask("Noch einmal?", "", "Ja", function() end))");
    Settle();
    std::string texts;
    game.world.EachRoot([&](SceneObject& root) {
        for (auto* text : root.GetComponentsBelow<engine::Text>()) texts += text->GetText() + " ";
        return false;
    });
    EXPECT_THAT(texts, HasSubstr("Zurück"));
}
}  // namespace ZQ::Mgr
