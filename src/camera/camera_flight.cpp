/*
 * Steers the camera's height, lean, direction and field of view while the player flies. The start,
 * end and mode events only set goals and flags; the Update methods then move the current values
 * towards them step by step. Thumb or gyro input ends in UpdateRotateInFly, which sets the wanted
 * rotation and keeps the lean apart in targetRotateZ for UpdateRoll.
 */
#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "engine/scene/world.h"

/// The camera behind a flying player: higher, leaning into turns, and wider during a boost. The factors below count
/// once a frame.
namespace ZQ::FwGame {
using engine::vec3;

void CameraView::OnFlyStart() {
    if (!flying_) noFlyDelay = delaySpeed;  // a second announcement must not take the flight's own for it
    flying_ = true;
    delaySpeed = flyDelay;
    if (Owner().Active()) StartRoutine(RiseInFlight());
}
engine::Routine CameraView::RiseInFlight() {
    co_await engine::Seconds(enterFlyTargetYWait);
    needUpdateEnterFlyTargetY = true;
    // The goal is derived from the scripts' height, not the current one, so repeated starts do not
    // add up: 1.5 with a ratio of 2 gives 3 each time.
    flyTargetY = luaTargetY * flyTargetYRatio;
    SetAutoFlyCameraRotation();
}
void CameraView::OnFlyEnd() {
    targetRotateZ = 0;
    // UpdateFlyHeight serves the entering flag first, so it has to be off for the descent to
    // begin.
    needUpdateEnterFlyTargetY = false;
    needUpdateExitFlyTargetY = true;
    // noFlyDelay holds a value only after a start, so an end without one must not copy it.
    if (std::exchange(flying_, false)) delaySpeed = noFlyDelay;
    flyTargetY = luaTargetY;
    forbidDragOnFly = false;
    ResetMoveCameraForward();
}
void CameraView::OnFlyModeChange() {
    auto* player = Player();
    if (player && player->isFly && player->IsAutoFly())
        SetAutoFlyCameraRotation();
    else
        forbidDragOnFly = false;
}
void CameraView::SetAutoFlyCameraRotation() {
    auto* player = Player();
    if (player && player->isFly && player->IsAutoFly() && player->positionAgent)
        targetRotation = player->positionAgent->GetTransform().Rotation();
}
void CameraView::UpdateRotateInFly(float dx, float dy) {
    auto* player = Player();
    // One test on the sum catches a NaN or an infinity in either number.
    if (!player || !player->isFly || !IsFinite(dx + dy)) return;
    if (player->IsInForwardFly()) return SetAutoFlyCameraRotation();
    if (timeScaleMode || changeViewMode) return;
    vec3 euler = engine::ToEuler(targetRotation * engine::FromEuler({dy, dx, 0}));
    targetRotation = engine::FromEuler({HeldPitch(euler.x), euler.y, 0});
    // With dx back at 0 the wanted lean is 0 too, and UpdateRoll then uses flyZStopLerp.
    targetRotateZ = dx * flyZRotate;
}
void CameraView::UpdateGyroFly(vec3 tilt) {
    auto* player = Player();
    if (!player || !player->IsInGyroFly()) return;
    const auto& p = *player;
    bool up = tilt.y<p.gyroUpMaxY, down = tilt.y> p.gyroDownMinY;
    if (std::abs(tilt.x) <= p.gyroMinX && !up && !down) return;
    float pitch = 0;
    if (up)
        pitch = (tilt.y - p.gyroUpMaxY) / (p.gyroUpMaxY + 1);
    else if (tilt.y > p.gyroDownMaxY)
        pitch = 1;
    else if (down)
        pitch = (tilt.y - p.gyroDownMinY) / (p.gyroDownMaxY - p.gyroDownMinY);
    UpdateRotateInFly(tilt.x * p.gyroX, pitch * p.gyroY);
}

void CameraView::UpdateFlyHeight() {
    bool& moving = needUpdateEnterFlyTargetY ? needUpdateEnterFlyTargetY : needUpdateExitFlyTargetY;
    if (!moving) return;
    targetY = engine::Lerp(targetY, flyTargetY, needUpdateEnterFlyTargetY ? enterFlyTargetYLerp : exitFlyTargetYLerp);
    // A lerp only creeps closer, so within 0.01 the move counts as done and its flag, through the
    // reference, goes off.
    if (std::abs(targetY - flyTargetY) < 0.01f) moving = false;
}
void CameraView::UpdateRoll() {
    if (std::abs(targetRotateZ - currentRotateZ) >= 0.01f)
        currentRotateZ = engine::Lerp(currentRotateZ, targetRotateZ, targetRotateZ == 0 ? flyZStopLerp : flyZStartLerp);
}

void CameraView::EnterFlyBoostMove() {
    if (!targetCamera || !cameraData || cameraData->enterBoostFOVCurve.keys.empty()) return;
    const Curve& curve = cameraData->enterBoostFOVCurve;
    float fov = targetCamera->fieldOfView, first = curve.Evaluate(0), last = curve.LastValue();
    if (backedFOV == 0) backedFOV = fov;
    enterFOVTime = GetWorld().clock.realTime;
    enterFOVVal = fov;
    // Scales the curve's rise so that it ends at the curve's last value from any start: on a curve
    // from 60 to 80, a view at 70 gets 10 / 20 = 0.5 and rises by 10. Equal ends would divide by 0
    // and take 1 instead.
    lerpFOVRatio = std::abs(fov - first) > 1 && last != first ? (last - fov) / (last - first) : 1;
    enterFOVLerp = true;
    exitFOVLerp = false;
}
void CameraView::UpdateBoostFov() {
    auto* player = Player();
    if (!player || !player->isFly || !targetCamera) return;
    float& fov = targetCamera->fieldOfView;
    if (enterFOVLerp) {
        const Curve& curve = cameraData->enterBoostFOVCurve;
        float time = float(GetWorld().clock.realTime - enterFOVTime);
        if (time > curve.LastTime()) {
            enterFOVLerp = false;
            time = curve.LastTime();
        }
        fov = enterFOVVal + (curve.Evaluate(time) - curve.Evaluate(0)) * lerpFOVRatio;
    } else if (exitFOVLerp) {
        fov = engine::Lerp(fov, backedFOV, revertBoostFOVSpeed);
        if (std::abs(fov - backedFOV) < 0.01f) exitFOVLerp = false;
    }
}
}  // namespace ZQ::FwGame
