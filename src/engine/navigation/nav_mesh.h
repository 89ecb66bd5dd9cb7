#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/physics/collider.h"
#include "engine/scene/asset.h"

/// Where one can walk: made from colliders, by `contentbuild` for a NAME.navmesh source, or while the game runs.
/// A source file says of which scene:
///     {"scene": "level/valley/valley.lvl", "layers": [0, 10, 16], "radius": 0.4, "height": 1.8, "climb": 0.4,
///      "slope": 60}
/// All but the scene may be left out. Threads: any thread may bake; the rest is the main thread's.
namespace engine {

struct NavMeshSettings {
    float radius = 0.4f, height = 1.8f, climb = 0.4f, slope = 60;
    float cell = 0.2f, cellHeight = 0.05f;
    int tile = 64;              // cells along a tile's edge
    uint32_t layers = 0x10401;  // 0, 10 and 16: what heights are asked of, without water
};

/// One square of the world, counted from its origin.
struct NavTile {
    int x = 0, z = 0;
    std::string mesh;    // Detour's bytes
    std::string voxels;  // the ground before obstacles and edges were taken from it
};
/// What an obstacle takes out of the ground: a cylinder, or a box by its corners.
struct NavHole {
    vec3 foot{0};
    float radius = 0, height = 1;
    std::vector<vec3> corners;
};
/// A tile's mesh with holes; empty when nothing of it is left.
std::string FinishTile(const NavTile& tile, const NavMeshSettings& settings, const std::vector<NavHole>& holes);

class NavMesh : public Asset {
public:
    /// Finishes at once: some 4 ms a tile. Where one could stand but no way leads, as on a bed or in a closed room, is no
    /// part of it, unless it has 100 square metres or nothing is larger.
    static NavMesh* Bake(const TriangleSoup& soup, const NavMeshSettings& settings);
    std::string Write() const;

    NavMeshSettings settings;
    std::shared_ptr<const std::vector<NavTile>> tiles = std::make_shared<std::vector<NavTile>>();
};

/// The triangles of an object's colliders and of those below it, on the layers. Triggers are left out, and what is
/// switched off.
void AddColliders(const SceneObject& root, uint32_t layers, TriangleSoup& soup);
}  // namespace engine
