#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <thread>

#include "core/game_log.h"
#include "core/utility/prefs_util.h"
#include "diagnostics/main_thread_dead_detector.h"
#include "diagnostics/output_log_file.h"
#include "diagnostics/remote_log.h"
#include "diagnostics/socket_manager.h"
#include "engine/base/files.h"
#include "engine/http/http.h"
#include "engine/script/describe.h"
#include "support/game_test.h"
#include "support/http_server.h"

using engine::ReadFile;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::Not;

// --- the log file ---------------------------------------------------------------------------------------------------

struct OutputLogFileTest : testing::Test {
    OutputLogFileTest() { OutputLogFile::isTemp = true; }
    ~OutputLogFileTest() override { OutputLogFile::SetRecordLogFile(false); }
    static std::string Text(int type) { return ReadFile(OutputLogFile::GetName(type)).value_or("missing"); }
    static bool Temporary() { return OutputLogFile::isTemp; }
    GameTest game;
};

TEST_F(OutputLogFileTest, WritesWhatTheMainThreadLogs) {
    OutputLogFile::SetRecordLogFile(true);
    OutputLogFile::SetRecordLogFile(true);
    engine::Log("你好 {{0}}");
    engine::Warn("a warning");
    engine::LogWrite(engine::LogLevel::Error, "an error", "stack {0} }");
    engine::LogWrite(engine::LogLevel::Exception, "an exception", "left out");
    engine::Log("Sending Message Header FAILED");
    std::thread([] { engine::Log("from elsewhere"); }).join();
    std::vector<std::string> lines = engine::Split(Text(OutputLogFile::current), '\n');
    ASSERT_EQ(lines.size(), 7u);
    EXPECT_THAT(lines[0], testing::StartsWith("\xEF\xBB\xBFSystem Info： "));
    EXPECT_THAT(lines[1], MatchesRegex(R"(\[../../.... ..:..:..\] \[Log\] : Start record log file\.)"));
    EXPECT_THAT(lines[2], HasSubstr("] [Log] : 你好 "));
    EXPECT_THAT(lines[3], HasSubstr("] [Error] : an error"));
    EXPECT_EQ(lines[4], "stack {0} }");
    EXPECT_THAT(lines[5], HasSubstr("] [Exception] : an exception"));
}

TEST_F(OutputLogFileTest, TheScriptsDecideWhatBecomesOfIt) {
    const std::string temporary = OutputLogFile::GetName(OutputLogFile::current);
    OutputLogFile::SetRecordLogFile(true);
    engine::Log("the beginning");
    const std::string now = engine::Replace(temporary, "temp_", "");
    engine::WriteFile(now, "the run before");
    OutputLogFile::TempToCurrent();
    EXPECT_EQ(OutputLogFile::GetName(OutputLogFile::current), now);
    EXPECT_FALSE(engine::FileExists(temporary));
    EXPECT_EQ(Text(OutputLogFile::last), "the run before");
    engine::Log("the rest");
    EXPECT_THAT(Text(OutputLogFile::current), testing::AllOf(HasSubstr("the beginning"), HasSubstr("the rest")));
    EXPECT_TRUE(OutputLogFile::GetName(3).empty());
}

TEST_F(OutputLogFileTest, NothingStaysOfARunThatNobodyWants) {
    const std::string temporary = OutputLogFile::GetName(OutputLogFile::current);
    OutputLogFile::SetRecordLogFile(true);
    OutputLogFile::SetRecordLogFile(false);
    engine::Log("unheard");
    OutputLogFile::TempToCurrent();
    EXPECT_FALSE(engine::FileExists(temporary));
    EXPECT_EQ(Text(OutputLogFile::current), "missing");
}

TEST_F(OutputLogFileTest, TellsEachLineInOrder) {
    for (int i = 0; i < 12; ++i) {
        OutputLogFile::SetRecordLogFile(true);
        engine::Log("the door opens"), engine::Warn("the hinge squeaks"), engine::Log("the door closes");
        OutputLogFile::SetRecordLogFile(false);
    }
    std::string told;
    for (auto& line : engine::Split(Text(OutputLogFile::current), '\n'))
        if (auto at = line.find("] : "); at != line.npos) told += line.substr(at + 4) + "|";
    std::string wanted;
    for (int i = 0; i < 12; ++i)
        wanted += "Start record log file.|the door opens|the door closes|Stop record log file.|";
    EXPECT_EQ(told, wanted);
}

