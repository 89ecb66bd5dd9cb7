// What a sample of a frame costs beside two readings of the clock, and while nobody records; and the debug window's
// console with 100,000 lines beside one with 1,000.
#include <cstdio>

#include "diagnostics/debug_console_panel.h"
#include "engine/base/frame_samples.h"
#include "engine/gui/screen_gui.h"
#include "engine/scene/world.h"
#include "measure.h"

// Each timed round makes 10,000 scopes and the result is divided by that count, so a round of
// 0.0002 s means 20 ns a sample.
static void Samples() {
    using engine::FrameSamples;
    constexpr int count = 10000;
    // Volatile, so that the compiler has to store each difference and can't drop the loop as
    // useless.
    volatile int64_t sink = 0;
    auto sampled = [] {
        for (int i = 0; i < count; ++i) FrameSamples::Scope sample("LoadAsset", "pictures/ui/panel.png");
    };
    auto read = [&] {
        for (int i = 0; i < count; ++i) {
            auto start = std::chrono::steady_clock::now();
            sink = (std::chrono::steady_clock::now() - start).count();
        }
    };
    // Has to come before Begin: nothing here ends the recording again.
    double off = bench::Best(50, sampled);
    FrameSamples::Begin();
    auto [ours, clock] = bench::Best(40, sampled, read);
    std::printf("a sample: %.1f ns, two readings of the clock: %.1f ns, while nobody records: %.1f ns\n",
                ours * 1e9 / count, clock * 1e9 / count, off * 1e9 / count);
    bench::Verdict("a sample against two readings of the clock", ours / clock, 1.5);
}

static void Console() {
    engine::World world;
    engine::ScreenGui gui(world);
    DebugConsolePanel few, many;
    auto fill = [](DebugConsolePanel& panel, int lines) {
        for (int i = 0; i < lines; ++i)
            panel.OnLog(engine::Print("the lamp {} is broken", i), "lamps.lua:7: in Light", engine::LogLevel::Error);
    };
    fill(few, 1000), fill(many, 100'000);
    auto draw = [&](DebugConsolePanel& panel) {
        gui.Frame([&] {
            engine::Rect place{0, 0, 1280, 720};
            // Held in a variable so that the window lasts until the panel has drawn into it.
            auto window = gui.Window("console", place, "console");
            panel.OnPanelGUI(gui);
        });
    };
    for (int i = 0; i < 3; ++i) draw(few), draw(many);  // letters are drawn as they come up
    auto [ours, short_] = bench::Best(
        60, [&] { draw(many); }, [&] { draw(few); });
    std::printf("the console with 1,000 lines: %.0f us, with 100,000: %.0f us\n", short_ * 1e6, ours * 1e6);
    // A hundred times the lines may take at most twice the time, so drawing must hardly depend on
    // how many lines are kept.
    bench::Verdict("100,000 lines against 1,000", ours / short_, 2);
}

// Console goes first, because Samples starts a recording that could add to the time of later
// frames.
int main() {
    Console();
    Samples();
}
