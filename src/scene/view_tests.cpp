/*
 * Decides whether a box reaches into a camera's view, and draws boxes and views as lines. Both
 * tests and drawing rest on clip space: points go through projection and view to be compared with
 * the planes, and corners of the clip cube come back through the inverses to be drawn. The plain
 * functions call their Ex forms with zero offsets, so each rule stands in one place.
 */
#include "scene/view_tests.h"

#include <glm/matrix.hpp>

#include "engine/graphics/debug_lines.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace DynamicScenes {
using engine::mat4;
using engine::vec3;
using engine::vec4;

int MatrixEx::ComputeOutCode(vec4 point, const mat4& matrix) {
    return ComputeOutCodeEx(point, matrix, 0, 0, 0, 0);
}
int MatrixEx::ComputeOutCodeEx(vec4 point, const mat4& matrix, float left, float right, float down, float up) {
    vec4 p = matrix * point;
    return (p.x < (left - 1) * p.w ? 1 : 0) | (p.x > (right + 1) * p.w ? 2 : 0) | (p.y < (down - 1) * p.w ? 4 : 0) |
           (p.y > (up + 1) * p.w ? 8 : 0) | (p.z < -p.w ? 16 : 0) | (p.z > p.w ? 32 : 0);
}

bool BoundsEx::IsBoundsInCamera(const engine::Bounds& box, const engine::Camera& camera) {
    return IsBoundsInCameraEx(box, camera, 0, 0, 0, 0);
}
bool BoundsEx::IsBoundsInCameraEx(const engine::Bounds& box, const engine::Camera& camera, float left, float right,
                                  float down, float up) {
    mat4 matrix = camera.Projection() * camera.View();
    // Starts with all six plane bits and keeps those that every corner shares. The box is out only
    // if one plane has all eight corners outside: codes 1 and 2 leave 0, so a box wider than the
    // view still counts as seen.
    int outside = 63;
    for (int i = 0; i < 8 && outside; ++i) {
        // The bits of i pick the corner: 5 takes max x, min y and max z.
        vec4 corner(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z, 1);
        outside &= MatrixEx::ComputeOutCodeEx(corner, matrix, left, right, down, up);
    }
    return outside == 0;
}
bool BoundsEx::IsBoundsContainsAnotherBounds(const engine::Bounds& box, const engine::Bounds& other) {
    return box.Contains(other.min) && box.Contains(other.max);
}

// --- lines ----------------------------------------------------------------------------------------------------------

/// Two rectangles, one behind the other, and what joins them.
static void DrawCorners(const std::array<vec3, 8>& corners, engine::Color color) {
    auto& lines = engine::World::Current().Get<engine::DebugLines>();
    // Corner i + 4 must lie opposite corner i; the remainder closes each rectangle from its last
    // corner to its first.
    for (size_t i = 0; i < 4; ++i) {
        lines.Add(corners[i], corners[(i + 1) % 4], color);
        lines.Add(corners[4 + i], corners[4 + (i + 1) % 4], color);
        lines.Add(corners[i], corners[4 + i], color);
    }
}
static std::array<vec3, 8> Corners(vec3 low, vec3 high) {
    return {low,
            {high.x, low.y, low.z},
            {high.x, high.y, low.z},
            {low.x, high.y, low.z},
            {low.x, low.y, high.z},
            {high.x, low.y, high.z},
            high,
            {low.x, high.y, high.z}};
}
void BoundsEx::DrawBounds(const engine::Bounds& box, engine::Color color) {
    DrawCorners(Corners(box.min, box.max), color);
}
void DebugLinesEx::DrawViewFrustum(const engine::Camera& camera, engine::Color color) {
    DrawViewFrustumEx(camera, 0, 0, 0, 0, color);
}
void DebugLinesEx::DrawViewFrustumEx(const engine::Camera& camera, float left, float right, float down, float up,
                                     engine::Color color) {
    DrawProjection(camera, Corners({left - 1, down - 1, -1}, {right + 1, up + 1, 1}), color);
}
void DebugLinesEx::DrawProjection(const engine::Camera& camera, const std::array<vec3, 8>& corners,
                                  engine::Color color) {
    const mat4 toView = glm::inverse(camera.Projection()), toWorld = glm::inverse(camera.View());
    std::array<vec3, 8> points;
    for (size_t i = 0; i < 8; ++i) {
        // The inverse projection leaves w other than 1, so it is divided out before the way back
        // to the world.
        vec4 seen = toView * vec4(corners[i], 1);
        points[i] = vec3(toWorld * vec4(vec3(seen) / seen.w, 1));
    }
    DrawCorners(points, color);
}

DESCRIBE(ColorConst) {
    // Scripts see DynamicScene, without the namespace's last letter.
    type.Name("DynamicScene.ColorConst");
    type.Statics<&ColorConst::mindcolor, &ColorConst::maxdcolor, &ColorConst::objcolor, &ColorConst::hitcolor>();
}
DESCRIBE(BoundsEx) {
    type.Name("DynamicScene.BoundsEx");
    type.Statics<&BoundsEx::IsBoundsInCamera, &BoundsEx::IsBoundsInCameraEx, &BoundsEx::IsBoundsContainsAnotherBounds,
                 &BoundsEx::DrawBounds>();
}
DESCRIBE(DebugLinesEx) {
    type.Name("DynamicScene.DebugLinesEx");
    type.Statics<&DebugLinesEx::DrawViewFrustum, &DebugLinesEx::DrawViewFrustumEx>();
}
}  // namespace DynamicScenes
