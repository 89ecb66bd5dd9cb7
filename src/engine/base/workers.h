#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <type_traits>
#include <vector>

/// Work for all cores: one small pool for the whole engine, woken once a frame.
/// Threads: the main thread hands out work, helps, and goes on when all of it is done. So nothing that a piece touches
/// can be reached by a script meanwhile, as long as pieces touch only what is theirs.
namespace engine {

/// Calls `piece(i)` for each number, on whichever thread is free. With one core, inside another piece, or while
/// another thread uses the pool, it is a plain loop; each piece is computed by one thread alone, so the numbers are the
/// same. Example: Workers::Shared().Each(figures.size(), 8, [&](size_t i) { figures[i]->Sample(); });
class Workers {
public:
    /// As many threads as there are cores, the caller's counted; CLIENT_WORKERS in the environment sets another number.
    static Workers& Shared();
    explicit Workers(int threads);
    ~Workers();
    Workers(const Workers&) = delete;

    int Threads() const;
    /// `together`: how many neighbours one thread takes at a time. What a piece throws is thrown here when all are
    /// done.
    template <class F>
    void Each(size_t count, size_t together, F&& piece) {
        auto run = [](const void* piece, size_t from, size_t to) {
            for (size_t i = from; i < to; ++i) (*static_cast<const std::remove_reference_t<F>*>(piece))(i);
        };
        Run(count, together, run, &piece);
    }
    /// Wakes the threads a little before they are needed, and keeps them up from one `Each` to the next.
    void StayAwake(bool awake);

private:
    using Pieces = void (*)(const void* piece, size_t from, size_t to);
    void Run(size_t count, size_t together, Pieces run, const void* piece);
    std::unique_ptr<struct WorkerState> state_;
};

/// The frame's one parallel stage, between the animators' decisions and the late calls: figures, particles and trails
/// share it, since waking sleeping threads costs more than small loops gain.
/// Example:
///     int id = world.parallel.Add({.order = ParallelStage::Particles,
///                                  .prepare = [this] { return Emit(); },        // main thread: how many pieces
///                                  .piece = [this](size_t i) { Simulate(i); },  // any thread
///                                  .finish = [this] { Tell(); },                // main thread
///                                  .microseconds = 4});
class ParallelStage {
public:
    enum Order { Figures = 0, SwingingBones = 50, Particles = 100, Trails = 200 };
    struct Work {
        int order = 0;  // those of lower order are through, `finish` included, before the next ones are prepared
        std::function<size_t()> prepare;
        std::function<void(size_t)> piece;
        std::function<void()> finish;
        float microseconds = 1;  // that a piece takes, roughly: small work isn't worth waking a thread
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
