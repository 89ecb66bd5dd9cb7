#include "presentation/simple_model_loader.h"

#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/renderer_ex.h"
#include "core/utility/transform_ex.h"
#include "effects/components/xifengci_lei.h"
#include "engine/script/describe.h"
#include "entities/entity.h"
#include "presentation/animator_loader.h"
#include "presentation/avatar_model_loader.h"
#include "presentation/common_shader_view.h"
#include "presentation/model_renderers.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"
#include "render/render_manager.h"

namespace ZQ::FwGame {

using engine::Material;
using engine::Renderer;
using engine::SceneObject;
using Utility::Format;
using Utility::GameLog;

// --- the task -------------------------------------------------------------------------------------------------------

const std::string& SimpleModelLoader::SimpleModelLoadTask::assetName() const {
    if (isUI && physiqueId != 0)
        assetNameText_ = Format("{0}_{1}_{2}_ui", physiqueId, modelId, AvatarModelLoader::getResModelKey(key));
    else
        assetNameText_ =
            Format(isItem ? (isUI ? "{0}_ui" : "{0}") : (isUI ? "{0}_skeleton_ui" : "{0}_skeleton"), modelId);
    return assetNameText_;
}
const std::string& SimpleModelLoader::SimpleModelLoadTask::bundlePath() const {
    return bundlePathText_ =
               isItem ? Format("Item/{0}/prefabs/{1}.prefab", modelId, assetName())
                      : Format("character/{0}/prefabs/{1}.prefab", physiqueId ? physiqueId : modelId, assetName());
}
std::string SimpleModelLoader::SimpleModelLoadTask::ToString() const {
    return Format("modelLoadTask {{ modelId={0} subId={1} }}", modelId, subId);
}
void SimpleModelLoader::SimpleModelLoadTask::Destroy() {
    before.Restore();
    loads = nullptr;
    TemplateLoadTask::Destroy();
}

// --- changes --------------------------------------------------------------------------------------------------------

SimpleModelLoader::SimpleModelLoader(SceneObject* obj, engine::Transform* tran, ModelView* mView)
    : Page_opt(obj, tran), modelView(mView) {}
SimpleModelLoader::~SimpleModelLoader() = default;

void SimpleModelLoader::Initialize() {
    if (!sceneObject) return;
    queue = sceneObject->GetOrAddComponent<TaskQueuedScheduler>();
    skeletonView = sceneObject->GetOrAddComponent<SkeletonView>();
    animatorLoader = sceneObject->GetOrAddComponent<AnimatorLoader>();
    shaderView = sceneObject->GetOrAddComponent<CommonShaderView>();
    animatorLoader->Initialize();
}
bool SimpleModelLoader::IsAllTaskFinished() const {
    return !queue || queue->IsAllTaskFinished();
}

void SimpleModelLoader::OnModelChanged(const SimpleModel& model) {
    if (!queue) return;
    auto task = engine::Make<SimpleModelLoadTask>(model);
    queue->PushTask(
        this, task, [this, task](ITaskBody*) { return OnModelWillLoad(*task); },
        [this, task](ITaskBody&) { OnModelLoaded(task); });
    ChangeModelIntensify(*task);
    if (!model.noAnim && animatorLoader)
        animatorLoader->LoadAnimator(model.modelId, model.animatorInfo, model.isItem, false);
    queue->PushAction(this, [this] { eventSkeletonLoaded(); });
}

bool SimpleModelLoader::OnModelWillLoad(const SimpleModelLoadTask& task) {
    if (!GetSimpleObj()) return true;
    bool same = task.modelId == theModel->modelId && task.isItem == theModel->isItem && task.isUI == theModel->isUI;
    if (task.physiqueId != 0) same = same && task.physiqueId == theModel->physiqueId && task.key == theModel->key;
    if (same) return false;
    DestroyAllModel();
    return true;
}

// --- the loaded model -----------------------------------------------------------------------------------------------

SceneObject* SimpleModelLoader::GetSimpleObj() const {
    return theModel ? theModel->modelObj() : nullptr;
}

void SimpleModelLoader::OnModelLoaded(const engine::Ptr<SimpleModelLoadTask>& task) {
    SceneObject* object = task->modelObj();
    if (!object) WarnOfMissing(sceneObject.Get(), task->bundlePath());
    if (!object || !transform) return;
    task->before.Remember(*object);
    task->loads = engine::Make<MaterialLoads>();
    object->GetTransform().SetParent(transform.Get(), false);
    Utility::TransformEx::ResetValue(object->GetTransform());
    object->SetActive(true);
    skeletonView->Init(&object->GetTransform(), false);
    theModel = task;
    UpdateRenderers();
    if (task->isUI) task->enableShadow = false;
    if (task->modelId >= 30000 && task->modelId <= 39999) {
        DressMonster(*task);
    } else if (task->isNpc) {
        for (auto& renderer : renderers) shaderView->RegisterRenderer(renderer.Get()), ChangeShadow(*renderer, *task);
    }
    if (task->isUI) {
        Intensify(*task, true);
        UpdateAllRenderers();
        for (auto& renderer : allRenderers) {
            if (auto* manager = AppFacade::renderManager())
                manager->SetShaderComparisonAlways(renderer.Get(), task->scrollLayer);
            renderer->sortingOrder = sortingOrder;
        }
    }
    if (animatorLoader) animatorLoader->animatorController = object->GetComponentBelow<engine::Animator>();
    if (!isVisible()) {
        UpdateRenderers();
        SetModelVisibleInternal(false);
    }
    skinnedMeshRenderer = object->GetComponentBelow<engine::SkinnedMeshRenderer>(true);
    RefreshXiFengCiLeiMesh();
}

void SimpleModelLoader::DressMonster(SimpleModelLoadTask& task) {
    auto* manager = AppFacade::renderManager();
    if (renderers.size() == 1) {
        Renderer& renderer = *renderers[0];
        shaderView->RegisterRenderer(&renderer);
        std::vector<int32_t> numbers = task.material ? task.material.List<int32_t>() : std::vector<int32_t>{1};
        std::vector<engine::Ref<Material>> materials;
        for (int32_t number : numbers) {
            Material* found = nullptr;
            if (task.modelId != 39999) {
                found = task.loads->Load(Format(task.limitShader ? "Character/{0}/materials/{1}_Mat_{2}_low.mat"
                                                                 : "Character/{0}/materials/{1}_Mat_{2}.mat",
                                                task.modelId, task.modelId, number));
                if (!found) GameLog::Log("---材质加载失败---------");
            }
            materials.push_back(found);
        }
        if (task.enableShadow) materials.push_back(task.loads->Load(ShadowPath(task)));
        renderer.SetSharedMaterials(materials);
        return;
    }
    for (auto& renderer : renderers) {
        shaderView->RegisterRenderer(renderer.Get());
        Material* first = renderer->SharedMaterial();
        if (task.limitShader && first) {
            std::string name = (manager ? manager->SourceOf(first) : first)->name;
            if (size_t copy = name.find(matReplace); copy != name.npos) name.erase(copy, 11);
            if (name.find("_low") == name.npos)
                if (Material* low = task.loads->Load(Format("Character/{0}/materials/{1}_low.mat", task.modelId, name)))
                    renderer->SetSharedMaterial(low);
        }
        ChangeShadow(*renderer, task);
    }
}

const char* SimpleModelLoader::ShadowPath(const SimpleModelLoadTask& task) {
    return task.isSceneHaveHigh ? "Shader/Materials/Def_Shadow2.mat" : "Shader/Materials/Def_Shadow.mat";
}
static bool IsShadow(const Material* material) {
    return material && (material->name == "Def_Shadow" || material->name == "Def_Shadow (Instance)" ||
                        material->name == "Def_Shadow2" || material->name == "Def_Shadow2 (Instance)");
}
void SimpleModelLoader::ChangeShadow(Renderer& renderer, SimpleModelLoadTask& task) {
    int32_t place = -1;
    auto& materials = renderer.SharedMaterials();
    for (size_t i = 0; i < materials.size(); ++i)
        if (IsShadow(materials[i].Get())) place = int32_t(i);
    if (!task.enableShadow) {
        if (place >= 0) RendererEx::RemoveMaterialAt(renderer, place);
    } else if (Material* shadow = task.loads->Load(ShadowPath(task))) {
        place >= 0 ? RendererEx::ReplaceMaterial(renderer, place, shadow) : RendererEx::AddMaterial(renderer, shadow);
    }
}

void SimpleModelLoader::ChangeModelIntensify(const SimpleModelLoadTask& task) {
    if (task.isUI && !OnModelWillLoad(task)) Intensify(task, false);
}
void SimpleModelLoader::Intensify(const SimpleModelLoadTask& task, bool registerThem) {
    auto* manager = AppFacade::renderManager();
    auto others = getOtherMaterials();
    for (auto& renderer : renderers) {
        if (!renderer) continue;
        if (registerThem) shaderView->RegisterRenderer(renderer.Get());
        renderer->Owner().SetLayer(sceneObject->Layer());
        renderer->sortingOrder = sortingOrder;
        if (manager)
            manager->ChangeIntensifyMaterial(renderer.Get(), task.physiqueId, task.modelId, task.key, task.intensifyLv,
                                             task.quality, task.isEquip, task.scrollLayer, task.addCount,
                                             task.isSpecial, others, task.isUI);
    }
}

// --- renderers ------------------------------------------------------------------------------------------------------

void SimpleModelLoader::UpdateRenderers() {
    if (SceneObject* object = GetSimpleObj()) renderers = RenderersOf(*object, ModelPart::Body);
}
void SimpleModelLoader::UpdateAllRenderers() {
    if (SceneObject* object = GetSimpleObj()) allRenderers = RenderersOf(*object, ModelPart::EquipEffect);
}
void SimpleModelLoader::SetModelVisibleInternal(bool visible) {
    if (renderers.empty()) UpdateRenderers();
    if (!theModel) return;
    for (auto& renderer : renderers)
        if (renderer) renderer->Owner().SetActive(visible);
}
void SimpleModelLoader::SetLoadingState(bool loading) {
    isInLoading = loading;
    SetModelVisibleInternal(isVisible());
}
void SimpleModelLoader::SetModelVisible(bool visible) {
    isCustomVisible = visible;
    SetModelVisibleInternal(isVisible());
}

// --- removal --------------------------------------------------------------------------------------------------------

void SimpleModelLoader::DestroyAllModel() {
    if (animatorLoader) animatorLoader->DestroyAllModel();
    isStartDissolve = false;
    if (theModel) {
        auto model = theModel;
        eventSkeletonUnload();
        if (skeletonView) skeletonView->Clear();
        if (shaderView)
            for (auto& renderer : renderers) shaderView->UnregisterRenderer(renderer.Get());
        SetModelVisibleInternal(true);
        renderers.clear(), allRenderers.clear();
        model->Destroy();
    }
    theModel = nullptr;
    skinnedMeshRenderer = nullptr;
}
void SimpleModelLoader::WhenDestroyed() {
    Page_opt::WhenDestroyed();
    if (modelOtherMaterial) modelOtherMaterial->Dispose();
    modelOtherMaterial = nullptr;
    for (auto& lei : xifengci_Leis)
        if (lei) lei->skinnedMeshRenderer = nullptr;
    xifengci_Leis.clear();
    DestroyAllModel();
}

// --- death ----------------------------------------------------------------------------------------------------------

template <class F>
static bool EachOwnMaterial(std::vector<engine::Ref<Renderer>>& renderers, F&& change) {
    bool any = false;
    for (auto& renderer : renderers) {
        if (!renderer) continue;
        for (auto& material : renderer->OwnMaterials())
            if (material && !IsShadow(material.Get())) change(*material), any = true;
    }
    return any;
}
void SimpleModelLoader::ShowMonsterDeadEffect() {
    if (renderers.empty()) UpdateRenderers();
    if (!EachOwnMaterial(renderers, [](Material& material) { material.EnableKeyword("_BURNEFFECT_ON", true); })) return;
    dissolve = 0;
    isStartDissolve = true;
}
void SimpleModelLoader::EachFrame(float seconds) {
    if (!isStartDissolve) return;
    if (renderers.empty()) UpdateRenderers();
    isUpdateDissolve = false;
    EachOwnMaterial(renderers, [&](Material& material) {
        if (!std::exchange(isUpdateDissolve, true)) dissolve = std::min(dissolve + seconds * 0.5f, 1.0f);
        material.SetFloat("_Dissolve", dissolve);
    });
    if (dissolve >= 1) dissolve = 0, isStartDissolve = false;
}

// --- colours --------------------------------------------------------------------------------------------------------

std::string SimpleModelLoader::ColorPath() const {
    return Format("Character/{0}/{1}/materials", theModel->physiqueId, theModel->modelId);
}
void SimpleModelLoader::SaveModelColor() {
    auto* manager = AppFacade::renderManager();
    if (!theModel || !manager) return;
    UpdateRenderers();
    for (auto& renderer : renderers) manager->CacheShaderMainColor(renderer.Get(), ColorPath());
}
void SimpleModelLoader::ChangeModelColor(float r, float g, float b, float a) {
    auto* manager = AppFacade::renderManager();
    if (!theModel || !manager) return;
    SaveModelColor();
    for (auto& renderer : renderers) manager->ChangeMaterialColor(renderer.Get(), {r, g, b, a});
}
void SimpleModelLoader::ResetModelColor() {
    auto* manager = AppFacade::renderManager();
    if (!theModel || !manager) return;
    UpdateRenderers();
    for (auto& renderer : renderers) manager->ResetShaderMainColor(renderer.Get(), ColorPath());
}
void SimpleModelLoader::CallForRenderers(const char* function) {
    auto* entity = modelView ? modelView->entity.Get() : nullptr;
    if (!theModel || !entity) return;
    UpdateRenderers();
    auto now = renderers;
    std::string path = ColorPath();
    for (auto& renderer : now) entity->CallLua(function, renderer, path);
}

// --- further materials ----------------------------------------------------------------------------------------------

std::vector<engine::Ref<Material>> SimpleModelLoader::getOtherMaterials() const {
    std::vector<engine::Ref<Material>> all;
    if (modelOtherMaterial)
        for (auto& [key, material] : modelOtherMaterial->GetMaterialDic())
            if (material) all.push_back(material);
    return all;
}
void SimpleModelLoader::AddOtherMat(const std::string& matResPath) {
    if (!modelOtherMaterial) modelOtherMaterial = engine::Make<ModelOtherMaterial>();
    if (modelOtherMaterial->GetMaterialByMatKey(matResPath.substr(matResPath.rfind('/') + 1))) return;
    auto loads = engine::Make<MaterialLoads>();
    Material* material = loads->Load(matResPath + ".mat");
    if (!material) return GameLog::LogError(TAG, Format("Material {0} not found!", matResPath + ".mat"));
    modelOtherMaterial->AddOtherMat(material->name, material, loads);
    if (theModel)
        for (auto& renderer : renderers)
            if (renderer) RendererEx::AddMaterial(*renderer, material);
}
void SimpleModelLoader::RemoveOtherMat(const std::string& matResPath) {
    std::string key = matResPath.substr(matResPath.rfind('/') + 1);
    Material* material = modelOtherMaterial ? modelOtherMaterial->GetMaterialByMatKey(key) : nullptr;
    if (!material) return;
    if (theModel)
        for (auto& renderer : renderers)
            if (renderer) RendererEx::RemoveMaterialByName(*renderer, material->name);
    modelOtherMaterial->RemoveOtherMat(key);
}

// --- effects that follow the mesh -----------------------------------------------------------------------------------

void SimpleModelLoader::RegisterXiFengCiLeiMesh(Xifengci_Lei* lei) {
    std::erase_if(xifengci_Leis, [](auto& entry) { return !entry; });
    if (!lei) return;
    if (std::ranges::find(xifengci_Leis, lei) == xifengci_Leis.end()) xifengci_Leis.push_back(lei);
    if (!skinnedMeshRenderer) return;
    lei->skinnedMeshRenderer = skinnedMeshRenderer;
    lei->Owner().SetActive(true);
}
void SimpleModelLoader::RefreshXiFengCiLeiMesh() {
    if (!skinnedMeshRenderer) return;
    std::erase_if(xifengci_Leis, [](auto& entry) { return !entry; });
    for (auto& lei : xifengci_Leis) {
        lei->skinnedMeshRenderer = skinnedMeshRenderer;
        lei->Owner().SetActive(true);
    }
}

DESCRIBE(SimpleModelLoader) {
    type.Base<Core::Page_opt>();
}
}  // namespace ZQ::FwGame
