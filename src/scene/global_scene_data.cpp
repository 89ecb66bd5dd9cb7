#include "scene/global_scene_data.h"

#include <algorithm>

#include "engine/graphics/graphics.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

void GlobalSceneData::WhenCreated() {
    Instance = this;
}
void GlobalSceneData::EachFrame(float) {
    if (shadowLight)
        GetWorld().Get<engine::Graphics>().globals.SetVector("_ShadowLightDir",
                                                             engine::vec4(shadowLight->GetTransform().Forward(), 0));
    if (!lutTexture) return;
    lutTexture->SetFilter(engine::gpu::Filter::Bilinear);
}
/// After the volumes of this frame.
void GlobalSceneData::EachLateFrame(float) {
    if (Instance && Instance != this) return WhenDisabled();
    PublishFog(useGlobalFog);
    PublishHeightFog(useHeightFog);
    PublishAround(useCharactorLight);
}
void GlobalSceneData::WhenDisabled() {
    PublishFog(false), PublishHeightFog(false), PublishAround(false);
}
void GlobalSceneData::PublishFog(bool on) {
    if (!std::exchange(fogOn_, on) && !on) return;
    auto& graphics = GetWorld().Get<engine::Graphics>();
    auto& fog = GetWorld().Get<engine::RenderSettings>().sceneFog;
    fog.reset();
    if (on) fog = {fogColor, fogStart, fogEnd};
    graphics.globals.SetFloat("_FogPower", fogPow);
    graphics.keywords.Set("FOG_POWER", on && fogPow != 1);
}
void GlobalSceneData::PublishHeightFog(bool on) {
    if (!std::exchange(heightFogOn_, on) && !on) return;
    auto& globals = GetWorld().Get<engine::Graphics>().globals;
    const Color& c = heightFogColor;
    globals.SetColor("_GlobalHeightFogColor", on ? engine::vec4(c.r, c.g, c.b, c.a) : engine::vec4(0));
    float root = rootHeight + (fogFollowPlayer ? globals.GetVector("_MainPlayerPosition").y : 0);
    float begins = root + heightStart, full = root + std::min(heightEnd, heightStart - 0.01f),
          slope = 1 / (begins - full);
    globals.SetVector("_GlobalHeightFogParams", {full, begins, slope, 1 - slope * begins});
}
void GlobalSceneData::PublishAround(bool on) {
    if (!std::exchange(aroundOn_, on) && !on) return;
    auto& globals = GetWorld().Get<engine::Graphics>().globals;
    auto color = [&](const char* name, const Color& c) { globals.SetColor(name, {c.r, c.g, c.b, on ? 1.0f : 0.0f}); };
    color("_CharacterAmbientSky", sky);
    color("_CharacterAmbientMiddle", middle);
    color("_CharacterAmbientGround", ground);
}
void GlobalSceneData::WhenDestroyed() {
    lutTexture = lightmap_RGBM = nullptr;
    if (Instance == this) Instance = nullptr;
}
void GlobalSceneData::SetVeryHighQuality(bool on) {
    GetWorld().Get<engine::Graphics>().keywords.Set("SOFT_EDGE", on);
}

void LightmapLoader::Load() {
    auto& lightmaps = GetWorld().Get<engine::RenderSettings>().lightmaps;
    lightmaps.clear();
    for (const Element& element : lightmapElements) lightmaps.push_back({element.far, element.near, {}});
}
void LightmapLoader::Save() {
    lightmapElements.clear();
    for (const auto& lightmap : GetWorld().Get<engine::RenderSettings>().lightmaps)
        lightmapElements.push_back({lightmap.direction, lightmap.color});
}

void LightmapRenderLoader::Load() {
    size_t count = std::min({renders.size(), indexes.size(), offsets.size()});
    for (size_t i = 0; i < count; ++i) {
        if (!renders[i]) continue;
        renders[i]->lightmapIndex = indexes[i];
        renders[i]->lightmapScaleOffset = offsets[i];
    }
}
void LightmapRenderLoader::Save() {
    renders.clear(), indexes.clear(), offsets.clear();
    for (engine::Renderer* renderer : Owner().GetComponentsBelow<engine::Renderer>()) {
        renders.push_back(renderer);
        indexes.push_back(renderer->lightmapIndex);
        offsets.push_back(renderer->lightmapScaleOffset);
    }
    if (renders.empty()) engine::Destroy(this);
}

