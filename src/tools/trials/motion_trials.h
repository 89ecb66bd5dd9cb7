#pragma once
#include <vector>

#include "engine/animation/clip_player.h"
#include "engine/gui/gui.h"
#include "engine/script/callback.h"
#include "ui/controls/tweens.h"

/// Small helpers for trying out content in a scene.

/// Plays all clips below it at one speed, some at their own.
class AnimationSpeedTest final : public engine::Component {
public:
    struct AnimationConfig {
        engine::Ref<engine::ClipPlayer> anim;
        float speed = 1;
    };
    float speed = 1;
    std::vector<AnimationConfig> animationConfigs;
    std::vector<engine::Ref<engine::ClipPlayer>> animations;
    void WhenCreated() override;
};

/// Turns its object round itself for ever, once in five seconds.
class RotationTest final : public engine::Component {
public:
    bool isEquip = false;  // round z instead of y
    engine::Ref<RotationTween> rt;
    void WhenCreated() override;
    void WhenStarted() override;
};

/// The controls of a scene for trials: how long frames take, and a button, also the key S, that starts a test.
class ExportInfoToTemplate final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> editorCtrlObj;  // what its children hold is switched off at the start
    engine::Callback<void()> startTestAction;
    float deltaTime = 0;       // seconds of a frame, smoothed
    double startTestTime = 0;  // of the last test

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    void StartTest();
    void Draw(engine::Gui& gui);
    engine::Rect place_{20, 10, 480, 170};
    int drawing_ = 0;
};
