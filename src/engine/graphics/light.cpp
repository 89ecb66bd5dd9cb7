/*
 * Keeps the list of shining lights in Rendering up to date, works out the colour that a light
 * sends, and describes the light types by name to the script side. A light enters the list when
 * enabled and leaves it when disabled.
 */
#include "engine/graphics/light.h"

#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

void Light::WhenEnabled() {
    GetWorld().Get<Rendering>().lights_.push_back(this);
}
void Light::WhenDisabled() {
    // The list holds bare pointers, so a light must be taken out before it is destroyed.
    std::erase(GetWorld().Get<Rendering>().lights_, this);
}

vec4 Light::FinalColor() const {
    using gpu::SrgbToLinear;
    // Intensity is applied after the conversion, so that twice the intensity is twice the light.
    // Alpha isn't converted but is multiplied as well: opaque white at intensity 2 gives 2, 2, 2,
    // 2.
    return vec4(SrgbToLinear(color.r), SrgbToLinear(color.g), SrgbToLinear(color.b), color.a) * intensity;
}

// The names are strings of their own: renaming an enumerator in the code doesn't change them.
DESCRIBE(LightType) {
    type.Value("Spot", LightType::Spot);
    type.Value("Directional", LightType::Directional);
    type.Value("Point", LightType::Point);
}
DESCRIBE(LightShadows) {
    type.Value("None", LightShadows::None);
    type.Value("Hard", LightShadows::Hard);
    type.Value("Soft", LightShadows::Soft);
}
DESCRIBE(LightBaking) {
    type.Value("Realtime", LightBaking::Realtime);
    type.Value("Baked", LightBaking::Baked);
    type.Value("Mixed", LightBaking::Mixed);
}
DESCRIBE(MixedLighting) {
    type.Value("IndirectOnly", MixedLighting::IndirectOnly);
    type.Value("Subtractive", MixedLighting::Subtractive);
    type.Value("ShadowMask", MixedLighting::ShadowMask);
}
DESCRIBE(Light) {
    type.Base<Component>();
    type.Summary("Shines along its +z, or all around.");
    type.States<&Light::type>();
    type.Field<&Light::type>("kind");  // in files, where "type" names the component
    type.Fields<&Light::color, &Light::intensity, &Light::range, &Light::spotAngle, &Light::innerSpotAngle,
                &Light::cullingMask, &Light::importance, &Light::shadows, &Light::shadowStrength,
                &Light::shadowNearPlane, &Light::baking, &Light::mixedLighting, &Light::occlusionChannel>();
}
}  // namespace engine
