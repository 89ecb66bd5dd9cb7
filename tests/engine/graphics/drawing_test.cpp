/*
 * Tests the road from scene objects to draw calls on a device that records what it is told.
 * Objects are culled for a camera, then sorted, filtered and joined into instanced draws, and the
 * trace is compared as text. The fixture shares one world, one camera and one context, and its
 * Draws helper culls anew at each call, so a change to the scene shows in the next list. Lights
 * and shadows are checked on the culling results, and command buffers and render targets on the
 * trace.
 */
#include <gmock/gmock.h>

#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/render_settings.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/sprite_renderer.h"
#include "engine/graphics/trail_renderer.h"
#include "engine/scene/world.h"

namespace engine {
namespace {
using testing::ElementsAre;
using testing::IsEmpty;

/// Culls and draws on the recording device; meshes go by their names in the trace.
class DrawTest : public testing::Test {
protected:
    World world;
    Graphics& graphics = world.Get<Graphics>();
    Rendering& rendering = world.Get<Rendering>();
    // Owned by Graphics from Open on; this pointer is kept to read the trace and the counters.
    gpu::RecordingDevice* device;
    Camera* camera;
    std::unique_ptr<RenderContext> context;
    CullingResults results;
    std::vector<std::string> warnings;
    // Takes lines of every level, so a test that lists the warnings also proves that nothing else
    // was logged. It is declared after the vector it fills and is removed in the destructor,
    // before that vector goes.
    int listener = AddLogListener([this](const LogLine& line) { warnings.push_back(line.text); });

    DrawTest() {
        auto made = std::make_unique<gpu::RecordingDevice>();
        device = made.get();
        graphics.Open(std::move(made), 200, 100);
        camera = world.NewObject("camera")->AddComponent<Camera>();
        context = std::make_unique<RenderContext>(world);
    }
    ~DrawTest() override { RemoveLogListener(listener); }

