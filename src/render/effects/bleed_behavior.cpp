/*
 * Lays a blood-edge material over the camera's picture, its strength driven by game time since
 * enabling.
 */
#include "render/effects/bleed_behavior.h"

#include <algorithm>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

void BleedBehavior::WhenEnabled() {
    since_ = GetWorld().clock.time;
    if (!material_) material_ = engine::Material::Make("Hidden/BleedEdge");
}
void BleedBehavior::WhenDestroyed() {
    if (material_) engine::Destroy(material_.Get());
}

float BleedBehavior::Strength() const {
    const float left = duration - float(GetWorld().clock.time - since_);
    // With duration 4 and autoFadeOut, 2 seconds in gives 0.5; without it the 2 seconds left clamp
    // to 1, and fading starts only in the last second. The 0.01 keeps a zero duration from
    // dividing by zero.
    return std::clamp(autoFadeOut ? left / std::max(duration, 0.01f) : left, 0.0f, 1.0f);
}

void BleedBehavior::ApplyEffect(engine::Camera&, TextureId from, TextureId to) {
    // Two beats close together, then a pause.
    const float beat = bleedMode ? std::max(0.0f, std::sin(float(GetWorld().clock.time - since_) * 7.5f)) : 1;
    material_->SetFloat("_Strength", Strength() * (0.7f + 0.3f * beat * beat));
    Draw(from, to, material_.Get());
}

DESCRIBE(BleedBehavior) {
    using Self = BleedBehavior;
    type.Base<ImageEffect>();
    type.Summary("A beating edge of blood round the whole picture.");
    type.Fields<&Self::autoFadeOut, &Self::bleedMode, &Self::duration>();
}
