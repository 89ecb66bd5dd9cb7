/*
 * Operates the debug tool as a user would, through a GUI that renders each frame as text: a test
 * presses captions and looks for words in the next frame. Input takes effect only while a frame is
 * drawn, so presses, drags and writing are each followed by a draw. The tool is a single instance
 * that outlives a test unless the fixture destroys it. The tests at the end need no tool and check
 * the panel tree, the size texts and the slider directly.
 */
#include "diagnostics/debug_tool.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "diagnostics/debug_console_panel.h"
#include "diagnostics/debug_object_profiler_panel.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/base/frame_samples.h"
#include "engine/base/json.h"
#include "engine/graphics/texture.h"
#include "engine/gui/gui_layer.h"
#include "engine/gui/text_gui.h"
#include "engine/ui/event_system.h"
#include "support/game_test.h"

using engine::Gui;
using engine::TextGui;
using testing::HasSubstr;
using testing::Not;

struct DebugToolTest : testing::Test {
    // Runs before the members are destroyed, so the world is still there when the tool's object
    // goes.
    ~DebugToolTest() override {
        if (DebugTool::hasInstance()) engine::DestroyNow(&DebugTool::instance()->Owner());
    }
    /// What the window shows in the next frame.
    const std::string& Show() {
        return gui.Draw([this] { DebugTool::instance()->Draw(gui); });
    }
    /// Presses something, and gives the frame after it.
    const std::string& Press(const std::string& caption, const std::string& row = {}) {
        // The first frame carries out the press and the second shows its effect. `missed` is read
        // in between, to catch a caption that wasn't on screen. `row` picks one of several buttons
        // with the same caption, such as "False" beside "ShowLua".
        gui.Press(caption, row);
        Show();
        EXPECT_EQ(gui.missed, "") << gui.text;
        return Show();
    }
    GameTest game;
    TextGui gui;
};

TEST_F(DebugToolTest, IsAnIconThatOpensAndKeepsTheFingersThen) {
    // Hiding a tool that was never shown doesn't create one.
    DebugTool::SetVisible(false);
    EXPECT_FALSE(DebugTool::hasInstance());
    auto* events = game.world.NewObject("EventSystem")->AddComponent<engine::EventSystem>();
    DebugTool::SetVisible(true);
    EXPECT_TRUE(DebugTool::visible());
    EXPECT_THAT(Show(), HasSubstr("[FPS:00 MIN:00]"));
    EXPECT_TRUE(events->Enabled());

    EXPECT_THAT(Press("FPS"), HasSubstr("[*Console]"));
    EXPECT_TRUE(DebugTool::isOpen());
    // While the window is open the event system is off, so the game's own interface gets no
    // touches; each way of closing has to turn it on again.
    EXPECT_FALSE(events->Enabled());
    EXPECT_THAT(Press("Close"), Not(HasSubstr("Console")));
    EXPECT_TRUE(events->Enabled());

    // Its own row in the Hierarchy switches it off.
    DebugTool::instance()->Owner().SetActive(false);
    DebugTool::SetVisible(true);
    EXPECT_TRUE(DebugTool::instance()->ActiveAndEnabled());

    Press("FPS");
    // Closes the tool while its window is open, which must also give the event system back.
    Press("CloseUI");
    EXPECT_FALSE(DebugTool::visible());
    EXPECT_TRUE(events->Enabled());
}

TEST_F(DebugToolTest, ItsIconIsDraggedAndShowsWhatIsSwitchedOn) {
    DebugTool::SetVisible(true);
    gui.Drag("DebugTool icon", {30, 40});
    Show();
    // Moved by (30, 40) from (10, 10).
    EXPECT_EQ(DebugTool::instance()->iconRect(), (engine::Rect{40, 50, 150, 75}));
    Press("FPS");
    Press("Setting");
    Press("False", "ShowLua");
    EXPECT_THAT(Press("Close"), HasSubstr("Lua:"));
    // The line for Lua adds 20 to the height of 75.
    EXPECT_EQ(DebugTool::instance()->iconRect().height, 95);
}

TEST(FPSCounterTest, CountsOverAnInterval) {
    FPSCounter counter(1);
    // Nine frames make 0.9 s, less than the interval of 1 s, so there is no result yet.
    for (int i = 0; i < 9; ++i) counter.Update(0.1f);
    EXPECT_EQ(counter.FPS(), 0);
    counter.Update(0.5f);
    // The tenth frame brings it to 1.4 s for 10 frames. The slowest one took 0.5 s, hence the
    // minimum of 2.
    EXPECT_NEAR(counter.FPS(), 10 / 1.4, 0.01);
    EXPECT_NEAR(counter.minFPS(), 2, 0.01);
}

