/*
 * Collects timed samples per thread, without a lock once a thread is known, and turns them into a
 * trace-event text. `Add` fills the calling thread's own `ThreadSamples`, which `MakeOwn` enters
 * in the shared list `threads` at that thread's first sample; `End` walks the list under
 * `threadsLock` and reads what each `count` has published. `Begin` empties nothing: it raises
 * `recordings`, and a thread whose own number is behind empties itself at its next sample. Times
 * stay raw ticks until `End` puts them through `SecondsOf`.
 */
#include "engine/base/frame_samples.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstring>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/log.h"

namespace engine {

double SecondsOf(int64_t ticks) {
    // Measured once, at the first call, which therefore spins for about a millisecond; later calls
    // just multiply. The divisor is at least 1, so a counter that didn't move can't cause a
    // division by zero.
    static const double tick = [] {  // how long one is, measured for a millisecond
        using namespace std::chrono;
        auto start = steady_clock::now();
        int64_t first = Ticks();
        while (steady_clock::now() - start < milliseconds(1)) {
        }
        int64_t last = Ticks();
        return duration<double>(steady_clock::now() - start).count() / double(std::max<int64_t>(last - first, 1));
    }();
    return double(ticks) * tick;
}

namespace {
struct Sample {
    int64_t start, end;
    uint8_t name, detail;  // bytes that each has of the text
    char text[110];
};
static_assert(sizeof(Sample) == 128);

/// Written by its own thread alone, which tells by `count` what can be read. The number of the recording tells whose
/// samples they are: a thread that comes late to a new one begins anew by itself.
struct ThreadSamples {
    // A chunk holds 2048 samples of 128 bytes, 256 KiB, and is made when first needed; 256 chunks
    // give the limit of 524,288 samples.
    static constexpr size_t together = 2048, most = 256;
    std::unique_ptr<Sample[]> chunks[most];
    std::atomic<size_t> count = 0, lost = 0;
    std::atomic<uint32_t> recording = 0;
    std::string thread;
};
std::atomic<uint32_t> recordings = 0;
int64_t recordingStart = 0;
std::mutex threadsLock;
std::vector<std::shared_ptr<ThreadSamples>> threads;
int threadNumber = 0;
// Shared with `threads`, so the samples of a thread that ends early are still there for `End`.
thread_local std::shared_ptr<ThreadSamples> ownSamples;
constinit thread_local ThreadSamples* own = nullptr;  // the same, without a test whether it was made

ThreadSamples& MakeOwn() {
    ownSamples = std::make_shared<ThreadSamples>();
    std::lock_guard guard(threadsLock);
    ownSamples->thread = OnMainThread() ? "main" : Print("thread {}", ++threadNumber);
    threads.push_back(ownSamples);
    return *(own = ownSamples.get());
}
/// No half characters at the cut.
bool Inside(std::string_view text, size_t at) {
    // Bytes of the form 10xxxxxx continue a UTF-8 character. A cut at the very end splits nothing
    // and gives false.
    return at < text.size() && (text[at] & 0xC0) == 0x80;
}
}  // namespace

void FrameSamples::Begin() {
    recordingStart = Ticks();
    // From here on whatever was kept under the old number is stale for `Add` and `End` alike; the
    // chunks stay for reuse.
    ++recordings;
    recording_ = true;
}

void FrameSamples::Add(std::string_view name, std::string_view detail, int64_t start, int64_t end) {
    ThreadSamples& mine = own ? *own : MakeOwn();
    uint32_t now = recordings.load(std::memory_order_relaxed);
    if (mine.recording.load(std::memory_order_relaxed) != now) {
        mine.count = mine.lost = 0;
        mine.recording = now;
    }
    size_t count = mine.count.load(std::memory_order_relaxed);
    if (count == ThreadSamples::together * ThreadSamples::most) {
        mine.lost.fetch_add(1, std::memory_order_relaxed);
        return;
    }
    // Sample 5000 goes to chunk 5000 / 2048 = 2, place 5000 - 4096 = 904.
    auto& chunk = mine.chunks[count / ThreadSamples::together];
    if (!chunk) chunk.reset(new Sample[ThreadSamples::together]);
    Sample& sample = chunk[count % ThreadSamples::together];
    sample.start = start, sample.end = end;
    if (name.size() + detail.size() > sizeof sample.text) [[unlikely]] {  // a path's end tells more than its beginning
        // A name of 60 bytes and a detail of 100 keep the name's first 50 and the detail's last
        // 110 - 50 = 60. Moving off a split character only shortens either part, so the sum still
        // fits.
        size_t kept = std::min<size_t>(name.size(), 50);
        while (Inside(name, kept)) --kept;
        name = name.substr(0, kept);
        size_t from = detail.size() - std::min(detail.size(), sizeof sample.text - kept);
        while (Inside(detail, from)) ++from;
        detail = detail.substr(from);
    }
    sample.name = uint8_t(name.size()), sample.detail = uint8_t(detail.size());
    std::memcpy(sample.text, name.data(), name.size());
    if (!detail.empty()) std::memcpy(sample.text + name.size(), detail.data(), detail.size());
    // Pairs with the acquire in `End`: who sees the new count also sees the finished sample and
    // its chunk.
    mine.count.store(count + 1, std::memory_order_release);
}

bool FrameSamples::End(const std::string& file) {
    recording_ = false;
    std::string text = "{\"displayTimeUnit\": \"ms\", \"traceEvents\": [\n";
    // Rounded to whole nanoseconds first: 1234.6 ns is written as 1.235.
    auto microseconds = [](int64_t ticks) { return std::round(SecondsOf(ticks) * 1e9) / 1e3; };
    size_t lost = 0;
    std::lock_guard guard(threadsLock);
    for (size_t id = 0; id < threads.size(); ++id) {
        ThreadSamples& thread = *threads[id];
        if (thread.recording != recordings) continue;
        text +=
            Print("{\"ph\": \"M\", \"name\": \"thread_name\", \"pid\": 1, \"tid\": {}, \"args\": {\"name\": {}}},\n",
                  id + 1, Json(thread.thread).Compact());
        // Read once, since a scope that was open when recording stopped may still add to its
        // thread; what comes after this count is left out.
        size_t count = thread.count.load(std::memory_order_acquire);
        for (size_t i = 0; i < count; ++i) {
            const Sample& sample = thread.chunks[i / ThreadSamples::together][i % ThreadSamples::together];
            text += Print("{\"ph\": \"X\", \"name\": {}, \"pid\": 1, \"tid\": {}, \"ts\": {}, \"dur\": {}",
                          Json(std::string_view(sample.text, sample.name)).Compact(), id + 1,
                          microseconds(sample.start - recordingStart), microseconds(sample.end - sample.start));
            if (sample.detail) {
                std::string_view detail(sample.text + sample.name, sample.detail);
                text += Print(", \"args\": {\"detail\": {}}", Json(detail).Compact());
            }
            text += "},\n";
        }
        lost += thread.lost;
    }
    if (text.ends_with(",\n")) text.erase(text.size() - 2);
    text += Print("\n], \"lost\": {}}\n", lost);
    // Must follow the loop, because erasing shifts the positions that serve as thread ids.
    std::erase_if(threads, [](auto& thread) { return thread.use_count() == 1; });  // threads that are gone
    if (WriteFile(file, text)) return true;
    Error("the samples can't be written to {}: {}", file, std::strerror(errno));
    return false;
}
}  // namespace engine
