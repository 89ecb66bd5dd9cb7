/*
 * Publishes a scene's chosen fog, height fog and character light to the render settings and shader
 * globals, and gives a scene its lightmaps back. GlobalSceneData publishes when enabled and again
 * late in each frame, in three parts that remember what they told last, so that they can stay
 * quiet or take it back. While Instance is set, only that component may publish. LightmapLoader
 * fills the list of lightmaps, and LightmapRenderLoader gives renderers their index into it.
 */
#include "scene/global_scene_data.h"

#include <algorithm>

#include "engine/graphics/graphics.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/scenery/height_fog.h"
#include "scene/area_component.h"

void GlobalSceneData::WhenCreated() {
    // Withdrawn first, so that the new component does not take the old one's fog for the state to
    // return to.
    if (Instance) Instance->Publish(false);
    Instance = this;
}
void GlobalSceneData::EachFrame(float) {
    if (shadowLight)
        GetWorld().Get<engine::Graphics>().globals.SetVector("_ShadowLightDir",
                                                             engine::vec4(shadowLight->GetTransform().Forward(), 0));
    if (!lutTexture) return;
    lutTexture->SetFilter(engine::gpu::Filter::Bilinear);
}
void GlobalSceneData::Publish(bool on) {
    if (on && Instance && Instance != this) return;  // it has taken all back
    PublishFog(on && useGlobalFog);
    PublishHeightFog(on && useHeightFog);
    PublishAround(on && useCharactorLight && (sky != unlit || middle != grey || ground != unlit));
}
/// Seen is what was set last; of a frame in which both were changed, what the render settings say. Areas keep theirs for as
/// long as the player is inside.
void GlobalSceneData::PublishFog(bool on) {
    auto& settings = GetWorld().Get<engine::RenderSettings>();
    // fog_ is what this component last asked for, seen_ what the settings held at the end of its
    // last call. If now differs from seen_, someone else wrote in between.
    FogSetting now = FogSetting::FromRender();
    // Compares the shape alone, without colour, density and power. Example: the own fog ends at
    // 100 with power 2; a script sets the end to 60 and the power becomes 1; it sets 100 again and
    // the power is 2 once more.
    auto alike = [&](const FogSetting& other) {
        return now.active == other.active && now.fogMode == other.fogMode && now.startDist == other.startDist &&
               now.endDist == other.endDist;
    };
    // Scripts, which know of no power, mean the scene's own fog or an even one.
    if (fog_ && now.power == seen_.power && !alike(seen_))
        now.power = settings.fogPower = alike(*fog_) ? fog_->power : 1;
    // A change of ours may replace settings that nobody else touched since the last call, but not
    // while an area holds the player.
    bool free = (now == fog_ || now == seen_) && !FogUnit::Inside();
    std::optional<FogSetting> fog;
    if (on) {
        engine::Scene* active = &GetWorld().ActiveScene();
        // What was published belonged to the settings of the former scene, so fog_ is emptied and
        // before_ is taken anew below.
        if (lit_ != active) lit_ = active, fog_.reset(), free = !FogUnit::Inside();  // the settings have come with it
        // FromRender blanks the colour of fog that is off, so the real one is fetched here to be
        // put back later.
        if (!fog_) before_ = now, before_.fogColor = settings.fogColor;              // even when it is off
        // Linear fog does not use the density, so the former one is passed through unchanged.
        fog = {true, fogColor, 1, fogStart, fogEnd, before_.density, fogPow};
    }
    if (fog != fog_) {
        // FogUnit gets the new base in either case. The settings are written for new fog only if
        // they are free, and on withdrawal only if they still show ours, so that fog set by others
        // stays.
        FogUnit::sceneFogSetting = fog.value_or(before_);
        if (fog ? free : now == fog_) FogUnit::sceneFogSetting.Apply();
        fog_ = fog;
    }
    // Read back after Apply, so that our own write does not look like someone else's in the next
    // call.
    seen_ = FogSetting::FromRender();
}
void GlobalSceneData::PublishHeightFog(bool on) {
    std::optional<std::pair<Color, engine::vec4>> fog;
    if (on) {
        float player = GetWorld().Get<engine::Graphics>().globals.GetVector("_MainPlayerPosition").y;
        float root = rootHeight + (fogFollowPlayer ? player : 0);
        // The full end is held at least 0.01 below the start, which keeps the range from being
        // empty or upside down: start 2 and end 3 put it at 1.99 over the root.
        fog = {heightFogColor, HeightFog::Between(root + std::min(heightEnd, heightStart - 0.01f), root + heightStart)};
    }
    if (std::exchange(heightFog_, fog) == fog) return;
    auto& all = GetWorld().Get<HeightFog>();
    fog ? all.Set(*this, fog->first, fog->second) : all.Remove(*this);
}
void GlobalSceneData::PublishAround(bool on) {
    // Switching off is sent once, with alpha 0 in place of the colour's own. While on, every call
    // sends, so changed colours arrive.
    if (!std::exchange(around_, on) && !on) return;
    auto& globals = GetWorld().Get<engine::Graphics>().globals;
    auto color = [&](const char* name, const Color& c) { globals.SetColor(name, {c.r, c.g, c.b, on ? 1.0f : 0.0f}); };
    color("_CharacterAmbientSky", sky);
    color("_CharacterAmbientMiddle", middle);
    color("_CharacterAmbientGround", ground);
}
void GlobalSceneData::WhenDestroyed() {
    lutTexture = lightmap_RGBM = nullptr;
    // The component of a newer scene may stand there already and must stay.
    if (Instance == this) Instance = nullptr;
}
void GlobalSceneData::SetVeryHighQuality(bool on) {
    GetWorld().Get<engine::Graphics>().keywords.Set("SOFT_EDGE", on);
}

void LightmapLoader::Load() {
    auto& lightmaps = GetWorld().Get<engine::RenderSettings>().lightmaps;
    lightmaps.clear();
    // A lightmap takes the coloured texture first and the directional one second, the reverse of
    // Element's near and far.
    for (const Element& element : lightmapElements) lightmaps.push_back({element.far, element.near, {}});
}
void LightmapLoader::Save() {
    lightmapElements.clear();
    for (const auto& lightmap : GetWorld().Get<engine::RenderSettings>().lightmaps)
        lightmapElements.push_back({lightmap.direction, lightmap.color});
}

void LightmapRenderLoader::Load() {
    // Lists of unequal length are read up to the shortest: 5, 5 and 4 entries restore 4 renderers
    // at most. A lost renderer is skipped without shifting the entries of the others.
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

GROWS(LightmapLoader::lightmapElements);
GROWS(LightmapRenderLoader::renders);
GROWS(LightmapRenderLoader::indexes);
GROWS(LightmapRenderLoader::offsets);