TEST_F(DebugToolTest, TheConsoleShowsErrorsOnceAndOthersWhenAsked) {
    DebugTool::SetVisible(true);
    Press("FPS");
    // Equal messages share one row with a count of 3, but the filter still counts each: 3 and the
    // script error make 4.
    for (int i = 0; i < 3; ++i) engine::Error("no such lamp");
    engine::Warn("it rains");
    // The text is split at the traceback: the first line becomes the row, the rest shows once it
    // is pressed, and copying puts an empty line between them.
    engine::LogWrite(engine::LogLevel::Error, "main.lua:3: boom\nstack traceback:\n\tmain.lua:3: in f");
    std::string shown = Show();
    EXPECT_THAT(shown, HasSubstr("no such lamp</color>) | 3"));
    EXPECT_THAT(shown, Not(HasSubstr("it rains")));
    EXPECT_THAT(shown, HasSubstr("Warning Filter(1)"));
    EXPECT_THAT(shown, HasSubstr("Error Filter(4)"));
    EXPECT_THAT(Press("Warning Filter"), HasSubstr("it rains"));
    EXPECT_THAT(Press("main.lua:3: boom"), HasSubstr("stack traceback:\n\tmain.lua:3: in f"));
    Press("COPY");
    EXPECT_EQ(gui.copied, "main.lua:3: boom\n\nstack traceback:\n\tmain.lua:3: in f");
    EXPECT_THAT(Press("Clear All"), HasSubstr("Error Filter(0)"));
    game.Logged();
}

TEST_F(DebugToolTest, TheConsoleRunsLua) {
    game.StartScripts("n = 1");
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    gui.Write(DebugConsolePanel::INPUT_NAME, "n = n + 41");
    Show();
    // A line that ran well is cleared from the input.
    EXPECT_THAT(Press("Enter"), Not(HasSubstr("n + 41")));
    EXPECT_EQ(game.Lua().DoString("return n")[0].Int(), 42);

    gui.Write(DebugConsolePanel::INPUT_NAME, "error('on purpose')");
    Show();
    // Not the fixture's Press, because the script's error comes out of the very frame that handles
    // the key.
    gui.Press("Enter");
    EXPECT_ANY_THROW(Show());
    EXPECT_THAT(Show(), HasSubstr("on purpose"));  // stays to be mended
}

TEST_F(DebugToolTest, ALuaLineThatNeverEndsIsStopped) {
    // Needed only while the scripts start, and reset at once so that later tests start without it.
    ZQ::Mgr::LuaManager::stopsEndlessLoops = true;
    game.StartScripts();
    ZQ::Mgr::LuaManager::stopsEndlessLoops = false;
    // A loop that was compiled before it is called, and a chunk that catches the error.
    game.Lua().DoString("function spin(n) for i = 1, n do end end for i = 1, 300 do spin(1000) end");
    // The pcall would swallow an ordinary error and loop on, so the stop has to get past it.
    EXPECT_THROW(DebugToolUtil::LuaDoString("while true do pcall(spin, 1e15) end"), engine::ScriptError);
    // The Lua state must still be usable afterwards.
    EXPECT_EQ(DebugToolUtil::LuaDoString("return 7")[0].Int(), 7);
}

TEST_F(DebugToolTest, ATextureIsSeenInThreePlaces) {
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    Press("Profiler");
    Press("Object");
    // The first sample is the base that the next one is compared with, so it has to come before
    // the texture.
    Press("Take Sample");
    int64_t before = ObjectSize::Total();
    auto* texture = engine::Texture::Make(1024, 1024);
    texture->name = "leak";
    // 1024 x 1024 pixels of 4 bytes are 4 << 20 bytes; the tolerance leaves room for small extras.
    EXPECT_NEAR(double(ObjectSize::Total() - before), 4 << 20, 100);
    std::string compared = Press("Take Sample");
    EXPECT_THAT(compared, HasSubstr("1 Texture (4.00 MB)"));
    EXPECT_THAT(compared, HasSubstr("leak | SRGB8_A8 1024x1024 | 1 | 4.00 MB"));
    Press("Memory");
    Press("Texture");
    EXPECT_THAT(Press("Take Sample for Texture"), HasSubstr("leak | Texture | 4.00 MB"));
    engine::DestroyNow(texture);
    EXPECT_EQ(ObjectSize::Total(), before);
    Press("Object");
    // Compared with the sample before it, which still had the texture, so the difference is
    // negative.
    EXPECT_THAT(Press("Take Sample"), HasSubstr("-1 Texture (-4.00 MB)"));
}

TEST_F(DebugToolTest, AnObjectThatScriptsForgotIsNamed) {
    game.StartScripts("kept = engine.SceneObject and nil");
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    engine::SceneObject* lamp = game.world.NewObject("Lamp");
    // A Lua global now refers to the object, and it goes on doing so after the engine has
    // destroyed it.
    game.Lua().lua()->Globals().Set("kept", lamp);
    Press("Profiler");
    EXPECT_THAT(Press("ObjectTransfer"), HasSubstr("Lamp | SceneObject | 1"));
    engine::DestroyNow(lamp);
    game.Frames(20, 0.11);  // the host has let go of it long since
    EXPECT_EQ(DebugToolUtil::GetLuaDestroyedObjectCount(), 1);
    EXPECT_THAT(Show(), HasSubstr("Lamp(Destroyed)"));
    game.Lua().DoString("kept = nil");
    // Clearing the variable isn't enough; the entry goes when Lua collects the value.
    DebugToolUtil::LuaGC();
    EXPECT_EQ(DebugToolUtil::GetLuaDestroyedObjectCount(), 0);
    EXPECT_THAT(Show(), Not(HasSubstr("Lamp(Destroyed)")));
}

