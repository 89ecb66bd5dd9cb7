/*
 * Drives monsters, players and the grass monster through their lives without a server or a screen.
 * EntityTest supplies the world and the Lua state: Make builds an entity from a Lua table, Frames
 * lets time pass, Logged holds complaints and Said what scripts noted down. Many calls go through
 * Lua on purpose, since scripts may pass bad numbers or destroy an entity in the middle of its own
 * method. Destruction takes effect in a later frame at times, so a Ref, which turns empty with its
 * object, tells whether the entity is gone.
 */
#include <gmock/gmock.h>

#include "assets/task_queue.h"
#include "camera/movement/player_motor_view.h"
#include "engine/animation/animator.h"
#include "entity_test.h"
#include "presentation/animator_view.h"
#include "presentation/model_view.h"

namespace ZQ::Entites {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(MovableEntity, StandsWhereTheServerPutsItAtOnce) {
    EntityTest test;
    auto* wolf = test.Make<EntityMonster>("{ id = 1, position = { x = 1, y = 2, z = 3, w = 90 }, modelScale = 2 }");
    EXPECT_EQ(vec4(wolf->GetCurrentPosition()), vec4(1, 2, 3, 90));
    EXPECT_EQ(wolf->positionAgent->GetTransform().LocalScale(), vec3(2));
    wolf->ServerMoveTo(4, 5, 6, 45);
    // The client position is the server's point as soon as the call returns, although the state is
    // still that of moving.
    EXPECT_EQ(wolf->GetClientPos(), vec3(4, 5, 6));
    EXPECT_TRUE(wolf->NaviMoving());
    wolf->LockMove(true);
    EXPECT_TRUE(wolf->MoveLocked());
    // While the lock holds, a change to the moving state is refused, but the point last told by
    // the server is kept.
    EXPECT_FALSE(wolf->ChangeState(ENTITY_STATE::NAVI_MOVE));
    EXPECT_EQ(vec3(wolf->serverPos), vec3(4, 5, 6));
    wolf->LockMove(false);
    // Lifting the lock doesn't take up the interrupted move.
    EXPECT_EQ(wolf->GetState(), ENTITY_STATE::IDLE);
    wolf->isFreeFall = true;  // skills keep its height then
    // The 9 is ignored and the 5 from the last ServerMoveTo stays.
    wolf->SkillSyncPosition(vec4(0, 9, 0, 0));
    EXPECT_EQ(wolf->GetClientPos(), vec3(0, 5, 0));
    // -0.1 is the answer when no path is found; a script that asks for the path itself gets nil.
    EXPECT_FLOAT_EQ(wolf->CalculatePathDis(3, 0, 3), -0.1f);  // there is no mesh to walk on
    test.Lua().Globals().Set("wolf", wolf);
    EXPECT_TRUE(test.Lua().DoString("return wolf:CalculatePath({ x = 3, y = 0, z = 3 })").at(0).IsNone());
}

TEST(MovableEntity, GoesToNoPlaceThatIsNone) {
    EntityTest test;
    // 0 / 0 is NaN in Lua. The entity is still made: each bad field is logged by name with the
    // entity's id, and the position stays at zero.
    auto* wolf = test.Make<EntityMonster>("{ id = 1, position = { x = 0 / 0, y = 2, z = 3 }, modelScale = 'big' }");
    EXPECT_EQ(wolf->GetClientPos(), vec3(0));
    EXPECT_THAT(test.game.Logged(), ElementsAre(AllOf(HasSubstr("id 1"), HasSubstr("\"position\"")),
                                                AllOf(HasSubstr("id 1"), HasSubstr("\"modelScale\""))));
    // A valid move comes first, so that there is a place, a server position and a state which the
    // refused moves could spoil.
    wolf->ServerMoveTo(4, 5, 6, 45);
    wolf->ChangeState(ENTITY_STATE::IDLE);
    vec4 place = wolf->GetCurrentPosition();
    test.Lua().Globals().Set("wolf", wolf);
    // NaN and infinity, in the coordinates and in the angle, as plain numbers and as tables: each
    // entry point must log one line and change nothing.
    for (const char* move : {"ServerMoveTo(0 / 0, 0, 0, 0)", "ServerMoveTo(1, 2, 3, 0 / 0)", "ChaseTo(1 / 0, 0, 0, 0)",
                             "ForceSyncPosition({ 0 / 0, 0, 0, 0 })", "SkillSyncPosition2(0, 1 / 0, 0, 0)",
                             "SetAgentPosition({ 0, 0, 0 / 0, 0 })"}) {
        test.game.Lua().DoString(std::string("wolf:") + move);
        EXPECT_THAT(test.game.Logged(), ElementsAre(HasSubstr("is no place"))) << move;
        EXPECT_EQ(vec4(wolf->GetCurrentPosition()), place) << move;
        EXPECT_EQ(wolf->serverPos, vec4(4, 5, 6, 45)) << move;
        EXPECT_EQ(wolf->GetState(), ENTITY_STATE::IDLE) << move;
    }
    // A skill towards nowhere ends where it starts.
    vec4 target(1, INFINITY, 0, 0);
    EXPECT_FALSE(wolf->GetInstantMoveSkillPos({4, 5, 6}, target, 1));
    EXPECT_EQ(vec3(target), vec3(4, 5, 6));
}

TEST(MovableEntity, LooksRoundInFewSteps) {
    EntityTest test;
    auto* wolf = test.Make<EntityMonster>("{ id = 1, position = { x = 1, y = 2, z = 3 } }");
    // As steps of a search these values would lead to no end or to a vast number of rounds, so the
    // entity's own place has to come back instead.
    for (float interval : {0.0f, 1e-9f, -1e-9f, NAN, INFINITY})  // nothing is free for more than it looks for
        EXPECT_EQ(wolf->GetNearestPoint(0, 1, 2, interval), vec3(1, 2, 3)) << interval;
}

TEST(EntityMonster, ChangesNoModelWhoseViewsWereTakenApart) {
    for (const char* view : {"modelLoader", "skeletonView", "shaderView"}) {
        EntityTest test;
        auto* wolf = test.Make<EntityMonster>("{ id = 1, modelId = 3 }");  // on its way
        test.Lua().Globals().Set("wolf", wolf);
        // One view is destroyed while the model loads, then four kinds of change follow: another
        // model, the same id as an item, a description without an id, and hiding. Whichever view
        // was taken, the loader must be gone in the end.
        test.game.Lua().DoString(std::string("engine.SceneObject.DestroyNow(wolf.modelView.") + view + R"()
            for _, model in ipairs { { modelId = 4 }, { modelId = 3, isItem = true }, { modelInfo = { physique = 1 } },
                                     { hideModel = true } } do wolf:ChangeModel(model) end)");
        test.game.Frames(3);
        EXPECT_FALSE(wolf->modelView->modelLoader) << view;
    }
}

TEST(EntityMonster, MayGetItsModelViewAnewWhileItLoads) {
    EntityTest test;
    test.Lua().Globals().Set("wolf", test.Make<EntityMonster>("{ id = 1, modelId = 3 }"));
    // The first load is still under way when Initialize runs again. Its task must be settled all
    // the same, or IsAllTaskFinished would stay false.
    test.game.Lua().DoString("wolf.modelView:Initialize(1, wolf.modelView.modelRoot, wolf)");
    test.game.Frames(3);
    EXPECT_TRUE(test.Lua().DoString("return wolf.modelView:IsAllTaskFinished()").at(0).Bool());
}

TEST(EntityPlayer, HasNoFaceWithoutAPlaceForItsModel) {
    EntityTest test;
    test.Lua().Globals().Set("player", test.Make<EntityPlayer>("{ id = 1 }"));
    // The face needs modelRoot as its place, so without one SetFacialInfo creates no view.
    test.game.Lua().DoString("player.modelView.modelRoot = nil player:SetFacialInfo {}");
    EXPECT_TRUE(test.Lua().DoString("return player.modelView.facialView").at(0).IsNone());
}

TEST(MovableEntity, MayEndInTheMiddleOfItsMoves) {
    const char* const moves[] = {"AnimPositionChange({ x = 0.1, y = 0, z = 0 })", "StopMoveAnim()", "StartMoveAnim()",
                                 "ServerMoveTo(1, 0, 1, 0)", "ChaseTo(1, 0, 1, 0)"};
    for (const char* move : moves) {
        EntityTest test;
        // A plain pointer would dangle once a callback has destroyed the player; the Ref turns
        // empty and can still be tested.
        Ref<EntityPlayer> player = test.Make<EntityPlayer>("{ id = 1 }");
        test.Lua().Globals().Set("player", player.Get());
        // Each callback into the scripts destroys the player, so the C++ method that made the call
        // returns into an object that has gone. One move may make several callbacks, hence the
        // question whether the player is gone already.
        test.game.Lua().DoString(R"(
            player:EnterSkillState()
            local function finish()
                if not engine.gone(player) then engine.SceneObject.DestroyNow(player.object) end
                return 1
            end
            for _, call in ipairs { 'checkSkillAnimMoveDistance', 'onSkillEnd', 'playerStartMove', 'playerStopMove',
                                    'checkCanMoveBreakSkill' } do player.proxy[call] = finish end
            player:)" + std::string(move));
        test.game.Frames(2);
        EXPECT_FALSE(player) << move;
    }
}

TEST(EntityPlayer, JumpsAndLandsWithItsOwnPhysics) {
    EntityTest test;
    auto* player = test.Make<EntityPlayer>("{ id = 1, position = { x = 0, y = 3 } }");
    player->PlayJump(5, 10);
    EXPECT_FALSE(player->IsJumping());  // without an animator it doesn't
    player->refreshAnimatorView(player->positionAgent->AddComponent<FwGame::AnimatorView>());
    player->PlayJump(5, 10);
    EXPECT_TRUE(player->IsJumping());
    test.game.Frames(1, 0.1);
    // Gravity is taken off before the step: 5 - 10 * 0.1 = 4, and 4 * 0.1 lifts the player from 3
    // to 3.4.
    EXPECT_NEAR(player->GetClientPos().y, 3 + (5 - 1) * 0.1f, 1e-4);
    float highest = 0;
    for (int i = 0; i < 20 && player->IsJumping(); ++i) {
        highest = std::max(highest, player->GetClientPos().y);
        test.game.Frames(1, 0.1);
    }
    // With steps of 0.1 the speeds are 4, 3, 2, 1 and 0, which add up to a rise of 1 from the
    // height of 3. The exact curve would reach 4.25.
    EXPECT_NEAR(highest, 4, 0.15);
    EXPECT_FALSE(player->IsJumping());
    player->ChangeFlyState(true);
    float height = player->GetClientPos().y;
    player->PlayJump(5, 10);
    test.game.Frames(1, 0.1);  // in the air already: it ends without a step
    EXPECT_FALSE(player->IsJumping());
    EXPECT_EQ(player->GetClientPos().y, height);
}

TEST(EntityMonster, EndsWhenItsTimeHasCome) {
    EntityTest test;
    // The delay is in milliseconds: after 15 * 0.05 = 0.75 seconds the wolf is still there, after
    // 1.25 it isn't.
    auto* wolf = test.Make<EntityMonster>("{ id = 1, delayDestruction = 1000 }");
    Ref<EntityMonster> alive = wolf;
    wolf->OnDestroyEntity();
    EXPECT_EQ(wolf->positionAgent->GetTransform().LocalScale(), vec3(0));  // gone from sight
    test.game.Frames(15, 0.05);
    EXPECT_TRUE(alive);
    // If this call started the delay anew, the wolf would last until 1.75 seconds and the check
    // below would fail.
    wolf->OnDestroyEntity();  // again changes nothing
    test.game.Frames(10, 0.05);
    EXPECT_FALSE(alive);
    alive = test.Make<EntityMonster>("{ id = 3, delayDestruction = 1000 }");
    alive->OnDestroyEntity();
    alive->Owner().SetActive(false);  // time stands still for it: it goes at once
    test.game.Frames(1);
    EXPECT_FALSE(alive);
    // Without a delay the entity is gone after the next frame.
    alive = test.Make<EntityMonster>("{ id = 2 }");
    alive->OnDestroyEntity();
    test.game.Frames(1);
    EXPECT_FALSE(alive);
}

TEST(EntityMonster, DissolvesSoLongAfterItsDeathHoweverOftenThatIsTold) {
    EntityTest test;
    // The metatable notes each reading of delayDie, so the notes tell how often the countdown was
    // set up.
    auto* wolf = test.Make<EntityMonster>(R"(setmetatable({ id = 1 }, { __index = function(_, field)
        if field == 'delayDie' then said = said .. 'counts ' return 3000 end
    end }))");
    wolf->UpdateEntityDeadState(true);
    test.game.Frames(5);
    wolf->UpdateEntityDeadState(true);
    // Being told of the same death twice reads the delay once. Said also empties the notes, so the
    // next check covers only what follows.
    EXPECT_EQ(test.Said(), "counts ");
    // Coming back to life ends that countdown, and the next death reads the delay again.
    wolf->UpdateEntityDeadState(false);
    wolf->UpdateEntityDeadState(true);
    EXPECT_EQ(test.Said(), "counts ");
}

