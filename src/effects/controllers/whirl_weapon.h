#pragma once
#include <string>
#include <vector>

#include "effects/components/character_alpha_ctrl.h"
#include "engine/scene/scene_object.h"

/// Afterimages of a whirling weapon: copies of it appear on the children named "...point...", one after the other, and
/// fade. The effect view brings the weapon (description key "pilihuixuanzhanInfo").
class PilihuixuanzhanCtrl final : public engine::Component {
public:
    float showIntervalTime = 0.02f;
    float fadeOutTime = 0.2f;
    int modelId = 0;
    engine::Ref<engine::SceneObject> weaponGo;  // what is copied; hidden itself
    engine::Color realSkillColor;
    bool isRealSkill = false;
    std::string mainColorName = "_Color", shaderName;
    bool isOpen = false;
    bool isOff = false;

    void EnableResetInfo();
    void Open(int id, engine::SceneObject* weapon);
    void Open2();
    void Close() { isOpen = false; }
    void RefreshWeaponInfo(int id, engine::SceneObject* weapon);
    void RefreshWeaponInfo2();

    void WhenCreated() override;
    void WhenEnabled() override { EnableResetInfo(); }
    void EachFrame(float seconds) override;

private:
    struct WeaponInfoData {
        engine::Ref<engine::SceneObject> weaponGo;
        engine::Ref<CharacterAlphaCtrl> characterAlphaCtrl;
        bool isUse = false;
    };
    struct PointData {
        engine::Ref<engine::SceneObject> pointGo;
        double closeTime = 0;
        bool isUse = false;
        int weapon = -1;  // of `weaponInfoDatas`
    };
    void Recycle(PointData& point);
    void ShowOn(PointData& point);
    int FreeCopy();
    void DropCopies();
    std::vector<PointData> pointDatas;
    std::vector<WeaponInfoData> weaponInfoDatas;
    float curTime = 0;
    size_t showIndex = 0;
};
