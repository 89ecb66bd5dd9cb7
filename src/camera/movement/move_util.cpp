/*
 * Answers whether a move is free by casting spheres, rays and a capsule against layer masks.
 * Nothing is kept between calls: the direction, distance or delta of a move comes in by reference
 * holding what is wanted, and is changed only where something is in the way. Walking and dashes
 * climb what is no steeper than 60 degrees and stop short of walls; walking and flight can also
 * slide along a surface.
 */
#include "camera/movement/move_util.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "core/app_facade.h"
#include "core/game_const.h"
#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "entities/footsteps_manager.h"
#include "entities/movable_entity.h"

namespace ZQ::Utility {

using engine::Physics;
using engine::RaycastHit;
using engine::vec3;
using Entites::Entity;

constexpr vec3 up{0, 1, 0};
constexpr float steepest = 60;  // degrees from up: steeper is a wall

static bool IsWall(vec3 normal) {
    // The limit itself still counts as ground. An overhang, with its normal pointing down, is far
    // past it and so a wall too.
    return engine::Angle(normal, up) > steepest;
}
static vec3 TiltedUp(vec3 direction, float degrees) {
    // The axis lies level and across the way, so (1, 0, 0) by 30 degrees becomes about (0.87, 0.5,
    // 0). A vertical direction has no such axis.
    return engine::AngleAxis(degrees, engine::Normalized(glm::cross(direction, up))) * direction;
}
/// Whole centimetres decide, in 32 bits: a hit at 0.03 m counts as three of them.
static int Centimetres(float distance) {
    return int(std::floor(distance * 100.0f));
}

bool MoveUtil::CheckCanMoveTo(Entity* entity, float raycastLength, vec3& direction, float& moveDistance,
                              std::optional<uint32_t> layerMask) {
    engine::Transform* agent = AgentOf(entity);
    if (!agent) return false;
    bool jumping = entity->IsJumping();
    // On foot the sphere of 0.6 starts 0.8 up, so its lowest point is 0.2 above the feet and
    // passes over low bumps.
    vec3 from = agent->Position() + vec3(0, jumping ? 0.0f : 0.8f, 0);
    uint32_t mask = layerMask.value_or(uint32_t(entity->GetMoveColliderLayer()));
    Physics& physics = Physics::Current();
    RaycastHit hit;
    if (!physics.SphereCast(from, 0.6f, direction, raycastLength, hit, mask)) return true;
    float angle = engine::Angle(hit.normal, up);
    if (angle <= steepest) {
        if (jumping) return false;
        direction = TiltedUp(direction, angle);
        return true;
    }
    if (Centimetres(hit.distance) >= 3) {
        // The gap of 2 cm keeps the sphere from ending up against the wall: a hit at 0.50 allows
        // 0.48.
        moveDistance = hit.distance - 0.02f;
        return true;
    }
    if (hit.distance < 0.01f) return false;
    // So near that it can only go along the wall.
    vec3 wall = engine::Normalized(engine::ProjectOnPlane(hit.normal, up));
    // A wall with normal (-1, 0, 0) gives (0, 0, 1). Going (0.6, 0, 0.8) with 0.10 to go leaves
    // 0.08 along it; going straight at it leaves 0, which is refused below.
    vec3 along(wall.z, 0, -wall.x);
    if (glm::dot(along, direction) < 0) along = -along;
    float distance = moveDistance * std::cos(glm::radians(engine::Angle(direction, along)));
    if (physics.SphereCast(from, 0.6f, along, distance, hit, mask) || distance < 0.01f) return false;
    moveDistance = distance;
    direction = along;
    return true;
}

static bool CheckDash(Entity* entity, vec3 from, float radius, float& moveDistance, vec3& direction) {
    if (!AgentOf(entity)) return false;
    RaycastHit hit;
    if (!Physics::Current().SphereCast(from, radius, direction, moveDistance, hit,
                                       uint32_t(entity->GetMoveSkillLayer())))
        return true;
    if (IsWall(hit.normal)) {
        // A dash doesn't slide: a hit at 0.50 leaves 0.48, one under 3 cm leaves 0. A missing
        // agent also returns false, but with the distance untouched.
        moveDistance = Centimetres(hit.distance) >= 3 ? hit.distance - 0.02f : 0;
        return false;
    }
    moveDistance = hit.distance;
    direction = TiltedUp(direction, engine::Angle(hit.normal, up));
    return true;
}
bool MoveUtil::CheckCanSkillMoveTo(Entity* entity, vec3 start, float& moveDistance, vec3& direction) {
    return CheckDash(entity, start + vec3(0, 0.8f, 0), 0.6f, moveDistance, direction);
}
bool MoveUtil::CheckCanSkillMoveTo(Entity* entity, vec3 start, float radius, float& moveDistance, vec3& direction) {
    // The sphere's lowest point is 0.5 less half the radius above the start. Radius 0.6 gives a
    // centre at 0.8, as in the overload above; beyond radius 1 it reaches below the start.
    return CheckDash(entity, start + vec3(0, 0.5f + radius * 0.5f, 0), radius, moveDistance, direction);
}

bool MoveUtil::CheckRayColliderDwall(Entity* entity, vec3 start, float length, vec3 direction, float height) {
    // Here true means blocked, so a missing agent reads as no wall.
    if (!AgentOf(entity)) return false;
    return Physics::Current().Raycast(start + vec3(0, height, 0), direction, length,
                                      uint32_t(entity->GetNotMoveWall()));
}

bool MoveUtil::CheckCanInstantMoveTo(Entity* entity, vec3 start, float length, vec3 direction, float height) {
    if (!AgentOf(entity)) return false;
    vec3 aside = engine::Normalized({direction.z, 0, -direction.x}) * 0.2f;
    for (vec3 from : {start, start + aside, start - aside}) {
        RaycastHit hit;
        if (Physics::Current().Raycast(from + vec3(0, height, 0), direction, length, hit,
                                       uint32_t(entity->GetMoveColliderLayer())))
            return !IsWall(hit.normal);
    }
    return true;
}

bool MoveUtil::CheckSlope(Entity* entity, vec3 direction) {
    engine::Transform* agent = AgentOf(entity);
    RaycastHit hit;
    return agent && (!Physics::Current().Raycast(agent->Position() + vec3(0, 0.4f, 0), direction, 0.6f, hit,
                                                 uint32_t(entity->GetMapHeightColliderLayer())) ||
                     !IsWall(hit.normal));
}

bool MoveUtil::CheckDirSlope(vec3 direction) {
    vec3 level(direction.x, 0, direction.z);
    // Straight up has no projection to compare with.
    float angle = engine::Near(level, vec3(0)) ? 90 : engine::Angle(direction, level);
    // Downhill counts like uphill, since the angle has no sign: (1, 1, 0) is at 45 and passes, (1,
    // -2, 0) at about 63 and fails. A zero direction fails too.
    return angle < steepest;
}

bool MoveUtil::CheckDownRayCast(Entity* entity, vec3 position, RaycastHit& hit, float length) {
    if (!entity) return false;
    auto mask = uint32_t(entity->GetMapHeightColliderLayer());
    return Physics::Current().SphereCast(position, 0.2f, -up, length, hit, mask) ||
           Physics::Current().Raycast(position, -up, length, hit, mask);
}
bool MoveUtil::DoubleDownRayCast(Entity* entity, vec3 position, RaycastHit& hit, float length, bool upwards) {
    if (!entity) return false;
    auto mask = uint32_t(entity->GetMapHeightColliderLayer());
    // The ray may look up, but the second try looks down regardless. Its sphere starts 0.2 higher,
    // which puts its lowest point at the position.
    return Physics::Current().Raycast(position, upwards ? up : -up, length, hit, mask) ||
           Physics::Current().SphereCast(position + vec3(0, 0.2f, 0), 0.2f, -up, length, hit, mask);
}

bool MoveUtil::CheckInWater(Entity* entity, float x, float y, float z) {
    Mgr::FootstepsManager* footsteps = FrameworkFacade::footstepsManager();
    auto* ground = footsteps ? footsteps->getFootstepInfo(x, z) : nullptr;
    if (!ground || ground->material != Mgr::FootstepsManager::OCEAN_MAT) return false;
    RaycastHit hit;
    // The first collider met below decides, so ground that lies over the water gives false.
    return CheckDownRayCast(entity, {x, y + 0.4f, z}, hit, 2) &&
           hit.collider->Owner().Layer() == Const::LayerDefine::LAYER_WATER;
}

// --- flight ---------------------------------------------------------------------------------------------------------

namespace {
/// Rays from feet, middle and head at once.
struct Body {
    vec3 points[3];
    uint32_t mask;
    bool Hits(vec3 direction, float length, vec3 lift, RaycastHit& hit) const {
        // The first point that hits fills `hit`, feet first; it need not be the nearest of the
        // three.
        for (vec3 point : points)
            if (Physics::Current().Raycast(point + lift, direction, length, hit, mask)) return true;
        return false;
    }
};
/// Between a way and a surface's normal, 0 to 90.
float Folded(vec3 direction, vec3 normal) {
    float angle = engine::Angle(direction, normal);
    return std::min(angle, 180 - angle);
}
/// Along the surface, as the way leads.
vec3 Tangent(vec3 direction, vec3 normal) {
    // Way and normal must not be parallel, or there is no axis to turn about; CheckCanFlyForward
    // rules that out with Folded first.
    vec3 tangent = engine::AngleAxis(90, engine::Normalized(glm::cross(direction, normal))) * normal;
    return glm::dot(tangent, direction) < 0 ? -tangent : tangent;
}
}  // namespace

bool MoveUtil::CheckCanFlyForward(Entity* entity, vec3 direction, float step, vec3& delta) {
    engine::Transform* agent = AgentOf(entity);
    engine::Transform* headNode = agent ? entity->headNode() : nullptr;
    if (!headNode) return false;
    constexpr float clear = 0.6f, flat = 5;
    const vec3 lift(0, 0.3f, 0);
    vec3 feet = agent->Position() + vec3(0, 0.01f, 0), head = headNode->Position(), tall = head - feet;
    Body body{{feet, (feet + head) * 0.5f, head}, uint32_t(entity->GetMoveColliderLayer())};
    RaycastHit hit;
    // The capsule covers the trunk, the rays its ends. If both are free, delta stays as it came,
    // so it must come in holding the whole step.
    if (!Physics::Current().CapsuleCast(feet + tall * 0.25f, feet + tall * 0.75f, 0.3f, direction, step, hit,
                                        body.mask) &&
        !body.Hits(direction, step, vec3(0), hit))
        return true;
    if (hit.distance > clear) {
        delta = direction * (hit.distance - clear);
        return true;
    }
    if (Folded(direction, hit.normal) < flat) return false;
    vec3 along = Tangent(direction, hit.normal);
    float slide = step * std::cos(glm::radians(engine::Angle(direction, along)));
    RaycastHit other;
    if (!body.Hits(along, slide, vec3(0), other)) {
        delta = along * slide;
        return true;
    }
    if (!body.Hits(direction, step, lift, other)) {
        // Forward is free 0.3 higher, so the lift is added to the caller's step instead of
        // replacing it.
        delta += lift;
        return true;
    }
    // `other` now holds the hit of the raised cast. If that surface leads the same way within 5
    // degrees, the wall goes on upwards and the move is given up.
    if (Folded(direction, other.normal) < flat || engine::Angle(Tangent(direction, other.normal), along) < flat)
        return false;
    if (body.Hits(along, slide, lift, other)) return false;
    delta = along * slide + lift;
    return true;
}
}  // namespace ZQ::Utility
