#pragma once
#include <string>

namespace engine {

/// Compiles a protocol-buffer schema into a Lua module that returns it in the form that `pb.load` takes. Imports are
/// looked for in the schema's own folder. Fails with the place and the fault. Example:
/// CompileSchema("servers/gameserver/world.proto", lua, error)  →  pb.load(require "proto.world")
bool CompileSchema(const std::string& path, std::string& lua, std::string& error);

}  // namespace engine
