#pragma once
#include <vector>

#include "engine/base/maths.h"
#include "engine/scene/asset.h"

/// The heights of a map's ground on a square grid, the one source of its picture, its collider, its navigation mesh
/// and of every question for a height. Each cell is cut from (x, z) to (x + 1, z + 1) wherever triangles are made.
/// A source file NAME.heights is binary, little-endian: "HGRD", u32 columns, u32 rows, f32 cell in metres, then
/// columns x rows heights as f32, x running fastest. Content's generate/landscape tools write it.
/// Example: float y = grid->At(10.5f, 20.25f);
namespace engine {

class HeightGrid : public Asset {
public:
    int columns = 0, rows = 0;  // of points
    float cell = 1;
    std::vector<float> heights;

    bool Empty() const { return heights.empty(); }
    /// The grid point's own; held to the edge outside.
    float Point(int column, int row) const;
    /// On the triangles, seen from the grid's corner in metres; held to the edge outside.
    float At(float x, float z) const;
    vec3 Normal(float x, float z) const;
    /// Lowest and highest.
    vec2 Range() const;
};
}  // namespace engine
