#include <algorithm>

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/renderer_ex.h"
#include "core/utility/transform_ex.h"
#include "effects/components/xifengci_lei.h"
#include "effects/spring_bone_container.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/sprite_renderer.h"
#include "entities/entity.h"
#include "presentation/animator_loader.h"
#include "presentation/avatar_model_loader.h"
#include "presentation/common_shader_view.h"
#include "presentation/eye_animations.h"
#include "presentation/facial_touch.h"
#include "presentation/facial_view.h"
#include "presentation/look_at_view.h"
#include "presentation/material_loads.h"
#include "presentation/model_renderers.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"
#include "render/render_manager.h"

/// What decorates an avatar: see avatar_model_loader.h.
namespace ZQ::FwGame {

using engine::LuaTable;
using engine::Material;
using engine::Renderer;
using engine::SceneObject;
using engine::SkinnedMeshRenderer;
using engine::Transform;
using Utility::Format;
using Utility::GameLog;

static void TakeAway(SceneObject* object) {
    object->SetParent(nullptr);
    engine::Destroy(object);
}

// --- levels ---------------------------------------------------------------------------------------------------------

void AvatarModelLoader::Intensify(SceneObject& object, const AvatarModelLoadTask& task) {
    auto* manager = AppFacade::renderManager();
    if (!manager) return;
    auto others = getOtherMaterials(task.key);
    for (Renderer* renderer : GetAvatarRenderer(object))
        manager->ChangeIntensifyMaterial(renderer, task.physiqueId, task.modelId, task.key, task.intensifyLv,
                                         task.quality, true, task.scrollLayer, task.addCount, task.isSpecial, others,
                                         false);
}
/// A part that stays gets its new levels at once.
void AvatarModelLoader::ChangeModelIntensify(const AvatarModelLoadTask& task) {
    const Task& shown = partModels[size_t(PlaceOf(task.key))];
    if (shown && shown->modelObj() && task.modelId != 0 && shown->physiqueId == task.physiqueId &&
        shown->modelId == task.modelId)
        Intensify(*shown->modelObj(), task);
}

// --- effects of equipment -------------------------------------------------------------------------------------------

void AvatarModelLoader::QueueEffects(const LuaTable& table, const AvatarModelLoadTask& part, bool reduced) {
    std::string& recorded = partModelsLevel[size_t(PlaceOf(part.key))];
    std::string effect = ReadField(ReadField<LuaTable>(table, "effectEquipNow"), part.key, "nil");
    if (part.modelId != 0 && effect == recorded) return;
    if (recorded != "nil")
        for (int variant = 1; variant <= 4; ++variant)  // whatever the school was
            cleartEffectModel(Format("{0}_{1}_{2}", recorded, part.key, variant));
    recorded = "nil";
    if (reduced || effect == "nil") return;
    int first = ReadField<int32_t>(table, "school", 99) == 2 ? 3 : 1;
    bool paired = part.key == armKey || part.key == legKey || part.key == footKey;
    for (int i = 0; i <= int(paired); ++i) {
        auto task = engine::Make<AvatarModelLoadTask>();
        task->key = part.key, task->physiqueId = part.physiqueId, task->modelId = first + i;
        task->qualityLevel = qualityLevel, task->intensifyLv = part.intensifyLv, task->quality = part.quality;
        task->addCount = part.addCount, task->scrollLayer = part.scrollLayer, task->effect = effect;
        task->pos = std::to_string(i), task->isUI = ReadField(table, "isUI", false);
        queue->PushTask(
            this, task, [this, task](ITaskBody*) { return OnBeforeEffectLoad(task); },
            [this, task](ITaskBody&) { OnEndEffectLoaded(task); });
    }
    recorded = effect;
}
bool AvatarModelLoader::OnBeforeEffectLoad(const Task& task) {
    if (partModelsLevel[size_t(PlaceOf(task->key))] != task->effect) return false;  // changed while it waited
    Task& known = partModelsNew[task->assetName()];
    if (known && known->modelObj()) return false;
    known = task;
    return true;
}
void AvatarModelLoader::OnEndEffectLoaded(const Task& task) {
    Task& entry = partModelsNew[task->assetName()];
    SceneObject* object = task->modelId != 0 ? task->modelObj() : nullptr;
    auto drop = [&] { task->Destroy(), entry = nullptr; };
    if (!object && task->modelId != 0) WarnOfMissing(sceneObject.Get(), task->bundlePath());
    if (!object || partModelsLevel[size_t(PlaceOf(task->key))] != task->effect) return drop();
    object->SetActive(isVisible());
    std::string name = Format(effectKey, task->key, task->pos);
    Transform* bone = skeletonView->GetAvatarBone(name);
    if (!bone) {
        GameLog::LogError(TAG, Format("Bone {0} not found!", name));
        return drop();
    }
    object->GetTransform().SetParent(bone, false);
    Utility::TransformEx::ResetValue(object->GetTransform());
    auto* mesh = object->GetComponentBelow<SkinnedMeshRenderer>(true);
    if (!mesh) return task->Destroy();
    shaderView->RegisterRenderer(mesh);
    object->SetLayer(task->isUI ? Const::LayerDefine::LAYER_UI_3D_MODEL : sceneObject->Layer(), true);
}
void AvatarModelLoader::cleartEffectModel(const std::string& key) {
    for (auto& [name, task] : partModelsNew) {
        SceneObject* object = task && (key.empty() || name == key) ? task->modelObj() : nullptr;
        if (!object) continue;
        Unregister(*object, true);
        TakeAway(object);
        task->Forget();
    }
}

// --- the badge over the head ----------------------------------------------------------------------------------------

void AvatarModelLoader::QueueBadge(const LuaTable& table, bool reduced) {
    if (!ReadField(table, "hasGuild", false) || !entity || reduced) return DestryUnionModel();
    auto task = engine::Make<AvatarModelLoadTask>();
    task->key = HP_team_info, task->effect = "ModEff_union";
    queue->PushTask(
        this, task, [this](ITaskBody*) { return !UnionModelTask; },
        [this, task](ITaskBody&) { OnEndUnionLoaded(task); });
}
void AvatarModelLoader::OnEndUnionLoaded(const Task& task) {
    UnionModelTask = task;
    SceneObject* object = task->modelObj();
    if (!object) return;
    object->SetLayer(sceneObject->Layer(), true);
    for (auto* sprite : object->GetComponentsBelow<engine::SpriteRenderer>(true)) shaderView->RegisterRenderer(sprite);
    object->name = "unionObj";
    Transform* bone = skeletonView->GetAvatarBone(HP_team_info);
    if (!bone) {
        object->SetActive(false);
        GameLog::LogError(TAG, Format("Bone {0} not found!", HP_team_info));
        return DestryUnionModel();
    }
    object->GetTransform().SetParent(bone, false);
    ShowUnionIdentification();
    if (entity) entity->CallLua("onUnionModelLoaded");
}
void AvatarModelLoader::DestryUnionModel() {
    Task task = std::exchange(UnionModelTask, nullptr);
    if (!task) return;
    if (SceneObject* object = task->modelObj())
        for (auto* sprite : object->GetComponentsBelow<engine::SpriteRenderer>(true))
            shaderView->UnregisterRenderer(sprite);
    task->Destroy();
}
/// Never without its figure.
void AvatarModelLoader::ShowUnionIdentification() {
    if (UnionModelTask && UnionModelTask->modelObj()) UnionModelTask->modelObj()->SetActive(isVisible());
}

// --- eyes, face, look -----------------------------------------------------------------------------------------------

void AvatarModelLoader::QueueEyeball(int32_t physique, int32_t eyeball) {
    std::string name = Format("{0}_{1}_{2}", physique, eyeball, eyeballKey);
    auto task =
        engine::Make<TemplateLoadTask>(Format("character/{0}/prefabs/{1}.prefab", physique, name), name, nullptr);
    queue->PushTask(
        this, task, [this, task](ITaskBody*) { return OnEyeballModelWillLoad(*task); },
        [this, task](ITaskBody&) { OnEyeballModelLoaded(task); });
}
bool AvatarModelLoader::OnEyeballModelWillLoad(const TemplateLoadTask& task) {
    if (eyeballModel && eyeballModel->modelObj()) {
        if (eyeballModel->bundlePath() == task.bundlePath()) return false;
        DropEyeball();
    }
    return !task.bundlePath().empty();
}
void AvatarModelLoader::DropEyeball() {
    auto task = std::exchange(eyeballModel, nullptr);
    if (!task) return;
    if (SceneObject* object = task->modelObj()) {
        Unregister(*object, true);
        if (facialView) facialView->SetEyeballs(nullptr);
        if (lookAtView) lookAtView->SetEyeballs(nullptr);
        eyeballBefore_.Restore();
        object->SetActive(true);
    }
    task->Destroy();
}
void AvatarModelLoader::OnEyeballModelLoaded(const engine::Ptr<TemplateLoadTask>& task) {
    SceneObject* object = task->modelObj();
    if (!object) {
        WarnOfMissing(sceneObject.Get(), task->bundlePath());
        return void(eyeballModel = task);
    }
    Transform* head = physiqueModel && physiqueModel->modelObj() ? skeletonView->GetAvatarBone("Bip001 Head") : nullptr;
    if (!head) return task->Destroy();  // lost: no bone holds it any more
    if (!entity && modelView) entity = modelView->entity;
    object->SetActive(true);
    object->GetTransform().SetParent(head, false);
    Utility::TransformEx::ResetValue(object->GetTransform());
    object->SetLayer(sceneObject->Layer(), true);
    eyeballModel = task;
    eyeballBefore_.Remember(*object);
    for (auto* renderer : object->GetComponentsBelow<Renderer>()) shaderView->RegisterRenderer(renderer);
    if (facialView) facialView->SetEyeballs(object);
    if (lookAtView) lookAtView->SetEyeballs(object);
    if (!isVisible()) object->SetActive(false);
    SetEyeballRandomMove(eyeballMoveActive);
}
void AvatarModelLoader::SetEyeballRandomMove(bool active) {
    eyeballMoveActive = active;
    SceneObject* object = eyeballModel ? eyeballModel->modelObj() : nullptr;
    if (auto* move = object ? object->GetComponent<EyeballMove>() : nullptr) move->SetEnabled(active);
}

void AvatarModelLoader::BindFacialView(FacialView* view) {
    facialView = view;
    if (!view) return;
    if (SceneObject* head = GetModelObj(headKey)) view->SetFace(head);
    if (eyeballModel) view->SetEyeballs(eyeballModel->modelObj());
}
void AvatarModelLoader::BindFacialTouch(FacialTouch* touch) {
    facialTouch = touch;
    if (SceneObject* head = touch ? GetModelObj(headKey) : nullptr) BindFace(headKey, *head);
}
void AvatarModelLoader::BindLookAtView(LookAtView* view) {
    lookAtView = view;
    if (!view) return;
    view->SetAnimator(animatorLoader ? animatorLoader->animatorController.Get() : nullptr);
    if (eyeballModel) view->SetEyeballs(eyeballModel->modelObj());
}
/// The head carries the face.
void AvatarModelLoader::BindFace(const std::string& key, SceneObject& part) {
    if (key != headKey) return;
    if (facialView) facialView->SetFace(&part);
    auto* skin = part.GetComponentBelow<SkinnedMeshRenderer>(true);
    if (facialTouch && skin) facialTouch->SetFaceMaterial(skin->OwnMaterial());
}

// --- colours --------------------------------------------------------------------------------------------------------

/// Hair is what has its two colours, on the head.
void AvatarModelLoader::SetHairColor(const HairColor& hairColor) {
    if (!queue) return;
    queue->PushAction(this, [this, hairColor] {
        SceneObject* head = GetModelObj(headKey);
        if (!head) return;
        engine::PropertyBlock block;
        block.SetColor(FACIAL_HAIR_COLOR_KEY, hairColor.color);
        block.SetColor(FACIAL_HAIR_COLOR2_KEY, hairColor.color2);
        block.SetColor(FACIAL_HAIR_SPECULAR_COLOR_KEY, hairColor.specColor);
        block.SetColor(FACIAL_HAIR_SPECULAR_COLOR2_KEY, hairColor.specColor2);
        for (auto* mesh : head->GetComponentsBelow<SkinnedMeshRenderer>(true))
            if (Material* material = mesh->SharedMaterial(); material && material->HasProperty(FACIAL_HAIR_COLOR2_KEY))
                mesh->SetValues(&block);
    });
}
void AvatarModelLoader::QueueHairColor(const LuaTable& colors) {
    if (!colors) return;
    auto color = [&](const char* key) { return ReadField(colors, key, engine::Color{0, 0, 0, 0}); };
    SetHairColor({color("hairColor"), color("hairColor2"), color("hairSpecColor"), color("hairSpecColor2")});
}

template <class F>
void AvatarModelLoader::EachAvatarRenderer(F&& visit) {
    for (size_t i = 0; i < partModels.size(); ++i) {
        Task part = partModels[i];
        if (!part || !part->modelObj()) continue;
        std::string path = Format("Character/{0}/{1}/materials", part->physiqueId, part->modelId);
        for (Renderer* renderer : GetAvatarRenderer(*part->modelObj())) visit(renderer, path);
    }
}
void AvatarModelLoader::SaveModelColor() {
    if (auto* manager = AppFacade::renderManager())
        EachAvatarRenderer([&](Renderer* r, const std::string& path) { manager->CacheShaderMainColor(r, path); });
}
void AvatarModelLoader::ResetModelColor() {
    if (auto* manager = AppFacade::renderManager())
        EachAvatarRenderer([&](Renderer* r, const std::string& path) { manager->ResetShaderMainColor(r, path); });
}
void AvatarModelLoader::ChangeModelColor(float r, float g, float b, float a) {
    SaveModelColor();
    if (auto* manager = AppFacade::renderManager())
        EachAvatarRenderer([&](Renderer* renderer, const std::string&) {
            manager->ChangeMaterialColor(renderer, {r, g, b, a});
        });
}
void AvatarModelLoader::CallForRenderers(const char* function) {
    if (entity) EachAvatarRenderer([&](Renderer* r, const std::string& path) { entity->CallLua(function, r, path); });
}

// --- further materials ----------------------------------------------------------------------------------------------

std::string AvatarModelLoader::GetAvatarModelPartName(int32_t type) {
    return type >= 1 && type <= 5 ? partKeys[size_t(type - 1)] : "";
}
std::vector<engine::Ref<Material>> AvatarModelLoader::getOtherMaterials(const std::string& key) const {
    std::vector<engine::Ref<Material>> all;
    auto found = otherMats.find(key);
    if (found != otherMats.end() && found->second)
        for (auto& [name, material] : found->second->GetMaterialDic())
            if (material) all.push_back(material);
    return all;
}
void AvatarModelLoader::AddOtherMat(const std::string& matResPath, int32_t type) {
    std::string part = GetAvatarModelPartName(type);
    if (part.empty()) return GameLog::LogError(TAG, Format("部位名字类型:{0},没找到!", type));
    auto& record = otherMats[part];
    if (!record) record = engine::Make<ModelOtherMaterial>();
    if (record->GetMaterialByMatKey(matResPath.substr(matResPath.rfind('/') + 1))) return;
    auto loads = engine::Make<MaterialLoads>();
    Material* material = loads->Load(matResPath + ".mat");
    if (!material) return GameLog::LogError(TAG, Format("Material {0} not found!", matResPath + ".mat"));
    record->AddOtherMat(material->name, material, loads);
    if (SceneObject* object = GetModelObj(part))
        for (Renderer* renderer : GetAvatarRenderer(*object))
            if (!renderer->SharedMaterials().empty()) RendererEx::AddMaterial(*renderer, material);
}
void AvatarModelLoader::RemoveOtherMat(const std::string& matResPath, int32_t type) {
    std::string part = GetAvatarModelPartName(type);
    if (part.empty()) return GameLog::LogError(TAG, Format("部位名字类型:{0},没找到!", type));
    auto found = otherMats.find(part);
    std::string key = matResPath.substr(matResPath.rfind('/') + 1);
    Material* material = found != otherMats.end() && found->second ? found->second->GetMaterialByMatKey(key) : nullptr;
    if (!material) return;
    if (SceneObject* object = GetModelObj(part))
        for (Renderer* renderer : GetAvatarRenderer(*object)) {
            auto& shown = renderer->SharedMaterials();
            auto same = [&](auto& one) {
                return one && (one->name == material->name || one->name == material->name + matReplace);
            };
            if (!std::ranges::all_of(shown, same)) RendererEx::RemoveMaterialByName(*renderer, material->name);
        }
    found->second->RemoveOtherMat(key);
}
void AvatarModelLoader::DestroyOtherMats() {
    for (auto& [key, record] : std::exchange(otherMats, {}))
        if (record) record->Dispose();
    for (auto& [key, list] : std::exchange(xifengci_Leis, {}))
        for (auto& lei : list)
            if (lei) lei->skinnedMeshRenderer = nullptr;
}

// --- swinging hair and cloth ----------------------------------------------------------------------------------------

void AvatarModelLoader::InitSpringBoneContainer(SceneObject& skeleton) {
    if (skeleton.GetComponent<SpringBoneContainer>()) return;
    skeleton.AddComponent<engine::MeshRenderer>();
    auto* budget = skeleton.AddComponent<SpringBoneContainer>();
    SpringBoneContainer::Bones bones;
    for (auto* bone : skeleton.GetComponentsBelow<SpringBoneEx>(true)) bones.push_back(bone);
    if (!bones.empty()) budget->AddBoneArray(physiqueKey, bones);
}
void AvatarModelLoader::SetSpringBones(const std::string& key, SceneObject& source) {
    auto* budget = transform->Owner().GetOrAddComponent<SpringBoneContainer>();
    budget->AddBoneArray(key, CreateSpringBonesEx(source.GetComponentsBelow<engine::SpringBone>(true)));
}
std::vector<engine::Ref<SpringBoneEx>> AvatarModelLoader::CreateSpringBonesEx(
    const std::vector<engine::SpringBone*>& bones) {
    std::vector<engine::Ref<SpringBoneEx>> made;
    for (auto* source : bones) {
        Transform* bone = skeletonView->GetPresentBone(source->Owner().name);
        if (!bone) continue;
        auto* spring = bone->Owner().GetOrAddComponent<SpringBoneEx>();
        spring->Copy(*source);
        made.push_back(spring);
    }
    return made;
}

// --- effects that follow a part's mesh ------------------------------------------------------------------------------

void AvatarModelLoader::RegisterXiFengCiLeiMesh(Xifengci_Lei* lei) {
    std::string part = lei ? GetAvatarModelPartName(int32_t(lei->skinEffShape)) : "";
    if (part.empty()) return;
    auto& list = xifengci_Leis[part];
    std::erase_if(list, [](auto& entry) { return !entry; });
    if (std::ranges::find(list, lei) == list.end()) list.push_back(lei);
    if (SceneObject* object = GetModelObj(part)) lei->skinnedMeshRenderer = object->GetComponent<SkinnedMeshRenderer>();
}
void AvatarModelLoader::RefreshXiFengCiLeiMesh(const std::string& key, SkinnedMeshRenderer* renderer) {
    auto found = xifengci_Leis.find(key);
    if (found == xifengci_Leis.end() || !renderer) return;
    std::erase_if(found->second, [](auto& entry) { return !entry; });
    for (auto& lei : found->second) {
        lei->skinnedMeshRenderer = renderer;
        lei->Owner().SetActive(true);
    }
}
}  // namespace ZQ::FwGame
