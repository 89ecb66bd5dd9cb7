/*
 * Checks the static quality getters and setters against real components in a small world. The
 * helper is handed no object, so each test first builds the camera, bloom or sea that the calls
 * have to find, then compares the component's fields with what was set. The distances need no
 * scene object and are checked against the stored preferences instead.
 */
#include "platform/quality_settings.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/preferences.h"
#include "engine/graphics/camera.h"
#include "engine/scene/world.h"
#include "scene/image_effects.h"
#include "support/script_surface.h"

namespace ZQ::Utility {
using Q = QualitySettingsHelper;

struct QualitySettingsTest : testing::Test {
    engine::World world;
    engine::SceneObject* Camera() {
        auto* camera = world.NewObject("Camera");
        camera->tag = "MainCamera";
        camera->AddComponent<engine::Camera>();
        return camera;
    }
};

// Each knob stands for a Get and a Set name, so the 22 knobs and the three Check functions make 47
// names to look for.
TEST_F(QualitySettingsTest, ScriptsReachEveryKnob) {
    std::vector<std::string> names{"CheckBloom", "CheckOcean", "CheckMobileBloom"};
    for (const char* knob :
         {"MainCameraDepthMode",    "BloomHighQuality",       "BloomAddMode",          "BloomHDRMode",
          "BloomBlurIterations",    "OceanBlendMode",         "OceanShaderMode",       "OceanReflectQuality",
          "OceanEnabled",           "ShaderLOD1Distance",     "ShaderLOD2Distance",    "ShadowReciveDistance",
          "MBloomDefaultThreshold", "MBloomDefaultIntensity", "MBloomEffectThreshold", "MBloomEffectIntensity",
          "MBloomBgThreshold",      "MBloomBgIntensity",      "MBloomCharThreshold",   "MBloomCharIntensity",
          "MBloomAlphaThreshold",   "MBloomDisplayMode"})
        names.push_back(std::string("Get") + knob), names.push_back(std::string("Set") + knob);
    EXPECT_THAT(MissingForScripts({{"ZQ.Utility.QualitySettingsHelper", names},
                                   {"ZQ.Utility.RenderQuality", {"GlobalQualityLevel"}}}),
                testing::IsEmpty());
}

// The first round has no camera at all, the second has one without any bloom. In both, the setters
// must pass quietly and the getters must answer false or 0.
TEST_F(QualitySettingsTest, WithoutTargetsNothingHappens) {
    for (bool camera : {false, true}) {
        if (camera) Camera();
        Q::SetBloomHighQuality(true), Q::SetBloomBlurIterations(3), Q::SetMBloomDefaultThreshold(1),
            Q::SetOceanEnabled(true);
        Q::SetOceanShaderMode(1), Q::SetOceanBlendMode(1);
        EXPECT_FALSE(Q::GetBloomHighQuality() || Q::GetBloomAddMode() || Q::GetBloomHDRMode() || Q::GetOceanEnabled());
        EXPECT_EQ(
            Q::GetBloomBlurIterations() + Q::GetOceanShaderMode() + Q::GetOceanBlendMode() + Q::GetMBloomDisplayMode(),
            0);
        EXPECT_EQ(Q::GetMBloomDefaultThreshold(), 0);
    }
    // The camera made in the second round is still there, so the depth mode has a target and is
    // kept.
    Q::SetMainCameraDepthMode(3);
    EXPECT_EQ(Q::GetMainCameraDepthMode(), 3);
}

TEST_F(QualitySettingsTest, BloomAndItsRanges) {
    auto* camera = Camera();
    auto* bloom = camera->AddComponent<Bloom>();
    Q::SetBloomHDRMode(true);
    EXPECT_EQ(bloom->hdr, 1);
    EXPECT_TRUE(Q::GetBloomHDRMode());
    Q::SetBloomHDRMode(false);
    // Off is stored as 2, not as 0, so code that reads the field directly can't treat it as a
    // truth value.
    EXPECT_EQ(bloom->hdr, 2);
    EXPECT_FALSE(Q::GetBloomHDRMode());
    Q::SetBloomAddMode(false), Q::SetBloomHighQuality(false);
    EXPECT_EQ(bloom->screenBlendMode + bloom->quality, 0);

    auto* mobile = camera->AddComponent<MobileBloom>();
    // Pairs a setter with the field it must write and the highest value it takes, so that one loop
    // covers all the float settings.
    struct Case {
        void (*set)(float);
        float MobileBloom::*field;
        float highest;
    };
    for (auto [set, field, highest] :
         std::vector<Case>{{&Q::SetMBloomDefaultThreshold, &MobileBloom::threshold, 1.5f},
                           {&Q::SetMBloomDefaultIntensity, &MobileBloom::intensity, 10},
                           {&Q::SetMBloomEffectThreshold, &MobileBloom::thresholdEF, 1.5f},
                           {&Q::SetMBloomEffectIntensity, &MobileBloom::intensityEF, 10},
                           {&Q::SetMBloomBgThreshold, &MobileBloom::thresholdBg, 1.5f},
                           {&Q::SetMBloomBgIntensity, &MobileBloom::intensityBg, 10},
                           {&Q::SetMBloomCharThreshold, &MobileBloom::thresholdChar, 1.5f},
                           {&Q::SetMBloomCharIntensity, &MobileBloom::intensityChar, 10},
                           {&Q::SetMBloomAlphaThreshold, &MobileBloom::alphaThreshold, 1}}) {
        set(0);
        // Zero is the lowest value that is still accepted, and the field must really change to it.
        EXPECT_EQ(mobile->*field, 0);
        set(highest);
        set(highest + 0.1f), set(-0.1f), set(NAN);
        // Values outside the range are dropped, not clamped: if -0.1 were clamped, the field would
        // now be 0. NAN is tried as well because it compares false with both limits, which a plain
        // check for too low or too high would miss.
        EXPECT_EQ(mobile->*field, highest);
    }
    // Modes 6 and -1 are ignored in the same way, so the 5 set first remains.
    Q::SetMBloomDisplayMode(5), Q::SetMBloomDisplayMode(6), Q::SetMBloomDisplayMode(-1);
    EXPECT_EQ(Q::GetMBloomDisplayMode(), 5);
}

TEST_F(QualitySettingsTest, TheSeaAndItsGrids) {
    auto* sea = world.NewObject("Sea");
    sea->AddComponent<Ocean>();
    Q::SetOceanReflectQuality(2);
    EXPECT_EQ(Q::GetOceanReflectQuality(), 0);  // no grids yet
    auto* one = world.NewObject("1", sea)->AddComponent<OceanGrid>();
    auto* two = world.NewObject("2", sea)->AddComponent<OceanGrid>();
    Q::SetOceanReflectQuality(2), Q::SetOceanShaderMode(1);
    // Both grids must get both values: 2 + 2 for the reflection and 1 + 1 for the shader mode make
    // 6.
    EXPECT_EQ(one->reflectionQuality + two->reflectionQuality + one->waveShaderMode + two->waveShaderMode, 6);
    Q::SetOceanEnabled(false);
    EXPECT_FALSE(Q::GetOceanEnabled());
    // Switching on again has to find the sea while it is switched off.
    Q::SetOceanEnabled(true);
    EXPECT_TRUE(Q::GetOceanEnabled());
}

TEST_F(QualitySettingsTest, DistancesAreKept) {
    // Preferences kept from earlier would hide the defaults that the next three checks expect.
    engine::ThePreferences().DeleteAll();
    EXPECT_EQ(Q::GetShaderLOD1Distance(), 15);
    EXPECT_EQ(Q::GetShaderLOD2Distance(), 40);
    EXPECT_EQ(Q::GetShadowReciveDistance(), 10);
    Q::SetShaderLOD2Distance(60);
    EXPECT_EQ(Q::GetShaderLOD2Distance(), 60);
    // The distance must be stored under this very key, not just remembered by the helper.
    EXPECT_EQ(engine::ThePreferences().Float("MATERIAL_LOD2_DISTANCE"), 60);
}
}  // namespace ZQ::Utility
