#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/graphics/mesh_data.h"

/// Takes triangles out of a mesh, the least visible first: edges are drawn together to one of their ends, so that what
/// is left has the mesh's own vertices. What lies at one place counts as joined, whatever its vertices differ in.
/// How far a step may go is told in metres, as much as a pixel shows from where the result is seen. Within that, shapes
/// move, patches of colour go that are smaller, and so do whole parts that stand apart. A thin part that is long stays.
/// Example:
///     MeshSimplifier simplifier(mesh, false);
///     simplifier.GoTo(500, 0.01f);
///     Show(simplifier.Indices(), simplifier.Error());
namespace engine {

class MeshSimplifier {
public:
    /// `pictured`: its textures show more than a grain, and have to lie where they lay.
    MeshSimplifier(const MeshData& mesh, bool pictured);
    ~MeshSimplifier();
    /// Goes on until so few are left and the next step would lie further beside the mesh than that, or until nothing can
    /// go any more. Answers how many there are.
    size_t GoTo(size_t triangles, float metres);
    /// How far the result lies beside the mesh, in metres.
    float Error() const;
    /// Those of each sub-mesh.
    std::vector<std::vector<uint32_t>> Indices() const;

private:
    struct Work;
    std::unique_ptr<Work> work_;
};
}  // namespace engine
