#include "effects/controllers/flights.h"

#include <algorithm>

#include "effects/parts.h"
#include "engine/base/limit.h"
#include "engine/base/random.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"

using effects::Now;
using effects::OneOf;
using effects::PutBack;
using effects::Show;
using engine::TheRandom;
using engine::vec2;
using engine::vec3;

// --- arcs ------------------------------------------------------------------------------------------------------------

vec3 BezierUtil::CalculateCubicBezierPoint(float t, vec3 p0, vec3 p1, vec3 p2) {
    float u = 1 - t;
    return u * u * p0 + 2 * u * t * p1 + t * t * p2;
}
std::vector<vec3> BezierUtil::GetBezierList(vec3 startPoint, vec3 controlPoint, vec3 endPoint, int segmentNum,
                                            bool isContainStartPoint) {
    std::vector<vec3> points;
    engine::Limit(segmentNum, 1000, "segmentNum");
    if (isContainStartPoint) points.push_back(startPoint);
    for (int i = 1; i <= segmentNum; ++i)
        points.push_back(CalculateCubicBezierPoint(float(i) / float(segmentNum), startPoint, controlPoint, endPoint));
    return points;
}

void BezierPathCtrl::WhenEnabled() {
    if (isAutoFly) Fly();
}
void BezierPathCtrl::Fly() {
    // A flight under way ends where the ball is, without an impact. Who waits for it hears so and may begin another one;
    // one that hasn't moved yet tells nothing.
    const bool flies = tween && !tween.IsComplete() && tween.Elapsed() > 0;
    tween.Kill(false);
    if (flies) action();
    tween.Kill(false);
    if (!flyEffect) return;
    isStartHide = false, curHideTime = 0;
    Show(bombEffect, false);
    vec3 from = startOffset == vec3(0) ? flyEffect->Position() : flyEffect->PointToWorld(startOffset);
    vec3 to = target ? target->Position() : targetPos;
    vec3 center =
        isAvgCenterPos ? (from + to) * 0.5f + vec3(0, avgHeight, 0) : flyEffect->PointToWorld(centerOffsetPos);
    Show(flyEffect, true);
    auto path = BezierUtil::GetBezierArray(from, center, to, segmentNum, true);
    if (path.empty()) return;
    auto place = flyEffect;
    tween = GetWorld().Get<engine::WorldTweens>().Path(
        [place] { return place->Position(); }, [place](const vec3& at) { place->SetPosition(at); }, path, flyTime);
    tween.SetAlive([place] { return bool(place); })
        .SetEase(engine::Ease::Linear)
        .OnComplete([me = Ref<BezierPathCtrl>(this)] {
            if (me) me->Land();
        });
}
void BezierPathCtrl::Land() {
    if (bombEffect && flyEffect) bombEffect->GetTransform().SetPosition(flyEffect->Position());
    Show(bombEffect, true);
    isStartHide = true;
    action();
}
void BezierPathCtrl::EachFrame(float seconds) {
    if (!isStartHide) return;
    curHideTime += seconds;
    if (curHideTime <= delayHideFlyEffectTime) return;
    isStartHide = false;
    Show(flyEffect, false);
    PutBack(flyEffect);
}
void BezierPathCtrl::WhenDisabled() {
    tween.Kill(true);
    PutBack(flyEffect);
    target = nullptr;
    PutBack(bombEffect);
}

// --- volleys ---------------------------------------------------------------------------------------------------------

