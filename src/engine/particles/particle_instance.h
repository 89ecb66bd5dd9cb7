#pragma once
#include <cstdint>
#include <span>

#include "engine/base/maths.h"

/// A particle as the shaders get it; `base/shader/include/effect.glsl` reads it in the same order.
namespace engine {

struct ParticleInstance {
    vec3 position{0};  // in the world
    float size = 0;
    uint64_t color = 0;  // linear, four halves
    vec3 direction{0, 1, 0};
    float angle = 0;
    uint16_t kind = 0;    // 1 to 4: ParticleSystem::Facing, 5 a mesh; from 8 on how much it is lit, in parts of 255
    uint16_t frame = 0;   // of the flipbook; in the upper bits its columns and rows
    uint16_t glow = 0;    // how much it adds instead of covering, in parts of 255
    uint16_t length = 0;  // in parts of 256
};
static_assert(sizeof(ParticleInstance) == 48);

/// By distance from the camera, as fine as the eye can tell; equal ones keep their order.
void SortFarthestFirst(std::span<ParticleInstance> particles, const vec3& camera);
}  // namespace engine
