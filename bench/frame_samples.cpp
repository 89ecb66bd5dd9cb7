// What a sample of a frame costs beside two readings of the clock, and while nobody records.
#include "engine/base/frame_samples.h"

#include <cstdio>

#include "measure.h"

// Times the same 10,000 scopes twice, first with no recording and then after Begin, the second
// time in turn with a loop that reads the clock twice. The idle case must be measured first, as
// nothing here stops the recording.
int main() {
    using engine::FrameSamples;
    constexpr int count = 10000;
    // Volatile, so that the readings' result is stored each time.
    volatile int64_t sink = 0;
    auto sampled = [] {
        for (int i = 0; i < count; ++i) FrameSamples::Scope sample("LoadAsset", "pictures/ui/panel.png");
    };
    auto read = [&] {
        for (int i = 0; i < count; ++i) {
            auto start = std::chrono::steady_clock::now();
            sink = (std::chrono::steady_clock::now() - start).count();
        }
    };
    double off = bench::Best(50, sampled);
    FrameSamples::Begin();
    auto [ours, clock] = bench::Best(40, sampled, read);
    std::printf("a sample: %.1f ns, two readings of the clock: %.1f ns, while nobody records: %.1f ns\n",
                ours * 1e9 / count, clock * 1e9 / count, off * 1e9 / count);
    bench::Verdict("a sample against two readings of the clock", ours / clock, 1.5);
}
