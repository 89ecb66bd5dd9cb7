/*
 * Puts a figure into one moment of a clip as soon as the figure is switched on.
 */
#include "engine/animation/pose.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"

namespace engine {

TEST(Pose, PutsTheFigureIntoItsMomentWhenItIsShown) {
    World world;
    SceneObject* figure = world.NewObject("Figure");
    SceneObject* arm = world.NewObject("Arm", figure);
    auto* clip = new ClipAsset;
    clip->clip.curves = {
        {.path = "Arm", .property = "localPosition", .width = 3, .times = {0, 2}, .values = {0, 0, 0, 4, 0, 0}},
        {.path = "Arm", .property = "localRotation", .width = 4, .times = {0}, .values = {0, 1, 0, 0}},
        {.path = "", .property = "localScale", .width = 3, .times = {0}, .values = {2, 2, 2}},
        {.path = "Tail", .property = "localPosition", .width = 3, .times = {0}, .values = {1, 1, 1}}};
    // Switched off first, so that the pose has its clip and time before it takes hold. At 0.5 of
    // the 2 seconds the arm is a quarter of the way to x = 4, hence 1. The curve for "Tail", which
    // the figure doesn't have, is passed over.
    figure->SetActive(false);
    auto* pose = figure->AddComponent<Pose>();
    pose->clip = clip, pose->time = 0.5f;
    EXPECT_EQ(arm->GetTransform().LocalPosition(), vec3(0));
    figure->SetActive(true);
    EXPECT_EQ(arm->GetTransform().LocalPosition(), vec3(1, 0, 0));
    EXPECT_NEAR(arm->GetTransform().LocalEuler().y, 180, 0.01f);
    EXPECT_EQ(figure->GetTransform().LocalScale(), vec3(2));
}
}  // namespace engine
