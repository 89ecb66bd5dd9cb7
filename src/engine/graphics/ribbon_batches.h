#pragma once
#include <memory>
#include <vector>

#include "engine/graphics/draw_item.h"
#include "engine/graphics/dynamic_mesh.h"

/// Lines and trails of one camera that look alike go into one draw: the same material, layer and sorting order other
/// than 0. With order 0 each lies among the scene's things by its own distance, and draws for itself.
namespace engine {

class World;

class RibbonBatches final : public ItemSource {
public:
    explicit RibbonBatches(World& world);
    ~RibbonBatches() override;
    /// Where to add triangles that belong to this item; its geometry is filled in later.
    DynamicMesh& Join(const DrawItem& item);
    void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) override;

private:
    struct Batch {
        DrawItem item;
        DynamicMesh mesh;
    };
    World& world_;
    std::vector<std::unique_ptr<Batch>> batches_;  // the first `used_` are this camera's
    size_t used_ = 0;
};
}  // namespace engine
