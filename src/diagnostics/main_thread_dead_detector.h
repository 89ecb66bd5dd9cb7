#pragma once
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

#include "engine/scene/component.h"

/// Tells where the game hangs: a thread of its own looks every three seconds whether frames still come. When none came,
/// it writes the name that the scripts reported last into the log and into "MainThreadDeadDetector.txt" of the data
/// folder, one line for each look of the run that found no new frame. It begins with the first report, and ends when the
/// game quits.
/// Threads: `OnMethod` on the main thread. Errors: a file that can't be written is left out.
/// Example: MainThreadDeadDetector::OnMethod("bag.sort");
class MainThreadDeadDetector final : public engine::Component {
public:
    static void OnMethod(const std::string& methodName);
    static std::string LogFile();
    static inline std::chrono::milliseconds period{3000};

    /// What its thread does each `period`.
    void Look();

    void WhenCreated() override;
    void EachLateFrame(float) override { frameCount.fetch_add(1, std::memory_order_relaxed); }
    void WhenQuitting() override { End(); }
    void WhenDestroyed() override { End(); }

private:
    void CheckMainThread();
    void End();
    static inline engine::Ref<MainThreadDeadDetector> running_;
    std::atomic<uint32_t> frameCount = 0;
    uint32_t seen_ = 0;  // of them, at the last look
    std::string logFile_, stalls_;
    std::mutex lock_;  // of the next two
    std::string currentMethod_;
    bool quitted_ = false;
    std::condition_variable quitting;
    std::thread thread;
};
