#include "engine/base/log.h"

#include <gtest/gtest.h>

namespace engine {
TEST(Log, WhatFailsInEachFrameIsPrintedOnceThenCounted) {
    int heard = 0;
    const int listener = AddLogListener([&](const LogLine&) { ++heard; });
    testing::internal::CaptureStderr();
    for (int frame = 0; frame < 250; ++frame) Warn("the lamp has no oil");
    Log("lit");
    Log("lit");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "warning: the lamp has no oil\n"
              "warning: the lamp has no oil (10 times by now)\n"
              "warning: the lamp has no oil (100 times by now)\n"
              "lit\nlit\n");
    EXPECT_EQ(heard, 252);  // files and panels get each line
    RemoveLogListener(listener);
}
}  // namespace engine
