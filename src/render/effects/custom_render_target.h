#pragma once
#include "engine/graphics/camera.h"

/// The pictures that the player's camera leaves for effects: `SecColorBuffer` has its last finished one, while anybody
/// asks for it by `GlobalImageEffectFrameWork::renderToTexute`; the camera itself draws to the screen as ever.
/// Sizes are those of the screen when it was made. Threads: main thread.
/// Example: CameraEffectView makes it; ScreenWave and TAA read it.
class CustomRenderTarget : public engine::Component, public engine::CameraPart {
public:
    static inline engine::Ref<CustomRenderTarget> Instance;
    static inline bool useHDR = true;  // read when one is made
    static inline bool useReverseDepth = false, updateDepthTexture = true;
    engine::Ref<engine::Camera> mainCamera;
    engine::Ref<engine::Texture> colorBuffer, depthBuffer, reverseDepthBuffer, secColorBuffer;

    engine::Texture* ColorBuffer() const { return colorBuffer.Get(); }
    engine::Texture* DepthBuffer() const { return depthBuffer.Get(); }
    engine::Texture* ReverseDepthBuffer() const { return reverseDepthBuffer.Get(); }
    engine::Texture* SecColorBuffer() const { return secColorBuffer.Get(); }
    bool UseHDR() const { return useHDR; }
    void SetUseHDR(bool use) { useHDR = use; }
    bool UseReverseDepth() const { return useReverseDepth; }
    bool UpdateDepthTexture() const { return updateDepthTexture; }
    void SetUpdateDepthTexture(bool update) { updateDepthTexture = update; }

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;
    bool HasEffect() const override;
    void ApplyEffect(engine::Camera& camera, engine::gpu::TextureId from, engine::gpu::TextureId to) override;
};
