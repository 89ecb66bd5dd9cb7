#pragma once
#include <array>
#include <vector>

#include "engine/graphics/light.h"
#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"

/// The lighting of the active scene, read from its file when it becomes active, and changed by scripts at any time:
/// engine.RenderSettings.fogColor = {r = 0.5, g = 0.6, b = 0.7}
///
/// In a scene's "settings", all of it optional; colours are sRGB:
///     "ambientSky": [r, g, b], "ambientEquator", "ambientGround", "ambientIntensity": 1, "reflectionIntensity": 1,
///     "emissionIntensity": 1, "reflection": "town/around.png", "subtractiveShadowColor": [r, g, b],
///     "fog": true, "fogMode": 1 linear, 2 exponential, 3 squared, "fogColor", "fogStart", "fogEnd", "fogDensity",
///     "skybox": "town/sky.mat", "sun": "root/light/sun",
///     "lightmaps": [{"color": "a.png", "direction": "b.png", "shadowMask": "c.png"}]
namespace engine {

class World;

enum class FogMode { Linear = 1, Exponential = 2, ExponentialSquared = 3 };

struct Lightmap {
    Ref<Texture> color, direction, shadowMask;
};

class RenderSettings {
public:
    explicit RenderSettings(World& world);
    ~RenderSettings();
    /// That of the current world.
    static RenderSettings& Current();

    /// None: the brightest directional light is the sun.
    Ref<Light> sun;
    Color ambientSky{0.6f, 0.68f, 0.78f, 1}, ambientEquator{0.45f, 0.48f, 0.5f, 1},
        ambientGround{0.2f, 0.19f, 0.17f, 1};
    float ambientIntensity = 1;
    float reflectionIntensity = 1;
    /// Of all that shines by itself: lit windows hardly show by day.
    float emissionIntensity = 1;
    /// What shiny things mirror, a cube; none: the sky, without one the three ambient colours.
    Ref<Texture> reflection;
    Color subtractiveShadowColor{0.42f, 0.478f, 0.627f, 1};
    bool fog = false;
    FogMode fogMode = FogMode::Linear;
    Color fogColor{0.5f, 0.5f, 0.5f, 1};
    float fogStart = 0, fogEnd = 300, fogDensity = 0.01f;
    float fogPower = 1;  // of linear fog: above 1 it gathers towards its end
    Ref<Material> skybox;
    std::vector<Lightmap> lightmaps;

    /// Nine coefficients a colour, linear, as the shaders want them: see `Probe`. Worked out from the three colours
    /// unless they are set.
    using Harmonics = std::array<vec3, 9>;
    Harmonics AmbientProbe() const;
    void SetAmbientProbe(const Harmonics& probe) { probe_ = probe, ownProbe_ = true; }
    /// The seven vectors of a probe that shaders read.
    static std::array<vec4, 7> Pack(const Harmonics& probe);

    /// Back to what a scene without settings has.
    void Reset();
    void Read(const class Json& settings, const std::string& path);

private:
    void FindSun(const class Scene& scene);
    World& world_;
    Harmonics probe_{};
    bool ownProbe_ = false;
};
}  // namespace engine
