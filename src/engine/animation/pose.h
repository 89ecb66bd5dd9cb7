#pragma once
#include "engine/content/asset_kinds.h"
#include "engine/scene/component.h"

/// Figures that stand still in one moment of a clip.
/// Example, in a scene file:
///     {"template": "models/creatures/wolf.glb",
///      "components": [{"type": "Pose", "clip": "models/creatures/wolf.glb:run", "time": 0.2}]}
namespace engine {

/// Puts the objects that a clip moves where they are at this time. Objects that aren't there are left out.
void ShowMoment(SceneObject& figure, const ClipData& clip, float seconds);

/// Takes its pose when it is enabled, and keeps nothing from moving afterwards.
class Pose : public Component {
public:
    Ref<ClipAsset> clip;
    float time = 0;
    void WhenEnabled() override;
};
}  // namespace engine
