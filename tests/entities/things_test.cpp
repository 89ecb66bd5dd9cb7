/*
 * Checks the smaller things of a scene: dropped items, areas, walls, doors, terraces, the lottery
 * wheel and a path that follows the clock. Most tests set up one object, let a number of frames
 * pass and compare where it has come to rest and what it has told its listeners or scripts. The
 * area test drives its manager from Lua, with listeners that write each notice into `said`. The
 * last test checks which names scripts can reach.
 */
#include <gmock/gmock.h>

#include "engine/physics/collider.h"
#include "engine/scene/clock.h"
#include "entities/area_manager.h"
#include "entities/boss_lottery_view.h"
#include "entities/drop_item_view.h"
#include "entities/scene_entities.h"
#include "entities/terrace.h"
#include "entities/tween_path_view.h"
#include "entity_test.h"
#include "support/script_surface.h"

namespace ZQ::Entites {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(DropItemView, FallsLiesAndFliesToWhoTakesIt) {
    EntityTest test;
    auto ground = test.game.world.NewObject("ground")->AddComponent<engine::BoxCollider>();
    ground->SetSize({50, 1, 50});
    // The box is 1 high and centred at -0.5, so its top lies exactly at y = 0.
    ground->SetCenter({0, -0.5f, 0});
    auto* item = test.game.world.NewObject("item")->AddComponent<FwGame::DropItemView>();
    std::string told;
    item->OnStayGround.Add([&](FwGame::DropItemView*) { told += "lies "; });
    item->OnStartFollow.Add([&](FwGame::DropItemView*) { told += "follows "; });
    item->OnAcquire.Add([&](FwGame::DropItemView*) { told += "taken "; });
    item->SetEndPosition(true, 3, 0, 4);
    // This way of dropping puts the item at its end position within the call; no frame has passed
    // when the event is checked.
    item->StartDrop(0);
    // exchange reads the text and empties it, so each check sees just the events since the one
    // before.
    EXPECT_EQ(std::exchange(told, ""), "lies ");
    EXPECT_EQ(item->GetTransform().Position(), vec3(3, 0, 4));

    // Equal limits take the chance out of the drop time, which makes the starting height below
    // predictable.
    item->dropTimeMin = item->dropTimeMax = 0.8f;
    item->StartDrop(2);
    EXPECT_NEAR(item->GetTransform().Position().y, 5.886f, 1e-3);
    test.game.Frames(60);
    EXPECT_EQ(std::exchange(told, ""), "lies ");

    // The third way throws the item in an arc from where it is, here from the origin to (3, 0, 4).
    // `highest` proves that it rose on the way.
    item->GetTransform().SetPosition({0, 0, 0});
    item->StartDrop(1);
    float highest = 0;
    // At most 60 * 0.02 = 1.2 s pass, longer than the drop time of 0.8 s. The loop ends early once
    // the item has reported.
    for (int i = 0; i < 60 && told.empty(); ++i) {
        test.game.Frames(1, 0.02);
        highest = std::max(highest, item->GetTransform().Position().y);
    }
    EXPECT_GT(highest, 0.5f);
    EXPECT_EQ(std::exchange(told, ""), "lies ");
    EXPECT_EQ(item->GetTransform().Position(), vec3(3, 0, 4));

    // A speed found by dividing by this time would not be finite; the item must land all the same.
    item->dropTimeMin = item->dropTimeMax = 0;  // as fast as it gets, not nowhere
    item->StartDrop(1);
    test.game.Frames(60);
    EXPECT_EQ(std::exchange(told, ""), "lies ");

