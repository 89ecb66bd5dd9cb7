/*
 * Draws small pictures on a device without a screen and compares the pixels that it reads back.
 * The fixture makes a 32 by 32 target with depth, a unit rectangle and a simple program before
 * each test; Rectangle draws with them and Shot reads the result. Tests set the state before they
 * draw, and a texture left in the fixture is used by the rectangles that follow. After each test
 * the device's error counter has to be zero.
 */
#include "engine/graphics/device/device.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/graphics/device/image.h"

namespace engine::gpu {

using Rgba = std::array<uint8_t, 4>;

// The depth goes out as clip z with w 1, so -1 to 1 becomes 0 to 1 in the depth buffer: 0 is
// stored as 0.5 and -0.5 as 0.25. The tests below count on this.
const char* const kVertex = R"(#version 320 es
layout(location = 0) in vec3 position;
layout(location = 4) in vec2 uv0;
uniform vec4 place;   // scale, offset
uniform float depth;
out vec2 uv;
void main() { uv = uv0; gl_Position = vec4(position.xy * place.xy + place.zw, depth, 1.0); })";
// With the white texture bound, the colour is the tint itself.
const char* const kFragment = R"(#version 320 es
precision highp float;
uniform sampler2D picture;
uniform vec4 tint;
in vec2 uv;
out vec4 color;
void main() { color = texture(picture, uv) * tint; })";

/// A device without a screen, a small target, and a rectangle to draw. KEEP_PICTURES=folder saves what each test drew.
class DeviceTest : public testing::Test {
protected:
    std::unique_ptr<Device> device = CreateHeadlessDevice();
    TextureId screen, depth, white;
    GeometryId quad;
    ProgramId program;

    void SetUp() override {
        ASSERT_TRUE(device);
        screen = device->CreateTexture({.width = 32, .height = 32, .format = Format::RGBA8, .name = "screen"});
        depth = device->CreateTexture({.width = 32, .height = 32, .format = Format::D24S8, .name = "depth"});
        const uint32_t pixel = 0xFFFFFFFF;
        white = device->CreateTexture({.name = "white"}, &pixel);
        // Clockwise seen from the front.
        const float corners[] = {0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 1, 1, 0, 1, 1, 1, 0, 0, 1, 0};
        const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
        auto vertices = device->CreateBuffer({BufferKind::Vertex, sizeof corners}, corners);
        auto order = device->CreateBuffer({BufferKind::Index, sizeof indices}, indices);
        quad =
            device->CreateGeometry({{{Semantic::Position, 3, Scalar::Float, 0}, {Semantic::Uv0, 2, Scalar::Float, 12}},
                                    {{vertices, 20}},
                                    order});
        program = Make(kVertex, kFragment);
        device->SetTarget({screen, depth});
        device->ClearAll({0, 0, 0, 1});
    }
    void TearDown() override {
        // TearDown also runs when the assertion in SetUp has failed, and then there is no device
        // to ask.
        if (!device) return;
        EXPECT_EQ(device->counters.errors, 0u);
        if (auto* folder = std::getenv("KEEP_PICTURES")) {
            std::filesystem::create_directories(folder);
            auto name = testing::UnitTest::GetInstance()->current_test_info()->name();
            // Reads the screen texture, so a test that destroys it has to leave another one in its
            // place.
            Shot().Save(std::string(folder) + "/" + name + ".png");
        }
    }

    ProgramId Make(std::string vertex, std::string fragment) {
        std::string errors;
        auto made = device->CreateProgram({"test", std::move(vertex), std::move(fragment), ""}, errors);
        EXPECT_TRUE(made) << errors;
        return made;
    }
    // Looks the uniform up by name in what the program reports about itself; a name that the
    // program does not have fails the test instead of being ignored.
    void Set(ProgramId to, const char* name, std::vector<float> values, int32_t count = 1) {
        for (auto& uniform : device->Describe(to)->uniforms) {
            if (uniform.name == name) return device->SetUniform(to, uniform, values.data(), count);
        }
        ADD_FAILURE() << "no uniform " << name;
    }
    /// A rectangle from (x, y), as parts of the target from the bottom left corner.
    void Rectangle(float x, float y, float width, float height, std::vector<float> tint, float z = 0) {
        device->SetProgram(program);
        // From parts of the target, 0 to 1, to clip space, -1 to 1. With x 0.25 and width 0.5 it
        // runs from -0.5 to 0.5, which is pixels 8 to 23 of 32.
        Set(program, "place", {width * 2, height * 2, x * 2 - 1, y * 2 - 1});
        Set(program, "depth", {z});
        Set(program, "tint", std::move(tint));
        // The texture stays set for later calls until the test changes it.
        device->SetTexture(0, texture ? texture : white);
        device->Draw({.geometry = quad, .count = 6});
    }
    image::Picture Shot(TextureId of = {}) {
        if (!of) of = screen;
        auto* desc = device->Describe(of);
        return {desc->width, desc->height, device->ReadPixels(of)};
    }
    TextureId texture;
};