TEST_F(OutputLogFileTest, WhatIsToldInEachFrameFillsNoDisk) {
    OutputLogFile::SetRecordLogFile(true);
    for (int frame = 0; frame < 1250; ++frame) engine::Error("no lamp");
    engine::Error("a lamp"), engine::Error("no lamp");
    std::string told;
    for (auto& line : engine::Split(Text(OutputLogFile::current), '\n'))
        if (auto at = line.find("[Error] : "); at != line.npos) told += line.substr(at + 10) + "|";
    std::string wanted;
    for (int i = 0; i < 10; ++i) wanted += "no lamp|";
    EXPECT_EQ(told, wanted + "no lamp (100 times by now)|no lamp (1000 times by now)|a lamp|no lamp|");
}

TEST_F(OutputLogFileTest, AFullDiskEndsItAndNotTheGame) {
    OutputLogFile::SetRecordLogFile(true);
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    engine::Log(std::string(2000, 'x'));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(OutputLogFile::recordLogFile());
    engine::Log("on");
    EXPECT_THAT(Text(OutputLogFile::current), Not(HasSubstr("on\n")));
}

TEST_F(OutputLogFileTest, IsSentAsAForm) {
    game.Add("ZQ.Mgr.AsyncRequestManager");
    HttpServer server;
    server.Script("/log", {.status = 500, .body = "", .times = 1});
    server.Script("/good", {.body = "thanks"});
    OutputLogFile::SetRecordLogFile(true);
    OutputLogFile::playerGBID = "12345";
    engine::Log("the last words");
    for (const char* path : {"/log", "/good"}) {
        OutputLogFile::url = server.Address() + path;
        OutputLogFile::instance()->StartUploadFile(OutputLogFile::current);
        while (engine::Http::Open() > 0) engine::Http::Collect();
        game.Frames(3);
    }
    OutputLogFile::url.clear();
    const auto log = server.Log();
    ASSERT_EQ(log.size(), 2u);
    EXPECT_THAT(log[1].body, HasSubstr("the last words"));
    EXPECT_THAT(log[1].body, testing::ContainsRegex("name=\"file\"; filename=\"Log_12345_[0-9_]+\\.log\""));
    EXPECT_THAT(Text(OutputLogFile::current), HasSubstr("Log flie upload failed: HTTP"));
    EXPECT_THAT(Text(OutputLogFile::current), HasSubstr("Log file upload complete: Log_12345_"));
}

// --- the remote log -------------------------------------------------------------------------------------------------

TEST(RemoteLogTest, SendsALineOfEachKind) {
    GameTest game;
    const int developer = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in place{};
    place.sin_family = AF_INET, place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof place;
    ASSERT_EQ(bind(developer, reinterpret_cast<sockaddr*>(&place), size), 0);
    ASSERT_EQ(getsockname(developer, reinterpret_cast<sockaddr*>(&place), &size), 0);
    game.world.NewObject("Trial")->AddComponent<::RemoteLogTest>();
    RemoteLog::instance()->Start("127.0.0.1", ntohs(place.sin_port));
    for (int i = 0; i < 6; ++i) game.world.Frame(1.1);
    RemoteLog::instance()->Stop();
    engine::Log("not for them");
    std::string heard;
    char piece[2000];
    for (ssize_t got; (got = recv(developer, piece, sizeof piece, MSG_DONTWAIT)) > 0;) heard.append(piece, size_t(got));
    close(developer);
    EXPECT_EQ(heard,
              "[Error] A Error Log 0\n[Warning] A Warning Log 2\n[Log] A Log 3\n[Exception] Test Log\n[Error] A Error "
              "Log 5\n");
}

// --- the watchdog ---------------------------------------------------------------------------------------------------

TEST(MainThreadDeadDetectorTest, NamesWhatHangs) {
    GameTest game;
    MainThreadDeadDetector::period = std::chrono::hours(1);  // the test looks itself
    MainThreadDeadDetector::OnMethod("quick");
    auto* watchdog = game.world.FindComponent<MainThreadDeadDetector>();
    for (int i = 0; i < 3; ++i) {
        game.Frames(1);
        watchdog->Look();
    }
    EXPECT_FALSE(engine::FileExists(MainThreadDeadDetector::LogFile()));
    MainThreadDeadDetector::OnMethod("bag.sort");
    watchdog->Look();
    watchdog->Look();
    EXPECT_EQ(ReadFile(MainThreadDeadDetector::LogFile()).value_or(""), "bag.sort\nbag.sort\n");
    EXPECT_THAT(game.Logged(engine::LogLevel::Error), testing::Contains("bag.sort"));
    game.Frames(1);
    watchdog->Look();
    EXPECT_THAT(game.Logged(engine::LogLevel::Error), testing::IsEmpty());
    game.world.Shutdown();
    MainThreadDeadDetector::period = std::chrono::seconds(3);
}

