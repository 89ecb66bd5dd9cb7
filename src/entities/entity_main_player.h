#pragma once
#include "entities/entity_player.h"

/// The local player: camera, stick and taps, triggers that it walks into, music, full-screen effects.
///
/// `EntityMainPlayer::p` is the current one, or reads as missing. A new one replaces it, and destroys it after its own
/// creation. Messages: MAIN_PLAYER_CREATE (the position agent) and MAIN_PLAYER_DESTROY.
/// Its template has the children "MainCamera" and, first, the agent "PlayerBody" with "HP_camera_target" below it.
namespace engine {
class Camera;
struct Ray;
class Texture;
}  // namespace engine
namespace ZQ::Entites {

class EntityMainPlayer final : public EntityPlayer {
public:
    static constexpr const char* CAMERA_TARGET_NAME = "HP_camera_target";
    static constexpr const char* MAIN_CAMERA = "MainCamera";
    enum class VerticalBtnState : int { Down = -1, None = 0, Up = 1 };
    enum class FlyMode : int { Normal = 0, Gyro = 1, Forward = 2 };

    static inline Ref<EntityMainPlayer> p;

    Ref<FwGame::CameraView> cameraView;
    Ref<FwGame::ScreenEffectView> screenEffectView;
    Ref<FwGame::CameraEffectView> cameraEffectView;
    Ref<engine::Transform> cameraTarget;  // what the camera looks at
    Ref<engine::Camera> uiCamera;
    Ref<SceneObject> limitRecta, limitRectb, limitRectc;  // where taps don't reach the ground
    bool forbidCameraAutoRotate = false, flyMoving = false, inCameraCloseShot = false;
    // How the device's tilt steers in FlyMode::Gyro.
    float gyroMinX = 0.17f, gyroUpMaxY = -0.85f, gyroDownMinY = -0.5f, gyroDownMaxY = -0.1f, gyroX = 3, gyroY = 2;
    VerticalBtnState flyVertBtnSt = VerticalBtnState::None;
    FlyMode flyMode = FlyMode::Normal;
    bool autoForword = false;

    bool isMainPlayer() const override { return true; }
    FwGame::PlayerMotorView* playerMotorView() const;
    FwGame::PlayerAudioView* playerAudioView() const;
    FwGame::LookAtView* lookAtView() const;

    void OnCreateEntity(const LuaTable& table) override;
    void OnDestroyEntity() override;
    void WhenDestroyed() override;
    void WhenDisabled() override;
    void CreateEffectView() override;
    void CreateAudioView() override;
    FwGame::TriggerView* CreateTriggerObj(SceneObject* parent, int triggerType) override;
    void OnPlayerSkeletonLoaded() override;
    void LosePart(const engine::Transform& part) override;
    void StartMoveAnim() override;
    void OnJumpEnd() override;
    void OnLeaveSpace();
    void CheckInitState();

    // --- camera ---
    void SetCameraConfig();
    /// Angles x, y, z and distance w; what the table leaves out stays.
    void SetCameraPosition(const LuaTable& place, bool immediately);
    vec3 GetCameraRatationAngle() const;
    void SetMainPlayerRightPosVec3(vec3 offset);
    void SetMainPlayerRightPosVec3(float x, float y, float z) { SetMainPlayerRightPosVec3({x, y, z}); }
    void SetCameraCullingMask(bool nothing);
    /// Shows a boss's death: the interface goes, time almost stands, the world darkens; all comes back, whatever ends
    /// meanwhile.
    void SetCameraShow(Entity* monster, const LuaTable& show);
    void SetLookAtCamera(bool on, float angle, float range);
    void SetLookAtTarget(engine::Transform* target, float angle, float range);
    LuaTable GetCameraPluginData() const { return CallLua<LuaTable>("getCameraPlugin"); }
    void SetCameraPluginData(const LuaTable& data);
    void ColorBlendTo(engine::Texture* lut, float seconds);
    void ResetColorGrading();
    void SetSpecialCameraData(const LuaTable& data);
    void ResetSpecialCameraData();
    void SetCameraEffectViewQuality(int quality);
    void PlayTransparent(bool on);

