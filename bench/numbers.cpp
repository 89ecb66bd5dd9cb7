/*
 * Times how long a world takes over a frame with 500 labels in it, for three ways of making them
 * and once with none. The constructor packs and opens the content, sets up both cameras and hangs
 * two hooks into the frame, which leave the time and the allocations in shared fields. Measure
 * fills the list of objects through one of the makers, runs 400 frames, reads those fields, counts
 * the draws in a separate pass and destroys the objects again, so the next run starts with an
 * empty list. The runs share one world and must follow one another; main then sets their shortest
 * frames in relation.
 */
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "core/app_facade.h"
#include "engine/base/files.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/render_context.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "measure.h"
#include "ui/hud/damage_numbers.h"
#include "ui/manager/ui_manager.h"
#include "ui/world_text/sprite_damage_label.h"

/// 500 damage numbers at once, on the screen and in the world, against the same texts moved on a canvas: the frame
/// without drawing, allocations once all is warm, and draws.
using namespace engine;

COUNT_ALLOCATIONS

/// Numbers, styles and pictures as the sample game has them.
static void OpenNumbers() {
    namespace fs = std::filesystem;
    const fs::path content = "build/numbers/content", package = "build/numbers/package";
    for (const char* folder : {"gui/fight", "pictures/fight", "pictures/ui"}) {
        fs::create_directories(content / folder);
        // Overwriting lets a second run refresh the copy that an earlier one left in the build
        // folder.
        fs::copy(fs::path("content") / folder, content / folder,
                 fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    }
    BuildPackage(content.string(), package.string(), {.jobs = 2});
    for (auto& file : fs::recursive_directory_iterator(package / "bundles"))
        if (file.path().extension() == ".bundle") Bundle::Open(file.path().string());
}

struct Numbers {
    static constexpr int count = 500;
    World world;
    ZQ::Mgr::UIManager* ui = nullptr;
    Camera* eye = nullptr;
    std::vector<SceneObject*> all;
    double begun = 0, spent = 0;
    size_t before = 0, allocated = 0;

    Numbers() {
        world.Get<Graphics>().Open(gpu::CreateHeadlessDevice(), 667, 375);
        world.NewObject("GameManager")->KeepAcrossScenes();
        ZQ::AppFacade::instance()->AddManager(FindType("ZQ.Mgr.UIManager"));
        ui = ZQ::AppFacade::uiManager();
        Text::defaultFont = Font::FromFile("/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
        OpenNumbers();
        eye = world.NewObject("eye")->AddComponent<Camera>();
        eye->GetTransform().SetPosition({0, 0, -20});
        // Every bit but bit 5, which leaves that one layer out of this camera's view.
        eye->cullingMask = ~(1 << 5);
        ui->SetWorldCamera(eye);
        eye->SetEnabled(false), ui->uiCamera()->SetEnabled(false);  // drawn out of turn, by `Draws`
        // The extreme order numbers are meant to put this hook ahead of all other work in Input
        // and its partner behind all other work in Layout. The partner overwrites spent each frame
        // but adds to allocated, which Measure must therefore reset.
        world.At(
            Stage::Input, [this] { begun = Now(), before = bench::allocations; }, -(1 << 30));
        world.At(
            Stage::Layout, [this] { spent = Now() - begun, allocated += bench::allocations - before; }, 1 << 30);
    }
    static double Now() {
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    // A grid of 25 columns and 20 rows: 0 lies at (-12, -8), 499 at (12, 7.2).
    static vec3 PlaceOf(int i) { return {float(i % 25) - 12, float(i / 25) * 0.8f - 8, 0}; }
    SceneObject* Make(const char* file, SceneObject* parent) {
        auto* found = static_cast<Template*>(world.findAsset(file, TypeFor<Template>()));
        if (!found) std::printf("no %s\n", file), std::exit(1);
        all.push_back(Instantiate(*found->Root(), parent));
        return all.back();
    }
    void OnScreen(int i) {
        auto* number =
            Make("gui/fight/number.prefab", &ui->uiRootCanvas()->Owner())->GetComponent<ZQ::Panel::DamageNumberItem>();
        number->Init();
        // The texts run from 100 to 599, so each has three digits, the same in all three makers.
        number->text->SetText(std::to_string(100 + i));
        number->holdPos = PlaceOf(i);
    }
    void InWorld(int i) {
        SceneObject* object = Make("gui/fight/world_number.prefab", nullptr);
        object->GetTransform().SetPosition(PlaceOf(i));
        auto* label = object->GetComponentBelow<CSSpriteDamageLabel>();
        label->SetColor({1, 1, 1, 1});
        if (!label->style || !label->mat) std::printf("no style\n"), std::exit(1);
        label->StartPlay(0, std::to_string(100 + i), vec3(0), 1, -1e6f, 1, 0);  // it never ends
    }
    /// The number's text alone, which the measured frames move.
    void Plain(int i) {
        SceneObject* number = Make("gui/fight/number.prefab", &ui->uiRootCanvas()->Owner());
        number->GetComponentBelow<Text>()->SetText(std::to_string(100 + i));
        // Without the item and the clip player only the text is left to cost anything, and the
        // replay in Measure finds no player on this object.
        DestroyNow(number->GetComponent<ZQ::Panel::DamageNumberItem>());
        DestroyNow(number->GetComponent<ClipPlayer>());
    }
    void Nothing(int) {}
    size_t Draws() {
        RenderContext context(world);
        CullingResults seen;
        size_t draws = 0;
        for (Camera* camera : {eye, ui->uiCamera()}) {
            context.Cull(CullingParameters::Of(*camera), seen);
            context.SetupCamera(*camera);
            context.DrawRenderers(seen, {.tags = {"SRPDefaultUnlit"}, .sorting = Sorting::Transparent}, {});
            draws += context.counts.draws;
        }
        return draws;
    }
    /// Milliseconds of the shortest frame without its drawing.
    double Measure(const char* what, void (Numbers::*add)(int), bool moved) {
        for (int i = 0; i < count; ++i) (this->*add)(i);
        double best = 1e9;
        for (int frame = 0; frame < 400; ++frame) {
            // Drops what the first 200 frames allocated; the other 200 are what the printed
            // average divides by.
            if (frame == 200) allocated = 0;  // warm
            // The positions are set before the Input hook runs, so the calls themselves aren't
            // timed, only what the frame does about them. The texts rise by 0.01 a frame and jump
            // back every 50 frames.
            if (moved)
                for (int i = 0; i < count; ++i)
                    all[size_t(i)]->GetTransform().SetPosition(PlaceOf(i) * 0.4f +
                                                               vec3(0, 0.01f * float(frame % 50), 0));
            // Starts the clips anew every 50 frames, which is 0.8 s of world time.
            if (frame % 50 == 0)
                for (SceneObject* one : all)
                    if (auto* player = one->GetComponent<ClipPlayer>()) player->Play();
            world.Frame(0.016);
            if (frame > 20) best = std::min(best, spent);
        }
        std::printf("%-28s %7.3f ms a frame, %4zu draws, %.1f allocations a frame\n", what, best, Draws(),
                    double(allocated) / 200);
        // The exchange empties the list before anything is destroyed, so no dangling pointer stays
        // in it for the next run; the loop keeps the old list alive until it ends.
        for (SceneObject* one : std::exchange(all, {})) DestroyNow(one);
        world.Frame(0.016);
        return best;
    }
};

int main() {
    TheFolders().package = "content";
    Numbers numbers;
    const double plain = numbers.Measure("texts moved on a canvas", &Numbers::Plain, true),
                 screen = numbers.Measure("numbers on the screen", &Numbers::OnScreen, false),
                 world = numbers.Measure("numbers in the world", &Numbers::InWorld, false);
    numbers.Measure("an empty world", &Numbers::Nothing, false);
    // The frame time of the empty world isn't subtracted, so both sides of the ratio contain it.
    bench::Verdict("500 numbers on the screen against the texts alone", screen / plain, 2);
    bench::Verdict("500 numbers in the world against them", world / plain, 2);
}
