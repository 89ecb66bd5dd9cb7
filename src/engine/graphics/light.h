#pragma once
#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// Lights shine along their +z; point lights all around.
/// Example: Light* lamp = object->AddComponent<Light>(); lamp->type = LightType::Point; lamp->range = 8;
namespace engine {

enum class LightType { Spot = 0, Directional = 1, Point = 2 };
enum class LightShadows { None = 0, Hard = 1, Soft = 2 };
/// How a light takes part in baked lighting.
enum class LightBaking { Realtime = 0, Baked = 1, Mixed = 2 };
enum class MixedLighting { IndirectOnly = 0, Subtractive = 1, ShadowMask = 2 };

class Light : public Component {
public:
    LightType type = LightType::Directional;
    Color color;
    float intensity = 1;
    float range = 10;              // point and spot lights
    float spotAngle = 30;          // degrees, the whole cone
    float innerSpotAngle = 21.8f;  // full strength up to here
    int cullingMask = -1;          // layers that it lights
    float importance = 1;          // four lights at most shine on an object: more counts as stronger

    LightShadows shadows = LightShadows::None;
    float shadowStrength = 1;
    float shadowNearPlane = 0.2f;

    LightBaking baking = LightBaking::Realtime;
    MixedLighting mixedLighting = MixedLighting::IndirectOnly;
    int occlusionChannel = -1;  // of the shadow mask; -1 for none

    /// Linear colour times intensity.
    vec4 FinalColor() const;

    void WhenEnabled() override;
    void WhenDisabled() override;
    bool complained = false;  // of values that can't be; said once
};
}  // namespace engine