    // The player stands at the origin and the item at (3, 0, 4). It floats first, then follows,
    // and ends one unit above the player's feet, at (0, 1, 0).
    item->target = test.game.world.NewObject("player");
    item->followFx = test.game.world.NewObject("light", &item->Owner());
    item->PickUp();
    EXPECT_EQ(item->Phase(), FwGame::DropItemView::DropPhase::Float);
    test.game.Frames(100);
    EXPECT_EQ(told, "follows taken ");
    EXPECT_NEAR(glm::distance(item->GetTransform().Position(), vec3(0, 1, 0)), 0, 1e-3);
    item->StartDrop(7);  // no such way: it stays where it is
    EXPECT_EQ(item->Phase(), FwGame::DropItemView::DropPhase::Droping);
}

TEST(DropItemView, LandsWhereverItFalls) {
    EntityTest test;
    auto ground = test.game.world.NewObject("slope")->AddComponent<engine::BoxCollider>();
    ground->SetSize({50, 1, 50});
    // The tilt gives each item a ground of its own height, so the y = 1 handed to SetEndPosition
    // is seldom where the surface is.
    ground->GetTransform().SetLocalEuler({7, 0, 11});
    auto roof = test.game.world.NewObject("roof")->AddComponent<engine::BoxCollider>();
    // The roof hangs over the middle of the grid, where a falling item can meet it before the
    // slope.
    roof->GetTransform().SetPosition({0, 4, 0});
    int lie = 0;
    for (int i = 0; i < 25; ++i) {
        auto* item = test.game.world.NewObject("item")->AddComponent<FwGame::DropItemView>();
        item->OnStayGround.Add([&](FwGame::DropItemView*) { ++lie; });
        // The items form a grid of five by five around the origin: number 7 gets x = (2 - 2) * 3.1
        // = 0 and z = (1 - 2) * 2.7 = -2.7.
        const float x = float(i % 5 - 2) * 3.1f, z = float(i / 5 - 2) * 2.7f;
        item->SetEndPosition(true, x, 1, z);
        item->StartDrop(2);
    }
    test.game.Frames(100);
    EXPECT_EQ(lie, 25);
}

TEST(AreaManager, TellsOfChangesInOrder) {
    EntityTest test;
    test.Lua().Globals().Set("areas", test.game.Add("ZQ.Mgr.AreaManager"));
    engine::SceneObject* hero = test.game.world.NewObject("hero");
    test.Lua().Globals().Set("hero", hero);
    // `tell` makes a listener that writes its word and the area's id, with "-" for none; "changed"
    // adds the previous area after a slash. The ids follow the places in the list: the circle is 1
    // and the field is 3. The listener is registered before layer 7 exists and must be served once
    // it does.
    test.game.Lua().DoString(R"(
        local function tell(word) return function(a, b)
            said = said .. word .. (a and a.areaId or '-') .. (word == 'changed' and '/' .. (b and b.areaId or '-') or '') .. ' '
        end end
        function listen(layer, who) areas:RegisterListener(layer, who, tell 'in', tell 'out', tell 'changed', tell 'gone') end
        listen(7, hero)   -- before there is such a layer
        local shapes = { { shape = 1, center = { x = 0, y = 9, z = 0 }, radius = 2 }, { shape = 0 },
            { shape = 2, points = { { 1, -5 }, { 9, -5 }, { 9, 5 }, { 1, 5 } }, content = 'field' } }
        function layer(additive) return { name = 'test', additive = additive, areas = shapes } end
        areas:CreateAreaLayer(7, layer(false))
    )");
    // The manager looks at its listeners once a frame, so a frame has to pass between the move and
    // the reading of `said`.
    auto at = [&](float x) {
        hero->GetTransform().SetPosition({x, 4, 0});
        test.game.Frames(1);
        return test.Said();
    };
    // The hero is at height 4 and the circle's centre at 9, farther apart than the radius of 2, so
    // height doesn't count.
    EXPECT_EQ(at(0), "in1 changed1/- ");
    // x = 1.5 lies within the circle's radius of 2 and also in the field, which begins at x = 1.
    // Area 1 comes first in the list and stays the current one, so there is nothing to tell.
    EXPECT_EQ(at(1.5f), "");  // the first one that holds it counts
    EXPECT_EQ(at(5), "out1 in3 changed3/1 ");
    EXPECT_EQ(test.Lua().DoString("return areas:CastAreaLayerById(7, { x = 8, y = 0, z = 4 }).content")[0].Text(),
              "field");
    EXPECT_TRUE(test.Lua().DoString("return areas:CastAreaLayerById(7, { x = 80, y = 0 })")[0].IsNone());
    // Removing the layer tells at once, without a frame, that the hero has left area 3 and that no
    // area has taken its place.
    test.game.Lua().DoString("areas:RemoveAreaLayer(7) areas:UnregisterListener(7, hero)");
    EXPECT_EQ(test.Said(), "out3 changed-/3 ");

    // Additive: each area for itself, and each listener for itself.
    test.game.Lua().DoString(
        "areas:CreateAreaLayer(8, layer(true)) listen(8, hero) areas:CreateAreaLayer(8, layer(true))");
    // The second layer 8 is refused with a log line, and the first one stays with its listener, as
    // the next steps show.
    EXPECT_THAT(test.game.Logged(), ElementsAre("AreaManager: AreaLayer already exist! layerId = 8"));
    EXPECT_EQ(at(5), "in3 ");
    // In an additive layer the field goes on holding the hero while he enters the circle, so there
    // is neither an "out" nor a "changed".
    EXPECT_EQ(at(1.5f), "in1 ");
    test.Lua().Globals().Set("other", test.game.world.NewObject("other"));
    test.game.Lua().DoString("other.transform.position = { x = 50, y = 0, z = 0 } listen(8, other)");
    // The second listener stands outside all areas and the hero hasn't moved: registering one must
    // not repeat notices to another.
    test.game.Frames(3);
    EXPECT_EQ(test.Said(), "");
    // He entered 3 before 1, but the areas that still hold him are reported by their place in the
    // layer.
    test.game.Lua().DoString("areas:UnregisterListener(8, hero)");
    EXPECT_EQ(test.Said(), "gone1 gone3 ") << "in the layer's order";
}

TEST(EntityRangeWall, SurroundsARectangle) {
    EntityTest test;
    auto* wall = test.Object<EntityRangeWall>();
    engine::SceneObject* agent = wall->Owner().Find("Agent");
    // The four sides have to be there before OnCreateEntity, which places and scales them by the
    // size in the table.
    for (auto* side : {&wall->frontWall, &wall->backWall, &wall->leftWall, &wall->rightWall})
        *side = test.game.world.NewObject("side", agent);
    wall->OnCreateEntity(test.Table("{ id = 3, size = { x = 10, y = 3, z = 6 }, position = { x = 0, y = 5, z = 0 } }"));
    // The given position is the foot of the wall: half the height of 3 is added to y = 5. Likewise
    // the left side stands at -10 / 2 = -5 and is as long as the rectangle is deep, 6.
    EXPECT_EQ(wall->GetClientPos(), vec3(0, 6.5f, 0));
    EXPECT_EQ(wall->leftWall->GetTransform().LocalPosition(), vec3(-5, 0, 0));
    EXPECT_EQ(wall->leftWall->GetTransform().LocalScale(), vec3(0.5f, 3, 6));
    EXPECT_EQ(wall->frontWall->Find("Trigger")->GetComponent<engine::BoxCollider>()->Size(), vec3(1, 1, 4));
}

TEST(EntityAirDoor, HasItsPlaceAndSizeWhenItsScriptsAreAsked) {
    EntityTest test;
    // The door asks for its default path while it is being created. By then registerActor must
    // have stored `it`, or the script would index nil, and the agent must already have its
    // position and scale, which the script reports as 4 and 3.
    test.Make<EntityAirDoor>(
        R"({ id = 1, position = { x = 4, y = 0, z = 0 }, scale = { x = 2, y = 3, z = 2 }, modelPath = '',
        registerActor = function(self, it) self.it = it end,
        defaultAirDoorPath = function(self)
            local agent = self.it.positionAgent.transform
            return note('path', '')(self, agent.position.x, agent.localScale.y)
        end })");
    EXPECT_EQ(test.Said(), "path(4, 3)");
}

