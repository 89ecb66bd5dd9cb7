/*
 * Runs a world's draw stage. Renderers enter and leave a list here, and one-off draws are
 * collected until the frame comes; DrawFrame then tidies the list, has the pipeline render the
 * cameras, drops the one-off draws and tells renderers whether they came into or went out of
 * sight. The frame counter ties this together: visibility and repeated error reports are both
 * judged by it, so it moves on only after the listeners have been told. The last part holds the
 * notifications that pipelines raise around their work, with errors in listeners caught one by
 * one.
 */
#include "engine/graphics/rendering.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/skin_pose.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Rendering::Rendering(World& world) : world_(world) {
    world.Get<Graphics>();  // outlives what draws
    stage_ = world.At(Stage::Draw, [this] { DrawFrame(); });
}
Rendering::~Rendering() {
    // The pipeline goes first, while the context and the default asset that may have made it are
    // still there. An asset that was set from outside isn't destroyed here.
    pipeline_.reset();
    context_.reset();
    Destroy(spriteMaterial_.Get());
    Destroy(default_.Get());
}
Rendering& Rendering::Current() {
    return World::Current().Get<Rendering>();
}
// For callers that may run when there is no world: they get null instead of a reference.
Rendering* Rendering::Existing() {
    return World::Exists() ? World::Current().Made<Rendering>() : nullptr;
}

// --- lists -----------------------------------------------------------------------------------------------------------

void Rendering::Add(Renderer& renderer) {
    // `place_` is the renderer's index in the list, which lets Remove find it without a search; -1
    // means that it isn't listed.
    renderer.place_ = int(renderers_.size());
    renderers_.push_back(&renderer);
}
void Rendering::Remove(Renderer& renderer) {
    if (renderer.place_ < 0) return;
    // The entry is nulled, not erased, so the indices of the others stay right and a loop over the
    // list isn't upset. Setting `place_` to -1 makes a second Remove do nothing.
    renderers_[size_t(std::exchange(renderer.place_, -1))] = nullptr;
    ++rendererHoles_;
    renderer.visible_ = false;
}
void Rendering::CloseHoles() {
    // Closing up touches the whole list, so it waits for at least 32 holes that make up at least
    // an eighth of it. A list of 256 is closed at 32 holes, one of 300 at 38, as 37 * 8 = 296 is
    // still too few. The order of enabling is kept.
    if (rendererHoles_ < 32 || rendererHoles_ * 8 < renderers_.size()) return;
    std::erase(renderers_, nullptr);
    for (size_t i = 0; i < renderers_.size(); ++i) renderers_[i]->place_ = int(i);
    rendererHoles_ = 0;
}

Material* Rendering::SpriteMaterial() {
    // Made at the first request and shared by all who ask, so a change to it shows in each of
    // them. It is destroyed with this object.
    if (!spriteMaterial_) {
        spriteMaterial_ = Material::Make("UI/Default");
        spriteMaterial_->name = "sprites";
    }
    return spriteMaterial_.Get();
}

// --- drawn once ------------------------------------------------------------------------------------------------------

Rendering::Transient& Rendering::NewTransient(Mesh& mesh, int subMesh, Material* material, const PropertyBlock* values,
                                              int layer) {
    // Entries are used again from frame to frame, so their tables and arrays needn't be built
    // anew; what an earlier use left must therefore be reset here. They are held by pointer so
    // that a returned reference stays good when the list grows.
    if (transientCount_ == transients_.size()) transients_.push_back(std::make_unique<Transient>());
    Transient& one = *transients_[transientCount_++];
    one.item = {};
    one.mesh = &mesh;
    one.material = material;
    one.onlyOne = false;
    if (values)
        one.values = values->values;
    else
        one.values.Clear();
    one.places.clear();
    one.part = subMesh;
    one.item.layer = layer;
    return one;
}
void Rendering::DrawNow(Mesh& mesh, Material* material, const mat4& place, int layer, int subMesh,
                        const PropertyBlock* values, Camera* onlyCamera) {
    Transient& one = NewTransient(mesh, subMesh, material, values, layer);
    one.item.world = place;
    one.only = onlyCamera;
    // Kept beside `only`, because a null reference alone can't tell "for all cameras" from "for
    // one that has gone".
    one.onlyOne = onlyCamera != nullptr;
}
void Rendering::DrawInstanced(Mesh& mesh, int subMesh, Material* material, std::span<const mat4> places,
                              const PropertyBlock* values, int layer) {
    Transient& one = NewTransient(mesh, subMesh, material, values, layer);
    one.places.assign(places.begin(), places.end());
}

