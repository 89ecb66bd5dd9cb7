#include "engine/graphics/device/target_pool.h"

#include <algorithm>

#include "engine/base/log.h"

namespace engine::gpu {

TargetPool::~TargetPool() {
    for (auto& entry : entries) device.Destroy(entry.texture);
}

static bool SameButForName(const TextureDesc& a, const TextureDesc& b) {
    return a.width == b.width && a.height == b.height && a.layers == b.layers && a.kind == b.kind &&
           a.format == b.format && a.levels == b.levels && a.samples == b.samples && a.filter == b.filter &&
           a.wrap == b.wrap && a.compare == b.compare;
}

TextureId TargetPool::Get(const TextureDesc& wanted) {
    for (auto& entry : entries) {
        if (entry.taken || !SameButForName(entry.desc, wanted)) continue;
        entry.taken = true;
        entry.idle = 0;
        // The last user may have changed how it is sampled.
        device.SetSampling(entry.texture, wanted.filter, wanted.wrap);
        device.SetCompare(entry.texture, wanted.compare);
        if (auto* desc = device.Describe(entry.texture); desc && desc->name != wanted.name)
            device.Rename(entry.texture, wanted.name);
        return entry.texture;
    }
    auto texture = device.CreateTexture(wanted);
    if (texture) entries.push_back({texture, wanted, true, 0});
    return texture;
}

void TargetPool::Release(TextureId texture) {
    for (auto& entry : entries) {
        if (entry.texture == texture) entry.taken = false;
    }
}

void TargetPool::EndFrame() {
    constexpr int32_t kKeepFrames = 30;
    for (auto& entry : entries) {
        if (entry.taken) {
            auto* desc = device.Describe(entry.texture);
            auto name = desc ? desc->name : std::string("?");
            if (std::find(reported.begin(), reported.end(), name) == reported.end()) {
                reported.push_back(name);
                Warn("the temporary target \"{}\" was not released by the end of the frame; taken back", name);
            }
            entry.taken = false;
        }
        if (++entry.idle > kKeepFrames) device.Destroy(entry.texture);
    }
    std::erase_if(entries,
                  [&](const Entry& entry) { return entry.idle > kKeepFrames || !device.Describe(entry.texture); });
}

size_t TargetPool::taken() const {
    return size_t(std::count_if(entries.begin(), entries.end(), [](const Entry& e) { return e.taken; }));
}
}  // namespace engine::gpu
