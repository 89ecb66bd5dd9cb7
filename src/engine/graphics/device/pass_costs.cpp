/*
 * Books time, draws and moved bytes to the pass that is running. Mark ends one pass and starts or
 * resumes another. An attachment is followed from EnterTarget over Clear, Draw and Discard to
 * LeaveTarget, where its write-out is counted. The sets of targets drawn into and of emptied ones
 * outlive a binding and decide whether the next use has to fetch.
 */
#include "engine/graphics/device/pass_costs.h"

#include <algorithm>

#include "engine/graphics/device/device.h"

namespace engine::gpu {

PassCosts::Pass& PassCosts::Now() {
    if (passes.empty()) passes.push_back({"before the first pass"});
    return passes[now_];
}

void PassCosts::Mark(std::string_view name) {
    // Waits for the work handed over so far, so that its time falls to the pass that ends here.
    device_.Finish();
    auto now = std::chrono::steady_clock::now();
    Now().milliseconds += std::chrono::duration<double, std::milli>(now - since_).count();
    since_ = now;
    const std::clock_t spent = std::clock();
    Now().processor += double(spent - spent_) * 1000 / CLOCKS_PER_SEC;
    spent_ = spent;
    auto known = std::ranges::find(passes, name, &Pass::name);
    // For a new name this is the index that the next line fills.
    now_ = size_t(known - passes.begin());
    if (known == passes.end()) passes.push_back({std::string(name)});
}

void PassCosts::Count(Pass& pass, uint64_t Pass::*way, TextureId texture) {
    auto* desc = device_.Describe(texture);
    if (!desc) return;
    uint64_t bytes = uint64_t(desc->width) * uint64_t(desc->height) * PixelSize(desc->format);
    (desc->compare ? pass.shadows : pass.*way) += bytes;
}

void PassCosts::LeaveTarget() {
    for (Attached* attached : {&color_, &depth_}) {
        // Charged to the pass that drew last, which need not be the current one.
        if (attached->here && attached->wanted) Count(passes[attached->pass], &Pass::written, attached->texture);
        if (attached->here && !attached->wanted) empty_.insert(attached->texture.value);
        *attached = {};
    }
    read_.clear();
}
void PassCosts::EnterTarget(const Target& target) {
    color_.texture = target.color, depth_.texture = target.depth;
}

void PassCosts::Touch(Attached& attached, bool covered) {
    if (!attached.texture) return;
    Pass& pass = Now();
    // Fetches once a binding: at the first touch, unless a clear covers the old contents, nothing
    // was drawn before, or they were discarded.
    if (!attached.here && !covered && targets_.contains(attached.texture.value) &&
        !empty_.contains(attached.texture.value))
        Count(pass, &Pass::fetched, attached.texture);
    attached.here = attached.wanted = true;
    attached.pass = now_;
    targets_.insert(attached.texture.value);
    empty_.erase(attached.texture.value);
}
void PassCosts::Clear(bool color, bool depth) {
    if (color) Touch(color_, true);
    if (depth) Touch(depth_, true);
}
void PassCosts::Discard(TextureId texture) {
    for (Attached* attached : {&color_, &depth_})
        if (attached->texture == texture) attached->wanted = false;
    empty_.insert(texture.value);
}
void PassCosts::Draw(uint64_t triangles) {
    Touch(color_, false), Touch(depth_, false);
    ++Now().draws, Now().triangles += triangles;
}
void PassCosts::Sampled(TextureId texture) {
    // A texture counts once until the target changes, however many draws sample it.
    if (!targets_.contains(texture.value) || std::ranges::find(read_, texture) != read_.end()) return;
    read_.push_back(texture);
    Count(Now(), &Pass::read, texture);
}
void PassCosts::Copied(TextureId from, TextureId to) {
    Count(Now(), &Pass::read, from), Count(Now(), &Pass::written, to);
    targets_.insert(to.value), empty_.erase(to.value);
}
}  // namespace engine::gpu