// --- the console ----------------------------------------------------------------------------------------------------

namespace {
struct Terminal {
    explicit Terminal(int port) {
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_port = htons(uint16_t(port));
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        const timeval limit{5, 0};
        setsockopt(file, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
        if (connect(file, reinterpret_cast<sockaddr*>(&place), sizeof place) != 0) ADD_FAILURE() << "no connection";
    }
    ~Terminal() { close(file); }
    void Send(std::string_view text) const { EXPECT_EQ(send(file, text.data(), text.size(), 0), ssize_t(text.size())); }
    /// As many bytes, or fewer when the game closes it.
    std::string Read(size_t size) const {
        std::string all;
        char byte;
        while (all.size() < size && recv(file, &byte, 1, 0) == 1) all += byte;
        return all;
    }
    const int file = socket(AF_INET, SOCK_STREAM, 0);
};

constexpr std::string_view greeting = "Glimora debug socket\r\n>";
}  // namespace

class ConsoleListener : public ZQ::Core::UIPage {
public:
    std::vector<std::string> heard;
    std::vector<std::string> messages() override { return {"SOCKET_CONNECT", "SOCKET_DATA"}; }
    void OnMessage(ZQ::Core::IMessage& message) override {
        heard.push_back(message.body().IsText() ? message.body().Text() : message.name());
    }
};
DESCRIBE(ConsoleListener) {
    type.Base<ZQ::Core::UIPage>();
}

struct SocketManagerTest : testing::Test {
    ZQ::Mgr::SocketManager& Console(int on = 1) {
        ZQ::Utility::PrefsUtil::SetInt("debugSocket", on);
        listener = game.world.NewObject("Listener")->AddComponent<ConsoleListener>();
        return dynamic_cast<ZQ::Mgr::SocketManager&>(*game.Add("ZQ.Mgr.SocketManager"));
    }
    ~SocketManagerTest() override { ZQ::Utility::PrefsUtil::SetInt("debugSocket", 0); }
    /// Frames until so much was heard, and a few more.
    std::vector<std::string> Heard(size_t count) {
        for (int i = 0; i < 500 && listener->heard.size() < count; ++i) {
            game.Frames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
        game.Frames(3);
        return std::exchange(listener->heard, {});
    }
    GameTest game;
    ConsoleListener* listener = nullptr;
};

TEST_F(SocketManagerTest, StaysOffUnlessItIsWanted) {
    auto& console = Console(0);
    EXPECT_EQ(console.Port(), 0);
    console.SendString("nobody");
}

TEST_F(SocketManagerTest, GreetsWhileTheGameHangsAndPassesOnWhatIsTyped) {
    auto& console = Console();
    ASSERT_GE(console.Port(), 8890);
    Terminal terminal(console.Port());
    EXPECT_EQ(terminal.Read(greeting.size()), greeting);  // no frame has passed
    terminal.Send("help\r\n");
    EXPECT_THAT(Heard(2), ElementsAre("SOCKET_CONNECT", "help\r\n"));
    // A character that comes in two pieces.
    terminal.Send("\xE4\xBD");
    EXPECT_THAT(Heard(0), IsEmpty());
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    terminal.Send("\xA0!");
    EXPECT_THAT(Heard(1), ElementsAre("你!"));
    console.SendString("好");
    EXPECT_EQ(terminal.Read(3), "好");
}

TEST_F(SocketManagerTest, TheNewestTerminalWins) {
    auto& console = Console();
    Terminal first(console.Port());
    EXPECT_EQ(first.Read(greeting.size()), greeting);
    Terminal second(console.Port());
    EXPECT_EQ(second.Read(greeting.size()), greeting);
    EXPECT_EQ(first.Read(1), "");  // closed
    EXPECT_THAT(Heard(1), ElementsAre("SOCKET_CONNECT"));
}

TEST_F(SocketManagerTest, ATerminalThatTakesNothingIsClosed) {
    auto& console = Console();
    Terminal terminal(console.Port());
    Heard(1);
    EXPECT_THROW(console.SendString(std::string(50 << 20, 'x')), engine::ScriptError);
}

TEST_F(SocketManagerTest, TakesTheNextPortThatIsFree) {
    auto& console = Console();
    auto* more = dynamic_cast<ZQ::Mgr::SocketManager*>(
        game.world.NewObject("Second")->AddComponent(*engine::FindType("ZQ.Mgr.SocketManager")));
    EXPECT_GT(more->Port(), console.Port());
}
