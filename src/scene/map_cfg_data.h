#pragma once
#include <string>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"
#include "engine/physics/height_grid.h"

/// What a map scene consists of beside its scene file: the ground's heights, its look, and the small objects that come
/// and go round the player. A source is a data asset:
///     {"type": "ZQ.MapCfgData", "grid": "level/valley/valley.heights", "materials": ["level/valley/ground.mat"],
///      "mapConfig": [{"name": "Stone", "pos": [10, 2, 8], "objPath": "Props", "templatePath": "props/stone.prefab"}]}
/// Threads: main thread.
namespace ZQ {

struct MapHeightInfo {
    uint8_t type = 0;
    float height = 0;
};

/// One placed object. `MapCfgMgr` knows it by its address.
struct MapConfig {
    std::string name;
    engine::vec3 pos{0};
    engine::quat rotation = engine::identity;
    engine::vec3 scale{1};
    std::string objPath;       // of its parent, below the scene's object "root"
    std::string templatePath;  // of the template's bundle
    float distance = 0;        // from the look-ahead point, last measured
};

class MapCfgData : public engine::Asset {
public:
    static constexpr int side = 257;  // points, a metre apart, from the world's origin on
    ~MapCfgData() override;

    engine::Ref<engine::Texture> heightMap;  // made of the heights when the asset names none
    std::vector<engine::Ref<engine::Material>> materials;
    engine::vec4 heightParams{0, 4.1f, 0, 0};  // the lowest and the highest that the height map says
    std::vector<MapConfig> mapConfig, terrainMesh;
    std::vector<MapHeightInfo> terrainHeight;  // the point (x, z) is at x + 257 z
    engine::Ref<engine::HeightGrid> grid;      // where the heights come from when they aren't listed

    /// Takes heights, height map and its range from the grid where they are missing.
    void Complete();

private:
    engine::Ref<engine::Texture> ownMap_;
};

/// The heights as a picture: 16 bits of the range in red and green, the normal's x and z in blue and alpha.
engine::Texture* MakeHeightMap(const engine::HeightGrid& grid);
}  // namespace ZQ
