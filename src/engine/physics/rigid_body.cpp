#include "engine/physics/rigid_body.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/log.h"
#include "engine/physics/detail/bodies.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Bodies& Physics::Inner::TheBodies() {
    if (!bodies) {
        bodies = std::make_unique<Bodies>(*this);
        Sync();
        for (Collider* collider : all) bodies->Follow(*collider);
    }
    return *bodies;
}
static Physics::Inner& InnerOf(const Component& component) {
    return component.GetWorld().Get<Physics>().inner();
}

Bodies::Bodies(Physics::Inner& physics) : physics(physics) {}
Bodies::~Bodies() {
    while (!joints.empty()) Remove(*joints.back());
    while (!all.empty()) Remove(*all.back());
    for (Collider* collider : physics.all) Forget(*collider);
}

static int Depth(const SceneObject* object) {
    int depth = 0;
    while ((object = object->Parent())) ++depth;
    return depth;
}
void Bodies::Add(Rigidbody& body) {
    body.state_ = std::make_unique<RigidbodyState>();
    auto deeper = [](int depth, Rigidbody* other) { return depth < Depth(&other->Owner()); };
    all.insert(std::upper_bound(all.begin(), all.end(), Depth(&body.Owner()), deeper), &body);
    // Colliders below are its shape from now on.
    for (Collider* collider : body.Owner().GetComponentsBelow<Collider>())
        if (collider->body_) Forget(*collider), collider->body_->moves = true;
}
void Bodies::Remove(Rigidbody& body) {
    for (CharacterJoint* joint : joints) {
        JointState& state = *joint->state_;
        if (!state.joint || (state.from != &body && state.to != &body)) continue;
        world_.removeConstraint(state.joint.get());
        state.joint.reset();
    }
    body.velocity_ = body.Velocity(), body.angularVelocity_ = body.AngularVelocity();
    if (body.state_->body) world_.removeRigidBody(body.state_->body.get());
    body.state_.reset();
    std::erase(all, &body);
    for (Collider* collider : body.Owner().GetComponentsBelow<Collider>(true))
        if (collider->body_) physics.Moved(*collider);
}
void Bodies::Add(CharacterJoint& joint) {
    joint.state_ = std::make_unique<JointState>();
    joints.push_back(&joint);
}
void Bodies::Remove(CharacterJoint& joint) {
    if (joint.state_->joint) world_.removeConstraint(joint.state_->joint.get());
    joint.state_.reset();
    std::erase(joints, &joint);
}

void Bodies::Forget(Collider& collider) {
    if (collider.body_->still) {
        world_.removeCollisionObject(collider.body_->still.get());
        collider.body_->still.reset();
    }
    if (Rigidbody* body = BodyOf(collider.Owner()); body && body->state_) {
        // It must not keep the shape, which may end before the next step.
        btCompoundShape& whole = body->state_->shape;
        int before = whole.getNumChildShapes();
        if (collider.body_->shape) whole.removeChildShape(collider.body_->shape.get());
        if (!collider.IsTrigger() || whole.getNumChildShapes() != before) body->state_->reshaped = true;
    }
}
void Bodies::Follow(Collider& collider) {
    ColliderBody& body = *collider.body_;
    if (!body.leaf || collider.IsTrigger()) return Forget(collider);
    if (Rigidbody* owner = BodyOf(collider.Owner()); owner && owner->state_) return;
    if (!body.still) {
        body.still = std::make_unique<btCollisionObject>();
        body.still->setCollisionShape(body.shape.get());
        body.still->setCollisionFlags(btCollisionObject::CF_STATIC_OBJECT |
                                      (body.shape->isConcave() ? btCollisionObject::CF_CUSTOM_MATERIAL_CALLBACK : 0));
        body.still->setWorldTransform(body.object.getWorldTransform());
        int layer = collider.Owner().Layer();
        world_.addCollisionObject(body.still.get(), int(1u << layer), int(physics.physics.LayersMeeting(layer)));
        return;
    }
    body.still->setWorldTransform(body.object.getWorldTransform());
    world_.updateSingleAabb(body.still.get());
}

