#pragma once
#include "engine/scene/component.h"

/// On the player's camera: whether an effect reads the finished picture as a texture.
class GlobalImageEffectFrameWork final : public engine::Component {
public:
    static inline engine::Ref<GlobalImageEffectFrameWork> Instance;
    bool renderToTexute = false;
    void WhenCreated() override { Instance = this; }
};
