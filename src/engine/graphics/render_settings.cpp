/*
 * Keeps the lighting of a world's active scene and turns its three ambient colours into
 * coefficients for shaders. When another scene becomes active, the handler made in the constructor
 * puts everything back to the defaults, reads the scene's settings over them and looks for the sun
 * if the scene has objects by then; once the scene is loaded, a sun that is still missing is
 * looked for again. Reading counts on the reset before it, because absent values are left alone
 * and lightmaps are appended. The descriptions at the end let scripts reach the same fields
 * through the current world.
 */
#include "engine/graphics/render_settings.h"

#include <algorithm>

#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

RenderSettings::RenderSettings(World& world) : world_(world) {
    // Its settings hold before the first object of a scene is made; what the objects change then stays.
    auto show = [this](Scene* scene) {
        // Comes before the test for a scene, so that without one the defaults hold and nothing of
        // the last scene stays.
        Reset();
        if (!scene) return;
        Read(scene->settings, scene->path);
        // Without objects the search could only fail and warn; the handler of `sceneLoaded` makes
        // up for it.
        if (!scene->Roots().empty()) FindSun(*scene);
    };
    world.activeSceneChanged.Add(show);
    // A scene becomes active before its objects are made, and they may change its lighting.
    world.sceneLoaded.Add([this](Scene* scene) {
        // A sun that is already set stays, be it found on activation or chosen by a script while
        // the objects were made. Scenes loaded beside the active one don't count.
        if (scene && scene == &world_.ActiveScene() && !sun) FindSun(*scene);
    });
    // A scene that was active before this object existed sent its event too early to be heard
    // here, so it is shown now.
    if (!world.Scenes().empty()) show(&world.ActiveScene());
}
RenderSettings::~RenderSettings() = default;
RenderSettings& RenderSettings::Current() {
    return World::Current().Get<RenderSettings>();
}

// These values repeat the initialisers in the class and must stay equal to them; otherwise a new
// world and a scene without settings would be lit differently.
void RenderSettings::Reset() {
    sun = nullptr;
    ambientSky = {0.6f, 0.68f, 0.78f, 1}, ambientEquator = {0.45f, 0.48f, 0.5f, 1},
    ambientGround = {0.2f, 0.19f, 0.17f, 1};
    ambientIntensity = reflectionIntensity = emissionIntensity = 1;
    subtractiveShadowColor = {0.42f, 0.478f, 0.627f, 1};
    fog = false;
    fogMode = FogMode::Linear;
    fogColor = {0.5f, 0.5f, 0.5f, 1};
    fogStart = 0, fogEnd = 300, fogDensity = 0.01f, fogPower = 1;
    skybox = nullptr, reflection = nullptr;
    lightmaps.clear();
    // The old coefficients may stay in `probe_`: they aren't read until `SetAmbientProbe`
    // overwrites them and sets this again.
    ownProbe_ = false;
}

