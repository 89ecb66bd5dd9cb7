/*
 * Builds a player with a head and an eye, places a target around it and lets frames run until the
 * animator's lookAt_weight and the eye's angles settle. Distance and direction decide whether the
 * target is followed. At the end the head is exchanged, as when a model changes.
 */
#include "presentation/look_at_view.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/world.h"

namespace ZQ::FwGame {

TEST(LookAtView, HeadAndEyesFollowWhatIsNearAndInFront) {
    engine::World world;
    engine::SceneObject* player = world.NewObject("Player");
    engine::SceneObject* head = world.NewObject("Bip001 Head", player);
    engine::SceneObject* eye = world.NewObject("Eye", world.NewObject("Turn", head));
    world.NewObject("Iris", eye)->AddComponent<engine::MeshRenderer>();
    head->GetTransform().SetLocalEuler({0, 0, 20});  // tilted
    // The two half turns cancel out, so the eye looks ahead while its own resting angle is 180;
    // the limit below is measured from there.
    eye->Parent()->GetTransform().SetLocalEuler({0, 180, 0});
    eye->GetTransform().SetLocalEuler({0, 180, 0});
    auto* animator = player->AddComponent<engine::Animator>();
    animator->SetController(
        engine::AnimatorController::FromJson(engine::Json::Parse(R"({"floats": {"lookAt_around": 0, "lookAt_weight": 0},
                                "layers": [{"name": "LookAtLayer", "states": {"look": {}}}]})",
                                                                 "", engine::JsonRules::Written),
                                             ""));
    auto* view = player->AddComponent<LookAtView>();
    view->SetAnimator(animator);
    view->SetEyeballs(head);
    engine::Transform& target = world.NewObject("Target")->GetTransform();
    auto turned = [&](engine::vec3 place, float range) {
        target.SetPosition(place);
        view->SetLookAtTarget(&target, 120, range);
        // A hundred frames give the smoothed values time to settle.
        for (int i = 0; i < 100; ++i) world.Frame(0.05);
        return animator->GetFloat("lookAt_weight");
    };
    EXPECT_NEAR(turned({3, 2, 4}, 4), 0, 0.5f) << "too far away";
    // The target is about 5.4 away, between the two ranges. The angle is atan(3 / 4) = 36.9
    // degrees; with the height of 2 counted in it would be 42.
    EXPECT_NEAR(turned({3, 2, 4}, 6), 36.9f, 1) << "to the side, not up";
    engine::vec3 angles = eye->GetTransform().LocalEuler();
    EXPECT_NEAR(std::abs(angles.y - 180), 8, 0.1f) << "as far as eyes go";
    // The remainder turns an angle such as 359 into -1.
    EXPECT_LT(std::abs(std::remainder(angles.z, 360.0f)), 3) << "upright in the tilted head";
    // Near enough at 4.1, but 166 degrees from straight ahead.
    EXPECT_NEAR(turned({1, 0, -4}, 6), 0, 0.5f) << "behind";

    // Another model: the first one's head is somebody else's.
    head->SetParent(nullptr);
    // So far off that a view still holding this head would find the target out of range.
    head->GetTransform().SetPosition({0, 0, 90});
    world.NewObject("Bip001 Head", player);
    view->SetAnimator(animator);
    EXPECT_NEAR(turned({3, 2, 4}, 6), 36.9f, 1);
}
}  // namespace ZQ::FwGame
