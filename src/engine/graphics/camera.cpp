#include "engine/graphics/camera.h"

#include <algorithm>
#include <cmath>
#include <glm/matrix.hpp>

#include "engine/graphics/graphics.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Camera::Camera() = default;

void Camera::WhenEnabled() {
    GetWorld().Get<Rendering>().cameras_.push_back(this);
}
void Camera::WhenDisabled() {
    std::erase(GetWorld().Get<Rendering>().cameras_, this);
}

Camera* Camera::Main() {
    Rendering* rendering = Rendering::Existing();
    if (!rendering) return nullptr;
    for (Camera* camera : rendering->Cameras())
        if (camera->Owner().tag == "MainCamera") return camera;
    return nullptr;
}
std::vector<Camera*> Camera::All() {
    Rendering* rendering = Rendering::Existing();
    return rendering ? rendering->Cameras() : std::vector<Camera*>();
}

void Camera::SetLayerDistance(int layer, float distance) {
    if (layer >= 0 && layer < 32) layerDistances[size_t(layer)] = distance;
}

Rect Camera::PixelRect() const {
    float width, height;
    if (Texture* texture = target.Get()) {
        width = float(texture->Width()), height = float(texture->Height());
    } else {
        Graphics& graphics = OwnerOrNone() ? GetWorld().Get<Graphics>() : Graphics::Current();
        width = float(graphics.Width()), height = float(graphics.Height());
    }
    auto inside = [](float v) { return v > 0 ? std::min(v, 1.0f) : 0; };  // what is no number is 0
    float left = inside(viewport.x), bottom = inside(viewport.y);
    float right = std::max(left, inside(viewport.x + viewport.width)),
          top = std::max(bottom, inside(viewport.y + viewport.height));
    vec2 from(std::round(left * width), std::round(bottom * height)),
        to(std::round(right * width), std::round(top * height));
    return {from.x, from.y, to.x - from.x, to.y - from.y};
}
float Camera::Aspect() const {
    if (aspect_ > 0) return aspect_;
    Rect pixels = PixelRect();
    return pixels.width > 0 && pixels.height > 0 ? pixels.width / pixels.height : 1;
}

mat4 Camera::Projection() const {
    if (projection_) return *projection_;
    // Whatever scripts set, the matrix can be inverted.
    if (orthographic) {
        float half = std::abs(orthographicSize) < 1e-4f ? 1e-4f : orthographicSize;
        return Orthographic(half, Aspect(), nearPlane, farPlane > nearPlane ? farPlane : nearPlane + 0.01f);
    }
    float near = std::max(nearPlane, 0.001f);
    return Perspective(std::clamp(fieldOfView, 0.01f, 179.0f), Aspect(), near, std::max(farPlane, near + 0.01f));
}
mat4 Camera::View() const {
    return view_ ? *view_ : ViewMatrix(GetTransform().Position(), GetTransform().Rotation());
}

// --- points ----------------------------------------------------------------------------------------------------------

vec3 Camera::WorldToViewport(vec3 point) const {
    vec4 view = View() * vec4(point, 1), clip = Projection() * view;
    float w = std::abs(clip.w) < 1e-6f ? 1e-6f : clip.w;
    return {clip.x / w * 0.5f + 0.5f, clip.y / w * 0.5f + 0.5f, -view.z};
}
vec3 Camera::ViewportToWorld(vec3 point) const {
    mat4 projection = Projection();
    // The clip depth that belongs to this distance.
    vec4 ahead = projection * vec4(0, 0, -point.z, 1);
    vec4 clip = vec4((point.x * 2 - 1) * ahead.w, (point.y * 2 - 1) * ahead.w, ahead.z, ahead.w);
    vec4 view = glm::inverse(projection) * clip;
    return vec3(glm::inverse(View()) * vec4(vec3(view) / (std::abs(view.w) < 1e-12f ? 1.0f : view.w), 1));
}
vec3 Camera::ViewportToScreen(vec3 point) const {
    Rect r = PixelRect();
    return {r.x + point.x * r.width, r.y + point.y * r.height, point.z};
}
vec3 Camera::ScreenToViewport(vec3 point) const {
    Rect r = PixelRect();
    return {(point.x - r.x) / std::max(r.width, 1.0f), (point.y - r.y) / std::max(r.height, 1.0f), point.z};
}
vec3 Camera::WorldToScreen(vec3 point) const {
    return ViewportToScreen(WorldToViewport(point));
}
vec3 Camera::ScreenToWorld(vec3 point) const {
    return ViewportToWorld(ScreenToViewport(point));
}
Ray Camera::ViewportRay(vec2 point) const {
    mat4 toWorld = glm::inverse(Projection() * View());
    vec4 near = toWorld * vec4(point * 2.0f - 1.0f, -1, 1), far = toWorld * vec4(point * 2.0f - 1.0f, 1, 1);
    vec3 from = vec3(near) / near.w;
    return {from, Normalized(vec3(far) / far.w - from)};
}
Ray Camera::ScreenRay(vec2 point) const {
    return ViewportRay(vec2(ScreenToViewport(vec3(point, 0))));
}

void Camera::Render() {
    GetWorld().Get<Rendering>().DrawCamera(*this);
}

// --- description -----------------------------------------------------------------------------------------------------

static std::vector<float> GetCameraDistances(Camera& camera) {
    return {camera.layerDistances.begin(), camera.layerDistances.end()};
}
static void SetCameraDistances(Camera& camera, const std::vector<float>& list) {
    camera.layerDistances.fill(0);
    std::copy_n(list.begin(), std::min(list.size(), camera.layerDistances.size()), camera.layerDistances.begin());
}
DESCRIBE(CameraClear) {
    type.Value("Skybox", CameraClear::Skybox);
    type.Value("SolidColor", CameraClear::SolidColor);
    type.Value("Depth", CameraClear::Depth);
    type.Value("Nothing", CameraClear::Nothing);
}
DESCRIBE(Ray) {
    type.Fields<&Ray::origin, &Ray::direction>();
}
DESCRIBE(Camera) {
    type.Base<Component>();
    type.Summary("Looks along its +z and draws what it sees.");
    type.StaticProperty<&Camera::Main>("main");
    type.Statics<&Camera::All>();
    type.Fields<&Camera::fieldOfView, &Camera::orthographic, &Camera::orthographicSize, &Camera::nearPlane,
                &Camera::farPlane, &Camera::viewport, &Camera::depthTextureMode, &Camera::depth, &Camera::clear,
                &Camera::background, &Camera::cullingMask, &Camera::target>();
    type.SavedProperty<&GetCameraDistances, &SetCameraDistances>("layerDistances");
    type.Property<&Camera::Aspect, &Camera::SetAspect>("aspect");
    type.Property<&Camera::PixelRect>("pixelRect");
    type.Methods<&Camera::SetLayerDistance, &Camera::ResetProjection, &Camera::ResetView, &Camera::WorldToViewport,
                 &Camera::WorldToScreen, &Camera::ViewportToWorld, &Camera::ScreenToWorld, &Camera::ScreenToViewport,
                 &Camera::ViewportToScreen, &Camera::ViewportRay, &Camera::ScreenRay, &Camera::Render>();
    type.States<&Camera::beforeCull, &Camera::beforeRender, &Camera::afterRender>();
}
}  // namespace engine
