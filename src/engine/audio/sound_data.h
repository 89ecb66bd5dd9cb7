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

/// An Ogg Vorbis file: in memory, or where it lies unpacked in a file on the disk.
class SoundFile {
public:
    SoundFile() = default;
    explicit SoundFile(std::string bytes) : bytes_(std::move(bytes)), size_(bytes_.size()) {}
    uint64_t Length() const { return size_; }
    size_t size() const { return bytes_.size(); }  // in memory
    /// Fewer than asked for at the end, and when the disk fails.
    size_t Read(uint64_t at, std::span<uint8_t> out) const;
    /// Lets go of the memory when the same bytes lie there; the file is held open from then on.
    void StayOnDisk(const std::string& path, uint64_t offset);

private:
    std::string bytes_;
    std::shared_ptr<const int> disk_;
    uint64_t offset_ = 0, size_ = 0;
};

struct SoundData {
    static constexpr float longestDecoded = 12;  // seconds

    int channels = 1, rate = 48000;
    int64_t frames = 0;            // a frame holds one sample for each channel
    std::vector<int16_t> samples;  // empty for long ones
    SoundFile ogg;                 // of long ones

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
