#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/audio/sound_data.h"

/// Loops and long sounds for the mixer, which never waits for a disk or a decoder: a thread reads them ahead by more
/// than a second.
///
///     SoundAhead ahead;                                             // its thread lives as long
///     auto music = ahead.Open(sound, 0, 0, 0);                      // main thread; answers at once
///     size_t got = music->Read(samples, 1024, false);               // the thread that mixes
///
namespace engine {

class SoundAhead {
public:
    class Stream {
    public:
        /// All `frames`, or the last ones; none when they aren't there yet. With `wait` that never happens: for stepped
        /// clocks, whose runs must be equal.
        size_t Read(int16_t* out, size_t frames, bool wait);
        /// Nothing comes after what was read.
        bool Over() const;

    private:
        friend class SoundAhead;
        Stream(SoundAhead& ahead, std::shared_ptr<const SoundData> sound, int64_t from, int64_t to, int64_t start);
        bool Fill();

        SoundAhead& ahead_;
        std::shared_ptr<const SoundData> sound_;
        const int64_t from_, to_, start_;
        std::unique_ptr<SoundStream> source_;  // of short sounds read by the mixer itself, from memory
        std::vector<int16_t> ring_;            // empty for short sounds
        std::atomic<int64_t> written_{0}, read_{0};
        std::atomic<uint32_t> fills_{0};
        std::atomic<bool> ended_{false};
    };

    SoundAhead();
    ~SoundAhead();
    SoundAhead(const SoundAhead&) = delete;
    /// As SoundStream takes them.
    std::shared_ptr<Stream> Open(std::shared_ptr<const SoundData> sound, int64_t loopFrom, int64_t loopTo,
                                 int64_t start);

private:
    void Wake();
    void Run();
    std::mutex lock_;
    std::vector<std::weak_ptr<Stream>> streams_;
    std::atomic<uint32_t> calls_{0};
    std::atomic<bool> stop_{false};
    std::thread thread_;  // last: it uses the others
};
}  // namespace engine
