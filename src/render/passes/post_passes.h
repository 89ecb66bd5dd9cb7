#pragma once
#include <vector>

#include "render/pipeline/scriptable_pass.h"

/// The passes that work on the whole picture. Each reads the camera's effect profile and does nothing without one.

/// Darkens creases, by one of two methods. Needs the depth copy of a `CameraPostProcess`.
class SSAOPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;

private:
    void Sampled(ContextStatus& status, KalvoPipelineEffectProfile& profile);
    void Horizon(ContextStatus& status, KalvoPipelineEffectProfile& profile);
    void Blur(float radius, engine::Material* material);
    void Show(ContextStatus& status, bool onlyOcclusion, const RenderTargetHandle& occlusion,
              engine::Material* material);
    void Allocate(RenderTargetHandle& target, const ContextStatus& status, int shift);
    RenderTargetHandle result_{"ssaoRt"}, other_{"ssaoTempRt"};
    std::vector<engine::vec4> kernel_;
    bool complained_ = false;
};

class CloudShadowPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;

private:
    RenderTargetHandle mask_{"cloudShadowRt"};
};

class DrawBloomPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;
    /// Linear, divided by its luminance.
    static engine::vec3 NormalizedTint(engine::Color tint);

private:
    RenderTargetHandle levels_[5] = {RenderTargetHandle("bloomPyramid_0"), RenderTargetHandle("bloomPyramid_1"),
                                     RenderTargetHandle("bloomPyramid_2"), RenderTargetHandle("bloomPyramid_3"),
                                     RenderTargetHandle("bloomPyramid_4")};
};

/// Bakes the grading into a table of colours that the last pass looks up. Baked again when a setting changed.
class DrawColorAdjustPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void Dispose() override;
    static inline RenderTargetHandle lut;  // of the newest pipeline

private:
    engine::Ref<engine::Texture> own_;
    size_t bakedFrom_ = 0;
    bool baked_ = false;    // without its shader there is nothing to look up
    bool neutral_ = false;  // it was baked from settings that change no colour
};

class SMAAPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;

private:
    RenderTargetHandle edges_{"_EdgeTexture"}, blend_{"_BlendTex"};
    AntialiasingQuality quality_ = AntialiasingQuality::High;
    bool diagonals_ = true, corners_ = true;
    float threshold_ = 0.1f;
    int steps_ = 16, diagonalSteps_ = 8, rounding_ = 25;
};

/// Everything that is left, in one pass over the picture.
class UberPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};

/// What the grading table's shader needs, from a profile.
struct ColorGradingLutBuilder {
    static void Build(engine::Material& material, KalvoPipelineEffectProfile& profile, TonemapMode tonemap);
    /// Whether the table holds nothing but the tone curve, which is sooner worked out than looked up.
    static bool IsNeutral(const KalvoPipelineEffectProfile& profile);
    static void ChooseCurve(engine::Material& material, TonemapMode tonemap);
    /// Changes with every setting that the table depends on.
    static size_t Fingerprint(KalvoPipelineEffectProfile& profile, TonemapMode tonemap);
};
