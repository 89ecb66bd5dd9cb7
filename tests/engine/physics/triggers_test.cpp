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
