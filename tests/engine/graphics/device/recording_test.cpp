/*
 * Tests drawing code by what is recorded. One test drives a RecordingDevice and compares its trace
 * as text; the other borrows targets from a TargetPool on such a device and follows which are
 * reused, taken back and destroyed.
 */
#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/device/target_pool.h"

namespace engine::gpu {

TEST(RecordingDevice, WritesWhatADriverWouldGet) {
    RecordingDevice device;
    auto atlas = device.CreateTexture({.width = 64, .height = 64, .format = Format::D16, .name = "atlas"});
    std::string errors;
    auto program =
        device.CreateProgram({"Blit pass", "", "uniform sampler2D _BlitTex;\nuniform highp vec4 _Color[3];\n"}, errors);
    ASSERT_EQ(device.Describe(program)->uniforms.size(), 2u);
    EXPECT_EQ(device.Describe(program)->uniforms[1].count, 3);
    // The expected trace begins with the mark below, so nothing from the set-up may remain in it.
    device.Clear();
    device.Mark("shadows");
    device.SetTarget({{}, atlas});
    // Setting the same target or state again adds no line, while a new target brings a viewport
    // line of its full 64x64.
    device.SetTarget({{}, atlas});
    device.ClearAll({0, 0, 0, 1});
    device.SetViewport({0, 0, 32, 64});
    device.SetScissor({4, 4, 24, 56});
    device.SetProgram(program);
    device.SetState({});
    device.SetState({});
    device.Draw({.count = 3, .instances = 2});
    device.DisableScissor();
    EXPECT_EQ(device.Trace(),
              "-- shadows\ntarget none depth atlas\nviewport 0,0 64x64\nclear depth 1 stencil 0\nviewport 0,0 "
              "32x64\nscissor 4,4 24x56\n"
              "state blend 1 0 depth 4 write true cull 2\ndraw \"Blit pass\" vertices 3 instances 2\nscissor off");
}

TEST(TargetPool, ReusesTakesBackAndReportsOnce) {
    std::string warnings;
    // The listener refers to the local warnings, so it must be removed before the test ends; an
    // early return through ASSERT would leave it behind.
    int id = AddLogListener([&](const LogLine& line) { warnings += line.text + "\n"; });
    RecordingDevice device;
    TargetPool pool(device);
    TextureDesc desc{.width = 16, .height = 16, .name = "first"};
    auto a = pool.Get(desc), b = pool.Get(desc);
    EXPECT_NE(a, b);
    pool.Release(a);
    desc.name = "second";
    EXPECT_EQ(pool.Get(desc), a);
    EXPECT_EQ(device.Describe(a)->name, "second");
    desc.format = Format::R8;
    // Two targets named "second" are now taken, one of each format, yet a single warning is
    // expected below.
    EXPECT_NE(pool.Get(desc), a);
    pool.Release(b);
    pool.Release(b);
    EXPECT_EQ(pool.taken(), 2u);
    pool.EndFrame();
    EXPECT_EQ(pool.taken(), 0u);
    EXPECT_EQ(warnings, "the temporary target \"second\" was not released by the end of the frame; taken back\n");
    // Targets that stay unused are given up after some frames, and forty are enough to empty the
    // pool.
    for (int i = 0; i < 40; i++) pool.EndFrame();
    EXPECT_EQ(pool.size(), 0u);
    EXPECT_EQ(device.LiveTextures(), 0u);
    RemoveLogListener(id);
}
}  // namespace engine::gpu
