#include "engine/content/mesh_optimizer.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/vector_relational.hpp>
#include <numeric>
#include <optional>
#include <span>
#include <unordered_map>

#include "engine/content/mesh_simplifier.h"

namespace engine {
namespace {
constexpr size_t kSmall = 24 * 3;  // indices

void OrderTriangles(std::span<uint32_t> indices, const MeshData& mesh) {
    if (indices.empty()) return;
    std::vector<uint32_t> ordered(indices.size());
    meshopt_optimizeVertexCache(ordered.data(), indices.data(), indices.size(), mesh.positions.size());
    meshopt_optimizeOverdraw(indices.data(), ordered.data(), indices.size(), &mesh.positions[0].x,
                             mesh.positions.size(), sizeof(glm::vec3), 1.05f);
}

/// Vertices in the order in which triangles ask for them. Those that no triangle has go.
void OrderVertices(MeshData& mesh) {
    std::vector<uint32_t> places(mesh.positions.size());
    size_t used =
        meshopt_optimizeVertexFetchRemap(places.data(), mesh.indices.data(), mesh.indices.size(), places.size());
    auto move = [&](auto& list) {
        if (list.empty()) return;
        auto moved = list;
        for (size_t i = 0; i < places.size(); ++i)
            if (places[i] != ~0u) moved[places[i]] = list[i];
        moved.resize(used);
        list = std::move(moved);
    };
    move(mesh.positions), move(mesh.normals), move(mesh.tangents), move(mesh.uv0), move(mesh.uv1), move(mesh.uv2);
    move(mesh.colours), move(mesh.boneWeights);
    for (BlendShape& shape : mesh.blendShapes) move(shape.positions), move(shape.normals), move(shape.tangents);
    for (uint32_t& index : mesh.indices) index = places[index];
}

/// Finds what lies within closed parts of a mesh, such as the balls of a tree's crown that reach into each other.
class Solids {
public:
    explicit Solids(const MeshData& mesh) : mesh_(mesh) {
        std::unordered_map<uint64_t, uint32_t> known;
        for (const glm::vec3& p : mesh.positions) {
            uint64_t key = 0;  // to the millimetre
            for (int axis = 0; axis < 3; ++axis)
                key = key * 2097152 + (uint64_t(int64_t(std::lround(p[axis] * 1000))) & 2097151);
            places_.push_back(known.try_emplace(key, uint32_t(known.size())).first->second);
        }
        parts_.resize(known.size());
        std::iota(parts_.begin(), parts_.end(), 0u);
        const auto& indices = mesh.indices;
        for (size_t i = 0; i < indices.size(); ++i) parts_[PartOf(indices[i])] = PartOf(indices[i - i % 3]);
        std::unordered_map<uint32_t, size_t> solids;
        for (size_t i = 0; i + 2 < indices.size(); i += 3) {
            size_t at = solids.try_emplace(PartOf(indices[i]), solids_.size()).first->second;
            if (at == solids_.size()) solids_.emplace_back();
            for (size_t k = 0; k < 3; ++k) {
                solids_[at].corners.push_back(mesh.positions[indices[i + k]]);
                uint64_t a = places_[indices[i + k]], b = places_[indices[i + (k + 1) % 3]];
                if (a < b) ++solids_[at].edges[a << 32 | b];
                if (a > b) --solids_[at].edges[b << 32 | a];
            }
        }
        std::erase_if(solids_, [](const Solid& solid) {
            return std::ranges::any_of(solid.edges, [](auto& edge) { return edge.second != 0; });
        });
        for (Solid& solid : solids_) {
            solid.low = solid.high = solid.corners[0];
            for (const glm::vec3& p : solid.corners)
                solid.low = glm::min(solid.low, p), solid.high = glm::max(solid.high, p);
        }
    }
    /// The triangles that can be seen from outside, also when they lie this much too deep.
    std::vector<uint32_t> Seen(std::span<const uint32_t> indices, float depth) const {
        std::vector<uint32_t> seen;
        for (size_t i = 0; i + 2 < indices.size(); i += 3)
            if (!Hides(indices.subspan(i, 3), std::max(depth, 0.005f)))
                seen.insert(seen.end(), {indices[i], indices[i + 1], indices[i + 2]});
        return seen;
    }

private:
    struct Solid {
        std::vector<glm::vec3> corners;
        std::unordered_map<uint64_t, int> edges;  // triangles on the one side less those on the other
        glm::vec3 low, high;
    };
    uint32_t PartOf(uint32_t index) {
        uint32_t place = places_[index];
        while (parts_[place] != place) place = parts_[place] = parts_[parts_[place]];
        return place;
    }
    bool Hides(std::span<const uint32_t> triangle, float depth) const {
        glm::vec3 a = mesh_.positions[triangle[0]], b = mesh_.positions[triangle[1]], c = mesh_.positions[triangle[2]];
        glm::vec3 normal = glm::cross(b - a, c - a);
        float length = glm::length(normal);
        if (length > 0) normal *= depth / length;  // what lies on a surface is seen
        const glm::vec3 points[]{a, b, c, (a + b) * 0.5f, (b + c) * 0.5f, (c + a) * 0.5f, (a + b + c) / 3.0f};
        return std::ranges::any_of(solids_, [&](const Solid& solid) {
            return std::ranges::all_of(points, [&](const glm::vec3& p) { return Holds(solid, p + normal); });
        });
    }
    /// A ray out of a closed surface goes through it an odd number of times.
    static bool Holds(const Solid& solid, const glm::vec3& p) {
        if (glm::any(glm::lessThan(p, solid.low)) || glm::any(glm::greaterThan(p, solid.high))) return false;
        const glm::vec3 way(0.31f, 0.87f, 0.383f);
        bool odd = false;
        for (size_t i = 0; i < solid.corners.size(); i += 3) {
            glm::vec3 ab = solid.corners[i + 1] - solid.corners[i], ac = solid.corners[i + 2] - solid.corners[i];
            glm::vec3 across = glm::cross(way, ac), away = p - solid.corners[i], side = glm::cross(away, ab);
            float size = glm::dot(ab, across);
            if (std::abs(size) < 1e-12f) continue;
            float u = glm::dot(away, across) / size, v = glm::dot(way, side) / size;
            if (u >= 0 && v >= 0 && u + v <= 1 && glm::dot(ac, side) / size > 0) odd = !odd;
        }
        return odd;
    }