void RenderSettings::Read(const Json& settings, const std::string& path) {
    // Serves only the warning below. A key that is read but not listed here would still be
    // reported as unknown. "sun" is listed although `FindSun` reads it, and "comment" is accepted
    // without being used.
    static const std::vector<std::string> known{"ambientSky",
                                                "ambientEquator",
                                                "ambientGround",
                                                "ambientIntensity",
                                                "reflectionIntensity",
                                                "emissionIntensity",
                                                "reflection",
                                                "fog",
                                                "fogMode",
                                                "fogColor",
                                                "fogStart",
                                                "fogEnd",
                                                "fogDensity",
                                                "skybox",
                                                "sun",
                                                "lightmaps",
                                                "subtractiveShadowColor",
                                                "comment"};
    for (auto& [key, value] : settings.Members())
        if (std::ranges::find(known, key) == known.end())
            Warn("{}:{}: a scene's settings have no \"{}\"{}", path, value.line, key, DidYouMean(key, known));
    // Anything but an array leaves the colour as it was. Three numbers give an alpha of 1.
    auto color = [&](const char* key, Color& to) {
        const Json& json = settings[key];
        if (json.IsArray())
            to = {json[0].Float(), json[1].Float(), json[2].Float(), json.size() > 3 ? json[3].Float() : 1};
    };
    auto number = [&](const char* key, float& to) { to = settings[key].Float(to); };
    // A value that isn't text leaves the reference alone. A text that leads to nothing, or to an
    // asset of another type, empties it and warns.
    auto asset = [&]<class T>(const Json& json, Ref<T>& to) {
        if (!json.IsText()) return;
        to = world_.findAsset ? dynamic_cast<T*>(world_.findAsset(json.Text(), TypeFor<T>())) : nullptr;
        if (!to) Warn("{}:{}: there is no {} \"{}\"; left out", path, json.line, TypeFor<T>().name, json.Text());
    };
    color("ambientSky", ambientSky), color("ambientEquator", ambientEquator), color("ambientGround", ambientGround);
    color("subtractiveShadowColor", subtractiveShadowColor), color("fogColor", fogColor);
    number("ambientIntensity", ambientIntensity), number("reflectionIntensity", reflectionIntensity);
    number("emissionIntensity", emissionIntensity);
    number("fogStart", fogStart), number("fogEnd", fogEnd), number("fogDensity", fogDensity);
    fog = settings["fog"].Bool(fog);
    // Clamped as a wide integer before the cast, so the result is one of the three modes: 0
    // becomes 1 (linear), 7 becomes 3 (squared).
    fogMode = FogMode(std::clamp<int64_t>(settings["fogMode"].Int(int64_t(fogMode)), 1, 3));
    asset(settings["skybox"], skybox), asset(settings["reflection"], reflection);
    for (const Json& entry : settings["lightmaps"]) {
        Lightmap map;
        asset(entry["color"], map.color), asset(entry["direction"], map.direction),
            asset(entry["shadowMask"], map.shadowMask);
        // Added even when its textures weren't found, so that the others keep their index in the
        // scene's list.
        lightmaps.push_back(map);
    }
}

// Takes the first light that fits the path. "root/light/sun" is split at the first slash: a root
// named "root" is sought, then "light/sun" beneath it. Without a slash the root itself must have
// the light. Several roots may share a name, so a failure goes on to the next.
void RenderSettings::FindSun(const Scene& scene) {
    const Json& json = scene.settings["sun"];
    if (!json.IsText()) return;
    std::string path = json.Text();  // its objects need not be active yet
    auto slash = path.find('/');
    for (SceneObject* object : scene.Roots()) {
        if (object->name != path.substr(0, slash)) continue;
        if (slash != path.npos) object = object->Find(path.substr(slash + 1));
        if (object && (sun = object->GetComponent<Light>())) return;
    }
    Warn("{}:{}: there is no light at \"{}\"; the brightest directional light is the sun", scene.path, json.line,
         json.Text());
}

// --- ambient light ---------------------------------------------------------------------------------------------------

/// Order: 1, y, z, x, xy, yz, 3z² - 1, xz, x² - y². Light on a surface = sum of coefficient times function of its
/// normal.
RenderSettings::Harmonics RenderSettings::AmbientProbe() const {
    // Coefficients that were set are returned as they are; neither the three colours nor
    // `ambientIntensity` affect them.
    if (ownProbe_) return probe_;
    auto linear = [&](Color c) {
        using gpu::SrgbToLinear;
        // The intensity scales linear light, so 2 is twice as bright; on the sRGB values it
        // wouldn't be.
        return vec3(SrgbToLinear(c.r), SrgbToLinear(c.g), SrgbToLinear(c.b)) * ambientIntensity;
    };
    // For example, with linear sky 1, equator 0.4 and ground 0: b = 0.5, mean = 0.5, c = 0.0667, a
    // = 0.4333. Up gives a + b + c = 1, sideways a - c / 2 = 0.4, down a - b + c = 0.
    vec3 sky = linear(ambientSky), equator = linear(ambientEquator), ground = linear(ambientGround);
    // Hits the three colours for normals that point up, to the side and down: a + b y + c (3y² - 1) / 2, written with
    // z² = 1 - x² - y².
    vec3 b = (sky - ground) * 0.5f, mean = (sky + ground) * 0.5f, c = (mean - equator) * (2.0f / 3),
         a = equator + c * 0.5f;
    Harmonics probe{};
    probe[0] = a;
    probe[1] = b;
    // y² = 1/3 - (3z² - 1)/6 - (x² - y²)/2
    vec3 square = c * 1.5f;
    // A third of `square` is c / 2, so both terms cancel but for rounding and the constant stays
    // a.
    probe[0] += square * (1.0f / 3) - c * 0.5f;
    probe[6] = -square * (1.0f / 6);
    probe[8] = -square * 0.5f;
    return probe;
}

