#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "render/pipeline/context_status.h"
#include "render/pipeline/render_pipeline_asset.h"
#include "render/pipeline/shader_contract.h"

class ScriptableRender;

/// Items that are used again instead of being made anew.
template <class T>
class ObjectPool {
public:
    using Action = std::function<void(T&)>;
    explicit ObjectPool(Action onGet = {}, Action onRelease = {}, bool collectionCheck = true)
        : onGet_(std::move(onGet)), onRelease_(std::move(onRelease)), collectionCheck_(collectionCheck) {}
    std::unique_ptr<T> Get() {
        std::unique_ptr<T> item;
        if (free_.empty()) {
            item = std::make_unique<T>();
            ++countAll;
        } else {
            item = std::move(free_.back());
            free_.pop_back();
        }
        if (onGet_) onGet_(*item);
        return item;
    }
    void Release(std::unique_ptr<T> item) {
        if (!item) return;
        if (onRelease_) onRelease_(*item);
        free_.push_back(std::move(item));
    }
    int countAll = 0;  // ever made

private:
    std::vector<std::unique_ptr<T>> free_;
    Action onGet_, onRelease_;
    [[maybe_unused]] bool collectionCheck_;
};

struct CommandBufferPool {
    static std::unique_ptr<engine::CommandBuffer> Get(const std::string& name = {});
    static void Release(std::unique_ptr<engine::CommandBuffer> buffer);
};

/// Names a target: a temporary, a texture that isn't the pass's, or the camera's own. A value; the copy that allocated
/// must be the one that releases.
struct RenderTargetHandle {
    int id = 0;  // number of the name; -1: the camera's own target
    engine::Ref<engine::Texture> rt;
    bool isActive = false;

    static const RenderTargetHandle CameraTarget;
    RenderTargetHandle() = default;
    explicit RenderTargetHandle(int id) : id(id) {}
    explicit RenderTargetHandle(const std::string& name);
    explicit RenderTargetHandle(engine::Texture* texture);

    void GetTemporaryRT(engine::CommandBuffer& cmd, const engine::gpu::TextureDesc& desc, engine::gpu::Filter filter);
    void ReleaseTemporaryRT(engine::CommandBuffer& cmd);
    void ReleaseRenderTexture();
    engine::TargetId Identifier() const;
    bool operator==(const RenderTargetHandle& other) const { return rt ? rt == other.rt : id == other.id; }
};
template <>
struct std::hash<RenderTargetHandle> {
    size_t operator()(const RenderTargetHandle& handle) const { return size_t(handle.id); }
};

/// One step of a camera's frame: records into its own buffer and draws. Made with the renderer.
class ScriptablePass {
public:
    ScriptablePass() = default;
    virtual ~ScriptablePass();
    ScriptablePass(const ScriptablePass&) = delete;

    virtual void Excute(engine::RenderContext& context, ContextStatus& status) = 0;
    /// Gives the frame's temporaries back.
    virtual void FrameCleanup() {}
    virtual void Dispose() {}

    void Init(ScriptableRender* renderer);
    void SetupAndExcute(engine::RenderContext& context, ContextStatus& status);
    void EndFrameRendering();

    std::string name;
    ScriptableRender* renderer = nullptr;
    std::unique_ptr<engine::CommandBuffer> cmd;

protected:
    void Commit();
    void SetRenderTarget(const engine::TargetId& target, bool clearDepth, bool clearColor);
    /// Publishes the source as "_BlitTex" first.
    void Blit(const engine::TargetId& from, const engine::TargetId& to, engine::Material* material = nullptr,
              int pass = 0);
    engine::DrawingSettings CreateDrawingSetting(std::initializer_list<const char*> tags, engine::Sorting sorting,
                                                 uint32_t objectData = 0) const;
    KalvoRenderPipelineAsset& Asset() const;
};
