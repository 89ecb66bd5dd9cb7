#pragma once
#include <algorithm>

#include "engine/base/maths.h"
#include "engine/graphics/device/device.h"
#include "engine/graphics/mesh_data.h"
#include "engine/scene/asset.h"

/// Triangles with what shaders need of them; the data can be changed at any time.
/// Example:
///     Mesh* mesh = Mesh::Make("blade");
///     mesh->data.positions = {...}; mesh->data.indices = {...};
///     mesh->Changed();
namespace engine {

class Mesh : public Asset {
public:
    static constexpr size_t kMostBones = 256;
    static Mesh* Make(std::string name, MeshData data = {});
    MeshData data;

    /// Call it after a change of `data`: bounds and sub-meshes are put right, the device's copy is made anew. What
    /// can't be drawn, as an index beyond the vertices, is left out; the first such fault of a mesh is logged. Coarser
    /// levels go: they were made of the old data.
    void Changed();
    /// Adds another one's triangles where `place` puts them; of several sub-meshes all go into one. Vertices without
    /// what others have get 0, or white. Call `Changed` after the last.
    void Append(const Mesh& other, const mat4& place = mat4(1));
    void RecalculateNormals();
    void RecalculateTangents();
    Bounds GetBounds() const { return asked_ = true, Bounds{data.boundsMin, data.boundsMax}; }
    void SetBounds(const Bounds& bounds);
    /// Grows with each change of `data`.
    uint32_t Version() const { return version_; }
    /// Grows when any mesh gets other bounds after they were asked for.
    static inline uint32_t resized = 0;
    int SubMeshCount() const { return int(data.subMeshes.size()); }
    /// The nearest one there is; there must be one.
    const SubMesh& Part(int index) const { return data.subMeshes[size_t(std::clamp(index, 0, SubMeshCount() - 1))]; }

    /// The indices to draw of a sub-mesh: of the coarsest level that lies at most `error` beside the full one.
    const SubMesh& Part(int index, float error) const;

    /// The device's copy, up to date. Vertex attributes lie at the places that the shaders' include file names.
    gpu::GeometryId Gpu();

private:
    void Check();
    void Settle();
    gpu::Owned<gpu::BufferId> vertices_, indices_;
    gpu::Owned<gpu::GeometryId> geometry_;
    uint32_t version_ = 1, shown_ = 0;
    bool complained_ = false;
    mutable bool asked_ = false;  // for its bounds
};
}  // namespace engine
