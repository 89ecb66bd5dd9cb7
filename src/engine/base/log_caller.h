#pragma once
#include <string>

namespace engine {

/// The line of the script whose call is under way, "main.lua:41", or nothing: a warning or an error is told with it. The
/// floor of the scripts gives the function.
inline std::string (*scriptUnderWay)() = nullptr;
}  // namespace engine
