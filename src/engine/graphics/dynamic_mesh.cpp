#include "engine/graphics/dynamic_mesh.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <utility>

#include "engine/graphics/graphics.h"

namespace engine {

DynamicMesh::~DynamicMesh() {
    Graphics* graphics = geometry_ && world_ == Graphics::gone ? Graphics::Existing() : nullptr;
    if (!graphics) return;
    graphics->Device().Destroy(geometry_);
    graphics->Device().Destroy(vertexBuffer_);
    graphics->Device().Destroy(indexBuffer_);
}

gpu::GeometryId DynamicMesh::Gpu() {
    if (vertices.empty() || indices.empty()) return {};
    gpu::Device& device = Graphics::Current().Device();
    if (std::exchange(world_, Graphics::gone) != Graphics::gone) geometry_ = {}, vertexBuffer_ = indexBuffer_ = {};
    if (!geometry_ || vertices.size() > vertexRoom_ || indices.size() > indexRoom_) {
        device.Destroy(std::exchange(geometry_, {}));
        device.Destroy(std::exchange(vertexBuffer_, {}));
        device.Destroy(std::exchange(indexBuffer_, {}));
        vertexRoom_ = std::max(vertices.size() * 3 / 2, size_t(64)),
        indexRoom_ = std::max(indices.size() * 3 / 2, size_t(96));
        vertexBuffer_ = device.CreateBuffer({gpu::BufferKind::Vertex, vertexRoom_ * sizeof(Vertex), true, "dynamic"});
        indexBuffer_ = device.CreateBuffer({gpu::BufferKind::Index, indexRoom_ * 4, true, "dynamic"});
        gpu::GeometryDesc desc;
        desc.name = "dynamic";
        using S = gpu::Semantic;
        using F = gpu::Scalar;
        desc.attributes = {{S::Position, 3, F::Float, offsetof(Vertex, position)},
                           {S::Normal, 3, F::Float, offsetof(Vertex, normal)},
                           {S::Color, 4, F::Float, offsetof(Vertex, color)},
                           {S::Uv0, 2, F::Float, offsetof(Vertex, uv)},
                           {S::Uv1, 2, F::Float, offsetof(Vertex, uv1)}};
        desc.streams = {{vertexBuffer_, sizeof(Vertex)}};
        desc.indices = indexBuffer_;
        desc.wideIndices = true;
        geometry_ = device.CreateGeometry(desc);
    }
    // The whole buffer is rewritten, so that draws under way keep the old contents without a wait.
    size_t usedVertices = vertices.size(), usedIndices = indices.size();
    vertices.resize(vertexRoom_), indices.resize(indexRoom_);
    device.UpdateBuffer(vertexBuffer_, 0, vertices.data(), vertexRoom_ * sizeof(Vertex));
    device.UpdateBuffer(indexBuffer_, 0, indices.data(), indexRoom_ * 4);
    vertices.resize(usedVertices), indices.resize(usedIndices);
    return geometry_;
}

Bounds DynamicMesh::GetBounds() const {
    Bounds bounds = Bounds::Empty();
    for (const Vertex& vertex : vertices) bounds.Add(vertex.position);
    return vertices.empty() ? Bounds() : bounds;
}

Color MixColors(Color a, Color b, float t) {
    return {Lerp(a.r, b.r, t), Lerp(a.g, b.g, t), Lerp(a.b, b.b, t), Lerp(a.a, b.a, t)};
}

void AddRibbon(DynamicMesh& mesh, std::span<const RibbonPoint> points, vec3 camera, vec3 up, bool loop) {
    if (points.size() < 2) return;
    uint32_t first = uint32_t(mesh.vertices.size());
    vec3 before(0);
    for (size_t i = 0; i < points.size(); ++i) {
        const RibbonPoint& point = points[i];
        const vec3& next = points[i + 1 < points.size() ? i + 1 : loop ? 0 : i].position;
        const vec3& last = points[i > 0 ? i - 1 : loop ? points.size() - 1 : 0].position;
        vec3 towards = Normalized(camera - point.position);
        vec3 side = up == vec3(0) ? Normalized(glm::cross(towards, next - last)) : up;
        if (side == vec3(0)) side = before;  // points on top of each other
        before = side;
        vec3 half = side * (point.width * 0.5f);
        vec4 color(point.color.r, point.color.g, point.color.b, point.color.a);
        mesh.vertices.push_back({point.position + half, towards, color, {point.along, 1}, {0, 0}});
        mesh.vertices.push_back({point.position - half, towards, color, {point.along, 0}, {0, 0}});
    }
    uint32_t count = uint32_t(points.size());
    for (uint32_t i = 0; i + (loop ? 0 : 1) < count; ++i) {
        uint32_t a = first + i * 2, b = first + (i + 1) % count * 2;
        for (uint32_t corner : {a, b, a + 1, a + 1, b, b + 1}) mesh.indices.push_back(corner);
    }
}
}  // namespace engine
