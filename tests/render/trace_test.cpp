/*
 * Frames are recorded on a device that writes down its calls, and the text is compared with what
 * is expected, so a changed order, a lost clear or an extra target shows as a differing line. Two
 * tests compare a whole frame of a scene camera with an interface camera on top: first the
 * device's calls, then also the commands between them. The last looks at the targets of the post
 * effects. Each test runs a frame or more before it clears the record, so that work done only at
 * the start stays out.
 */
#include "render/pipeline/character_shadow_caster.h"
#include "render_test.h"

namespace engine {
namespace {
class Traces : public RenderTest {};

/// What a driver is told in a frame of the scene's camera with the interface's on top of it.
TEST_F(Traces, OneBaseCameraAndOneStackedOnIt) {
    // Comes before the objects are made; its default size is the 640x360 in the trace.
    Record();
    // Layer 5 belongs to the interface: this camera sees everything but that layer, the next one
    // only that layer. The depths 0 and 1 put the interface on top, and its clear of depth alone
    // keeps the scene's colours.
    AddCamera("Scene", CameraClear::Skybox, 0, ~(1 << 5));
    AddCamera("UI", CameraClear::Depth, 1, 1 << 5);
    AddSun();
    world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
    Add("Box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 5});
    Add("Glass", Box(), Material::Make("Kalvo/Standard/Glass"), {0, 0, 4});
    // On layer 5, so only the interface's camera draws it, and with its queue of 3000 it comes in
    // the transparent pass.
    Add("Plate", Square(), Paint({1, 1, 1, 1}, 3000), {0, 0, 3}, vec3(1), 5);
    world.Frame(0.02);
    // The first frame's lines are dropped; the next one is compared.
    device->Clear();
    world.Frame(0.02);
    // The box was added only a frame ago and doesn't count as still yet, so its shadow goes to
    // `eng_MovingShadowmap`. The scissor leaves a border of 4 texels: 4 + 504 + 4 = 512. State is
    // told only when it changes: the plate has no such line, as the glass left the same one
    // behind. Both cameras draw into one colour target, which is cleared once and reaches the
    // screen in a single blit after the second camera. Passes with nothing to do still leave their
    // names.
    EXPECT_EQ(device->Trace(), R"(-- DrawMainLightPass
target none depth eng_MovingShadowmap
viewport 0,0 512x512
discard eng_MovingShadowmap
clear depth 1 stencil 0
scissor 4,4 504x504
state blend 1 0 depth 4 write true cull 2 mask 0
draw "Kalvo/Standard/SimplePBR ShadowCaster" box indices 36
scissor off
-- DrawCharacterShadowPass
target __ColorTarget0 depth __DepthTarget0
viewport 0,0 640x360
discard __ColorTarget0
discard __DepthTarget0
clear color 0 0 0 0 depth 1 stencil 0
-- DrawZPrePass
-- DrawOpaquePass
state blend 1 0 depth 4 write true cull 2
draw "Kalvo/Standard/SimplePBR UniversalForward _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT MOVING_SHADOWS" box indices 36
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
draw "Kalvo/Standard/Glass UniversalForward _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT MOVING_SHADOWS" box indices 36
discard __DepthTarget0
-- DrawDistortionMaskPass
-- DrawBloomPass
-- DrawColorAdjustPass
-- SMAAPass
-- UberPass
-- DrawBeforeUIPass
discard __DepthTarget0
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
discard __DepthTarget0
-- DrawDistortionMaskPass
-- DrawBloomPass
-- DrawColorAdjustPass
-- SMAAPass
-- UberPass
-- DrawBeforeUIPass
target screen
discard screen
state blend 1 0 depth 0 write false cull 0
draw "Kalvo/Standard/Blit pass" vertices 3
-- overlays
-- between pictures)");
    // The frame must also pass without a warning.
    EXPECT_THAT(lines, testing::IsEmpty());
}

/// The same frame as the pipeline tells it: every shader value, keyword and temporary target between the draws.
TEST_F(Traces, EveryCommandOfABaseCameraAndOneStackedOnIt) {
    Record();
    AddCamera("Scene", CameraClear::Skybox, 0, ~(1 << 5));
    AddCamera("UI", CameraClear::Depth, 1, 1 << 5);
    AddSun();
    world.Get<RenderSettings>().skybox = Material::Make("Sky/Gradient");
    Add("Box", Box(), Material::Make("Kalvo/Standard/SimplePBR"), {0, 0, 5});
    // A second light beside the sun: it turns `_ADDITIONAL_LIGHTS` on and puts "1 lights" into the
    // box's draw.
    world.NewObject("Lamp")->AddComponent<Light>()->type = LightType::Point;
    // Gives the character shadow pass something to do: the box is drawn a second time, into
    // `_CharacterShadowMap`, and `FIGURE_SHADOWS` goes on.
    auto* caster = world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
    world.Frame(0.02);
    // From here on the device also writes down the pipeline's own commands, such as `-- set` and
    // `-- commit`. The frame before was only for settling.
    device->markCommands = true;
    device->Clear();
    world.Frame(0.02);
    // The lines are folded into a shorter story. Lines that repeat are told once with their
    // number, and neighbouring `-- set` lines are joined into one list.
    std::string story, last;
    int times = 1;
    for (std::string line : device->Lines()) {
        // Skipped before `last` is touched, so a state line between two equal lines doesn't part
        // them.
        if (line.starts_with("state")) continue;
        bool again = line == last, more = line.starts_with("-- set ") && last.starts_with("-- set ");
        // The number is written when a different line ends the run: 19 commits in a row become "--
        // commit, 19 times".
        if (!again && times > 1) story += Print(", {} times", times);
        times = again ? times + 1 : 1;
        last = line;
        // "-- set " has 7 characters, so `substr(7)` leaves the bare name to put behind the comma.
        // Other lines begin with a line break, which is why the expected text starts with one.
        if (!again) story += more ? ", " + line.substr(7) : "\n" + line;
    }
    caster->Owner().SetActive(false);
    // The order carries the meaning. Shadow maps are drawn and their values set before the
    // camera's targets are fetched, as the later draws read them. The camera's own values are set
    // again for the second camera, which looks with other settings. The two temporary targets are
    // fetched once, serve both cameras and are released only after the blit to the screen. The
    // shadow map of figures keeps a border of 4 texels too: 4 + 1016 + 4 = 1024.
    EXPECT_EQ(story, R"(
-- set _GlossyEnvironmentColor, _SubtractiveShadowColor, _Time, _SinTime, _CosTime, eng_DeltaTime, _TimeParameters, _ScaledScreenParams, _WorldSpaceCameraPos, _ScreenParams, _ZBufferParams, _ProjectionParams, eng_OrthoParams, eng_WorldToCamera, eng_CameraToWorld
-- cull
-- DrawMainLightPass
-- set _LightDirection, _MainLightPosition, _MainLightColor, _MainLightShadowParams
-- keyword _MIXED_LIGHTING_SHADOWMASK off
-- keyword SHADOWS_SHADOWMASK off
-- keyword MAIN_LAMP off
-- keyword BAKED_SUN off
-- set _AdditionalLightsPosition, _AdditionalLightsColor, _AdditionalLightsAttenuation, _AdditionalLightsSpotDir, _AdditionalLightsOcclusionProbes, _AdditionalLightsCount
-- keyword _ADDITIONAL_LIGHTS_VERTEX off
-- keyword _ADDITIONAL_LIGHTS on
-- compare depths
target none depth eng_MovingShadowmap
viewport 0,0 512x512
discard eng_MovingShadowmap
clear depth 1 stencil 0
-- set _ShadowBias, _LightDirection
scissor 4,4 504x504
-- view and projection
-- commit
draw "Kalvo/Standard/SimplePBR ShadowCaster" box indices 36
scissor off
-- set _MainLightShadowmapTexture, eng_MovingShadowmap, eng_MovingShadows, _CascadeShadowSplitSpheres0, _CascadeShadowSplitSpheres1, _CascadeShadowSplitSpheres2, _CascadeShadowSplitSpheres3, _CascadeShadowSplitSphereRadii, eng_ShadowEnd, eng_ShadowStep, eng_ShadowStepDepth, _MainLightWorldToShadow, _MainLightShadowmapSize, _MainLightShadowOffset0, _MainLightShadowOffset1, _MainLightShadowOffset2, _MainLightShadowOffset3
-- keyword _MAIN_LIGHT_SHADOWS on
-- keyword _MAIN_LIGHT_SHADOWS_CASCADE on
-- keyword _SHADOWS_SOFT on
-- keyword MOVING_SHADOWS on
-- commit
-- DrawCharacterShadowPass
-- keyword FIGURE_SHADOWS on
-- compare depths
-- set _CharacterShadowMap
-- view and projection
-- set _WorldToCharacterLight
target none depth _CharacterShadowMap
viewport 0,0 1024x1024
discard _CharacterShadowMap
clear depth 1 stencil 0
scissor 4,4 1016x1016
-- commit
draw "Kalvo/Standard/SimplePBR ShadowCaster" box indices 36
scissor off
-- commit
-- camera
-- set _Time, _SinTime, _CosTime, eng_DeltaTime, _TimeParameters
-- commit
-- set _Time, _SinTime, _CosTime, eng_DeltaTime, _TimeParameters, eng_InverseView, eng_InverseProjection, eng_InverseViewProjection
-- get __ColorTarget0 640x360 R11G11B10F bilinear
-- get __DepthTarget0 640x360 D32FS8
target __ColorTarget0 depth __DepthTarget0
viewport 0,0 640x360
discard __ColorTarget0
discard __DepthTarget0
clear color 0 0 0 0 depth 1 stencil 0
-- commit
-- DrawZPrePass
-- commit
-- DrawOpaquePass
draw "Kalvo/Standard/SimplePBR UniversalForward _MAIN_LIGHT_SHADOWS _MAIN_LIGHT_SHADOWS_CASCADE _SHADOWS_SOFT MOVING_SHADOWS FIGURE_SHADOWS _ADDITIONAL_LIGHTS 1 lights" box indices 36
-- commit
-- DrawAfterOpaquePass
-- commit
-- DrawSkyboxPass
-- commit
draw "Sky/Gradient pass" vertices 3
-- commit
-- DrawOutlinePass
-- commit
-- CopyColorAndDepthPass
-- commit
-- SSAOPass
-- commit
-- CloudShadowPass
-- commit
-- DrawTransparentPass
-- commit
discard __DepthTarget0
-- commit
-- DrawDistortionMaskPass
-- commit
-- DrawBloomPass
-- commit
-- DrawColorAdjustPass
-- commit
-- SMAAPass
-- commit
-- UberPass
-- commit
-- DrawBeforeUIPass
-- commit
-- set _ScaledScreenParams, _WorldSpaceCameraPos, _ScreenParams, _ZBufferParams, _ProjectionParams, eng_OrthoParams, eng_WorldToCamera, eng_CameraToWorld
-- cull
-- camera
-- set _Time, _SinTime, _CosTime, eng_DeltaTime, _TimeParameters
-- commit
-- set _Time, _SinTime, _CosTime, eng_DeltaTime, _TimeParameters, eng_InverseView, eng_InverseProjection, eng_InverseViewProjection
discard __DepthTarget0
clear depth 1 stencil 0
-- commit
-- DrawZPrePass
-- commit
-- DrawOpaquePass
-- commit
-- DrawAfterOpaquePass
-- commit
-- DrawSkyboxPass
-- commit, 2 times
-- DrawOutlinePass
-- commit
-- CopyColorAndDepthPass
-- commit
-- SSAOPass
-- commit
-- CloudShadowPass
-- commit
-- DrawTransparentPass
-- commit
discard __DepthTarget0
-- commit
-- DrawDistortionMaskPass
-- commit
-- DrawBloomPass
-- commit
-- DrawColorAdjustPass
-- commit
-- SMAAPass
-- commit
-- UberPass
-- commit
-- DrawBeforeUIPass
-- commit, 19 times
-- set _BlitTex
target screen
discard screen
draw "Kalvo/Standard/Blit pass" vertices 3
-- release __DepthTarget0
-- release __ColorTarget0
-- commit
-- submit
-- overlays
-- between pictures)");
}

TEST_F(Traces, PostEffectsRunInTheirOrderAndGiveTheirTargetsBack) {
    Record(512, 256);
    auto* profile = new PostProcessingAsset;
    // Turns on the effects that need targets of their own, so that their order can be seen.
    profile->ssaoType = SSAOType::HBAO, profile->cloudShadowEnable = true, profile->aaSetting = AASetting::SMAA,
    profile->antialiasingQuality = AntialiasingQuality::High, profile->isSceneGray = true;
    asset->effectSetting = profile;
    AddCamera("Scene")->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    // Two frames to settle before the one that `Trace` records.
    world.Frame(0.02);
    world.Frame(0.02);
    // Only the lines that change the target, in order. Ambient occlusion and cloud shadows come
    // before bloom, which goes down its pyramid from 0 to 4 and back up to 0. The edges and blend
    // weights of SMAA follow, and only then the screen.
    EXPECT_THAT(Trace({"target"}), testing::ElementsAreArray({"target __ColorTarget0 depth __DepthTarget0",
                                                              "target _CameraDepthTexture",
                                                              "target __ColorTarget0 depth __DepthTarget0",
                                                              "target ssaoRt",
                                                              "target ssaoTempRt",
                                                              "target ssaoRt",
                                                              "target __BackupTarget0",
                                                              "target __BackupTarget0 depth __DepthTarget0",
                                                              "target cloudShadowRt",
                                                              "target __ColorTarget0",
                                                              "target __ColorTarget0 depth __DepthTarget0",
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
                                                              "target screen",
                                                              "target screen depth __DepthTarget0"}));
    // With the frame over, no temporary target may still be taken; one that isn't given back would
    // stay in use.
    EXPECT_EQ(graphics.Targets().taken(), 0u);
    EXPECT_THAT(lines, testing::IsEmpty());
    // The asset's quality switches stand above the profile, which still asks for SMAA: with them
    // off these targets must not appear at all.
    asset->QualityEnableBloom = asset->QualityEnableSMAA = asset->QualityEnableDistortion = false;
    // The words are beginnings, so "target bloom" covers the whole pyramid and "target _Edge" the
    // edges of SMAA.
    EXPECT_THAT(Trace({"target bloom", "target _Edge", "target Distortion"}), testing::IsEmpty());
}
}  // namespace
}  // namespace engine
