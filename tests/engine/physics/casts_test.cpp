/*
 * Asks the physics world for rays, sphere sweeps and overlaps, and compares the answers with a
 * second source: another collider of the same shape, a formula, or the height grid itself.
 * Colliders to be compared stand in the same place on different layers, and the layer mask picks
 * which one answers. Other tests change colliders between two queries without stepping the world,
 * and so pin down which changes count at once and which wait for the end of the frame. Random rays
 * come from fixed seeds, so a run can be repeated.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/physics/character_controller.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"

using namespace engine;

namespace {
// Places, turns, scales and layers the object before the collider is added, so the collider starts
// out with its final transform.
template <class T>
T* Put(World& world, vec3 at, int layer = 0, quat turn = identity, vec3 scale = vec3(1)) {
    SceneObject* object = world.NewObject("Thing");
    object->GetTransform().SetPosition(at);
    object->GetTransform().SetRotation(turn);
    object->GetTransform().SetLocalScale(scale);
    object->SetLayer(layer);
    return object->AddComponent<T>();
}
// Takes the triangles from a real box collider, so mesh and box can't differ in shape. The box
// stands unturned at the origin of a world that ends with this function; the mesh keeps its own
// copy of the points.
Mesh* BoxMesh(vec3 size) {
    World other;  // only to have a box's triangles
    auto* box = Put<BoxCollider>(other, vec3(0));
    box->SetSize(size);
    TriangleSoup soup;
    box->AddTriangles(soup);
    MeshData data;
    data.positions = soup.points;
    data.indices.assign(soup.triangles.begin(), soup.triangles.end());
    data.uv0.assign(data.positions.size(), vec2(0.25f, 0.5f));
    return Mesh::Make("box", std::move(data));
}
}  // namespace

TEST(Casts, ABoxAMeshAndAHullOfTheSameShapeAnswerAlike) {
    World world;
    Physics& physics = world.Get<Physics>();
    Random random(3);
    vec3 size(1, 2, 0.5f);
    Mesh* mesh = BoxMesh(size);
    quat turn = FromEuler({20, 50, 10});
    auto* box = Put<BoxCollider>(world, {5, 0, 0}, 1, turn, vec3(1.5f));
    box->SetSize(size);
    Put<MeshCollider>(world, {5, 0, 0}, 2, turn, vec3(1.5f))->SetMesh(mesh);
    auto* hull = Put<MeshCollider>(world, {5, 0, 0}, 3, turn, vec3(1.5f));
    hull->SetMesh(mesh), hull->SetConvex(true);
    int hits = 0, sweeps = 0;
    for (int i = 0; i < 2000; ++i) {
        // Starts on a sphere of 6 m around the box and aims at a random point within 2 m of its
        // middle, so some rays hit and some pass by. The box's corners are about 1.72 m from its
        // middle, so no ray or ball starts inside, and 12 m reaches past the far side.
        vec3 from = vec3(5, 0, 0) + random.OnSphere() * 6.0f, way = vec3(5, 0, 0) + random.InSphere() * 2.0f - from;
        RaycastHit hit[3], sweep[3];
        bool met[3], swept[3];
        for (int layer = 0; layer < 3; ++layer) {
            // Layers 1, 2 and 3 hold the box, the mesh and the hull, and 2u << layer gives the
            // masks 2, 4 and 8, so the three don't hide one another.
            met[layer] = physics.Raycast(from, way, 12, hit[layer], 2u << layer);
            swept[layer] = physics.SphereCast(from, 0.3f, way, 12, sweep[layer], 2u << layer);
        }
        hits += met[0], sweeps += swept[0];
        for (int other : {1, 2}) {
            ASSERT_EQ(met[0], met[other]) << i << " " << other;
            ASSERT_EQ(swept[0], swept[other]) << i << " " << other;
            if (met[0]) {
                ASSERT_NEAR(hit[0].distance, hit[other].distance, 1e-3f);
                ASSERT_GT(glm::dot(hit[0].normal, hit[other].normal), 0.999f);
                ASSERT_LT(glm::dot(hit[0].normal, way), 0);
            }
        }
        // A ball of 0.3 m stops where the nearest point of the box is 0.3 m away.
        for (const RaycastHit& ball : sweep) {
            // The three sweeps were found to agree above, so the box's answer stands for them all.
            if (!swept[0]) break;
            // The way isn't of unit length, while the distance is in metres along it; without
            // normalizing, the ball's middle would come out wrong.
            vec3 middle = from + glm::normalize(way) * ball.distance;
            ASSERT_NEAR(glm::distance(box->ClosestPoint(middle), middle), 0.3f, 0.01f) << i;
        }
    }
    // Makes sure that the comparisons above really ran. A ball of 0.3 m also touches where its
    // middle line just misses, hence more sweeps than rays.
    EXPECT_GT(hits, 500);
    EXPECT_GT(sweeps, hits);
}

TEST(Casts, RoundShapesAnswerByTheirFormulas) {
    World world;
    Physics& physics = world.Get<Physics>();
    Put<SphereCollider>(world, {0, 0, 0}, 1, identity, vec3(2))->SetRadius(0.5f);
    auto* capsule = Put<CapsuleCollider>(world, {0, 0, 5}, 1);
    capsule->SetHeight(3), capsule->SetRadius(0.5f), capsule->SetDirection(0);
    RaycastHit hit;
    // Scale 2 makes the radius 1. At a height of 0.6 the sphere's surface is at z = -sqrt(1 -
    // 0.36) = -0.8. The direction has length 3, which mustn't change the result.
    ASSERT_TRUE(physics.Raycast({0, 0.6f, -5}, {0, 0, 3}, 10, hit));
    EXPECT_NEAR(hit.point.z, -0.8f, 1e-4f);
    // The height of 3 includes the round ends, so their centres are at x = -1 and 1 and the tips
    // at -1.5 and 1.5. At x = 1.2 the ray is 0.2 from a centre and meets the surface at sqrt(0.25
    // - 0.04); at 1.6 it misses.
    ASSERT_TRUE(physics.Raycast({1.2f, 4, 5}, {0, -1, 0}, 10, hit));
    EXPECT_NEAR(hit.point.y, std::sqrt(0.25f - 0.04f), 1e-4f);
    EXPECT_FALSE(physics.Raycast({1.6f, 4, 5}, {0, -1, 0}, 10, hit));
    EXPECT_FALSE(physics.Raycast({0, 0, 5}, {0, 1, 0}, 10, hit)) << "begun inside";
    EXPECT_FALSE(physics.Raycast({0, 4, 5}, {0, 0, 0}, 10, hit));
    EXPECT_FALSE(physics.Raycast({0, 4, 5}, {0, -1, 0}, 0, hit));
    // The ball starts 0.1 m from the capsule's surface and so overlaps it. The sphere further
    // along the way may still be hit, after about 4.3 m, so a hit is allowed as long as it isn't a
    // near one.
    EXPECT_FALSE(physics.SphereCast({0, 0, 5.6f}, 0.3f, {0, 0, -1}, 10, hit, 2) && hit.distance < 0.5f)
        << "what overlaps at the start isn't reported";
}

TEST(Casts, SeeWhereThingsAreNowByLayerAndInTheCallersBuffer) {
    World world;
    Physics& physics = world.Get<Physics>();
    std::vector<Collider*> boxes;
    // Ten unit boxes in a row along z, 2 m apart. Those with an odd index are on layer 10, the
    // others on 16, which leaves five for the first mask.
    for (int i = 0; i < 10; ++i) boxes.push_back(Put<BoxCollider>(world, {0, 0, float(i) * 2}, i % 2 ? 10 : 16));
    RaycastHit hit, all[8];
    EXPECT_EQ(physics.RaycastAll({0, 0, -5}, {0, 0, 1}, 100, all, 1u << 10), 5);
    EXPECT_EQ(physics.RaycastAll({0, 0, -5}, {0, 0, 1}, 100, all), 8) << "what doesn't fit is dropped";
    Collider* found[20];
    EXPECT_EQ(physics.OverlapSphere({0, 0, 1}, 0.6f, found), 2);
    // Turned by 45 degrees, the box of half size 0.3 reaches 0.42 m towards the row, to x = 0.48,
    // and touches the side at 0.5. Unturned it would end at 0.6 and find nothing.
    EXPECT_EQ(physics.OverlapBox({0.9f, 0, 4}, vec3(0.3f), FromEuler({0, 45, 0}), found), 1);
    // The capsule's lower end is its point at y = 1 less the radius: 0.6 stays above the box's top
    // at 0.5, 0.4 reaches into it.
    EXPECT_EQ(physics.OverlapCapsule({0, 5, 4}, {0, 1, 4}, 0.4f, found), 0);
    EXPECT_EQ(physics.OverlapCapsule({0, 5, 4}, {0, 1, 4}, 0.6f, found), 1);

    // No frame runs between these changes and the queries, so moving and disabling must show at
    // once, while a destroyed object remains until Frame() has run.
    boxes[0]->GetTransform().SetPosition({9, 0, 0});
    ASSERT_TRUE(physics.Raycast({0, 0, -5}, {0, 0, 1}, 100, hit));
    EXPECT_EQ(hit.collider, boxes[1]);
    boxes[1]->SetEnabled(false);
    Destroy(&boxes[2]->Owner());
    ASSERT_TRUE(physics.Raycast({0, 0, -5}, {0, 0, 1}, 100, hit));
    EXPECT_EQ(hit.collider, boxes[2]) << "it is there to the end of the frame";
    world.Frame(0.02);
    ASSERT_TRUE(physics.Raycast({0, 0, -5}, {0, 0, 1}, 100, hit));
    EXPECT_EQ(hit.collider, boxes[3]);
    boxes[3]->GetTransform().SetLocalScale({0, 1, 1});
    boxes[4]->GetTransform().SetPosition(vec3(NAN, 0, 0));
    ASSERT_TRUE(physics.Raycast({0, 0, -5}, {0, 0, 1}, 100, hit));
    EXPECT_EQ(hit.collider, boxes[5]) << "without size, or nowhere, it touches nothing";
    boxes[3]->GetTransform().SetLocalScale(vec3(1));
    ASSERT_TRUE(physics.Raycast({0, 0, -5}, {0, 0, 1}, 100, hit));
    EXPECT_EQ(hit.collider, boxes[3]);
}

TEST(Casts, WhatHasNoSizeIsNamedOnceAndNeverTouched) {
    std::string said;
    int listener = AddLogListener([&](const LogLine& line) { said += line.text + "\n"; });
    World world;
    auto* flat = world.NewObject("flat")->AddComponent<BoxCollider>();
    flat->GetTransform().SetLocalScale({1, 0, 1});
    auto* ball = world.NewObject("ball")->AddComponent<SphereCollider>();
    ball->SetRadius(0);
    for (int i = 0; i < 3; ++i) {
        // The size changes in each round, but the scale of 0 in y keeps the box flat. Each change
        // is an occasion to complain again, and the count below allows one line for the box and
        // one for the ball.
        flat->SetSize(vec3(float(i + 1)));
        EXPECT_FALSE(world.Get<Physics>().Raycast({0, 5, 0}, {0, -1, 0}, 10));
    }
    // The listener writes to a local string by reference, so it has to go before that string does.
    RemoveLogListener(listener);
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 2) << said;
    flat->GetTransform().SetLocalScale(vec3(1));
    EXPECT_TRUE(world.Get<Physics>().Raycast({0, 5, 0}, {0, -1, 0}, 10));
}

TEST(Casts, TheGroundIsItsGridForRaysSweepsAndHeights) {
    World world;
    Physics& physics = world.Get<Physics>();
    Random random(5);
    auto* grid = new HeightGrid;
    grid->columns = 40, grid->rows = 30, grid->cell = 1;
    for (int i = 0; i < 1200; ++i) grid->heights.push_back(random.Float(0, 1.5f));
    auto* ground = Put<GroundCollider>(world, {-10, 2, 4}, 10);
    ground->SetGrid(grid);
    TriangleSoup soup;
    ground->AddTriangles(soup);
    MeshData data;
    data.positions = soup.points;
    data.indices.assign(soup.triangles.begin(), soup.triangles.end());
    // The triangles are already in world space, so this object stays at the origin although the
    // ground stands at (-10, 2, 4).
    Put<MeshCollider>(world, vec3(0), 11)->SetMesh(Mesh::Make("ground", std::move(data)));
    for (int i = 0; i < 3000; ++i) {
        // A point in the grid's own coordinates, used as it is for At() and Normal(); adding the
        // ground's position gives the world point for the ray. 40 by 30 points span 39 by 29 m, so
        // it always lies over the ground.
        vec3 at(random.Float(0, 39), 10, random.Float(0, 29));
        RaycastHit hit, same;
        ASSERT_TRUE(physics.Raycast(at + vec3(-10, 2, 4), {0, -1, 0}, 50, hit, 1u << 10));
        ASSERT_NEAR(hit.point.y, grid->At(at.x, at.z) + 2, 1e-3f);
        ASSERT_GT(glm::dot(hit.normal, grid->Normal(at.x, at.z)), 0.99f);
        vec3 way = random.OnSphere() - vec3(0, 0.6f, 0);
        ASSERT_EQ(physics.Raycast(at + vec3(-10, 2, 4), way, 60, hit, 1u << 10),
                  physics.Raycast(at + vec3(-10, 2, 4), way, 60, same, 1u << 11));
        // The hit has already served the ray straight down, so the mesh's fresh answer is asked as
        // well before distances are compared.
        if (hit.collider && same.collider) {
            ASSERT_NEAR(hit.distance, same.distance, 2e-3f);
        }
        RaycastHit ball, other;
        ASSERT_EQ(physics.SphereCast(at + vec3(-10, 2, 4), 0.4f, way, 20, ball, 1u << 10),
                  physics.SphereCast(at + vec3(-10, 2, 4), 0.4f, way, 20, other, 1u << 11));
        if (ball.collider) {
            ASSERT_NEAR(ball.distance, other.distance, 0.01f);
        }
    }
    EXPECT_FALSE(physics.Raycast({-11, 10, 5}, {0, -1, 0}, 50, 1u << 10)) << "past the edge";
    EXPECT_FALSE(physics.Raycast({0, 0, 8}, {0, 1, 0}, 50, 1u << 10)) << "from below";
}

TEST(Casts, AMeshTellsWhereOnItsPictureItWasHit) {
    World world;
    MeshData data;
    data.positions = {{0, 0, 0}, {0, 0, 2}, {2, 0, 2}, {2, 0, 0}};
    data.uv0 = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    data.indices = {0, 1, 2, 0, 2, 3};
    Put<MeshCollider>(world, {3, 1, 0})->SetMesh(Mesh::Make("board", std::move(data)));
    RaycastHit hit;
    // The ray meets the board at (0.5, 1.5) in its own space. The picture spans 2 m both ways, u
    // along x and v along z, which gives 0.25 and 0.75.
    ASSERT_TRUE(world.Get<Physics>().Raycast({3.5f, 5, 1.5f}, {0, -1, 0}, 10, hit));
    EXPECT_NEAR(hit.TextureCoordinate().x, 0.25f, 1e-4f);
    EXPECT_NEAR(hit.TextureCoordinate().y, 0.75f, 1e-4f);
    EXPECT_FALSE(world.Get<Physics>().Raycast({3.5f, -5, 1.5f}, {0, 1, 0}, 10, hit)) << "its back";
}
