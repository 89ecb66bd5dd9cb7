/*
 * Keeps frame-rate watches by id and calls a watch's action when its rate leaves the wanted band.
 * Starting a watch sets its limits and actions; from then on EachFrame hands it the real time, and
 * Update stores that, measures the window and picks the action. A stopped watch stays in the map
 * but does nothing. Coming back to the foreground empties the windows, so judging waits until they
 * are full again.
 */
#include "platform/performance_manager.h"

#include "engine/phone/device.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

void PerformanceInstance::StartFrameCapture(float time, float low, float high, Action lowAction, Action highAction) {
    captureTime = time, lowFpsThreshold = low, highFpsThreshold = high;
    lowFpsAction = std::move(lowAction), highFpsAction = std::move(highAction);
    startFrameCapture = true;
    frameQueue.clear();
}
void PerformanceInstance::StopFrameCapture() {
    startFrameCapture = false;
    frameQueue.clear();
}

void PerformanceInstance::Update(double now) {
    if (!startFrameCapture) return;
    frameQueue.push_back(now);
    // Fewer than three stamps are not judged, so one long frame alone can't set off an action.
    if (frameQueue.size() <= 2) return;
    // An action may stop, reset or restart this very watch.
    while (!frameQueue.empty()) {
        double length = now - frameQueue.front();
        // With a captureTime of 0 the loop gets down to the stamp just pushed; its length of 0
        // ends the loop here, before the division.
        if (length < double(captureTime) || length <= 0) return;
        // Dropped before counting, so that the size left is the number of frame intervals: with
        // captureTime 1 and stamps 0, 0.5 and 1, two remain over a length of 1, a rate of 2.
        frameQueue.pop_front();
        double rate = double(frameQueue.size()) / length;
        if (rate < double(lowFpsThreshold))
            lowFpsAction();
        else if (rate > double(highFpsThreshold))
            highFpsAction();
    }
}

void PerformanceManager::StartFrameCapture(int32_t id, float captureTime, float lowFpsThreshold, float highFpsThreshold,
                                           PerformanceInstance::Action lowFpsAction,
                                           PerformanceInstance::Action highFpsAction) {
    instances[id].StartFrameCapture(captureTime, lowFpsThreshold, highFpsThreshold, std::move(lowFpsAction),
                                    std::move(highFpsAction));
}
void PerformanceManager::StopFrameCapture(int32_t id) {
    if (auto watch = instances.find(id); watch != instances.end()) watch->second.StopFrameCapture();
}
void PerformanceManager::ResetFrameCapture(int32_t id) {
    if (auto watch = instances.find(id); watch != instances.end()) watch->second.ResetFrameCapture();
}
void PerformanceManager::StopAllFrameCapture() {
    for (auto& [id, watch] : instances) watch.StopFrameCapture();
}
void PerformanceManager::ResetAllFrameCapture() {
    for (auto& [id, watch] : instances) watch.ResetFrameCapture();
}

void PerformanceManager::WhenStarted() {
    memorySize_ = engine::Device::MemorySize();
}
void PerformanceManager::EachFrame(float) {
    // An action may start a new watch during this walk; inserting into a std::map leaves its
    // iterators valid.
    for (auto& [id, watch] : instances) watch.Update(GetWorld().clock.realTime);
}
void PerformanceManager::WhenPaused(bool paused) {
    // Otherwise the time away would count as one very long frame and pull the rate down.
    if (!paused) ResetAllFrameCapture();
}
void PerformanceManager::WhenFocused(bool focused) {
    if (focused) ResetAllFrameCapture();
}

DESCRIBE(PerformanceManager) {
    type.Base<Core::UIPage>();
    type.Summary("Watches over the frame rate.");
    type.Methods<&PerformanceManager::NextInstanceId, &PerformanceManager::StartFrameCapture,
                 &PerformanceManager::StopFrameCapture, &PerformanceManager::ResetFrameCapture,
                 &PerformanceManager::StopAllFrameCapture, &PerformanceManager::ResetAllFrameCapture>();
    type.Properties<&PerformanceManager::systemMemorySize>();
}

}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::PerformanceManager::instances);
