#pragma once
#include <vector>

#include "effects/controllers/bone_names.h"
#include "effects/controllers/weapon_trail.h"
#include "engine/script/callback.h"
#include "engine/tween/tween.h"

/// Pieces of effects on ways that were recorded before: dragons, souls; and the fall of a monster. They begin anew
/// whenever they are enabled.

struct HeiLongBoPathData {
    int index = 0;
    std::vector<engine::vec3> paths;  // in the space of the piece's parent
};

/// Follows a recorded way once.
class RecordedPathFollower : public engine::Component {
protected:
    /// False without a way.
    bool Follow(const HeiLongBoPathData* data, float seconds);
    void StopFollowing();
    virtual void OnWaypoint() {}

private:
    void Turn();
    HeiLongBoPathData curData;
    size_t curPathIndex = 0;
    engine::Tween tween;
};

class HeiLongBo final : public RecordedPathFollower {
public:
    std::vector<HeiLongBoPathData> datas;
    float time = 1.2f;
    bool isRandom = true;
    int index = 0;

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override { StopFollowing(); }

private:
    void OnWaypoint() override;
    engine::Ref<engine::Component> meshRenderer;  // hidden until the first waypoint
};

/// Shows pieces one after the other, some of them as heads.
class HeiLongBoCtrl final : public engine::Component {
public:
    float delayInterval = 0.02f;
    int showCount = 0;                                                             // heads
    std::vector<engine::Ref<engine::SceneObject>> longtouGoList, noLongTouGoList;  // slot by slot, with and without

    void WhenEnabled() override;
    void EachFrame(float seconds) override;

private:
    std::vector<engine::Ref<engine::SceneObject>> showGoList;
    float curTime = 0;
    size_t showIndex = 0;
    bool isFirst = true;
};

class Youhun final : public RecordedPathFollower {
public:
    float time = 0.8f;
    bool isOpenUpdateHeight = false, isBackFly = false;
    HeiLongBoPathData data, backData, haveHeightData, backHaveHeightData;
    void WhenEnabled() override;
    void WhenDisabled() override { StopFollowing(); }
};

/// Sends a soul to its target, where it goes on along its own way.
class YouhunCtrl final : public engine::Component {
public:
    using Type = ZhangXinLeiBoneNameType;
    Type startBoneNameType = Type::None;
    std::string startBoneName;
    Type targetBoneNameType = Type::None;
    std::string targetBoneName;
    float flyTargetTime = 0.3f;
    engine::Ref<engine::SceneObject> youhunObj;
    engine::vec3 startOffset{0}, targetOffset{0};
    engine::Ref<engine::Transform> target;
    bool isOpen = false;

    void WhenCreated() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void Arrive();
    engine::Tween tween;
    engine::Ref<Youhun> youhun;
    std::vector<engine::Ref<XWeaponTrail>> xWeaponTrails;
    bool isFlyOver = false, isFlying = false;
    float curTime = 0;
};

/// Releases three souls in turn.
class Youhun_FlyCtrl final : public engine::Component {
public:
    float flyInterval = 0.1f;
    std::vector<engine::Ref<engine::SceneObject>> youhunObjs;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;

private:
    float curTime = 0;
    size_t curFlyIndex = 0;
};

/// Throws a dying monster off the platform of its map, and lets it fall. Places are those of that map.
class VornkeepMonsterDieCtrl final : public engine::Component {
public:
    bool isRight = false;
    float rightMark = 14.5f, rightStartFlyY = 16, leftStartFlyY = 13;
    float horizFlyTime = 0.2f, vertFlyTime = 1, actionTime = 0;
    float rightX = 17, leftX = 12, flyHeight = 15;
    engine::Callback<void()> action;

    void SetFlyInfo();
    /// Back to where `SetFlyInfo` found it, once.
    void Reset();
    void EachFrame(float seconds) override;
    void WhenDisabled() override { isOk = false; }

private:
    float flyX = 0, curFlyX = 0, flyY = 0, curFlyY = 0, rotY = 0, curRotY = 0, curRotX = 0;
    engine::vec3 startPos{0}, startRot{0};
    bool isOk = false, isOver = false, isAction = false, isStartFlyY = false, knowsStart_ = false;
    float curHorizFlyTime = 0, curVertFlyTime = 0, curActionTime = 0;
};
