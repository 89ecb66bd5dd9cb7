#include "engine/content/mesh_optimizer.h"

#include <meshoptimizer.h>

#include <algorithm>
#include <glm/geometric.hpp>
#include <span>
#include <unordered_map>

namespace engine {
namespace {
constexpr size_t kSmall = 64 * 3;  // indices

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

/// Moves each place out by its colour, so that a surface is bent where its colour changes and keeps its corners there:
/// `most` of a metre for black against white. What lies at one place stays together.
std::vector<glm::vec3> BentByColour(const MeshData& mesh, float most) {
    if (mesh.colours.empty() || mesh.normals.empty()) return mesh.positions;
    struct Place {
        glm::vec3 normal{0};
        float bright = 0, count = 0;
    };
    auto hash = [](const glm::vec3& p) {
        size_t sum = 0;
        for (int axis = 0; axis < 3; ++axis) sum = (sum ^ std::hash<float>()(p[axis])) * 1099511628211u;
        return sum;
    };
    std::unordered_map<glm::vec3, Place, decltype(hash)> places(mesh.positions.size(), hash);
    for (size_t i = 0; i < mesh.positions.size(); ++i) {
        Place& place = places[mesh.positions[i]];
        place.normal += mesh.normals[i];
        place.bright += glm::dot(glm::vec3(mesh.colours[i]), glm::vec3(0.6f, 0.9f, -0.5f));
        ++place.count;
    }
    std::vector<glm::vec3> bent = mesh.positions;
    for (size_t i = 0; i < bent.size(); ++i) {
        const Place& place = places[mesh.positions[i]];
        float length = glm::length(place.normal);
        if (length > 1e-3f) bent[i] += place.normal / length * (most * place.bright / place.count);
    }
    return bent;
}

void MakeLevels(MeshData& mesh) {
    float size = glm::distance(mesh.boundsMin, mesh.boundsMax);
    size_t before = mesh.indices.size();
    // Where sub-meshes meet, both keep their edges, or one would see through.
    unsigned options = mesh.subMeshes.size() > 1 ? unsigned(meshopt_SimplifyLockBorder) : 0u;
    for (float share : {0.0005f, 0.0015f, 0.004f, 0.01f, 0.025f}) {
        MeshLevel level;
        level.error = size * share;
        constexpr float kSeen = 0.1f;  // a difference of colour that counts as much as the error
        std::vector<glm::vec3> places = BentByColour(mesh, level.error / kSeen);
        float scale = meshopt_simplifyScale(&places[0].x, places.size(), sizeof(glm::vec3));
        std::vector<uint32_t> indices;
        for (const SubMesh& part : mesh.subMeshes) {
            std::vector<uint32_t> coarse(part.indexCount);
            if (part.indexCount)
                coarse.resize(meshopt_simplify(coarse.data(), &mesh.indices[part.firstIndex], part.indexCount,
                                               &places[0].x, places.size(), sizeof(glm::vec3), 0, level.error / scale,
                                               options, nullptr));
            OrderTriangles(coarse, mesh);
            level.parts.push_back({uint32_t(mesh.indices.size() + mesh.levelIndices.size() + indices.size()),
                                   uint32_t(coarse.size()), part.material});
            indices.insert(indices.end(), coarse.begin(), coarse.end());
        }
        if (indices.size() * 5 > before * 4) continue;  // hardly coarser than the one before
        before = indices.size();
        mesh.levels.push_back(std::move(level));
        mesh.levelIndices.insert(mesh.levelIndices.end(), indices.begin(), indices.end());
        if (before < kSmall) break;
    }
}
}  // namespace

void OptimizeMesh(MeshData& mesh) {
    if (mesh.indices.size() < kSmall) return;
    for (const SubMesh& part : mesh.subMeshes)
        OrderTriangles(std::span(mesh.indices).subspan(part.firstIndex, part.indexCount), mesh);
    OrderVertices(mesh);
    MakeLevels(mesh);
}
}  // namespace engine
