/*
 * Copies a scene's light and fog settings into global shader values. Apply does the writing; it
 * runs on start, on enabling, in the frame after `update` is set, and whenever UpdateLightView is
 * called. Enabled views are listed in LastEnabled, so that when one goes another can write its
 * values again, and height fog goes through HeightFog, which other components share.
 */
#include "render/scenery/light_view.h"

#include "engine/graphics/graphics.h"
#include "engine/graphics/lod_group.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/scenery/height_fog.h"
#include "render/scenery/last_enabled.h"

namespace ZQ::Game {

void LightView::Apply() {
    auto& globals = engine::Graphics::Current().globals;
    auto color = [&](const char* name, const engine::Color& c) { globals.SetColor(name, {c.r, c.g, c.b, c.a}); };
    color("_GlobalAmbientScale", ambientColorAdd);
    color("_GlobalCharacterSkyColor", characterSkyColor);
    color("_GlobalCharacterEquatorColor", characterEquatorColor);
    color("_GlobalCharacterGroundColor", characterGroundColor);
    // Keeps the two heights about 0.01 apart, because Between divides by their distance. With both
    // at 0 the lower becomes -0.01 and the slope 100. The corrected height stays in the field.
    if (heightFogMax - heightFogMin < 0.01f) heightFogMin = heightFogMax - 0.01f;
    heightFogParam = HeightFog::Between(heightFogMin, heightFogMax);
    // Apply can be called on a disabled view too. Its fog is entered only while it is enabled,
    // since WhenDisabled is what takes the entry out again.
    if (ActiveAndEnabled()) GetWorld().Get<HeightFog>().Set(*this, heightFogColor, heightFogParam);
    globals.SetFloat("_DarkWorldScale", darkworldScale);
    globals.SetFloat("_FogFactor", fogFactor);
    globals.SetFloat("_FogFactor2", fogFactor2);
    globals.SetFloat("_GlobalReflectionScale", reflectionScale);
    globals.SetFloat("_GlobalScenePBRReflectionScale", scenePBRReflectionScale);
    globals.SetFloat("_GlobalSpecularScale", specularScale);
    globals.SetFloat("_GlobalAOIntensity", aoIntensity);
    globals.SetFloat("_GlobalCharacterHeight", characterHeight);
}

void LightView::WhenStarted() {
    // The colours UpdateLightView(false) goes back to. The heights, factors and scales are not
    // kept, so those stay as they were last set.
    tempAmbientColorAdd = ambientColorAdd, tempCharacterSkyColor = characterSkyColor,
    tempCharacterEquatorColor = characterEquatorColor, tempCharacterGroundColor = characterGroundColor,
    tempHeightFogColor = heightFogColor;
    Apply();
}
void LightView::WhenEnabled() {
    LastEnabled<LightView>::Add(*this);
    engine::Graphics::Current().keywords.Set("LIGHT_VIEW", true);
    Apply();
}
void LightView::WhenDisabled() {
    // Comes before the check for graphics, as HeightFog holds a pointer to this view that must go
    // in either case.
    GetWorld().Get<HeightFog>().Remove(*this);
    LightView* other = LastEnabled<LightView>::Remove(*this);
    engine::Graphics* graphics = engine::Graphics::Existing();
    if (!graphics) return;
    // The keyword stays on, for another view still needs it. Its Apply also sets its fog anew,
    // which makes that the latest entry.
    if (other) return other->Apply();
    graphics->keywords.Set("LIGHT_VIEW", false);
}
void LightView::EachFrame(float) {
    // The flag is cleared as it is read, so one request leads to one Apply.
    if (std::exchange(update, false)) Apply();
}
void LightView::UpdateLightView(bool colorFlag) {
    // With true the fields are applied as they stand, including colours changed since the start.
    if (!colorFlag)
        ambientColorAdd = tempAmbientColorAdd, characterSkyColor = tempCharacterSkyColor,
        characterEquatorColor = tempCharacterEquatorColor, characterGroundColor = tempCharacterGroundColor,
        heightFogColor = tempHeightFogColor;
    Apply();
}
void LightView::InitLOD(const std::vector<float>& lodLevel) {
    if (lodLevel.empty()) return;
    for (engine::LodGroup* group : Owner().GetComponentsBelow<engine::LodGroup>(true))
        for (size_t j = 0; j < group->levels.size() && j < lodLevel.size(); ++j)
            group->levels[j].screenHeight = group->levels[j].fadeWidth = lodLevel[j];
}

DESCRIBE(LightView) {
    using Self = LightView;
    type.Base<engine::Component>();
    type.Summary("A scene's light and fog, for its shaders.");
    type.Fields<&Self::ambientColorAdd, &Self::characterSkyColor, &Self::characterEquatorColor,
                &Self::characterGroundColor, &Self::aoIntensity, &Self::heightFogColor, &Self::heightFogMax,
                &Self::heightFogMin, &Self::characterHeight, &Self::darkworldScale, &Self::fogFactor, &Self::fogFactor2,
                &Self::reflectionScale, &Self::scenePBRReflectionScale, &Self::specularScale, &Self::shadowAmbientScale,
                &Self::lodLevelOne, &Self::lodLevelTwo, &Self::lodLevelThree, &Self::CurrentLodLevel>();
    type.States<&Self::update, &Self::heightFogParam>();
    type.Methods<&Self::Apply, &Self::UpdateLightView, &Self::InitLOD>();
}
}  // namespace ZQ::Game

GROWS(ZQ::Game::LightView::lodLevelOne);
GROWS(ZQ::Game::LightView::lodLevelTwo);
GROWS(ZQ::Game::LightView::lodLevelThree);
GROWS(ZQ::Game::LightView::CurrentLodLevel);
