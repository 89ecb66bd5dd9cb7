#pragma once
#include "render/effects/image_effect.h"

/// The player's picture as a texture, for effects that read it: the wave over the screen, edges smoothed over time.
/// The camera itself draws into the pipeline's targets and to the screen as ever; an effect that needs the picture has
/// it copied first. Threads: main thread. `CameraEffectView` makes one.
/// Example: engine::Texture* picture = CustomRenderTarget::Instance->TakePicture(from);
class CustomRenderTarget : public ImageEffect {
public:
    static inline engine::Ref<CustomRenderTarget> Instance;
    static inline bool useHDR = true;  // read when the buffer is made
    engine::Ref<engine::Texture> secColorBuffer;

    /// Copies the picture and gives the copy, as large as the screen is.
    engine::Texture* TakePicture(TextureId from);

    bool HasEffect() const override { return false; }
    void WhenCreated() override { Instance = this; }
    void WhenDestroyed() override;
};
