#include "render/pipeline/character_shadow_caster.h"
#include "render_test.h"

namespace engine {
namespace {
using testing::IsEmpty;

/// Boxes on a floor in the sun: what each switch does to the picture.
class Effects : public RenderTest {
protected:
    PostProcessingAsset* profile = new PostProcessingAsset;
    Camera* camera;
    Light* sun = AddSun();
    Effects() {
        profile->bloomEnable = profile->distortionEnable = false;
        asset->effectSetting = profile;
        camera = AddCamera("camera", CameraClear::Skybox);
        camera->Place().SetPosition({0, 2, -5});
        camera->Place().SetEuler({15, 0, 0});
        camera->farPlane = 60;
        camera->Owner().AddComponent<CameraPostProcess>();
        world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
        auto* wall = Paint({0.8f, 0.8f, 0.75f, 1}, -1, "Kalvo/Standard/SimplePBR");
        Add("floor", Box(), wall, {0, -0.5f, 0}, {20, 1, 20});
        Add("red", Box(), Paint({0.9f, 0.2f, 0.1f, 1}, -1, "Kalvo/Standard/SimplePBR"), {-0.8f, 0.7f, 0}, vec3(1.4f))
            ->Place()
            .SetEuler({0, 30, 0});
        Add("white", Box(), wall, {1.2f, 0.5f, -0.5f})->Place().SetEuler({0, -20, 0});
    }
    static int Brightness(const image::Picture& picture) {
        int64_t sum = 0;
        for (size_t i = 0; i < picture.pixels.size(); i += 4)
            sum += picture.pixels[i] + picture.pixels[i + 1] + picture.pixels[i + 2];
        return int(sum / int64_t(picture.pixels.size() / 4));
    }
};

TEST_F(Effects, EachSwitchShows) {
    auto plain = Shoot();
    struct Case {
        const char* name;
        std::function<void(bool)> set;
        int pixels;    // that change at least
        int brighter;  // 1, -1, or 0 when it doesn't matter
    };
    auto* clouds = Texture::Make(4, 4);
    for (int i = 0; i < 16; ++i) clouds->SetPixel(i % 4, i / 4, i % 3 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1});
    profile->cloudShadowTex = clouds, profile->cloudShadowUVTiling = vec2(0.1f);
    const Case cases[] = {
        {"bloom", [&](bool on) { profile->bloomEnable = on, profile->bloomThreshold = 0.5f; }, 1000, 1},
        {"fast edges", [&](bool on) { profile->aaSetting = on ? AASetting::FXAA : AASetting::Disabled; }, 60, 0},
        {"edges",
         [&](bool on) {
             profile->aaSetting = on ? AASetting::SMAA : AASetting::Disabled,
             profile->antialiasingQuality = AntialiasingQuality::Medium;
         },
         60, 0},
        {"sampled occlusion",
         [&](bool on) {
             profile->ssaoType = on ? SSAOType::LearnOpengl : SSAOType::Disabled,
             profile->ssaoSampleKernelRadius = 0.5f;
         },
         300, -1},
        {"horizon occlusion",
         [&](bool on) { profile->ssaoType = on ? SSAOType::HBAO : SSAOType::Disabled, profile->hbaoRadius = 3; }, 150,
         -1},
        {"clouds", [&](bool on) { profile->cloudShadowEnable = on; }, 1000, -1},
        {"grey", [&](bool on) { profile->isSceneGray = on; }, 2000, 0},
        {"exposure", [&](bool on) { profile->exposure = on ? -1 : 0, profile->isSceneGray = on; }, 5000, -1},
        {"gain",
         [&](bool on) {
             profile->useGain = on, profile->gain = {1, 1, 1, -0.5f}, profile->distortionEnable = on;
         },
         5000, -1},
        {"fine", [&](bool on) { asset->renderScale = on ? 0.25f : 1; }, 300, 0},
        {"no shadow", [&](bool on) { sun->shadows = on ? LightShadows::None : LightShadows::Soft; }, 200, 1},
    };
    for (auto& c : cases) {
        c.set(true);
        auto changed = Shoot();
        EXPECT_GT(image::CompareTo(plain, changed, 4).differing, c.pixels) << c.name;
        if (c.brighter) {
            EXPECT_GT((Brightness(changed) - Brightness(plain)) * c.brighter, 0) << c.name;
        }
        c.set(false);
    }
    EXPECT_TRUE(image::CompareTo(plain, Shoot(), 1).same) << "all of it can be taken back";
    EXPECT_THAT(lines, IsEmpty());
    EXPECT_EQ(graphics.Device().counters.errors, 0u);
}

TEST_F(Effects, SeveralSamplesSmoothEdgesAndWorkWithEverythingOn) {
    auto plain = Shoot();
    asset->msaaQuality = MsaaQuality::_8x;  // more than the driver has
    auto smooth = Shoot();
    auto difference = image::CompareTo(plain, smooth, 8);
    EXPECT_GT(difference.differing, 50);
    EXPECT_LT(difference.differing, 2500) << "only edges";
    profile->bloomEnable = profile->distortionEnable = profile->cloudShadowEnable = true;
    profile->ssaoType = SSAOType::HBAO, profile->aaSetting = AASetting::SMAA;
    Shoot();
    EXPECT_THAT(lines, IsEmpty());
    EXPECT_EQ(graphics.Device().counters.errors, 0u);
}

TEST_F(Effects, FiguresHaveASharpShadowOfTheirOwn) {
    asset->mainLightShadowEnable = true;
    auto before = Shoot();
    auto* caster = world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
    caster->size = 3, caster->far = 12;
    caster->Place().SetForward({-0.6f, -1, -0.2f});  // not the sun's way, so that it shows
    caster->Place().SetPosition(vec3(0.6f, 1, 0.2f) * 5.0f);
    EXPECT_GT(image::CompareTo(before, Shoot(), 8).differing, 100);
    caster->Owner().SetActive(false);
}

TEST_F(Effects, LampsLightWhatIsAroundThem) {
    sun->intensity = 0.1f;
    auto dark = Shoot();
    auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
    lamp->type = LightType::Point, lamp->range = 4, lamp->intensity = 4, lamp->color = {0, 1, 0, 1};
    lamp->Place().SetPosition({0.3f, 1, -2});
    auto lit = Shoot();
    EXPECT_GT(Brightness(lit), Brightness(dark));
    auto differing = image::CompareTo(dark, lit, 4).differing;
    EXPECT_GT(differing, 500);
    lamp->type = LightType::Spot, lamp->spotAngle = 40, lamp->innerSpotAngle = 30;
    lamp->Place().SetEuler({90, 0, 0});
    EXPECT_LT(image::CompareTo(dark, Shoot(), 4).differing, differing / 2) << "a cone lights less than a ball";
    lamp->range = 0;
    EXPECT_TRUE(image::CompareTo(dark, Shoot(), 1).same);
    world.Frame(0.02);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0], "lamp:engine.Light: a light with a range of 0 lights nothing; set \"range\"");
}
}  // namespace
}  // namespace engine
