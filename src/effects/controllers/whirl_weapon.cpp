/*
 * Leaves a trail of fading weapon copies by putting one on each point child in turn.
 * RefreshWeaponInfo takes over the weapon, EnableResetInfo rewinds to the first point, and
 * EachFrame takes expired copies back and, while isOpen holds, shows the next. A point holds its
 * copy's index in weaponInfoDatas, so single entries must not be removed; the list is only emptied
 * as a whole, after the points have let go.
 */
#include "effects/controllers/whirl_weapon.h"

#include "effects/parts.h"
#include "engine/particles/particle_system.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::Show;

void PilihuixuanzhanCtrl::WhenCreated() {
    for (engine::SceneObject* child : Owner().Children())
        if (child->name.find("point") != std::string::npos) pointDatas.push_back({child});
}
void PilihuixuanzhanCtrl::EnableResetInfo() {
    curTime = 0, showIndex = 0;
    for (PointData& point : pointDatas) Recycle(point);
}
void PilihuixuanzhanCtrl::Recycle(PointData& point) {
    if (!std::exchange(point.isUse, false)) return;
    point.closeTime = 0;
    Show(point.pointGo, false);
    int which = std::exchange(point.weapon, -1);
    if (which < 0 || size_t(which) >= weaponInfoDatas.size()) return;
    WeaponInfoData& copy = weaponInfoDatas[size_t(which)];
    copy.isUse = false;
    Show(copy.weaponGo, false);
    if (copy.characterAlphaCtrl) copy.characterAlphaCtrl->Close();
}
void PilihuixuanzhanCtrl::DropCopies() {
    // The points go first, since Recycle looks their copies up in the list that is cleared below.
    for (PointData& point : pointDatas) Recycle(point);
    for (WeaponInfoData& copy : weaponInfoDatas) engine::Destroy(copy.weaponGo.Get());
    weaponInfoDatas.clear();
}

void PilihuixuanzhanCtrl::Open(int id, engine::SceneObject* weapon) {
    isOpen = true;
    RefreshWeaponInfo(id, weapon);
}
void PilihuixuanzhanCtrl::Open2() {
    isOpen = true;
    RefreshWeaponInfo2();
}
void PilihuixuanzhanCtrl::RefreshWeaponInfo(int id, engine::SceneObject* weapon) {
    if (id == 0 || !weapon) {
        DropCopies();
        weaponGo = nullptr;
        modelId = 0;
        isOpen = false;
        return;
    }
    // A known id keeps the weapon and its copies; a new one drops both, as the copies show the old
    // weapon.
    if (id != modelId) {
        DropCopies();
        if (weaponGo && weaponGo != weapon) engine::Destroy(weaponGo.Get());
        modelId = id, weaponGo = weapon;
        weapon->SetParent(&Owner());
        effects::ResetLocal(weapon->GetTransform());
        for (auto* system : weapon->GetComponentsBelow<engine::ParticleSystem>(true)) system->Owner().SetActive(false);
        weapon->SetActive(false);
    }
    RefreshWeaponInfo2();
}
void PilihuixuanzhanCtrl::RefreshWeaponInfo2() {
    for (size_t i = 0; i < Owner().Children().size(); ++i) Owner().Children()[i]->SetActive(false);
}

void PilihuixuanzhanCtrl::EachFrame(float seconds) {
    if (modelId == 0 || !weaponGo) return;
    // Stands before the isOpen test, so copies already out still run off after Close.
    for (PointData& point : pointDatas)
        if (point.isUse && effects::Now(*this) >= point.closeTime) Recycle(point);
    if (!isOpen) return;
    curTime += seconds;
    if (curTime < showIntervalTime) return;
    // The remainder is dropped, so at most one copy comes per frame: with an interval of 0.02 and
    // frames of 0.015 s, one comes every second frame.
    curTime = 0;
    // After a run showIndex stays at the end; until EnableResetInfo sets it to 0, opening again
    // lasts one interval and shows nothing.
    if (showIndex < pointDatas.size())
        ShowOn(pointDatas[showIndex++]);
    else
        isOpen = false;
}
void PilihuixuanzhanCtrl::ShowOn(PointData& point) {
    if (!point.pointGo) return;
    // This comes before the reference below, because FreeCopy may grow the list and move its
    // entries.
    int which = FreeCopy();
    WeaponInfoData& copy = weaponInfoDatas[size_t(which)];
    point.isUse = copy.isUse = true;
    point.weapon = which;
    point.closeTime = effects::Now(*this) + double(fadeOutTime);
    point.pointGo->SetActive(true);
    copy.weaponGo->SetParent(point.pointGo.Get());
    effects::ResetLocal(copy.weaponGo->GetTransform());
    copy.weaponGo->SetActive(true);
    copy.characterAlphaCtrl->Open();
}
int PilihuixuanzhanCtrl::FreeCopy() {
    // An entry whose object is gone is passed over but keeps its place, so the indices held by the
    // points stay right.
    for (size_t i = 0; i < weaponInfoDatas.size(); ++i)
        if (!weaponInfoDatas[i].isUse && weaponInfoDatas[i].weaponGo) return int(i);
    engine::SceneObject* copy = engine::Instantiate(*weaponGo);
    auto* fade = copy->AddComponent<CharacterAlphaCtrl>();
    copy->SetActive(true);  // its materials are there from its creation on
    // Settings are handed over once, here; copies already in the list don't follow later changes.
    fade->fadeOutTime = fadeOutTime;
    fade->mainColorName = mainColorName;
    fade->realSkillColor = realSkillColor, fade->isRealSkill = isRealSkill;
    fade->shaderName = shaderName;
    fade->isOff = isOff;
    fade->UpdateParams(true);
    weaponInfoDatas.push_back({copy, fade});
    return int(weaponInfoDatas.size()) - 1;
}

DESCRIBE(PilihuixuanzhanCtrl) {
    using T = PilihuixuanzhanCtrl;
    type.Base<engine::Component>();
    type.Summary("Afterimages of a whirling weapon.");
    type.Fields<&T::showIntervalTime, &T::fadeOutTime, &T::realSkillColor, &T::isRealSkill, &T::mainColorName,
                &T::shaderName, &T::isOff>();
    type.States<&T::modelId, &T::weaponGo, &T::isOpen>();
    type.Methods<&T::EnableResetInfo, &T::Open, &T::Open2, &T::Close, &T::RefreshWeaponInfo, &T::RefreshWeaponInfo2>();
}

GROWS(PilihuixuanzhanCtrl::pointDatas);
GROWS(PilihuixuanzhanCtrl::weaponInfoDatas);
