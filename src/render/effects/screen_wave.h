#pragma once
#include "engine/base/curve.h"
#include "render/effects/image_effect.h"

/// A wave that runs over the player's picture when it is enabled, and switches itself off after `timeDuration`.
/// Stands on the camera, with its textures and the curve of its strength from the template.
/// Example: wave->Init(target, frameWork);  wave->SetEnabled(true);
/// Threads: main thread.
class CustomRenderTarget;
class GlobalImageEffectFrameWork;

class ScreenWave final : public ImageEffect {
public:
    static inline engine::Ref<ScreenWave> Instance;
    engine::Ref<engine::Texture> waveTexture, blurTexture;
    float timeDuration = 1;                                   // seconds
    engine::Curve waveStr = engine::Curve::Line(0, 1, 1, 0);  // strength by seconds
    float wavePower = 0, timeNow = 0;
    engine::Ref<engine::Material> material;
    bool inited = false;
    engine::Ref<CustomRenderTarget> customRenderTarget;
    engine::Ref<GlobalImageEffectFrameWork> imageEffectFrameWork;

    /// Before the first wave; leaves it switched off.
    void Init(CustomRenderTarget* renderTarget, GlobalImageEffectFrameWork* frameWork);

    void WhenCreated() override { Instance = this; }
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    bool HasEffect() const override { return inited; }
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;
};
