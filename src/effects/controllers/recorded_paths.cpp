#include "effects/controllers/recorded_paths.h"

#include <algorithm>
#include <cmath>

#include "effects/parts.h"
#include "engine/base/random.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"

using effects::PutBack;
using effects::Show;
using engine::TheRandom;
using engine::vec3;

// --- recorded ways ---------------------------------------------------------------------------------------------------

bool RecordedPathFollower::Follow(const HeiLongBoPathData* data, float seconds) {
    if (!data || data->paths.empty()) return false;
    curData = *data;
    if (engine::Transform* parent = GetTransform().Parent()) parent->SetRotation(engine::identity);
    curPathIndex = 0;
    tween.Kill(true);
    engine::Ref<RecordedPathFollower> me = this;
    engine::PathOptions options;
    options.onWaypoint = [me](int) {
        if (!me) return;
        ++me->curPathIndex;
        me->OnWaypoint();
        me->Turn();
    };
    tween = GetWorld().Get<engine::WorldTweens>().Path(
        [me] { return me->GetTransform().LocalPosition(); },
        [me](const vec3& at) { me->GetTransform().SetLocalPosition(at); }, curData.paths, seconds, options);
    tween.SetAlive([me] { return bool(me); }).SetEase(engine::Ease::Linear);
    return true;
}
void RecordedPathFollower::Turn() {
    engine::Transform* parent = GetTransform().Parent();
    if (parent && curPathIndex < curData.paths.size())
        GetTransform().LookAt(parent->Position() + curData.paths[curPathIndex]);
}
void RecordedPathFollower::StopFollowing() {
    tween.Kill(true);
    GetTransform().SetLocalPosition(vec3(0));
    GetTransform().SetLocalRotation(engine::identity);
}

void HeiLongBo::WhenCreated() {
    meshRenderer = Owner().GetComponentBelow<engine::MeshRenderer>(true);
}
void HeiLongBo::WhenEnabled() {
    if (isRandom) index = TheRandom().Int(0, int(datas.size()));
    bool goes = Follow(index >= 0 && size_t(index) < datas.size() ? &datas[size_t(index)] : nullptr, time);
    if (goes && meshRenderer) meshRenderer->SetEnabled(false);
}
void HeiLongBo::OnWaypoint() {
    if (meshRenderer) meshRenderer->SetEnabled(true);
}

void HeiLongBoCtrl::WhenEnabled() {
    for (auto* list : {&longtouGoList, &noLongTouGoList})
        for (auto& object : *list) Show(object, false);
    showGoList.clear();
    if (longtouGoList.empty()) return;
    std::vector<bool> isHead(std::max(longtouGoList.size(), noLongTouGoList.size()));
    for (int left = std::min(showCount, int(longtouGoList.size())); left > 0;) {
        auto slot = size_t(TheRandom().Int(0, int(longtouGoList.size())));
        if (isHead[slot]) continue;
        isHead[slot] = true;
        showGoList.push_back(longtouGoList[slot]);
        --left;
    }
    for (size_t slot = 0; slot < noLongTouGoList.size(); ++slot)
        if (!isHead[slot]) showGoList.push_back(noLongTouGoList[slot]);
    isFirst = true, curTime = 0, showIndex = 0;
}
void HeiLongBoCtrl::EachFrame(float seconds) {
    if (showIndex >= showGoList.size()) return;
    curTime += seconds;
    if (!isFirst && curTime < delayInterval) return;
    Show(showGoList[showIndex++], true);
    isFirst = false, curTime = 0;
}

// --- souls -----------------------------------------------------------------------------------------------------------

void Youhun::WhenEnabled() {
    Follow(isOpenUpdateHeight ? (isBackFly ? &backHaveHeightData : &haveHeightData) : (isBackFly ? &backData : &data),
           time);
}

void YouhunCtrl::WhenCreated() {
    if (youhunObj) {
        youhun = youhunObj->GetComponentBelow<Youhun>();
        for (auto* trail : youhunObj->GetComponentsBelow<XWeaponTrail>()) xWeaponTrails.push_back(trail);
    }
    if (youhun) youhun->SetEnabled(false);
    auto fill = [](std::string& name, Type type) {
        if (name.empty() && type >= Type::HP_hand_right_item1 && type <= Type::Hp_monster_hand_right_item1)
            name = EffectBoneNames::GetBoneNameByType(type);
    };
    fill(startBoneName, startBoneNameType);
    fill(targetBoneName, targetBoneNameType);
}
void YouhunCtrl::WhenEnabled() {
    isFlyOver = isFlying = false;
    curTime = 0;
    for (auto& trail : xWeaponTrails)
        if (trail) trail->Activate();
    effects::PutAt(youhunObj, startOffset);
    if (youhun) youhun->SetEnabled(false);
    tween.Kill();
}
void YouhunCtrl::EachFrame(float seconds) {
    if (!isOpen || isFlyOver) return;
    if (target && youhunObj) youhunObj->GetTransform().LookAt(target->Position());
    curTime += seconds;
    if (isFlying) return;
    if (curTime >= flyTargetTime) return Arrive();
    isFlying = true;
    vec3 goal = target ? target->Position() + targetOffset : youhunObj ? youhunObj->GetTransform().Position() : vec3(0);
    tween = GetWorld().Get<engine::WorldTweens>().Move(GetTransform(), goal, flyTargetTime);
    tween.OnComplete([me = engine::Ref<YouhunCtrl>(this)] {
        if (me) me->Arrive();
    });
}
void YouhunCtrl::Arrive() {
    isFlyOver = true;
    if (youhun) youhun->SetEnabled(true);
}
void YouhunCtrl::WhenDisabled() {
    isOpen = false;
    for (auto& trail : xWeaponTrails)
        if (trail) trail->Deactivate();
    tween.Kill(true);
    effects::PutAt(youhunObj, startOffset);
}

