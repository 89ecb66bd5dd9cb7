#pragma once
#include "assets/load_task.h"
#include "engine/graphics/renderer.h"

/// Materials that are looked for by name while a model is dressed, and what keeps them as long as they are shown.
/// Example:
///     auto loads = engine::Make<MaterialLoads>();
///     renderer.SetSharedMaterial(loads->Load("Character/30001/materials/30001_Mat_1.mat"));
///     MaterialLoads::Keep(renderer, loads);     // in place of the renderer's earlier ones
namespace ZQ::FwGame {

class MaterialLoads final : public engine::Counted, public engine::Disposable {
public:
    ~MaterialLoads() override { Dispose(); }
    /// At once. None when there is no such material; nothing is logged, as levels are found by asking.
    engine::Material* Load(const std::string& path);
    void Dispose() override;
    /// Until the renderer's object ends or shows others.
    static void Keep(engine::Renderer& renderer, engine::Ptr<MaterialLoads> loads);

private:
    std::vector<engine::Ptr<Framework::BaseRequest>> requests_;
};

/// What the renderers of a model looked like when it came out of its pool, to be given back with it.
class MaterialsBefore {
public:
    void Remember(engine::SceneObject& model);
    void Restore();

private:
    struct Entry {
        engine::Ref<engine::Renderer> renderer;
        std::vector<engine::Ref<engine::Material>> materials;
        int32_t sortingOrder;
        bool enabled, active;
    };
    std::vector<Entry> entries_;
};
}  // namespace ZQ::FwGame
