#pragma once
#include <condition_variable>
#include <deque>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "engine/content/bundle_file.h"

/// Reads that run on threads of their own while the game goes on.
///
/// `ReadQueue` and its `Pending` reads belong to the main thread. A read is done in the frame whose `Collect` finds it
/// finished, or as soon as `Finish` or `Value` asks for it: then the caller does the work itself when no thread has
/// begun it, and waits for the thread otherwise. Letting go of a `Pending` drops its read: it ends at the next chunk,
/// and what it made is freed by `Collect`, on the main thread.
/// The work of a read is engine code that unpacks and decodes; it touches no engine object and no script.
/// A failed read is done too; it has an error and an empty value.
/// Example:
///     auto read = queue.Read(bundle, *bundle->Find("bag"));
///     ...a frame later...
///     queue.Collect();
///     if (read.Done() && read.Error().empty()) Show(read.Value());
namespace engine {

/// The part of a read that its thread and its owner share.
struct ReadJob {
    ReadProgress progress;
    std::string error;
    std::function<void(ReadJob&)> work;

    enum State { Waiting, Running, Finished, Collected };
    std::atomic<State> state = Waiting;
};

class ReadQueue;

class PendingBase {
public:
    PendingBase() = default;
    PendingBase(PendingBase&&) = default;
    PendingBase& operator=(PendingBase&& other) noexcept;
    ~PendingBase() { Drop(); }

    bool Done() const { return !job_ || job_->state == ReadJob::Collected; }
    /// 0 to 1; 1 only when done.
    float Progress() const;
    void Finish();
    /// Empty while the read runs and after a success.
    const std::string& Error() const;
    void Drop();

protected:
    friend ReadQueue;
    ReadQueue* queue_ = nullptr;
    std::shared_ptr<ReadJob> job_;
};

template <class T>
class Pending : public PendingBase {
public:
    /// What the read made; finishes it first. The value may be moved out.
    T& Value() {
        Finish();
        static thread_local T none;
        return value_ ? *value_ : none = T();
    }

private:
    friend ReadQueue;
    std::shared_ptr<T> value_;
};

class ReadQueue {
public:
    /// 0 takes what the machine offers, four at most.
    explicit ReadQueue(unsigned threads = 0);
    /// Drops what is unfinished and waits for the threads. No `Pending` may outlive its queue unfinished.
    ~ReadQueue();
    ReadQueue(const ReadQueue&) = delete;

    /// Opens a bundle and reads its file once, so that assets read at once later don't wait for the disk.
    Pending<std::shared_ptr<const BundleFile>> Open(std::string path);
    Pending<Bytes> Read(std::shared_ptr<const BundleFile> bundle, const BundleAsset& asset);
    /// Anything else: `work(T&, ReadJob&)` fills the value, moves `progress`, heeds `progress.stop`, sets `error`.
    template <class T, class Work>
    Pending<T> Start(Work work) {
        Pending<T> pending;
        pending.value_ = std::make_shared<T>();
        Add(pending, [value = pending.value_, work = std::move(work)](ReadJob& job) mutable { work(*value, job); });
        return pending;
    }

    /// Makes finished reads done and answers how many. Called once a frame.
    size_t Collect();
    /// Reads that are neither done nor dropped.
    size_t Unfinished() const;

private:
    friend PendingBase;
    void Add(PendingBase& pending, std::function<void(ReadJob&)> work);
    void Serve();
    static void Run(ReadJob& job);
    void Finish(const std::shared_ptr<ReadJob>& job);

    mutable std::mutex mutex_;
    std::condition_variable wake_, finished_;
    std::deque<std::shared_ptr<ReadJob>> waiting_;
    std::vector<std::shared_ptr<ReadJob>> running_, done_;
    bool ending_ = false;
    std::vector<std::thread> threads_;
};
}  // namespace engine
