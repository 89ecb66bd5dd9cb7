#pragma once
#include <vector>

#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// Flat shapes that points are tested against: controls that are no rectangles, and areas of a map, whose points are
/// the x and z of the world.
/// Example: area->points = {{0, 50}, {50, -50}, {-50, -50}}; bool inside = area->Contains(worldPoint);
namespace engine {

class FlatArea : public Component {
public:
    vec2 offset{0};
    /// A point of the world; its depth doesn't count.
    virtual bool Contains(vec2 worldPoint) const = 0;
};

class PolygonArea : public FlatArea {
public:
    std::vector<vec2> points;  // corners in order, in the object's own space
    bool Contains(vec2 worldPoint) const override;
};

class CircleArea : public FlatArea {
public:
    float radius = 0.5f;
    bool Contains(vec2 worldPoint) const override;
};
}  // namespace engine