// --- frame -----------------------------------------------------------------------------------------------------------

void Rendering::SetPipelineAsset(RenderPipelineAsset* asset) {
    // Just notes the asset. Pipeline() makes the change when it is next asked, so a call from
    // within a running pipeline doesn't end it here.
    asset_ = asset;
}

RenderPipeline* Rendering::Pipeline() {
    RenderPipelineAsset* asset = asset_.Get();
    if (!asset) {
        // After a failed search `complained_` stays set, so neither the search nor the error is
        // repeated in each frame. From then on an asset must be set for anything to be drawn.
        if (!default_ && !complained_) {
            static constexpr const char* kOfPackage = "resources/Data/pipeline.asset";
            // An asset of another type turns into null in the cast, and the described type is
            // tried next.
            if (world_.findAsset)
                default_ = dynamic_cast<RenderPipelineAsset*>(world_.findAsset(kOfPackage, TypeFor<Asset>()));
            if (!default_) {
                const Type* type = FindType("engine.DefaultPipeline");
                Instance* made = type && type->make ? type->make() : nullptr;
                default_ = dynamic_cast<RenderPipelineAsset*>(made);
            }
            complained_ = !default_;
            if (complained_) Error("no render pipeline: nothing is drawn. Set one with SetPipelineAsset");
        }
        asset = default_.Get();
    }
    // With no asset, a pipeline left from an earlier one goes as well.
    if (!asset) return pipeline_.reset(), nullptr;
    if (!pipeline_ || madeFrom_ != asset) {
        pipeline_.reset();  // its targets go before the next one makes its own
        madeFrom_ = asset;
        pipeline_ = asset->MakePipeline();
    }
    return pipeline_.get();
}

/// A level without a camera is a black screen that says nothing.
void Rendering::MissCameras() {
    const double now = world_.clock.realTime;
    // One warning is enough for the life of this object.
    if (missed_) return;
    int shown = 0;  // layers; the interface has a camera of its own
    // Joins the layers of all cameras into one mask. A mask of 0 counts as all layers, so a camera
    // that is meant to show nothing raises no warning.
    for (const Camera* camera : cameras_)
        if (camera) shown |= camera->cullingMask ? camera->cullingMask : -1;  // one without layers is meant so
    // Fine if there is nothing to see or at least one renderer is on a shown layer. With mask 5,
    // layer 2 gives 5 >> 2 & 1 = 1, seen; layer 1 gives 2 & 1 = 0, not seen.
    if (std::ranges::none_of(renderers_, [](const Renderer* one) { return one; }) ||
        std::ranges::any_of(renderers_,
                            [&](const Renderer* one) { return one && shown >> one->Owner().Layer() & 1; })) {
        framesUnseen_ = 0;
    } else if (framesUnseen_++ == 0) {
        unseenSince_ = now;
    } else if (framesUnseen_ > 20 && now > unseenSince_ + 1) {
        missed_ = true;
        Warn(
            "there are things to see, and no camera has been on for a second: a level needs an object with "
            "{\"type\": \"Camera\"}");
    }
}

