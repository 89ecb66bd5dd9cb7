#pragma once
#include <functional>
#include <string>

#include "engine/base/json.h"

namespace engine {

/// Tells what a template's or a scene's text calls by names that don't exist (components, their fields, the words of
/// objects and rectangles), and values that don't fit their fields. For tools that make content.
/// Threads: the main thread, or who stands in for it, see MainThreadsPlace.
/// Example: CheckSpelling(json, [&](int line, const std::string& text) { job.Warning(line, text); });
using Complaints = std::function<void(int line, const std::string& text)>;
void CheckSpelling(const Json& json, const Complaints& complain);

}  // namespace engine
