#pragma once
#include <array>
#include <optional>

#include "camera/camera_data.h"
#include "core/game_const.h"
#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/script/callback.h"

/// The player's camera rig: keeps the game's camera behind and above the player, turns and zooms it, frames the head,
/// stops at walls and fades roofs. The rig is the object "MainCamera" below the main player; the camera and
/// "ShakeTarget" lie below it.
///
///     rig->Init(headTarget);                                // the main player does it
///     FrameworkFacade::inputManager()->InGameCameraDrag({12, 0});   // what a thumb does
///     facade->SendMessageCommand("CAMERA_SHAKE", "hit");    // all else comes as messages
///
/// What the scripts must send first is a settings table ("CAMERA_MODE_DATA_SET"): without one distance and field of
/// view are 0. The preference "cameraMode" decides between the locked view (1, the default), which neither turns by
/// hand nor tests walls, and the free one (2). Six seconds after the player came the rig stops for good (`StopCal`): it
/// rides on the player, fades roofs, and is placed by the scripts. Angles are degrees. Each concern has a source file
/// of its own. Threads: main thread.
namespace engine {
class ClipPlayer;
}
namespace ZQ::Entites {
class EntityMainPlayer;
}
namespace ZQ::FwGame {

class CameraView : public Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using Curve = engine::Curve;
    using LuaTable = engine::LuaTable;
    using Object = engine::SceneObject;
    using Transform = engine::Transform;
    using vec3 = engine::vec3;
    using quat = engine::quat;

    // --- the rig, its frame and its messages: camera_view.cpp -------------------------------------------------------
    static inline Ref<engine::Camera> worldCamera;  // of the rig that lives
    Ref<engine::Camera> targetCamera;
    Ref<Transform> cachedTransform, cameraTransform;  // the rig's, and the camera's own
    Ref<Transform> lookAtTransform, originLookAtTransform;
    Ref<Utility::CameraData> cameraData;
    int gameViewMode = 1003;
    bool isLockedView = true, isStopCal = false;
    vec3 targetPosition{0};
    quat targetRotation = engine::identity;
    float currentDistance = 6, targetDistance = 0;
    std::optional<float> _distance;
    vec3 defaultAngle{40, 0, 0};
    quat defaultRotation = engine::identity;
    float defaultDistance = 10, minDistance = 1.6f, maxDistance = 15;
    float minPitch = -30, maxPitch = 60, pitchSensitivity = -0.18f, yawSensitivity = 0.5f;
    float positionOffset = 0, positionOffsetY = 0;
    float minDistanceMoveCamera = 0.8f, cameraRadius = 0.2f;
    float curveDistance = 0, targetY = 0, luaTargetY = 0, originEulerX = 0;
    float delaySpeed = 8, delaySpeedBackup = 8;
    bool timeScaleMode = false;
    double timeScaleStartTime = 0;  // game time, as all starts here unless they say otherwise
    float timeScaleDutation = 0, timeScaleStartY = 0, timeScaleAngle = 90;
    vec3 timeScaleModeTargetMonsterPosition{0};
    // Kept for templates and settings; nothing reads them.
    float maxRotateAngle = 720, moveSmoothTime = 0.1f, closeShotDistance = 5, maxScaleSpeed = 0;
    float nearModeScaleDistance = 10, normalModeScaleDistance = 8;
    bool lookAtSwitch = false;

