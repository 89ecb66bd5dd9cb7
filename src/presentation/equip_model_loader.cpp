#include "presentation/equip_model_loader.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil_objects.h"
#include "core/utility/transform_ex.h"
#include "effects/view/effect_view.h"
#include "engine/script/describe.h"
#include "entities/movable_entity.h"
#include "presentation/animator_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/model_renderers.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"
#include "render/render_manager.h"

namespace ZQ::FwGame {

using engine::LuaTable;
using engine::SceneObject;
using engine::Transform;
using Utility::Format;
using Utility::GameLog;

// --- the task -------------------------------------------------------------------------------------------------------

const std::string& EquipModelLoader::EquipModelLoadTask::assetName() const {
    return assetNameText_ = Format(isWing || isDevilPet ? "{0}_skeleton" : "{0}", modelId);
}
const std::string& EquipModelLoader::EquipModelLoadTask::bundlePath() const {
    return bundlePathText_ =
               Format("{2}/{0}/prefabs/{1}.prefab", modelId, assetName(), isWing || isDevilPet ? "character" : "Item");
}
std::string EquipModelLoader::EquipModelLoadTask::ToString() const {
    return Format("EquipModelInfo {{ modelId={0} }}", modelId);
}
void EquipModelLoader::EquipModelLoadTask::Destroy() {
    weaponAnimator = nullptr;
    before.Restore();
    TemplateLoadTask::Destroy();
}

// --- changes --------------------------------------------------------------------------------------------------------

EquipModelLoader::EquipModelLoader(SceneObject* obj, Transform* tran, ModelView* mView)
    : Page_opt(obj, tran), modelView(mView) {}
EquipModelLoader::~EquipModelLoader() = default;

void EquipModelLoader::Initialize() {
    if (!sceneObject) return;
    queue = sceneObject->GetOrAddComponent<TaskQueuedScheduler>();
    skeletonView = sceneObject->GetOrAddComponent<SkeletonView>();
    shaderView = sceneObject->GetOrAddComponent<CommonShaderView>();
    isInitialized = true;
}

/// Hang points lie under two sets of names: those of the first hand, and those of the other one.
static void ReadHangPoints(EquipModelLoader::EquipModelLoadTask& task, const LuaTable& hangData, bool first) {
    auto point = [&](const char* key) { return ReadField(hangData, key, ""); };
    task.hpActive = point(first ? "attachHp" : "attachHp1"), task.hpInactive = point(first ? "hangHp" : "hangHp1");
    task.mountHpActive = point(first ? "attachMountHp" : "attachMountHp1");
    task.mountHpInactive = point(first ? "hangMountHp" : "hangMountHp1");
    task.lastHpActive = task.hpActive, task.lastHpInactive = task.hpInactive;
}

bool EquipModelLoader::InitEquipsModel(const LuaTable& equips, Entites::Entity* entityParam) {
    entity = entityParam;
    if (!queue) return false;
    auto newTask = [](int32_t slot) {
        auto task = engine::Make<EquipModelLoadTask>();
        task->equipId = slot;
        return task;
    };
    if (!equips) {
        for (int32_t slot = 0; slot < slots; ++slot) QueueTask(newTask(slot));
        return false;
    }
    if (ReadField(equips, "inCombat", false)) equipStates[0] = equipStates[1] = true;
    auto scrollLayer = ReadField<int32_t>(equips, "scrollLayer");
    bool isEquip = ReadField(equips, "isEquip", true), otherSet = false;
    for (size_t i = 1; i <= equips.Length(); ++i) {
        auto task = newTask(int32_t(i) - 1);
        auto entry = equips.Get<engine::Value>(int64_t(i)).Table();
        if (!entry) GameLog::LogError(TAG, "Equip luaTable null!");
        auto modelId = ReadField<int32_t>(entry, "modelId");
        auto hangData = ReadField<LuaTable>(entry, "hangData");
        if (!entry || modelId == 0 || !hangData) {
            QueueTask(task);
            continue;
        }
        task->modelId = modelId;
        task->intensifyLv = ReadField<int32_t>(entry, "intensifyLv"),
        task->quality = ReadField<int32_t>(entry, "quality");
        task->addCount = ReadField<int32_t>(entry, "addCount"), task->isSpecial = ReadField(entry, "isSpecial", false);
        task->scrollLayer = scrollLayer, task->isEquip = isEquip;
        task->isWing = ReadField(entry, "isWing", false), task->isDevilPet = ReadField(entry, "isDevilPet", false);
        task->isTempWeapon = ReadField(entry, "isTempWeapon", false);
        bool primary = ReadField(entry, "primary", false);
        bool first = primary || task->isWing || task->isTempWeapon || task->isDevilPet;
        ReadHangPoints(*task, hangData, first);
        otherSet |= !first;
        if (first) {
            auto point = [&](const char* key) { return ReadField(hangData, key, ""); };
            task->skillHpActive = point("attachHp2"), task->skillHpInactive = point("hangHp2");
            task->specialHpActive = point("attachHp3"), task->specialHpInactive = point("hangHp3");
        }
        if (ReadField<int32_t>(hangData, "type") == 1) {
            task->second = newTask(task->equipId);
            task->second->modelId = modelId, task->second->intensifyLv = task->intensifyLv;
            task->second->quality = task->quality, task->second->addCount = task->addCount;
            ReadHangPoints(*task->second, hangData, !primary);
        }
        QueueTask(task);
        ChangeModelIntensify(*task);
    }
    queue->PushAction(this, [this] { eventEquipTaskFinished(); });
    return otherSet;
}

void EquipModelLoader::QueueTask(const Task& task) {
    queue->PushTask(
        this, task, [this, task](ITaskBody*) { return OnEquipModelWillLoad(task); },
        [this, task](ITaskBody&) { OnEquipModelLoaded(task); });
    // The other one of a pair comes right behind it, unless the first one stayed or was given up.
    if (task->second)
        queue->PushTask(
            this, task->second,
            [this, task](ITaskBody*) { return equipModels[size_t(task->equipId)] == task && task->modelObj(); },
            [this, task](ITaskBody&) { OnSecondLoaded(task); });
}

EquipModelLoader::EquipModelLoadTask* EquipModelLoader::Loaded(int32_t equipId) const {
    EquipModelLoadTask* task = Inside(equipId) ? equipModels[size_t(equipId)].Get() : nullptr;
    return task && task->modelObj() ? task : nullptr;
}

bool EquipModelLoader::OnEquipModelWillLoad(const Task& task) {
    if (!Inside(task->equipId)) {
        GameLog::LogError(TAG, "Equips not initialized!");
        return false;
    }
    if (EquipModelLoadTask* shown = Loaded(task->equipId)) {
        if (shown->modelId == task->modelId) return false;
        Unload(*shown);
    }
    return task->modelId != 0;
}
void EquipModelLoader::Unload(EquipModelLoadTask& task) {
    Task keep = &task;
    for (EquipModelLoadTask* one : {&task, task.second.Get()}) {
        SceneObject* object = one ? one->modelObj() : nullptr;
        if (!object) continue;
        eventEquipUnload();
        if (entity) entity->LosePart(object->GetTransform());
        if (shaderView)
            for (auto* renderer : object->GetComponentsBelow<engine::Renderer>(true))
                shaderView->UnregisterRenderer(renderer);
        one->Destroy();
    }
}

// --- a loaded piece -------------------------------------------------------------------------------------------------

void EquipModelLoader::Dress(EquipModelLoadTask& piece) {
    SceneObject& object = *piece.modelObj();
    piece.before.Remember(object);
    object.SetLayer(sceneObject->Layer(), true);
    Intensify(piece, piece, true);
    auto* animator = object.GetComponentBelow<engine::Animator>(true);
    piece.weaponAnimator = animator && animator->Controller() ? animator : nullptr;
}
void EquipModelLoader::OnEquipModelLoaded(const Task& task) {
    if (!task->modelObj()) return WarnOfMissing(sceneObject.Get(), task->bundlePath());
    Dress(*task);
    equipModels[size_t(task->equipId)] = task;
    task->modelObj()->SetActive(true);
    ChangeEquipState(task->equipId, equipStates[size_t(task->equipId)]);
    if (entity && entity->effectView) entity->effectView->HangAgain();
    eventEquipLoaded();
}
void EquipModelLoader::OnSecondLoaded(const Task& task) {
    EquipModelLoadTask& second = *task->second;
    if (!second.modelObj()) return;
    if (equipModels[size_t(task->equipId)] != task) return second.Destroy();
    Dress(second);
    if (second.weaponAnimator) task->weaponAnimator = second.weaponAnimator;
    HangByState(second, equipStates[size_t(task->equipId)]);
    eventEquipLoaded();
}

void EquipModelLoader::Intensify(EquipModelLoadTask& shown, const EquipModelLoadTask& levels, bool registerThem) {
    auto* manager = AppFacade::renderManager();
    if (shown.isWing || shown.isDevilPet || !manager) return;
    for (auto& renderer : RenderersOf(*shown.modelObj(), ModelPart::Body)) {
        if (registerThem) shaderView->RegisterRenderer(renderer.Get());
        manager->ChangeIntensifyMaterial(renderer.Get(), 0, levels.modelId, "", levels.intensifyLv, levels.quality,
                                         levels.isEquip, levels.scrollLayer, levels.addCount, levels.isSpecial, {},
                                         false);
    }
    for (auto& renderer : RenderersOf(*shown.modelObj(), ModelPart::EquipEffect)) {
        manager->SetShaderComparisonAlways(renderer.Get(), levels.scrollLayer);
        renderer->sortingOrder = sortingOrder;
    }
}
void EquipModelLoader::ChangeModelIntensify(const EquipModelLoadTask& task) {
    EquipModelLoadTask* shown = Loaded(task.equipId);
    if (!shown || task.modelId == 0 || shown->modelId != task.modelId) return;
    Intensify(*shown, task, false);
    if (shown->second && shown->second->modelObj()) Intensify(*shown->second, task, false);
}

// --- where it hangs -------------------------------------------------------------------------------------------------

void EquipModelLoader::ChangeEquipState(int32_t equipId, bool active) {
    if (!Inside(equipId) || !isInitialized) return;
    equipStates[size_t(equipId)] = active;
    Task task = equipModels[size_t(equipId)];
    if (!task) return;
    HangByState(*task, active);
    if (task->second) HangByState(*task->second, active);
}
void EquipModelLoader::HangByState(EquipModelLoadTask& task, bool active) {
    if (!task.modelObj()) return;
    if (entity && entity->GetField("isRide", false) && !task.isWing && !task.isTempWeapon)
        ChangeEquipNode(task, active ? task.mountHpActive : task.mountHpInactive, false);
    else
        ChangeEquipNode(task, active ? task.hpActive : task.hpInactive, false);
}
void EquipModelLoader::SkillChangeEquipInfo(int32_t equipId, bool state) {
    EquipModelLoadTask* task = Loaded(equipId);
    if (!task) return;
    task->hpActive = state ? task->skillHpActive : task->lastHpActive;
    task->hpInactive = state ? task->skillHpInactive : task->lastHpInactive;
    ChangeEquipNode(*task, state ? task->skillHpActive : task->skillHpInactive, false);
}
void EquipModelLoader::SkillChangeEquipSpecialMountPoint(int32_t equipId, bool state) {
    EquipModelLoadTask* task = Loaded(equipId);
    if (!task) return;
    task->hpActive = state ? task->specialHpActive : task->lastHpActive;
    task->hpInactive = state ? task->specialHpInactive : task->lastHpInactive;
    ChangeEquipNode(*task, state ? task->specialHpActive : task->specialHpInactive, state);
}

void EquipModelLoader::ChangeEquipNode(EquipModelLoadTask& task, const std::string& holdPosition, bool isSpecial) {
    Task keep = &task;
    SceneObject* object = task.modelObj();
    if (!object) return;
    if (holdPosition.empty()) return object->SetActive(false);
    object->SetActive(true);
    if (task.isWing) BindWingAnimatorToEntity(task);
    Transform* target = nullptr;
    if (isSpecial) {
        if (Transform* bone = skeletonView->GetAvatarBone(HP_SPECIAL_MOUNTPOINT))
            target = Utility::PUtilObjects::FindByName(*bone, holdPosition);
    } else {
        target = skeletonView->GetAvatarBone(holdPosition);
    }
    if (target) {
        Transform& place = object->GetTransform();
        place.SetParent(target, false);
        Utility::TransformEx::ResetValue(place);
        // The template may say how it lies there.
        if (Transform* own = Utility::PUtilObjects::FindByName(place, holdPosition)) {
            place.SetLocalScale(own->LocalScale());
            place.SetLocalRotation(own->LocalRotation());
            place.SetLocalPosition(own->LocalPosition());
        }
    } else {
        GameLog::LogError(
            TAG, Format("Bone {0} not found!,equipId:{1},modelId:{2}", holdPosition, task.equipId, task.modelId));
    }
    object->SetActive(equipVisibles[size_t(task.equipId)]);
}
void EquipModelLoader::BindWingAnimatorToEntity(EquipModelLoadTask& task) {
    auto* mover = dynamic_cast<Entites::MovableEntity*>(entity.Get());
    auto* animator = task.modelObj()->GetComponent<engine::Animator>();
    if (!mover || !animator) return;
    mover->wingAnim = animator;
    mover->CallLua("initWingAnimator", animator);
}

// --- visibility -----------------------------------------------------------------------------------------------------

void EquipModelLoader::SetEquipVisible(int32_t equipId, bool active) {
    if (!Inside(equipId) || !isInitialized) return;
    equipVisibles[size_t(equipId)] = active;
    EquipModelLoadTask* task = Loaded(equipId);
    if (!task) return;
    task->modelObj()->SetActive(active);
    if (task->second && task->second->modelObj()) task->second->modelObj()->SetActive(active);
}
void EquipModelLoader::SetModelVisible(bool visible) {
    for (auto& task : equipModels)
        for (EquipModelLoadTask* one : {task.Get(), task ? task->second.Get() : nullptr})
            if (one && one->modelObj())
                for (auto* renderer : one->modelObj()->GetComponentsBelow<engine::Renderer>(true))
                    renderer->SetEnabled(visible);
}
SceneObject* EquipModelLoader::GetEquipWeaponObj(int32_t equipId) const {
    EquipModelLoadTask* task = Loaded(equipId);
    return task ? task->modelObj() : nullptr;
}
Transform* EquipModelLoader::GetEquipBoneTransformByWeaponId(int32_t equipId, const std::string& equipBoneName) const {
    SceneObject* object = equipBoneName.empty() ? nullptr : GetEquipWeaponObj(equipId);
    return object ? Utility::PUtilObjects::FindByName(object->GetTransform(), equipBoneName) : nullptr;
}

// --- animators of weapons -------------------------------------------------------------------------------------------

engine::Animator* EquipModelLoader::GetWeaponAnimator(int32_t equipId) const {
    return Inside(equipId) && equipModels[size_t(equipId)] ? equipModels[size_t(equipId)]->weaponAnimator.Get()
                                                           : nullptr;
}
static engine::Animator* WithParameters(engine::Animator* animator) {
    return animator && animator->ParameterCount() > 0 ? animator : nullptr;
}
void EquipModelLoader::PlayWeaponSkillAnim(const std::string& animName, int32_t equipId, float transition,
                                           float speed) {
    auto* animator = WithParameters(GetWeaponAnimator(equipId));
    if (!animator) return;
    animator->speed = speed;
    if (int layer = animator->LayerIndex(SKILL_LAYER); layer >= 0) animator->Play(animName, layer, transition);
}
void EquipModelLoader::BreakWeaponSkillAnim() {
    for (int32_t slot : {0, 1}) PlayWeaponSkillAnim("empty", slot, 0, 1);
}
void EquipModelLoader::StopWeaponSkillAnim() {
    for (int32_t slot : {0, 1})
        if (auto* animator = GetWeaponAnimator(slot)) animator->speed = 1, animator->SetTrigger(SKILL_BREAK_TRIGGER);
}
void EquipModelLoader::SetWeaponAnimTrigger(const std::string& paramName, int32_t equipId) {
    if (auto* animator = WithParameters(GetWeaponAnimator(equipId))) animator->SetTrigger(paramName);
}
void EquipModelLoader::SetWeaponAnimFloat(const std::string& paramName, float value, int32_t equipId) {
    if (auto* animator = WithParameters(GetWeaponAnimator(equipId))) animator->SetFloat(paramName, value);
}
void EquipModelLoader::SetWeaponAnimInt(const std::string& paramName, int32_t value, int32_t equipId) {
    if (auto* animator = WithParameters(GetWeaponAnimator(equipId))) animator->SetInt(paramName, value);
}
void EquipModelLoader::SetWeaponAnimBool(const std::string& paramName, bool value, int32_t equipId) {
    if (auto* animator = WithParameters(GetWeaponAnimator(equipId))) animator->SetBool(paramName, value);
}
bool EquipModelLoader::JudgeHaveWeaponAnimator() const {
    return GetWeaponAnimator(0) || GetWeaponAnimator(1);
}

// --- take-off -------------------------------------------------------------------------------------------------------

void EquipModelLoader::SetFlyStartAnim(Entites::MovableEntity* who, Transform* skeleton, Transform* equip,
                                       Transform* equipBone, engine::vec3 delta, engine::vec3 euler) {
    if (flyStartRoutine) flyStartRoutine->Stop();
    flyStartRoutine = nullptr;
    if (equip) equip->SetLocalScale(engine::vec3(0.001f));
    if (who && modelView && sceneObject && sceneObject->Active())
        flyStartRoutine = modelView->StartRoutine(TakeOff(who, skeleton, equip, equipBone, delta, euler));
}
engine::Routine EquipModelLoader::TakeOff(engine::Ref<Entites::MovableEntity> who, engine::Ref<Transform> skeleton,
                                          engine::Ref<Transform> equip, engine::Ref<Transform> equipBone,
                                          engine::vec3 delta, engine::vec3 euler) {
    who->SetAnimatorBool(AnimatorView::IS_FLY, true);
    who->SetAnimatorTrigger(AnimatorView::FLY_START_READY, true);
    co_await engine::Seconds(0.9f);
    if (!who) co_return;
    if (equip) equip->SetLocalScale(engine::vec3(1));
    if (skeleton) {
        Utility::TransformEx::ResetValue(*skeleton);
        skeleton->SetParent(equipBone.Get(), true);
        skeleton->SetLocalPosition(delta);
        skeleton->SetLocalEuler(euler);
    }
    if (who->wingAnim) who->wingAnim->SetTrigger(AnimatorView::FLY_START);
    who->SetAnimatorTrigger(AnimatorView::FLY_START, true);
    co_await engine::Seconds(0.4f);
    if (who) who->flyForbidMove = false;
}
void EquipModelLoader::SetFlyIdleAnim(Entites::MovableEntity* who) {
    if (!who) return;
    if (who->wingAnim) who->wingAnim->SetTrigger(AnimatorView::NO_FLY_START);
    who->SetAnimatorBool(AnimatorView::IS_FLY, true);
    who->SetAnimatorTrigger(AnimatorView::NO_FLY_START, true);
    who->flyForbidMove = false;
}

// --- end ------------------------------------------------------------------------------------------------------------

void EquipModelLoader::DestroyAllModel() {
    if (!isInitialized) return;
    for (auto& slot : equipModels)
        if (Task task = std::exchange(slot, nullptr)) Unload(*task);
}
void EquipModelLoader::WhenDestroyed() {
    Page_opt::WhenDestroyed();
    DestroyAllModel();
}

DESCRIBE(EquipModelLoader) {
    type.Base<Core::Page_opt>();
}
}  // namespace ZQ::FwGame
