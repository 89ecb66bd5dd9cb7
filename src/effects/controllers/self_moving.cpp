#include "effects/controllers/self_moving.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "effects/parts.h"
#include "engine/base/limit.h"
#include "engine/base/random.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::ForgetSleeper;
using effects::Now;
using effects::OneOf;
using effects::PutBack;
using effects::Show;
using engine::TheRandom;
using engine::vec2;

// --- bones -----------------------------------------------------------------------------------------------------------

std::string EffectBoneNames::GetBoneNameByType(Type type) {
    switch (type) {
        case Type::HP_hand_right_item1:
            return "HP_hand_right_item1";
        case Type::HP_hand_left_item1:
            return "HP_hand_left_item1";
        case Type::Hp_monster_hand_left_item1:
            return "Hp_monster_hand_left_item1";
        case Type::Hp_monster_hand_right_item1:
            return "Hp_monster_hand_right_item1";
        case Type::Hp_Effect_Hang_Top:
            return "Hp_Effect_Hang_Top";
        case Type::Hp_Effect_Hang_Center:
            return "Hp_Effect_Hang_Center";
        case Type::Hp_Effect_Hang_Bottom:
            return "Hp_Effect_Hang_Bottom";
        default:
            return GetDefaultBoneName();
    }
}
bool EffectBoneNames::IsWeaponBone(const std::string& name) {
    return name == "Hp_Effect_Hang_Top" || name == "Hp_Effect_Hang_Center" || name == "Hp_Effect_Hang_Bottom";
}
void EffectBoneNames::InitBoneName() {
    auto fill = [](std::string& name, Type type) {
        if (name.empty()) name = GetBoneNameByType(type);
    };
    fill(startBoneName, startBoneNameType);
    fill(targetBoneName, targetBoneNameType);
    fill(defaultStartBoneName, deafultStartBoneNameType);
    fill(defaultTargetBoneName, defaultTargetBoneNameType);
}

// --- what all of them do ---------------------------------------------------------------------------------------------

void EffectSelfMoveBase::WhenCreated() {
    isUseHalfBombDis = isStartCalcBomb = true;
    if (isOpenFindBone) InitBoneName();
    OnAwake();
}
void EffectSelfMoveBase::EachFrame(float seconds) {
    delta = seconds;
    ForgetSleeper(target);
    if (effectTra) OnSelfUpdate();
}
EffectSelfMoveBase::vec3 EffectSelfMoveBase::GetEffectPos() const {
    return effectTra ? effectTra->Position() : vec3(0);
}
void EffectSelfMoveBase::Bomb(vec3 position) {
    if (std::exchange(isBomb, true)) return;
    Show(effectTra, false);
    if (!bombObj) return;
    bombObj->GetTransform().SetPosition(position);
    bombObj->SetActive(true);
}
void EffectSelfMoveBase::OnSelfEnable() {
    isBomb = isShowOver = false;
    curBombTime = 0;
    bombTime = Now(*this) + double(durationTime);
    Show(bombObj, false);
    Show(effectTra, true);
}
void EffectSelfMoveBase::CountToOver() {
    curBombTime += delta;
    if (curBombTime >= bombDurationTime) overCallback();
}
void EffectSelfMoveBase::OnSelfUpdate() {
    if (isStartCalcBomb && isNeedTargetBomb && !isBomb && target) {
        vec3 here = GetEffectPos(), there = target->Position();
        if (glm::distance(here, there) <= bombDis) Bomb(isUseHalfBombDis ? (here + there) * 0.5f : here);
    }
    if (Now(*this) < bombTime) return;
    CountToOver();
    if (!isBomb) {
        if (isAutoBomb) Bomb(GetEffectPos());
        if (isAutoCloseEff) Show(effectTra, false);
    }
    isShowOver = true;
}

// --- copies that home in ---------------------------------------------------------------------------------------------

