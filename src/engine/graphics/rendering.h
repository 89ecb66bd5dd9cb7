#pragma once
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/base/text_map.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/draw_item.h"
#include "engine/graphics/light.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/asset.h"

/// What a world draws: its cameras, renderers, lights and item sources, and the pipeline that draws them in the frame's
/// draw stage. Made by the first camera, renderer or light.
/// The pipeline comes from an asset: the one that was set, else the package's resources/Data/pipeline.asset, else the
/// one that is described as "engine.DefaultPipeline".
/// Example: world.Get<Rendering>().DrawNow(mesh, material, place, layer);   // for every camera of this frame
namespace engine {

class Mesh;
class RenderContext;

/// Draws cameras. Made by its asset, ended when the asset changes or the world ends.
class RenderPipeline {
public:
    virtual ~RenderPipeline() = default;
    /// Once a frame with all enabled cameras; with a single one when it is drawn out of turn.
    virtual void Render(RenderContext& context, std::vector<Camera*>& cameras) = 0;

protected:
    // What a pipeline raises around its work: `Rendering`'s notifications, and the calls of a camera and its parts.
    static void BeginFrame(const std::vector<Camera*>& cameras);
    static void EndFrame(const std::vector<Camera*>& cameras);
    static void BeginCamera(Camera& camera);  // its parts may give it another target, view or projection
    static void EndCamera(Camera& camera);    // what it drew into its target texture is there
};

class RenderPipelineAsset : public Asset {
public:
    virtual std::unique_ptr<RenderPipeline> MakePipeline() = 0;
};

class Rendering {
public:
    explicit Rendering(World& world);
    ~Rendering();
    static Rendering& Current();
    static Rendering* Existing();

    /// None: the default one. Takes effect at the next drawn frame.
    void SetPipelineAsset(RenderPipelineAsset* asset);
    /// Made if need be; none when there is no asset that makes one.
    RenderPipeline* Pipeline();
    void DropPipeline() { pipeline_.reset(); }

    /// Draws all enabled cameras onto the screen and their textures. The frame calls it.
    void DrawFrame();
    void DrawCamera(Camera& camera);

    int64_t DrawnFrames() const { return drawnFrames_; }

    Event<> frameBegins, frameEnds;
    Event<Camera*> cameraBegins, cameraEnds;

    // --- drawn once, for every camera of this frame; the arguments are copied ---
    void DrawNow(Mesh& mesh, Material* material, const mat4& place, int layer = 0, int subMesh = 0,
                 const PropertyBlock* values = nullptr, Camera* onlyCamera = nullptr);
    /// Arrays in `values` have one entry for each matrix, where the shader calls them `own`.
    void DrawInstanced(Mesh& mesh, int subMesh, Material* material, std::span<const mat4> places,
                       const PropertyBlock* values = nullptr, int layer = 0);

    /// For sprites, lines and trails without a material: picture times vertex colour, blended.
    Material* SpriteMaterial();

    void AddSource(ItemSource& source) { sources_.push_back(&source); }
    void RemoveSource(ItemSource& source) { std::erase(sources_, &source); }

    /// For what fails while a frame is drawn and costs the others nothing. Said once while it goes on: what is broken
    /// fails again in every frame.
    void Report(std::string_view place, const std::exception& error);
    void Report(const Component& place, const std::exception& error) { Report(place.Describe(), error); }

    /// Kept for scripts that ask: lights are always linear, and equal objects always drawn together.
    bool lightsUseLinearIntensity = true, useBatcher = true;

    /// Lists of what is enabled, in order of enabling. Null where one has gone.
    const std::vector<Renderer*>& Renderers() const { return renderers_; }
    const std::vector<Light*>& Lights() const { return lights_; }
    const std::vector<Camera*>& Cameras() const { return cameras_; }

private:
    friend class Renderer;
    friend class Light;
    friend class Camera;
    friend class CullingResults;
    struct Transient {
        DrawItem item;
        int part = 0;
        Ref<Camera> only;
        bool onlyOne = false;
        Ref<Mesh> mesh;
        Ref<Material> material;
        gpu::PropertyTable values;
        std::vector<mat4> places;
    };
    Transient& NewTransient(Mesh& mesh, int subMesh, Material* material, const PropertyBlock* values, int layer);
    void Add(Renderer& renderer);
    void Remove(Renderer& renderer);
    void CloseHoles();
    void Draw(std::vector<Camera*>& cameras);
    void TellVisibility();
    void MissCameras();

    World& world_;
    int stage_ = 0;
    Ref<RenderPipelineAsset> asset_, default_, madeFrom_;
    std::unique_ptr<RenderPipeline> pipeline_;
    std::unique_ptr<RenderContext> context_;
    std::vector<Renderer*> renderers_;
    size_t rendererHoles_ = 0;
    std::vector<Light*> lights_;
    std::vector<Camera*> cameras_, frameCameras_;
    std::vector<ItemSource*> sources_;
    std::vector<std::unique_ptr<Transient>> transients_;  // the first `transientCount_` are this frame's
    size_t transientCount_ = 0;
    Ref<Material> spriteMaterial_;
    std::vector<Ref<Renderer>> seen_, seenBefore_;
    int64_t drawnFrames_ = 1;
    bool drawing_ = false, complained_ = false;
    int framesUnseen_ = 0;  // since the last camera went
    double unseenSince_ = 0;
    bool missed_ = false;
    struct Fault {
        std::string text;
        int64_t frame = 0;
    };
    TextMap<Fault> faults_;  // the last one of each place
};
}  // namespace engine
