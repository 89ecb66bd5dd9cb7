#include "engine/graphics/device/device.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/graphics/device/image.h"

namespace engine::gpu {
namespace {

using Rgba = std::array<uint8_t, 4>;

const char* const kVertex = R"(#version 320 es
layout(location = 0) in vec3 position;
layout(location = 4) in vec2 uv0;
uniform vec4 place;   // scale, offset
uniform float depth;
out vec2 uv;
void main() { uv = uv0; gl_Position = vec4(position.xy * place.xy + place.zw, depth, 1.0); })";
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
        quad = device->CreateGeometry({{{Semantic::Position, 3, Scalar::Float, 0}, {Semantic::Uv0, 2, Scalar::Float, 12}}, {{vertices, 20}}, order});
        program = Make(kVertex, kFragment);
        device->SetTarget({screen, depth});
        device->ClearAll({0, 0, 0, 1});
    }
    void TearDown() override {
        if (!device) return;
        EXPECT_EQ(device->counters.errors, 0u);
        if (auto* folder = std::getenv("KEEP_PICTURES")) {
            std::filesystem::create_directories(folder);
            auto name = testing::UnitTest::GetInstance()->current_test_info()->name();
            Shot().Save(std::string(folder) + "/" + name + ".png");
        }
    }

    ProgramId Make(std::string vertex, std::string fragment) {
        std::string errors;
        auto made = device->CreateProgram({"test", std::move(vertex), std::move(fragment), ""}, errors);
        EXPECT_TRUE(made) << errors;
        return made;
    }
    void Set(ProgramId to, const char* name, std::vector<float> values, int32_t count = 1) {
        for (auto& uniform : device->Describe(to)->uniforms) {
            if (uniform.name == name) return device->SetUniform(to, uniform, values.data(), count);
        }
        ADD_FAILURE() << "no uniform " << name;
    }
    /// A rectangle from (x, y), as parts of the target from the bottom left corner.
    void Rectangle(float x, float y, float width, float height, std::vector<float> tint, float z = 0) {
        device->SetProgram(program);
        Set(program, "place", {width * 2, height * 2, x * 2 - 1, y * 2 - 1});
        Set(program, "depth", {z});
        Set(program, "tint", std::move(tint));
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
}  // namespace

TEST_F(DeviceTest, DrawsATexturedRectangleTheRightWayUp) {
    const uint32_t pixels[] = {0xFF0000FF, 0xFF00FF00, 0xFFFF0000, 0xFFFFFFFF};   // red, green below; blue, white above
    texture = device->CreateTexture({.width = 2, .height = 2, .filter = Filter::Point}, pixels);
    device->SetState({});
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
    back.pixels[4 * (5 * 32 + 7)] = 90;
    auto difference = image::CompareTo(shot, back, 2);
    EXPECT_FALSE(difference.same);
    EXPECT_EQ(difference.differing, 1);
}
}  // namespace engine::gpu
