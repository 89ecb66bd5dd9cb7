/*
 * Each late frame, works out what share of the main camera's picture height the object takes, and
 * enables the renderers of the level that fits. They are touched only when the level differs from
 * shown_; WhenEnabled sets that to -2, which no level has, so the next late frame sets them anew.
 */
#include "engine/graphics/lod_group.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/graphics/camera.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

void LodGroup::EachLateFrame(float) {
    Camera* camera = Camera::Main();
    if (!camera) return;
    float far = glm::distance(camera->GetTransform().Position(), GetTransform().Position());
    // At 10 metres and 60 degrees the picture is 11.5 metres high, so size 3 at scale 1 gives
    // 0.26.
    float seen =
        camera->orthographic ? camera->orthographicSize * 2 : 2 * far * std::tan(glm::radians(camera->fieldOfView) / 2);
    float height = size * GetTransform().WorldScale().y / std::max(seen, 1e-6f);
    int level = -1;
    // From the last to the first, so the finest that fits wins: 0.26 against 0.3 and 0.02 gives
    // level 1.
    for (size_t i = levels.size(); i-- > 0;)
        if (height >= levels[i].screenHeight) level = int(i);
    if (std::exchange(shown_, level) == level) return;
    for (size_t i = 0; i < levels.size(); ++i)
        for (auto& renderer : levels[i].renderers)
            if (renderer) renderer->SetEnabled(int(i) == level);
}

DESCRIBE(LodGroup::Level) {
    using Self = LodGroup::Level;
    type.Fields<&Self::screenHeight, &Self::fadeWidth, &Self::renderers>();
}
DESCRIBE(LodGroup) {
    type.Base<Component>();
    type.Summary("Shows one of several versions of an object, by its size on the screen.");
    type.Fields<&LodGroup::size, &LodGroup::levels>();
    type.Property<&LodGroup::Shown>("shown");
}
}  // namespace engine

GROWS(engine::LodGroup::levels);
