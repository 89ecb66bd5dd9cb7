#pragma once
#include "engine/graphics/mesh_renderer.h"

/// The shape of a beam of light: a cone that is seen from outside and from inside, from its object downwards.
/// Threads: main thread.
/// Example: beam->Settings = {.RadiusTop = 0.1f, .RadiusBottom = 0.8f, .Length = 3};  beam->GenerateBeam();
namespace KESTROLUX {

struct FXLightbeamSettings {
    float RadiusTop = 0.5f, RadiusBottom = 1, Length = 2;
    int Subdivisions = 16, SubdivisionsHeight = 1;
};

class FXLightbeam final : public engine::Component {
public:
    bool IsModifyingMesh = false;  // both kept for templates
    engine::Ref<engine::Material> DefaultMaterial;
    FXLightbeamSettings Settings;  // templates may name an asset of settings instead: this beam's are a copy

    /// Into the mesh of the renderer beside it, made when there is none.
    void GenerateBeam();
    /// Beams of templates have no mesh yet.
    void WhenStarted() override;
    void WhenDestroyed() override;

private:
    engine::MeshData Cone(bool outward) const;
    engine::Ref<engine::Mesh> made_;
};
}  // namespace KESTROLUX
