/*
 * Renders a small scene of boxes under a sun through the whole pipeline and judges the pictures by
 * counting pixels. Nearly every test follows one path: shoot a reference, change a setting, a
 * light or an object, shoot again, and put bounds on how many pixels differ or how bright the mean
 * became. The fixture builds the scene and one post-processing profile that the asset points to,
 * so a change to either shows in the next shot. Order matters throughout, since a reference must
 * be shot before the change it is measured against. Several tests end by checking that the
 * collected lines are empty or that the device counted no errors.
 */
#include <bit>

#include "render/pipeline/character_shadow_caster.h"
#include "render_test.h"

namespace engine {
namespace {
using testing::IsEmpty;

/// Boxes on a floor in the sun: what each switch does to the picture.
class Effects : public RenderTest {
protected:
    // Member initialisers run in the order of declaration and before the constructor body, so the
    // profile and the sun are there when the body fills in the rest.
    PostProcessingAsset* profile = new PostProcessingAsset;
    Camera* camera;
    Light* sun = AddSun();
    Effects() {
        // Both are off so that the reference pictures hold neither effect; tests that need one
        // switch it on themselves.
        profile->bloomEnable = profile->distortionEnable = false;
        asset->effectSetting = profile;
        camera = AddCamera("camera", CameraClear::Skybox);
        camera->GetTransform().SetPosition({0, 2, -5});
        camera->GetTransform().SetEuler({15, 0, 0});
        camera->farPlane = 60;
        // Tests fetch this component again with GetComponent to set switches that belong to the
        // one camera, such as disableShadowMap and needColorCopy.
        camera->Owner().AddComponent<CameraPostProcess>();
        world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
        auto* wall = Paint({0.8f, 0.8f, 0.75f, 1}, -1, "Kalvo/Standard/SimplePBR");
        Add("floor", Box(), wall, {0, -0.5f, 0}, {20, 1, 20});
        Add("red", Box(), Paint({0.9f, 0.2f, 0.1f, 1}, -1, "Kalvo/Standard/SimplePBR"), {-0.8f, 0.7f, 0}, vec3(1.4f))
            ->GetTransform()
            .SetEuler({0, 30, 0});
        Add("white", Box(), wall, {1.2f, 0.5f, -0.5f})->GetTransform().SetEuler({0, -20, 0});
    }
    // Mean over all pixels of red + green + blue, so it lies between 0 and 765; the fourth byte is
    // left out. Two pixels of (200, 100, 60) and (100, 100, 40) give (360 + 240) / 2 = 300. The
    // division drops the fraction, so a change of less than one unit may not show. The picture
    // must hold at least one pixel, as their number is the divisor.
    static int Brightness(const image::Picture& picture) {
        int64_t sum = 0;
        for (size_t i = 0; i < picture.pixels.size(); i += 4)
            sum += picture.pixels[i] + picture.pixels[i + 1] + picture.pixels[i + 2];
        return int(sum / int64_t(picture.pixels.size() / 4));
    }
};

// Each case is switched on, compared with the one plain picture and switched off again. All cases
// share the profile, asset, sun and camera, so set(false) must take back everything that is
// visible; a leftover would be counted in the cases after it and fail the last comparison.
TEST_F(Effects, EachSwitchShows) {
    auto plain = Shoot("switches");
    struct Case {
        const char* name;
        std::function<void(bool)> set;
        int pixels;    // that change at least
        int brighter;  // 1, -1, or 0 when it doesn't matter
    };
    auto* clouds = Texture::Make(4, 4);
    // Every third texel in counting order is black: 0, 3, 6, 9, 12 and 15. With rows of four,
    // texel 6 is at x 2, y 1, so the black ones shift from row to row and the shadow has contrast
    // both ways.
    for (int i = 0; i < 16; ++i) clouds->SetPixel(i % 4, i / 4, i % 3 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1});
    // This stays set for the whole test. It may not show while cloudShadowEnable is off, which the
    // comparison at the end demands.
    profile->cloudShadowTex = clouds, profile->cloudShadowUVTiling = vec2(0.1f);
    const Case cases[] = {
        {"bloom", [&](bool on) { profile->bloomEnable = on, profile->bloomThreshold = 0.5f; }, 1000, 1},
        {"fast edges", [&](bool on) { profile->aaSetting = on ? AASetting::FXAA : AASetting::Disabled; }, 60, 0},
        {"edges",
         [&](bool on) {
             // Only aaSetting is taken back. The quality stays at Medium, which has to be
             // invisible once the setting is Disabled.
             profile->aaSetting = on ? AASetting::SMAA : AASetting::Disabled,
             profile->antialiasingQuality = AntialiasingQuality::Medium;
         },
         60, 0},
        {"sampled occlusion",
         [&](bool on) {
             // The radius is likewise left behind when the type goes back to Disabled.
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
             // distortionEnable goes along with the gain because it gives the last pass, where
             // grading happens, a reason to draw. The two curve cases below do the same. The
             // fourth part of the gain, -0.5, is what has to make the picture darker.
             profile->useGain = on, profile->gain = {1, 1, 1, -0.5f}, profile->distortionEnable = on;
         },
         5000, -1},
        {"fine", [&](bool on) { asset->renderScale = on ? 0.25f : 1; }, 300, 0},
        {"curve",
         [&](bool on) {
             asset->tonemapMode = on ? TonemapMode::ACES : TonemapMode::None, profile->distortionEnable = on;
         },
         5000, 0},
        {"soft curve",
         [&](bool on) {
             asset->tonemapMode = on ? TonemapMode::Neutral : TonemapMode::None, profile->distortionEnable = on;
         },
         1000, -1},
        {"only occlusion",
         [&](bool on) { profile->ssaoType = on ? SSAOType::HBAO : SSAOType::Disabled, profile->ssaoOnlyShowAO = on; },
         5000, 0},
        {"hard shadow", [&](bool on) { asset->softShadow = !on; }, 20, 0},
        {"near shadow", [&](bool on) { asset->shadowDistance = on ? 2 : 20; }, 50, 1},
        {"no shadow map", [&](bool on) { asset->mainLightShadowEnable = !on; }, 50, 1},
        {"no shadow for this camera",
         [&](bool on) { camera->Owner().GetComponent<CameraPostProcess>()->disableShadowMap = on; }, 50, 1},
        {"fog", [&](bool on) { world.Get<RenderSettings>().fog = on, world.Get<RenderSettings>().fogEnd = 20; }, 5000,
         0},
        {"no shadow", [&](bool on) { sun->shadows = on ? LightShadows::None : LightShadows::Soft; }, 50, 1},
    };
    for (auto& c : cases) {
        c.set(true);
        auto changed = Shoot();
        // The number of differing pixels must exceed the case's own threshold, with small
        // deviations ignored through the tolerance of 4.
        EXPECT_GT(image::CompareTo(plain, changed, 4).differing, c.pixels) << c.name;
        if (c.brighter) {
            // Multiplying by the sign lets one check serve both directions. For a case of -1, a
            // mean that falls from 300 to 290 gives (290 - 300) * -1 = 10, which passes; a rise
            // would give a negative number.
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
    // The upper bound matters as much as the lower one: a change across whole surfaces would mean
    // that the samples alter shading and not just outlines.
    EXPECT_LT(difference.differing, 2500) << "only edges";
    // Multisampling is still on here. This picture is compared with nothing; the shot is there for
    // the lines and the error count checked after it.
    profile->bloomEnable = profile->distortionEnable = profile->cloudShadowEnable = true;
    profile->ssaoType = SSAOType::HBAO, profile->aaSetting = AASetting::SMAA;
    Shoot();
    EXPECT_THAT(lines, IsEmpty());
    EXPECT_EQ(graphics.Device().counters.errors, 0u);
}

/// With and without the sun's, and no longer than an object throws it.
TEST_F(Effects, FiguresHaveASharpShadowOfTheirOwn) {
    for (bool ofSun : {true, false}) {
        asset->mainLightShadowEnable = ofSun;
        // Shot anew in each round, after the sun's shadow is set, so that the caster is the only
        // difference. The caster of the first round still exists in the second but is inactive.
        auto before = Shoot();
        auto* caster = world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
        caster->size = 3, caster->far = 12;
        caster->GetTransform().SetForward({-0.6f, -1, -0.2f});  // not the sun's way, so that it shows
        // This is minus five times the forward vector, (3, 5, 1), so the caster looks straight at
        // the origin where the boxes stand. The distance is about 5.9, well within its far of 12.
        caster->GetTransform().SetPosition(vec3(0.6f, 1, 0.2f) * 5.0f);
        EXPECT_GT(image::CompareTo(before, Shoot(), 8).differing, 100);
        caster->Owner().SetActive(false);
        // Switching the object off must bring back the earlier picture, so a shadow left over from
        // the last shot would fail here.
        EXPECT_TRUE(image::CompareTo(before, Shoot(), 1).same);
    }
}

TEST_F(Effects, DepthDrawnAheadChangesNoPixel) {
    auto plain = Shoot();
    asset->EnablePreZ = true;
    // The tolerance is 0, where other tests allow 1: the colours must come out the same to the
    // last bit.
    EXPECT_TRUE(image::CompareTo(plain, Shoot(), 0).same);
}

/// What the pipeline reads when it is made: shadow maps of every kind throw the same shadow.
TEST_F(Effects, EveryKindOfShadowMapShows) {
    // The pipeline is dropped before each shot so that the next one is made with the settings as
    // they are now. Without that, a changed setting might not be read at all and the checks would
    // compare like with like.
    auto lit = [&] {
        rendering.DropPipeline();
        return Shoot();
    };
    sun->GetTransform().SetForward({0.8f, -0.6f, -0.4f});  // long shadows
    asset->mainLightShadowEnable = false;
    auto bright = lit();
    asset->mainLightShadowEnable = true;
    auto plain = lit();
    // Number of pixels the ordinary shadow darkens; the bounds in check are fractions of it.
    int shaded = image::CompareTo(bright, plain, 8).differing;
    EXPECT_GT(shaded, 200);
    // Holds a picture between two references. With shaded at 400, more than 300 pixels must differ
    // from the unshadowed picture, so a shadow is there, and fewer than 133 may differ strongly
    // from the ordinary one, so it has the same shape. The wide tolerance of 30 leaves room for
    // softer or coarser edges.
    auto check = [&](const std::string& what) {
        auto picture = lit();
        EXPECT_GT(image::CompareTo(bright, picture, 8).differing, shaded * 3 / 4) << what;
        EXPECT_LT(image::CompareTo(plain, picture, 30).differing, shaded / 3) << what;
    };
    // Settings are not put back between checks, so the later ones run on top of the last value
    // tried here, and the same goes for the cascades below.
    for (auto bits : {ShadowmapBufferBits::_0, ShadowmapBufferBits::_24, ShadowmapBufferBits::_32})
        asset->shadowmapBufferBits = bits, check(Print("{} bits", int(bits)));
    // The counts 9 and -1 are held to the same bounds as 2, 3 and 4, and must not leave a line
    // behind either.
    for (int count : {2, 3, 4, 9, -1}) asset->cascadesCount = count, check(Print("{} cascades", count));
    asset->MainLightShadowReslution = ShadowResolution::_2048;
    check("2048");
    for (auto bits : {DepthBufferBits::_0, DepthBufferBits::_24})
        asset->depthBufferBits = bits, check("camera's depth");
    EXPECT_THAT(lines, IsEmpty());
}

/// How many lamps light an object, and whether at its pixels or at its corners.
TEST_F(Effects, LampsAreLimitedForEachObject) {
    // A dim sun lets the lamps decide the mean brightness, which is what this test measures.
    sun->intensity = 0.1f;
    // Three lamps in a row between the camera and the boxes, with ranges that overlap, so that one
    // object is reached by several at once.
    for (float x : {-1.0f, 0.0f, 1.0f}) {
        auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
        lamp->type = LightType::Point, lamp->range = 4;
        lamp->GetTransform().SetPosition({x, 1.2f, -2});
    }
    auto brightness = [&](LightRenderingMode mode, int limit) {
        asset->additionalLightsRenderingMode = mode, asset->additionalLightsPerObjectLimit = limit;
        rendering.DropPipeline();
        return Brightness(Shoot());
    };
    // The limit of 4 is above the three lamps, so it leaves none out, while a limit of 1 must. The
    // initialisers run from left to right, each with a pipeline of its own.
    int none = brightness(LightRenderingMode::Disabled, 4), one = brightness(LightRenderingMode::PerPixel, 1),
        all = brightness(LightRenderingMode::PerPixel, 4), corners = brightness(LightRenderingMode::PerVertex, 4);
    // A limit of 0 must give exactly the mean of the disabled mode, while the checks below ask for
    // a margin of more than 3 units.
    EXPECT_EQ(brightness(LightRenderingMode::PerPixel, 0), none);
    EXPECT_GT(one, none + 3);
    EXPECT_GT(all, one + 3);
    EXPECT_GT(corners, none + 3);
    // Light worked out at the corners and spread over the faces has to differ from light at each
    // pixel; equal means would suggest that the mode is ignored.
    EXPECT_NE(corners, all);
}

/// Where no light is like the sun, a lamp is the main light, and still lights only what is near.
TEST_F(Effects, ALampStandsInForTheSun) {
    sun->SetEnabled(false);
    auto dark = Shoot();
    auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
    lamp->type = LightType::Point, lamp->range = 3, lamp->intensity = 4;
    lamp->GetTransform().SetPosition({0.3f, 1, -2});
    auto lit = Shoot();
    // With an intensity of 0 the sun adds no light but is there again to be the main one. That is
    // why lit has to be shot before this line.
    sun->SetEnabled(true), sun->intensity = 0;  // now the lamp is one of the others
    EXPECT_GT(image::CompareTo(dark, lit, 8).differing, 300);
    // The pixel must match in every channel, without tolerance: the lamp's range of 3 has to hold
    // for a main light too.
    EXPECT_EQ(lit.At(155, 50), dark.At(155, 50)) << "far away";
    // Both ways of lighting may differ a little, hence the tolerance of 12 and the room for up to
    // 149 pixels.
    EXPECT_LT(image::CompareTo(lit, Shoot(), 12).differing, 150) << "it shines as any lamp does";
}

/// What is behind glass and heat is bent; glass needs the camera's copy of it.
TEST_F(Effects, GlassAndHeatBendWhatIsBehindThem) {
    auto* glass = Material::Make("Kalvo/Standard/Glass");
    Add("glass", Box(), glass, {0, 1, -2.5f}, vec3(0.8f))->GetTransform().SetEuler({0, 30, 20});
    camera->Owner().GetComponent<CameraPostProcess>()->needColorCopy = true;
    // The glass is already in this picture, so the next comparison measures the refraction alone
    // and not the presence of the box.
    auto clear = Shoot();
    glass->SetFloat("_Refraction", 0.1f);
    EXPECT_GT(image::CompareTo(clear, Shoot(), 8).differing, 100);
    camera->Owner().GetComponent<CameraPostProcess>()->needColorCopy = false;
    // _Refraction is still 0.1 here. Going back to the first picture shows that the bending
    // depends on the copy and not just on the material.
    EXPECT_TRUE(image::CompareTo(clear, Shoot(), 1).same) << "without the copy it is clear glass";

    auto* heat = Material::Make("SRP/Effect/Standard");
    heat->SetColor("_TintColor", {0, 0, 0, 0});
    heat->SetFloat("_DistortPower", 1);
    auto* push = Texture::Make(4, 4, true);
    // All texels are alike, so the push is the same across the whole square and does not depend on
    // where the texture is read.
    for (int i = 0; i < 16; ++i) push->SetPixel(i % 4, i / 4, {1, 0.5f, 0, 1});
    heat->SetTexture("_NoiseTex", push);
    Add("heat", Square(), heat, {0.3f, 0.8f, -2.5f}, vec3(1.5f));
    // Shot with the square in place but distortion off, so that whatever the square itself draws
    // is in both pictures.
    auto still = Shoot();
    profile->distortionEnable = true, profile->distortStrength = 0.1f;
    auto bent = Shoot();
    EXPECT_GT(image::CompareTo(still, bent, 8).differing, 200);
    // Compares the blue of a corner pixel that the square does not cover; the bending must stay
    // within the square.
    EXPECT_NEAR(bent.At(5, 5)[2], still.At(5, 5)[2], 5) << "beside the heat";
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Effects, OcclusionAloneIsGrey) {
    asset->defaultDepthTargetFormat = gpu::Format::R32F;
    // Each kind of occlusion has its own radius, so both can be set before the loop and neither
    // disturbs the other.
    profile->ssaoOnlyShowAO = true, profile->ssaoSampleKernelRadius = 1.5f, profile->hbaoRadius = 3;
    for (auto type : {SSAOType::LearnOpengl, SSAOType::HBAO}) {
        profile->ssaoType = type;
        auto picture = Shoot();
        int dark = 0;
        for (size_t i = 0; i < picture.pixels.size(); i += 4) {
            // Grey means that the three channels agree, here within 6. ASSERT ends the test at the
            // first coloured pixel, where EXPECT would report thousands; it also ends it before
            // the picture is saved below.
            ASSERT_NEAR(picture.pixels[i], picture.pixels[i + 1], 6);
            ASSERT_NEAR(picture.pixels[i], picture.pixels[i + 2], 6);
            // The comparison counts as 1 or 0, so dark becomes the number of pixels with a red
            // below 230.
            dark += picture.pixels[i] < 230;
        }
        // With KEEP_PICTURES set to a folder, each kind is saved there under its number, for
        // looking at when the bounds need changing.
        if (auto* folder = std::getenv("KEEP_PICTURES")) picture.Save(Print("{}/ao{}.png", folder, int(type)));
        EXPECT_GT(dark, 30);
        // Too many dark pixels would mean that open surfaces are shaded as well, not just the
        // places where boxes and floor meet.
        EXPECT_LT(dark, 7000);
        EXPECT_GT(picture.At(80, 88)[0], 250) << "the sky is hidden by nothing";
    }
}

/// No setting of a profile is without effect.
TEST_F(Effects, EverySettingOfAnEffectShows) {
    asset->defaultDepthTargetFormat = gpu::Format::R32F;
    // The lambdas hold this pointer by reference, so after a reset they act on the new profile.
    // The asset no longer points to the fixture's own profile, and changes to that one would not
    // show.
    PostProcessingAsset* now = nullptr;
    // Starts from a new profile with default values, so no case has to undo what it set.
    auto reset = [&] {
        now = new PostProcessingAsset;
        now->bloomEnable = now->distortionEnable = false;
        asset->effectSetting = now;
    };
    reset();
    auto* clouds = Texture::Make(8, 8, true);
    // Stripes two rows thick: rows 0 and 1 are black, 2 and 3 white, and so on. Texel 20, for one,
    // is in row 2, and 20 / 16 % 2 = 1 makes it white. The pattern changes along y alone, which is
    // why the speed tried below points that way.
    for (int i = 0; i < 64; ++i) clouds->SetPixel(i % 8, i / 8, i / 16 % 2 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1});
    struct Case {
        const char* name;
        std::function<void()> begin, change;
    };
    // bloomScale is raised to 1 here so that the case which sets it to 0 has something to take
    // away.
    auto bloom = [&] { now->bloomEnable = true, now->bloomThreshold = 0.5f, now->bloomScale = vec4(1); };
    auto cloudy = [&] {
        now->cloudShadowEnable = true, now->cloudShadowTex = clouds, now->cloudShadowUVTiling = vec2(0.1f);
    };
    auto sampled = [&] { now->ssaoType = SSAOType::LearnOpengl, now->ssaoSampleKernelRadius = 1.5f; };
    auto horizon = [&] { now->ssaoType = SSAOType::HBAO, now->hbaoRadius = 3; };
    auto* noise = Texture::Make(4, 4, true);
    // 7 and 5 share no factor with 16, so each channel takes all sixteen steps from 0 to 1 once,
    // in a different order. Texel 3 gets 21 % 16 = 5, or 0.33, in red and 15, or 1, in green.
    for (int i = 0; i < 16; ++i) noise->SetPixel(i % 4, i / 4, {float(i * 7 % 16) / 15, float(i * 5 % 16) / 15, 0, 1});
    const Case cases[] = {
        {"bloomThreshold", bloom, [&] { now->bloomThreshold = 0.8f; }},
        {"bloomIntensity", bloom, [&] { now->bloomIntensity = 0.3f; }},
        {"bloomWeights", bloom,
         [&] {
             now->bloomWeights = {1, 0.2f, 1, 1};
         }},
        {"bloomScale", bloom, [&] { now->bloomScale = vec4(0); }},
        {"bloomScatter", bloom, [&] { now->bloomScatter = 0.2f; }},
        {"bloomTint", bloom,
         [&] {
             now->bloomTint = {1, 0, 0, 1};
         }},
        {"cloudShadowUVSpeed", cloudy,
         [&] {
             now->cloudShadowUVSpeed = {0.0f, 13.7f};
         }},
        {"cloudShadowUVTiling", cloudy, [&] { now->cloudShadowUVTiling = vec2(0.3f); }},
        {"cloudShadowIntensity", cloudy, [&] { now->cloudShadowIntensity = 0.4f; }},
        {"cloudShadowDownSample", cloudy, [&] { now->cloudShadowDownSample = 4; }},
        {"cloudShadowColor", cloudy,
         [&] {
             now->cloudShadowColor = {0, 0, 1, 1};
         }},
        {"ssaoNosie", sampled, [&] { now->ssaoNosie = noise; }},
        {"ssaoSampleKernelRadius", sampled, [&] { now->ssaoSampleKernelRadius = 0.5f; }},
        {"ssaoSampleKernelCount", sampled, [&] { now->ssaoSampleKernelCount = 3; }},
        {"ssaoDownSample", sampled, [&] { now->ssaoDownSample = 3; }},
        {"ssaoBlurRadius", sampled, [&] { now->ssaoBlurRadius = 0; }},
        {"hbaoRadius", horizon, [&] { now->hbaoRadius = 1; }},
        {"hbaoMaxRadiusPixels", horizon, [&] { now->hbaoMaxRadiusPixels = 8; }},
        {"hbaoDownSample", horizon, [&] { now->hbaoDownSample = 3; }},
        {"hbaoBias", horizon, [&] { now->hbaoBias = 0.5f; }},
        {"hbaoIntensity", horizon, [&] { now->hbaoIntensity = 3; }},
    };
    // begin switches on the effect that the setting belongs to and must come before the reference
    // shot; otherwise the effect as a whole would be measured and a dead setting would pass.
    for (auto& c : cases) {
        c.begin();
        auto before = Shoot();
        c.change();
        EXPECT_GT(image::CompareTo(before, Shoot(), 2).differing, 20) << c.name;
        reset();
    }
}

/// Each of the eight curves, and the three colour wheels.
TEST_F(Effects, EveryPartOfTheGradingShows) {
    profile->distortionEnable = true;  // grading goes with the last pass, which draws when it has something to do
    auto plain = Shoot();
    auto& curves = profile->colorCurves;
    Curve half, high;
    // half is a straight line from 0 to 0.5, so 0.8 becomes 0.4; high stays at 0.9 for every
    // input.
    half.keys = {{0, 0, 0.5f, 0.5f}, {1, 0.5f, 0.5f, 0.5f}};
    high.keys = {{0, 0.9f, 0, 0}, {1, 0.9f, 0, 0}};
    for (TextureCurve* curve : {&curves.master, &curves.red, &curves.green, &curves.blue}) curve->m_Curve = half;
    for (TextureCurve* curve : {&curves.hueVsHue, &curves.hueVsSat, &curves.satVsSat, &curves.lumVsSat})
        curve->m_Curve = high;
    EXPECT_TRUE(image::CompareTo(plain, Shoot(), 1).same) << "edited, but not switched on";
    for (int bit = 0; bit < 8; ++bit) {
        // One bit for each curve, from 1 to 128. The flag is assigned, not added to, so each curve
        // is seen by itself although all eight are edited.
        curves.activeFlag = 1 << bit;
        EXPECT_GT(image::CompareTo(plain, Shoot(), 8).differing, 300) << "curve " << bit;
    }
    curves.activeFlag = 0;
    // Takes the switch and the value by reference and puts back only the switch. The value stays
    // changed, and the comparison at the end shows that it does nothing while the switch is off.
    auto wheel = [&](bool& on, vec4& value) {
        on = true, value = {1, 0.6f, 0.6f, 0.1f};
        EXPECT_GT(image::CompareTo(plain, Shoot(), 8).differing, 300);
        on = false;
    };
    wheel(profile->useLift, profile->lift), wheel(profile->useGamma, profile->gamma);
    wheel(profile->useGain, profile->gain);
    EXPECT_TRUE(image::CompareTo(plain, Shoot(), 1).same);
}

/// Name plates over heads keep their colours, whatever the camera does to the scene.
TEST_F(Effects, PlatesAreDrawnOverThePostEffects) {
    // Grey serves as the probe: what is drawn before the post effects loses its colour, what is
    // drawn after them keeps it.
    profile->isSceneGray = true;
    auto* plate = Add("plate", Square(), Paint({1, 0, 0, 1}, 3000), {0, 2, -2}, vec3(0.5f));
    auto inScene = Shoot().At(80, 62);
    EXPECT_EQ(inScene[0], inScene[1]) << "a part of the scene";
    // hudLayer is a mask, while SetLayer takes a number. Counting the zeros below the lowest set
    // bit turns one into the other: a mask of 32 gives 5. The mask must have a bit set, or the
    // result is the width of its type and no layer.
    plate->Owner().SetLayer(std::countr_zero(KeywordIds::Get().hudLayer));
    EXPECT_EQ(Shoot().At(80, 62), (std::array<uint8_t, 4>{255, 0, 0, 255}));
    // The rest of the scene must still be grey, so the plate did not keep its red because the
    // effect was lost.
    EXPECT_EQ(Shoot().At(20, 20)[0], Shoot().At(20, 20)[1]);
}

TEST_F(Effects, FiguresHaveAnOutline) {
    auto* figure = Add("figure", Box(), Paint({1, 1, 1, 1}, -1, "SRP/Charactor/PBR"), {0, 1, -2});
    // The reference has the same figure with an outline of no width, so only the outline itself is
    // counted below.
    figure->SharedMaterial()->SetFloat("_OutlineWidth", 0);
    auto without = Shoot();
    figure->SharedMaterial()->SetFloat("_OutlineWidth", 0.05f);
    auto with = Shoot();
    auto difference = image::CompareTo(without, with, 30);
    EXPECT_GT(difference.differing, 60);
    EXPECT_LT(difference.differing, 1500) << "only around it";
}

/// Soft edges find their depth in pictures of every size.
TEST_F(Effects, SoftEdgesAtHalfTheSize) {
    graphics.keywords.Set("SOFT_EDGE", true);
    auto* smoke = Paint({0, 0, 1, 1}, -1, "SRP/Effect/Standard");
    smoke->SetFloat("_DstBlend", 10);
    // The sheet stands at z -0.9 and cuts into the red box, whose side of 1.4 turned by 30 degrees
    // reaches about z -0.96. Such a crossing is where soft edges depend on the depth behind.
    Add("smoke", Square(), smoke, {0, 1, -0.9f}, vec3(6, 2, 1));
    camera->cullingMask = ~(1 << 5);
    auto whole = Shoot();
    asset->renderSceneScale = 0.5f;
    // Half the size blurs edges by itself, so only strong differences count. Depth looked up at
    // the wrong place would change far more of the sheet.
    EXPECT_LT(image::CompareTo(whole, Shoot(), 40).differing, 700);
}

/// Slopes of 45 degrees are smoothed by the diagonal search of the highest quality only.
TEST_F(Effects, DiagonalEdgesAreSmoothedAtTheHighestQuality) {
    // Only layer 9 is drawn, the one given to the square below, so the boxes and the floor add no
    // edges to the count.
    camera->cullingMask = 1 << 9;
    camera->clear = CameraClear::SolidColor;
    // The camera looks level from a height of 2, the height of the square's centre, so the turned
    // sides appear as true diagonals.
    camera->GetTransform().SetEuler({});
    Add("square", Square(), Paint({1, 1, 1, 1}), {0, 2, 0}, vec3(2), 9)->GetTransform().SetEuler({0, 0, 45});
    profile->aaSetting = AASetting::SMAA;
    // Counts the pixels whose red is from 9 to 246, which are neither nearly black nor nearly
    // white. Smoothing makes such values along the edges, so a longer search along a slope raises
    // the count.
    auto between = [&](AntialiasingQuality quality) {
        profile->antialiasingQuality = quality;
        auto picture = Shoot();
        int count = 0;
        for (size_t i = 0; i < picture.pixels.size(); i += 4) count += picture.pixels[i] > 8 && picture.pixels[i] < 247;
        return count;
    };
    int medium = between(AntialiasingQuality::Medium), high = between(AntialiasingQuality::High);
    EXPECT_GT(high, medium + 100);
}

/// Water around boxes and smoke that goes into them, on devices that tell the depth behind a pixel and on others.
TEST_F(Effects, DepthsBehindAreTheSameOnTheSpotAndFromACopy) {
    asset->defaultDepthTargetFormat = gpu::Format::R32F;
    auto& device = graphics.Device();
    if (!device.capabilities().targetDepth) GTEST_SKIP() << "this driver has the copy alone";
    // Shot before water and smoke are added. They get their materials from look, which has to run
    // before the next shot.
    auto dry = Shoot();
    auto* water = Add("water", Square(), nullptr, {0, 0.4f, 0}, vec3(8));
    auto* smoke = Add("smoke", Square(), nullptr, {0, 1.2f, -0.4f}, vec3(2));
    // The square stands upright by itself; turned by 90 degrees it lies flat at height 0.4, and
    // the boxes rise through it.
    water->GetTransform().SetEuler({90, 0, 0});
    // Makes new materials on each call, so the second picture uses the shaders as they are after
    // being added again. The waves are set to 0 so that the two pictures differ by where the depth
    // comes from and little else.
    auto look = [&](const char* name) {
        auto* deep = Material::Make("KTVM/Scene/Water");
        deep->SetFloat("_Depth", 1), deep->SetFloat("_WaveStrength", 0);
        auto* soft = Material::Make("SRP/Effect/Particle");
        soft->SetFloat("_Soft", 0.6f), soft->SetColor("_Color", {1, 1, 1, 0.8f});
        water->SetSharedMaterial(deep), smoke->SetSharedMaterial(soft);
        return Shoot(name);
    };
    auto onTheSpot = look("depth on the spot");
    // Makes sure that water and smoke are plainly visible; without this, two pictures that both
    // lack them would agree below.
    EXPECT_GT(image::CompareTo(dry, onTheSpot, 8).differing, 2000);
    // The order counts: first the capability is given up, then the shaders are added again, and
    // only then does look make materials from them.
    device.Forgo(&gpu::Capabilities::targetDepth);
    for (const char* file : {"scene/water", "effect/particle"})  // compiled anew
        graphics.Shaders().AddFile(Print("base/shader/{}.shader", file));
    auto copied = look("depth from a copy");
    auto difference = image::CompareTo(onTheSpot, copied, 12, 600);  // the copy is half as fine
    EXPECT_TRUE(difference.same) << difference.text;
    EXPECT_THAT(lines, IsEmpty());
}

TEST_F(Effects, LampsLightWhatIsAroundThem) {
    sun->intensity = 0.1f;
    auto dark = Shoot();
    auto* lamp = world.NewObject("lamp")->AddComponent<Light>();
    lamp->type = LightType::Point, lamp->range = 4, lamp->intensity = 4, lamp->color = {0, 1, 0, 1};
    lamp->GetTransform().SetPosition({0.3f, 1, -2});
    auto lit = Shoot();
    EXPECT_GT(Brightness(lit), Brightness(dark));
    auto differing = image::CompareTo(dark, lit, 4).differing;
    EXPECT_GT(differing, 500);
    lamp->type = LightType::Spot, lamp->spotAngle = 40, lamp->innerSpotAngle = 30;
    // Points the cone straight down at the floor, since a turn about x lowers the view, as it does
    // for the camera.
    lamp->GetTransform().SetEuler({90, 0, 0});
    EXPECT_LT(image::CompareTo(dark, Shoot(), 4).differing, differing / 2) << "a cone lights less than a ball";
    lamp->range = 0;
    // A range of 0 must light nothing at all, so the picture from before the lamp was added has to
    // come back.
    EXPECT_TRUE(image::CompareTo(dark, Shoot(), 1).same);
    world.Frame(0.02);
    // ASSERT, because the next line reads the first entry and must not run when there is none.
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0], "lamp:engine.Light: a light with a range of 0 lights nothing; set \"range\"");
}
}  // namespace
}  // namespace engine
