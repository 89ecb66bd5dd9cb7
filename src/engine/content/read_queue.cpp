/*
 * Runs reads on worker threads and hands them back to their owner. A job goes from `waiting_` to
 * `running_` to `done_`, with the lists guarded by `mutex_` and the work itself done outside it.
 * `Collect` takes over what has arrived, while `Finish` pulls a single job out of turn. Both end
 * in the state Collected, which is what `Done` looks for, so the owner reads error and value after
 * the thread has let go of them.
 */
#include "engine/content/read_queue.h"

#include <algorithm>

#include "engine/base/text.h"

namespace engine {

// The read held so far is dropped first, or it would run on with nobody to take it. Without the
// self-check an assignment to itself would drop its own read.
PendingBase& PendingBase::operator=(PendingBase&& other) noexcept {
    if (this == &other) return *this;
    Drop();
    queue_ = other.queue_;
    job_ = std::move(other.job_);
    return *this;
}

float PendingBase::Progress() const {
    if (Done()) return 1;
    // A total of 0 means that the size isn't known yet. The cap keeps 1 for collected reads: 100
    // of 100 bytes still shows 0.999.
    auto total = job_->progress.total.load(), done = job_->progress.done.load();
    return total == 0 ? 0
                      : std::min(0.999f, static_cast<float>(static_cast<double>(done) / static_cast<double>(total)));
}

void PendingBase::Finish() {
    if (!Done()) queue_->Finish(job_);
}

const std::string& PendingBase::Error() const {
    static const std::string none;
    return job_ && job_->state == ReadJob::Collected ? job_->error : none;
}

// Just asks the work to stop; the queue's lists keep the job alive until it is collected.
void PendingBase::Drop() {
    if (job_ && job_->state != ReadJob::Collected) job_->progress.stop = true;
    job_.reset();
}

ReadQueue::ReadQueue(unsigned count) {
    // `hardware_concurrency` may answer 0. That gives one thread, and 8 cores give four.
    if (count == 0) count = std::clamp(std::thread::hardware_concurrency(), 2u, 5u) - 1;
    for (unsigned i = 0; i < count; ++i) threads_.emplace_back([this] { Serve(); });
}

ReadQueue::~ReadQueue() {
    {
        // Set under the lock, so that no thread can miss it between testing its condition and
        // falling asleep.
        std::lock_guard lock(mutex_);
        ending_ = true;
        for (auto& job : waiting_) job->progress.stop = true;
        for (auto& job : running_) job->progress.stop = true;
    }
    wake_.notify_all();
    for (auto& thread : threads_) thread.join();
}

Pending<std::shared_ptr<const BundleFile>> ReadQueue::Open(std::string path) {
    return Start<std::shared_ptr<const BundleFile>>(
        [path = std::move(path)](std::shared_ptr<const BundleFile>& bundle, ReadJob& job) {
            bundle = BundleFile::Open(path, job.error);
            if (bundle) bundle->ReadAhead(job.progress);
        });
}

Pending<Bytes> ReadQueue::Read(std::shared_ptr<const BundleFile> bundle, const BundleAsset& asset) {
    // `asset` is captured by reference and has to outlive the read; the bundle is kept alive by
    // the closure.
    return Start<Bytes>([bundle = std::move(bundle), &asset](Bytes& bytes, ReadJob& job) {
        bytes = bundle->Read(asset, job.error, &job.progress);
    });
}

void ReadQueue::Add(PendingBase& pending, std::function<void(ReadJob&)> work) {
    pending.queue_ = this;
    pending.job_ = std::make_shared<ReadJob>();
    pending.job_->work = std::move(work);
    std::lock_guard lock(mutex_);
    waiting_.push_back(pending.job_);
    wake_.notify_one();
}

void ReadQueue::Run(ReadJob& job) {
    if (job.progress.stop) return;
    // An exception that left a thread's function would end the program.
    try {
        job.work(job);
    } catch (const std::exception& failure) {
        job.error = Print("a read failed: {}", failure.what());
    }
}

void ReadQueue::Serve() {
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [&] { return ending_ || !waiting_.empty(); });
        if (ending_) return;
        auto job = std::move(waiting_.front());
        waiting_.pop_front();
        job->state = ReadJob::Running;
        running_.push_back(job);
        lock.unlock();
        Run(*job);
        lock.lock();
        std::erase(running_, job);
        job->state = ReadJob::Finished;
        done_.push_back(std::move(job));  // its closure and value are freed by the main thread
        finished_.notify_all();
    }
}

void ReadQueue::Finish(const std::shared_ptr<ReadJob>& job) {
    job->progress.hurry = true;
    std::unique_lock lock(mutex_);
    // Once out of `waiting_`, no thread can take the job, so it runs here without the lock.
    // Otherwise it is running or already in `done_`, where the wait returns at once.
    if (auto at = std::find(waiting_.begin(), waiting_.end(), job); at != waiting_.end()) {
        waiting_.erase(at);
        lock.unlock();
        Run(*job);
    } else {
        finished_.wait(lock, [&] { return job->state == ReadJob::Finished; });
        // Left in the list, it would be counted again by `Collect`.
        std::erase(done_, job);
        lock.unlock();
    }
    job->state = ReadJob::Collected;
    job->work = nullptr;
}

size_t ReadQueue::Collect() {
    std::vector<std::shared_ptr<ReadJob>> arrived;
    {
        std::lock_guard lock(mutex_);
        arrived.swap(done_);
        // Dropped reads that never began are moved over too, so that their closures are freed
        // after the lock is released. They don't count.
        std::erase_if(waiting_, [&](auto& job) { return job->progress.stop && (arrived.push_back(job), true); });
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
    std::lock_guard lock(mutex_);
    size_t count = 0;
    for (auto* list : {&running_, &done_})
        for (auto& job : *list) count += !job->progress.stop;
    for (auto& job : waiting_) count += !job->progress.stop;
    return count;
}
}  // namespace engine
