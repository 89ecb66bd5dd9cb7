#pragma once
#include <DetourNavMesh.h>
#include <DetourNavMeshQuery.h>
#include <DetourObstacleAvoidance.h>
#include <DetourPathCorridor.h>

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "engine/navigation/nav_agent.h"
#include "engine/navigation/navigation.h"

/// Detour's side of the navigation, and the agents' frame. Private to this folder.
namespace engine {

struct NavWalker {
    // In memory beside its agent.
    static void* operator new(size_t size) { return Object::operator new(size); }
    static void operator delete(void* memory, size_t size) { Object::operator delete(memory, size); }

    // The steps of a frame read the first of its cache lines, the second, or all three.
    NavMeshAgent* agent = nullptr;
    Transform* place = nullptr;  // the agent's
    vec3 written{0};             // the transform's place when it was last looked at
    vec3 wished{0};              // velocity
    vec3 free{0};                // the same, round others
    int8_t cornerCount = 0;
    bool seesEnd = false;   // the last corner is the path's end
    bool straight = false;  // it went straight for the first since they were found: they are the same still
    bool evades = false, touchesIdle = false;
    bool bound = false, waits = false;    // on the mesh; in the queue for a path
    float stuckFor = 0, nearest = 3e38f;  // how long ago the way left was the least so far, and that way

    vec3 position{0};  // on the mesh
    vec3 aside{0};     // from there to where the object stands; fades out while it walks
    vec3 pushed{0};    // in this frame, by those who overlap it
    vec3 corners[3];   // the next ones
    vec3 round{0};     // what it decided when it last looked round, while it `evades`
    dtPathCorridor corridor;
};
static_assert(sizeof(NavWalker) <= 3 * 64, "each frame goes over hundreds of them");

struct Navigation::Inner {
    explicit Inner(World& world);

    // --- the mesh ---
    struct Source {
        int id;
        NavMeshSettings settings;
        std::shared_ptr<const std::vector<NavTile>> tiles;
        std::map<std::pair<int, int>, int> at;  // index by place
    };
    bool Start(const NavMeshSettings& settings);
    void Put(const Source& source, int tile, const std::string& bytes);
    void Changed();
    float TileWidth() const { return settings.cell * float(settings.tile); }

    dtPolyRef Find(vec3 point, vec3 reach, vec3& nearest);
    bool Nearest(vec3 point, float maxDistance, dtPolyRef& ref, vec3& nearest);

    // --- obstacles ---
    void Add(NavMeshObstacle& obstacle);
    void Remove(NavMeshObstacle& obstacle);
    void CutHoles();

    // --- agents ---
    void Add(NavMeshAgent& agent);
    void Remove(NavMeshAgent& agent);
    NavWalker& Of(const NavMeshAgent& agent) { return *walkers[size_t(agent.place_)]; }
    void Bind(NavWalker& walker, vec3 at);
    bool Ask(NavWalker& walker, vec3 goal);
    void Forget(NavWalker& walker);
    void Propose();
    void Write();

    World& world;
    std::unique_ptr<dtNavMesh, void (*)(dtNavMesh*)> mesh{nullptr, dtFreeNavMesh};
    dtNavMeshQuery query, search;  // for questions, and for the one path under way
    dtQueryFilter filter;
    NavMeshSettings settings;
    std::vector<Source> sources;
    Bounds bounds = Bounds::Empty();
    int lastId = 0, polygons = 0;
    bool changed = false;

    std::vector<std::unique_ptr<NavWalker>> walkers;

private:
    struct Hole {
        NavMeshObstacle* obstacle;
        uint32_t moves = 0;
        bool cuts = false;
        Bounds cut = Bounds::Empty();  // what it took out
        bool stale = true;
    };
    NavHole HoleOf(const NavMeshObstacle& obstacle) const;
    void MarkTiles(const Bounds& box);
    void SearchPaths();
    void Look(NavWalker& walker);
    void Move(NavWalker& walker, float seconds);
    float GroundHeight(vec3 at);
    void TakePath(NavWalker& walker, vec3 goal, const dtPolyRef* path, int count, bool partial);
    void Steer(NavWalker& walker, float seconds);
    void Avoid(float seconds);
    void Accelerate(NavWalker& walker, float seconds);
    void PushApart();

    class Physics* physics_ = nullptr;  // in the frame
    std::vector<std::unique_ptr<Hole>> holes_;
    std::map<std::pair<int, int>, bool> cutTiles_;  // to be made anew
    std::deque<Ref<NavMeshAgent>> asking_;
    bool searching_ = false;
    int searchLeft_ = 0;  // nodes, in this frame
    vec3 searchGoal_{0};
    dtObstacleAvoidanceQuery avoidance_;
    dtObstacleAvoidanceParams avoidanceParams_;
    /// What the others see of a walker, side by side: hundreds of walkers are more than the nearest caches hold.
    struct Standing {
        vec3 at, velocity, wished;
        float radius, height;
        int priority;
        bool avoids;
        bool minds;  // somebody, when it last looked
    };
    std::vector<Standing> standing_;  // by walker
    /// All in one row: the field is cut into strips that lie end to end. Who is near stands near there, or at the same
    /// place of the next strips. From frame to frame few change places.
    struct Place {
        double along;
        float x;
        uint32_t walker;
    };
    void LineUp();
    template <class F>
    void Between(double from, double to, size_t& place, F&& visit);
    std::vector<Place> row_;
    float reach_ = 0;       // of the two widest: further apart, none touch
    size_t looksNext_ = 0;  // in the row: they take turns
    float looking_ = 0;     // how many are due
    std::vector<dtPolyRef> path_;
};
}  // namespace engine
