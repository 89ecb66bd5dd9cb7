#include "engine/content/clip_data.h"

#include <algorithm>
#include <cmath>

#include "engine/base/bytes.h"

namespace engine {
namespace {
constexpr uint32_t clipFormat = 1;

bool SoundCurve(const ClipCurve& curve) {
    auto all = curve.times.size() * curve.width;
    return curve.width >= 1 && curve.width <= 4 && !curve.times.empty() && curve.values.size() == all &&
           curve.arrivals.size() == curve.departures.size() &&
           (curve.arrivals.empty() || curve.arrivals.size() == all) && std::ranges::is_sorted(curve.times);
}
}  // namespace

void ClipCurve::Sample(float time, float* out) const {
    auto next = static_cast<size_t>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
    if (next == 0 || next == times.size()) {
        std::copy_n(values.data() + (next ? next - 1 : 0) * width, width, out);
    } else {
        const float* a = values.data() + (next - 1) * width;
        const float* b = a + width;
        float span = times[next] - times[next - 1], t = (time - times[next - 1]) / span;
        if (departures.empty() && width == 4 && property == "localRotation") {
            // A straight line would turn faster in the middle of a wide angle.
            float dot = a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3],
                  angle = std::acos(std::min(std::abs(dot), 1.0f));
            float from = 1 - t, to = t;
            if (angle > 0.01f)
                from = std::sin(from * angle) / std::sin(angle), to = std::sin(to * angle) / std::sin(angle);
            for (int i = 0; i < 4; ++i) out[i] = a[i] * from + b[i] * (dot < 0 ? -to : to);
            return;
        }
        for (uint32_t i = 0; i < width; ++i) {
            if (departures.empty()) {
                out[i] = a[i] + (b[i] - a[i]) * t;
                continue;
            }
            float leave = departures[(next - 1) * width + i], arrive = arrivals[next * width + i];
            if (std::isinf(leave)) {
                out[i] = a[i];
                continue;
            }
            float t2 = t * t, t3 = t2 * t;
            out[i] = (2 * t3 - 3 * t2 + 1) * a[i] + (t3 - 2 * t2 + t) * span * leave + (3 * t2 - 2 * t3) * b[i] +
                     (t3 - t2) * span * arrive;
        }
    }
    if (property != "localRotation") return;
    float length = 0;
    for (uint32_t i = 0; i < width; ++i) length += out[i] * out[i];
    if (length > 0)
        for (uint32_t i = 0; i < width; ++i) out[i] /= std::sqrt(length);
}

bool ReadClip(std::span<const uint8_t> bytes, ClipData& clip) {
    ByteReader in(bytes);
    if (in.Number<uint32_t>() != clipFormat) return false;
    clip.length = in.Number<float>();
    clip.loop = in.Number<uint32_t>() != 0;
    clip.curves.resize(in.Count(28));
    for (auto& curve : clip.curves) {
        curve.path = in.Text(), curve.property = in.Text();
        curve.width = in.Number<uint32_t>();
        in.Array(curve.times), in.Array(curve.values), in.Array(curve.arrivals), in.Array(curve.departures);
        if (in.Failed() || !SoundCurve(curve)) return false;
    }
    clip.events.resize(in.Count(16));
    for (auto& event : clip.events) {
        event.time = in.Number<float>();
        event.function = in.Text(), event.text = in.Text();
        event.number = in.Number<float>();
        if (!std::isfinite(event.time)) return false;
    }
    return !in.Failed() && in.Left() == 0 && std::isfinite(clip.length) && clip.length >= 0;
}

std::string WriteClip(const ClipData& clip) {
    ByteWriter out;
    out.Number(clipFormat), out.Number(clip.length), out.Number(uint32_t(clip.loop));
    out.Number(static_cast<uint32_t>(clip.curves.size()));
    for (auto& curve : clip.curves) {
        out.Text(curve.path), out.Text(curve.property), out.Number(curve.width);
        out.Array(curve.times), out.Array(curve.values), out.Array(curve.arrivals), out.Array(curve.departures);
    }
    out.Number(static_cast<uint32_t>(clip.events.size()));
    for (auto& event : clip.events)
        out.Number(event.time), out.Text(event.function), out.Text(event.text), out.Number(event.number);
    return std::move(out.out);
}
}  // namespace engine
