#pragma once
#include "engine/graphics/mesh_data.h"

/// Puts a mesh into the order that graphics chips draw fastest, and makes coarser levels of it, down to some dozen
/// triangles. Small meshes stay as they are. `solid`: nobody looks through its surface from afar, so that the coarser
/// levels leave out what lies within closed parts of it.
/// Example: MeshData mesh = ReadModel(file); OptimizeMesh(mesh); job.Add({name, "mesh", WriteMesh(mesh), {}});
namespace engine {

void OptimizeMesh(MeshData& mesh, bool solid = false);
}  // namespace engine
