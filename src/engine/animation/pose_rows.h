#pragma once
#include <cstdint>
#include <cstring>

/// Poses as numbers that processors like: four bones side by side, x of all four, then y of all four, and so on.
/// A row is a pose of a whole figure; clips are rows at a fixed rate. Threads: any.
namespace engine {

using f4 = float __attribute__((vector_size(16)));
using i4 = int32_t __attribute__((vector_size(16)));

struct Four {
    f4 position[3], rotation[4], scale[3];
};

inline f4 Broadcast(float x) {
    return f4{x, x, x, x};
}
inline f4 SquareRoot(f4 x) {
    for (int i = 0; i < 4; ++i) x[i] = __builtin_sqrtf(x[i]);
    return x;
}
/// `x` where `sign` is positive, else -x.
inline f4 WithSign(f4 x, f4 sign) {
    return (f4)((i4)x ^ ((i4)sign & i4{INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN}));
}
inline f4 Dot(const f4* a, const f4* b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3];
}
inline void NormalizeTurn(f4* q) {
    f4 scale = Broadcast(1) / SquareRoot(Dot(q, q));
    for (int k = 0; k < 4; ++k) q[k] *= scale;
}

/// Between two rows of a clip, whose turns lie on the same side; the turns aren't normalised.
inline void Between(const Four& a, const Four& b, f4 t, Four& out) {
    for (int k = 0; k < 3; ++k) out.position[k] = a.position[k] + (b.position[k] - a.position[k]) * t;
    for (int k = 0; k < 4; ++k) out.rotation[k] = a.rotation[k] + (b.rotation[k] - a.rotation[k]) * t;
    for (int k = 0; k < 3; ++k) out.scale[k] = a.scale[k] + (b.scale[k] - a.scale[k]) * t;
}
/// From `out` to `b`, by a part for each bone; the shorter way round.
inline void Towards(Four& out, const Four& b, f4 t) {
    f4 side = Dot(out.rotation, b.rotation);
    for (int k = 0; k < 3; ++k) out.position[k] += (b.position[k] - out.position[k]) * t;
    for (int k = 0; k < 4; ++k) out.rotation[k] += (WithSign(b.rotation[k], side) - out.rotation[k]) * t;
    for (int k = 0; k < 3; ++k) out.scale[k] += (b.scale[k] - out.scale[k]) * t;
    NormalizeTurn(out.rotation);
}
inline void Turned(const f4* a, const f4* b, f4* out) {  // a * b
    f4 x = a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1];
    f4 y = a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0];
    f4 z = a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3];
    f4 w = a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2];
    out[0] = x, out[1] = y, out[2] = z, out[3] = w;
}
}  // namespace engine
