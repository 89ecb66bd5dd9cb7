#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

struct lua_State;

/// What keeps scripts from harming the process and the machine. Threads: the state's.
namespace engine {

/// Library functions that call back into scripts take a good piece of the C stack at each level: where they nest more
/// than 200 deep, a script gets an error instead of a crash.
void LimitNesting(lua_State* L);

/// All that scripts hold has a bound far above what any game needs: beyond it they get the error "not enough memory", and
/// the machine keeps its own. Only while `caught` isn't 0: an error that nobody catches would end the program.
void LimitMemory(lua_State* L, const int& caught);
void LiftMemoryLimit(lua_State* L);  // before the state closes
/// After that error: collects what it left behind, since nothing else would run any more. Not again while scripts still
/// hold it all: each look takes seconds.
void CollectAfterGrowth(lua_State* L);
/// The bound doesn't count while one lives: for who tells of the error.
class MemoryBeyondLimit {
public:
    explicit MemoryBeyondLimit(lua_State* L);
    ~MemoryBeyondLimit();
    MemoryBeyondLimit(const MemoryBeyondLimit&) = delete;

private:
    lua_State* L_;
};
inline size_t mostScriptMemory = size_t(2) << 30;

/// For scripts that arrive by download. They open, remove and rename files in these folders only, start no programs,
/// can't end the process, and `debug` only shows where a script stands. Other files are refused as a file is that
/// can't be opened: nil, a text and a number.
void ConfineScripts(lua_State* L, const std::vector<std::string>& folders);
/// For functions of the client that take any path: why such a script, if one calls, may not use this one, which lies in
/// none of its folders. Empty when it may. The game's own package may be read, too.
std::string RefusalToScripts(const std::string& path, bool writes);
/// The same whoever asks, where there is a game: requests, updates and films often begin when no script runs any more, with a
/// path that one has set.
std::string RefusalInGame(const std::string& path, bool writes);
/// The first with a warning, for functions whose answer to such a path is nothing.
bool ScriptsMayUse(const std::string& path, bool writes);
/// The first with an error in the script.
void CheckScriptsPath(const std::string& path, bool writes);
/// Reads a whole file that a script may have named. None when it can't be read, or ScriptsMayUse says no.
std::optional<std::string> ReadForScripts(const std::string& path);

}  // namespace engine