/// Shape, mass and place of a body as its components say them now.
void Bodies::Prepare(Rigidbody& body) {
    RigidbodyState& state = *body.state_;
    Transform& place = body.GetTransform();
    if (std::exchange(state.reshaped, false)) {
        if (state.body) {
            body.velocity_ = body.Velocity(), body.angularVelocity_ = body.AngularVelocity();
            world_.removeRigidBody(state.body.get());
        }
        while (state.shape.getNumChildShapes()) state.shape.removeChildShapeByIndex(0);
        quat back = glm::inverse(place.Rotation());
        // Metres; as large as a land, it would meet every triangle of the ground. A kinematic one meets only what falls.
        constexpr float mostReach = 100;
        const Collider* tooFar = nullptr;
        state.wide = false;
        for (Collider* collider : body.Owner().GetComponentsBelow<Collider>()) {
            // Triangles have no inside that could weigh anything: only solid shapes count.
            ColliderBody* part = collider->body_.get();
            if (!part || !part->leaf || collider->IsTrigger() || BodyOf(collider->Owner()) != &body) continue;
            if (!part->shape->isConvex()) continue;
            btVector3 middle;
            float reach;
            part->shape->getBoundingSphere(middle, reach);
            if (!(glm::distance(part->position, place.Position()) + reach < mostReach)) {
                state.wide = true;
                if (!body.IsKinematic()) {
                    tooFar = collider;
                    continue;
                }
            }
            btTransform at(Bt(back * part->turn), Bt(back * (part->position - place.Position())));
            state.shape.addChildShape(at, part->shape.get());
        }
        if (tooFar)
            Warn("{} is too large to move with its body, or too far from it: it goes through everything",
                 tooFar->Describe());
        if (!state.body) {
            btRigidBody::btRigidBodyConstructionInfo info(1, nullptr, &state.shape, {1, 1, 1});
            state.body = std::make_unique<SolidBody>(info);
            state.body->setSleepingThresholds(0.1f, 0.2f);
        }
        int layer = body.Owner().Layer();
        world_.addRigidBody(state.body.get(), int(1u << layer), int(physics.physics.LayersMeeting(layer)));
        state.body->setLinearVelocity(Bt(body.velocity_));
        state.body->setAngularVelocity(Bt(body.angularVelocity_));
        state.placed = false;
    }
    SolidBody& it = *state.body;
    float mass = body.IsKinematic() ? 0 : std::clamp(body.mass, 1e-3f, 1e6f);
    bool heavier = it.getInvMass() != (mass > 0 ? 1 / mass : 0);
    if (heavier || !state.placed) {
        btVector3 inertia(0.01f * mass, 0.01f * mass, 0.01f * mass);
        if (mass > 0 && state.shape.getNumChildShapes()) state.shape.calculateLocalInertia(mass, inertia);
        it.setMassProps(mass, inertia);
        it.updateInertiaTensor();
        int flags = it.getCollisionFlags() & ~btCollisionObject::CF_KINEMATIC_OBJECT;
        it.setCollisionFlags(body.IsKinematic() ? flags | btCollisionObject::CF_KINEMATIC_OBJECT : flags);
        it.setActivationState(body.IsKinematic() ? DISABLE_DEACTIVATION : ACTIVE_TAG);
    }
    it.setGravity(body.useGravity ? Bt(physics.physics.gravity) : btVector3(0, 0, 0));
    it.setDamping(std::clamp(body.drag, 0.0f, 1.0f), std::clamp(body.angularDrag, 0.0f, 1.0f));
    if (state.placed && state.moves == place.MoveCount()) return;
    btTransform at(Bt(place.Rotation()), Bt(place.Position()));
    it.SetPlace(at);
    if (!body.IsKinematic() || !state.placed) it.setInterpolationWorldTransform(at);
    it.activate();
    state.placed = true;
}

void Bodies::Connect(CharacterJoint& joint) {
    JointState& state = *joint.state_;
    Rigidbody* to = joint.Owner().GetComponent<Rigidbody>();
    Rigidbody* from = joint.connectedBody.Get();
    if (state.joint || !to || !to->state_ || (from && !from->state_)) return;
    const vec3 given = joint.anchor + joint.lowerLimit + joint.upperLimit;
    if (!std::isfinite(given.x + given.y + given.z)) return;
    btTransform here(btQuaternion::getIdentity(), Bt(joint.anchor * joint.GetTransform().WorldScale()));
    btRigidBody& body = *to->state_->body;
    btTransform inWorld = body.getWorldTransform() * here;
    if (from) {
        btRigidBody& other = *from->state_->body;
        btTransform there = other.getWorldTransform().inverse() * inWorld;
        state.joint = std::make_unique<btGeneric6DofSpring2Constraint>(other, body, there, here);
    } else {
        state.joint = std::make_unique<btGeneric6DofSpring2Constraint>(body, here);
    }
    state.from = from, state.to = to;
    state.joint->setLinearLowerLimit({0, 0, 0});
    state.joint->setLinearUpperLimit({0, 0, 0});
    state.joint->setAngularLowerLimit(Bt(glm::radians(joint.lowerLimit)));
    state.joint->setAngularUpperLimit(Bt(glm::radians(joint.upperLimit)));
    world_.addConstraint(state.joint.get(), true);
}