TEST(EntityGrassMonster, IsItsOwnObject) {
    EntityTest test;
    auto* grass = test.Object<EntityGrassMonster>("grass");
    for (const char* bone : {"HP_head1", "HP_right_hit", "HP_left_hit", "HP_back_hit"})
        test.game.world.NewObject(bone, &grass->Owner());
    grass->Owner().Find("HP_right_hit")->GetTransform().SetLocalPosition({4, 0, 0});
    test.Lua().Globals().Set("grass", grass);
    // The component sits on an object that exists already. It takes over the id, but neither calls
    // registerActor nor renames the object.
    test.game.Lua().DoString("grass:OnCreateEntity({ id = 9, registerActor = note('register') })");
    EXPECT_EQ(test.Said(), "");
    EXPECT_EQ(grass->id, 9);
    EXPECT_EQ(grass->Owner().name, "grass");
    EXPECT_EQ(grass->headNode()->Owner().name, "HP_head1");
    // The right node is at x = 4 and the others are at 0, so from x = 3 the distances are 1 and 3.
    EXPECT_EQ(grass->GetNearestHitPosition({3, 0, 0})->Owner().name, "HP_right_hit");
    EXPECT_EQ(grass->GetNearestHitPosition({0, 0, 0})->Owner().name,
              "HP_left_hit");  // the first of two that are as near
    // The change is reported as done, yet the grass never enters the skill state.
    EXPECT_TRUE(grass->ChangeState(ENTITY_STATE::SKILL));
    EXPECT_FALSE(grass->IsSkillState());
    Ref<SceneObject> object = &grass->Owner();
    grass->OnDestroyEntity();
    test.game.Frames(1);
    // The component goes and its object stays, unlike the entities that Make builds.
    EXPECT_TRUE(object && !object->GetComponent<EntityGrassMonster>());
}

