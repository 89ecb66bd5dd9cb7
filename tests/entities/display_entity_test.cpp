/*
 * Checks how an entity works with the Lua table bound to it: calling its functions, converting its
 * fields, and answering when a function, a field, a view or the table itself is absent. An entity
 * is either given its table by hand through `proxy` or bound through OnCreateEntity, which also
 * registers it with the scripts. Results are then compared with return values, with the text in
 * `said` and with the game's log. Reading `Said()` empties that text, so the order of the
 * expectations matters. The last tests cover an entity that ends inside its own callback and the
 * sharing of a trigger view.
 */
#include <gmock/gmock.h>

#include "entity_test.h"

namespace ZQ::Entites {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(DisplayEntity, CallsWhatTheTableHasAtThatMoment) {
    EntityTest test;
    auto* entity = test.Object<DisplayEntity>();
    // `hit` sits in the table itself and `base` only behind the metatable's `__index`, so a raw
    // lookup would miss the second. Both get the table as `self`: with hp 5, `hit(2)` gives 5 - 2
    // = 3.
    entity->proxy = test.Table(
        "setmetatable({ hp = 5, hit = function(self, n) return self.hp - n end }, "
        "{ __index = { base = function(self) return self.hp end } })");
    EXPECT_EQ(entity->CallLua<int>("hit", 2), 3);
    EXPECT_EQ(entity->CallLua<int>("base"), 5);  // classes keep their functions in a parent table
    // A missing function and a field that is a number both yield the neutral value of the return
    // type, and the empty log below shows that neither counts as an error.
    EXPECT_EQ(entity->CallLua<int>("missing", 2), 0);
    EXPECT_EQ(entity->CallLua<int>("hp"), 0);  // no function
    // `hit` is replaced after it has already been called once. An error raised inside the script
    // function comes out as a ScriptError; it isn't turned into a neutral value.
    entity->proxy.Set("hit", test.Table("{ f = function() error('ouch') end }").Get<engine::LuaFunction>("f"));
    EXPECT_THROW(entity->CallLua("hit"), engine::ScriptError);
    EXPECT_THAT(test.game.Logged(), ElementsAre());