    const MeshData& mesh_;
    std::vector<uint32_t> places_, parts_;  // of each vertex; of each place, a place of the same part
    std::vector<Solid> solids_;
};

void MakeLevels(MeshData& mesh, const MeshKind& kind) {
    std::optional<Solids> solids;
    if (kind.solid) solids.emplace(mesh);
    MeshSimplifier simplifier(mesh, kind.pictured);
    const float size = glm::distance(mesh.boundsMin, mesh.boundsMax);
    size_t before = mesh.indices.size() / 3;
    // Who stands within its bounds sees all of it: a shader may lift a flat ground by its points.
    const float least = size * 0.0005f;
    for (size_t aim = before; aim > 8;) {
        aim = simplifier.GoTo(aim * 3 / 4, least);
        const float error = std::max(simplifier.Error(), least);
        if (error > size / 2) break;
        MeshLevel level;
        level.error = error;
        std::vector<std::vector<uint32_t>> parts = simplifier.Indices();
        size_t count = 0;
        for (auto& part : parts) {
            if (solids) part = solids->Seen(part, level.error / 2);
            count += part.size() / 3;
        }
        if (count * 10 > before * 9) break;  // hardly coarser than the one before
        before = count;
        for (size_t i = 0; i < parts.size(); ++i) {
            OrderTriangles(parts[i], mesh);
            level.parts.push_back({uint32_t(mesh.indices.size() + mesh.levelIndices.size()), uint32_t(parts[i].size()),
                                   mesh.subMeshes[i].material});
            mesh.levelIndices.insert(mesh.levelIndices.end(), parts[i].begin(), parts[i].end());
        }
        mesh.levels.push_back(std::move(level));
    }
}
}  // namespace

void OptimizeMesh(MeshData& mesh, const MeshKind& kind) {
    if (mesh.indices.size() < kSmall) return;
    for (const SubMesh& part : mesh.subMeshes)
        OrderTriangles(std::span(mesh.indices).subspan(part.firstIndex, part.indexCount), mesh);
    OrderVertices(mesh);
    MakeLevels(mesh, kind);
}
}  // namespace engine