void MultipleArrowsCtrl::WhenCreated() {
    for (auto& object : effectObjs) effects::PutAt(object, startOffset), Show(object, false);
    for (size_t i = 0; i < std::min(effectObjs.size(), size_t(std::max(arrowCount, 0))); ++i) {
        NewPathData arrow;
        arrow.effectObj = effectObjs[i];
        if (effectObjs[i])
            for (auto* trail : effectObjs[i]->GetComponentsBelow<engine::TrailRenderer>(true))
                arrow.trailRenderers.push_back(trail);
        newPathDatas.push_back(std::move(arrow));
    }
}
void MultipleArrowsCtrl::WhenEnabled() {
    isFlyCountDown = true, curTime = delayTime, curFlyIndex = 0;
    if (!isFixed) return DealHeadings();
    for (size_t i = 0; i < std::min(newPathDatas.size(), pathDatas.size()); ++i)
        newPathDatas[i].pathId = pathDatas[i].id, newPathDatas[i].offsetAngle = pathDatas[i].offsetAngle;
}
/// The first arrows get different headings; the others share them.
void MultipleArrowsCtrl::DealHeadings() {
    for (auto& path : pathDatas) path.SetIsValid(true);
    for (auto& arrow : newPathDatas) Recycle(arrow);
    auto different = size_t(std::max(OneOf(randomMin, randomMax), 0));
    different = std::min(different, newPathDatas.size());
    for (size_t i = 0; i < different; ++i) Draw(newPathDatas[i]);
    for (auto& path : pathDatas) path.ReverseSetValid();
    for (size_t i = different; i < newPathDatas.size(); ++i) Draw(newPathDatas[i]);
}
void MultipleArrowsCtrl::Draw(NewPathData& arrow) {
    constexpr int weightValue = 1000;
    if (pathDatas.empty()) return;
    int sum = 0;
    for (auto& path : pathDatas) {
        if (!path.isValid) continue;
        int from = sum;
        sum += int(path.weightRatio * weightValue);
        path.UpdateWeightValue(from, sum);
    }
    int drawn = sum > 0 ? TheRandom().Int(0, sum) : 0;
    auto found = std::find_if(pathDatas.begin(), pathDatas.end(), [&](auto& path) { return path.IsCheckMacth(drawn); });
    auto& path = found == pathDatas.end() ? pathDatas.front() : *found;
    arrow.pathId = path.id, arrow.offsetAngle = path.offsetAngle;
    path.SetIsValid(false);
}
void MultipleArrowsCtrl::Launch(NewPathData& arrow) {
    if (!arrow.effectObj) return;
    arrow.isUpdatePos = !isNoUpdatePos;
    auto& place = arrow.effectObj->GetTransform();
    place.SetLocalPosition(startOffset);
    place.SetLocalEuler({0, arrow.offsetAngle, 0});
    arrow.effectObj->SetActive(true);
    arrow.closeTime = Now(*this) + double(flyCloseTime);
    arrow.isClose = false;
}
void MultipleArrowsCtrl::Recycle(NewPathData& arrow) {
    arrow.closeTime = 0, arrow.isClose = arrow.isUpdatePos = false;
    arrow.pathId = 0, arrow.offsetAngle = 0;
    Show(arrow.effectObj, false);
    effects::PutAt(arrow.effectObj, startOffset);
    for (auto& trail : arrow.trailRenderers)
        if (trail) trail->Clear();
}
void MultipleArrowsCtrl::EachFrame(float seconds) {
    if (isFlyCountDown) {
        curTime += seconds;
        if (curTime >= delayTime) {
            curTime = 0;
            do {
                if (curFlyIndex < newPathDatas.size()) Launch(newPathDatas[curFlyIndex++]);
                isFlyCountDown = curFlyIndex < newPathDatas.size();
            } while (isOpenOnce && isFlyCountDown);
        }
    }
    for (auto& arrow : newPathDatas) {
        if (!arrow.isUpdatePos || arrow.isClose || !arrow.effectObj) continue;
        arrow.effectObj->GetTransform().Translate({0, 0, flySpeed * seconds});
        if (Now(*this) < arrow.closeTime) continue;
        arrow.isClose = true;
        Show(arrow.effectObj, false);
    }
}
void MultipleArrowsCtrl::WhenDisabled() {
    for (auto& arrow : newPathDatas) Recycle(arrow);
}

// --- showers ---------------------------------------------------------------------------------------------------------

