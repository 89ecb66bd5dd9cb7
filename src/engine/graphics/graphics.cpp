/*
 * Owns the device of a world and what is built on it: shaders, temporary targets and the screen's
 * two textures. Each is made when first asked for, so a world that draws nothing needs no driver.
 * The first call that needs the device settles which one it is, so `Open` has to come before it.
 * At the Present stage the screen texture is shown, if the device has a window.
 */
#include "engine/graphics/graphics.h"

#include "engine/base/log.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/scene/world.h"

namespace engine {

Graphics::Graphics(World& world) : world_(world) {
    world.At(Stage::Present, [this] {
        // Tests the member instead of calling `Device()`, which would make a device just to
        // present nothing.
        if (!device_) return;
        if (device_->Window()) device_->Present(Screen());
        device_->Mark("between pictures");
    });
}
Graphics::~Graphics() {
    ++gone;
    // The pool destroys its textures through the device, which as a member lives until after this
    // body.
    targets_.reset();
    shaders_.reset();  // before the device that its programs live on
}
Graphics& Graphics::Current() {
    return World::Current().Get<Graphics>();
}
Graphics* Graphics::Existing() {
    return World::Exists() ? World::Current().Made<Graphics>() : nullptr;
}

void Graphics::Open(std::unique_ptr<gpu::Device> device, int width, int height) {
    ENSURE(!device_, "the device is chosen before the first picture");
    device_ = std::move(device);
    SetSize(width, height);
}

// Tries the headless device, then falls back to the recording one, so callers always get a device
// to talk to. The choice is kept, and `Open` fails its check from then on.
gpu::Device& Graphics::Device() {
    if (!device_) device_ = gpu::CreateHeadlessDevice();
    if (!device_) {
        Warn("no OpenGL ES driver: nothing will be seen");
        device_ = std::make_unique<gpu::RecordingDevice>();
    }
    return *device_;
}
gpu::Shaders& Graphics::Shaders() {
    if (!shaders_) {
        // The folder is copied into the paths here; changing `shaderFolder` later has no effect.
        shaders_ = std::make_unique<gpu::Shaders>(Device(), gpu::ReadFromDisk(), shaderFolder + "/include");
        shaders_->AddFolder(shaderFolder);
    }
    return *shaders_;
}
gpu::TargetPool& Graphics::Targets() {
    if (!targets_) targets_ = std::make_unique<gpu::TargetPool>(Device());
    return *targets_;
}

void Graphics::SetSize(int width, int height) {
    if (width == width_ && height == height_) return;
    constexpr int most = 16384;
    if (width > most || height > most) Warn("no screen has {} x {} pixels; {} a side is the most", width, height, most);
    // A side of 0 becomes 1, so the textures always have at least one pixel.
    width_ = std::clamp(width, 1, most), height_ = std::clamp(height, 1, most);
    // The ids are emptied too, which makes `Screen` and `ScreenDepth` create textures of the new
    // size when next called. Ids fetched before a change of size are dead, so ask again instead of
    // keeping them.
    if (screen_) Device().Destroy(std::exchange(screen_, {}));
    if (depth_) Device().Destroy(std::exchange(depth_, {}));
}
gpu::TextureId Graphics::Screen() {
    if (!screen_)
        screen_ = Device().CreateTexture(
            {.width = width_, .height = height_, .format = gpu::Format::SRGB8_A8, .name = "screen"});
    return screen_;
}
gpu::TextureId Graphics::ScreenDepth() {
    if (!depth_)
        depth_ = Device().CreateTexture(
            {.width = width_, .height = height_, .format = gpu::Format::D24S8, .name = "screen depth"});
    return depth_;
}
std::vector<uint8_t> Graphics::ReadScreen() {
    auto pixels = Device().ReadPixels(Screen());
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;  // a screen isn't seen through
    return pixels;
}
}  // namespace engine
