/*
 * Walks a character controller through small scenes of boxes and checks where its feet end up and
 * whether its body overlaps anything. A scene has a wide floor with its top at y = 0; a test adds
 * boxes, places the walker, and moves it in many small moves or a single large one. Several tests
 * walk the same way at 15 and at 60 moves per second, since the result should hardly depend on the
 * frame rate. No frame of the world is run: it is the calls to Move() that carry the walker, push
 * it out of walls and set it on the ground.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/physics/character_controller.h"
#include "engine/scene/world.h"

using namespace engine;

namespace {
struct Walk {
    World world;
    CharacterController* body;
    Walk() {
        body = world.NewObject("Walker")->AddComponent<CharacterController>();
        Box({0, -0.5f, 0}, {400, 1, 400});
    }
    void Box(vec3 at, vec3 size, vec3 turn = vec3(0)) {
        SceneObject* object = world.NewObject("Box");
        object->GetTransform().SetPosition(at);
        object->GetTransform().SetEuler(turn);
        object->AddComponent<BoxCollider>()->SetSize(size);
    }
    vec3 At() { return body->GetTransform().Position(); }
    void Place(vec3 at) { body->GetTransform().SetPosition(at); }
    /// At 5 m/s, as who falls and knows no heights.
    void Go(vec3 direction, float seconds, int rate) {
        // Divides speed and time by the same rate, so 15 and 60 moves per second cover the same
        // way: 1.6 s is 24 or 96 moves, 8 m in both cases. The 3 m/s downwards keep the walker on
        // the ground where it slopes down.
        for (int i = 0; i < int(seconds * float(rate)); ++i)
            body->Move(direction * (5.0f / float(rate)) + vec3(0, -3.0f / float(rate), 0));
    }
    bool Inside() {
        Collider* found[8];
        vec3 feet = At();
        // The tested capsule reaches from 0.46 to 1.94 m above the feet, so the floor and low
        // steps underfoot don't count. The walker's own collider is found as well and has to be
        // left out.
        int count = world.Get<Physics>().OverlapCapsule(feet + vec3(0, 0.8f, 0), feet + vec3(0, 1.6f, 0), 0.34f, found);
        return std::any_of(found, found + count, [&](Collider* c) { return c != body; });
    }
};
}  // namespace

TEST(Character, TakesStepsAndSlopesAndNothingSteeper) {
    struct Case {
        const char* what;
        vec3 at, size, turn;
        float height;  // of the feet after 1.5 s of walking towards +z from z = -3
        // A height of -1 means that the height isn't checked; it's used for the ramps that are
        // climbed, where it depends on how far the walker got.
        bool passes;
    } cases[] = {
        {"a step of 0.38", {0, 0, 5}, {4, 0.76f, 10}, {0, 0, 0}, 0.38f, true},
        {"a step of 0.45", {0, 0, 5}, {4, 0.9f, 10}, {0, 0, 0}, 0, false},
        {"a ramp of 30", {0, -1, 0}, {8, 2, 60}, {-30, 0, 0}, -1, true},
        {"a ramp of 55", {0, -1, 0}, {8, 2, 60}, {-55, 0, 0}, -1, true},
        {"a ramp of 65", {0, -1, 0}, {8, 2, 60}, {-65, 0, 0}, 0, false},
        {"a wall", {0, 2, 1}, {8, 4, 0.02f}, {0, 0, 0}, 0, false},
    };
    for (const Case& one : cases) {
        for (int rate : {15, 60}) {
            Walk walk;
            walk.Box(one.at, one.size, one.turn);
            walk.Place({0, 0, -5});
            // Without obstacles the walker would get from z = -5 to 3. The steps begin at z = 0
            // and the wall stands at 1, so a z beyond 1.2 means that it got past. At 15 moves per
            // second a single move is 0.33 m, far more than the wall's 0.02 m.
            walk.Go({0, 0, 1}, 1.6f, rate);
            EXPECT_EQ(walk.At().z > 1.2f, one.passes) << one.what << " at " << rate << ": " << walk.At().z;
            if (one.height >= 0) {
                EXPECT_NEAR(walk.At().y, one.height, 0.03f) << one.what << " at " << rate;
            }
            RaycastHit hit;
            ASSERT_TRUE(walk.world.Get<Physics>().Raycast(walk.At() + vec3(0, 0.5f, 0), {0, -1, 0}, 5, hit));
            EXPECT_NEAR(hit.point.y, walk.At().y, 0.06f) << one.what << ": the feet are on the ground";
        }
    }
}

TEST(Character, RestsInCornersAndNeverPassesWalls) {
    Random random(11);
    int trembling = 0;
    float apart = 0;
    for (int round = 0; round < 150; ++round) {
        float angle = random.Float(30, 150), turn = random.Float(0, 360);
        // The narrower the corner, the more the walker may head off its middle line: up to 67
        // degrees at an angle of 30, but 7 at 150.
        float into = random.Float(-1, 1) * (82 - angle / 2);  // more, and it would leave along a wall
        float thick = random.Float(0.02f, 0.5f);
        vec3 ends[2];
        for (int rate : {15, 60}) {
            Walk walk;
            // Two walls that meet in the middle; the body walks towards it from between them.
            for (float side : {-1.0f, 1.0f}) {
                quat way = FromEuler({0, turn + side * angle / 2, 0});
                vec3 along = way * vec3(0, 0, 1), out = way * vec3(side, 0, 0);
                // The wall's middle is 10 m out from the corner and its length is 21 m, so it runs
                // 0.5 m past the corner and leaves no gap there. Moving it outwards by half its
                // thickness keeps the inner face on the corner, however thick it is.
                walk.Box(along * 10.0f + out * thick * 0.5f, {thick, 6, 21}, {0, turn + side * angle / 2, 0});
            }
            vec3 open = FromEuler({0, turn, 0}) * vec3(0, 0, 1);
            walk.Place(open * 5.0f);
            vec3 go = FromEuler({0, turn + 180 + into, 0}) * vec3(0, 0, 1);
            walk.Go(go, 6, rate);
            vec3 before = walk.At();
            float moved = 0;
            for (int i = 0; i < 20; ++i) {
                // Exactly one move: the product is about 1.01 and is cut to 1. With 1.0 instead,
                // rounding could leave it just below 1 and no move would be made.
                walk.Go(go, 1.01f / float(rate), rate);
                moved = std::max(moved, glm::distance(walk.At(), before));
            }
            ASSERT_GT(glm::dot(walk.At(), open), 0) << "round " << round << ": it went through";
            ASSERT_FALSE(walk.Inside()) << "round " << round;
            // Less than 1 cm counts as rest, and from 0.3 m on it's no longer taken for trembling.
            // What lies between is a body that jumps to and fro in its corner.
            trembling += moved > 0.01f && moved < 0.3f;
            // Index 0 holds the end of the walk at 15 moves per second, index 1 the one at 60.
            ends[rate == 60] = walk.At();
        }
        apart = std::max(apart, glm::distance(ends[0], ends[1]));
    }
    EXPECT_LE(trembling, 1);
    EXPECT_LT(apart, 0.15f) << "the frame rate decides little";
}

TEST(Character, AmongManyBoxesItIsNeverInside) {
    Random random(2);
    Walk walk;
    for (int i = 0; i < 150; ++i)
        walk.Box({random.Float(-12, 12), random.Float(0, 2), random.Float(-12, 12)},
                 {random.Float(0.05f, 3), random.Float(0.2f, 4), random.Float(0.05f, 3)}, {0, random.Float(0, 360), 0});
    walk.Place({0, 0, 0});
    // The start may lie inside one of the random boxes, and a move of zero length pushes the
    // walker out. The same follows each time it is put back, so such a start isn't counted as a
    // failure.
    walk.body->Move({0, 0, 0});
    int inside = 0;
    for (int i = 0; i < 20000; ++i) {
        vec3 way = random.OnSphere() * random.Float(0, 0.8f);
        walk.body->Move({way.x, -0.1f, way.z});
        inside += walk.Inside();
        // The boxes' middles lie within 12 m of the origin along x and z, so further out the
        // walker would soon meet nothing.
        if (glm::length(walk.At()) > 14) walk.Place({0, 0, 0}), walk.body->Move({0, 0, 0});
    }
    EXPECT_LE(inside, 20) << "only where boxes lean over a narrow place";
}

TEST(Character, ComesOutOfAWallAndStandsAtTheHeightItIsGiven) {
    Walk walk;
    walk.Box({0, 2, 0}, {1, 4, 30});
    walk.Place({0.3f, 0, 0});
    walk.body->Move({0, 0, 0});
    // The wall's face is at x = 0.5 and the body needs about 0.34 m more.
    EXPECT_GT(walk.At().x, 0.84f);
    EXPECT_FALSE(walk.Inside());
    walk.Place({5, 0, 0});
    // Being 3 cm above the floor must not pull the feet down to it; the height asked for is kept.
    walk.body->Move({0, 0.03f, 0});
    EXPECT_NEAR(walk.At().y, 0.03f, 1e-4f);
    walk.body->Move({0, 3, 0});
    EXPECT_NEAR(walk.At().y, 3.03f, 1e-4f);
    EXPECT_FALSE(walk.body->IsGrounded());
    walk.body->Move({0, -9, 0});
    EXPECT_NEAR(walk.At().y, 0, 1e-3f);
    // A move that isn't a number leaves the place as it was.
    walk.body->Move({NAN, 0, 0});
    EXPECT_NEAR(walk.At().x, 5, 1e-3f);
    walk.body->Move({500, 0, 0});
    EXPECT_NEAR(walk.At().x, 505, 0.1f);
    // From 505 this would end near -1495, and the wall lies on the way.
    walk.body->Move({-2000, 0, 0});
    EXPECT_GT(walk.At().x, 0.8f) << "not through the wall, however far it goes at once";
}
