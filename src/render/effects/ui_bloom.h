#pragma once
#include "render/effects/image_effect.h"

/// The glow of figures on panels: their camera draws into a texture of this component, and panels show `secRT`, the
/// picture with its glow. Threads: main thread.
/// Example: bloom->modelCamera = camera;   // started with the component
class UIBloom final : public ImageEffect {
public:
    static constexpr float KNEE = 0.5f;
    static constexpr int BLOOM_COUNT = 5;
    static inline engine::Ref<engine::Material> material;  // of all
    static inline int width = -1, height = -1;             // the screen's at the first start

    engine::Ref<engine::Camera> modelCamera;               // none: the one on the same object
    float intensity = 2, threshold = 1.5f, sizeScale = 1;  // the scale is kept for templates
    engine::Ref<engine::Texture> mainRT, secRT;
    bool inited = false;

    bool HasEffect() const override { return false; }
    void WhenStarted() override;
    void WhenDestroyed() override;

private:
    void BeforeModel();
    void Bloom();
};
