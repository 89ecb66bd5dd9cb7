// Twenty figures on the town square that all fight: the frame's time by stage, with their effects and without, on the
// software renderer. FIGHT_PICTURES=FOLDER keeps a picture a second.
#include <array>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "../tests/support/town_square.h"
#include "effects/controllers/flights.h"
#include "engine/base/random.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/device/image.h"
#include "engine/particles/particles.h"
#include "measure.h"

using namespace engine;

// Builds a package from the effect folders alone and opens the bundles that Play needs: those
// under an effect folder, and the shared particles and effects bundles by file name. Play finds no
// prefabs unless this has run.
static void OpenEffects() {
    namespace fs = std::filesystem;
    fs::path content = "build/fight/content", package = "build/fight/package";
    CopyGameFiles(content, {"effect", "models/effects", "models/textures", "pictures/particles"});
    BuildPackage(content.string(), package.string(), {.jobs = 2});
    for (auto& file : fs::recursive_directory_iterator(package / "bundles"))
        if (file.path().extension() == ".bundle" && file.path().string().find("/effect/") != std::string::npos)
            Bundle::Open(file.path().string());
        else if (file.path().filename() == "particles.bundle" || file.path().filename() == "effects.bundle")
            Bundle::Open(file.path().string());
}

// Runs the fight and splits each frame's time by stage. The constructor hangs a Mark on every
// stage, Frames starts the clock and steps the world, and Measure turns the sums into averages.
// The marks keep a pointer to this object, so it must stay where it was made.
struct Fight {
    static constexpr int kFighters = 20;
    // In the order of Stage, as main looks names up by the stage's number. A stage added without a
    // name here would leave a null pointer at the end.
    static constexpr std::array<const char*, int(Stage::Count)> kStages{
        "input",     "arrivals",   "fixed steps",     "pointer", "clips",   "navigation",
        "animators", "late calls", "after the calls", "layout",  "drawing", "frame's end"};
    World world;
    // Needs world, so it has to stay declared after it.
    TownSquare town{world};
    SpawnPool* pool = world.NewObject("pool")->AddComponent<SpawnPool>();
    std::vector<SceneObject*> fighters;
    // Effects in use, each with the time on the world's clock after which it goes back to the
    // pool.
    std::vector<std::pair<SceneObject*, double>> playing;
    Random random{3};
    std::array<double, int(Stage::Count)> spent{};
    double last = 0;
    int frames = 0;

