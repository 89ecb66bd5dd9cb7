#include "effects/controllers/ring_swarm.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <limits>

#include "core/utility/renderer_ex.h"
#include "effects/parts.h"
#include "engine/base/limit.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::TheRandom;
using engine::vec3;
using engine::vec4;

void XifengciData::Apply(const std::vector<XifengciData>& rules, engine::Transform& place) {
    float yaw = std::fmod(place.Euler().y, 360.0f);
    for (const XifengciData& rule : rules) {
        if (yaw < rule.minAngle || yaw > rule.maxAngle) continue;
        vec3 local = place.LocalPosition();
        return place.SetLocalPosition({local.x, rule.yHeight, local.z});
    }
}
/// The tip of the cone over the disc.
static vec3 Apex(float radius, float angle) {
    return {0, 0, radius / std::tan(std::clamp(angle, 0.1f, 89.9f) * engine::pi / 180)};
}
static vec3 PointOnDisc(float radius) {
    float r = TheRandom().Float(0, radius), a = TheRandom().Float(0, 2 * engine::pi);
    return {r * std::sin(a), r * std::cos(a), 0};
}

/// How many are shown when so many more come: any numbers that a script sets.
static int After(int shown, int more) {
    return int(std::clamp(int64_t(shown) + more, int64_t(0), int64_t(std::numeric_limits<int>::max())));
}

// --- one draw --------------------------------------------------------------------------------------------------------

