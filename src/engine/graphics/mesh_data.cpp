/*
 * Turns the bytes of a mesh asset into a MeshData and back, and computes a sphere. ReadMesh and
 * WriteMesh walk the same fields in the same order, so a change to one needs the same change to
 * the other. While reading, failed checks gather in one flag and the verdict comes after the last
 * field; an answer of false can leave the mesh partly filled. WriteMesh checks nothing: the mesh
 * it gets must already keep the rules that ReadMesh asks for.
 */
#include "engine/graphics/mesh_data.h"

#include <algorithm>
#include <cmath>

#include "engine/base/bytes.h"

namespace engine {
namespace {
constexpr uint32_t meshFormat = 2;

/// The vertex lists besides the positions, in the order of the file.
template <class Mesh, class Visit>
void EachVertexList(Mesh& mesh, Visit visit) {
    visit(mesh.normals), visit(mesh.tangents), visit(mesh.uv0), visit(mesh.uv1), visit(mesh.uv2), visit(mesh.colours);
    visit(mesh.boneWeights);
}
}  // namespace

bool ReadMesh(std::span<const uint8_t> bytes, MeshData& mesh) {
    ByteReader in(bytes);
    if (in.Number<uint32_t>() != meshFormat) return false;
    in.Array(mesh.positions);
    auto fits = [&](const auto& list) { return list.empty() || list.size() == mesh.positions.size(); };
    bool sound = true;
    EachVertexList(mesh, [&](auto& list) { in.Array(list), sound &= fits(list); });
    in.Array(mesh.indices);
    // The count is compared with what remains behind firstIndex, since the sum of two large
    // numbers could wrap round. With 12 indices, first 9 and count 3 pass; first 9 and count 6
    // fail, as 6 > 12 - 9.
    auto part = [&](SubMesh& part, size_t indices) {
        part.firstIndex = in.Number<uint32_t>(), part.indexCount = in.Number<uint32_t>();
        sound &= part.firstIndex <= indices && part.indexCount <= indices - part.firstIndex && part.indexCount % 3 == 0;
    };
    // 12 bytes is the least a sub-mesh takes: two numbers and the count of its text. The 4 and the
    // 16 below come about in the same way.
    mesh.subMeshes.resize(in.Count(12));
    for (auto& each : mesh.subMeshes) part(each, mesh.indices.size()), each.material = in.Text();
    in.Array(mesh.levelIndices);
    mesh.levels.resize(in.Count(4));
    for (auto& level : mesh.levels) {
        level.error = in.Number<float>();
        // The file holds no count for the parts of a level, so WriteMesh relies on each level
        // having exactly one for each sub-mesh.
        level.parts.resize(mesh.subMeshes.size());
        for (auto& each : level.parts) part(each, mesh.indices.size() + mesh.levelIndices.size());
    }
    in.Array(mesh.bindPoses);
    mesh.boneNames.resize(in.Count(4));
    for (auto& name : mesh.boneNames) name = in.Text();
    mesh.blendShapes.resize(in.Count(16));
    for (auto& shape : mesh.blendShapes) {
        shape.name = in.Text();
        in.Array(shape.positions), in.Array(shape.normals), in.Array(shape.tangents);
        sound &= shape.positions.size() == mesh.positions.size() && fits(shape.normals) && fits(shape.tangents);
    }
    mesh.boundsMin = in.Number<glm::vec3>(), mesh.boundsMax = in.Number<glm::vec3>();
    if (in.Failed() || in.Left() || !sound || mesh.boneNames.size() != mesh.bindPoses.size()) return false;
    auto beyond = [&](uint32_t index) { return index >= mesh.positions.size(); };
    if (std::ranges::any_of(mesh.indices, beyond) || std::ranges::any_of(mesh.levelIndices, beyond)) return false;
    // All four bones are checked, also those of weight 0. Bone weights without bind poses
    // therefore fail, since not even bone 0 is below 0.
    return std::ranges::all_of(mesh.boneWeights, [&](const BoneWeights& weights) {
        return std::ranges::all_of(weights.bone, [&](uint16_t bone) { return bone < mesh.bindPoses.size(); });
    });
}

std::string WriteMesh(const MeshData& mesh) {
    ByteWriter out;
    out.Number(meshFormat);
    out.Array(mesh.positions);
    EachVertexList(mesh, [&](auto& list) { out.Array(list); });
    out.Array(mesh.indices);
    out.Number(static_cast<uint32_t>(mesh.subMeshes.size()));
    for (auto& part : mesh.subMeshes) out.Number(part.firstIndex), out.Number(part.indexCount), out.Text(part.material);
    out.Array(mesh.levelIndices);
    out.Number(static_cast<uint32_t>(mesh.levels.size()));
    for (auto& level : mesh.levels) {
        out.Number(level.error);
        for (auto& part : level.parts) out.Number(part.firstIndex), out.Number(part.indexCount);
    }
    out.Array(mesh.bindPoses);
    out.Number(static_cast<uint32_t>(mesh.boneNames.size()));
    for (auto& name : mesh.boneNames) out.Text(name);
    out.Number(static_cast<uint32_t>(mesh.blendShapes.size()));
    for (auto& shape : mesh.blendShapes)
        out.Text(shape.name), out.Array(shape.positions), out.Array(shape.normals), out.Array(shape.tangents);
    out.Number(mesh.boundsMin), out.Number(mesh.boundsMax);
    return std::move(out.out);
}

MeshData SphereMesh(float radius, int rings) {
    MeshData mesh;
    int around = rings * 2;
    // The last column repeats the place of the first with u = 1 instead of 0, so the picture
    // closes without running backwards. With 8 rings there are 9 rows of 17 vertices, 153 in all.
    for (int ring = 0; ring <= rings; ++ring)
        for (int side = 0; side <= around; ++side) {
            float height = 3.14159265f * float(ring) / float(rings), turn = 6.2831853f * float(side) / float(around);
            glm::vec3 normal(std::sin(height) * std::sin(turn), std::cos(height), std::sin(height) * std::cos(turn));
            mesh.positions.push_back(normal * radius);
            mesh.normals.push_back(normal);
            mesh.uv0.push_back({float(side) / float(around), 1 - float(ring) / float(rings)});
        }
    for (int ring = 0; ring < rings; ++ring)
        for (int side = 0; side < around; ++side) {
            // A row holds around + 1 vertices. With 8 rings, ring 1 and side 2 give above = 17 + 2
            // = 19 and below = 36, so the triangles are 19, 36, 20 and 20, 36, 37.
            uint32_t above = uint32_t(ring * (around + 1) + side), below = above + uint32_t(around) + 1;
            for (uint32_t corner : {above, below, above + 1, above + 1, below, below + 1})
                mesh.indices.push_back(corner);
        }
    mesh.subMeshes.push_back({0, uint32_t(mesh.indices.size()), "sphere"});
    mesh.boundsMin = glm::vec3(-radius), mesh.boundsMax = glm::vec3(radius);
    return mesh;
}
}  // namespace engine
