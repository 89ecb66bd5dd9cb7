#pragma once
#include <atomic>
#include <cstdint>

/// The machine's loudspeakers: their thread asks the mixer for samples, so that long frames leave no gap. When the card
/// goes, or there is none, the frames mix on and it is looked for again.
/// Threads: main thread.
namespace engine {

class Mixer;

class SoundCard {
public:
    explicit SoundCard(Mixer& mixer) : mixer_(mixer) {}
    ~SoundCard();
    /// From now on; without this call nothing is opened.
    void Use() { wanted_ = true; }
    bool Wanted() const { return wanted_; }
    /// To be asked each frame: false when the frame has to mix itself.
    bool Mixes(float seconds);

private:
    void Close();
    static void Fill(void* card, uint8_t* out, int bytes);
    Mixer& mixer_;
    std::atomic<int> calls_{0};
    int seen_ = 0;
    uint32_t device_ = 0;
    bool wanted_ = false, missed_ = false;
    float silent_ = 0, next_ = 0;  // seconds since the last call, until the next try
};
}  // namespace engine
