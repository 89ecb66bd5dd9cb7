#pragma once
#include <optional>
#include <vector>

#include "engine/particles/particle_system.h"
#include "engine/scene/scene_object.h"

/// Components that move, place, turn or delay the parts of an effect.

/// Pulls the living particles of its system to a target. The effect view sets where to (description keys "flyToSelf",
/// "flyBone", "flyTarget", "flyPosition", "flyOffsetPos", "flySpeed", "flyDelay").
class ParticleFly final : public engine::Component {
public:
    engine::Ref<engine::Transform> targetTransform;
    std::optional<engine::vec3> targetPosition;  // in this object's space
    engine::vec3 positionOffset{0};
    float speed = 0.1f;
    float delay = 0;  // from the beginning of the particles on

    void CalTargetPosition();
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    engine::Ref<engine::ParticleSystem> particleSys;
    std::vector<engine::ParticleSystem::Particle> particles;
    std::optional<double> particleStartTime;
};

/// Moves an object forwards or backwards by chance.
class EffectAlterOffset final : public engine::Component {
public:
    engine::Ref<engine::Transform> effectTra;
    float forwardOffsetMin = 0, forwardOffsetMax = 0;
    void WhenEnabled() override;
};

/// Keeps its object on the ground.
class EffectHeightOnGround final : public engine::Component {
public:
    int ground = 10;      // layer
    float rawHeight = 5;  // looks down from there
    engine::vec3 offsetPos{0};
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
};

/// Shows an object only after a while.
class DelayEx final : public engine::Component {
public:
    float delayTime = 1;
    engine::Ref<engine::SceneObject> hold;  // none: the first child
    void DelayFunc();
    void WhenEnabled() override;
    void WhenDisabled() override;
};

/// Steady motion, turning and swinging, once from its start on.
class MotionTransform final : public engine::Component {
public:
    float delayTime = 0, lifeTime = 0;
    engine::vec3 moveSpeed{0}, rotateSpeed{0};
    engine::vec3 sinRange{0};  // replaces the position
    float frequency = 5;
    void DelayedShow() { Owner().SetActive(true); }
    void DelayedDestroy() { engine::Destroy(&Owner()); }
    void WhenStarted() override;
    void EachFrame(float seconds) override;
};

/// The speed of all clips of its object.
class SceneObjectAnimationControl final : public engine::Component {
public:
    float speed = 0.2f;
    static void UpdateAnimationSpeed(engine::Component* anim, float speed);
    void WhenStarted() override;
};

namespace Framework {
class EffectRandomRotate final : public engine::Component {
public:
    bool isRandomX = false, isRandomY = false, isRandomZ = false;
    void WhenEnabled() override;
};
}  // namespace Framework
