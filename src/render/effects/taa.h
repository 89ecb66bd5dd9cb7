#pragma once
#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"

/// Smooth edges over time: moves the camera's view by parts of a pixel from frame to frame and blends each picture with
/// the ones before. On a camera of the interface (`isInUI`) it works on the texture `uiRT` and moves nothing.
/// It begins anew each time it is enabled. Threads: main thread.
class TAA : public engine::Component, public engine::CameraPart {
public:
    static inline engine::Ref<TAA> Instance;
    bool isInUI = true;
    engine::Ref<engine::Texture> uiRT;
    engine::Ref<engine::Material> material;
    engine::Ref<engine::Camera> mainCamera;
    engine::Ref<engine::Texture> prevRT;  // the last result
    engine::mat4 prevVP{1};
    int jitterIndex = 0;  // 0 to 7
    bool init = false;    // `prevRT` has something

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    void BeforeRender(engine::Camera& camera) override;
    void AfterRender(engine::Camera& camera) override;
    bool HasEffect() const override { return true; }
    void ApplyEffect(engine::Camera& camera, engine::gpu::TextureId from, engine::gpu::TextureId to) override;
};