TEST(EntityTerrace, TurnsToItsInclineAndTells) {
    EntityTest test;
    auto* terrace = test.Make<EntityTerrace>("{ id = 1, inclineX = 10, checkPlayerHeight = note('height') }");
    EXPECT_NEAR(terrace->GetCurrentIncline().x, 10, 1e-3);
    test.game.Frames(1);
    EXPECT_EQ(test.Said(), "height()");
    // The ball sits off the centre and is drawn back to it while the terrace turns. The tolerances
    // below allow for an approach that is close after 100 frames but not exact.
    terrace->SyncBall = test.game.world.NewObject("ball", terrace->positionAgent.Get());
    terrace->SyncBall->GetTransform().SetLocalPosition({1, 0, 0});  // towards a rotation of four zeros
    test.game.Frames(100);
    EXPECT_NEAR(terrace->GetCurrentIncline().z, 10, 0.05);
    EXPECT_NEAR(glm::length(terrace->GetCurrentBallPosition()), 0, 0.011f);
    EXPECT_EQ(terrace->SyncBall->GetTransform().LocalRotation(), engine::identity);
}

TEST(BossLotteryView, RestsOnTheSlotThatItWasTold) {
    EntityTest test;
    engine::SceneObject* object = test.game.world.NewObject("wheel");
    auto* view = object->AddComponent<FwGame::BossLotteryView>();
    view->rotateRoot = test.game.world.NewObject("disc", object);
    auto rests = [&] {
        // 120 frames are enough for the wheel to stop, so the angle is read at rest.
        test.game.Frames(120);
        return view->rotateRoot->GetTransform().LocalEuler().z;
    };
    // The view needs a frame to start before it can hear messages.
    test.game.Frames(1);
    test.game.Facade().SendMessageCommand("BOSS_LOTTERY_ROTATE", 7);  // from 0: one step back, 45 degrees
    EXPECT_NEAR(rests(), 45, 1e-2);
    // Asking for the slot where the wheel already rests must still end on it, at 45 degrees and
    // not one step further.
    test.game.Facade().SendMessageCommand("BOSS_LOTTERY_ROTATE", 7);  // the same again: all the way round
    EXPECT_NEAR(rests(), 45, 1e-2);
}

