#pragma once
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <new>
#include <utility>

/// What all benches measure with: the time of the best of many rounds, and allocations where a bench counts them.
/// Example:
///     COUNT_ALLOCATIONS                          // once, outside of namespaces; the timings then pay for the counting
///     auto [ours, plain] = bench::Best(500, [&] { Ours(); }, [&] { Plain(); });
///     bench::Verdict("ours against plain", ours / plain, 1.3);
namespace bench {

/// Of the whole program, all threads together; stays 0 without COUNT_ALLOCATIONS.
inline std::atomic<size_t> allocations{0};

/// Not inlined, so that the compiler doesn't complain of memory that its own operator new seems to have given.
[[gnu::noinline]] inline void Free(void* memory) {
    std::free(memory);
}

template <class F>
double Seconds(F&& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// Seconds of the shortest round.
template <class F>
double Best(int rounds, F&& work) {
    double best = std::numeric_limits<double>::infinity();
    for (int i = 0; i < rounds; ++i) best = std::min(best, Seconds(work));
    return best;
}

/// Of both, taken in turn so that a busy machine disturbs them alike.
template <class F, class G>
std::pair<double, double> Best(int rounds, F&& ours, G&& plain) {
    double best = std::numeric_limits<double>::infinity(), bestPlain = best;
    for (int i = 0; i < rounds; ++i)
        best = std::min(best, Seconds(ours)), bestPlain = std::min(bestPlain, Seconds(plain));
    return {best, bestPlain};
}

inline void Verdict(const char* what, double ratio, double limit) {
    std::printf("%-64s %.2f x (at most %g)%s\n", what, ratio, limit, ratio <= limit ? "" : "  TOO SLOW");
}
}  // namespace bench

#define COUNT_ALLOCATIONS                                               \
    void* operator new(size_t size) {                                   \
        bench::allocations.fetch_add(1, std::memory_order_relaxed);     \
        if (void* memory = std::malloc(size ? size : 1)) return memory; \
        throw std::bad_alloc();                                         \
    }                                                                   \
    void* operator new[](size_t size) {                                 \
        return operator new(size);                                      \
    }                                                                   \
    void operator delete(void* memory) noexcept {                       \
        bench::Free(memory);                                            \
    }                                                                   \
    void operator delete(void* memory, size_t) noexcept {               \
        bench::Free(memory);                                            \
    }                                                                   \
    void operator delete[](void* memory) noexcept {                     \
        bench::Free(memory);                                            \
    }                                                                   \
    void operator delete[](void* memory, size_t) noexcept {             \
        bench::Free(memory);                                            \
    }
