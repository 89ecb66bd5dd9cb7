#pragma once
#include <vector>

#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// A scene's light and fog, for its shaders: set the fields, then `update`. Threads: main thread.
/// Example: view.heightFogMax = 3  view.update = true
namespace ZQ::Game {

class LightView final : public engine::Component {
public:
    engine::Color ambientColorAdd, characterSkyColor, characterEquatorColor, characterGroundColor;
    float aoIntensity = 0;
    engine::Color heightFogColor{0, 0, 0, 0};
    float heightFogMax = 0, heightFogMin = 0;  // full below the lower, none above the upper
    float characterHeight = 0, darkworldScale = 1, fogFactor = 30, fogFactor2 = 0.2f;
    float reflectionScale = 1, scenePBRReflectionScale = 0.5f, specularScale = 1;
    float shadowAmbientScale = 1;  // kept for templates
    std::vector<float> lodLevelOne, lodLevelTwo, lodLevelThree, CurrentLodLevel;
    engine::vec4 heightFogParam{0};
    bool update = false;  // applies them in the next frame

    void Apply();
    /// With false the colours that the scene began with come back first.
    void UpdateLightView(bool colorFlag);
    /// For every level-of-detail group below: the screen heights of its levels.
    void InitLOD(const std::vector<float>& lodLevel);

    void WhenStarted() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void EachFrame(float seconds) override;

private:
    engine::Color tempAmbientColorAdd, tempCharacterSkyColor, tempCharacterEquatorColor, tempCharacterGroundColor,
        tempHeightFogColor;
};
}  // namespace ZQ::Game
