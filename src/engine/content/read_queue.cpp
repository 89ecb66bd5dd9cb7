#include "engine/content/read_queue.h"

#include <algorithm>

#include "engine/base/text.h"

namespace engine {

PendingBase& PendingBase::operator=(PendingBase&& other) noexcept {
    if (this == &other) return *this;
    Drop();
    queue = other.queue;
    job = std::move(other.job);
    return *this;
}

float PendingBase::Progress() const {
    if (Done()) return 1;
    auto total = job->progress.total.load(), done = job->progress.done.load();
    return total == 0 ? 0
                      : std::min(0.999f, static_cast<float>(static_cast<double>(done) / static_cast<double>(total)));
}

void PendingBase::Finish() {
    if (!Done()) queue->Finish(job);
}

const std::string& PendingBase::Error() const {
    static const std::string none;
    return job && job->state == ReadJob::Collected ? job->error : none;
}

void PendingBase::Drop() {
    if (job && job->state != ReadJob::Collected) job->progress.stop = true;
    job.reset();
}

ReadQueue::ReadQueue(unsigned count) {
    if (count == 0) count = std::clamp(std::thread::hardware_concurrency(), 2u, 5u) - 1;
    for (unsigned i = 0; i < count; ++i) threads.emplace_back([this] { Serve(); });
}

ReadQueue::~ReadQueue() {
    {
        std::lock_guard lock(mutex);
        ending = true;
        for (auto& job : waiting) job->progress.stop = true;
        for (auto& job : running) job->progress.stop = true;
    }
    wake.notify_all();
    for (auto& thread : threads) thread.join();
}

Pending<std::shared_ptr<const BundleFile>> ReadQueue::Open(std::string path) {
    return Start<std::shared_ptr<const BundleFile>>(
        [path = std::move(path)](std::shared_ptr<const BundleFile>& bundle, ReadJob& job) {
            bundle = BundleFile::Open(path, job.error);
            if (bundle) bundle->ReadAhead(job.progress);
        });
}

Pending<Bytes> ReadQueue::Read(std::shared_ptr<const BundleFile> bundle, const BundleAsset& asset) {
    return Start<Bytes>([bundle = std::move(bundle), &asset](Bytes& bytes, ReadJob& job) {
        bytes = bundle->Read(asset, job.error, &job.progress);
    });
}

void ReadQueue::Add(PendingBase& pending, std::function<void(ReadJob&)> work) {
    pending.queue = this;
    pending.job = std::make_shared<ReadJob>();
    pending.job->work = std::move(work);
    std::lock_guard lock(mutex);
    waiting.push_back(pending.job);
    wake.notify_one();
}

void ReadQueue::Run(ReadJob& job) {
    if (job.progress.stop) return;
    try {
        job.work(job);
    } catch (const std::exception& failure) {
        job.error = Print("a read failed: {}", failure.what());
    }
}

void ReadQueue::Serve() {
    std::unique_lock lock(mutex);
    while (true) {
        wake.wait(lock, [&] { return ending || !waiting.empty(); });
        if (ending) return;
        auto job = std::move(waiting.front());
        waiting.pop_front();
        job->state = ReadJob::Running;
        running.push_back(job);
        lock.unlock();
        Run(*job);
        lock.lock();
        std::erase(running, job);
        job->state = ReadJob::Finished;
        done.push_back(std::move(job));  // its closure and value are freed by the main thread
        finished.notify_all();
    }
}

void ReadQueue::Finish(const std::shared_ptr<ReadJob>& job) {
    job->progress.hurry = true;
    std::unique_lock lock(mutex);
    if (auto at = std::find(waiting.begin(), waiting.end(), job); at != waiting.end()) {
        waiting.erase(at);
        lock.unlock();
        Run(*job);
    } else {
        finished.wait(lock, [&] { return job->state == ReadJob::Finished; });
        std::erase(done, job);
        lock.unlock();
    }
    job->state = ReadJob::Collected;
    job->work = nullptr;
}

size_t ReadQueue::Collect() {
    std::vector<std::shared_ptr<ReadJob>> arrived;
    {
        std::lock_guard lock(mutex);
        arrived.swap(done);
        std::erase_if(waiting, [&](auto& job) { return job->progress.stop && (arrived.push_back(job), true); });
    }
    size_t count = 0;
    for (auto& job : arrived) {
        count += !job->progress.stop;
        job->state = ReadJob::Collected;
        job->work = nullptr;
    }
    return count;
}

size_t ReadQueue::Unfinished() const {
    std::lock_guard lock(mutex);
    size_t count = 0;
    for (auto* list : {&running, &done})
        for (auto& job : *list) count += !job->progress.stop;
    for (auto& job : waiting) count += !job->progress.stop;
    return count;
}
}  // namespace engine
