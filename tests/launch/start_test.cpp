#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "assets/resources_manager.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/ui_view.h"
#include "core/utility/putil_state.h"
#include "engine/base/codec.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/phone/phone.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "launch/init_scene_entry.h"
#include "launch/splash_video.h"
#include "launch/start_scenes.h"
#include "launch/start_up.h"
#include "support/game_test.h"
#include "update/download_record.h"

namespace ZQ {
using engine::LogLevel;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

/// What the player reads over everything else.
static std::string Told(engine::World& world) {
    engine::SceneObject* notice = world.Find("Notice");
    return notice ? notice->GetComponentBelow<engine::Text>()->GetText() : "";
}

/// The client as it starts: nothing is there but a package and an empty device.
struct Start : testing::Test {
    Start() {
        DestroyNow(game.world.Find("GameManager"));
        package = game.folder.path + "/package";  // what every game has, and the sample's own scripts
        std::filesystem::create_directories(package);
        for (const char* scripts : {"base/scripts", "content/scripts"})
            std::filesystem::copy(
                scripts, package + "/scripts",
                std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
        engine::TheFolders().package = package;
        game.world.Get<engine::Bundles>();
        game.world.Get<engine::Resources>().folder = "base/resources";
        game.world.AddSceneSource(std::make_shared<engine::SceneFolder>("base/scenes"));
        game.Logged();
    }
    /// Frames until the text was logged. Reads run beside the frames, so they take their time.
    bool RunUntil(const std::string& text, int frames = 2000) {
        for (int i = 0; i < frames; ++i) {
            game.Frames(1);
            for (auto& line : game.Logged(LogLevel::Info)) {
                all.push_back(line);
                if (line.find(text) != std::string::npos) return true;
            }
            if (i > 200) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return false;
    }
    size_t Place(const std::string& text) {
        for (size_t i = 0; i < all.size(); ++i)
            if (all[i].find(text) != std::string::npos) return i;
        ADD_FAILURE() << "not logged: " << text;
        return 0;
    }
    GameTest game;
    std::string package;
    std::vector<std::string> all;
};

TEST_F(Start, TheShortRoadLeadsFromTheSplashToTheLogin) {
    game.world.LoadScene("splash");
    ASSERT_TRUE(RunUntil("seconds from the start to the login")) << engine::Join(all, "\n");
    std::vector<std::string> steps{
        "结束等待", "设置打印日志", "START_UP: LuaResManager", "START_UP: LuaManager", "StartAfterSDKInit---",
        "切换场景"};
    for (size_t i = 1; i < steps.size(); ++i) EXPECT_LT(Place(steps[i - 1]), Place(steps[i])) << steps[i];
    EXPECT_EQ(game.world.Find("InitLogo"), nullptr);
    EXPECT_THAT(Told(game.world), HasSubstr("Without the bundle"));  // this package has none
    EXPECT_EQ(game.world.Scenes().size(), 1u);
    EXPECT_EQ(Const::GameConst::LANGUAGES["BTN_OK"], "OK");
    EXPECT_EQ(std::count(all.begin(), all.end(), "StartAfterSDKInit---"), 1);
    EXPECT_FALSE(game.Facade().SendMessageCommand("START_UP"));  // once in a run
    game.Facade().EnterScene();                                  // the launch that is there serves again
    EXPECT_EQ(game.world.Find("GameManager")->GetComponents<SceneEntry::InitSceneEntry>().size(), 1u);

    // An update in the game makes a new one, which doesn't launch the game again.
    engine::Instance* manager = game.Facade().GetManager("GameManager");
    engine::CallByName(*manager, "CloseLoading", {false});
    game.Frames(1);
    engine::CallByName(*manager, "CheckUpdateRes", {"STAB", {}});
    EXPECT_FALSE(RunUntil("StartAfterSDKInit---", 5));
    EXPECT_TRUE(game.world.FindComponent<SceneEntry::InitSceneEntry>());

    // A second scene: no second start; the scripts hear of it.
    game.Lua().DoString("zq.onSceneStart[1] = function(view) print('entered ' .. view.object.name) end");
    engine::WriteFile(game.folder.path + "/scenes/Town.scene",
                      R"({"name": "Town", "objects": [{"name": "Gate", "components": [{"type": "ZQ.Utility.Init"}]}]})",
                      false);
    game.world.AddSceneSource(std::make_shared<engine::SceneFolder>(game.folder.path + "/scenes"));
    all.clear();
    game.world.LoadScene("town");
    ASSERT_TRUE(RunUntil("entered Gate", 20));
    EXPECT_THAT(all, Not(Contains(HasSubstr("START_UP"))));
    EXPECT_EQ(Core::StartUp::instance->Owner().name, "Gate");
}

TEST_F(Start, WhatWasDownloadedComesBeforeThePackage) {
    game.world.LoadScene("Init");
    ASSERT_TRUE(RunUntil("seconds from the start to the login")) << engine::Join(all, "\n");
    auto& records = Mgr::DownloadRecords::Instance();
    records.otherResourcesSaveInfo.localInfo.Set("ui/icons.bundle", {"x", 1});
    records.commonResourcesSaveInfo.localInfo.Set("ui/late.bundle", {"x", 1});
    auto path = [&](const char* name) { return AppFacade::resManager()->GetBundlePath(name); };
    EXPECT_EQ(path("ui/icons.bundle"), game.folder.path + "/STAB/bundles/ui/icons.bundle");
    EXPECT_EQ(path("ui/late.bundle"), game.folder.path + "/Common/bundles/ui/late.bundle");
    EXPECT_EQ(path("ui/stray.bundle"), package + "/bundles/ui/stray.bundle");
    records.otherResourcesSaveInfo.localInfo.Clear(), records.commonResourcesSaveInfo.localInfo.Clear();
}

TEST_F(Start, TheManagersAreMadeInTheirOrder) {
    // Created calls run inside the start: all is there when the first frame with the scene is over.
    game.world.LoadScene("Init");
    game.Frames(1);
    std::vector<std::string> order;
    for (auto& line : game.Logged(LogLevel::Info))
        if (line.starts_with("START_UP: "))
            order.push_back(line.substr(line.rfind(' ') == 9 ? 10 : 13, std::string::npos));
    ASSERT_EQ(order.size(), 20u);
    std::vector<const char*> names{"LuaResManager",   "AsyncRequestManager", "ResourcesManager", "LuaManager",
                                   "GameManager",     "UIManager",           "InputManager",     "NetworkManager",
                                   "EntityManager",   "SpawnPool",           "SocketManager",    "CutsceneManager",
                                   "AreaManager",     "PerformanceManager",  "AudioManager",     "FootstepsManager",
                                   "DropItemManager", "BatchManager",        "AndroidReceiver",  "RenderManager"};
    for (size_t i = 0; i < names.size(); ++i) EXPECT_THAT(order[i], StartsWith(names[i]));
    EXPECT_TRUE(game.world.Find("GameManager")->IsPersistent());
}

TEST_F(Start, ABrokenScriptEndsTheLaunchWithItsReason) {
    engine::WriteFile(Const::LuaConst::scriptFolder() + "main.lua", "function main() nothing.here = 1 end", false);
    game.world.LoadScene("Init");
    EXPECT_TRUE(RunUntil("the scripts did not start"));
    EXPECT_THAT(all, Contains(HasSubstr("attempt to index global 'nothing'")));
    EXPECT_FALSE(Mgr::LuaResManager::initialized);
    EXPECT_THAT(Told(game.world), AllOf(HasSubstr("main.lua:1"), HasSubstr("mends damaged files")));
}

TEST_F(Start, TheDevicesLimitsHaveDefaults) {
    const char* main =
        "function main() ZQ.AppFacade.instance:SendMessageCommand('SET_LOADING_PROGTESS', { totalProgress = -1 }) end";
    engine::WriteFile(Const::LuaConst::scriptFolder() + "main.lua", main, false);
    for (auto limits : {"return 5", "return { { memory = 'much' } }", "half a"}) {
        engine::WriteFile(Const::LuaConst::scriptFolder() + "cfg/cfg_call_iphone.lua", limits, false);
        game.world.LoadScene("Init");
        EXPECT_TRUE(RunUntil("切换场景")) << limits;
        DestroyNow(game.world.Find("GameManager"));
        Core::Facade::SetInstance(nullptr);
    }
}

TEST(DeviceNames, GiveTheirNumbers) {
    using Numbers = std::vector<std::string>;
    for (auto& [name, numbers] : std::vector<std::pair<std::string, Numbers>>{{"iPhone10,3", {"10", "3"}},
                                                                              {"iPad8,1", {"8", "1"}},
                                                                              {"iPhone12，5", {"12", "5"}},
                                                                              {"Galaxy S9", {" S9"}},
                                                                              {"Mi", {""}},
                                                                              {"iPad", {""}}})
        EXPECT_EQ(SceneEntry::InitSceneEntry::DealIphoneStr(name), numbers) << name;
    EXPECT_EQ(SceneEntry::InitSceneEntry::DealIphoneStr(""), std::nullopt);
}

TEST(StartScenesTest, DamagedOnesHaveStandIns) {
    GameTest game;
    const std::string folder = game.folder.path + "/scenes/";
    const std::string splash = R"({"objects": [{"components": [{"type": "SplashVideo"}]}]})";
    const std::string init =
        R"({"objects": [{"name": "Start", "children": [{"components": [{"type": "ZQ.Utility.Init"}]}]}]})";
    game.world.AddSceneSource(std::make_shared<StartScenes>(folder));
    struct Case {
        const char* scene;
        std::optional<std::string> text;
        std::string told;
    };
    for (auto& [scene, text, told] :
         {Case{"splash", splash, ""}, Case{"Init", init, ""}, Case{"splash", "", "splash.scene"},
          Case{"splash", "[5]", "SplashVideo"}, Case{"Init", "{\n\"objects\": [", "Init.scene:2"},
          Case{"Init", splash, "ZQ.Utility.Init"}, Case{"Init", std::nullopt, "Init.scene is missing"}}) {
        engine::Delete(folder);
        if (text) engine::WriteFile(folder + scene + ".scene", *text, false);
        game.world.LoadScene(engine::ToLower(scene));
        game.Frames(1);
        ASSERT_EQ(game.world.Scenes().size(), 1u);
        EXPECT_EQ(game.world.Scenes()[0]->name, scene);
        EXPECT_TRUE(game.world.FindComponent(
            *engine::FindType(scene == std::string("Init") ? "ZQ.Utility.Init" : "SplashVideo")))
            << told;
        EXPECT_TRUE(told.empty() ? Told(game.world).empty() : Told(game.world).find(told) != std::string::npos)
            << Told(game.world);
        DestroyNow(game.world.Find("Notice"));
    }
    game.world.LoadScene("town");  // any other scene that is missing stays an error in the log
    game.Frames(1);
    EXPECT_EQ(Told(game.world), "");
}

TEST_F(Start, AnUnfitDeviceIsTurnedAway) {
    game.world.Get<engine::Phone>().Answer("getSystemVersion", "5.1");
    game.world.LoadScene("Init");
    EXPECT_TRUE(RunUntil("设备硬件校验不通过"));
    bool told = false;
    game.world.EachRoot([&](engine::SceneObject& root) {
        for (auto* text : root.GetComponentsBelow<engine::Text>())
            told |= text->GetText().find("on a stronger one") != std::string::npos;
        return told;
    });
    EXPECT_TRUE(told);
    EXPECT_FALSE(RunUntil("切换场景", 10));
}

TEST(InitTest, TheLogoFitsTheScreensShape) {
    GameTest game;
    auto* scaler = game.world.NewObject("InitLogo", nullptr, true)->AddComponent<engine::CanvasScaler>();
    for (auto [width, height, match] : {std::tuple{2340, 1080, 1}, {1334, 1000, 0}, {1600, 1000, 1}, {750, 1334, 0}}) {
        game.world.Get<engine::Graphics>().SetSize(width, height);
        auto* start = game.world.NewObject("Start");
        start->AddComponent<Utility::Init>();
        EXPECT_EQ(scaler->matchWidthOrHeight, match) << width;
        DestroyNow(start);
    }
}

TEST_F(Start, ErrorsAreReportedOnceTheChannelIsKnown) {
    using Utility::ClientSettings;
    ClientSettings::Set(ClientSettings::Read(
        engine::Json::Parse(R"({"errorReport": {"address": "http://one", "second": "http://two"}})", "settings"),
        "settings"));
    Utility::PUtilState::channelId = -1;
    const char* silent = R"({"later": {"initSDK": {"method": ""}}})";  // its SDK never gets ready
    game.world.Get<engine::Phone>().Load(engine::Json::Parse(silent, "phone"), "phone");
    game.world.LoadScene("Init");
    game.Frames(3);
    EXPECT_FALSE(Utility::GameLog::sendErrorReport());
    Utility::PUtilState::channelId = 5;
    auto* entry = game.world.FindComponent<SceneEntry::InitSceneEntry>();
    entry->StartAfterSDKInit();
    EXPECT_TRUE(Utility::GameLog::sendErrorReport());
    EXPECT_EQ(GlobalGenerator::ErrorReportAddress() + GlobalGenerator::ERROR_REPORT_URL(), "http://onehttp://two");
    EXPECT_THAT(game.Logged(LogLevel::Info), Each(Not(HasSubstr("http://"))));  // they may be secret
    ClientSettings::Set({});
    Utility::PUtilState::channelId = -1;
    Utility::GameLog::SetSendErrorReport(false);
}

TEST_F(Start, TheGamesOwnTextsLieOverThoseOfAllGames) {
    game.world.Get<engine::Resources>().folder = package + "/resources";
    const std::string texts = package + "/resources/Data/updaterLanguage";
    engine::WriteFile(texts + ".base.json", R"({"BTN_OK": "OK", "BTN_CANCEL": "Cancel"})");
    engine::WriteFile(texts + ".json", "{\"BTN_OK\": \"Fine\",  // the game's word\n}");
    EXPECT_THAT(SceneEntry::InitSceneEntry().GetUpdaterLanguages(),
                ElementsAre(testing::Pair("BTN_CANCEL", "Cancel"), testing::Pair("BTN_OK", "Fine")));
}

TEST_F(Start, TheSplashWaitsForThePhone) {
    auto package = game.folder.path + "/package";
    engine::TheFolders().package = package;
    engine::WriteFile(package + "/myConfigInfo.json",
                      R"({"waitAndroid": true, "jumpSplash": true, "debugToolState": 1})", false);
    game.world.NewObject("Splash")->AddComponent<SplashVideo>();
    ASSERT_TRUE(RunUntil("是否等待True"));
    EXPECT_FALSE(RunUntil("结束等待", 50));
    game.world.Get<engine::Phone>().Receive("AndroidNotifyEndWait");
    EXPECT_TRUE(RunUntil("跳过闪屏直接进入init", 3));
}

TEST_F(Start, ThePictureStaysForASecond) {
    engine::TheFolders().package = game.folder.path + "/package";
    auto copy = [&](const char* from, const std::string& to) {
        engine::WriteFile(game.folder.path + to, *engine::ReadFile(from), false);
    };
    copy("content/pictures/splash.png", "/package/sp_an.jpg");
    copy("base/package/myConfigInfo.json", "/package/myConfigInfo.json");
    for (float width : {1334.0f, 128.0f}) {  // the built-in one, then the downloaded one
        if (width < 1000) copy("content/icons/skills/fire.png", "/STAB/bundles/gameSplash_remote.jpg");
        game.world.LoadScene("splash");
        ASSERT_TRUE(RunUntil("结束等待"));
        auto* image = game.world.Find("Canvas/ImageSplash");
        ASSERT_TRUE(image);
        engine::Ref<engine::Sprite> picture = image->GetComponent<engine::Image>()->GetSprite();
        EXPECT_EQ(picture->area.width, width);
        int shown = 0, after = 0;
        for (; game.world.Find("Canvas/ImageSplash") && shown < 100; ++shown) game.Frames(1);
        EXPECT_FALSE(picture) << "it would fill memory for the whole run";
        for (; game.world.FindScene("splash") && after < 100; ++after) game.Frames(1);
        EXPECT_EQ(shown, 20);  // of 0.05 s
        EXPECT_NEAR(after, 40, 1);
    }
}

TEST_F(Start, ADamagedSplashStopsNobody) {
    auto package = game.folder.path + "/package";
    engine::TheFolders().package = package;
    engine::WriteFile(package + "/myConfigInfo.json", "{half", false);
    engine::WriteFile(game.folder.path + "/STAB/bundles/gameSplash_remote.jpg", "no picture", false);
    auto* splash = game.world.NewObject("Splash")->AddComponent<SplashVideo>();
    EXPECT_TRUE(RunUntil("gameSplash_remote.jpg"));
    EXPECT_FALSE(splash->myConfigInfo);
    EXPECT_TRUE(RunUntil("no scene \"init\"") || game.world.FindScene("Init"));
}
}  // namespace ZQ
