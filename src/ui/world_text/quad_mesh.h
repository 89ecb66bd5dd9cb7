#pragma once
#include <array>

#include "engine/graphics/mesh_renderer.h"

/// The quads of a text, a number or a bar that stands in the world without a canvas. Each owner has a mesh of its own,
/// also when it was copied from another one; filling it again with as many quads allocates nothing.
/// Example:
///     quads.Begin(text.size());
///     quads.Set(i, {a, b, c, d}, {uvA, uvB, uvC, uvD}, color);   // quads that are left out show nothing
///     quads.Show(*renderer);
class QuadMesh {
public:
    using vec2 = engine::vec2;
    /// Which corners make the two triangles.
    using Order = std::array<uint32_t, 6>;

    void Begin(size_t quads, const Order& order);
    void Set(size_t quad, const std::array<vec2, 4>& corners, const std::array<vec2, 4>& uv, engine::Color color);
    void Show(engine::MeshRenderer& renderer);
    /// The owner's last call.
    void End() { engine::Destroy(mesh_.Get()); }

    /// That of the owner's object; one is added when there is none.
    static engine::MeshRenderer* RendererOf(engine::SceneObject& object);

private:
    engine::Ref<engine::Mesh> mesh_;
};
