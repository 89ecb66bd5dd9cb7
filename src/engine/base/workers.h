#pragma once
#include <condition_variable>
#include <cstddef>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

/// Work for all cores: one small pool for the whole engine, woken once a frame.
/// Threads: the main thread hands out work and helps; it goes on when all of it is done. So nothing that a piece
/// touches can be reached by a script meanwhile, as long as pieces touch only what is theirs.
namespace engine {

/// Calls `piece(i)` for each number, on whichever thread is free. With one core, or when it isn't worth waking anybody,
/// it is a plain loop; each piece is computed by one thread alone, so the numbers are the same.
/// Example: Workers::Shared().Each(figures.size(), 8, [&](size_t i) { figures[i]->Sample(); });
class Workers {
public:
    /// As many threads as there are cores, the main thread counted; CLIENT_WORKERS in the environment sets another
    /// number.
    static Workers& Shared();
    explicit Workers(int threads);
    ~Workers();
    Workers(const Workers&) = delete;

    int Threads() const { return int(threads_.size()) + 1; }
    /// `together`: how many neighbours one thread takes at a time. What a piece throws is thrown here when all are
    /// done.
    template <class F>
    void Each(size_t count, size_t together, F&& piece) {
        auto run = [](void* piece, size_t from, size_t to) {
            for (size_t i = from; i < to; ++i) (*static_cast<std::remove_reference_t<F>*>(piece))(i);
        };
        Run(count, together, run, const_cast<void*>(static_cast<const void*>(&piece)));
    }
    /// Between two calls of `Each` the others stay awake: for several rounds in a row.
    void StayAwake(bool awake);

private:
    using Pieces = void (*)(void* piece, size_t from, size_t to);
    struct Round;
    void Run(size_t count, size_t together, Pieces run, void* piece);
    void Serve();
    std::vector<std::thread> threads_;
    std::mutex lock_;
    std::condition_variable wake_;
    struct State;
    std::unique_ptr<State> state_;
};

/// The frame's one parallel stage, after the animators have decided and before late calls: figures, particles and
/// trails share it, since waking sleeping threads costs more than small loops gain. Example:
///     int id = world.parallel.Add({.order = ParallelStage::Particles,
///                                  .prepare = [this] { return Emit(); },           // main thread: how many pieces
///                                  .piece = [this](size_t i) { Simulate(i); },     // any thread
///                                  .finish = [this] { Tell(); },                   // main thread
///                                  .weight = 4});
class ParallelStage {
public:
    enum Order { Figures = 0, Particles = 100, Trails = 200 };
    struct Work {
        int order = 0;  // those of lower order are through, `finish` included, before the next ones are prepared
        std::function<size_t()> prepare;
        std::function<void(size_t)> piece;
        std::function<void()> finish;
        /// A piece's time in microseconds, roughly: below some 200 in all the main thread does it alone.
        float weight = 1;
    };
    int Add(Work work);
    void Remove(int id);
    void Run();

private:
    struct Entry {
        int id;
        std::shared_ptr<Work> work;
    };
    std::vector<Entry> entries_;
    int lastId_ = 0;
};
}  // namespace engine