DESCRIBE(GlobalSceneData) {
    type.Base<engine::Component>();
    type.Summary("The lighting that a scene's author chose.");
    type.Statics<&GlobalSceneData::Instance>();
    type.Fields<&GlobalSceneData::shadowLight, &GlobalSceneData::useCharactorLight, &GlobalSceneData::lightRange,
                &GlobalSceneData::lightColor, &GlobalSceneData::lightIntensity, &GlobalSceneData::lightHeight,
                &GlobalSceneData::lightmapScaler, &GlobalSceneData::aoStrength, &GlobalSceneData::useBloom,
                &GlobalSceneData::bloomIntensity, &GlobalSceneData::bloomThreshold, &GlobalSceneData::highQualityBloom,
                &GlobalSceneData::fogColor, &GlobalSceneData::heightFogColor, &GlobalSceneData::useHeightFog,
                &GlobalSceneData::fogFollowPlayer, &GlobalSceneData::rootHeight, &GlobalSceneData::heightStart,
                &GlobalSceneData::heightEnd, &GlobalSceneData::useGlobalFog, &GlobalSceneData::fogStart,
                &GlobalSceneData::fogEnd, &GlobalSceneData::fogPow>();
    type.Fields<&GlobalSceneData::useColorCorrection, &GlobalSceneData::lutTexture, &GlobalSceneData::useRainSmooth,
                &GlobalSceneData::rainSmooth, &GlobalSceneData::sky, &GlobalSceneData::middle, &GlobalSceneData::ground,
                &GlobalSceneData::lightmap_RGBM, &GlobalSceneData::useShadow, &GlobalSceneData::shadowStr,
                &GlobalSceneData::shadowBias, &GlobalSceneData::shadowDistance, &GlobalSceneData::orthoZMinMax,
                &GlobalSceneData::useVignette>();
    type.Methods<&GlobalSceneData::SetVeryHighQuality>();
}
using Kept = SerializeGlobalSceneData;
DESCRIBE(SerializeGlobalSceneData) {
    type.Fields<&Kept::color, &Kept::intensity, &Kept::useCharactorLight, &Kept::lightRange, &Kept::lightColor,
                &Kept::lightIntensity, &Kept::lightHeight, &Kept::useBloom, &Kept::bloomIntensity,
                &Kept::bloomThreshold, &Kept::useGodRay, &Kept::godRayIntensity, &Kept::blurIteration,
                &Kept::godrayThreshold, &Kept::godRayDirection, &Kept::useDepthOfField, &Kept::focusDepth,
                &Kept::blendAtten, &Kept::fogColor, &Kept::heightFogColor, &Kept::useHeightFog, &Kept::rootHeight,
                &Kept::heightStart, &Kept::heightEnd, &Kept::useHeightFogNoise, &Kept::heightFogNoiseTex,
                &Kept::noiseSpeed, &Kept::useGlobalFog, &Kept::fogStart, &Kept::fogEnd, &Kept::fogPow>();
    type.Fields<&Kept::useColorCorrection, &Kept::lutTexture, &Kept::useAntiAliasing, &Kept::useSoftParticles,
                &Kept::metallicSpecularTerm, &Kept::useRainSmooth, &Kept::rainSmooth, &Kept::sky, &Kept::middle,
                &Kept::ground, &Kept::useShadow, &Kept::shadowSoftness, &Kept::shadowDistance>();
}
DESCRIBE(LightmapLoader::Element) {
    type.Name("LightmapLoader.Element");
    type.Fields<&LightmapLoader::Element::near, &LightmapLoader::Element::far>();
}
DESCRIBE(LightmapLoader) {
    type.Base<engine::Component>();
    type.Summary("Gives the scene back the lightmaps that its template carries.");
    type.Fields<&LightmapLoader::lightmapElements>();
    type.Methods<&LightmapLoader::Load, &LightmapLoader::Save>();
}
DESCRIBE(LightmapRenderLoader) {
    type.Base<engine::Component>();
    type.Summary("Gives renderers back their places in the lightmaps.");
    type.Fields<&LightmapRenderLoader::renders, &LightmapRenderLoader::indexes, &LightmapRenderLoader::offsets>();
    type.Methods<&LightmapRenderLoader::Load, &LightmapRenderLoader::Save>();
}
