#pragma once
#include <array>
#include <span>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/draw_item.h"
#include "engine/graphics/light.h"

/// What a camera sees: its items, its lights with the list of them around each object, and the shadows of a light.
/// Kept and filled anew each time, so that a warm one allocates nothing.
namespace engine {

class RenderContext;
class Rendering;

struct CullingParameters {
    Camera* camera = nullptr;
    mat4 view{1}, projection{1};
    vec3 position{0}, forward{0, 0, 1};
    int cullingMask = -1;
    std::array<float, 32> layerDistances{};
    bool orthographic = false;
    float farPlane = 1000;
    int maxLights = 32;
    float shadowDistance = 60;
    vec2 pixels{1};  // size of the picture
    Rect wanted{0, 0, 1, 1};
    float blur = 1;
    /// How far a coarser level of a mesh may lie beside the full one, in pixels. 0: only full ones.
    float meshError = 0.5f;
    static CullingParameters Of(Camera& camera);
    /// How much of what is so far away a pixel shows, in metres.
    float Pixel(float distance) const {
        return 2 * blur / std::max(std::abs(projection[1][1]) * pixels.y, 1e-6f) * (orthographic ? 1 : distance);
    }
};

struct VisibleLight {
    Ref<Light> light;
    LightType type = LightType::Directional;
    vec4 finalColor{0};  // linear, times its intensity
    mat4 toWorld{1};
    float range = 0, spotAngle = 0;
    int cullingMask = -1;
    float importance = 1;
    vec3 Forward() const { return vec3(toWorld[2]); }
    vec3 Position() const { return vec3(toWorld[3]); }
};

/// What an object's programs and culling depend on.
enum ItemVariant : uint8_t {
    kLightmapped = 1,
    kUnshadowed = 2,    // no shadow of the main light falls on it
    kStillShadows = 4,  // none of a moving caster
    kDistant = 8,       // its points may work out the light and the fog
    kMirrored = 16,
};

/// What is kept of an item beside itself, for sorting and drawing.
struct ItemInfo {
    uint64_t order = 0;  // sorting layer, sorting order and queue in its upper bits
    uint32_t use = 0;    // of its material, see RenderContext
    uint32_t geometry = 0;
    float depth = 0;    // along the camera's view
    int16_t queue = 0;  // -1: there is nothing to draw
    uint8_t layer = 0;
    uint8_t variant = 0;  // of `ItemVariant`
};
struct ItemSet {
    std::vector<DrawItem> items;
    std::vector<ItemInfo> info;
    void Clear() { items.clear(), info.clear(); }
};

/// One cascade of a directional light's shadow.
struct ShadowSplit {
    vec4 sphere{0};  // centre and radius of what it covers
    mat4 viewProjection{1};
    float texel = 0;  // of the map, in metres; 0: nothing
    vec3 forward{0};  // of the light
};

/// Chooses the levels of an object's meshes by how much of a metre a pixel shows there.
void ChooseLevels(std::span<DrawItem> items, Renderer& renderer, float metres);

/// `renderer.AddItems`; one that fails is logged and costs only its own picture.
void AddItemsOf(Renderer& renderer, const vec3& cameraPosition, std::vector<DrawItem>& items);

class CullingResults {
public:
    CullingParameters parameters;
    Frustum frustum;
    ItemSet set;
    std::vector<VisibleLight> lights;  // directional ones first, then by what they do to the picture
    /// For each visible light its number in the shaders' arrays, -1 for none. Set by who fills those arrays.
    std::vector<int> lightIndexMap;

    /// Finds all of it; marks renderers as seen.
    void Fill(RenderContext& context, const CullingParameters& parameters);

    /// Texels at the rim of a split that lighting.glsl leaves to the next one: at their end nothing is drawn.
    static constexpr int shadowRim = 12;
    /// Of what can throw a shadow into the shadow distance; false when nothing can.
    bool ShadowCasterBounds(int light, Bounds& bounds);
    /// View, projection and covered sphere of split `split` of `count`; the ratios end the first three splits, as parts
    /// of the shadow distance. The texels stay where they are in the world while the camera moves. False when the split
    /// is empty or nothing throws a shadow into it. With a margin the split covers so much more all around, as a part
    /// of its radius, and the results of an earlier call stay as they are for as long as they fit inside the rim.
    bool DirectionalShadow(int light, int split, int count, vec3 ratios, int resolution, float nearPlane, mat4& view,
                           mat4& projection, ShadowSplit& data, float margin = 0);
    /// The strongest lights on a box, at most four, as numbers of the map; -1 behind the last.
    int LightsOn(const Bounds& bounds, int layer, int most, vec4& indices) const;

private:
    void FillLights(Rendering& rendering);
    Rendering* rendering_ = nullptr;
    std::vector<std::pair<std::pair<float, size_t>, VisibleLight>>
        found_;  // strongest first, then in order of enabling
    int castersOf_ = -1;
    Bounds casters_;
    bool anyCasters_ = false;
};
}  // namespace engine
