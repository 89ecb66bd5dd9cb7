#pragma once
#include <optional>

#include "engine/physics/physics.h"

/// Whether an entity may make a move, and how far: casts against the layers that the entity names. A wall is steeper
/// than 60 degrees; anything flatter can be walked on. Directions have length 1; those taken by reference come back
/// turned along a wall or up a slope, distances shortened. Missing entities may not move. Threads: main thread.
/// Example: if (MoveUtil::CheckCanMoveTo(*entity, step, direction, distance)) Move(direction * distance);
namespace ZQ::Entites {
class Entity;
}

namespace ZQ::Utility {

class MoveUtil {
public:
    using vec3 = engine::vec3;
    using Entity = Entites::Entity;

    /// A step of walking: short of a wall, along it, or up a slope.
    static bool CheckCanMoveTo(Entity* entity, float raycastLength, vec3& direction, float& moveDistance,
                               std::optional<uint32_t> layerMask = {});
    /// A dash: false when a wall ends it at the distance that comes back.
    static bool CheckCanSkillMoveTo(Entity* entity, vec3 start, float& moveDistance, vec3& direction);
    static bool CheckCanSkillMoveTo(Entity* entity, vec3 start, float radius, float& moveDistance, vec3& direction);
    /// Whether a wall that can't be passed lies on the ray.
    static bool CheckRayColliderDwall(Entity* entity, vec3 start, float length, vec3 direction, float height);
    /// A move from one moment to the next.
    static bool CheckCanInstantMoveTo(Entity* entity, vec3 start, float length, vec3 direction, float height);
    /// No wall within 0.6 m at the height of the knees.
    static bool CheckSlope(Entity* entity, vec3 direction);
    static bool CheckDirSlope(vec3 direction);
    /// The ground below.
    static bool CheckDownRayCast(Entity* entity, vec3 position, engine::RaycastHit& hit, float length);
    static bool DoubleDownRayCast(Entity* entity, vec3 position, engine::RaycastHit& hit, float length, bool up);
    static bool CheckInWater(Entity* entity, float x, float y, float z);
    /// A step of flight, changed to what is free.
    static bool CheckCanFlyForward(Entity* entity, vec3 direction, float step, vec3& delta);
};
}  // namespace ZQ::Utility
