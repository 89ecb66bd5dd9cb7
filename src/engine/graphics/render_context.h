#pragma once
#include <array>
#include <span>
#include <vector>

#include "engine/graphics/command_buffer.h"
#include "engine/graphics/culling.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/skin_pose.h"

/// Where a pipeline draws: everything is executed when it is called, so values set between two calls hold for the
/// second. Example:
///     context.Cull(CullingParameters::Of(camera), results);
///     context.SetupCamera(camera);
///     context.DrawRenderers(results, {.tags = {"UniversalForward"}, .sorting = Sorting::Opaque}, {0, 2500});
namespace engine {

enum class Sorting : uint8_t {
    None,         // in any order: fewest draws
    Opaque,       // sorting layer and order, queue, roughly front to back, fewest changes
    Transparent,  // sorting layer and order, queue, back to front
};

/// What shaders get for each object: see the names that begin with "eng_" and "obj_" in the shaders' include file.
enum ObjectData : uint32_t {
    kLightProbes = 1,
    kReflectionProbes = 2,
    kLightmaps = 4,
    kLightData = 8,
    kLightIndices = 16,
    kOcclusionProbes = 32,
    kShadowMask = 64,
    kLitObjects = 127,
};

struct DrawingSettings {
    /// For each item, the passes with the first tag, then those with the second... A pass without a tag has
    /// "SRPDefaultUnlit".
    gpu::Name tags[4];
    Sorting sorting = Sorting::None;
    uint32_t objectData = 0;  // of `ObjectData`
    int mainLight = 0;
    bool dynamicBatching = true, instancing = true;
};
struct FilteringSettings {
    int fromQueue = 0, toQueue = 5000;
    int layerMask = -1;
    uint32_t renderingLayers = ~0u;  // those that share a bit with it
};

/// The time as shaders read it: t / 20, t, 2 t, 3 t; its sines and cosines; the length of a frame; t, sine, cosine.
std::array<vec4, 5> ShaderTimes(const struct Clock& clock);
/// Where they read it: "_Time", "_SinTime", "_CosTime", "eng_DeltaTime", "_TimeParameters".
const std::array<gpu::Name, 5>& ShaderTimeNames();

class RenderContext {
public:
    explicit RenderContext(World& world);
    ~RenderContext();

    void Cull(const CullingParameters& parameters, CullingResults& results);
    /// Sets the shader values of its place, view and surroundings, and the time; the viewport, too, when its own target
    /// is bound.
    void SetupCamera(Camera& camera);
    void Execute(const CommandBuffer& buffer);
    void DrawRenderers(CullingResults& results, const DrawingSettings& settings, const FilteringSettings& filter);
    /// What throws a shadow into the split, with the passes tagged "ShadowCaster" and the present view and viewport.
    /// Answers the part of the split that it lies in: least x and y, largest x and y, from -1 to 1.
    /// Still casters are those that haven't changed for a while; of them all are drawn, of the others those whose
    /// shadow can be seen.
    enum class Casters { All, Still, Moving };
    vec4 DrawShadows(CullingResults& results, int light, const ShadowSplit& split, Casters which = Casters::All);
    /// Changes when what the still casters show in the split does.
    uint64_t StillCasters(CullingResults& results, int light, const ShadowSplit& split);
    /// Lets what no shadow can fall on be drawn without looking for one: what lies beyond the distance, and, for those
    /// of moving casters, outside the parts of the splits that `DrawShadows` told.
    void NarrowShadows(CullingResults& results, float distance, std::span<const ShadowSplit> splits,
                       std::span<const vec4> moving) const;
    /// The scene's sky, behind everything.
    void DrawSkybox(Camera& camera);
    void Submit();

    /// Whether anything in these queues has a pass with the tag.
    static bool Shows(const CullingResults& results, gpu::Name tag, int fromQueue = 0);
    /// Whether its shaders name a global value, such as the copy of the picture's depths; those that also name what
    /// they read in its stead don't count.
    static bool Reads(const CullingResults& results, std::string_view value, int fromQueue = 0,
                      std::string_view unless = {});
    /// Whether anything has this texture on it, by its material, values of its own or a global one.
    bool Shows(const CullingResults& results, gpu::TextureId texture) const;

    /// The texture behind an id; none when a temporary isn't there.
    gpu::TextureId Resolve(const TargetId& target) const;
    /// Takes back the temporaries that weren't released.
    void ReleaseTemporaries();

    /// The one that was set up last.
    Camera* GetCamera() const { return camera_.Get(); }
    World& GetWorld() const { return world_; }
    Graphics& GetGraphics() const { return graphics_; }

    /// Of the last `DrawRenderers` or `DrawShadows`, for tests and the debug panels.
    struct Counts {
        size_t items = 0, draws = 0;
    };
    Counts counts;

private:
    struct PassState {
        int32_t pass;
        uint64_t stamp;
        gpu::RenderState state;
    };
    /// A material as it is used in this culling.
    struct Use {
        Material* material = nullptr;
        uint32_t slot = 0, generation = 0;
        gpu::Shader* shader = nullptr;
        const gpu::PropertyTable* values = nullptr;
        int32_t queue = 0;
        uint32_t family = 0;     // the same for all materials of a shader
        uint32_t rank = 0;       // among those that this draw has, by family
        bool shadowed = false;   // one of `passes` shows shadows
        bool coarse = false;     // one of `passes` is simpler for what is far away
        float lines = -1;        // how wide they are, when `passes` draw nothing else
        bool fading = false;     // the material has begun to disappear
        bool dissolves = false;  // it does near the eye, and before what the camera looks at
        uint64_t fresh = 0;      // the preparation that looked it up last
        uint64_t call = 0;       // the draw that `passes` are of
        std::vector<int32_t> passes;
        std::vector<PassState> states;
        std::vector<vec4> own;  // its values for what the shader leaves to each object
        uint64_t ownOf = 0;     // their stamp
    };
    struct Batch {
        uint32_t item = 0;  // in the set
        uint32_t count = 1;
        uint32_t instance = 0;        // the first one's number among the item's
        const mat4* world = nullptr;  // when there is one
        uint32_t record = 0;          // first row of the first one's in `records_`
        uint32_t variant = 0;         // of `ItemVariant`, as far as this draw tells them apart
        SkinPoses::Place pose;
        vec4 lights{-1};
        int32_t lightCount = 0;
        bool instanced = false;
        bool recorded = false;  // all values of the objects' own are in their records
    };
    struct Key {
        uint64_t key;
        uint32_t item;
    };

