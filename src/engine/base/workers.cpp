#include "engine/base/workers.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/base/frame_samples.h"
#include "engine/base/log.h"

namespace engine {

namespace {
thread_local bool insidePiece = false;

/// A moment of waiting for another thread, the longer the more there were; true after about a millisecond in all.
bool Pause(int& spins) {
    if (++spins < 200) {
#if defined(__x86_64__)
        __builtin_ia32_pause();
#endif
    } else {
        std::this_thread::yield();
    }
    return spins > 3000;
}
}  // namespace

/// A round is open while pieces are handed out. A thread says that it is in before it looks whether the round is open;
/// the main thread closes the round before it looks whether a thread is in. So none works on a round that is over.
struct WorkerState {
    /// The part of the pieces that one thread begins with: the same ones in each frame, whose memory it has near.
    struct alignas(64) Share {
        std::atomic<size_t> next{0};
        size_t end = 0;
    };
    explicit WorkerState(int count) : shares(size_t(std::max(count, 1))) {}

    std::vector<std::thread> threads;
    std::vector<Share> shares;  // the first is the caller's
    std::mutex used;
    alignas(64) std::atomic<uint32_t> round{0};
    std::atomic<bool> open{false}, awake{false}, end{false};
    alignas(64) std::atomic<int> inside{0};
    void (*run)(const void*, size_t, size_t) = nullptr;
    const void* piece = nullptr;
    size_t together = 1;
    std::mutex faultLock;
    std::exception_ptr fault;

    void Divide(size_t count) {
        for (size_t i = 0; i < shares.size(); ++i) {
            shares[i].next.store(count * i / shares.size(), std::memory_order_relaxed);
            shares[i].end = count * (i + 1) / shares.size();
        }
    }
    /// First its own share, then what others haven't come to.
    void Work(size_t who) {
        FrameSamples::Scope sample("Parallel work");
        insidePiece = true;
        for (size_t i = 0; i < shares.size(); ++i) {
            Share& share = shares[(who + i) % shares.size()];
            while (share.next.load(std::memory_order_relaxed) < share.end) {
                size_t from = share.next.fetch_add(together, std::memory_order_relaxed);
                if (from >= share.end) break;
                try {
                    run(piece, from, std::min(from + together, share.end));
                } catch (...) {
                    std::lock_guard guard(faultLock);
                    if (!fault) fault = std::current_exception();
                }
            }
        }
        insidePiece = false;
    }
    void Serve(size_t who) {
        for (uint32_t seen = 0;;) {
            for (int spins = 0; awake && !end && round == seen;)
                if (Pause(spins)) break;
            round.wait(seen);
            round.notify_all();  // the caller woke one
            if (end) return;
            seen = round;
            ++inside;
            if (open) Work(who);
            --inside;
        }
    }
    void Call() {
        ++round;
        round.notify_one();
    }
};

Workers& Workers::Shared() {
    static Workers workers([] {
        if (const char* wanted = std::getenv("CLIENT_WORKERS")) return std::atoi(wanted);
        return std::min(int(std::thread::hardware_concurrency()), 8);
    }());
    return workers;
}

Workers::Workers(int threads) : state_(std::make_unique<WorkerState>(threads)) {
    for (int i = 1; i < threads; ++i)
        state_->threads.emplace_back([state = state_.get(), i] { state->Serve(size_t(i)); });
}
Workers::~Workers() {
    state_->end = true;
    state_->Call();
    for (auto& thread : state_->threads) thread.join();
}
int Workers::Threads() const {
    return int(state_->threads.size()) + 1;
}
void Workers::StayAwake(bool awake) {
    if (state_->threads.empty() || state_->awake.exchange(awake) == awake) return;
    if (awake) state_->Call();
}

void Workers::Run(size_t count, size_t together, Pieces run, const void* piece) {
    WorkerState& state = *state_;
    together = std::max<size_t>(together, 1);
    std::unique_lock used(state.used, std::defer_lock);
    if (state.threads.empty() || insidePiece || count <= together || !used.try_lock()) return run(piece, 0, count);
    state.run = run, state.piece = piece, state.together = together;
    state.Divide(count);
    state.open = true;
    state.Call();
    state.Work(0);
    state.open = false;
    for (int spins = 0; state.inside > 0;) Pause(spins);
    if (auto fault = std::exchange(state.fault, nullptr)) std::rethrow_exception(fault);
}

// --- the stage of the frame -----------------------------------------------------------------------------------------

int ParallelStage::Add(Work work) {
    auto place = std::upper_bound(entries_.begin(), entries_.end(), work.order,
                                  [](int order, const Entry& entry) { return order < entry.work->order; });
    entries_.insert(place, {++lastId_, std::make_shared<Work>(std::move(work))});
    return lastId_;
}
void ParallelStage::Remove(int id) {
    std::erase_if(entries_, [id](const Entry& entry) { return entry.id == id; });
}

void ParallelStage::Run() {
    constexpr float worthWaking = 200;  // microseconds
    if (entries_.empty()) return;
    auto now = entries_;  // preparing may add and remove others
    Workers& workers = Workers::Shared();
    bool awake = false;
    for (const Entry& entry : now) {
        const Work& work = *entry.work;
        try {
            size_t count = work.prepare ? work.prepare() : 0;
            if (float(count) * work.microseconds * (awake ? 4 : 1) < worthWaking) {
                for (size_t i = 0; i < count; ++i) work.piece(i);
            } else {
                if (!awake) workers.StayAwake(awake = true);
                // Some rounds for each thread, so that a slow one doesn't keep all waiting; neighbours share memory.
                workers.Each(count, count / (size_t(workers.Threads()) * 4) + 1, work.piece);
            }
            if (work.finish) work.finish();
        } catch (const std::exception& error) {
            Error("parallel work: {}", error.what());
        }
    }
    workers.StayAwake(false);
}
}  // namespace engine
