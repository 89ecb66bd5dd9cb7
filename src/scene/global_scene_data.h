#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "engine/graphics/light.h"
#include "engine/graphics/renderer.h"
#include "engine/graphics/texture.h"
#include "engine/scene/component.h"
#include "scene/fog_setting.h"

namespace engine {
class Scene;
}

/// The lighting that a scene's author chose, one component a scene; that of the scene that woke last counts. Volumes blend
/// it. Where `useGlobalFog` is set, its fog becomes that of the render settings, whenever it changes: areas, effects and
/// scripts may set another one afterwards. `useHeightFog` does the same with the fog over the ground. `useCharactorLight`
/// gives figures `sky`, `middle` and `ground` for the light around them, once any of them is chosen. Bloom, shadows and
/// grading come from the pipeline's asset and the camera's profile.
/// Threads: main thread. Example: if (auto* scene = GlobalSceneData::Instance.Get()) scene->fogEnd = 60;
class GlobalSceneData : public engine::Component {
public:
    using Color = engine::Color;
    using vec2 = engine::vec2;
    using vec3 = engine::vec3;
    static inline engine::Ref<GlobalSceneData> Instance;  // of the scene that woke last

    engine::Ref<engine::Light> shadowLight;
    // What falls on characters.
    bool useCharactorLight = false;
    float lightRange = 8;
    Color lightColor;
    float lightIntensity = 1, lightHeight = 2, lightmapScaler = 0, aoStrength = 1;

    bool useBloom = false;
    float bloomIntensity = 1, bloomThreshold = 0.5f;
    bool highQualityBloom = false;

    Color fogColor{0, 0, 0, 0}, heightFogColor{0, 0, 0, 0};  // alpha: how thick that one is
    bool useHeightFog = false, fogFollowPlayer = false;      // its root lies at the player's feet
    float rootHeight = 0, heightStart = 0, heightEnd = -1;   // over the root: where it begins, where it is full
    bool useGlobalFog = false;
    float fogStart = 0, fogEnd = 100, fogPow = 1;

    bool useColorCorrection = false;
    engine::Ref<engine::Texture> lutTexture;
    bool useRainSmooth = false;
    vec2 rainSmooth{1};
    static constexpr Color unlit{0, 0, 0, 1}, grey{0.5f, 0.5f, 0.5f, 1};
    Color sky = unlit, middle = grey, ground = unlit;  // around characters
    engine::Ref<engine::Texture> lightmap_RGBM;

    bool useShadow = true;
    float shadowStr = 1, shadowBias = 0.0005f, shadowDistance = 40;
    vec2 orthoZMinMax{-100, 100};
    bool useVignette = false;

    void SetVeryHighQuality(bool on);
    void WhenCreated() override;
    void WhenEnabled() override { Publish(true); }
    void EachFrame(float seconds) override;
    void EachLateFrame(float seconds) override { Publish(true); }  // after the volumes of this frame
    void WhenDisabled() override { Publish(false); }
    void WhenDestroyed() override;

private:
    void Publish(bool on);
    void PublishFog(bool on);
    void PublishHeightFog(bool on);
    void PublishAround(bool on);
    // What was told last, to tell only what is new.
    std::optional<FogSetting> fog_;
    std::optional<std::pair<Color, engine::vec4>> heightFog_;
    bool around_ = false;
    FogSetting before_, seen_;        // the fog that this one took the place of; that of the last frame
    engine::Ref<engine::Scene> lit_;  // whose settings they were
};

/// Scene settings as a record to be kept and read back.
struct SerializeGlobalSceneData {
    using Color = engine::Color;
    using vec2 = engine::vec2;
    Color color{0, 0, 0, 0};
    float intensity = 0;
    bool useCharactorLight = false;
    float lightRange = 8;
    Color lightColor;
    float lightIntensity = 1, lightHeight = 2;
    bool useBloom = false;
    float bloomIntensity = 1, bloomThreshold = 0.5f;
    bool useGodRay = false;
    float godRayIntensity = 0;
    int blurIteration = 0;
    float godrayThreshold = 0;
    vec2 godRayDirection{0.5f};
    bool useDepthOfField = false;
    float focusDepth = 0, blendAtten = 0.05f;
    Color fogColor{0, 0, 0, 0}, heightFogColor{0, 0, 0, 0};
    bool useHeightFog = false;
    float rootHeight = 0, heightStart = 0, heightEnd = -1;
    bool useHeightFogNoise = false;
    engine::Ref<engine::Texture> heightFogNoiseTex;
    vec2 noiseSpeed{0};
    bool useGlobalFog = false;
    float fogStart = 0, fogEnd = 100, fogPow = 1;
    bool useColorCorrection = false;
    engine::Ref<engine::Texture> lutTexture;
    bool useAntiAliasing = false, useSoftParticles = false;
    float metallicSpecularTerm = 1;
    bool useRainSmooth = false;
    vec2 rainSmooth{1};
    Color sky{0, 0, 0, 1}, middle{0.5f, 0.5f, 0.5f, 1}, ground{0, 0, 0, 1};
    bool useShadow = true;
    float shadowSoftness = 0.5f, shadowDistance = 40;
};

/// Gives the scene back the lightmaps that its template carries, when it wakes.
class LightmapLoader : public engine::Component {
public:
    struct Element {
        engine::Ref<engine::Texture> near, far;  // the directional one, the coloured one
    };
    std::vector<Element> lightmapElements;
    void Load();
    void Save();
    void WhenCreated() override { Load(); }
};

/// The same for each renderer's place in the lightmaps.
class LightmapRenderLoader : public engine::Component {
public:
    std::vector<engine::Ref<engine::Renderer>> renders;
    std::vector<int> indexes;
    std::vector<engine::vec4> offsets;
    void Load();
    void Save();
    void WhenCreated() override { Load(); }
};