    template <class F>
    void EachCaster(CullingResults& results, int light, const ShadowSplit& split, F&& use);

    friend class CullingResults;
    /// Looks materials up anew from here on.
    void BeginItems() { ++preparation_, lastMaterial_ = nullptr, anyLast_ = false; }
    /// Works out the keys of the items that were added since the last call, while they and their renderer are at hand.
    void PrepareItems(ItemSet& set, vec3 position, vec3 forward, float toFocus = 0);
    uint32_t UseOf(Material* material);
    void FindPasses(Use& use, const DrawingSettings& settings);
    void Draw(ItemSet& set, const CullingResults& results, const DrawingSettings& settings,
              const FilteringSettings& filter);
    void CollectKeys(const ItemSet& set, const CullingResults& results, const DrawingSettings& settings,
                     const FilteringSettings& filter);
    uint32_t VariantOf(const ItemInfo& info, const DrawingSettings& settings) const;
    void MakeBatches(const ItemSet& set, const CullingResults& results, const DrawingSettings& settings);
    void InstanceNeighbours(const ItemSet& set);
    void DrawBatches(const ItemSet& set, const DrawingSettings& settings);
    void SortKeys();
    void SortEqualKeys(const ItemSet& set);
    const std::vector<vec4>& OwnValues(Use& use);
    bool OnlyRecorded(const Use& use, const gpu::PropertyTable* values) const;
    void AddRecord(Use& use, const DrawItem& item, const mat4& world, const Batch& batch, size_t instance = 0);
    void AddRecords(Use& use, const DrawItem& item, Batch& batch);
    uint32_t MostInstances(const Use& use) const;
    /// Where shaders find them, as "obj_Record" wants it.
    std::array<int32_t, 2> SendRecords(uint32_t first, uint32_t count, uint32_t rows);
    const gpu::RenderState& StateOf(Use& use, int32_t pass, const gpu::PropertyTable* values);
    const gpu::PropertyTable* LightmapTable(int index);
    void SetViewProjection(const mat4& view, const mat4& projection);
    void DrawPasses(const CommandBuffer::Command& command, const CommandBuffer& buffer);
    void SetReflection();
    void DrawSky(Material& material);
    gpu::TextureId SkyCube();
    gpu::TextureId AmbientCube();
    void ReleaseTemporary(gpu::Name name);
    void BlitTo(const CommandBuffer::Command& command);
    void BindTarget(const CommandBuffer::Command& command);
    void Clear(const CommandBuffer::Command& command, const float* numbers);
    /// What the last target's commands said isn't needed.
    void DropUnstored();
    const gpu::KeywordSet& Keywords(uint32_t variant);

    World& world_;
    Graphics& graphics_;
    Ref<Camera> camera_;
    gpu::Rect cameraRect_;   // its place on its target
    bool mirrored_ = false;  // the camera's view, not that of the lights before it
    std::vector<std::pair<gpu::Name, gpu::TextureId>> temporaries_;
    void Enter(const gpu::Target& target);
    std::vector<gpu::TextureId> fresh_;  // temporaries that nothing was drawn into
    gpu::TextureId unstored_[2];         // bound targets whose contents end with the next one

    std::vector<Use> uses_;
    std::vector<uint32_t> usesOfCall_;
    std::vector<const gpu::Shader*> families_;
    std::vector<uint32_t> useOfSlot_;  // by the material's object slot, plus one
    uint64_t preparation_ = 0, call_ = 0;
    const Material* lastMaterial_ = nullptr;
    uint32_t lastUse_ = 0;
    bool anyLast_ = false;
    std::vector<Key> keys_, otherKeys_;
    std::vector<Batch> batches_;
    std::vector<vec4> records_;                             // see `gpu::kRecordRows`
    std::vector<gpu::Owned<gpu::BufferId>> recordBuffers_;  // by their size
    size_t sentFrom_ = 0, sentTo_ = 0;                      // the rows that the device has
    ItemSet casters_;
    gpu::KeywordSet variants_[16];
    uint32_t variantsKnown_ = 0;
    std::vector<gpu::PropertyTable> lightmapTables_;
    struct SkyState {
        uint32_t slot = 0, generation = 0;
        uint64_t values = 0;
        vec4 sunPlace{0}, sunColor{0};
        bool operator==(const SkyState&) const = default;
    } skyState_;  // that `skyCube_` shows
    gpu::Owned<gpu::TextureId> skyCube_;
    gpu::Owned<gpu::TextureId> ambientCube_;  // a pixel a side
    std::array<uint64_t, 6> ambientSides_{};
    gpu::RenderState scratchState_;
};
}  // namespace engine
