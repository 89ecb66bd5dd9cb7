/*
 * Draws the picture through a blur material, or copies it when the effect is off or has no
 * material.
 */
#include "render/effects/radial_blur.h"

#include "engine/base/log.h"
#include "engine/script/describe.h"

namespace GlimoraEffects {

void RadialBlurFX::ApplyEffect(engine::Camera&, TextureId from, TextureId to) {
    // A material given from outside wins; only one made here also goes into made_, which is what
    // WhenEnded destroys.
    if (!radialBlurFxMaterial && radialBlurShader)
        radialBlurFxMaterial = made_ = engine::Material::Make(radialBlurShader->name);
    engine::Material* material = radialBlurFxMaterial.Get();
    if (!material) {
        // Said once per enabling, as WhenEnabled clears the flag.
        if (!std::exchange(complained_, true)) engine::Error("radialBlurFxMaterial is null");
        return Draw(from, to);
    }
    material->SetFloat("_Strength", blurStrength);
    material->SetFloat("_SampleDist", sampleDistance);
    material->SetFloat("_ColorImpact", ColorImpact);
    if (!material->Works()) {
        engine::Warn("{}: the shader \"{}\" doesn't work here; the blur is switched off", Describe(),
                     material->ShaderName());
        SetEnabled(false);
    }
    // The target must be filled even when the blur has just switched itself off, so this picture
    // goes through as a plain copy.
    Draw(from, to, activeFX && Enabled() ? material : nullptr);
}

DESCRIBE(RadialBlurFX) {
    using Self = RadialBlurFX;
    type.Base<ImageEffect>();
    type.Summary("Blurs a camera's picture outwards from its middle.");
    type.Fields<&Self::activeFX, &Self::blurStrength, &Self::sampleDistance, &Self::ColorImpact, &Self::movingCenter,
                &Self::radialBlurShader, &Self::radialBlurFxMaterial>();
}
}  // namespace GlimoraEffects
