#pragma once
#include "render/pipeline/scriptable_pass.h"

/// Draws one camera: culls, runs the passes in their order, and keeps the camera's targets. Screen cameras are stacked:
/// a base camera begins a picture, the next ones go on in it. `EndFrameRendering` brings it to the screen, or to the
/// camera's texture, and gives all targets back.
class ScriptableRender {
public:
    ScriptableRender();
    ~ScriptableRender();

    std::unique_ptr<engine::CommandBuffer> renderCmd;
    engine::Camera* camera = nullptr;
    std::vector<engine::Camera*>* cameras = nullptr;
    int mainLightIndex = 0;
    engine::RenderContext* context = nullptr;
    RenderTargetHandle depthTarget, backupTarget, colorTargets[2];
    engine::TargetId colorTargetIds[2];
    std::vector<std::unique_ptr<ScriptablePass>> PrePasses, MainPasses, UIPasses, SpecalCameraPasses;
    float LastScale = 1;
    engine::Ref<KalvoRenderPipelineAsset> asset;

    void BeginFrame() { screenHasPicture_ = false; }
    void RenderingSingleCamera(engine::Camera& camera, engine::RenderContext& context, ContextStatus& status);
    void EndFrameRendering();
    void Dispose();

    // --- for passes ---
    void ReSetRenderTarget(bool clearDepth, bool clearColor, engine::vec4 background = engine::vec4(0));
    /// Draws the picture through a material into the other target, which becomes the picture. One that is `graded`
    /// needs no brighter colours than a screen has: it goes on there, if it covers it.
    void FullScreenBlit(ContextStatus& status, engine::Material* material = nullptr, int pass = 0, bool graded = false);
    /// After the last draw that needs the depths, unless a later camera goes on with them.
    void DropDepth(const ContextStatus& status);
    bool HasImageEffects() const;
    void CommitCommandBuffer(engine::CommandBuffer& buffer, bool clear);
    RenderTargetHandle colorTarget() const { return colorTargets[0]; }
    bool TargetsReady() const { return colorTargets[0].isActive; }

private:
    void CreatePasses();
    template <class T>
    T& AddPass(std::vector<std::unique_ptr<ScriptablePass>>& list, const char* name);
    template <class F>
    void EachPass(F&& call);
    void Cull(ContextStatus& status);
    void SetupMatrices(ContextStatus& status);
    void SetupRenderTarget(ContextStatus& status);
    void BindCameraTargets(int slot);
    void AllocateTargets(ContextStatus& status, bool onScreen = false);
    void LeaveTargets(const ContextStatus& next);
    void ReleaseTargets();
    void ApplyImageEffects(ContextStatus& status);
    void GoOnInBackup(const ContextStatus& status);
    bool CoversScreen(const ContextStatus& status) const;
    bool DrawsInPlace(const ContextStatus& status) const;
    void ShowPicture();
    engine::gpu::TextureDesc ColorDescriptor(const ContextStatus& status) const;
    engine::gpu::TextureDesc DepthDescriptor(const ContextStatus& status) const;

    engine::CullingResults results_;
    engine::Rect lastRect_;          // of the camera whose targets were set up last
    bool screenHasPicture_ = false;  // of this frame's earlier cameras
    bool severalSamples_ = false;    // the targets have several a pixel
    bool depthDropped_ = false;
    bool graded_ = false;  // the picture so far
};
