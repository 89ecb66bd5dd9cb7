/*
 * Opens the OpenGL ES 3.2 context that a graphics device draws with, either through EGL with no
 * surface at all or through an SDL window. The two factory functions build an object, call its
 * Open once and hand it over only if that succeeded; otherwise they log one line, and the
 * destructor releases what had been opened. A successful Open leaves the new context current, so
 * GL calls may follow at once. Later, MakeCurrent has to come before GL calls whenever another
 * context may have taken over the thread.
 */
#include "engine/graphics/device/gl_context.h"

#define EGL_NO_X11  // its header would turn None and Always into macros
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <SDL.h>

#include <cstdlib>
#include <string>

#include "engine/base/log.h"
#include "engine/graphics/device/device.h"

namespace engine::gpu {
namespace {

class SurfacelessContext final : public GlContext {
public:
    bool Open() {
        display_ = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
        if (display_ == EGL_NO_DISPLAY || !eglInitialize(display_, nullptr, nullptr)) return false;
        eglBindAPI(EGL_OPENGL_ES_API);
        const EGLint wanted[] = {
            EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 2, EGL_CONTEXT_OPENGL_DEBUG, EGL_TRUE, EGL_NONE};
        // No config is named, because without a surface there is no pixel format that the context
        // would have to match.
        context_ = eglCreateContext(display_, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, wanted);
        return context_ != EGL_NO_CONTEXT && eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
    }
    // The display stays: it is one for the whole process, and another device may be using it.
    ~SurfacelessContext() override {
        if (context_ == EGL_NO_CONTEXT) return;
        // EGL only marks a context for deletion while it is current, so it is let go first.
        if (eglGetCurrentContext() == context_)
            eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        eglDestroyContext(display_, context_);
    }
    void MakeCurrent() override {
        if (eglGetCurrentContext() != context_) eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
    }

private:
    EGLDisplay display_ = EGL_NO_DISPLAY;
    EGLContext context_ = EGL_NO_CONTEXT;
};

class WindowContext final : public GlContext {
public:
    bool Open(const WindowOptions& options) {
        SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
        // Noted before the later steps can fail, so that the destructor pairs a successful start
        // with exactly one quit.
        started_ = true;
        // Where no screen answers, SDL goes on without one.
        if (!SDL_GetHint(SDL_HINT_VIDEODRIVER) && std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen")
            return SDL_SetError("it doesn't answer"), false;
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 2);
        // The window needs no depth buffer: the device draws into its own textures and only copies
        // the finished picture here.
        SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
        uint32_t flags = SDL_WINDOW_OPENGL | (options.resizable ? SDL_WINDOW_RESIZABLE : 0) |
                         (options.visible ? SDL_WINDOW_SHOWN : SDL_WINDOW_HIDDEN);
        window_ = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, options.width,
                                   options.height, flags);
        if (!window_) return false;
        context_ = SDL_GL_CreateContext(window_);
        if (!context_) return false;
        SDL_GL_SetSwapInterval(options.waitForScreen ? 1 : 0);
        return true;
    }
    ~WindowContext() override {
        // Runs in the reverse order of creation, and skips whatever Open didn't get to.
        if (context_) SDL_GL_DeleteContext(context_);
        if (window_) SDL_DestroyWindow(window_);
        if (started_) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    void MakeCurrent() override {
        if (SDL_GL_GetCurrentContext() != context_) SDL_GL_MakeCurrent(window_, context_);
    }
    void Swap() override { SDL_GL_SwapWindow(window_); }
    void* Window() const override { return window_; }
    std::pair<int32_t, int32_t> Size() const override {
        int width = 0, height = 0;
        // Asks for pixels, not window units: on a dense screen a window of 800 x 600 units may
        // have 1600 x 1200 pixels.
        SDL_GL_GetDrawableSize(window_, &width, &height);
        return {width, height};
    }

private:
    bool started_ = false;
    SDL_Window* window_ = nullptr;
    SDL_GLContext context_ = nullptr;
};
}  // namespace

std::unique_ptr<GlContext> GlContext::Headless() {
    auto context = std::make_unique<SurfacelessContext>();
    if (context->Open()) return context;
    Error("graphics: EGL gives no OpenGL ES 3.2 context without a screen (error {}); install Mesa's drivers",
          eglGetError());
    return nullptr;
}

std::unique_ptr<GlContext> GlContext::InWindow(const WindowOptions& options) {
    auto context = std::make_unique<WindowContext>();
    if (context->Open(options)) return context;
    std::string screen;
    // Unset and empty variables are left out, so the message names just the screens that were
    // asked for.
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY"})
        if (const char* value = std::getenv(name); value && *value) screen += Print(" {}={}", name, value);
    Error("graphics: no window with OpenGL ES 3.2 on the screen{}: {}; start with --headless to go without",
          screen.empty() ? ", as DISPLAY names none" : screen, SDL_GetError());
    return nullptr;
}
}  // namespace engine::gpu
