/*
 * Tests world points against polygons and circles placed by their transforms, and describes the
 * fields of these shapes.
 */
#include "engine/ui/polygon_area.h"

#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace engine {

bool PolygonArea::Contains(vec2 point) const {
    bool inside = false;
    // Counts the edges crossed on the way from the point towards larger x; an odd count is inside.
    // `j` starts at the last corner, which closes the shape. Level edges fail the y test, so the
    // division is never by zero.
    for (size_t i = 0, j = points.size() - 1; i < points.size(); j = i++) {
        vec2 a = vec2(GetTransform().PointToWorld(vec3(points[i] + offset, 0))),
             b = vec2(GetTransform().PointToWorld(vec3(points[j] + offset, 0)));
        if ((a.y > point.y) != (b.y > point.y) && point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x)
            inside = !inside;
    }
    return inside;
}
bool CircleArea::Contains(vec2 point) const {
    vec2 way = vec2(GetTransform().PointToWorld(vec3(offset, 0))) - point;
    // Only the x scale counts: radius 0.5 at scale 4 reaches 2, rim included.
    float reach = radius * GetTransform().WorldScale().x;
    return glm::dot(way, way) <= reach * reach;
}

DESCRIBE(FlatArea) {
    type.Base<Component>();
    type.Summary("A flat shape that points are tested against.");
    type.Fields<&FlatArea::offset>();
}
DESCRIBE(PolygonArea) {
    type.Base<FlatArea>();
    type.Fields<&PolygonArea::points>();
}
DESCRIBE(CircleArea) {
    type.Base<FlatArea>();
    type.Fields<&CircleArea::radius>();
}
}  // namespace engine

GROWS(engine::PolygonArea::points);
