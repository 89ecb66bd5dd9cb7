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
/// folder, one line for each such period of the run. It begins with the first report, and ends when the game quits.
/// Threads: `OnMethod` on the main thread. Errors: a file that can't be written is left out.
/// Example: MainThreadDeadDetector::OnMethod("bag.sort");
class MainThreadDeadDetector final : public engine::Component {
public:
    static void OnMethod(const std::string& methodName);
    static std::string LogFile();
    static inline std::chrono::milliseconds period{3000};

    void WhenCreated() override;
    void EachLateFrame(float) override { frameCount.fetch_add(1, std::memory_order_relaxed); }
    void WhenQuitting() override { End(); }
    void WhenDestroyed() override { End(); }

private:
    void CheckMainThread(std::string logFile);
    void End();
    static inline engine::Ref<MainThreadDeadDetector> running_;
    std::atomic<uint32_t> frameCount = 0;
    std::mutex lock_;  // of the two below
    std::string currentMethod_;
    bool quitted_ = false;
    std::condition_variable quitting;
    std::thread thread;
};
