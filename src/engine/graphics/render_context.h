#pragma once
namespace engine {
class World;
class RenderContext {
public:
    explicit RenderContext(World& world) : world(world) {}
    World& world;
};
}  // namespace engine
