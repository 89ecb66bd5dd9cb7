/*
 * Tests boxes and balls against planes taken from a view-projection matrix. The constructor stores
 * normalized planes whose inner side is positive, and the tests go through count_ of them; with
 * none, as after default construction, everything intersects.
 */
#include "engine/base/shapes.h"

#include <initializer_list>

namespace engine {

Frustum::Frustum(const mat4& m, bool withNear) {
    auto row = [&](int i) { return vec4(m[0][i], m[1][i], m[2][i], m[3][i]); };
    vec4 w = row(3);
    // Clip space keeps -w <= x <= w, hence w + x >= 0 and w - x >= 0, and likewise for y and z.
    // The near plane stands last so that the loop can end before it.
    for (vec4 plane : {w + row(0), w - row(0), w + row(1), w - row(1), w - row(2), w + row(2)}) {
        if (count_ == 5 && !withNear) break;
        float length = glm::length(vec3(plane));
        if (length > 1e-12f) planes_[count_++] = plane / length;
    }
}
bool Frustum::Intersects(const Bounds& b) const {
    vec3 center = (b.min + b.max) * 0.5f, half = b.max - center;
    for (int i = 0; i < count_; ++i) {
        const vec4& p = planes_[i];
        // The right side is how far the box reaches along the normal. For the plane x >= 0, a
        // center at -3 with half size 2 is outside, since -3 < -2; one at -1 is not. A box outside
        // near a corner of the frustum can still pass.
        if (p.x * center.x + p.y * center.y + p.z * center.z + p.w <
            -(std::abs(p.x) * half.x + std::abs(p.y) * half.y + std::abs(p.z) * half.z))
            return false;
    }
    return true;
}
bool Frustum::Intersects(vec3 center, float radius) const {
    for (int i = 0; i < count_; ++i)
        if (glm::dot(vec3(planes_[i]), center) + planes_[i].w < -radius) return false;
    return true;
}
bool Frustum::Reached(const Bounds& b, vec3 way) const {
    vec3 center = (b.min + b.max) * 0.5f, half = b.max - center;
    float from = 0, to = 3e38f;  // the part of the way on which no plane has all of the box outside
    for (int i = 0; i < count_; ++i) {
        vec3 n(planes_[i]);
        // inside is the distance of the box's innermost point, negative when all of it is outside.
        // With inside -4 and speed 2 the box comes in from 2 on; with inside 3 and speed -1 it is
        // out after 3; together they leave 2 to 3.
        float inside = glm::dot(n, center) + planes_[i].w + glm::dot(glm::abs(n), half), speed = glm::dot(n, way);
        if (std::abs(speed) < 1e-6f) {
            if (inside < 0) return false;
        } else if (speed > 0) {
            from = std::max(from, -inside / speed);
        } else {
            to = std::min(to, -inside / speed);
        }
    }
    return from <= to;
}
}  // namespace engine
