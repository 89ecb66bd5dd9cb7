#include "engine/physics/height_grid.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <glm/geometric.hpp>

#include "engine/base/text.h"
#include "engine/content/asset_reader.h"
#include "engine/content/converters.h"
#include "engine/script/describe.h"

namespace engine {

float HeightGrid::Point(int column, int row) const {
    if (Empty()) return 0;
    column = std::clamp(column, 0, columns - 1);
    row = std::clamp(row, 0, rows - 1);
    return heights[size_t(column) + size_t(row) * size_t(columns)];
}

/// The cell of a point, and where in it.
static void CellOf(const HeightGrid& grid, float x, float z, int& column, int& row, float& u, float& v) {
    auto held = [](float value, int points) { return value > 0 ? std::min(value, float(points - 1)) : 0.0f; };
    x = held(x / grid.cell, grid.columns), z = held(z / grid.cell, grid.rows);
    column = std::min(int(x), std::max(0, grid.columns - 2));
    row = std::min(int(z), std::max(0, grid.rows - 2));
    u = x - float(column), v = z - float(row);
}
float HeightGrid::At(float x, float z) const {
    if (Empty()) return 0;
    int c, r;
    float u, v;
    CellOf(*this, x, z, c, r, u, v);
    float low = Point(c, r), high = Point(c + 1, r + 1);
    if (u >= v) {
        float right = Point(c + 1, r);
        return low + (right - low) * u + (high - right) * v;
    }
    float far = Point(c, r + 1);
    return low + (far - low) * v + (high - far) * u;
}
vec3 HeightGrid::Normal(float x, float z) const {
    if (Empty()) return {0, 1, 0};
    int c, r;
    float u, v;
    CellOf(*this, x, z, c, r, u, v);
    float low = Point(c, r), high = Point(c + 1, r + 1);
    float alongX = u >= v ? Point(c + 1, r) - low : high - Point(c, r + 1);
    float alongZ = u >= v ? high - Point(c + 1, r) : Point(c, r + 1) - low;
    return glm::normalize(vec3(-alongX, cell, -alongZ));
}
vec2 HeightGrid::Range() const {
    if (Empty()) return vec2(0);
    auto [low, high] = std::minmax_element(heights.begin(), heights.end());
    return {*low, *high};
}

// --- files ----------------------------------------------------------------------------------------------------------

struct GridFile {
    char mark[4];
    uint32_t columns, rows;
    float cell;
};
/// Empty when all is well; holes are mended and told of.
static std::string ReadGrid(std::string_view bytes, HeightGrid* grid, int& holes) {
    GridFile head;
    if (bytes.size() < sizeof head) return "is no height grid: it is too short";
    std::memcpy(&head, bytes.data(), sizeof head);
    if (std::memcmp(head.mark, "HGRD", 4) != 0) return "is no height grid: it doesn't begin with HGRD";
    if (head.columns < 2 || head.rows < 2 || head.columns > 8193 || head.rows > 8193 || !(head.cell > 0.001f))
        return Print("a height grid of {} x {} points, {} m apart, can't be used", head.columns, head.rows, head.cell);
    size_t count = size_t(head.columns) * head.rows;
    if (bytes.size() != sizeof head + count * 4)
        return Print("a height grid of {} x {} points has {} bytes, not {}", head.columns, head.rows,
                     sizeof head + count * 4, bytes.size());
    std::vector<float> heights(count);
    std::memcpy(heights.data(), bytes.data() + sizeof head, count * 4);
    holes = 0;
    for (size_t i = 0; i < count; ++i) {
        if (std::isfinite(heights[i]) && std::abs(heights[i]) < 1e5f) continue;
        ++holes;
        heights[i] = i % head.columns ? heights[i - 1] : i ? heights[i - head.columns] : 0;
    }
    if (!grid) return "";
    grid->columns = int(head.columns), grid->rows = int(head.rows), grid->cell = head.cell;
    grid->heights = std::move(heights);
    return "";
}
ASSET_READER("heights", HeightGrid) {
    auto* grid = new HeightGrid;
    int holes = 0;
    std::string error = ReadGrid(read.bytes.Text(), grid, holes);
    if (error.empty()) return grid;
    delete grid;
    throw AssetFault(error);
}
static const bool converted = AddConverter({".heights", "heights", [](ConvertJob& job) {
                                                int holes = 0;
                                                std::string error = ReadGrid(job.bytes, nullptr, holes);
                                                if (!error.empty()) return job.Error(0, error);
                                                if (holes)
                                                    job.Warning(0, Print("{} heights are no numbers; their neighbours' "
                                                                         "take their place",
                                                                         holes));
                                                job.Add({job.Name(), "heights", std::move(job.bytes)});
                                            }});

DESCRIBE(HeightGrid) {
    type.Base<Asset>();
    type.Summary("The heights of a map's ground.");
    type.States<&HeightGrid::columns, &HeightGrid::rows, &HeightGrid::cell>();
    type.Methods<&HeightGrid::Point, &HeightGrid::At, &HeightGrid::Normal, &HeightGrid::Range>();
}
}  // namespace engine
