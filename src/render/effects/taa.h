#pragma once
#include "render/effects/image_effect.h"

/// Smooth edges over time: moves the camera's view by parts of a pixel from frame to frame and blends each picture with
/// the ones before. For a camera of the interface (`isInUI`) it works on the texture `uiRT` and moves nothing.
/// It begins anew each time it is enabled. Threads: main thread.
class TAA final : public ImageEffect {
public:
    static inline engine::Ref<TAA> Instance;
    bool isInUI = true;
    engine::Ref<engine::Texture> uiRT;
    engine::Ref<engine::Material> material;
    engine::Ref<engine::Texture> prevRT;  // the last result
    engine::mat4 prevVP{1};
    int jitterIndex = 0;  // 0 to 7
    bool init = false;    // `prevRT` has something

    void WhenCreated() override { Instance = this; }
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    void BeforeRender(engine::Camera& camera) override;
    void AfterRender(engine::Camera& camera) override;
    bool HasEffect() const override { return !isInUI; }
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;

private:
    void Resolve(engine::TargetId from, engine::TargetId to);
    static bool Fit(engine::Ref<engine::Texture>& texture, int width, int height, const char* name);
    engine::Ref<engine::Texture> result_;  // of an interface's texture, on its way back
};