TEST_F(DeviceTest, DrawsATexturedRectangleTheRightWayUp) {
    // The lowest byte is red, so 0xFF0000FF is opaque red. The first row of the data is the lower
    // one.
    const uint32_t pixels[] = {0xFF0000FF, 0xFF00FF00, 0xFFFF0000, 0xFFFFFFFF};  // red, green below; blue, white above
    texture = device->CreateTexture({.width = 2, .height = 2, .filter = Filter::Point}, pixels);
    device->SetState({});
    // Covers pixels 8 to 23, so each of the four texels becomes a square of 8 by 8, and (4, 4)
    // stays as it was cleared.
    Rectangle(0.25f, 0.25f, 0.5f, 0.5f, {1, 1, 1, 1});
    auto shot = Shot();
    EXPECT_EQ(shot.At(10, 10), (Rgba{255, 0, 0, 255}));
    EXPECT_EQ(shot.At(20, 10), (Rgba{0, 255, 0, 255}));
    EXPECT_EQ(shot.At(10, 20), (Rgba{0, 0, 255, 255}));
    EXPECT_EQ(shot.At(20, 20), (Rgba{255, 255, 255, 255}));
    EXPECT_EQ(shot.At(4, 4), (Rgba{0, 0, 0, 255}));
    // A picture survives its file, and a changed pixel is found.
    std::string error;
    auto back = image::Decode(shot.Png(), error);
    EXPECT_TRUE(image::CompareTo(shot, back, 0).same) << error;
    // Four bytes a pixel: the red of the pixel at column 7 of row 5, which lies outside the
    // rectangle and was 0.
    back.pixels[4 * (5 * 32 + 7)] = 90;
    auto difference = image::CompareTo(shot, back, 2);
    EXPECT_FALSE(difference.same);
    EXPECT_EQ(difference.differing, 1);
}

TEST_F(DeviceTest, BlendsByTheStoredNumbers) {
    // Red is (1, 0, 0, 0.5) and the grey (0.5, 0.5, 0.5, 1). In the second case red becomes 1 *
    // 0.5 + 0.5 * 0.5 = 0.75, green 0.25, and alpha 0.5 * 0.5 + 1 * 0.5 = 0.75: the factors apply
    // to alpha too.
    struct Case {
        Blend source, target;
        Rgba wanted;
    };
    // Half-transparent red over grey.
    const Case cases[] = {
        {Blend::One, Blend::Zero, {255, 0, 0, 128}},
        {Blend::SourceAlpha, Blend::OneMinusSourceAlpha, {192, 64, 64, 192}},
        {Blend::SourceAlpha, Blend::One, {255, 128, 128, 255}},
        {Blend::TargetColor, Blend::Zero, {128, 0, 0, 128}},
    };
    for (auto& c : cases) {
        device->SetState({});
        device->Clear({0.5f, 0.5f, 0.5f, 1});
        RenderState state;
        state.SetBlend(c.source, c.target);
        device->SetState(state);
        // At the near end of the range, so that nothing in the depth buffer lies in front of it.
        Rectangle(0, 0, 1, 1, {1, 0, 0, 0.5f}, -1);
        auto there = Shot().At(5, 5);
        for (size_t i = 0; i < 4; i++)
            EXPECT_NEAR(there[i], c.wanted[i], 1) << int(c.source) << " " << int(c.target) << " channel " << i;
    }
}

