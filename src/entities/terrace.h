#pragma once
#include "entities/entity.h"

/// Platforms that tilt, as the scripts or the phone's tilt want it, with what stands on them.
namespace ZQ::Entites {

/// Turns towards its incline, and tells the scripts while it does.
class EntityTerrace : public Entity {
public:
    float inclineX = 0, inclineY = 0;         // degrees
    Ref<SceneObject> SyncBall;                // follows what the scripts sync
    bool isBoss = false, canIncline = false;  // both: the phone drives it
    float inclineSpeed = 3, angleFactor = 40, tiltLimit = 20, syncBallSpeed = 10;

    void OnCreateEntity(const LuaTable& table) override;
    void EachFrame(float seconds) override;
    vec3 GetCurrentIncline() const;
    vec3 GetCurrentBallPosition() const;
    void SyncBallPosition(float x, float y, float z, float rx, float ry, float rz, float rw);
    void DisableTempGround();

private:
    vec3 syncBallTarget{0};
    engine::quat syncBallRotation{0, 0, 0, 0};
};

class EntityTerraceItem : public Entity {
public:
    void InitPosition();
};
}  // namespace ZQ::Entites

namespace ZQ::FwGame {
/// A box that breaks: the scripts and its clips drive its animator.
class TerraceBoxView : public Core::UIPage {
public:
    engine::Callback<void()> onBoxBroken;

    void WhenStarted() override;
    void SetBroken(bool broken);
    void SetFallRock();
    void OnFallRecoverEnd();
    void ForceRecover();
    void OnBoxBroken() { onBoxBroken(); }

private:
    engine::Ref<engine::Animator> ani;
};
}  // namespace ZQ::FwGame
