#pragma once
#include <vector>

#include "engine/animation/animator.h"
#include "engine/animation/clip_player.h"
#include "engine/graphics/texture.h"
#include "engine/particles/particle_system.h"
#include "engine/script/callback.h"

/// Components that each do one small thing on an effect.

/// One speed for all that moves in an effect, set when it is enabled.
class EffectSpeedCtrl final : public engine::Component {
public:
    float speed = 1;
    void WhenCreated() override;
    void WhenEnabled() override;

private:
    std::vector<engine::Ref<engine::ClipPlayer>> animations;
    std::vector<engine::Ref<engine::Animator>> animators;
    std::vector<engine::Ref<engine::ParticleSystem>> particleSystems;
};

/// The same, changed while it plays.
class EffectVariableSpeed final : public engine::Component {
public:
    float Speed() const { return _speed; }
    void SetSpeed(float speed);

private:
    float _speed = 1;
    bool found_ = false;
    std::vector<engine::Ref<engine::ParticleSystem>> particles;
    std::vector<engine::Ref<engine::Animator>> animators;
};

/// Tells scripts where an effect hits.
class EffectHitDamage final : public engine::Component {
public:
    engine::vec3 GetPos() const;
};

/// Lets scripts follow the life of an effect.
class EffectLuaBase final : public engine::Component {
public:
    engine::Callback<void()> onEnableCallBack, onDisableCallBack, onUpdateCallBack, onDestoryCallBack;
    void WhenEnabled() override { onEnableCallBack(); }
    void EachFrame(float) override { onUpdateCallBack(); }
    void WhenDisabled() override { onDisableCallBack(); }
    void WhenDestroyed() override { onDestoryCallBack(); }
};

/// On the figure of a skill preview: shakes the camera when its skill is over.
class AnimatorObserver final : public engine::Component {
public:
    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    engine::Ref<engine::Animator> animator;
    bool isTestAnimationDoneReady = false, isStartedCameraAnimation = false;
};

/// Scatters copies of a template around itself.
class CircleCreate final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> template_;
    float delayTime = 0, lifeTime = 5;
    int num = 1;
    float minRadius = 1, maxRadius = 2;
    bool randomRatoteX = false, randomRatoteY = false, randomRatoteZ = false;
    bool randomScale = false;
    float minScale = 1, maxScale = 2;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override { DestroyCopies(); }

private:
    void Create();
    void DestroyCopies();
    float time = 0;
    bool haveCreated = false;
};

// Data and marks of the content.
class EffCfgInfo final : public engine::Component {
public:
    std::vector<engine::Ref<engine::Transform>> effs;
    bool isUiEff = false;
};
class AnimationPath final : public engine::Component {};
class SpriteView final : public engine::Component {
public:
    engine::Ref<engine::Sprite> sprite, _sprite;
    engine::vec4 param{0};
};
