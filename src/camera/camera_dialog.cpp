/*
 * Turns the device's attitude into small orbits of the rig around a centre, and runs timed changes
 * of field of view and yaw. `SetCloseUpCamera` fixes the reference attitude and the first angles,
 * and `UpdateGyro` then applies only the differences from one update to the next. The timed
 * changes store a start, a target and a duration, and their updates compute the value from the
 * time passed. Stopping one jumps to its end instead of leaving it halfway.
 */
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"

/// During a dialogue the player looks around by turning the phone; and the scripts change view and yaw over a time.
namespace ZQ::FwGame {
using engine::quat;
using engine::vec3;

// --- the phone's turns -----------------------------------------------------------------------------------------------

void CameraView::ResetBaseOrientation() {
    baseOrientationRotationFix = GetRotFix();
    baseOrientation = baseOrientationRotationFix * baseIdentity;
}
void CameraView::UpdateCalibration(bool onlyHorizontal) {
    quat attitude = engine::Input::Current().Attitude();
    if (!onlyHorizontal) return void(calibration = attitude);
    // An attitude of identity gives (0, 0, -1), which is zero once z is dropped. Such a direction
    // has no heading to turn to, hence the identity below.
    vec3 level = attitude * vec3(0, 0, -1);
    level.z = 0;
    calibration = engine::Near(level, vec3(0)) ? engine::identity
                                               : engine::FromTo(baseOrientationRotationFix * vec3(0, 1, 0), level);
}
void CameraView::UpdateCameraBaseRotation(bool onlyHorizontal) {
    if (!onlyHorizontal) return void(cameraBase = GetTransform().Rotation());
    vec3 level = GetTransform().Forward();
    level.y = 0;
    // Only the heading is kept: a forward of (0.6, -0.8, 0) is levelled to (0.6, 0, 0), a quarter
    // turn from z. Looking straight up or down leaves no heading.
    cameraBase = engine::Near(level, vec3(0)) ? engine::identity : engine::FromTo({0, 0, 1}, level);
}
void CameraView::RecalculateReferenceRotation() {
    referanceRotation = glm::inverse(baseOrientation) * glm::inverse(calibration);
}
// The order matters: the calibration uses the fix stored by the first call, and the last one
// inverts both the base orientation and the calibration.
void CameraView::AttachGyro() {
    ResetBaseOrientation();
    UpdateCalibration(true);
    UpdateCameraBaseRotation(true);
    RecalculateReferenceRotation();
}
quat CameraView::ReadGyro() const {
    // Products act from the right: the attitude is first taken relative to the reference, then
    // converted, and last turned by the camera's own heading.
    return cameraBase * (ConvertRotation(referanceRotation * engine::Input::Current().Attitude()) * GetRotFix());
}
float CameraView::ClampAngle(float degrees) {
    // `fmod` keeps the sign, so -30 stays -30 and becomes 330, while 725 becomes 5.
    float rest = std::fmod(degrees, 360.0f);
    return rest < 0 ? rest + 360 : rest;
}

void CameraView::SetCloseUpCamera(const LuaTable& orbit) {
    rotateCenter = ReadVector(orbit, "center", vec3(0), this);
    yawRestraint = ReadNumber(orbit, "yaw", 20, this);
    pitchRestraint = ReadNumber(orbit, "pitch", 20, this);
    gyroSensitive = ReadNumber(orbit, "gyroSensitive", 0.5f, this);
    isCloseUp = true;
    engine::Input::Current().gyroscopeEnabled = true;
    deltaX = deltaY = 0;
    AttachGyro();
    // Needs the reference from `AttachGyro`. The last angles come from this same reading, so the
    // first update does not jump.
    gyroRotation = ReadGyro();
    vec3 euler = engine::ToEuler(gyroRotation);
    lastPitch = ClampAngle(euler.x);
    lastYaw = ClampAngle(euler.y);
}
void CameraView::ResumeCloseUpCamera() {
    isCloseUp = false;
    engine::Input::Current().gyroscopeEnabled = false;
}

void CameraView::UpdateGyro() {
    if (!isCloseUp) return;
    // Each update covers a fifth of the gap that is left, which smooths a shaky hand but depends
    // on the frame rate.
    gyroRotation = engine::Lerp(gyroRotation, ReadGyro(), 0.2f);
    vec3 euler = engine::ToEuler(gyroRotation);
    curPitch = ClampAngle(euler.x);
    curYaw = ClampAngle(euler.y);
    auto shorter = [](float degrees) {
        return degrees > 180 ? degrees - 360 : degrees < -180 ? degrees + 360 : degrees;
    };
    // Going from 359 to 1 degrees differs by -358, which `shorter` makes 2; at a sensitivity of
    // 0.5 the rig turns by 1.
    offsetX = shorter(curPitch - std::exchange(lastPitch, curPitch)) * gyroSensitive;
    offsetY = shorter(curYaw - std::exchange(lastYaw, curYaw)) * gyroSensitive;

    // What goes beyond the window is counted, too: the camera rests at its edge until the device comes back.
    Transform& rig = GetTransform();
    deltaX += offsetX;
    if (std::abs(deltaX) <= pitchRestraint) {
        // The rig's sideways axis, kept level: (1, 0, 0) at yaw 0 and (0, 0, -1) at yaw 90.
        float yaw = glm::radians(rig.LocalEuler().y);
        rig.RotateAround(rotateCenter, {std::cos(yaw), 0, -std::sin(yaw)}, offsetX);
    }
    deltaY += offsetY;
    if (std::abs(deltaY) <= yawRestraint) rig.RotateAround(rotateCenter, {0, 1, 0}, offsetY);
    vec3 level = rig.LocalEuler();
    rig.SetLocalEuler({level.x, level.y, 0});
}

// --- changes over a time ---------------------------------------------------------------------------------------------

static float Progress(double passed, float duration) {
    // A duration of zero counts as finished at once and avoids the division.
    return duration > 0 ? std::min(float(passed / duration), 1.0f) : 1;
}

// Both kinds of change share these fields, so starting one also replaces the values of the other
// if it still runs.
void CameraView::BeginFovChange(const LuaTable& change) {
    fovStartTime = GetWorld().clock.time;
    fovDuration = ReadNumber(change, "duration", 0, this);
    targetFOV = ReadFov(change, "fov", 25);
    startFOV = targetCamera ? targetCamera->fieldOfView : targetFOV;
}
void CameraView::AdjustCameraFov(const LuaTable& change) {
    isAdjustFov = true;
    BeginFovChange(change);
}
void CameraView::PlayerGoAdjustFov(const LuaTable& change) {
    isPlayerGo = true;
    BeginFovChange(change);
}
void CameraView::StopAdjustCameraFov() {
    if (targetCamera && targetFOV > 0) targetCamera->fieldOfView = targetFOV;
    isAdjustFov = false;
}
void CameraView::UpdateAdjustFov() {
    for (bool* running : {&isAdjustFov, &isPlayerGo}) {
        if (!*running) continue;
        float progress = Progress(GetWorld().clock.time - fovStartTime, fovDuration);
        // The flag falls before the last value is set, so the final frame still lands on the
        // target. From 60 to 25, half the time gives 42.5.
        if (progress >= 1) *running = false;
        if (targetCamera) targetCamera->fieldOfView = startFOV + progress * (targetFOV - startFOV);
        SortPlatesLater(0.03f);
    }
}

void CameraView::AdjustCameraRot(const LuaTable& change) {
    isAdjustRot = true;
    rotDuration = ReadNumber(change, "duration", 0, this);
    rotDirection = ReadNumber(change, "dir", 1, this);
    deltaYaw = ReadNumber(change, "angles", 0, this);
    startYaw = yaw();
    rotStartTime = GetWorld().clock.time;
}
void CameraView::TurnYaw(float progress) {
    // Computed from the start, not added up, so no error gathers: from 350, direction -1 and 40
    // degrees, halfway is 330.
    tempYaw = startYaw + progress * rotDirection * deltaYaw;
    vec3 euler = GetTransform().Euler();
    GetTransform().SetLocalEuler({euler.x, tempYaw, euler.z});
}
void CameraView::StopAdjustCameraRot() {
    // Without a turn under way the start yaw is stale, so the jump to the end is made only during
    // one.
    if (isAdjustRot) TurnYaw(1);
    isAdjustRot = false;
}
void CameraView::UpdateAdjustRot() {
    if (!isAdjustRot) return;
    float progress = Progress(GetWorld().clock.time - rotStartTime, rotDuration);
    if (progress >= 1) isAdjustRot = false;
    TurnYaw(progress);
}
}  // namespace ZQ::FwGame
