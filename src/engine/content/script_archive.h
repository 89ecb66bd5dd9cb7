#pragma once
#include <string>

/// The Lua scripts of a package: lua64.zip and lua.zip, with the list lua64_files.json or lua_files.json at the root.
namespace engine {

/// Makes both from all ".lua" files below `scripts`, and from ".proto" files as modules (see script_schema.h); none
/// when there is no such folder.
bool WriteScriptArchives(const std::string& scripts, const std::string& package, std::string& error);
/// Lays the scripts of a package out as the update server serves them, below `out`/patchlua, for clients of the package
/// `shipped`.
bool PublishScripts(const std::string& shipped, const std::string& package, const std::string& out, std::string& error);
}  // namespace engine