TEST(TweenPathView, IsWhereTheTimeOfDaySays) {
    EntityTest test;
    // The position depends on the local time of day, so the time zone is fixed along with the
    // clock.
    setenv("TZ", "UTC", 1), tzset();
    engine::SetWallClock([] { return int64_t(100'000); });
    auto* view = test.game.world.NewObject("whale")->AddComponent<FwGame::TweenPathView>();
    view->pathNodes = {{0, 0, 0}, {10, 0, 0}, {10, 0, 10}};
    test.game.Frames(1);
    // 100 s into a loop of 34.14 s: 11.72 s of the way from the third node to the first, which is 14.14 m long.
    vec3 at = view->GetTransform().Position();
    // The legs are 10, 10 and 14.14 m long and passed at 1 m/s. 100 - 2 * 34.14 leaves 31.72 s,
    // and 20 s of that go to the first two legs. On a straight line x would be about 10 * (1 -
    // 11.72 / 14.14) = 1.7; the wide bounds leave room for another curve.
    EXPECT_GT(at.x, 1);
    EXPECT_LT(at.x, 9.5f);
    // With two nodes the way there and back takes 20 s, and 100 s are exactly five such loops, so
    // the view is at the first node again.
    view->pathNodes.resize(2);
    test.game.Frames(1);
    EXPECT_EQ(view->GetTransform().Position(), vec3(0));
    // The clock is set for the whole process, so it has to be given back before other tests run.
    engine::SetWallClock(nullptr);
}

TEST(Entities, ScriptsReachThem) {
    // The names are the ones that scripts use, with their odd spellings such as DestryUnionModel,
    // so correcting one in C++ alone would break its callers and fail here.
    EXPECT_THAT(MissingFromList(R"(
ZQ.Entites.DisplayEntity: Init OnDestroyEntity CallLua ChangeModel ChangeEquips PlaySkillAnim SetAnimTrigger PlayEffect
  PlayAudioAt GetHitHeight StartBitten DrawCircleSolid SpareFuncC5 proxy positionAgent isMainPlayer model modelView id
ZQ.Entites.Entity: OnCreateEntity OnInheritEntity CallServerFunc GetMoveSkillLayer CreateTriggerView headNode
ZQ.Entites.MovableEntity: ChangeState NaviTo ServerMoveTo ChaseTo GetNearestPoint PlayerWalk isFly wingAnim CheckSwim
ZQ.Entites.CombatEntity: GetMoveSkillPos GetInstantMoveSkillPos InCombat SetSpecialIdle FrameFreeze EnableGlobalDarkWorld
ZQ.Entites.EntityPlayer: OnCreateEntity PlayJump SetJumpState OnJumpEnd IsJumping GetJumpHeight HangMount ChangeMountHang
  UnHangMount BreakLifeSkill StopLifeSkill OnLifeSkillAnimEnd OnLifeSkillGatherSoulAnim SetFacialInfo StickInputing
  ShowUnionIdentification DestryUnionModel StartMoveAnim StopMoveAnim StartFlyMove StopFlyMove StopSkillAnim BreakSkillAnim
  OnSkillEnd OnEnterSpace rebornNode
ZQ.Entites.EntityMainPlayer: OnCreateEntity OnDestroyEntity StartMoveAnim OnJumpEnd OnEnterSpace OnLeaveSpace CheckInitState
  SetCameraConfig SetCameraPosition GetCameraRatationAngle SetMainPlayerRightPosVec3 SetCameraCullingMask SetCameraShow
  SetSpeedOffset ResetMotorMove StopNavi SetRotateBeforeRoll GetFaceTo SetFaceTo DeltaFaceTo DevTeleport playerSchool
  SkillId SkillIcon SkillName SkillDescribe SkillNt SkillEnable GetCameraPluginData SetCameraPluginData ColorBlendTo
  ResetColorGrading SetSpecialCameraData ResetSpecialCameraData SetCameraEffectViewQuality SetLookAtCamera
  SetLookAtTarget PlayTransparent PlayBGM StopBGM KillBGM IsBGMPlaying OnBGMStopped SetAudioBoundHeight PlayScreenEffect
  StopScreenEffect KillScreenEffect ChangeFlyState SetFlyMode SetAutoForward IsAutoFly IsAutoFlyForwad IsInGyroFly
  IsInForwardFly HasRotateStartCamera OnFlyUpDown InitFlyParams InitFlyMaxY SetFlyProperty SetFlySound p
  forbidCameraAutoRotate flyMoving flyVertBtnSt cameraTarget uiCamera limitRecta limitRectb limitRectc isMainPlayer
  cameraView motorView
ZQ.Entites.EntityMonster: OnCreateEntity OnDestroyEntity OnEnterCombat UpdateEntityDeadState PlayRagdollDead PlayStone
  PlayDissolveInvisible RevertDissolveInvisible EnterState ExitState
ZQ.Entites.EntityGrassMonster: OnCreateEntity OnInheritEntity InitBones OnDestroyEntity CreateTriggerView GetBone
  GetNearestHitPosition IsFaceTo SetLayer headNode cameraTarget rebornNode skeletonRoot ChangeState GetMoveSkillPos
  GetInstantMoveSkillPos CreateModelView UpdateEntityDeadState UpdateEntitySwimState StartMoveAnim StopSkillAnimMove
  OnEnterIdleAnim StartBitten SkillSyncPosition SkillSyncPosition2 ForceSyncPosition ForceSyncPosition2 ChaseTo
  ChangeFlyState ChangeBoostState SetAgentPosition SetAgentLookAt PlayStone PlayDissolveInvisible RevertDissolveInvisible
  CreateTriggerObj CreateAnimatorView OnMonsterSkeletonLoaded OnModelChangeLoaded
ZQ.Entites.EntityMonsterLeader: OnCreateEntity
ZQ.Entites.EntityMount: OnCreateEntity StartMoveAnim StopMoveAnim PlayJumpAnim OnJumpEnd SetJumpState IsJumping
ZQ.Entites.EntityClientEntity: OnCreateEntity SetCapsuleRadius SetCapsuleHeight SetBoxSize SetNavMeshObstacleSize
  SetNavMeshObstacleCenter SetNavMeshObstacleEnable EnableCollider SetLayer motorView
ZQ.Entites.EntityTerrace: OnCreateEntity GetCurrentIncline GetCurrentBallPosition SyncBallPosition DisableTempGround
  inclineX inclineY SyncBall isBoss canIncline
ZQ.FwGame.TerraceBoxView: SetBroken SetFallRock OnFallRecoverEnd ForceRecover OnBoxBroken onBoxBroken
ZQ.FwGame.DropItemView: StartDrop PickUp SetEndPosition SetFollowTarget SetAutoGet SetSpawnAni SetLayer SetBoxSize
  SetCapsuleRadius SetCapsuleHeight target toplogo model groundFx followFx triggerFx gbId modelId maxMoveSpeed
  minVerticalSpeed maxVerticalSpeed minRotateSpeed maxRotateSpeed gravityFactor stayGroundTime floatGravityFactor
  floatVerticalSpeed floatTime followAcceleration followMaxSpeed maxFollowRotateSpeed dropTimeMax dropTimeMin hideModel
  OnAcquire OnStartFollow OnStayGround OnDisappear boxCollider capsuleCollider
ZQ.Mgr.DropItemManager: CreateDropItem SetDropModelState AddToplogo PickUpDropItem DestroyDropItem RegisterDropTrigger
  RegisterNpcDropTrigger InitDropPart SpawnModel OnDestroyTopLogo OnDestroyModel OnItemPickAvailable positionRoot
ZQ.Mgr.Area: layerId areaId content casted collider
ZQ.Mgr.EntityManager: Init CreateEntity CreateLocalEntity mainCamera SpareFuncA
ZQ.Mgr.AreaManager: CreateAreaLayer RemoveAreaLayer CastAreaLayerById RegisterListener UnregisterListener areaRoot
)"),
                IsEmpty());
}
}  // namespace ZQ::Entites
