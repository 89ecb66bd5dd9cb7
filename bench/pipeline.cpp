// The pipeline's own work, on a device that draws nothing, and the town square on the software renderer.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>

#include "../tests/support/town_square.h"
#include "engine/base/log.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/rendering.h"
#include "measure.h"
#include "render/batch_manager.h"
#include "render/pipeline/render_pipeline.h"
#include "render/pipeline/render_pipeline_asset.h"
#include "render/pipeline/scriptable_render.h"
#include "render/reflections/planar_reflection.h"

COUNT_ALLOCATIONS

using namespace engine;

/// Renderers in front of a camera, with 20 meshes and 50 materials: no two neighbours are alike. Or with `kinds` of
/// each.
struct Crowd {
    World world;
    Rendering& rendering;
    // `kinds` of 0 means the full 20 meshes and 50 materials. Otherwise both lists are indexed
    // modulo `kinds`, so it may not exceed 20, the length of the shorter list.
    Crowd(int count, bool shadows, size_t kinds = 0) : rendering(world.Get<Rendering>()) {
        auto& graphics = world.Get<Graphics>();
        graphics.Open(std::make_unique<gpu::RecordingDevice>(false), 1334, 750);
        std::vector<Material*> materials;
        std::vector<Mesh*> meshes;
        for (int i = 0; i < 50; ++i) {
            materials.push_back(Material::Make("Kalvo/Standard/SimplePBR"));
            materials.back()->SetColor("_Color", {float(i) / 50, 1, 1, 1});
        }
        for (int i = 0; i < 20; ++i) {
            MeshData data;
            data.positions = {{0, 0, 0}, {0, 1, 0}, {1, 0, 0}};
            data.normals.assign(3, {0, 0, -1});
            data.indices = {0, 1, 2};
            meshes.push_back(Mesh::Make("mesh", data));
        }
        auto* camera = world.NewObject("Camera")->AddComponent<Camera>();
        camera->clear = CameraClear::SolidColor;
        auto* sun = world.NewObject("Sun")->AddComponent<Light>();
        sun->shadows = shadows ? LightShadows::Soft : LightShadows::None;
        for (int i = 0; i < count; ++i) {
            auto* renderer = world.NewObject("box")->AddComponent<MeshRenderer>();
            // Depths run from 10 to 106. Both offsets below are multiplied by the depth, so the
            // boxes spread over the same angle at any distance: number 0 stands at (-5, -3, 10),
            // and x never goes beyond half the depth.
            float depth = 10 + float(i % 97);
            renderer->GetTransform().SetPosition(
                {(float(i % 31) / 31 - 0.5f) * depth, (float(i % 17) / 17 - 0.5f) * depth * 0.6f, depth});
            // With `kinds` of 0, number 1 takes mesh 1 and material 7, number 2 mesh 2 and
            // material 14. As 7 and 50 share no factor, the step reaches all 50 materials before
            // one repeats. With `kinds` of 1 both indices are 0.
            renderer->SetMesh(meshes[size_t(i) % (kinds ? kinds : 20)]);
            renderer->SetSharedMaterial(materials[size_t(i) * 7 % (kinds ? kinds : 50)]);
        }
        for (int i = 0; i < 3; ++i) rendering.DrawFrame();
    }
};

