#pragma once
#include "engine/physics/collider.h"

/// Objects that fall, fly and tumble, and the joints between them: ragdolls, crowds, fish.
/// All colliders on the object and below it, up to the next rigid body, are its shape. A kinematic one is moved by its
/// transform and pushes the others. Its place is written to the transform after each fixed step.
/// Example:
///     auto* body = bone->AddComponent<Rigidbody>();
///     body->mass = 4;
///     body->AddForce({0, 5, 0}, ForceMode::VelocityChange);
namespace engine {

enum class ForceMode { Force, Acceleration, Impulse, VelocityChange };

class Rigidbody : public Component {
public:
    Rigidbody();
    ~Rigidbody() override;
    float mass = 1, drag = 0.05f, angularDrag = 0.05f;
    bool useGravity = true;

    bool IsKinematic() const { return kinematic_; }
    void SetKinematic(bool kinematic);
    vec3 Velocity() const;
    void SetVelocity(vec3 velocity);
    /// Radians a second round each axis.
    vec3 AngularVelocity() const;
    void SetAngularVelocity(vec3 velocity);
    void AddForce(vec3 force, std::optional<ForceMode> mode);
    bool IsSleeping() const;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend struct Bodies;
    std::unique_ptr<struct RigidbodyState> state_;
    vec3 velocity_{0}, angularVelocity_{0};  // while it has no body
    bool kinematic_ = false;
};

/// Holds its object's rigid body to another one, or to the world, by a point, and lets it turn within limits: a
/// shoulder, a knee.
class CharacterJoint : public Component {
public:
    CharacterJoint();
    ~CharacterJoint() override;
    Ref<Rigidbody> connectedBody;  // none: the world
    vec3 anchor{0};                // in its object's space
    /// Degrees round the object's own axes.
    vec3 lowerLimit{-30}, upperLimit{30};

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend struct Bodies;
    std::unique_ptr<struct JointState> state_;
};
}  // namespace engine
