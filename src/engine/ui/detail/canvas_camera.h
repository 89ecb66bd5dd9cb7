#pragma once
#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// All that the interface asks of cameras.
namespace engine {
class Camera;
}
namespace engine::detail {

const Component& ComponentOf(const Camera& camera);

struct ScreenRay {
    vec3 origin{0}, direction{0, 0, 1};
};
/// False for a camera that is off, and with `inView` for a point outside its picture.
bool RayThrough(const Component& camera, vec2 screenPoint, ScreenRay& ray, bool inView = true);
vec2 ToScreen(const Component& camera, vec3 world);
float HalfHeight(const Component& camera, float distance);   // of its view, in world units
float DrawDepth(const Component& camera);
mat4 ViewProjectionOf(const Component& camera);
}  // namespace engine::detail
