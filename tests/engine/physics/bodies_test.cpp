/*
 * Drops, throws and joins rigid bodies in small worlds, steps those worlds frame by frame, and
 * then checks where the bodies ended up. A ragdoll of six jointed capsules is followed until it
 * sleeps. The other tests, but for the wide platform, share one table of shapes: a body is built
 * from a table entry and a size, given a start and a turn derived from its index, and measured
 * after a fixed number of steps. Ground and walls are tried as a primitive collider and again as a
 * mesh made from that collider's own triangles, so both forms face the same demands. Start values
 * come from index arithmetic instead of random numbers, so a failing case can be found again by
 * name and size.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <glm/geometric.hpp>

#include "engine/graphics/mesh.h"
#include "engine/physics/collider.h"
#include "engine/physics/height_grid.h"
#include "engine/physics/rigid_body.h"
#include "engine/scene/world.h"

using namespace engine;

TEST(Bodies, ARagdollFallsHoldsTogetherAndComesToRest) {
    World world;
    world.NewObject("Floor")->AddComponent<BoxCollider>()->SetSize({50, 0.2f, 50});
    std::vector<Rigidbody*> bones;
    SceneObject* parent = nullptr;
    // The bones lie in a row along x, 0.4 m apart. A capsule 0.36 m long, centred at 0.2, covers
    // 0.02 to 0.38 of its bone, so neighbours start with a gap of 0.04 m and don't push each other
    // apart.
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
        // The next bone becomes a child of this one, so the chain is nested in the scene as well
        // as jointed.
        parent = bone;
    }
    for (int i = 0; i < 3; ++i) world.Frame(0.02);
    // The push goes to one bone in the middle, so the rest of the chain can follow it only through
    // the joints. The last check, that the first bone has moved along z, relies on this.
    bones[2]->AddForce({0, 2, 3}, ForceMode::VelocityChange);
    float open = 0;
    bool slept = false;
    // Runs for at most 12 s and ends at the first frame in which all six bones sleep. The flag is
    // set to true anew in each frame and cleared by any bone still awake, so bones that slept at
    // different times don't count.
    for (int frame = 0; frame < 60 * 12 && !slept; ++frame) {
        world.Frame(1 / 60.0);
        slept = true;
        for (size_t i = 0; i < bones.size(); ++i) {
            // The floor is 0.2 m thick around y = 0, so its top is at 0.1. A bone's origin lies on
            // the axis of its capsule and should rest about a radius above that, near 0.18; below
            // 0.05 it has sunk into the floor.
            ASSERT_GT(bones[i]->GetTransform().Position().y, 0.05f) << "through the floor in frame " << frame;
            slept &= bones[i]->IsSleeping();
            if (i == 0) continue;
            // The point 0.4 m along the previous bone is where this bone's origin was at the
            // start. The distance between the two is how far the joint has opened, and the worst
            // value of the whole run is kept, not the last one.
            vec3 end = bones[i - 1]->GetTransform().PointToWorld({0.4f, 0, 0});
            open = std::max(open, glm::distance(end, bones[i]->GetTransform().Position()));
        }
    }
    EXPECT_LT(open, 0.08f);
    EXPECT_TRUE(slept);
    EXPECT_GT(bones[0]->GetTransform().Position().z, 0.1f) << "it was thrown";
}

namespace {
/// Hills 60 m wide, as a map's ground or as a mesh, with a hollow in the middle.
struct Hills {
    static constexpr int points = 61;
    World world;
    HeightGrid* grid = new HeightGrid;

    explicit Hills(bool mesh) {
        grid->columns = grid->rows = points, grid->cell = 1;
        // Heights go in row by row, x running fastest. The first term is a bowl that rises to
        // 0.004 * (900 + 900) = 7.2 m at the corners and keeps rolling things inside, the second
        // adds the hills, and the last adds small steps of 0 to 0.2 m so that the ground isn't
        // smooth.
        for (int i = 0; i < points * points; ++i) {
            const float x = float(i % points) - 30, z = float(i / points) - 30;
            grid->heights.push_back(0.004f * (x * x + z * z) + 0.8f * std::sin(x * 0.3f) * std::cos(z * 0.4f) +
                                    0.05f * float((i % points * 7 + i / points * 13) % 5));
        }
        SceneObject* ground = world.NewObject("Ground");
        // Moves the grid's first corner to (-30, -30), which puts its middle at the world's
        // origin. Above() adds the same 30 back, so the two must change together.
        ground->GetTransform().SetPosition({-30, 0, -30});
        auto* collider = ground->AddComponent<GroundCollider>();
        collider->SetGrid(grid);
        if (!mesh) return;
        TriangleSoup soup;
        // The triangles come out in world space, with the ground's offset already in them; that's
        // why the mesh's object stays at the origin. The grid collider is switched off afterwards
        // so that bodies meet the mesh alone, while the grid itself still serves Above().
        collider->AddTriangles(soup);
        collider->SetEnabled(false);
        MeshData data;
        data.positions = soup.points;
        data.indices.assign(soup.triangles.begin(), soup.triangles.end());
        world.NewObject("Mesh")->AddComponent<MeshCollider>()->SetMesh(Mesh::Make("hills", std::move(data)));
    }
    // Measured straight down, not along the slope, and negative below the surface. It needs no y
    // offset because the ground object stands at height 0.
    float Above(vec3 at) const { return at.y - grid->At(at.x + 30, at.z + 30); }
};

enum class Shape { Ball, Box, Crystal };
struct Thing {
    const char* name;
    Shape shape;
    vec3 half;    // for a size of 1
    bool atFeet;  // its origin; else in its middle
};
constexpr Thing things[]{{"ball", Shape::Ball, vec3(0.5f), false},
                         {"box", Shape::Box, vec3(0.5f), false},
                         {"plate", Shape::Box, {0.5f, 0.01f, 0.5f}, false},
                         {"ball on its feet", Shape::Ball, vec3(0.5f), true},
                         {"box on its feet", Shape::Box, {0.3f, 0.5f, 0.2f}, true},
                         {"crystal on its feet", Shape::Crystal, {0.3f, 0.5f, 0.3f}, true}};

// One falling body, together with what is needed to measure it later. The members are initialised
// in the order they are declared: half needs thing and size, and middle needs half, so they can't
// be reordered freely. The thing is held by reference and must outlive the body, as the static
// table does.
struct Body {
    const Thing& thing;
    const float size;
    // Nothing gets thinner than 2 cm: a plate of size 0.5 would have a half height of 0.005 and
    // gets 0.01 instead.
    const vec3 half = glm::max(thing.half * size, vec3(0.01f));
    const vec3 middle{0, thing.atFeet ? half.y : 0, 0};
    Rigidbody* rigid = nullptr;

    Body(World& world, const Thing& thing, float size) : thing(thing), size(size) {
        SceneObject* object = world.NewObject(thing.name);
        if (thing.shape == Shape::Ball) {
            auto* ball = object->AddComponent<SphereCollider>();
            ball->SetRadius(half.x), ball->SetCenter(middle);
        } else if (thing.shape == Shape::Box) {
            auto* box = object->AddComponent<BoxCollider>();
            box->SetSize(half * 2.0f), box->SetCenter(middle);
        } else {
            MeshData data;
            // Adds two corners on each axis, at middle - half and middle + half, which makes the
            // six tips of an octahedron.
            for (int axis = 0; axis < 3; ++axis)
                for (float side : {-1.0f, 1.0f})
                    data.positions.push_back(middle), data.positions.back()[axis] += side * half[axis];
            // Two triangles that use each corner once. They aren't the faces of the octahedron;
            // the solid comes from the convex hull around the corners.
            data.indices = {0, 1, 2, 3, 4, 5};
            auto* hull = object->AddComponent<MeshCollider>();
            hull->SetConvex(true), hull->SetMesh(Mesh::Make("crystal", std::move(data)));
        }
        rigid = object->AddComponent<Rigidbody>();
        rigid->angularDrag = 0.9f;  // what is round comes to rest, too
    }
    vec3 Middle() const { return rigid->GetTransform().PointToWorld(middle); }
    /// From its lowest point down to the ground.
    float Gap(const Hills& hills) const {
        float gap = 1e9f;
        // Counts through a 9 x 9 x 9 lattice of directions from -4 to 4 on each axis and keeps the
        // smallest height found on the body. The result is as fine as the lattice, one reason why
        // the checks on it leave a few centimetres.
        for (int i = 0; i < 9 * 9 * 9; ++i) {
            vec3 way(i % 9 - 4, i / 9 % 9 - 4, i / 81 - 4);
            if (way == vec3(0)) continue;
            // Brings the lattice point to the unit shape before half stretches it: by length onto
            // a sphere, by 4 into a cube with its corners included, by the sum of the parts onto
            // an octahedron. For (-4, -4, -4) that gives about -0.577, -1 and -0.333 on each axis.
            way /= thing.shape == Shape::Ball  ? glm::length(way)
                   : thing.shape == Shape::Box ? 4.0f
                                               : std::abs(way.x) + std::abs(way.y) + std::abs(way.z);
            gap = std::min(gap, hills.Above(rigid->GetTransform().PointToWorld(middle + way * half)));
        }
        return gap;
    }
};
}  // namespace

TEST(Bodies, WhatFallsComesToRestOnTheGround) {
    constexpr int count = 60;
    for (bool mesh : {false, true}) {
        Hills hills(mesh);
        // The bodies share layer 5 and pass through one another, so none can come to rest on
        // another and seem to hang in the air.
        hills.world.Get<Physics>().SetLayersMeet(5, 5, false);
        std::vector<Body> bodies;
        for (int i = 0; i < count; ++i) {
            // As 7 and 60 have no common factor, i * 7 % 60 takes each value once and gives sixty
            // different sizes from 0.1 to 0.985. The reference is good only until the next
            // emplace_back, which may move the bodies.
            Body& body = bodies.emplace_back(hills.world, things[size_t(i) % std::size(things)],
                                             0.1f + 0.9f * float(i * 7 % count) / float(count));
            // A spiral: steps of 2.4 radians with the square root of the index spread the bodies
            // evenly over a disc of 22 m, well inside the 30 m to the edge.
            const float turn = float(i) * 2.4f, away = 22 * std::sqrt(float(i) / float(count));
            vec3 at(std::cos(turn) * away, 0, std::sin(turn) * away);
            // at.y is still 0 here, so Above() yields minus the ground's height, and subtracting
            // it puts the body 1 to 30 m over the ground below it.
            at.y = 1 + float(i * 11 % 30) - hills.Above(at);
            body.rigid->GetTransform().SetPosition(at);
            body.rigid->GetTransform().SetLocalEuler({float(i * 50), float(i * 70), 0});
            body.rigid->Owner().SetLayer(5);
        }
        for (int step = 0; step < 50 * 15; ++step) hills.world.Frame(0.02);
        for (const Body& body : bodies) {
            SCOPED_TRACE(Print("{} of {} m on {}", body.thing.name, body.size, mesh ? "a mesh" : "a height grid"));
            EXPECT_GT(hills.Above(body.Middle()), 0) << "fell through";
            const float gap = body.Gap(hills);
            EXPECT_GT(gap, -0.05f) << "sank in";
            EXPECT_LT(gap, 0.03f) << "hangs in the air";
            EXPECT_LT(glm::length(body.rigid->Velocity()), 1);
        }
    }
}

TEST(Bodies, WhatFliesFastStopsAtThinWalls) {
    for (bool mesh : {false, true}) {
        World world;
        SceneObject* wall = world.NewObject("Wall");
        auto* box = wall->AddComponent<BoxCollider>();
        box->SetSize({40, 40, 0.05f});
        if (mesh) {
            TriangleSoup soup;
            box->AddTriangles(soup);
            box->SetEnabled(false);
            MeshData data;
            data.positions = soup.points;
            data.indices.assign(soup.triangles.begin(), soup.triangles.end());
            wall->AddComponent<MeshCollider>()->SetMesh(Mesh::Make("wall", std::move(data)));
        }
        std::vector<Body> bodies;
        for (int i = 0; i < 36; ++i) {
            Body& body = bodies.emplace_back(world, things[i % 6], 0.1f + 0.02f * float(i));
            body.rigid->useGravity = false;
            body.rigid->GetTransform().SetPosition({float(i % 6) * 3 - 8, float(i / 6) * 3 - 8, -3});
            body.rigid->GetTransform().SetLocalEuler({float(i * 50), float(i * 70), 0});
            // Speeds run from 5 to 64 m/s. The fastest covers 1.28 m in a step of 0.02 s, about 25
            // times the wall's thickness, so looking only at where a step ends would miss the
            // wall. The slowest needs 0.6 s for its 3 m, within the one second simulated.
            body.rigid->SetVelocity({0, 0, 5 + float(i * 13 % 60)});
        }
        for (int step = 0; step < 50; ++step) world.Frame(0.02);
        for (const Body& body : bodies)
            EXPECT_LT(body.Middle().z, 0) << body.thing.name << " of " << body.size << " m, " << mesh;
    }
}

/// Some meshes are built the wrong way round, and roofs are hit from below.
TEST(Bodies, SheetsHoldOnTheirBack) {
    for (float size : {0.25f, 1.0f, 5.0f}) {
        for (bool up : {true, false}) {
            World world;
            MeshData data;
            const int cells = int(40 / size);
            for (int i = 0; i <= cells; ++i)
                for (int j = 0; j <= cells; ++j) data.positions.push_back({float(i) * size, 0, float(j) * size});
            for (int i = 0; i < cells; ++i) {
                for (int j = 0; j < cells; ++j) {
                    // The corners of one cell: b is a's neighbour along z, c the one along x, d
                    // the one across. The order a, b, d turns the face upwards and a, d, b
                    // downwards.
                    const auto a = uint32_t(i * (cells + 1) + j), b = a + 1, c = a + uint32_t(cells) + 1, d = c + 1;
                    for (uint32_t corner : up ? std::array{a, b, d, a, d, c} : std::array{a, d, b, a, c, d})
                        data.indices.push_back(corner);
                }
            }
            world.NewObject("Sheet")->AddComponent<MeshCollider>()->SetMesh(Mesh::Make("sheet", std::move(data)));
            std::vector<Body> bodies;
            for (int i = 0; i < 48; ++i) {
                Body& body = bodies.emplace_back(world, things[i % 6], 0.2f + 0.02f * float(i));
                // Faces that look up are hit from below by bodies thrown without gravity, and
                // faces that look down are hit by bodies falling from above. Either way the body
                // meets the back.
                body.rigid->useGravity = !up;
                const vec3 at(float(i % 8) * 4.3f + 4, up ? -3 : 1 + float(i * 11 % 30), float(i / 8) * 5.1f + 4);
                body.rigid->GetTransform().SetPosition(at);
                body.rigid->GetTransform().SetLocalEuler({float(i * 50), float(i * 70), 0});
                if (up) body.rigid->SetVelocity({0, 5 + float(i * 13 % 20), 0});
            }
            for (int step = 0; step < 50 * 6; ++step) world.Frame(0.02);
            int through = 0;
            // Counts a body on the wrong side: above the sheet if it was thrown up, at or below it
            // if it fell.
            for (const Body& body : bodies) through += up == (body.Middle().y > 0);
            EXPECT_EQ(through, 0) << "of 48, triangles of " << size << " m, " << (up ? "thrown up" : "fallen");
        }
    }
}

TEST(Bodies, WidePlatformsCarryUntilTheyFallThemselves) {
    World world;
    auto* platform = world.NewObject("Platform")->AddComponent<Rigidbody>();
    platform->SetKinematic(true), platform->useGravity = false;
    platform->Owner().AddComponent<BoxCollider>()->SetSize({300, 1, 300});
    auto* ball = world.NewObject("Ball")->AddComponent<Rigidbody>();
    ball->Owner().AddComponent<SphereCollider>();
    ball->GetTransform().SetPosition({120, 2, 0});
    for (int step = 0; step < 100; ++step) world.Frame(0.02);
    // The platform's top is at 0.5 and the ball's default radius adds another 0.5. The ball lies
    // 120 m from the platform's middle, so this also covers contacts far out on a wide body.
    EXPECT_NEAR(ball->GetTransform().Position().y, 1, 0.05f);
    platform->SetKinematic(false);
    // Two seconds of free fall are nearly 20 m at ordinary gravity, so -5 is passed clearly once
    // the platform no longer carries the ball.
    for (int step = 0; step < 100; ++step) world.Frame(0.02);
    EXPECT_LT(ball->GetTransform().Position().y, -5) << "as large as a land, it goes through everything";
}
