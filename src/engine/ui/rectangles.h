#pragma once
#include "engine/base/maths.h"
#include "engine/scene/transform.h"

/// Points of the screen on rectangles of the interface. `camera` is the canvas's; none for one drawn straight onto the
/// screen. Answers false, and (0, 0), when the ray through the point misses the rectangle's plane.
/// Example: vec2 place; if (ScreenToLocal(slot, data.position, data.PressCamera(), place)) ...
namespace engine {

class Camera;

/// From the rectangle's pivot.
bool ScreenToLocal(const RectTransform& rect, vec2 screenPoint, Camera* camera, vec2& local);
bool ScreenToWorld(const RectTransform& rect, vec2 screenPoint, Camera* camera, vec3& world);
bool IsInside(const RectTransform& rect, vec2 screenPoint, Camera* camera);
/// Pixels of the screen.
vec2 WorldToScreen(Camera* camera, vec3 world);
}  // namespace engine
