/*
 * Checks that gestures handed to the input manager by scripts reach the listeners of its events,
 * in C++ as well as in Lua. The manager is registered with the facade, where both sides find the
 * same instance. One listener for each event writes its name and arguments into a text, so a
 * single comparison covers order and values. A second script then replaces or removes listeners
 * from the Lua side.
 */
#include "entities/input_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/phone/phone.h"
#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ::Mgr {

TEST(InputManagerTest, ScriptsReachIt) {
    // Scripts reach these members by name, so they are listed exactly as scripts spell them;
    // renaming one in C++ makes it show up as missing.
    EXPECT_THAT(MissingFromList(R"(
ZQ.Mgr.InputManager: () eventInGameNaviClick eventInGameNaviMove eventInGameCameraDragStart eventInGameCameraDrag
    eventInGameFlyDirectionDrag eventInGameCameraDragEnd eventInGameAvaterDrag eventInGameCameraZoom
    eventInGameCameraLookAtSwitch eventInGameCameraSetPosition eventInGameShake InGameNaviClick InGameNaviMove
    InGameFlyDirectionDrag InGameCameraDragStart InGameCameraDrag InGameCameraDragEnd InGameAvaterDrag
    InGameCameraZoom InGameCameraSetPosition InGameShake Vibrate)"),
                testing::IsEmpty());
}

TEST(InputManagerTest, GesturesReachWhoeverListens) {
    GameTest game;
    game.StartScripts();
    engine::Ptr<InputManager> made = engine::Make<InputManager>();
    // The manager is filed under its type, which is how the facade's accessor finds it. `made`
    // holds on to the instance for the length of the test.
    game.Facade().AddManager(&engine::TypeFor<InputManager>(), made.Get());
    InputManager* input = FrameworkFacade::inputManager();
    ASSERT_EQ(input, made.Get());

    std::string heard;
    auto note = [&](const char* what, auto... numbers) {
        // Each call becomes the name, its numbers with a space before each, and a semicolon, such
        // as "click 1 2;".
        heard += what, ((heard += engine::Print(" {}", numbers)), ...), heard += ";";
    };
    input->eventInGameNaviClick.Add([&](engine::vec2 p) { note("click", p.x, p.y); });
    input->eventInGameNaviMove.Add([&](engine::vec2 p) { note("move", p.x, p.y); });
    input->eventInGameFlyDirectionDrag.Add([&](engine::vec2 p) { note("fly", p.x, p.y); });
    input->eventInGameCameraDragStart.Add([&] { note("start"); });
    input->eventInGameCameraDrag.Add([&](engine::vec2 p) { note("drag", p.x, p.y); });
    input->eventInGameCameraDragEnd.Add([&] { note("end"); });
    input->eventInGameAvaterDrag.Add([&](engine::vec2 p) { note("avatar", p.x, p.y); });
    input->eventInGameCameraZoom.Add([&](float by) { note("zoom", by); });
    input->eventInGameCameraLookAtSwitch.Add([&](bool on) { note("look", on); });
    input->eventInGameCameraSetPosition.Add(
        [&](engine::vec3 angle, float distance) { note("set", angle.x, angle.y, angle.z, distance); });
    input->eventInGameShake.Add([&] { note("shake"); });
    // Lua tables with x and y, or x, y and z, arrive as vectors. The look-at switch has no InGame
    // method in the list above, so the script raises that event itself with Call.
    game.Lua().DoString(R"(
        local input = ZQ.AppFacade.inputManager
        local p = {x = 1, y = 2}
        input:InGameNaviClick(p) input:InGameNaviMove(p) input:InGameFlyDirectionDrag(p) input:InGameCameraDragStart()
        input:InGameCameraDrag(p) input:InGameCameraDragEnd() input:InGameAvaterDrag(p) input:InGameCameraZoom(0.5)
        input.eventInGameCameraLookAtSwitch:Call(true)
        input:InGameCameraSetPosition({x = 1, y = 2, z = 3}, 4) input:InGameShake() input:Vibrate()
        ZQ.Mgr.InputManager():InGameShake()      -- nobody listens to this one)");
    EXPECT_EQ(heard, "click 1 2;move 1 2;fly 1 2;start;drag 1 2;end;avatar 1 2;zoom 0.5;look true;set 1 2 3 4;shake;");
    // Vibrate raises no event; it goes to the phone, which counts it.
    EXPECT_EQ(game.world.Get<engine::Phone>().vibrations, 1);

    heard.clear();
    // Assigning a function to an event drops the listeners it had, the C++ ones too, while Add
    // puts another behind it. The first sets drag to 1 * 10 + 2 = 12 and the second makes it 13;
    // in the other order the second would find no number to add to. Setting nil leaves an event
    // that can still be raised.
    game.Lua().DoString(R"(
        local input = ZQ.AppFacade.inputManager
        input.eventInGameCameraDrag = function(p) drag = p.x * 10 + p.y end
        input.eventInGameCameraDrag:Add(function() drag = drag + 1 end)
        input.eventInGameShake = nil
        input:InGameCameraDrag({x = 1, y = 2}) input:InGameShake())");
    EXPECT_EQ(heard, "");
    EXPECT_EQ(game.Lua().lua()->Globals().Get("drag", 0), 13);
}
}  // namespace ZQ::Mgr