namespace Framework {

vec4 EffectXiFengCi::LookAt(vec3 from, vec3 to, vec3 compare) {
    vec3 way = engine::Normalized(to - from), axis = engine::Normalized(glm::cross(way, compare));
    float half = std::acos(std::clamp(glm::dot(compare, way), -1.0f, 1.0f)) / 2;
    return vec4(std::cos(half), axis * std::sin(half));
}

void EffectXiFengCi::XiFengCiInspectorInfo::InitAlpha(const MatAlphaOutData& step) {
    if (!step.isUseCurAlphaAsStartAlpha) curAlpha = step.Start();
    startAlpha = curAlpha, endAlpha = step.End();
    fadeStartTime = step.fadeStartTime, fadeOutTime = step.fadeOutTime;
    curFadeStartTime = curFadeOutTime = 0;
    isAlphaOver = false;
}
void EffectXiFengCi::XiFengCiInspectorInfo::UpdateAlpha(float seconds) {
    if (fadeStartTime < 0) return;
    curFadeStartTime += seconds;
    if (curFadeStartTime < fadeStartTime) return;
    curFadeOutTime += seconds;
    isAlphaOver = fadeOutTime <= 0 || curFadeOutTime >= fadeOutTime;
    curAlpha = isAlphaOver ? endAlpha : engine::Lerp(startAlpha, endAlpha, curFadeOutTime / fadeOutTime);
}
void EffectXiFengCi::XiFengCiInspectorInfo::UpdateSimpleAlpha(float seconds) {
    if (fadeOutTime == 0 || fadeStartTime < 0) return;
    curFadeStartTime += seconds;
    if (curFadeStartTime < fadeStartTime) return;
    curFadeOutTime += seconds;
    curAlpha = curFadeOutTime >= fadeOutTime ? 0 : engine::Lerp(curAlpha, 0, curFadeOutTime / fadeOutTime);
}

void EffectXiFengCi::WhenCreated() {
    piovtPoint = Apex(radius, angle);
    if (material && !simple) {
        drawn_ = material->Copy();
    } else {
        std::string name = simple ? "SRP/Effect/XiFengCiRender" : _shaderName;
        if (ShaderEx::Find(name)) drawn_ = engine::Material::Make(name);
    }
    if (!drawn_) return engine::Warn("{}: no shader \"{}\" and no material: it stays unseen", Describe(), _shaderName);
    drawn_->instancing = true;
    drawn_->SetVector("_Size", vec4(size, 0));
    drawn_->SetFloat("_StartRotationY", startRotationY);
    if (texture) drawn_->SetTexture("_MainTex", texture.Get());
    drawn_->SetColor("_TintColor", TintColor);
    drawn_->SetFloat("_Clip", clip);
}
void EffectXiFengCi::WhenEnded() {
    engine::Destroy(drawn_.Get());
}

void EffectXiFengCi::WhenEnabled() {
    showCurFrame = curShowCount = 0;
    isFirst = true;
    engine::Limit(totalCount, 10000, "EffectXiFengCi.totalCount");
    propertyInfo.assign(size_t(std::max(totalCount, 0)), {});
    if (isOpenFadeOut) {
        MatAlphaOutData own{fadeStartTime, fadeOutTime, simple ? 1 : startAlpha, simple ? 0 : endAlpha};
        for (auto& copy : propertyInfo) copy.InitAlpha(matAlphaOutDatas.empty() || simple ? own : matAlphaOutDatas[0]);
    }
    places_.clear();
    isStart = true;
}
/// With its first frame: the effect's player has placed it by then. Later moves don't count.
void EffectXiFengCi::TakePlace() {
    if (!simple) XifengciData::Apply(xifengciDatas, GetTransform());
    places_.assign(propertyInfo.size(), GetTransform().ToWorld());
}

void EffectXiFengCi::Release() {
    if (simple) {
        if (!std::exchange(isFirst, false)) curShowCount = std::min(After(curShowCount, initPerFrame), Count());
        return;
    }
    if (!isFirst && showCurFrame < intervalFrame) return;
    isFirst = false;
    if (curShowCount >= Count()) return;
    showCurFrame = 0;
    curShowCount = After(curShowCount, initPerFrame);
}
float EffectXiFengCi::AlphaOf(XiFengCiInspectorInfo& copy, float seconds) {
    if (copy.isFinished) return simple ? 0 : defaultEndAlpha;
    if (!isOpenFadeOut) return simple ? 1 : defaultStartAlpha;
    if (simple) return copy.UpdateSimpleAlpha(seconds), copy.curAlpha;
    if (copy.isAlphaOver && copy.curMatAlphaOutIndex < matAlphaOutDatas.size() &&
        ++copy.curMatAlphaOutIndex < matAlphaOutDatas.size())
        copy.InitAlpha(matAlphaOutDatas[copy.curMatAlphaOutIndex]);
    copy.UpdateAlpha(seconds);
    return copy.curAlpha;
}
void EffectXiFengCi::EachFrame(float seconds) {
    if (!isStart) return;
    if (places_.empty()) TakePlace();
    propertyPos.clear(), propertyAngle.clear(), propertyAlpha.clear();
    Release();
    for (int i = 0; i < Count(); ++i) {
        XiFengCiInspectorInfo& copy = propertyInfo[size_t(i)];
        float alpha = simple ? 0 : i >= curShowCount ? endAlpha : defaultEndAlpha;
        if (i >= curShowCount) {
            // not yet
        } else if (!copy.isInited) {
            copy.pos = PointOnDisc(radius);
            copy.angle = LookAt(copy.pos, piovtPoint, {0, 0, 1});
            copy.isInited = true;
        } else {
            if (!copy.isFinished) {
                copy.pos = engine::MoveTowards(copy.pos, piovtPoint, speed * seconds);
                copy.isFinished = copy.pos == piovtPoint;
            }
            alpha = AlphaOf(copy, seconds);
        }
        propertyPos.push_back(vec4(copy.pos, 0));
        propertyAngle.push_back(copy.angle);
        propertyAlpha.push_back(alpha);
    }
    ++showCurFrame;
    Draw();
}
void EffectXiFengCi::Draw() {
    if (!mesh || !drawn_ || places_.empty()) return;
    engine::PropertyBlock values;
    values.values.SetVectors("_Pos", propertyPos);
    values.values.SetVectors("_Angle", propertyAngle);
    values.values.SetFloats("_EffectAlpha", propertyAlpha);
    GetWorld().Get<engine::Rendering>().DrawInstanced(*mesh, 0, drawn_.Get(), places_, &values, Owner().Layer());
}

DESCRIBE(EffectXiFengCi) {
    using T = EffectXiFengCi;
    type.Base<engine::Component>();
    type.Summary("A swarm of small meshes that flies from a disc into one point.");
    type.Fields<&T::simple, &T::radius, &T::angle, &T::speed, &T::clip, &T::mesh, &T::totalCount, &T::initPerFrame,
                &T::intervalFrame, &T::startRotationY, &T::size, &T::material, &T::texture, &T::TintColor,
                &T::defaultStartAlpha, &T::defaultEndAlpha, &T::isOpenFadeOut, &T::fadeStartTime, &T::fadeOutTime,
                &T::startAlpha, &T::endAlpha, &T::_shaderName, &T::xifengciDatas, &T::matAlphaOutDatas>();
}
}  // namespace Framework

