#pragma once
#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// All that the interface asks of cameras.
namespace engine::detail {

struct ScreenRay {
    vec3 origin{0}, direction{0, 0, 1};
};
/// False when the camera can't see anything.
bool RayThrough(const Component& camera, vec2 screenPoint, ScreenRay& ray);
vec2 ToScreen(const Component& camera, vec3 world);
float HalfHeight(const Component& camera, float distance);   // of its view, in world units
float DrawDepth(const Component& camera);
mat4 ViewProjectionOf(const Component& camera);
}  // namespace engine::detail
