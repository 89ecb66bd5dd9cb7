/*
 * Collects ribbons that may share a draw into pooled meshes and hands each mesh out as a single
 * draw item. Ribbons call `Join` while a camera's items are gathered and append their triangles to
 * the mesh it returns. `AddItems` then emits one item for each batch in use and starts the count
 * again, so a later `Join` belongs to the next round.
 */
#include "engine/graphics/ribbon_batches.h"

#include "engine/graphics/rendering.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace engine {

RibbonBatches::RibbonBatches(World& world) : world_(world) {
    world.Get<Rendering>().AddSource(*this);
}
RibbonBatches::~RibbonBatches() {
    if (Rendering* rendering = world_.Made<Rendering>()) rendering->RemoveSource(*this);
}
DynamicMesh& RibbonBatches::Join(const DrawItem& item) {
    for (size_t i = 0; i < used_; ++i) {
        const DrawItem& other = batches_[i]->item;
        if (other.material == item.material && other.sortingOrder == item.sortingOrder &&
            other.sortingLayer == item.sortingLayer && other.layer == item.layer &&
            other.renderingLayers == item.renderingLayers)
            return batches_[i]->mesh;
    }
    if (used_ == batches_.size()) batches_.push_back(std::make_unique<Batch>());
    Batch& batch = *batches_[used_++];
    batch.item = item;
    // The batch stands for several renderers, so it names none of them.
    batch.item.renderer = nullptr;
    batch.item.distance = 0;
    batch.mesh.Clear();
    return batch.mesh;
}
void RibbonBatches::AddItems(Camera&, vec2, std::vector<DrawItem>& items) {
    for (size_t i = 0; i < used_; ++i) {
        Batch& batch = *batches_[i];
        batch.item.geometry = batch.mesh.Gpu();
        batch.item.count = uint32_t(batch.mesh.indices.size());
        items.push_back(batch.item);
    }
    // The batches stay allocated; `Join` clears their meshes and fills them again.
    used_ = 0;
}
}  // namespace engine

GROWS(engine::RibbonBatches::batches_);
