#pragma once
#include <vector>

#include "engine/base/maths.h"

/// Values over time, drawn through keys, and colours over 0 to 1.
/// Threads: any number may evaluate; changing needs it alone.
/// Example:
///     Curve fade = Curve::Line(0, 1, 1, 0);
///     float alpha = fade.Evaluate(seconds / length);
namespace engine {
class Json;

struct CurveKey {
    float time = 0, value = 0;
    float inTangent = 0, outTangent = 0;  // slopes; an infinite one holds the earlier key's value up to the later key
    bool operator==(const CurveKey&) const = default;
};

/// What a curve gives before its first and after its last key.
enum class CurveWrap { Clamp, Loop, PingPong };

class Curve {
public:
    std::vector<CurveKey> keys;  // by rising time
    CurveWrap before = CurveWrap::Clamp, after = CurveWrap::Clamp;

    static Curve Constant(float value) { return {{{0, value}}}; }
    static Curve Line(float time0, float value0, float time1, float value1);

    /// Between two keys a cubic through both with their slopes. Without keys 0.
    float Evaluate(float time) const;
    /// Puts a key where its time belongs, in place of one at the same time.
    void Add(CurveKey key);
    float LastTime() const { return keys.empty() ? 0 : keys.back().time; }
    float LastValue() const { return keys.empty() ? 0 : keys.back().value; }

    /// A number is a constant; a list holds keys [time, value], joined by straight lines, or [time, value, in, out];
    /// {"keys": list, "before": "loop", "after": "pingpong"} has wrap modes too. Anything else has no keys.
    static Curve Read(const Json& json);
    Json Write() const;
    bool operator==(const Curve&) const = default;
};

struct GradientColor {
    float time = 0;
    vec3 color{1};
};
struct GradientAlpha {
    float time = 0, alpha = 1;
};

class Gradient {
public:
    std::vector<GradientColor> colors;  // by rising time, from 0 to 1; none is white
    std::vector<GradientAlpha> alphas;  // likewise; none is opaque
    bool steps = false;  // nothing is blended: a key's value holds from the key before up to its own time

    Color Evaluate(float time) const;  // held outside the keys

    /// {"colors": [[time, r, g, b], …], "alphas": [[time, a], …], "steps": false}; one colour [r, g, b, a]; or
    /// colours evenly spread, "ffc850:1.6 f0682a 8a4a48", where the number behind the colon makes it brighter.
    static Gradient Read(const Json& json);
    Json Write() const;
};
}  // namespace engine
