/*
 * Moves one dropped item through its phases. StartDrop picks the way down, which leads to
 * StayOnGround; that lays the item on the ground at endPosition and starts the time it may lie
 * there. PickUp lets it rise for floatTime, then UpdateFollowTarget steers it to the target.
 * EachFixedStep does the moving by dropPhase, and the phases share dTime as their clock, which
 * counts down on the ground and up elsewhere. End closes the course with a last report and the
 * one-time `over` hook.
 */
#include "entities/drop_item_view.h"

#include "core/event_property.h"
#include "core/game_const.h"
#include "engine/animation/animator.h"
#include "engine/base/random.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "presentation/animator_loader.h"
#include "presentation/animator_view.h"

namespace ZQ::FwGame {

using engine::TheRandom;
using engine::Transform;
using engine::vec3;
static constexpr uint32_t solid = Const::LayerMask(
    Const::LayerDefine::LAYER_DEFAULT, Const::LayerDefine::LAYER_GROUND);  // what items fall on and bounce off
// Doubles as an offset of one unit for the colliders' centres, the start of the ground ray and the
// point that is followed; another length would shift them all.
static constexpr vec3 up{0, 1, 0};

static engine::Physics& Physics() {
    return engine::Physics::Current();
}
// Signed: the formulas below add it and count on a negative value for a downward pull.
static float Gravity() {
    return Physics().gravity.y;
}

void DropItemView::WhenCreated() {
    Entity::WhenCreated();
    // StartDropAnimation uses the loader without a check, so it has to exist from the start.
    animatorLoader = Owner().GetOrAddComponent<AnimatorLoader>();
    animatorLoader->Initialize();
}

// --- its shape ------------------------------------------------------------------------------------------------------

void DropItemView::SetLayer(int layer) {
    Owner().SetLayer(layer);
}
engine::BoxCollider* DropItemView::boxCollider() {
    // The centre is set only when the collider is first found, so a later SetBoxSize isn't undone.
    // Unlike the capsule, a missing box isn't added.
    if (!_boxCollider && (_boxCollider = Owner().GetComponent<engine::BoxCollider>())) _boxCollider->SetCenter(up);
    return _boxCollider.Get();
}
engine::CapsuleCollider* DropItemView::capsuleCollider() {
    if (!_capsuleCollider) {
        _capsuleCollider = Owner().GetOrAddComponent<engine::CapsuleCollider>();
        _capsuleCollider->SetCenter(up);
        _capsuleCollider->SetRadius(0.5f);
        _capsuleCollider->SetHeight(2);
    }
    return _capsuleCollider.Get();
}
void DropItemView::SetBoxSize(float x, float y, float z) {
    engine::BoxCollider* box = boxCollider();
    if (!box) return;
    box->SetSize({x, y, z});
    // Half the height keeps the underside at the object's origin: a box 3 high gets its centre at
    // 1.5 and reaches from 0 to 3.
    box->SetCenter({box->Center().x, y / 2, box->Center().z});
}
void DropItemView::SetCapsuleRadius(float radius) {
    capsuleCollider()->SetRadius(radius);
}
void DropItemView::SetCapsuleHeight(float height) {
    engine::CapsuleCollider* capsule = capsuleCollider();
    capsule->SetHeight(height);
    capsule->SetCenter({capsule->Center().x, height / 2, capsule->Center().z});
}

// --- down to the ground ---------------------------------------------------------------------------------------------

float DropItemView::GetDropHeight(vec3 at) const {
    engine::RaycastHit hit;
    // The ray starts one unit higher, so that an item which has sunk slightly into the ground
    // still finds it. With nothing solid below, the answer is the item's own height, which
    // UpdateDropParabola takes as not landed yet.
    return Physics().Raycast(at + up, -up, RaycastDistance, hit, solid) ? hit.point.y : at.y;
}
vec3 DropItemView::GetMoveStep(vec3 from, vec3 step) const {
    engine::RaycastHit hit;
    return Physics().Raycast(from, step, glm::length(step), hit, solid) ? hit.point - from : step;
}

void DropItemView::StartDrop(int showType) {
    dropType = DropType(showType);
    dTime = 0;
    dropPhase = DropPhase::Droping;
    if (dropType == DropType::StayGround) return StayOnGround();
    if (dropType == DropType::Parabola) StartDropParabola();
    if (dropType == DropType::Fall) StartDropFall();
    if (dropType == DropType::Animation) StartDropAnimation();
}

void DropItemView::StayOnGround() {
    groundY = GetDropHeight(endPosition);
    GetTransform().SetPosition({endPosition.x, groundY, endPosition.z});
    dropPhase = DropPhase::StayGrond;
    MoveSpeed = vec3(0);
    // Phase and clock are set before the report, because a listener may call PickUp from it, and
    // its new phase must not be overwritten.
    dTime = stayGroundTime;
    OnStayGround(this);
}

void DropItemView::StartDropParabola() {
    vec3 at = GetTransform().Position();
    if (isFixedEnd) {
        // The lower bound keeps the divisions below from dividing by zero.
        dropTime = std::max(TheRandom().Float(dropTimeMin, dropTimeMax), 0.01f);
        float climb = GetDropHeight(endPosition) - GetDropHeight(at);
        MoveSpeed = (endPosition - at) / dropTime;
        MoveSpeed.y = -0.5f * Gravity() * gravityFactor * dropTime - climb / dropTime;
    } else {
        MoveSpeed = TheRandom().InSphere() * maxMoveSpeed;
        MoveSpeed.y = TheRandom().Float(minVerticalSpeed, maxVerticalSpeed);
    }
    rotateSpeed = TheRandom().Float(minRotateSpeed, maxRotateSpeed);
}
void DropItemView::UpdateDropParabola(float seconds) {
    dTime += seconds;
    // MoveSpeed stays as it was at the start; the pull is worked out anew from the time in flight.
    // With gravity -10 and gravityFactor 1 it is -5 per second after 0.5 s, so a step of 0.02 s
    // adds -0.1.
    float falling = Gravity() * gravityFactor * dTime;
    vec3 at = GetTransform().Position();
    at += GetMoveStep(at, MoveSpeed * seconds) + up * (falling * seconds);
    GetTransform().SetPosition(at);
    if (model) {
        Transform& shown = model->GetTransform();
        shown.SetLocalRotation(shown.LocalRotation() * engine::AngleAxis(rotateSpeed * seconds, shown.Forward()));
    }
    // Without a downward pull it never lands. Only the MoveSpeed part of the step is stopped by
    // obstacles, so the fall can carry the item below the ground, which is what this test catches.
    if (falling >= 0 || at.y >= GetDropHeight(at)) return;
    if (model) model->GetTransform().SetLocalEuler(vec3(0));
    StayOnGround();
}

void DropItemView::StartDropFall() {
    groundY = GetDropHeight(endPosition);
    dropTime = TheRandom().Float(dropTimeMin, dropTimeMax);
    float height = -0.5f * Gravity() * gravityFactor * dropTime;
    GetTransform().SetPosition({endPosition.x, groundY + height, endPosition.z});
    MoveSpeed = vec3(0);
}
void DropItemView::UpdateDropFall(float seconds) {
    // GetMoveStep hands back `way` unchanged when nothing is hit, so the exact comparison below
    // tells a free way from a blocked one.
    const vec3 at = GetTransform().Position(), way = MoveSpeed * seconds, step = GetMoveStep(at, way);
    // Where a ray ends may lie a hair above the ground, or on a roof: it gets no further.
    if (at.y <= groundY || step != way) return StayOnGround();
    GetTransform().SetPosition(at + step);
    // Speed changes after the move: with gravity -10, gravityFactor 1 and steps of 0.02 s, the
    // first step moves nothing and leaves -0.2, and the second moves -0.004.
    MoveSpeed += up * (Gravity() * gravityFactor * seconds);
}

void DropItemView::StartDropAnimation() {
    if (!model) {
        // The type is changed too, since EachFixedStep chooses the update by it.
        dropType = DropType::Fall;
        return StartDropFall();
    }
    animator = model->GetComponentBelow<engine::Animator>(true);
    if (animator) {
        groundY = GetDropHeight(endPosition);
        GetTransform().SetPosition({endPosition.x, groundY, endPosition.z});
        CreateAnimatorView(animator.Get(), false);
        engine::Ref<DropItemView> self = this;
        // Set before LoadAnimator, so that a load which finishes at once isn't missed. The
        // reference is checked because the item may be gone by then.
        animatorLoader->onAnimatorChanged = [self] {
            if (self && !self->spawnAniName.empty()) self->PlayAction(self->spawnAniName);
        };
        animatorLoader->animatorController = animator;
        animatorLoader->LoadAnimator(modelId, "", false, false);
    }
    dropTime = TheRandom().Float(dropTimeMin, dropTimeMax);
}

// --- to who took it -------------------------------------------------------------------------------------------------

void DropItemView::PickUp() {
    dTime = 0;
    if (target) {
        vec3 way = target->GetTransform().Position() - GetTransform().Position();
        // Straight above or below the target there is no horizontal direction to turn to, so the
        // rotation stays.
        if (way.x != 0 || way.z != 0)
            GetTransform().SetRotation(engine::LookRotation({way.x, 0, way.z}) * engine::FromEuler({-90, 90, 0}));
    }
    MoveSpeed = {0, floatVerticalSpeed, 0};
    dropPhase = DropPhase::Float;
    OnStartFollow(this);
}

void DropItemView::UpdateFollowTarget(float seconds) {
    // Without a target or a follow effect there is no flight to show: the item counts as acquired
    // at the first step after floating.
    if (!target || !followFx) return End(OnAcquire);
    dTime += seconds;
    followSpeed = std::min(followSpeed + followAcceleration * seconds, followMaxSpeed);
    Transform& place = GetTransform();
    vec3 way = target->GetTransform().Position() + up - place.Position();
    // dTime runs on from PickUp, so the largest turn per step keeps growing and the item can't
    // circle its target for long: with maxFollowRotateSpeed 10 it is 5 after 0.5 s and 20 after 2
    // s.
    place.SetRotation(
        engine::RotateTowards(place.Rotation(), engine::LookRotation(way, place.Up()), maxFollowRotateSpeed * dTime));
    vec3 step = place.Forward() * (followSpeed * seconds);
    // Compares squared lengths. With 0.3 left and a step of 0.4, 0.09 <= 0.16 holds, and the item
    // moves just the rest instead of flying past.
    bool there = glm::dot(way, way) <= glm::dot(step, step);
    place.SetPosition(place.Position() + (there ? way : step));
    if (there) End(OnAcquire);
}

void DropItemView::End(const engine::Event<DropItemView*>& report) {
    dropPhase = DropPhase::Init;
    report(this);
    // Emptied before the call, so that it runs once at most. It comes after the report because the
    // manager's TakeBack removes the listeners and recycles the object; nothing may use the view
    // after it.
    if (auto last = std::exchange(over, nullptr)) last(this);
}

void DropItemView::EachFixedStep(float seconds) {
    switch (dropPhase) {
        case DropPhase::Droping:
            if (dropType == DropType::Parabola) UpdateDropParabola(seconds);
            if (dropType == DropType::Fall) UpdateDropFall(seconds);
            if (dropType == DropType::Animation && (dTime += seconds) >= dropTime) StayOnGround();
            break;
        case DropPhase::StayGrond:
            // StayOnGround loaded the clock with stayGroundTime. A value of 0 still leaves the
            // item there until the next step, when the clock drops below zero.
            if ((dTime -= seconds) < 0) End(OnDisappear);
            break;
        case DropPhase::Float:
            dTime += seconds;
            GetTransform().SetPosition(GetTransform().Position() + MoveSpeed * seconds);
            if (dTime < floatTime) break;
            dropPhase = DropPhase::FollowTarget;
            // The flight begins at the speed of the rise and gathers from there; dTime is
            // deliberately left running for the turn limit.
            followSpeed = floatVerticalSpeed;
            break;
        case DropPhase::FollowTarget:
            UpdateFollowTarget(seconds);
            break;
        case DropPhase::Init:
        case DropPhase::Acquire:
            break;
    }
}

DESCRIBE(DropItemView) {
    type.Base<Entites::Entity>();
    type.Summary("One dropped item on its way down, on the ground, and to who picks it up.");
    type.Fields<&DropItemView::maxMoveSpeed, &DropItemView::minVerticalSpeed, &DropItemView::maxVerticalSpeed,
                &DropItemView::minRotateSpeed, &DropItemView::maxRotateSpeed, &DropItemView::gravityFactor,
                &DropItemView::stayGroundTime, &DropItemView::floatGravityFactor, &DropItemView::floatVerticalSpeed,
                &DropItemView::floatTime, &DropItemView::followAcceleration, &DropItemView::followMaxSpeed,
                &DropItemView::maxFollowRotateSpeed, &DropItemView::dropTimeMax, &DropItemView::dropTimeMin>();
    type.States<&DropItemView::target, &DropItemView::toplogo, &DropItemView::model, &DropItemView::groundFx,
                &DropItemView::followFx, &DropItemView::triggerFx, &DropItemView::gbId, &DropItemView::modelId,
                &DropItemView::hideModel>();
    Core::EventProperties<&DropItemView::OnAcquire, &DropItemView::OnStartFollow, &DropItemView::OnStayGround,
                          &DropItemView::OnDisappear>(type);
    type.Methods<&DropItemView::StartDrop, &DropItemView::PickUp, &DropItemView::SetEndPosition,
                 &DropItemView::SetFollowTarget, &DropItemView::SetAutoGet, &DropItemView::SetSpawnAni,
                 &DropItemView::SetLayer, &DropItemView::SetBoxSize, &DropItemView::SetCapsuleRadius,
                 &DropItemView::SetCapsuleHeight>();
    type.Properties<&DropItemView::boxCollider, &DropItemView::capsuleCollider>();
}
}  // namespace ZQ::FwGame
