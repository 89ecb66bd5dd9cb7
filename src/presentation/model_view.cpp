#include "presentation/model_view.h"

#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/transform_ex.h"
#include "effects/components/xifengci_lei.h"
#include "effects/spring_bone_container.h"
#include "engine/animation/spring_bone.h"
#include "engine/graphics/renderer.h"
#include "engine/script/describe.h"
#include "entities/entity.h"
#include "presentation/animator_loader.h"
#include "presentation/avatar_model_loader.h"
#include "presentation/common_shader_view.h"
#include "presentation/equip_model_loader.h"
#include "presentation/facial_touch.h"
#include "presentation/facial_view.h"
#include "presentation/look_at_view.h"
#include "presentation/simple_model_loader.h"
#include "presentation/skeleton_view.h"

namespace ZQ::FwGame {

using engine::LuaTable;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;
using Utility::GameLog;
using Utility::TransformEx;

ModelView::ModelView() = default;
ModelView::~ModelView() = default;

void ModelView::Initialize(int64_t id, Transform* root, Entites::Entity* shown) {
    DestroyAllModel();  // a second time: what the loaders of before have queued would still call them
    if (shown) entity = shown;
    entityId = id;
    modelRoot = root;
    if (!root) return;
    SceneObject& object = root->Owner();
    modelLoader = object.GetOrAddComponent<TaskQueuedScheduler>();
    skeletonView = object.GetOrAddComponent<SkeletonView>();
    shaderView = object.GetOrAddComponent<CommonShaderView>();
    auto loaded = engine::While(this, [this] { EventSkeletonLoaded(); });
    auto unload = engine::While(this, [this] { EventSkeletonUnload(); });
    simpleModel = engine::Make<SimpleModelLoader>(&object, root, this);
    simpleModel->Initialize();
    simpleModel->eventSkeletonLoaded.Add(loaded);
    simpleModel->eventSkeletonUnload.Add(unload);
    avatarModel = engine::Make<AvatarModelLoader>(&object, root, this);
    avatarModel->Initialize();
    avatarModel->eventSkeletonLoaded.Add(loaded);
    avatarModel->eventSkeletonUnload.Add(unload);
    // Entities bring their own; a model that only shows carries things, too.
    if (!shown && !equipsModel) equipsModel = engine::Make<EquipModelLoader>(&object, root, this);
}
void ModelView::SetEntityId(int64_t id) {
    entityId = id;
    if (shaderView) shaderView->entityID = id;
    if (facialView) facialView->entityId = id;
}
bool ModelView::IsAllTaskFinished() const {
    return simpleModel ? simpleModel->IsAllTaskFinished() : avatarModel ? avatarModel->IsAllTaskFinished() : true;
}

// --- descriptions ---------------------------------------------------------------------------------------------------

const Core::MessageTable& ModelView::Handlers() const {
    static const Core::MessageTable table{{"MODEL_CHANGED", &ModelView::OnModelChanged},
                                          {"CHANGE_EQUIPS_MODEL", &ModelView::OnChangeEquipsModel}};
    return table;
}
bool ModelView::ForMe(Core::IMessage& message, LuaTable& body) const {
    body = message.body().Table();
    if (!body || ReadField<int64_t>(body, "id") != entityId) return false;
    message.SetHandled(true);
    return true;
}
void ModelView::OnModelChanged(Core::IMessage& message) {
    LuaTable body;
    if (ForMe(message, body)) ChangeModel(body);
}
void ModelView::OnChangeEquipsModel(Core::IMessage& message) {
    LuaTable body;
    if (ForMe(message, body)) ChangeEquipsModel(body);
}

/// As a script describes it.
static SimpleModel ReadSimpleModel(const LuaTable& proxy) {
    auto flag = [&](const char* key, bool otherwise = false) { return ReadField(proxy, key, otherwise); };
    auto number = [&](const char* key) { return ReadField<int32_t>(proxy, key, 0); };
    SimpleModel model{.modelId = number("modelId"),
                      .isItem = flag("isItem"),
                      .isUI = flag("isUI"),
                      .noAnim = flag("noAnim"),
                      .intensifyLv = number("intensifyLv"),
                      .isEquip = flag("isEquip"),
                      .physiqueId = number("physiqueId"),
                      .key = ReadField(proxy, "key", ""),
                      .quality = number("quality"),
                      .addCount = number("addCount"),
                      .scrollLayer = number("scrollLayer"),
                      .isSpecial = flag("isSpecial")};
    if (model.isItem) {
        model.makeComparisonAlways = flag("makeComparisonAlways");
        return model;
    }
    model.subId = number("modelSubId"), model.animatorInfo = ReadField(proxy, "animatorInfo", "");
    // No materials, and an error, when they aren't a list of numbers.
    if (ReadField<std::optional<std::vector<int32_t>>>(proxy, "material"))
        model.material = ReadField<LuaTable>(proxy, "material");
    model.enableShadow = flag("hasShadow", true), model.isNpc = flag("isNpc");
    model.isSceneHaveHigh = flag("isSceneHaveHigh"), model.limitShader = flag("limitShader");
    return model;
}
bool ModelView::ChangeModel(const LuaTable& proxy) {
    auto flag = [&](const char* key) { return ReadField(proxy, key, false); };
    if (flag("hideModel")) return ChangeEmptyModel(proxy), true;
    if (ReadField(proxy, "modelId", 0) != 0) {
        SimpleModel model = ReadSimpleModel(proxy);
        isAvatarModel = false;
        if (simpleModel) simpleModel->sortingOrder = ReadField(proxy, "sortingOrder", 0);
        if (!model.isItem && equipsModel) equipsModel->DestroyAllModel();
        ChangeSimpleModel(model);
    } else {
        LuaTable modelInfo = ReadField<LuaTable>(proxy, "modelInfo");
        if (!modelInfo) return false;
        isAvatarModel = false;
        if (avatarModel) avatarModel->qualityLevel = ReadField(proxy, "qualityLevel", 0);
        ChangeAvatarModel(modelInfo, ReadField(proxy, "animatorInfo", ""), flag("noAnim"),
                          ReadField(proxy, "modelScale", 1.0f), flag("flyAnime"));
    }
    if (LuaTable weapons = ReadField<LuaTable>(proxy, "weaponsInfo")) ChangeEquipsModel(weapons);
    return true;
}

// --- the three kinds of models --------------------------------------------------------------------------------------

/// Makes room for another model; one of the same kind and id stays.
bool ModelView::MakeRoom(Kind kind, int32_t id) {
    if (kind == kind_ && id == physiqueId) return false;
    DestroyAllModel();
    kind_ = kind;
    return true;
}
void ModelView::QueueStart(bool avatar) {
    modelLoader->PushAction(this, [this, avatar] {
        eventStartTask();
        if (!avatar) isAvatarModel = false;
    });
}

void ModelView::ChangeSimpleModel(const SimpleModel& model) {
    if (!simpleModel || !modelLoader) return;
    Kind kind = model.isItem ? (model.isUI ? Kind::ItemUI : Kind::Item) : model.isUI ? Kind::SimpleUI : Kind::Simple;
    if (MakeRoom(kind, model.modelId)) simpleModel->SetLoadingState(true);
    QueueStart(false);
    simpleModel->OnModelChanged(model);
    physiqueId = model.modelId;
    modelLoader->PushAction(this, [this] {
        simpleModel->SetLoadingState(false);
        eventFinishTask();
    });
}

void ModelView::ChangeAvatarModel(const LuaTable& avatarInfo, const std::string& animatorInfo, bool noAnim,
                                  float modelScale, bool flyAnime) {
    if (!avatarModel || !modelLoader) return;
    if (Transform* agent = AgentOf(entity.Get())) agent->SetLocalScale(vec3(modelScale));
    auto physique = ReadField<int32_t>(avatarInfo, "physique");
    if (MakeRoom(Kind::Avatar, physique)) avatarModel->SetLoadingState(true);
    QueueStart(true);
    isAvatarModel = true;
    avatarModel->OnModelChanged(avatarInfo, animatorInfo, noAnim, flyAnime);
    physiqueId = physique;
    modelLoader->PushAction(this, [this] {
        avatarModel->SetLoadingState(false);
        eventFinishTask();
    });
}

void ModelView::ChangeEmptyModel(const LuaTable& proxy) {
    DestroyAllModel();
    if (ReadField<int32_t>(proxy, "modelId") != 0 || ReadField<LuaTable>(proxy, "modelInfo")) EventSkeletonLoaded();
}

void ModelView::ChangeEquipsModel(const LuaTable& equipsInfo) {
    if (!equipsModel || !modelLoader) return;
    if (!equipsModel->isInitialized) equipsModel->Initialize();
    equipsModel->sortingOrder = ReadField<int32_t>(equipsInfo, "sortingOrder");
    modelLoader->PushAction(this, [this] { eventStartTask(); });
    bool shown = isAvatarModel || ReadField(equipsInfo, "needEquipModel", false);
    equipsModel->InitEquipsModel(shown ? equipsInfo : LuaTable(), entity.Get());
    modelLoader->PushAction(this, [this] { eventFinishTask(); });
}

void ModelView::DestroyAllModel() {
    physiqueId = 0;
    kind_ = Kind::None;
    if (simpleModel) simpleModel->DestroyAllModel();
    if (avatarModel) avatarModel->DestroyAllModel();
    if (equipsModel) equipsModel->DestroyAllModel();
    if (modelLoader) modelLoader->StopAllTask();
    if (lookAtView_) lookAtView_->SetAnimator(nullptr);
}

// --- skeletons ------------------------------------------------------------------------------------------------------

void ModelView::EventSkeletonLoaded() {
    BindLookAt();
    engine::Ref<ModelView> alive = this;
    eventSkeletonLoaded();
    if (!alive) return;
    for (auto* bone : Owner().GetComponentsBelow<engine::SpringBone>()) bone->ResetParticles();
}
void ModelView::EventSkeletonUnload() {
    // A rider's figure hangs on these bones, and would go with them.
    Transform* figure = rider_ && rider_->skeletonView && !Dying() ? rider_->skeletonView->skeletonRoot.Get() : nullptr;
    if (figure && figure->IsChildOf(&GetTransform())) rider_->HangMount({});
    if (equipsModel) equipsModel->DestroyAllModel();
    eventSkeletonUnload();
}

// --- mounts ---------------------------------------------------------------------------------------------------------

/// Hangs the rider under the mount's bone, so that his own bone lands on it.
static void Align(Transform& rider, const Transform& riderBone, Transform& target) {
    rider.SetParent(&target, false);
    TransformEx::ResetValue(rider);
    vec3 turn = target.Euler() - riderBone.Euler();
    rider.SetEuler(rider.Euler() + turn);
    rider.SetPosition(rider.Position() + target.Position() - riderBone.Position());
}
/// The mount comes along with the rider.
void ModelView::TakeMount(Entites::DisplayEntity& mount, Transform& home) {
    if (mount.modelView) mount.modelView->rider_ = this;
    Transform& place = mount.GetTransform();
    place.SetParent(&home, false);
    mount.Owner().SetLayer(home.Owner().Layer(), true);
    TransformEx::ResetValue(place);
    if (Transform* agent = AgentOf(&mount)) TransformEx::ResetValue(*agent);
}

void ModelView::HangMount(const LuaTable& mountProxy) {
    Transform* rider = skeletonView ? skeletonView->skeletonRoot.Get() : nullptr;
    if (!rider || !modelRoot) return;
    if (!mountProxy) {
        rider->SetParent(modelRoot.Get(), false);
        return TransformEx::ResetValue(*rider);
    }
    auto* mount = ReadField<Entites::Entity*>(mountProxy, "eModel");
    std::string hangHp = ReadField(mountProxy, "hangHp", "");
    if (!mount || hangHp.empty()) return GameLog::LogError("模型实体 eModel，或挂点 hangHp 不存在！！！");
    Transform* target = mount->skeletonView ? mount->skeletonView->GetBone(hangHp) : nullptr;
    Transform* riderBone = skeletonView->GetAvatarBone(hangHp);
    if (!target || !riderBone) return;
    TakeMount(*mount, *modelRoot);
    Align(*rider, *riderBone, *target);
}
void ModelView::HangMountOnUI(Entites::DisplayEntity* pEntity, Entites::DisplayEntity* mountEntity, vec3 scale) {
    ModelView* view = pEntity ? pEntity->modelView.Get() : nullptr;
    if (!mountEntity || !view || !view->skeletonView || !mountEntity->skeletonView) return;
    Transform* rider = view->skeletonView->skeletonRoot.Get();
    Transform* target = mountEntity->skeletonView->GetBone("HP_mount_run_sit");
    Transform* riderBone = view->skeletonView->GetAvatarBone("HP_mount_sit");
    if (!rider || !target || !riderBone) return;
    view->TakeMount(*mountEntity, view->GetTransform());
    if (Transform* agent = AgentOf(mountEntity)) agent->SetLocalScale(scale);
    Align(*rider, *riderBone, *target);
}
void ModelView::UnHangMount(const LuaTable& mountProxy) {
    Transform* rider = skeletonView ? skeletonView->skeletonRoot.Get() : nullptr;
    if (!rider || !modelRoot) return;
    rider->SetParent(modelRoot.Get(), false);
    TransformEx::ResetValue(*rider);
    if (auto* mount = ReadField<Entites::Entity*>(mountProxy, "eModel"))
        mount->GetTransform().SetParent(ReadField<Transform*>(mountProxy, "entityRoot"), true);
}
void ModelView::ChangeMountHang(Entites::Entity* mount, int32_t changekey) {
    Transform* rider = skeletonView ? skeletonView->skeletonRoot.Get() : nullptr;
    if (!rider || !modelRoot || !mount) return;
    std::string idle = mount->GetField("hangHp", ""), run = mount->GetField("runHangHp", "");
    if (idle.empty() || run.empty())
        return GameLog::LogError(Utility::Format("坐骑挂点不存在.... mountId:{0},modelId:{1},idlehang:{2},runhang:{3}",
                                                 mount->GetField("mountId", 0), mount->GetField("modelId", 0), idle,
                                                 run));
    if (entity && entity->GetField("isRide", 0) == 0) return;
    Transform* riderBone = skeletonView->GetAvatarBone(idle);
    SkeletonView* bones = mount->skeletonView.Get();
    Transform *idleBone = bones ? bones->GetBone(idle) : nullptr, *runBone = bones ? bones->GetBone(run) : nullptr;
    if (!riderBone || !idleBone || !runBone) return;
    Align(*rider, *riderBone, changekey == 1 ? *runBone : *idleBone);
}

// --- what the loaders do --------------------------------------------------------------------------------------------

#define FORWARD(loader, call) \
    if (loader) loader->call
void ModelView::ChangeEquipState(int32_t equipId, bool state) {
    FORWARD(equipsModel, ChangeEquipState(equipId, state));
}
void ModelView::SkillChangeEquipInfo(int32_t equipId, bool state) {
    FORWARD(equipsModel, SkillChangeEquipInfo(equipId, state));
}
void ModelView::SkillChangeEquipSpecialMountPoint(int32_t equipId, bool state) {
    FORWARD(equipsModel, SkillChangeEquipSpecialMountPoint(equipId, state));
}
void ModelView::SetEquipVisible(int32_t equipId, bool state) {
    FORWARD(equipsModel, SetEquipVisible(equipId, state));
}
Transform* ModelView::GetWeaponBoneByEquipId(int32_t equipId, const std::string& weaponBoneName) const {
    return equipsModel ? equipsModel->GetEquipBoneTransformByWeaponId(equipId, weaponBoneName) : nullptr;
}
SceneObject* ModelView::GetEquipWeaponObj(int32_t equipId) const {
    return equipsModel ? equipsModel->GetEquipWeaponObj(equipId) : nullptr;
}
void ModelView::PlayWeaponSkillAnim(const std::string& animName, float transition, float speed, int32_t equipId) {
    FORWARD(equipsModel, PlayWeaponSkillAnim(animName, equipId, transition, speed));
}
void ModelView::BreakWeaponSkillAnim() {
    FORWARD(equipsModel, BreakWeaponSkillAnim());
}
void ModelView::StopWeaponSkillAnim() {
    FORWARD(equipsModel, StopWeaponSkillAnim());
}
bool ModelView::JudgeHaveWeaponAnimator() const {
    return equipsModel && equipsModel->JudgeHaveWeaponAnimator();
}
void ModelView::SetWeaponAnimTrigger(const std::string& paramName, int32_t equipId) {
    FORWARD(equipsModel, SetWeaponAnimTrigger(paramName, equipId));
}
void ModelView::SetWeaponAnimFloat(const std::string& paramName, float value, int32_t equipId) {
    FORWARD(equipsModel, SetWeaponAnimFloat(paramName, value, equipId));
}
void ModelView::SetWeaponAnimInt(const std::string& paramName, int32_t value, int32_t equipId) {
    FORWARD(equipsModel, SetWeaponAnimInt(paramName, value, equipId));
}
void ModelView::SetWeaponAnimBool(const std::string& paramName, bool value, int32_t equipId) {
    FORWARD(equipsModel, SetWeaponAnimBool(paramName, value, equipId));
}

void ModelView::SetModelVisible(bool visible) {
    SetSimpleModelVisible(visible);
    SetAvatarModelVisible(visible);
    SetEquipModelVisible(visible);
}
void ModelView::SetSimpleModelVisible(bool visible) {
    FORWARD(simpleModel, SetModelVisible(visible));
}
void ModelView::SetAvatarModelVisible(bool visible) {
    FORWARD(avatarModel, SetModelVisible(visible));
}
void ModelView::SetEquipModelVisible(bool visible) {
    FORWARD(equipsModel, SetModelVisible(visible));
}
std::optional<std::vector<engine::Ref<SceneObject>>> ModelView::GetPartObjs(int32_t type) const {
    if (!avatarModel || type < 0 || type > 5) return std::nullopt;
    static const char* const keys[] = {"head", "body", "arm", "leg", "foot"};
    std::vector<engine::Ref<SceneObject>> parts;
    for (int i = 0; i < 5; ++i)
        if (type == 0 || type == i + 1) parts.push_back(avatarModel->GetModelObj(keys[i]));
    return parts;
}
void ModelView::ShowMonsterDeadEffect() {
    FORWARD(simpleModel, ShowMonsterDeadEffect());
}

// --- face, eyes, badge ----------------------------------------------------------------------------------------------

FacialView* ModelView::CreateFacialView() {
    if (!facialView && modelRoot) {
        facialView = modelRoot->Owner().AddComponent<FacialView>();
        facialView->Initialize(entityId);
        FORWARD(avatarModel, BindFacialView(facialView.Get()));
    }
    return facialView.Get();
}
void ModelView::BindFacialTouch(FacialTouch* facialTouch) {
    FORWARD(avatarModel, BindFacialTouch(facialTouch));
}
void ModelView::SetLookAtView(LookAtView* view) {
    lookAtView_ = view;
    BindLookAt();
}
/// The view gets the animator and the eyes of each new skeleton.
void ModelView::BindLookAt() {
    FORWARD(avatarModel, BindLookAtView(lookAtView_.Get()));
}
void ModelView::SetEyeballRandomMoveActive(bool active) {
    FORWARD(avatarModel, SetEyeballRandomMove(active));
}
void ModelView::ShowUnionIdentification() {
    FORWARD(avatarModel, ShowUnionIdentification());
}
void ModelView::DestryUnionModel() {
    FORWARD(avatarModel, DestryUnionModel());
}

// --- looks ----------------------------------------------------------------------------------------------------------

void ModelView::ReceiveShadow(bool enable) {
    for (auto* renderer : Owner().GetComponentsBelow<engine::Renderer>(true)) renderer->receiveShadows = enable;
}
void ModelView::EnableXRay(bool enable) {
    FORWARD(shaderView, PlayXRay(enable));
}
/// A loaded simple model comes first.
bool ModelView::AvatarServes() const {
    return avatarModel && (!simpleModel || !simpleModel->GetSimpleObj());
}
#define FORWARD_TO_MODEL(call) \
    if (AvatarServes())        \
        avatarModel->call;     \
    else if (simpleModel)      \
    simpleModel->call
void ModelView::ChangeModelColor(float r, float g, float b, float a) {
    FORWARD_TO_MODEL(ChangeModelColor(r, g, b, a));
}
void ModelView::ChangeModelColor() {
    FORWARD_TO_MODEL(ChangeModelColor());
}
void ModelView::ResetModelColor() {
    FORWARD_TO_MODEL(ResetModelColor());
}
void ModelView::RestModelColor() {
    FORWARD_TO_MODEL(RestModelColor());
}
template <class F>
static void EachPartType(int32_t type, F&& call) {
    if (type != 0) return call(type);
    for (int32_t part = 1; part <= 5; ++part) call(part);
}
void ModelView::AddOtherMat(const std::string& matResPath, int32_t type) {
    if (AvatarServes())
        EachPartType(type, [&](int32_t part) { avatarModel->AddOtherMat(matResPath, part); });
    else if (simpleModel)
        simpleModel->AddOtherMat(matResPath);
}
void ModelView::RemoveOtherMat(const std::string& matResPath, int32_t type) {
    if (AvatarServes())
        EachPartType(type, [&](int32_t part) { avatarModel->RemoveOtherMat(matResPath, part); });
    else if (simpleModel)
        simpleModel->RemoveOtherMat(matResPath);
}
void ModelView::RegisterXiFengCiLeiMesh(Xifengci_Lei* lei, bool avatar) {
    if (avatar) {
        FORWARD(avatarModel, RegisterXiFengCiLeiMesh(lei));
    } else {
        FORWARD(simpleModel, RegisterXiFengCiLeiMesh(lei));
    }
}
#undef FORWARD
#undef FORWARD_TO_MODEL

// --- life -----------------------------------------------------------------------------------------------------------

void ModelView::EachFrame(float seconds) {
    if (simpleModel) simpleModel->EachFrame(seconds);
}
void ModelView::WhenDestroyed() {
    DestroyAllModel();
    if (simpleModel) simpleModel->WhenDestroyed();
    if (avatarModel) avatarModel->WhenDestroyed();
    if (equipsModel) equipsModel->WhenDestroyed();
}

// What scripts give one by one.
static void ChangeSimpleModel(ModelView& view, int32_t modelId, int32_t modelSubId, std::string animatorInfo,
                              bool noAnim, bool isUI, LuaTable material, int32_t intensifyLv, int32_t physiqueId,
                              std::string key, int32_t quality, bool isEquip, int32_t addCount, int32_t scrollLayer,
                              bool enableShadow, bool isSpecial, bool isNpc, bool isSceneHaveHigh, bool limitShader) {
    view.ChangeSimpleModel({.modelId = modelId,
                            .subId = modelSubId,
                            .isUI = isUI,
                            .animatorInfo = animatorInfo,
                            .noAnim = noAnim,
                            .material = material,
                            .intensifyLv = intensifyLv,
                            .isEquip = isEquip,
                            .physiqueId = physiqueId,
                            .key = key,
                            .quality = quality,
                            .addCount = addCount,
                            .scrollLayer = scrollLayer,
                            .enableShadow = enableShadow,
                            .isSpecial = isSpecial,
                            .isNpc = isNpc,
                            .isSceneHaveHigh = isSceneHaveHigh,
                            .limitShader = limitShader});
}
static void ChangeItemModel(ModelView& view, int32_t modelId, bool isUI, int32_t intensifyLv, int32_t physiqueId,
                            std::string key, int32_t quality, bool isEquip, int32_t addCount, int32_t scrollLayer,
                            bool isSpecial, bool noAnim, bool makeComparisonAlways) {
    view.ChangeSimpleModel({.modelId = modelId,
                            .isItem = true,
                            .isUI = isUI,
                            .noAnim = noAnim,
                            .intensifyLv = intensifyLv,
                            .isEquip = isEquip,
                            .physiqueId = physiqueId,
                            .key = key,
                            .quality = quality,
                            .addCount = addCount,
                            .scrollLayer = scrollLayer,
                            .isSpecial = isSpecial,
                            .makeComparisonAlways = makeComparisonAlways});
}
static void HangOnUI(ModelView& view, Entites::DisplayEntity* rider, Entites::DisplayEntity* mount, vec3 scale) {
    view.HangMountOnUI(rider, mount, scale);
}
DESCRIBE(ModelView) {
    using M = ModelView;
    type.Base<Core::UIPage>();
    type.Summary("The model that an entity shows, as a script describes it.");
    type.Methods<&M::Initialize, &M::SetEntityId, &M::IsAllTaskFinished, &M::ChangeModel, &M::ChangeAvatarModel,
                 &M::ChangeEmptyModel, &M::HangMount, &M::UnHangMount, &M::ChangeMountHang, &M::ChangeEquipsModel,
                 &M::ChangeEquipState, &M::ShowUnionIdentification, &M::DestryUnionModel, &M::SkillChangeEquipInfo,
                 &M::SkillChangeEquipSpecialMountPoint, &M::SetEquipVisible, &M::CreateFacialView, &M::GetFacialView,
                 &M::BindFacialTouch, &M::CreateLookAtView, &M::GetLookAtView, &M::SetEyeballRandomMoveActive,
                 &M::SetModelVisible, &M::SetSimpleModelVisible, &M::SetAvatarModelVisible, &M::SetEquipModelVisible,
                 &M::DestroyAllModel, &M::DestroyModelView, &M::EnableShadow, &M::ReceiveShadow, &M::EnableKeyWord,
                 &M::EnableXRay, &M::SetInt, &M::SetFloat, &M::SetColor, &M::ResetModelColor, &M::RestModelColor,
                 &M::AddOtherMat, &M::RemoveOtherMat, &M::ShowMonsterDeadEffect, &M::GetWeaponBoneByEquipId,
                 &M::GetEquipWeaponObj, &M::PlayWeaponSkillAnim, &M::BreakWeaponSkillAnim, &M::StopWeaponSkillAnim,
                 &M::JudgeHaveWeaponAnimator, &M::SetWeaponAnimTrigger, &M::SetWeaponAnimFloat, &M::SetWeaponAnimInt,
                 &M::SetWeaponAnimBool, &M::GetPartObjs, &M::GetAvatarModelLoader, &M::GetSimpleModelLoader,
                 &M::RegisterXiFengCiLeiMesh>();
    type.Method<&ChangeSimpleModel>("ChangeSimpleModel");
    type.Method<&ChangeItemModel>("ChangeItemModel");
    type.Method<&HangOnUI>("HangMountOnUI");
    type.Method<(void(M::*)(const std::string&, engine::vec2)) & M::SetVector>("SetVector");
    type.Method<(void(M::*)(const std::string&, vec3)) & M::SetVector>("SetVector");
    type.Method<(void(M::*)(const std::string&, engine::vec4)) & M::SetVector>("SetVector");
    type.Method<(void(M::*)(float, float, float, float)) & M::ChangeModelColor>("ChangeModelColor");
    type.Method<(void(M::*)()) & M::ChangeModelColor>("ChangeModelColor");
    type.States<&M::entity, &M::eventFinishTask, &M::eventSkeletonLoaded, &M::eventSkeletonUnload, &M::eventStartTask,
                &M::facialView, &M::modelLoader, &M::modelRoot>();
    type.Property<&M::GetLookAtView, &M::SetLookAtView>("lookAtView");
    for (auto* field : {&type.State<&M::entityId>(), &type.State<&M::isAvatarModel>(), &type.State<&M::physiqueId>(),
                        &type.State<&M::shaderView>(), &type.State<&M::skeletonView>(), &type.State<&M::avatarModel>(),
                        &type.State<&M::simpleModel>(), &type.State<&M::equipsModel>()})
        field->readOnly = true;
}
}  // namespace ZQ::FwGame