TEST(EntityMainPlayer, ANewOneTakesThePlaceOfTheLast) {
    EntityTest test;
    test.game.Lua().DoString("function zq.onMessageOld(name) said = said .. name .. ' ' end");
    // Registers both messages for Lua, which then arrive in onMessageOld and are noted in their
    // order.
    test.game.Facade().RegisterLuaCommand({"MAIN_PLAYER_CREATE", "MAIN_PLAYER_DESTROY"});
    Ref<EntityMainPlayer> first = test.Make<EntityMainPlayer>("{ id = 1, isMainPlayer = true }");
    EXPECT_EQ(EntityMainPlayer::p, first);
    EXPECT_EQ(first->Owner().name, "entity");
    Ref<EntityMainPlayer> second = test.Make<EntityMainPlayer>("{ id = 2, isMainPlayer = true }");
    EXPECT_EQ(EntityMainPlayer::p, second);
    // The old player is signed off before the new one is announced, so scripts never see two at
    // once.
    EXPECT_EQ(test.Said(), "MAIN_PLAYER_CREATE MAIN_PLAYER_DESTROY MAIN_PLAYER_CREATE ");
    first->OnDestroyEntity();  // by scripts that clean up, too
    // The first player was signed off when it was replaced; ending it now must not send the
    // message twice or clear p, which belongs to the second.
    EXPECT_EQ(test.Said(), "");
    test.game.Frames(1);
    EXPECT_FALSE(first);
    // One that its scripts end at once takes nobody's place.
    test.Make<EntityMainPlayer>("{ id = 3, registerActor = function(self, e) e:OnDestroyEntity() end }");
    test.game.Frames(1);
    EXPECT_EQ(test.Said(), "");
    EXPECT_EQ(EntityMainPlayer::p, second);
    EXPECT_EQ(second->GetSkillData<int>(1, "range", 5), 0);  // no script answers: not the fallback
    test.Lua().Globals().Set("player", second.Get());
    for (const char* offset : {"0.5, 1", "{ x = 0.5, y = 1 }", "{ 0.5, 1 }"}) {
        test.Lua().DoString("player:SetSpeedOffset(" + std::string(offset) + ")");
        // The exchange sets the offset back to zero, so each way of writing it has to set the
        // value itself.
        EXPECT_EQ(std::exchange(second->playerMotorView()->_speedOffset, {}), engine::vec2(0.5f, 1)) << offset;
    }
    second->SetFaceTo(40), second->DeltaFaceTo(-50);
    // 40 - 50 = -10, which is brought into the range of a full turn as 350.
    EXPECT_NEAR(second->GetFaceTo(), 350, 1e-3);
    second->OnDestroyEntity();
    test.game.Frames(1);
    // The player in charge clears p when it ends, so nothing points to a destroyed entity.
    EXPECT_FALSE(EntityMainPlayer::p);
}
}  // namespace ZQ::Entites
