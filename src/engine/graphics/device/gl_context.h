#pragma once
#include <cstdint>
#include <memory>
#include <utility>

/// Where an OpenGL ES context comes from: EGL without a surface, or an SDL window.
namespace engine::gpu {
struct WindowOptions;

class GlContext {
public:
    virtual ~GlContext() = default;
    virtual void MakeCurrent() = 0;
    virtual void Swap() {}
    virtual void* Window() const { return nullptr; }
    virtual std::pair<int32_t, int32_t> Size() const { return {0, 0}; }

    /// Null and one logged line on failure; a new context is current.
    static std::unique_ptr<GlContext> Headless();
    static std::unique_ptr<GlContext> InWindow(const WindowOptions& options);
};
}  // namespace engine::gpu
