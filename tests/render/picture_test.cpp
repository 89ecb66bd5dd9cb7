#include <cstdlib>
#include <filesystem>

#include "render_test.h"
#include "support/town_square.h"
#include "support/virtual_screen.h"

/// Pictures against the ones in tests/render/pictures. After a wanted change: NEW_PICTURES=1 ./test render, and look at
/// them before they are committed.
namespace engine {
namespace {

class Pictures : public RenderTest {
protected:
    void Expect(const char* name, const image::Picture& picture) {
        std::string file = Print("tests/render/pictures/{}.png", name);
        if (std::getenv("NEW_PICTURES")) {
            std::filesystem::create_directories("tests/render/pictures");
            picture.Save(file);
        }
        auto difference = image::CompareTo(image::Load(file), picture, 12, picture.width * picture.height / 200,
                                           Print("build/{}_differs.png", name));
        EXPECT_TRUE(difference.same) << name << ": " << difference.text;
    }
};

TEST_F(Pictures, TheTownSquare) {
    graphics.SetSize(480, 270);
    asset->MainLightShadowReslution = ShadowResolution::_2048;
    asset->shadowDistance = 40;
    auto* profile = new PostProcessingAsset;
    profile->bloomIntensity = 0.4f;
    asset->effectSetting = profile;
    TownScene scene(world);
    Expect("square", Shoot());
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// One corner of a yard, by day with every effect of the camera, and at night with lamps.
TEST_F(Pictures, AYardByDayAndNight) {
    graphics.SetSize(240, 135);
    auto* profile = new PostProcessingAsset;
    profile->ssaoType = SSAOType::HBAO, profile->hbaoRadius = 2;
    profile->aaSetting = AASetting::SMAA, profile->antialiasingQuality = AntialiasingQuality::High;
    profile->bloomIntensity = 0.5f, profile->distortStrength = 0.05f;
    profile->useGain = true, profile->gain = {1, 0.95f, 0.85f, 0};
    profile->cloudShadowEnable = true, profile->cloudShadowIntensity = 0.5f, profile->cloudShadowUVTiling = vec2(0.1f);
    auto* clouds = Texture::Make(8, 8, true);
    for (int i = 0; i < 64; ++i)
        clouds->SetPixel(i % 8, i / 8, (i / 8 + i) % 5 < 2 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1});
    profile->cloudShadowTex = clouds;
    asset->effectSetting = profile;
    asset->cascadesCount = 2;
    asset->defaultDepthTargetFormat = gpu::Format::R32F;
    auto* camera = AddCamera("camera", CameraClear::Skybox);
    camera->GetTransform().SetPosition({0, 2.2f, -6});
    camera->GetTransform().SetEuler({12, 0, 0});
    camera->farPlane = 60;
    camera->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    auto* sun = AddSun({0.6f, -0.8f, 0.3f});
    world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
    auto lit = [](Color color, const char* shader = "Kalvo/Standard/SimplePBR") { return Paint(color, -1, shader); };
    Add("ground", Box(), lit({0.6f, 0.65f, 0.5f, 1}), {0, -0.5f, 10}, {60, 1, 40});
    Add("box", Box(), lit({0.8f, 0.3f, 0.2f, 1}), {-1.6f, 0.7f, 0}, vec3(1.4f))->GetTransform().SetEuler({0, 30, 0});
    Add("figure", Box(), lit({0.9f, 0.8f, 0.3f, 1}, "SRP/Charactor/PBR"), {0.2f, 0.6f, -1}, {0.5f, 1.2f, 0.5f});
    auto* glass = Material::Make("Kalvo/Standard/Glass");
    glass->SetFloat("_Refraction", 0.06f);
    Add("glass", Box(), glass, {1.8f, 0.8f, -1}, vec3(1.2f))->GetTransform().SetEuler({20, 40, 0});
    Add("far", Box(), lit({0.3f, 0.4f, 0.7f, 1}), {2.5f, 1.5f, 6}, vec3(3));
    Expect("yard_day", Shoot());

    sun->SetEnabled(false);
    camera->clear = CameraClear::SolidColor;
    auto& settings = world.Get<RenderSettings>();
    settings.ambientIntensity = 0.15f;
    profile->cloudShadowEnable = false;
    for (auto [x, kind] : {std::pair(-0.4f, LightType::Point), {2.5f, LightType::Spot}}) {
        auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
        lamp->type = kind, lamp->range = 6, lamp->intensity = 5, lamp->color = {1, 0.75f, 0.4f, 1};
        lamp->spotAngle = 70, lamp->innerSpotAngle = 40;
        lamp->GetTransform().SetPosition({x, 2.4f, -1});
        lamp->GetTransform().SetEuler({90, 0, 0});
    }
    Expect("yard_night", Shoot());
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// In a window, too, and that is what its screen shows, with what lies over all cameras.
TEST(PicturesInAWindow, AreTheSame) {
    VirtualScreen screen(320, 180);
    ASSERT_TRUE(screen.Ready()) << "no Xvfb; run tools/setup";
    auto shoot = [&](std::unique_ptr<gpu::Device> device, auto&& then) {
        World world;
        auto& graphics = world.Get<Graphics>();
        graphics.Open(std::move(device), 320, 180);
        TownScene scene(world);
        SceneObject* overlay = world.NewObject("Overlay", nullptr, true);
        overlay->AddComponent<Canvas>();
        SceneObject* mark = world.NewObject("Mark", overlay, true);
        mark->Rectangle()->SetSizeDelta({40, 20});
        mark->AddComponent<Image>()->SetColor({1, 0, 0, 1});
        world.Frame(0.02);
        image::Picture picture{320, 180, graphics.ReadScreen()};
        EXPECT_EQ(picture.At(160, 90), (std::array<uint8_t, 4>{255, 0, 0, 255}));
        then(picture);
        return picture;
    };
    auto headless = shoot(gpu::CreateHeadlessDevice(), [](auto&) {});
    auto window = gpu::CreateWindowDevice({.title = "pictures", .width = 320, .height = 180, .waitForScreen = false});
    ASSERT_TRUE(window);
    auto inWindow = shoot(std::move(window), [&](auto& picture) {
        image::Difference shown;
        for (int i = 0; i < 100 && !shown.same; ++i) {  // the window's system takes its time
            usleep(50000);
            shown = image::CompareTo(picture, screen.Picture(), 2, 0, "build/screen_differs.png");
        }
        EXPECT_TRUE(shown.same) << shown.text;
    });
    auto difference = image::CompareTo(headless, inWindow, 2, 0, "build/window_differs.png");
    EXPECT_TRUE(difference.same) << difference.text;
}
}  // namespace
}  // namespace engine
