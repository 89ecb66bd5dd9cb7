/*
 * Puts entities of many kinds through a long random run and checks that no engine object and no
 * Lua reference remains. Each step may create an entity, then picks one and destroys it, changes
 * its state or moves it, while the scripts' callbacks interfere from within. A first round fills
 * whatever is made only once; the counts taken after it must equal those after a second, longer
 * round.
 */
#include <gmock/gmock.h>

#include <random>

#include "entity_test.h"

namespace ZQ::Entites {

// Each name is appended to "ZQ.Entites.Entity" to find the type, so it has to match a registered
// class.
static const char* const kinds[] = {"Monster", "Player",   "Mount",   "Portal",
                                    "Flag",    "Creation", "Terrace", "ClientEntity"};

/// Thousands of entities come, are moved in every way that scripts know, and go: by their scripts, inside their own
/// callbacks, and with their object. Afterwards nothing is left of them.
TEST(Entities, LeaveNothingBehind) {
    EntityTest test;
    auto& lua = test.Lua();
    // The seed is fixed, and the remainder is taken by hand because the standard distributions may
    // differ between libraries. A failing run can thus be repeated.
    std::mt19937 random(7);
    auto chance = [&](int count) { return int(random() % uint32_t(count)); };
    // The id decides how a script misbehaves: multiples of 5 change state inside onSkillEnd,
    // multiples of 31 destroy their entity inside playerStopMove, and odd ones forbid a move to
    // break a skill. Id 155 does all three. `gone` is set before the destruction, so a further
    // stop can't start it again.
    lua.DoString(R"(
        local class = {}
        class.__index = class
        function class:registerActor(entity) self.eModel = entity end
        function class:onSkillEnd() if self.id % 5 == 0 then self.eModel:ChangeState(1) end end
        function class:playerStopMove() if self.id % 31 == 0 and not self.gone then self.gone = true self.eModel:OnDestroyEntity() end end
        function class:checkCanMoveBreakSkill() return self.id % 2 == 0 end
        function actor(id)
            return setmetatable({ id = id, hideModel = true, position = { x = id % 50, y = 0, z = id % 7, w = id } }, class)
        end
    )");
    auto counts = [&] {
        // The frames let delayed destructions happen. Lua needs two collections, since an object
        // with a finalizer is freed only in the cycle after the one that runs it. The sweep comes
        // last, when dead Lua values no longer hold on to objects.
        test.game.Frames(5);
        lua.DoString("collectgarbage() collectgarbage()");
        lua.SweepHeldObjects(1 << 20);
        int references = 0;  // on tables and functions; free places hold numbers
        lua_State* L = lua.State();
        // lua_next takes the key and pushes the next pair, so each turn pops just the value and
        // leaves the key for the following call.
        for (lua_pushnil(L); lua_next(L, LUA_REGISTRYINDEX); lua_pop(L, 1)) references += !lua_isnumber(L, -1);
        return std::pair(engine::LiveObjectCount(), references);
    };
    engine::Ref<SceneObject> space = test.game.world.NewObject("space");
    // These references turn empty once their object is destroyed, which is why a picked entry may
    // be null.
    std::vector<Ref<Entity>> all;
    auto round = [&](int steps) {
        for (int i = 0; i < steps; ++i) {
            // The list is first filled to 20 entries; after that about every third step adds
            // another.
            if (all.size() < 20 || chance(3) == 0) {
                std::string kind = kinds[chance(int(std::size(kinds)))];
                SceneObject* object = test.game.world.NewObject("entity", space.Get());
                test.game.world.NewObject("Agent", object);
                auto* entity =
                    dynamic_cast<Entity*>(object->AddComponent(*engine::FindType("ZQ.Entites.Entity" + kind)));
                entity->OnCreateEntity(lua.Function("actor").Call<engine::LuaTable>(i));
                all.push_back(entity);
            }
            Entity* entity = all[size_t(chance(int(all.size())))].Get();
            // A dynamic_cast of a null pointer gives null, so both casts may stand before the
            // check for a dead entry.
            auto* mover = dynamic_cast<MovableEntity*>(entity);
            auto* fighter = dynamic_cast<CombatEntity*>(entity);
            float x = float(chance(60)), z = float(chance(60));
            if (!entity)
                continue;
            else if (chance(6) == 0)
                entity->OnDestroyEntity();
            else if (chance(40) == 0)
                engine::Destroy(&entity->Owner());
            else if (fighter && chance(3) == 0)
                chance(2) ? fighter->EnterSkillState() : fighter->UpdateEntityDeadState(chance(2));
            else if (mover)
                switch (chance(7)) {
                    case 0:
                        mover->ServerMoveTo(x, 0, z, x);
                        break;
                    case 1:
                        mover->NaviTo({x, 0, z, x});
                        break;
                    case 2:
                        mover->ChaseTo(x, 0, z, x);
                        break;
                    case 3:
                        mover->LockMove(chance(2));
                        break;
                    case 4:
                        mover->ForceSyncPosition(vec4(x, 0, z, x));
                        break;
                    case 5:
                        mover->ChangeFlyState(chance(2));
                        break;
                    default:
                        // Any number from 0 to 9 is tried, whether or not the present state allows
                        // the change.
                        mover->ChangeState(ENTITY_STATE(chance(10)));
                }
            // Up to twenty steps fall into the same frame, so creations, moves and destructions
            // pile up before anything is updated.
            if (i % 20 == 0) test.game.Frames(1);
            if (i % 400 == 399) {  // another map
                // Everything under `space` goes at once, including entities in the middle of a
                // move or a skill. The list is emptied with it, as its entries would all be dead.
                engine::DestroyNow(space.Get());
                space = test.game.world.NewObject("space");
                all.clear();
            }
        }
        for (auto& entity : all)
            if (entity) engine::Destroy(&entity->Owner());
        all.clear();
    };
    round(400);  // what is made once is there now
    auto before = counts();
    round(2000);
    EXPECT_EQ(counts(), before);
    EXPECT_THAT(test.game.Logged(engine::LogLevel::Assert), testing::IsEmpty());
}
}  // namespace ZQ::Entites
