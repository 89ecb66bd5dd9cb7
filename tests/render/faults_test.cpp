/*
 * Renders small scenes in which something is missing, throws or is set out of range, and compares
 * the pixels, the logged lines and the device counters with what should be left. Most tests share
 * one fixture: they add cameras and objects to its world, change the pipeline asset or its effect
 * settings between pictures, and shoot again. A callback that the pipeline calls for its cameras
 * serves to make chosen ones fail or to look at their status. Many tests also take a control
 * picture, so that a comparison can't pass merely because the effect was missing altogether.
 */
#include <bit>

#include "render/passes/scene_passes.h"
#include "render/pipeline/character_shadow_caster.h"
#include "render/pipeline/command_buffer_event.h"
#include "render_test.h"

/// What goes wrong in one place stays there, and settings that make no sense do no harm.
namespace engine {
namespace {
using testing::ElementsAre;
using testing::IsEmpty;

// Works on the world, asset, graphics and log lines that the base class provides. Tests change the
// effect settings through the pointer kept here while the asset refers to the same object, so the
// next frame sees the change.
class Faults : public RenderTest {
protected:
    PostProcessingAsset* plain = new PostProcessingAsset;  // every effect off
    Faults() {
        plain->bloomEnable = plain->distortionEnable = false;
        asset->effectSetting = plain;
    }
    // Runs a frame first, so that there is a pipeline to take the renderer from. The reference
    // belongs to that pipeline: don't use it after DropPipeline.
    ScriptableRender& Renderer() {
        world.Frame(0.02);
        return *static_cast<KalvoRenderPipeline*>(rendering.Pipeline())->renderer;
    }
    // Alpha is left out, so expectations speak of red, green and blue only.
    static std::array<int, 3> Color3(const image::Picture& picture, int x, int y) {
        auto c = picture.At(x, y);
        return {c[0], c[1], c[2]};
    }
    // Ranges from 0 for black to 3 * 255 = 765 for white; the limits in the tests below are in
    // this unit.
    static int Sum(const image::Picture& picture, int x, int y) {
        auto c = picture.At(x, y);
        return c[0] + c[1] + c[2];
    }
};

/// Some cameras can't be drawn.
void FailFor(const std::string& names) {
    // The test is whether the camera's name occurs anywhere in the list, so "second third" fails
    // both of these and leaves "first" alone. The names are captured by value because the callback
    // is called long after this function has returned.
    KalvoRenderPipeline::OnCreateContexCallBack = [names](ContextStatus&, Camera& camera) {
        if (names.find(camera.Owner().name) != std::string::npos) throw std::runtime_error("no such canvas");
    };
}

TEST_F(Faults, ACameraThatFailsLeavesThePictureOfTheOthers) {
    AddCamera("first")->background = {1, 0, 0, 1};
    auto* second = AddCamera("second", CameraClear::SolidColor, 1);
    AddCamera("third", CameraClear::Depth, 2);
    Add("box", Box(), Paint({0, 1, 0, 1}), {1.5f, 0, 3}, vec3(1), 3);
    second->background = {0, 0, 1, 1};
    // Both fail before drawing. The second would have cleared the screen to blue, so red at (20,
    // 20) shows that its clear never reached the picture.
    FailFor("second third");
    std::string told;
    rendering.cameraEnds.Add([&](Camera* camera) { told += camera->Owner().name + " "; });
    rendering.frameEnds.Add([&] { told += "end "; });
    auto picture = Shoot();
    EXPECT_THAT(Color3(picture, 20, 20), ElementsAre(255, 0, 0));
    EXPECT_THAT(Color3(picture, 118, 45), ElementsAre(0, 255, 0)) << "drawn by the first";
    // The end of a camera is reported for failing ones too, in the order of their depths, and the
    // end of the frame still follows.
    EXPECT_EQ(told, "first second third end ");
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    EXPECT_THAT(lines, ElementsAre("second:engine.Camera: no such canvas", "third:engine.Camera: no such canvas"))
        << "each said once, not every frame";
    // A camera that fails midway must not keep the targets it has taken.
    EXPECT_EQ(graphics.Targets().taken(), 0u);
}

TEST_F(Faults, AModelCameraThatFailsLeavesTheScreenAlone) {
    // It draws into a texture just for its turn.
    struct Borrowing : Component, CameraPart {
        Texture* texture = Texture::MakeTarget({.width = 16, .height = 16, .name = "model"});
        // The target is set before the failure and reset only in AfterRender, so the failure
        // happens while the camera points at the texture.
        void BeforeRender(Camera& camera) override { camera.target = texture; }
        void AfterRender(Camera& camera) override { camera.target = nullptr; }
    };
    asset->renderSceneScale = 0.5f;  // so that the last camera gets a target of its own
    AddCamera("scene", CameraClear::SolidColor, 0, 1)->background = {1, 0, 0, 1};
    AddCamera("model", CameraClear::SolidColor, 1)->Owner().AddComponent<Borrowing>();
    // Clears only depth and has nothing to add, so the red of the scene has to come through the
    // target of this last camera.
    AddCamera("ui", CameraClear::Depth, 2);
    FailFor("model");
    EXPECT_THAT(Color3(Shoot(), 80, 45), ElementsAre(255, 0, 0));
}

TEST_F(Faults, CamerasAreInOrderHoweverFarApart) {
    Record();
    std::string order;
    // 3e9 and -3e9 don't fit into a 32-bit integer, and -1.5 and 0 are close together, so an order
    // made from whole numbers or rounded differences would go wrong. They are added unsorted, so
    // the order they were made in can't pass either.
    for (float depth : {3e9f, 0.0f, -3e9f, 1e30f, -1.5f})
        AddCamera(Print("{} ", depth).c_str(), CameraClear::Depth, depth)->beforeRender.Add([&](Camera* camera) {
            order += camera->Owner().name;
        });
    world.Frame(0.02);
    EXPECT_EQ(order, Print("{} {} {} {} {} ", -3e9f, -1.5f, 0.0f, 3e9f, 1e30f));
}

/// A camera that clears nothing is hidden by what stands before it in the cameras below.
TEST_F(Faults, StackedCamerasKeepTheDepthUnlessTheyClearIt) {
    AddCamera("scene", CameraClear::SolidColor, 0, 1);
    auto* second = AddCamera("second", CameraClear::Nothing, 1, 1 << 3);
    Add("near", Box(), Paint({1, 0, 0, 1}), {0, 0, 3});
    // Eight units wide but behind the near box, and in layer 3, which only the second camera
    // draws. At x = 80 the near box covers it; at x = 50 it stands free.
    Add("far", Box(), Paint({0, 1, 0, 1}), {0, 0, 9}, vec3(8, 1, 1), 3);
    auto picture = Shoot();
    EXPECT_THAT(Color3(picture, 80, 45), ElementsAre(255, 0, 0));
    EXPECT_THAT(Color3(picture, 50, 45), ElementsAre(0, 255, 0));
    // With the depths cleared the near box no longer counts, and the far one is painted over it in
    // the middle.
    second->clear = CameraClear::Depth;
    EXPECT_THAT(Color3(Shoot(), 80, 45), ElementsAre(0, 255, 0));
}

/// The colours are not cleared here: the first camera draws into a texture.
TEST_F(Faults, ThePictureBeginsBlackWhoeverComesFirst) {
    AddCamera("mirror", CameraClear::SolidColor, -1, 0)->target =
        Texture::MakeTarget({.width = 16, .height = 16, .name = "mirror"});
    // Clears only depth although it is the first camera on the screen; the one before it went to
    // the texture.
    AddCamera("scene", CameraClear::Depth);
    auto* box = Add("box", Box(), Paint({1, 1, 1, 1}), {-1, 0, 3});
    // Column 49 lies on the box while it stands at x = -1, and column 111 once it has moved to x =
    // 1. The first must then be black again.
    int at = 80 - 31;
    EXPECT_EQ(Sum(Shoot(), at, 45), 765);
    box->GetTransform().SetPosition({1, 0, 3});
    auto moved = Shoot();
    EXPECT_EQ(Sum(moved, at, 45), 0) << "left from the frame before";
    EXPECT_EQ(Sum(moved, 80 + 31, 45), 765);
}

/// Full-screen steps have one sample, the depths they go on with have several.
TEST_F(Faults, WhatComesAfterAFullScreenStepIsHiddenAsWellWithSeveralSamples) {
    auto* camera = AddCamera("camera");
    camera->Owner().AddComponent<CameraPostProcess>();
    // The nearest of the three at z = 3, covering the left half around the middle. The glass at z
    // = 4 and the plate at z = 3.5 reach across both halves, so the wall must hide their left
    // parts.
    Add("wall", Square(), Paint({1, 0, 0, 1}), {-1, 0, 3}, vec3(2));
    Add("glass", Square(), Paint({0, 1, 0, 1}, 3000), {0, 0, 4}, {3, 1, 1});
    // The layer is known as a mask with one bit, but Add wants its number; counting the trailing
    // zeros gives it, as 32 gives 5.
    Add("plate", Square(), Paint({0, 0, 1, 1}, 3000), {0, -0.5f, 3.5f}, {3, 0.5f, 1},
        std::countr_zero(KeywordIds::Get().hudLayer));
    // The steps add up: none, then cloud shadows, then occlusion as well, then distortion too.
    // Each stage is drawn with and without several samples.
    for (int steps = 0; steps < 4; ++steps) {
        plain->cloudShadowEnable = steps > 0;
        plain->ssaoType = steps > 1 ? SSAOType::HBAO : SSAOType::Disabled;
        plain->distortionEnable = steps > 2;
        for (auto quality : {MsaaQuality::Disabled, MsaaQuality::_4x}) {
            asset->msaaQuality = quality;
            auto picture = Shoot(Print("steps_{}_samples_{}", steps, int(quality)));
            auto expect = [&](int x, int y, std::array<int, 3> wanted) {
                for (size_t i = 0; i < 3; ++i)
                    EXPECT_NEAR(picture.At(x, y)[i], wanted[i], 4)
                        << steps << " steps, " << int(quality) << " samples, at " << x << ", " << y;
            };
            expect(70, 45, {255, 0, 0}), expect(90, 45, {0, 255, 0});
            // Rows count from the bottom, so row 34 lies below the middle, on the plate. Left of
            // the middle the wall wins; right of it the plate stands before the glass.
            expect(70, 34, {255, 0, 0}), expect(90, 34, {0, 0, 255});
        }
    }
    EXPECT_EQ(graphics.Device().counters.errors, 0u);
}

/// Half tones show whether a picture is converted twice on its way.
TEST_F(Faults, APictureKeepsItsColoursThroughCamerasOfOtherSizes) {
    AddCamera("scene", CameraClear::SolidColor, 0, 1)->background = {0.5f, 0.25f, 0.75f, 1};
    // Nothing is in its layer, so it adds nothing and only passes on the picture, which is what
    // may spoil the colours.
    auto* half = AddCamera("half", CameraClear::Depth, 1, 1 << 5);
    auto check = [&](const char* when) {
        auto picture = Shoot();
        // One point in each half, since with the half viewport only the left one lies inside the
        // second camera.
        for (int x : {20, 140}) {
            auto c = picture.At(x, 45);
            // 0.5, 0.25 and 0.75 of 255 are about 128, 64 and 191. One more conversion from linear
            // to sRGB would turn 128 into about 188, far beyond the tolerance of 5.
            EXPECT_NEAR(c[0], 128, 5) << when;
            EXPECT_NEAR(c[1], 64, 5) << when;
            EXPECT_NEAR(c[2], 191, 5) << when;
        }
    };
    asset->renderSceneScale = 0.5f;
    check("another scale");
    half->viewport = {0, 0, 0.5f, 1};
    check("another scale and half the screen");
    asset->renderSceneScale = 1;
    check("half the screen");
    // Counted after all the sizes above have been used; twenty more frames with the same settings
    // may not add a texture.
    size_t textures = graphics.Device().LiveTextures();
    for (int i = 0; i < 20; ++i) world.Frame(0.02);
    EXPECT_LE(graphics.Device().LiveTextures(), textures) << "targets that were changed are used again";
}

// --- shadows ---------------------------------------------------------------------------------------------------------

/// Any number of splits gives about the same picture.
TEST_F(Faults, ShadowsWithAnyNumberOfSplits) {
    AddCamera("camera")->GetTransform().SetPosition({0, 2, -5});
    AddSun({0.9f, -0.7f, 0.5f});
    auto* stone = Paint({0.8f, 0.8f, 0.8f, 1}, -1, "Kalvo/Standard/SimplePBR");
    Add("floor", Box(), stone, {0, -0.5f, 8}, {40, 1, 40});
    Add("near", Box(), stone, {-1.5f, 0.5f, -1}, vec3(1.5f));
    Add("far", Box(), stone, {-2, 1, 8}, vec3(4));
    auto one = Shoot();
    // 0, -1 and 9 are not sensible counts; they must give a usable picture too, and without a
    // message, as the last check says.
    for (int count : {0, -1, 2, 3, 4, 9}) {
        asset->cascadesCount = count;
        // Makes the next frame build a new pipeline with the changed count.
        rendering.DropPipeline();
        // Fewer than 160 of the 160 * 90 = 14400 pixels may be off by more than 24, which leaves
        // room for shadow edges that lie a little differently.
        EXPECT_LT(image::CompareTo(one, Shoot(Print("splits_{}", count)), 24).differing, 160) << count;
    }
    // The control: without shadows more than 400 pixels must change, so the limit of 160 above
    // would notice shadows that had gone.
    for (auto* light : rendering.Lights()) light->shadows = LightShadows::None;
    EXPECT_GT(image::CompareTo(one, Shoot(), 24).differing, 400) << "there are shadows to compare";
    EXPECT_THAT(lines, IsEmpty());
}

/// Neither at the hard edges of its surfaces nor where one split ends.
TEST_F(Faults, NoLightFallsThroughAFlatShadedRoof) {
    MeshData data;
    // Bumpy heights in steps of a half. The remainder keeps the sign in C++, so they go from -1.5
    // to 1.5: x = 1, z = 0 gives 7 % 4 = 3 and 1.5, x = -1 gives -1.5.
    auto corner = [](int x, int z) { return vec3(x, float((x * 7 + z * 5) % 4) * 0.5f, z); };
    for (int x = -20; x < 20; ++x)
        for (int z = -20; z < 20; ++z)
            for (vec2 at : {vec2(0, 1), vec2(1, 0)}) {
                // Both triangles of a cell share the diagonal from a to c; b is the corner on one
                // side of it or the other.
                const vec3 a = corner(x, z), b = corner(x + int(at.x), z + int(at.y)), c = corner(x + 1, z + 1);
                // The cross product points up for the triangle with b at (0, 1) and down for the
                // one with b at (1, 0), so the second is turned round. Both normals then face up.
                const vec3 normal = glm::normalize(glm::cross(b - a, c - a)) * (at.y > 0 ? 1.0f : -1.0f);
                // The second triangle lists c before b, so that both wind the same way. Corners
                // are not shared between triangles, which keeps each surface flat with a hard edge
                // to the next.
                for (vec3 place : at.y > 0 ? std::array{a, b, c} : std::array{a, c, b}) {
                    data.indices.push_back(uint32_t(data.positions.size()));
                    data.positions.push_back(place), data.normals.push_back(normal), data.uv0.push_back({0, 0});
                }
            }
    asset->cascadesCount = 2;
    auto* camera = AddCamera("camera");
    auto* stone = Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR");
    Add("floor", Box(), stone, {0, -0.5f, 0}, {60, 1, 60});
    // The grid runs from -20 to 20 and is doubled, so it covers 80 units and reaches beyond the
    // floor of 60 on each side.
    auto* roof = Add("roof", Mesh::Make("roof", data), stone, {0, 9, 0}, {2, 1, 2});
    AddSun({0.5f, -0.8f, 0.3f});
    for (float x : {0.0f, 3.3f, 7.1f}) {
        // The camera stays under the roof and looks down at the floor, turned by 0, 66 and 142
        // degrees, so that the roof's edges and the split fall differently in each picture.
        camera->GetTransform().SetPosition({x, 4, -5}), camera->GetTransform().SetEuler({50, 20 * x, 0});
        auto picture = Shoot(Print("roof_{}", x));
        int brightest = 0;
        for (int i = 0; i < 160 * 90; ++i) brightest = std::max(brightest, Sum(picture, i % 160, i / 160));
        // All of the floor in view is in shadow, so the brightest pixel may exceed the one in the
        // middle by only 12 of 765. A single leaking pixel is enough to fail.
        EXPECT_LT(brightest, Sum(picture, 80, 45) + 12) << x;
    }
    const int shaded = Sum(Shoot(), 80, 45);
    // The control: without the roof the same spot must be much brighter, so it was the shadow that
    // made it dark.
    roof->SetEnabled(false);
    EXPECT_GT(Sum(Shoot(), 80, 45), shaded + 100);
}

/// A figure's shadow has a material of its own.
TEST_F(Faults, TheShadowOfWhatDissolvesGoesWithIt) {
    AddCamera("camera")->GetTransform().SetPosition({0, 2, -5});
    AddSun();
    Add("floor", Box(), Paint({0.8f, 0.8f, 0.8f, 1}, -1, "Kalvo/Standard/SimplePBR"), {0, -0.5f, 0}, {20, 1, 20});
    auto* figure = Add("figure", Box(), Material::Make("SRP/Charactor/Shadow"), {0, 1.5f, 0}, vec3(2));
    // Measures how much light is left in the lower half of the picture, where the floor is, with
    // the figure dissolved to the given degree. More shadow gives a smaller number.
    auto light = [&](float gone) {
        PropertyBlock block;
        block.SetFloat("_DissolveCutout", gone);
        figure->SetValues(&block);
        auto picture = Shoot(Print("dissolved_{}", gone));
        int sum = 0;
        // Each pixel adds at most 765 / 16 = 47, rounded down, so the limits below are in
        // sixteenths of a colour sum.
        for (int i = 0; i < 160 * 45; ++i) sum += Sum(picture, i % 160, i / 160) / 16;
        return sum;
    };
    const int whole = light(0), half = light(0.5f), none = light(1);
    figure->SetEnabled(false);
    // Fully dissolved must equal no figure at all, to the last unit.
    EXPECT_EQ(none, light(0));
    EXPECT_GT(none, whole + 2000);
    // Half dissolved lies near the middle, give or take a quarter of the range. With 100000 for
    // whole and 104000 for none, it would have to be within 1000 of 102000.
    EXPECT_NEAR(half, (whole + none) / 2, (none - whole) / 4);
}

/// Off after a camera without shadows; on again with the next one that has a light.
TEST_F(Faults, ShadowKeywordsFollowTheCameras) {
    Record();
    auto* camera = AddCamera("camera");
    auto* post = camera->Owner().AddComponent<CameraPostProcess>();
    // Draws a frame, then gives one digit per keyword in the order listed, so "110" means shadows
    // and splits without soft edges.
    auto on = [&] {
        world.Frame(0.02);
        std::string found;
        for (auto* keyword : {"_MAIN_LIGHT_SHADOWS", "_MAIN_LIGHT_SHADOWS_CASCADE", "_SHADOWS_SOFT"})
            found += graphics.keywords.Has(keyword) ? "1" : "0";
        return found;
    };
    EXPECT_EQ(on(), "111") << "from the start";
    post->disableShadowMap = true;
    EXPECT_EQ(on(), "000");
    // Allowing shadows again is not enough: the keywords stay off until a frame has a light, which
    // AddSun brings.
    post->disableShadowMap = false;
    EXPECT_EQ(on(), "000") << "no light yet";
    AddSun();
    EXPECT_EQ(on(), "111");
    asset->softShadow = false;
    EXPECT_EQ(on(), "110");
}

// --- effects ---------------------------------------------------------------------------------------------------------

TEST_F(Faults, OcclusionTakesAsManySamplesAsThereIsRoomFor) {
    auto* camera = AddCamera("camera");
    camera->Owner().AddComponent<CameraPostProcess>();
    camera->GetTransform().SetPosition({0, 2, -5});
    Add("floor", Box(), Paint({0.8f, 0.8f, 0.8f, 1}), {0, -0.5f, 0}, {20, 1, 20});
    Add("box", Box(), Paint({0.8f, 0.8f, 0.8f, 1}), {0, 0.5f, 0});
    auto without = Shoot();
    plain->ssaoType = SSAOType::LearnOpengl, plain->ssaoSampleKernelRadius = 0.5f;
    // Far more than there is room for: 128 are used, both for the array and for the count that the
    // shader gets, and a single line is logged over the three frames.
    plain->ssaoSampleKernelCount = 5000;
    for (int i = 0; i < 3; ++i) Shoot();
    auto* kernel = graphics.globals.Find("_SampleKernelArray");
    ASSERT_TRUE(kernel);
    EXPECT_EQ(kernel->count, 128u);
    EXPECT_EQ(graphics.globals.GetFloat("_SampleKernelCount"), 128);
    EXPECT_EQ(lines.size(), 1u) << "said once";
    EXPECT_FALSE(image::CompareTo(without, Shoot(), 4).same);
    for (int count : {0, -3}) {
        // Zero and negative counts must leave the picture as it is without occlusion.
        plain->ssaoSampleKernelCount = count;
        EXPECT_TRUE(image::CompareTo(without, Shoot(), 4).same) << count << " samples hide nothing";
    }
    plain->ssaoSampleKernelCount = 64;
    // The effect is still switched on here with a valid count, but the camera no longer asks for
    // depths.
    camera->Owner().GetComponent<CameraPostProcess>()->needDepth = false;
    EXPECT_TRUE(image::CompareTo(without, Shoot(), 4).same) << "without depths nothing is hidden";
    EXPECT_EQ(graphics.Device().counters.errors, 0u);
}

/// Baked when something about it changes, and nothing is drawn into it by accident afterwards.
TEST_F(Faults, TheGradingTableIsBakedOnlyWhenItChanges) {
    Record();
    plain->isSceneGray = true;  // the last pass runs and reads it
    AddCamera("scene", CameraClear::SolidColor, 0, 1);
    AddCamera("ui", CameraClear::Depth, 1, 1 << 5);
    // Counts how often a frame draws into the table. There are two cameras, so one also means that
    // they share a single bake.
    auto baked = [&] { return Trace({"target _InternalLut"}).size(); };
    EXPECT_EQ(baked(), 1u);
    EXPECT_EQ(baked(), 0u);
    plain->useGain = true, plain->gain = {1, 1, 1, 0.3f};
    EXPECT_EQ(baked(), 1u);
    plain->colorCurves.red.m_Curve.keys[1].value = 0.5f;
    EXPECT_EQ(baked(), 0u) << "a curve that isn't switched on";
    // Switching the curve on makes the key changed above matter, so the table is out of date now.
    plain->colorCurves.activeFlag = ColorCurves::kRed;
    EXPECT_EQ(baked(), 1u);
    asset->tonemapMode = TonemapMode::ACES;
    EXPECT_EQ(baked(), 1u);
    plain->exposure = 1;
    EXPECT_EQ(baked(), 0u) << "not a matter of the table";
}
TEST_F(Faults, GradingThatNobodyAskedForChangesNothing) {
    AddCamera("camera")->background = {1, 1, 1, 1};
    // Every grey, and colours of every brightness.
    auto* tones = Texture::Make(128, 4);
    // Dividing by 127 makes the last column reach exactly 1, so both black and white are among the
    // greys.
    for (int x = 0; x < 128; ++x) {
        float t = float(x) / 127;
        Color colours[] = {{t, t, t, 1}, {t, 0.5f, 1 - t, 1}, {0.3f, t, 0.1f, 1}, {1 - t, 0.8f, t, 1}};
        for (int y = 0; y < 4; ++y) tones->SetPixel(x, y, colours[y]);
    }
    // Without this, neighbouring rows, which have nothing to do with each other, would blend.
    tones->SetFilter(gpu::Filter::Point);
    auto* paint = Paint({1, 1, 1, 1});
    paint->SetTexture("_MainTex", tones);
    Add("tones", Square(), paint, {0, 0, 1}, {2.05f, 1.15f, 1});
    auto ungraded = Shoot("ungraded");
    plain->distortionEnable = true;  // the last pass runs, with nothing that bends
    auto graded = Shoot("graded");
    auto difference = image::CompareTo(ungraded, graded, 6);
    EXPECT_TRUE(difference.same) << difference.text;
}
TEST_F(Faults, PlatesAreDrawnIntoThePictureAfterTheTableWasBaked) {
    int plates = std::countr_zero(KeywordIds::Get().hudLayer);
    AddCamera("camera");
    Add("plate", Square(), Paint({0, 1, 0, 1}, 3000), {0, 0, 3}, vec3(1), plates);
    // A new gain in each round makes the table out of date, so it is baked in the same frame as
    // the plate is drawn. If the table stayed the target, the plate would be missing from the
    // screen.
    for (int i = 1; i < 4; ++i) {
        plain->useGain = true, plain->gain = {1, 1, 1, float(i)};
        EXPECT_THAT(Color3(Shoot(), 80, 45), ElementsAre(0, 255, 0)) << "in frame " << i;
    }
    plain->isSceneGray = true;
    Add("box", Box(), Paint({0, 1, 0, 1}), {1.5f, 0, 3});
    auto picture = Shoot();
    EXPECT_THAT(Color3(picture, 80, 45), ElementsAre(0, 255, 0)) << "plates come after the effects";
    // The box is pure green, so equal red and green mean that it was turned grey, while the plate
    // kept its colour.
    EXPECT_EQ(picture.At(118, 45)[0], picture.At(118, 45)[1]);
}

/// Without its shader, or with one that doesn't compile, an effect is left out; the picture is there.
TEST_F(Faults, EffectsWithoutTheirShadersAreLeftOut) {
    // The fragment part is no valid code, so this shader exists but can't be compiled. "No/Such"
    // in the loop is the other case, a name that isn't found.
    graphics.Shaders().Add("shader \"Broken\"\npass\nvertex\nend\nfragment\nnonsense\nend\n", "broken.shader");
    auto* camera = AddCamera("camera");
    camera->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    Add("grey", Square(), Paint({0.5f, 0.5f, 0.5f, 1}), {0, 0, 3}, vec3(2));
    plain->bloomEnable = true, plain->bloomThreshold = 0, plain->distortionEnable = true;
    plain->ssaoType = SSAOType::LearnOpengl, plain->cloudShadowEnable = true;  // without a picture of clouds
    plain->aaSetting = AASetting::SMAA;
    // The material is given as a function, not a pointer, because the materials are dropped in
    // each round and have to be fetched anew.
    struct Case {
        const char* name;
        Material* (*material)();
        SSAOType occlusion;
    };
    const Case cases[] = {{"table", CoreUtils::lutBuilderMat, SSAOType::Disabled},
                          {"blit", CoreUtils::blitMat, SSAOType::Disabled},
                          {"depth", CoreUtils::copyDepthMat, SSAOType::LearnOpengl},
                          {"bloom", CoreUtils::bloomMat, SSAOType::Disabled},
                          {"occlusion", CoreUtils::ssaoMat, SSAOType::LearnOpengl},
                          {"horizon", CoreUtils::hbaoMat, SSAOType::HBAO},
                          {"clouds", CoreUtils::cloudShaodwMat, SSAOType::Disabled},
                          {"edges", CoreUtils::smaaMat, SSAOType::Disabled},
                          {"all", CoreUtils::uberMat, SSAOType::Disabled}};
    for (auto& one : cases) {
        for (auto* shader : {"No/Such", "Broken"}) {
            plain->ssaoType = one.occlusion;
            // Bloom runs only in its own case, where its shader is unusable; with a threshold of 0
            // it could otherwise brighten the grey that is measured.
            plain->bloomEnable = std::string_view(one.name) == "bloom";
            // The order matters: old pipeline and materials go first, then the fresh material gets
            // the bad shader, and only then does a frame build a pipeline around it.
            rendering.DropPipeline();
            CoreUtils::DropMaterials();
            one.material()->SetShader(shader);
            lines.clear();
            // Two frames are drawn and the second is looked at. Over both of them, at most one
            // line may be logged.
            Shoot();
            auto picture = Shoot();
            std::string what = Print("{} with {}", one.name, shader);
            EXPECT_NEAR(picture.At(80, 45)[0], 128, 12) << what;
            EXPECT_EQ(picture.At(5, 5)[0], 0) << what;
            EXPECT_LE(lines.size(), 1u) << what << ": " << testing::PrintToString(lines);
        }
    }
}

TEST_F(Faults, TheLastOfSeveralProfilesOfACameraCounts) {
    Record();
    std::vector<KalvoPipelineEffectProfile*> used;
    KalvoRenderPipeline::OnCreateContexCallBack = [&](ContextStatus& status, Camera&) {
        used.push_back(status.effectSetting);
    };
    auto* camera = AddCamera("camera");
    auto add = [&] {
        auto* post = camera->Owner().AddComponent<CameraPostProcess>();
        post->profile = new PostProcessingAsset;
        return post;
    };
    auto *first = add(), *second = add();
    // Gives the settings that the first camera of a new frame was drawn with; at() throws if no
    // camera got that far.
    auto now = [&] {
        used.clear();
        world.Frame(0.02);
        return used.at(0);
    };
    EXPECT_EQ(now(), second->profile.Get());
    first->SetEnabled(false);
    EXPECT_EQ(now(), second->profile.Get()) << "the one that was replaced takes nothing with it";
    // Switching it on again puts it last in line, so it now counts although it was added first.
    first->SetEnabled(true);
    EXPECT_EQ(now(), first->profile.Get());
    Destroy(&camera->Owner());
    // Destroying takes effect by the end of this frame, after which nothing may be registered any
    // more.
    world.Frame(0.02);
    EXPECT_EQ(PostProcessManager::instance().Count(), 0u);
    camera = AddCamera("next");
    // A camera without a profile of its own falls back to the settings of the asset.
    EXPECT_EQ(now(), plain) << "another camera, even at the same address";
}

/// What is behind a transparent thing is looked up in its own place, however large the picture is.
TEST_F(Faults, DepthsAreReadInTheirPlaceAtEveryScale) {
    // Seen from above, the left half is shallow and the right one deep.
    auto* camera = AddCamera("camera", CameraClear::SolidColor, 0, ~(1 << 5));
    camera->Owner().AddComponent<CameraPostProcess>();
    // Ten wide and 5 below, so it fills the left half just 0.1 behind the veil at 4.9. The deep
    // one begins at the middle too but lies 9.1 behind it.
    auto* shallow = Add("shallow", Square(), Paint({0, 0, 0, 1}), {-5, -5, 0}, vec3(10));
    auto* deep = Add("deep", Square(), Paint({0, 0, 0, 1}), {10, -14, 0}, vec3(20));
    auto* veil = Add("veil", Square(), nullptr, {0, -4.9f, 0}, vec3(8));
    for (Component* one : std::initializer_list<Component*>{camera, shallow, deep, veil})
        one->GetTransform().SetEuler({90, 0, 0});
    for (auto* shader : {"SRP/Effect/Standard", "KTVM/Scene/Water"}) {
        veil->SetSharedMaterial(Material::Make(shader));
        // Makes the veil fade where something is close behind it, which turns the depth it reads
        // into brightness.
        veil->SharedMaterial()->EnableKeyword("SOFT_EDGE");
        asset->renderSceneScale = 1;
        auto whole = Shoot();
        asset->renderSceneScale = 0.5f;
        auto half = Shoot();
        EXPECT_GT(Sum(whole, 120, 60), Sum(whole, 40, 60) + 30) << shader << ": thin where it is shallow";
        // At half the scale the same places must look the same. Depths looked up with coordinates
        // of the other size would come from another spot, perhaps from the other half.
        EXPECT_NEAR(Sum(half, 120, 60), Sum(whole, 120, 60), 12) << shader;
        EXPECT_NEAR(Sum(half, 40, 60), Sum(whole, 40, 60), 12) << shader;
    }
}

/// Cameras side by side: each has its own depths, or none.
TEST_F(Faults, CamerasDontReadTheDepthsOfOthers) {
    graphics.Device().Forgo(&gpu::Capabilities::targetDepth);  // only copies could be mixed up
    auto* left = AddCamera("left", CameraClear::SolidColor, 0);
    // A quarter of the width and half of the height, 40 by 45 pixels, so (20, 22) is its middle.
    // The right camera has another size and place, and (120, 45) is the middle of that.
    left->viewport = {0, 0, 0.25f, 0.5f};
    left->Owner().AddComponent<CameraPostProcess>();
    auto* right = AddCamera("right", CameraClear::SolidColor, 1);
    right->viewport = {0.5f, 0, 0.5f, 1};
    Add("wall", Square(), Paint({0, 0, 0, 1}), {0, 0, 5}, vec3(10));
    auto* veil = Add("veil", Square(), Material::Make("SRP/Effect/Standard"), {0, 0, 4.9f}, vec3(8));
    veil->SharedMaterial()->EnableKeyword("SOFT_EDGE");
    auto picture = Shoot("depths_of_others");
    EXPECT_LT(Sum(picture, 20, 22), 600) << "thin before the wall";
    // This camera has no CameraPostProcess and so no depths. The veil has to stay fully white;
    // fading would mean that it read those of the left camera, drawn just before.
    EXPECT_EQ(Sum(picture, 120, 45), 765) << "nothing to be compared with";
    right->Owner().AddComponent<CameraPostProcess>();
    EXPECT_LT(Sum(Shoot(), 120, 45), 600);
}

// --- passes ----------------------------------------------------------------------------------------------------------

TEST_F(Faults, ObjectsWithoutTheirShaderAreMagenta) {
    AddCamera("camera");
    // The name is misspelt on purpose, by one letter, so that the message can suggest the right
    // one. It is logged once for three pictures.
    Add("box", Box(), Paint({0, 1, 0, 1}, -1, "Kalvo/Standard/Unlitt"), {0, 0, 3});
    for (int i = 0; i < 3; ++i) EXPECT_THAT(Color3(Shoot(), 80, 45), ElementsAre(255, 0, 255));
    EXPECT_THAT(lines, ElementsAre(testing::HasSubstr("did you mean \"Kalvo/Standard/Unlit\"?")));
}

/// The passes let go of their targets before the picture is shown, whichever list they are in.
TEST_F(Faults, PassesOfAllListsAreCleanedUpBeforeThePictureIsShown) {
    Record();
    AddCamera("camera");
    struct Noting : ScriptablePass {
        std::string* log;
        void Excute(RenderContext&, ContextStatus&) override {}
        // The name makes the buffer show up in the trace as "-- 0 lets go", and the value gives it
        // something to carry out.
        void FrameCleanup() override { cmd->name = name + " lets go", cmd->SetGlobalFloat("_X", 1); }
        void Dispose() override { *log += name; }
    };
    std::string disposed;
    // Has to come before the passes are added, since it draws the frame that the lists belong to.
    auto& renderer = Renderer();
    int number = 0;
    for (auto* list : {&renderer.PrePasses, &renderer.MainPasses, &renderer.UIPasses, &renderer.SpecalCameraPasses}) {
        auto pass = std::make_unique<Noting>();
        pass->name = std::to_string(number++);
        pass->log = &disposed;
        pass->Init(&renderer);
        list->push_back(std::move(pass));
    }
    std::vector<std::string> found;
    // The trace holds the buffers of the real passes as well; only the ones made here and the
    // switch to the screen are kept.
    for (auto& line : Trace({"-- ", "target screen"}))
        if (line.ends_with("lets go") || line == "target screen") found.push_back(line);
    EXPECT_THAT(found, ElementsAre("-- 0 lets go", "-- 1 lets go", "-- 2 lets go", "-- 3 lets go", "target screen"));
    rendering.DropPipeline();
    // Dropping the pipeline disposes of each pass once, list by list.
    EXPECT_EQ(disposed, "0123");
}

/// A pipeline that lives as long as the program gives its buffers back when the program ends.
TEST(FaultsAtTheEnd, BuffersAreTakenBack) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";  // a process of its own, in which no buffer was made yet
    struct Owner {
        std::unique_ptr<CommandBuffer> buffer;
        ~Owner() { CommandBufferPool::Release(std::move(buffer)); }
    };
    auto end = [] {
        // Statics are destroyed in reverse order of their making. This one is made before the
        // first buffer is asked for, so it outlives whatever the pool sets up in that call, and
        // its destructor gives a buffer back after that.
        static Owner owner;
        owner.buffer = CommandBufferPool::Get();
        // Puts a buffer back, so that the pool isn't empty when the program ends.
        CommandBufferPool::Release(CommandBufferPool::Get());
        // Unlike abort, exit runs the destructors of statics, which is the point here. A crash in
        // them would not end with code 0.
        std::exit(0);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
}

/// With everything on, each pass has its part in the picture: it isn't the same without it.
TEST_F(Faults, EveryPassShows) {
    graphics.SetSize(240, 135);
    auto* camera = AddCamera("camera", CameraClear::Skybox);
    camera->GetTransform().SetPosition({0, 2, -5});
    camera->GetTransform().SetEuler({15, 0, 0});
    camera->farPlane = 60;
    camera->Owner().AddComponent<CameraPostProcess>();
    auto* sun = AddSun();
    auto* caster = world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
    caster->size = 3, caster->far = 12;
    auto* sky = Material::Make("Sky/Gradient");
    world.Get<RenderSettings>().skybox = sky;
    const char* lit = "Kalvo/Standard/SimplePBR";
    Add("floor", Box(), Paint({0.8f, 0.8f, 0.75f, 1}, -1, lit), {0, -0.5f, 0}, {20, 1, 20});
    auto* figure = Add("figure", Box(), Paint({0.9f, 0.2f, 0.1f, 1}, -1, "SRP/Charactor/PBR"), {-0.8f, 0.7f, 0});
    figure->SharedMaterial()->SetFloat("_OutlineWidth", 0.06f);
    Add("glass", Box(), Paint({0.2f, 0.9f, 0.3f, 0.5f}, 3000, "Kalvo/Standard/Glass"), {1.2f, 0.5f, -0.5f});
    auto* heat = Add("heat", Square(), Material::Make("SRP/Effect/Standard"), {0, 1.6f, 0}, vec3(2));
    // With an alpha of 0 the square shows nothing of itself; it is seen only by how it bends what
    // is behind it.
    heat->SharedMaterial()->SetColor("_Color", {1, 1, 1, 0});
    heat->SharedMaterial()->SetFloat("_DistortPower", 1);
    auto* noise = Texture::Make(2, 2);
    for (int i = 0; i < 4; ++i) noise->SetPixel(i / 2, i % 2, {1, float(i % 2), 0, 1});
    heat->SharedMaterial()->SetTexture("_NoiseTex", noise);
    Add("plate", Square(), Paint({0, 0, 1, 1}, 3000), {-2, 2, 0}, vec3(0.5f),
        std::countr_zero(KeywordIds::Get().hudLayer));
    CommandBuffer grass("grass");
    Mesh* mark = Square();
    grass.DrawMesh(*mark, Placement({2.5f, 1.5f, 0}, quat(1, 0, 0, 0), vec3(0.6f)), Paint({1, 1, 0, 1}));
    // The camera event is given the address of a local buffer, so it has to be taken back before
    // the test ends.
    CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, &grass);
    auto* clouds = Texture::Make(4, 4);
    for (int i = 0; i < 16; ++i) clouds->SetPixel(i % 4, i / 4, i % 3 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1});
    plain->cloudShadowEnable = true, plain->cloudShadowTex = clouds, plain->cloudShadowUVTiling = vec2(0.1f);
    plain->bloomEnable = plain->distortionEnable = true, plain->bloomThreshold = 0.5f, plain->distortStrength = 0.05f;
    plain->ssaoType = SSAOType::LearnOpengl, plain->ssaoSampleKernelRadius = 0.5f;
    plain->aaSetting = AASetting::SMAA, plain->useGain = true;
    plain->antialiasingQuality = AntialiasingQuality::High;  // others leave all of it to the last pass
    bool special = false;
    KalvoRenderPipeline::OnCreateContexCallBack = [&](ContextStatus& status, Camera&) {
        status.renderingSpecialCamera = special;
    };
    // What passes leave behind is still there in the next frame, so each is missed only when something has changed.
    bool changed = false;
    // Switches between two states of light, character shadow, grading and distortion, so that a
    // pass which is left out can't get by with its result from the last frame.
    auto change = [&] {
        changed = !changed;
        sun->GetTransform().SetForward(changed ? vec3(-0.5f, -1, 0.3f) : vec3(0.4f, -1, 0.4f));
        vec3 way = changed ? vec3(-0.6f, -1, -0.2f) : vec3(0.6f, -1, 0.5f);
        caster->GetTransform().SetForward(way), caster->GetTransform().SetPosition(way * -5.0f);
        plain->gain = {1, 1, 1, changed ? 0.4f : -0.3f};
        heat->GetTransform().SetPosition({changed ? 0.0f : 0.5f, 1.6f, 0});
    };
    struct Nothing : ScriptablePass {
        void Excute(RenderContext&, ContextStatus&) override {}
    };
    auto& renderer = Renderer();
    Shoot();
    for (auto* list : {&renderer.PrePasses, &renderer.MainPasses, &renderer.SpecalCameraPasses})
        for (auto& pass : *list) {
            change();
            // The special passes run only for cameras marked as special; the callback above reads
            // this variable in the next frame.
            special = list == &renderer.SpecalCameraPasses;
            std::unique_ptr<ScriptablePass> nothing = std::make_unique<Nothing>();
            nothing->Init(&renderer);
            std::swap(pass, nothing);
            // After the swap the real pass is the one held by nothing, so this is the name of the
            // pass that is missing.
            auto without = Shoot("without " + nothing->name);
            // Puts the real pass back before the second picture. Nothing has been changed in
            // between, so the two pictures differ only by this pass.
            std::swap(pass, nothing);
            int differing = image::CompareTo(Shoot("with everything"), without, 4).differing;
            if (pass->name == "DrawZPrePass")
                EXPECT_EQ(differing, 0) << "it only saves time";
            else
                EXPECT_GT(differing, 40) << pass->name;
        }
    // The buffer ends with this function, and the event must not refer to it any longer.
    CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(camera, nullptr);
}

