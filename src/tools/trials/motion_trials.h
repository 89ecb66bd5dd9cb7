#pragma once
#include <vector>

#include "engine/animation/clip_player.h"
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
