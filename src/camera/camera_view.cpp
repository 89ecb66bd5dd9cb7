#include "camera/camera_view.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "camera/camera_tools.h"
#include "camera/movement/player_motor_view.h"
#include "core/app_facade.h"
#include "core/utility/prefs_util.h"
#include "engine/animation/clip_player.h"
#include "engine/base/log.h"
#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/input_manager.h"
#include "ui/plates/top_logo.h"

namespace ZQ::FwGame {
using engine::vec4;
using Utility::PrefsUtil;

// --- set-up and end --------------------------------------------------------------------------------------------------

void CameraView::Init(Transform* lookAt) {
    cameraData = Owner().GetComponent<Utility::CameraData>();
    if (!cameraData) {
        engine::Error("{}: the camera's rig has no CameraData; it moves without curves", Owner().Describe());
        cameraData = Owner().AddComponent<Utility::CameraData>();
    }
    lookAtTransform = lookAt;
    cachedTransform = &GetTransform();
    targetCamera = Owner().GetComponentBelow<engine::Camera>(true);
    targetPosition = lookAt ? lookAt->Position() : cachedTransform->Position();
    currentDistance = currentSavedDistance();
    targetRotation = defaultRotation = engine::FromEuler(defaultAngle);
    cachedTransform->SetRotation(targetRotation);
    cachedTransform->SetPosition(targetPosition - cachedTransform->Forward() * currentDistance);

    shakeAni = Owner().GetComponentBelow<engine::ClipPlayer>(true);
    shakeTarget = cachedTransform->Find("ShakeTarget");
    cameraTransform = targetCamera ? &targetCamera->GetTransform() : nullptr;
    timeScaleMode = changeViewMode = false;
    ListenToInput(true);
}

void CameraView::StopCal() {
    EndTimeScale();
    if (isCloseUp) ResumeCloseUpCamera();
    if (inNearMode && nearStep != StepThree) OnLeaveCloseShot();
    isStopCal = isLockedView = true;
    if (shakeAni) shakeAni->SetEnabled(false);
}

/// Another view has the camera, or it ends: slow motion doesn't outlive the steps that would end it, and nothing makes
/// room for the player before a camera that looks at something else.
void CameraView::WhenDisabled() {
    EndTimeScale();
    if (targetCamera) targetCamera->focus = nullptr;
}
void CameraView::WhenDestroyed() {
    ListenToInput(false);
    if (isCloseUp) ResumeCloseUpCamera();
    ResetRoofIsHideValue();
}

void CameraView::ListenToInput(bool listen) {
    Mgr::InputManager* hub = FrameworkFacade::inputManager();
    if (!hub || listen == bool(dragStarts_)) return;
    if (!listen) {
        hub->eventInGameCameraDragStart.Remove(std::exchange(dragStarts_, nullptr));
        hub->eventInGameCameraDrag.Remove(drags_);
        hub->eventInGameCameraDragEnd.Remove(dragEnds_);
        return hub->eventInGameCameraZoom.Remove(zooms_);
    }
    dragStarts_ = engine::While(this, [this] { OnDragCameraStart(); });
    drags_ = engine::While(this, [this](engine::vec2 delta) { OnDragCamera(delta.x, delta.y); });
    dragEnds_ = engine::While(this, [this] { OnDragCameraEnd(); });
    zooms_ = engine::While(this, [this](float delta) { ScaleCamera(delta); });
    hub->eventInGameCameraDragStart.Add(dragStarts_);
    hub->eventInGameCameraDrag.Add(drags_);
    hub->eventInGameCameraDragEnd.Add(dragEnds_);
    hub->eventInGameCameraZoom.Add(zooms_);
}

// --- the frame -------------------------------------------------------------------------------------------------------

void CameraView::EachFrame(float seconds) {
    UseRayToDealMask(seconds);
    if (isStopCal || !cameraData) return;
    isLockedView = PrefsUtil::GetInt("cameraMode", 1) == 1;
    if (timeScaleMode) return UpdateTimeScale(seconds);
    if (changeViewMode) return UpdateViewMode();
    if (isInCloseUpDialog) {
        UpdateGyro();
        UpdateAdjustRot();
        UpdateAdjustFov();
        return UpdateShake();
    }
    Follow(seconds);
    UpdateAdjustFov();
}

void CameraView::Follow(float seconds) {
    if (!lookAtTransform) return;
    if (currentDistance < enterNearModeDist && !inNearMode && curScaleSpeed > 0 && scaleDirection < 0) {
        if (isForbidChangeMode || isForbidPhotoModel)
            currentDistance = targetDistance = enterNearModeDist;
        else
            facade()->SendMessageCommand("CHECK_ENTER_NEAR_MODE");
        curScaleSpeed = 0;
        if (changeViewMode) return;  // to the close-up's settings first, then the glide
    }
    if (SetInNearModeChanging()) return UpdateCameraInNearMode(seconds);
    UpdateTilt();
    UpdateFlyHeight();
    UpdateDistance(seconds);
    UpdateFraming();
    if (!InAutoRotate()) {
        vec3 lookAt = lookAtTransform->Position();
        if (float jump = glm::distance(targetPosition, lookAt); jump > 3 && jump < 8) SortPlatesLater(0.1f);
        targetPosition = lookAt;
        TurnTowardsTarget(seconds);
        UpdateRoll();
        vec3 euler = cachedTransform->LocalEuler();
        cachedTransform->SetLocalEuler({euler.x, euler.y, currentRotateZ});
        Place();
        if (auto* player = Player(); player && player->isFly && player->IsAutoFly() && player->positionAgent)
            player->positionAgent->GetTransform().SetLocalRotation(cachedTransform->LocalRotation());
    }
    UpdateAutoRotate(seconds);
    UpdateShake();
    UpdateBoostFov();
    StopAtWalls();
}

void CameraView::TurnTowardsTarget(float seconds) {
    quat now = cachedTransform->Rotation();
    float angle = engine::Angle(now, targetRotation);
    if (angle <= 0) return;
    float speed = cameraData->dragCameraAngle2Time.Evaluate(angle);
    cachedTransform->SetRotation(speed > 0 ? engine::Lerp(now, targetRotation, speed * seconds / angle)
                                           : targetRotation);
}

void CameraView::UpdateDistance(float seconds) {
    float left = std::abs(currentDistance - targetDistance);
    if (left > 1e-4f) {
        float speed = cameraData->scaleCameraDistance2Speed.Evaluate(left);
        currentDistance = engine::MoveTowards(currentDistance, targetDistance, std::min(left, speed * seconds));
        return;
    }
    if (curScaleSpeed <= 1e-4f) return;
    float part = cameraData->scaleSpeed2DecTime.Evaluate(curScaleSpeed);
    if (part < 1e-4f) return;
    currentDistance = targetDistance = Limit(currentDistance + part * scaleDirection * 10, minDistance, maxDistance);
    curScaleSpeed = 0;
    UpdateNearModeStep();
    ResetTopLogo();
}

void CameraView::SetLookAtHeight(float height) {
    vec3 place = lookAtTransform->LocalPosition();
    if (place.y != height) lookAtTransform->SetLocalPosition({place.x, height, place.z});
}
static engine::quat WithPitch(const engine::quat& turn, float pitch) {
    engine::vec3 euler = engine::ToEuler(turn);
    return engine::FromEuler({pitch, euler.y, euler.z});
}

void CameraView::UpdateFraming() {
    bool portrait = gameViewMode == Const::GameConst::PORTAIT;
    const Utility::CameraData& curves = *cameraData;
    float d = currentDistance;
    if (d > curveDistance) {
        SetLookAtHeight(targetY);
        if ((!inNearMode && isLockedView) || portrait) targetRotation = WithPitch(targetRotation, originEulerX);
    } else if (inNearMode || gameViewMode == Const::GameConst::LANDSCAPE_3D) {
        SetLookAtHeight(targetY * curves.threeDYCurve.Evaluate(d));
    } else if (portrait) {
        SetLookAtHeight(targetY * curves.portaitYCurve.Evaluate(d));
        targetRotation = WithPitch(targetRotation, curves.portaitEulerCurve.Evaluate(d));
    } else if (isLockedView) {
        SetLookAtHeight(targetY * curves.twoPFiveYCurve.Evaluate(d));
    }
}

void CameraView::Place() {
    vec3 f = cachedTransform->Forward();
    cachedTransform->SetPosition(targetPosition - f * currentDistance -
                                 vec3(f.x * positionOffset, positionOffsetY, f.z * positionOffset));
}

/// Only where the camera stands changes: the next frame begins from the way that it would have gone without walls.
/// Close to a wall it comes nearer than `minDistanceMoveCamera`, rather than see the world from inside the wall.
void CameraView::StopAtWalls() {
    if (isLockedView) return;
    vec3 lookAt = lookAtTransform->Position(), back = cachedTransform->Position() - lookAt;
    float distance = glm::length(back);
    if (distance < 1e-4f) return;
    back /= distance;
    engine::RaycastHit hit;
    if (!GetWorld().Get<engine::Physics>().SphereCast(lookAt, cameraRadius, back, distance, hit,
                                                      uint32_t(GetCameraColliderLayer())) ||
        !hit.collider || hit.collider->Owner().tag == "MainCamera")
        return;
    cachedTransform->SetPosition(lookAt + back * hit.distance);
}

// --- what others ask for ---------------------------------------------------------------------------------------------

void CameraView::SetCameraPosition(float x, float y, float z, float distance) {
    if (!IsFinite(x + y + z + distance)) return;
    targetRotation = engine::FromEuler({x, y, z});
    targetDistance = distance;
}
void CameraView::SetCameraPositionImmediately(float x, float y, float z, float distance) {
    if (!IsFinite(x + y + z + distance)) return;
    if (targetCamera && targetFOV > 0) targetCamera->fieldOfView = targetFOV;
    targetRotation = engine::FromEuler({x, y, z});
    targetDistance = currentDistance = distance;
    JumpToTarget();
}
void CameraView::JumpToTarget() {
    if (!cachedTransform) return;
    cachedTransform->SetRotation(targetRotation);
    if (!lookAtTransform) return;
    targetPosition = lookAtTransform->Position();
    cachedTransform->SetPosition(targetPosition - cachedTransform->Forward() * targetDistance);
}
vec4 CameraView::GetCameraTargetPosition() const {
    return vec4(engine::ToEuler(targetRotation), targetDistance);
}
engine::vec3 CameraView::GetCameraRotationAngle() const {
    return GetTransform().LocalEuler();
}
float CameraView::yaw() const {
    return GetTransform().Euler().y;
}
float CameraView::pitch() const {
    return GetTransform().Euler().x;
}
void CameraView::SetPitch(float value) {
    targetRotation = engine::FromEuler({HeldPitch(value), engine::ToEuler(targetRotation).y, 0});
    GetTransform().SetRotation(targetRotation);
}
float CameraView::HeldPitch(float pitch) const {
    return Limit(pitch >= 180 ? pitch - 360 : pitch, minPitch, maxPitch);
}
engine::vec3 CameraView::forward() const {
    vec3 f = GetTransform().Forward();
    return engine::Normalized({f.x, 0, f.z});
}
bool CameraView::IsCameraDragging() const {
    return engine::Angle(GetTransform().Rotation(), targetRotation) > 4;
}

bool CameraView::KeepsDistance() const {
    return inNearMode || isLockedView || gameViewMode == Const::GameConst::PORTAIT ||
           gameViewMode == Const::GameConst::LANDSCAPE_3D;
}
float CameraView::currentSavedDistance() {
    if (!KeepsDistance()) return defaultDistance;
    if (!_distance) _distance = PrefsUtil::GetFloat("CAMERA_DISTANCE", defaultDistance);
    return *_distance;
}
void CameraView::SetCurrentSavedDistance(float value) {
    if (!KeepsDistance()) return;
    _distance = value;
    PrefsUtil::SetFloat("CAMERA_DISTANCE", value);
}

void CameraView::ResetTopLogo() {
    Panel::TopLogoDepthSort::ReSetTopLogo();
}
void CameraView::SortPlatesLater(float seconds) {
    if (Owner().Active()) StartRoutine(Panel::TopLogoDepthSort::DelayReSetTopLogo(seconds));
}

void CameraView::StartBite(Transform* target) {
    if (!originLookAtTransform) originLookAtTransform = lookAtTransform;
    lookAtTransform = target;
}
void CameraView::StopBite() {
    if (originLookAtTransform) lookAtTransform = originLookAtTransform;
}
void CameraView::SetCameraDelay(float value) {
    delaySpeedBackup = std::exchange(delaySpeed, value);
}
void CameraView::ResetCameraDelay() {
    delaySpeed = delaySpeedBackup;
}
void CameraView::SetFreezeCamera(const LuaTable& place) {
    GetTransform().SetEuler(ReadVector(place, "angle", vec3(0), this));
    GetTransform().SetPosition(ReadVector(place, "pos", vec3(0), this));
}

void CameraView::ResetCamera(const LuaTable& how) {
    bool immediate = ReadField(how, "immediate", false, this);
    if (ReadField(how, "defaultDis", false, this)) {
        targetDistance = defaultDistance;
        if (immediate) currentDistance = defaultDistance;
        SetCurrentSavedDistance(defaultDistance);
    }
    if (!Player()) return;
    targetRotation = defaultRotation;
    if (immediate) JumpToTarget();
}

// --- slow motion that swings round a target --------------------------------------------------------------------------

void CameraView::SetTimeScale(float duration, vec4 position, float timeScale, float angle) {
    if (!(duration > 0)) duration = 0;  // ends in its first step, turned all the way
    timeScaleMode = true;
    timeScaleStartTime = GetWorld().clock.time;
    GetWorld().clock.timeScale = Limit(timeScale, slowestTime, 100);
    timeScaleDutation = duration;
    timeScaleModeTargetMonsterPosition = vec3(position);
    timeScaleStartY = engine::ToEuler(targetRotation).y;
    timeScaleAngle = angle;
    if (auto* player = Player()) player->LockMove(true);
}
void CameraView::SetTimeScale(const LuaTable& how) {
    SetTimeScale(ReadNumber(how, "duration", 0.5f, this), vec4(ReadVector(how, "position", vec3(0), this), 0),
                 ReadNumber(how, "timeScale", 0.1f, this), ReadNumber(how, "angle", 10, this));
}
void CameraView::UpdateTimeScale(float seconds) {
    double passed = GetWorld().clock.time - timeScaleStartTime;
    float part = timeScaleDutation > 0 ? float(passed / timeScaleDutation) : 1;
    vec3 euler = engine::ToEuler(targetRotation);
    targetRotation = engine::FromEuler({euler.x, timeScaleStartY - part * timeScaleAngle, euler.z});
    cachedTransform->SetRotation(targetRotation);
    targetPosition = engine::Lerp(targetPosition, timeScaleModeTargetMonsterPosition, delaySpeed * 15 * seconds);
    cachedTransform->SetPosition(targetPosition - cachedTransform->Forward() * currentDistance);
    if (passed >= timeScaleDutation) EndTimeScale();
}
void CameraView::EndTimeScale() {
    if (!std::exchange(timeScaleMode, false)) return;
    GetWorld().clock.timeScale = 1;
    if (auto* player = Player()) player->LockMove(false);
}

// --- messages --------------------------------------------------------------------------------------------------------

static CameraView::Transform* TransformOf(const engine::Value& body) {
    if (auto* object = body.As<engine::SceneObject>()) return &object->GetTransform();
    return body.As<engine::Transform>();
}
void CameraView::OnBiteStart(Core::IMessage& message) {
    StartBite(TransformOf(message.body()));
}
void CameraView::OnDelay(Core::IMessage& message) {
    SetCameraDelay(float(message.body().Number()));
}
void CameraView::OnFreeze() {
    if (!lookAtTransform) return;  // frozen already: it still knows whom it followed
    originLookAtTransform = lookAtTransform;
    lookAtTransform = nullptr;
}
void CameraView::OnLookAt(Core::IMessage& message) {
    originLookAtTransform = lookAtTransform;
    if (Transform* target = TransformOf(message.body())) lookAtTransform = target;
}
void CameraView::OnFlyRotate(Core::IMessage& message) {
    if (auto* pan = std::get_if<engine::vec2>(&message.body().any)) return UpdateRotateInFly(pan->x, pan->y);
    const LuaTable table = message.body().Table();
    if (!table) return UpdateRotateInFly(0, 0);
    auto part = [&](const char* name, int64_t place) {  // {x = 20, y = 0} or {20, 0}
        return ReadNumber(table, name, table.Get(place, 0.0f), this);
    };
    UpdateRotateInFly(part("x", 1), part("y", 2));
}

const Core::MessageTable& CameraView::Handlers() const {
    using Self = CameraView;
    constexpr void (Self::*setTimeScale)(const LuaTable&) = &Self::SetTimeScale;
    static const Core::MessageTable table{
        {"CAMERA_SHAKE", &Self::OnShake},
        {"CAMERA_SHAKE_STOP", &Self::OnShakeStop},
        {"CAMERA_SET_POSTION", &Self::WithTable<&Self::OnSetPosition>},
        {"TIME_SCALE_MODE", &Self::WithTable<setTimeScale>},
        {"MAIN_PLAYER_DEAD", &Self::Ignore},
        {"MAIN_PLAYER_BORN", &Self::Ignore},
        {"CHANGE_VIEW_MODE", &Self::WithTable<&Self::SetCameraParameter>},
        {"CAMERA_AUTO_ROTATE", &Self::WithTable<&Self::SetCameraAutoRatate>},
        {"CAMERA_AUTO_ROTATE_STOP", &Self::StopCameraAutoRatate},
        {"CAMERA_NAVI_ROTATE", &Self::OnNaviStart},
        {"CAMERA_NAVI_ROTATE_STOP", &Self::OnNaviStop},
        {"CAMERA_BITE_START", &Self::OnBiteStart},
        {"CAMERA_BITE_END", &Self::StopBite},
        {"CAMERA_DELAY", &Self::OnDelay},
        {"CAMERA_DELAY_RESET", &Self::ResetCameraDelay},
        {"TOGGLE_BACKBROUND", &Self::Ignore},
        {"APPLICATION_QUIT", &Self::Ignore},
        {"RESET_CAMERA", &Self::WithTable<&Self::ResetCamera>},
        {"DISABLE_MAIN_CAMERA", &Self::OnDisableCamera},
        {"CAMERA_UNFREEZE", &Self::StopBite},
        {"CAMERA_FREEZE", &Self::OnFreeze},
        {"CAMERA_SET_FREEZE", &Self::WithTable<&Self::SetFreezeCamera>},
        {"ENTER_CLOSE_UP_DIALOG", &Self::OnEnterDialog},
        {"EXIT_CLOSE_UP_DIALOG", &Self::OnExitDialog},
        {"SET_CLOSE_UP_DIALOG_CAMERA", &Self::WithTable<&Self::SetCloseUpCamera>},
        {"RESUME_CLOSE_UP_DIALOG_CAMERA", &Self::ResumeCloseUpCamera},
        {"OUT_NEAR_MODE", &Self::OnOutNearMode},
        {"ON_FLY_ROTATE", &Self::OnFlyRotate},
        {"ON_FLY_START", &Self::OnFlyStart},
        {"ON_FLY_END", &Self::OnFlyEnd},
        {"ON_FLY_MODE_CHANGE", &Self::OnFlyModeChange},
        {"ON_FLY_BOOST_START", &Self::OnFlyBoostStart},
        {"ON_FLY_BOOST_END", &Self::OnFlyBoostEnd},
        {"ENTER_FLY_BOOST_MOVE", &Self::EnterFlyBoostMove},
        {"EXIT_FLY_BOOST_MOVE", &Self::ExitFlyBoostMove},
        {"ADJUST_CAMERA_FOV", &Self::WithTable<&Self::AdjustCameraFov>},
        {"STOP_ADJUST_CAMERA_FOV", &Self::StopAdjustCameraFov},
        {"ADJUST_CAMERA_ROT", &Self::WithTable<&Self::AdjustCameraRot>},
        {"STOP_ADJUST_CAMERA_ROT", &Self::StopAdjustCameraRot},
        {"CAMERA_MODE_DATA_SET", &Self::WithTable<&Self::SetCameraModeData>},
        {"CAMERA_CHANGE_MODE", &Self::OnChangeMode},
        {"cameraDistanceLock", &Self::OnDistanceLock},
        {"CAMERA_BACK_LAST_MODE", &Self::Ignore},
        {"CAMERA_FORBID_TOUCH_CHANGE_MODE", &Self::OnForbidTouchChangeMode},
        {"RESET_ROOF_ISHIDE_VALUE", &Self::ResetRoofIsHideValue},
        {"CHECK_ENTER_NEAR_MODE", &Self::EnterNearMode},
        {"CAMERA_SET_TEMP_MODE", &Self::WithTable<&Self::OnSetTempCameraMode>},
        {"CAMERA_RESET_TEMP_MODE", &Self::OnResetTempCameraMode},
        {"CAMERA_FORBID_PHOTO_MODEL", &Self::OnForbidPhotoModel},
        {"CAMERA_SET_LOOK_AT_TRANSFORM", &Self::OnLookAt},
        {"PLAYER_GO_START_STOP_TO_FOV", &Self::WithTable<&Self::PlayerGoAdjustFov>},
    };
    return table;
}
void CameraView::OnMessage(Core::IMessage& message) {
    if (message.name() == "RESET_ROOF_ISHIDE_VALUE") return ResetRoofIsHideValue();
    if (!isStopCal && cameraData) Handlers().Serve(*this, message);
}

static bool IsAtRest(CameraView& rig) {
    return rig.isStopCal;
}
DESCRIBE(CameraView) {
    using Self = CameraView;
    type.Base<Core::UIPage>();
    type.After<PlayerMotorView>();
    type.Summary("The player's camera rig.");
    type.Fields<&Self::gameViewMode, &Self::targetDistance, &Self::defaultAngle, &Self::defaultDistance,
                &Self::minDistance, &Self::maxDistance, &Self::minPitch, &Self::maxPitch, &Self::pitchSensitivity,
                &Self::yawSensitivity, &Self::positionOffset, &Self::positionOffsetY, &Self::minDistanceMoveCamera,
                &Self::delaySpeed, &Self::maxRotateAngle, &Self::moveSmoothTime, &Self::closeShotDistance,
                &Self::maxScaleSpeed, &Self::nearModeScaleDistance, &Self::normalModeScaleDistance, &Self::lookAtSwitch,
                &Self::disScaleTimeInCVM, &Self::posScaleTimeInCVM, &Self::rotateAngleScaleTimeInCVM,
                &Self::fovScaleTimeInCVM, &Self::dragDelayTime, &Self::accelerationSpeed, &Self::accelerationMin,
                &Self::accelerationMax, &Self::flyDelay, &Self::flyBoostDelay, &Self::flyRotateX,
                &Self::rightPopVec3>();
    type.Property<&IsAtRest>("isStopCal");
    type.States<&Self::lookAtTransform>();
    type.Methods<&Self::GetCameraTargetPosition, &Self::GetCameraColliderLayer, &Self::SetChangeModeState>();
}
}  // namespace ZQ::FwGame

using ZQ::Utility::CameraData;
DESCRIBE(CameraData) {
    using Self = CameraData;
    type.Base<engine::Component>();
    type.Summary("The curves that shape the player's camera.");
    type.Fields<&Self::shakeScaleCurve, &Self::threeDYCurve, &Self::twoPFiveYCurve, &Self::twoPFiveEulerCurve,
                &Self::portaitYCurve, &Self::portaitEulerCurve, &Self::zoomSpeedCurve, &Self::dis2TimeInCVM,
                &Self::pos2TimeInCVM, &Self::rotateAngle2TimeInCVM, &Self::fov2TimeInCVM,
                &Self::scaleCameraDistance2Speed, &Self::dragCameraAngle2Time, &Self::scaleSpeed2DecTime,
                &Self::enterBoostFOVCurve, &Self::autoRotateSpeedCurve>();
}

GROWS(ZQ::FwGame::CameraView::cameraDataList);
GROWS(ZQ::FwGame::CameraView::collideredObjects);
GROWS(ZQ::FwGame::CameraView::roofs_);