    void Init(Transform* lookAt);
    void StopCal();
    /// Eases there, or jumps there.
    void SetCameraPosition(float x, float y, float z, float distance);
    void SetCameraPositionImmediately(float x, float y, float z, float distance);
    engine::vec4 GetCameraTargetPosition() const;  // angles and distance it eases to
    vec3 GetCameraRotationAngle() const;
    float yaw() const;
    float pitch() const;
    void SetPitch(float value);
    vec3 forward() const;  // level
    float currentSavedDistance();
    void SetCurrentSavedDistance(float value);
    bool IsCameraDragging() const;  // still turning
    int GetCameraColliderLayer() const {
        return Const::LayerMask(Const::LayerDefine::LAYER_WATER, Const::LayerDefine::LAYER_GROUND);
    }
    void ResetTopLogo();
    void StartBite(Transform* target);
    void StopBite();
    void SetCameraDelay(float value);
    void ResetCameraDelay();
    void SetFreezeCamera(const LuaTable& place);
    void ResetCamera(const LuaTable& how);
    void SetTimeScale(float duration, engine::vec4 position, float timeScale, float angle);
    void SetTimeScale(const LuaTable& how);

    const Core::MessageTable& Handlers() const override;
    void OnMessage(Core::IMessage& message) override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

    // --- view modes and the scripts' settings: camera_modes.cpp -----------------------------------------------------
    std::vector<LuaTable> cameraDataList;  // the first one is that of the close-up
    int currentDataIndex = 0;
    bool changeViewMode = false;
    double startTimeInCVM = 0;
    float startDisInCVM = 0, startFOV = 0;
    vec3 startPosInCVM{0};
    quat startRotationInCVM = engine::identity;
    float disScaleTimeInCVM = 1, posScaleTimeInCVM = 1, rotateAngleScaleTimeInCVM = 1, fovScaleTimeInCVM = 1;
    bool isChangedMode = false;
    float scaleDistance = 0;

    void SetCameraParameter(const LuaTable& settings);
    void SetCameraModeData(const LuaTable& modes);
    void ChangeCameraMode();
    void OnSetTempCameraMode(const LuaTable& settings);
    void OnResetTempCameraMode() { ChangeCameraMode(); }
    void SetChangeModeState(bool changed) { isChangedMode = changed, scaleDistance = 0; }

    // --- the close-up of the player's face: camera_close_up.cpp -----------------------------------------------------
    enum NearModeStep : int { ToStepOne, StepOne, OneToTwo, StepTwo, StepThree };
    bool inNearMode = false;
    NearModeStep nearStep = ToStepOne;
    float enterNearModeDist = 6;
    float nearModeDist1 = 1.5f, nearModeHeight1 = 1.7f, nearModeDist2 = 3, nearModeHeight2 = 1.46f;
    float nearModeMaxDistance = 8;
    float startDist = 0, changeTime = 0, changeTotalTime = 0.7f, outNearResetSpeed = 6;
    quat startRot = engine::identity;
    vec3 changeTargetPos{0};
    bool isForbidChangeMode = false, isForbidPhotoModel = false;
    engine::Event<> OnEnterCloseShot, OnLeaveCloseShot;

    void EnterNearMode();
    void OutNearMode();
    bool SetInNearModeChanging();
    void UpdateCameraInNearMode(float seconds);
    void UpdateNearModeStep();
    void SetChangeToDist(int step);
    void SetNearModeData();
    float GetTargetY(float distance) const;
    bool ForbidScaleInNearMode() const;

    // --- drags, pinches, tilt, turns by itself: camera_input.cpp ----------------------------------------------------
    bool cameraDragging = false;
    double lastDragStartTime = 0;  // real time
    float dragDelayTime = 0.1f;
    float curScaleSpeed = 0, scaleDirection = 0;
    bool isLockCameraMode = false;
    float accelerationSpeed = 0, accelerationMin = 0, accelerationMax = 0;
    vec3 selfPos{0}, targetPos{0};
    bool useCachePos = false, needAutoRotate = false;
    float autoRotateAngle = 30, autoRotateStartAngle = 30;
    double rotateStartTime = 0;  // real time; 0: no turn
    float rotateSpeedUpTime = 0.2f;
    bool needNaviRotate = false, naviRotateStart = false, naviRotating = false, pausedW = false;
    float naviW = 0, naviRotateStartTime = 1, naviRotateAngle = 30, naviRotateStartAngle = 30;
    double naviWTime = 0;  // real time

