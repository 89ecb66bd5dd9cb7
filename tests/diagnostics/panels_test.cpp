#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "core/lua_manager.h"
#include "core/profiler.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/debugger_win.h"
#include "diagnostics/frame_report.h"
#include "diagnostics/small_trials.h"
#include "engine/base/frame_samples.h"
#include "engine/gui/text_gui.h"
#include "engine/phone/phone.h"
#include "engine/script/describe.h"
#include "platform/small_managers.h"
#include "support/game_test.h"

using testing::HasSubstr;
using testing::Not;

/// A panel of the debug window, drawn as text.
struct PanelTest : testing::Test {
    const std::string& Draw(std::string_view name) {
        if (!panel) panel = MakeDebugPanel(name);
        return gui.Draw([&] { panel->OnPanelGUI(gui); });
    }
    GameTest game;
    engine::TextGui gui;
    std::unique_ptr<DebugPanel> panel;
};

// --- function times and counters ------------------------------------------------------------------------------------

struct FunctionPanelTest : PanelTest {
    FunctionPanelTest() {
        using Framework::FunctionProfiler;
        FunctionProfiler::ClearAll();
        for (const char* info : {"Hero", "Hero", "wolf", ""}) FunctionProfiler::Scope sample("Create", info);
        { FunctionProfiler::Scope sample("Load", "a.png"); }
    }
    ~FunctionPanelTest() override { Framework::FunctionProfiler::ClearAll(); }
    const std::string& Draw() { return PanelTest::Draw("DebugFunctionProfilerPanel"); }
    std::string Saved() {
        for (const std::string& file : engine::ListFiles(DebugPanel::debugDir()))
            return engine::ReadFile(DebugPanel::debugDir() + file).value_or("");
        return "nothing";
    }
};

TEST_F(FunctionPanelTest, ShowsTheSelectedNameWithItsTotal) {
    EXPECT_THAT(Draw(), HasSubstr("Hero | 2 |")) << "the first name is selected by itself";
    EXPECT_THAT(gui.text, HasSubstr("Total | 4 |")) << "those without a detail count here";
    EXPECT_THAT(gui.text, Not(HasSubstr("a.png")));
    gui.Write("search", "hERO");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("Total | 2 |"));
    EXPECT_THAT(gui.text, Not(HasSubstr("wolf")));
    gui.Write("search", "");
    gui.Press("Load");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("a.png | 1 |"));
    gui.Press("Clear");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("a.png | 1 |")) << "the rows stay until there are new samples";
    EXPECT_EQ(gui.missed, "");
}
TEST_F(FunctionPanelTest, SavesTables) {
    gui.Write("search", "wolf");
    Draw();
    gui.Press("Save All");
    Draw();
    EXPECT_THAT(Saved(), HasSubstr("***\n## Create\n| Name | Count | TotalTime ms | AvarageTime ms | MaxTime ms |\n"));
    EXPECT_THAT(Saved(), HasSubstr("| Hero | 2 |")) << "the search doesn't count";
    EXPECT_THAT(Saved(), HasSubstr("## Load"));
}

TEST_F(PanelTest, CountersAreSortedByCount) {
    auto& counts = Framework::Counter::counts;
    counts.clear();
    EXPECT_THAT(Draw("DebugCounterPanel"), HasSubstr("Name | Count"));
    counts["Casts"] = {{"fire", 2}, {"ice", 30}};
    counts["Deaths"] = {{"wolf", 4}};
    std::string text = Draw("");
    EXPECT_LT(text.find("ice | 30"), text.find("fire | 2"));
    gui.Press("Deaths");
    Draw("");
    EXPECT_THAT(Draw(""), HasSubstr("wolf | 4"));
    counts.clear();
}

// --- what grows -----------------------------------------------------------------------------------------------------

TEST_F(PanelTest, FindsWhatGrows) {
    Draw("DebugCollectionPanel");
    gui.Press("Refresh Collections");
    Draw("");
    for (int i = 0; i < 3000; ++i) game.world.NewObject("kept");
    std::string text = Draw("");
    EXPECT_THAT(text, HasSubstr("(Current)\nScene.roots_ | 0 | 3000 | 3000\n")) << "what grew most comes first";
}

// --- the scene tree -------------------------------------------------------------------------------------------------

