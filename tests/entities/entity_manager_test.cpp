/*
 * Checks that the entity manager turns a kind and a script table into a registered entity, or
 * leaves nothing behind when that fails. The fixture adds a pool and a manager to a test game and
 * fills the pool with one template for each kind. A test then creates entities, compares the error
 * text that scripts would get, and counts the pool's children to find leftovers.
 */
#include "entities/entity_manager.h"

#include <gmock/gmock.h>

#include "engine/content/spawn_pool.h"
#include "entity_test.h"

namespace ZQ::Mgr {

using testing::HasSubstr;

/// With a template for each kind, an object with an agent.
struct ManagerTest : EntityTest {
    EntityManager* manager;
    engine::SpawnPool* pool;
    ManagerTest() {
        pool = dynamic_cast<engine::SpawnPool*>(game.Add("engine.SpawnPool"));
        manager = dynamic_cast<EntityManager*>(game.Add("ZQ.Mgr.EntityManager"));
        for (const char* kind : {"Wolf", "Bag", "MainPlayer", "Creation3"}) {
            engine::SceneObject* original = game.world.NewObject(kind);
            game.world.NewObject("Agent", original);
            // The original is switched off, so that it takes no part in the scene itself, and is
            // filed under the path made from its kind, such as adapter/actors/Wolf.prefab.
            original->SetActive(false);
            pool->Add(engine::Make<engine::TemplatePool>(std::string("adapter/actors/") + kind + ".prefab", original));
        }
    }
    /// What the scripts hear.
    std::string Create(const std::string& kind, const std::string& table) {
        try {
            manager->CreateEntity(kind, Table(table));
            return "";
        } catch (const engine::ScriptError& error) {
            return error.what();
        }
    }
    size_t Made() {
        // Objects that are due to be destroyed are gone only after a frame, so counting without it
        // could include them.
        game.Frames(1);
        return pool->Owner().Children().size();
    }
};

TEST(EntityManager, MakesWholeEntitiesOrNone) {
    ManagerTest test;
    // Class names are found whatever their case, as Wolf's entry shows. Bag's entry names a class
    // that is no entity: the first creation fails because of it, even though it asks for a Wolf,
    // and the same kind works on the next call.
    test.game.Lua().DoString(R"(EntityConfig = { entityTypes = {
        Wolf = "zq.entites.ENTITYMONSTER", Bag = "ZQ.Mgr.EntityManager", MainPlayer = "ZQ.Entites.EntityPlayer",
        Creation3 = "ZQ.Entites.EntityCreation" } })");
    size_t before = test.Made();
    EXPECT_THAT(test.Create("Wolf", "{ id = 1 }"), HasSubstr("entityTypes.Bag: there is no entity class"));  // once
    EXPECT_EQ(test.Made(), before);
    EXPECT_EQ(test.Create("Wolf", "{ id = 1, registerActor = note('wolf') }"), "");
    EXPECT_THAT(test.Said(), HasSubstr("wolf("));
    // The table refines the kind: there is no template for Player or Creation, but isMainPlayer
    // leads to MainPlayer and creationType 3 to Creation3.
    EXPECT_EQ(test.Create("Player", "{ id = 2, isMainPlayer = true }"), "");
    EXPECT_EQ(test.Create("Creation", "{ id = 3, creationType = 3 }"), "");
    EXPECT_EQ(test.Made(), before + 3);

    EXPECT_THAT(test.Create("Bag", "{ id = 4 }"), HasSubstr("no entity \"Bag\""));
    // An error in registerActor reaches the caller, while an entity that ends itself there, or an
    // empty kind, is no error. The count below shows that none of them leaves an object.
    EXPECT_THAT(test.Create("Wolf", "{ id = 5, registerActor = function() error('ouch') end }"), HasSubstr("ouch"));
    EXPECT_EQ(test.Create("Wolf", "{ id = 6, registerActor = function(self, e) e:OnDestroyEntity() end }"), "");
    EXPECT_EQ(test.Create("", "{ id = 7 }"), "");
    EXPECT_EQ(test.Made(), before + 3);
}
}  // namespace ZQ::Mgr
