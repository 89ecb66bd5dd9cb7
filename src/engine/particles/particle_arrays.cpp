/*
 * Keeps each property of the particles in a row of its own and works on whole fours of them, so
 * that a last, partly filled four is moved along with the rest. `Add` makes room at the end,
 * `Move` ages and shifts, and `DropDead` closes the gaps that the dead have left. `count_` alone
 * says which places are in use; what lies behind it is left over and may hold anything.
 */
#include "engine/particles/particle_arrays.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace engine {

typedef int i4 __attribute__((vector_size(16)));

// Growing moves all rows, so pointers taken by `operator[]` before it are no longer good. From
// empty, 20 need 5 fours and the stride becomes 5; one more needs 6, and the stride becomes 7 + 4
// = 11.
size_t ParticleArrays::Add(size_t count) {
    size_t first = count_, fours = (count_ + count + 3) / 4;
    if (fours > stride_) {
        size_t stride = std::max(fours, stride_ * 3 / 2 + 4);
        std::vector<f4> rows(stride * kProperties);
        for (size_t p = 0; p < kProperties; ++p)
            std::copy_n(rows_.data() + p * stride_, (count_ + 3) / 4, rows.data() + p * stride);
        rows_ = std::move(rows), stride_ = stride;
    }
    count_ += count;
    // `DropDead` and `Clear` only lower the count, so old values may still stand here.
    for (int p = 0; p < kProperties; ++p) std::fill_n((*this)[Property(p)] + first, count, 0.0f);
    return first;
}

void ParticleArrays::DropDead() {
    float* left = (*this)[Left];
    size_t first = 0;
    while (first < count_ && left[first] > 0) ++first;
    if (first == count_) return;
    // Runs of living ones, as one copy a property each.
    size_t to = first;
    // With `left` at 1, 0, 2, 3, -1, 4 the run 2, 3 goes to place 1, then the 4 to place 3, and 4
    // are left. The test `!(left > 0)` also counts a NaN as dead.
    for (size_t from = first; from < count_;) {
        while (from < count_ && !(left[from] > 0)) ++from;
        size_t end = from;
        while (end < count_ && left[end] > 0) ++end;
        if (end == from) break;
        for (int p = 0; p < kProperties; ++p) {
            if (p == Left) continue;
            float* values = (*this)[Property(p)];
            // The target lies before the source and may overlap it when the run is longer than the
            // gap, hence not `memcpy`.
            std::memmove(values + to, values + from, (end - from) * sizeof(float));
        }
        std::memmove(left + to, left + from, (end - from) * sizeof(float));
        to += end - from, from = end;
    }
    count_ = to;
}

/// sin(pi u), to 0.06, for any u.
static f4 Wave(f4 u) {
    f4 half = u * 0.5f + 1024.5f;  // whole turns away; the shift keeps it above 0 for the cut
    // What is behind the point, moved to -1 to 1: a `u` of 1.5 gives 1025.25, then 0.25, then
    // -0.5, and the wave is -1 there.
    u = (half - __builtin_convertvector(__builtin_convertvector(half, i4), f4) - 0.5f) * 2.0f;
    // Clearing the sign bit gives the absolute value of all four at once.
    f4 size = (f4)((i4)u & 0x7FFFFFFF);
    return 4.0f * u * (1.0f - size);
}

void ParticleArrays::Move(const ParticleForces& forces, float seconds) {
    size_t fours = (count_ + 3) / 4;
    f4 *x = Fours(X), *y = Fours(Y), *z = Fours(Z), *vx = Fours(SpeedX), *vy = Fours(SpeedY), *vz = Fours(SpeedZ);
    f4 *left = Fours(Left), *angle = Fours(Angle), *spin = Fours(Spin);
    const f4 *rate = Fours(Rate), *chance = Fours(Chance);
    // As a power of e the loss is the same over a second, however many steps it is cut into.
    float keep = std::exp(-forces.drag * seconds);
    vec3 pull = forces.gravity * seconds, center = forces.center;
    for (size_t i = 0; i < fours; ++i) {
        f4 a = vx[i] * keep + pull.x, b = vy[i] * keep + pull.y, c = vz[i] * keep + pull.z;
        vx[i] = a, vy[i] = b, vz[i] = c;
        x[i] += a * seconds, y[i] += b * seconds, z[i] += c * seconds;
        angle[i] += spin[i] * seconds;
        left[i] -= seconds;
    }
    if (forces.noise > 0) {
        // Each swings on its own: its chance sets where it is in the wave, its life how far.
        float step = forces.noise * seconds, turns = 2 * forces.noiseFrequency;
        for (size_t i = 0; i < fours; ++i) {
            f4 u = left[i] * turns + chance[i] * 37.0f;
            // Added to the place and not to the speed, so the swing never builds up.
            x[i] += Wave(u) * step, y[i] += Wave(u * 0.73f + 0.6f) * step, z[i] += Wave(u * 0.87f + 1.3f) * step;
        }
    }
    if (forces.gather) {
        for (size_t i = 0; i < fours; ++i) {
            f4 now = 1.0f - left[i] * rate[i], before = now - seconds * rate[i];
            // Steps multiply up to 1 - age² of the first distance, with age from 0 to 1. From 0.4
            // to 0.5 the factor is 0.75 / 0.84, about 0.89.
            f4 rest = 1.0f - before * before, part = (1.0f - now * now) / rest;
            // At the end of life, and for the empty places behind the last one, there is no way left.
            i4 some = (rest > 1e-6f) & (part > 0.0f) & (part < 1.0f);
            // A comparison sets all bits of a lane or none, so this keeps `part` or makes it 0,
            // which is `center` itself.
            part = (f4)((i4)part & some);
            x[i] = center.x + (x[i] - center.x) * part, y[i] = center.y + (y[i] - center.y) * part;
            z[i] = center.z + (z[i] - center.z) * part;
        }
    }
    if (forces.orbit != 0) {
        float c = std::cos(forces.orbit * seconds), s = std::sin(forces.orbit * seconds);
        for (size_t i = 0; i < fours; ++i) {
            f4 dx = x[i] - center.x, dz = z[i] - center.z, sx = vx[i], sz = vz[i];
            // The speed turns with the place, or flight would drift off the circle. A quarter turn
            // takes +x to -z.
            x[i] = center.x + dx * c + dz * s, z[i] = center.z + dz * c - dx * s;
            vx[i] = sx * c + sz * s, vz[i] = sz * c - sx * s;
        }
    }
}

Bounds ParticleArrays::GetBounds() const {
    Bounds box = Bounds::Empty();
    // Of 10 particles 8 go by fours and two singly, so that leftovers in the last four don't widen
    // the box.
    size_t whole = count_ / 4 * 4;
    for (int axis = 0; axis < 3; ++axis) {
        const float* values = (*this)[Property(axis)];
        const f4* fours = rows_.data() + size_t(axis) * stride_;
        if (whole) {
            f4 low = fours[0], high = fours[0];
            for (size_t i = 1; i < whole / 4; ++i) {
                low = fours[i] < low ? fours[i] : low;
                high = fours[i] > high ? fours[i] : high;
            }
            for (int k = 0; k < 4; ++k)
                box.min[axis] = std::min(box.min[axis], low[k]), box.max[axis] = std::max(box.max[axis], high[k]);
        }
        for (size_t i = whole; i < count_; ++i)
            box.min[axis] = std::min(box.min[axis], values[i]), box.max[axis] = std::max(box.max[axis], values[i]);
    }
    return box;
}
}  // namespace engine
