#include "effects/controllers/lightning_lines.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "effects/controllers/flights.h"
#include "effects/parts.h"
#include "engine/base/limit.h"
#include "engine/base/random.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::ForgetSleeper;
using effects::Show;
using engine::TheRandom;
using engine::vec3;

// --- between two ends ------------------------------------------------------------------------------------------------

void ZhangXinLeiBase::OnSelfAwake() {
    _lineRender = Owner().GetComponent<engine::LineRenderer>();
    InitBoneName();
}
void ZhangXinLeiBase::ShowLine(bool shown) {
    if (_lineRender) _lineRender->SetEnabled(shown);
}
void ZhangXinLeiBase::OnSelfOnEnable() {
    ShowLine(false);
}
void ZhangXinLeiBase::EachFrame(float) {
    if (GetWorld().clock.timeScale != 0) OnSelfUpdate();  // a paused game keeps its lightning
}
bool ZhangXinLeiBase::FindEnds() {
    ForgetSleeper(start), ForgetSleeper(target);
    if (!start || !target) return false;
    startOffset = startOffsetPos + vec3(0, yOffset, 0), startPos = start->PointToWorld(startOffset);
    targetOffset = targetOffsetPos + vec3(0, yOffset, 0), targetPos = target->PointToWorld(targetOffset);
    return true;
}
void ZhangXinLeiBase::OnSelfUpdate() {
    if (!FindEnds() || !_lineRender) {
        ShowLine(false);
        return OnNullOver();
    }
    ShowLine(true);
    _linePosList.clear();
    CollectLinPos();
    SetLindRendererPos();
}
void ZhangXinLeiBase::SetLindRendererPos() {
    if (_lineRender) _lineRender->SetPoints(_linePosList);
}

void ZhangXinLei::CollectLinPos() {
    CollectPos(startPos, targetPos, displacement);
    _linePosList.push_back(targetPos);
}
void ZhangXinLei::CollectPos(vec3 a, vec3 b, float way) {
    const bool shrinks = way / 2 < way;  // neither 0 nor infinite
    if (!shrinks || way < std::max(displacement / 256, detail)) return _linePosList.push_back(a);
    vec3 middle = (a + b) * 0.5f;
    for (int axis = 0; axis < 3; ++axis) middle[axis] += (TheRandom().Float() - 0.5f) * way;
    CollectPos(a, middle, way / 2);
    CollectPos(middle, b, way / 2);
}

void DeathMermaidCtrl::CollectLinPos() {
    if (!start || !target) return;
    vec3 ahead = targetPos + target->Forward(), back = startPos - targetPos;
    if (centerOffsetPos.y == 0) centerOffsetPos.y = back.y / 2;
    engine::Limit(segmentNum, 1000, "DeathMermaidCtrl.segmentNum");
    float side = glm::cross(ahead, back).y < 0 ? -1 : 1;
    _linePosList =
        BezierUtil::GetBezierList(startPos, start->PointToWorld(centerOffsetPos * side), targetPos, segmentNum, true);
}

void ZhangXinLei_Extra::ShowParts(bool shown) {
    auto place = [&](auto& parts, vec3 position) {
        for (auto& part : parts) {
            if (!part) continue;
            part->SetLocalScale(vec3(shown ? 1 : 0));
            if (shown) part->SetPosition(position);
        }
    };
    place(startParticleObjs, startPos);
    place(targetParticlesObjs, targetPos);
}
void ZhangXinLei_Extra::OnSelfOnEnable() {
    ZhangXinLeiBase::OnSelfOnEnable();
    ShowParts(false);
}
void ZhangXinLei_Extra::OnSelfUpdate() {
    ShowParts(FindEnds());
}

// --- on their own ----------------------------------------------------------------------------------------------------

void DrawLineMgr::WhenStarted() {
    line = Owner().GetComponent<engine::LineRenderer>();
}
void DrawLineMgr::EachFrame(float) {
    if (!line || !p1 || line->PointCount() < 2) return;
    line->SetPoint(0, GetTransform().Position());
    line->SetPoint(1, p1->Position());
}

