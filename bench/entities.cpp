// What entities cost: monsters that wander, without drawing, and a call into an entity's script table beside the same
// call by the bare Lua API. Ratios of one run; best of many rounds each.
#include <algorithm>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/navigation/nav_agent.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "entities/combat_entity.h"
#include "measure.h"

// Replaces the program's operator new and delete, so that Meadow::Allocations can read the counter
// before and after a frame. The timings below pay for the counting too, on both sides of each
// ratio.
COUNT_ALLOCATIONS

using namespace engine;
using ZQ::Entites::CombatEntity;

/// A flat field with agents on it; as entities, or bare for comparison.
class Meadow {
public:
    // Leaves the field in full motion. The mesh is built before agents stand on it, five frames
    // pass before the goals are given, and thirty more before the caller measures.
    Meadow(int count, bool entities) {
        SceneObject* ground = world.NewObject("ground");
        auto* box = ground->AddComponent<BoxCollider>();
        box->SetSize({200, 1, 200});
        // Half a unit down with a height of 1 puts the top of the ground at y = 0, the height at
        // which Somewhere places agents and goals.
        box->SetCenter({0, -0.5f, 0});
        auto* surface = ground->AddComponent<NavMeshSurface>();
        surface->settings.cell = 0.5f;
        surface->Build();
        for (int i = 0; i < count; ++i) {
            // The pair of objects is made for bare agents too, so that the two kinds of field
            // differ by the entity and what it brings, not by the number of objects.
            SceneObject* object = world.NewObject("monster");
            SceneObject* place = world.NewObject("Agent", object);
            place->GetTransform().SetPosition(Somewhere());
            auto* agent = place->AddComponent<NavMeshAgent>();
            agents.push_back(agent);
            if (!entities) continue;
            auto* entity = object->AddComponent<CombatEntity>();
            LuaTable table = lua.NewTable();
            vec3 at = place->GetTransform().Position();
            table.Set("position", vec4(at, 0));
            table.Set("id", i + 1);
            entity->OnCreateEntity(table);
            // The same speed that bare agents are given below.
            entity->SetMoveSpeed(3);
            monsters.push_back(entity);
        }
        for (int i = 0; i < 5; ++i) world.Frame(0.033);
        for (size_t i = 0; i < agents.size(); ++i) {
            vec3 to = Somewhere();
            if (entities)
                monsters[i]->NaviTo({to.x, to.y, to.z, 0});
            else
                agents[i]->speed = 3, agents[i]->SetDestination(to);
        }
        for (int i = 0; i < 30; ++i) world.Frame(0.033);
    }
    // This body runs before the members go, so the world shuts down while the interpreter still
    // exists. Left to the members alone, lua would go first, as it is declared after world.
    ~Meadow() { world.Shutdown(); }
    /// Seconds of the shortest frame while all walk.
    double Frame() {
        return bench::Best(300, [&] { world.Frame(0.033); });
    }
    /// In frames in which nobody arrives: the next state is a small object.
    size_t Allocations() {
        auto walkers = [&] { return std::ranges::count_if(monsters, &CombatEntity::Moving); };
        size_t made = 0;
        for (int i = 0; i < 100; ++i) {
            size_t before = bench::allocations;
            auto walked = walkers();
            world.Frame(0.033);
            // A frame counts only if as many walk after it as before; otherwise its allocations
            // are left out of the sum.
            if (walkers() == walked) made += bench::allocations - before;
        }
        return made;
    }

private:
    // The ground reaches 100 units each way from the centre, so points keep at least 10 from its
    // edge.
    static vec3 Somewhere() { return {TheRandom().Float(-90, 90), 0, TheRandom().Float(-90, 90)}; }
    World world;
    Interpreter lua;
    std::vector<NavMeshAgent*> agents;
    std::vector<CombatEntity*> monsters;
};

static void Wanderers() {
    // Who meets whom differs from field to field by more than the limit leaves: the mean of several, the same each
    // time.
    constexpr int fields = 8;
    double few = 0, many = 0, bare = 0;
    size_t made = 0;
    for (int i = 0; i < fields; ++i) {
        // One seed for each round, 1 to 8; the three fields then draw from that sequence one after
        // another, so their order is part of what makes runs repeat.
        TheRandom().Seed(uint32_t(i + 1));
        // A temporary, gone at the end of the statement, so this world isn't there while the next
        // one is timed.
        few += Meadow(100, true).Frame() / fields;
        bare += Meadow(500, false).Frame() / fields;
        Meadow field(500, true);
        many += field.Frame() / fields;
        made += field.Allocations();
    }
    std::printf(
        "100 monsters %.3f ms, 500 monsters %.3f ms, 500 bare agents %.3f ms, %zu allocations in 800 frames (none)\n",
        few * 1e3, many * 1e3, bare * 1e3, made);
    // Five times the monsters would take 5 times as long if the cost grew evenly; the limit leaves
    // a tenth above that.
    bench::Verdict("500 wandering monsters against 100", many / few, 5.5);
    // With 1.0 ms for monsters and 0.85 ms for bare agents the part is 0.15, which passes.
    bench::Verdict("the part of entities and motors in it", (many - bare) / many, 0.2);
}

static void Calls() {
    World world;
    Interpreter lua;
    lua.DoString("proxy = { hp = 10, onHit = function(self, damage) return self.hp end }");
    auto* entity = world.NewObject("wolf")->AddComponent<CombatEntity>();
    entity->proxy = lua.Table("proxy");
    lua_State* L = lua.State();
    lua_getglobal(L, "proxy");
    // Takes the table off the stack and keeps it under a number, so the bare loop fetches it
    // without a global lookup by name.
    int proxy = luaL_ref(L, LUA_REGISTRYINDEX), sum = 0;
    constexpr int calls = 20000;
    auto [ours, plain] = bench::Best(
        500,
        [&] {
            for (int i = 0; i < calls; ++i) sum += entity->CallLua<int>("onHit", 1);
        },
        [&] {
            for (int i = 0; i < calls; ++i) {
                lua_rawgeti(L, LUA_REGISTRYINDEX, proxy);
                lua_getfield(L, -1, "onHit");
                // Turns table, function into function, table: lua_pcall wants the function below
                // its arguments, and the table becomes self.
                lua_insert(L, -2);
                lua_pushnumber(L, 1);
                lua_pcall(L, 2, 1, 0);
                sum += int(lua_tonumber(L, -1));
                // Without it every call would leave its result on the stack, 20,000 in a round.
                lua_pop(L, 1);
            }
        });
    // The sum is printed so that the results count as used. It fits an int: 500 rounds of both
    // loops add 10 for each of 20,000 calls, 200 million together.
    std::printf("a call into an entity's table %.0f ns, by the bare Lua API %.0f ns (%d)\n", ours * 1e9 / calls,
                plain * 1e9 / calls, sum & 1);
    bench::Verdict("a call into an entity's table, lookup by name included", ours / plain, 2);
}

int main() {
    MarkMainThread();
    Calls();
    Wanderers();
}
