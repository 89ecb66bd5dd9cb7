#pragma once
#include <deque>
#include <map>

#include "core/ui_page.h"
#include "engine/script/callback.h"

/// Watches over the frame rate, so that the scripts can lower and raise the graphics settings.
/// A watch looks at the last `captureTime` seconds of real time. Once that window is full, it calls the low or the high
/// action in every frame whose rate lies beyond that threshold, until it is stopped or reset. Time in the background
/// doesn't count.
/// Threads: main thread.
/// Example:
///     local watch = ZQ.AppFacade.perfManager
///     local id = watch:NextInstanceId()
///     watch:StartFrameCapture(id, 30, 20, 29, function() watch:StopFrameCapture(id) lowerQuality() end, nil)
namespace ZQ::Mgr {

struct PerformanceInstance {
    using Action = engine::Callback<void()>;
    std::deque<double> frameQueue;  // when the frames of the window began
    bool startFrameCapture = false;
    float captureTime = 30, lowFpsThreshold = 20, highFpsThreshold = 29;
    Action lowFpsAction, highFpsAction;

    void StartFrameCapture(float captureTime, float lowFpsThreshold, float highFpsThreshold, Action lowFpsAction,
                           Action highFpsAction);
    void StopFrameCapture();
    void ResetFrameCapture() { frameQueue.clear(); }
    void Update(double now);
};

class PerformanceManager final : public Core::UIPage {
public:
    int32_t NextInstanceId() { return ++instanceId; }
    /// Any number serves as id; a watch that has it starts anew.
    void StartFrameCapture(int32_t id, float captureTime, float lowFpsThreshold, float highFpsThreshold,
                           PerformanceInstance::Action lowFpsAction, PerformanceInstance::Action highFpsAction);
    void StopFrameCapture(int32_t id);
    void ResetFrameCapture(int32_t id);
    void StopAllFrameCapture();
    void ResetAllFrameCapture();
    int32_t systemMemorySize() const { return memorySize_; }  // megabytes

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenPaused(bool paused) override;
    void WhenFocused(bool focused) override;

private:
    std::map<int32_t, PerformanceInstance> instances;
    int32_t instanceId = 0, memorySize_ = 0;
};

}  // namespace ZQ::Mgr
