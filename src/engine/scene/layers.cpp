/*
 * Keeps a name for each of the 32 layer numbers and finds either by the other.
 */
#include "engine/scene/layers.h"

#include "engine/base/log.h"

namespace engine {

static std::string* LayerNames() {
    static std::string names[32];
    return names;
}
void NameLayer(int layer, std::string name) {
    ENSURE(layer >= 0 && layer < 32, "layer {}", layer);
    LayerNames()[layer] = std::move(name);
}
int LayerNumber(std::string_view name) {
    // Unnamed layers hold empty strings, so an empty name must match none. Of equal names the
    // lowest number wins.
    for (int i = 0; i < 32; ++i)
        if (!name.empty() && LayerNames()[i] == name) return i;
    return -1;
}
const std::string& LayerName(int layer) {
    static const std::string none;
    return layer >= 0 && layer < 32 ? LayerNames()[layer] : none;
}
}  // namespace engine