TEST_F(DebugToolTest, ListsThatGrowAreFound) {
    game.StartScripts();
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    Press("Profiler");
    Press("Collection");
    EXPECT_THAT(Press("Refresh Collections"), HasSubstr("World.scenes_ | "));
    for (int i = 0; i < 500; ++i) game.world.NewObject("leak");
    game.Frames(30);
    Show();
    // The dots match the bars between the columns, which have a meaning of their own in a regex.
    // The 500 is the growth since the refresh; the size before it may be any number.
    EXPECT_THAT(Show(), testing::ContainsRegex("Scene.roots_ . [0-9]+ . 500 . "));
}

TEST_F(DebugToolTest, SamplesTellWhyAFrameStalled) {
    game.StartScripts();
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    Press("Profiler");
    Press("Summary");
    Press("False", "Enable Binary Log");
    // Stalls one known stage for 50 ms, so the log has to blame Layout and not Physics.
    game.world.At(engine::Stage::Layout, [] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); });
    game.Frames(2);
    // Joined before logging stops, so that its sample is complete by then.
    std::thread([] { engine::FrameSamples::Scope sample("on another thread"); }).join();
    // The file is looked for only after logging is switched off.
    Press("True", "Enable Binary Log");
    auto files = engine::ListFiles(DebugPanel::debugDir());
    ASSERT_EQ(files.size(), 1u);
    auto file = engine::Json::Parse(engine::ReadFile(DebugPanel::debugDir() + files[0]).value(), files[0]);
    std::map<std::string, double> longest;
    for (const auto& event : file["traceEvents"])
        longest[event["name"].Text()] = std::max(longest[event["name"].Text()], event["dur"].Number());
    EXPECT_GT(longest["Layout"], 50000);
    EXPECT_LT(longest["Physics"], 50000);
    EXPECT_TRUE(longest.contains("on another thread"));
}

TEST_F(DebugToolTest, EveryPanelDraws) {
    game.StartScripts();
    DebugTool::SetVisible(true);
    DebugTool::instance()->SetMinimize(false);
    Show();
    // A std::function, because the lambda calls itself for groups within groups.
    std::function<void(DebugPanelGroup&)> walk = [&](DebugPanelGroup& group) {
        for (size_t i = 0; i < group.panels().size(); ++i) {
            // Selects the panel first, so that the frame drawn next is the one that shows it.
            group.OnToolbarIndex(int(i));
            EXPECT_NO_THROW(Show()) << group.panels()[i]->panelName;
            if (auto* inner = dynamic_cast<DebugPanelGroup*>(group.panels()[i].get())) walk(*inner);
        }
    };
    walk(DebugTool::instance()->root());
}

TEST(DebugPanelTest, PathsFindPanels) {
    DebugPanelGroup root;
    root.AddPanel("Fruit", std::make_unique<DebugPanelGroup>());
    DebugPanel* apple = root.AddPanel("Fruit/Apple", std::make_unique<DebugPanel>());
    EXPECT_EQ(root.GetPanel("Fruit/Apple"), apple);
    // An empty path means the group itself.
    EXPECT_EQ(root.GetPanel(""), &root);
    EXPECT_EQ(root.GetPanel("Fruit/Apple/Core"), nullptr);
    // A missing parent isn't created: the panel is refused and the root keeps its one child.
    EXPECT_EQ(root.AddPanel("Tree/Leaf", std::make_unique<DebugPanel>()), nullptr);
    EXPECT_EQ(root.panels().size(), 1u);
}

TEST(DebugPanelTest, SizesAreReadable) {
    // Units step by 1024, so 1572864 is 1.5 x 1024 x 1024. Negative sizes occur where samples are
    // compared.
    for (auto [bytes, text] : std::initializer_list<std::pair<int64_t, const char*>>{{1023, "1023 Bytes"},
                                                                                     {1024, "1.00 KB"},
                                                                                     {-2048, "-2.00 KB"},
                                                                                     {1572864, "1.50 MB"},
                                                                                     {3LL << 40, "3.00 TB"}})
        EXPECT_EQ(DebugToolUtil::GetSizeString(bytes), text);
}

TEST(DebugPanelTest, WhatIsWrittenBesideASliderMayLieOutside) {
    TextGui gui;
    int value = 60;
    // Feeds the result back in as the next frame's value, as a panel would.
    auto draw = [&] { gui.Draw([&] { value = DebugPanel::IntSlider(gui, "Cache", value, 0, 3600); }); };
    draw();
    EXPECT_EQ(value, 60);
    gui.Slide("Cache", 100.4f);
    draw();
    EXPECT_EQ(value, 100);
    // Sliding rounds and stays in the range, but a typed number may exceed 3600.
    gui.Write("Cache", "5000");
    draw();
    EXPECT_EQ(value, 5000);
    // An empty field is no number, so the last value stays.
    gui.Write("Cache", "");
    draw();
    EXPECT_EQ(value, 5000);
}