void Effect_Lightning_b::WhenStarted() {
    lineRenderer = Owner().GetComponent<engine::LineRenderer>();
    if (!lineRenderer) return;
    lineRenderer->SetEnabled(false);
    defPoss = lineRenderer->Points();
}
void Effect_Lightning_b::EachFrame(float seconds) {
    if (!lineRenderer) return;
    for (size_t i = 0; i < defPoss.size(); ++i) {
        const float part = TheRandom().Float();
        lineRenderer->SetPoint(int(i), i < offsetV.size() ? defPoss[i] + offsetV[i] * part : defPoss[i]);
    }
    if (ct > 0) {
        ct -= seconds;
    } else if (cd <= 0) {
        cd = CDTime, ct = countingTime;
        lineRenderer->SetEnabled(prob >= TheRandom().Float());
    } else {
        lineRenderer->SetEnabled(false);
        cd -= seconds;
    }
}

void Effect_Lightning_a::WhenStarted() {
    Show(lightning, false);
    if (!lightning) return;
    for (auto* line : lightning->GetComponentsBelow<Effect_Lightning_b>(true)) lightnings.push_back(line);
}
void Effect_Lightning_a::EachFrame(float seconds) {
    constexpr float kForGood = 999999;
    if (!isAct || !lightning) return;
    if (ct > 0) {
        ct -= seconds;
    } else if (cd > 0) {
        if (lightning->ActiveSelf()) {
            lightning->SetActive(false);
            for (auto& system : effects)
                if (system) system->Stop();
        }
        cd -= seconds;
    } else {
        lightning->SetActive(true);
        for (auto& system : effects)
            if (system) system->Play();
        int longest = TheRandom().Int(0, int(lightnings.size()));
        cd = CDTime;
        ct = CDTime <= 0 ? kForGood : countingTime + TheRandom().Float();
        for (size_t i = 0; i < lightnings.size(); ++i)
            if (lightnings[i]) lightnings[i]->countingTime = int(i) == longest ? ct : 0.3f * ct;
    }
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(ZhangXinLeiBase) {
    using T = ZhangXinLeiBase;
    type.Base<engine::Component>();
    type.Summary("A line between two places that move.");
    type.Fields<&T::startBoneNameType, &T::startBoneName, &T::targetBoneNameType, &T::targetBoneName,
                &T::deafultStartBoneNameType, &T::defaultStartBoneName, &T::defaultTargetBoneNameType,
                &T::defaultTargetBoneName, &T::start, &T::target, &T::yOffset, &T::startOffsetPos, &T::targetOffsetPos,
                &T::equipId>();
    type.States<&T::_lineRender, &T::_linePosList, &T::startOffset, &T::startPos, &T::targetOffset, &T::targetPos>();
    type.Methods<&T::OnSelfAwake, &T::OnSelfOnEnable, &T::OnSelfOnDisable, &T::OnSelfDestroy, &T::OnSelfUpdate,
                 &T::OnNullOver, &T::CollectLinPos, &T::SetLindRendererPos>();
    type.Statics<&T::IsWeaponBone, &T::GetDefaultBoneName>();
}
DESCRIBE(ZhangXinLei) {
    type.Base<ZhangXinLeiBase>();
    type.Fields<&ZhangXinLei::detail, &ZhangXinLei::displacement>();
}
DESCRIBE(DeathMermaidCtrl) {
    type.Base<ZhangXinLeiBase>();
    type.Fields<&DeathMermaidCtrl::centerOffsetPos, &DeathMermaidCtrl::segmentNum>();
}
DESCRIBE(ZhangXinLei_Extra) {
    type.Base<ZhangXinLeiBase>();
    type.Fields<&ZhangXinLei_Extra::startParticleObjs, &ZhangXinLei_Extra::targetParticlesObjs>();
}
DESCRIBE(DrawLineMgr) {
    type.Base<engine::Component>();
    type.Fields<&DrawLineMgr::p1>();
}
DESCRIBE(Effect_Lightning_a) {
    using T = Effect_Lightning_a;
    type.Base<engine::Component>();
    type.Fields<&T::isAct, &T::CDTime, &T::countingTime, &T::lightning, &T::effects>();
    type.States<&T::lightnings>();
}
DESCRIBE(Effect_Lightning_b) {
    using T = Effect_Lightning_b;
    type.Base<engine::Component>();
    type.Fields<&T::offsetV, &T::CDTime, &T::prob, &T::countingTime>();
}

GROWS(ZhangXinLeiBase::_linePosList);
GROWS(ZhangXinLei_Extra::startParticleObjs);
GROWS(ZhangXinLei_Extra::targetParticlesObjs);
GROWS(Effect_Lightning_b::offsetV);
GROWS(Effect_Lightning_b::defPoss);
GROWS(Effect_Lightning_a::effects);
GROWS(Effect_Lightning_a::lightnings);