/// Values that the pipeline sets for all shaders reach only those that don't declare them.
TEST_F(Faults, ShadersLeaveThePipelinesValuesUndeclared) {
    auto* camera = AddCamera("camera", CameraClear::Skybox);
    camera->Owner().AddComponent<CameraPostProcess>()->needColorCopy = true;
    AddSun();
    for (auto type : {LightType::Point, LightType::Directional}) AddSun()->type = type;
    world.NewObject("caster")->AddComponent<CharacterShadowCaster>();
    Add("box", Box(), Paint({1, 1, 1, 1}), {0, 0, 3});
    plain->bloomEnable = plain->distortionEnable = plain->cloudShadowEnable = true;
    plain->aaSetting = AASetting::SMAA;
    // Draws with both kinds of occlusion, as each may set values of its own and the names are
    // collected afterwards.
    for (auto type : {SSAOType::LearnOpengl, SSAOType::HBAO}) plain->ssaoType = type, Shoot();
    std::vector<std::string> declared;
    size_t known = 0;
    for (gpu::Name name : graphics.globals.Names()) {
        ++known;
        for (auto& shader : graphics.Shaders().Names())
            if (graphics.Shaders().Find(shader)->file().Property(name)) declared.push_back(shader + " " + name.text());
    }
    // Guards the check below, which would be worth little if hardly any values had been set.
    EXPECT_GT(known, 80u);
    EXPECT_THAT(declared, testing::UnorderedElementsAre("Sky/Cube _Tint", "SRP/Effect/Standard _NoiseTex"))
        << "these two mean something of their own";
}
}  // namespace
}  // namespace engine
