#include <cmath>
#include <glm/geometric.hpp>

#include "camera/movement/motor_view.h"
#include "camera/movement/trigger_view.h"
#include "engine/navigation/nav_agent.h"
#include "engine/physics/rigid_body.h"
#include "entities/entity_test.h"

namespace ZQ::Entites {

using engine::vec3;
using FwGame::MotorView;
using FwGame::TriggerListener;
using FwGame::TriggerView;

/// A wolf with agent, obstacle and motor on a floor of 40 x 40 m.
class Motors : public testing::Test {
protected:
    Motors() {
        engine::SceneObject* floor = test.game.world.NewObject("Floor");
        floor->GetTransform().SetPosition({0, -0.5f, 0});
        floor->AddComponent<engine::BoxCollider>()->SetSize({40, 1, 40});
        auto* surface = test.game.world.NewObject("Mesh")->AddComponent<engine::NavMeshSurface>();
        surface->wholeScene = true;
        surface->Build();
        wolf = test.Make<CombatEntity>("{ id = 1 }");
        engine::SceneObject* agent = wolf->positionAgent.Get();
        agent->AddComponent<engine::NavMeshAgent>()->SetEnabled(false);
        agent->AddComponent<engine::NavMeshObstacle>()->SetEnabled(false);
        motor = agent->AddComponent<MotorView>();
        motor->entity = wolf;
        wolf->motorView = motor;
        motor->SetSpeed(5);
        test.game.Frames(2);
    }
    vec3 At() { return motor->GetTransform().Position(); }
    EntityTest test;
    CombatEntity* wolf;
    MotorView* motor;
};

TEST_F(Motors, WalkToAPointAndStopThere) {
    EXPECT_TRUE(motor->NaviToPosition({8, 0, 6}));
    EXPECT_EQ(At(), vec3(0)) << "from the next frame on";
    test.game.Frames(60, 0.05);
    EXPECT_NEAR(glm::distance(At(), vec3(8, 0, 6)), 0, 0.15f);
    EXPECT_EQ(wolf->GetState(), ENTITY_STATE::IDLE);
    EXPECT_FALSE(motor->NavAgent()->Enabled());
}

TEST_F(Motors, ANewWayBeginsWheneverItIsAskedForAlsoOnArrival) {
    for (int frames = 0; frames < 12; ++frames) {
        motor->StopNavigation();
        motor->GetTransform().SetPosition({0, 0, 0});
        test.game.Frames(2);
        motor->NaviToPosition({2, 0, 0});  // it arrives after some 9 frames
        test.game.Frames(frames, 0.05);
        motor->NaviToPosition({0, 0, 2});
        test.game.Frames(40, 0.05);
        EXPECT_NEAR(glm::distance(At(), vec3(0, 0, 2)), 0, 0.15f) << "after " << frames << " frames";
    }
}

TEST_F(Motors, WhoIsHiddenBeforeANewWayBeginsStillArrives) {
    motor->NaviToPosition({4, 0, 0});
    test.game.Frames(5, 0.05);
    motor->NaviToPosition({0, 0, 4});
    motor->Owner().SetActive(false);  // which ends what would have begun the way
    test.game.Frames(2, 0.05);
    motor->Owner().SetActive(true);
    test.game.Frames(60, 0.05);
    EXPECT_EQ(wolf->GetState(), ENTITY_STATE::IDLE);
    EXPECT_FALSE(motor->NavAgent()->Enabled());
}

TEST_F(Motors, AnObstacleThatIsSwitchedOffStaysDown) {
    motor->SetNavMeshObstacleEnable(true);
    motor->StopNavigation();  // which brings it up in the next frames
    motor->SetNavMeshObstacleEnable(false);
    test.game.Frames(4);
    EXPECT_FALSE(motor->GetNavMeshObstacle()->Enabled());
}

/// As when a server's words "it is here" and "it goes there" arrive together.
TEST_F(Motors, WhatIsSentOffAsItIsMadeGoes) {
    auto* late = test.Object<CombatEntity>();
    late->Owner().Children().front()->AddComponent<engine::NavMeshAgent>()->SetEnabled(false);
    late->OnCreateEntity(test.Table("{ id = 2, registerActor = function(self, it) it:SetMoveSpeed(7) end }"));
    EXPECT_EQ(late->motorView->speed(), 7) << "set before there was a motor";
    EXPECT_TRUE(late->NaviTo({8, 0, 0, 0}));
    test.game.Frames(60, 0.05);
    EXPECT_NEAR(late->GetClientPos().x, 8, 0.15f);
}

TEST_F(Motors, StoppingTakesBackAStart) {
    motor->NaviToPosition({8, 0, 6});
    motor->StopNavigation();
    test.game.Frames(10);
    EXPECT_EQ(At(), vec3(0));
}

TEST_F(Motors, WhoStandsIsAnObstacleUntilItWalks) {
    motor->SetNavMeshObstacleEnable(true);
    motor->StopNavigation();
    test.game.Frames(4);
    EXPECT_TRUE(motor->GetNavMeshObstacle()->Enabled());
    motor->StopNavigation();  // one more is under way when the walk begins
    motor->NaviToPosition({5, 0, 0});
    test.game.Frames(60);
    EXPECT_NEAR(At().x, 5, 0.15f);
    EXPECT_TRUE(motor->GetNavMeshObstacle()->Enabled());
}

TEST_F(Motors, AMissingOrDeadEntityStays) {
    wolf->ChangeState(ENTITY_STATE::DEAD);
    EXPECT_FALSE(motor->NaviToPosition({5, 0, 0}));
    motor->entity = nullptr;
    EXPECT_FALSE(motor->NaviToPosition({5, 0, 0}));
    motor->StopNavigation();
    test.game.Frames(3);
    EXPECT_EQ(At(), vec3(0));
}

TEST_F(Motors, TurnTowardsPoints) {
    EXPECT_TRUE(motor->IsFaceTo({0, 0, 5}));
    EXPECT_TRUE(motor->IsFaceTo(At())) << "its own place";
    motor->FaceToTarget({5, 0});  // no point
    test.game.Frames(2);
    EXPECT_TRUE(motor->IsFaceTo({0, 0, 5}));
    motor->FaceToTarget({5, 9, 0});
    EXPECT_FALSE(motor->IsFaceTo({5, 0, 0}));
    test.game.Frames(2);
    EXPECT_TRUE(motor->IsFaceTo({5, 0, 0}));
}

TEST_F(Motors, ShapesStandOnTheGround) {
    motor->SetCapsuleHeight(3);
    EXPECT_EQ(motor->capsuleCollider()->Center(), vec3(0, 1.5f, 0));
    motor->SetBoxSize({1, 5, 1});
    EXPECT_EQ(motor->boxCollider()->Center().y, 2.5f);
}

// --- triggers -------------------------------------------------------------------------------------------------------

class Triggers : public testing::Test {
protected:
    Triggers() {
        region = test.game.world.NewObject("Region");
        region->GetTransform().SetPosition({10, 0, 0});
        auto* view = region->AddComponent<TriggerView>();
        view->CreateSphereTrigger(2, 0);
        view->SetTrigger(77, 3);
        walker = test.game.world.NewObject("Walker");
        walker->AddComponent<engine::SphereCollider>();
        auto* body = walker->AddComponent<engine::Rigidbody>();
        body->SetKinematic(true);
        listener = walker->AddComponent<TriggerListener>();
        listener->actionTriggerEnter.Add([this](int64_t id, int type) { Say('+', id, type); });
        listener->actionTriggerExit.Add([this](int64_t id, int type) { Say('-', id, type); });
    }
    void Say(char sign, int64_t id, int type) { heard += sign + std::to_string(id) + ":" + std::to_string(type) + " "; }
    void Go(float x) {
        walker->GetTransform().SetPosition({x, 0, 0});
        test.game.Frames(3);
    }
    std::string Heard() { return std::exchange(heard, {}); }
    EntityTest test;
    std::string heard;
    engine::SceneObject *region, *walker;
    TriggerListener* listener;
};

TEST_F(Triggers, TellWhoseTheyAre) {
    Go(0);
    EXPECT_EQ(Heard(), "");
    Go(10);
    EXPECT_EQ(Heard(), "+77:3 ");
    EXPECT_EQ(listener->ActiveTriggers().size(), 1u);
    Go(0);
    EXPECT_EQ(Heard(), "-77:3 ");
    EXPECT_TRUE(listener->ActiveTriggers().empty());
}

TEST_F(Triggers, TheEndOfEitherSideLeaves) {
    Go(10);
    EXPECT_EQ(Heard(), "+77:3 ");
    AppFacade::instance()->SendMessageCommand("TRIGGER_DISABLED", region->GetComponent<TriggerView>());
    EXPECT_EQ(Heard(), "-77:3 ");
    AppFacade::instance()->SendMessageCommand("TRIGGER_DISABLED", region->GetComponent<TriggerView>());
    AppFacade::instance()->SendMessageCommand("TRIGGER_DISABLED");
    EXPECT_EQ(Heard(), "") << "once";
    Go(0), Go(10);
    Heard();
    Destroy(listener);
    test.game.Frames(2);
    EXPECT_EQ(Heard(), "-77:3 ");
}
}  // namespace ZQ::Entites