TEST_F(DeviceTest, DepthKeepsWhatIsNearer) {
    device->SetState({});
    // Red is stored at depth 0.5 and green behind it at 0.75. They overlap from pixel 8 to 23,
    // where red has to stay although green is drawn later.
    Rectangle(0, 0, 0.75f, 1, {1, 0, 0, 1}, 0);
    Rectangle(0.25f, 0, 0.75f, 1, {0, 1, 0, 1}, 0.5f);
    RenderState state;
    // Blue comes at 0.625 and passes where it is farther than what is stored: over red with 0.5,
    // but not over green with 0.75.
    state.depth = Compare::Greater;
    state.depthWrite = false;
    device->SetState(state);
    Rectangle(0, 0.5f, 1, 0.5f, {0, 0, 1, 1}, 0.25f);  // only where something nearer is
    auto shot = Shot();
    EXPECT_EQ(shot.At(2, 2), (Rgba{255, 0, 0, 255}));
    EXPECT_EQ(shot.At(16, 2), (Rgba{255, 0, 0, 255}));
    EXPECT_EQ(shot.At(30, 2), (Rgba{0, 255, 0, 255}));
    EXPECT_EQ(shot.At(16, 30), (Rgba{0, 0, 255, 255}));
    EXPECT_EQ(shot.At(30, 30), (Rgba{0, 255, 0, 255}));
    // A clear goes through although the state forbids writing.
    device->ClearDepth();
    // The draw below lands at 0.95, which is nearer than the cleared 1 but farther than anything
    // drawn before, so it only shows if the clear took effect.
    state.depth = Compare::Less;
    device->SetState(state);
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1}, 0.9f);
    EXPECT_EQ(Shot().At(2, 2), (Rgba{255, 255, 255, 255}));
}

TEST_F(DeviceTest, StencilCutsAShape) {
    RenderState mark;
    // Neither colour nor depth is written, so the stencil alone remembers the rectangle.
    mark.colorMask = 0;
    mark.depthWrite = false;
    mark.stencil = {.compare = Compare::Always, .reference = 3, .pass = StencilOp::Replace};
    device->SetState(mark);
    Rectangle(0.25f, 0.25f, 0.5f, 0.5f, {1, 1, 1, 1});
    RenderState fill;
    // Passes where the 3 was left; the write mask of 0 keeps the mark unchanged.
    fill.stencil = {.compare = Compare::Equal, .reference = 3, .writeMask = 0};
    device->SetState(fill);
    Rectangle(0, 0, 1, 1, {0, 1, 0, 1});
    auto shot = Shot();
    EXPECT_EQ(shot.At(16, 16), (Rgba{0, 255, 0, 255}));
    EXPECT_EQ(shot.At(4, 16), (Rgba{0, 0, 0, 255}));
}

TEST_F(DeviceTest, SrgbTargetsEncodeAndTexturesDecode) {
    auto encoded = device->CreateTexture({.width = 8, .height = 8, .format = Format::SRGB8_A8, .name = "srgb"});
    device->SetTarget({encoded});
    device->SetState({});
    // 0.2140411 is the linear light of sRGB 0.5, so the target has to store 128.
    Rectangle(0, 0, 1, 1, {0.2140411f, 1, 0, 1});
    EXPECT_NEAR(Shot(encoded).At(3, 3)[0], 128, 1);  // half grey on a screen is a fifth of the light
    device->SetTarget({screen, depth});
    texture = encoded;
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    // Sampling decodes the 128 back to 0.214, and the plain target stores that as 55.
    EXPECT_NEAR(Shot().At(3, 3)[0], 55, 1);
    // A copy between two such textures changes nothing.
    auto copy = device->CreateTexture({.width = 4, .height = 4, .format = Format::SRGB8_A8});
    // Had only one side of the copy been converted, the value would come out near 55 or 188.
    device->Blit(encoded, copy);
    EXPECT_NEAR(Shot(copy).At(1, 1)[0], 128, 1);
}

TEST_F(DeviceTest, FrontFacesRunClockwise) {
    device->SetState({});
    // The clockwise rectangle now counts as a back face and is culled, so the target keeps its
    // black. Turning it back has to work without setting the state again.
    device->InvertCulling(true);
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    EXPECT_EQ(Shot().At(5, 5)[0], 0);
    device->InvertCulling(false);
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    EXPECT_EQ(Shot().At(5, 5)[0], 255);
}

