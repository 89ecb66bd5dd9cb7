/*
 * Lends out textures for part of a frame and keeps them afterwards, so that a later request of the
 * same shape gets an old texture instead of a new one. `Get` marks an entry as taken, `Release`
 * clears the mark, and `EndFrame` ages the entries and drops those long out of use. Ages count
 * calls of `EndFrame`, so it has to run once a frame.
 */
#include "engine/graphics/device/target_pool.h"

#include <algorithm>

#include "engine/base/log.h"

namespace engine::gpu {

TargetPool::~TargetPool() {
    for (auto& entry : entries_) device_.Destroy(entry.texture);
}

// Compares each field of TextureDesc but the name; a field added there has to be added here, or
// unlike textures would be shared.
static bool SameButForName(const TextureDesc& a, const TextureDesc& b) {
    return a.width == b.width && a.height == b.height && a.layers == b.layers && a.kind == b.kind &&
           a.format == b.format && a.levels == b.levels && a.samples == b.samples && a.filter == b.filter &&
           a.wrap == b.wrap && a.compare == b.compare;
}

TextureId TargetPool::Get(const TextureDesc& wanted) {
    for (auto& entry : entries_) {
        if (entry.taken || !SameButForName(entry.desc, wanted)) continue;
        entry.taken = true;
        entry.idle = 0;
        // The last user may have changed how it is sampled.
        device_.SetSampling(entry.texture, wanted.filter, wanted.wrap);
        device_.SetCompare(entry.texture, wanted.compare);
        if (auto* desc = device_.Describe(entry.texture); desc && desc->name != wanted.name)
            device_.Rename(entry.texture, wanted.name);
        return entry.texture;
    }
    auto texture = device_.CreateTexture(wanted);
    // A failed texture isn't remembered, so the next request tries again.
    if (texture) entries_.push_back({texture, wanted, true, 0});
    return texture;
}

void TargetPool::Release(TextureId texture) {
    for (auto& entry : entries_) {
        if (entry.texture == texture) entry.taken = false;
    }
}

void TargetPool::EndFrame() {
    constexpr int32_t kKeepFrames = 30;
    for (auto& entry : entries_) {
        if (entry.taken) {
            auto* desc = device_.Describe(entry.texture);
            // Asked of the device, since `entry.desc` still holds the name of the first user.
            auto name = desc ? desc->name : std::string("?");
            if (std::find(reported_.begin(), reported_.end(), name) == reported_.end()) {
                reported_.push_back(name);
                Warn("the temporary target \"{}\" was not released by the end of the frame; taken back", name);
            }
            entry.taken = false;
        }
        // `Get` sets the age to 0, so the frame of the last `Get` ends with 1; after 30 more
        // frames without one it is 31 and the texture goes.
        if (++entry.idle > kKeepFrames) device_.Destroy(entry.texture);
    }
    std::erase_if(entries_,
                  [&](const Entry& entry) { return entry.idle > kKeepFrames || !device_.Describe(entry.texture); });
}

size_t TargetPool::taken() const {
    return size_t(std::count_if(entries_.begin(), entries_.end(), [](const Entry& e) { return e.taken; }));
}
}  // namespace engine::gpu
