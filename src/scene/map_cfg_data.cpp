#include "scene/map_cfg_data.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace ZQ {

MapCfgData::~MapCfgData() {
    if (ownMap_) engine::DestroyNow(ownMap_.Get());
}

engine::Texture* MakeHeightMap(const engine::HeightGrid& grid) {
    engine::vec2 range = grid.Range();
    float scale = range.y > range.x ? 65535 / (range.y - range.x) : 0;
    std::vector<uint8_t> pixels;
    pixels.reserve(grid.heights.size() * 4);
    auto signedByte = [](float value) {
        return uint8_t(std::lround(std::clamp(value * 0.5f + 0.5f, 0.0f, 1.0f) * 255));
    };
    for (int z = 0; z < grid.rows; ++z) {
        for (int x = 0; x < grid.columns; ++x) {
            auto height = uint16_t(std::lround((grid.Point(x, z) - range.x) * scale));
            engine::vec3 normal = engine::Normalized({grid.Point(x - 1, z) - grid.Point(x + 1, z), 2 * grid.cell,
                                                      grid.Point(x, z - 1) - grid.Point(x, z + 1)});
            pixels.insert(pixels.end(),
                          {uint8_t(height >> 8), uint8_t(height & 255), signedByte(normal.x), signedByte(normal.z)});
        }
    }
    auto* map = engine::Texture::FromPixels(grid.columns, grid.rows, std::move(pixels), true);
    map->name = grid.name;
    map->SetFilter(engine::gpu::Filter::Point);
    map->SetWrap(engine::gpu::Wrap::Clamp);
    return map;
}

void MapCfgData::Complete() {
    if (terrainHeight.size() != size_t(side * side) && !terrainHeight.empty()) {
        engine::Warn("{} lists {} heights, not the {} of 257 x 257 points; they are left out", Describe(),
                     terrainHeight.size(), side * side);
        terrainHeight.clear();
    }
    int holes = 0;
    for (size_t i = 0; i < terrainHeight.size(); ++i) {
        if (std::isfinite(terrainHeight[i].height)) continue;
        terrainHeight[i].height = i ? terrainHeight[i - 1].height : 0;
        ++holes;
    }
    if (holes)
        engine::Warn("{} has {} heights that are no numbers; their neighbours' take their place", Describe(), holes);
    if (!grid || grid->Empty()) return;
    if (grid->columns != side || grid->rows != side || grid->cell != 1)
        engine::Warn("{} has a grid of {} x {} points, {} m apart; a map's has 257 x 257, 1 m apart", Describe(),
                     grid->columns, grid->rows, grid->cell);
    if (terrainHeight.empty())
        for (int z = 0; z < side; ++z)
            for (int x = 0; x < side; ++x) terrainHeight.push_back({0, grid->At(float(x), float(z))});
    if (heightMap) return;
    heightMap = ownMap_ = MakeHeightMap(*grid);
    engine::vec2 range = grid->Range();
    heightParams = {range.x, range.y, 0, 0};
}

DESCRIBE(MapHeightInfo) {
    type.Fields<&MapHeightInfo::type, &MapHeightInfo::height>();
}
DESCRIBE(MapConfig) {
    type.Fields<&MapConfig::name, &MapConfig::pos, &MapConfig::rotation, &MapConfig::scale, &MapConfig::objPath,
                &MapConfig::templatePath>();
}
DESCRIBE(MapCfgData) {
    type.Base<engine::Asset>();
    type.Summary("What a map scene consists of: heights, ground materials, and the small objects that stream.");
    type.Fields<&MapCfgData::heightMap, &MapCfgData::materials, &MapCfgData::heightParams, &MapCfgData::mapConfig,
                &MapCfgData::terrainMesh, &MapCfgData::terrainHeight, &MapCfgData::grid>();
}
}  // namespace ZQ