void YunShiYu::StartPlay() {
    for (auto& meteor : datas) meteor.isUse = false, Show(meteor.go, false);
    engine::Limit(greaterCount, 1000, "YunShiYu.greaterCount");
    if (postList.size() != size_t(std::max(greaterCount, 0)))
        postList.assign(size_t(std::max(greaterCount, 0)), vec3(0));
    if (randomPos) CreatePos();
    allCount = std::min(OneOf(lowCount, greaterCount), int(postList.size()));
    alreadyCount = 0;
    EndPlay();
    if (Owner().Active()) playCo = StartRoutine(Waves());
}
void YunShiYu::EndPlay() {
    if (playCo) playCo->Stop();
    playCo = nullptr;
}
void YunShiYu::CreatePos() {
    if (!ctrlMove) hight = 0;
    for (vec3& place : postList) {
        vec2 p = TheRandom().InCircle() * radius;
        place = {p.x, float(hight), p.y};
    }
}
engine::Routine YunShiYu::Waves() {
    while (alreadyCount < allCount) {
        int count = std::max(OneOf(delayLowCount, delayGreaterCount), 1);
        for (int i = std::min(count, allCount - alreadyCount); i > 0; --i) ShowNext();
        if (alreadyCount < allCount) co_await engine::Seconds(onceDelayTime);
    }
}
void YunShiYu::ShowNext() {
    vec3 place = postList[size_t(alreadyCount++)];
    auto free = std::find_if(datas.begin(), datas.end(), [](const Meteor& m) { return !m.isUse && m.go; });
    if (free == datas.end()) {
        if (!obj) return;
        engine::SceneObject* copy = engine::Instantiate(*obj, &Owner());
        copy->SetActive(false);
        datas.push_back({copy});
        free = datas.end() - 1;
    }
    free->isUse = true;
    free->go->GetTransform().SetLocal(place, engine::FromEuler({0, 0, -angle}), vec3(1));
    free->go->SetActive(true);
}
void YunShiYu::EachFrame(float seconds) {
    if (!ctrlMove) return;
    for (auto& meteor : datas) {
        if (!meteor.isUse || !meteor.go) continue;
        auto& place = meteor.go->GetTransform();
        place.Translate({0, -speed * seconds, 0});
        if (place.Position().y > 0) continue;
        meteor.isUse = false;
        Show(meteor.go, false);
    }
}
void YunShiYu::WhenDestroyed() {
    for (auto& meteor : datas) engine::Destroy(meteor.go.Get());
    datas.clear();
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(BezierPathCtrl) {
    using T = BezierPathCtrl;
    type.Base<engine::Component>();
    type.Fields<&T::flyTime, &T::flyEffect, &T::bombEffect, &T::delayHideFlyEffectTime, &T::isAutoFly,
                &T::isAvgCenterPos, &T::avgHeight, &T::centerOffsetPos, &T::segmentNum, &T::target, &T::targetPos,
                &T::startOffset>();
    type.States<&T::action>();
    type.Methods<&T::SetFly>();
    type.Method<&T::WhenEnabled>("OnEnable");
}
DESCRIBE(MultipleArrowsPathData) {
    using T = MultipleArrowsPathData;
    type.Fields<&T::id, &T::offsetAngle, &T::weightRatio>();
}
DESCRIBE(MultipleArrowsCtrl) {
    using T = MultipleArrowsCtrl;
    type.Base<engine::Component>();
    type.Fields<&T::isOpenOnce, &T::isNoUpdatePos, &T::delayTime, &T::flySpeed, &T::arrowCount, &T::isFixed,
                &T::flyCloseTime, &T::randomMin, &T::randomMax, &T::startOffset, &T::pathDatas, &T::effectObjs>();
}
DESCRIBE(YunShiYu) {
    using T = YunShiYu;
    type.Base<engine::Component>();
    type.Fields<&T::obj, &T::lowCount, &T::greaterCount, &T::radius, &T::onceDelayTime, &T::delayLowCount,
                &T::delayGreaterCount, &T::hight, &T::angle, &T::speed, &T::ctrlMove, &T::randomPos>();
    type.Methods<&T::StartPlay, &T::EndPlay, &T::CreatePos>();
}

GROWS(MultipleArrowsCtrl::pathDatas);
GROWS(MultipleArrowsCtrl::effectObjs);
GROWS(MultipleArrowsCtrl::newPathDatas);
GROWS(YunShiYu::postList);
GROWS(YunShiYu::datas);
