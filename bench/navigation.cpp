// 500 agents on their way through a maze of pillars, beside Detour's own crowd doing the same. Prints the ratio of one
// run.
#include <DetourCrowd.h>

#include <cstdio>
#include <cstring>

#include "engine/base/random.h"
#include "engine/navigation/nav_agent.h"
#include "engine/scene/world.h"
#include "measure.h"

using namespace engine;

// Builds one scene, gives its mesh to Detour a second time and sends the same 500 walkers from the
// same starts to the same goals in both. Each step is then timed on both sides in turn, so the
// load of the machine falls on both.
int main() {
    constexpr int count = 500, frames = 300;
    constexpr float wide = 60;
    World world;
    Random random(3);
    auto box = [&](vec3 at, vec3 size) {
        SceneObject* object = world.NewObject("Box");
        object->GetTransform().SetPosition(at);
        object->AddComponent<BoxCollider>()->SetSize(size);
    };
    // The ground's top is at y = 0, and the pillars, 2 high around y = 1, stand on it.
    box({0, -0.5f, 0}, {wide * 2, 1, wide * 2});
    for (int i = 0; i < 250; ++i)
        box({random.Float(-wide, wide), 1, random.Float(-wide, wide)},
            {random.Float(0.5f, 6), 2, random.Float(0.5f, 2)});
    auto* surface = world.NewObject("Mesh")->AddComponent<NavMeshSurface>();
    // The boxes aren't children of this object, so the surface has to collect from the whole
    // scene, and they must exist before Build.
    surface->wholeScene = true;
    surface->Build();
    Navigation& navigation = world.Get<Navigation>();

    // The same mesh again for the crowd.
    dtNavMesh* mesh = dtAllocNavMesh();
    dtNavMeshParams params{};
    params.tileWidth = params.tileHeight = 0.2f * 64;
    // 13 bits for tiles and 9 for polygons leave 10 of a 32-bit reference for the salt, the fewest
    // that Detour's init accepts.
    params.maxTiles = 1 << 13, params.maxPolys = 1 << 9;
    mesh->init(&params);
    for (const NavTile& tile : *surface->GetMesh()->tiles) {
        // With DT_TILE_FREE_DATA the mesh owns the bytes and frees them with Detour's own
        // allocator, so it needs a copy from dtAlloc and not the surface's buffer.
        auto* data = static_cast<unsigned char*>(dtAlloc(tile.mesh.size(), DT_ALLOC_PERM));
        std::memcpy(data, tile.mesh.data(), tile.mesh.size());
        mesh->addTile(data, int(tile.mesh.size()), DT_TILE_FREE_DATA, 0, nullptr);
    }
    dtCrowd* crowd = dtAllocCrowd();
    crowd->init(count, 0.6f, mesh);
    dtQueryFilter filter;
    std::vector<NavMeshAgent*> agents;
    std::vector<vec3> goals;
    auto somewhere = [&] {
        NavMeshHit hit;
        // A random point may fall inside a pillar, so it is moved to the nearest place on the
        // mesh.
        navigation.NearestPoint({random.Float(-wide, wide), 0, random.Float(-wide, wide)}, 20, hit);
        return hit.position;
    };
    for (int i = 0; i < count; ++i) {
        vec3 from = somewhere(), to = somewhere();
        goals.push_back(to);
        SceneObject* object = world.NewObject("Agent");
        object->GetTransform().SetPosition(from);
        agents.push_back(object->AddComponent<NavMeshAgent>());
        agents.back()->SetDestination(to);
        dtCrowdAgentParams walker{};
        walker.radius = 0.4f, walker.height = 1.8f, walker.maxSpeed = 3.5f, walker.maxAcceleration = 24;
        walker.collisionQueryRange = 4, walker.pathOptimizationRange = 12, walker.separationWeight = 1;
        walker.updateFlags =
            DT_CROWD_ANTICIPATE_TURNS | DT_CROWD_OBSTACLE_AVOIDANCE | DT_CROWD_OPTIMIZE_VIS | DT_CROWD_OPTIMIZE_TOPO;
        walker.obstacleAvoidanceType = 0;
        int index = crowd->addAgent(&from.x, &walker);
        dtPolyRef ref;
        vec3 nearest, reach(1);
        // The crowd takes its target as a polygon and a point on it.
        crowd->getNavMeshQuery()->findNearestPoly(&to.x, &reach.x, &filter, &ref, &nearest.x);
        crowd->requestMoveTarget(index, ref, &nearest.x);
    }
    // Both get their paths first: the crowd takes seconds for that.
    for (int i = 0; i < 60; ++i) world.Frame(1e-4), crowd->update(1e-4f, nullptr);
    double ours = 0, theirs = 0;
    for (int i = 0; i < frames; ++i) {
        ours += bench::Seconds([&] { world.Frame(1 / 60.0); });
        theirs += bench::Seconds([&] { crowd->update(1 / 60.0f, nullptr); });
    }
    int walking = 0, crowdWalking = 0;
    for (int i = 0; i < count; ++i) {
        // Counts who still walks on each side, to show that neither time comes from agents that
        // stand still.
        walking += agents[size_t(i)]->HasPath();
        crowdWalking += crowd->getAgent(i)->ncorners > 0;
    }
    std::printf("%d agents, a whole frame of the world: %.2f ms\n", count, ours * 1e3 / frames);
    bench::Verdict("against Detour's crowd", ours / theirs, 1.5);
    std::printf("with a path: %d and %d\n", walking, crowdWalking);
    // The crowd goes first, since its query still points to the mesh.
    dtFreeCrowd(crowd);
    dtFreeNavMesh(mesh);
}