void DubuyaoCtrl::OnAwake() {
    isUseHalfBombDis = false;
    type = 4;
}
DubuyaoCtrl::EffectData DubuyaoCtrl::Copy() {
    auto copyOf = [&](engine::SceneObject* original) -> engine::SceneObject* {
        if (!original) return nullptr;
        engine::SceneObject* copy = engine::Instantiate(*original, &Owner());
        effects::ResetLocal(copy->GetTransform());
        copy->SetActive(false);
        return copy;
    };
    EffectData data;
    engine::SceneObject* flying = copyOf(effectTra ? &effectTra->Owner() : nullptr);
    data.effectTra = flying ? &flying->GetTransform() : nullptr;
    data.bombObj = copyOf(bombObj.Get());
    data.isNeedTargetBomb = isNeedTargetBomb, data.isNeedLookAtTarget = isNeedLookTarget;
    data.flyToUpTime = flyToUpTime, data.flyToTargetTime = flyToTargetTime;
    data.bombDis = bombDis, data.targetOffset = targetOffset;
    return data;
}
void DubuyaoCtrl::OnSelfEnable() {
    isStartCalcBomb = true;
    Show(effectTra, false);
    isShowOver = false;
    curBombTime = 0;
    bombTime = Now(*this) + double(durationTime);
    Show(bombObj, false);
    for (EffectData& data : effectDatas) data.Recycle();
    engine::Limit(effectMinCount, 1000, "DubuyaoCtrl.effectMinCount");
    engine::Limit(effectMaxCount, 1000, "DubuyaoCtrl.effectMaxCount");
    useCount_ = size_t(std::max(OneOf(effectMinCount, effectMaxCount), 0));
    while (effectDatas.size() < useCount_) effectDatas.push_back(Copy());
    showIndex = 0, curCreateTime = 0, isFirst = true;
}
void DubuyaoCtrl::Launch() {
    curCreateTime += delta;
    if ((!isFirst && curCreateTime < createInterval) || showIndex >= useCount_) return;
    isFirst = false;
    EffectData& data = effectDatas[showIndex++];
    curCreateTime = 0;
    if (!data.effectTra) return;
    float rise = 0;
    if (isRandomCreate) {
        vec2 place = TheRandom().InCircle() * radius;
        data.effectTra->SetLocalPosition({place.x, 0, place.y});
        if (isHaveFlyToUp) rise = std::min(TheRandom().Float(upFlyHeightMin, upFlyHeightMax), upHeightMax);
    }
    vec3 here = data.effectTra->Position();
    data.flyToUpPos = here + vec3(0, rise, 0);
    data.target = target;
    if (isHaveFlyToUp && !isflyToUpUseTime && flyToUpSpeed > 0) data.flyToUpTime = std::abs(rise) / flyToUpSpeed;
    if (!isflyToTargetTime && target && flyToTargetSpeed > 0)
        data.flyToTargetTime = glm::distance(data.flyToUpPos, target->Position()) / flyToTargetSpeed;
    data.Start();
}
void DubuyaoCtrl::OnSelfUpdate() {
    Launch();
    if (isShowOver) return CountToOver();  // the skill that waits for it hears of the end
    bool timeIsUp = Now(*this) >= bombTime;
    if (timeIsUp) {
        CountToOver();
        isShowOver = true;
    }
    for (size_t i = 0; i < std::min(useCount_, effectDatas.size()); ++i) {
        EffectData& data = effectDatas[i];
        if (!data.isUse || !data.effectTra) continue;
        if (data.isFlyToUp)
            data.Rise(delta);
        else
            data.Home(delta);
        if (timeIsUp && isAutoBomb) data.Bomb(data.effectTra->Position());
        if (timeIsUp && isAutoCloseEff) Show(data.effectTra, false);
    }
}
void DubuyaoCtrl::OnSelfDisable() {
    target = nullptr;
    PutBack(effectTra);
    for (EffectData& data : effectDatas) data.Recycle();
}
void DubuyaoCtrl::OnSelfDestroy() {
    effectDatas.clear();
    useCount_ = 0;
}

