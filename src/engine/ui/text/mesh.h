#pragma once
#include <cstdint>
#include <glm/fwd.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <span>
#include <vector>

#include "engine/base/object.h"

/// The mesh that a UI graphic fills and that mesh effects change before it is drawn. Quads keep the vertex order top
/// left, top right, bottom right, bottom left. UI meshes are flat: the normal is (0, 0, -1) everywhere.
/// Example, an effect that works on triangles:
///   std::vector<UiVertex> triangles;
///   mesh.ExportTriangles(triangles);
///   for (auto& vertex : triangles) vertex.color.a /= 2;
///   mesh.ImportTriangles(triangles);
namespace engine {

struct UiVertex {
    glm::vec3 position{0};
    glm::u8vec4 color{255};  // red, green, blue, alpha
    glm::vec2 uv{0};
};

class UiMesh : public Counted {  // scripts may hold one, too
public:
    int Count() const { return int(vertices_.size()); }
    /// An index outside gives a default vertex and writes nothing.
    UiVertex Get(int i) const { return Has(i) ? vertices_[size_t(i)] : UiVertex{}; }
    void Set(int i, const UiVertex& vertex) {
        if (Has(i)) vertices_[size_t(i)] = vertex;
    }
    std::span<UiVertex> Vertices() { return vertices_; }
    std::span<const UiVertex> Vertices() const { return vertices_; }
    std::span<const uint32_t> Indices() const { return indices_; }  // three a triangle

    void Clear() {
        vertices_.clear();
        indices_.clear();
    }
    int Append(const UiVertex& vertex) {
        vertices_.push_back(vertex);
        return Count() - 1;
    }
    /// Three vertices that were appended before.
    void AppendTriangle(int a, int b, int c) {
        if (Has(a) && Has(b) && Has(c)) indices_.insert(indices_.end(), {uint32_t(a), uint32_t(b), uint32_t(c)});
    }
    void AppendQuad(const UiVertex (&quad)[4]) { AppendQuads(quad); }
    /// Whole quads, four vertices each.
    void AppendQuads(std::span<const UiVertex> quads);

    /// Three vertices for each triangle, so six for a quad.
    void ExportTriangles(std::vector<UiVertex>& out) const;
    /// Replaces everything.
    void ImportTriangles(std::span<const UiVertex> triangles);

private:
    bool Has(int i) const { return i >= 0 && size_t(i) < vertices_.size(); }

    std::vector<UiVertex> vertices_;
    std::vector<uint32_t> indices_;
};
}  // namespace engine
