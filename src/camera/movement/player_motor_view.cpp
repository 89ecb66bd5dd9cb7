/*
 * Moves the main player by stick or tap, on foot and in flight. EachFrame picks one branch for the
 * stick, which is rest, StickFly or StickMove, then lets the navigation and the turn follow. Both
 * stick methods get a direction from GetMoveForward and hand it to StickSteps, which cuts the
 * frame into StickStep calls; these test the way and push the character controller. Scripts called
 * on the way may end the entity, so it is tested again between steps.
 */
#include "camera/movement/player_motor_view.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "camera/camera_view.h"
#include "camera/movement/move_util.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"

namespace ZQ::FwGame {

using Entites::ENTITY_STATE;
using Utility::MoveUtil;

void PlayerMotorView::WhenCreated() {
    // Neither the base's messages nor an obstacle: others don't walk round the player.
    navAgent = Owner().GetComponent<engine::NavMeshAgent>();
    if (!navAgent) return;
    navAgent->SetEnabled(false);
    navAgent->autoTraverseOffMeshLink = false;
}
void PlayerMotorView::WhenDestroyed() {}

void PlayerMotorView::EachFrame(float seconds) {
    if (!entity) return;
    // This doesn't replace the stick's step: both run in a flying frame, and under stick control
    // it is StickFly that changes the position.
    if (flightController) StepFlight(seconds);
    if (stickPan == vec2(0) && _speedOffset == vec2(0)) {
        if (entity->StickMoving()) entity->ChangeState(ENTITY_STATE::IDLE);
        // The change of state may have ended the entity, hence the second test.
        if (entity && entity->isFly) entity->StopFlyMove();
    } else if (entity->isFly) {
        StickFly(seconds);
    } else {
        StickMove(seconds);
    }
    StepNavigation();
    StepTurn(seconds);
}

// --- stick ----------------------------------------------------------------------------------------------------------

void PlayerMotorView::SetCameraView(CameraView* view) {
    cameraViewTrans = view ? &view->GetTransform() : nullptr;
}
// The script is called once for a release, not for each zero pan. ResetStickPan leaves
// releaseStick alone, so the first zero pan after it can still count as a release.
void PlayerMotorView::HandleStickMove(vec2 pan) {
    stickPan = pan;
    bool released = pan == vec2(0);
    if (released && !releaseStick && entity) entity->CallLua("resetNearRangeChase");
    releaseStick = released;
}

// The camera's axes are laid flat first, so looking down neither weakens the forward part nor
// points it at the ground. A push of any size gives length 1, so a half push moves as fast as a
// full one. With the view along z and right along x, {1, 1} gives about (0.71, 0, 0.71). Without a
// camera the character's own axes are used unflattened.
engine::vec3 PlayerMotorView::GetMoveForward(vec2 pan) {
    const engine::Transform& view = cameraViewTrans ? *cameraViewTrans : GetTransform();
    vec3 forward = view.Forward(), right = view.Right();
    if (cameraViewTrans) {
        forward = engine::Normalized({forward.x, 0, forward.z});
        right = engine::Normalized({right.x, 0, right.z});
    }
    return engine::Normalized(forward * pan.y + right * pan.x);
}
// Turns at once, without easing. A zero direction is skipped because it points nowhere.
void PlayerMotorView::LerpRotation(vec3 direction) {
    if (entity && !engine::Near(direction, vec3(0))) GetTransform().SetRotation(engine::LookRotation(direction));
}
void PlayerMotorView::SetRotate() {
    if (StickInputing()) GetTransform().SetRotation(engine::LookRotation(GetMoveForward(stickPan)));
}

/// A script may end the player in any of its calls; the reference outlives that.
void PlayerMotorView::StickMove(float seconds) {
    Entites::MovableEntity& player = *entity;
    // The script is asked before the state changes, so its refusal leaves the state as it was.
    if (!player.CallLua<bool>("canStickMove") || !player.ChangeState(ENTITY_STATE::STICK_MOVE)) return;
    needRotate = false;
    player.CallLua("startInputMove");
    bool pushed = !StickInputing();
    if (pushed) {
        player.StopMove();
        player.isSliding = true;
    } else {
        player.StartMoveAnim();
    }
    player.CallLua("setSliding", pushed);
    vec3 direction = GetMoveForward(stickPan);
    LerpRotation(direction);
    if (StickSteps(direction, seconds)) return;
    player.StopMove();
    player.isSliding = true;
}

// Unlike StickMove, this asks for no change of state and drops the result of StickSteps, so a
// barred way doesn't end the fly move.
void PlayerMotorView::StickFly(float seconds) {
    Entites::MovableEntity& player = *entity;
    if (!player.CallLua<bool>("canStickFly")) return player.StopFlyMove();
    vec3 direction = GetMoveForward(stickPan);
    if (player.getIsRunning()) player.StopMoveAnim();
    auto* fighter = dynamic_cast<Entites::CombatEntity*>(&player);
    if (!StickInputing()) {
        player.StopFlyMove();
        if (fighter) fighter->StopFlySound();
        return;
    }
    player.StopMove();
    player.isSliding = true;
    player.StartFlyMove(vec3(0));
    if (fighter) fighter->PlayFlySound();
    LerpRotation(direction);
    StickSteps(direction, seconds);
}

constexpr float longestStep = 0.4f;  // metres: it misses no wall and no slope

/// The whole way of a frame, however long it lasted. False when the way is barred.
bool PlayerMotorView::StickSteps(vec3 direction, float seconds) {
    constexpr int most = 20;  // a script may set any speed
    // The time of one full step. At speed 6 it is about 0.067 s, so a frame of 0.15 s takes steps
    // of 0.4, 0.4 and 0.1 metres. Speed zero makes it infinite and the loop ends after one step.
    // Twenty steps cover 8 metres; what is left of the frame is dropped.
    const float stepTime = longestStep / std::abs(speed());
    for (int step = 0; step < most && (step == 0 || seconds > 0); ++step, seconds -= stepTime)
        if (!StickStep(direction, std::min(seconds, stepTime))) return false;
    return true;
}

/// The ground's height; in the air the own one, but never below the ground.
static float StepHeight(const Entites::MovableEntity& entity, engine::vec3 at) {
    float ground = entity.GetPositionHeight(at.x, at.y, at.z);
    return entity.isFly || entity.IsJumping() ? std::max(ground, at.y) : ground;
}
// False only when CheckCanMoveTo bars the way. The other early returns give true, so that
// StickMove doesn't take them for an obstacle and stop the player.
bool PlayerMotorView::StickStep(vec3 direction, float seconds) {
    if (!entity || !entity->positionAgent) return true;
    Entites::MovableEntity& player = *entity;
    // speed() is read anew here and may differ from the one that stepTime was worked out with, so
    // the distance is clamped too.
    float wanted = glm::length(direction * speed()) * seconds, distance = std::clamp(wanted, 0.0f, longestStep);
    if (!MoveUtil::CheckCanMoveTo(&player, wanted, direction, distance)) return false;
    // A slope that fails the check holds the player in place for this step, yet doesn't count as
    // barred.
    if (std::abs(distance - wanted) < 0.1f && !MoveUtil::CheckSlope(&player, direction)) return true;
    vec3 from = player.positionAgent->GetTransform().Position();
    vec3 target = from + engine::Normalized(direction) * distance;
    player.CheckFreeFall(target.x, target.y, target.z, -1);
    player.CheckSwim(target.x, target.y, target.z);
    if (!player.positionAgent) return true;
    target.y = StepHeight(player, target);
    // The controller is looked up when first needed and kept; its layers are set only at that
    // moment.
    if (!cc && (cc = player.positionAgent->GetComponent<engine::CharacterController>()))
        cc->layers = uint32_t(player.GetMoveColliderLayer());
    if (!cc) return true;
    cc->Move(target - from);
    // Stopped on the way, or led along a wall: else its feet would float at the height of where it was to go.
    vec3 at = player.positionAgent->GetTransform().Position();
    // The move carried the target's height. If that was 0.3 and a wall stops the player where the
    // ground is at 0.1, this second move lowers it by 0.2.
    if (glm::distance(engine::vec2(at.x, at.z), engine::vec2(target.x, target.z)) > 1e-3f)
        cc->Move({0, StepHeight(player, at) - at.y, 0});
    return true;
}

// --- taps -----------------------------------------------------------------------------------------------------------

void PlayerMotorView::HandleClickMove(vec3 target) {
    Entites::MovableEntity* player = entity.Get();
    if (!player || !player->CallLua<bool>("checkMoveState", true, target)) return;
    // The change of state may have switched the object off, so this is tested before navigation
    // starts.
    if (!player->ChangeState(ENTITY_STATE::CLICK_MOVE) || !player->Owner().Active()) return;
    player->CallLua("startInputMove", true, target);
    NaviToPosition(target);
}
void PlayerMotorView::StopNavi() {
    if (entity && entity->NaviMoving()) entity->ChangeState(ENTITY_STATE::IDLE);
}
void PlayerMotorView::onNaviStopped() {
    if (entity) entity->CallLua("onNaviStopped");
}

// The values that InitFlyParams and SetFlyProperty fill are listed here too, so a new one belongs
// in both places. Running flags such as inHighLayer stay out.
DESCRIBE(PlayerMotorView) {
    type.Base<MotorView>();
    type.Summary("Moves the main player by stick, taps and flight.");
    type.States<&PlayerMotorView::stickPan, &PlayerMotorView::_speedOffset, &PlayerMotorView::flyPan,
                &PlayerMotorView::flightController, &PlayerMotorView::flyRotateSpeedX,
                &PlayerMotorView::flyRotateSpeedY, &PlayerMotorView::flyAngularSpeed, &PlayerMotorView::flyRotateXMin,
                &PlayerMotorView::flyRotateXMax, &PlayerMotorView::flyRotateYMin, &PlayerMotorView::flyRotateYMax,
                &PlayerMotorView::autoFlyRotateSpeedX, &PlayerMotorView::autoFlyRotateSpeedY,
                &PlayerMotorView::autoFlyRotateXMin, &PlayerMotorView::autoFlyRotateXMax,
                &PlayerMotorView::autoFlyRotateYMin, &PlayerMotorView::autoFlyRotateYMax>();
    type.States<
        &PlayerMotorView::verticalFlyMax, &PlayerMotorView::verticalFlySpeedUp, &PlayerMotorView::verticalFlySpeedDown,
        &PlayerMotorView::verticalBoostMax, &PlayerMotorView::verticalBoostSpeedUp,
        &PlayerMotorView::verticalBoostSpeedDown, &PlayerMotorView::forwardFlyMax, &PlayerMotorView::forwardFlySpeedUp,
        &PlayerMotorView::forwardFlySpeedDown, &PlayerMotorView::forwardBoostMax, &PlayerMotorView::forwardBoostSpeedUp,
        &PlayerMotorView::forwardBoostSpeedDown, &PlayerMotorView::boostStraightDegree,
        &PlayerMotorView::boostCameraShake, &PlayerMotorView::boostCameraShakeStraight,
        &PlayerMotorView::flyForwardShift, &PlayerMotorView::flyRevertRatio, &PlayerMotorView::sceneMaxY>();
}
}  // namespace ZQ::FwGame