void DubuyaoCtrl::EffectData::Start() {
    isUse = isFlyToUp = true;
    isOver = false;
    startFlyPos = effectTra->Position();
    Show(effectTra, true);
    Show(bombObj, false);
}
static float Part(float time, float whole) {
    return whole > 0 ? time / whole : 1;
}
void DubuyaoCtrl::EffectData::Rise(float seconds) {
    if (isOver) return;
    curTime += seconds;
    float part = Part(curTime, flyToUpTime);
    effectTra->SetPosition(engine::Lerp(startFlyPos, flyToUpPos, part));
    if (part < 1) return;
    startFlyPos = flyToUpPos;
    curTime = 0, isFlyToUp = false;
}
void DubuyaoCtrl::EffectData::Home(float seconds) {
    if (isOver) return;
    curTime += seconds;
    ForgetSleeper(target);
    if (!target) {
        Show(effectTra, false);
        isOver = true;
        return;
    }
    float part = Part(curTime, flyToTargetTime);
    vec3 aim = AimAt(*target, targetOffset), here = engine::Lerp(startFlyPos, aim, part);
    effectTra->SetPosition(here);
    if (isNeedLookAtTarget) effectTra->LookAt(target->Position());
    if (part < 1 && glm::distance(here, aim) >= bombDis) return;
    isOver = true;
    if (isNeedTargetBomb)
        Bomb(here);
    else
        Show(effectTra, false);
}
void DubuyaoCtrl::EffectData::Bomb(vec3 position) {
    if (std::exchange(isBomb, true)) return;
    Show(effectTra, false);
    if (!bombObj) return;
    bombObj->GetTransform().SetPosition(position);
    bombObj->SetActive(true);
}
void DubuyaoCtrl::EffectData::Recycle() {
    isUse = isBomb = isOver = false;
    curTime = 0;
    Show(effectTra, false);
    PutBack(effectTra);
    Show(bombObj, false);
}

// --- leap and dash ---------------------------------------------------------------------------------------------------

void AKaMoSi::OnAwake() {
    isUseHalfBombDis = false;
    type = 3;
}
void AKaMoSi::OnSelfEnable() {
    EffectSelfMoveBase::OnSelfEnable();
    isStartCalcBomb = false;  // not while it leaps
    curTime = 0;
    if (animation) animation->SetEnabled(true);
    needCloseAnim = true, isFly = false;
    if (engine::Transform* parent = effectTra ? effectTra->Parent() : nullptr) startPos = parent->Position();
}
void AKaMoSi::End(bool withImpact) {
    if (withImpact) Bomb(GetEffectPos());
    isShowOver = true;
    isFly = false;
    Show(effectTra, false);
}
void AKaMoSi::OnSelfUpdate() {
    EffectSelfMoveBase::OnSelfUpdate();
    if (isShowOver) return;
    curTime += delta;
    if (needCloseAnim) {
        if (curTime >= startCtrlTime) {
            if (animation) animation->SetEnabled(false);
            needCloseAnim = false, isFly = isStartCalcBomb = true;
            curTime = 0;
        } else if (target) {
            vec3 way = target->Position() - startPos, done = GetEffectPos() - startPos;
            float square = glm::dot(way, way);
            if (std::abs(glm::dot(done, way)) >= square) return End(true);  // it leapt past the target
        }
    }
    if (!isFly) return;
    if (!target) return End(isAutoBomb);
    float part = Part(curTime, flyToTargetTime);
    vec3 aim = AimAt(*target, targetOffset), here = engine::Lerp(GetEffectPos(), aim, part);
    effectTra->SetPosition(here);
    if (part <= 1 && glm::distance(here, aim) >= 0.1f) return;
    Bomb(here);
    isShowOver = true;
}
void AKaMoSi::OnSelfDisable() {
    EffectSelfMoveBase::OnSelfDisable();
    PutBack(effectTra);
}

// --- bounces ---------------------------------------------------------------------------------------------------------