void Rendering::DrawFrame() {
    MissCameras();
    CloseHoles();
    world_.Get<SkinPoses>().BeginFrame();
    frameCameras_.clear();
    for (Camera* camera : cameras_) frameCameras_.push_back(camera);
    auto& graphics = world_.Get<Graphics>();
    if (graphics.HasDevice() || !frameCameras_.empty() ||
        !sources_.empty()) {  // a world that shows nothing needs no driver
        // Where no camera draws, the screen is black.
        if (std::ranges::none_of(frameCameras_, [](Camera* camera) {
                return !camera->target && camera->viewport == Rect{0, 0, 1, 1};
            })) {
            graphics.Device().SetTarget({graphics.Screen()});
            graphics.Device().Clear({0, 0, 0, 1});
        }
    }
    if (!frameCameras_.empty()) Draw(frameCameras_);
    // Comes after all cameras have drawn. The entries stay allocated, and those that no camera
    // drew are dropped too.
    transientCount_ = 0;
    // Must come before the counter moves on, as it compares each renderer's `seen_` with the
    // current frame number.
    TellVisibility();
    ++drawnFrames_;  // cameras drawn out of turn from here on count for the next frame
    if (!graphics.HasDevice()) return;
    graphics.Targets().EndFrame();
    graphics.Device().Mark("overlays");
}
// Tells the globals that belong to one camera's view from the rest; DrawCamera puts back just
// these.
static bool IsOfView(gpu::Name name) {
    static const gpu::Name others[] = {"_WorldSpaceCameraPos", "_ScreenParams", "_ScaledScreenParams", "_ZBufferParams",
                                       "_ProjectionParams"};
    return name.text().starts_with("eng_") || std::find(std::begin(others), std::end(others), name) != std::end(others);
}
void Rendering::DrawCamera(Camera& camera) {
    // Inside another one's drawing the device's state is in use.
    if (drawing_) return Warn("{}: a camera can't be drawn while another one is; it is left out", camera.Describe());
    std::vector<Camera*> one{&camera};
    // The caller may be drawing something else: what it set about its view and target stays.
    auto& graphics = world_.Get<Graphics>();
    gpu::TargetKeeper keeper(graphics.Device());
    // A full copy, taken before the pipeline writes its own. Afterwards the view's values are
    // taken back from it, while other globals keep what was set during the drawing.
    gpu::PropertyTable before = graphics.globals;
    Draw(one);
    for (gpu::Name name : before.Names())
        if (IsOfView(name)) graphics.globals.Take(before, name);
}
void Rendering::Draw(std::vector<Camera*>& cameras) {
    // Made at the first draw and then kept for later ones.
    if (!context_) context_ = std::make_unique<RenderContext>(world_);
    RenderPipeline* pipeline = Pipeline();
    if (!pipeline) return;
    // Clears the flag even when Render throws; otherwise DrawCamera would refuse each later call.
    struct Flag {
        bool& on;
        Flag(bool& flag) : on(flag) { on = true; }
        ~Flag() { on = false; }
    } flag(drawing_);
    pipeline->Render(*context_, cameras);
}

// Example for frame 7, with A and B seen before and B and C now: A's `seen_` is still 6, so it
// becomes invisible; B is passed over in both loops; C becomes visible. The references are asked
// anew at each step, since a listener may end a renderer that is still to come.
void Rendering::TellVisibility() {
    CallScope scope;
    // Those seen before and not now, then the new ones.
    for (size_t i = 0; i < seenBefore_.size(); ++i) {
        Renderer* renderer = seenBefore_[i].Get();
        if (!renderer || renderer->seen_ == drawnFrames_) continue;
        renderer->visible_ = false;
        renderer->becameInvisible();
    }
    for (size_t i = 0; i < seen_.size(); ++i) {
        Renderer* renderer = seen_[i].Get();
        if (!renderer || renderer->visible_) continue;
        renderer->visible_ = true;
        renderer->becameVisible();
    }
    // The lists change roles, so both keep their storage for the next frame.
    seenBefore_.swap(seen_);
    seen_.clear();
}

// --- what pipelines raise --------------------------------------------------------------------------------------------

