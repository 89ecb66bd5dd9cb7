#pragma once
#include <vector>

#include "engine/base/curve.h"
#include "engine/graphics/mesh_renderer.h"

/// A single mesh that looks like a particle system: its shader's values run along curves over the parts of its life.
/// Costs one property block a frame.

struct ColorNode {
    engine::Color color;
    float percent = 0;  // when
    bool lerp = false;  // goes over into the next one
};
struct AlphaNode {
    float alpha = 1, percent = 0;
    bool lerp = false;
};

class LightweightParticleSystem final : public engine::Component {
public:
    using Curve = engine::Curve;
    using vec4 = engine::vec4;
    float lifeTime = 0, interval = 0, delay = 0;
    engine::Ref<engine::MeshRenderer> meshRenderer;
    int sortingOrder = 0;
    bool looping = false;

    bool useFresnel_Exp = false;
    float initExp = 0;
    Curve Fresnel_Exp;
    bool useDissolve = false;
    float initDissolve = 0;
    Curve Dissolve;
    bool useMainTex_Offset = false;
    vec4 initMainTex_Offset{1, 1, 0, 0};
    Curve MainTex_Offset_X, MainTex_Offset_Y;
    bool useNoiseTex_Offset = false;
    vec4 initNoiseTex_Offset{1, 1, 0, 0};
    Curve NoiseTex_Offset_X, NoiseTex_Offset_Y;
    bool useMaskTex_Offset = false;
    vec4 initMaskTex_Offset{1, 1, 0, 0};
    Curve MaskTex_Offset_X, MaskTex_Offset_Y;
    engine::vec3 uvRandomOffsetsU{0}, uvRandomOffsetsV{0};  // most of the main, noise and mask picture
    bool useTintColorNode = false;
    engine::Color initTintColor, initAddColor, initFresnelColor;
    std::vector<ColorNode> TintColorNodes;
    std::vector<AlphaNode> TintAlphaNodes;

    void PlayDelay() { playing = true; }
    void WhenEnabled() override { Start(); }
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void Start();
    void Show();
    float timeDuration = 0, timePercent = 0, timeInterval = 0;
    engine::PropertyBlock lwPropertyBlock;
    bool playing = false, inited = false;
    engine::vec3 offsetsU{0}, offsetsV{0};
};

/// Moves its object along curves, in fixed steps.
class LightweightTRS final : public engine::Component {
public:
    using Curve = engine::Curve;
    float lifeTime = 0, delay = 0;
    bool looping = false;
    bool useTranslate = false, useScale = false, useRotate = false;
    engine::vec3 initPos{0}, initScale{0}, initEuler{0};
    Curve Translate_X, Translate_Y, Translate_Z, Scale_X, Scale_Y, Scale_Z, Rotate_X, Rotate_Y, Rotate_Z;

    void PlayLater() { playing = true; }
    void WhenEnabled() override;
    void EachFixedStep(float seconds) override;
    void WhenDisabled() override;

private:
    bool playing = false, inited = false;
    float timeDuration = 0, timePercent = 0;
};

/// Turns to the camera around its parent's forward axis.
class LightweightStrechedBillboard final : public engine::Component {
public:
    engine::Ref<engine::Transform> parent;
    void EachFrame(float seconds) override;
};