TEST_F(PanelTest, TheTreeOpensAndSwitchesObjects) {
    engine::SceneObject* town = game.world.NewObject("Town");
    engine::SceneObject* lamp = game.world.NewObject("Lamp", town);
    EXPECT_THAT(Draw("DebugHierarchyPanel"), HasSubstr("Town"));
    EXPECT_THAT(gui.text, Not(HasSubstr("Lamp")));
    EXPECT_THAT(gui.text, HasSubstr("GameManager")) << "persistent objects are there, too";
    gui.Press("+");
    Draw("");
    EXPECT_THAT(Draw(""), HasSubstr("Lamp"));
    gui.Press("√", "Town");
    Draw("");
    EXPECT_FALSE(town->ActiveSelf());
    EXPECT_TRUE(lamp->ActiveSelf());
    EXPECT_FALSE(lamp->Active());
    EXPECT_EQ(gui.missed, "");
    DestroyNow(town);
    EXPECT_THAT(Draw(""), Not(HasSubstr("Lamp")));
}

TEST_F(PanelTest, EveryFactPanelDraws) {
    for (auto [name, row] : {std::pair("DebugEnvironmentInfomationPanel", "Is Playing: | True"),
                             std::pair("DebugGraphicsInfomationPanel", "Shader Level: | Shader Model "),
                             std::pair("DebugQualityInfomationPanel", "Shadow Distance: | "),
                             std::pair("DebugGyroscopeInputInfomationPanel", "Enabled: | False"),
                             std::pair("DebugCompassInputInfomationPanel", "True Heading: | 0"),
                             std::pair("DebugLocationInputInfomationPanel", "Status: | Stopped"),
                             std::pair("DebugPathInfomationPanel", "Persistent Data Path: | ")}) {
        panel = nullptr;
        EXPECT_THAT(Draw(name), HasSubstr(row));
    }
}

TEST_F(PanelTest, FactsFollowThePhone) {
    auto is = [&](const char* name, const char* row) {
        panel = nullptr;
        game.Frames(1);
        EXPECT_THAT(Draw(name), HasSubstr(row));
    };
    is("DebugAccelerationInputInfomationPanel", "Event Count: | 0");
    auto& phone = game.world.Get<engine::Phone>();
    phone.Load(
        engine::Json::Parse(R"({"sensors": {"acceleration": [0, -1, 0], "heading": 90}, "charging": false})", ""), "");
    is("DebugAccelerationInputInfomationPanel", "Acceleration: | (0.0, -1.0, 0.0)\nAcceleration Event Count: | 1");
    is("DebugSystemInfomationPanel", "Supports Accelerometer: | True\nSupports Gyroscope: | False");
    is("DebugSystemInfomationPanel", "Battery Status: | Discharging");
    is("DebugCompassInputInfomationPanel", "True Heading: | 0");
    gui.Press("Enable");
    Draw("");
    EXPECT_THAT(Draw(""), HasSubstr("True Heading: | 90"));
    is("DebugLocationInputInfomationPanel", "Status: | Stopped");
    phone.Call("startGpsLocate", {1000, 1});
    game.Frames(60, 0.1);
    EXPECT_THAT(Draw(""), HasSubstr("Status: | Initializing")) << "whoever asked for it";
}

// --- the older debugger ---------------------------------------------------------------------------------------------

TEST_F(PanelTest, TheLastPlaceStaysThoughScriptsHearOfIt) {
    game.StartScripts("function main() ZQ.AppFacade.instance:RegisterLuaCommand({'ON_LOCATION_CHANGED'}) end");
    game.Add("ZQ.Mgr.AndroidReceiver");
    ZQ::AppFacade::androidReceiver()->OnLocationChanged("31.25,121.5");
    EXPECT_THAT(Draw("DebugLocationInputInfomationPanel"), HasSubstr("Longitude: | 121.5\nLatitude: | 31.25"));
}

TEST_F(PanelTest, TheLevelOfAFirstStartIsKnown) {
    game.StartScripts(R"(zq = {} zq.quality = {levels = {"fine", "middle", "plain"}, number = function(level)
        return ({fine = 1, plain = 3})[level] or 2 end})");
    ZQ::Mgr::LuaResManager::initialized = true;
    EXPECT_THAT(Draw("DebugQualityInfomationPanel"), HasSubstr("Current Quality Level: | middle"));
    game.Lua().DoString("zq.quality.level = 'fine'");
    EXPECT_THAT(Draw(""), HasSubstr("Current Quality Level: | fine"));
}