TEST_F(DeviceTest, DepthTextureAnswersComparisons) {
    auto map = device->CreateTexture(
        {.width = 16, .height = 16, .format = Format::D16, .filter = Filter::Point, .compare = true, .name = "map"});
    // No colour target at all: only depth is drawn, as for a shadow map.
    device->SetTarget({{}, map});
    device->ClearDepth();
    device->SetState({});
    Rectangle(0, 0, 0.5f, 1, {1, 1, 1, 1}, 0);  // a wall at depth 0.5 on the left
    auto lookup = Make(kVertex, R"(#version 320 es
precision highp float;
precision highp sampler2DShadow;
uniform sampler2DShadow map;
uniform float reference;
in vec2 uv;
out vec4 color;
void main() { color = vec4(vec3(texture(map, vec3(uv, reference))), 1.0); })");
    // Drawn by hand, because Rectangle would set its own program. The place covers the whole
    // target.
    device->SetTarget({screen, depth});
    device->SetProgram(lookup);
    Set(lookup, "place", {2, 2, -1, -1});
    Set(lookup, "depth", {0});
    device->SetTexture(0, map);
    for (float reference : {0.25f, 0.75f}) {
        // Both rounds draw at the same depth, so the first one's depth is cleared away before the
        // second.
        device->ClearDepth();
        Set(lookup, "reference", {reference});
        device->Draw({.geometry = quad, .count = 6});
        // The lookup gives 1 where the reference is not behind the stored depth. 0.25 is in front
        // of the wall at 0.5 and 0.75 is behind it; on the right the map holds the cleared 1, so
        // both pass.
        EXPECT_EQ(Shot().At(4, 4)[0], reference < 0.5f ? 255 : 0) << reference;
        EXPECT_EQ(Shot().At(28, 4)[0], 255) << reference;
    }
}

TEST_F(DeviceTest, SamplesAreResolvedWhenRead) {
    auto smooth = device->CreateTexture({.width = 16, .height = 16, .samples = 8, .name = "smooth"});
    auto smoothDepth = device->CreateTexture({.width = 16, .height = 16, .format = Format::D24S8, .samples = 8});
    // Asking for more samples than the device has gives its maximum instead of a failure.
    EXPECT_EQ(device->Describe(smooth)->samples, device->capabilities().maxSamples);
    device->SetTarget({smooth, smoothDepth});
    device->ClearAll({0, 0, 0, 1});
    device->SetState({});
    // 0.53125 * 16 = 8.5, so half of the samples of pixel 8 are white and the resolved value is
    // about 128.
    Rectangle(0, 0, 0.53125f, 1, {1, 1, 1, 1});  // ends in the middle of pixel 8
    EXPECT_NEAR(Shot(smooth).At(8, 8)[0], 128, 2);
    // Read by a draw, after it changed again.
    device->ClearAll({0, 1, 0, 1});
    device->SetTarget({screen, depth});
    texture = smooth;
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    EXPECT_EQ(Shot().At(8, 8), (Rgba{0, 255, 0, 255}));
    // And drawn on after it was read.
    device->Blit(screen, smooth);
    EXPECT_EQ(Shot(smooth).At(8, 8), (Rgba{0, 255, 0, 255}));
}

TEST_F(DeviceTest, DepthSamplesAreResolvedAndCopied) {
    auto smooth = device->CreateTexture({.width = 16, .height = 16, .samples = 4, .name = "smooth"});
    // Point filtering, because OpenGL ES does not allow depth to be sampled with linear filtering
    // unless it is compared.
    auto smoothDepth = device->CreateTexture(
        {.width = 16, .height = 16, .format = Format::D24S8, .samples = 4, .filter = Filter::Point});
    device->SetTarget({smooth, smoothDepth});
    device->ClearAll({0, 0, 0, 1});
    device->SetState({});
    Rectangle(0, 0, 0.5f, 1, {1, 1, 1, 1}, -0.5f);  // a quarter of the way into the picture
    auto copy = device->CreateTexture({.width = 16, .height = 16, .format = Format::D24S8, .filter = Filter::Point});
    device->Blit(smoothDepth, copy);
    device->SetTarget({screen, depth});
    // The same values have to come from both ways: resolved for sampling, and resolved by the
    // copy. 0.25 * 255 is about 64, and the right half keeps the cleared 1.
    for (auto source : {smoothDepth, copy}) {
        device->ClearAll({0, 0, 0, 1});
        texture = source;
        Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
        EXPECT_NEAR(Shot().At(8, 8)[0], 64, 1);
        EXPECT_EQ(Shot().At(24, 8)[0], 255);
    }
}

