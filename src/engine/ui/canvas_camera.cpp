/*
 * Answers the interface's questions about a camera through plain Component references, so that
 * callers need not know the Camera type. With the camera header present, the functions cast and
 * ask the camera; without it they give fixed answers, and no ray is ever found.
 */
#include "engine/ui/detail/canvas_camera.h"

#include <cmath>

#include "engine/ui/canvas.h"

#if __has_include("engine/graphics/camera.h")
#include "engine/graphics/camera.h"

namespace engine {
namespace detail {
// The cast is unchecked: the component handed in must be a Camera.
static const Camera& AsCamera(const Component& camera) { return static_cast<const Camera&>(camera); }

// Writes `ray` only when it returns true, so callers must look at the result first. A camera that
// is off, or a point outside its pixel rectangle, gives false.
bool RayThrough(const Component& component, vec2 screenPoint, ScreenRay& ray) {
    const Camera& camera = AsCamera(component);
    Rect view = camera.PixelRect();
    if (!camera.ActiveAndEnabled() || !view.Contains(screenPoint)) return false;
    Ray through = camera.ScreenRay(screenPoint);
    ray = {through.origin, through.direction};
    return true;
}
vec2 ToScreen(const Component& camera, vec3 world) { return vec2(AsCamera(camera).WorldToScreen(world)); }
float HalfHeight(const Component& component, float distance) {
    const Camera& camera = AsCamera(component);
    // Dividing by 360 instead of 180 halves the angle while turning degrees into radians. Example:
    // 60 degrees at distance 100 gives 100 * tan(30°), about 57.7.
    return camera.orthographic ? camera.orthographicSize : distance * std::tan(camera.fieldOfView * pi / 360);
}
float DrawDepth(const Component& camera) { return AsCamera(camera).depth; }
mat4 ViewProjectionOf(const Component& camera) { return AsCamera(camera).Projection() * AsCamera(camera).View(); }
}  // namespace detail

Camera* Canvas::WorldCamera() const { return static_cast<Camera*>(CameraComponent()); }
void Canvas::SetWorldCamera(Camera* camera) { SetCameraComponent(camera); }
}  // namespace engine

#else   // the renderer is still to come: every canvas is drawn straight onto the screen
namespace engine {
namespace detail {
bool RayThrough(const Component&, vec2, ScreenRay&) { return false; }
vec2 ToScreen(const Component&, vec3) { return vec2(0); }
float HalfHeight(const Component&, float) { return 5; }
float DrawDepth(const Component&) { return 0; }
mat4 ViewProjectionOf(const Component&) { return mat4(1); }
}  // namespace detail
Camera* Canvas::WorldCamera() const { return nullptr; }
void Canvas::SetWorldCamera(Camera*) {}
}  // namespace engine
#endif
