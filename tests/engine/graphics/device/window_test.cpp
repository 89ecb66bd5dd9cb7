/*
 * Tests the device that shows its pictures in a window, by reading the window's own framebuffer
 * through plain GL. One test works on the device alone, one sends a picture through the stages of
 * a frame, and the last expects no device at all. They set environment variables, which hold for
 * the whole process, so each picks its driver before it asks for a device.
 */
#include <GLES3/gl32.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/graphics/device/device.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"

namespace engine::gpu {

/// SDL's own screenless driver gives a window with a buffer that can be read.
TEST(WindowDevice, ShowsTheScreenTexture) {
    if (!std::getenv("SHOW_WINDOW")) setenv("SDL_VIDEODRIVER", "offscreen", 1);
    auto device = CreateWindowDevice({.title = "test", .width = 64, .height = 32, .waitForScreen = false});
    ASSERT_TRUE(device);
    EXPECT_TRUE(device->Window());
    EXPECT_EQ(device->WindowSize(), std::pair(64, 32));
    auto screen = device->CreateTexture({.width = 32, .height = 16, .format = Format::SRGB8_A8, .name = "screen"});
    device->SetTarget({screen});
    // 0.2140411 is linear light and is stored as about 128. The scissor then limits the red clear
    // to the left 16 of 32 columns.
    device->Clear({0.2140411f, 1, 0, 1});
    device->SetScissor({0, 0, 16, 16});
    device->Clear({1, 0, 0, 1});
    RenderState state;
    // Scissor and mask stay set: Present must fill the whole window in spite of them, and do so
    // twice.
    state.colorMask = 3;
    device->SetState(state);
    for (int i = 0; i < 2; i++) {
        device->Present(screen);
        uint8_t left[4], right[4];
        glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
        // Column 8 of 64 shows column 4 of the picture, and 56 shows 28.
        glReadPixels(8, 16, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, left);
        glReadPixels(56, 16, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, right);
        EXPECT_EQ(left[0], 255);
        EXPECT_EQ(left[1], 0);
        EXPECT_NEAR(right[0], 128, 2);  // encoded once, not twice
        EXPECT_EQ(right[1], 255);
    }
    // The picture's own target and state are as they were.
    device->Clear({0, 0, 1, 1});
    // The scissor still holds: blue reaches column 0 but not column 31.
    EXPECT_EQ(device->ReadPixels(screen)[2], 255);
    EXPECT_EQ(device->ReadPixels(screen)[31 * 4 + 2], 0);
    EXPECT_EQ(device->counters.errors, 0u);
}

TEST(WindowDevice, ShowsOverlaysOnThePictureOfTheSameFrame) {
    if (!std::getenv("SHOW_WINDOW")) setenv("SDL_VIDEODRIVER", "offscreen", 1);
    World world;
    auto& graphics = world.Get<Graphics>();
    graphics.Open(CreateWindowDevice({.title = "test", .width = 64, .height = 32, .waitForScreen = false}), 64, 32);
    auto paint = [&](std::array<float, 4> color) {
        return [&graphics, color] {
            graphics.Device().SetTarget({graphics.Screen()});
            graphics.Device().Clear(color);
        };
    };
    // Added before Draw but run after it; the stage decides, so green ends on top.
    world.At(Stage::Overlays, paint({0, 1, 0, 1}));
    world.At(Stage::Draw, paint({1, 0, 0, 1}));
    world.Frame(0.02);
    uint8_t shown[4];
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glReadPixels(32, 16, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, shown);
    EXPECT_EQ(shown[0], 0);
    EXPECT_EQ(shown[1], 255);
}

/// SDL would open a window that nobody sees.
TEST(WindowDevice, IsNoneWhereTheScreenIsDead) {
    const char* screen = std::getenv("DISPLAY");
    // Copied because setenv may invalidate what getenv returned.
    const std::string before = screen ? screen : "";
    unsetenv("SDL_VIDEODRIVER"), unsetenv("WAYLAND_DISPLAY");
    setenv("DISPLAY", ":54321", 1);
    testing::internal::CaptureStderr();
    EXPECT_FALSE(CreateWindowDevice({.title = "test", .width = 64, .height = 32, .waitForScreen = false}));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("DISPLAY=:54321"), std::string::npos);
    screen ? setenv("DISPLAY", before.c_str(), 1) : unsetenv("DISPLAY");
}
}  // namespace engine::gpu
