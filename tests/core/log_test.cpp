#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/game_log.h"
#include "core/profiler.h"
#include "engine/http/http.h"
#include "support/game_test.h"
#include "support/http_server.h"

namespace ZQ::Utility {
using engine::LogLevel;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(GameLogTest, OneSwitchSilencesIt) {
    GameTest game;
    GameLog::SetEnabled(true);
    EXPECT_THAT(game.Logged(), IsEmpty()) << "nothing has changed";
    GameLog::SetEnabled(false);
    GameLog::LogError("a");
    GameLog::LogException(std::runtime_error("b"));
    GameLog::SetEnabled(true);
    GameLog::LogWarning("tag", "c {}");
    EXPECT_THAT(game.Logged(), ElementsAre("GameLog.enabled===False", "GameLog.enabled===True", "tag: c {}"));
}

TEST(GameLogTest, ErrorsAreReportedOnceAndAHundredTimes) {
    HttpServer server;
    server.Script("/report", {.body = "ok"});
    GameTest game;
    GameLog::Log("before");
    auto sent = [&] {
        for (int i = 0; i < 500 && engine::Http::Open(); ++i)
            game.Frames(1), std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return server.Count("/report");
    };
    GameLog::InitLog(true, true, server.Address() + "/report");  // its own error line finds no address yet
    GameLog::SetSendErrorReport(true);                           // the hook is there once
    engine::Warn("a warning"), engine::Log("a line");
    EXPECT_EQ(sent(), 0);
    engine::LogWrite(LogLevel::Exception, "本地 & more", "at main.lua:3");
    engine::Error("本地 & more");
    EXPECT_EQ(sent(), 1);
    std::string body = server.Log().back().body;
    EXPECT_THAT(body, testing::StartsWith("error_info="));
    EXPECT_THAT(body, HasSubstr("%26"));
    EXPECT_EQ(server.Log().back().Header("Content-Type"), "application/x-www-form-urlencoded;charset=utf-8");
    for (int i = 0; i < 8; ++i) engine::Error("error {}", i);
    engine::Error("本地 & more");  // forgotten by now
    EXPECT_EQ(sent(), 10);
    for (int i = 8; i < 200; ++i) engine::Error("error {}", i);
    EXPECT_EQ(sent(), 100);
    GameLog::SetSendErrorReport(false);
}
}  // namespace ZQ::Utility

namespace Framework {
TEST(Profiler, SamplesNestGrowAndForgiveMistakes) {
    FunctionProfiler::ClearAll();
    size_t places = FunctionProfiler::SampleCount();
    std::vector<int32_t> open;
    for (int i = 0; i < 1001; ++i) open.push_back(FunctionProfiler::BeginSample("many", ""));
    EXPECT_EQ(open.back(), 1000);
    EXPECT_EQ(FunctionProfiler::SampleCount(), 1100u) << places;
    for (int32_t id : open) FunctionProfiler::EndSample(id);
    {
        ProfilerEx::Scope outer("load", "a");
        EXPECT_THROW(ProfilerEx::BeginSample(""), std::invalid_argument);  // leaves nothing open
        ProfilerEx::Scope inner("load", "b");
        FunctionProfiler::EndSample(7000);
    }
    ProfilerEx::EndSample();  // nothing is open
    auto& load = *FunctionProfiler::name2Records().Find("load");
    EXPECT_EQ(load.size(), 2u);
    EXPECT_EQ(load.Find("a")->count, 1);
    EXPECT_GE(load.Find("a")->totalTime, load.Find("b")->totalTime);
    EXPECT_EQ(FunctionProfiler::name2Records().Find("many")->Find("")->count, 1001);
}

TEST(StringPoolTest, TextsKeepTheirNumber) {
    int32_t id = StringPool::ToID("PlayerBody/Head");
    const std::string& text = StringPool::Get(id);
    for (int i = 0; i < 1000; ++i) StringPool::ToID(engine::Print("text {}", i));
    EXPECT_EQ(StringPool::ToID("PlayerBody/Head"), id);
    EXPECT_EQ(text, "PlayerBody/Head");
    EXPECT_THROW(StringPool::Get(-1), std::out_of_range);
    EXPECT_THROW(StringPool::Get(1 << 30), std::out_of_range);
}
}  // namespace Framework
