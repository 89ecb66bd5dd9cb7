#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/audio/sound_ahead.h"
#include "engine/base/maths.h"

/// Mixes what is audible at the moment, with OpenAL Soft's loopback device: as many samples as are asked for, by the
/// frame when the clock is stepped, by a sound card's own thread otherwise. Then tests hear what players hear.
/// Threads: `Set` on the main thread, `Mix` on any one; each waits for the other for moments only.
namespace engine {

/// One sound as the listener hears it now. The mixer glides from the last state to this one.
struct Voice {
    uint64_t id = 0;  // the same as long as one sound plays
    std::shared_ptr<const SoundData> sound;
    std::shared_ptr<SoundAhead::Stream> stream;  // for loops and long sounds; none: the samples themselves
    double at = 0;                               // seconds, where it begins when it wasn't heard before
    float gain = 1, pitch = 1;
    bool placed = false;
    vec3 place{0};  // from the listener: right, up, forward
};

class Mixer {
public:
    static constexpr int rate = 48000;
    static constexpr size_t voices = 64;

    Mixer();
    ~Mixer();
    Mixer(const Mixer&) = delete;
    /// False without OpenAL Soft's loopback device: then all is silence.
    bool Works() const { return device_ != nullptr; }

    /// All that is to be heard from now on, `voices` at most. What is missing fades out within one mix.
    void Set(const std::vector<Voice>& now);
    /// Left and right by turns. With `wait` a stream that isn't read yet is waited for, else it begins later.
    void Mix(float* out, size_t frames, bool wait);

    /// Is handed each mix; for recordings of play files and tests.
    void Listen(std::function<void(const float* samples, size_t frames)> onMixed);

private:
    struct Channel;
    struct Context;
    void MixPiece(float* out, size_t frames, bool wait);
    Channel* Free();
    void Begin(Channel& channel, const Voice& voice);
    void Apply(Channel& channel, const Voice& voice);
    void Feed(Channel& channel, bool wait);
    void End(Channel& channel);
    uint32_t BufferOf(const std::shared_ptr<const SoundData>& sound);

    std::mutex lock_;
    void* device_ = nullptr;
    void* context_ = nullptr;
    std::vector<Voice> now_;
    std::unique_ptr<std::array<Channel, voices * 2>> channels_;  // twice: those that fade out still need theirs
    std::vector<std::pair<std::shared_ptr<const SoundData>, uint32_t>> buffers_;
    std::vector<std::shared_ptr<void>> done_;  // freed by the main thread
    std::vector<int16_t> piece_;
    std::function<void(const float*, size_t)> onMixed_;
};
}  // namespace engine
