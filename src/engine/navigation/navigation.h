#pragma once
#include <memory>
#include <vector>

#include "engine/navigation/nav_mesh.h"
#include "engine/scene/world.h"

/// The mesh that the world's agents walk on, and questions to it.
///
///     Navigation& navigation = GetWorld().Get<Navigation>();
///     NavMeshHit hit;
///     if (navigation.NearestPoint(click, 5, hit)) agent->SetDestination(hit.position);
///
/// A scene names its mesh by a component `NavMeshSurface`; several loaded scenes have one each, and tiles of all of
/// them are walked on as one. Threads: main thread.

namespace engine {

constexpr int allAreas = -1;

struct NavMeshHit {
    bool hit = false;
    vec3 position{0}, normal{0, 1, 0};
    float distance = 0;
    int mask = 0;  // a bit for the area there
};

enum class NavPathState : uint8_t { Complete, Partial, Invalid };
struct NavPath {
    NavPathState state = NavPathState::Invalid;
    std::vector<vec3> corners;  // the first is the start
    float Length() const;
};

class Navigation {
public:
    explicit Navigation(World& world);
    ~Navigation();
    static Navigation& Current();

    /// The nearest point of the mesh within a distance, however large that is.
    bool NearestPoint(vec3 point, float maxDistance, NavMeshHit& hit, int areas = allAreas);
    /// From the mesh's point nearest to `from`. A goal that can't be reached gives a partial path to the reachable
    /// point nearest to it. False when one of the two isn't near the mesh.
    bool FindPath(vec3 from, vec3 to, NavPath& path, int areas = allAreas);
    /// Along the mesh in a straight line; true when its edge bars the way, at `hit`.
    bool Raycast(vec3 from, vec3 to, NavMeshHit& hit, int areas = allAreas);
    bool HasMesh() const;
    /// Every triangle, three points each: for pictures of it.
    std::vector<vec3> Triangles() const;

    /// Adds a mesh's tiles to the world; the number takes them away again.
    int Add(const NavMesh& mesh);
    void Remove(int id);

    struct Inner;  // Detour's side; private to this folder
    Inner& inner() { return *inner_; }

private:
    std::unique_ptr<Inner> inner_;
};

/// Brings a navigation mesh into the world while it is enabled: a baked one, or one made of the colliders.
///     {"type": "NavMeshSurface", "mesh": "level/valley/valley.navmesh"}
class NavMeshSurface : public Component {
public:
    NavMesh* GetMesh() const { return mesh_.Get(); }
    void SetMesh(NavMesh* mesh);
    /// Makes a mesh of the colliders below its object, or of the whole scene's when `wholeScene`, and walks on it from
    /// now on. Takes some 5 ms for a room, a second for a valley.
    void Build();
    bool wholeScene = false;
    NavMeshSettings settings;

    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenEnded() override;

private:
    Ref<NavMesh> mesh_, own_;
    int id_ = 0;
};
}  // namespace engine
