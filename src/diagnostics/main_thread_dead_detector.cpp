#include "diagnostics/main_thread_dead_detector.h"

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

std::string MainThreadDeadDetector::LogFile() {
    return engine::TheFolders().data + "/MainThreadDeadDetector.txt";
}

void MainThreadDeadDetector::OnMethod(const std::string& methodName) {
    if (!running_) {
        if (!engine::World::Exists() || engine::World::Current().ShuttingDown()) return;
        engine::SceneObject* home = engine::World::Current().NewObject("MainThreadDeadDetector");
        home->KeepAcrossScenes();
        running_ = home->AddComponent<MainThreadDeadDetector>();
    }
    std::lock_guard guard(running_->lock_);
    running_->currentMethod_ = methodName;
}

void MainThreadDeadDetector::WhenCreated() {
    thread = std::thread([this, file = LogFile()] { CheckMainThread(file); });
}

void MainThreadDeadDetector::End() {
    {
        std::lock_guard guard(lock_);
        quitted_ = true;
    }
    quitting.notify_all();
    if (thread.joinable()) thread.join();
}

void MainThreadDeadDetector::CheckMainThread(std::string logFile) {
    std::string stalls;
    while (true) {
        const uint32_t before = frameCount;
        std::string method;
        {
            std::unique_lock guard(lock_);
            if (quitting.wait_for(guard, period, [this] { return quitted_; })) return;
            if (frameCount != before) continue;
            method = currentMethod_;
        }
        // Without the lock: the main thread may hold the log's while it reports.
        stalls += method + "\n";
        engine::WriteFile(logFile, stalls);
        engine::Error("{}", method);
    }
}

DESCRIBE(MainThreadDeadDetector) {
    type.Base<engine::Component>();
    type.Summary("Tells where the game hangs.");
    type.Statics<&MainThreadDeadDetector::OnMethod>();
}
