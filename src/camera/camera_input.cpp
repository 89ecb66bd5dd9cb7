/*
 * Turns input and targets into a wanted rotation and a zoom speed. Thumb drags and portrait tilt
 * both pass through DragCamera, and a real drag calls off or pauses the automatic turns. Those
 * come in two kinds, towards a point named by scripts and behind a walking player;
 * UpdateAutoRotate picks one per call, the named point first, and both end in TurnAlong. A time of
 * 0 in rotateStartTime or naviWTime means that the measuring has not begun.
 */
#include <glm/geometric.hpp>

#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "camera/movement/player_motor_view.h"
#include "core/app_facade.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"
#include "platform/game_manager.h"

/// What turns and zooms the camera: thumbs, the device's tilt, a target that the scripts name, and the way that the
/// player walks.
namespace ZQ::FwGame {
using engine::vec2;
using engine::vec3;

void CameraView::DragCamera(float dx, float dy) {
    if (isLockedView || isStopCal || timeScaleMode || changeViewMode || forbidDragOnFly) return;
    if (!IsFinite(dx + dy)) return;
    vec3 euler = engine::ToEuler(targetRotation * engine::FromEuler({dy * pitchSensitivity, dx * yawSensitivity, 0}));
    // The roll is replaced by the current lean, so a drag does not straighten the camera.
    targetRotation = engine::FromEuler({HeldPitch(euler.x), euler.y, currentRotateZ});
}
void CameraView::OnDragCameraStart() {
    lastDragStartTime = GetWorld().clock.realTime;
    // Set at once, so automatic turning halts even during the delay in which OnDragCamera still
    // ignores the movement.
    cameraDragging = true;
}
void CameraView::OnDragCamera(float dx, float dy) {
    if (GetWorld().clock.realTime - lastDragStartTime <= double(dragDelayTime)) return;
    DragCamera(dx, dy);
    // Past the delay the thumb wins: turning behind the walker pauses, and the turn to a named
    // point is dropped altogether.
    OnNaviPause();
    needAutoRotate = false;
    ResetMoveCameraForward();
}
void CameraView::OnDragCameraEnd() {
    cameraDragging = false;
    SortPlatesLater(0.1f);
}
void CameraView::ScaleCamera(float delta) {
    if (timeScaleMode || changeViewMode || ForbidScaleInNearMode() || (isLockedView && isLockCameraMode)) return;
    if (!IsFinite(delta) || delta == 0 || !cameraData) return;  // 0: both fingers go the same way
    // Sign and size part here: a delta of -12 gives direction -1 and the curve's speed at 12.
    scaleDirection = delta > 0 ? 1.0f : -1.0f;
    curScaleSpeed = cameraData->scaleCameraDistance2Speed.Evaluate(std::abs(delta));
}
void CameraView::OnDistanceLock(Core::IMessage& message) {
    isLockCameraMode = message.body().Bool();
}

/// In portrait the device's tilt turns the view; in flight it steers, when the player chose so.
void CameraView::UpdateTilt() {
    vec3 tilt = engine::Input::Current().Acceleration();
    if (float a = tilt.x; gameViewMode == Const::GameConst::PORTAIT && std::abs(a) > accelerationMin) {
        // Tilts up to accelerationMin are ignored and those beyond accelerationMax are cut, sign
        // kept: with 0.1 and 0.5, a tilt of -0.8 counts as -0.5.
        if (std::abs(a) >= accelerationMax) a = std::copysign(accelerationMax, a);
        DragCamera(a * accelerationSpeed, 0);
    }
    UpdateGyroFly(tilt);
}

// --- turning by itself -----------------------------------------------------------------------------------------------

static vec3 PlayerPlace() {
    auto* player = Player();
    return player && player->positionAgent ? player->positionAgent->GetTransform().Position() : vec3(0);
}

bool CameraView::InAutoRotate() const {
    auto* player = Player();
    return !cameraDragging && needAutoRotate && !(player && player->forbidCameraAutoRotate);
}
std::pair<float, float> CameraView::CalcAutoRotateAngle() {
    if (!useCachePos) selfPos = PlayerPlace();
    // A length of 0 is below the 0.04 that both callers ask for, so no turn starts and a running
    // one ends.
    if (!targetCamera) return {0.0f, 0.0f};
    vec3 self = targetCamera->WorldToViewport(selfPos), target = targetCamera->WorldToViewport(targetPos);
    // What lies behind the camera has no place on the screen: the way there leads out of it, past the camera.
    if (const float near = self.z / 10; near > 0 && target.z < near)
        target = targetCamera->WorldToViewport(engine::Lerp(selfPos, targetPos, (self.z - near) / (self.z - target.z)));
    const vec2 way = vec2(target) - vec2(self);
    // Measured on the screen against straight up, so 0 means that the target lies directly above
    // the player. From (0.5, 0.4) to (0.8, 0.7) the way is (0.3, 0.3): 45 degrees and a length of
    // about 0.42.
    return {engine::Angle(vec3(0, 1 - self.y, 0), vec3(way, 0)), glm::length(way)};
}
void CameraView::SetCameraAutoRatate(const LuaTable& target) {
    if (isLockedView || inNearMode) return;
    targetPos = {ReadNumber(target, "targetPosX", 0, this), ReadNumber(target, "targetPosY", 0, this),
                 ReadNumber(target, "targetPosZ", 0, this)};
    useCachePos = ReadField(target, "useCachePos", false, this);
    if (useCachePos) selfPos = PlayerPlace();
    // A turn under way just takes the new target; the start angle is asked only of a new turn.
    if (needAutoRotate) return;
    auto [angle, length] = CalcAutoRotateAngle();
    needAutoRotate = angle > autoRotateStartAngle && length > 0.04f;
}

void CameraView::UpdateAutoRotate(float seconds) {
    if (isLockedView || (!needAutoRotate && !needNaviRotate)) return;
    // Clearing the start time makes the turn to a named point gather speed anew after the drag.
    if (cameraDragging) return void(rotateStartTime = 0);
    auto* player = Player();
    if (!player || player->forbidCameraAutoRotate) return;
    needAutoRotate ? TurnToTarget(seconds) : TurnBehindWalker(seconds);
}
void CameraView::TurnToTarget(float seconds) {
    if (rotateStartTime < 0.01) rotateStartTime = GetWorld().clock.realTime;
    auto [angle, length] = CalcAutoRotateAngle();
    if (angle < autoRotateAngle || length < 0.04f) {
        needAutoRotate = false;
        rotateStartTime = 0;
        return;
    }
    TurnAlong(targetPos - selfPos, angle, seconds);
}
void CameraView::TurnBehindWalker(float seconds) {
    auto* player = Player();
    if (!player->positionAgent || player->CallLua<bool>("hasRotateBossTarget")) return;
    if (player->StickInputing()) {
        naviRotateStart = needNaviRotate = false;
        naviWTime = 0;
        return;
    }
    Transform& agent = player->positionAgent->GetTransform();
    double now = GetWorld().clock.realTime;
    float heading = agent.Euler().y, change = std::abs(heading - naviW);
    // The heading is noted anew at the first step and on a jump of 180 or more, such as 359 to 1.
    // After a pause it is noted at every step until it changes by more than 1 between two steps;
    // only then can the waiting time run.
    if (naviWTime == 0 || change >= 180 || pausedW) {
        if (naviWTime != 0 && change > 1) pausedW = false;
        naviW = heading;
        naviWTime = now;
    } else if (now - naviWTime > double(naviRotateStartTime)) {
        naviRotateStart = true;
    }
    if (!naviRotateStart) return;
    float angle = engine::Angle(forward(), agent.Forward());
    if (angle < naviRotateAngle) {
        naviRotateStart = false;
        naviWTime = 0;
        return;
    }
    // Two thresholds prevent flicker: with 30 to start and 5 to go on, an angle of 20 continues a
    // turn but does not begin one.
    naviRotating = angle > (naviRotating ? naviRotateAngle : naviRotateStartAngle);
    if (!naviRotating) return;
    selfPos = agent.Position();
    TurnAlong(agent.Forward(), angle, seconds);
}
/// One step of the turn until the view goes along `way`, of which `angle` is left.
void CameraView::TurnAlong(vec3 way, float angle, float seconds) {
    float wanted = engine::ToEuler(engine::LookRotation(way)).y;
    vec3 euler = cachedTransform->Euler();
    // Takes the short way round: from 350 to 10 the goal becomes 370, a turn of 20 instead of 340.
    if (std::abs(euler.y - wanted) > 180) wanted += euler.y > wanted ? 360 : -360;
    float rate = cameraData->autoRotateSpeedCurve.Evaluate(angle);
    float passed = float(GetWorld().clock.realTime - rotateStartTime);
    // The speed rises evenly at first: 0.1 seconds into a speed-up time of 0.5, a fifth of the
    // rate applies.
    if (passed < rotateSpeedUpTime) rate *= passed / rotateSpeedUpTime;
    euler.y = engine::Lerp(euler.y, wanted, rate * seconds);
    cachedTransform->SetEuler(euler);
    targetPosition = engine::Lerp(targetPosition, lookAtTransform->Position(), delaySpeed * seconds);
    // The camera is set back along its new direction, so it circles the followed point instead of
    // turning on the spot.
    cachedTransform->SetPosition(targetPosition - cachedTransform->Forward() * currentDistance);
    // Takes over the result, so that the wanted rotation does not pull the view back.
    targetRotation = cachedTransform->Rotation();
}

void CameraView::OnNaviStart() {
    auto* game = AppFacade::gameManager();
    if (inNearMode || !game || !game->gameSetting().Get("cameraAutoRotate", false)) return;
    naviRotateStart = pausedW = false;
    naviWTime = 0;
    needNaviRotate = true;
}
void CameraView::OnNaviPause() {
    if (!needNaviRotate) return;
    naviRotateStart = false;
    naviWTime = 0;
    // needNaviRotate stays set, so turning can resume; OnNaviStop is what clears it.
    pausedW = true;
}
void CameraView::OnNaviStop() {
    needNaviRotate = naviRotateStart = pausedW = false;
    naviWTime = 0;
}
void CameraView::ResetMoveCameraForward() {
    auto* player = Player();
    if (auto* motor = player ? player->playerMotorView() : nullptr) motor->ResetRotateStartCamera();
}
}  // namespace ZQ::FwGame
