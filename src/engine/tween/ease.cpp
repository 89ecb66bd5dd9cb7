/*
 * Turns progress between 0 and 1 into eased progress. The number of the curve is split into a
 * family and one of three forms, and both other forms are mirrored from the family's inward curve,
 * so a correction to a curve in `EaseIn` changes all three.
 */
#include "engine/tween/ease.h"

#include <cmath>
#include <numbers>

namespace engine {
namespace {
constexpr float kPi = std::numbers::pi_v<float>;

float BounceOut(float t) {
    constexpr float n = 7.5625f, d = 2.75f;
    if (t < 1 / d) return n * t * t;
    if (t < 2 / d) return t -= 1.5f / d, n * t * t + 0.75f;
    if (t < 2.5f / d) return t -= 2.25f / d, n * t * t + 0.9375f;
    return t -= 2.625f / d, n * t * t + 0.984375f;
}

/// Each family's curve into the movement; the two other forms are mirrored from it.
float EaseIn(int family, float t) {
    switch (family) {
        case 0:
            return 1 - std::cos(t * kPi / 2);
        case 1:
            return t * t;
        case 2:
            return t * t * t;
        case 3:
            return t * t * t * t;
        case 4:
            return t * t * t * t * t;
        case 5:
            return std::exp2(10 * t - 10);
        case 6:
            return 1 - std::sqrt(1 - t * t);
        case 7:
            return -std::exp2(10 * t - 10) * std::sin((t * 10 - 10.75f) * 2 * kPi / 3);
        case 8:
            return t * t * (2.70158f * t - 1.70158f);
        default:
            return 1 - BounceOut(1 - t);
    }
}
}  // namespace

float Evaluate(Ease ease, float t) {
    // Written as a negation so that NaN gives 0 too. With the next line it makes both ends exact,
    // which the exponential curve alone would miss.
    if (!(t > 0)) return 0;
    if (t >= 1) return 1;
    int number = int(ease);
    if (number <= 0 || number > int(Ease::InOutBounce)) number = int(Ease::OutQuad);
    if (number == int(Ease::Linear)) return t;
    // After `Default` and `Linear` the numbers go in threes: in, out, in-out. `OutBack` is 27: 25
    // / 3 is family 8, 25 % 3 is form 1. Reordering the enumeration breaks this.
    int family = (number - 2) / 3;
    switch ((number - 2) % 3) {
        case 0:
            return EaseIn(family, t);
        case 1:
            return 1 - EaseIn(family, 1 - t);
        default:
            return t < 0.5f ? EaseIn(family, 2 * t) / 2 : 1 - EaseIn(family, 2 - 2 * t) / 2;
    }
}
}  // namespace engine
