#pragma once
#include <string>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/scene/component.h"

/// Makes a figure's materials fit for fading, and fades them out while it is open. When it is disabled they look as
/// before.
/// Example: alpha->fadeOutTime = 0.3f; alpha->UpdateParams(true); alpha->Open();
class CharacterAlphaCtrl final : public engine::Component {
public:
    float fadeOutTime = 0.2f;
    std::string mainColorName = "_Color";
    engine::Color realSkillColor{0, 0, 0, 0};
    bool isRealSkill = false;  // the figure takes `realSkillColor`
    std::string shaderName;    // that the materials change to; empty: they keep theirs
    bool isOpen = false;
    bool isNeedAlterAlpha = true;
    float lightIntensity = -1;
    bool isOff = false;  // shows back faces, too

    void Open() { isOpen = true; }
    void Close() { isOpen = false; }
    /// Takes the settings over to all materials; with `isNeedRefreshSetUse` the fade begins anew.
    void UpdateParams(bool isNeedRefreshSetUse);
    void SetAlpha(float alpha);  // 0 to 255

    void WhenCreated() override;
    void WhenEnabled() override { SetUse(); }
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    struct MatData {
        engine::Ref<engine::Material> mat;
        std::string mainColorName;
        engine::Color originalColor, curColor, startColor;  // with their alpha
        float curTime = 0;
        bool isValid = false;  // has the colour property
    };
    void SetUse();
    std::vector<MatData> matDatas;
};
