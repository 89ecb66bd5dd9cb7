#pragma once
#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"

/// Blurs a camera's picture outwards from its middle. Clips drive its numbers. Threads: main thread.
namespace GlimoraEffects {

class RadialBlurFX : public engine::Component, public engine::CameraPart {
public:
    bool activeFX = false;
    float blurStrength = 2, sampleDistance = 0.25f, ColorImpact = 1;
    engine::vec2 movingCenter{0.5f};  // kept for templates
    engine::Ref<engine::Shader> radialBlurShader;
    engine::Ref<engine::Material> radialBlurFxMaterial;

    void WhenEnabled() override;
    bool HasEffect() const override { return true; }
    void ApplyEffect(engine::Camera& camera, engine::gpu::TextureId from, engine::gpu::TextureId to) override;

private:
    bool complained_ = false;
};
}  // namespace GlimoraEffects
