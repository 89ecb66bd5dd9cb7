// What a crowd's monsters cost beside full entities with animators, and twice as many of them: whole frames without the
// drawing, all figures before a camera, round a player who walks over hills. Ratios of one run.
#include "../tests/support/crowd_world.h"
#include "engine/animation/animator.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/rendering.h"
#include "engine/navigation/nav_agent.h"
#include "entities/combat_entity.h"
#include "measure.h"

// Compares whole frames of a crowd's monsters with those of full entities, round the same walking
// player. Meadow sets up the camera and the clocks; AddEntities or AddMonsters fills it and walks
// a while; then Frame, Spread and Allocations measure, each through Walk, which moves the player
// and runs world frames. The time from the Draw stage to the Present stage adds up in drawn_,
// which the two timing methods set to zero first and subtract afterwards. main gives each group a
// Meadow of its own.
COUNT_ALLOCATIONS

using namespace engine;
using ZQ::Entites::CombatEntity;

class Meadow : public CrowdWorld {
public:
    Meadow() : CrowdWorld("crowd_bench", {"character/30001", "models/creatures/wolf.glb", "models/textures"}, true) {
        world.Get<Rendering>();
        auto* camera = world.NewObject("Camera")->AddComponent<Camera>();
        camera->Owner().tag = "MainCamera";
        camera->farPlane = 500;
        camera->GetTransform().SetPosition({0, 90, -70});
        camera->GetTransform().LookAt({0, 0, 0});
        // These two calls bracket the drawing: the extreme orders put one ahead of the other work
        // in Draw and the other behind that in Present, so drawn_ takes in what lies between.
        world.At(
            Stage::Draw, [this] { drawing_ = Now(); }, -(1 << 30));
        world.At(
            Stage::Present, [this] { drawn_ += Now() - drawing_; }, 1 << 30);
    }
    static vec3 Somewhere(float reach) {
        return {TheRandom().Float(-reach, reach), 0, TheRandom().Float(-reach, reach)};
    }
    void AddMonsters(int count) {
        for (int i = 0; i < count; ++i) {
            vec3 at = Somewhere(20);
            Come(i + 1, {at.x, Height(at) + 0.2f, at.z});
        }
        Walk(300);
    }
    void AddEntities(int count) {
        // The navigation mesh is built once over the ground, before the first agent is placed on
        // it.
        auto* surface = world.FindComponent<GroundCollider>()->Owner().AddComponent<NavMeshSurface>();
        surface->settings.cell = 0.5f;
        surface->Build();
        for (int i = 0; i < count; ++i) {
            SceneObject* object = world.NewObject("wolf");
            SceneObject* agent = world.NewObject("Agent", object);
            vec3 at = Somewhere(20);
            agent->GetTransform().SetPosition({at.x, Height(at), at.z});
            agent->AddComponent<NavMeshAgent>();
            SceneObject* figure = Framework::ResourceManager::Instantiate(
                "character/30001/prefabs/30001_skeleton.prefab", &agent->GetTransform());
            if (!figure) std::exit((std::printf("no wolf\n"), 1));
            figure->GetComponentBelow<Animator>()->SetBool("moving", true);
            auto* entity = object->AddComponent<CombatEntity>();
            LuaTable table = lua.NewTable();
            table.Set("position", vec4(agent->GetTransform().Position(), 0));
            table.Set("id", i + 1);
            entity->OnCreateEntity(table);
            entity->SetMoveSpeed(3);
            wolves_.push_back(entity);
        }
        Walk(60);
    }
    /// Seconds of a frame without its drawing: of the best half second of many, as other programs disturb.
    double Frame(int times) {
        double best = 1;
        for (int i = 0; i < times; ++i) {
            // A round is 25 frames of 0.02 s, half a second. drawn_ must start at zero in it, or
            // the drawing of earlier rounds would be subtracted too.
            drawn_ = 0;
            best = std::min(best, (bench::Seconds([&] { Walk(25); }) - drawn_) / 25);
        }
        return best;
    }
    /// How steady: of a thousand frames the one in the middle, and the one that only ten are longer than.
    std::pair<double, double> Spread() {
        std::vector<double> all;
        for (int i = 0; i < 1000; ++i) {
            drawn_ = 0;
            const double seconds = bench::Seconds([&] { Walk(1); });
            all.push_back(seconds - drawn_);
        }
        std::sort(all.begin(), all.end());
        return {all[500], all[990]};
    }
    /// In each of the crowd's own steps.
    double Allocations() {
        size_t made = 0;
        for (int i = 0; i < 200; ++i) {
            Walk(1);
            // Read after Walk, so that only the extra step called by hand is counted, not the
            // frame before it.
            size_t before = bench::allocations;
            Manager::Instance()->EachFixedStep(0.02f);
            made += bench::allocations - before;
        }
        return double(made) / 200;
    }

private:
    static double Now() {
        return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    void Walk(int frames) {
        for (int i = 0; i < frames; ++i) {
            // 0.004 radians on a circle of 12 are 0.048 units a frame, or 2.4 a second at 0.02 s a
            // frame. Once round takes about 1571 frames.
            float angle = float(++steps_) * 0.004f;
            vec3 at(std::sin(angle) * 12, 0, std::cos(angle) * 12);
            player->SetPosition({at.x, Height(at), at.z});
            if (!wolves_.empty() && steps_ % 5 == 0) {  // each finds a new way every few seconds
                vec3 to = at + Somewhere(12);
                // One wolf in 40 gets a new goal at each fifth step: step 15 gives k = 3, so
                // wolves 3, 43, 83 and so on share one. A wolf's turn returns after 200 frames, 4
                // seconds.
                for (size_t k = size_t(steps_ / 5) % 40; k < wolves_.size(); k += 40)
                    wolves_[k]->NaviTo({to.x, to.y, to.z, 0});
            }
            world.Frame(0.02);  // one step in each
        }
    }
    std::vector<CombatEntity*> wolves_;
    int steps_ = 0;
    double drawing_ = 0, drawn_ = 0;
};

int main() {
    MarkMainThread();
    // A fixed seed, so that places and goals don't differ by chance from run to run.
    TheRandom().Seed(5);
    double entities, few, many, made;
    std::pair<double, double> spread;
    {
        // The scope ends this world before the next is built, so the groups don't weigh on one
        // another.
        Meadow field;
        field.AddEntities(200);
        entities = field.Frame(100);
    }
    {
        Meadow field;
        field.AddMonsters(200);
        few = field.Frame(500), spread = field.Spread(), made = field.Allocations();
    }
    {
        Meadow field;
        field.AddMonsters(400);
        many = field.Frame(500);
    }
    std::printf("200 entities %.3f ms, 200 monsters %.3f ms, 400 monsters %.3f ms, %.2f allocations a step (none)\n",
                entities * 1e3, few * 1e3, many * 1e3, made);
    std::printf("of 1000 frames with 200 monsters: the median %.3f ms, 99 of 100 within %.3f ms\n", spread.first * 1e3,
                spread.second * 1e3);
    bench::Verdict("200 monsters of the crowd against 200 entities with animators", few / entities, 0.333);
    // Cost that grows in step with the number gives 2; growth with its square would give 4.
    bench::Verdict("400 monsters against 200", many / few, 2.2);
}
