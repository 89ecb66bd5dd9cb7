#include "effects/components/xifengci_lei.h"

#include "core/game_const.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

void Xifengci_Lei::WhenCreated() {
    for (auto* system : Owner().GetComponentsBelow<engine::ParticleSystem>(true)) particles.push_back(system);
}
void Xifengci_Lei::WhenEnabled() {
    for (auto& system : particles)
        if (system) system->skin = nullptr;
}
void Xifengci_Lei::EachFrame(float) {
    using ZQ::Const::LayerDefine;
    auto* mesh = skinnedMeshRenderer.Get();
    int layer = Owner().Layer();
    if (mesh && skinEffShape == SkinEffShape::smdimport &&
        (layer == LayerDefine::LAYER_MAIN_PLAYER || layer == LayerDefine::LAYER_PLAYER))
        return Owner().SetActive(false);  // made for simple models: players have parts
    for (auto& system : particles) {
        if (!system) continue;
        if (mesh) system->shape = engine::ParticleSystem::Shape::SkinnedMesh, system->skin = mesh;
        if (system->Owner().ActiveSelf() != (mesh != nullptr)) system->Owner().SetActive(mesh != nullptr);
    }
}

DESCRIBE(Xifengci_Lei::SkinEffShape) {
    using Shape = Xifengci_Lei::SkinEffShape;
    type.Value("smdimport", Shape::smdimport);
    type.Value("body", Shape::body);
    type.Value("head", Shape::head);
    type.Value("hand", Shape::hand);
    type.Value("leg", Shape::leg);
    type.Value("foot", Shape::foot);
}
DESCRIBE(Xifengci_Lei) {
    type.Base<engine::Component>();
    type.Fields<&Xifengci_Lei::skinEffShape>();
}

GROWS(Xifengci_Lei::particles);
