#pragma once
#include <string>
#include <vector>

/// The designers' tools as a command: `scenetool export content/level/town/butterflies.scene`. Opens a scene or
/// template file, finds an object in it, does what it was asked for and says what it wrote where. See docs/tools.md.
namespace tools {

/// The program's exit code: 0; 1 when the tool failed; 2 when it was called wrongly. `said` is for the user.
int RunSceneTool(const std::vector<std::string>& words, std::string& said);
}  // namespace tools
