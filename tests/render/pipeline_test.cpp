#include "render/passes/post_passes.h"
#include "render/passes/scene_passes.h"
#include "render/pipeline/character_shadow_caster.h"
#include "render/pipeline/command_buffer_event.h"
#include "render_test.h"

namespace engine {
namespace {
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Pipeline : public RenderTest {
protected:
    std::vector<ContextStatus> statuses;
    std::vector<std::string> order;
    void Watch() {
        KalvoRenderPipeline::OnCreateContexCallBack = [this](ContextStatus& status, Camera& camera) {
            statuses.push_back(status);
            order.push_back(camera.Owner().name);
        };
    }
};

TEST_F(Pipeline, CamerasAreSortedByWholeDepthsAndTexturesComeLast) {
    Record();
    Watch();
    AddCamera("late", CameraClear::Depth, 2);
    AddCamera("0.7", CameraClear::Depth, 0.7f);
    AddCamera("0.2", CameraClear::Depth, 0.2f);
    AddCamera("mirror", CameraClear::SolidColor, -5)->target =
        Texture::MakeTarget({.width = 64, .height = 32, .name = "mirror"});
    AddCamera("first", CameraClear::Nothing, -1);
    world.Frame(0.02);
    EXPECT_THAT(order, ElementsAre("first", "0.7", "0.2", "late", "mirror"))
        << "equal whole depths stay in their order";
    std::vector<bool> bases;
    for (auto& status : statuses) bases.push_back(status.isBaseCamera);
    EXPECT_THAT(bases, ElementsAre(false, false, false, false, true)) << "index 0 is the mirror's";
}

TEST_F(Pipeline, TheStatusTellsWhatTheCameraNeeds) {
    Record(1280, 720);
    Watch();
    asset->renderSceneScale = 0.5f;
    auto* own = new KalvoPipelineEffectProfile;
    asset->effectSetting = new KalvoPipelineEffectProfile;
    auto* scene = AddCamera("scene", CameraClear::Skybox, 0, ~(1 << 5));
    auto* post = scene->Owner().AddComponent<CameraPostProcess>();
    post->disableShadowMap = true;
    AddCamera("ui", CameraClear::Depth, 1, 1 << 5);
    AddCamera("both", CameraClear::Depth, 2);
    world.Frame(0.02);
    struct Wanted {
        int width, height;
        bool scene, ui, depth, shadow;
    } wanted[] = {{640, 360, true, false, true, false},
                  {1280, 720, false, true, false, true},
                  {1280, 720, true, true, false, true}};
    ASSERT_EQ(statuses.size(), 3u);
    for (size_t i = 0; i < 3; ++i) {
        auto& s = statuses[i];
        EXPECT_EQ(s.targetDescriptor.width, wanted[i].width) << i;
        EXPECT_EQ(s.targetDescriptor.height, wanted[i].height) << i;
        EXPECT_EQ(s.rendering3DScene, wanted[i].scene) << i;
        EXPECT_EQ(s.renderingUI, wanted[i].ui) << i;
        EXPECT_EQ(s.copyDepth, wanted[i].depth) << i;
        EXPECT_EQ(s.enableShadowMap, wanted[i].shadow) << i;
        EXPECT_EQ(s.effectSetting, asset->effectSetting.Get()) << "an empty profile is no profile";
    }
    post->profile = own;
    post->SetEnabled(false), post->SetEnabled(true);
    EXPECT_EQ(PostProcessManager::instance().Count(), 1u);
    statuses.clear();
    world.Frame(0.02);
    EXPECT_EQ(statuses[0].effectSetting, own);
}

TEST_F(Pipeline, StackedCamerasOfAnotherScaleGoOnInTheSamePicture) {
    Record(640, 360);
    asset->renderSceneScale = 0.5f;
    AddCamera("scene", CameraClear::SolidColor, 0, ~(1 << 5));
    AddCamera("ui", CameraClear::Depth, 1, 1 << 5);
    world.Frame(0.02);
    EXPECT_THAT(
        Trace({"target __", "target screen", "viewport", "draw"}),
        ElementsAre("target __ColorTarget0 depth __DepthTarget0", "viewport 0,0 320x180", "target __ColorTarget2",
                    "viewport 0,0 640x360", "draw \"Kalvo/Standard/Blit pass\" vertices 3",
                    "target __ColorTarget2 depth __DepthTarget2", "target screen",
                    "draw \"Kalvo/Standard/Blit pass\" vertices 3"));
    EXPECT_THAT(lines, IsEmpty()) << "no target is left over";
}

/// A texture's camera sorted to the front is no beginning for the screen's.
TEST_F(Pipeline, TheFirstCameraOnTheScreenFindsNothingOnIt) {
    AddCamera("mirror", CameraClear::SolidColor, -5)->target =
        Texture::MakeTarget({.width = 16, .height = 16, .name = "mirror"});
    AddCamera("camera", CameraClear::Depth);
    auto* square = Add("square", Square(), Paint({0, 1, 0, 1}), {0, 0, 3});
    EXPECT_THAT(Shoot().At(80, 45), ElementsAre(0, 255, 0, 255));
    square->GetTransform().SetPosition({2, 0, 3});
    EXPECT_EQ(Shoot().At(80, 45)[1], 0) << "nothing of the last frame";
}

/// Each part of the screen shows the camera that belongs there, whatever clears after it.
TEST_F(Pipeline, PartialViewportsLeaveTheRestOfTheScreenAlone) {
    auto* whole = AddCamera("whole");
    whole->background = {1, 0, 0, 1};
    auto* corner = AddCamera("corner", CameraClear::SolidColor, 1);
    corner->viewport = {0.5f, 0.5f, 0.5f, 0.5f};
    corner->background = {0, 1, 0, 1};
    auto* onTop = AddCamera("on top", CameraClear::Depth, 2);  // sees nothing, and must not wipe anything
    auto check = [&](const char* when) {
        auto picture = Shoot();
        EXPECT_THAT(picture.At(20, 20), ElementsAre(255, 0, 0, 255)) << when;
        EXPECT_THAT(picture.At(140, 20), ElementsAre(255, 0, 0, 255)) << when;
        EXPECT_THAT(picture.At(140, 80), ElementsAre(0, 255, 0, 255)) << when;
    };
    check("with a stacked camera over all");
    onTop->viewport = {0, 0, 0.5f, 1};
    check("with a stacked camera on the left half");
    onTop->SetEnabled(false);
    check("without one");
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pipeline, TwelveCamerasAndTexturesHaveTargets) {
    Record();
    for (int i = 0; i < 12; ++i) AddCamera("camera", CameraClear::SolidColor, float(i))->viewport = {0, 0, 0.5f, 0.5f};
    auto* mirror = AddCamera("mirror");
    mirror->target = Texture::MakeTarget({.width = 32, .height = 32, .format = gpu::Format::RGBA16F, .name = "mirror"});
    world.Frame(0.02);
    EXPECT_THAT(Trace({"discard __ColorTarget24", "discard __ColorTarget22", "target mirror"}), testing::SizeIs(3));
    EXPECT_EQ(graphics.Targets().taken(), 0u);
    EXPECT_THAT(lines, IsEmpty());
}

struct Failing : Component, CameraPart {
    void BeforeRender(Camera&) override { throw std::runtime_error("no lens"); }
};
TEST_F(Pipeline, AFailingPartOrPassTakesNothingWithIt) {
    auto* camera = AddCamera("camera");
    camera->Owner().AddComponent<Failing>();
    Add("red", Box(), Paint({1, 0, 0, 1}), {0, 0, 3});
    Add("glass", Box(), Paint({0, 1, 0, 1}, 3000), {1.5f, 0, 3});
    world.Frame(0.02);
    // A pass that always fails, in the middle of drawing somewhere else, stands before the opaque one.
    struct Broken : ScriptablePass {
        void Excute(RenderContext&, ContextStatus&) override {
            cmd->SetTarget({});
            Commit();
            throw std::runtime_error("no ink");
        }
    };
    auto& renderer = *static_cast<KalvoRenderPipeline*>(rendering.Pipeline())->renderer;
    auto broken = std::make_unique<Broken>();
    broken->name = "Broken";
    broken->Init(&renderer);
    renderer.MainPasses.insert(renderer.MainPasses.begin() + 1, std::move(broken));
    auto picture = Shoot();
    world.Frame(0.02);
    EXPECT_THAT(picture.At(80, 45), ElementsAre(255, 0, 0, 255));
    EXPECT_THAT(picture.At(118, 45), ElementsAre(0, 255, 0, 255));
    EXPECT_THAT(lines, ElementsAre("camera:engine.Component BeforeRender: no lens", "Broken: no ink"))
        << "said once, not every frame";
}

/// Wherever a pass fails with the device in disorder, the passes and cameras after it draw what they always draw.
TEST_F(Pipeline, ABrokenPassAnywhereChangesNothing) {
    auto* profile = new PostProcessingAsset;
    profile->isSceneGray = true;
    asset->effectSetting = profile;
    world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
    AddCamera("scene", CameraClear::Skybox, 0, 1)->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    AddCamera("ui", CameraClear::Depth, 1, 1 << 4);
    AddSun();
    Add("box", Box(), Material::Make("SRP/Charactor/PBR"), {0, 0, 3});
    Add("glass", Box(), Material::Make("Kalvo/Standard/Glass"), {1.5f, 0, 3});
    Add("plate", Square(), Paint({0, 1, 0, 1}, 3000), {-1.5f, 0, 3}, vec3(1), 4);
    Shoot();
    auto wanted = Shoot();
    struct Broken : ScriptablePass {
        void Excute(RenderContext&, ContextStatus&) override {
            cmd->SetTarget({});
            cmd->SetViewport({0, 0, 3, 3}), cmd->SetScissor({0, 0, 1, 1});
            Commit();
            cmd->ClearTarget(true, true);
            throw std::runtime_error("no ink");
        }
    };
    auto& renderer = *static_cast<KalvoRenderPipeline*>(rendering.Pipeline())->renderer;
    for (auto* list : {&renderer.PrePasses, &renderer.MainPasses}) {
        for (size_t i = 0; i <= list->size(); ++i) {
            auto broken = std::make_unique<Broken>();
            broken->name = "Broken";
            broken->Init(&renderer);
            list->insert(list->begin() + long(i), std::move(broken));
            auto difference = image::CompareTo(wanted, Shoot(), 1);
            EXPECT_TRUE(difference.same) << "place " << i << " of " << list->size() - 1 << ": " << difference.text;
            list->erase(list->begin() + long(i));
        }
    }
}

/// Fails while its camera is culled.
struct BrokenRenderer : Renderer {
    void AddItems(const vec3&, std::vector<DrawItem>&) override { throw std::runtime_error(Owner().name); }
    Bounds LocalBounds() override { return Bounds::Empty(); }
};

/// Red by the first camera, blue by the second, a green square by the third: whatever fails, the others' parts are
/// there.
TEST_F(Pipeline, AFailingCameraOrListenerTakesNothingWithIt) {
    AddCamera("first", CameraClear::SolidColor, 0, 1)->background = {1, 0, 0, 1};
    auto* second = AddCamera("second", CameraClear::SolidColor, 1, 1 << 9);
    second->background = {0, 0, 1, 1};
    auto* mirror = AddCamera("mirror", CameraClear::SolidColor, 1, 1);
    mirror->background = {1, 1, 1, 1};
    auto* texture = Texture::MakeTarget({.width = 16, .height = 16, .name = "mirror"});
    mirror->target = texture;
    AddCamera("third", CameraClear::Depth, 2, 1 << 4);
    Add("square", Square(), Paint({0, 1, 0, 1}), {0, 0, 3}, vec3(1), 4);
    auto fail = [](auto&&...) { throw std::runtime_error("no luck"); };
    BrokenRenderer* broken = nullptr;
    struct Case {
        const char* what;
        std::function<void()> begin, end;
        bool drawn;  // the second camera in spite of it
    };
    const Case cases[] = {
        {"frame begins", [&] { rendering.frameBegins.Add(fail); }, [&] { rendering.frameBegins.RemoveAll(); }, true},
        {"frame ends", [&] { rendering.frameEnds.Add(fail); }, [&] { rendering.frameEnds.RemoveAll(); }, true},
        {"camera begins", [&] { rendering.cameraBegins.Add(fail); }, [&] { rendering.cameraBegins.RemoveAll(); }, true},
        {"before culling", [&] { second->beforeCull.Add(fail); }, [&] { second->beforeCull.RemoveAll(); }, true},
        {"after drawing", [&] { second->afterRender.Add(fail); }, [&] { second->afterRender.RemoveAll(); }, true},
        {"status",
         [&] {
             KalvoRenderPipeline::OnCreateContexCallBack = [&](ContextStatus&, Camera& camera) {
                 if (&camera == second) throw std::runtime_error("no luck");
             };
         },
         [] { KalvoRenderPipeline::OnCreateContexCallBack = {}; }, false},
        {"culling",
         [&] {
             broken = world.NewObject("no shape")->AddComponent<BrokenRenderer>();
             broken->Owner().SetLayer(9);
         },
         [&] { DestroyNow(&broken->Owner()); }, true},
        {"its turn in a texture",  // that it borrows
         [&] {
             second->beforeRender.Add([&](Camera* camera) { camera->target = texture; });
             second->afterRender.Add([&](Camera* camera) { camera->target = nullptr; });
             KalvoRenderPipeline::OnCreateContexCallBack = [&](ContextStatus&, Camera& camera) {
                 if (&camera == second) throw std::runtime_error("no paper");
             };
         },
         [&] {
             KalvoRenderPipeline::OnCreateContexCallBack = {};
             second->beforeRender.RemoveAll(), second->afterRender.RemoveAll();
         },
         false},
    };
    for (auto& c : cases) {
        lines.clear();
        c.begin();
        auto picture = Shoot();
        c.end();
        EXPECT_THAT(picture.At(5, 5), c.drawn ? ElementsAre(0, 0, 255, 255) : ElementsAre(255, 0, 0, 255)) << c.what;
        EXPECT_THAT(picture.At(80, 45), ElementsAre(0, 255, 0, 255)) << c.what;
        EXPECT_FALSE(lines.empty()) << c.what;
        EXPECT_EQ(graphics.Targets().taken(), 0u) << c.what;
    }
    // Those that are gone by their turn, or in it.
    rendering.Cameras()[0]->afterRender.Add([&](Camera*) { DestroyNow(&second->Owner()); });
    AddCamera("fourth", CameraClear::SolidColor, 1)->beforeCull.Add([](Camera* camera) {
        DestroyNow(&camera->Owner());
    });
    lines.clear();
    auto picture = Shoot();
    EXPECT_THAT(picture.At(5, 5), ElementsAre(255, 0, 0, 255));
    EXPECT_THAT(picture.At(80, 45), ElementsAre(0, 255, 0, 255));
    EXPECT_EQ(graphics.Device().ReadPixels(texture->Gpu())[0], 255);
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pipeline, FormatsFallBack) {
    Record();
    device->missing = {gpu::Format::R11G11B10F, gpu::Format::R16F, gpu::Format::R16};
    AddCamera("camera")->Owner().AddComponent<CameraPostProcess>();
    world.Frame(0.02);
    EXPECT_EQ(CoreUtils::colorFormat, gpu::Format::RGBA16F);
    EXPECT_EQ(CoreUtils::depthFormat, gpu::Format::R32F);
    EXPECT_FALSE(CoreUtils::SupportsRenderTextureFormat(gpu::Format::R16));
    std::vector<std::string> wanted;
    for (auto format : device->missing)
        wanted.push_back(
            Print("Error!,Current Platform DO NOT support RenderTextureFormat: {} !", gpu::NameOf(format)));
    EXPECT_THAT(lines, testing::ElementsAreArray(wanted)) << "each once";
    EXPECT_EQ(asset->currentActivePipeline, rendering.Pipeline());
    rendering.DropPipeline();
    EXPECT_EQ(asset->currentActivePipeline, nullptr);
    lines.clear();
    KalvoRenderPipeline none(nullptr);
    EXPECT_THAT(lines, ElementsAre("Error! No RenderPipelineAsset Find,Pipeline Creation failed!"));
    EXPECT_FALSE(none.renderer);
}

/// A mirrored view turns the sides of what it shows, not of what throws shadows.
TEST_F(Pipeline, ShadowsOfMirroredCamerasAreNotTurned) {
    Record();
    AddCamera("camera")->invertCulling = true;
    AddSun();
    Add("box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 3});
    world.Frame(0.02);
    EXPECT_THAT(Trace({"invert", "draw \"Kalvo/Standard/SimplePBR"}),
                ElementsAre(HasSubstr("ShadowCaster"), "invert culling true", HasSubstr("UniversalForward"),
                            "invert culling false"));
}

TEST_F(Pipeline, CommandBuffersRunAtTheirPoints) {
    Record();
    auto* camera = AddCamera("camera", CameraClear::SolidColor, 0, 1 | 1 << 5);
    AddSun();
    Add("box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 3});
    CommandBuffer shadow("shadow buffer"), after("after buffer"), before("before buffer"), ui("ui buffer"),
        grass("grass");
    auto events = {std::pair(CommandBufferEventType::MainShadow, &shadow),
                   {CommandBufferEventType::AfterOpaque, &after},
                   {CommandBufferEventType::BeforeUI, &ui}};
    for (auto& [event, buffer] : events)
        buffer->SetGlobalFloat("_X", 1), CameraCommandBufferEvent::Buffers(event).push_back(buffer);
    before.SetGlobalFloat("_X", 1), grass.SetGlobalFloat("_X", 1);
    CameraCommandBufferEvent::SetInstancingBeforeOpaqueCMD(camera, &before);
    CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, &grass);
    auto marks = [&] {
        std::vector<std::string> found;
        for (auto& line : Trace({"-- "}))
            if (!line.ends_with("Pass")) found.push_back(line.substr(3));
        return found;
    };
    world.Frame(0.02);
    EXPECT_THAT(marks(),
                ElementsAre("shadow buffer", "before buffer", "after buffer", "grass", "overlays", "between pictures"))
        << "no layer of plates, no buffer before the interface";
    camera->cullingMask |= int(KeywordIds::Get().hudLayer);
    CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, nullptr);
    CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, nullptr);
    EXPECT_THAT(marks(), ElementsAre("shadow buffer", "before buffer", "after buffer", "ui buffer", "overlays",
                                     "between pictures"));
    CameraCommandBufferEvent::SetInstancingBeforeOpaqueCMD(camera, nullptr);
    for (auto& [event, buffer] : events) CameraCommandBufferEvent::Buffers(event).clear();
    CameraCommandBufferEvent::Buffers(CommandBufferEventType(7));
    EXPECT_THAT(lines, ElementsAre("No such CommandBufferEvent!"));
}

/// The model camera of a panel draws into a texture of its own just for its turn, between two screen cameras.
struct Borrowing : Component, CameraPart {
    Texture* texture = Texture::MakeTarget({.width = 16, .height = 16, .name = "model"});
    std::vector<uint8_t> seen;
    void BeforeRender(Camera& camera) override { camera.target = texture; }
    void AfterRender(Camera& camera) override {
        camera.target = nullptr;
        seen = Graphics::Current().Device().ReadPixels(texture->Gpu());
    }
};
TEST_F(Pipeline, ACameraMayBorrowATextureForItsTurn) {
    AddCamera("scene")->background = {1, 0, 0, 1};
    auto* model = AddCamera("model", CameraClear::SolidColor, 1);
    model->background = {0, 0, 1, 1};
    auto* part = model->Owner().AddComponent<Borrowing>();
    AddCamera("ui", CameraClear::Depth, 2);
    EXPECT_THAT(Shoot().At(80, 45), ElementsAre(255, 0, 0, 255)) << "the scene's picture is still there";
    ASSERT_EQ(part->seen.size(), 16u * 16 * 4);
    EXPECT_EQ(part->seen[2], 255) << "finished when the part is told";
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Pipeline, ACameraIsDrawnOutOfTurn) {
    auto* main = AddCamera("main");
    main->background = {1, 0, 0, 1};
    auto* mirror = AddCamera("mirror");
    mirror->SetEnabled(false);
    mirror->background = {0, 1, 0, 1};
    auto* texture = Texture::MakeTarget({.width = 16, .height = 16, .name = "mirror"});
    mirror->target = texture;
    auto* box = Add("box", Box(), Paint({1, 1, 1, 1}), {0, 0, 3});
    int seen = 0;
    box->becameVisible.Add([&] { ++seen; });
    main->cullingMask = 2;  // only the mirror sees it
    for (int i = 0; i < 3; ++i) {
        mirror->Render();
        EXPECT_THAT(Shoot().At(5, 5), ElementsAre(255, 0, 0, 255));
    }
    EXPECT_EQ(graphics.Device().ReadPixels(texture->Gpu())[1], 255);
    EXPECT_EQ(seen, 1) << "seen all the time";
}

TEST_F(Pipeline, SpecialCamerasRunTheirOwnPassLast) {
    Record();
    AddCamera("camera");
    KalvoRenderPipeline::OnCreateContexCallBack = [](ContextStatus& status, Camera&) {
        status.renderingSpecialCamera = true;
    };
    int called = 0;
    DrawCullingMaskPass::OnRenderCullMaskPass = [&](ContextStatus&, DrawingSettings&, Camera&) { ++called; };
    world.Frame(0.02);
    EXPECT_EQ(Trace({"-- Draw"}).back(), "-- DrawCullingMaskPass");
    EXPECT_EQ(called, 2);
    DrawCullingMaskPass::OnRenderCullMaskPass = {};
}

// --- lights ----------------------------------------------------------------------------------------------------------

TEST_F(Pipeline, LightsBecomeConstants) {
    Record();
    LightConstants constants;
    CommandBuffer buffer;
    CullingResults results;
    ContextStatus status;
    status.cullingResults = &results;
    for (int i = 0; i < 5; ++i) {
        VisibleLight light;
        light.type = i == 2 ? LightType::Directional : i == 3 ? LightType::Spot : LightType::Point;
        light.range = i == 4 ? 0 : 10;
        light.spotAngle = 60;
        results.lights.push_back(light);
        results.lightIndexMap.push_back(i);
    }
    status.mainLightIndex = 2;
    constants.SetupAdditionalLight(buffer, status, false, 4);
    EXPECT_THAT(results.lightIndexMap, ElementsAre(0, 1, -1, 2, 3));
    EXPECT_EQ(status.additionalLightsCount, 4);
    auto near = [](vec4 a, vec4 b) { return glm::distance(a, b) < 1e-4f; };
    EXPECT_TRUE(near(constants.additionalLightAttenuations[0], {0.01f, 2.77778f, 0, 1}));
    // A cone of 60 degrees without a light object: the inner one is 2 atan(tan 30° x 46/64).
    float inner = std::cos(std::atan(std::tan(pi / 6) * 0.71875f)), outer = std::cos(pi / 6), k = 1 / (inner - outer);
    EXPECT_TRUE(near(constants.additionalLightAttenuations[2], {0.01f, 2.77778f, k, -outer * k}));
    EXPECT_TRUE(std::isfinite(constants.additionalLightAttenuations[3].x) &&
                std::isfinite(constants.additionalLightAttenuations[3].y))
        << "no range";
    results.lights.clear(), results.lightIndexMap.clear();
    constants.mainLightColor = {1, 2, 3, 4};
    constants.SetupMainLight(buffer, status);
    EXPECT_EQ(constants.mainLightColor, vec4(1, 2, 3, 4)) << "without lights they stay";
}

TEST_F(Pipeline, TheSunIsTheMainLight) {
    Record();
    AddCamera("camera");
    auto add = [&](float intensity, vec3 forward) {
        auto* light = AddSun(forward);
        light->intensity = intensity;
        return light;
    };
    add(1, {0, -1, 0});
    auto* bright = add(3, {1, 0, 0});
    add(3, {0, 0, 1});
    auto towards = [&] {
        world.Frame(0.02);
        return vec3(graphics.globals.GetVector("_MainLightPosition"));
    };
    EXPECT_LT(glm::distance(towards(), vec3(-1, 0, 0)), 1e-5f) << "the first of the brightest";
    world.Get<RenderSettings>().sun = rendering.Lights()[0];
    EXPECT_LT(glm::distance(towards(), vec3(0, 1, 0)), 1e-5f) << "the scene's sun, however dim";
    bright->SetEnabled(false);
    EXPECT_EQ(graphics.globals.GetVector("_AdditionalLightsCount").x, 4);
}

TEST_F(Pipeline, CascadesLieSideBySide) {
    Record();
    asset->cascadesCount = 4;
    AddCamera("camera")->farPlane = 100;
    AddSun();
    Add("box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 3}, vec3(4));
    world.Frame(0.02);
    // Ratios 0.15, 1, 0: the third and fourth split would run backwards; they are empty.
    EXPECT_THAT(Trace({"viewport 0,0 512", "viewport 0,0 128", "viewport 128", "viewport 256", "scissor"}),
                ElementsAre("viewport 0,0 512x128", "viewport 0,0 128x128", "scissor 4,4 120x120", "scissor off",
                            "viewport 128,0 128x128", "scissor 132,4 120x120", "scissor off"));
    auto* entry = graphics.globals.Find("_MainLightWorldToShadow");
    ASSERT_TRUE(entry && entry->count == 5);
    for (int i = 0; i < 16; ++i) EXPECT_EQ(graphics.globals.Values(*entry)[64 + i], 0) << "the fifth takes no shadow";
    auto radii = graphics.globals.GetVector("_CascadeShadowSplitSphereRadii");
    EXPECT_LT(radii.x, radii.y);
    EXPECT_EQ(radii.z, 0);
}

// --- values for shaders ----------------------------------------------------------------------------------------------

TEST_F(Pipeline, FrameAndCameraConstants) {
    Record(200, 100);
    auto* camera = AddCamera("camera");
    camera->nearPlane = 0, camera->farPlane = 50;
    world.clock.time = 20 - 0.02;
    world.Frame(0.02);
    auto value = [&](const char* name) { return graphics.globals.GetVector(name); };
    auto near = [](vec4 a, vec4 b) { return glm::distance(a, b) < 1e-3f; };
    EXPECT_TRUE(near(value("_Time"), {1, 20, 40, 60}));
    EXPECT_TRUE(near(value("_ZBufferParams"), {1, 0, 0.02f, 0}));
    EXPECT_TRUE(near(value("_ScreenParams"), {200, 100, 1.005f, 1.01f}));
    EXPECT_TRUE(near(value("_ProjectionParams"), {1, 0, 50, 0.02f}));
}

TEST_F(Pipeline, GradingIsNeutralUntilAsked) {
    Record();
    KalvoPipelineEffectProfile profile;
    auto* material = Material::Make("Kalvo/Standard/LutBuilder");
    ColorGradingLutBuilder::Build(*material, profile, TonemapMode::None);
    auto near = [&](const char* name, vec4 wanted, float by = 1e-4f) {
        EXPECT_LT(glm::distance(material->GetVector(name), wanted), by) << name;
    };
    near("_Lift", {0, 0, 0, 0}), near("_Gamma", {1, 1, 1, 0}), near("_Gain", {1, 1, 1, 0});
    near("_Shadows", {1, 1, 1, 0}), near("_Highlights", {1, 1, 1, 0}), near("_ColorBalance", {1, 1, 1, 0}, 0.01f);
    EXPECT_THAT(material->keywords.All(), IsEmpty());
    size_t neutral = ColorGradingLutBuilder::Fingerprint(profile, TonemapMode::None);
    profile.gain = {1, 1, 1, 0.5f};
    EXPECT_EQ(ColorGradingLutBuilder::Fingerprint(profile, TonemapMode::None), neutral) << "not used";
    profile.useGain = true;
    EXPECT_NE(ColorGradingLutBuilder::Fingerprint(profile, TonemapMode::None), neutral);

    TextureCurve hue({{{0.25f, 1, 0, 0}, {0.75f, 0, 0, 0}}}, 0.5f, true);
    EXPECT_NEAR(hue.Evaluate(0), 0.5f, 1e-5f) << "between the last key and the first";
    hue.m_Curve.keys.pop_back(), hue.SetDirty();
    EXPECT_EQ(hue.Evaluate(0.9f), 1);
    hue.m_Curve.keys.clear(), hue.SetDirty();
    EXPECT_EQ(hue.Evaluate(0.9f), 0.5f);
}
}  // namespace
}  // namespace engine
