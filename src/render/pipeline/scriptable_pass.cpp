/*
 * Passes record GPU commands into a pooled command buffer of their own, and handles name the
 * targets they draw to. Init must come before a pass runs, since it supplies the renderer and the
 * buffer. SetupAndExcute then runs the pass and hands the buffer to the renderer, which executes
 * and empties it; EndFrameRendering does the same for the commands that give temporaries back. A
 * std::exception from a pass's own Excute or FrameCleanup is reported and goes no further.
 */
#include "render/pipeline/scriptable_pass.h"

#include "engine/base/log.h"
#include "render/pipeline/render_pipeline.h"
#include "render/pipeline/scriptable_render.h"

using engine::TargetId;
using engine::gpu::Name;

// Buffers are emptied when they come back, so one that is handed out again holds no old commands.
static ObjectPool<engine::CommandBuffer>& BufferPool() {
    // Never destroyed: passes may end after everything static has.
    static auto& pool =
        *new ObjectPool<engine::CommandBuffer>({}, [](engine::CommandBuffer& buffer) { buffer.Clear(); });
    return pool;
}
std::unique_ptr<engine::CommandBuffer> CommandBufferPool::Get(const std::string& name) {
    auto buffer = BufferPool().Get();
    buffer->name = name;
    return buffer;
}
void CommandBufferPool::Release(std::unique_ptr<engine::CommandBuffer> buffer) {
    BufferPool().Release(std::move(buffer));
}

// --- targets ---------------------------------------------------------------------------------------------------------

static RenderTargetHandle OwnTargetOfCamera() {
    RenderTargetHandle handle(-1);
    handle.isActive = true;
    return handle;
}
const RenderTargetHandle RenderTargetHandle::CameraTarget = OwnTargetOfCamera();

RenderTargetHandle::RenderTargetHandle(const std::string& name) : id(int(Name(name).number())) {
    if (name.empty()) engine::Error("RenderTargetHandle must have a name!");
}
RenderTargetHandle::RenderTargetHandle(engine::Texture* texture)
    : id(texture ? int(Name(texture->name).number()) : 0), rt(texture), isActive(texture != nullptr) {
    if (!texture || texture->name.empty())
        engine::Error("the texture must have a name while create RenderTargetHandle by it!");
}
void RenderTargetHandle::GetTemporaryRT(engine::CommandBuffer& cmd, const engine::gpu::TextureDesc& desc,
                                        engine::gpu::Filter filter) {
    // An active handle keeps the target it has even when `desc` differs; to change size or format,
    // release it first.
    if (rt || isActive) return;
    cmd.GetTemporary(Name::FromNumber(uint32_t(id)), desc, filter);
    isActive = true;
}
void RenderTargetHandle::ReleaseTemporaryRT(engine::CommandBuffer& cmd) {
    if (rt) return;
    // `CameraTarget` has id -1, so it just turns inactive and no release is recorded.
    if (isActive && id > 0) cmd.ReleaseTemporary(Name::FromNumber(uint32_t(id)));
    isActive = false;
}
void RenderTargetHandle::ReleaseRenderTexture() {
    if (!rt) return;
    if (isActive) Destroy(rt.Get());
    rt = nullptr;
    isActive = false;
}
TargetId RenderTargetHandle::Identifier() const {
    // Tested before the cast below, which would turn -1 into 4294967295.
    if (id == -1) return TargetId::Camera();
    if (rt) return TargetId(*rt);
    return TargetId(Name::FromNumber(uint32_t(id)));
}

// --- passes ----------------------------------------------------------------------------------------------------------

ScriptablePass::~ScriptablePass() {
    CommandBufferPool::Release(std::move(cmd));
}
void ScriptablePass::Init(ScriptableRender* owner) {
    renderer = owner;
    cmd = CommandBufferPool::Get();
}
KalvoRenderPipelineAsset& ScriptablePass::Asset() const {
    return *renderer->asset;
}

/// A pass that fails takes nothing with it: what it recorded is dropped, and the next one finds the camera's targets.
void ScriptablePass::SetupAndExcute(engine::RenderContext& context, ContextStatus& status) {
    context.GetGraphics().Device().Mark(name);
    try {
        Excute(context, status);
        Commit();
    } catch (const std::exception& error) {
        // Drops what is still waiting in the buffer; commands that SetRenderTarget or Blit
        // committed before the throw have been executed.
        cmd->Clear();
        engine::Rendering::Current().Report(name, error);
        // Binds without clearing, so the next pass finds the colours and depths drawn so far.
        if (renderer->TargetsReady()) renderer->ReSetRenderTarget(false, false);
    }
}
void ScriptablePass::EndFrameRendering() {
    try {
        FrameCleanup();
    } catch (const std::exception& error) {
        engine::Rendering::Current().Report(name, error);
    }
    // Outside the try, so releases recorded before a throw are still executed.
    Commit();
}
void ScriptablePass::Commit() {
    renderer->CommitCommandBuffer(*cmd, true);
}
void ScriptablePass::SetRenderTarget(const TargetId& target, bool clearDepth, bool clearColor) {
    cmd->SetTarget(target, {}, {.load = !clearColor});
    cmd->ClearTarget(clearDepth, clearColor);
    Commit();
}
void ScriptablePass::Blit(const TargetId& from, const TargetId& to, engine::Material* material, int pass) {
    cmd->SetGlobalTexture(KeywordIds::Get().blitTexId, from);
    cmd->Blit(from, to, material, pass);
    Commit();
}
engine::DrawingSettings ScriptablePass::CreateDrawingSetting(std::initializer_list<const char*> tags,
                                                             engine::Sorting sorting, uint32_t objectData) const {
    // The loop below has no bound of its own, so the limit of four is checked before it fills
    // `settings.tags`.
    if (tags.size() == 0 || tags.size() > 4) throw std::invalid_argument("a pass draws one to four tags");
    engine::DrawingSettings settings;
    size_t i = 0;
    for (const char* tag : tags) settings.tags[i++] = tag;
    settings.sorting = sorting;
    settings.objectData = objectData;
    settings.mainLight = renderer->mainLightIndex;
    settings.dynamicBatching = Asset().supportsDynamicBatching;
    settings.instancing = true;
    return settings;
}
