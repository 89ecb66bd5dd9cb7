/*
 * Three components that don't depend on each other. One sets clip speeds once when it is created,
 * one prepares a looping rotation tween at creation and plays it at the start, and one draws a
 * window with the smoothed frame time and runs a callback by button or key.
 */
#include "tools/trials/motion_trials.h"

#include <cstdio>

#include "engine/base/log.h"
#include "engine/gui/gui_layer.h"
#include "engine/input/input.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "tools/number_text.h"

void AnimationSpeedTest::WhenCreated() {
    for (auto* animation : Owner().GetComponentsBelow<engine::ClipPlayer>(true)) {
        animations.emplace_back(animation);
        if (animation->clip)
            animation->SetSpeed(speed, animation->clip->name);
        else
            engine::Error("Object {} has an anmation but no clip", animation->Owner().name);
    }
    // Runs after the common speed was set, so a player listed here ends with its own: with speed 1
    // and an entry of 2 it gets 1 first, then 2.
    for (auto& config : animationConfigs)
        if (config.anim && config.anim->clip) config.anim->SetSpeed(config.speed, config.anim->clip->name);
}

void RotationTest::WhenCreated() {
    rt = Owner().GetOrAddComponent<RotationTween>();
    rt->_curve = engine::Ease::Linear;
    rt->_loop = true, rt->_style = TweenPlayType::Normal, rt->_duration = 5;
    rt->ignoreAutoTween = true;
    rt->_updateType = engine::UpdateTiming::Fixed;
    rt->from = GetTransform().LocalEuler();
    // A full turn ends in the pose it began with, so the restart of the loop shows no jump. At the
    // linear ease, 360 degrees in 5 seconds are 72 a second.
    rt->to = isEquip ? engine::vec3(0, 0, 360) : engine::vec3(0, 360, 0);
    rt->rotateMode = engine::RotateMode::LocalAxisAdd;
}
void RotationTest::WhenStarted() {
    if (rt) rt->Play();
}

void ExportInfoToTemplate::WhenCreated() {
    if (!editorCtrlObj) return;
    // Goes two levels down: the direct children keep their state, their own children are switched
    // off.
    for (auto* control : editorCtrlObj->Children())
        for (auto* part : control->Children()) part->SetActive(false);
}
void ExportInfoToTemplate::WhenEnabled() {
    // The drawing function holds a bare this, so the handle has to be given back in WhenDisabled.
    drawing_ = GetWorld().Get<engine::GuiLayer>().Add([this](engine::Gui& gui) { Draw(gui); });
}
void ExportInfoToTemplate::WhenDisabled() {
    GetWorld().Get<engine::GuiLayer>().Remove(drawing_);
}
void ExportInfoToTemplate::EachFrame(float) {
    // Goes a tenth of the way to the new value: from 0.016 a single frame of 0.116 gives 0.026. It
    // begins at 0, so the first readings are too low.
    deltaTime += (float(GetWorld().clock.realDelta) - deltaTime) * 0.1f;
    if (GetWorld().Get<engine::Input>().KeyDown("s")) StartTest();
}
void ExportInfoToTemplate::StartTest() {
    if (!startTestAction)
        return engine::Error(
            "测试方法未注册,选中ExportDataRoot对象自动注册或者可以点击ExportDataRoot右边属性界面按钮测试");
    // Set before the call, so that the action can already read when its own run began. Without an
    // action the former time stays.
    startTestTime = GetWorld().clock.time;
    startTestAction();
}
void ExportInfoToTemplate::Draw(engine::Gui& gui) {
    auto window = gui.Window("ExportInfoToTemplate", place_, "");
    char frame[64];
    // A deltaTime of 0.02 reads "20.0 ms (50 fps)".
    std::snprintf(frame, sizeof frame, "%.1f ms (%.0f fps)", double(deltaTime) * 1000, 1 / double(deltaTime));
    gui.Label(frame);
    auto row = gui.Row({80, engine::Gui::rest});
    if (gui.Button("开始测试")) StartTest();
    auto column = gui.Column();
    gui.Label("按S也可以运行开始测试");
    gui.Label("当前时间:" + tools::NumberText(float(GetWorld().clock.time)));
    gui.Label("开始测试时间:" + tools::NumberText(float(startTestTime)));
}

DESCRIBE(AnimationSpeedTest::AnimationConfig) {
    using T = AnimationSpeedTest::AnimationConfig;
    type.Fields<&T::anim, &T::speed>();
}
DESCRIBE(AnimationSpeedTest) {
    type.Base<engine::Component>();
    type.Fields<&AnimationSpeedTest::speed, &AnimationSpeedTest::animationConfigs>();
}
DESCRIBE(RotationTest) {
    type.Base<engine::Component>();
    type.Fields<&RotationTest::isEquip>();
}
DESCRIBE(ExportInfoToTemplate) {
    using E = ExportInfoToTemplate;
    type.Base<engine::Component>();
    type.Fields<&E::editorCtrlObj>();
    type.States<&E::startTestAction, &E::deltaTime, &E::startTestTime>();
}

GROWS(AnimationSpeedTest::animationConfigs);
GROWS(AnimationSpeedTest::animations);
