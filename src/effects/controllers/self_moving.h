#pragma once
#include <vector>

#include "effects/controllers/bone_names.h"
#include "engine/animation/clip_player.h"
#include "engine/base/maths.h"
#include "engine/scene/transform.h"
#include "engine/script/callback.h"

/// Effects that fly to a target by themselves: the flying part is swapped for an impact on arrival, or goes when its
/// time is up; then the scripts hear that it is over. Subclasses bring their own motion. In a template:
///     {"type": "WendiniCtrl", "effectTra": "Ball", "bombObj": "Hit", "durationTime": 2}
/// The effect view sets the target (description key "EffectSelfMoveBaseTarget") and the ground's heights.
class EffectSelfMoveBase : public engine::Component, public EffectBoneNames {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using vec3 = engine::vec3;

    Ref<engine::Transform> effectTra;
    Ref<engine::SceneObject> bombObj;
    float durationTime = 1;
    float bombDurationTime = 0.3f;  // from the end of the flight until it is over
    float bombDis = 1.5f;           // near enough to the target
    bool isAutoBomb = false;        // the impact comes at the end of the time, too
    bool isAutoCloseEff = true;
    Ref<engine::Transform> target;
    bool isNeedTargetBomb = true;
    bool isOpenSetStartOffset = false;
    vec3 startOffset{0};
    engine::Callback<float(float x, float y, float z)> getMapHeightFunc;
    int type = 0;
    bool isOpenFindBone = false;            // flies to a bone of the target
    engine::Callback<void()> overCallback;  // each frame, once it is over
    bool isUseHalfBombDis = true;           // the impact comes half-way between the two
    bool isStartCalcBomb = true;            // whether it may hit the target by now

    void Bomb(vec3 position);
    vec3 GetEffectPos() const;

    virtual void OnAwake() {}
    virtual void OnSelfEnable();
    virtual void OnSelfUpdate();
    virtual void OnSelfDisable() { target = nullptr; }
    virtual void OnSelfDestroy() {}

    void WhenCreated() final;
    void WhenEnabled() final { OnSelfEnable(); }
    void EachFrame(float seconds) final;
    void WhenDisabled() final { OnSelfDisable(); }
    void WhenDestroyed() final { OnSelfDestroy(); }

protected:
    /// Counts on after the end of the time and says that it is over.
    void CountToOver();
    /// A point of the target's own space, in the world.
    static vec3 AimAt(engine::Transform& target, vec3 offset) { return target.PointToWorld(offset); }
    double bombTime = 0;  // when the flight's time is up
    bool isBomb = false, isShowOver = false;
    float curBombTime = 0, delta = 0;
};

/// A handful of copies that rise one after the other and then home in on the target.
class DubuyaoCtrl final : public EffectSelfMoveBase {
public:
    float createInterval = 0;
    bool isHaveFlyToUp = true;
    bool isflyToUpUseTime = true;
    float flyToUpTime = 0.6f, flyToUpSpeed = 10;
    bool isflyToTargetTime = true;
    float flyToTargetTime = 0.6f, flyToTargetSpeed = 15;
    bool isNeedLookTarget = true;
    vec3 targetOffset{0};
    bool isRandomCreate = true;
    float radius = 3;
    int effectMinCount = 5, effectMaxCount = 10;
    float upFlyHeightMin = 0, upFlyHeightMax = 3, upHeightMax = 4;

    void OnAwake() override;
    void OnSelfEnable() override;
    void OnSelfUpdate() override;
    void OnSelfDisable() override;
    void OnSelfDestroy() override;

private:
    struct EffectData {
        Ref<engine::Transform> effectTra;
        Ref<engine::SceneObject> bombObj;
        bool isUse = false, isFlyToUp = false, isNeedTargetBomb = true, isNeedLookAtTarget = true;
        bool isBomb = false, isOver = false;
        float flyToUpTime = 0, flyToTargetTime = 0, bombDis = 0, curTime = 0;
        vec3 flyToUpPos{0}, targetOffset{0}, startFlyPos{0};
        Ref<engine::Transform> target;
        void Start();
        void Rise(float seconds);
        void Home(float seconds);
        void Bomb(vec3 position);
        void Recycle();
    };
    EffectData Copy();
    void Launch();
    std::vector<EffectData> effectDatas;  // all copies that were ever made; the first `useCount_` are in this play
    size_t useCount_ = 0, showIndex = 0;
    float curCreateTime = 0;
    bool isFirst = true;
};

/// The template's own clip leaps; then the effect dashes to the target.
class AKaMoSi final : public EffectSelfMoveBase {
public:
    float startCtrlTime = 0.4f;  // length of the leap
    float flyToTargetTime = 0.2f;
    vec3 targetOffset{0};
    Ref<engine::ClipPlayer> animation;

    void OnAwake() override;
    void OnSelfEnable() override;
    void OnSelfUpdate() override;
    void OnSelfDisable() override;

private:
    void End(bool withImpact);
    float curTime = 0;
    bool needCloseAnim = false, isFly = false;
    vec3 startPos{0};
};

/// Bounces along the ground, ever slower.
class WendiniCtrl final : public EffectSelfMoveBase {
public:
    int ground = 10;
    float elastic = 0.5f, startHeight = 1, g = 9.8f;
    float a = -3, hStartSpeed = 10;  // along the way
    float switchDownToUpDiss = 0.2f, switchUpToDownDiss = 0.0001f;
    float overDownDiss = 0.1f, overUpDiss = 0;
    // The state of the motion, which scripts may read and write.
    float curHTime = 0, curVTime = 0, curHSpeed = 0, curVSpeed = 0, curX = 0, curY = 0, curStateStartHeight = 0;
    vec3 curPos{0};
    bool isDown = true;
    float downToUpSpeed = 0;

    void OnAwake() override { type = 1; }
    void OnSelfEnable() override;
    void OnSelfUpdate() override;

private:
    void Fall();
    void Rise();
    void Bounce();
    /// The effect's height over the ground, below 0 when it is in it; asks for the ground at its place.
    float OverGround();
    bool isFirstDownToUp = false, isOver = false;
    float lastHeight = 0;
    vec3 lastPos{0}, curMapPos{0};
};

/// Begins at an offset; the template's own clip moves it.
class Shenglinggong final : public EffectSelfMoveBase {
public:
    std::vector<Ref<engine::Transform>> objs;  // put back when it ends
    void OnAwake() override { type = 2; }
    void OnSelfEnable() override;
    void OnSelfDisable() override;
};

/// Shows its parts where the template had them, whenever it is enabled.
class AKaMoSi_Ctrl final : public engine::Component {
public:
    std::vector<engine::Ref<engine::SceneObject>> objs;
    void WhenEnabled() override;
};
