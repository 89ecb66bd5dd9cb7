/*
 * Adds the items of one mesh to the draw list and reports its bounds and shadow mark; without a
 * mesh it adds nothing and its bounds are empty. OwnMesh swaps the shown mesh for a private copy,
 * which WhenEnded destroys.
 */
#include "engine/graphics/mesh_renderer.h"

#include "engine/script/describe.h"

namespace engine {

Mesh* MeshRenderer::OwnMesh() {
    Mesh* mesh = mesh_.Get();
    if (!mesh || mesh_ == ownMesh_) return mesh;
    ownMesh_ = Mesh::Make(mesh->name + " (Instance)", mesh->data);
    mesh_ = ownMesh_;
    return mesh_.Get();
}
void MeshRenderer::WhenEnded() {
    Destroy(ownMesh_.Get());
    Renderer::WhenEnded();
}
Bounds MeshRenderer::LocalBounds() {
    Mesh* mesh = mesh_.Get();
    return mesh ? mesh->GetBounds() : Bounds();
}
uint64_t MeshRenderer::ShadowMark() const {
    Mesh* mesh = mesh_.Get();
    // The slot fills the upper 32 bits and the version the lower, so another mesh or a changed one
    // alters the mark. No mesh gives 1, because EachCaster takes 0 for something that is never
    // still.
    return mesh ? LooksMark() ^ (uint64_t(mesh->Slot()) << 32 | mesh->Version()) : 1;
}
void MeshRenderer::AddItems(const vec3&, std::vector<DrawItem>& items) {
    if (Mesh* mesh = mesh_.Get()) AddMesh(*mesh, nullptr, items);
}

DESCRIBE(MeshRenderer) {
    type.Base<Renderer>();
    type.Summary("Shows a mesh where its object is.");
    type.SavedProperty<&MeshRenderer::GetMesh, &MeshRenderer::SetMesh>("mesh");
    type.Property<&MeshRenderer::OwnMesh, &MeshRenderer::SetMesh>("ownMesh");
}
}  // namespace engine
