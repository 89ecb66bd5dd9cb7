#pragma once
#include <cstdint>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/device/types.h"

/// One thing to draw: triangles with a material. Renderers add theirs themselves; another class with something to show
/// to a camera, as the interface does with its canvases, is an `ItemSource` that registers with `Rendering::AddSource`.
/// What an item points to lives until the camera has been drawn.
/// Items of one camera are sorted by sorting layer, sorting order, queue; then by distance; then those of renderers by
/// material; then they stay as they were added. Give all items of a canvas the same distance, and later ones lie on
/// top.
/// Equal neighbours become one draw, also when each has values of its own, as long as their shader calls these `own`
/// (see shader_file.h).
/// Example:
///     void Marks::AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) {
///         items.push_back({.geometry = quad->Gpu(), .count = 6, .material = material, .layer = layer, .world =
///         place});
///     }
namespace engine {

class Camera;
class Material;
class Mesh;
class SkinPose;
class Renderer;

struct DrawItem {
    gpu::GeometryId geometry;
    uint32_t first = 0, count = 0;               // indices; vertices of a geometry without them
    Material* material = nullptr;                // none: drawn in magenta
    const gpu::PropertyTable* values = nullptr;  // its own, before the material's
    int32_t layer = 0;
    uint32_t renderingLayers = 1;  // a bit for each group that passes may pick out
    int32_t sortingLayer = 0, sortingOrder = 0;
    int32_t queue = -1;   // the material's own
    float distance = -1;  // along the camera's view; below 0: of its bounds or its matrix
    gpu::Topology topology = gpu::Topology::Triangles;
    uint32_t copies = 1;  // of a geometry with streams by instance, whose shader places them
    mat4 world{1};

    gpu::Rect scissor;         // pixels from the lower left corner of `pixels`; without a width: none
    SkinPose* pose = nullptr;  // of a mesh that bends; `world` doesn't count then
    const std::vector<mat4>* instances = nullptr;  // instead of `world`; arrays in `values` have an element for each
    Renderer* renderer = nullptr;                  // whose it is: bounds, lights, lightmap
    const Mesh* mesh = nullptr;                    // that has coarser levels, of which the culling picks one
    int32_t part = 0;                              // its sub-mesh
};

class ItemSource {
public:
    virtual ~ItemSource() = default;
    /// `pixels`: size of the picture that the camera draws. Called once a camera and frame, while it is culled.
    virtual void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) = 0;
};
}  // namespace engine
