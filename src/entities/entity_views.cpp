// What entities only hand on to their views.
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/transform_ex.h"
#include "effects/components/xifengci_lei.h"
#include "effects/view/effect_view.h"
#include "effects/view/range_views.h"
#include "engine/animation/animator.h"
#include "entities/display_entity.h"
#include "platform/game_manager.h"
#include "presentation/animator_view.h"
#include "presentation/equip_model_loader.h"
#include "presentation/model_view.h"
#include "presentation/simple_model_loader.h"
#include "presentation/skeleton_view.h"

namespace ZQ::Entites {

using namespace FwGame;
using engine::Transform;

// --- model and equipment --------------------------------------------------------------------------------------------

void DisplayEntity::ChangeModel(const LuaTable& description) {
    // A description that comes before there is a model view is dropped, so the view has to be
    // created first. The same goes for the other calls in this section that return nothing.
    if (modelView) modelView->ChangeModel(description);
}
int DisplayEntity::GetModelID() const {
    // 0 stands for no model view as well as for no simple model.
    return modelView && modelView->simpleModel ? modelView->simpleModel->GetSimpleObjModelId() : 0;
}
void DisplayEntity::ChangeEquips(const LuaTable& weaponsInfo) {
    if (modelView) modelView->ChangeEquipsModel(weaponsInfo);
}
void DisplayEntity::SkillChangeEquipInfo(int equipId, bool state) {
    if (modelView) modelView->SkillChangeEquipInfo(equipId, state);
}
void DisplayEntity::SkillChangeEquipSpecialMountPoint(int equipId, bool state) {
    if (modelView) modelView->SkillChangeEquipSpecialMountPoint(equipId, state);
}
EquipModelLoader* DisplayEntity::equipModelLoader() const {
    // The caller gets a plain pointer, null without a model view, and has to test it at each use.
    return modelView ? modelView->equipsModel.Get() : nullptr;
}
SceneObject* DisplayEntity::GetEquipWeaponObj(int equipId) const {
    return modelView ? modelView->GetEquipWeaponObj(equipId) : nullptr;
}
void DisplayEntity::PlayWeaponSkillAnim(const std::string& animName, float transition, float speed, int equipId) {
    if (modelView) modelView->PlayWeaponSkillAnim(animName, transition, speed, equipId);
}
bool DisplayEntity::JudgeHaveWeaponAnimator() const {
    // False can also mean that there is no model view yet, not just that the weapons have no
    // animator.
    return modelView && modelView->JudgeHaveWeaponAnimator();
}
void DisplayEntity::BreakWeaponSkillAnim() {
    if (modelView) modelView->BreakWeaponSkillAnim();
}
void DisplayEntity::StopWeaponSkillAnim() {
    if (modelView) modelView->StopWeaponSkillAnim();
}
void DisplayEntity::SetWeaponAnimTrigger(const std::string& paramName, int equipId) {
    if (modelView) modelView->SetWeaponAnimTrigger(paramName, equipId);
}
void DisplayEntity::SetWeaponAnimBool(const std::string& paramName, bool value, int equipId) {
    if (modelView) modelView->SetWeaponAnimBool(paramName, value, equipId);
}
void DisplayEntity::SetWeaponAnimFloat(const std::string& paramName, float value, int equipId) {
    if (modelView) modelView->SetWeaponAnimFloat(paramName, value, equipId);
}
void DisplayEntity::SetWeaponAnimInt(const std::string& paramName, int value, int equipId) {
    if (modelView) modelView->SetWeaponAnimInt(paramName, value, equipId);
}
void DisplayEntity::ChangeEquipState(int equipId, bool state) {
    if (modelView) modelView->ChangeEquipState(equipId, state);
}
void DisplayEntity::SetEquipVisible(int equipId, bool state) {
    if (modelView) modelView->SetEquipVisible(equipId, state);
}
void DisplayEntity::SetModelVisible(bool visible) {
    if (modelView) modelView->SetModelVisible(visible);
    // The effects follow the model's visibility, and do so even when there is no model view.
    // Hiding the model for a skill therefore hides its effects too.
    visible ? ShowEffect() : HideEffect();
}
Transform* DisplayEntity::GetWeaponBoneByEquipId(int equipId, const std::string& weaponBoneName) const {
    return modelView ? modelView->GetWeaponBoneByEquipId(equipId, weaponBoneName) : nullptr;
}
std::optional<std::vector<Ref<SceneObject>>> DisplayEntity::GetPartObjs(int type) const {
    // No value means that there is no model view, which a caller can tell from an empty list.
    return modelView ? modelView->GetPartObjs(type) : std::nullopt;
}
void DisplayEntity::EnableShadow(bool enable) {
    if (modelView) modelView->EnableShadow(enable);
}
void DisplayEntity::ReceiveShadow(bool enable) {
    if (modelView) modelView->ReceiveShadow(enable);
}
void DisplayEntity::EnableXRay(bool enable) {
    if (modelView) modelView->EnableXRay(enable);
}
void DisplayEntity::EnableKeyWord(const std::string& key, bool enable) {
    if (modelView) modelView->EnableKeyWord(key, enable);
}
void DisplayEntity::AddOtherMat(const std::string& matResPath, int avatarModelPartType) {
    if (modelView) modelView->AddOtherMat(matResPath, avatarModelPartType);
}
void DisplayEntity::RemoveOtherMat(const std::string& matResPath, int avatarModelPartType) {
    if (modelView) modelView->RemoveOtherMat(matResPath, avatarModelPartType);
}
void DisplayEntity::ChangeModelColor(float r, float g, float b, float a) {
    if (modelView) modelView->ChangeModelColor(r, g, b, a);
}
void DisplayEntity::ChangeModelColor() {
    // The form without numbers leads to a method of its own in the model view; it is not the other
    // form with default values.
    if (modelView) modelView->ChangeModelColor();
}
void DisplayEntity::ResetModelColor() {
    if (modelView) modelView->ResetModelColor();
}
void DisplayEntity::RestModelColor() {
    // Leads to another method than ResetModelColor above, so the two names can't be swapped or
    // merged here.
    if (modelView) modelView->RestModelColor();
}

// --- animation ------------------------------------------------------------------------------------------------------

void DisplayEntity::refreshAnimatorView(AnimatorView* view) {
    // Null is allowed and takes the view away. The animation methods below test the pointer on
    // each call for that reason.
    animatorView = view;
}
void DisplayEntity::PlaySkillAnim(const std::string& skillAnim, float transitionDuration, float speed, bool isTigger) {
    // Without an animator view the skill shows no animation, and the caller is not told.
    if (animatorView) animatorView->PlaySkillAnim(skillAnim, transitionDuration, speed, isTigger);
}
void DisplayEntity::PlayAction(const std::string& actionName) {
    if (animatorView) animatorView->PlayState(actionName);
}
void DisplayEntity::StopSkillAnim() {
    if (animatorView) animatorView->StopSkillAnim();
}
void DisplayEntity::BreakSkillAnim() {
    if (animatorView) animatorView->BreakSkillAnim();
}
void DisplayEntity::SetFlyLayerWeight(float weight) {
    if (animatorView) animatorView->SetFlyLayerWeight(weight);
}
void DisplayEntity::SetMountLayerWeight(float weight) {
    if (animatorView) animatorView->SetMountLayerWeight(weight);
}
void DisplayEntity::ChangeAnimSpeed(float speed) {
    if (animatorView) animatorView->ChangeAnimSpeed(speed);
}
bool DisplayEntity::HasAnimTrigger(const std::string& name) const {
    // Parameters are looked up by the hash of their name. Without an animator view the answer is
    // false, as for an unknown name.
    return animatorView && animatorView->ContainsParameter(engine::ParameterHash(name));
}
void DisplayEntity::SetAnimatorTrigger(const std::string& paramName, bool value) {
    // The form with a name only hashes it and passes it on, so the test for the view stands in one
    // place. Code that sets a parameter often can keep the hash and call the other form.
    SetAnimatorTrigger(engine::ParameterHash(paramName), value);
}
void DisplayEntity::SetAnimatorTrigger(int paramName, bool value) {
    // False takes a set trigger back: PlayJump uses this to clear jump_end before it sets jump.
    if (animatorView) animatorView->SetTrigger(paramName, value);
}
void DisplayEntity::SetAnimatorBool(const std::string& paramName, bool value) {
    SetAnimatorBool(engine::ParameterHash(paramName), value);
}
void DisplayEntity::SetAnimatorBool(int paramName, bool value) {
    // The number is a hash made by ParameterHash, not the position of the parameter in the
    // animator.
    if (animatorView) animatorView->SetBool(paramName, value);
}
void DisplayEntity::SetAnimatorFloat(const std::string& paramName, float value) {
    SetAnimatorFloat(engine::ParameterHash(paramName), value);
}
void DisplayEntity::SetAnimatorFloat(int paramName, float value) {
    if (animatorView) animatorView->SetFloat(paramName, value);
}
void DisplayEntity::SetAnimatorInt(const std::string& paramName, int value) {
    SetAnimatorInt(engine::ParameterHash(paramName), value);
}
void DisplayEntity::SetAnimatorInt(int paramName, int value) {
    if (animatorView) animatorView->SetInt(paramName, value);
}
void DisplayEntity::StartFrameFreeze() {
    // Figure and effects freeze together, or the effects would run on around a figure that stands
    // still. Each is tested by itself, since either can be missing.
    if (animatorView) animatorView->StartFrameFreeze();
    if (effectView) effectView->StartFrameFreeze();
}
void DisplayEntity::FrameFreeze(float duration) {
    // Both get the same duration, so that they go on at the same time.
    if (animatorView) animatorView->FrameFreeze(duration);
    if (effectView) effectView->FrameFreeze(duration);
}
void DisplayEntity::OnSkillEnd() {
    if (animatorView) {
        // The animation is stopped before the view hears that the skill has ended.
        animatorView->StopSkillAnim();
        animatorView->OnSkillAnimEnd();
    }
    // Outside the test, because weapons are animated through the model view and must stop even
    // without an animator view.
    StopWeaponSkillAnim();
}
void DisplayEntity::OnBreakSkill() {
    // A skill may have hidden the figure, and one that is broken off might not show it again.
    // SetModelVisible brings the effects back as well.
    SetModelVisible(true);
}

// --- effects --------------------------------------------------------------------------------------------------------

void DisplayEntity::SetEffectRenderLevel(int renderLevel) {
    if (effectView) effectView->SetEffectRenderLevel(renderLevel);
}
void DisplayEntity::PlayEffect(const std::string& key, const LuaTable& effect) {
    constexpr int mainPlayerLayer = 31;
    // A missing view is logged here, while the other effect methods pass over it in silence.
    if (!effectView) return Utility::GameLog::LogError("effectView is null");
    auto* game = AppFacade::gameManager();
    // Read when the effect is asked for, so a setting changed while it loads counts from the next
    // effect on. Without a game manager or the entry, nothing is blocked.
    bool blocked = game && ReadField(game->gameSetting(), "blockSkillEffect", false);
    Ref<DisplayEntity> self = this;
    // The callback may run after this method has returned, so it holds its own key, table and
    // flag. It reaches the entity through a reference that it tests first.
    effectView->PlayEffect(key, effect, [self, key, effect, blocked](Transform* root) {
        // Without a root, or once the entity is gone, the effect is not reported as loaded.
        if (!root || !self) return;
        // The whole tree below the root changes layer: to 31 for the main player, and to the layer
        // of the entity's own object for others.
        Utility::TransformEx::ChangeLayersRecursively(*root,
                                                      self->isMainPlayer() ? mainPlayerLayer : self->Owner().Layer());
        // A blocked effect is loaded all the same and only switched off, so onLoadedEffect still
        // gets its call.
        if (blocked) root->Owner().SetActive(false);
        self->onLoadedEffect(key, ReadField<int64_t>(effect, "instanceId"));
    });
}
void DisplayEntity::StopEffect(const std::string& key) {
    if (effectView) effectView->StopEffect(key);
}
void DisplayEntity::StopEffectById(int64_t effectId) {
    if (effectView) effectView->StopEffectById(effectId);
}
void DisplayEntity::HideEffect() {
    if (effectView) effectView->HideEffect();
}
void DisplayEntity::ShowEffect() {
    if (effectView) effectView->ShowEffect();
}
Transform* DisplayEntity::GetEffect(int64_t instanceId) const {
    // Null without an effect view; the caller has to test the result, as with GetEffectByKey.
    return effectView ? effectView->GetEffect(instanceId) : nullptr;
}
Transform* DisplayEntity::GetEffectByKey(const std::string& key) const {
    return effectView ? effectView->GetEffectByKey(key) : nullptr;
}
void DisplayEntity::UpdateParticlesFlyInfo(int64_t instanceId, const LuaTable& effect) {
    if (effectView) effectView->UpdateParticlesFlyInfo(instanceId, effect);
}
void DisplayEntity::DestroyAllEffect() {
    if (effectView) effectView->DestroyAllEffect();
}

void DisplayEntity::DrawCircleSolid(Transform* t, vec3 center, float radius, engine::Color color) {
    // Tested before the view is made, so a call without a transform leaves no component behind.
    if (!t) return;
    if (!lRPaintRangeView) {
        lRPaintRangeView = Owner().GetOrAddComponent<LRPaintRangeView>();
        // Runs once, right after the component is fetched; later circles use the same view.
        lRPaintRangeView->Initialize(*this);
    }
    lRPaintRangeView->DrawCircleSolid(*t, center, radius, color);
}
void DisplayEntity::RegisterXiFengCiLeiMesh(Xifengci_Lei* binder) {
    if (modelView) modelView->RegisterXiFengCiLeiMesh(binder, modelView->isAvatarModel);
}

// --- bones and places -----------------------------------------------------------------------------------------------

Transform* DisplayEntity::GetBone(const std::string& boneName) const {
    // The methods below that need a bone come through here, so a missing skeleton and a missing
    // bone both reach them as null.
    return skeletonView ? skeletonView->GetBone(boneName) : nullptr;
}
Transform* DisplayEntity::GetNearestHitPosition(vec3 at) const {
    return skeletonView ? skeletonView->GetNearestHitPosition(at) : nullptr;
}
vec3 DisplayEntity::GetNearestHitByPos(Array3 at) const {
    Transform* hit = GetNearestHitPosition(at);
    // With nothing to hit, the entity's own position stands in, so that an effect or a number
    // still appears at the entity.
    return hit ? hit->Position() : GetClientPos();
}
vec3 DisplayEntity::GetClientPos() const {
    // Without an agent this is the origin, which a caller can't tell from an entity that really
    // stands there.
    return positionAgent ? positionAgent->GetTransform().Position() : vec3(0);
}
std::tuple<float, float, float> DisplayEntity::GetClientPosXYZ() const {
    vec3 at = GetClientPos();
    return {at.x, at.y, at.z};
}
vec3 DisplayEntity::GetClientForward() const {
    // Without an agent the result has no length, so code that normalizes it has to test it first.
    // In PlayJump it leaves the drift at zero.
    return positionAgent ? positionAgent->GetTransform().Forward() : vec3(0);
}
Array4 DisplayEntity::GetCurrentPosition() const {
    // The fourth part is the turn around the y axis. An agent at (3, 0, 5) with a turn of 90 gives
    // (3, 0, 5, 90).
    return vec4(GetClientPos(), positionAgent ? positionAgent->GetTransform().Euler().y : 0);
}
std::tuple<float, float, float, float> DisplayEntity::GetCurrentPositionXYZ() const {
    vec4 place = GetCurrentPosition();
    // The same four values as separate numbers, turn included.
    return {place.x, place.y, place.z, place.w};
}
Array3 DisplayEntity::GetBoneOffset(const std::string& bone) const {
    Transform* node = GetBone(bone);
    // Measured along the axes of the world, not those of the entity. A bone at (1, 2, 3) on an
    // entity at (1, 0, 3) gives (0, 2, 0), and a missing bone gives zero.
    return node ? node->Position() - GetClientPos() : vec3(0);
}
Array3 DisplayEntity::GetBonePos(const std::string& bone) const {
    Transform* node = GetBone(bone);
    // A missing bone gives the origin of the world here, not the place of the entity as in
    // GetNearestHitByPos.
    return node ? node->Position() : vec3(0);
}
Array3 DisplayEntity::GetLocalToWorldOffset(float x, float y, float z) const {
    return positionAgent ? positionAgent->GetTransform().VectorToWorld({x, y, z}) : vec3(0);
}
float DisplayEntity::GetHitHeight(bool isDamageNumber) const {
    Transform* bone = GetBone(isDamageNumber ? "HP_head1" : "HP_head_hit");
    // Height above the entity's own position: a bone at 2.4 on an entity at 0.5 gives 1.9. A
    // missing bone gives 0, which puts the number at the entity's feet.
    return bone ? bone->Position().y - GetClientPos().y : 0;
}
void DisplayEntity::SkillSyncPosition(Array4 place) {
    // Only the place is taken. The fourth part is dropped, so the entity keeps facing as it did,
    // and the height is used as given, without a look at the ground.
    if (positionAgent) positionAgent->GetTransform().SetPosition(vec3(place));
}
void DisplayEntity::SkillSyncPosition2(float posx, float posy, float posz, float) {
    // Takes the same four values one by one; the last has no name because it is not used.
    if (positionAgent) positionAgent->GetTransform().SetPosition({posx, posy, posz});
}
}  // namespace ZQ::Entites
