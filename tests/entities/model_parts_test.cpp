/*
 * Checks that entities let go of a model's parts when it is taken away and bring their own state
 * to the next one. The fixture plays the model loader: Dress hangs a skeleton with named bones
 * under an entity and announces it, Undress announces its end and moves it far off without
 * destroying it. Because the old skeleton lives on, a pointer kept too long would give a wrong
 * answer, not a crash. The tests apply this to heights, camera, jumps, animators, bites and
 * ragdolls.
 */
#include <gmock/gmock.h>

#include "camera/camera_view.h"
#include "engine/animation/animator.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/puppet.h"
#include "entity_test.h"
#include "presentation/animator_view.h"
#include "presentation/facial_view.h"
#include "presentation/model_view.h"
#include "presentation/ragdoll_view.h"
#include "presentation/skeleton_view.h"

/// Models come from pools and go back to them: what an entity, its effects or the camera has held on to is somebody
/// else's then.
namespace ZQ::Entites {

// TEST_F needs a class derived from testing::Test; the game and the helpers such as Make and Table
// come from EntityTest.
struct ModelParts : testing::Test, EntityTest {
    /// A skeleton for the entity's model root, as its loader brings it.
    SceneObject* Dress(DisplayEntity& entity, std::initializer_list<std::pair<const char*, vec3>> bones) {
        SceneObject* skeleton = game.world.NewObject("skeleton", &entity.modelView->Owner());
        for (auto& [name, place] : bones) game.world.NewObject(name, skeleton)->GetTransform().SetLocalPosition(place);
        // The bones are in place and the view knows its root before the loaded event is sent,
        // since listeners look for bones when they hear it.
        entity.skeletonView->Init(&skeleton->GetTransform(), false);
        entity.modelView->EventSkeletonLoaded();
        return skeleton;
    }
    void Undress(DisplayEntity& entity) {
        // The root is fetched first, because it is still needed after Clear. The unload event goes
        // out while the bones are still attached, so listeners can finish with them.
        SceneObject* skeleton = &entity.skeletonView->skeletonRoot->Owner();
        entity.modelView->EventSkeletonUnload();
        entity.skeletonView->Clear();
        skeleton->SetParent(nullptr, false);
        // Far above the scene, a bone that somebody still reads stands out by its position.
        skeleton->GetTransform().SetPosition({0, 100, 0});
    }
};

TEST_F(ModelParts, HeightsAreThoseOfThePresentHead) {
    auto* player = Make<EntityPlayer>("{ id = 1, position = { x = 5, y = 0, z = 5 } }");
    EXPECT_EQ(player->GetHitHeight(true), 0);
    Dress(*player, {{"HP_head1", {0, 1.8f, 0}}, {"HP_tail", {0, 1, 0}}});
    EXPECT_FLOAT_EQ(player->GetHitHeight(true), 1.8f);
    Undress(*player);
    EXPECT_EQ(player->GetHitHeight(true), 0);
    // The new figure has a lower head and no tail, so a height or a bone remembered from the first
    // would show up as 1.8 or as a pointer that isn't null.
    Dress(*player, {{"HP_head1", {0, 1.2f, 0}}});
    EXPECT_FLOAT_EQ(player->GetHitHeight(true), 1.2f);
    EXPECT_EQ(player->GetBone("HP_tail"), nullptr);
}

TEST_F(ModelParts, TheCameraStaysWithThePlayer) {
    auto* player = Make<EntityMainPlayer>("{ id = 1, isMainPlayer = true }");
    // The agent's own target carries the same name as the bone that comes with the skeleton. The
    // camera follows the bone while there is one and returns to this target afterwards.
    player->cameraTarget = &game.world.NewObject("HP_camera_target", player->positionAgent.Get())->GetTransform();
    player->cameraView = game.world.NewObject("MainCamera")->AddComponent<FwGame::CameraView>();
    SceneObject* skeleton = Dress(*player, {{"HP_camera_target", {0, 1.5f, 0}}});
    EXPECT_TRUE(player->cameraView->lookAtTransform->IsChildOf(&skeleton->GetTransform()));
    Undress(*player);
    EXPECT_EQ(player->cameraView->lookAtTransform, player->cameraTarget);
}

TEST_F(ModelParts, AJumpEndsWithTheFigureThatJumps) {
    auto* player = Make<EntityMainPlayer>("{ id = 1, isMainPlayer = true, onJumpEnd = note('landed') }");
    SceneObject* skeleton = Dress(*player, {});
    // The animator view sits on the skeleton and leaves with it. The jump then can't end through
    // its animation, so taking the figure away has to end it, or scripts would never hear of the
    // landing.
    player->refreshAnimatorView(skeleton->AddComponent<FwGame::AnimatorView>());
    player->PlayJump(5, 10);
    game.Frames(1);
    Undress(*player);
    EXPECT_EQ(Said(), "landed()");
    EXPECT_FALSE(player->animatorView);
}

TEST_F(ModelParts, AnimatorsBeginAnewWithEachFigure) {
    // One animator passes through the hands of several entities, as a pooled figure does.
    auto* animator = game.world.NewObject("figure")->AddComponent<engine::Animator>();
    auto* first = Make<EntityPlayer>("{ id = 1 }");
    first->CreateAnimatorView(animator, true);
    first->UpdateEntityDeadState(true);
    first->SetJumpState(true);
    first->CreateAnimatorView(animator, true);  // new clothes for the same figure
    EXPECT_TRUE(first->IsJumping());
    auto* second = Make<EntityPlayer>("{ id = 2 }");
    // The first player left the animator jumping and dead; none of that may carry over to the
    // second.
    second->CreateAnimatorView(animator, true);
    EXPECT_FALSE(second->IsJumping());
    EXPECT_FALSE(second->animatorView->entityDead);
    auto* fallen = Make<EntityPlayer>("{ id = 3 }");
    // Death is kept by the entity, so an animator view made later has to take it over when it is
    // created.
    fallen->UpdateEntityDeadState(true);  // before the figure came
    fallen->CreateAnimatorView(animator, true);
    EXPECT_TRUE(fallen->animatorView->entityDead);
}

TEST_F(ModelParts, AFightThatBeganBeforeTheFigureCameGoesOnInIt) {
    auto* animator = game.world.NewObject("figure")->AddComponent<engine::Animator>();
    // The controller declares both flags so that they can be set and read. Only inCombat applies
    // to this player, and isFly shows that the other isn't switched on along with it.
    auto json =
        engine::Json::Parse(R"({"bools": ["inCombat", "isFly"], "layers": [{"name": "Base", "states": {"idle": {}}}]})",
                            "", engine::JsonRules::Written);
    animator->SetController(engine::AnimatorController::FromJson(json, ""));
    auto* player = Make<EntityPlayer>("{ id = 1 }");
    player->OnEnterCombat();
    player->CreateAnimatorView(animator, true);
    EXPECT_TRUE(animator->GetBool("inCombat"));
    EXPECT_FALSE(animator->GetBool("isFly"));
}

TEST_F(ModelParts, WhoIsFrozenStaysSoInNewClothes) {
    auto* wolf = Make<EntityMonster>("{ id = 1 }");
    auto* animator = Dress(*wolf, {})->AddComponent<engine::Animator>();
    // Dress has sent its event before the animator was added, so it is sent once more for the wolf
    // to find the animator.
    wolf->modelView->EventSkeletonLoaded();
    EXPECT_EQ(animator->speed, 1);
    wolf->StartFrameFreeze();
    // Loading again during the freeze must not set the speed back to 1.
    wolf->modelView->EventSkeletonLoaded();
    EXPECT_EQ(animator->speed, 0);
}

TEST_F(ModelParts, WingsThatAreTakenOffFlapForNobody) {
    auto* player = Make<EntityPlayer>("{ id = 1 }");
    SceneObject* wings = game.world.NewObject("wings");
    SceneObject* sword = game.world.NewObject("sword");
    player->wingAnim = wings->AddComponent<engine::Animator>();
    // The sword doesn't hold the wings' animator, so losing it changes nothing; only the loss of
    // the object that carries the animator clears the reference.
    player->LosePart(sword->GetTransform());
    EXPECT_TRUE(player->wingAnim);
    player->LosePart(wings->GetTransform());
    EXPECT_FALSE(player->wingAnim);
}

TEST_F(ModelParts, WhoIsBittenDropsWhereTheBiterEnds) {
    auto* boss = Make<EntityMonster>("{ id = 1, position = { x = 7, y = 0, z = 0 } }");
    auto* victim = Make<EntityPlayer>("{ id = 2 }");
    Dress(*boss, {{"mouth", {0, 3, 0}}});
    auto* hair = Dress(*victim, {})->AddComponent<engine::MeshRenderer>();
    // The colour is set on this renderer's own values, so a copy of the figure has to take them
    // over as well.
    hair->Values().SetColor("_Color", {1, 0, 0, 1});
    victim->StartBitten(boss, "mouth");
    EXPECT_FALSE(victim->Owner().Active());
    // While he is bitten the victim's own object is switched off, and a copy of his figure hangs
    // below the boss, where this search finds it.
    auto* copy = boss->Owner().GetComponentBelow<engine::MeshRenderer>();
    EXPECT_EQ(copy->Values().GetVector("_Color"), vec4(1, 0, 0, 1)) << "in his colours";
    // The boss loses his figure in mid-bite. The mouth was at (7, 0, 0) + (0, 3, 0) = (7, 3, 0),
    // and that is where the victim must drop; the bone itself is now at (0, 103, 0).
    Undress(*boss);
    EXPECT_EQ(vec3(victim->StopBitten()), vec3(7, 3, 0));
    EXPECT_TRUE(victim->Owner().Active());
}

TEST_F(ModelParts, WhoLivesAgainStandsUp) {
    auto* wolf = Make<EntityMonster>("{ id = 1 }");
    auto* puppet = Dress(*wolf, {})->AddComponent<engine::Puppet>();
    // The puppet was added after Dress had sent its event, so the ragdoll view is set up by hand
    // to find it.
    wolf->ragdollView->InitRagdollView();
    wolf->UpdateEntityDeadState(true);
    wolf->PlayRagdollDead(vec3(0, 5, 0), {});
    EXPECT_EQ(puppet->Mode(), engine::PuppetMode::Active);
    // Coming back to life has to switch the puppet off, or physics would go on moving the bones.
    wolf->UpdateEntityDeadState(false);
    EXPECT_EQ(puppet->Mode(), engine::PuppetMode::Disabled);
}

TEST_F(ModelParts, HearMessagesForANewId) {
    auto* entity = Make<EntityPlayer>("{ id = 1 }");
    FwGame::FacialView* face = entity->modelView->CreateFacialView();
    // The frame lets the new view start up before messages are sent to it. It belongs to id 1 at
    // first and must follow the entity to id 5, ignoring messages for the old id.
    game.Frames(1);
    entity->OnInheritEntity(Table("{ id = 5 }"));
    game.Facade().SendMessageCommand("CHANGE_FACIAL_INFO", Table("{ id = 1 }"));
    EXPECT_FALSE(face->facialInfo.isActive);
    game.Facade().SendMessageCommand("CHANGE_FACIAL_INFO", Table("{ id = 5 }"));
    EXPECT_TRUE(face->facialInfo.isActive);
}
}  // namespace ZQ::Entites
