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
    logFile_ = LogFile();
    thread = std::thread([this] { CheckMainThread(); });
}

void MainThreadDeadDetector::End() {
    {
        std::lock_guard guard(lock_);
        quitted_ = true;
    }
    quitting.notify_all();
    if (thread.joinable()) thread.join();
}

void MainThreadDeadDetector::CheckMainThread() {
    while (true) {
        {
            std::unique_lock guard(lock_);
            if (quitting.wait_for(guard, period, [this] { return quitted_; })) return;
        }
        Look();
    }
}

void MainThreadDeadDetector::Look() {
    if (seen_ != frameCount) {
        seen_ = frameCount;
        return;
    }
    std::string method;
    {
        std::lock_guard guard(lock_);
        method = currentMethod_;
    }
    // Without the lock: the main thread may hold the log's while it reports.
    stalls_ += method + "\n";
    engine::WriteFile(logFile_, stalls_);
    engine::Error("{}", method);
}

DESCRIBE(MainThreadDeadDetector) {
    type.Base<engine::Component>();
    type.Summary("Tells where the game hangs.");
    type.Statics<&MainThreadDeadDetector::OnMethod>();
}
