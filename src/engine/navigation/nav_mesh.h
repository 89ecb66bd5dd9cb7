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
class dtNavMesh;

namespace engine {

struct NavMeshSettings {
    float radius = 0.4f, height = 1.8f, climb = 0.4f, slope = 60;
    float cell = 0.2f, cellHeight = 0.1f;
    int tile = 64;              // cells along a tile's edge
    uint32_t layers = 0x10401;  // 0, 10 and 16: what heights are asked of, without water
};

/// One square of the mesh as it was before obstacles cut it.
struct NavTile;

class NavMesh : public Asset {
public:
    ~NavMesh() override;
    /// Finishes at once. An empty soup gives an empty mesh.
    static NavMesh* Bake(const TriangleSoup& soup, const NavMeshSettings& settings);
    NavMeshSettings settings;
    /// The tiles' bytes, as bundles keep them.
    std::string bytes;
};

/// The triangles of all colliders on the layers below an object, inactive ones and triggers left out.
void AddColliders(const SceneObject& root, uint32_t layers, TriangleSoup& soup);
}  // namespace engine