    void DragCamera(float dx, float dy);
    void OnDragCameraStart();
    void OnDragCamera(float dx, float dy);
    void OnDragCameraEnd();
    void ScaleCamera(float delta);  // above 0: away from the player
    void SetCameraAutoRatate(const LuaTable& target);
    void StopCameraAutoRatate() { needAutoRotate = false; }
    void OnNaviStart();
    void OnNaviPause();
    void OnNaviStop();
    void ResetMoveCameraForward();
    bool InAutoRotate() const;
    /// How far the target lies from straight above the player on the screen, and its distance there.
    std::pair<float, float> CalcAutoRotateAngle();

    // --- flight: camera_flight.cpp ----------------------------------------------------------------------------------
    float flyDelay = 7, flyBoostDelay = 7, noFlyDelay = 0;
    float flyTargetY = 0, flyTargetYRatio = 1.3f, enterFlyTargetYWait = 0.9f;
    float enterFlyTargetYLerp = 0.2f, exitFlyTargetYLerp = 0.2f;
    bool needUpdateEnterFlyTargetY = false, needUpdateExitFlyTargetY = false;
    float flyZRotate = 1, flyZStartLerp = 0.1f, flyZStopLerp = 0.1f, currentRotateZ = 0, targetRotateZ = 0;
    bool forbidDragOnFly = false;
    bool enterFOVLerp = false, exitFOVLerp = false;
    double enterFOVTime = 0;  // real time
    float enterFOVVal = 0, lerpFOVRatio = 1, backedFOV = 0, revertBoostFOVSpeed = 0.16f, flyRotateX = 1;

    void OnFlyStart();
    void OnFlyEnd();
    void OnFlyModeChange();
    void OnFlyBoostStart() { delaySpeed = flyBoostDelay; }
    void OnFlyBoostEnd() { delaySpeed = flyDelay; }
    void EnterFlyBoostMove();
    void ExitFlyBoostMove() { enterFOVLerp = false, exitFOVLerp = true; }
    void UpdateRotateInFly(float dx, float dy);
    void SetAutoFlyCameraRotation();
    void SetCameraRotation(float, float) {}

    // --- dialogue: the phone looks around; timed changes by scripts: camera_dialog.cpp ------------------------------
    bool isInCloseUpDialog = false, isCloseUp = false;
    vec3 rotateCenter{0};
    float pitchRestraint = 20, yawRestraint = 20, gyroSensitive = 0.5f;
    float deltaX = 0, deltaY = 0, offsetX = 0, offsetY = 0;
    float curPitch = 0, curYaw = 0, lastPitch = 0, lastYaw = 0;
    quat baseIdentity = engine::FromEuler({90, 0, 0}), baseOrientationRotationFix = engine::identity;
    quat baseOrientation = engine::FromEuler({90, 0, 0}), calibration = engine::identity;
    quat cameraBase = engine::identity, referanceRotation = engine::identity, gyroRotation = engine::identity;
    bool isAdjustFov = false, isPlayerGo = false, isAdjustRot = false;
    double fovStartTime = 0, rotStartTime = 0;
    float fovDuration = 0, targetFOV = 0, rotDuration = 0, startYaw = 0, deltaYaw = 0, tempYaw = 0, rotDirection = 1;

    void SetCloseUpCamera(const LuaTable& orbit);
    void ResumeCloseUpCamera();
    void AttachGyro();
    void ResetBaseOrientation();
    void UpdateCalibration(bool onlyHorizontal);
    void UpdateCameraBaseRotation(bool onlyHorizontal);
    void RecalculateReferenceRotation();
    static quat ConvertRotation(const quat& device) { return {-device.w, device.x, device.y, -device.z}; }
    static quat GetRotFix() { return engine::identity; }
    static float ClampAngle(float degrees);
    void AdjustCameraFov(const LuaTable& change);
    void PlayerGoAdjustFov(const LuaTable& change);
    void StopAdjustCameraFov();
    void AdjustCameraRot(const LuaTable& change);
    void StopAdjustCameraRot();

