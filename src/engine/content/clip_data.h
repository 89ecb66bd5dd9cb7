#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

/// The bytes of a "clip" asset: curves that move the properties of scene objects, and events on the way.
/// Example: float place[4]; curve.Sample(time, place);   // "localPosition": x, y, z
///
/// The bytes, little-endian: format u32, then the fields in the order below; lists and texts begin with a u32 count.
namespace engine {

/// One property of one scene object, as cubic pieces between keys.
/// Properties of the placement are "localPosition" (3), "localRotation" (a quaternion x, y, z, w) and "localScale" (3);
/// "blendShape.NAME" (1) is a blend shape's strength from 0 to 1. Others are "Component.field".
struct ClipCurve {
    std::string path;  // from the object that plays the clip down to the target, "Hips/Spine"; empty for itself
    std::string property;
    uint32_t width = 1;         // numbers a value has, 1 to 4
    std::vector<float> times;   // rising, in seconds
    std::vector<float> values;  // `width` for each key
    /// Change per second on arrival at and departure from each key, `width` for each; an infinite departure holds the
    /// value up to the next key. Both may be empty: straight lines.
    std::vector<float> arrivals, departures;

    /// The value at a time, the first or last key's outside of them. A rotation is normalised.
    void Sample(float time, float* out) const;
};

struct ClipEvent {
    float time = 0;
    std::string function, text;
    float number = 0;
};

struct ClipData {
    float length = 0;  // seconds
    bool loop = false;
    std::vector<ClipCurve> curves;
    std::vector<ClipEvent> events;  // by time
};

/// False when the bytes are damaged.
bool ReadClip(std::span<const uint8_t> bytes, ClipData& clip);
std::string WriteClip(const ClipData& clip);
}  // namespace engine
