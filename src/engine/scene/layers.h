#pragma once
#include <string>
#include <string_view>

/// The 32 layers of scene objects have names; files and scripts may use either. Threads: main thread.
namespace engine {
void NameLayer(int layer, std::string name);
int LayerNumber(std::string_view name);  // -1 when no layer has the name
const std::string& LayerName(int layer);
}  // namespace engine
