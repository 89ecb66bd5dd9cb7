/*
 * Passes a colour to a material made from the shader at the start and draws the picture through
 * it.
 */
#include "render/effects/screen_effect_darken.h"

#include "engine/scene/world.h"
#include "engine/script/describe.h"

void ScreenEffectDarken::WhenStarted() {
    if (shader) material = own_ = engine::Material::Make(shader->name);
}
void ScreenEffectDarken::WhenDestroyed() {
    // own_ holds only the material made here, so one assigned from outside is left alone.
    if (own_) engine::Destroy(own_.Get());
}
void ScreenEffectDarken::ApplyEffect(engine::Camera&, TextureId from, TextureId to) {
    if (material) material->SetColor("_Color", color);
    Draw(from, to, material.Get());
}

DESCRIBE(ScreenEffectDarken) {
    type.Base<ImageEffect>();
    type.Summary("Tints a camera's picture.");
    type.Fields<&ScreenEffectDarken::color, &ScreenEffectDarken::shader, &ScreenEffectDarken::material>();
}
