#pragma once
#include <cstdint>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/device/device.h"

/// Triangles that are made anew each frame, as those of lines and trails are. Its buffers grow and are used again.
/// Fill `vertices` and `indices`, then ask for the geometry; it is good until the next `Gpu`.
namespace engine {

class DynamicMesh {
public:
    struct Vertex {
        vec3 position{0}, normal{0, 1, 0};
        vec4 color{1};
        vec2 uv{0};
    };
    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;

    DynamicMesh() = default;
    DynamicMesh(const DynamicMesh&) {}
    DynamicMesh& operator=(const DynamicMesh&) { return *this; }

    void Clear() { vertices.clear(), indices.clear(); }
    gpu::GeometryId Gpu();

private:
    gpu::Owned<gpu::BufferId> vertexBuffer_, indexBuffer_;
    gpu::Owned<gpu::GeometryId> geometry_;
    size_t vertexRoom_ = 0, indexRoom_ = 0;
};
}  // namespace engine
