#pragma once
#include <chrono>
#include <ctime>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/graphics/device/types.h"

/// What each pass costs while `Device::costs` is set: its time, waited for, and the bytes that a phone's chip moves
/// between its memory and the targets. Such a chip draws a tile at a time on the spot: it fetches a target when what
/// was in it is needed, and writes it out when the target changes, unless the contents were discarded. Several samples
/// a pixel count as pixels as long as they stay on the spot.
///
///     device.costs = std::make_unique<gpu::PassCosts>(device);
///     ...                                      // some frames
///     for (auto& pass : device.costs->passes) Info("{}: {} ms", pass.name, pass.milliseconds / frames);
namespace engine::gpu {

class Device;

class PassCosts {
public:
    struct Pass {
        std::string name;
        double milliseconds = 0, processor = 0;       // by the clock; of all threads together
        uint64_t fetched = 0, written = 0, read = 0;  // bytes of targets; `read` by shaders
        uint64_t shadows = 0;                         // the same of shadow maps, all together
        uint64_t draws = 0, triangles = 0;
    };
    std::vector<Pass> passes;  // in the order of their first appearance; the device's marks name them

    explicit PassCosts(Device& device) : device_(device) {}

    // What the device tells:
    void Mark(std::string_view name);
    void LeaveTarget();
    void EnterTarget(const Target& target);
    void Clear(bool color, bool depth);
    void Discard(TextureId texture);
    void Draw(uint64_t triangles);
    void Sampled(TextureId texture);
    void Copied(TextureId from, TextureId to);

private:
    struct Attached {
        TextureId texture;
        bool here = false;    // on the chip
        bool wanted = false;  // to be written out
        size_t pass = 0;      // that drew into it last
    };
    Pass& Now();
    void Count(Pass& pass, uint64_t Pass::*way, TextureId texture);
    void Touch(Attached& attached, bool covered);

    Device& device_;
    Attached color_, depth_;
    std::unordered_set<uint32_t> targets_, empty_;  // drawn into before; without contents that a pass reads
    std::vector<TextureId> read_;                   // since the target was bound
    size_t now_ = 0;
    std::chrono::steady_clock::time_point since_ = std::chrono::steady_clock::now();
    std::clock_t spent_ = std::clock();
};
}  // namespace engine::gpu
