#pragma once
#include <string>

#include "engine/graphics/camera.h"

/// Which passes the shared material of image effects has.
enum class GIEPass {
    BloomCull,
    BloomBlur,
    BloomBlend,
    HeightFog,
    RadialBlur,
    RadialBlurLerp,
    BilateralBlur,
    FinalBlit,
};

/// On the player's camera: whether an effect wants the finished picture as a texture.
class GlobalImageEffectFrameWork : public engine::Component {
public:
    static inline engine::Ref<GlobalImageEffectFrameWork> Instance;
    bool renderToTexute = false;
    void WhenCreated() override { Instance = this; }
};
