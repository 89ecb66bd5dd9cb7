/*
 * Checks the panels that show tuning values in a list of input fields and write them back on OK.
 * The fixture builds the bare interface objects, and adding the panel component then makes the
 * fields. The camera test goes the whole round of filling, editing and applying; the other shows
 * that nothing is filled while the player is missing.
 */
#include "diagnostics/adjust_panels.h"

#include <gtest/gtest.h>

#include "camera/camera_view.h"
#include "support/game_test.h"
#include "ui/controls/button.h"
#include "ui/hud/joy_stick.h"
#include "ui/hud/touch_pan.h"

using engine::SceneObject;
using engine::vec3;

struct AdjustPanelTest : testing::Test {
    /// The panel's object with its three children; the panel is added to it by the test.
    SceneObject* NewPanel() {
        engine::World& world = game.world;
        SceneObject* panel = world.NewObject("panel", nullptr, true);
        SceneObject* row = world.NewObject("ItemTemplate", panel, true);
        world.NewObject("ParameterText", row, true)->AddComponent<engine::Text>();
        world.NewObject("InputField", row, true)->AddComponent<engine::InputField>();
        // Switched off, as it serves only as the pattern: there is one input field here, yet the
        // panels end up with 30 and 31.
        row->SetActive(false);
        world.NewObject("Grid", panel, true)->AddComponent<engine::GridLayoutGroup>();
        world.NewObject("OKButton", panel, true)->AddComponent<UIButton>();
        return panel;
    }
    GameTest game;
};

TEST_F(AdjustPanelTest, ChangesTheLiveCameraAndStick) {
    engine::World& world = game.world;
    auto* view = world.NewObject("MainCamera")->AddComponent<ZQ::FwGame::CameraView>();
    view->defaultDistance = 12.5f;
    auto* panel = NewPanel()->AddComponent<AdjustCameraPanel>();
    // The fields exist even though the objects they describe aren't all there yet.
    ASSERT_EQ(panel->inputList.size(), 30u);
    EXPECT_EQ(panel->inputList[6]->GetText(), "") << "something is missing: nothing is filled";

    SceneObject* target = world.NewObject("HP_camera_target");
    target->GetTransform().SetLocalPosition({1, 2, 3});
    SceneObject* stick = world.NewObject("JoyStick", nullptr, true);
    auto* area = stick->AddComponent<engine::BoxCollider>();
    area->SetSize({200, 100, 1}), area->SetCenter({10, 20, 5});
    stick->AddComponent<Glimora::Panel::JoyStick>();
    auto* pan = world.NewObject("TouchPan", nullptr, true)->AddComponent<Glimora::Panel::TouchPan>();
    // Enabling it again makes the panel look for its objects anew and fill the fields.
    panel->SetEnabled(false), panel->SetEnabled(true);
    EXPECT_EQ(panel->inputList[6]->GetText(), "12.5");
    EXPECT_EQ(panel->inputList[13]->GetText(), "2");
    EXPECT_EQ(panel->inputList[15]->GetText(), "200");
    EXPECT_EQ(panel->inputList[20]->GetText(), "0");

    panel->inputList[6]->SetText("20");
    // Text that isn't a number leaves its value as it was, while the other fields still apply.
    panel->inputList[8]->SetText("far away");
    panel->inputList[13]->SetText("1.5");
    panel->inputList[15]->SetText("300");
    panel->inputList[22]->SetText("90");
    panel->inputList[26]->SetText("-7");
    float most = view->maxDistance;
    // Goes through the button, so its connection to the panel is tested too.
    panel->Owner().Find("OKButton")->GetComponent<UIButton>()->actionClick();
    EXPECT_EQ(view->defaultDistance, 20);
    EXPECT_EQ(view->maxDistance, most) << "no number";
    // Only the height is taken from the field; x and z become 0.
    EXPECT_EQ(target->GetTransform().LocalPosition(), vec3(0, 1.5f, 0));
    EXPECT_EQ(area->Size().x, 300);
    // The left edge is at 10 - 200 / 2 = -90. With a width of 300 the centre has to move to -90 +
    // 150 = 60.
    EXPECT_EQ(area->Center(), vec3(60, 20, 0)) << "the left edge stays";
    EXPECT_NEAR(engine::ToEuler(view->targetRotation).y, 90, 1e-3);
    EXPECT_EQ(pan->mouseZoomSensitivity, -7);
}

TEST_F(AdjustPanelTest, FlightWaitsForThePlayer) {
    auto* panel = NewPanel()->AddComponent<AdjustFlyPanel>();
    ASSERT_EQ(panel->inputList.size(), 31u);
    // Without a player, OK has to pass without harm and leave the fields empty.
    panel->OnOK();
    EXPECT_EQ(panel->inputList[0]->GetText(), "");
}
