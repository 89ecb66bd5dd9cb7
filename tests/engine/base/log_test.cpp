/*
 * Captures the error output and compares it with what listeners and a log file receive. The
 * terminal gets the shortened view, while listeners hear each line. LogToFile redirects the error
 * output until it is called with an empty path.
 */
#include "engine/base/log.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/base/log_terminal.h"
#include "support/temporary_folder.h"

namespace engine {
TEST(Log, WhatFailsInEachFrameIsPrintedOnceThenCounted) {
    int heard = 0;
    const int listener = AddLogListener([&](const LogLine&) { ++heard; });
    testing::internal::CaptureStderr();
    // The 1st, 10th and 100th time are printed; 250 stays below the next step. Plain Log lines are
    // repeated as they are.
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

TEST(Log, AFileTakesWhatTheTerminalNeedNotSee) {
    TemporaryFolder folder;
    const std::string file = folder.path + "/log";
    WriteFile(file, "before\n");
    testing::internal::CaptureStderr();
    // The file is appended to, so its earlier line stays.
    EXPECT_TRUE(LogToFile(file));
    Log("looking for lamps");
    Warn("the wick is wet");
    TellTerminal(LogLevel::Info, "lit");
    // This goes straight to the descriptor, past the log's own functions, and still has to land in
    // the file.
    EXPECT_EQ(write(STDERR_FILENO, "ALSA lib\n", 9), 9);  // another library's words
    EXPECT_TRUE(LogToFile({}));
    Log("out");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "warning: the wick is wet\nlit\nout\n");
    EXPECT_EQ(ReadFile(file), "before\nlooking for lamps\nwarning: the wick is wet\nlit\nALSA lib\n");
}
}  // namespace engine
