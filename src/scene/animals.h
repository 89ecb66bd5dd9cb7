#pragma once
#include <string>
#include <vector>

#include "engine/physics/rigid_body.h"
#include "engine/scene/scene_object.h"

/// Fish that swim in schools, and ships that sway. How a school behaves, the scripts say by the fish's type:
///     function zq.ClientAnimalsManager.getFishConfig(type) return { fishNum = 12, maxSpeed = 1.2, ... } end
/// Threads: main thread; fish steer in the fixed steps.
class Yu;

class YuQun : public engine::Component {
public:
    using vec3 = engine::vec3;
    int fishType = 1;
    engine::Ref<engine::SceneObject> fishPre;  // the template
    float rangeY = 2;
    engine::Ref<engine::SceneObject> Food, enemy;
    float keepFriendSpeedWeight = 0;
    std::string foodTag, enemyTag;

    // What the scripts say.
    int fishNum = 5;
    float scale = 1, range = 2;
    float escapeDis = 0, escapeWeight = 0, predationDis = 0, predationWeight = 0, keepCreaterWeight = 0;
    float findFriendDis = 0, toFriendsCenterWeight = 0, keepFriendDis = 0, keepFriendDisWeight = 0;
    float randWeight = 0, maxSpeed = 0, maxTurnSpeed = 0, maxAcceleration = 0, minCD = 0, maxCD = 0;

    std::vector<engine::Ref<Yu>> yuqun;

    /// False when the scripts know no such fish.
    bool LoadLuaConfig();
    /// One a frame.
    engine::Routine CreateFish();
    void WhenStarted() override;
    void WhenEnabled() override;

private:
    void GoOn();
    engine::Routine coming_;
    engine::Ptr<engine::RoutineRun> run_;
};

class Yu : public engine::Component {
public:
    using vec3 = engine::vec3;
    static constexpr float LIMIT_FIX_TIME = 0.3f;  // between two looks around
    engine::Ref<YuQun> yuqun;
    engine::Ref<engine::Rigidbody> rb;
    vec3 curVelocity{0};  // where it wants to go

    void Compute();
    vec3 RandomVelocity();
    std::vector<Yu*> GetFriends() const;
    vec3 PredationVelocity() const;
    vec3 EscapeVelocity() const;
    vec3 KeepFriendsVelocity(const std::vector<Yu*>& friends) const;
    vec3 KeepCreaterDisVelocity() const;
    vec3 ToCenterVelocity(const std::vector<Yu*>& friends) const;
    vec3 ClampVelocity(vec3 velocity) const;

    void WhenCreated() override;
    void EachFixedStep(float seconds) override;

private:
    float cd = 0, t = 0, curTime = 99;
    vec3 randVelocity{0};
};

class ShipAnimation : public engine::Component {
public:
    float speed = 0.5f;
    void WhenStarted() override;
};