void Bodies::Step(float seconds) {
    if (all.empty()) return;
    physics.Sync();
    for (Rigidbody* body : all) Prepare(*body);
    for (CharacterJoint* joint : joints) Connect(*joint);
    world_.stepSimulation(seconds, 16, joints.empty() ? seconds : 0.01f);  // longer steps tear joints open
    for (Rigidbody* body : all) {
        if (body->IsKinematic()) continue;
        const btTransform& at = body->state_->body->getWorldTransform();
        Transform& place = body->GetTransform();
        place.SetPosition(Vec(at.getOrigin()));
        place.SetRotation(Quat(at.getRotation()));
    }
    for (Rigidbody* body : all) body->state_->moves = body->GetTransform().MoveCount();
}

// --- the components -------------------------------------------------------------------------------------------------

Rigidbody::Rigidbody() = default;
Rigidbody::~Rigidbody() = default;
void Rigidbody::WhenEnabled() {
    InnerOf(*this).TheBodies().Add(*this);
}
void Rigidbody::WhenDisabled() {
    InnerOf(*this).TheBodies().Remove(*this);
}
void Rigidbody::SetKinematic(bool kinematic) {
    if (std::exchange(kinematic_, kinematic) == kinematic || !state_) return;
    state_->placed = false;
    state_->reshaped |= state_->wide;
}
static btRigidBody* Simulated(const std::unique_ptr<RigidbodyState>& state) {
    return state ? state->body.get() : nullptr;
}
vec3 Rigidbody::Velocity() const {
    btRigidBody* body = Simulated(state_);
    return body ? Vec(body->getLinearVelocity()) : velocity_;
}
/// One infinite number would spread to all that the body touches.
static vec3 Sound(vec3 velocity) {
    constexpr float most = 10000;
    const float length = glm::length(velocity);
    if (length <= most) return velocity;
    return std::isfinite(length) ? velocity * (most / length) : vec3(0);
}
void Rigidbody::SetVelocity(vec3 velocity) {
    velocity = Sound(velocity);
    velocity_ = velocity;
    if (btRigidBody* body = Simulated(state_)) body->setLinearVelocity(Bt(velocity)), body->activate();
}
vec3 Rigidbody::AngularVelocity() const {
    btRigidBody* body = Simulated(state_);
    return body ? Vec(body->getAngularVelocity()) : angularVelocity_;
}
void Rigidbody::SetAngularVelocity(vec3 velocity) {
    velocity = Sound(velocity);
    angularVelocity_ = velocity;
    if (btRigidBody* body = Simulated(state_)) body->setAngularVelocity(Bt(velocity)), body->activate();
}
void Rigidbody::AddForce(vec3 force, std::optional<ForceMode> mode) {
    float seconds = GetWorld().clock.fixedDelta, weight = std::max(mass, 1e-3f);
    switch (mode.value_or(ForceMode::Force)) {
        case ForceMode::Force:
            force *= seconds / weight;
            break;
        case ForceMode::Acceleration:
            force *= seconds;
            break;
        case ForceMode::Impulse:
            force /= weight;
            break;
        case ForceMode::VelocityChange:
            break;
    }
    if (!kinematic_) SetVelocity(Velocity() + force);
}
bool Rigidbody::IsSleeping() const {
    btRigidBody* body = Simulated(state_);
    return body && !body->isActive();
}

CharacterJoint::CharacterJoint() = default;
CharacterJoint::~CharacterJoint() = default;
void CharacterJoint::WhenEnabled() {
    InnerOf(*this).TheBodies().Add(*this);
}
void CharacterJoint::WhenDisabled() {
    InnerOf(*this).TheBodies().Remove(*this);
}

DESCRIBE(ForceMode) {
    type.Value("Force", ForceMode::Force);
    type.Value("Acceleration", ForceMode::Acceleration);
    type.Value("Impulse", ForceMode::Impulse);
    type.Value("VelocityChange", ForceMode::VelocityChange);
}
DESCRIBE(Rigidbody) {
    type.Base<Component>();
    type.Summary("Lets its object fall, fly and tumble.");
    type.Fields<&Rigidbody::mass, &Rigidbody::drag, &Rigidbody::angularDrag, &Rigidbody::useGravity>();
    type.SavedProperty<&Rigidbody::IsKinematic, &Rigidbody::SetKinematic>("isKinematic");
    type.Property<&Rigidbody::Velocity, &Rigidbody::SetVelocity>("velocity");
    type.Property<&Rigidbody::AngularVelocity, &Rigidbody::SetAngularVelocity>("angularVelocity");
    type.Methods<&Rigidbody::AddForce, &Rigidbody::IsSleeping>();
}
DESCRIBE(CharacterJoint) {
    type.Base<Component>();
    type.Summary("Holds its rigid body to another one by a point, and lets it turn within limits.");
    type.Fields<&CharacterJoint::connectedBody, &CharacterJoint::anchor, &CharacterJoint::lowerLimit,
                &CharacterJoint::upperLimit>();
}
}  // namespace engine