// Regroups the coefficients so that a shader gets each channel by dot products. 3z² - 1 is split:
// its -1 goes into the constant, its 3 into the factor of z². In the example above the constant
// becomes 0.4333 + 0.0167 = 0.45 and the factor of z² -0.05, which gives the equator's 0.4 again
// for a normal along z.
std::array<vec4, 7> RenderSettings::Pack(const Harmonics& probe) {
    std::array<vec4, 7> packed{};
    for (int channel = 0; channel < 3; ++channel) {
        // x, y, z, 1; then xy, yz, zz, zx.
        packed[size_t(channel)] = {probe[3][channel], probe[1][channel], probe[2][channel],
                                   probe[0][channel] - probe[6][channel]};
        packed[size_t(channel) + 3] = {probe[4][channel], probe[5][channel], probe[6][channel] * 3, probe[7][channel]};
    }
    // The one function left over, x² - y², has its three channels together in one vector.
    packed[6] = vec4(probe[8], 0);
    return packed;
}

// --- description -----------------------------------------------------------------------------------------------------

DESCRIBE(FogMode) {
    // `Read` clamps to the range of these values, so a further mode needs its upper limit raised
    // as well.
    type.Value("Linear", FogMode::Linear);
    type.Value("Exponential", FogMode::Exponential);
    type.Value("ExponentialSquared", FogMode::ExponentialSquared);
}
DESCRIBE(Lightmap) {
    type.Fields<&Lightmap::color, &Lightmap::direction, &Lightmap::shadowMask>();
}
template <auto member>
static auto GetRenderSetting() {
    // Returns a copy, because `auto` drops the reference: changing the result doesn't change the
    // setting until it is set again.
    return RenderSettings::Current().*member;
}
template <auto member, class T>
static void SetRenderSetting(const T& value) {
    RenderSettings::Current().*member = value;
}
template <auto member>
static void DescribeRenderSetting(Describer<RenderSettings>& type, const char* name) {
    using T = typename detail::MemberType<decltype(member)>::Type;
    type.template StaticProperty<&GetRenderSetting<member>, &SetRenderSetting<member, T>>(name);
}
// The properties are static: each access asks for the current world's settings anew, so scripts
// need no object and hold none that could belong to another world.
DESCRIBE(RenderSettings) {
    type.Summary("Lighting of the active scene.");
    DescribeRenderSetting<&RenderSettings::sun>(type, "sun");
    DescribeRenderSetting<&RenderSettings::ambientSky>(type, "ambientSky");
    DescribeRenderSetting<&RenderSettings::ambientEquator>(type, "ambientEquator");
    DescribeRenderSetting<&RenderSettings::ambientGround>(type, "ambientGround");
    DescribeRenderSetting<&RenderSettings::ambientIntensity>(type, "ambientIntensity");
    DescribeRenderSetting<&RenderSettings::reflectionIntensity>(type, "reflectionIntensity");
    DescribeRenderSetting<&RenderSettings::emissionIntensity>(type, "emissionIntensity");
    DescribeRenderSetting<&RenderSettings::reflection>(type, "reflection");
    DescribeRenderSetting<&RenderSettings::subtractiveShadowColor>(type, "subtractiveShadowColor");
    DescribeRenderSetting<&RenderSettings::fog>(type, "fog");
    DescribeRenderSetting<&RenderSettings::fogMode>(type, "fogMode");
    DescribeRenderSetting<&RenderSettings::fogColor>(type, "fogColor");
    DescribeRenderSetting<&RenderSettings::fogStart>(type, "fogStart");
    DescribeRenderSetting<&RenderSettings::fogEnd>(type, "fogEnd");
    DescribeRenderSetting<&RenderSettings::fogDensity>(type, "fogDensity");
    DescribeRenderSetting<&RenderSettings::skybox>(type, "skybox");
    DescribeRenderSetting<&RenderSettings::lightmaps>(type, "lightmaps");
}
}  // namespace engine

GROWS(engine::RenderSettings::lightmaps);
