#pragma once
#include <cstdint>
#include <functional>

#include "engine/base/maths.h"

/// The one door for the game's random numbers. The same seed gives the same numbers on every machine.
/// Threads: one at a time; `TheRandom` is the main thread's, others make a `Random` of their own.
/// Example:
///     TheRandom().Seed(7);
///     int side = TheRandom().Int(0, 6);   // 0 to 5
namespace engine {

struct RandomState {
    uint64_t place;
    bool operator==(const RandomState&) const = default;
};

class Random {
public:
    explicit Random(uint64_t seed) { Seed(seed); }
    void Seed(uint64_t seed);
    RandomState State() const { return state_; }
    void Restore(RandomState saved) { state_ = saved; }
    /// Takes the place of the generator, for tests that need certain numbers; an empty one gives it back its place.
    void Replace(std::function<uint32_t()> numbers) { source_ = std::move(numbers); }

    uint32_t Next();  // all 32 bits
    float Float() { return Float(0, 1); }
    float Float(float from, float to);      // both ends can come
    int32_t Int(int32_t from, int32_t to);  // `from` can come, `to` can't, unless they are equal
    vec2 InCircle();                        // evenly spread over the disc of radius 1
    vec3 InSphere();                        // evenly spread over the ball of radius 1
    vec3 OnSphere();

private:
    RandomState state_;
    std::function<uint32_t()> source_;
};

/// Begins with a seed of the system's.
Random& TheRandom();
}  // namespace engine