void WendiniCtrl::OnSelfEnable() {
    EffectSelfMoveBase::OnSelfEnable();
    curVSpeed = curX = curHTime = curVTime = curY = downToUpSpeed = lastHeight = 0;
    isFirstDownToUp = isOver = false, isDown = true;
    curStateStartHeight = startHeight;
    curPos = {0, startHeight, 0};
    effects::PutAt(effectTra, curPos + (isOpenSetStartOffset ? startOffset : vec3(0)));
}
void WendiniCtrl::OnSelfUpdate() {
    EffectSelfMoveBase::OnSelfUpdate();
    if (isShowOver || isOver) return;
    curHTime += delta, curVTime += delta;
    curHSpeed = hStartSpeed + a * curHTime;
    curX = hStartSpeed * curHTime + a * curHTime * curHTime / 2;
    if (isDown)
        Fall();
    else
        Rise();
    if (curHSpeed <= 0) isOver = true;
}
float WendiniCtrl::OverGround() {
    vec3 here = GetEffectPos();
    curMapPos = {here.x, getMapHeightFunc ? getMapHeightFunc(here.x, here.y, here.z) : here.y, here.z};
    return here.y - curMapPos.y;
}
void WendiniCtrl::Fall() {
    lastPos = GetEffectPos();
    curVSpeed = g * curVTime;
    curY = g * curVTime * curVTime / 2;
    curPos = {0, curStateStartHeight - curY, curX};
    effectTra->SetLocalPosition(curPos);
    float over = OverGround();
    auto bounceAtLast = [&] {
        vec3 here = GetEffectPos();
        effectTra->SetPosition({here.x, lastHeight, here.z});
        Bounce();
    };
    if (over <= 0) {
        if (lastHeight > 0) return bounceAtLast();
        effectTra->SetPosition(lastPos);
        isOver = true;
    } else if (over <= overDownDiss) {
        if (lastHeight > 0) return bounceAtLast();
        effectTra->SetLocalPosition({curPos.x, overDownDiss, curPos.z});
        isOver = true;
        lastHeight = curMapPos.y;
    } else {
        if (over <= switchDownToUpDiss) Bounce();
        lastHeight = curMapPos.y;
    }
}
void WendiniCtrl::Bounce() {
    curStateStartHeight = effectTra->LocalPosition().y;
    curVTime = lastHeight = 0;
    isDown = false;
    downToUpSpeed = curVSpeed * elastic;
    isFirstDownToUp = true;
}
void WendiniCtrl::Rise() {
    if (isFirstDownToUp) lastPos = GetEffectPos();
    curY = downToUpSpeed * curVTime - g * curVTime * curVTime / 2;
    curVSpeed = downToUpSpeed - g * curVTime;
    curPos = {0, curStateStartHeight + curY, curX};
    if (curVSpeed <= 0) curStateStartHeight = curPos.y, curVTime = 0, isDown = true;
    effectTra->SetLocalPosition(curPos);
    float over = OverGround();
    if (over > 0) {
        if (over <= overUpDiss)
            isOver = true;
        else if (over <= switchUpToDownDiss)
            curStateStartHeight = effectTra->LocalPosition().y, curVTime = 0, isDown = true;
        lastHeight = curMapPos.y;
    } else {
        if (isFirstDownToUp) effectTra->SetPosition(lastPos);
        isOver = true;
    }
    isFirstDownToUp = false;
}

// --- moved by clips --------------------------------------------------------------------------------------------------

