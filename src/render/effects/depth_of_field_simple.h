#pragma once
#include "render/effects/image_effect.h"

/// Sharp at one distance, blurred before and behind it: for dialogues and pictures of figures.
/// Example:
///     auto* focus = camera->Owner().AddComponent<DepthOfFieldSimple>();
///     focus->target = &speaker->GetTransform(), focus->Mat = engine::Material::Make("Hidden/DepthOfField");
class DepthOfFieldSimple final : public ImageEffect {
public:
    engine::Ref<engine::Transform> target;  // none: `FocusDistance` holds
    float range = 1;                        // the focus lies so far behind the target
    engine::Ref<engine::Material> Mat;
    float BlurSize = 10;
    int interator = 2;  // pairs of blurs
    float FocusDistance = 0.5f,
          FocusRange = 0.1f;  // parts of the far plane's distance; the range is kept for templates
    int Quality = 2;          // the blurred picture is smaller by this
    bool isStatic = false, sampled = false;
    engine::Ref<engine::Camera> mainCamera;  // its own

    /// With true only the next picture is blurred; those after it are shown as they are.
    void BeginSample(bool isStatic);

    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) override;
};
