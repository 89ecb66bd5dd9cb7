#pragma once
#include "engine/graphics/mesh_data.h"

/// Puts a mesh into the order that graphics chips draw fastest, and makes coarser levels of it, down to some dozen
/// triangles. Small meshes stay as they are.
/// Example: MeshData mesh = ReadModel(file); OptimizeMesh(mesh); job.Add({name, "mesh", WriteMesh(mesh), {}});
namespace engine {

struct MeshKind {
    /// Nobody looks through its surface from afar: coarser levels leave out what lies within closed parts.
    bool solid = false;
    /// Its textures show more than a grain, such as leaves or a face: coarser levels keep them where they lie.
    bool pictured = false;
};
void OptimizeMesh(MeshData& mesh, const MeshKind& kind = {});
}  // namespace engine
