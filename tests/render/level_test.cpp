#include "engine/base/files.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/script/describe.h"
#include "render_test.h"
#include "support/temporary_folder.h"

namespace engine {

/// Changes the lighting while its scene is being made.
class TestDusk : public Component {
public:
    void WhenCreated() override { RenderSettings::Current().fogEnd = 5; }
};
DESCRIBE(TestDusk) {
    type.Base<Component>();
}

namespace {
/// A level brings its sky, its sun and its lights out of files.
TEST_F(RenderTest, LevelsBringTheirLightAndSky) {
    TemporaryFolder folder;
    std::array<std::array<uint8_t, 3>, 6> colours{
        {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {255, 255, 0}, {0, 255, 255}, {255, 0, 255}}};
    image::Picture sides{8, 48, std::vector<uint8_t>(8 * 48 * 4)};
    for (size_t y = 0; y < 48; ++y)  // each side: its colour on the upper left, the rest black
        for (size_t x = 0; x < 8; ++x)
            for (size_t c = 0; c < 4; ++c)
                sides.pixels[((47 - y) * 8 + x) * 4 + c] = c == 3 ? 255 : x < 4 && y % 8 < 4 ? colours[y / 8][c] : 0;
    MakeFolders(folder.path + "/content/sky");
    sides.Save(folder.path + "/content/sky/day.png");
    auto write = [&](const char* name, const char* text) { WriteFile(folder.path + "/content/" + name, text); };
    write("sky/day.png.json", R"({"cube": true, "filter": "point"})");
    write("sky/day.mat", R"({"shader": "Sky/Cube", "values": {"_Tex": "sky/day.png"}})");
    write("level/wood/wood.lvl",
          R"({"settings": {"skybox": "sky/day.mat", "sun": "Lights/Sun", "fog": true, "fogEnd": 90}, "objects": [
        {"name": "Dusk", "components": [{"type": "TestDusk"}]},
        {"name": "Lights", "children": [
            {"name": "Moon", "components": [{"type": "Light", "intensity": 9}]},
            {"name": "Sun", "components": [{"type": "Light"}]},
            {"name": "Lamp", "components": [{"type": "Light", "kind": "Point", "range": 4}]}]},
        {"name": "Camera", "components": [{"type": "Camera", "fieldOfView": 40}]}]})");
    auto report = BuildPackage(folder.path + "/content", folder.path + "/package");
    ASSERT_THAT(report.errors, testing::IsEmpty());
    for (auto* name : {"sky.bundle", "level/wood.bundle"})
        ASSERT_TRUE(Bundle::Open(folder.path + "/package/bundles/" + name));
    world.LoadScene("wood")->StepByHand();

    auto& settings = world.Get<RenderSettings>();
    ASSERT_TRUE(settings.sun);
    EXPECT_EQ(settings.sun->Owner().name, "Sun") << "not the brightest one";
    EXPECT_EQ(settings.fogEnd, 5) << "what an object set while it was made stays";
    EXPECT_EQ(world.Find("Lights/Lamp")->GetComponent<Light>()->type, LightType::Point);

    Transform& camera = world.Find("Camera")->GetTransform();
    vec3 ways[] = {{0, 90, 0}, {0, 270, 0}, {270, 0, 0}, {90, 0, 0}, {0, 0, 0}, {0, 180, 0}};
    for (size_t side = 0; side < 6; ++side) {
        camera.SetLocalEuler(ways[side]);
        auto picture = Shoot();
        auto [r, g, b] = colours[side];
        EXPECT_THAT(picture.At(70, 55), testing::ElementsAre(r, g, b, 255)) << "side " << side;
        for (auto [x, y] : {std::pair(90, 55), {70, 35}, {90, 35}})
            EXPECT_THAT(picture.At(x, y), testing::ElementsAre(0, 0, 0, 255)) << "side " << side;
    }
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// The package says how it wants to be drawn; a broken file is no reason to draw nothing.
TEST(PipelineOfThePackage, ComesFromItsResources) {
    struct Case {
        const char* text;
        int width;
        bool warns;
    };
    for (auto& c : {Case{R"({"type": "ForwardRendererPipeAsset", "renderScale": 0.5, "cascadesCount": 2})", 80, false},
                    Case{R"({"type": "ForwardRendererPipeAsset", "renderScale": )", 160, true}}) {
        TemporaryFolder folder;
        MakeFolders(folder.path + "/Data");
        WriteFile(folder.path + "/Data/pipeline.asset", c.text);
        size_t warnings = 0;
        int width = 0, listener = AddLogListener([&](const LogLine&line) { warnings += line.level != LogLevel::Info; });
        KalvoRenderPipeline::OnCreateContexCallBack = [&](ContextStatus& status, Camera&) {
            width = status.targetDescriptor.width;
        };
        {
            World world;
            world.Get<Graphics>().Open(std::make_unique<gpu::RecordingDevice>(), 160, 90);
            world.Get<Bundles>();
            world.Get<Resources>().folder = folder.path;
            world.NewObject("camera")->AddComponent<Camera>();
            world.Frame(0.02);
        }
        KalvoRenderPipeline::OnCreateContexCallBack = {};
        RemoveLogListener(listener);
        EXPECT_EQ(width, c.width);
        EXPECT_EQ(warnings > 0, c.warns);
    }
}
}  // namespace
}  // namespace engine
