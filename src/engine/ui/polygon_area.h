#pragma once
#include <vector>

#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// A flat shape that points are tested against, as for controls that are not rectangles.
/// Example: area->points = {{0, 50}, {50, -50}, {-50, -50}}; bool inside = area->Contains(worldPoint);
namespace engine {

class PolygonArea : public Component {
public:
    std::vector<vec2> points;  // corners in order, in the object's own space
    vec2 offset{0};
    /// A point of the world; its depth doesn't count.
    bool Contains(vec2 worldPoint) const;
};
}  // namespace engine
