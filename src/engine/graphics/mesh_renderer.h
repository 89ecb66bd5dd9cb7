#pragma once
#include "engine/graphics/mesh.h"
#include "engine/graphics/renderer.h"

/// Shows a mesh where its object is.
/// Example: auto* box = object->AddComponent<MeshRenderer>(); box->SetMesh(mesh); box->SetSharedMaterial(wood);
namespace engine {

class MeshRenderer : public Renderer {
public:
    Mesh* GetMesh() const { return mesh_.Get(); }
    void SetMesh(Mesh* mesh) { mesh_ = mesh, BoundsChanged(); }
    /// A copy of the mesh for itself alone, at the first call.
    Mesh* OwnMesh();

    uint64_t ShadowMark() const override;
    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;
    void WhenEnded() override;

protected:
    Bounds LocalBounds() override;

private:
    Ref<Mesh> mesh_, ownMesh_;
};
}  // namespace engine
