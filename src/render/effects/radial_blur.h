#pragma once
#include "render/effects/image_effect.h"

/// Blurs a camera's picture outwards from its middle. Clips drive its numbers. Threads: main thread.
namespace GlimoraEffects {

class RadialBlurFX final : public ImageEffect {
public:
    bool activeFX = false;
    float blurStrength = 2, sampleDistance = 0.25f, ColorImpact = 1;
    engine::vec2 movingCenter{0.5f};               // kept for templates
    engine::Ref<engine::Shader> radialBlurShader;  // a material is made of it where there is none
    engine::Ref<engine::Material> radialBlurFxMaterial;

    void WhenEnabled() override { complained_ = false; }
    void WhenEnded() override { engine::Destroy(made_.Get()); }
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;

private:
    engine::Ref<engine::Material> made_;
    bool complained_ = false;
};
}  // namespace GlimoraEffects
