#pragma once
#include "engine/base/maths.h"

/// Shapes that cameras, casts and culling share. Values; any thread.
namespace engine {

struct Ray {
    vec3 origin{0}, direction{0, 0, 1};
    vec3 At(float distance) const { return origin + direction * distance; }
};

/// Six planes that look inwards, from a view-projection matrix.
class Frustum {
public:
    Frustum() = default;
    explicit Frustum(const mat4& viewProjection, bool withNear = true);
    bool Intersects(const Bounds& bounds) const;
    bool Intersects(vec3 center, float radius) const;
    /// Whether the box comes in when it is moved along `way`, as its shadow does.
    bool Reached(const Bounds& bounds, vec3 way) const;

private:
    vec4 planes_[6]{};
    int count_ = 0;
};
}  // namespace engine
