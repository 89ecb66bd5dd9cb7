/*
 * Checks the gui from three sides: tag parsing of rich text, a gui that writes itself as plain
 * text, and a real layer in a world driven by touches. The text gui takes a press first and
 * answers it during the next draw, while the screen test feeds touches and then runs frames so
 * that the same kind of drawing code can react. The layer also keeps a text form of what it drew,
 * which the last checks read.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/graphics/graphics.h"
#include "engine/gui/gui_layer.h"
#include "engine/gui/text_gui.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"

using namespace engine;

TEST(GuiTextTest, KnowsItsTagsAndPrintsTheRest) {
    // Tag names match in either case, while the unknown <c>, the loose signs and a colour of two
    // digits stay as printed text.
    EXPECT_EQ(PlainText("<b>a</b><COLOR=#ff0000>b</color> <c> 1 < 2 > 0 <color=#12>"), "ab <c> 1 < 2 > 0 <color=#12>");
    auto spans = SplitTags("x<color=#FF0000><b>y</b></color>");
    ASSERT_EQ(spans.size(), 2u);
    EXPECT_TRUE(spans[1].bold && spans[1].colored);
    EXPECT_EQ(spans[1].color, (Color{1, 0, 0, 1}));
}

TEST(TextGuiTest, WritesRowsAndPressesByRowAndCaption) {
    TextGui gui;
    std::string pressed;
    auto draw = [&] {
        for (std::string name : {"Lua", "Heap"}) {
            auto row = gui.Row({240, gui.rest, 100}, false);
            gui.Label("<b>" + name + "</b>");
            gui.Label("12 MB");
            if (gui.Button("Collect", 0)) pressed += name;
        }
    };
    // The row is found by "Heap" although its label is drawn inside bold tags.
    gui.Press("Collect", "Heap");
    EXPECT_EQ(gui.Draw(draw), "Lua | 12 MB | [Collect]\nHeap | 12 MB | [Collect]\n");
    EXPECT_EQ(pressed, "Heap");
    gui.Press("Coll", "Heap");  // a part of a word
    gui.Draw(draw);
    EXPECT_NE(gui.missed, "");
}

/// The same panel on a real screen: fingers press what they see, and it is in the picture.
TEST(ScreenGuiTest, IsSeenAndPressedByAFinger) {
    World world;
    auto& graphics = world.Get<Graphics>();
    graphics.SetSize(400, 300);
    auto& input = world.Get<Input>();
    int pressed = 0;
    vec2 scrolled(0);
    Rect place{50, 50, 200, 120};
    int id = world.Get<GuiLayer>().Add([&](Gui& gui) {
        auto window = gui.Window("test", place, "<b>窗口</b>");
        gui.DragStrip(20);
        if (gui.Button("Press", 40)) ++pressed;
        auto scroll = gui.Scroll("list", scrolled);
        gui.Rows(100000, [&](size_t i) { gui.Label(std::to_string(i)); });
    });
    auto tap = [&](vec2 at) {
        input.FeedTouch(0, TouchPhase::Began, at);
        world.Frame(0.03);
        world.Frame(0.03);
        input.FeedTouch(0, TouchPhase::Ended, at);
        world.Frame(0.03);
        world.Frame(0.03);
    };
    world.Frame(0.03);
    // Touches count y from the bottom and the gui from the top: 95 down is 45 below the window's
    // upper edge, past the strip of 20 and on the button.
    tap({150, 300 - 95});
    EXPECT_EQ(pressed, 1);
    tap({10, 10});
    EXPECT_EQ(pressed, 1);
    input.FeedTouch(0, TouchPhase::Began, {150, 300 - 55});
    world.Frame(0.03);
    world.Frame(0.03);
    // The finger starts 5 below the window's top, on the strip, and goes 20 right and 10 down, so
    // place moves from 50, 50 to 70, 60.
    input.FeedTouch(0, TouchPhase::Moved, {170, 300 - 65});
    world.Frame(0.03);
    world.Frame(0.03);
    input.FeedTouch(0, TouchPhase::Ended, {170, 300 - 65});
    world.Frame(0.03);
    EXPECT_EQ(place.x, 70);
    EXPECT_EQ(place.y, 60);
    TextGui& text = world.Get<GuiLayer>().Text();
    world.Frame(0.03);
    EXPECT_THAT(text.text, testing::HasSubstr("窗口"));
    world.Get<GuiLayer>().Remove(id);
    world.Frame(0.03);
    EXPECT_EQ(text.text, "") << "and not what was there last";
}
