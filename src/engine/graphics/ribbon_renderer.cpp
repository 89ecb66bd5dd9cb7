/*
 * Turns a row of points into a strip of quads that faces the camera. A derived class fills
 * `ribbon_`, and `AddRibbon` measures the way along it, then writes two vertices for each point
 * and two triangles for each stretch. The triangles go either into this renderer's own mesh, with
 * a draw item of its own, or into a mesh shared through `RibbonBatches`, which emits the item
 * later.
 */
#include "engine/graphics/ribbon_renderer.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/graphics/rendering.h"
#include "engine/graphics/ribbon_batches.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/convert_gradient.h"
#include "engine/script/describe.h"

namespace engine {

Bounds RibbonRenderer::Widened(Bounds bounds) const {
    float half = std::max(startWidth, endWidth) * 0.5f;
    bounds.min -= half, bounds.max += half;
    return bounds;
}

void RibbonRenderer::AddRibbon(vec3 camera, bool loop, bool tile, std::vector<DrawItem>& items) {
    size_t count = ribbon_.size();
    if (count < 2) return;
    // The first point's `along` is read but not set, so it should be 0. Points at x = 0, 3 and 4
    // get 0, 3 and 4, hence t = 0, 0.75 and 1.
    for (size_t i = 1; i < count; ++i)
        ribbon_[i].along = ribbon_[i - 1].along + glm::distance(ribbon_[i].position, ribbon_[i - 1].position);
    float length = ribbon_.back().along;
    if (length < 1e-5f) return;
    bool hasGradient = !gradient.colors.empty() || !gradient.alphas.empty();
    DrawItem& item = AddItem(items);
    item.material = SharedMaterial() ? SharedMaterial() : GetWorld().Get<Rendering>().SpriteMaterial();
    // `Join` doesn't compare values set on a renderer, so a ribbon that has some draws for itself.
    bool together = sortingOrder != 0 && !HasValues();
    DynamicMesh& mesh = together ? GetWorld().Get<RibbonBatches>().Join(item) : mesh_;
    // The item was only needed for `Join`, which has copied it by now.
    if (together)
        items.pop_back();
    else
        mesh.Clear();
    // A shared mesh may already hold other ribbons, so the indices below count from here.
    auto first = uint32_t(mesh.vertices.size());
    vec3 before(0);
    for (size_t i = 0; i < count; ++i) {
        const RibbonPoint& point = ribbon_[i];
        float t = point.along / length, u = tile ? point.along : t;
        Color c = hasGradient ? gradient.Evaluate(t)
                              : Color{Lerp(startColor.r, endColor.r, t), Lerp(startColor.g, endColor.g, t),
                                      Lerp(startColor.b, endColor.b, t), Lerp(startColor.a, endColor.a, t)};
        const vec3& next = ribbon_[i + 1 < count ? i + 1 : loop ? 0 : i].position;
        const vec3& last = ribbon_[i > 0 ? i - 1 : loop ? count - 1 : 0].position;
        // Square to both the view and the line between the two neighbours, which smooths the
        // corners. An open end uses itself as the missing neighbour.
        vec3 towards = Normalized(camera - point.position), side = Normalized(glm::cross(towards, next - last));
        if (side == vec3(0)) side = before;  // points on top of each other
        before = side;
        vec3 half =
            side * (0.5f * (width.keys.empty() ? Lerp(startWidth, endWidth, t) : startWidth * width.Evaluate(t)));
        mesh.vertices.push_back({point.position + half, towards, {c.r, c.g, c.b, c.a}, {u, 1}});
        mesh.vertices.push_back({point.position - half, towards, {c.r, c.g, c.b, c.a}, {u, 0}});
    }
    // Four points give three quads, or four in a loop, where the modulo leads the last back to
    // point 0. With `first` 0, i = 1 gives the triangles 2, 4, 3 and 3, 4, 5.
    for (size_t i = 0; i + (loop ? 0 : 1) < count; ++i) {
        uint32_t a = first + uint32_t(i * 2), b = first + uint32_t((i + 1) % count * 2);
        for (uint32_t corner : {a, b, a + 1, a + 1, b, b + 1}) mesh.indices.push_back(corner);
    }
    if (together) return;
    items.back().geometry = mesh.Gpu();
    items.back().count = uint32_t(mesh.indices.size());
}

DESCRIBE(RibbonRenderer) {
    type.Base<Renderer>();
    type.Summary("A band through points, facing the camera.");
    type.Fields<&RibbonRenderer::startWidth, &RibbonRenderer::endWidth, &RibbonRenderer::width,
                &RibbonRenderer::startColor, &RibbonRenderer::endColor, &RibbonRenderer::gradient>();
}
}  // namespace engine

GROWS(engine::RibbonRenderer::ribbon_);
