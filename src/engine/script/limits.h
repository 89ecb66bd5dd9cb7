#pragma once
#include <string>
#include <vector>

struct lua_State;

/// What keeps scripts from harming the process and the machine. Threads: the state's.
namespace engine {

/// Library functions that call back into scripts take a good piece of the C stack at each level: where they nest more
/// than 200 deep, a script gets an error instead of a crash.
void LimitNesting(lua_State* L);

/// For scripts that arrive by download. They open, remove and rename files in these folders only, start no programs,
/// can't end the process, and `debug` only shows where a script stands. Other files are refused as a file is that
/// can't be opened: nil, a text and a number.
void ConfineScripts(lua_State* L, const std::vector<std::string>& folders);

}  // namespace engine