void Rendering::Report(std::string_view place, const std::exception& error) {
    Fault& last = faults_[place];
    // An error is known if the same place gave the same text in this frame or the one before. One
    // from frame 10 is silent in frame 11; if it stays away then and returns in 12, it is logged
    // again.
    bool known = last.text == error.what() && last.frame >= drawnFrames_ - 1;
    // Written even when nothing is logged, which keeps an ongoing error silent.
    last = {error.what(), drawnFrames_};
    if (!known) LogException(error, place);
}

/// An error in a listener is logged; the picture goes on.
template <class F>
static void Guarded(const char* what, const Component* owner, F&& call) {
    CallScope scope;
    // Catches what derives from std::exception; anything else passes on to the caller. The owner's
    // description is part of the place, so equal errors of two components are reported apart.
    try {
        call();
    } catch (const std::exception& error) {
        Rendering::Current().Report(owner ? Print("{} {}", owner->Describe(), what) : what, error);
    }
}
// Calls the active parts beside a camera in component order, each guarded by itself, so that one
// that throws doesn't keep the rest from their turn. The loop asks for the size at each step
// because a part may add components. A camera that an earlier listener has ended gets no calls.
template <class F>
static void EachCameraPart(const char* what, Camera& camera, F&& call) {
    if (!camera.Alive()) return;
    auto& components = camera.Owner().Components();
    for (size_t i = 0; i < components.size(); ++i)
        if (auto* part = dynamic_cast<CameraPart*>(components[i]); part && components[i]->ActiveAndEnabled())
            Guarded(what, components[i], [&] { call(*part); });
}
void RenderPipeline::BeginFrame(const std::vector<Camera*>&) {
    Guarded("frameBegins", nullptr, [] { Rendering::Current().frameBegins(); });
}
void RenderPipeline::EndFrame(const std::vector<Camera*>&) {
    Guarded("frameEnds", nullptr, [] { Rendering::Current().frameEnds(); });
}
// Goes from the outside in: the world's listeners, then the parts on the camera's object, then the
// camera's own event. A pipeline must call this before it reads the camera's view or culls, since
// listeners may still change them.
void RenderPipeline::BeginCamera(Camera& camera) {
    Guarded("cameraBegins", &camera, [&] { Rendering::Current().cameraBegins(&camera); });
    EachCameraPart("BeforeCull", camera, [&](CameraPart& part) { part.BeforeCull(camera); });
    Guarded("beforeCull", &camera, [&] { camera.beforeCull(&camera); });
    EachCameraPart("BeforeRender", camera, [&](CameraPart& part) { part.BeforeRender(camera); });
    Guarded("beforeRender", &camera, [&] { camera.beforeRender(&camera); });
}
// The reverse of BeginCamera in its frame: the parts come first and the world's listeners last, so
// these see what the parts have done.
void RenderPipeline::EndCamera(Camera& camera) {
    EachCameraPart("AfterRender", camera, [&](CameraPart& part) { part.AfterRender(camera); });
    Guarded("afterRender", &camera, [&] { camera.afterRender(&camera); });
    Guarded("cameraEnds", &camera, [&] { Rendering::Current().cameraEnds(&camera); });
}

// Looks up the current world at each call, so scripts need no `Rendering` object.
static void SetPipelineAssetNow(RenderPipelineAsset* asset) {
    Rendering::Current().SetPipelineAsset(asset);
}
DESCRIBE(RenderPipelineAsset) {
    type.Base<Asset>();
    type.Summary("How the world is drawn.");
}
DESCRIBE(Rendering) {
    type.Summary("What draws the world.");
    type.Static<&SetPipelineAssetNow>("SetPipelineAsset");
}
}  // namespace engine

GROWS(engine::Rendering::renderers_);
GROWS(engine::Rendering::lights_);
GROWS(engine::Rendering::cameras_);
GROWS(engine::Rendering::frameCameras_);
GROWS(engine::Rendering::sources_);
GROWS(engine::Rendering::transients_);
GROWS(engine::Rendering::seen_);
GROWS(engine::Rendering::seenBefore_);
