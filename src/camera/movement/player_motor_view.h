#pragma once
#include "camera/movement/motor_view.h"
#include "engine/physics/character_controller.h"

/// The main player's motor: stick, taps and flight on top of the navigation. Each frame the stick goes first, then the
/// navigation, then a turn. The entity's scripts decide whether a move is allowed.
/// Example: motor->HandleStickMove({0, 1});       // until the stick is released: {0, 0}
namespace ZQ::Entites {
class EntityMainPlayer;
}

namespace ZQ::FwGame {

class CameraView;

class PlayerMotorView : public MotorView {
public:
    using vec2 = engine::vec2;

    // --- stick and taps ---
    /// The rig whose view the stick follows; none: the character's own.
    void SetCameraView(CameraView* view);
    void HandleStickMove(vec2 pan);
    bool StickInputing() override { return stickPan != vec2(0); }
    void ResetStickPan() { stickPan = vec2(0); }
    void SetRotate() override;
    void HandleClickMove(vec3 target);
    void StopNavi();
    void onNaviStopped() override;
    /// A push from outside: the stick's step runs even while the stick is free.
    void SetSpeedOffset(vec2 offset) { _speedOffset = offset; }
    vec3 GetMoveForward(vec2 pan);
    void LerpRotation(vec3 direction);

    // --- flight ---
    static constexpr int HIGH_LAYER_Y = 30;  // above it the player flies in the high layer
    void InitFlyParams(const engine::LuaTable& table);
    void SetFlyProperty(const engine::LuaTable& table);
    void InitFlyMaxY(float maxY) { sceneMaxY = maxY; }
    void OnFlyUpDown(bool pressed, bool isUp);
    void HandleFlyRotate(vec2 pan) { flyPan = pan; }
    bool HasRotateStartCamera() const;
    void ResetRotateStartCamera() { rotateStartCameraForward = rotateStartCameraRight = vec3(0); }
    vec3 GetFlyForward(vec2 pan) { return GetMoveForward(pan); }

    /// Runs the whole flight (speeds, turns, boost, height limit) each frame instead of the plain step of the stick.
    bool flightController = false;

    bool releaseStick = false;
    vec2 stickPan{0}, _speedOffset{0}, flyPan{0};
    // The scripts' tuning.
    float flyRotateSpeedX = 1.15f, flyRotateSpeedY = 0.95f, flyAngularSpeed = 800;
    float flyRotateXMin = 0, flyRotateXMax = 1.15f, flyRotateYMin = 0, flyRotateYMax = 0.95f;
    float autoFlyRotateSpeedX = 6, autoFlyRotateSpeedY = 5;
    float autoFlyRotateXMin = 0, autoFlyRotateXMax = 6, autoFlyRotateYMin = 0, autoFlyRotateYMax = 5;
    float verticalFlyMax = 5, verticalFlySpeedUp = 5, verticalFlySpeedDown = 5;
    float verticalBoostMax = 10, verticalBoostSpeedUp = 10, verticalBoostSpeedDown = 10;
    float forwardFlyMax = 5, forwardFlySpeedUp = 5, forwardFlySpeedDown = 5;
    float forwardBoostMax = 10, forwardBoostSpeedUp = 10, forwardBoostSpeedDown = 10;
    float boostStraightDegree = 30;
    std::string boostCameraShake = "boostFly_camera", boostCameraShakeStraight = "boostFly_camera_straight";
    float flyForwardShift = 12, flyRevertRatio = 0.85f;
    bool sendBoostMoveStart = false, flyRotateRevert = false, inHighLayer = false, highLayerInited = false;
    vec3 rotateStartCameraForward{0}, rotateStartCameraRight{0};
    float sceneMaxY = 100, lastOverMaxYWarnTime = 0;

    void WhenCreated() override;
    void WhenDestroyed() override;
    void EachFrame(float seconds) override;

private:
    void StickMove(float seconds);
    void StickFly(float seconds);
    bool StickSteps(vec3 direction, float seconds);
    bool StickStep(vec3 direction, float seconds);

    using Player = Entites::EntityMainPlayer;
    void StepFlight(float seconds);
    void UpdateFlyVertSpeed(Player& player, float seconds);
    void AddFlyForwardSpeed(Player& player, vec3 direction, float seconds);
    void UpdateFlyForwardSpeed(Player& player, float seconds);
    void UpdateAutoFly(Player& player, float seconds);
    void UpdateFlyRotate(float seconds);
    void UpdateAutoFlyRotate(Player& player, float seconds);
    void SetRotateStartCamera();
    bool IsBoostFlyStraight(const Player& player);
    void UpdateBoostFly(Player& player);
    void UpdateFlyHighLayer(Player& player);
    void StickAutoFly(Player& player, float seconds);
    void WarnFlyOverMaxY(Player& player);

    engine::Ref<engine::Transform> cameraViewTrans;
    engine::Ref<engine::CharacterController> cc;
};
}  // namespace ZQ::FwGame