void Shenglinggong::OnSelfEnable() {
    EffectSelfMoveBase::OnSelfEnable();
    effects::PutAt(effectTra, isOpenSetStartOffset ? startOffset : vec3(0));
}
void Shenglinggong::OnSelfDisable() {
    EffectSelfMoveBase::OnSelfDisable();
    for (auto& object : objs) PutBack(object);
}
void AKaMoSi_Ctrl::WhenEnabled() {
    for (auto& object : objs) Show(object, true), PutBack(object);
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(ZhangXinLeiBoneNameType) {
    using Type = ZhangXinLeiBoneNameType;
    type.Value("None", Type::None);
    for (Type each : {Type::HP_hand_right_item1, Type::HP_hand_left_item1, Type::Hp_ZhangXinLeiEffect,
                      Type::Hp_monster_hand_left_item1, Type::Hp_monster_hand_right_item1, Type::Hp_Effect_Hang_Top,
                      Type::Hp_Effect_Hang_Center, Type::Hp_Effect_Hang_Bottom})
        type.Value(EffectBoneNames::GetBoneNameByType(each), each);
}
DESCRIBE(EffectSelfMoveBase) {
    using T = EffectSelfMoveBase;
    type.Base<engine::Component>();
    type.Summary("A part of an effect that flies to a target by itself.");
    type.Fields<&T::effectTra, &T::bombObj, &T::durationTime, &T::bombDurationTime, &T::bombDis, &T::isAutoBomb,
                &T::isAutoCloseEff, &T::isNeedTargetBomb, &T::isOpenSetStartOffset, &T::startOffset, &T::isOpenFindBone,
                &T::startBoneNameType, &T::startBoneName, &T::targetBoneNameType, &T::targetBoneName,
                &T::deafultStartBoneNameType, &T::defaultStartBoneName, &T::defaultTargetBoneNameType,
                &T::defaultTargetBoneName>();
    type.States<&T::target, &T::getMapHeightFunc, &T::type, &T::overCallback, &T::isUseHalfBombDis,
                &T::isStartCalcBomb>();
    type.Methods<&T::Bomb, &T::GetEffectPos, &T::OnAwake, &T::OnSelfEnable, &T::OnSelfUpdate, &T::OnSelfDisable,
                 &T::OnSelfDestroy>();
    type.Statics<&T::IsWeaponBone, &T::GetDefaultBoneName>();
}
DESCRIBE(DubuyaoCtrl) {
    using T = DubuyaoCtrl;
    type.Base<EffectSelfMoveBase>();
    type.Fields<&T::createInterval, &T::isHaveFlyToUp, &T::isflyToUpUseTime, &T::flyToUpTime, &T::flyToUpSpeed,
                &T::isflyToTargetTime, &T::flyToTargetTime, &T::flyToTargetSpeed, &T::isNeedLookTarget,
                &T::targetOffset, &T::isRandomCreate, &T::radius, &T::effectMinCount, &T::effectMaxCount,
                &T::upFlyHeightMin, &T::upFlyHeightMax, &T::upHeightMax>();
}
DESCRIBE(AKaMoSi) {
    type.Base<EffectSelfMoveBase>();
    type.Fields<&AKaMoSi::startCtrlTime, &AKaMoSi::flyToTargetTime, &AKaMoSi::targetOffset, &AKaMoSi::animation>();
}
DESCRIBE(WendiniCtrl) {
    using T = WendiniCtrl;
    type.Base<EffectSelfMoveBase>();
    type.Fields<&T::ground, &T::elastic, &T::startHeight, &T::g, &T::a, &T::hStartSpeed, &T::switchDownToUpDiss,
                &T::switchUpToDownDiss, &T::overDownDiss, &T::overUpDiss>();
    type.States<&T::curHTime, &T::curVTime, &T::curHSpeed, &T::curVSpeed, &T::curX, &T::curY, &T::curStateStartHeight,
                &T::curPos, &T::isDown, &T::downToUpSpeed>();
}
DESCRIBE(Shenglinggong) {
    type.Base<EffectSelfMoveBase>();
    type.Fields<&Shenglinggong::objs>();
}
DESCRIBE(AKaMoSi_Ctrl) {
    type.Base<engine::Component>();
    type.Fields<&AKaMoSi_Ctrl::objs>();
}

GROWS(DubuyaoCtrl::effectDatas);
GROWS(Shenglinggong::objs);
GROWS(AKaMoSi_Ctrl::objs);