TEST_F(DeviceTest, SmallerLevelsFollowWhatIsDrawn) {
    // Levels 0 asks for the whole chain: 16, 8, 4, 2, 1, so level 4 is the single last pixel.
    auto chain =
        device->CreateTexture({.width = 16, .height = 16, .levels = 0, .filter = Filter::Trilinear, .name = "chain"});
    device->SetState({});
    // The second colour shows that the smaller levels are made anew after each drawing and not
    // only once.
    for (std::vector<float> tint : {std::vector<float>{1, 0, 0, 1}, {0, 1, 0, 1}}) {
        device->SetTarget({chain});
        Rectangle(0, 0, 1, 1, tint);
        device->SetTarget({screen, depth});
        device->ClearDepth();
        texture = chain;
        // Four pixels for 16 texels, which is level 2.
        Rectangle(0, 0, 0.125f, 0.125f, {1, 1, 1, 1});  // so small that a smaller level is read
        EXPECT_EQ(Shot().At(1, 1)[0], tint[0] * 255);
        EXPECT_EQ(device->ReadPixels(chain, {{}, 0, 4})[1], tint[1] * 255);
        // Otherwise the next round would read the chain while drawing into it.
        texture = {};
    }
    // A smaller level that a pass has drawn stays.
    device->SetTarget({chain, {}, 4});
    device->Clear({0, 0, 1, 1});
    // Reading must not rebuild the level from the largest one, which is still green.
    EXPECT_EQ(device->ReadPixels(chain, {{}, 0, 4})[2], 255);
}

TEST_F(DeviceTest, DrawsEndWithTheirIndices) {
    device->SetState({});
    Rectangle(0, 0, 1, 1, {0, 1, 0, 1});
    device->ResetCounters();
    // The rectangle has six indices. From index 3 on only three are left, so 3000 is cut to one
    // triangle; starting at 600 leaves nothing to draw.
    device->Draw({.geometry = quad, .first = 3, .count = 3000});
    device->Draw({.geometry = quad, .first = 600, .count = 3});
    EXPECT_EQ(device->counters.triangles, 1u);
}

TEST_F(DeviceTest, ComputeWritesAnImageAndIndirectDrawsReadTheirArguments) {
    std::string errors;
    auto compute = device->CreateProgram({"fill", "", "", R"(#version 320 es
layout(local_size_x = 4, local_size_y = 4) in;
layout(rgba8, binding = 2) writeonly uniform highp image2D result;
layout(std430, binding = 1) buffer Arguments { uint count; uint instances; uint first; int base; uint reserved; };
void main() {
    imageStore(result, ivec2(gl_GlobalInvocationID.xy), vec4(vec2(gl_GlobalInvocationID.xy) / 8.0, 1.0, 1.0));
    count = 6u; instances = 1u; first = 0u; base = 0;
})"},
                                         errors);
    ASSERT_TRUE(compute) << errors;
    auto picture = device->CreateTexture({.width = 8, .height = 8, .filter = Filter::Point});
    auto arguments = device->CreateBuffer({BufferKind::Indirect, sizeof(IndirectDraw), true, "arguments"});
    device->SetProgram(compute);
    device->SetImage(2, picture);
    device->SetStorageBuffer(1, arguments);
    // Two by two groups of four by four cover the 8 by 8 picture once.
    device->Dispatch(2, 2, 1);
    // Column 4 of 8 gives 4 / 8 = 0.5 in red, row 0 gives no green, and blue is constant.
    EXPECT_EQ(Shot(picture).At(4, 0), (Rgba{128, 0, 255, 255}));
    EXPECT_EQ(device->ReadBuffer(arguments)[0], 6);
    device->SetState({});
    texture = picture;
    Rectangle(0, 0, 0, 0, {1, 1, 1, 1});  // sets all up, draws nothing
    // The rectangle above left a place without size; this one covers the target. The draw then
    // takes its six indices from the buffer that the compute program filled.
    Set(program, "place", {2, 2, -1, -1});
    device->DrawIndirect(quad, arguments);
    // Pixel 17 of 32 falls on texel 4 of 8, the one read above.
    EXPECT_EQ(Shot().At(17, 1), (Rgba{128, 0, 255, 255}));
}