    Fight() {
        OpenEffects();
        world.Get<Graphics>().SetSize(640, 360);
        town.camera->GetTransform().SetPosition({0, 6, -19});
        town.camera->GetTransform().LookAt({0, 0.5f, -9});
        for (int i = 0; i < kFighters; ++i) {
            // An ellipse around (0, 0, -10). Fighter 5 of 20 gets a quarter turn: x = 5, z = -10,
            // and a heading of 90 + 180 = 270 degrees.
            float around = float(i) / kFighters * 2 * pi;
            fighters.push_back(town.Put(i % 2 ? "models/people/1_101.glb" : "models/people/1_102.glb",
                                        {std::sin(around) * 5, 0, -10 + std::cos(around) * 3},
                                        around * 180 / pi + 180));
        }
        // Each mark must run behind the other calls of its stage, since it books all time since
        // the mark before it to its own stage.
        for (int stage = 0; stage < int(Stage::Count); ++stage)
            world.At(
                Stage(stage), [this, stage] { Mark(stage); }, 1 << 30);
    }
    static double Now() {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    // If last is 10.000 s and now is 10.002 s, the stage gets 2 ms, and the next stage is counted
    // from here.
    void Mark(int stage) {
        double now = Now();
        spent[size_t(stage)] += now - last;
        last = now;
    }
    void Play(SceneObject& fighter) {
        static const char* kSkills[] = {"slash",     "fire_ball", "ground_slam",  "heal",     "whirl",
                                        "frost_fan", "meteors",   "arrow_volley", "level_up", "poison_cloud"};
        std::string path = std::string("effect/prefabs/skill/") + kSkills[random.Int(0, 10)] + ".prefab";
        // A prefab is looked up and given its pool on first use. One that can't be found is
        // reported and skipped, and is tried again the next time it is drawn.
        if (!pool->Has(path)) {
            auto* original = static_cast<Template*>(world.findAsset(path, TypeFor<Template>()));
            if (!original) return std::printf("no %s\n", path.c_str()), void();
            pool->Add(Make<TemplatePool>(path, original->Root()));
        }
        SceneObject* effect = pool->Spawn(path);
        effect->GetTransform().SetPosition(fighter.GetTransform().Position());
        effect->GetTransform().SetRotation(fighter.GetTransform().Rotation());
        if (auto* flight = effect->GetComponent<BezierPathCtrl>()) {
            // The target lies 5 units ahead of the fighter in its own space, and is set before the
            // flight starts.
            flight->targetPos = fighter.GetTransform().PointToWorld({0, 0.8f, 5});
            flight->SetFly();
        }
        playing.push_back({effect, world.clock.time + 2.5});
    }
    void Frames(int count, bool effects, const char* pictures) {
        for (int i = 0; i < count; ++i) {
            // One new effect every fourth frame, 7.5 in a second of the world.
            if (effects && i % 4 == 0) Play(*fighters[size_t(random.Int(0, kFighters))]);
            // Despawn is called from within the test, and only for effects whose time is over; the
            // comma then yields true, which drops the entry.
            std::erase_if(playing,
                          [&](auto& one) { return one.second < world.clock.time && (pool->Despawn(one.first), true); });
            // Set right before the frame, so that spawning, despawning and saving pictures between
            // frames are booked to no stage.
            last = Now();
            world.Frame(1 / 30.0);
            ++frames;
            // Frames 29, 59 and so on give fight_00, fight_01 and so on.
            if (pictures && i % 30 == 29) {
                image::Picture picture{640, 360, world.Get<Graphics>().ReadScreen()};
                char name[300];
                std::snprintf(name, sizeof name, "%s/fight_%02d.png", pictures, i / 30);
                picture.Save(name);
            }
        }
    }
    /// Milliseconds of a frame by stage, over this many seconds.
    std::array<double, int(Stage::Count)> Measure(int seconds, bool effects, const char* pictures = nullptr) {
        // Twenty frames to settle; their times are thrown away by the reset that follows.
        Frames(20, effects, nullptr);
        spent = {}, frames = 0;
        Frames(seconds * 30, effects, pictures);
        // 0.12 s in 60 frames becomes 2 ms a frame.
        for (double& time : spent) time *= 1000.0 / frames;
        return spent;
    }
};

int main() {
    Fight fight;
    // Each round takes two seconds of each kind, so FIGHT_SECONDS=10 gives 5 rounds. Text that
    // isn't a number counts as 0 and still gives one round.
    int rounds = std::getenv("FIGHT_SECONDS") ? std::max(std::atoi(std::getenv("FIGHT_SECONDS")) / 2, 1) : 5;
    std::array<double, int(Stage::Count)> without, with;
    without.fill(1e9), with.fill(1e9);
    for (int round = 0; round < rounds; ++round) {  // in turn, and the best of each: other programs disturb both alike
        auto plain = fight.Measure(2, false), full = fight.Measure(2, true);
        for (size_t i = 0; i < with.size(); ++i)
            without[i] = std::min(without[i], plain[i]), with[i] = std::min(with[i], full[i]);
    }
    // A run of its own whose times are ignored, so pictures don't touch the table.
    if (const char* pictures = std::getenv("FIGHT_PICTURES")) fight.Measure(rounds * 2, true, pictures);
    auto& particles = fight.world.Get<Particles>();
    std::printf("%-44s%16s%10s\n", "twenty who fight, ms a frame", "without effects", "with");
    double all = 0, plain = 0, drawing = with[size_t(Stage::Draw)] - without[size_t(Stage::Draw)];
    for (size_t i = 0; i < with.size(); ++i) {
        all += with[i], plain += without[i];
        if (with[i] > 0.005) std::printf("  %-42s%16.3f%10.3f\n", Fight::kStages[i], without[i], with[i]);
    }
    // With 8 ms against 6 ms, and 1.5 ms of the difference in drawing, this prints 25 % and 0.5
    // ms. The sums include stages too short for a row.
    std::printf("  %-42s%16.3f%10.3f   effects: %.0f %%, of it %.2f ms outside drawing\n", "together", plain, all,
                100 * (all - plain) / all, all - plain - drawing);
    std::printf("  at the end %d particles of %d systems in %d draws\n", particles.drawn.particles,
                particles.drawn.systems, particles.drawn.draws);
}