void Youhun_FlyCtrl::WhenEnabled() {
    curTime = 0, curFlyIndex = 0;
    bool first = TheRandom().Int(0, 2) == 1;
    for (size_t i = 0; i < youhunObjs.size(); ++i) {
        if (Youhun* soul = youhunObjs[i] ? youhunObjs[i]->GetComponentBelow<Youhun>(true) : nullptr)
            soul->isOpenUpdateHeight = i == 2, soul->isBackFly = first != (i == 1);
        PutBack(youhunObjs[i]);
        Show(youhunObjs[i], false);
    }
}
void Youhun_FlyCtrl::EachFrame(float seconds) {
    curTime += seconds;
    if (curFlyIndex >= youhunObjs.size() || curTime < flyInterval) return;
    curTime = 0;
    Show(youhunObjs[curFlyIndex++], true);
}

// --- the fall --------------------------------------------------------------------------------------------------------

void VornkeepMonsterDieCtrl::SetFlyInfo() {
    startPos = GetTransform().Position(), startRot = GetTransform().Euler();
    isRight = startPos.x >= rightMark;
    flyX = isRight ? rightX : leftX, rotY = isRight ? 90 : -90;
    flyY = startPos.y - flyHeight;
    curFlyX = startPos.x, curFlyY = startPos.y;
    startRot.x = std::fmod(startRot.x, 360.0f), startRot.y = std::fmod(startRot.y, 360.0f);
    curRotX = startRot.x, curRotY = startRot.y;
    curHorizFlyTime = curVertFlyTime = curActionTime = 0;
    isStartFlyY = isOver = isAction = false;
    isOk = knowsStart_ = true;
}
void VornkeepMonsterDieCtrl::Reset() {
    if (!std::exchange(knowsStart_, false)) return;
    GetTransform().SetPosition(startPos);
    GetTransform().SetEuler(startRot);
    isOk = false;
}
void VornkeepMonsterDieCtrl::EachFrame(float seconds) {
    if (!isOk || isOver) return;
    if (!isAction) {
        curActionTime += seconds;
        if (curActionTime >= actionTime) {
            isAction = true;
            action();
        }
    }
    auto part = [](float time, float whole) { return whole > 0 ? time / whole : 1; };
    curHorizFlyTime += seconds;
    float aside = part(curHorizFlyTime, horizFlyTime);
    curFlyX = engine::Lerp(startPos.x, flyX, aside), curRotY = engine::Lerp(startRot.y, rotY, aside);
    isStartFlyY = isStartFlyY || (isRight ? curFlyX >= rightStartFlyY : curFlyX <= leftStartFlyY);
    if (isStartFlyY) {
        curVertFlyTime += seconds;
        if (curVertFlyTime > vertFlyTime) isOver = true;
        float f = part(curVertFlyTime, vertFlyTime);
        curFlyY = engine::Lerp(startPos.y, flyY, f), curRotX = engine::Lerp(startRot.x, 180, f);
    }
    GetTransform().SetPosition({curFlyX, curFlyY, startPos.z});
    GetTransform().SetEuler({curRotX, curRotY, 0});
}

// --- descriptions ----------------------------------------------------------------------------------------------------

DESCRIBE(HeiLongBoPathData) {
    type.Fields<&HeiLongBoPathData::index, &HeiLongBoPathData::paths>();
}
DESCRIBE(HeiLongBo) {
    type.Base<engine::Component>();
    type.Fields<&HeiLongBo::datas, &HeiLongBo::time, &HeiLongBo::isRandom, &HeiLongBo::index>();
}
DESCRIBE(HeiLongBoCtrl) {
    using T = HeiLongBoCtrl;
    type.Base<engine::Component>();
    type.Fields<&T::delayInterval, &T::showCount, &T::longtouGoList, &T::noLongTouGoList>();
}
DESCRIBE(Youhun) {
    using T = Youhun;
    type.Base<engine::Component>();
    type.Fields<&T::time, &T::isOpenUpdateHeight, &T::isBackFly, &T::data, &T::backData, &T::haveHeightData,
                &T::backHaveHeightData>();
}
DESCRIBE(YouhunCtrl) {
    using T = YouhunCtrl;
    type.Base<engine::Component>();
    type.Fields<&T::startBoneNameType, &T::startBoneName, &T::targetBoneNameType, &T::targetBoneName, &T::flyTargetTime,
                &T::youhunObj, &T::startOffset, &T::targetOffset, &T::target>();
    type.States<&T::isOpen>();
}
DESCRIBE(Youhun_FlyCtrl) {
    type.Base<engine::Component>();
    type.Fields<&Youhun_FlyCtrl::flyInterval, &Youhun_FlyCtrl::youhunObjs>();
}
DESCRIBE(VornkeepMonsterDieCtrl) {
    using T = VornkeepMonsterDieCtrl;
    type.Base<engine::Component>();
    type.Fields<&T::isRight, &T::rightMark, &T::rightStartFlyY, &T::leftStartFlyY, &T::horizFlyTime, &T::vertFlyTime,
                &T::actionTime, &T::rightX, &T::leftX, &T::flyHeight>();
    type.States<&T::action>();
    type.Methods<&T::SetFlyInfo, &T::Reset>();
}

GROWS(HeiLongBo::datas);
GROWS(HeiLongBoCtrl::longtouGoList);
GROWS(HeiLongBoCtrl::noLongTouGoList);
GROWS(HeiLongBoCtrl::showGoList);
GROWS(YouhunCtrl::xWeaponTrails);
GROWS(Youhun_FlyCtrl::youhunObjs);