TEST_F(DeviceTest, SendsOnlyWhatChanges) {
    device->SetState({});
    // Sends everything once, so that the ten rounds below repeat what is already set and may count
    // as draws only.
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    device->ResetCounters();
    for (int i = 0; i < 10; i++) {
        device->SetState({});
        device->SetProgram(program);
        device->SetTexture(0, white);
        device->SetTarget({screen, depth});
        device->Draw({.geometry = quad, .count = 6});
    }
    auto& c = device->counters;
    EXPECT_EQ(c.draws, 10u);
    EXPECT_EQ(c.triangles, 20u);
    EXPECT_EQ(c.states + c.programs + c.textures + c.targets, 0u);
}

TEST_F(DeviceTest, DestroyedResourcesAreHarmless) {
    texture = device->CreateTexture({.name = "short"});
    Rectangle(0, 0, 1, 1, {1, 1, 1, 1});
    device->Destroy(texture);
    // The second call on the same id has to do nothing.
    device->Destroy(texture);
    auto next = device->CreateTexture({.name = "next"});
    // Even if the device reuses the place of the old texture, the old id must not name the new
    // one.
    EXPECT_NE(next, texture);
    EXPECT_EQ(device->Describe(texture), nullptr);
    EXPECT_TRUE(device->ReadPixels(texture).empty());
    device->SetTexture(0, texture);
    device->Destroy(quad);
    device->ResetCounters();
    // A draw with a destroyed geometry is dropped and not counted, and so is one whose target is
    // gone.
    device->Draw({.geometry = quad, .count = 6});
    device->Destroy(screen);  // while it is the target
    device->Draw({.count = 3});
    EXPECT_EQ(device->counters.draws, 0u);
    // TearDown may still take a picture of the screen, so it gets a texture that is alive.
    screen = next;
}

TEST_F(DeviceTest, KnowsItsFormats) {
    for (auto format : {Format::R8, Format::RGBA8, Format::SRGB8_A8, Format::RGB565, Format::RGB10_A2, Format::R16,
                        Format::R16F, Format::R11G11B10F, Format::R32F, Format::RGBA16F, Format::D16, Format::D24,
                        Format::D32F, Format::D24S8, Format::D32FS8}) {
        EXPECT_TRUE(device->Renderable(format)) << NameOf(format);
    }
    // Every colour format gives back what was cleared into it.
    for (auto format :
         {Format::R8, Format::RG8, Format::RGBA8, Format::RGB565, Format::RGB10_A2, Format::R16, Format::R16F,
          Format::RG16F, Format::RGBA16F, Format::R11G11B10F, Format::R32F, Format::RGBA32F}) {
        auto target = device->CreateTexture({.width = 4, .height = 4, .format = format});
        device->SetTarget({target});
        device->Clear({0.5f, 1, 0, 1});
        // The margin of 5 is for RGB565: its five bits of red can only hold about 123 or 132 near
        // the middle.
        EXPECT_NEAR(Shot(target).At(2, 2)[0], 128, 5) << NameOf(format);
    }
    // Three is not a usual sample count, so it goes down to the next one.
    EXPECT_EQ(device->ClampSamples(3), 2);
    // A size beyond the device's limits gives an empty id, and the errors counted in TearDown must
    // still be zero.
    EXPECT_FALSE(device->CreateTexture({.width = 1 << 20, .height = 1 << 20}));
    EXPECT_FALSE(device->CreateTexture(
        {.width = 16384, .height = 16384, .layers = 64, .kind = TextureKind::Array, .format = Format::RGBA32F}))
        << "68 GB";
    // Cube faces, array layers and mipmaps hold what they were given.
    const uint32_t faces[6] = {0xFF000001, 0xFF000002, 0xFF000003, 0xFF000004, 0xFF000005, 0xFF000006};
    auto cube = device->CreateTexture({.kind = TextureKind::Cube}, faces);
    // The lowest byte of face 4 is 5, so a mix-up of faces would show.
    EXPECT_EQ(device->ReadPixels(cube, {{}, 4, 0})[0], 5);
    const uint8_t checks[] = {0, 200, 200, 0};
    // The rows are two bytes long, shorter than OpenGL's default row alignment of four. The second
    // level is one pixel, the mean of 0, 200, 200 and 0.
    auto small = device->CreateTexture({.width = 2, .height = 2, .format = Format::R8, .levels = 0}, checks);
    EXPECT_EQ(device->Describe(small)->levels, 2);
    EXPECT_EQ(device->ReadPixels(small, {{}, 0, 1})[0], 100);
}
}  // namespace engine::gpu
