/*
 * Drives a player's jump, mount and layered animations on top of what CombatEntity does. PlayJump
 * sets the speed, gravity and starting height, EachFrame then advances them through UpdateJump
 * while the animator says the player jumps, and OnJumpEnd closes the jump. HangMount takes the
 * mount from a script table, after which the move and flight methods pass running or standing on
 * to it through MountMoves. When a model loads, the skeleton handler ties a mount that still
 * belongs to the player to the new figure.
 */
#include "entities/entity_player.h"

#include "camera/movement/motor_view.h"
#include "camera/movement/move_util.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_mount.h"
#include "presentation/animator_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/facial_view.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"

namespace ZQ::Entites {

using namespace FwGame;
using Utility::MoveUtil;

// --- life -----------------------------------------------------------------------------------------------------------

void EntityPlayer::OnCreateEntity(const LuaTable& table) {
    CombatEntity::OnCreateEntity(table);
    CreateViews();
}

void EntityPlayer::CreateModelView() {
    Entity::CreateModelView();
    if (!modelView) return;
    ListenToModel([this] { OnPlayerSkeletonLoaded(); });
    Ref<EntityPlayer> self = this;
    modelView->eventStartTask.Add([self] {  // the first model clears what the shader view had
        // The exchange sets the flag and returns its old value, so just the first start gets
        // through. The flag is set even if there is no shader view at that time, and a later start
        // then clears nothing.
        if (self && !std::exchange(self->modelBegun_, true) && self->shaderView) self->shaderView->ClearShaderView();
    });
}

void EntityPlayer::OnPlayerSkeletonLoaded() {
    // If the animator can't be taken, the whole handler ends here, OnSkeletonLoaded included.
    if (!TakeSkeletonAnimator(modelView->isAvatarModel)) return;
    const engine::Transform& figure = *modelView->skeletonView->skeletonRoot;
    // A figure that is already below its mount sits right and is left alone. One that loaded
    // beside the mount, while the mount hangs below this player, is hung again.
    if (mount && mount->proxy && mount->GetTransform().IsChildOf(&GetTransform()) &&
        !figure.IsChildOf(&mount->GetTransform())) {  // who rides sits up in another figure, too
        HangMount(mount->proxy);
        StartMount();
    }
    OnSkeletonLoaded();
}

/// A jump ends with the figure that jumps: without an animator nothing would bring the player down.
void EntityPlayer::OnSkeletonUnload() {
    // Asked before the base unloads, because IsJumping reads the animator and the answer may be
    // different afterwards.
    bool jumps = proxy && IsJumping();
    CombatEntity::OnSkeletonUnload();
    if (!jumps) return;
    // UpdateJump no longer runs once the jump state is off, so the height has to be settled here.
    if (positionAgent) positionAgent->GetTransform().SetPosition(OnGround(GetClientPos()));
    OnJumpEnd();
}

void EntityPlayer::OnEnterSpace() {
    // A table without a position gives zeros, which puts the player on the ground at the origin.
    // The fourth part is passed on unchanged.
    vec4 place = GetField("position", vec4(0));
    if (GetField("isInFly", false)) ChangeFlyState(true);
    SetAgentPosition(vec4(OnGround(vec3(place)), place.w));
}

// The three tests don't exclude each other. The flags for falling and swimming are read after
// UpdateJump, so a landing that changes them counts in the same frame.
void EntityPlayer::EachFrame(float seconds) {
    if (IsJumping()) UpdateJump(seconds);
    if (isFreeFall) UpdateFreeFall();
    if (isSwimming) UpdateSwim();
}

engine::Transform* EntityPlayer::rebornNode() const {
    if (skeletonView) return skeletonView->rebornNode.Get();
    return AgentOf(this);
}

// --- jumps ----------------------------------------------------------------------------------------------------------

void EntityPlayer::PlayJump(float speed, float gravity) {
    if (isMainPlayer()) {
        // Cleared first, so that a jump from standing doesn't drift with the speed of the jump
        // before.
        jumpStartNaviSpeed = vec3(0);
        if (CallLua<bool>("needResumeNavi")) {
            // Must be read before StopMove, while the motor still has its speed. Facing (0, 0, 1)
            // at speed 5 gives a drift of (0, 0, 5).
            if (motorView) jumpStartNaviSpeed = GetClientForward() * motorView->speed();
            CallLua("setNaviResumeFlag", true);
            StopMove();
        }
    }
    // An absolute height in the world, not one above the ground: UpdateJump adds its steps to it
    // and writes it straight into the agent's y.
    jumpHeight = GetClientPos().y;
    ChangeAnimSpeed(1);
    // Takes back an end trigger left over from an earlier jump, which could otherwise finish this
    // one at once.
    SetAnimatorTrigger("jump_end", false);
    SetAnimatorTrigger("jump", true);
    SetJumpState(true);
    jumpSpeed = speed, jumpGravity = gravity;
}

void EntityPlayer::UpdateJump(float seconds) {
    if (!positionAgent) return;
    engine::Transform& agent = positionAgent->GetTransform();
    // The speed drops before the step is taken from it. With speed 10, gravity 20 and 0.1 seconds
    // it becomes 8 and the rise is 0.8; the next frame gives 6 and 0.6.
    jumpSpeed -= jumpGravity * seconds;
    if (jumpStartNaviSpeed != vec3(0)) {
        float distance = glm::length(jumpStartNaviSpeed) * seconds;
        vec3 direction = engine::Normalized(jumpStartNaviSpeed);
        // A blocked frame skips the drift but keeps its speed, so the player goes on as soon as
        // the way is free. The height below changes either way.
        if (MoveUtil::CheckCanMoveTo(this, distance, direction, distance))
            agent.SetPosition(agent.Position() + direction * distance);
    }
    // Flight takes over from the jump: it ends in the air, without being set on the ground.
    if (isFly) return OnJumpEnd();
    float step = jumpSpeed * seconds;
    // Read after the drift, so that the writes below keep the new x and z.
    vec3 at = agent.Position();
    if (jumpSpeed > 0) {
        // Under a ceiling it hangs until it begins to fall. Without a head there is nothing to measure from.
        engine::RaycastHit ceiling;
        engine::Transform* head = skeletonView ? skeletonView->headNode.Get() : nullptr;
        if (head && MoveUtil::DoubleDownRayCast(this, head->Position(), ceiling, step, true)) return;
        jumpHeight += step;
        return agent.SetPosition({at.x, jumpHeight, at.z});
    }
    jumpHeight += step;
    float ground = GetMapHeight(at.x, at.y, at.z);
    if (jumpHeight > ground) return agent.SetPosition({at.x, jumpHeight, at.z});
    // A step can end below the ground. Falling from 3.2 by 0.5 over ground at 3 gives 2.7, which
    // is raised to 3.
    jumpHeight = ground;
    OnJumpEnd();
    agent.SetPosition({at.x, ground, at.z});
    if (isMainPlayer()) CheckSwim(at.x, ground, at.z);
}

// --- on a mount -----------------------------------------------------------------------------------------------------

void EntityPlayer::HangMount(const LuaTable& mountProxy) {
    // A missing eModel leaves the mount null. The key goes back to 0 with each hang, so the first
    // change to running is not taken for a repeat.
    if (!modelView) return;
    modelView->HangMount(mountProxy);
    mount = ReadField<Ref<EntityMount>>(mountProxy, "eModel", nullptr, this);
    mountHangkey = 0;
}
void EntityPlayer::ChangeMountHang(int key) {
    // The same key again does nothing, so this can be called on every move without hanging the
    // mount anew.
    if (!modelView || !mount || key == mountHangkey) return;
    modelView->ChangeMountHang(mount.Get(), key);
    mountHangkey = key;
}
void EntityPlayer::UnHangMount(const LuaTable& mountProxy) {
    if (modelView) modelView->UnHangMount(mountProxy);
}

void EntityPlayer::MountMoves(bool moving) {
    if (!mount) return;
    if (moving)
        mount->StartMoveAnim(moveSpeed);
    else
        mount->StopMoveAnim();
    // The bool becomes the hang key: true is 1 for running, false is 0 for standing.
    ChangeMountHang(moving);
}
void EntityPlayer::StartMoveAnim() {
    CombatEntity::StartMoveAnim();
    // Only the start needs an animator view. The stop has no such test, so a mount that runs can
    // be halted after the view has gone.
    if (animatorView) MountMoves(true);
    CallLua("playerStartMove");
}
void EntityPlayer::StopMoveAnim() {
    CombatEntity::StopMoveAnim();  // and with it the flight and the mount
    MountMoves(false);
    CallLua("playerStopMove");
}
void EntityPlayer::StartFlyMove(vec3 delta) {
    CombatEntity::StartFlyMove(delta);
    if (animatorView) MountMoves(true);
}
void EntityPlayer::StopFlyMove() {
    CombatEntity::StopFlyMove();
    MountMoves(false);
}

// --- animations -----------------------------------------------------------------------------------------------------

/// After a skill the layers of flight and riding count again.
void EntityPlayer::RestoreLayers() {
    if (!animatorView || !animatorView->ActiveAndEnabled()) return;
    // A layer that already has its full weight is not blended again.
    if (animatorView->GetFlyLayerWeight() != 1) animatorView->LerpFlyLayerWeight(1);
    if (animatorView->GetMountLayerWeight() != 1) animatorView->LerpMountLayerWeight(1);
}
void EntityPlayer::StopSkillAnim() {
    CombatEntity::StopSkillAnim();
    RestoreLayers();
}
void EntityPlayer::BreakSkillAnim() {
    CombatEntity::BreakSkillAnim();
    RestoreLayers();
}
void EntityPlayer::OnSkillEnd() {
    CombatEntity::OnSkillEnd();
    if (mount) mount->StopSkillAnim();
    StopWeaponSkillAnim();
}

void EntityPlayer::BreakLifeSkill() {
    SetAnimatorTrigger("break_begLife", true);
}
void EntityPlayer::StopLifeSkill() {
    SetAnimatorTrigger("stop_begLife", true);
}
bool EntityPlayer::StickInputing() const {
    return motorView && motorView->StickInputing();
}

// --- face and badge -------------------------------------------------------------------------------------------------

void EntityPlayer::SetFacialInfo(const LuaTable& info) {
    // Without a model view or a face the info is dropped here, not kept for a model that loads
    // later.
    if (FacialView* face = modelView ? modelView->CreateFacialView() : nullptr) face->SetFacialInfo(info);
}
void EntityPlayer::ShowUnionIdentification() {
    if (modelView) modelView->ShowUnionIdentification();
}
void EntityPlayer::DestryUnionModel() {
    if (modelView) modelView->DestryUnionModel();
}

DESCRIBE(EntityPlayer) {
    using E = EntityPlayer;
    type.Base<CombatEntity>();
    type.Summary("A player's character.");
    type.Properties<&E::rebornNode>();
    // A method that scripts are to call on a player has to be listed here. The move and skill
    // overrides above are not in this list.
    type.Methods<&E::PlayJump, &E::SetJumpState, &E::HangMount, &E::ChangeMountHang, &E::UnHangMount,
                 &E::BreakLifeSkill, &E::StopLifeSkill, &E::OnLifeSkillAnimEnd, &E::OnLifeSkillGatherSoulAnim,
                 &E::SetFacialInfo, &E::ShowUnionIdentification, &E::DestryUnionModel, &E::OnEnterSpace>();
}
}  // namespace ZQ::Entites
