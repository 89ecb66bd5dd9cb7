/*
 * Computes a player's flight each frame and reports its changes by messages. StepFlight runs the
 * steps in a fixed order: vertical speed, turn and forward speed, then the boost and height
 * messages, which read what the earlier steps left. Speeds are kept on the player entity, tuning
 * and the flags for sent messages on the motor. In automatic flight StickAutoFly also moves the
 * player; otherwise the position is changed by StickFly, which EachFrame calls afterwards.
 */
#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "camera/camera_view.h"
#include "camera/movement/move_util.h"
#include "camera/movement/player_motor_view.h"
#include "engine/scene/scene_object.h"
#include "entities/entity_main_player.h"

/// The player motor's flight: what the scripts tune, and the steps of the whole flight controller.
namespace ZQ::FwGame {

using Entites::ENTITY_STATE;
using Entites::EntityMainPlayer;
using Button = EntityMainPlayer::VerticalBtnState;

constexpr float standing = 0.001f;  // a speed below it is none
static bool IsZero(engine::vec3 v) {
    return engine::Near(v, engine::vec3(0));
}

// --- what the scripts and the entity say ----------------------------------------------------------------------------

void PlayerMotorView::InitFlyParams(const engine::LuaTable& table) {
    // A key absent from the table keeps the field's present value, so a script can send just what
    // it wants changed.
    for (auto [key, value] : {std::pair("flyRotateSpeedX", &flyRotateSpeedX),
                              {"flyRotateSpeedY", &flyRotateSpeedY},
                              {"flyAngularSpeed", &flyAngularSpeed},
                              {"flyRotateXMin", &flyRotateXMin},
                              {"flyRotateXMax", &flyRotateXMax},
                              {"flyRotateYMin", &flyRotateYMin},
                              {"flyRotateYMax", &flyRotateYMax},
                              {"autoFlyRotateSpeedX", &autoFlyRotateSpeedX},
                              {"autoFlyRotateSpeedY", &autoFlyRotateSpeedY},
                              {"autoFlyRotateXMin", &autoFlyRotateXMin},
                              {"autoFlyRotateXMax", &autoFlyRotateXMax},
                              {"autoFlyRotateYMin", &autoFlyRotateYMin},
                              {"autoFlyRotateYMax", &autoFlyRotateYMax},
                              {"boostStraightDegree", &boostStraightDegree},
                              {"flyForwardShift", &flyForwardShift}})
        *value = table.Get(key, *value);
    boostCameraShake = table.Get("boostCameraShake", boostCameraShake);
    boostCameraShakeStraight = table.Get("boostCameraShakeStraight", boostCameraShakeStraight);
}
void PlayerMotorView::SetFlyProperty(const engine::LuaTable& table) {
    for (auto [key, value] : {std::pair("verticalFlyMax", &verticalFlyMax),
                              {"verticalFlySpeedUp", &verticalFlySpeedUp},
                              {"verticalFlySpeedDown", &verticalFlySpeedDown},
                              {"verticalBoostMax", &verticalBoostMax},
                              {"verticalBoostSpeedUp", &verticalBoostSpeedUp},
                              {"verticalBoostSpeedDown", &verticalBoostSpeedDown},
                              {"forwardFlyMax", &forwardFlyMax},
                              {"forwardFlySpeedUp", &forwardFlySpeedUp},
                              {"forwardFlySpeedDown", &forwardFlySpeedDown},
                              {"forwardBoostMax", &forwardBoostMax},
                              {"forwardBoostSpeedUp", &forwardBoostSpeedUp},
                              {"forwardBoostSpeedDown", &forwardBoostSpeedDown}})
        *value = table.Get(key, *value);
}
static EntityMainPlayer* PlayerOf(const PlayerMotorView& motor) {
    return dynamic_cast<EntityMainPlayer*>(motor.entity.Get());
}
// Only the latest event counts: a release clears the vertical button whatever isUp says.
void PlayerMotorView::OnFlyUpDown(bool pressed, bool isUp) {
    if (EntityMainPlayer* player = PlayerOf(*this))
        player->flyVertBtnSt = !pressed ? Button::None : isUp ? Button::Up : Button::Down;
}
bool PlayerMotorView::HasRotateStartCamera() const {
    return !IsZero(rotateStartCameraForward) || !IsZero(rotateStartCameraRight);
}

// --- the controller -------------------------------------------------------------------------------------------------

void PlayerMotorView::StepFlight(float seconds) {
    EntityMainPlayer* player = PlayerOf(*this);
    // The steps below use positionAgent without a test of their own, so this guard must stay ahead
    // of them.
    if (!player || !player->isFly || !player->positionAgent) return;
    player->flyMoving = StickInputing() || player->flyVertBtnSt != Button::None;
    UpdateFlyVertSpeed(*player, seconds);
    if (player->IsAutoFly()) {
        UpdateAutoFlyRotate(*player, seconds);
        // StickAutoFly moves by the forwardFlySpeed set here, so this has to come first.
        UpdateAutoFly(*player, seconds);
        StickAutoFly(*player, seconds);
    } else {
        UpdateFlyRotate(seconds);
        UpdateFlyForwardSpeed(*player, seconds);
    }
    UpdateBoostFly(*player);
    UpdateFlyHighLayer(*player);
}

void PlayerMotorView::UpdateFlyVertSpeed(EntityMainPlayer& player, float seconds) {
    bool boost = player.isFlyBoost;
    float most = boost ? verticalBoostMax : verticalFlyMax, faster = boost ? verticalBoostSpeedUp : verticalFlySpeedUp;
    float& speed = player.verticalFlySpeed;
    if (player.flyVertBtnSt == Button::Down)
        speed = std::max(speed - faster * seconds, -most);
    else if (player.flyVertBtnSt == Button::Up)
        speed = std::min(speed + faster * seconds, most);
    else if (std::abs(speed) > standing)
        speed = engine::MoveTowards(speed, 0, (boost ? verticalBoostSpeedDown : verticalFlySpeedDown) * seconds);
}

// Direction and size are worked out apart: the push bends the velocity, then its length is set
// anew, so a sideways push at the limit turns the flight without making it faster. With a limit
// and rate of 5, 0.1 s straight ahead at speed 5 wants 5.5 and gets 5. Just after a boost at 10
// the length becomes 9.5 and sinks to 5 over later calls.
void PlayerMotorView::AddFlyForwardSpeed(EntityMainPlayer& player, vec3 direction, float seconds) {
    bool boost = player.isFlyBoost;
    float faster = boost ? forwardBoostSpeedUp : forwardFlySpeedUp, most = boost ? forwardBoostMax : forwardFlyMax;
    vec3 wanted = player.forwardFlySpeed + direction * (faster * seconds);
    float now = glm::length(player.forwardFlySpeed);
    // What is left of a boost goes by and by.
    float length = !boost && now > forwardFlyMax ? std::max(forwardFlyMax, now - forwardFlySpeedUp * seconds)
                                                 : std::min(most, glm::length(wanted));
    player.forwardFlySpeed = engine::Normalized(wanted) * length;
}
static void SlowDown(engine::vec3& speed, float by) {
    if (glm::length(speed) > standing) speed = engine::MoveTowards(speed, engine::vec3(0), by);
}
void PlayerMotorView::UpdateFlyForwardSpeed(EntityMainPlayer& player, float seconds) {
    if (StickInputing()) return AddFlyForwardSpeed(player, GetMoveForward(stickPan), seconds);
    SlowDown(player.forwardFlySpeed, (player.isFlyBoost ? forwardBoostSpeedDown : forwardFlySpeedDown) * seconds);
    engine::Transform& agent = player.positionAgent->GetTransform();
    vec3 angles = agent.Euler();
    for (float* angle : {&angles.x, &angles.z}) {
        // Folding makes the angle shrink along the shorter way to level: 350 becomes -10, then
        // -8.5 at a ratio of 0.85. Yaw is left alone.
        if (*angle > 180) *angle -= 360;
        *angle *= flyRevertRatio;
        // Shrinking by a ratio comes near zero without reaching it, so the last degree is cut off.
        if (std::abs(*angle) < 1) *angle = 0;
    }
    agent.SetEuler(angles);
}
void PlayerMotorView::UpdateAutoFly(EntityMainPlayer& player, float seconds) {
    if (player.IsAutoFlyForwad())
        AddFlyForwardSpeed(player, player.positionAgent->GetTransform().Forward(), seconds);
    else
        SlowDown(player.forwardFlySpeed, forwardFlySpeedDown * seconds);
}

/// Between a smallest and a largest size, with its own sign.
static float HeldWithSign(float value, float least, float most) {
    // Zero counts as positive and yields the least size. With 0 to 1.15, -3 becomes -1.15.
    return std::copysign(std::min(std::max(std::abs(value), least), most), value == 0 ? 1.0f : value);
}
// Scales the pan to a turn for this frame. The factor 30 * seconds is 1 for a frame of 1/30 s: a
// pan of 1 at speed 1.15 gives 1.15, and 0.575 at 1/60 s. Longer frames are held at the maximum.
void PlayerMotorView::UpdateFlyRotate(float seconds) {
    if (flyPan == vec2(0)) {
        // The zero turn goes out once; flyRotateRevert keeps further idle frames silent until a
        // new pan clears it.
        if (!std::exchange(flyRotateRevert, true)) facade()->SendMessageCommand("ON_FLY_ROTATE", vec2(0));
        return;
    }
    SetRotateStartCamera();
    flyPan = {HeldWithSign(flyPan.x * flyRotateSpeedX * 30 * seconds, flyRotateXMin, flyRotateXMax),
              HeldWithSign(flyPan.y * flyRotateSpeedY * -30 * seconds, flyRotateYMin, flyRotateYMax)};
    flyRotateRevert = false;
    facade()->SendMessageCommand("ON_FLY_ROTATE", flyPan);
}
// Scales like UpdateFlyRotate with limits of its own, but sends no closing zero and does nothing
// while the camera is dragged.
void PlayerMotorView::UpdateAutoFlyRotate(EntityMainPlayer& player, float seconds) {
    if (flyPan == vec2(0) || (player.cameraView && player.cameraView->IsCameraDragging())) return;
    SetRotateStartCamera();
    flyPan = {HeldWithSign(flyPan.x * autoFlyRotateSpeedX * 30 * seconds, autoFlyRotateXMin, autoFlyRotateXMax),
              HeldWithSign(flyPan.y * autoFlyRotateSpeedY * -30 * seconds, autoFlyRotateYMin, autoFlyRotateYMax)};
    facade()->SendMessageCommand("ON_FLY_ROTATE", flyPan);
}
// Records the camera's axes when turning begins and keeps them until ResetRotateStartCamera, since
// two zero vectors stand for "not recorded".
void PlayerMotorView::SetRotateStartCamera() {
    if (!cameraViewTrans || HasRotateStartCamera()) return;
    rotateStartCameraForward = cameraViewTrans->Forward();
    rotateStartCameraRight = cameraViewTrans->Right();
}

// Compares directions on the level plane, so the camera's pitch doesn't count. Automatic flight is
// judged by its velocity, flight by stick by where the stick points. With a camera and the default
// 30 degrees, a stick straight ahead is at 0 and passes; a pan of {1, 1} is at 45 and fails.
bool PlayerMotorView::IsBoostFlyStraight(const EntityMainPlayer& player) {
    if (!player.isFlyBoost || IsZero(player.forwardFlySpeed) || !cameraViewTrans) return false;
    auto level = [](vec3 v) { return vec3(v.x, 0, v.z); };
    vec3 way = player.IsAutoFly() ? player.forwardFlySpeed : GetMoveForward(stickPan);
    if (!player.IsAutoFly() && !StickInputing()) return false;
    return engine::Angle(level(cameraViewTrans->Forward()), level(way)) < boostStraightDegree;
}
void PlayerMotorView::UpdateBoostFly(EntityMainPlayer& player) {
    bool moves = StickInputing() || player.flyVertBtnSt != Button::None || player.IsAutoFlyForwad();
    bool boosts = player.isFlyBoost && moves;
    // Messages go out on a change only, so whether a boost is straight is settled at its start; a
    // later turn sends nothing.
    if (std::exchange(sendBoostMoveStart, boosts) == boosts) return;
    if (!boosts) return void(facade()->SendMessageCommand("EXIT_FLY_BOOST_MOVE"));
    bool straight = IsBoostFlyStraight(player);
    facade()->SendMessageCommand("ENTER_FLY_BOOST_MOVE", straight);
    facade()->SendMessageCommand("CAMERA_SHAKE", straight ? boostCameraShakeStraight : boostCameraShake);
}
void PlayerMotorView::UpdateFlyHighLayer(EntityMainPlayer& player) {
    bool high = player.positionAgent->GetTransform().Position().y > HIGH_LAYER_Y;
    // The first call reports even the low layer, so listeners learn the starting state; later
    // calls report a crossing only. A height of exactly 30 is still low.
    if (std::exchange(highLayerInited, true) && high == inHighLayer) return;
    inHighLayer = high;
    facade()->SendMessageCommand(high ? "FLY_ENTER_HIGH_LAYER" : "FLY_LEAVE_HIGH_LAYER");
}

void PlayerMotorView::StickAutoFly(EntityMainPlayer& player, float seconds) {
    if (player.flyForbidMove) return;
    float speed = glm::length(player.forwardFlySpeed);
    // The tests run from left to right: a refusing script keeps the state from changing, and a
    // speed below standing returns before the division below.
    if (!player.CallLua<bool>("canStickFly") || !player.ChangeState(ENTITY_STATE::STICK_MOVE) || speed < standing)
        return player.StopFlyMove();
    vec3 direction = player.forwardFlySpeed / speed, delta = direction * (speed * seconds);
    player.ChangeFlyAnimDir(false, false, 0);
    if (!Utility::MoveUtil::CheckCanFlyForward(&player, direction, speed * seconds, delta)) return player.StopFlyMove();
    engine::Transform& agent = player.positionAgent->GetTransform();
    vec3 next = agent.Position() + delta;
    // Only the height is cut and the level part of the move stays: under a limit of 100, a step
    // from 99.9 to 100.2 ends at 100.
    if (next.y > sceneMaxY) {
        next.y = sceneMaxY;
        WarnFlyOverMaxY(player);
    }
    agent.SetPosition(next);
}
void PlayerMotorView::WarnFlyOverMaxY(EntityMainPlayer& player) {
    auto now = float(GetWorld().clock.realTime);
    // Zero means that no warning was given yet, so the first one passes even early in the clock.
    // After one at 12.0, the next is dropped at 12.5 and passes at 13.0.
    if (now - lastOverMaxYWarnTime < 1 && lastOverMaxYWarnTime > 0) return;
    lastOverMaxYWarnTime = now;
    player.CallLua("flyOverMaxY");
}
}  // namespace ZQ::FwGame
