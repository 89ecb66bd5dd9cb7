#pragma once
#include "assets/task_queue.h"
#include "core/ui_page.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "presentation/material_loads.h"
#include "presentation/model_other_material.h"

/// Shows models that are one template: monsters, people of the town, items. The model view owns it and queues its
/// steps. A model goes back to its pool as it came out, whatever it looked like meanwhile. Errors: a missing template
/// or material is logged, and the model goes on without it.
class Xifengci_Lei;
namespace ZQ::FwGame {

class AnimatorLoader;
class CommonShaderView;
class ModelView;
class SkeletonView;

/// One template, and how it is dressed.
struct SimpleModel {
    int32_t modelId = 0, subId = 0;
    bool isItem = false, isUI = false;
    std::string animatorInfo;  // its controller, when it isn't the model's own
    bool noAnim = false;
    engine::LuaTable material;
    int32_t intensifyLv = 0;
    bool isEquip = false;
    int32_t physiqueId = 0;
    std::string key;
    int32_t quality = 0, addCount = 0, scrollLayer = 0;
    bool enableShadow = true, isSpecial = false, isNpc = false, isSceneHaveHigh = false, limitShader = false,
         makeComparisonAlways = false;
};

class SimpleModelLoader final : public Core::Page_opt {
public:
    static constexpr const char *TAG = "SimpleModelLoader", *matReplace = " (Instance)";

    class SimpleModelLoadTask final : public TemplateLoadTask, public SimpleModel {
    public:
        explicit SimpleModelLoadTask(const SimpleModel& model) : SimpleModel(model) {}
        MaterialsBefore before;
        engine::Ptr<MaterialLoads> loads;  // of its materials

        const std::string& assetName() const override;
        const std::string& bundlePath() const override;
        std::string ToString() const;
        void Destroy() override;

    private:
        mutable std::string assetNameText_, bundlePathText_;
    };

    SimpleModelLoader(engine::SceneObject* obj, engine::Transform* tran, ModelView* mView);
    ~SimpleModelLoader() override;

    engine::Ptr<ModelOtherMaterial> modelOtherMaterial;
    std::vector<engine::Ref<Xifengci_Lei>> xifengci_Leis;
    engine::Ref<engine::SkinnedMeshRenderer> skinnedMeshRenderer;
    int32_t sortingOrder = 201;
    bool isStartDissolve = false, isUpdateDissolve = false;
    float dissolve = 0;
    bool isInLoading = false, isCustomVisible = true;
    engine::Ref<ModelView> modelView;
    std::vector<engine::Ref<engine::Renderer>> renderers, allRenderers;  // the model's own, and those of its effects
    engine::Ref<AnimatorLoader> animatorLoader;
    engine::Ref<TaskQueuedScheduler> queue;
    engine::Ptr<SimpleModelLoadTask> theModel;
    engine::Event<> eventSkeletonLoaded, eventSkeletonUnload;
    engine::Ref<SkeletonView> skeletonView;
    engine::Ref<CommonShaderView> shaderView;

    void Initialize();
    void OnModelChanged(const SimpleModel& model);
    bool OnModelWillLoad(const SimpleModelLoadTask& task);
    void OnModelLoaded(const engine::Ptr<SimpleModelLoadTask>& task);
    void DestroyAllModel();
    void UpdateRenderers();
    void UpdateAllRenderers();
    void SetModelVisibleInternal(bool visible);
    void SetLoadingState(bool loading);
    void SetModelVisible(bool visible);
    bool isVisible() const { return !isInLoading && isCustomVisible; }
    /// Burns it away within two seconds.
    void ShowMonsterDeadEffect();
    void EachFrame(float seconds);

    bool IsAllTaskFinished() const;
    void SetSortingOrder(int32_t order) { sortingOrder = order; }
    void ChangeModelIntensify(const SimpleModelLoadTask& task);
    std::vector<engine::Ref<engine::Material>> getOtherMaterials() const;
    engine::SceneObject* GetSimpleObj() const;
    int32_t GetSimpleObjModelId() const { return theModel ? theModel->modelId : 0; }

    void SaveModelColor();
    void ChangeModelColor(float r, float g, float b, float a);
    void ChangeModelColor() { CallForRenderers("changeModelColor"); }
    void ResetModelColor();
    void RestModelColor() { CallForRenderers("resetModelColor"); }
    void AddOtherMat(const std::string& matResPath);
    void RemoveOtherMat(const std::string& matResPath);
    void RegisterXiFengCiLeiMesh(Xifengci_Lei* lei);
    void RefreshXiFengCiLeiMesh();

    void WhenDestroyed() override;

private:
    void DressMonster(SimpleModelLoadTask& task);
    static const char* ShadowPath(const SimpleModelLoadTask& task);
    void ChangeShadow(engine::Renderer& renderer, SimpleModelLoadTask& task);
    void Intensify(const SimpleModelLoadTask& task, bool registerThem);
    void CallForRenderers(const char* function);
    std::string ColorPath() const;
};
}  // namespace ZQ::FwGame
