/*
 * Turns a 64-bit counter into mixed 32-bit numbers and shapes them into ranges and points. Every
 * draw goes through Next, so a source set by Replace steers them all; state_ rests meanwhile and
 * goes on from the same place afterwards.
 */
#include "engine/base/random.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace engine {

void Random::Seed(uint64_t seed) {
    state_.place = seed;
}

uint32_t Random::Next() {
    if (source_) return source_();
    // SplitMix64: any seed is a good one.
    uint64_t mix = state_.place += 0x9E3779B97F4A7C15u;
    mix = (mix ^ (mix >> 30)) * 0xBF58476D1CE4E5B9u;
    mix = (mix ^ (mix >> 27)) * 0x94D049BB133111EBu;
    return uint32_t((mix ^ (mix >> 31)) >> 32);
}

float Random::Float(float from, float to) {
    double share = Next() / 4294967295.0;
    return float(from + (double(to) - from) * share);
}

int32_t Random::Int(int32_t from, int32_t to) {
    int64_t range = int64_t(to) - from;
    uint64_t size = uint64_t(std::abs(range));
    // With a size of 6, a draw of 0x80000000 gives 3. The product fits 64 bits, as size stays
    // below 2^32.
    int64_t step = int64_t(Next() * size >> 32);
    return int32_t(range < 0 ? from - step : from + step);
}

vec2 Random::InCircle() {
    // The root evens out the area: the inner half of the radius holds a quarter of the disc, and a
    // share of 0.25 gives 0.5.
    float angle = Float(0, 6.2831853f), radius = std::sqrt(Float());
    return {radius * std::cos(angle), radius * std::sin(angle)};
}

vec3 Random::OnSphere() {
    float z = Float(-1, 1), angle = Float(0, 6.2831853f), radius = std::sqrt(std::max(0.0f, 1 - z * z));
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

vec3 Random::InSphere() {
    float radius = std::cbrt(Float());
    return OnSphere() * radius;
}

Random& TheRandom() {
    static Random* random = new Random(uint64_t(std::random_device()()) << 32 | std::random_device()());
    return *random;
}
}  // namespace engine