struct DebuggerWinTest : testing::Test {
    DebuggerWinTest() {
        window = game.world.NewObject("Debugger")->AddComponent<DebuggerWin>();
        window->AllowDebugging = true;
        game.Frames(1);
    }
    const std::string& Draw() {
        return gui.Draw([&] { window->Draw(gui); });
    }
    GameTest game;
    engine::TextGui gui;
    DebuggerWin* window;
};

TEST_F(DebuggerWinTest, ListensWhileItIsAllowed) {
    engine::Log("heard");
    window->AllowDebugging = false;
    game.Frames(1);
    engine::Log("not heard");
    window->AllowDebugging = true;
    game.Frames(1);
    Draw();
    gui.Press("FPS:0");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("Info [1]"));
}

TEST_F(DebuggerWinTest, ListsAndFiltersTheLog) {
    engine::Log("plain");
    engine::Log("plain");
    engine::Warn("careful");
    engine::LogWrite(engine::LogLevel::Assert, "broken", "its stack");
    engine::Log("Sending MESSAGE header failed: 7");
    EXPECT_THAT(Draw(), HasSubstr("FPS:"));
    gui.Press("FPS:0");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("Info [2]"));
    EXPECT_THAT(gui.text, HasSubstr("Fatal [1]"));
    EXPECT_THAT(gui.text, Not(HasSubstr("failed: 7")));
    window->Collapse = true;
    std::string text = Draw();
    EXPECT_EQ(text.find("plain"), text.rfind("plain"));
    gui.Press("Warning [1]");
    Draw();
    EXPECT_THAT(Draw(), Not(HasSubstr("careful")));
    gui.Press("Clear");
    Draw();
    EXPECT_THAT(Draw(), HasSubstr("Info [0]"));
    for (const char* tab : {"Memory", "System", "Screen", "Quality", "Environment"}) {
        gui.Press(tab);
        Draw();
        EXPECT_THAT(Draw(), HasSubstr(engine::Print("{} Information", tab)));
    }
    EXPECT_EQ(gui.missed, "");
}

// --- samples --------------------------------------------------------------------------------------------------------

/// Stalls in its third frame.
struct Staller : engine::Component {
    int frames = 0;
    void EachFrame(float) override {
        if (++frames == 3) std::this_thread::sleep_for(std::chrono::milliseconds(60));
    }
};
DESCRIBE(Staller) {
    type.Base<engine::Component>();
}

TEST(FrameReportTest, NamesWhatAFrameWaitedFor) {
    GameTest game;
    game.world.NewObject("Culprit")->AddComponent<Staller>();
    engine::FrameSamples::Begin();
    game.Frames(6);
    const std::string file = game.folder.path + "/samples.json";
    ASSERT_TRUE(engine::FrameSamples::End(file));
    std::string report = FrameReport(engine::Json::Parse(engine::ReadFile(file).value_or(""), file), 1);
    EXPECT_THAT(report, HasSubstr("6 frames"));
    EXPECT_THAT(report, HasSubstr("\n  Each frame: "));
    EXPECT_THAT(report, HasSubstr("\n    Staller Culprit: "));
    EXPECT_THAT(FrameReport(engine::Json(), 1), HasSubstr("no frame"));
}

// --- small trials ---------------------------------------------------------------------------------------------------

TEST(StickObjectTestTest, BobsAndRocks) {
    engine::World world;
    auto* object = world.NewObject("Buoy");
    auto* buoy = object->AddComponent<StickObjectTest>();
    buoy->offset = {2, 0, -1}, buoy->OffsetSt = 1;
    engine::vec3 most(0), least(0);
    float turn = 0;
    for (int i = 0; i < 700; ++i) {
        world.Frame(0.02);
        engine::vec3 at = object->GetTransform().LocalPosition();
        most = glm::max(most, at), least = glm::min(least, at);
        turn = std::max(turn, std::abs(engine::ToEuler(object->GetTransform().LocalRotation()).z - 180));
    }
    EXPECT_NEAR(most.x, 2, 0.05f);
    EXPECT_EQ(least.x, 0);
    EXPECT_NEAR(least.z, -1, 0.05f);
    EXPECT_EQ(most.z, 0);
    EXPECT_EQ(most.y, 0);
    EXPECT_NEAR(turn, 180, 0.5f) << "it passes the middle";
}
