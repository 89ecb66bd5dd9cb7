#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/physics/character_controller.h"
#include "engine/physics/rigid_body.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using namespace engine;

namespace {
std::string told;
}
class TriggerTeller : public Component, public TriggerEvents {
public:
    bool destroys = false;
    void WhenTriggerEntered(Collider& other) override {
        told += "+" + Owner().name + other.Owner().name + " ";
        if (destroys) Destroy(&other.Owner()), DestroyNow(&Owner());
    }
    void EachTriggerStep(Collider& other) override { told += "."; }
    void WhenTriggerExited(Collider& other) override { told += "-" + Owner().name + other.Owner().name + " "; }
};
DESCRIBE(TriggerTeller) {
    type.Base<Component>();
}

namespace {
struct Stage2 {
    World world;
    CharacterController* player;
    SceneObject* region;
    Stage2() {
        told.clear();
        player = world.NewObject("P")->AddComponent<CharacterController>();
        player->Owner().AddComponent<TriggerTeller>();
        region = world.NewObject("R");
        auto* box = region->AddComponent<BoxCollider>();
        box->SetSize({4, 4, 4}), box->SetTrigger(true);
        region->AddComponent<TriggerTeller>();
        player->GetTransform().SetPosition({10, 0, 0});
    }
    std::string Step() {
        told.clear();
        world.Frame(0.02001);
        return told;
    }
};
}  // namespace

TEST(Triggers, BothSidesAreToldInTheFixedStep) {
    Stage2 s;
    EXPECT_EQ(s.Step(), "");
    s.player->GetTransform().SetPosition({1, 0, 0});
    EXPECT_EQ(s.Step(), "+PR +RP ");
    EXPECT_EQ(s.Step(), "..");
    s.player->GetTransform().SetPosition({5, 0, 0});
    EXPECT_EQ(s.Step(), "-PR -RP ");
    // Layers that don't meet; two that don't move.
    s.player->Owner().SetLayer(20), s.region->SetLayer(23);
    s.world.Get<Physics>().SetLayersMeet(20, 23, false);
    s.player->GetTransform().SetPosition({1, 0, 0});
    EXPECT_EQ(s.Step(), "");
    SceneObject* still = s.world.NewObject("S");
    still->AddComponent<SphereCollider>();
    EXPECT_EQ(s.Step(), "");
    still->AddComponent<Rigidbody>()->SetKinematic(true);
    EXPECT_EQ(s.Step(), "+RS ");
}

TEST(Triggers, WhoGoesInsideLeavesNobodyAndMayEndBothSides) {
    Stage2 s;
    s.player->GetTransform().SetPosition({1, 0, 0});
    s.Step();
    s.region->GetComponent<BoxCollider>()->SetEnabled(false);
    EXPECT_EQ(s.Step(), "") << "no exit from what was switched off";
    s.region->GetComponent<BoxCollider>()->SetEnabled(true);
    EXPECT_EQ(s.Step(), "+PR +RP ");
    Ref<SceneObject> player = &s.player->Owner();
    s.player->SetEnabled(false);
    s.Step();
    s.player->Owner().GetComponent<TriggerTeller>()->destroys = true;
    s.player->SetEnabled(true);
    EXPECT_EQ(s.Step(), "+PR ");
    EXPECT_FALSE(player);
    EXPECT_EQ(s.Step(), "");
}

TEST(Bodies, ARagdollFallsHoldsTogetherAndComesToRest) {
    World world;
    world.NewObject("Floor")->AddComponent<BoxCollider>()->SetSize({50, 0.2f, 50});
    std::vector<Rigidbody*> bones;
    SceneObject* parent = nullptr;
    for (int i = 0; i < 6; ++i) {
        SceneObject* bone = world.NewObject("Bone", parent);
        bone->GetTransform().SetPosition({float(i) * 0.4f, 3, 0});
        auto* shape = bone->AddComponent<CapsuleCollider>();
        shape->SetDirection(0), shape->SetHeight(0.36f), shape->SetRadius(0.08f), shape->SetCenter({0.2f, 0, 0});
        bones.push_back(bone->AddComponent<Rigidbody>());
        bones.back()->angularDrag = 0.85f;
        if (parent) {
            auto* joint = bone->AddComponent<CharacterJoint>();
            joint->connectedBody = bones[size_t(i) - 1];
        }
        parent = bone;
    }
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    bones[2]->AddForce({0, 2, 3}, ForceMode::VelocityChange);
    float open = 0;
    bool slept = false;
    for (int frame = 0; frame < 60 * 12 && !slept; ++frame) {
        world.Frame(1 / 60.0);
        slept = true;
        for (size_t i = 0; i < bones.size(); ++i) {
            ASSERT_GT(bones[i]->GetTransform().Position().y, 0.05f) << "through the floor in frame " << frame;
            slept &= bones[i]->IsSleeping();
            if (i == 0) continue;
            vec3 end = bones[i - 1]->GetTransform().PointToWorld({0.4f, 0, 0});
            open = std::max(open, glm::distance(end, bones[i]->GetTransform().Position()));
        }
    }
    EXPECT_LT(open, 0.08f);
    EXPECT_TRUE(slept);
    EXPECT_GT(bones[0]->GetTransform().Position().z, 0.1f) << "it was thrown";
}

TEST(Bodies, WhatFallsComesToRestOnAMapsGround) {
    World world;
    auto* grid = new HeightGrid;
    grid->columns = grid->rows = 41, grid->cell = 1;
    for (int i = 0; i < 41 * 41; ++i)
        grid->heights.push_back(4 + 0.2f * float(i % 41) + float((i % 41 + i / 41) % 3) * 0.1f);
    SceneObject* ground = world.NewObject("Ground");
    ground->GetTransform().SetPosition({-20, -4, -20});
    ground->AddComponent<GroundCollider>()->SetGrid(grid);
    std::vector<Rigidbody*> bodies;
    for (int i = 0; i < 3; ++i) {
        SceneObject* thing = world.NewObject("Thing");
        thing->GetTransform().SetPosition({0, 12, float(i) * 4 - 4});
        thing->GetTransform().SetLocalEuler({20, 30, 40});
        if (i == 0) thing->AddComponent<SphereCollider>()->SetRadius(0.5f);
        if (i == 1) thing->AddComponent<BoxCollider>()->SetSize({1, 1, 1});
        if (i == 2) thing->AddComponent<CapsuleCollider>()->SetHeight(2);
        bodies.push_back(thing->AddComponent<Rigidbody>());
        bodies.back()->angularDrag = 0.9f;
    }
    for (int frame = 0; frame < 60 * 8; ++frame) world.Frame(1 / 60.0);
    for (Rigidbody* body : bodies) {
        vec3 at = body->GetTransform().Position();
        float height = at.y - (grid->At(at.x + 20, at.z + 20) - 4);
        EXPECT_GT(height, 0.2f) << "sank in";
        EXPECT_LT(height, 1.2f) << "hangs in the air";
        EXPECT_LT(glm::length(body->Velocity()), 2.0f);
    }
}
