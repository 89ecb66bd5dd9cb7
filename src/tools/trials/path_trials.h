#pragma once
#include <vector>

#include "effects/parts.h"
#include "engine/graphics/material.h"
#include "engine/physics/physics.h"
#include "engine/tween/tween.h"
#include "tools/curves/move_paths.h"

/// Ways and effects to try out in a scene of one's own, outside the game: `scenetool run FILE` plays it.

/// Carries an object along a builder's curve, by a tween or by the times that the exported files have. The keys A and S
/// begin the two runs anew.
class TestPath final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> tweenTrans, doPathTrans;  // what A and S switch off and on again
    engine::Ref<engine::Transform> effectTra;
    engine::Ref<Curve3DMeshBuilder> curve3DMeshBuilder;
    float duration = 2;
    bool isTween = true;

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override { tween.Kill(true); }
    void EachFrame(float seconds) override;
    /// Of the point that it moves to now.
    int GetNextIndex() const;

private:
    void Face(engine::vec3 point);
    std::vector<engine::vec3> paths;
    std::vector<PathPoint<engine::vec3>> points;
    engine::Tween tween;
    double begun_ = 0;
    float curTime = 0;
    int lastIndex = -1, curPathIndex = 0;
    engine::vec3 startPos{0}, last{0};
    bool isOver = true;
};

/// A bomb that bounces over the ground and goes off after its time.
class WendiniCtrl_Test final : public engine::Component {
public:
    engine::Ref<engine::Transform> wendiniEffectTra;
    engine::Ref<engine::SceneObject> bombObj;
    float durationTime = 1;
    int ground = 10;  // the layer
    float elastic = 0.5f, startHeight = 1, g = 9.8f, a = -3, hStartSpeed = 10;
    float switchDownToUpDiss = 0.2f, switchUpToDownDiss = 0.0001f, overDownDiss = 0.1f, overUpDiss = 0;

    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void Bomb(engine::vec3 position);
    engine::vec3 GetEffectPos() const { return wendiniEffectTra->Position(); }

private:
    void Downward();
    void Upward();
    void CloseDownStartUp();
    void CloseUpStartDown();
    bool OverGround(engine::RaycastHit& hit) const;
    void PutAtHeight(float height);
    float curHTime = 0, curVTime = 0, curHSpeed = 0, curVSpeed = 0, curX = 0, curStateStartHeight = 0;
    float downToUpSpeed = 0, lastHeight = 0;
    engine::vec3 lastPos{0};
    double bombTime = 0;
    bool isDown = true, isFirstDownToUp = false, isOver = false, isBomb = false;
};

/// Shows fading copies of a weapon at its children, one after the other.
class PilihuixuanzhanCtrl_Test final : public engine::Component {
public:
    float showIntervalTime = 0.02f, fadeOutTime = 0.2f;
    engine::Color realSkillColor;

    void Open(int id, engine::SceneObject* weapon, bool isRealSkill);
    void RefreshWeaponInfo(int id, engine::SceneObject* weapon);
    void Close() { isOpen = false; }

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override { RecycleAll(); }
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    struct MatData {
        engine::Ref<engine::Material> mat;
        engine::Color originalColor, curColor;
    };
    struct WeaponInfoData {
        engine::Ref<engine::SceneObject> weaponGo;
        std::vector<MatData> matDatas;
        bool isUse = false;
        float fadeCurTime = 0;
    };
    struct PointData {
        engine::Ref<engine::SceneObject> pointGo;
        double closeTime = 0;
        int weapon = -1;  // of `weaponInfoDatas`, while it is shown
    };
    void Show(PointData& point);
    void Fade(WeaponInfoData& copy, float seconds);
    void Recycle(PointData& point);
    void RecycleAll();
    void DropCopies();
    int GetNoUseWeaponInfoData();
    std::vector<PointData> pointDatas;
    std::vector<WeaponInfoData> weaponInfoDatas;
    engine::Ref<engine::SceneObject> weaponGo;
    int weaponId = 0;
    size_t showIndex = 0;
    float curTime = 0;
    bool isRealSkill = false, isOpen = false;
};
