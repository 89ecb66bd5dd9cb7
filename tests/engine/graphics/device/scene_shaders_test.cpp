/*
 * Draws a small scene with real shaders on a headless device and compares brightness and colour at
 * chosen points. SetUp prepares targets, a cube and property tables; DrawScene renders the sun's
 * depth into map, then the scene into color; Show converts a texture into bytes that the checks
 * read. Values in globals, material and keywords stay until changed, so the order of steps in a
 * test matters. DrawScene leaves color and depth bound and Show leaves screen bound, so drawing
 * more into the scene after a Show needs the target set again.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/packing.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/maths.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/device/program.h"

namespace engine::gpu {

/// A small scene drawn straight on the device: ground, two boxes, a sun with one shadow map, sky. What the shaders we
/// ship are for is judged by relations between pixels. KEEP_PICTURES=folder saves the pictures.
class SceneShaders : public testing::Test {
protected:
    static constexpr int kWidth = 320, kHeight = 180, kMap = 512;
    std::unique_ptr<Device> device = CreateHeadlessDevice();
    std::unique_ptr<Shaders> shaders;
    TextureId color, depth, map, screen;
    GeometryId box, plane;
    // globals carries what the shaders share, such as camera, light and input textures. material
    // belongs to Draw, which writes the tint into it each time; other values a test puts there
    // carry over to later draws.
    PropertyTable globals, material;
    // keywords picks the shader variant in Draw. none must stay empty: it is passed where no
    // keywords are wanted.
    KeywordSet keywords, none;
    mat4 lightView{1}, lightProjection{1};

    void SetUp() override {
        ASSERT_TRUE(device);
        shaders = std::make_unique<Shaders>(*device);
        ASSERT_GT(shaders->AddFolder("base/shader"), 0u);
        color =
            device->CreateTexture({.width = kWidth, .height = kHeight, .format = Format::R11G11B10F, .name = "color"});
        depth = device->CreateTexture(
            {.width = kWidth, .height = kHeight, .format = Format::D24S8, .filter = Filter::Point, .name = "depth"});
        screen =
            device->CreateTexture({.width = kWidth, .height = kHeight, .format = Format::SRGB8_A8, .name = "screen"});
        // The only target made with compare set: it is the shadow map, which DrawScene fills with
        // depth and then hands to the lit shaders.
        map = device->CreateTexture(
            {.width = kMap, .height = kMap, .format = Format::D16, .compare = true, .name = "map"});
        MakeShapes();

        // The camera stands at height 3.2 and z = -6, tilted by 22 degrees, and looks towards +Z,
        // where the boxes are. glm::perspective expects the view to look down -Z, which is why the
        // view goes through FlipZ.
        mat4 camera = glm::inverse(glm::translate(mat4(1), vec3(0, 3.2f, -6)) * glm::mat4_cast(FromEuler({22, 0, 0})));
        SetCamera(FlipZ(camera), glm::perspective(glm::radians(55.f), float(kWidth) / kHeight, 0.3f, 60.f));
        vec3 towardsSun = glm::normalize(vec3(-0.6f, 0.9f, -0.5f));
        globals.SetVector("_MainLightPosition", vec4(towardsSun, 0));
        globals.SetVector("_LightDirection", vec4(towardsSun, 0));
        globals.SetVector("_MainLightColor", {1, 0.95f, 0.85f, 1});
        globals.SetVector("_MainLightShadowParams", {0.9f, 1, 0, 0});
        globals.SetVector("_GlossyEnvironmentColor", {0.3f, 0.35f, 0.4f, 1});
        // The sun's camera sits 12 units from the origin towards the sun and looks back at it. The
        // box of 16 x 16 units, with depth up to 30, has to hold whatever should cast a shadow.
        lightView =
            FlipZ(glm::inverse(glm::translate(mat4(1), towardsSun * 12.f) * glm::mat4_cast(LookRotation(-towardsSun))));
        lightProjection = glm::ortho(-8.f, 8.f, -8.f, 8.f, 0.1f, 30.f);
        keywords.Set("_MAIN_LIGHT_SHADOWS", true);
        keywords.Set("_SHADOWS_SOFT", true);
    }
    void TearDown() override {
        // googletest calls TearDown even when SetUp failed, and then there may be no device to
        // ask.
        if (!device) return;
        EXPECT_EQ(device->counters.errors, 0u);
        // The shaders were made from the device, so they are given up while it still exists.
        shaders.reset();
    }

    // Negates z after the view has been applied, turning a camera that looks along +Z into one
    // that looks along -Z. A point 5 units ahead goes from z = 5 to z = -5.
    static mat4 FlipZ(const mat4& view) { return glm::scale(mat4(1), vec3(1, 1, -1)) * view; }
    // Sets the matrices together with those derived from them, so that shaders which go back from
    // depth to position agree with the ones that drew the scene. Replacing eng_View or
    // eng_Projection alone would leave the inverses stale.
    void SetCamera(const mat4& view, const mat4& projection) {
        globals.SetMatrix("eng_View", view);
        globals.SetMatrix("eng_Projection", projection);
        globals.SetMatrix("eng_ViewProjection", projection * view);
        globals.SetMatrix("eng_InverseViewProjection", glm::inverse(projection * view));
        globals.SetMatrix("eng_InverseProjection", glm::inverse(projection));
        // The last column of the inverse view is the camera's place in the world.
        globals.SetVector("_WorldSpaceCameraPos", glm::inverse(view)[3]);
        // These repeat the near and far planes of SetUp's perspective and are not read from the
        // projection, so they must be changed together with it.
        float near = 0.3f, far = 60.f;
        // With near 0.3 and far 60 this is about (-199, 200, -3.317, 3.333). For a depth d, 1 / (z
        // * d + w) is the distance: d = 0 gives 0.3 and d = 1 gives 60. 1 / (x * d + y) is the
        // same as a share of far.
        globals.SetVector("_ZBufferParams", {1 - far / near, far / near, (1 - far / near) / far, 1 / near});
        globals.SetVector("_ProjectionParams", {1, near, far, 1 / far});
        globals.SetVector("_ScreenParams", {kWidth, kHeight, 1 + 1.f / kWidth, 1 + 1.f / kHeight});
    }

    // Builds a cube of side 1 around the origin. Each face has four vertices of its own, because a
    // corner needs a different normal on each face it belongs to: 24 vertices and 36 indices.
    void MakeShapes() {
        struct Vertex {
            vec3 position, normal;
            vec2 uv;
        };
        std::vector<Vertex> vertices;
        std::vector<uint16_t> indices;
        // Puts the face half a unit out along its normal and spans it with right and up. For
        // normal (0, 0, -1) and up (0, 1, 0), right is (1, 0, 0), so the corner x = -1, y = -1
        // lands at (-0.5, -0.5, -0.5) with uv (0, 0).
        auto face = [&](vec3 normal, vec3 up, float half) {
            vec3 right = glm::cross(up, -normal);  // of a camera that looks at the face
            uint16_t first = uint16_t(vertices.size());
            for (auto [x, y] : {std::pair{-1.f, -1.f}, {-1.f, 1.f}, {1.f, 1.f}, {1.f, -1.f}}) {
                vertices.push_back({(normal + right * x + up * y) * half, normal, vec2(x, y) * 0.5f + 0.5f});
            }
            // Both triangles run clockwise for a camera that looks at the face. Another order
            // would turn the face over for back-face culling.
            for (int i : {0, 1, 2, 0, 2, 3}) indices.push_back(uint16_t(first + i));
        };
        // The order of the faces matters: each takes 6 indices, so the -Z face, the fourth, starts
        // at index 18, where the panel test draws it alone.
        for (auto normal : {vec3(1, 0, 0), vec3(-1, 0, 0), vec3(0, 0, 1), vec3(0, 0, -1)})
            face(normal, {0, 1, 0}, 0.5f);
        face({0, 1, 0}, {0, 0, 1}, 0.5f);
        face({0, -1, 0}, {0, 0, 1}, 0.5f);
        auto vertexBuffer =
            device->CreateBuffer({BufferKind::Vertex, vertices.size() * sizeof(Vertex)}, vertices.data());
        auto indexBuffer = device->CreateBuffer({BufferKind::Index, indices.size() * 2}, indices.data());
        // The offsets follow from Vertex: two vec3 of 12 bytes put the normal at 12 and the uv at
        // 24. They have to change along with the struct.
        box = device->CreateGeometry({{{Semantic::Position, 3, Scalar::Float, 0},
                                       {Semantic::Normal, 3, Scalar::Float, 12},
                                       {Semantic::Uv0, 2, Scalar::Float, 24}},
                                      {{vertexBuffer, sizeof(Vertex)}},
                                      indexBuffer});
    }

    // Draws the cube once for each pass of the shader that carries the tag, into whatever target
    // is bound; without a matching pass nothing is drawn. ASSERT leaves only this method, so after
    // a missing shader the test is marked as failed but runs on.
    void Draw(const char* shaderName, const char* tag, mat4 place, vec4 tint, const PropertyTable* extra = nullptr) {
        auto* shader = shaders->Find(shaderName);
        ASSERT_TRUE(shader) << shaderName;
        material.SetColor("_Color", tint);
        for (int32_t pass = 0; pass < int32_t(shader->file().passes.size()); pass++) {
            if (shader->file().passes[size_t(pass)].tag != Name{tag}) continue;
            // The tables are listed from the most particular to the most general: values for this
            // draw, the material, the shader's defaults, then what the whole scene shares.
            Tables tables{extra, &material, &shader->defaults(), &globals};
            auto& program = shader->Get(pass, keywords, none);
            program.Use(tables);
            program.Set("obj_ObjectToWorld", place);
            // The three entries given leave the other four vec4 zero, but all 7 * 4 = 28 floats
            // are sent.
            const vec4 probe[7] = {{0, 0.1f, 0, 0.3f}, {0, 0.12f, 0, 0.33f}, {0, 0.15f, 0, 0.38f}};
            program.Set("obj_Probe", &probe[0].x, 28);
            // The state is worked out from the tables too, so a property can change blending or
            // stencil and not only colours.
            device->SetState(shader->State(pass, tables));
            device->Draw({.geometry = box, .count = 36});
        }
    }
    // Scales first, then turns about the vertical axis, then moves, so size is measured along the
    // cube's own sides.
    static mat4 At(vec3 place, vec3 size, float yaw = 0) {
        return glm::translate(mat4(1), place) * glm::mat4_cast(FromEuler({0, yaw, 0})) * glm::scale(mat4(1), size);
    }
    // The scene whose coordinates the checks rely on. The red box spans heights 0 to 2, the blue
    // one 0 to 1, and the ground is a slab whose top lies at y = 0. Moving any of them means
    // choosing new points in the tests.
    void Boxes(const char* shader, const char* tag) {
        Draw(shader, tag, At({-1.2f, 1, 1}, {1.4f, 2, 1.4f}, 30), {0.9f, 0.3f, 0.2f, 1});
        Draw(shader, tag, At({1.8f, 0.5f, 0}, {1, 1, 1}, -15), {0.2f, 0.6f, 0.9f, 1});
        Draw(shader, tag, At({0, -0.5f, 0}, {20, 1, 20}), {0.75f, 0.75f, 0.7f, 1});
    }

    // Renders the scene twice, from the sun and then from the camera. Only the second part uses
    // the given figure shader; the shadows come from SimplePBR whatever is asked for.
    void DrawScene(const char* figure = "Kalvo/Standard/SimplePBR") {
        auto view = globals.GetMatrix("eng_View"), projection = globals.GetMatrix("eng_Projection");
        // Shadows.
        device->SetTarget({{}, map});
        device->ClearDepth();
        // The shadow pass borrows eng_ViewProjection for the sun's camera. It is put back before
        // the picture is drawn, and Pixel depends on that as well.
        globals.SetMatrix("eng_ViewProjection", lightProjection * lightView);
        // One texel of the map in world units: lightProjection[0][0] is 2 / 16 = 0.125, so 2 /
        // 0.125 / 512 = 0.03125. The bias is two and a half of these, about -0.078.
        float texel = 2 / lightProjection[0][0] / kMap;
        globals.SetVector("_ShadowBias", {texel * -2.5f, texel * -2.5f, 0, 0});
        Boxes("Kalvo/Standard/SimplePBR", "ShadowCaster");
        // Takes clip coordinates from -1..1 to the 0..1 of a texture: -1 * 0.5 + 0.5 = 0 and 1 *
        // 0.5 + 0.5 = 1.
        mat4 toTexture =
            glm::translate(mat4(1), vec3(0.5f)) * glm::scale(mat4(1), vec3(0.5f)) * lightProjection * lightView;
        // Only the first matrix is a real one, as there is a single shadow map; the others are
        // zero.
        const std::vector<mat4> matrices{toTexture, mat4(0), mat4(0), mat4(0), mat4(0)};
        globals.SetMatrices("_MainLightWorldToShadow", matrices);
        globals.SetVector("_CascadeShadowSplitSpheres0", {0, 0, 0, 10});
        globals.SetVector("_CascadeShadowSplitSphereRadii", {100, 0, 0, 0});
        // Half a texel, 0.5 / 512, which spreads the four offsets evenly around a point of the
        // map, one to each diagonal side.
        float half = 0.5f / kMap;
        globals.SetVector("_MainLightShadowOffset0", {-half, -half, 0, 0});
        globals.SetVector("_MainLightShadowOffset1", {half, -half, 0, 0});
        globals.SetVector("_MainLightShadowOffset2", {-half, half, 0, 0});
        globals.SetVector("_MainLightShadowOffset3", {half, half, 0, 0});
        globals.SetTexture("_MainLightShadowmapTexture", map);
        // The picture.
        globals.SetMatrix("eng_ViewProjection", projection * view);
        device->SetTarget({color, depth});
        device->ClearAll({0, 0, 0, 1});
        Boxes(figure, "UniversalForward");
        FullScreen("Sky/Gradient", 0);
    }

    // Draws three vertices without any geometry into the bound target. Its variant comes from more
    // and not from the fixture's keywords, so shadow settings do not reach these passes.
    void FullScreen(const char* name, int32_t pass, const PropertyTable* extra = nullptr, const KeywordSet& more = {}) {
        auto* shader = shaders->Find(name);
        ASSERT_TRUE(shader) << name;
        Tables tables{extra, &shader->defaults(), &globals};
        shader->Get(pass, more, none).Use(tables);
        device->SetState(shader->State(pass, tables));
        device->Draw({.count = 3});
    }
    // Leaves from behind as _BlitTex in globals and to as the bound target. It does not clear to,
    // so pixels that a pass skips or blends with keep their earlier contents.
    void Blit(const char* name, int32_t pass, TextureId from, TextureId to, const PropertyTable* extra = nullptr,
              const KeywordSet& more = {}) {
        globals.SetTexture("_BlitTex", from);
        device->SetTarget({to});
        FullScreen(name, pass, extra, more);
    }
    // Converts the texture, or color when none is given, into the sRGB screen target and reads it
    // back. The next call overwrites screen, so tests compare the returned pictures. The name also
    // serves as the file name when pictures are kept.
    image::Picture Show(const char* name, TextureId from = {}) {
        Blit("Kalvo/Standard/Blit", 0, from ? from : color, screen);
        image::Picture picture{kWidth, kHeight, device->ReadPixels(screen)};
        if (auto* folder = std::getenv("KEEP_PICTURES")) {
            std::filesystem::create_directories(folder);
            picture.Save(std::string(folder) + "/" + name + ".png");
        }
        return picture;
    }
    TextureId Temporary(int width, int height, Format format, Filter filter = Filter::Bilinear) {
        return device->CreateTexture({.width = width, .height = height, .format = format, .filter = filter});
    }
    static int Sum(const std::array<uint8_t, 4>& c) { return c[0] + c[1] + c[2]; }
    /// The pixel where a point of the world appears.
    std::array<uint8_t, 4> Pixel(const image::Picture& picture, vec3 world) {
        vec4 clip = globals.GetMatrix("eng_ViewProjection") * vec4(world, 1);
        return picture.At(int((clip.x / clip.w * 0.5f + 0.5f) * kWidth),
                          int((clip.y / clip.w * 0.5f + 0.5f) * kHeight));
    }
};

TEST_F(SceneShaders, SunShadowsAndSky) {
    DrawScene();
    auto picture = Show("scene");
    auto open = Pixel(picture, {-3, 0, -1});
    // Going from here towards the sun by 2 * (-0.6, 0.9, -0.5) leads to (-1.1, 1.8, 0.9), which is
    // inside the red box.
    auto shaded = Pixel(picture, {0.1f, 0, 1.9f});  // behind the red box, seen from the sun
    // Multiplying before dividing keeps whole numbers exact enough: the open ground must be more
    // than 1.3 times as bright.
    EXPECT_GT(Sum(open), Sum(shaded) * 13 / 10);
    auto red = Pixel(picture, {-1.2f, 2, 1});
    EXPECT_GT(red[0], red[2] + 40);
    auto top = picture.At(kWidth / 2, kHeight - 2);
    EXPECT_GT(top[2], top[0]);
    // The keyword only chooses the program at the next draw, so the scene has to be drawn again.
    // The same point must then be brighter by the same factor.
    keywords.Set("_MAIN_LIGHT_SHADOWS", false);
    DrawScene();
    EXPECT_GT(Sum(Pixel(Show("scene without shadows"), {0.1f, 0, 1.9f})), Sum(shaded) * 13 / 10);
}

TEST_F(SceneShaders, GlassFiguresAndTheirLooks) {
    DrawScene("SRP/Charactor/PBR");
    // The outlines and the glass go on top of the scene, into the color and depth that DrawScene
    // left bound. This has to happen before Show, which binds screen.
    Boxes("SRP/Charactor/PBR", "ToonOutline");
    PropertyTable look;
    look.SetVector("_PlayerPos", {});
    Draw("Kalvo/Standard/Glass", "UniversalForward", At({0.4f, 1, -2}, {1.2f, 1.2f, 0.1f}), {0.5f, 1, 0.6f, 0.35f});
    auto plain = Show("figures");
    auto red = Pixel(plain, {-1.2f, 1.2f, 0.2f});

    struct Case {
        const char* keyword;
        const char* property;
        vec4 value;
    };
    const Case cases[] = {
        {"HIGH_LIGHT_ON", nullptr, {}},
        {"_RIMEFFECT_ON", "_RimPower", vec4(3)},
        {"_BURNEFFECT_ON", "_DissolveParam", {0.5f, 0.53f, -33.33f, 16.67f}},
        {"_STONEEFFECT_ON", "_DissolveParam", {1, 1.03f, -33.33f, 33.33f}},
        {"_DISSOLVEEFFECT_ON", "_DissolvePower", vec4(0.15f)},
    };
    // Each keyword is switched off again at the end, so the looks do not pile up. The property
    // values do stay in material; a case without a property needs the keyword alone.
    for (auto& c : cases) {
        keywords.Set(c.keyword, true);
        if (c.property) material.SetVector(c.property, c.value);
        DrawScene("SRP/Charactor/PBR");
        auto picture = Show(c.keyword);
        EXPECT_GT(image::CompareTo(plain, picture, 8).differing, 300) << c.keyword;
        keywords.Set(c.keyword, false);
    }
    // Behind the red box a figure shows through.
    DrawScene();
    // The figure's near side is at z = 3.5 - 0.4 = 3.1. The line from the camera at (0, 3.2, -6)
    // to the checked point passes about (-1.23, 1.35, 1), inside the red box, so without this pass
    // the pixel would show the box.
    Draw("SRP/Charactor/PBR_XRay", "UniversalForward", At({-1.6f, 0.8f, 3.5f}, {0.8f, 1.6f, 0.8f}),
         {0.3f, 0.8f, 0.3f, 1});
    auto behind = Pixel(Show("xray"), {-1.6f, 0.8f, 3.1f});
    EXPECT_GT(behind[2], red[2] + 20);
}

TEST_F(SceneShaders, GradingIsNeutralUntilItIsAskedFor) {
    DrawScene();
    auto lut = Temporary(1024, 32, Format::RGBA16F);
    PropertyTable builder;
    // The table is 32 tiles of 32 x 32 side by side, hence 1024 x 32. The middle of the last texel
    // is at 31.5 / 32; less half a texel and times 32 / 31 that is exactly 1, so the range reaches
    // both ends.
    builder.SetVector("_Lut_Params", {32, 0.5f / 1024, 0.5f / 32, 32.f / 31});
    builder.SetVector("_ColorBalance", {1, 1, 1, 0});
    builder.SetVector("_ColorFilter", vec4(1));
    builder.SetVector("_ChannelMixerRed", {1, 0, 0, 0});
    builder.SetVector("_ChannelMixerGreen", {0, 1, 0, 0});
    builder.SetVector("_ChannelMixerBlue", {0, 0, 1, 0});
    // Here and in the values around it, 1 leaves a factor unchanged and 0 leaves an offset
    // unchanged, so the table should give back the colours it gets.
    builder.SetVector("_HueSatCon", {0, 1, 1, 0});
    for (auto name : {"_Gamma", "_Gain", "_Shadows", "_Midtones", "_Highlights"}) builder.SetVector(name, {1, 1, 1, 0});
    builder.SetVector("_ShaHiLimits", {0, 0.3f, 0.55f, 1});
    builder.SetVector("_SplitShadows", {0.5f, 0.5f, 0.5f, 0});
    builder.SetVector("_SplitHighlights", {0.5f, 0.5f, 0.5f, 0});
    // straight starts empty and is filled below so that texel i holds i / 128, a curve that
    // returns its input. half is 0.5 throughout, the setting in which the hue and saturation
    // curves change nothing. Both hold 16-bit float patterns to suit R16F.
    std::vector<uint16_t> straight, half(128, glm::packHalf1x16(0.5f));
    for (int i = 0; i < 128; i++) straight.push_back(glm::packHalf1x16(float(i) / 128));
    auto line = device->CreateTexture({.width = 128, .height = 1, .format = Format::R16F}, straight.data());
    auto flat = device->CreateTexture({.width = 128, .height = 1, .format = Format::R16F}, half.data());
    for (auto name : {"_CurveMaster", "_CurveRed", "_CurveGreen", "_CurveBlue"}) builder.SetTexture(name, line);
    for (auto name : {"_CurveHueVsHue", "_CurveHueVsSat", "_CurveSatVsSat", "_CurveLumVsSat"})
        builder.SetTexture(name, flat);

    globals.SetTexture("_InternalLut", lut);
    globals.SetVector("_LutScaleOffset", {1.f / 1024, 1.f / 32, 31, 1});
    auto graded = Temporary(kWidth, kHeight, Format::R11G11B10F);
    // Builds the table anew from builder on each call, then grades color into graded. A change to
    // builder therefore shows only after the next call, and color itself is never altered.
    auto grade = [&](const char* name) {
        device->SetTarget({lut});
        FullScreen("Kalvo/Standard/LutBuilder", 0, &builder);
        Blit("Kalvo/Standard/Uber", 0, color, graded);
        return Show(name, graded);
    };
    auto before = Show("ungraded"), neutral = grade("neutral grading");
    // kWidth * kHeight / 100 is 576, one pixel in a hundred.
    auto difference = image::CompareTo(before, neutral, 4, kWidth * kHeight / 100, testing::TempDir() + "grading.png");
    EXPECT_TRUE(difference.same) << difference.text;
    builder.SetVector("_HueSatCon", {0, 0, 1, 0});
    auto grey = grade("without saturation");
    auto red = Pixel(grey, {-1.2f, 1.2f, 0.2f});
    // Without saturation the red box turns grey, so its red and blue must nearly meet.
    EXPECT_NEAR(red[0], red[2], 4);
    // The last number scales the light, here to a quarter. The picture is stored as sRGB, where a
    // quarter of full light is still a little over half the value, so the bound is three quarters
    // and not one.
    globals.SetVector("_LutScaleOffset", {1.f / 1024, 1.f / 32, 31, 0.25f});
    EXPECT_LT(Sum(Pixel(grade("exposure"), {-3, 0, -1})), Sum(Pixel(grey, {-3, 0, -1})) * 3 / 4);
}

TEST_F(SceneShaders, BloomOcclusionAndCloudsChangeThePicture) {
    DrawScene();
    auto before = Show("before");
    auto depthCopy = Temporary(kWidth, kHeight, Format::R32F, Filter::Point);
    // The copy is made once DrawScene has filled depth and before the occlusion passes, which need
    // it as a texture.
    Blit("Kalvo/Standard/CopyDepth", 0, depth, depthCopy);
    globals.SetTexture("_CameraDepthTexture", depthCopy);

    // Occlusion, by both methods: darker where the box meets the ground, unchanged in the open.
    auto ao = Temporary(kWidth, kHeight, Format::R8), blurred = Temporary(kWidth, kHeight, Format::R8),
         result = Temporary(kWidth, kHeight, Format::R11G11B10F);
    std::vector<vec4> kernel;
    uint32_t seed = 7;
    // A generator with a fixed seed, so each run sees the same numbers. Dropping 8 bits leaves 24,
    // which a float holds exactly; divided by 2^24 they lie from 0 to just below 1.
    auto random = [&] { return float((seed = seed * 1664525u + 1013904223u) >> 8) / float(1 << 24); };
    // The third component is never negative, so the samples stay on one side. Their factor grows
    // with the square of i, from 0.01 at 0 through 0.2575 at 16 to about 0.94 at 31, which crowds
    // them near the centre.
    for (int i = 0; i < 32; i++)
        kernel.push_back(glm::normalize(vec4(random() * 2 - 1, random() * 2 - 1, random(), 1)) *
                         (0.01f + 0.99f * float(i * i) / 1024));
    uint32_t noisePixels[16];
    // Random bits fill the two lowest bytes, and the highest byte is kept at 255. The 4 x 4
    // texture repeats.
    for (auto& pixel : noisePixels) pixel = 0xFF000000 | uint32_t(random() * 65535);
    globals.SetTexture(
        "_NoiseTex",
        device->CreateTexture({.width = 4, .height = 4, .filter = Filter::Point, .wrap = Wrap::Repeat}, noisePixels));
    globals.SetFloat("Width", kWidth);
    globals.SetFloat("Height", kHeight);
    globals.SetMatrix("_InverseProjectionMatrix", globals.GetMatrix("eng_InverseProjection"));
    globals.SetVectors("_SampleKernelArray", kernel);
    globals.SetFloat("_SampleKernelCount", 32);
    globals.SetFloat("_SampleKeneralRadius", 0.6f);
    // Half the height and half the width of the view at distance 1: 27.5 is half of SetUp's 55
    // degrees, so t is about 0.52 and u about 0.93. They must follow that camera; the cloud rays
    // below use them too.
    float t = std::tan(glm::radians(27.5f)), u = t * kWidth / kHeight;
    // kHeight / (2 * t) is about 173, the pixels that one unit covers at distance 1, which makes
    // the first number about 69. The 0.64 is the radius 0.8 squared.
    globals.SetVector("_Radius", {0.8f * 0.5f * (kHeight / (2 * t)) * 0.5f * 2, -1 / 0.64f, 0, 0});
    globals.SetFloat("_AngleBias", 0.1f);
    globals.SetFloat("_AOIntensity", 1.5f);
    globals.SetFloat("_MaxRadiusPixels", 40);
    globals.SetVector("_ScreenToView", {2 * u, -2 * u, -u, u});
    // Both shaders have the same three passes: the raw term into ao, its blur into blurred, and
    // the blurred term applied to color. The blur has to be set as _AOTex before the last pass.
    for (std::string name : {"Kalvo/Standard/SSAO", "Kalvo/Standard/HBAO"}) {
        Blit(name.c_str(), 0, color, ao);
        globals.SetVector("_BlurRadius", {1, 1, 0, 0});
        Blit(name.c_str(), 1, ao, blurred);
        globals.SetTexture("_AOTex", blurred);
        Blit(name.c_str(), 2, color, result);
        image::Picture term{kWidth, kHeight, device->ReadPixels(blurred)};
        Show((name.substr(17) + " term").c_str(), blurred);
        auto after = Show(name.substr(17).c_str(), result);
        EXPECT_GT(Pixel(term, {-3.5f, 0, -1})[0], 225) << name;
        // This point is just above the ground, about a tenth of a unit in front of the blue box.
        EXPECT_LT(Pixel(term, {1.75f, 0.02f, -0.62f})[0], Pixel(term, {-3.5f, 0, -1})[0] - 20) << name;
        EXPECT_LT(Sum(Pixel(after, {1.75f, 0.02f, -0.62f})), Sum(Pixel(before, {1.75f, 0.02f, -0.62f}))) << name;
    }

    // Clouds: a texture of black and white halves darkens the ground, not the sky.
    const uint32_t halves[2] = {0xFF000000, 0xFFFFFFFF};
    globals.SetTexture(
        "_CloudTex",
        device->CreateTexture({.width = 2, .height = 1, .filter = Filter::Point, .wrap = Wrap::Repeat}, halves));
    // A scale of 0.1 takes x = 3 to 0.3, in the black half, and x = -3 to -0.3, which repeats to
    // 0.7, in the white half. Without Wrap::Repeat the negative side would not work out like this.
    globals.SetVector("_CloudFactor", {0, 0, 0.1f, 0.1f});
    globals.SetFloat("_CloudShadowIntensity", 1);
    globals.SetVector("_ShadowColor", {0.3f, 0.3f, 0.4f, 1});
    mat4 toWorld = glm::inverse(globals.GetMatrix("eng_View")), rays(0);
    const vec2 corners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    for (int i = 0; i < 4; i++) {
        // The ray through a corner of the picture, one unit deep. The zero in w keeps the camera's
        // place out of it, so only the direction is turned into the world.
        vec4 ray = toWorld * vec4(corners[i].x * u, corners[i].y * t, -1, 0);
        for (int k = 0; k < 3; k++) rays[k][i] = ray[k];  // row i
    }
    globals.SetMatrix("_FrustumCornersRay", rays);
    Blit("Kalvo/Standard/CloudShadow", 0, color, ao);
    globals.SetTexture("_CloudShadowTex", ao);
    Blit("Kalvo/Standard/CloudShadow", 1, color, result);
    auto clouds = Show("clouds", result);
    // x from 0 to 5 lies under the dark half of the texture (no cloud), x from -5 to 0 under the white one.
    EXPECT_LT(Sum(Pixel(clouds, {-3, 0, -1})), Sum(Pixel(before, {-3, 0, -1})) * 8 / 10);
    EXPECT_NEAR(Sum(Pixel(clouds, {3, 0, -1})), Sum(Pixel(before, {3, 0, -1})), 6);
    EXPECT_NEAR(Sum(clouds.At(10, kHeight - 3)), Sum(before.At(10, kHeight - 3)), 6);

    // Bloom: a small bright lamp lights its surroundings.
    device->SetTarget({color, depth});
    // The scissor confines the clear to a lamp of 6 x 6 pixels, far brighter than 1, which the
    // float format can hold. It must be switched off before the passes that follow, or they would
    // fill only that square.
    device->SetScissor({200, 140, 6, 6});
    device->Clear({20, 16, 8, 1});
    device->DisableScissor();
    globals.SetVector("_Params", {0.7f, 65472, 0.9f, 0.45f});
    globals.SetVector("_Weights", vec4(1));
    globals.SetVector("_Tint", vec4(1));
    std::vector<TextureId> levels;
    // Each level is half the one before, rounded down: 160 x 90, 80 x 45, 40 x 22, 20 x 11 and 10
    // x 5.
    for (int i = 0; i < 5; i++) levels.push_back(Temporary(kWidth >> (i + 1), kHeight >> (i + 1), Format::R11G11B10F));
    Blit("Kalvo/Standard/Bloom", 0, color, levels[0]);
    for (int i = 1; i < 5; i++) Blit("Kalvo/Standard/Bloom", i, levels[size_t(i - 1)], levels[size_t(i)]);
    // On the way back up each level is drawn onto the next larger one, which still holds its
    // picture from the way down. levels[0] is the last one written and the one handed to Uber.
    for (int i = 4; i > 0; i--) Blit("Kalvo/Standard/Bloom", 5, levels[size_t(i)], levels[size_t(i - 1)]);
    globals.SetTexture("_BloomTex", levels[0]);
    // No grading table is built in this test; the numbers for it are zero, and the light factor
    // stays 1.
    globals.SetVector("_LutScaleOffset", {0, 0, 0, 1});
    KeywordSet bloom;
    bloom.Set("BLOOM_ENABLE", true);
    Blit("Kalvo/Standard/Uber", 0, color, result, nullptr, bloom);
    auto shine = Show("bloom", result);
    // The lamp starts at column 200, so this pixel lies 4 columns outside it and can only gain
    // light from the glow.
    EXPECT_GT(Sum(shine.At(196, 143)), Sum(before.At(196, 143)) + 30);
    EXPECT_NEAR(Sum(shine.At(40, 20)), Sum(before.At(40, 20)), 12);
}

TEST_F(SceneShaders, EdgesAreSmoothed) {
    DrawScene();
    auto before = Show("edges before");
    auto result = Temporary(kWidth, kHeight, Format::R11G11B10F);
    globals.SetVector("_LutScaleOffset", {0, 0, 0, 1});
    KeywordSet fxaa;
    fxaa.Set("FXAA", true);
    Blit("Kalvo/Standard/Uber", 0, color, result, nullptr, fxaa);
    auto fast = Show("edges fxaa", result);

    auto edges = Temporary(kWidth, kHeight, Format::RGBA8), weights = Temporary(kWidth, kHeight, Format::RGBA8);
    PropertyTable smaa;
    smaa.SetVector("_Metrics", {1.f / kWidth, 1.f / kHeight, kWidth, kHeight});
    smaa.SetVector("_Params1", {0.1f, 0.01f, 16, 8});
    smaa.SetVector("_Params2", {25, 2, 0, 0});
    KeywordSet corners;
    corners.Set("USE_CORNER_DETECTION", true);
    // The first pass finds edges in color, the second turns them into weights. Both targets are
    // cleared first, because Blit does not clear and pixels a pass leaves out would otherwise hold
    // whatever was there.
    for (auto [from, to, pass] : {std::tuple(color, edges, 0), {edges, weights, 1}}) {
        device->SetTarget({to});
        device->Clear({0, 0, 0, 0});
        Blit("Hidden/Custom/SMAA", pass, from, to, &smaa, corners);
    }
    globals.SetTexture("_BlendTex", weights);
    // The last pass blends the original color by the weights. It may reuse result, as the FXAA
    // picture has already been read back into fast.
    Blit("Hidden/Custom/SMAA", 2, color, result, &smaa, corners);
    auto slow = Show("edges smaa", result);

    // Steps in the nearly level line of the red box's top: fewer big jumps from one pixel to the next.
    auto jumps = [](const image::Picture& picture) {
        int count = 0;
        for (int y = 40; y < 150; y++) {
            for (int x = 90; x < 250; x++) count += std::abs(Sum(picture.At(x, y)) - Sum(picture.At(x, y + 1))) > 160;
        }
        return count;
    };
    int sharp = jumps(before);
    // Makes sure there are enough hard steps for the comparisons below to mean something.
    EXPECT_GT(sharp, 50);
    EXPECT_LT(jumps(fast), sharp * 9 / 10);
    EXPECT_LT(jumps(slow), sharp * 9 / 10);
    // Where there is no edge nothing changes.
    EXPECT_EQ(Sum(slow.At(40, 20)), Sum(before.At(40, 20)));
}

TEST_F(SceneShaders, InstancesGrassWaterAndParticles) {
    DrawScene();
    auto before = Show("props before");
    // Show left screen bound, so the scene's targets are set again before more is drawn into them.
    device->SetTarget({color, depth});
    PropertyTable block;
    // Draws the cube with the shader's first pass. With kInstanced the places come from matrices,
    // which then needs one for each instance, and place serves the plain draws.
    auto draw = [&](const char* name, uint8_t kind, uint32_t instances, const std::vector<mat4>& matrices,
                    const mat4& place = mat4(1)) {
        auto* shader = shaders->Find(name);
        ASSERT_TRUE(shader) << name;
        Tables tables{&block, &shader->defaults(), &globals};
        auto& program = shader->Get(0, keywords, none, kind);
        program.Use(tables);
        if (kind & kInstanced) {
            const auto& own = shader->file().own;
            std::vector<vec4> records;
            for (size_t i = 0; i < instances; i++) {
                // glm keeps columns, so after transposing, rows[0] to rows[2] are the three rows
                // that matter; the fourth is 0, 0, 0, 1 for such a matrix and is left out.
                mat4 rows = glm::transpose(matrices[i]);
                records.insert(records.end(), {rows[0], rows[1], rows[2], {1, 1, 0, 0}, vec4(-1), vec4(0)});
                // After the six fixed rows comes one vec4 for each property the shader lists as
                // its own, in that order. A value comes from block if it is there and otherwise
                // from the defaults.
                for (Name name : own) {
                    const PropertyTable& table = block.Has(name) ? block : shader->defaults();
                    auto* entry = table.Find(name);
                    vec4 value(0);
                    if (entry)
                        std::copy_n(table.Values(*entry) + std::min<size_t>(i, entry->count - 1) * entry->width,
                                    entry->width, &value.x);
                    records.push_back(value);
                }
            }
            device->SetTexelBuffer(
                0, device->CreateBuffer({BufferKind::Texel, records.size() * sizeof(vec4), false, "records"},
                                        records.data()));
            // The second number is the length of one record in vec4 and has to match what the loop
            // above wrote.
            const int32_t record[] = {0, int32_t(kRecordRows + own.size())};
            program.SetAt(program.ofObject().record, record);
        }
        program.Set("obj_ObjectToWorld", place);
        device->SetState(shader->State(0, tables));
        device->Draw({.geometry = box, .count = 36, .instances = instances});
    };
    // Three lit boxes in one call, each in its place.
    std::vector<mat4> row;
    for (int i = 0; i < 3; i++) row.push_back(At({-4 + float(i), 0.3f, -1.5f}, vec3(0.5f)));
    block.SetColor("_Color", {0.1f, 0.8f, 0.2f, 1});
    draw("Kalvo/Standard/SimplePBR", kInstanced, 3, row);

    // The swarm: place, turn and alpha by instance; the third one is invisible.
    std::vector<vec4> places{{0, 0, 0, 0}, {0.9f, 0, 0, 0}, {1.8f, 0, 0, 0}},
        turns{{1, 0, 0, 0}, {0.9239f, 0, 0, 0.3827f}, {1, 0, 0, 0}};
    std::vector<float> alphas{1, 1, 0};
    block.Clear();
    block.SetVectors("_Pos", places);
    block.SetVectors("_Angle", turns);
    block.SetFloats("_EffectAlpha", alphas);
    block.SetVector("_Size", {0.5f, 0.5f, 0.1f, 0});
    block.SetColor("_TintColor", {1, 0.9f, 0.1f, 1});
    // The places are added to x = -1, which puts the three at -1, -0.1 and 0.8, where the checks
    // below look for them.
    draw("SRP/Effect/XiFengCiRender", kInstanced, 3, std::vector<mat4>(3, At({-1, 2.9f, 0}, vec3(1))));

    // Grass from arrays, and from a buffer by an indirect draw whose last blade is empty.
    block.Clear();
    std::vector<vec4> colors(4, {0.2f, 0.7f, 0.1f, 0.5f}), looks(4, {0, 0, 0.2f, 0});
    block.SetVectors("_Color", colors);
    block.SetVectors("_Attribute", looks);
    std::vector<mat4> meadow;
    for (int i = 0; i < 4; i++) meadow.push_back(At({2.5f + 0.4f * float(i), 0.2f, -2}, vec3(1)));
    draw("KTVM/Scene/Grass_4", kInstanced, 4, meadow);
    std::vector<vec4> points;
    for (int i = 0; i < 3; i++)
        points.insert(points.end(), {{2.5f + 0.4f * float(i), 0.2f, -1, 0.5f}, {0.9f, 0.8f, 0.1f, 1}, {0, 0, 0.2f, 0}});
    // Three blades of three vec4 make nine; growing to twelve adds a fourth blade of zeros, while
    // the arguments still ask for 4 instances of 36 indices.
    points.resize(12);
    const IndirectDraw arguments{36, 4, 0, 0, 0};
    auto pointBuffer = device->CreateBuffer({BufferKind::Storage, points.size() * 16}, points.data());
    auto argumentBuffer = device->CreateBuffer({BufferKind::Indirect, sizeof arguments}, &arguments);
    block.Clear();
    block.SetBuffer("_GrassPointBuffer", pointBuffer);
    auto* grass = shaders->Find("KTVM/Scene/Grass_4");
    Tables tables{&block, &grass->defaults(), &globals};
    // The indirect draw takes its counts from argumentBuffer and has no records, so it sets up
    // program and state here instead of going through draw.
    grass->Get(0, keywords, none, kIndirect).Use(tables);
    device->SetState(grass->State(0, tables));
    device->DrawIndirect(box, argumentBuffer);

    // A particle that adds, and one that covers.
    block.Clear();
    block.SetColor("_Color", {0.6f, 0.2f, 0.1f, 1});
    draw("SRP/Effect/SimpleParticle", kPlain, 1, {}, At({-3.2f, 1.8f, 2}, {0.8f, 0.8f, 0.01f}));
    // _Color remains in block from the particle before; only the blending differs, and it reaches
    // the device through shader->State.
    block.SetFloat("_BlendDst", 10);
    draw("SRP/Effect/SimpleParticle", kPlain, 1, {}, At({-4.4f, 1.8f, 2}, {0.8f, 0.8f, 0.01f}));
    block.Clear();
    draw("KTVM/Scene/Water", kPlain, 1, {}, At({0.2f, 0.01f, -3.4f}, {3, 0.02f, 1}));

    auto after = Show("props");
    auto changed = [&](vec3 world) { return std::abs(Sum(Pixel(before, world)) - Sum(Pixel(after, world))); };
    for (auto& place : row) {
        // The last column of the matrix is the box's centre, and 0.25 is half its size, so this is
        // the middle of the side facing the camera.
        auto pixel = Pixel(after, vec3(place[3]) - vec3(0, 0, 0.25f));
        EXPECT_GT(pixel[1], pixel[0] + 30);
    }
    EXPECT_GT(changed({-1, 2.9f, 0}), 30);
    EXPECT_GT(changed({-0.1f, 2.9f, 0}), 30);
    // The third of the swarm has alpha 0 and must leave the picture as it was.
    EXPECT_LT(changed({0.8f, 2.9f, 0}), 5);
    EXPECT_GT(changed({3.3f, 0.02f, -2.05f}), 30);
    EXPECT_GT(changed({2.5f, 0.2f, -1}), 30);
    EXPECT_GT(Sum(Pixel(after, {-3.2f, 1.8f, 2})), Sum(Pixel(before, {-3.2f, 1.8f, 2})));
    auto covered = Pixel(after, {-4.4f, 1.8f, 2});
    // 0.6 * 255 = 153: the second particle hides what is behind it, with nothing added from the
    // background.
    EXPECT_NEAR(covered[0], 153, 3);
    EXPECT_GT(changed({0.2f, 0.02f, -2.95f}), 30);
}

TEST_F(SceneShaders, PanelsAreCutByTheirMasks) {
    // A panel's camera looks at pixels: one unit is one pixel.
    SetCamera(FlipZ(mat4(1)), glm::ortho(0.f, float(kWidth), 0.f, float(kHeight), -10.f, 10.f));
    device->SetTarget({color, depth});
    device->ClearAll({0, 0, 0, 1});
    auto rectangle = [&](const char* name, vec3 place, vec3 size, const PropertyTable& values) {
        auto* shader = shaders->Find(name);
        ASSERT_TRUE(shader) << name;
        Tables tables{&values, &shader->defaults(), &globals};
        auto& program = shader->Get(0, none, none);
        program.Use(tables);
        program.Set("obj_ObjectToWorld", At(place, size));
        device->SetState(shader->State(0, tables));
        device->Draw({.geometry = box, .first = 18, .count = 6});  // the face towards the camera
    };
    PropertyTable mask, inside, glyphs;
    // The mask writes 1 into the stencil where it is drawn, and the tables named inside let a
    // shape through only where that 1 stands. The mask therefore has to be drawn first.
    mask.SetFloat("_Stencil", 1);
    mask.SetFloat("_StencilOp", 2);
    mask.SetColor("_Color", {0.2f, 0.2f, 0.3f, 1});
    inside.SetFloat("_Stencil", 1);
    inside.SetFloat("_StencilComp", 3);
    inside.SetColor("_Color", {0.5f, 0.8f, 0.1f, 1});
    const uint8_t coverage[4] = {255, 0, 0, 255};
    glyphs.SetTexture(
        "_MainTex",
        device->CreateTexture({.width = 2, .height = 2, .format = Format::R8, .filter = Filter::Point}, coverage));
    // The mask covers x from 110 to 210. The next rectangle spans 170 to 270, so only 170 to 210
    // remains, and the particle spans 70 to 130, of which 110 to 130 remains.
    rectangle("UI/Default", {160, 90, 0}, {100, 100, 1}, mask);
    rectangle("UI/Default", {220, 90, 0}, {100, 40, 1}, inside);  // half of it lies outside
    rectangle("SRP/Effect/SimpleParticle", {100, 90, 0}, {60, 20, 1}, inside);
    rectangle("Unlit/Text", {160, 120, 0}, {20, 20, 1}, glyphs);
    auto picture = Show("panel");
    // 0.5 * 255 is 127.5 and 0.8 * 255 is 204, seen at x = 200 inside the mask; x = 240 and x = 90
    // lie outside it and stay black.
    EXPECT_NEAR(picture.At(200, 90)[0], 128, 1);
    EXPECT_NEAR(picture.At(200, 90)[1], 204, 1);
    EXPECT_EQ(Sum(picture.At(240, 90)), 0);
    EXPECT_EQ(Sum(picture.At(90, 90)), 0);
    EXPECT_GT(Sum(picture.At(120, 90)), 250);
    // The text covers 150 to 170 across and 110 to 130 up. Its lower left quarter has coverage 255
    // and is white, 3 * 255 = 765; the lower right has 0 and shows the mask's own colour, about
    // 0.7 * 255 = 179 in sum.
    EXPECT_EQ(Sum(picture.At(155, 115)), 765);
    EXPECT_LT(Sum(picture.At(165, 115)), 200);
}
}  // namespace engine::gpu
