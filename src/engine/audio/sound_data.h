#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/scene/asset.h"

/// Recorded sounds. Short ones are decoded when they are read; long ones, above all music, stay on the disk and are
/// decoded while they play, see sound_ahead.h.
/// Threads: data never changes and may be read anywhere; a stream belongs to one thread at a time.
namespace engine {

class BundleFile;
struct BundleAsset;

/// An Ogg Vorbis file: where it lies in its bundle, or in memory.
struct SoundFile {
    std::string bytes;
    std::shared_ptr<const BundleFile> bundle;  // held open
    const BundleAsset* asset = nullptr;

    uint64_t Size() const;
    /// Fewer than asked for at the end, and when the disk fails.
    size_t Read(uint64_t at, std::span<uint8_t> out) const;
};

struct SoundData {
    static constexpr float longestDecoded = 12;  // seconds

    int channels = 1, rate = 48000;
    int64_t frames = 0;            // a frame holds one sample for each channel
    std::vector<int16_t> samples;  // empty for long ones
    SoundFile file;                // of long ones

    float Length() const { return float(frames) / float(rate); }
};

/// Throws AssetFault for what is no Ogg Vorbis file of one or two channels.
void ReadSound(std::string ogg, SoundData& sound);

class SoundAsset : public Asset {
public:
    std::shared_ptr<const SoundData> data;  // none for a damaged file
};

/// The samples of a sound one after another; a loop closes without a gap.
class SoundStream {
public:
    /// The loop's frames; `loopTo` 0 stands for the end, and `loopFrom` < 0 for no loop.
    SoundStream(std::shared_ptr<const SoundData> sound, int64_t loopFrom, int64_t loopTo, int64_t start);
    ~SoundStream();
    SoundStream(const SoundStream&) = delete;
    /// Answers how many frames there were: fewer than asked for only at the end.
    size_t Read(int16_t* out, size_t frames);

private:
    struct Decoder;
    size_t ReadOnce(int16_t* out, size_t frames);
    void Seek(int64_t frame);
    std::shared_ptr<const SoundData> sound_;
    std::unique_ptr<Decoder> decoder_;
    int64_t from_, to_, at_ = 0;
};
}  // namespace engine
