#include "render_test.h"

namespace engine {
namespace {
class Traces : public RenderTest {};

/// What a driver is told in a frame of the scene's camera with the interface's on top of it.
TEST_F(Traces, OneBaseCameraAndOneStackedOnIt) {
    Record();
    AddCamera("Scene", CameraClear::Skybox, 0, ~(1 << 5));
    AddCamera("UI", CameraClear::Depth, 1, 1 << 5);
    AddSun();
    world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
    Add("Box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 5});
    Add("Glass", Box(), Material::Make("Kalvo/Standard/Glass"), {0, 0, 4});
    Add("Plate", Square(), Paint({1, 1, 1, 1}, 3000), {0, 0, 3}, vec3(1), 5);
    world.Frame(0.02);
    device->Clear();
    world.Frame(0.02);
    EXPECT_EQ(device->Trace(), R"(clear color 0 0 0 1
-- DrawMainLightPass
target none depth _MainLightShadowmapTexture
viewport 0,0 1024x1024
clear depth 1 stencil 0
scissor 4,4 1016x1016
state blend 1 0 depth 4 write true cull 2 mask 0
draw "Kalvo/Standard/SimplePBR ShadowCaster" box indices 36
scissor off
-- DrawCharacterShadowPass
target __ColorTarget0 depth __DepthTarget0
viewport 0,0 640x360
clear color 0 0 0 0 depth 1 stencil 0
-- DrawZPrePass
-- DrawOpaquePass
state blend 1 0 depth 4 write true cull 2
draw "Kalvo/Standard/SimplePBR UniversalForward _MAIN_LIGHT_SHADOWS _SHADOWS_SOFT" box indices 36
-- DrawAfterOpaquePass
-- DrawSkyboxPass
state blend 1 0 depth 4 write false cull 0
draw "Sky/Gradient pass" vertices 3
-- DrawOutlinePass
-- CopyColorAndDepthPass
-- SSAOPass
-- CloudShadowPass
-- DrawTransparentPass
state blend 5 10 depth 4 write false cull 2
draw "Kalvo/Standard/Glass UniversalForward _MAIN_LIGHT_SHADOWS _SHADOWS_SOFT" box indices 36
-- DrawDistortionMaskPass
-- DrawBloomPass
-- DrawColorAdjustPass
-- SMAAPass
-- UberPass
-- DrawBeforeUIPass
clear depth 1 stencil 0
-- DrawZPrePass
-- DrawOpaquePass
-- DrawAfterOpaquePass
-- DrawSkyboxPass
-- DrawOutlinePass
-- CopyColorAndDepthPass
-- SSAOPass
-- CloudShadowPass
-- DrawTransparentPass
draw "Kalvo/Standard/Unlit UniversalForward" square indices 6
-- DrawDistortionMaskPass
-- DrawBloomPass
-- DrawColorAdjustPass
-- SMAAPass
-- UberPass
-- DrawBeforeUIPass
target screen
state blend 1 0 depth 0 write false cull 0
draw "Kalvo/Standard/Blit pass" vertices 3)");
    EXPECT_THAT(lines, testing::IsEmpty());
}

TEST_F(Traces, PostEffectsRunInTheirOrderAndGiveTheirTargetsBack) {
    Record(512, 256);
    auto* profile = new PostProcessingAsset;
    profile->ssaoType = SSAOType::HBAO, profile->cloudShadowEnable = true, profile->aaSetting = AASetting::SMAA,
    profile->isSceneGray = true;
    asset->effectSetting = profile;
    AddCamera("Scene")->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    world.Frame(0.02);
    world.Frame(0.02);
    EXPECT_THAT(Trace({"target"}), testing::ElementsAreArray({"target none depth _MainLightShadowmapTexture",
                                                              "target __ColorTarget0 depth __DepthTarget0",
                                                              "target _CameraDepthTexture",
                                                              "target __ColorTarget0 depth __DepthTarget0",
                                                              "target ssaoRt",
                                                              "target ssaoTempRt",
                                                              "target __BackupTarget0",
                                                              "target __BackupTarget0 depth __DepthTarget0",
                                                              "target cloudShadowRt",
                                                              "target __ColorTarget0",
                                                              "target __ColorTarget0 depth __DepthTarget0",
                                                              "target DistortionMaskRT",
                                                              "target bloomPyramid_0",
                                                              "target bloomPyramid_1",
                                                              "target bloomPyramid_2",
                                                              "target bloomPyramid_3",
                                                              "target bloomPyramid_4",
                                                              "target bloomPyramid_3",
                                                              "target bloomPyramid_2",
                                                              "target bloomPyramid_1",
                                                              "target bloomPyramid_0",
                                                              "target _EdgeTexture",
                                                              "target _BlendTex",
                                                              "target __BackupTarget0",
                                                              "target __BackupTarget0 depth __DepthTarget0",
                                                              "target __ColorTarget0",
                                                              "target __ColorTarget0 depth __DepthTarget0",
                                                              "target screen"}));
    EXPECT_EQ(graphics.Targets().taken(), 0u);
    EXPECT_THAT(lines, testing::IsEmpty());
    asset->QualityEnableBloom = asset->QualityEnableSMAA = asset->QualityEnableDistortion = false;
    EXPECT_THAT(Trace({"target bloom", "target _Edge", "target Distortion"}), testing::IsEmpty());
}
}  // namespace
}  // namespace engine
