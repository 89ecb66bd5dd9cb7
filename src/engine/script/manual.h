#pragma once
#include <string>

/// The scripts' manual, made from the descriptions: every class by namespace with its members and signatures.
/// The file docs/scripting.md is this text; a tool writes it.
namespace engine {
std::string ScriptManual(const std::string& sources = {});
}  // namespace engine
