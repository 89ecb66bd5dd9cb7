#pragma once
#include <string>

#include "engine/graphics/draw_item.h"
#include "engine/graphics/material.h"
#include "engine/scene/component.h"

/// Beside a camera: it draws all it sees with this material, as a picture of shadows or of depths needs it.
/// Example: auto* mask = camera->Owner().AddComponent<ReplacementShader>();
///          mask->material = white, mask->tag = "RenderType";   // what is transparent or marked "NoShadow" stays away
/// Threads: main thread.
namespace engine {

class ReplacementShader : public Component {
public:
    Ref<Material> material;
    std::string tag;  // only what has the same value here as the material; empty: everything

    /// Of the items from `first` on.
    void Replace(std::vector<DrawItem>& items, size_t first) const;
};
}  // namespace engine
