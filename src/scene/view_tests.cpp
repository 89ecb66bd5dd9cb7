#include "scene/view_tests.h"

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
    int outside = 63;
    for (int i = 0; i < 8 && outside; ++i) {
        vec4 corner(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y, i & 4 ? box.max.z : box.min.z, 1);
        outside &= MatrixEx::ComputeOutCodeEx(corner, matrix, left, right, down, up);
    }
    return outside == 0;
}
bool BoundsEx::IsBoundsContainsAnotherBounds(const engine::Bounds& box, const engine::Bounds& other) {
    return box.Contains(other.min) && box.Contains(other.max);
}
}  // namespace DynamicScenes
