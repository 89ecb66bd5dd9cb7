#include "engine/graphics/line_renderer.h"

#include <glm/geometric.hpp>

#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/convert_gradient.h"
#include "engine/script/describe.h"

namespace engine {

void LineRenderer::SetPointCount(int count) {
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
    if (points_.empty()) return Bounds();
    float half = std::max(startWidth, endWidth) * 0.5f;
    bounds.min -= half, bounds.max += half;
    return bounds;
}

void LineRenderer::AddItems(const vec3& camera, std::vector<DrawItem>& items) {
    if (points_.size() < 2) return;
    ribbon_.clear();
    float length = 0;
    for (size_t i = 0; i < points_.size(); ++i) {
        vec3 place = inWorld ? points_[i] : Place().PointToWorld(points_[i]);
        if (i > 0) length += glm::length(place - ribbon_.back().position);
        ribbon_.push_back({place, 1, Color(), length});
    }
    bool hasGradient = !gradient.colors.empty() || !gradient.alphas.empty();
    for (RibbonPoint& point : ribbon_) {
        float t = length > 0 ? point.along / length : 0;
        point.width = width.keys.empty() ? Lerp(startWidth, endWidth, t) : startWidth * width.Evaluate(t);
        point.color = hasGradient ? gradient.Evaluate(t) : MixColors(startColor, endColor, t);
        if (!tile) point.along = t;
    }
    mesh_.Clear();
    AddRibbon(mesh_, ribbon_, camera, vec3(0), loop);
    DrawItem& item = AddItem(items);
    item.geometry = mesh_.Gpu();
    item.count = uint32_t(mesh_.indices.size());
    item.material = SharedMaterial() ? SharedMaterial() : GetWorld().Get<Rendering>().SpriteMaterial();
}

DESCRIBE(LineRenderer) {
    type.Base<Renderer>();
    type.Summary("A line through points, facing the camera.");
    type.SavedProperty<&LineRenderer::Points, &LineRenderer::SetPoints>("points");
    type.Property<&LineRenderer::PointCount, &LineRenderer::SetPointCount>("pointCount");
    type.Method<&LineRenderer::Point>("GetPoint");
    type.Method<&LineRenderer::SetPoint>("SetPoint");
    type.Field<&LineRenderer::startWidth>("startWidth");
    type.Field<&LineRenderer::endWidth>("endWidth");
    type.Field<&LineRenderer::width>("width");
    type.Field<&LineRenderer::startColor>("startColor");
    type.Field<&LineRenderer::endColor>("endColor");
    type.Field<&LineRenderer::gradient>("gradient");
    type.Field<&LineRenderer::inWorld>("inWorld");
    type.Field<&LineRenderer::loop>("loop");
    type.Field<&LineRenderer::tile>("tile");
}
}  // namespace engine
