#include "presentation/material_loads.h"

#include "assets/resource_manager.h"

namespace ZQ::FwGame {

using engine::Material;

Material* MaterialLoads::Load(const std::string& path) {
    std::string name, bundleName(Framework::BundleManager::FindBundle(path, name));
    if (bundleName.empty()) return nullptr;
    auto opened = Framework::BundleManager::Load(bundleName, false);
    auto* bundle = dynamic_cast<engine::Bundle*>(opened->res());
    Material* found = nullptr;
    if (bundle && bundle->Has(name, engine::TypeFor<Material>())) {
        auto request = Framework::ResourceManager::LoadAsset(path, &engine::TypeFor<Material>());
        found = dynamic_cast<Material*>(request->res());
        requests_.push_back(request);
    }
    opened->Dispose();
    return found;
}
void MaterialLoads::Dispose() {
    for (auto& request : std::exchange(requests_, {})) request->Dispose();
}

void MaterialLoads::Keep(engine::Renderer& renderer, engine::Ptr<MaterialLoads> loads) {
    auto* keeper = renderer.Owner().GetComponent<Framework::DisposeOnDestroy>();
    if (keeper)
        for (auto& held : keeper->disposables)
            if (auto* earlier = dynamic_cast<MaterialLoads*>(held.Get())) {
                engine::Ptr<MaterialLoads> keep = earlier;
                if (loads)
                    held = loads;
                else
                    std::erase(keeper->disposables, held);
                return keep->Dispose();
            }
    if (loads) Framework::DisposeOnDestroy::Add(&renderer.Owner(), loads);
}

void MaterialsBefore::Remember(engine::SceneObject& model) {
    entries_.clear();
    for (auto* renderer : model.GetComponentsBelow<engine::Renderer>(true))
        entries_.push_back({renderer, renderer->SharedMaterials(), renderer->sortingOrder, renderer->Enabled(),
                            renderer->Owner().ActiveSelf()});
}
void MaterialsBefore::Restore() {
    for (Entry& entry : std::exchange(entries_, {})) {
        engine::Renderer* renderer = entry.renderer.Get();
        if (!renderer) continue;
        renderer->SetSharedMaterials(entry.materials);
        renderer->EndCopies();
        renderer->SetValues(nullptr);
        renderer->sortingOrder = entry.sortingOrder;
        renderer->SetEnabled(entry.enabled);
        renderer->Owner().SetActive(entry.active);
        MaterialLoads::Keep(*renderer, nullptr);
    }
}
}  // namespace ZQ::FwGame
