/*
 * Builds small scenes out of box colliders, turns them into navigation meshes and checks the
 * paths, nearest points, agents and obstacles on them. Most tests share a House, whose constructor
 * places floor and wall before it builds the mesh; a test that adds boxes later calls Build again
 * before it asks anything. Agents move while the world runs frames, so those tests set a
 * destination, run enough frames for the way and compare positions. Two tests get their mesh
 * elsewhere: one from a package made by the content build, the other from bytes damaged on
 * purpose.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/content/asset_reader.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/navigation/nav_agent.h"
#include "engine/scene/world.h"
#include "support/temporary_folder.h"

using namespace engine;

namespace {
/// A floor of 30 x 30 m round the origin, with a wall across that leaves a gap at its east end.
struct House {
    World world;
    NavMeshSurface* surface;
    House() {
        // The floor's top lies at y = 0, since its centre is half its height below. Heights in the
        // tests count from there.
        Box({0, -0.5f, 0}, {30, 1, 30});
        // The wall spans x from -15 to 9 and the floor ends at 15, so the gap is 6 m wide and
        // there is no way round the west end.
        Box({-3, 1, 0}, {24, 2, 0.5f});
        surface = world.NewObject("Mesh")->AddComponent<NavMeshSurface>();
        // The boxes are objects of their own, not children of the one that carries the surface.
        surface->wholeScene = true;
        surface->Build();
    }
    BoxCollider* Box(vec3 at, vec3 size) {
        SceneObject* object = world.NewObject("Box");
        object->GetTransform().SetPosition(at);
        auto* box = object->AddComponent<BoxCollider>();
        box->SetSize(size);
        return box;
    }
    NavMeshAgent* Agent(vec3 at) {
        SceneObject* object = world.NewObject("Agent");
        // The object is placed before it gets its agent, so the agent starts out at this point and
        // not at the origin.
        object->GetTransform().SetPosition(at);
        return object->AddComponent<NavMeshAgent>();
    }
    Navigation& Ways() { return world.Get<Navigation>(); }
};
}  // namespace

TEST(Navigation, PathsLeadRoundTheWallAndToTheNearestReachablePoint) {
    House house;
    NavPath path;
    ASSERT_TRUE(house.Ways().FindPath({-8, 0, -8}, {-8, 0, 8}, path));
    EXPECT_EQ(path.state, NavPathState::Complete);
    // The straight line would be 16 m. Round the wall's end at x = 9 it is about 2 * sqrt(17 * 17
    // + 8 * 8) = 37.6 m, and a little more with some distance kept from the wall.
    EXPECT_GT(path.Length(), 34);
    EXPECT_LT(path.Length(), 40);
    NavMeshHit hit;
    // True means that something is in the way. The wall's face is at z = -0.25 and the mesh ends
    // about 0.4 m before it, hence -0.65.
    EXPECT_TRUE(house.Ways().Raycast({-8, 0, -8}, {-8, 0, 8}, hit));
    EXPECT_NEAR(hit.position.z, -0.65f, 0.3f);
    EXPECT_FALSE(house.Ways().Raycast({-8, 0, -8}, {8, 0, -8}, hit));

    // A closed room: the way ends before it.
    house.Box({8, 1, 1.5f}, {12, 2, 0.3f}), house.Box({8, 1, 13.5f}, {12, 2, 0.3f});
    // With the two walls above, this closes a room from x = 2 to 14 and z = 1.5 to 13.5, with the
    // goal inside it.
    house.Box({2, 1, 7.5f}, {0.3f, 2, 12}), house.Box({14, 1, 7.5f}, {0.3f, 2, 12});
    house.surface->Build();
    ASSERT_TRUE(house.Ways().FindPath({-8, 0, 8}, {10, 0, 12}, path));
    EXPECT_EQ(path.state, NavPathState::Partial);
    // The outer face of the nearest wall is at z = 13.65, only 1.65 m from the goal, so a path
    // that gets as close as it can ends well within 5 m.
    EXPECT_LT(glm::distance(path.corners.back(), vec3(10, 0, 12)), 5);
    EXPECT_FALSE(house.Ways().FindPath({-8, 90, 8}, {10, 0, 12}, path)) << "from nowhere near";
}

TEST(Navigation, TheNearestPointIsTheNearestHoweverFar) {
    House house;
    // The fixed seed gives the same points on each run.
    Random random(4);
    std::vector<vec3> triangles = house.Ways().Triangles();
    auto nearest = [&](vec3 point) {
        // Close to the largest float, here and below it stands for no limit at all.
        float best = 3e38f;
        for (size_t i = 0; i + 2 < triangles.size(); i += 3)
            for (int u = 0; u <= 8; ++u)
                for (int v = 0; u + v <= 8; ++v) {
                    // Walks a grid over the triangle. With u + v <= 8 the point never leaves it,
                    // which makes 45 samples for each triangle.
                    vec3 at = triangles[i] + (triangles[i + 1] - triangles[i]) * (float(u) / 8) +
                              (triangles[i + 2] - triangles[i]) * (float(v) / 8);
                    best = std::min(best, glm::distance(at, point));
                }
        return best;
    };
    for (int i = 0; i < 60; ++i) {
        vec3 point(random.Float(-40, 40), random.Float(-3, 9), random.Float(-40, 40));
        NavMeshHit hit;
        ASSERT_TRUE(house.Ways().NearestPoint(point, 3e38f, hit));
        // The samples lie on the mesh, so the true nearest point can be nearer than the best of
        // them but never farther. The comparison therefore goes one way, with 0.01 for rounding.
        EXPECT_LE(hit.distance, nearest(point) + 0.01f);
        // The counterpart: with a limit a tenth shorter nothing may be found, so the reported
        // distance is not too large either.
        EXPECT_EQ(house.Ways().NearestPoint(point, hit.distance * 0.9f, hit), false);
    }
    NavMeshHit hit;
    // Far away is still an answer as long as the point is finite; a NaN has no nearest point and
    // is refused.
    EXPECT_TRUE(house.Ways().NearestPoint({1e9f, 0, 0}, 3e38f, hit));
    EXPECT_FALSE(house.Ways().NearestPoint({NAN, 0, 0}, 3e38f, hit));
}

TEST(Navigation, AgentsArriveExactlyAtAnyFrameRate) {
    for (int rate : {15, 60}) {
        House house;
        NavMeshAgent* agent = house.Agent({-8, 0, -8});
        agent->speed = 5;
        ASSERT_TRUE(agent->IsOnNavMesh());
        ASSERT_TRUE(agent->SetDestination({-8, 0, 8}));
        // SetDestination only takes the request. The path itself is worked out later, while frames
        // run.
        EXPECT_TRUE(agent->PathPending());
        float fastest = 0, last = 0;
        vec3 before = agent->GetTransform().Position();
        // Twelve seconds for a way of less than 40 m at 5 m/s, about 8 s, so the agent also has
        // time to stand still at the end.
        for (int frame = 0; frame < rate * 12; ++frame) {
            house.world.Frame(1.0 / rate);
            vec3 now = agent->GetTransform().Position();
            // std::exchange hands out the old position and stores the new one, so this is the way
            // of one frame times the frame rate, the speed in m/s.
            last = glm::distance(now, std::exchange(before, now)) * float(rate);
            fastest = std::max(fastest, last);
            // Near z = 0 the wall fills everything west of x = 9, so an agent may be there only
            // inside the gap.
            ASSERT_FALSE(std::abs(now.z) < 0.5f && now.x < 9) << "through the wall";
        }
        vec3 end = agent->GetTransform().Position();
        EXPECT_LT(glm::distance(end, vec3(-8, 0, 8)), 0.05f) << rate;
        EXPECT_NEAR(end.y, 0, 1e-3f) << "its feet are on the floor, not on the mesh";
        EXPECT_NEAR(fastest, 5, 0.3f);
        EXPECT_LT(last, 1e-3f);
        EXPECT_LE(agent->RemainingDistance(), agent->stoppingDistance);
    }
}

TEST(Navigation, TheLinesBetweenTilesAreWaysLikeOthers) {
    World world;
    auto box = [&](vec3 at, vec3 size) {
        SceneObject* object = world.NewObject("Box");
        object->GetTransform().SetPosition(at);
        object->AddComponent<BoxCollider>()->SetSize(size);
    };
    box({0, -0.5f, 0}, {60, 1, 60});
    // These break up the even floor, so that the mesh near the borders consists of more than a few
    // large pieces.
    for (vec3 at : {vec3(-5, 1, -13), vec3(5.5f, 1, -10), vec3(-4, 1, 8)}) box(at, {3, 2, 2});
    auto* surface = world.NewObject("Mesh")->AddComponent<NavMeshSurface>();
    surface->wholeScene = true;
    surface->Build();
    auto* agent = world.NewObject("Agent")->AddComponent<NavMeshAgent>();
    agent->speed = 6;
    // The width of a tile in metres: the size of a cell times the cells along one side.
    const float tile = surface->settings.cell * float(surface->settings.tile);
    // The walks run exactly along the borders at 0 and at one tile below it, where a point belongs
    // to neither side more than to the other.
    for (float line : {0.0f, -tile})
        for (vec3 from : {vec3(line, 0, -20), vec3(line, 0, 20), vec3(-20, 0, line), vec3(20, 0, line)}) {
            // The first two starts lie on a line of constant x and cross to the opposite z, the
            // other two cross to the opposite x. Comparing floats exactly works because from.x was
            // copied from line.
            vec3 to = from.x == line ? vec3(line, 0, -from.z) : vec3(-from.x, 0, line);
            agent->Warp(from);
            agent->SetDestination(to);
            // Eight seconds for 40 m at 6 m/s, which takes about 6.7 s.
            for (int frame = 0; frame < 80; ++frame) world.Frame(0.1);
            EXPECT_LT(glm::distance(agent->GetTransform().Position(), to), 0.05f) << from.x << ", " << from.z;
        }
}

TEST(Navigation, WhoIsMovedGoesOnFromThereAndOffTheMeshNobodyGoes) {
    House house;
    NavMeshAgent* agent = house.Agent({-8, 0, -8});
    agent->SetDestination({8, 0, -8});
    for (int i = 0; i < 30; ++i) house.world.Frame(0.02);
    // Moved by hand in the middle of its walk, to the other side of the wall. The destination
    // still holds, so the agent has to find a new way back through the gap.
    agent->GetTransform().SetPosition({-8, 0, 8});
    for (int i = 0; i < 700; ++i) house.world.Frame(0.02);
    EXPECT_LT(glm::distance(agent->GetTransform().Position(), vec3(8, 0, -8)), 0.05f);
    agent->SetEnabled(false);
    EXPECT_FALSE(agent->SetDestination({0, 0, -8}));
    // Far beyond the floor, which ends at x = 15. Enabled here, the agent finds no mesh under it,
    // refuses destinations and must not be moved by a frame, hence the exact comparison at the
    // end.
    agent->GetTransform().SetPosition({80, 0, 0});
    agent->SetEnabled(true);
    EXPECT_FALSE(agent->IsOnNavMesh());
    EXPECT_FALSE(agent->SetDestination({0, 0, -8}));
    EXPECT_EQ(agent->RemainingDistance(), 0);
    house.world.Frame(0.02);
    EXPECT_EQ(agent->GetTransform().Position(), vec3(80, 0, 0));
}

TEST(Navigation, ACarvingObstacleClosesTheGapAndOpensItAgain) {
    House house;
    NavMeshAgent* agent = house.Agent({-8, 0, -8});
    agent->SetDestination({-8, 0, 8});
    house.world.Frame(0.02);
    SceneObject* rock = house.world.NewObject("Rock");
    rock->GetTransform().SetPosition({12, 0.5f, 0});
    auto* obstacle = rock->AddComponent<NavMeshObstacle>();
    // Covers x from 7.5 to 16.5 and z from -1 to 1, which is more than the whole gap from 9 to 15.
    obstacle->SetSize({9, 1, 2});
    NavPath path;
    house.world.Frame(0.02);
    house.Ways().FindPath({-8, 0, -8}, {-8, 0, 8}, path);
    EXPECT_EQ(path.state, NavPathState::Complete) << "it only stands there";
    // Until now the obstacle left the mesh as it was. Carving cuts it out, and the frames after
    // this give the change time to arrive.
    obstacle->SetCarving(true);
    for (int i = 0; i < 5; ++i) house.world.Frame(0.02);
    house.Ways().FindPath({-8, 0, -8}, {-8, 0, 8}, path);
    EXPECT_EQ(path.state, NavPathState::Partial);
    // Switching the object off must give the gap back just as if carving had ended.
    rock->SetActive(false);
    for (int i = 0; i < 700; ++i) house.world.Frame(0.02);
    house.Ways().FindPath({-8, 0, -8}, {-8, 0, 8}, path);
    EXPECT_EQ(path.state, NavPathState::Complete);
    // The destination is set anew because the gap was shut while the agent was on its way.
    agent->SetDestination({-8, 0, 8});
    for (int i = 0; i < 900; ++i) house.world.Frame(0.02);
    EXPECT_LT(glm::distance(agent->GetTransform().Position(), vec3(-8, 0, 8)), 0.05f);
}

TEST(Navigation, ACrowdGivesWayAndComesToRest) {
    House house;
    std::vector<NavMeshAgent*> crowd;
    for (int i = 0; i < 24; ++i) {
        float angle = float(i) * pi / 12;
        // Steps of 15 degrees round an ellipse, 6 m by 5 m, about the common goal. Its z runs from
        // -12.5 to -2.5, so all of them start on the same side of the wall.
        crowd.push_back(house.Agent(vec3(std::sin(angle) * 6, 0, std::cos(angle) * 5 - 7.5f)));
        crowd.back()->SetDestination({0, 0, -7.5f});
    }
    // How far the centres of two agents come closer than 0.8 m, once the first second is over. The
    // limit of 0.35 thus keeps them at least 0.45 m apart. Comparing the pointers with < takes
    // each pair once.
    float deepest = 0;
    for (int frame = 0; frame < 60 * 15; ++frame) {
        house.world.Frame(1 / 60.0);
        for (auto* a : crowd)
            for (auto* b : crowd)
                if (a < b && frame > 60)
                    deepest = std::max(
                        deepest, 0.8f - glm::distance(a->GetTransform().Position(), b->GetTransform().Position()));
    }
    EXPECT_LT(deepest, 0.35f) << "they hardly stand in one another";
    int moving = 0;
    // The comparison counts as 0 or 1, so this is the number of agents still moving.
    for (auto* agent : crowd) moving += glm::length(agent->Velocity()) > 0.05f;
    EXPECT_LE(moving, 1);
}

TEST(Navigation, ContentBuildBakesTheScenesColliders) {
    TemporaryFolder folder;
    auto write = [&](const std::string& name, const std::string& text) {
        std::filesystem::create_directories(std::filesystem::path(folder.path + "/content/" + name).parent_path());
        // The stream is a temporary and closes at the end of the statement, so the file is
        // complete before the build reads it.
        std::ofstream(folder.path + "/content/" + name) << text;
    };
    write("props/wall.prefab", R"({"name": "Wall", "components": [{"type": "BoxCollider", "size": [24, 2, 0.5]}]})");
    // The same floor and wall as in House, plus a component type that does not exist and an
    // inactive box, neither of which may stop the build or get into the mesh.
    write("level/hall.lvl", R"({"name": "hall", "objects": [
        {"name": "Floor", "position": [0, -0.5, 0], "components": [{"type": "BoxCollider", "size": [30, 1, 30]}, {"type": "NoSuchThing"}]},
        {"name": "Off", "active": false, "components": [{"type": "BoxCollider", "size": [90, 1, 90]}]},
        {"template": "props/wall.prefab", "position": [-3, 1, 0]}]})");
    write("level/hall.navmesh", R"({"scene": "level/hall.lvl"})");
    auto report = BuildPackage(folder.path + "/content", folder.path + "/package");
    // The message is put together only when the check fails, so an empty list is never indexed.
    ASSERT_TRUE(report.errors.empty()) << report.errors[0];

    World world;
    Bundle* bundle = Bundle::Open(folder.path + "/package/bundles/level.bundle");
    ASSERT_TRUE(bundle);
    auto* mesh = bundle->Load<NavMesh>("hall");
    ASSERT_TRUE(mesh);
    // This world has no colliders at all, so every way found in it comes from the baked mesh.
    world.NewObject("Mesh")->AddComponent<NavMeshSurface>()->SetMesh(mesh);
    NavPath path;
    ASSERT_TRUE(world.Get<Navigation>().FindPath({-8, 0, -8}, {-8, 0, 8}, path));
    EXPECT_EQ(path.state, NavPathState::Complete);
    // Had the inactive box of 90 m been baked, there would be a way round the wall's west end of
    // little more than 20 m.
    EXPECT_GT(path.Length(), 34);
    // One letter is wrong here, and the build must answer with a single error that names the file,
    // the line and the missing scene.
    write("level/hall.navmesh", R"({"scene": "level/hell.lvl"})");
    report = BuildPackage(folder.path + "/content", folder.path + "/package");
    ASSERT_EQ(report.errors.size(), 1u);
    EXPECT_NE(report.errors[0].find("level/hall.navmesh:1: there is no scene \"level/hell.lvl\""), std::string::npos)
        << report.errors[0];
}

TEST(Navigation, NobodyIsPutOnTheTopOfThings) {
    House house;
    NavMeshHit hit;
    // Its top is at 0.8 m and nothing leads up to it, so the nearest point has to be on the floor
    // beside it.
    house.Box({8, 0.4f, -8}, {3, 0.8f, 3});  // a bed
    house.Box({-8, 1, -8}, {8, 2, 8});       // a stage, and its steps
    // Six steps, each 0.4 m wide and 0.3 m lower than the last: the first has its top at 1.7 m,
    // the sixth at 0.2 m. They link the stage to the floor, so its top at 2 m remains a place to
    // stand.
    for (int step = 0; step < 6; ++step)
        house.Box({-3.8f + float(step) * 0.4f, 0.85f - float(step) * 0.15f, -8}, {0.4f, 1.7f - float(step) * 0.3f, 3});
    house.surface->Build();
    ASSERT_TRUE(house.Ways().NearestPoint({8, 0.8f, -8}, 5, hit));
    EXPECT_LT(hit.position.y, 0.1f);
    ASSERT_TRUE(house.Ways().NearestPoint({-8, 2, -8}, 5, hit));
    EXPECT_GT(hit.position.y, 1.9f);
}

/// Damaged meshes are refused, or do no harm: neither when they are walked on nor when an obstacle cuts into them.
TEST(Navigation, DamagedMeshesHurtNobody) {
    House house;
    const std::string whole =
        NavMesh::Bake(
            [&] {
                TriangleSoup soup;
                // The comma runs AddColliders for its effect and then returns false to EachRoot
                // for each root.
                house.world.EachRoot([&](SceneObject& root) { return AddColliders(root, 0x10401, soup), false; });
                return soup;
            }(),
            {})
            ->Write();
    // The readers form a linked list. The loop has no check for its end, so a reader for "navmesh"
    // must be linked into this program.
    const AssetReader* reader = AssetReader::first;
    while (std::string_view(reader->kind) != "navmesh") reader = reader->next;
    Random random(11);
    int refused = 0;
    for (int round = 0; round < 300; ++round) {
        std::string bad = whole;
        // Int leaves out its upper bound, as the index into the seven entries of "odd" requires,
        // so this makes one to three damages.
        for (int n = random.Int(1, 4); n > 0; --n) {
            // Odd rounds strike anywhere, even rounds within the first 600 bytes. The 4 taken off
            // leaves room for writing a whole word at the place chosen.
            const size_t at = size_t(random.Int(0, int(round % 2 ? bad.size() : 600) - 4));
            const uint32_t odd[] = {0, 1, 0x7fffffff, 0x80000000, 0xffffffff, 0x7fc00000, 0x4e000000};
            if (random.Int(0, 2))
                bad[at] = char(random.Int(0, 256));
            else
                std::memcpy(&bad[at], &odd[random.Int(0, 7)], 4);
        }
        // Each round has its own world, so nothing of an earlier damaged mesh can reach the next.
        World world;
        AssetRead read;
        read.bytes = Bytes(bad.size());
        std::memcpy(read.bytes.data(), bad.data(), bad.size());
        read.world = &world;
        NavMesh* mesh = nullptr;
        // An AssetFault is the one accepted way to refuse. Any other exception leaves the loop and
        // fails the test.
        try {
            mesh = static_cast<NavMesh*>(reader->read(read));
        } catch (const AssetFault&) {
            ++refused;
            continue;
        }
        // What was not refused has to survive real use: an agent walks on it while an obstacle
        // cuts into it, at the end one of absurd width.
        world.NewObject("Mesh")->AddComponent<NavMeshSurface>()->SetMesh(mesh);
        auto* agent = world.NewObject("Agent")->AddComponent<NavMeshAgent>();
        auto* obstacle = world.NewObject("Obstacle")->AddComponent<NavMeshObstacle>();
        obstacle->SetCarving(true);
        agent->GetTransform().SetPosition({-8, 0, -8});
        agent->SetDestination({-8, 0, 8});
        for (int frame = 0; frame < 5; ++frame) world.Frame(0.1);
        obstacle->SetSize({1e30f, 1, 3});
        world.Frame(0.1);
    }
    // The two limits keep the test meaningful: some damage has to be noticed, and at least 11 of
    // the 300 meshes have to get as far as being walked on.
    EXPECT_GT(refused, 30);
    EXPECT_LT(refused, 290);
}
