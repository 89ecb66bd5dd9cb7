#pragma once
#include "render/effects/image_effect.h"

/// A beating edge of blood round the whole picture, from the moment it is enabled. It stands on the interface's camera;
/// the scripts switch it by the messages "ENTER_BLEED_MODE" with {duration = seconds} and "EXIT_BLEED_MODE".
/// Threads: main thread.
class BleedBehavior final : public ImageEffect {
public:
    bool autoFadeOut = true;  // fainter all the time; otherwise it goes in the last second
    bool bleedMode = false;   // beats like a heart
    float duration = 0;       // in seconds of the game

    void WhenEnabled() override;
    void WhenDestroyed() override;
    bool HasEffect() const override { return Strength() > 0; }
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;

private:
    float Strength() const;
    engine::Ref<engine::Material> material_;
    double since_ = 0;
};
