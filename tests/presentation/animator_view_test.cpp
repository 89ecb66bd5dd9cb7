/*
 * Puts views and loaders into small worlds, calls them directly and reads weights, states, speed
 * and bones back from the engine. The animator tests build on Player, whose JSON text decides the
 * layers. Time passes when a test runs frames, so a check straight after a call shows what takes
 * effect at once. The skeleton tests make do with bare scene nodes, told apart by name, parent and
 * place.
 */
#include "presentation/animator_view.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "presentation/animator_loader.h"
#include "presentation/skeleton_view.h"

namespace ZQ::FwGame {
namespace {

// The members initialise one another from top to bottom, so world, object and animator must keep
// this order.
struct Player {
    engine::World world;
    engine::SceneObject* object = world.NewObject("Player");
    engine::Animator* animator = object->AddComponent<engine::Animator>();
    AnimatorView* view = nullptr;

    explicit Player(const char* layers) {
        world.clock.longestDelta = 1;
        // The layers text lands between the brackets of the array, so it must be JSON objects
        // parted by commas. The controller is set before the view is added, since the layers
        // decide skillLayerAll, which tests read right after construction.
        animator->SetController(engine::AnimatorController::FromJson(
            engine::Json::Parse(R"({"bools": ["moving"], "triggers": ["skill_break", "skill1"],
                                    "floats": {"skillSpeed": 1}, "layers": [)" +
                                    std::string(layers) + "]}",
                                "", engine::JsonRules::Written),
            ""));
        view = object->AddComponent<MonsterAnimatorView>();
        view->InitAnimatorView(1);
    }
    void Run(float seconds) {
        // The 1e-4 keeps float rounding from adding a frame: 0.1 runs at t = 0 and 0.05 and then
        // stops.
        for (float t = 0; t < seconds - 1e-4f; t += 0.05f) world.Frame(0.05);
    }
};
constexpr const char* plain = R"({"name": "Base", "states": {"idle": {}, "empty": {}, "skill1": {}}})";
// Tests address these layers by index, so their order counts: SkillLayer is 4, MountLayer is 3 and
// begins at weight 0.
constexpr const char* layered = R"(
    {"name": "Base", "states": {"idle": {}}}, {"name": "DisengageIdleLayer", "states": {"rest": {}}},
    {"name": "DisengageRunLayer", "states": {"rest": {}}}, {"name": "MountLayer", "weight": 0, "states": {"rest": {}}},
    {"name": "SkillLayer", "states": {"empty": {}, "skill1": {}}})";
}  // namespace

TEST(AnimatorView, PlaysSkillsOnTheirLayerOrTheFirst) {
    Player simple(plain);
    EXPECT_EQ(simple.view->skillLayerAll, 0);
    simple.view->PlaySkillAnim("skill1", 0, 1.5f, false);
    EXPECT_EQ(simple.animator->State(0).name, "skill1");
    EXPECT_EQ(simple.animator->GetFloat("skillSpeed"), 1.5f);
    // The state named empty takes the speed back to 1, although 1.5 is passed again.
    simple.view->PlaySkillAnim("empty", 0, 1.5f, false);
    EXPECT_EQ(simple.animator->State(0).name, "empty");
    EXPECT_EQ(simple.animator->GetFloat("skillSpeed"), 1);

    Player full(layered);
    EXPECT_EQ(full.view->skillLayerAll, 4);
    full.animator->SetTrigger("skill_break");
    full.view->PlaySkillAnim("skill1", 0, 1, false);
    EXPECT_FALSE(full.animator->GetBool("skill_break"));
    EXPECT_EQ(full.animator->State(4).name, "skill1");
    EXPECT_EQ(full.animator->LayerWeight(1) + full.animator->LayerWeight(2), 0);
    full.view->OnSkillAnimEnd();
    EXPECT_EQ(full.animator->LayerWeight(1), 1);
}

TEST(AnimatorView, MovesAtAPaceAndRestsWhileFrozen) {
    Player player(layered);
    player.Run(0.05f);
    player.view->StartMove(0);
    EXPECT_EQ(player.animator->speed, 1);
    EXPECT_TRUE(player.animator->GetBool("moving"));
    EXPECT_EQ(player.animator->LayerWeight(2), 1);
    player.view->FrameFreeze(0.5f);
    player.Run(0.1f);
    // Neither call may thaw the animator, and the speed asked for meanwhile isn't made up later:
    // after the freeze it is 1, not 2.
    player.view->ChangeAnimSpeed(2), player.view->StartMove(2);
    EXPECT_EQ(player.animator->speed, 0);
    player.view->FrameFreeze(0.1f);  // would end earlier: the first goes on
    // Now 0.3 of the first freeze's 0.5 seconds are gone. Had the shorter one replaced it, it
    // would have ended at 0.2.
    player.Run(0.2f);
    EXPECT_EQ(player.animator->speed, 0);
    player.Run(0.4f);
    EXPECT_EQ(player.animator->speed, 1);

    // A timed freeze takes over from an open one and ends it, with no call to StopFrameFreeze.
    player.view->StartFrameFreeze();
    player.view->FrameFreeze(0.2f);
    player.Run(0.4f);
    EXPECT_EQ(player.animator->speed, 1);

    // The timer has to die with the freeze that was stopped: its 0.3 seconds run out within the
    // 0.5 below, while the open freeze must last.
    player.view->FrameFreeze(0.3f);
    player.view->StopFrameFreeze();
    player.view->StartFrameFreeze();
    player.Run(0.5f);
    EXPECT_EQ(player.animator->speed, 0) << "the one that was stopped ends it";
    player.view->StopFrameFreeze();

    player.view->FrameFreeze(5);
    player.Run(0.1f);
    player.object->SetActive(false);  // its routine ends: it must not stay frozen
    player.object->SetActive(true);
    EXPECT_EQ(player.animator->speed, 1);
}

