#pragma once
#include "engine/graphics/draw_item.h"
#include "engine/graphics/dynamic_mesh.h"

/// Lines in the world for authors, seen by every camera of this frame. Threads: main thread.
/// Example: world.Get<DebugLines>().Add(from, to, {1, 0, 0, 1});
namespace engine {

class World;

class DebugLines final : public ItemSource {
public:
    explicit DebugLines(World& world);
    ~DebugLines() override;
    void Add(vec3 from, vec3 to, Color color);
    int Count();
    void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) override;

private:
    void Begin();
    World& world_;
    DynamicMesh mesh_;
    int64_t frame_ = -1;  // whose lines these are
};
}  // namespace engine
