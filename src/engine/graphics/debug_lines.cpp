/*
 * Gathers coloured segments into one mesh that rendering draws as a single item of lines. Both Add
 * and Count pass through Begin first, so lines last for one clock frame and the next one starts
 * empty without an explicit clear.
 */
#include "engine/graphics/debug_lines.h"

#include "engine/graphics/rendering.h"
#include "engine/scene/clock.h"
#include "engine/scene/world.h"

namespace engine {

DebugLines::DebugLines(World& world) : world_(world) {
    world.Get<Rendering>().AddSource(*this);
}
DebugLines::~DebugLines() {
    if (Rendering* rendering = world_.Made<Rendering>()) rendering->RemoveSource(*this);
}
void DebugLines::Begin() {
    // The exchange stores the current frame and yields the earlier one, so only the first call in
    // a frame clears the mesh.
    if (std::exchange(frame_, world_.clock.frame) != world_.clock.frame) mesh_.Clear();
}
void DebugLines::Add(vec3 from, vec3 to, Color color) {
    Begin();
    for (vec3 point : {from, to}) {
        mesh_.indices.push_back(uint32_t(mesh_.vertices.size()));
        mesh_.vertices.push_back({.position = point, .color = {color.r, color.g, color.b, color.a}});
    }
}
int DebugLines::Count() {
    Begin();
    return int(mesh_.indices.size() / 2);
}
void DebugLines::AddItems(Camera&, vec2, std::vector<DrawItem>& items) {
    if (Count() == 0) return;
    DrawItem& item = items.emplace_back();
    item.geometry = mesh_.Gpu();
    item.count = uint32_t(mesh_.indices.size());
    item.material = world_.Get<Rendering>().SpriteMaterial();
    item.topology = gpu::Topology::Lines;
    item.distance = 0;
}
}  // namespace engine
