#pragma once
#include <vector>

#include "engine/graphics/trail_renderer.h"
#include "engine/script/callback.h"
#include "engine/tween/tween.h"

/// Effects that send their own objects along paths: an arc, a volley, a shower. They begin anew whenever they are
/// enabled.

/// Points of an arc with one control point.
class BezierUtil {
public:
    static engine::vec3 CalculateCubicBezierPoint(float t, engine::vec3 p0, engine::vec3 p1, engine::vec3 p2);
    static std::vector<engine::vec3> GetBezierList(engine::vec3 startPoint, engine::vec3 controlPoint,
                                                   engine::vec3 endPoint, int segmentNum, bool isContainStartPoint);
    static std::vector<engine::vec3> GetBezierArray(engine::vec3 startPoint, engine::vec3 controlPoint,
                                                    engine::vec3 endPoint, int segmentNum, bool isContainStartPoint) {
        return GetBezierList(startPoint, controlPoint, endPoint, segmentNum, isContainStartPoint);
    }
};

/// One object on an arc to a target; an impact shows where it lands.
class BezierPathCtrl final : public engine::Component {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    float flyTime = 2;
    Ref<engine::Transform> flyEffect;
    Ref<engine::SceneObject> bombEffect;
    float delayHideFlyEffectTime = 0.5f;
    bool isAutoFly = true;
    bool isAvgCenterPos = true;  // the arc bends over the middle of the way
    float avgHeight = 2;
    engine::vec3 centerOffsetPos{0};
    int segmentNum = 10;
    Ref<engine::Transform> target;
    engine::vec3 targetPos{0};  // without a target
    engine::vec3 startOffset{0};
    engine::Callback<void()> action;  // on arrival

    void SetFly() { Fly(); }
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void Fly();
    void Land();
    engine::Tween tween;
    float curHideTime = 0;
    bool isStartHide = false;
};

/// A heading of a volley, with its chance.
struct MultipleArrowsPathData {
    int id = 0;  // its place in the list
    float offsetAngle = 0;
    float weightRatio = 1;
    int weightMin = 0, weightMax = 0;  // its part of the range that is drawn from
    bool isValid = true;

    void SetIsValid(bool valid) { isValid = valid; }
    bool GetIsValid() const { return isValid; }
    void ReverseSetValid() { isValid = !isValid; }
    void UpdateWeightValue(int min, int max) { weightMin = min, weightMax = max; }
    bool IsCheckMacth(int number) const { return isValid && number >= weightMin && number < weightMax; }
};

/// Arrows in several directions, one after the other.
class MultipleArrowsCtrl final : public engine::Component {
public:
    bool isOpenOnce = false;     // all at once
    bool isNoUpdatePos = false;  // something else moves them
    float delayTime = 0.04f;
    float flySpeed = 15;
    int arrowCount = 6;
    bool isFixed = false;  // each has a heading of its own
    float flyCloseTime = 2;
    int randomMin = 4, randomMax = 5;  // different headings
    engine::vec3 startOffset{0};
    std::vector<MultipleArrowsPathData> pathDatas;
    std::vector<engine::Ref<engine::SceneObject>> effectObjs;

    void WhenCreated() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    struct NewPathData {
        int pathId = 0;
        float offsetAngle = 0;
        engine::Ref<engine::SceneObject> effectObj;
        bool isUpdatePos = false, isClose = false;
        std::vector<engine::Ref<engine::TrailRenderer>> trailRenderers;
        double closeTime = 0;
    };
    void DealHeadings();
    void Draw(NewPathData& arrow);
    void Launch(NewPathData& arrow);
    void Recycle(NewPathData& arrow);
    std::vector<NewPathData> newPathDatas;
    float curTime = 0;
    bool isFlyCountDown = true;
    size_t curFlyIndex = 0;
};

/// Meteors on a disc, in waves.
class YunShiYu final : public engine::Component {
public:
    engine::Ref<engine::SceneObject> obj;
    int lowCount = 5, greaterCount = 10;  // in all
    float radius = 4;
    float onceDelayTime = 0.1f;                    // between two waves
    int delayLowCount = 2, delayGreaterCount = 4;  // in one
    int hight = 5;
    float angle = 0;  // of their fall
    float speed = 0.5f;
    bool ctrlMove = false;  // it moves them; else their own clips do
    bool randomPos = true;

    void StartPlay();
    void EndPlay();
    void CreatePos();
    void WhenEnabled() override { StartPlay(); }
    void EachFrame(float seconds) override;
    void WhenDisabled() override { EndPlay(); }
    void WhenDestroyed() override;

private:
    struct Meteor {
        engine::Ref<engine::SceneObject> go;
        bool isUse = false;
    };
    engine::Routine Waves();
    void ShowNext();
    int allCount = 0, alreadyCount = 0;
    engine::Ptr<engine::RoutineRun> playCo;
    std::vector<engine::vec3> postList;
    std::vector<Meteor> datas;
};
