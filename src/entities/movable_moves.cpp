// How entities come from one place to another, and what their animations show of it.
#include <algorithm>

#include "camera/movement/motor_view.h"
#include "camera/movement/move_util.h"
#include "core/app_facade.h"
#include "engine/animation/animator.h"
#include "engine/navigation/nav_agent.h"
#include "entities/combat_entity.h"
#include "presentation/animator_view.h"
#include "presentation/model_view.h"

namespace ZQ::Entites {

using namespace FwGame;
using Utility::MoveUtil;

// --- by the server and the scripts ----------------------------------------------------------------------------------

void MovableEntity::ServerMoveTo(float x, float y, float z, float yaw) {
    // An unusable place is refused before anything changes, so state, serverPos and animation stay
    // as they were.
    if (!IsPlace({x, y, z, yaw})) return;
    // The server's own height is kept here; the corrections to y below affect only where the agent
    // is put.
    serverPos = {x, y, z, yaw};
    ChangeState(ENTITY_STATE::NAVI_MOVE);
    if (!GetField("ignoreMapHeight", false)) y = GetMapHeight(x, y, z);
    // A jumping entity is not pulled down to the ground in mid-air: with the client at height 3
    // and the map at 1, y becomes 3.
    if (IsJumping()) y = std::max(y, GetClientPos().y);
    // Has to be measured before PlaceAgent, since it is the way from the old client position to
    // the new one. Without a positionAgent there is no old position to measure from, so it is
    // zero.
    vec3 delta = positionAgent ? vec3(x, y, z) - GetClientPos() : vec3(0);
    PlaceAgent({x, y, z, yaw});
    if (isFly)
        StartFlyMove(delta);
    else if (isSliding)
        StopMove();
    else
        StartMoveAnim();
}

// Without a motor on an active owner nothing happens, and serverPos is not updated either. The yaw
// is only stored; navigation gets the point alone.
void MovableEntity::NoStateChangeMove(float x, float y, float z, float yaw) {
    if (!motorView || !motorView->Owner().Active() || !IsPlace({x, y, z, yaw})) return;
    serverPos = {x, y, z, yaw};
    motorView->NaviToPosition({x, y, z});
}

// The place is checked here as well as in NoStateChangeMove, so that a bad one neither ends the
// skill's animation move nor enters CHASE.
void MovableEntity::ChaseTo(float x, float y, float z, float yaw) {
    if (!IsPlace({x, y, z, yaw})) return;
    StopSkillAnimMove();
    ChangeState(ENTITY_STATE::CHASE);
    NoStateChangeMove(x, y, z, yaw);
}

// Records the place without moving the entity.
void MovableEntity::ForceSyncServerPos(Array4 place) {
    if (IsPlace(place)) serverPos = place;
}
// Puts the entity at the place at once, with its navigation agent switched off meanwhile, then
// lets an interrupted walk go on from there.
void MovableEntity::ForceSyncPosition(Array4 place) {
    if (!IsPlace(place)) return;
    serverPos = place;
    if (isMainPlayer() && !isSwimming) CheckSwim(place.x, place.y, place.z);
    engine::NavMeshAgent* agent = motorView ? motorView->NavAgent() : nullptr;
    // True only for an agent that was running, so one that was already disabled is not switched on
    // at the end.
    bool paused = agent && agent->ActiveAndEnabled();
    if (paused) {
        agent->ResetPath();
        agent->SetEnabled(false);
    }
    PlaceAgent(place);
    if (!paused || !motorView) return;
    agent->SetEnabled(true);
    // ResetPath dropped the route, so the motor's destination is given again, but only if the new
    // place lies on the mesh.
    if (agent->IsOnNavMesh()) agent->SetDestination(motorView->navDest());
}
void MovableEntity::ForceSyncPosition2(float x, float y, float z, float yaw) {
    ForceSyncPosition(vec4(x, y, z, yaw));
}

// During free fall only x and z follow the server. Falling at height 12 with a place at height 0,
// the entity stays at 12 while serverPos takes the 0.
void MovableEntity::SkillSyncPosition(Array4 place) {
    float height = GetClientPos().y;
    ForceSyncPosition(place);
    if (isFreeFall && positionAgent) positionAgent->GetTransform().SetPosition({serverPos.x, height, serverPos.z});
}
void MovableEntity::SkillSyncPosition2(float x, float y, float z, float yaw) {
    SkillSyncPosition(vec4(x, y, z, yaw));
}

// Repeating the current lock does nothing. Unlocking leads to IDLE, whatever the state was before
// the lock.
void MovableEntity::LockMove(bool lock) {
    if (lock == MoveLocked()) return;
    if (lock) StopMove();
    ChangeState(lock ? ENTITY_STATE::LOCKED : ENTITY_STATE::IDLE);
}

void MovableEntity::StopMove() {
    if (motorView) motorView->StopNavigation();
}

// --- by an animation ------------------------------------------------------------------------------------------------

AvatarAnimatorView* MovableEntity::Avatar() const {
    // Null when there is no view or it is of another kind, so callers test the result.
    return dynamic_cast<AvatarAnimatorView*>(animatorView.Get());
}
// The flag goes only to SetClientAnimMove; the avatar's animation move is enabled even when
// moveSkill is false.
void MovableEntity::StartSkillAnimMove(bool moveSkill) {
    SetClientAnimMove(moveSkill);
    if (auto* avatar = Avatar()) avatar->EnableAnimMove(true);
}
void MovableEntity::StopSkillAnimMove() {
    SetClientAnimMove(false);
    if (auto* avatar = Avatar()) avatar->EnableAnimMove(false);
}
bool MovableEntity::SkillAnimMove() const {
    auto* avatar = Avatar();
    return avatar && avatar->AnimMove();
}

void MovableEntity::AnimPositionChange(vec3 delta) {
    constexpr float noWall = 0.1f;
    // Both start equal, so their later difference shows how far the wall check changed the
    // distance.
    float step = glm::length(delta), distance = step;
    vec3 direction = engine::Normalized(delta);
    if (!MoveUtil::CheckCanMoveTo(this, step, direction, distance)) return;
    // The slope counts only if the step was hardly shortened. For a step of 0.5, a distance of
    // 0.45 is still tested, while 0.3 skips the test.
    if (std::abs(distance - step) < noWall && !MoveUtil::CheckSlope(this, direction)) return;
    float allowed = CallLua<float>("checkSkillAnimMoveDistance", engine::Normalized(direction), distance);
    if (allowed <= 0) return;
    // The script's limit can shorten the step but not lengthen it: distance 0.5 with 0.2 allowed
    // moves 0.2.
    vec3 to = GetClientPos() + direction * std::min(distance, allowed);
    if (isMainPlayer()) CheckSwim(to.x, to.y, to.z);
    if (positionAgent) positionAgent->GetTransform().SetPosition(OnGround(to));
}

// --- speeds ---------------------------------------------------------------------------------------------------------

void MovableEntity::SetSpeed(float speed) {
    if (motorView) motorView->SetSpeed(speed);
}
// Unlike SetSpeed, this also remembers the speed in moveSpeed, even when there is no motor yet.
void MovableEntity::SetMoveSpeed(float speed) {
    moveSpeed = speed;
    SetSpeed(speed);
}
void MovableEntity::SetRunAnimSpeed(float normalSpeed, float combatSpeed, float scale) {
    normalRunAnimSpeed = normalSpeed, walkAnimSpeed = combatSpeed, modelScale = scale;
}
bool MovableEntity::getIsRunning() const {
    return animatorView && animatorView->isRunning;
}

// --- what shows it --------------------------------------------------------------------------------------------------

void MovableEntity::StartMoveAnim() {
    if (animatorView && JudgeHaveWeaponAnimator()) CallLua("startWeaponAnimMove");
}

void MovableEntity::StopMoveAnim() {
    if (animatorView) {
        animatorView->StopMove();
        if (wingAnim) CallLua("stopWingAnimMove");
        if (JudgeHaveWeaponAnimator()) CallLua("stopWeaponAnimMove");
        CallLua("MonsterMovingEff");
    }
    // Outside the check above, so flight movement stops even without an animator view.
    StopFlyMove();
}

void MovableEntity::StartMount() {
    SetAnimatorBool("isMount", true);
}
void MovableEntity::StopMount() {
    SetAnimatorBool("isMount", false);
}
void MovableEntity::PlayStartMountAnim() {
    SetAnimatorTrigger("startMount", true);
}
void MovableEntity::PlayStopMountAnim() {
    SetAnimatorTrigger("stopMount", true);
}

void MovableEntity::TellFlight(const char* message) {
    if (isMainPlayer()) AppFacade::instance()->SendMessageCommand(message);
}

// The early return keeps the start and end messages to one for each real change.
void MovableEntity::ChangeFlyState(bool fly) {
    if (fly == isFly) return;
    isFly = fly;
    if (fly) {
        SetAnimatorBool("moving", false);
        SetAnimatorBool("isFly", true);
        isFreeFall = false;
    } else {
        SetAnimatorBool("isFly", false);
        SetAnimatorBool("boost", false);
        if (auto* fighter = dynamic_cast<CombatEntity*>(this)) fighter->StopFlySound();
    }
    TellFlight(fly ? "ON_FLY_START" : "ON_FLY_END");
}

// The flag and the animation change on the ground too; only the message needs flight.
void MovableEntity::ChangeBoostState(bool boost) {
    isFlyBoost = boost;
    if (isFly) TellFlight(boost ? "ON_FLY_BOOST_START" : "ON_FLY_BOOST_END");
    ChangeBoostAnim(boost);
}

void MovableEntity::InitWingBone(engine::Transform* bone) {
    // Zero means not yet measured, so the first nonzero offset stays. A bone at 3.5 over an entity
    // at 2 gives 1.5.
    if (bone && wingBoneDelta == 0) wingBoneDelta = bone->Position().y - GetClientPos().y;
}

void MovableEntity::SetJumpState(bool jumping) {
    if (!animatorView) return;
    if (!jumping) SetAnimatorTrigger("jump_end", true);
    animatorView->isJumping = jumping;
    animatorView->SetDisengageLayer();
}
bool MovableEntity::AnimatorJumps() const {
    return animatorView && animatorView->isJumping;
}

// --- water ----------------------------------------------------------------------------------------------------------

static constexpr float waterHeight = 0.5f;  // lies within so much of height 0

// Height is tested before the water query: -0.4 passes, 0.6 does not. An entity already swimming
// returns early, so the triggers are not set again.
void MovableEntity::CheckSwim(float x, float y, float z) {
    if (isFly || isFreeFall || isSwimming || IsJumping() || std::abs(y) > waterHeight) return;
    if (!MoveUtil::CheckInWater(this, x, y, z)) return;
    isSwimming = true;
    CallLua("setSwim", true);
    // Clears a leftover exit trigger before the entry trigger is set; UpdateSwim does the reverse.
    SetAnimatorTrigger("swim_end", false);
    SetAnimatorTrigger("swim", true);
}

// Meant for an entity that is swimming: isSwimming is not tested here, so a call on dry land would
// set swim_end again.
void MovableEntity::UpdateSwim() {
    if (!positionAgent) return;
    vec3 at = GetClientPos();
    if (std::abs(at.y) <= waterHeight && MoveUtil::CheckInWater(this, at.x, at.y, at.z)) return;
    isSwimming = false;
    SetAnimatorTrigger("swim", false);
    SetAnimatorTrigger("swim_end", true);
    if (isMainPlayer()) CallLua("setSwim", false);
}

void MovableEntity::ShowMonsterDeadEffect() {
    if (modelView) modelView->ShowMonsterDeadEffect();
}
}  // namespace ZQ::Entites
