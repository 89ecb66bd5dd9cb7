#pragma once
#include <functional>

#include "render/pipeline/context_status.h"
#include "render/pipeline/render_pipeline_asset.h"

/// Draws a frame: sorts the cameras, sets the shader values of frame and cameras, and hands each camera to the
/// renderer. Screen cameras come first and draw over one another; then those with a target texture, each for itself. So
/// a mirror shows the frame before. An error in one camera or pass is logged; the others go on.
class ScriptableRender;

class KalvoRenderPipeline : public engine::RenderPipeline {
public:
    explicit KalvoRenderPipeline(KalvoRenderPipelineAsset* active);
    ~KalvoRenderPipeline() override;

    static inline engine::Ref<KalvoRenderPipelineAsset> asset;
    /// Called with each camera's finished status, which it may change.
    static inline std::function<void(ContextStatus&, engine::Camera&)> OnCreateContexCallBack;
    static inline std::function<void()> OnCreateRenderPipeline;

    /// Chooses the formats that all passes use.
    static void EnvironmentCheck();
    void Render(engine::RenderContext& context, std::vector<engine::Camera*>& cameras) override;
    void Dispose();

    std::unique_ptr<ScriptableRender> renderer;

private:
    void RenderCamera(engine::RenderContext& context, engine::Camera& camera, int index);
    ContextStatus CreateContextStatus(engine::Camera& camera, int index, bool onScreen);
    void SetupPerCameraConstants(engine::Camera& camera, const ContextStatus& status);
    std::vector<size_t> textureCameras_;  // of this frame
};
