#pragma once
#include <string>

namespace engine {

/// The line of the script that calls the client right now, "main.lua:41"; empty when none does. For complaints about
/// what a script asked for.
std::string CallingLine();

}  // namespace engine
