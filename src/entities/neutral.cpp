// Neutral answers for what is still being written.
#include "entities/area_manager.h"
#include "entities/boss_lottery_view.h"
#include "entities/combat_entity.h"
#include "entities/display_entity.h"
#include "entities/drop_item_manager.h"
#include "entities/drop_item_view.h"
#include "entities/entity.h"
#include "entities/entity_main_player.h"
#include "entities/entity_manager.h"
#include "entities/entity_monster.h"
#include "entities/entity_mount.h"
#include "entities/entity_player.h"
#include "entities/entity_state.h"
#include "entities/movable_entity.h"
#include "entities/scene_entities.h"
#include "entities/terrace.h"
#include "entities/tween_path_view.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr { auto Area::Contains(engine::vec2 point) const -> bool { return {}; } }
namespace ZQ::Mgr { auto AreaManager::CreateAreaLayer(int layerId, const engine::LuaTable& layer) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::RemoveAreaLayer(int layerId) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::CastAreaLayerById(int layerId, const engine::LuaTable& point) -> engine::Ptr<Area> { return {}; } }
namespace ZQ::Mgr { auto AreaManager::RegisterListener(int layerId, SceneObject* transform, Told enter, Told exit, Changed changed, Told unregister) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::UnregisterListener(int layerId, SceneObject* transform) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::areaRoot() -> SceneObject* { return {}; } }
namespace ZQ::Mgr { auto AreaManager::EachFrame(float seconds) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::InclusiveCase(AreaListener& listener, engine::vec2 point) -> void {  } }
namespace ZQ::Mgr { auto AreaManager::ExclusiveCast(AreaListener& listener, engine::vec2 point) -> void {  } }
namespace ZQ::Mgr { DESCRIBE(Area) { type.Base<engine::Counted>(); } }
namespace ZQ::Mgr { DESCRIBE(AreaManager) { type.Base<Core::UIPage>(); } }
namespace ZQ::FwGame { auto BossLotteryView::Handlers() const -> const Core::MessageTable& { static Core::MessageTable none; return none; } }
namespace ZQ::FwGame { auto BossLotteryView::WhenStarted() -> void {  } }
namespace ZQ::FwGame { auto BossLotteryView::EachFrame(float seconds) -> void {  } }
namespace ZQ::FwGame { auto BossLotteryView::StartLottery(int endPos) -> void {  } }
namespace ZQ::FwGame { auto BossLotteryView::SetDoorStatus(bool open) -> void {  } }
namespace ZQ::FwGame { DESCRIBE(BossLotteryView) { type.Base<Core::UIPage>(); } }
namespace ZQ::Entites { auto CombatEntity::OnEnterCombat() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnLeaveCombat() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnEnterClientCombat() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnLeaveClientCombat() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::UpdateEntityDeadState(bool dead) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::UpdateEntitySwimState(bool swimming) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::PlayState(const std::string& state) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::ChangeAnimSpeed(float speed) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnSkillEnd() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnBreakSkill() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StartFrameFreeze() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StopFrameFreeze() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::FrameFreeze(float duration) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnEnterIdleAnim() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::OnExitIdleAnim() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StartMoveAnim() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StartFlyMove(vec3 delta) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StopFlyMove() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::ChangeBoostAnim(bool boost) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::ChangeFlyAnimDir(bool wing, bool entity, float weight) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::PlayFlySound() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::StopFlySound() -> void {  } }
namespace ZQ::Entites { auto CombatEntity::GetMoveSkillPos(vec3 start, vec4& target) -> bool { return {}; } }
namespace ZQ::Entites { auto CombatEntity::GetMoveSkillPosMinStopMoveDis(vec3 start, vec4& target, float radius) -> bool { return {}; } }
namespace ZQ::Entites { auto CombatEntity::GetInstantMoveSkillPos(vec3 start, vec4& target, float rayHeight) -> bool { return {}; } }
namespace ZQ::Entites { auto CombatEntity::GetInstantMovePosForDropItem(vec3 start, vec4& target, float rayHeight) -> bool { return {}; } }
namespace ZQ::Entites { auto CombatEntity::EnableGlobalDarkWorld(bool enable) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::ChangeGlobalDardWorldValue(float value) -> void {  } }
namespace ZQ::Entites { auto CombatEntity::SpecialIdle() -> engine::Routine { return {}; } }
namespace ZQ::Entites { auto CombatEntity::Dash(vec3 start, vec4& target, float radius) -> bool { return {}; } }
namespace ZQ::Entites { auto CombatEntity::Blink(vec3 start, vec4& target, float rayHeight) -> bool { return {}; } }
namespace ZQ::Entites { DESCRIBE(CombatEntity) { type.Base<MovableEntity>(); } }
namespace ZQ::Entites { auto DisplayEntity::onLoadedEffect(const std::string& key, int64_t instanceId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::onDestroyEffect(const std::string& key, int64_t instanceId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::Init(std::optional<bool> isUI) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::InitPositionAgent() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::OnDestroyEntity() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::Child(std::string_view path) const -> SceneObject* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::OnModelChangeLoaded() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::OnSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::DestroyModelView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ChangeModel(const LuaTable& description) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::GetModelID() const -> int { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::ChangeEquips(const LuaTable& weaponsInfo) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SkillChangeEquipInfo(int equipId, bool state) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SkillChangeEquipSpecialMountPoint(int equipId, bool state) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::equipModelLoader() const -> FwGame::EquipModelLoader* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetEquipWeaponObj(int equipId) const -> SceneObject* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::PlayWeaponSkillAnim(const std::string& animName, float transition, float speed, int equipId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::JudgeHaveWeaponAnimator() const -> bool { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::BreakWeaponSkillAnim() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopWeaponSkillAnim() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetWeaponAnimTrigger(const std::string& paramName, int equipId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetWeaponAnimBool(const std::string& paramName, bool value, int equipId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetWeaponAnimFloat(const std::string& paramName, float value, int equipId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetWeaponAnimInt(const std::string& paramName, int value, int equipId) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ChangeEquipState(int equipId, bool state) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetEquipVisible(int equipId, bool state) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetModelVisible(bool visible) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::GetWeaponBoneByEquipId(int equipId, const std::string& weaponBoneName) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetPartObjs(int type) const -> std::vector<Ref<SceneObject>> { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::EnableShadow(bool enable) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ReceiveShadow(bool enable) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::EnableXRay(bool enable) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::EnableKeyWord(const std::string& key, bool enable) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::AddOtherMat(const std::string& matResPath, int avatarModelPartType) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::RemoveOtherMat(const std::string& matResPath, int avatarModelPartType) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ChangeModelColor(float r, float g, float b, float a) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ChangeModelColor() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ResetModelColor() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::RestModelColor() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::RegisterXiFengCiLeiMesh(engine::Component* binder) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::refreshAnimatorView(FwGame::AnimatorView* view) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlaySkillAnim(const std::string& skillAnim, float transitionDuration, float speed, bool isTigger) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayAction(const std::string& actionName) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopSkillAnim() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::BreakSkillAnim() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetFlyLayerWeight(float weight) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetMountLayerWeight(float weight) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ChangeAnimSpeed(float speed) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::HasAnimTrigger(const std::string& name) const -> bool { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorTrigger(const std::string& paramName, bool value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorTrigger(int paramName, bool value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorBool(const std::string& paramName, bool value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorBool(int paramName, bool value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorFloat(const std::string& paramName, float value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorFloat(int paramName, float value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorInt(const std::string& paramName, int value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetAnimatorInt(int paramName, int value) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StartFrameFreeze() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::FrameFreeze(float duration) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::CreateEffectView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::refreshEffectView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::DestroyEffectView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SetEffectRenderLevel(int renderLevel) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayEffect(const std::string& key, const LuaTable& effect) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopEffect(const std::string& key) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopEffectById(int64_t id) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::HideEffect() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::ShowEffect() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::GetEffect(int64_t instanceId) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetEffectByKey(const std::string& key) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::UpdateParticlesFlyInfo(int64_t instanceId, const LuaTable& effect) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::DestroyAllEffect() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::DrawCircleSolid(engine::Transform* t, vec3 center, float radius, engine::Color color) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::CreateAudioView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayAudio(const std::string& audio, const LuaTable& audioParams, bool loop) -> int { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::PlayAudioBind(const std::string& audio, const LuaTable& audioParams, bool loop) -> int { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::PlayAudioAt(const std::string& audio, vec3 position, const LuaTable& audioParams, bool loop, int cd, int triggerId, int soundtype) -> int { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::StopPlayerMoving(const std::string& audio) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayerWalkAudio(const std::string& audio, bool loop, float cd, const LuaTable& audioParams) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopMusic() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StoppingInjured() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayingInjured(const std::string& audio) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayLevel(const std::string& audio) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopAudioById(int id) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlaySpecifiedAudio(const std::string& audio) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::PlayFootsteps(const std::string& foot) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::GetBone(const std::string& boneName) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetNearestHitPosition(vec3 pos) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetNearestHitByPos(Array3 pos) const -> vec3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetClientPos() const -> vec3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetClientPosXYZ() const -> std::tuple<float, float, float> { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetClientForward() const -> vec3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetCurrentPosition() const -> Array4 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetCurrentPositionXYZ() const -> std::tuple<float, float, float, float> { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetBoneOffset(const std::string& bone) const -> Array3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetBonePos(const std::string& bone) const -> Array3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetLocalToWorldOffset(float x, float y, float z) const -> Array3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::GetHitHeight(bool isDamageNumber) -> float { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::SkillSyncPosition(Array4 pos) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::SkillSyncPosition2(float posx, float posy, float posz, float posw) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::OnSkillEnd() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::OnBreakSkill() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StartBitten(DisplayEntity* other, const std::string& boneName) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::StopBitten() -> Array3 { return {}; } }
namespace ZQ::Entites { auto DisplayEntity::OnEnterShowPoseState() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::OnEnterShowSpecialState() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::CreateModelView(int64_t id, class Entity* server) -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::CreateShaderView() -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::TakeLayer(SceneObject& object) const -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::NoProxy() const -> void {  } }
namespace ZQ::Entites { auto DisplayEntity::BindEffectView(SceneObject* modelRoot) -> void {  } }
namespace ZQ::Entites { DESCRIBE(DisplayEntity) { type.Base<Core::UIPage>(); } }
namespace ZQ::Mgr { auto DropItemManager::WhenStarted() -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::CreateDropItem(const engine::LuaTable& item) -> SceneObject* { return {}; } }
namespace ZQ::Mgr { auto DropItemManager::SetDropModelState(SceneObject* item, bool hidden) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::AddToplogo(SceneObject* item, engine::Component* plate) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::PickUpDropItem(SceneObject* item) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::DestroyDropItem(SceneObject* item) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::RegisterDropTrigger(SceneObject* item, const std::string& id, float radius, float height, int showType) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::RegisterNpcDropTrigger(SceneObject* item, const std::string& id, float radius, float height, int triggerType, int layer) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::InitDropPart(const std::string& assetName, const std::string& assetPath, SceneObject* parent, bool active) -> SceneObject* { return {}; } }
namespace ZQ::Mgr { auto DropItemManager::SpawnModel(const std::string& assetName, const std::string& assetPath) -> SceneObject* { return {}; } }
namespace ZQ::Mgr { auto DropItemManager::SetUpTrigger(DropItemView& view, const std::string& id, float radius, float height, int type) -> FwGame::TriggerView* { return {}; } }
namespace ZQ::Mgr { auto DropItemManager::Listen(DropItemView& view, bool listen) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::OnStayGround(DropItemView* view) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::OnStartFollowTarget(DropItemView* view) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::OnAquireItem(DropItemView* view) -> void {  } }
namespace ZQ::Mgr { auto DropItemManager::OnItemDisappear(DropItemView* view) -> void {  } }
namespace ZQ::Mgr { DESCRIBE(DropItemManager) { type.Base<Core::UIPage>(); } }
namespace ZQ::FwGame { auto DropItemView::WhenCreated() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::EachFixedStep(float seconds) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::StartDrop(int showType) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::PickUp() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::SetLayer(int layer) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::SetBoxSize(float x, float y, float z) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::SetCapsuleRadius(float radius) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::SetCapsuleHeight(float height) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::boxCollider() -> engine::BoxCollider* { return {}; } }
namespace ZQ::FwGame { auto DropItemView::capsuleCollider() -> engine::CapsuleCollider* { return {}; } }
namespace ZQ::FwGame { auto DropItemView::GetDropHeight(vec3 at) const -> float { return {}; } }
namespace ZQ::FwGame { auto DropItemView::GetMoveStep(vec3 from, vec3 step) const -> vec3 { return {}; } }
namespace ZQ::FwGame { auto DropItemView::StayOnGround() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::StartDropParabola() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::UpdateDropParabola(float seconds) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::StartDropFall() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::UpdateDropFall(float seconds) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::StartDropAnimation() -> void {  } }
namespace ZQ::FwGame { auto DropItemView::UpdateFollowTarget(float seconds) -> void {  } }
namespace ZQ::FwGame { auto DropItemView::FinishDrop() -> void {  } }
namespace ZQ::FwGame { DESCRIBE(DropItemView) { type.Base<Entites::Entity>(); } }
namespace ZQ::Entites { auto Entity::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto Entity::OnInheritEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto Entity::OnDestroyEntity() -> void {  } }
namespace ZQ::Entites { auto Entity::CallServerFunc(const std::string& funcName, const std::vector<engine::Value>& objs) -> void {  } }
namespace ZQ::Entites { auto Entity::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto Entity::OnSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto Entity::OnModelChangeLoaded() -> void {  } }
namespace ZQ::Entites { auto Entity::CreateAnimatorView(engine::Animator* animator, bool isAvatar) -> void {  } }
namespace ZQ::Entites { auto Entity::GetJumpMoveClip(const std::string& name) const -> engine::AnimationClip* { return {}; } }
namespace ZQ::Entites { auto Entity::CreateTriggerObj(SceneObject* parent, int triggerType) -> FwGame::TriggerView* { return {}; } }
namespace ZQ::Entites { auto Entity::CreateTriggerView(int triggerType) -> FwGame::TriggerView* { return {}; } }
namespace ZQ::Entites { auto Entity::SetAgentPosition(Array4 pos) -> void {  } }
namespace ZQ::Entites { auto Entity::SetAgentLookAt(Array4 pos) -> void {  } }
namespace ZQ::Entites { auto Entity::ReadIds() -> void {  } }
namespace ZQ::Entites { auto Entity::PlaceAgent(vec4 place) -> void {  } }
namespace ZQ::Entites { auto Entity::TakeSkeletonAnimator(bool isAvatar) -> bool { return {}; } }
namespace ZQ::Entites { DESCRIBE(Entity) { type.Base<DisplayEntity>(); } }
namespace ZQ::Entites { auto EntityMainPlayer::playerMotorView() const -> FwGame::PlayerMotorView* { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::playerAudioView() const -> FwGame::PlayerAudioView* { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::lookAtView() const -> FwGame::LookAtView* { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnDestroyEntity() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::WhenDestroyed() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::CreateEffectView() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::CreateAudioView() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::CreateTriggerObj(SceneObject* parent, int triggerType) -> FwGame::TriggerView* { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::OnPlayerSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::StartMoveAnim() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnJumpEnd() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnLeaveSpace() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::CheckInitState() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraConfig() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraPosition(const LuaTable& place, bool immediately) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::GetCameraRatationAngle() const -> vec3 { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::SetMainPlayerRightPosVec3(vec3 offset) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraCullingMask(bool nothing) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraShow(Entity* monster, const LuaTable& show) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetLookAtCamera(bool on, float angle, float range) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetLookAtTarget(engine::Transform* target, float angle, float range) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraPluginData(const LuaTable& data) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ColorBlendTo(engine::Texture* lut, float seconds) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ResetColorGrading() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetSpecialCameraData(const LuaTable& data) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ResetSpecialCameraData() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetCameraEffectViewQuality(int quality) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::PlayTransparent(bool on) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetSpeedOffset(vec2 offset) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ResetMotorMove() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::StopNavi() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetRotateBeforeRoll() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::GetFaceTo() const -> float { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::SetFaceTo(float yaw) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::DeltaFaceTo(float delta) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::PlayBGM(const std::string& music, const LuaTable& parameters) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::StopBGM() -> bool { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::KillBGM() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::IsBGMPlaying() const -> bool { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::SetAudioBoundHeight(int id, float height) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::PlayScreenEffect(const std::string& key, const LuaTable& effect) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::StopScreenEffect(const std::string& key) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::KillScreenEffect(const std::string& key) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnClickGameWorld(vec2 at) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::canClick(vec3 point) -> bool { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::ChangeFlyState(bool fly) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetFlyMode(FlyMode mode) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::HasRotateStartCamera() const -> bool { return {}; } }
namespace ZQ::Entites { auto EntityMainPlayer::OnFlyUpDown(bool pressed, bool up) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::InitFlyParams(const LuaTable& parameters) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::InitFlyMaxY(float height) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetFlyProperty(const LuaTable& properties) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::SetFlySound(const std::string& sound, const std::string& boostSound) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::FindCameraTarget() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnCameraViewCreated(FwGame::CameraView* view) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ChangeCameraPos() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ReleaseCamera() -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::ListenToInput(bool listen) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::OnCloseShot(bool inside) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::PickEntities(engine::SceneObject& first) -> void {  } }
namespace ZQ::Entites { auto EntityMainPlayer::WalkTo(vec3 point, vec3 direction) -> void {  } }
namespace ZQ::Entites { DESCRIBE(EntityMainPlayer) { type.Base<EntityPlayer>(); } }
namespace ZQ::Mgr { auto EntityManager::Init() -> void {  } }
namespace ZQ::Mgr { auto EntityManager::CreateEntity(const std::string& entityName, const engine::LuaTable& proxy) -> void {  } }
namespace ZQ::Mgr { auto EntityManager::CreateLocalEntity(const std::string& entityName, const engine::LuaTable& proxy) -> void {  } }
namespace ZQ::Mgr { auto EntityManager::GetOrAddComponentByType(const std::string& entityName, engine::SceneObject* entObj) -> Entites::Entity* { return {}; } }
namespace ZQ::Mgr { auto EntityManager::LoadEntityModel(const std::string& name, const engine::LuaTable& proxy) -> void {  } }
namespace ZQ::Mgr { DESCRIBE(EntityManager) { type.Base<Core::UIPage>(); } }
namespace ZQ::Entites { auto EntityMonster::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::OnDestroyEntity() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::OnMonsterSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::OnEnterCombat() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::UpdateEntityDeadState(bool dead) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::PlayRagdollDead(Array3 force, const std::vector<std::string>& bones) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::PlayStone(int duration, bool revert) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::PlayDissolveInvisible() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::RevertDissolveInvisible() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::EnterState(const std::string& state, float progress, float length) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::ExitState(const std::string& state) -> void {  } }
namespace ZQ::Entites { auto EntityMonster::DestroyEntity() -> void {  } }
namespace ZQ::Entites { auto EntityMonster::DelayDestoryEntity(float delay) -> engine::Routine { return {}; } }
namespace ZQ::Entites { auto EntityMonster::DelayPlayDissolve() -> engine::Routine { return {}; } }
namespace ZQ::Entites { auto EntityGrassMonster::Bind(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityGrassMonster::InitBones(engine::Transform* root) -> void {  } }
namespace ZQ::Entites { auto EntityGrassMonster::OnDestroyEntity() -> void {  } }
namespace ZQ::Entites { auto EntityGrassMonster::headNode() const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto EntityGrassMonster::GetBone(const std::string& name) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto EntityGrassMonster::GetNearestHitPosition(vec3 point) const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto EntityGrassMonster::IsFaceTo(Array3 point) const -> bool { return {}; } }
namespace ZQ::Entites { auto EntityGrassMonster::SetLayer(int layer) -> void {  } }
namespace ZQ::Entites { auto EntityMonsterLeader::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityMonsterLeader::Handlers() const -> const Core::MessageTable& { static Core::MessageTable none; return none; } }
namespace ZQ::Entites { auto EntityMonsterLeader::ShowMarker() -> void {  } }
namespace ZQ::Entites { DESCRIBE(EntityMonster) { type.Base<CombatEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityGrassMonster) { type.Base<EntityMonster>(); } }
namespace ZQ::Entites { DESCRIBE(EntityMonsterLeader) { type.Base<MovableEntity>(); } }
namespace ZQ::Entites { auto EntityMount::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityMount::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityMount::OnMountSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto EntityMount::StartMoveAnim(float moveSpeed) -> void {  } }
namespace ZQ::Entites { auto EntityMount::StopMoveAnim() -> void {  } }
namespace ZQ::Entites { auto EntityMount::PlayJumpAnim() -> void {  } }
namespace ZQ::Entites { auto EntityMount::SetJumpState(bool jumping) -> void {  } }
namespace ZQ::Entites { auto EntityMount::IsJumping() const -> bool { return {}; } }
namespace ZQ::Entites { DESCRIBE(EntityMount) { type.Base<MovableEntity>(); } }
namespace ZQ::Entites { auto EntityPlayer::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::OnPlayerSkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::EachFrame(float seconds) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::PlayJump(float speed, float gravity) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::SetJumpState(bool jumping) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::IsJumping() const -> bool { return {}; } }
namespace ZQ::Entites { auto EntityPlayer::HangMount(const LuaTable& mountProxy) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::ChangeMountHang(int key) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::UnHangMount(const LuaTable& mountProxy) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::BreakLifeSkill() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StopLifeSkill() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::SetFacialInfo(const LuaTable& info) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::ShowUnionIdentification() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::DestryUnionModel() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StickInputing() const -> bool { return {}; } }
namespace ZQ::Entites { auto EntityPlayer::StartMoveAnim() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StopMoveAnim() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StartFlyMove(vec3 delta) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StopFlyMove() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StopSkillAnim() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::BreakSkillAnim() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::OnSkillEnd() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::OnEnterSpace() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::rebornNode() const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto EntityPlayer::onStartTask() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::UpdateJump(float seconds) -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::StandUpLayers() -> void {  } }
namespace ZQ::Entites { auto EntityPlayer::MountMoves(bool moving) -> void {  } }
namespace ZQ::Entites { DESCRIBE(EntityPlayer) { type.Base<CombatEntity>(); } }
namespace ZQ::Entites { auto EntityState::createState(ENTITY_STATE state, MovableEntity& owner) -> std::shared_ptr<EntityState> { return {}; } }
namespace ZQ::Entites { auto MovableEntity::headNode() const -> engine::Transform* { return {}; } }
namespace ZQ::Entites { auto MovableEntity::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::InitPositionAgent() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::RefreshTriggerView() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::CreateAnimatorView(engine::Animator* animator, bool isAvatar) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ChangeState(ENTITY_STATE state) -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::NaviAgentActive() const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::GetMapHeight(float x, float y, float z) const -> float { return {}; } }
namespace ZQ::Entites { auto MovableEntity::ClientCheckHeight() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::AdsorbToNavMesh() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::OnNaviStopped() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::NaviTo(const std::vector<float>& to) -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::CheckCanMoveTo(vec3 start, vec3 target, std::optional<int> layer) -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::GetNaviPath() const -> std::vector<vec3> { return {}; } }
namespace ZQ::Entites { auto MovableEntity::CalculatePath(vec3 target) const -> std::vector<vec3> { return {}; } }
namespace ZQ::Entites { auto MovableEntity::CalculatePathByPoint(vec3 start, vec3 target) const -> std::vector<vec3> { return {}; } }
namespace ZQ::Entites { auto MovableEntity::CalculatePathDis(float x, float y, float z) const -> float { return {}; } }
namespace ZQ::Entites { auto MovableEntity::CalculatePathDisByPoints(float startX, float startY, float startZ, float x, float y, float z, float maxDistance, bool ignoreHeight) const -> float { return {}; } }
namespace ZQ::Entites { auto MovableEntity::Reachable(vec3 target) const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::GetNearestPoint(float angle, float maxDistance, float minDistance, float intervalAngle) -> vec3 { return {}; } }
namespace ZQ::Entites { auto MovableEntity::InVisualField() const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::SetCapsuleRadius(float radius) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetCapsuleHeight(float height) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetBoxSize(vec3 size) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetNavMeshObstacleSize(vec3 size) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetNavMeshObstacleCenter(vec3 center) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetNavMeshObstacleEnable(bool enable) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::EnableCollider(bool enable, int colliderType) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::FaceToTarget(Array3 point) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetAngularSpeed(float degrees) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::IsFaceTo(Array3 point) const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::SetLayer(int layer) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::OpenNavMeshObstacleCarve() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::CloseNavMeshObstacleCarve() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::GetNavMeshObstacle() const -> engine::NavMeshObstacle* { return {}; } }
namespace ZQ::Entites { auto MovableEntity::ServerMoveTo(float x, float y, float z, float yaw) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::NoStateChangeMove(float x, float y, float z, float yaw) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ChaseTo(float x, float y, float z, float yaw) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ForceSyncPosition(Array4 place) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ForceSyncPosition2(float x, float y, float z, float yaw) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SkillSyncPosition(Array4 place) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SkillSyncPosition2(float x, float y, float z, float yaw) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::LockMove(bool lock) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StopMove() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StartSkillAnimMove(bool moveSkill) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StopSkillAnimMove() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SkillAnimMove() const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::AnimPositionChange(vec3 delta) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetSpeed(float speed) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetMoveSpeed(float speed) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::SetRunAnimSpeed(float normalSpeed, float combatSpeed, float scale) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::getIsRunning() const -> bool { return {}; } }
namespace ZQ::Entites { auto MovableEntity::StartMoveAnim() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StopMoveAnim() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StartMount() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::StopMount() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::PlayStartMountAnim() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::PlayStopMountAnim() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ChangeFlyState(bool fly) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ChangeBoostState(bool boost) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::InitWingBone(engine::Transform* bone) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::CheckSwim(float x, float y, float z) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::UpdateSwim() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::ShowMonsterDeadEffect() -> void {  } }
namespace ZQ::Entites { auto MovableEntity::Avatar() const -> class FwGame::AnimatorView* { return {}; } }
namespace ZQ::Entites { auto MovableEntity::TellFlight(const char* message) -> void {  } }
namespace ZQ::Entites { auto MovableEntity::PutAt(vec4 place, bool onlyActiveAgent) -> void {  } }
namespace ZQ::Entites { DESCRIBE(MovableEntity) { type.Base<Entity>(); } }
namespace ZQ::Entites { auto PathModelEntity::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto PathModelEntity::CreateEntityObject() -> engine::Routine { return {}; } }
namespace ZQ::Entites { auto EntityDoor::PlayAnimation() -> void {  } }
namespace ZQ::Entites { auto EntityAirDoor::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityPortal::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityPortal::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityRangeWall::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityRangeWall::CreateTriggerView(int triggerType) -> FwGame::TriggerView* { return {}; } }
namespace ZQ::Entites { auto EntityRangeWall::CreateWallTrigger(SceneObject* wall, int triggerType, vec3 size) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetCapsuleRadius(float radius) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetCapsuleHeight(float height) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetBoxSize(float x, float y, float z) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetNavMeshObstacleSize(float x, float y, float z) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetNavMeshObstacleCenter(float x, float y, float z) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetNavMeshObstacleEnable(bool enable) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::EnableCollider(bool enable, int colliderType) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::SetLayer(int layer) -> void {  } }
namespace ZQ::Entites { auto EntityClientEntity::OnEntitySkeletonLoaded() -> void {  } }
namespace ZQ::Entites { auto EntityFlag::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityFlag::CreateModelView() -> void {  } }
namespace ZQ::Entites { auto EntityCreation::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityCreationColl::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { DESCRIBE(PathModelEntity) { type.Base<Entity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityDoor) { type.Base<PathModelEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityAirDoor) { type.Base<PathModelEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityGuidePost) { type.Base<PathModelEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityPortal) { type.Base<Entity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityRangeWall) { type.Base<Entity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityClientEntity) { type.Base<Entity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityFlag) { type.Base<MovableEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityCreation) { type.Base<MovableEntity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityCreationColl) { type.Base<CombatEntity>(); } }
namespace ZQ::Entites { auto EntityTerrace::OnCreateEntity(const LuaTable& table) -> void {  } }
namespace ZQ::Entites { auto EntityTerrace::EachFrame(float seconds) -> void {  } }
namespace ZQ::Entites { auto EntityTerrace::GetCurrentIncline() const -> vec3 { return {}; } }
namespace ZQ::Entites { auto EntityTerrace::GetCurrentBallPosition() const -> vec3 { return {}; } }
namespace ZQ::Entites { auto EntityTerrace::SyncBallPosition(float x, float y, float z, float rx, float ry, float rz, float rw) -> void {  } }
namespace ZQ::Entites { auto EntityTerrace::DisableTempGround() -> void {  } }
namespace ZQ::Entites { auto EntityTerraceItem::InitPosition() -> void {  } }
namespace ZQ::FwGame { auto TerraceBoxView::WhenStarted() -> void {  } }
namespace ZQ::FwGame { auto TerraceBoxView::SetBroken(bool broken) -> void {  } }
namespace ZQ::FwGame { auto TerraceBoxView::SetFallRock() -> void {  } }
namespace ZQ::FwGame { auto TerraceBoxView::OnFallRecoverEnd() -> void {  } }
namespace ZQ::FwGame { auto TerraceBoxView::ForceRecover() -> void {  } }
namespace ZQ::Entites { DESCRIBE(EntityTerrace) { type.Base<Entity>(); } }
namespace ZQ::Entites { DESCRIBE(EntityTerraceItem) { type.Base<Entity>(); } }
namespace ZQ::FwGame { DESCRIBE(TerraceBoxView) { type.Base<Core::UIPage>(); } }
namespace ZQ::FwGame { auto TweenPathView::WhenStarted() -> void {  } }
namespace ZQ::FwGame { auto TweenPathView::EachFrame(float seconds) -> void {  } }
namespace ZQ::FwGame { auto TweenPathView::CalcTotalTime() -> void {  } }
namespace ZQ::FwGame { auto TweenPathView::CalcControlTime() -> void {  } }
namespace ZQ::FwGame { auto TweenPathView::CalcCurrentTime() -> float { return {}; } }
namespace ZQ::FwGame { auto TweenPathView::SecondsOfDay() const -> float { return {}; } }
namespace ZQ::FwGame { DESCRIBE(TweenPathView) { type.Base<Core::UIPage>(); } }
