/*
 * Turns the vertices and indices that were filled in on the processor into a geometry on the
 * device. Buffers are made with room to spare and kept between calls; while the data fit, only
 * their contents are replaced.
 */
#include "engine/graphics/dynamic_mesh.h"

#include <algorithm>
#include <utility>

#include "engine/graphics/graphics.h"

namespace engine {

gpu::GeometryId DynamicMesh::Gpu() {
    if (vertices.empty() || indices.empty()) return {};
    gpu::Device& device = Graphics::Current().Device();
    if (!geometry_ || vertices.size() > vertexRoom_ || indices.size() > indexRoom_) {
        // Half as much again, so that a mesh that grows slowly doesn't need new buffers each
        // frame: 100 vertices make room for 150, 10 for the least, 64. Both buffers are made anew
        // even if one was outgrown, because the geometry is tied to the pair.
        vertexRoom_ = std::max(vertices.size() * 3 / 2, size_t(64)),
        indexRoom_ = std::max(indices.size() * 3 / 2, size_t(96));
        vertexBuffer_ = {device,
                         device.CreateBuffer({gpu::BufferKind::Vertex, vertexRoom_ * sizeof(Vertex), true, "dynamic"})};
        indexBuffer_ = {device, device.CreateBuffer({gpu::BufferKind::Index, indexRoom_ * 4, true, "dynamic"})};
        gpu::GeometryDesc desc;
        desc.name = "dynamic";
        using S = gpu::Semantic;
        using F = gpu::Scalar;
        desc.attributes = {{S::Position, 3, F::Float, offsetof(Vertex, position)},
                           {S::Normal, 3, F::Float, offsetof(Vertex, normal)},
                           {S::Color, 4, F::Float, offsetof(Vertex, color)},
                           {S::Uv0, 2, F::Float, offsetof(Vertex, uv)}};
        desc.streams = {{vertexBuffer_, sizeof(Vertex)}};
        desc.indices = indexBuffer_;
        desc.wideIndices = true;
        geometry_ = {device, device.CreateGeometry(desc)};
    }
    // The whole buffer is rewritten, so that draws under way keep the old contents without a wait.
    size_t usedVertices = vertices.size(), usedIndices = indices.size();
    // The upload reads as many elements as there is room for, so the vectors must be that long or
    // it would read past their end. This can move their storage: pointers into them don't outlast
    // the call.
    vertices.resize(vertexRoom_), indices.resize(indexRoom_);
    device.UpdateBuffer(vertexBuffer_, 0, vertices.data(), vertexRoom_ * sizeof(Vertex));
    device.UpdateBuffer(indexBuffer_, 0, indices.data(), indexRoom_ * 4);
    // Back to the filled part, so that `indices.size()` is still the count to draw.
    vertices.resize(usedVertices), indices.resize(usedIndices);
    return geometry_;
}
}  // namespace engine
