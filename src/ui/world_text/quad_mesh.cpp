/*
 * Builds a mesh out of separate quads, with four vertices and six indices each. Begin makes the
 * mesh if needed and sizes it, so it must precede Set and Show; Set fills single quads, and Show
 * reports the change and gives the mesh to the renderer.
 */
#include "ui/world_text/quad_mesh.h"

#include "engine/scene/scene_object.h"

void QuadMesh::Begin(size_t quads, const Order& order) {
    if (!mesh_) mesh_ = engine::Mesh::Make("text");
    engine::MeshData& data = mesh_->data;
    // Zeroed corners all fall on one point, so a quad that is never set has no area.
    data.positions.assign(quads * 4, engine::vec3(0));
    data.uv0.assign(quads * 4, vec2(0));
    data.colours.assign(quads * 4, engine::vec4(0));
    data.indices.clear();
    // The third quad starts at vertex 8: {0, 1, 2, 0, 2, 3} becomes 8, 9, 10, 8, 10, 11.
    for (uint32_t first = 0; first < quads * 4; first += 4)
        for (uint32_t corner : order) data.indices.push_back(first + corner);
    data.subMeshes.clear();
}

void QuadMesh::Set(size_t quad, const std::array<vec2, 4>& corners, const std::array<vec2, 4>& uv,
                   engine::Color color) {
    engine::MeshData& data = mesh_->data;
    for (size_t i = 0; i < 4; ++i) {
        data.positions[quad * 4 + i] = {corners[i], 0};
        data.uv0[quad * 4 + i] = uv[i];
        data.colours[quad * 4 + i] = {color.r, color.g, color.b, color.a};
    }
}

void QuadMesh::Show(engine::MeshRenderer& renderer) {
    mesh_->Changed();
    if (renderer.GetMesh() != mesh_.Get()) renderer.SetMesh(mesh_.Get());
}

engine::MeshRenderer* QuadMesh::RendererOf(engine::SceneObject& object) {
    if (auto* there = object.GetComponent<engine::MeshRenderer>()) return there;
    auto* made = object.AddComponent<engine::MeshRenderer>();
    made->castShadows = made->receiveShadows = false;
    return made;
}