// --- real objects ----------------------------------------------------------------------------------------------------

void EffectXifengciHelper::WhenCreated() {
    goal_ = isUseFlyTargetPos ? targetPos : Apex(radius, angle);
    targetPos = GetTransform().PointToWorld(goal_);
    totalCount = std::clamp(totalCount, 0, 1000);
    if (!effectObj) return;
    for (int i = 0; i < totalCount; ++i) {
        engine::SceneObject* copy = engine::Instantiate(*effectObj, &Owner());
        copy->name = std::to_string(i);
        effects::PutBack(engine::Ref<engine::SceneObject>(copy));
        copy->GetTransform().SetLocalScale(vec3(1));
        copy->SetActive(false);
        effectDatas.push_back({copy});
    }
}
void EffectXifengciHelper::WhenEnabled() {
    showCurFrame = curShowCount = 0;
    isFirst = true;
    for (Data& data : effectDatas) {
        data.isInited = data.isFinished = false;
        data.curTime = 0;
        effects::Show(data.go, false);
    }
}
void EffectXifengciHelper::EachFrame(float seconds) {
    if (isFirst) XifengciData::Apply(xifengciDatas, GetTransform());
    if (isFirst || showCurFrame >= intervalFrame) {
        isFirst = false;
        if (curShowCount < totalCount) showCurFrame = 0, curShowCount = After(curShowCount, initPerFrame);
    }
    auto shown = std::min(size_t(std::max(curShowCount, 0)), effectDatas.size());
    for (size_t i = 0; i < shown; ++i) {
        Data& data = effectDatas[i];
        if (data.isInited) {
            UpdatePos(data, seconds);  // and once more below: flights take half of `flyTime`, which the content expects
            continue;
        }
        data.isInited = true, data.curTime = 0;
        data.startPos = PointOnDisc(radius) + startOffset;
        effects::PutAt(data.go, data.startPos);
        effects::Show(data.go, true);
    }
    for (size_t i = 0; i < shown; ++i) UpdatePos(effectDatas[i], seconds);
    ++showCurFrame;
}
void EffectXifengciHelper::UpdatePos(Data& data, float seconds) {
    if (data.isFinished || !data.go) return;
    if (flyTime > 0) {
        data.curTime += seconds;
        auto& place = data.go->GetTransform();
        place.SetLocalPosition(engine::Lerp(data.startPos, goal_, data.curTime / flyTime));
        place.LookAt(GetTransform().PointToWorld(goal_));
    }
    if (flyTime > 0 && data.curTime < flyTime) return;
    data.isFinished = true;
    data.go->SetActive(false);
}
void EffectXifengciHelper::WhenDestroyed() {
    for (size_t i = effectDatas.size(); i-- > 0;) engine::Destroy(effectDatas[i].go.Get());
    effectDatas.clear();
}

DESCRIBE(XifengciData) {
    type.Fields<&XifengciData::minAngle, &XifengciData::maxAngle, &XifengciData::yHeight>();
}
DESCRIBE(EffectXifengciHelper) {
    using T = EffectXifengciHelper;
    type.Base<engine::Component>();
    type.Fields<&T::startOffset, &T::isUseFlyTargetPos, &T::targetPos, &T::radius, &T::angle, &T::flyTime,
                &T::totalCount, &T::initPerFrame, &T::intervalFrame, &T::effectObj, &T::xifengciDatas>();
}

GROWS(Framework::EffectXiFengCi::xifengciDatas);
GROWS(Framework::EffectXiFengCi::matAlphaOutDatas);
GROWS(Framework::EffectXiFengCi::propertyPos);
GROWS(Framework::EffectXiFengCi::propertyAngle);
GROWS(Framework::EffectXiFengCi::propertyAlpha);
GROWS(Framework::EffectXiFengCi::propertyInfo);
GROWS(Framework::EffectXiFengCi::places_);
GROWS(EffectXifengciHelper::xifengciDatas);
GROWS(EffectXifengciHelper::effectDatas);