TEST(AnimatorView, BlendsALayerInAndSwitchesItOff) {
    Player player(layered);
    player.Run(0.05f);
    player.view->LerpMountLayerWeight(1);
    std::vector<float> weights;
    // Each step covers a fifth of what is left: 0.2, then 0.2 + 0.8 * 0.2 = 0.36, then 0.36 + 0.64
    // * 0.2 = 0.488. The first value is read before a frame runs, so the call itself takes the
    // first step. Fifths alone would still be about 0.001 short after 30 frames, so the blend has
    // to snap to 1 at its end.
    for (int i = 0; i < 30 && player.view->GetMountLayerWeight() < 1; ++i) {
        weights.push_back(player.view->GetMountLayerWeight());
        player.Run(0.05f);
    }
    // An assertion, because the next lines index the vector.
    ASSERT_GT(weights.size(), 5u);
    EXPECT_NEAR(weights[0], 0.2f, 1e-5f);
    EXPECT_NEAR(weights[1], 0.36f, 1e-5f);
    EXPECT_NEAR(weights[2], 0.488f, 1e-5f);
    EXPECT_EQ(player.view->GetMountLayerWeight(), 1);
    // Going to 0 isn't blended: no frame runs before the check.
    player.view->LerpMountLayerWeight(0);
    EXPECT_EQ(player.view->GetMountLayerWeight(), 0);
    player.view->LerpMountLayerWeight(1);
    player.view->SetMountLayerWeight(0.5f);  // the last word counts
    player.Run(1);
    EXPECT_EQ(player.view->GetMountLayerWeight(), 0.5f);
}

TEST(AnimatorLoader, NewClothesDontEndWhatTheFigureDoes) {
    // Stands for a finished load by filling in the asset itself.
    struct Loaded final : AssetLoadTask {
        explicit Loaded(engine::Object* asset) { _asset = asset; }
    };
    // Both controllers declare moving, so the false at the end is a fresh value and not a missing
    // parameter.
    Player player(layered), other(plain);
    auto* loader = player.object->AddComponent<AnimatorLoader>();
    loader->animatorController = player.animator;
    player.animator->SetBool("moving", true);
    loader->OnAnimatorLoaded(*engine::Make<Loaded>(player.animator->Controller()));
    EXPECT_TRUE(player.animator->GetBool("moving"));
    loader->OnAnimatorLoaded(*engine::Make<Loaded>(other.animator->Controller()));
    EXPECT_FALSE(player.animator->GetBool("moving"));
}

TEST(SkeletonView, ThePresentSkeletonMayStandAnywhere) {
    engine::World world;
    auto* view = world.NewObject("view")->AddComponent<SkeletonView>();
    auto* skeleton = world.NewObject("skeleton");
    auto* hand = world.NewObject("hand", skeleton);
    view->Init(&skeleton->GetTransform(), false);
    EXPECT_EQ(view->GetBone("hand"), &hand->GetTransform());
    view->Clear();
    EXPECT_EQ(view->GetBone("hand"), nullptr);
}

TEST(SkeletonView, KnowsRolesAndForgetsWhatWent) {
    engine::World world;
    auto* owner = world.NewObject("ModelRoot");
    auto* view = owner->AddComponent<SkeletonView>();
    auto* first = world.NewObject("wolf", owner);
    for (const char* name : {"HP_head1", "HP_camera_target", "HP_body_hit", "HP_head_hit", "Tail"})
        world.NewObject(name, first);
    // From (0, 3, 0) this point is 1 away, the body's at the origin 3.
    first->Find("HP_head_hit")->GetTransform().SetPosition({0, 2, 0});
    view->Init(&first->GetTransform(), false);
    EXPECT_EQ(view->headNode.Get(), &first->Find("HP_head1")->GetTransform());
    EXPECT_EQ(view->GetNearestHitPosition({0, 3, 0}), &first->Find("HP_head_hit")->GetTransform());
    EXPECT_EQ(view->GetBone("Nose"), nullptr);

    view->Clear();
    EXPECT_EQ(view->GetNearestHitPosition({0, 0, 0}), nullptr);
    auto* second = world.NewObject("slime", owner);
    // Both models now have this name, and GetBone must prefer the skeleton given last.
    world.NewObject("HP_head1", second);
    view->Init(&second->GetTransform(), false);
    EXPECT_EQ(view->GetBone("HP_head1"), &second->Find("HP_head1")->GetTransform());
    EXPECT_NE(view->GetBone("Tail"), nullptr);         // as long as its node is there
    EXPECT_EQ(view->GetPresentBone("Tail"), nullptr);  // but no mesh may hang on it
    engine::DestroyNow(first);
    EXPECT_EQ(view->GetBone("Tail"), nullptr);
}
}  // namespace ZQ::FwGame
