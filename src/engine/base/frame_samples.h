#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

/// What each thread did, and when, between `Begin` and `End`: to find out why a frame stalls.
/// The file opens in any viewer of the trace-event format; `framereport FILE` tells the slowest frames and what they
/// were spent on. The frame's own stages, slow components, messages and the function profiler's samples are in it.
///
///     FrameSamples::Begin();
///     ...
///     { FrameSamples::Scope sample("ReadMap", name); map.Read(); }     // on any thread; costs next to nothing while
///     ...                                                              // nothing records
///     FrameSamples::End(folder + "/samples.json");
///
/// Threads: samples from any; `Begin` and `End` on the main one. A thread keeps its first half million samples.
namespace engine {

/// The processor's own counter, as samples stand round the shortest calls.
inline int64_t Ticks() {
#if defined(__x86_64__)
    return int64_t(__builtin_ia32_rdtsc());
#else
    return std::chrono::steady_clock::now().time_since_epoch().count();
#endif
}
double SecondsOf(int64_t ticks);

class FrameSamples {
public:
    static bool Recording() { return recording_.load(std::memory_order_relaxed); }
    /// Forgets what was recorded before.
    static void Begin();
    /// Writes the file. False, with an error in the log, when that fails; the samples can still be written elsewhere.
    static bool End(const std::string& file);

    /// For who knows both ends already, by `Ticks`. Long texts are cut.
    static void Add(std::string_view name, std::string_view detail, int64_t start, int64_t end);

    /// Both texts must live as long as the scope.
    class Scope {
    public:
        explicit Scope(std::string_view name, std::string_view detail = {}) : name_(name), detail_(detail) {
            if (Recording()) [[unlikely]]
                start_ = Ticks();
        }
        ~Scope() {
            if (start_) [[unlikely]]
                Add(name_, detail_, start_, Ticks());
        }
        Scope(const Scope&) = delete;

    private:
        std::string_view name_, detail_;
        int64_t start_ = 0;
    };

private:
    static inline std::atomic<bool> recording_ = false;
};
}  // namespace engine
