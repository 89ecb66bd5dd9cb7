/*
 * Appends quads to an indexed triangle mesh and turns the mesh into a plain triangle list and
 * back, which gives up shared vertices.
 */
#include "engine/ui/text/mesh.h"

namespace engine {

void UiMesh::AppendQuads(std::span<const UiVertex> quads) {
    // Leftover vertices short of a whole quad are dropped. The second quad of an empty mesh gets
    // the indices 4, 5, 6, 6, 7, 4.
    size_t count = quads.size() / 4, index = indices_.size();
    uint32_t first = uint32_t(vertices_.size());
    vertices_.insert(vertices_.end(), quads.begin(), quads.begin() + ptrdiff_t(count * 4));
    indices_.resize(index + count * 6);
    for (size_t i = 0; i < count; ++i, first += 4)
        for (uint32_t corner : {0u, 1u, 2u, 2u, 3u, 0u}) indices_[index++] = first + corner;
}

void UiMesh::ExportTriangles(std::vector<UiVertex>& out) const {
    out.clear();
    out.reserve(indices_.size());
    for (uint32_t i : indices_) out.push_back(vertices_[i]);
}

void UiMesh::ImportTriangles(std::span<const UiVertex> triangles) {
    size_t count = triangles.size() / 3 * 3;
    vertices_.assign(triangles.begin(), triangles.begin() + ptrdiff_t(count));
    indices_.resize(count);
    for (size_t i = 0; i < count; ++i) indices_[i] = uint32_t(i);
}
}  // namespace engine
