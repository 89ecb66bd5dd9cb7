#pragma once
#include <array>

#include "render/pipeline/light_constants.h"
#include "render/pipeline/scriptable_pass.h"

/// The passes that draw the scene of one camera: shadow maps first, then its geometry in the order of the main list.
/// Each runs for every camera and decides itself whether it has something to do.

/// Lights, and the main light's shadow: cascades side by side in one texture, which holds what stands still, and in
/// another one what moves. The first is drawn anew only when the view leaves a cascade or something in it changes.
class DrawMainLightPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void Dispose() override;
    const LightConstants& Lights() const { return lights_; }

private:
    void Prepare();
    int FindMainLight(const engine::CullingResults& results) const;
    void DrawCascades(engine::RenderContext& context, ContextStatus& status);
    bool Place(ContextStatus& status, int cascade, bool apart);
    void BeginCascade(ContextStatus& status, int cascade, int width);
    bool ShowsPlaceOf(engine::Camera& camera, const engine::VisibleLight& light) const;
    int cascades_ = 1, lightsPerObject_ = 4, resolution_ = 4096, movingResolution_ = 2048;
    bool perVertex_ = false;
    LightConstants lights_;
    RenderTargetHandle atlas_, moving_;
    std::array<engine::ShadowSplit, 4> splits_;
    std::array<engine::mat4, 4> views_, projections_;
    std::array<uint64_t, 4> drawn_{};            // the still casters that the atlas shows, 0: none
    std::array<engine::vec4, 4> movingAreas_{};  // where in the other map something is: from, and to with a minus
    std::array<engine::vec4, 4> movingParts_{};  // the same in each split, from -1 to 1
    int64_t drawnIn_ = -10;                      // the frame
};

class DrawCharacterShadowPass : public ScriptablePass {
public:
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void Dispose() override;

private:
    RenderTargetHandle map_;
    int size_ = 1024;
};

class DrawZPrePass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
class DrawOpaquePass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
class DrawAfterOpaquePass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
class DrawSkyboxPass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
class DrawOutlinePass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};

class CopyColorAndDepthPass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;
    RenderTargetHandle color_{KeywordStrings::_CameraOpaqueTexture}, depth_{KeywordStrings::_CameraDepthTexture};
};

class DrawTransparentPass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
class DrawDistortionMaskPass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
    void FrameCleanup() override;
    RenderTargetHandle mask_{"DistortionMaskRT"};
};
class DrawBeforeUIPass : public ScriptablePass {
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};

/// The only pass of special cameras.
class DrawCullingMaskPass : public ScriptablePass {
public:
    static inline std::function<void(ContextStatus&, engine::DrawingSettings&, engine::Camera&)> OnRenderCullMaskPass;
    void Excute(engine::RenderContext& context, ContextStatus& status) override;
};
