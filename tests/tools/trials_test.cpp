/*
 * Runs the trial components in small worlds, steps time by hand with fixed frames and compares
 * what the objects did with the time that has passed. A world is local to its test, so nothing
 * carries over. Where a component must find its fields set when it starts, its object is switched
 * off first, the component is added and filled, and the object is switched on before the first
 * frame.
 */
#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "engine/gui/gui_layer.h"
#include "engine/gui/text_gui.h"
#include "engine/scene/world.h"
#include "tools/trials/damage_label_test.h"
#include "tools/trials/motion_trials.h"
#include "tools/trials/path_trials.h"

/// What designers try out in scenes of their own.
namespace {
using engine::vec3;

// The path is 5 + 6 = 11 units long. Twenty frames of 0.05 make one second, and (3, 0, 4.5) lies
// 5.5 units along it, which is half way. After 45 frames, or 2.25 seconds, the object must stand
// exactly on the last node.
TEST(Trials, AnObjectKeepsTheExportedTimes) {
    engine::World world;
    auto* nodes = world.NewObject("nodes")->AddComponent<Curve3DMeshBuilder>();
    nodes->nodeList = {{0, 0, 0}, {3, 0, 4}, {3, 0, 10}}, nodes->smooth = 1;
    auto* object = world.NewObject("run");
    object->SetActive(false);
    auto* run = object->AddComponent<TestPath>();
    auto* moved = world.NewObject("moved", object);
    run->effectTra = &moved->GetTransform(), run->curve3DMeshBuilder = nodes, run->isTween = false;
    object->SetActive(true);
    for (int i = 0; i < 20; ++i) world.Frame(0.05);
    EXPECT_LT(glm::distance(moved->GetTransform().LocalPosition(), vec3(3, 0, 4.5f)), 0.35f) << "after a second";
    for (int i = 0; i < 25; ++i) world.Frame(0.05);
    EXPECT_EQ(moved->GetTransform().LocalPosition(), vec3(3, 0, 10));
}

TEST(Trials, ABombWithoutGroundWaitsForItsTime) {
    engine::World world;
    auto* object = world.NewObject("bomb");
    object->SetActive(false);
    auto* bomb = object->AddComponent<WendiniCtrl_Test>();
    auto *ball = world.NewObject("ball", object), *flash = world.NewObject("flash", object);
    bomb->wendiniEffectTra = &ball->GetTransform(), bomb->bombObj = flash;
    object->SetActive(true);
    // Nine frames end at 0.9 seconds, before the bomb goes off, and three more reach 1.2, after
    // it. The distance to both sides keeps rounding out of the result.
    for (int i = 0; i < 9; ++i) world.Frame(0.1);
    EXPECT_EQ(ball->GetTransform().LocalPosition(), vec3(0, 1, 0));
    EXPECT_FALSE(flash->Active());
    for (int i = 0; i < 3; ++i) world.Frame(0.1);
    EXPECT_TRUE(flash->Active());
    EXPECT_FALSE(ball->Active());
}

TEST(Trials, AWeaponShowsPointByPoint) {
    engine::World world;
    auto* object = world.NewObject("whirl");
    for (const char* name : {"a", "b", "c"}) world.NewObject(name, object);
    auto* whirl = object->AddComponent<PilihuixuanzhanCtrl_Test>();
    // Counts the points that have been given a child and are switched on; a point that is still
    // empty does not count as shown.
    auto shown = [&] {
        int count = 0;
        for (size_t i = 0; i < 3; ++i)
            count += !object->Children()[i]->Children().empty() && object->Children()[i]->Active();
        return count;
    };
    whirl->Open(7, world.NewObject("sword"), false);
    world.Frame(0.03);
    EXPECT_EQ(shown(), 1);
    world.Frame(0.03), world.Frame(0.03);
    EXPECT_EQ(shown(), 3);
    for (int i = 0; i < 5; ++i) world.Frame(0.1);
    EXPECT_EQ(shown(), 0) << "each for a fifth of a second";
}

TEST(Trials, AnObjectTurnsRoundItself) {
    engine::World world;
    auto* object = world.NewObject("coin");
    object->AddComponent<RotationTest>();
    // 63 frames of 0.02 are 1.26 seconds, so a quarter turn means about 71 degrees a second.
    for (int i = 0; i < 63; ++i) world.Frame(0.02);
    EXPECT_NEAR(object->GetTransform().LocalEuler().y, 90, 6);
}

TEST(Trials, ADamageNumberIsOnlySwitchedOffAtTheEnd) {
    engine::World world;
    auto* config = new CSDamageStyleConfig;
    config->styles.resize(1);
    config->styles[0].DurationTime = 3;
    // The curve climbs by 100 a second. After one second the label has risen from y = 1 to y = 2,
    // so 100 on the curve is one unit in the world.
    config->styles[0].MoveCurve = engine::Curve::Line(0, 0, 3, 300);
    config->styles[0].OffsetZ = 50;
    auto* object = world.NewObject("number");
    auto* label = object->AddComponent<DamageLabelTest>();
    label->style = config;
    label->StartPlay(1, "5", 0, 0, 0, 1, 0);
    EXPECT_FALSE(label->playing) << "there is no second style";
    label->StartPlay(0, "128", vec3(0, 1, 0), 1, 1);
    for (int i = 0; i < 10; ++i) world.Frame(0.1);
    EXPECT_LT(glm::distance(object->GetTransform().LocalPosition(), vec3(0, 2, 0)), 0.01f);
    // The label is still on at 1.9 seconds and off by 2.3. Its text can be read afterwards because
    // the object is switched off, not destroyed.
    for (int i = 0; i < 9; ++i) world.Frame(0.1);
    EXPECT_TRUE(object->Active());
    for (int i = 0; i < 4; ++i) world.Frame(0.1);
    EXPECT_FALSE(object->Active());
    EXPECT_EQ(label->Text(), "128");
}

TEST(Trials, AScenesControlsStartItsTest) {
    engine::World world;
    auto& shown = world.Get<engine::GuiLayer>().Text();
    auto* object = world.NewObject("controls");
    auto *control = world.NewObject("control", object), *part = world.NewObject("part", control);
    object->SetActive(false);
    auto* trial = object->AddComponent<ExportInfoToTemplate>();
    trial->editorCtrlObj = object;
    object->SetActive(true);
    EXPECT_FALSE(part->ActiveSelf());
    int begun = 0;
    trial->startTestAction = [&] { ++begun; };
    for (int i = 0; i < 200; ++i) world.Frame(1 / 60.0);
    // The press takes effect in the frame that follows, so the count is read after one more Frame.
    shown.Press("开始测试");
    world.Frame(1 / 60.0);
    EXPECT_EQ(begun, 1);
    EXPECT_NEAR(trial->startTestTime, 200 / 60.0, 0.1);
    EXPECT_NE(shown.text.find("16.7 ms (60 fps)"), std::string::npos);
}
}  // namespace
