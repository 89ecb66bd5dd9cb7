#pragma once
#include "engine/base/curve.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"

/// A wave that runs over the player's picture when it is enabled, and switches itself off after `timeDuration`.
/// Stands on the camera, with its textures and the curve of its strength from the template.
/// Example: wave->Init(target, frameWork);  wave->SetEnabled(true);
/// Threads: main thread.
class CustomRenderTarget;
class GlobalImageEffectFrameWork;

class ScreenWave : public engine::Component, public engine::CameraPart {
public:
    static inline engine::Ref<ScreenWave> Instance;
    engine::Ref<engine::Texture> waveTexture, blurTexture;
    float timeDuration = 1;  // seconds
    engine::Curve waveStr;   // strength by seconds
    float wavePower = 0, timeNow = 0;
    engine::Ref<engine::Material> material;
    engine::Ref<engine::Texture> colorRT;
    bool inited = false;
    engine::Ref<CustomRenderTarget> customRenderTarget;
    engine::Ref<GlobalImageEffectFrameWork> imageEffectFrameWork;

    /// Before the first wave; leaves it switched off.
    void Init(CustomRenderTarget* renderTarget, GlobalImageEffectFrameWork* frameWork);

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenStarted() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    bool HasEffect() const override { return inited; }
    void ApplyEffect(engine::Camera& camera, engine::gpu::TextureId from, engine::gpu::TextureId to) override;
};