    // --- roofs between camera and player: camera_occluders.cpp ------------------------------------------------------
    std::vector<Ref<Object>> collideredObjects;       // hit in this frame
    bool roofIsHide = false, lastRoofIsHide = false;  // the scripts know the second one

    void UseRayToDealMask(float seconds);
    void ResetRoofIsHideValue();

    // --- shakes: camera_shake.cpp -----------------------------------------------------------------------------------
    Ref<engine::ClipPlayer> shakeAni;
    Ref<Transform> shakeTarget, playerBody;
    bool forbidShake = false;
    vec3 rightPopVec3{0};
    float playerEuler = 0;

    void UpdateShake();
    void setOffset(float x, float y, float z);
    void StopShake();
    void ResumeShake() { forbidShake = false; }
    /// For who has borrowed the camera: its clips play on the rig, though it rests. Then they end, and the camera hangs
    /// in the rig as before.
    engine::ClipPlayer& LendClips();
    void TakeClipsBack();
    void SetPlayerBody();
    void SetPlayerEuler();

private:
    /// A row of the message table for an operation that takes the body's table.
    template <auto serve>
    void WithTable(Core::IMessage& message) {
        (this->*serve)(message.body().Table());
    }
    void Ignore() {}
    void OnBiteStart(Core::IMessage& message);
    void OnDelay(Core::IMessage& message);
    void OnDisableCamera() { Owner().SetActive(false); }
    void OnFreeze();
    void OnLookAt(Core::IMessage& message);
    void OnEnterDialog() { isInCloseUpDialog = true; }
    void OnExitDialog() { isInCloseUpDialog = false; }
    void OnFlyRotate(Core::IMessage& message);
    void OnSetPosition(const LuaTable& place);
    void OnChangeMode(Core::IMessage& message);
    void OnDistanceLock(Core::IMessage& message);
    void OnOutNearMode();
    void OnForbidTouchChangeMode(Core::IMessage& message);
    void OnForbidPhotoModel(Core::IMessage& message);
    void OnShake(Core::IMessage& message);
    void OnShakeStop(Core::IMessage& message);

    // The steps of a frame
    void Follow(float seconds);
    void UpdateTilt();
    void UpdateGyroFly(vec3 tilt);
    void UpdateFlyHeight();
    void UpdateDistance(float seconds);
    void UpdateFraming();
    void TurnTowardsTarget(float seconds);
    void UpdateRoll();
    void Place();
    void UpdateAutoRotate(float seconds);
    void UpdateBoostFov();
    void StopAtWalls();
    void UpdateTimeScale(float seconds);
    void UpdateViewMode();
    void UpdateGyro();
    void UpdateAdjustRot();
    void UpdateAdjustFov();

    void ListenToInput(bool listen);
    void SetLookAtHeight(float height);
    void JumpToTarget();
    float HeldPitch(float pitch) const;  // within the limits, -180 to 180
    bool KeepsDistance() const;
    void SortPlatesLater(float seconds);
    void EndTimeScale();
    float ReadFov(const LuaTable& table, const char* key, float fallback) const;
    void TurnToTarget(float seconds);
    void TurnBehindWalker(float seconds);
    void TurnAlong(vec3 way, float angle, float seconds);
    engine::Routine RiseInFlight();
    quat ReadGyro() const;
    void BeginFovChange(const LuaTable& change);
    void TurnYaw(float progress);
    void HideRoof(Object* object);
    void FadeRoofs(float seconds);

    engine::Callback<void()> dragStarts_, dragEnds_;  // as the input hub knows them
    engine::Callback<void(engine::vec2)> drags_;
    engine::Callback<void(float)> zooms_;
    bool flying_ = false;
    struct Roof {
        Ref<Object> object;
        float alpha = 1;
        bool hidden = false;
        bool Show(float part);
    };
    std::vector<Roof> roofs_;  // that aren't whole
};
}  // namespace ZQ::FwGame
