#pragma once
#include <string_view>
#include <vector>

#include "engine/graphics/device/device.h"

/// Temporary targets of a frame, reused by everything that needs the same size, format, samples and sampling.
/// `EndFrame` takes back whatever was not released and logs it as a leak, once a name; textures that weren't taken for
/// some frames are destroyed. A target that was released and taken again has undefined contents. Example:
///     auto half = pool.Get({.width = 320, .height = 180, .format = gpu::Format::R8, .name = "ssaoRt"});
namespace engine::gpu {

class TargetPool {
public:
    explicit TargetPool(Device& device) : device_(device) {}
    ~TargetPool();
    TargetPool(const TargetPool&) = delete;

    /// Empty when the device can't make it (logged there).
    TextureId Get(const TextureDesc& desc);
    /// Releasing twice, or something that is not from here, does nothing.
    void Release(TextureId texture);
    void EndFrame();
    size_t taken() const;
    size_t size() const { return entries_.size(); }

private:
    struct Entry {
        TextureId texture;
        TextureDesc desc;  // as first asked for
        bool taken = false;
        int32_t idle = 0;  // frames since the last use
    };
    Device& device_;
    std::vector<Entry> entries_;
    std::vector<std::string> reported_;
};
}  // namespace engine::gpu
