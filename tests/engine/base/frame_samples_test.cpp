/*
 * Records nested scopes on two threads, writes them as a trace file and reads it back through
 * Json. Scopes count only between Begin and End, and each Begin starts from nothing. A scope is a
 * sample once it is destroyed, so the braces around the scopes have to close before End is called.
 */
#include "engine/base/frame_samples.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "support/temporary_folder.h"

using engine::FrameSamples;

TEST(FrameSamplesTest, KeepsWhatEveryThreadDid) {
    TemporaryFolder folder;
    const std::string file = folder.path + "/samples.json";
    { FrameSamples::Scope unheard("before"); }
    FrameSamples::Begin();
    // The detail is too long to be kept whole, and its end has characters of several bytes that
    // must survive the cut.
    const std::string longPath = std::string(300, 'x') + "/末尾.png";
    {
        FrameSamples::Scope outer("Frame", "7");
        FrameSamples::Scope inner("Load \"it\"", longPath);
        // The thread is over before End runs, so its samples have to outlive it.
        std::thread([] { FrameSamples::Scope other("Decode"); }).join();
    }
    ASSERT_TRUE(FrameSamples::End(file));
    { FrameSamples::Scope unheard("after"); }

    engine::Json trace = engine::Json::Parse(engine::ReadFile(file).value_or(""), file);
    std::vector<engine::Json> samples;
    // An X marks a complete event with a start and a duration; other kinds of event aren't
    // samples.
    for (const engine::Json& event : trace["traceEvents"])
        if (event["ph"].Text() == "X") samples.push_back(event);
    ASSERT_EQ(samples.size(), 3u);
    // The file's order between threads isn't relied on, so the samples are put in order of their
    // start: outer, inner, then the thread's.
    std::sort(samples.begin(), samples.end(), [](auto& a, auto& b) { return a["ts"].Number() < b["ts"].Number(); });
    const engine::Json &outer = samples[0], &inner = samples[1], &other = samples[2];
    EXPECT_EQ(inner["name"].Text(), "Load \"it\"");
    EXPECT_TRUE(inner["args"]["detail"].Text().ends_with("x/末尾.png")) << "the end of a long detail is kept";
    EXPECT_EQ(outer["args"]["detail"].Text(), "7");
    EXPECT_LE(outer["ts"].Number(), inner["ts"].Number());
    EXPECT_GE(outer["dur"].Number(), inner["dur"].Number());
    EXPECT_EQ(other["name"].Text(), "Decode");
    EXPECT_NE(other["tid"].Int(), outer["tid"].Int());

    FrameSamples::Begin();
    ASSERT_TRUE(FrameSamples::End(file));
    trace = engine::Json::Parse(engine::ReadFile(file).value_or(""), file);
    EXPECT_EQ(trace["traceEvents"].size(), 0u) << "a new recording begins empty";
    EXPECT_FALSE(FrameSamples::End(folder.path)) << "a folder can't be written";
}
