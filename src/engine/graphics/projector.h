#pragma once
#include <memory>
#include <vector>

#include "engine/graphics/draw_item.h"
#include "engine/graphics/material.h"
#include "engine/scene/component.h"

/// Throws a material along its +z onto what stands there, as a slide projector does: each opaque thing within its view
/// is drawn once more with it. The shader finds "_Projector", which brings a place in the world to the picture (0 to 1
/// in x and y; beyond 0 and 1 in z lies what it doesn't reach), and the values of the thing's own material. What a
/// material with the tag "IgnoreProjector" shows gets nothing, nor does the camera beside the projector. Example: see
/// ProjectShadow. Threads: main thread.
namespace engine {

class World;

class Projector : public Component, public ItemSource {
public:
    float nearPlane = 0.1f, farPlane = 100;
    float fieldOfView = 60;  // vertical degrees
    float aspectRatio = 1;
    bool orthographic = false;
    float orthographicSize = 10;  // half the height of the picture
    int ignoreLayers = 0;         // a bit for each
    Ref<Material> material;

    mat4 ToPicture() const;
    void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) override;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    mat4 ToClip() const;
    std::vector<std::unique_ptr<gpu::PropertyTable>> values_;  // one for each thing; kept
};
}  // namespace engine
