/*
 * Records where the object was and draws a band through those places. Late in each frame expired
 * marks are dropped and a new one is added once the object has moved far enough; drawing then
 * hands the marks, newest first, to the ribbon code of the base class. Marks are world positions,
 * and so are the bounds made from them.
 */
#include "engine/graphics/trail_renderer.h"

#include <glm/geometric.hpp>

#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

vec3 TrailRenderer::Point(int index) const {
    return index >= 0 && size_t(index) < points_.size() ? points_[size_t(index)].position : vec3(0);
}

void TrailRenderer::WhenEnabled() {
    points_.clear();  // where it was before it was hidden is no part of its way
    Renderer::WhenEnabled();
}

void TrailRenderer::EachLateFrame(float) {
    double now = GetWorld().clock.time;
    // Marks are in order of birth, so the expired ones are all at the front. With a `time` of 0
    // every mark counts as expired.
    size_t old = 0;
    while (old < points_.size() && now - points_[old].born >= double(time)) ++old;
    points_.erase(points_.begin(), points_.begin() + long(old));
    vec3 place = GetTransform().Position();
    if (emitting && time > 0 && (points_.empty() || glm::distance(points_.back().position, place) >= minDistance))
        points_.push_back({place, now});
    BoundsChanged();
    // `old` keeps an object alive that has had no marks yet. While it emits with a `time` above 0,
    // the step above refills an empty list, so this comes true after emitting has stopped.
    if (autoDestroy && old && points_.empty()) Destroy(&Owner());
}

Bounds TrailRenderer::LocalBounds() {
    Bounds bounds = Bounds::Empty();
    for (const Mark& mark : points_) bounds.Add(mark.position);
    // Also keeps the bounds from being empty while there are no marks.
    bounds.Add(GetTransform().Position());
    return Widened(bounds);
}

void TrailRenderer::AddItems(const vec3& camera, std::vector<DrawItem>& items) {
    ribbon_.clear();
    // The band starts at the object itself, as the newest mark may lie up to `minDistance` behind
    // it.
    if (emitting && !points_.empty()) ribbon_.push_back({GetTransform().Position()});
    for (size_t i = points_.size(); i-- > 0;) ribbon_.push_back({points_[i].position});
    AddRibbon(camera, false, false, items);
}

DESCRIBE(TrailRenderer) {
    type.Base<RibbonRenderer>();
    type.Summary("A band along the way that the object went lately.");
    type.Fields<&TrailRenderer::time, &TrailRenderer::minDistance, &TrailRenderer::emitting,
                &TrailRenderer::autoDestroy>();
    type.Property<&TrailRenderer::PointCount>("pointCount");
    type.Method<&TrailRenderer::Point>("GetPoint");
    type.Methods<&TrailRenderer::Clear>();
}
}  // namespace engine

GROWS(engine::TrailRenderer::points_);
