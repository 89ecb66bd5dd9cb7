/*
 * Drives the near mode as steps kept in `nearStep`. `SetChangeToDist` works out where a glide
 * ends, `UpdateCameraInNearMode` carries it out frame by frame, and `SetInNearModeChanging` turns
 * zoom input into the next step. The steps share `curScaleSpeed` and `scaleDirection` with the
 * zoom, where a positive direction leads away from the player. Leaving hands the camera back by
 * setting a zoom towards the default distance.
 */
#include "camera/camera_tools.h"
#include "camera/camera_view.h"

/// Zooming in on the player goes on to the face: the camera glides in front of it and looks back.
namespace ZQ::FwGame {
using engine::vec3;

void CameraView::EnterNearMode() {
    needAutoRotate = needNaviRotate = naviRotateStart = pausedW = false;
    naviWTime = 0;
    SetNearModeData();
    facade()->SendMessageCommand("ENTER_NERA_PREVIOUS_TWO");
    inNearMode = true;
    nearStep = ToStepOne;
    // Set after the settings are applied, so this limit holds whatever they brought.
    maxDistance = nearModeMaxDistance;
    SetChangeToDist(ToStepOne);
}
void CameraView::SetNearModeData() {
    if (!cameraDataList.empty()) SetCameraParameter(LuaTable(cameraDataList[0]));
}

void CameraView::SetChangeToDist(int step) {
    auto* player = Player();
    if (!player || !player->positionAgent) return;
    Transform& agent = player->positionAgent->GetTransform();
    // A `changeTime` of zero also tells `UpdateCameraInNearMode` to take its start values afresh.
    curScaleSpeed = changeTime = 0;
    startDist = currentDistance;
    startRot = GetTransform().Rotation();
    bool first = step == ToStepOne;
    float distance = first ? nearModeDist1 : nearModeDist2, height = first ? nearModeHeight1 : nearModeHeight2;
    // For an agent at the origin facing +z, a distance of 2 and a height of 1.5 give (0, 1.5, 2),
    // from where the camera looks back at the player.
    changeTargetPos = agent.Position() + agent.Forward() * distance + vec3(0, height, 0);
    vec3 lookAt = lookAtTransform ? lookAtTransform->Position() : agent.Position();
    lookAt.y = GetTargetY(distance);
    vec3 euler = engine::ToEuler(engine::LookRotation(lookAt - changeTargetPos));
    targetRotation = engine::FromEuler({euler.x, euler.y, 0});
}
float CameraView::GetTargetY(float distance) const {
    auto* player = Player();
    float feet = player && player->positionAgent ? player->positionAgent->GetTransform().Position().y : 0;
    // With feet at 10, `targetY` 1.5 and a curve value of 0.8 the camera looks at height 11.2.
    return feet + targetY * cameraData->threeDYCurve.Evaluate(distance);
}

// True while a glide runs or when one has just been asked for; false leaves the zoom to go on as
// usual.
bool CameraView::SetInNearModeChanging() {
    if (!inNearMode) return false;
    bool out = curScaleSpeed > 0 && scaleDirection > 0, in = curScaleSpeed > 0 && scaleDirection < 0;
    auto go = [this](NearModeStep step) {
        nearStep = step;
        SetChangeToDist(step);
        return true;
    };
    switch (nearStep) {
        case ToStepOne:
        case OneToTwo:
            return true;
        case StepOne:
            return out && go(StepTwo);
        case StepTwo:
            if (!in) return false;
            // A slow zoom inwards is swallowed here; from a speed of 10 on it brings the camera
            // back to the face.
            if (curScaleSpeed < 10) return curScaleSpeed = 0, false;
            return go(ToStepOne);
        case StepThree:
            if (!in || currentDistance >= nearModeDist2) return false;
            go(ToStepOne);
            facade()->SendMessageCommand("ENTER_NERA_PREVIOUS_TWO");
            return true;
    }
    return false;
}

void CameraView::UpdateCameraInNearMode(float seconds) {
    if (changeTime == 0) {  // the settings' own change may have moved it since the glide was asked for
        startDist = currentDistance;
        startRot = cachedTransform->Rotation();
    }
    changeTime += seconds;
    if (nearStep != ToStepOne) return;
    float part = changeTotalTime > 0 ? changeTime / changeTotalTime : 1;
    vec3 euler = engine::ToEuler(engine::Lerp(startRot, targetRotation, part));
    currentDistance = engine::Lerp(startDist, nearModeDist1, part);
    // Blending two rotations can tilt the view, so roll is dropped. The rotation must be set
    // before `Forward` is read below, as the camera is placed backwards along it from the point it
    // looks at.
    cachedTransform->SetEuler({euler.x, euler.y, 0});
    vec3 lookAt = lookAtTransform->Position();
    lookAt.y = GetTargetY(currentDistance);
    lookAtTransform->SetPosition(lookAt);
    cachedTransform->SetPosition(lookAt - cachedTransform->Forward() * currentDistance);
    StopAtWalls();
    if (changeTime <= changeTotalTime) return;
    // The targets take over the place reached, so nothing is left to catch up with when the glide
    // ends.
    targetPosition = lookAtTransform->Position();
    nearStep = StepOne;
    targetDistance = currentDistance;
    OnEnterCloseShot();
}

void CameraView::UpdateNearModeStep() {
    if (!inNearMode || nearStep != StepTwo || scaleDirection <= 0) return;
    nearStep = StepThree;
    OnLeaveCloseShot();
    facade()->SendMessageCommand("OUT_NEAR_PREVIOUS_TWO");
}

void CameraView::OutNearMode() {
    inNearMode = false;
    OnLeaveCloseShot();
    if (Player()) targetRotation = defaultRotation;
    // At distance 2 with a default of 8 and a reset speed of 3, the camera zooms outwards at 18.
    scaleDirection = currentDistance < defaultDistance ? 1.0f : -1.0f;
    curScaleSpeed = std::abs(currentDistance - defaultDistance) * outNearResetSpeed;
    facade()->SendMessageCommand("CAMERA_BACK_LAST_MODE", currentDataIndex);
}
void CameraView::OnOutNearMode() {
    OutNearMode();
    // A negative index becomes a huge one in the cast, so this one test covers both ends of the
    // list.
    if (size_t(currentDataIndex) < cameraDataList.size()) curScaleSpeed = 0;  // the settings bring it to its distance
    ChangeCameraMode();
}

// No zoom may disturb a glide, and at StepOne the camera is already as near as it goes, so only
// outwards is open.
bool CameraView::ForbidScaleInNearMode() const {
    return inNearMode && (nearStep == ToStepOne || nearStep == OneToTwo || (nearStep == StepOne && scaleDirection < 0));
}
void CameraView::OnForbidTouchChangeMode(Core::IMessage& message) {
    bool forbid = message.body().Bool();
    if (forbid == isForbidChangeMode) return;
    if (inNearMode) facade()->SendMessageCommand("OUT_NEAR_MODE");
    isForbidChangeMode = forbid;
}
void CameraView::OnForbidPhotoModel(Core::IMessage& message) {
    isForbidPhotoModel = message.body().Bool();
}
}  // namespace ZQ::FwGame
