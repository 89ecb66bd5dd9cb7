#pragma once
#include <memory>
#include <string>

#include "engine/graphics/device/program.h"
#include "engine/graphics/device/target_pool.h"
#include "engine/graphics/material.h"

/// The graphics of a world: device, shaders, global shader values, and the screen, which is a texture of ours.
/// Made at first use without a screen; the client opens a window first with `Open`, and each frame ends with the
/// picture in it. Example: world.Get<Graphics>().globals.SetVector("_WindDirection", wind);
namespace engine {

class World;

class Graphics {
public:
    explicit Graphics(World& world);
    ~Graphics();
    /// That of the current world.
    static Graphics& Current();
    /// None before anything was drawn and after the world's end: for destructors.
    static Graphics* Existing();

    /// Replaces the device; before anything was drawn. Without one, the headless device is made at first use, and where
    /// the machine has none, the recording one.
    void Open(std::unique_ptr<gpu::Device> device, int width, int height);
    gpu::Device& Device();
    bool HasDevice() const { return device_ != nullptr; }
    gpu::Shaders& Shaders();
    /// Grows when a world's graphics end. Who remembers a shader and may outlive the world looks it up anew then, as
    /// materials do; for things of the device there is `gpu::Owned`.
    static inline uint32_t gone = 0;
    gpu::TargetPool& Targets();
    /// Folder of shader files; read when shaders are first needed.
    std::string shaderFolder = "base/shader";

    gpu::PropertyTable globals;
    gpu::KeywordSet keywords;

    int Width() const { return width_; }
    int Height() const { return height_; }
    void SetSize(int width, int height);
    gpu::TextureId Screen();       // SRGB8_A8
    gpu::TextureId ScreenDepth();  // D24S8
    /// Four bytes a pixel, lowest row first.
    std::vector<uint8_t> ReadScreen();

private:
    World& world_;
    std::unique_ptr<gpu::Device> device_;
    std::unique_ptr<gpu::Shaders> shaders_;
    std::unique_ptr<gpu::TargetPool> targets_;
    gpu::TextureId screen_, depth_;
    int width_ = 1334, height_ = 750;
};
}  // namespace engine