    // After this the table no longer answers: `hp` was 5, yet the fallback 9 comes back. Only the
    // call leaves a line in the log, the field read adds none.
    entity->OnDestroyEntity();
    EXPECT_FALSE(entity->CallLua<bool>("hit"));
    EXPECT_EQ(entity->GetField("hp", 9), 9);
    EXPECT_THAT(test.game.Logged(engine::LogLevel::Info),
                ElementsAre("Error when call func CallLua, proxy is null! obj:entity"));
}

TEST(DisplayEntity, ReadsFieldsAsFreelyAsScriptsWriteThem) {
    EntityTest test;
    auto* entity = test.Object<DisplayEntity>("wolf");
    // Several values have another Lua type than the one they are read as: `model` is text read as
    // a number, `text` a number read as a string, and `at` a list read as a vector.
    entity->proxy = test.Table(
        "{ yes = 1, no = false, model = '30', text = 7, at = { 1, 2, 3 }, "
        "place = { x = 1, z = 3, w = 90 }, wrong = {}, id = '9007199254740993' }");
    EXPECT_TRUE(entity->GetField("yes", false));
    // A `false` that is present counts as a value and becomes 0; the fallback 5 is for fields that
    // are missing.
    EXPECT_EQ(entity->GetField("no", 5), 0);
    EXPECT_EQ(entity->GetField("model", 0), 30);
    EXPECT_EQ(entity->GetField("text", "?"), "7");
    EXPECT_EQ(entity->GetField("at", vec3(0)), vec3(1, 2, 3));
    // This is 2^53 + 1, which a double can't hold, so the text has to be turned into an integer
    // without passing through a floating-point number.
    EXPECT_EQ(entity->GetField<int64_t>("id"), 9007199254740993);
    EXPECT_EQ(entity->GetField("missing", 2.5f), 2.5f);
    EXPECT_THAT(test.game.Logged(), ElementsAre());
    // A missing field gives the fallback silently, but one that is there and can't be converted
    // also logs a line with the names of the object and the field.
    EXPECT_EQ(entity->GetField("wrong", vec3(4)), vec3(4));
    EXPECT_EQ(entity->GetField("at", 3), 3);
    EXPECT_THAT(test.game.Logged(), ElementsAre(AllOf(HasSubstr("wolf"), HasSubstr("\"wrong\"")), HasSubstr("\"at\"")));
}

TEST(DisplayEntity, AnswersNeutrallyWithoutViews) {
    EntityTest test;
    auto* entity = test.Object<DisplayEntity>();
    // Neither a table nor views were set up here. Getters answer with a neutral value and actions
    // do nothing without a word, except PlayEffect, which logs.
    EXPECT_EQ(entity->PlayAudio("x", {}, false), -1);
    EXPECT_EQ(entity->GetModelID(), 0);
    EXPECT_EQ(entity->GetBone("HP_head1"), nullptr);
    EXPECT_EQ(entity->GetHitHeight(true), 0);
    EXPECT_EQ(vec3(entity->GetBonePos("x")), vec3(0));
    EXPECT_FALSE(entity->JudgeHaveWeaponAnimator());
    entity->SetModelVisible(false), entity->PlaySkillAnim("a", 0, 1, true), entity->ChangeModelColor();
    EXPECT_THAT(test.game.Logged(), ElementsAre());
    entity->PlayEffect("burn", {});
    EXPECT_THAT(test.game.Logged(), ElementsAre("effectView is null"));
}

TEST(Entity, BindsItsTableAndRegisters) {
    EntityTest test;
    // The id is written as text because doubles of this size lie 1024 apart, so a floating-point
    // number would change its last digits.
    auto* entity = test.Make<Entity>(
        "{ id = '9223372036854775000', registerActor = note('register'), onModelLoaded = note('model'), "
        "server = { lockTarget = function(id) said = said .. 'lock ' .. id end } }");
    EXPECT_EQ(entity->id, 9223372036854775000);
    EXPECT_EQ(entity->Owner().name, "9223372036854775000");
    EXPECT_THAT(test.Said(), HasSubstr("register("));
    EXPECT_EQ(entity->positionAgent->name, "Agent");
    EXPECT_NE(entity->positionRoot, nullptr);
    // Functions under `server` are called without a `self`, so the 3 arrives as the first
    // parameter. The exact text is expected because the earlier `Said()` has emptied `said`.
    entity->CallServerFunc("lockTarget", {3});
    EXPECT_EQ(test.Said(), "lock 3");
    entity->CallServerFunc("unlock", {});
    EXPECT_THAT(test.game.Logged(), ElementsAre("Entity call unknown server func unlock"));

    entity->SetAgentPosition(vec4(1, 2, 3, 90));
    EXPECT_EQ(vec4(entity->GetCurrentPosition()), vec4(1, 2, 3, 90));
    // The target has the same x and a larger z, so the heading in w goes from 90 to 0; the height
    // of 50 has no part in it.
    entity->SetAgentLookAt(vec4(1, 50, 9, 0));  // above it: it stays upright
    EXPECT_NEAR(entity->GetCurrentPosition().w, 0, 1e-3);
    entity->OnInheritEntity(test.Table("{ id = 5, registerActor = note('again') }"));
    EXPECT_EQ(entity->Owner().name, "5");
    EXPECT_THAT(test.Said(), HasSubstr("again("));
}

TEST(Entity, CallsNothingAfterItsEnd) {
    for (const char* end : {"entity:OnDestroyEntity()", "engine.SceneObject.DestroyNow(entity.object)"}) {
        EntityTest test;
        Ref<Entity> entity = test.Make<Entity>("{ id = 1 }");
        test.Lua().Globals().Set("entity", entity.Get());
        // registerActor ends the entity while OnInheritEntity is still running. The model callback
        // must then be skipped, so `said` stays empty whether the entity or its whole object was
        // ended.
        test.game.Lua().DoString(std::string("entity:OnInheritEntity { onModelLoaded = note('late'), registerActor = "
                                             "function() ") +
                                 end + " end }");
        EXPECT_EQ(test.Said(), "") << end;
        // A frame passes first, so that a destruction put off until then has happened when the
        // reference is tested.
        test.game.Frames(1);
        EXPECT_FALSE(entity) << end;
    }
}

TEST(Entity, MakesOneTriggerForEachParent) {
    EntityTest test;
    auto* entity = test.Make<Entity>("{ id = 1 }");
    auto* view = entity->CreateTriggerView(3);
    ASSERT_NE(view, nullptr);
    // The second call hands back the view that the first one made, although it asks with another
    // number.
    EXPECT_EQ(entity->CreateTriggerView(4), view);
    EXPECT_EQ(entity->positionAgent->Find("Trigger")->Layer(), 23);
}
}  // namespace ZQ::Entites