static void Visible(benchmark::State& state, bool shadows) {
    LogToConsole(false);
    Crowd crowd(int(state.range(0)), shadows);
    auto& device = crowd.world.Get<Graphics>().Device();
    device.ResetCounters();
    size_t before = bench::allocations;
    for (auto _ : state) crowd.rendering.DrawFrame();
    auto frames = double(state.iterations());
    state.counters["allocations"] = double(bench::allocations - before) / frames;
    // As an iteration-invariant rate the count is multiplied by the iterations and divided by the
    // time, and the inversion turns renderers a second into seconds a renderer: 5,000 of them in a
    // frame of 1 ms show as 200 ns.
    state.counters["per renderer"] = benchmark::Counter(
        double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    state.counters["draws"] = double(device.counters.draws) / frames;
    state.counters["programs"] = double(device.counters.programs) / frames;
    state.counters["states"] = double(device.counters.states) / frames;
}
static void VisibleRenderers(benchmark::State& state) {
    Visible(state, false);
}
static void VisibleRenderersWithShadows(benchmark::State& state) {
    Visible(state, true);
}
BENCHMARK(VisibleRenderers)->Arg(2500)->Arg(5000)->Arg(10000)->Unit(benchmark::kMicrosecond);
BENCHMARK(VisibleRenderersWithShadows)->Arg(5000)->Arg(10000)->Unit(benchmark::kMicrosecond);

/// Equal meshes, each with a tint of its own.
static void TintedRenderers(benchmark::State& state) {
    LogToConsole(false);
    Crowd crowd(int(state.range(0)), false, 1);
    int i = 0;
    // The braces evaluate left to right, so `i` is already raised for the second channel: the
    // first tint has 1/97 and 1/31. The pair comes round again only after 97 * 31 = 3,007
    // renderers, so 1,500 of them all differ.
    for (Renderer* renderer : crowd.rendering.Renderers())
        renderer->Values().SetColor("_Color", {float(++i % 97) / 97, float(i % 31) / 31, 1, 1});
    auto& device = crowd.world.Get<Graphics>().Device();
    device.ResetCounters();
    for (auto _ : state) crowd.rendering.DrawFrame();
    state.counters["draws"] = double(device.counters.draws) / double(state.iterations());
}
BENCHMARK(TintedRenderers)->Arg(1500)->Unit(benchmark::kMicrosecond);

/// Waits for the picture and adds up the processor time since the last one of them, all threads together.
struct Stopwatch : ScriptablePass {
    // Shared by all watches, as each one measures from where the one before it stopped. It starts
    // at 0, so the first reading of the run takes in the processor time of the process up to then.
    static inline clock_t last = 0;
    double seconds = 0;
    void Excute(RenderContext& context, ContextStatus&) override {
        auto& device = context.GetGraphics().Device();
        // After shadow maps there is no colour to read: their time shows at the next one.
        auto target = device.CurrentTarget().color;
        auto* desc = device.Describe(target);
        if (desc && gpu::IsFloat(desc->format))
            device.ReadFloats(target, {{0, 0, 1, 1}});
        else if (desc)
            device.ReadPixels(target, {{0, 0, 1, 1}});
        clock_t now = clock();
        seconds += double(now - std::exchange(last, now)) / CLOCKS_PER_SEC;
    }
};
// Puts watches into the passes of the running pipeline, runs a few frames and prints the mean of
// each. The lists own the watches and keep them afterwards, so call it after whatever must be
// timed without them. The cast demands that the world's pipeline is a KalvoRenderPipeline.
static void TimePasses(World& world) {
    auto& renderer = *static_cast<KalvoRenderPipeline*>(world.Get<Rendering>().Pipeline())->renderer;
    std::vector<std::pair<std::string, Stopwatch*>> watches;
    auto add = [&](std::vector<std::unique_ptr<ScriptablePass>>& list) {
        // From the end to the front, as an insertion at `i` leaves the places below it alone and
        // `list[i - 1]` is still an original pass. For passes A, B this gives a watch after B, one
        // after A, and one before A with a name of its own.
        for (size_t i = list.size() + 1; i-- > 0;) {
            auto watch = std::make_unique<Stopwatch>();
            watch->name = "Stopwatch";
            watch->Init(&renderer);
            watches.emplace_back(i                              ? list[i - 1]->name
                                 : &list == &renderer.PrePasses ? "before"
                                                                : "camera set-up",
                                 watch.get());
            list.insert(list.begin() + long(i), std::move(watch));
        }
    };
    // Each list is added back to front and the main passes first, so the backward loop at the end
    // prints in order, from the watch before the pre-passes to the last main pass.
    add(renderer.MainPasses), add(renderer.PrePasses);
    constexpr int kFrames = 5;
    // This frame gives the shared clock a recent value; what it added is thrown away.
    world.Frame(0.03);
    for (auto& [name, watch] : watches) watch->seconds = 0;
    for (int i = 0; i < kFrames; ++i) world.Frame(0.03);
    for (size_t i = watches.size(); i-- > 0;)
        if (watches[i].second->seconds / kFrames > 0.0005)
            std::printf("  %-28s %6.1f ms\n", watches[i].first.c_str(), watches[i].second->seconds / kFrames * 1000);
}

/// 0: everything; 1: without shadows; 2: without post effects; 3: neither.
static void Square(benchmark::State& state) {
    LogToConsole(false);
    World world;
    world.Get<Graphics>().SetSize(1334, 750);
    TownScene scene(world);
    TownSquare& town = scene.town;
    auto* asset = new ForwardRendererPipeAsset;
    asset->shadowDepthBias = 0.5f, asset->shadowNormalBias = 0.3f;
    auto* profile = new PostProcessingAsset;
    profile->aaSetting = AASetting::FXAA;
    if (!(state.range(0) & 2)) asset->effectSetting = profile;
    // The comma puts both assignments under the condition: the light's shadows and the pipeline's
    // own switch go off together.
    if (state.range(0) & 1) town.sun->shadows = LightShadows::None, asset->mainLightShadowEnable = false;
    world.Get<Rendering>().SetPipelineAsset(asset);
    auto& graphics = world.Get<Graphics>();
    for (int i = 0; i < 2; ++i) world.Frame(0.03), graphics.ReadScreen();
    for (auto _ : state) {
        world.Frame(0.03);
        graphics.Device().ReadPixels(graphics.Screen(), {{0, 0, 1, 1}});  // waits for the picture
    }
    graphics.Device().ResetCounters();
    world.Frame(0.03);
    state.counters["draws"] = double(graphics.Device().counters.draws);
    state.counters["triangles"] = double(graphics.Device().counters.triangles);
    if (state.range(0) == 0) TimePasses(world);
    if (auto* folder = std::getenv("KEEP_PICTURES")) {
        image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
        picture.Save(Print("{}/square{}.png", folder, state.range(0)));
    }
}
BENCHMARK(Square)->DenseRange(0, 3)->Unit(benchmark::kMillisecond)->MinTime(1)->UseRealTime()->MeasureProcessCPUTime();

/// 2,000 different still meshes with ten materials, as they are and joined.
static void StillMeshes(benchmark::State& state) {
    LogToConsole(false);
    World world;
    world.Get<Graphics>().Open(std::make_unique<gpu::RecordingDevice>(false), 1334, 750);
    auto& rendering = world.Get<Rendering>();
    auto* camera = world.NewObject("Camera")->AddComponent<Camera>();
    camera->clear = CameraClear::SolidColor;
    std::vector<Material*> materials;
    for (int i = 0; i < 10; ++i) materials.push_back(Material::Make("Kalvo/Standard/SimplePBR"));
    for (int i = 0; i < 2000; ++i) {
        MeshData data;
        // The second corner rises by 0.001 with each mesh, from 1 to 2.999, so no two meshes are
        // equal.
        data.positions = {{0, 0, 0}, {0, 1 + float(i) * 0.001f, 0}, {1, 0, 0}};
        data.normals.assign(3, {0, 0, -1});
        data.indices = {0, 1, 2};
        auto* renderer = world.NewObject("stone")->AddComponent<MeshRenderer>();
        // Fifty columns and twenty rows, filled twice: numbers 0 and 1,000 share x and y, but lie
        // at depths 40 and 46.
        renderer->GetTransform().SetPosition({float(i % 50) - 25, float(i / 50 % 20) - 10, 40 + float(i % 7)});
        renderer->SetMesh(Mesh::Make("stone", std::move(data)));
        renderer->SetSharedMaterial(materials[size_t(i) % 10]);
    }
    if (state.range(0)) {
        auto* batches = world.NewObject("batches")->AddComponent<ZQ::Mgr::BatchManager>();
        // The scene must be set before the three steps run, and the steps run after all the stones
        // exist.
        batches->batchScene = &world.ActiveScene();
        batches->CollectBatchObjs(), batches->FilterMeshRenders(), batches->CombineSceneObjects();
    }
    rendering.DrawFrame();
    auto& device = world.Get<Graphics>().Device();
    device.ResetCounters();
    for (auto _ : state) rendering.DrawFrame();
    state.counters["draws"] = double(device.counters.draws) / double(state.iterations());
}
BENCHMARK(StillMeshes)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

/// The town as a mirror of 1,024 x 1,024 draws it, and as a main camera of that size does, both with a plain profile.
static void Mirrored(benchmark::State& state) {
    LogToConsole(false);
    World world;
    auto& graphics = world.Get<Graphics>();
    graphics.SetSize(1024, 1024);
    TownSquare town(world);
    auto* plain = new PostProcessingAsset;
    plain->bloomEnable = plain->distortionEnable = false;
    auto look = [&](Camera* camera) {
        auto* own = camera->Owner().AddComponent<CameraPostProcess>();
        own->profile = plain, own->needDepth = false;
    };
    look(town.camera);
    gpu::TextureId read = graphics.Screen();
    if (state.range(0)) {
        auto* plane = world.NewObject("plane");
        auto* mirror = plane->AddComponent<PlanarReflection>();
        mirror->plane = &plane->GetTransform();
        mirror->reflectCamera = world.NewObject("mirror")->AddComponent<Camera>();
        look(mirror->reflectCamera.Get());
        // The mirror gets a frame with the town in view before its texture is asked for and the
        // main camera is blinded.
        world.Frame(0.03);
        town.camera->cullingMask = 0;  // the main camera itself shows nothing
        read = mirror->reflectRT->Gpu();
    }
    for (int i = 0; i < 2; ++i) world.Frame(0.03), graphics.ReadScreen();
    for (auto _ : state) {
        world.Frame(0.03);
        // For argument 0 both reads are of the screen. For 1 the first waits for the mirror's
        // picture and the second for the main camera's.
        graphics.Device().ReadPixels(read, {{0, 0, 1, 1}});
        graphics.Device().ReadPixels(graphics.Screen(), {{0, 0, 1, 1}});
    }
}
BENCHMARK(Mirrored)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->MinTime(1)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK_MAIN();
