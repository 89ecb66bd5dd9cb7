/*
 * Turns screen points into places on a rectangle by casting a ray onto its plane, each test
 * building on the one before. Without a camera, pixels serve as world x and y.
 */
#include "engine/ui/rectangles.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/graphics/camera.h"

namespace engine {

bool ScreenToWorld(const RectTransform& rect, vec2 screenPoint, Camera* camera, vec3& world) {
    world = vec3(0);
    Ray ray = camera ? camera->ScreenRay(screenPoint) : Ray{{screenPoint, -10000}, {0, 0, 1}};
    vec3 normal = rect.Rotation() * vec3(0, 0, 1);
    float along = glm::dot(ray.direction, normal);
    // A ray along the plane never meets it, and `t` would divide by almost zero.
    if (std::abs(along) < 1e-9f) return false;
    float t = glm::dot(rect.Position() - ray.origin, normal) / along;
    // The plane lies behind the ray's start.
    if (t < 0) return false;
    world = ray.origin + ray.direction * t;
    return true;
}
bool ScreenToLocal(const RectTransform& rect, vec2 screenPoint, Camera* camera, vec2& local) {
    vec3 world;
    local = vec2(0);
    if (!ScreenToWorld(rect, screenPoint, camera, world)) return false;
    local = vec2(rect.PointToLocal(world));
    return true;
}
bool IsInside(const RectTransform& rect, vec2 screenPoint, Camera* camera) {
    vec2 local;
    vec3 scale = rect.WorldScale();
    // A rectangle scaled to zero has no area to hit, and its scale couldn't be undone to get a
    // local point.
    return scale.x != 0 && scale.y != 0 && ScreenToLocal(rect, screenPoint, camera, local) &&
           rect.Rectangle().Contains(local);
}
vec2 WorldToScreen(Camera* camera, vec3 world) {
    return camera ? vec2(camera->WorldToScreen(world)) : vec2(world);
}
}  // namespace engine
