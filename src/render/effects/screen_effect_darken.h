#pragma once
#include "render/effects/image_effect.h"

/// Tints a camera's picture. Example: darken->color = {0.4f, 0.4f, 0.5f, 1};
class ScreenEffectDarken final : public ImageEffect {
public:
    engine::Color color;
    engine::Ref<engine::Shader> shader;
    engine::Ref<engine::Material> material;  // made from the shader at the start

    void WhenStarted() override;
    void WhenDestroyed() override;
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;

private:
    engine::Ref<engine::Material> own_;
};
