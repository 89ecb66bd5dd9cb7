#pragma once
#include "engine/navigation/nav_mesh.h"

/// Detour trusts every number that it is given, and content comes by download.
/// Threads: any.
namespace engine {

bool SoundSettings(const NavMeshSettings& settings);
/// Whether the tile's mesh fits its length, stays in its square, and refers to nothing that isn't there.
bool SoundMesh(const NavTile& tile, const NavMeshSettings& settings);
/// Whether a box, in metres, lies in the tile's square with that much around it.
bool InSquare(const NavTile& tile, const NavMeshSettings& settings, const float* low, const float* high, float around);
}  // namespace engine
