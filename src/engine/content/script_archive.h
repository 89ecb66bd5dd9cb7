#pragma once
#include <map>
#include <string>
#include <vector>

/// The Lua scripts of a package: lua64.zip and lua.zip, with the list lua64_files.json or lua_files.json at the root.
namespace engine {

/// Their texts by the names that the archives give them.
using Scripts = std::map<std::string, std::string>;

/// Adds all ".lua" files below the folders, which may be missing, and ".proto" files as modules (see script_schema.h).
/// A file of a later folder replaces its namesake, and an empty one takes it away. Answers what is wrong: a script that
/// can't be parsed, with its line.
std::vector<std::string> ReadScripts(const std::vector<std::string>& folders, Scripts& scripts);
/// Makes both archives; none without scripts.
bool WriteScriptArchives(const Scripts& scripts, const std::string& package, std::string& error);
/// Lays the scripts of a package out as the update server serves them, below `out`/patchlua, for clients of the package
/// `shipped`.
bool PublishScripts(const std::string& shipped, const std::string& package, const std::string& out, std::string& error);
}  // namespace engine