    static Mesh* MakeMesh(const char* name) {
        MeshData data;
        // Reaches one unit to each side of its object and is flat in z, which the distances in the
        // tests count on.
        data.positions = {{-1, -1, 0}, {0, 1, 0}, {1, -1, 0}};
        data.indices = {0, 1, 2};
        return Mesh::Make(name, data);
    }
    static Material* MakeMaterial(int queue = -1, const char* shader = "Kalvo/Standard/Unlit") {
        auto* material = Material::Make(shader);
        material->SetRenderQueue(queue);
        return material;
    }
    MeshRenderer* Add(Mesh* mesh, Material* material, vec3 position, int order = 0, int layer = 0) {
        auto* renderer = world.NewObject(mesh->name)->AddComponent<MeshRenderer>();
        renderer->SetMesh(mesh);
        renderer->SetSharedMaterial(material);
        renderer->GetTransform().SetPosition(position);
        renderer->sortingOrder = order;
        renderer->Owner().SetLayer(layer);
        return renderer;
    }
    void Cull() { context->Cull(CullingParameters::Of(*camera), results); }
    /// "mesh" or "mesh x3" for each draw.
    std::vector<std::string> Draws(Sorting sorting = Sorting::Opaque, FilteringSettings filter = {},
                                   const char* tag = "UniversalForward", const char* second = nullptr) {
        // Culling is repeated here, and the trace is emptied only after the target is set, so what
        // it holds afterwards belongs to this call.
        Cull();
        context->SetupCamera(*camera);
        device->SetTarget({graphics.Screen()});
        device->Clear();
        DrawingSettings settings;
        settings.tags[0] = tag;
        if (second) settings.tags[1] = second;
        settings.sorting = sorting;
        settings.objectData = kLitObjects;
        context->DrawRenderers(results, settings, filter);
        std::vector<std::string> draws;
        for (auto& line : device->Lines()) {
            if (!line.starts_with("draw ")) continue;
            // A line reads like: draw "test First" body indices 3. The search starts at 6, past
            // the opening quote at 5, and so finds the closing one; two further on the name
            // begins. An instanced line ends in "instances 129", whose number starts ten
            // characters on, which gives "tree x129".
            std::string rest = line.substr(line.find('"', 6) + 2);
            std::string name = rest.substr(0, rest.find(' '));
            size_t many = rest.find("instances ");
            draws.push_back(many == std::string::npos ? name : name + " x" + rest.substr(many + 10));
        }
        return draws;
    }
};

TEST_F(DrawTest, CullingFollowsMaskFrustumAndDistances) {
    auto* a = Add(MakeMesh("near"), MakeMaterial(), {0, 0, 5}, 0, 3);
    Add(MakeMesh("far"), MakeMaterial(), {0, 0, 80}, 0, 3);
    Add(MakeMesh("behind"), MakeMaterial(), {0, 0, -5});
    Add(MakeMesh("aside"), MakeMaterial(), {20, 0, 5});
    Add(MakeMesh("other"), MakeMaterial(), {0, 0, 6}, 0, 4);
    EXPECT_THAT(Draws(), ElementsAre("near", "other", "far"));
    // Only layer 3 gets a limit of 50: "far" at 80 goes, "near" at 5 stays, and layer 4 is not
    // touched.
    camera->SetLayerDistance(3, 50);
    EXPECT_THAT(Draws(), ElementsAre("near", "other"));
    camera->cullingMask = 1 << 3;
    EXPECT_THAT(Draws(), ElementsAre("near"));
    a->Owner().SetActive(false);
    EXPECT_THAT(Draws(), IsEmpty());
    camera->cullingMask = -1;
    EXPECT_THAT(Draws(Sorting::None, {0, 5000, 1 << 4}), ElementsAre("other"));
}

TEST_F(DrawTest, AMeshThatGrowsIsSeen) {
    auto* mesh = MakeMesh("rope");
    Add(mesh, MakeMaterial(), {30, 0, 10});
    EXPECT_THAT(Draws(), IsEmpty());
    // The object stands at x 30, out of view. The corner moved to -40 lies at -10, so the bounds
    // now cross the view. Changed follows the edit, since writing to the data alone announces
    // nothing.
    mesh->data.positions[0].x = -40;
    mesh->Changed();
    EXPECT_THAT(Draws(), ElementsAre("rope"));
}

TEST_F(DrawTest, SortingGoesByOrderQueueAndDistance) {
    Add(MakeMesh("a"), MakeMaterial(2000), {0, 0, 30});
    Add(MakeMesh("b"), MakeMaterial(2000), {0, 0, 5});
    Add(MakeMesh("c"), MakeMaterial(1999), {0, 0, 50});
    Add(MakeMesh("d"), MakeMaterial(2100), {0, 0, 5}, -1);
    auto* glass = MakeMaterial(3000);
    Add(MakeMesh("p"), glass, {0, 0, 5});
    Add(MakeMesh("q"), glass, {0, 0, 30});
    Add(MakeMesh("r"), glass, {0, 0, 40}, 20001);
    Add(MakeMesh("s"), MakeMaterial(2900), {0, 0, 2});
    // Order comes first, then queue, then distance: "d" leads by its order -1 despite queue 2100,
    // "c" by queue 1999 despite being farthest, and "b" at 5 goes before "a" at 30.
    EXPECT_THAT(Draws(Sorting::Opaque, {0, 2500}), ElementsAre("d", "c", "b", "a"));
    // Here equal queues run from far to near, so "q" at 30 precedes "p" at 5; the order 20001
    // still puts "r" last.
    EXPECT_THAT(Draws(Sorting::Transparent, {2501, 5000}), ElementsAre("s", "q", "p", "r"));
    // Both ends of the queue range count, and without sorting the order of adding remains.
    EXPECT_THAT(Draws(Sorting::None, {2000, 2000}), ElementsAre("a", "b"));
}

TEST_F(DrawTest, EqualNeighboursAreOneDraw) {
    auto *mesh = MakeMesh("tree"), *stone = MakeMesh("stone");
    auto* material = MakeMaterial();
    // The stone in the middle must not split the trees: 130 less one makes a single draw of 129.
    for (int i = 0; i < 130; ++i) Add(i == 64 ? stone : mesh, material, {0, 0, 10});
    EXPECT_THAT(Draws(), testing::UnorderedElementsAre("stone", "tree x129"));
    // Values that the shader leaves to each object keep no objects apart, all others do.
    for (int i = 0; i < 130; i += 2)
        rendering.Renderers()[size_t(i)]->Values().SetColor("_Color", {float(i) / 130, 0, 0, 1});
    EXPECT_THAT(Draws(), testing::UnorderedElementsAre("stone", "tree x129"));
    // Renderer 3 now needs a draw of its own. Trees 0 to 2 come before it, and after it 4 to 129
    // without the stone at 64, which is 125.
    rendering.Renderers()[3]->Values().SetFloat("_Cutoff", 0.3f);
    EXPECT_THAT(Draws(), testing::UnorderedElementsAre("stone", "tree x3", "tree", "tree x125"));
    // Where the order doesn't matter, distances keep nobody apart either.
    for (int i = 0; i < 130; ++i) Add(i % 2 ? stone : mesh, material, {0, 0, 10 + float(i) * 4});
    EXPECT_GT(Draws().size(), 9u);
    EXPECT_LE(Draws(Sorting::None).size(), 4u);
    EXPECT_EQ(device->counters.errors, 0u);
}

/// How often the driver hears of something, for a draw of many things in a mixed-up order.
TEST_F(DrawTest, StateChangesFollowTheSortOrder) {
    const char* text =
        "shader \"{}\"\ninstancing\nproperty _Color color 1 1 1 1\nproperty _ZWrite float 1\npass "
        "UniversalForward\nwrite "
        "[_ZWrite]\nvertex\nend\nfragment\nuniform vec4 _Color;\nend\npass ShadowCaster\nvertex\nend\nfragment\nend\n";
    Mesh* meshes[] = {MakeMesh("a"), MakeMesh("b")};
    std::vector<Material*> materials;
    for (int i = 0; i < 8; ++i) {  // four materials of each shader, two of them with another state
        std::string name = i % 2 ? "odd" : "even";
        graphics.Shaders().Find(name) || graphics.Shaders().Add(Replace(text, "{}", name), name);
        materials.push_back(MakeMaterial(-1, name.c_str()));
        materials.back()->SetFloat("_Color", float(i));
    }
    for (int i = 0; i < 320; ++i) {
        // i % 5 % 2 picks the meshes a, b, a, b, a, and i * 7 % 8 walks through all eight
        // materials. As 5 and 8 share no factor, all 16 pairs occur, in an order where neighbours
        // never share a material.
        auto* renderer = Add(meshes[i % 5 % 2], materials[size_t(i * 7 % 8)], {0, 0, 10});
        // Each object has another place on lightmap 0, a value that must travel with the instance
        // and not split the draw.
        renderer->lightmapIndex = 0, renderer->lightmapScaleOffset.x = float(i);
    }
    Add(MakeMesh("single"), materials[0], {0, 0, 10});
    world.Get<RenderSettings>().lightmaps.emplace_back();
    auto count = [&](Sorting sorting, uint32_t data) {
        Cull();
        context->SetupCamera(*camera);
        device->SetTarget({graphics.Screen()});
        DrawingSettings settings;
        settings.tags[0] = "UniversalForward";
        settings.sorting = sorting;
        settings.objectData = data;
        context->DrawRenderers(results, settings, {});  // makes programs
        device->ResetCounters();
        context->DrawRenderers(results, settings, {});
        return device->counters;
    };
    for (Sorting sorting : {Sorting::Opaque, Sorting::Transparent}) {
        auto c = count(sorting, kLightProbes);
        EXPECT_EQ(c.instances, 321u);
        if (sorting == Sorting::Opaque) {
            EXPECT_EQ(c.draws, 17u) << "eight materials on two meshes, and the single one";
        }
        EXPECT_LE(c.programs, 2u) << "one shader after the other";
        EXPECT_LE(c.states, 1u);
        EXPECT_LE(c.uniforms, 8u) << "a colour for each material";
        EXPECT_EQ(c.textures, 0u);
    }
    EXPECT_EQ(count(Sorting::Opaque, kLitObjects).draws, 17u) << "each has its own place on the lightmap";
    // Shadows are the same with and without lightmaps.
    auto* light = world.NewObject("sun")->AddComponent<Light>();
    light->GetTransform().SetEuler({50, 30, 0});
    Cull();
    mat4 view, projection;
    ShadowSplit split;
    ASSERT_TRUE(results.DirectionalShadow(0, 0, 1, {1, 1, 0}, 1024, 0.2f, view, projection, split));
    device->ResetCounters();
    context->DrawShadows(results, 0, split);
    EXPECT_EQ(device->counters.instances, 321u);
    EXPECT_EQ(device->counters.draws, 17u);
}

TEST_F(DrawTest, PassesAreDrawnTagByTagAndFurtherMaterialsRepeatTheLastPart) {
    auto& shaders = graphics.Shaders();
    shaders.Add(
        "shader \"test\"\npass Second\nvertex\nend\nfragment\nend\npass "
        "First\nvertex\nend\nfragment\nend\npass\nvertex\nend\nfragment\nend\n",
        "test");
    auto* mesh = MakeMesh("body");
    mesh->data.indices = {0, 1, 2, 2, 1, 0};
    mesh->data.subMeshes = {{0, 3, ""}, {3, 3, ""}};
    auto* renderer = Add(mesh, MakeMaterial(-1, "test"), {0, 0, 5});
    // Called for its trace. The tags decide the order, First before Second, although the file has
    // the passes the other way round. The one material covers only the first of the two parts, so
    // 3 indices are drawn and not 6.
    Draws(Sorting::None, {}, "First", "Second");
    EXPECT_THAT(device->Lines(),
                ElementsAre(testing::_, "draw \"test First\" body indices 3", "draw \"test Second\" body indices 3"));
    EXPECT_THAT(Draws(Sorting::None, {}, "SRPDefaultUnlit"), ElementsAre("body")) << "a pass without a tag";
    auto* plain = MakeMaterial();
    renderer->SetSharedMaterials({plain, plain, plain});
    Cull();
    std::vector<uint32_t> firsts;
    for (auto& item : results.set.items) firsts.push_back(item.first);
    // One item for each material: the third finds no third part and takes the start of the second,
    // 3, again.
    EXPECT_THAT(firsts, ElementsAre(0, 3, 3));
}

TEST_F(DrawTest, LightmapsAndShadowsAreMattersOfTheRenderer) {
    auto* material = MakeMaterial(-1, "Kalvo/Standard/SimplePBR");
    auto* mesh = MakeMesh("wall");
    // Switched on for all, so the second renderer can lose it only by its own receiveShadows. The
    // three share mesh and material; what differs in the trace comes from the renderer.
    graphics.keywords.Set("_MAIN_LIGHT_SHADOWS", true);
    world.Get<RenderSettings>().lightmaps.push_back({Texture::Make(4, 4), nullptr, nullptr});
    Add(mesh, material, {0, 0, 5})->lightmapIndex = 0;
    Add(mesh, material, {0, 0, 5})->receiveShadows = false;
    Add(mesh, material, {0, 0, 5});
    Draws(Sorting::None);
    std::vector<std::string> programs;
    for (auto& line : device->Lines())
        if (line.starts_with("draw ")) programs.push_back(line.substr(0, line.find("\" wall")));
    EXPECT_THAT(programs, testing::UnorderedElementsAre(
                              "draw \"Kalvo/Standard/SimplePBR UniversalForward _MAIN_LIGHT_SHADOWS LIGHTMAP_ON",
                              "draw \"Kalvo/Standard/SimplePBR UniversalForward",
                              "draw \"Kalvo/Standard/SimplePBR UniversalForward _MAIN_LIGHT_SHADOWS"));
}

TEST_F(DrawTest, MissingThingsShowAndAreSaidOnce) {
    auto* renderer = Add(MakeMesh("chair"), nullptr, {0, 0, 5});
    EXPECT_THAT(Draws(), ElementsAre("chair"));
    EXPECT_THAT(device->Trace(), testing::HasSubstr("stand-in"));
    Draws();
    EXPECT_THAT(
        warnings,
        ElementsAre(
            "chair:engine.MeshRenderer: material 1 of 1 is missing; it is drawn in magenta. Set one in \"materials\""));
    renderer->SetMesh(nullptr);
    EXPECT_THAT(Draws(), IsEmpty());
}

TEST_F(DrawTest, RenderersLearnThatTheyAreSeen) {
    auto* renderer = Add(MakeMesh("lamp"), MakeMaterial(), {0, 0, 5});
    std::string told;
    renderer->becameVisible.Add([&] { told += "+"; });
    renderer->becameInvisible.Add([&] { told += "-"; });
    auto* second = world.NewObject("second")->AddComponent<Camera>();
    world.Frame(0.02);
    // A second frame in view must not raise becameVisible again; the "+-" at the end shows one
    // call of each.
    world.Frame(0.02);
    EXPECT_TRUE(renderer->Visible());
    camera->GetTransform().SetEuler({0, 180, 0});
    world.Frame(0.02);
    EXPECT_TRUE(renderer->Visible()) << "the second camera still sees it";
    second->SetEnabled(false);
    world.Frame(0.02);
    EXPECT_FALSE(renderer->Visible());
    EXPECT_EQ(told, "+-");
}

TEST_F(DrawTest, ThingsForOneFrameAreCopiedAndDrawnByEveryCamera) {
    auto* mesh = MakeMesh("ghost");
    auto* material = MakeMaterial(-1, "SRP/Effect/XiFengCiRender");
    std::vector<mat4> places(200, mat4(1));
    std::vector<vec4> positions;
    for (int i = 0; i < 200; ++i) positions.push_back(vec4(float(i)));
    PropertyBlock block;
    block.values.SetVectors("_Pos", positions);
    rendering.DrawInstanced(*mesh, 0, material, places, &block, 2);
    rendering.DrawNow(*mesh, MakeMaterial(), mat4(1), 2);
    // Emptied before anything is drawn, so the 200 matrices must have been copied by the call.
    places.clear(), positions.clear();
    EXPECT_THAT(Draws(Sorting::None), ElementsAre("ghost x200", "ghost"));
    camera->cullingMask = 1;
    EXPECT_THAT(Draws(Sorting::None), IsEmpty());
    camera->cullingMask = -1;
    world.Frame(0.02);
    EXPECT_THAT(Draws(Sorting::None), IsEmpty()) << "dropped at the frame's end";
}

// Hands over ready-made items, all with one order and one distance, so only their place in the
// list can tell them apart. The scissor takes half the width it is given: 200 pixels make 100.
struct Panel : ItemSource {
    std::vector<Mesh*> parts;
    Material* material;
    void AddItems(Camera&, vec2 pixels, std::vector<DrawItem>& items) override {
        for (Mesh* part : parts) {
            DrawItem item;
            item.geometry = part->Gpu(), item.count = 3, item.material = material, item.sortingOrder = 10,
            item.distance = 5;
            item.scissor = {0, 0, int(pixels.x) / 2, 10};
            items.push_back(item);
        }
    }
};
TEST_F(DrawTest, ASourcesItemsKeepTheirOrderAmongEffects) {
    Panel panel;
    panel.parts = {MakeMesh("back"), MakeMesh("middle"), MakeMesh("front")};
    panel.material = MakeMaterial(-1, "UI/Default");
    // The source is passed by reference and lives in this test's scope, so RemoveSource must come
    // before the end.
    rendering.AddSource(panel);
    auto* spark = MakeMaterial(3000);
    Add(MakeMesh("under"), spark, {0, 0, 1}, 9);
    // By distance alone "over" at 90 would be drawn first; its order 11 puts it after the panel's
    // 10, as 9 puts "under" before it.
    Add(MakeMesh("over"), spark, {0, 0, 90}, 11);
    EXPECT_THAT(Draws(Sorting::Transparent, {2501, 5000}, "UniversalForward", "SRPDefaultUnlit"),
                ElementsAre("under", "back", "middle", "front", "over"));
    EXPECT_THAT(device->Lines(), testing::Contains("scissor 0,0 100x10"));
    EXPECT_THAT(device->Lines(), testing::Contains("scissor off"));
    rendering.RemoveSource(panel);
}

TEST_F(DrawTest, LightsAreOrderedAndFoundAroundObjects) {
    auto add = [&](LightType type, vec3 place, float range, float intensity) {
        auto* light = world.NewObject("light")->AddComponent<Light>();
        light->type = type, light->range = range, light->intensity = intensity;
        light->GetTransform().SetPosition(place);
        return light;
    };
    auto* weak = add(LightType::Point, {0, 0, 8}, 4, 1);
    add(LightType::Point, {0, 0, -50}, 4, 1);  // reaches nothing that is seen
    auto* strong = add(LightType::Point, {0, 0, 8}, 4, 5);
    auto* sun = add(LightType::Directional, {}, 1, 0.1f);
    Cull();
    ASSERT_EQ(results.lights.size(), 3u);
    // Directional lights lead whatever their strength, here 0.1; the others follow from strong to
    // weak.
    EXPECT_EQ(results.lights[0].light, sun);
    EXPECT_EQ(results.lights[1].light, strong);
    EXPECT_EQ(results.lights[2].light, weak);
    // Maps a place in the list to the index handed out; -1 takes the sun out, so strong and weak
    // become 0 and 1.
    results.lightIndexMap = {-1, 0, 1};
    vec4 indices;
    // The box ends at z 6, 2 short of the lights at 8 and within their range of 4; the box that
    // starts at 30 is 22 away.
    EXPECT_EQ(results.LightsOn({{-1, -1, 5}, {1, 1, 6}}, 0, 4, indices), 2);
    EXPECT_EQ(indices, vec4(0, 1, -1, -1));
    EXPECT_EQ(results.LightsOn({{-1, -1, 30}, {1, 1, 31}}, 0, 4, indices), 0) << "too far away";
    weak->cullingMask = 2;
    // Culling fills the map anew, so the sun counts again; mask 2 is layer 1 only and keeps weak
    // off an object on layer 0.
    Cull();
    EXPECT_EQ(results.LightsOn({{-1, -1, 5}, {1, 1, 6}}, 0, 4, indices), 2) << "sun and strong one";
}

TEST_F(DrawTest, ShadowsCoverTheViewAndStayOnTheirTexels) {
    auto* light = world.NewObject("sun")->AddComponent<Light>();
    light->GetTransform().SetEuler({50, 30, 0});
    mat4 view, projection;
    ShadowSplit split;
    Cull();
    EXPECT_FALSE(results.DirectionalShadow(0, 0, 1, {1, 1, 0}, 1024, 0.2f, view, projection, split))
        << "nothing throws a shadow";
    // High above the view, yet its shadow may fall into it, so it has to lie within the map's
    // depth.
    Add(MakeMesh("tower"), MakeMaterial(), {0, 30, 10});
    auto compute = [&](vec3 place) {
        camera->GetTransform().SetPosition(place);
        Cull();
        // Set after Cull, which writes the parameters anew.
        results.parameters.shadowDistance = 30;
        EXPECT_TRUE(results.DirectionalShadow(0, 0, 1, {1, 1, 0}, 1024, 0.2f, view, projection, split));
        return projection * view;
    };
    mat4 first = compute({0, 2, 0});
    for (vec3 screen : {vec3(0, 0, 0.3f), vec3(1, 1, 30), vec3(0, 1, 30), vec3(0.5f, 0.2f, 12)}) {
        vec4 clip = first * vec4(camera->ViewportToWorld(screen), 1);
        for (int i = 0; i < 3; ++i) EXPECT_LE(std::abs(clip[i]), 1.01f) << "what is seen lies on the map";
    }
    vec4 caster = first * vec4(0, 30, 10, 1);
    EXPECT_GE(caster.z, -1) << "so does what throws the shadow";
    // A point moves by whole texels when the camera moves.
    mat4 second = compute({0.37f, 2.11f, 0.53f});
    // Clip space is 2 wide and the map 1024, so a difference times 512 is in texels. Whole steps
    // in x and y keep shadow edges from shimmering; depth is free to move.
    vec4 move = (second - first) * vec4(3, 0, 9, 1) * 512.0f;
    EXPECT_NEAR(move.x, std::round(move.x), 0.02f);
    EXPECT_NEAR(move.y, std::round(move.y), 0.02f);
}

TEST_F(DrawTest, EachSplitCoversItsPartOfTheView) {
    world.NewObject("sun")->AddComponent<Light>()->GetTransform().SetEuler({50, 30, 0});
    Add(MakeMesh("tower"), MakeMaterial(), {0, 3, 10});
    Cull();
    results.parameters.shadowDistance = 50;
    mat4 view, projection;
    ShadowSplit split;
    // Shadow distance 50 times the ratios 0, 0.1, 0.25, 0.5 and 1.
    float ends[] = {0, 5, 12.5f, 25, 50}, texel = 0;
    for (int i = 0; i < 4; ++i) {
        ASSERT_TRUE(results.DirectionalShadow(0, i, 4, {0.1f, 0.25f, 0.5f}, 512, 0.2f, view, projection, split));
        for (float distance : {std::max(ends[i], 0.3f), (ends[i] + ends[i + 1]) / 2, ends[i + 1]})
            for (vec2 screen : {vec2(0), vec2(1), vec2(0.5f), vec2(1, 0)}) {
                vec3 point = camera->ViewportToWorld(vec3(screen, distance));
                EXPECT_LE(glm::distance(point, vec3(split.sphere)), split.sphere.w + 0.01f) << i << " at " << distance;
                vec4 clip = split.viewProjection * vec4(point, 1);
                for (int c = 0; c < 3; ++c) EXPECT_LE(std::abs(clip[c]), 1.01f) << i << " at " << distance;
            }
        // "texel" holds the radius of the split before. At equal map size a larger sphere means
        // coarser texels, so each must outgrow the last by half; the first is compared with 0.
        EXPECT_GT(split.sphere.w, texel * 1.5f) << "nearer ones are finer";
        texel = split.sphere.w;
    }
    // Split 1 would run from 0.5 * 50 = 25 back to 0.2 * 50 = 10.
    EXPECT_FALSE(results.DirectionalShadow(0, 1, 4, {0.5f, 0.2f, 0.1f}, 512, 0.2f, view, projection, split))
        << "a split that would run backwards is empty";
}

TEST_F(DrawTest, CommandBuffersRunAsOftenAsAsked) {
    CommandBuffer buffer("copies");
    auto* material = Material::Make("Kalvo/Standard/Blit");
    // Recording draws nothing yet; names such as "half" stand for textures taken on Execute, so
    // one buffer can take and release its own at each run.
    buffer.GetTemporary("half", {.width = 100, .height = 50});
    buffer.SetTarget(gpu::Name("half"));
    buffer.ClearTarget(false, true, {1, 0, 0, 1});
    buffer.SetGlobalTexture("_BlitTex", gpu::Name("half"));
    buffer.SetGlobalVector("_V", {1, 2, 3, 4});
    buffer.EnableKeyword("_ON");
    buffer.Blit(gpu::Name("half"), graphics.Screen(), material);
    buffer.DrawMesh(*MakeMesh("mark"), mat4(1), MakeMaterial(), 0, 0);
    buffer.ReleaseTemporary("half");
    context->Execute(buffer);  // makes textures and programs
    for (int i = 0; i < 2; ++i) {
        device->Clear();
        context->Execute(buffer);
        EXPECT_THAT(device->Trace(), testing::HasSubstr("target half\nviewport 0,0 100x50\ndiscard half\nclear color 1 "
                                                        "0 0 1\ntarget screen\nviewport 0,0 200x100\n"));
        EXPECT_THAT(device->Trace(), testing::HasSubstr("\" mark indices 3"));
    }
    EXPECT_EQ(graphics.Targets().taken(), 0u);
    EXPECT_EQ(graphics.globals.GetVector("_V"), vec4(1, 2, 3, 4));
    EXPECT_TRUE(graphics.keywords.Has("_ON"));
    EXPECT_FALSE(material->values.Has("_BlitTex")) << "the caller's material is as it was";
    // The buffer was recorded with this material, and Execute has to cope with its end.
    DestroyNow(material);
    context->Execute(buffer);  // without it the blit is left out
}

TEST_F(DrawTest, TargetsKeepOnlyWhatIsAskedFor) {
    CommandBuffer buffer;
    buffer.GetTemporary("color", {.width = 8, .height = 8});
    buffer.GetTemporary("depth", {.width = 8, .height = 8, .format = gpu::Format::D24S8});
    context->Execute(buffer);
    buffer.Clear();
    // No load means a discard on entering, no store one on leaving. Depth has both, so it is
    // discarded before the clear and again before the next target; colour is stored and loses only
    // its old content.
    buffer.SetTarget(gpu::Name("color"), gpu::Name("depth"), {.load = false}, {.load = false, .store = false});
    buffer.ClearTarget(true, false);
    buffer.SetTarget(gpu::Name("color"));
    device->Clear();
    context->Execute(buffer);
    EXPECT_EQ(device->Trace(),
              "target color depth depth\nviewport 0,0 8x8\ndiscard color\ndiscard depth\nclear depth 1 stencil "
              "0\ndiscard depth\ntarget color");
    buffer.Clear();
    // The unstored picture is given up at the release. If that waited until the next SetTarget, it
    // would wipe what Copy has put into the texture taken again under that name.
    buffer.SetTarget(gpu::Name("color"), {}, {.store = false});
    buffer.ReleaseTemporary("color");
    buffer.GetTemporary("color", {.width = 8, .height = 8});
    buffer.Copy(graphics.Screen(), gpu::Name("color"));
    buffer.SetTarget(gpu::Name("color"));
    device->Clear();
    context->Execute(buffer);
    EXPECT_EQ(device->Trace(), "discard color\nblit screen to color") << "what came later stays";
    // They were never released: the pool takes them back at the frame's end and says so.
    context->ReleaseTemporaries();
    graphics.Targets().EndFrame();
    EXPECT_THAT(warnings, ElementsAre(testing::HasSubstr("\"color\" was not released"),
                                      testing::HasSubstr("\"depth\" was not released")));
    EXPECT_EQ(graphics.Targets().taken(), 0u);
}

TEST_F(DrawTest, TrailsLinesAndSprites) {
    auto* trail = world.NewObject("comet")->AddComponent<TrailRenderer>();
    trail->time = 0.5f;
    for (int i = 0; i <= 20; ++i) {
        trail->GetTransform().SetPosition({float(i), 0, 20});
        world.Frame(0.1);
    }
    // Of 21 steps of 0.1 only the last 5 fit into a time of 0.5.
    EXPECT_EQ(trail->PointCount(), 5) << "half a second of steps";
    EXPECT_THAT(Draws(Sorting::None, {}, "SRPDefaultUnlit"), ElementsAre("dynamic"));
    trail->time = 0;
    world.Frame(0.1);
    EXPECT_EQ(trail->PointCount(), 0);
    trail->SetEnabled(false);

    auto* line = world.NewObject("rope")->AddComponent<LineRenderer>();
    line->SetPoints({{-1, 0, 5}, {0, 0, 5}, {1, 0, 5}});
    Draws(Sorting::None, {}, "SRPDefaultUnlit");
    // Three points make two stretches of 6 indices each; the loop adds a third for the way back,
    // 18 in all.
    EXPECT_THAT(device->Trace(), testing::HasSubstr("dynamic indices 12"));
    line->loop = true;
    Draws(Sorting::None, {}, "SRPDefaultUnlit");
    EXPECT_THAT(device->Trace(), testing::HasSubstr("dynamic indices 18"));
    line->SetEnabled(false);

    auto* sprite = world.NewObject("icon")->AddComponent<SpriteRenderer>();
    sprite->SetSprite(Sprite::Whole(Texture::Make(200, 100)));
    sprite->GetTransform().SetPosition({0, 0, 5});
    // 200 by 100 pixels at 100 to the unit.
    EXPECT_EQ(sprite->GetBounds().Size(), vec3(2, 1, 0));
    EXPECT_THAT(Draws(Sorting::None, {}, "SRPDefaultUnlit"), ElementsAre("sprite"));
}
}  // namespace
}  // namespace engine
