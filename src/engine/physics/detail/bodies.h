#pragma once
#include <BulletDynamics/ConstraintSolver/btGeneric6DofSpring2Constraint.h>

#include "engine/physics/detail/body_world.h"
#include "engine/physics/rigid_body.h"
#include "engine/scene/scene_object.h"

/// The world of the rigid bodies. It stands beside the one that casts ask, since Bullet looks for pairs here; what
/// doesn't move stands in both. Private to this folder.
namespace engine {

struct RigidbodyState {
    btCompoundShape shape;
    std::unique_ptr<SolidBody> body;
    bool reshaped = true, placed = false;
    bool wide = false;   // reaches further than what falls may
    uint32_t moves = 0;  // of the transform when the body's place was written to it
};
struct JointState {
    std::unique_ptr<btGeneric6DofSpring2Constraint> joint;
    Rigidbody *from = nullptr, *to = nullptr;
};

struct Bodies {
    explicit Bodies(Physics::Inner& physics);
    ~Bodies();
    void Add(Rigidbody& body);
    void Remove(Rigidbody& body);
    void Add(CharacterJoint& joint);
    void Remove(CharacterJoint& joint);
    /// A collider goes, or gets another shape.
    void Forget(Collider& collider);
    /// A collider has come, or moved.
    void Follow(Collider& collider);
    void Step(float seconds);

    Physics::Inner& physics;
    std::vector<Rigidbody*> all;  // parents before their children
    std::vector<CharacterJoint*> joints;

private:
    void Prepare(Rigidbody& body);
    void Connect(CharacterJoint& joint);
    btDefaultCollisionConfiguration settings_;
    btCollisionDispatcher dispatcher_{&settings_};
    btDbvtBroadphase pairs_;
    btSequentialImpulseConstraintSolver solver_;
    BodyWorld world_{&dispatcher_, &pairs_, &solver_, &settings_};
};

/// The rigid body whose shape an object's colliders are.
inline Rigidbody* BodyOf(const SceneObject& object) {
    return object.GetComponentAbove<Rigidbody>();
}
}  // namespace engine
