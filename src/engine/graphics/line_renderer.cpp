/*
 * Keeps a list of points and hands them to the inherited ribbon code, which fills in the draw
 * items. Each change of the points calls BoundsChanged. AddItems builds the world-space path anew
 * on each call, while LocalBounds measures the points as stored, in the space that inWorld tells.
 */
#include "engine/graphics/line_renderer.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace engine {

void LineRenderer::SetPointCount(int count) {
    // Held to 0 to 1048576, so a negative count empties the list instead of becoming a huge
    // size_t.
    points_.resize(size_t(std::clamp(count, 0, 1 << 20)));
    BoundsChanged();
}
vec3 LineRenderer::Point(int index) const {
    return index >= 0 && size_t(index) < points_.size() ? points_[size_t(index)] : vec3(0);
}
void LineRenderer::SetPoint(int index, vec3 point) {
    if (index < 0 || size_t(index) >= points_.size()) return;
    points_[size_t(index)] = point;
    BoundsChanged();
}

Bounds LineRenderer::LocalBounds() {
    BoundsChanged();  // its widths may be set at any time
    Bounds bounds = Bounds::Empty();
    for (vec3 point : points_) bounds.Add(point);
    // Without points nothing was added to Empty(), so the default Bounds is returned unwidened.
    return points_.empty() ? Bounds() : Widened(bounds);
}

void LineRenderer::AddItems(const vec3& camera, std::vector<DrawItem>& items) {
    ribbon_.clear();
    for (vec3 point : points_) ribbon_.push_back({inWorld ? point : GetTransform().PointToWorld(point)});
    AddRibbon(camera, loop, tile, items);
}

DESCRIBE(LineRenderer) {
    type.Base<RibbonRenderer>();
    type.Summary("A line through points, facing the camera.");
    type.SavedProperty<&LineRenderer::Points, &LineRenderer::SetPoints>("points");
    type.Property<&LineRenderer::PointCount, &LineRenderer::SetPointCount>("pointCount");
    type.Method<&LineRenderer::Point>("GetPoint");
    type.Methods<&LineRenderer::SetPoint>();
    type.Fields<&LineRenderer::inWorld, &LineRenderer::loop, &LineRenderer::tile>();
}
}  // namespace engine

GROWS(engine::LineRenderer::points_);