    // --- motor ---
    void SetSpeedOffset(vec2 offset);
    void ResetMotorMove();
    void StopNavi();
    void SetRotateBeforeRoll();
    float GetFaceTo() const;
    void SetFaceTo(float yaw);
    void DeltaFaceTo(float delta);

    // --- what the scripts know of it ---
    void DevTeleport(int space, float x, float y, float z) { CallLua("devTeleport", space, vec3(x, y, z)); }
    void DevTeleport(float x, float y, float z) { DevTeleport(0, x, y, z); }
    int playerSchool() const { return CallLua<int>("getPlayerSchool"); }
    int SkillId(int slot) const { return CallLua<int>("getSkillId", slot); }
    std::string SkillIcon(int skill) const { return CallLua<std::string>("getSkillIcon", skill); }
    std::string SkillName(int skill) const { return CallLua<std::string>("getSkillName", skill); }
    std::string SkillDescribe(int skill) const { return CallLua<std::string>("getSkillDescribe", skill); }
    /// The game time from which on it can be used again.
    double SkillNt(int skill) const { return CallLua<double>("getSkillNt", skill); }
    bool SkillEnable(int skill) const { return CallLua<bool>("getSkillEnable", skill); }
    template <class T>
    T GetSkillData(int skill, const std::string& key, const T& fallback) const {
        return CallLua<T>("getSkillData", skill, key, fallback);
    }
    template <class T>
    T GetQteSkillData(int skill, const std::string& key, const T& fallback) const {
        return CallLua<T>("getQteSkillData", skill, key, fallback);
    }

    // --- music and full-screen effects ---
    void PlayBGM(const std::string& music, const LuaTable& parameters);
    bool StopBGM();
    void KillBGM();
    bool IsBGMPlaying() const;
    void OnBGMStopped() { CallLua("onBGMusicStopped"); }
    void SetAudioBoundHeight(int id, float height);
    void PlayScreenEffect(const std::string& key, const LuaTable& effect);
    void StopScreenEffect(const std::string& key);
    void KillScreenEffect(const std::string& key);

    // --- taps on the world, at a point of the screen ---
    void OnClickGameWorld(vec2 at);
    bool canClick(vec3 point);

    // --- flight ---
    void ChangeFlyState(bool fly) override;
    void SetFlyMode(FlyMode mode);
    void SetAutoForward(bool on) { autoForword = on; }
    bool IsAutoFly() const { return flyMode == FlyMode::Gyro || flyMode == FlyMode::Forward; }
    bool IsAutoFlyForwad() const { return IsAutoFly() && autoForword; }
    bool IsInGyroFly() const { return isFly && flyMode == FlyMode::Gyro; }
    bool IsInForwardFly() const { return flyMode == FlyMode::Forward; }
    bool HasRotateStartCamera() const;
    void OnFlyUpDown(bool pressed, bool up);
    void InitFlyParams(const LuaTable& parameters);
    void InitFlyMaxY(float height);
    void SetFlyProperty(const LuaTable& properties);
    void SetFlySound(const std::string& sound, const std::string& boostSound);

private:
    struct CameraShow;  // a boss's death on show, and what it has to put back
    void FindCameraTarget();
    void OnCameraViewCreated(FwGame::CameraView* view);
    void ChangeCameraPos();
    void ReleaseCamera();
    void ListenToInput(bool listen);
    void OnCloseShot(bool inside);
    void PickEntities(const engine::Ray& ray, float nearest);
    void WalkTo(vec3 point, vec3 direction);
    void SwitchSpringBone(bool on);
    engine::Routine ShowBossDeadCamera(LuaTable show);
    void EndCameraShow();
    engine::Callback<void(vec2)> stickMoves_, worldTaps_, flyDrags_;  // as the input hub knows them
    engine::Callback<void()> enterCloseShot_, leaveCloseShot_;
    std::shared_ptr<CameraShow> cameraShow_;
};
}  // namespace ZQ::Entites
