/*
 * Runs the game manager against a local HTTP server and checks what it fetches or sends while the
 * game is running. A test sets addresses and answers first, then makes the manager, starts one
 * action and calls Arrive, which turns frames until the requests are done. The results are read
 * from files, from the server's log or from the calls made to the phone.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/http/http.h"
#include "engine/phone/phone.h"
#include "platform/game_manager.h"
#include "support/game_test.h"
#include "support/http_server.h"

namespace ZQ::Mgr {
using Utility::PUtilState;

/// What a running client fetches for itself: single scripts, and a newer package.
struct RepairTest : testing::Test {
    RepairTest() { engine::ThePreferences().DeleteAll(); }
    // A routine may open its next request only in a frame after the last one ended. So the loop
    // ends only when nothing was open before the two frames and nothing is open after them.
    void Arrive() {
        for (bool open = true; open;) {
            open = engine::Http::Open() > 0;
            engine::Http::Collect();
            game.Frames(2);
            open |= engine::Http::Open() > 0;
        }
    }
    GameManager& Manager() { return dynamic_cast<GameManager&>(*game.Add("ZQ.Mgr.GameManager")); }
    GameTest game;
    HttpServer server;
};

TEST_F(RepairTest, FetchesSingleScripts) {
    game.StartScripts();
    auto& manager = Manager();
    PUtilState::targetLuaInfoPath = server.Address() + "/";
    server.Script("/lua64patch/ui/bag.lua", {.body = "return 7"});
    // Hands the manager a fresh Lua table with the JSON text in its updateInfo field, then waits
    // for the downloads it causes.
    auto ask = [&](const std::string& info) {
        engine::LuaTable table = game.Lua().DoString("return {}")[0].Table();
        table.Set("updateInfo", info);
        manager.SpareFuncC(table);
        Arrive();
    };
    ask(R"({"vid": 7, "resList": ["ui/bag.lua"]})");
    EXPECT_EQ(engine::ReadFile(Const::LuaConst::scriptFolder() + "/ui/bag.lua"), "return 7");
    ask(R"({"vid": -1, "resList": ["ui/bag.lua"]})");  // older than what there is
    EXPECT_EQ(server.Log().size(), 1u);
    ask(R"({"vid": 8, "resList": ["../../out.lua", "ui/bag.lua"]})");  // a bad path stops no other
    EXPECT_EQ(server.Log().size(), 2u);
    EXPECT_FALSE(engine::FileExists(Const::LuaConst::scriptFolder() + "/../../out.lua"));
}

TEST_F(RepairTest, ErrorReportsThatAreSwitchedOnArrive) {
    using Utility::ClientSettings;
    // The raw strings join around the server's address, so the error reports go to its path
    // /errors.
    const std::string settings = R"({"errorReport": {"address": ")" + server.Address() + R"(/errors"}})";
    ClientSettings::Set(ClientSettings::Read(engine::Json::Parse(settings, "settings"), "settings"));
    auto& manager = Manager();
    manager.RegisterPlayerInfo("Anna");
    // The server's log keeps growing over the test, so each call needs a text of its own. True
    // means that a request carried this text and the player's name in the same body.
    const auto reported = [&](const std::string& text) {
        engine::Error("{}", text);
        Arrive();
        for (auto& seen : server.Log())
            if (seen.body.find(text) != std::string::npos) return seen.body.find("Anna") != std::string::npos;
        return false;
    };
    manager.SpareFuncB("openlog", 1);
    EXPECT_TRUE(reported("first"));
    manager.SpareFuncB("openlog", 0);
    EXPECT_FALSE(reported("second"));
    game.Facade().SendMessageCommand("OUTPUT_LOG_FILE", true);
    EXPECT_TRUE(reported("third"));
    // The log and the client settings are static and would carry over into the tests that run
    // after this one.
    Utility::GameLog::InitLog(true, false, "");
    Utility::GameLog::playerInfo = "Unknown player";
    ClientSettings::Set({});
}

TEST_F(RepairTest, APackageIsFetchedFromWhereItStopped) {
    const std::string package(100000, 'p');
    // Answers like a server that can resume: the whole package without a range or from byte 0,
    // otherwise bytes 60000 to 99999, which are the last 40000. Any other range fails the test.
    server.Handle("/town.apk", [&](const HttpSeen& seen) {
        const std::string range = seen.Header("Range");
        if (range.empty() || range == "bytes=0-") return HttpAnswer{.body = package};
        EXPECT_EQ(range, "bytes=60000-");
        return HttpAnswer{
            .status = 206, .body = package.substr(60000), .headers = {{"Content-Range", "bytes 60000-99999/100000"}}};
    });
    auto& manager = Manager();
    PUtilState::apkDownloadUrl = server.Address() + "/town.apk";
    PUtilState::apkVersion = "2.0.0";
    manager.StartRoutine(manager.DownloadAndInstallApk());
    Arrive();
    // The path of the downloaded file is known only from the argument the manager passes to the
    // phone.
    auto installed = [&]() -> std::string {
        for (auto& call : game.world.Get<engine::Phone>().Calls())
            if (call.method == "InstallApk") return call.arguments[0].Text();
        return {};
    };
    const std::string file = installed();
    // Compared inside ASSERT_TRUE so that a failure doesn't print 100000 characters.
    ASSERT_TRUE(engine::ReadFile(file) == package);
    // Cutting the file to 60000 bytes imitates a broken download. The second run must ask for the
    // rest and append it, which gives 100000 bytes again.
    engine::WriteFile(file, package.substr(0, 60000));
    manager.StartRoutine(manager.DownloadAndInstallApk());
    Arrive();
    EXPECT_TRUE(engine::ReadFile(file) == package);
    PUtilState::apkVersion = "";
}
}  // namespace ZQ::Mgr
