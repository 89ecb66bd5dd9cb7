/*
 * Works out the matrices for drawing a mirrored world; the oblique projection expects its plane in
 * camera space, as CameraSpacePlane returns it.
 */
#include "render/reflections/reflection_maths.h"

#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

using engine::mat4;
using engine::vec3;
using engine::vec4;

namespace reflection {

mat4 ReflectionMatrix(const vec4& plane) {
    vec3 n(plane);
    mat4 matrix(1);
    // Takes away twice the distance along the normal, which must have length 1. With the plane (0,
    // 1, 0, -2), height 5 becomes -5 + 4 = -1.
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) matrix[column][row] -= 2 * n[column] * n[row];
    matrix[3] = vec4(n * (-2 * plane.w), 1);
    return matrix;
}

mat4 ObliqueMatrix(mat4 projection, const vec4& plane) {
    auto sign = [](float value) { return value > 0 ? 1.0f : value < 0 ? -1.0f : 0.0f; };
    // The far corner of the view on the plane's side. The scaling below gives it depth 1, while
    // points on the plane get -w, the near limit.
    vec4 corner = glm::inverse(projection) * vec4(sign(plane.x), sign(plane.y), 1, 1);
    float reach = glm::dot(plane, corner);
    // The plane runs through that corner, so no finite scale exists.
    if (std::abs(reach) < 1e-9f) return projection;
    vec4 scaled = plane * (2 / reach);
    for (int column = 0; column < 4; ++column) projection[column][2] = scaled[column] - projection[column][3];
    return projection;
}

vec4 CameraSpacePlane(const mat4& view, vec3 point, vec3 normal, float offset) {
    vec3 place = vec3(view * vec4(point + normal * offset, 1)), n = engine::Normalized(vec3(view * vec4(normal, 0)));
    return vec4(n, -glm::dot(place, n));
}
}  // namespace reflection
