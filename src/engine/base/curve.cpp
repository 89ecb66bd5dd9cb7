/*
 * Evaluates keyed curves and colour gradients, and turns both to and from JSON. Evaluation finds
 * the neighbouring keys by search, so it relies on keys sorted by time: `Add` and the JSON readers
 * keep that order, while code that fills the public vectors itself must see to it. A curve first
 * folds the time into its key range by its wrap mode, then blends by slopes; a gradient holds its
 * end keys and blends colour and alpha apart from each other.
 */
#include "engine/base/curve.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/base/json.h"
#include "engine/base/text.h"

namespace engine {
namespace {
// Keys at the same time give 0 in place of a division by zero.
float Slope(const CurveKey& a, const CurveKey& b) {
    return b.time > a.time ? (b.value - a.value) / (b.time - a.time) : 0;
}

// The order must match `CurveWrap`: `ReadWrap` turns an index into the mode, and `Curve::Write`
// turns the mode back into an index.
constexpr const char* wrapNames[] = {"clamp", "loop", "pingpong"};

CurveWrap ReadWrap(const Json& json) {
    for (int i = 0; i < 3; ++i)
        if (json.Text() == wrapNames[i]) return CurveWrap(i);
    return CurveWrap::Clamp;
}

// Infinite slopes have no number in JSON.
Json WriteTangent(float tangent) {
    // Infinity of either sign and NaN all become "step", which `ReadTangent` reads as positive
    // infinity. `Curve::Evaluate` treats them alike, so the shape survives the round trip.
    return std::isfinite(tangent) ? Json(tangent) : Json("step");
}
float ReadTangent(const Json& json) {
    return json.IsText() ? std::numeric_limits<float>::infinity() : json.Float();
}

// The value at `time` of keys of any kind, blended by `blend(a, b, share)`.
template <class Keys, class Blend>
auto AtTime(const Keys& keys, float time, bool steps, Blend blend) {
    // Needs at least one key, which the callers check. Finds the first key that isn't earlier than
    // `time`; a NaN is later than nothing and so gets the first key.
    auto later = std::find_if(keys.begin(), keys.end(), [&](auto& key) { return !(key.time < time); });
    if (later == keys.end()) return blend(keys.back(), keys.back(), 0.0f);
    // With steps the later key wins: between keys at 0 and 1, time 0.25 already gives the key at
    // 1.
    if (later == keys.begin() || steps) return blend(*later, *later, 0.0f);
    auto& earlier = later[-1];
    // The earlier key lies before `time` and the later one doesn't, so the divisor is above zero.
    // Keys at 1 and 3 with time 1.5 give a share of 0.25.
    return blend(earlier, *later, (time - earlier.time) / (later->time - earlier.time));
}
}  // namespace

Curve Curve::Line(float time0, float value0, float time1, float value1) {
    Curve curve{{{time0, value0}, {time1, value1}}};
    float slope = Slope(curve.keys[0], curve.keys[1]);
    // With both slopes equal to the line's own, the cubic becomes that line: `Line(0, 1, 1, 0)`
    // has slope -1 and gives 0.75 at time 0.25.
    for (auto& key : curve.keys) key.inTangent = key.outTangent = slope;
    return curve;
}

float Curve::Evaluate(float time) const {
    if (keys.empty()) return 0;
    float first = keys.front().time, last = keys.back().time, length = last - first;
    if (std::isnan(time)) time = first;
    if (time < first || time > last) {
        CurveWrap wrap = time < first ? before : after;
        // Folding needs a range longer than zero and a finite time, since `fmod` gives NaN for an
        // infinite one or a period of 0. Such cases hold the end value whatever the mode.
        if (wrap == CurveWrap::Clamp || !(length > 0) || std::isinf(time))
            return time < first ? keys.front().value : keys.back().value;
        // Ping-pong repeats only after going there and back. With keys from 0 to 2, time 3 has
        // period 4 and place 3, which is mirrored to 1; looping has period 2 and also lands on 1.
        float period = wrap == CurveWrap::Loop ? length : length * 2;
        float place = std::fmod(time - first, period);
        // `fmod` keeps the sign of the time, so places before the first key come out negative:
        // -0.5 in a loop of length 2 becomes 1.5.
        if (place < 0) place += period;
        if (place > length && wrap == CurveWrap::PingPong) place = period - place;
        time = first + std::min(place, length);
    }
    // The key found is strictly later than `time` and the one before it isn't, so `span` below
    // can't be 0 even when keys share a time. Of keys at the same time the last one counts.
    auto later = std::upper_bound(keys.begin(), keys.end(), time, [](float t, auto& key) { return t < key.time; });
    if (later == keys.end()) return keys.back().value;
    if (later == keys.begin()) return keys.front().value;
    const CurveKey &a = later[-1], &b = *later;
    // The earlier value is held right up to the later key; at that key's own time the search has
    // moved on and its value is given.
    if (!std::isfinite(a.outTangent) || !std::isfinite(b.inTangent)) return a.value;
    float span = b.time - a.time, t = (time - a.time) / span, t2 = t * t, t3 = t2 * t;
    // Cubic Hermite form. Slopes are per unit of time while `t` runs from 0 to 1, hence the factor
    // `span`.
    return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * span * a.outTangent + (3 * t2 - 2 * t3) * b.value +
           (t3 - t2) * span * b.inTangent;
}

void Curve::Add(CurveKey key) {
    auto place = std::lower_bound(keys.begin(), keys.end(), key, [](auto& a, auto& b) { return a.time < b.time; });
    if (place != keys.end() && place->time == key.time)
        *place = key;
    else
        keys.insert(place, key);
}

Curve Curve::Read(const Json& json) {
    if (json.IsNumber()) return Constant(json.Float());
    Curve curve;
    curve.before = ReadWrap(json["before"]);
    curve.after = ReadWrap(json["after"]);
    const Json& list = json.IsArray() ? json : json["keys"];
    // The flag marks keys with fewer than four entries, whose slopes can be worked out only once
    // sorting has settled their neighbours.
    std::vector<std::pair<CurveKey, bool>> read;
    for (const Json& key : list)
        if (key.size() >= 2)
            read.push_back(
                {{key[0].Float(), key[1].Float(), ReadTangent(key[2]), ReadTangent(key[3])}, key.size() < 4});
    std::stable_sort(read.begin(), read.end(), [](auto& a, auto& b) { return a.first.time < b.first.time; });
    for (size_t i = 0; i < read.size(); ++i) {
        auto& [key, straight] = read[i];
        if (straight) {
            // Each side gets the slope to its own neighbour: [[0, 0], [2, 4], [3, 4]] gives the
            // middle key 2 coming in and 0 going out. The outer sides of the end keys stay 0 and
            // are never used in blending.
            key.inTangent = i > 0 ? Slope(read[i - 1].first, key) : 0;
            key.outTangent = i + 1 < read.size() ? Slope(key, read[i + 1].first) : 0;
        }
        curve.keys.push_back(key);
    }
    return curve;
}

Json Curve::Write() const {
    Json list = Json::Array();
    for (auto& key : keys)
        list.Add(Json::Array{key.time, key.value, WriteTangent(key.inTangent), WriteTangent(key.outTangent)});
    // The short form is enough when both ends clamp, as `Read` takes a bare list too.
    if (before == CurveWrap::Clamp && after == CurveWrap::Clamp) return list;
    Json json;
    json.Set("keys", std::move(list));
    json.Set("before", wrapNames[int(before)]);
    json.Set("after", wrapNames[int(after)]);
    return json;
}

Color Gradient::Evaluate(float time) const {
    vec3 color{1};
    float alpha = 1;
    if (!colors.empty())
        color =
            AtTime(colors, time, steps, [](auto& a, auto& b, float t) { return a.color + (b.color - a.color) * t; });
    if (!alphas.empty())
        alpha =
            AtTime(alphas, time, steps, [](auto& a, auto& b, float t) { return a.alpha + (b.alpha - a.alpha) * t; });
    return {color.r, color.g, color.b, alpha};
}

/// "ffc850:1.6 f0682a": evenly spread over the time, each with its brightness, which scales the light.
static Gradient ReadColors(std::string_view text) {
    Gradient gradient;
    for (std::string_view word : Split(text, ' ')) {
        if (word.starts_with('#')) word.remove_prefix(1);
        if (word.size() < 6) continue;
        vec3 color;
        // What isn't a hex digit counts as 0, so a mistyped colour still gives a key; words
        // shorter than six characters give none.
        for (int i = 0; i < 3; ++i) {
            int high = HexDigit(word[size_t(i) * 2]), low = HexDigit(word[size_t(i) * 2 + 1]);
            color[i] = float(std::max(high, 0) * 16 + std::max(low, 0)) / 255;
        }
        double bright = 1;
        // Light grows with the power 2.4 of the encoded value plus 0.055, so scaling light by
        // `bright` scales that sum by its 2.4th root. Full white at 2 becomes about 1.35; results
        // above 1 aren't cut off.
        if (word.size() > 7 && word[6] == ':' && Parse(word.substr(7), bright) && bright != 1)
            color = (color + 0.055f) * float(std::pow(std::max(bright, 0.0), 1 / 2.4)) - 0.055f;  // as sRGB encodes it
        gradient.colors.push_back({0, color});
    }
    // Three colours get the times 0, 0.5 and 1. The lower bound of 1 keeps a single colour from
    // dividing by zero.
    for (size_t i = 0; i < gradient.colors.size(); ++i)
        gradient.colors[i].time = float(i) / float(std::max(gradient.colors.size() - 1, size_t(1)));
    return gradient;
}

Gradient Gradient::Read(const Json& json) {
    if (json.IsText()) return ReadColors(json.Text());
    Gradient gradient;
    if (json.IsArray()) {
        // One key for colour and one for alpha make it constant over time. Missing parts count as
        // 1.
        gradient.colors = {{0, {json[0].Float(1), json[1].Float(1), json[2].Float(1)}}};
        gradient.alphas = {{0, json[3].Float(1)}};
        return gradient;
    }
    for (const Json& key : json["colors"])
        gradient.colors.push_back({key[0].Float(), {key[1].Float(), key[2].Float(), key[3].Float()}});
    for (const Json& key : json["alphas"]) gradient.alphas.push_back({key[0].Float(), key[1].Float(1)});
    gradient.steps = json["steps"].Bool();
    auto earlier = [](auto& a, auto& b) { return a.time < b.time; };
    std::stable_sort(gradient.colors.begin(), gradient.colors.end(), earlier);
    std::stable_sort(gradient.alphas.begin(), gradient.alphas.end(), earlier);
    return gradient;
}

Json Gradient::Write() const {
    Json json;
    json.Set("colors", Json::Array());
    json.Set("alphas", Json::Array());
    for (auto& key : colors) json.Find("colors")->Add(Json::Array{key.time, key.color.r, key.color.g, key.color.b});
    for (auto& key : alphas) json.Find("alphas")->Add(Json::Array{key.time, key.alpha});
    if (steps) json.Set("steps", true);
    return json;
}
}  // namespace engine
