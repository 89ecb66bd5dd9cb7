/*
 * Builds a canvas of 500 image rows with a text on each, lets it settle, then times one kind of
 * change after another on the same UiSystem. The time for copying the canvas's vertices comes
 * first, since later figures are divided by it. The steps share one world and build on what
 * earlier ones left: an event system is added for the mouse, one label is rewritten and moved, the
 * rows are shifted, and last a hundred canvases join them. Counters are copied, or the allocation
 * total zeroed, before the work they measure.
 */
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "engine/input/input.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/detail/canvas_state.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_system.h"
#include "measure.h"

/// A panel of 1,000 elements, half of them texts: what it costs while nothing changes, and when one text does.
/// bench_ui [FONT]
using namespace engine;

COUNT_ALLOCATIONS
using bench::allocations;

static double Best(int rounds, const auto& work) {
    return 1e6 * bench::Best(rounds, work);
}  // microseconds

int main(int count, char** words) {
    World world;
    UiSystem& ui = world.Get<UiSystem>();
    Font* font = Font::FromFile(count > 1 ? words[1] : "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
    if (!font) return 1;
    SceneObject* root = world.NewObject("UICanvas", nullptr, true);
    Canvas* canvas = root->AddComponent<Canvas>();
    std::vector<Text*> texts;
    for (int i = 0; i < 500; ++i) {
        SceneObject* row = world.NewObject("row", root, true);
        row->Rectangle()->SetSizeDelta({60, 24});
        // Twenty to a line, with steps of 64 and 28 for elements of 60 by 24, so neighbours stay 4
        // apart. Row 0 lands at (-620, -350), row 499 at (596, 322).
        row->Rectangle()->SetAnchoredPosition({float(i % 20) * 64 - 620, float(i / 20) * 28 - 350});
        row->AddComponent<Image>();
        SceneObject* label = world.NewObject("label", row, true);
        label->Rectangle()->Stretch();
        texts.push_back(label->AddComponent<Text>());
        texts.back()->SetFont(font), texts.back()->SetFontSize(16),
            texts.back()->SetText("物品 " + std::to_string(100 + i));
    }
    // Frames that build the panel run before the first measurement, because the vertices are read
    // next and their size fixes the length of the copy.
    for (int i = 0; i < 3; ++i) world.Frame(0.02);

    auto& state = canvas->State();
    std::vector<UiVertex> copy(state.vertices.size());
    double copying = Best(2000, [&] {
        std::memcpy(copy.data(), state.vertices.data(), copy.size() * sizeof(UiVertex));
        // Tells the compiler that the copied memory is read, so it can't drop the memcpy as
        // useless work.
        asm volatile("" : : "r"(copy.data()) : "memory");
    });
    std::printf("canvas of %zu bytes in %d draws; copying it takes %.2f us\n", copy.size() * sizeof(UiVertex),
                state.batchCount, copying);

    allocations = 0;
    auto before = ui.counters;
    double still = Best(2000, [&] { ui.UpdateNow(); });
    std::printf("still panel: %.2f us, %.2f x copying; %zu allocations, %llu meshes, %llu joins in 2000 frames\n",
                still, still / copying, allocations.load(),
                static_cast<unsigned long long>(ui.counters.meshes - before.meshes),
                static_cast<unsigned long long>(ui.counters.joins - before.joins));

    auto* events = world.NewObject("EventSystem")->AddComponent<EventSystem>();
    world.Get<Input>().FeedMouse({600, 400});
    world.Frame(0.02), world.Frame(0.02);
    allocations = 0;
    double pointed = Best(2000, [&] { events->Process(); });
    std::printf("mouse resting on it: %.2f us, %zu allocations\n", pointed, allocations.load());

    int number = 0;
    before = ui.counters;
    double same = Best(2000, [&] {
        // The counter's parity flips the text each round, so no round sets what is there already.
        // Both texts have the same length.
        texts[250]->SetText(++number % 2 ? "物品 871" : "物品 872");
        ui.UpdateNow();
    });
    std::printf("one text changed, as long as before: %.2f us, %.2f x copying; %llu meshes, %llu joins\n", same,
                same / copying, static_cast<unsigned long long>(ui.counters.meshes - before.meshes),
                static_cast<unsigned long long>(ui.counters.joins - before.joins));

    TextGenerator generator;
    // Lays out the same pair of texts without the UI, in the row's size of 60 by 24, so that this
    // share can be subtracted from the next measurement.
    double alone = Best(2000, [&] {
        generator.Generate(++number % 2 ? "物品 87" : "物品 8721", texts[250]->Settings({60, 24}));
    });
    before = ui.counters;
    double longer = Best(2000, [&] {
        texts[250]->SetText(++number % 2 ? "物品 87" : "物品 8721");
        ui.UpdateNow();
    });
    std::printf(
        "one text changed, longer or shorter: %.2f us; %llu meshes, %llu joins; without laying the text out (%.2f us) "
        "%.2f x copying\n",
        longer, static_cast<unsigned long long>(ui.counters.meshes - before.meshes),
        static_cast<unsigned long long>(ui.counters.joins - before.joins), alone, (longer - alone) / copying);

    RectTransform& moving = texts[250]->Rectangle();
    double moved = Best(500, [&] {
        // The x runs through 0 to 399 and wraps, which takes this label over the rows to the right
        // of its own.
        moving.SetAnchoredPosition({float(++number % 400), 0});
        ui.UpdateNow();
    });
    double scrolled = Best(500, [&] {
        for (SceneObject* row : root->Children())
            row->Rectangle()->SetAnchoredPosition(row->Rectangle()->AnchoredPosition() + vec2(0, number % 2 ? 1 : -1));
        // Counted after the loop, so all children shift the same way in one round and back in the
        // next; the panel doesn't wander off.
        ++number;
        ui.UpdateNow();
    });
    std::printf("one element moved across others: %.2f us; all moved: %.2f us\n", moved, scrolled);

    for (int i = 0; i < 100; ++i) {  // panels of their own, as a game has them open
        SceneObject* panel = world.NewObject("panel", root, true);
        panel->AddComponent<Canvas>()->SetOverrideSorting(i % 2);
        panel->AddComponent<Image>();
    }
    // Takes in the new panels before the clock starts, so that the figure is for a canvas at rest
    // and not for building it.
    ui.UpdateNow();
    allocations = 0;
    double panels = Best(2000, [&] { ui.UpdateNow(); });
    std::printf("with 100 canvases more: %.2f us, %zu allocations\n", panels, allocations.load());
}
