#include "presentation/avatar_model_loader.h"

#include <algorithm>

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/transform_ex.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "entities/entity.h"
#include "presentation/animator_loader.h"
#include "presentation/common_shader_view.h"
#include "presentation/facial_view.h"
#include "presentation/look_at_view.h"
#include "presentation/material_loads.h"
#include "presentation/model_renderers.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"
#include "render/render_manager.h"

namespace ZQ::FwGame {

using engine::LuaTable;
using engine::SceneObject;
using engine::SkinnedMeshRenderer;
using engine::Transform;
using Utility::Format;

// --- tasks ----------------------------------------------------------------------------------------------------------

const std::string& AvatarModelLoader::AvatarModelLoadTask::assetName() const {
    if (effect == "ModEff_union")
        assetNameText_ = effect;
    else if (!effect.empty())
        assetNameText_ = Format("{0}_{1}_{2}", effect, key, modelId);
    else if (key == physiqueKey)
        assetNameText_ = Format("{0}_skeleton", physiqueId);
    else if (key == shadowKey)
        assetNameText_ = isInlimitPlayerNum ? "limit_shadow" : Format("{0}_shadow", physiqueId);
    else
        assetNameText_ = Format("{0}_{1}_{2}", physiqueId, modelId, getResModelKey(key));
    return assetNameText_;
}
const std::string& AvatarModelLoader::AvatarModelLoadTask::bundlePath() const {
    return bundlePathText_ = effect.empty() ? Format("character/{0}/prefabs/{1}.prefab", physiqueId, assetName())
                                            : Format("effect/prefabs/{0}/{1}.prefab", "model", assetName());
}
std::string AvatarModelLoader::AvatarModelLoadTask::ToString() const {
    return Format("ModelInfo {{ key={0}, physiqueId={1}, modelId={2} }}", key, physiqueId, modelId);
}
AvatarModelLoader::Task AvatarModelLoader::AvatarModelLoadTask::ForCopy(SceneObject& copy) const {
    auto task = engine::Make<AvatarModelLoadTask>();
    task->key = key, task->physiqueId = physiqueId, task->modelId = modelId, task->qualityLevel = qualityLevel;
    task->intensifyLv = intensifyLv, task->quality = quality, task->addCount = addCount;
    task->isSpecial = isSpecial, task->isInlimitPlayerNum = isInlimitPlayerNum;
    task->isSceneHaveHigh = isSceneHaveHigh, task->enableShadow = enableShadow, task->scrollLayer = scrollLayer;
    task->modelObj_ = &copy;
    return task;
}
static void DetachAndDestroy(SceneObject* object) {
    if (!object) return;
    object->SetParent(nullptr);  // searches of this frame don't find it any more
    engine::Destroy(object);
}
void AvatarModelLoader::AvatarModelLoadTask::Destroy() {
    for (auto& child : std::exchange(childs, {})) DetachAndDestroy(child.Get());
    TemplateLoadTask::Destroy();
}

// --- the loader -----------------------------------------------------------------------------------------------------

AvatarModelLoader::AvatarModelLoader(SceneObject* obj, Transform* tran, ModelView* mView)
    : Page_opt(obj, tran), modelView(mView) {
    partModelsLevel.fill("nil");
}
AvatarModelLoader::~AvatarModelLoader() = default;

void AvatarModelLoader::Initialize() {
    if (!sceneObject) return;
    queue = sceneObject->GetOrAddComponent<TaskQueuedScheduler>();
    skeletonView = sceneObject->GetOrAddComponent<SkeletonView>();
    shaderView = sceneObject->GetOrAddComponent<CommonShaderView>();
    animatorLoader = sceneObject->GetOrAddComponent<AnimatorLoader>();
    animatorLoader->Initialize();
}
bool AvatarModelLoader::IsAllTaskFinished() const {
    return !queue || queue->IsAllTaskFinished();
}
std::string AvatarModelLoader::getResModelKey(const std::string& key) {
    return key == armKey ? "hand" : key == bodyKey ? "trunk" : key;
}
int AvatarModelLoader::PlaceOf(std::string_view key) {
    auto found = std::ranges::find(partKeys, key);
    return found == partKeys.end() ? -1 : int(found - partKeys.begin());
}
SceneObject* AvatarModelLoader::GetModelObj(const std::string& key) const {
    int place = PlaceOf(key);
    return place < 0 || !partModels[size_t(place)] ? nullptr : partModels[size_t(place)]->modelObj();
}
std::vector<engine::Renderer*> AvatarModelLoader::GetAvatarRenderer(SceneObject& object) {
    std::vector<engine::Renderer*> all;
    for (auto& renderer : RenderersOf(object, ModelPart::Marked)) all.push_back(renderer.Get());
    return all;
}

bool AvatarModelLoader::OnModelChanged(const LuaTable& table, const std::string& animatorInfo, bool noAnim,
                                       bool flyAnime) {
    if (!queue) return true;
    auto physique = ReadField<int32_t>(table, "physique");
    bool reduced = ReadField(table, "isInlimitPlayerNum", false);
    auto newTask = [&](const char* key) {
        auto task = engine::Make<AvatarModelLoadTask>();
        task->key = key, task->physiqueId = physique, task->qualityLevel = qualityLevel;
        return task;
    };
    auto skeleton = newTask(physiqueKey);
    queue->PushTask(
        this, skeleton, [this, skeleton](ITaskBody*) { return OnPhysiqueWillLoad(*skeleton); },
        [this, skeleton](ITaskBody&) { OnPhysiqueLoaded(skeleton); });
    if (!entity && modelView) entity = modelView->entity;
    if (!noAnim && animatorLoader) animatorLoader->LoadAnimator(physique, animatorInfo, false, flyAnime);

    auto levels = [&](const char* list, const char* key) {
        return ReadField<int32_t>(ReadField<LuaTable>(table, list), key);
    };
    for (const char* key : partKeys) {
        auto part = newTask(key);
        bool shadow = part->key == shadowKey;
        if (shadow) {
            part->modelId = physique;
            part->isInlimitPlayerNum = reduced;
            part->isSceneHaveHigh = ReadField(table, "isSceneHaveHigh", false);
            part->enableShadow = ReadField(table, "enableShadow", true);
        } else {
            part->modelId = ReadField<int32_t>(table, key);
            if (reduced && part->modelId != 0) continue;  // what is shown stays
            part->intensifyLv = levels("intensifyLvList", key), part->quality = levels("qualityList", key);
            part->addCount = levels("addCountList", key), part->scrollLayer = levels("scrollLayerList", key);
            part->isSpecial = ReadField(ReadField<LuaTable>(table, "specialList"), key, false);
        }
        queue->PushTask(
            this, part, [this, part](ITaskBody*) { return OnPartModelWillLoad(*part); },
            [this, part](ITaskBody&) { OnPartModelLoaded(part); });
        if (shadow) continue;
        ChangeModelIntensify(*part);
        if (part->key == headKey) QueueHairColor(ReadField<LuaTable>(table, "hairColor"));
        QueueEffects(table, *part, reduced);
    }
    if (auto eyeball = ReadField<int32_t>(table, "eyeball")) QueueEyeball(physique, eyeball);
    queue->PushAction(this, [this] { eventSkeletonLoaded(); });
    QueueBadge(table, reduced);
    return true;
}

// --- skeleton -------------------------------------------------------------------------------------------------------

bool AvatarModelLoader::OnPhysiqueWillLoad(const AvatarModelLoadTask& task) {
    if (!physiqueModel || !physiqueModel->modelObj()) return true;
    if (physiqueModel->physiqueId == task.physiqueId) return false;
    auto coming = partModelsLevel;  // the effects of the new figure are queued already
    DestroyAllModel();
    partModelsLevel = coming;
    return true;
}
void AvatarModelLoader::OnPhysiqueLoaded(const Task& task) {
    SceneObject* object = task->modelObj();
    if (!object) WarnOfMissing(sceneObject.Get(), task->bundlePath());
    if (!object || !transform) return;
    object->SetActive(true);
    object->GetTransform().SetParent(transform.Get(), false);
    object->SetLayer(sceneObject->Layer(), true);
    physiqueModel = task;
    skeletonView->Init(&object->GetTransform(), true);
    object->GetTransform().SetLocalScale(engine::vec3(physiqueScale));
    if (animatorLoader) animatorLoader->animatorController = object->GetComponentBelow<engine::Animator>();
    InitSpringBoneContainer(*object);
}

// --- parts ----------------------------------------------------------------------------------------------------------

bool AvatarModelLoader::OnPartModelWillLoad(const AvatarModelLoadTask& task) {
    Task& current = partModels[size_t(PlaceOf(task.key))];
    if (!current || !current->modelObj()) return task.modelId != 0;
    if (current->physiqueId == task.physiqueId && current->modelId == task.modelId) return task.key == shadowKey;
    if (task.modelId != 0) return true;
    RemovePart(*current);
    return false;
}

/// Takes what the object shows out of the shader view: all of it, or its first skinned mesh.
void AvatarModelLoader::Unregister(SceneObject& object, bool all) {
    if (!shaderView) return;
    if (all) {
        for (auto* renderer : object.GetComponentsBelow<engine::Renderer>(true))
            shaderView->UnregisterRenderer(renderer);
        return;
    }
    engine::Renderer* first = object.GetComponentBelow<SkinnedMeshRenderer>(true);
    shaderView->UnregisterRenderer(first ? first : object.GetComponentBelow<engine::Renderer>(true));
}
void AvatarModelLoader::RemovePart(AvatarModelLoadTask& part) {
    SceneObject* object = part.modelObj();
    if (!object) return;
    Unregister(*object, false);
    for (size_t i = part.childs.size(); i-- > 0;)
        if (SceneObject* child = part.childs[i].Get()) Unregister(*child, false), DetachAndDestroy(child);
    part.childs.clear();
    DetachAndDestroy(object);
    part.Forget();
}

std::vector<std::string> AvatarBoneInfoHelper::GetBoneTree(SkinnedMeshRenderer* meshRenderer, const std::string&) {
    if (!meshRenderer) return {};
    std::vector<std::string> names;
    for (auto& bone : meshRenderer->bones) names.push_back(bone ? bone->Owner().name : "");
    if (names.empty() && meshRenderer->GetMesh()) names = meshRenderer->GetMesh()->data.boneNames;
    return names;
}

/// Binds a mesh to the skeleton's bones of the same names. What the skeleton lacks stays empty.
void AvatarModelLoader::BindByName(SkinnedMeshRenderer& target, SkinnedMeshRenderer& source, bool shadow) {
    if (shadow)
        target.rootBone = &skeletonView->GetTransform();
    else
        target.rootBone = source.rootBone ? skeletonView->GetPresentBone(source.rootBone->Owner().name) : nullptr;
    target.bones.clear();
    for (const std::string& name : AvatarBoneInfoHelper::GetBoneTree(&source, ""))
        target.bones.push_back(skeletonView->GetPresentBone(name));
    target.SetMesh(source.GetMesh());
    target.SetSharedMaterials(source.SharedMaterials());
}

void AvatarModelLoader::OnPartModelLoaded(const Task& task) {
    Task& current = partModels[size_t(PlaceOf(task->key))];
    if (current) RemovePart(*current);
    SceneObject* object = task->modelObj();
    if (!object && task->modelId != 0) WarnOfMissing(sceneObject.Get(), task->bundlePath());
    if (task->modelId == 0 || !object || !transform) return void(current = task);
    object->SetActive(true);
    auto* source = object->GetComponentBelow<SkinnedMeshRenderer>();
    if (source) {
        current = DressPart(task, *source);
    } else if (task->key == shadowKey && task->isInlimitPlayerNum) {
        SceneObject* copy = engine::Instantiate(*object, &transform->Owner());
        copy->GetTransform().SetLocalEuler({90, 0, 0});
        current = task->ForCopy(*copy);
        task->Destroy();
    } else {
        current = task;
    }
}

AvatarModelLoader::Task AvatarModelLoader::DressPart(const Task& loaded, SkinnedMeshRenderer& source) {
    bool shadow = loaded->key == shadowKey;
    SceneObject* copy = engine::Instantiate(source.Owner(), &transform->Owner());
    Task part = loaded->ForCopy(*copy);
    // The mesh stays loaded as long as the copy shows it.
    Framework::DisposeOnDestroy::Add(copy, Framework::ResourceManager::LoadAsset(loaded->bundlePath()));
    SetSpringBones(loaded->key, *loaded->modelObj());
    copy->SetLayer(sceneObject->Layer());
    Utility::TransformEx::ResetValue(copy->GetTransform());
    auto* target = copy->GetComponent<SkinnedMeshRenderer>();
    if (!shadow) AddChildMeshes(*part, *copy);
    BindByName(*target, source, shadow);
    loaded->modelObj()->SetActive(false);  // in the pool, too, as it has no bones
    loaded->Destroy();
    shaderView->RegisterRenderer(target);
    if (shadow) {
        std::vector<engine::Ref<engine::Material>> looks;
        if (part->enableShadow) {
            auto loads = engine::Make<MaterialLoads>();
            looks.push_back(loads->Load(part->isSceneHaveHigh ? "Shader/Materials/Def_Shadow2.mat"
                                                              : "Shader/Materials/Def_Shadow.mat"));
            MaterialLoads::Keep(*target, loads);
        }
        target->SetSharedMaterials(looks);
    } else {
        Intensify(*copy, *part);
    }
    BindFace(part->key, *copy);
    if (!isVisible()) copy->SetActive(false);
    RefreshXiFengCiLeiMesh(part->key, target);
    return part;
}

/// Further meshes below the part's own are bound to the skeleton, too.
void AvatarModelLoader::AddChildMeshes(AvatarModelLoadTask& part, SceneObject& copy) {
    for (int i = int(copy.Children().size()) - 1; i >= 0; --i) {
        SceneObject* child = copy.Children()[size_t(i)];
        if (auto* mesh = child->GetComponentBelow<SkinnedMeshRenderer>(true)) {
            SceneObject* made = engine::Instantiate(mesh->Owner(), &copy);
            SetSpringBones(part.key + std::to_string(i), *child);
            made->SetLayer(sceneObject->Layer());
            Utility::TransformEx::ResetValue(made->GetTransform());
            auto* target = made->GetComponent<SkinnedMeshRenderer>();
            BindByName(*target, *mesh, false);
            shaderView->RegisterRenderer(target);
            part.childs.push_back(made);
        }
        DetachAndDestroy(child);
    }
}

// --- visibility and end ---------------------------------------------------------------------------------------------

void AvatarModelLoader::SetLoadingState(bool loading) {
    isInLoading = loading;
    SetModelVisibleInternal(isVisible());
}
void AvatarModelLoader::SetModelVisible(bool visible) {
    isCustomVisible = visible;
    SetModelVisibleInternal(isVisible());
}
void AvatarModelLoader::SetModelVisibleInternal(bool visible) {
    for (auto& part : partModels)
        if (part && part->modelObj()) part->modelObj()->SetActive(visible);
    if (eyeballModel && eyeballModel->modelObj()) eyeballModel->modelObj()->SetActive(visible);
    for (auto& [name, effect] : partModelsNew)
        if (effect && effect->modelObj()) effect->modelObj()->SetActive(visible);
    ShowUnionIdentification();
}

void AvatarModelLoader::DestroyAllModel() {
    DestryUnionModel();
    if (facialView) facialView->OnDestroyView();
    if (lookAtView) lookAtView->OnDestroyView();
    for (auto& part : partModels)
        if (part && part->modelObj()) {
            Unregister(*part->modelObj(), true);
            RemovePart(*part);
        }
    cleartEffectModel("");
    partModelsLevel.fill("nil");
    DropEyeball();
    if (animatorLoader) animatorLoader->DestroyAllModel();
    if (auto skeleton = std::exchange(physiqueModel, nullptr); skeleton && skeleton->modelObj()) {
        eventSkeletonUnload();
        if (skeletonView) skeletonView->Clear();
        skeleton->Destroy();
    }
}
void AvatarModelLoader::WhenDestroyed() {
    Page_opt::WhenDestroyed();
    DestroyOtherMats();
    DestroyAllModel();
}

std::vector<engine::Ref<engine::Material>> AvatarModelLoader::GetLimitShadowShader() {
    if (limitShadowShader.empty() && sceneObject) {
        auto loads = engine::Make<MaterialLoads>();
        if (auto* material = loads->Load("Art/Models/Other/Shadow/Materials/Shadow.mat")) {
            limitShadowShader.push_back(material);
            Framework::DisposeOnDestroy::Add(sceneObject.Get(), loads);
        }
    }
    return limitShadowShader;
}

DESCRIBE(AvatarModelLoader) {
    type.Base<Core::Page_opt>();
}
}  // namespace ZQ::FwGame
