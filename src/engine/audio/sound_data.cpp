#include "engine/audio/sound_data.h"

#include <fcntl.h>
#include <unistd.h>
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "engine/base/text.h"
#include "engine/content/asset_reader.h"
#include "engine/content/converters.h"
#include "engine/script/describe.h"

namespace engine {
namespace {
struct Source {
    const SoundFile* file;
    uint64_t at = 0;
};
size_t ReadBytes(void* out, size_t size, size_t count, void* data) {
    auto& source = *static_cast<Source*>(data);
    size_t got = source.file->Read(source.at, {static_cast<uint8_t*>(out), size * count});
    source.at += got;
    return size ? got / size : 0;
}
int SeekBytes(void* data, ogg_int64_t offset, int from) {
    auto& source = *static_cast<Source*>(data);
    auto size = int64_t(source.file->Length());
    int64_t base = from == SEEK_SET ? 0 : from == SEEK_CUR ? int64_t(source.at) : size;
    if (base + offset < 0 || base + offset > size) return -1;
    source.at = uint64_t(base + offset);
    return 0;
}
long TellBytes(void* data) {
    return long(static_cast<Source*>(data)->at);
}
}  // namespace

size_t SoundFile::Read(uint64_t at, std::span<uint8_t> out) const {
    if (at >= Length()) return 0;
    out = out.first(std::min<uint64_t>(out.size(), Length() - at));
    if (!disk_) {
        std::memcpy(out.data(), bytes_.data() + at, out.size());
        return out.size();
    }
    size_t got = 0;
    while (got < out.size()) {
        ssize_t more = pread(*disk_, out.data() + got, out.size() - got, off_t(offset_ + at + got));
        if (more < 0 && errno == EINTR) continue;
        if (more <= 0) break;
        got += size_t(more);
    }
    return got;
}
void SoundFile::StayOnDisk(const std::string& path, uint64_t offset) {
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return;
    SoundFile there;
    there.disk_ = std::shared_ptr<const int>(new int(file), [](const int* open) { close(*open), delete open; });
    there.offset_ = offset, there.size_ = size_;
    // An update may have put another file there since the bundle was opened.
    std::vector<uint8_t> same(bytes_.size());
    if (there.Read(0, same) == same.size() && std::memcmp(same.data(), bytes_.data(), same.size()) == 0)
        *this = std::move(there);
}

struct SoundStream::Decoder {
    explicit Decoder(const SoundFile& sound) : source{&sound} {
        open = good = ov_open_callbacks(&source, &file, nullptr, 0, {ReadBytes, SeekBytes, nullptr, TellBytes}) == 0;
    }
    ~Decoder() {
        if (open) ov_clear(&file);
    }
    Source source;
    OggVorbis_File file{};
    bool open, good;  // once a call has failed, the library can't go on with the file
};

void ReadSound(std::string ogg, SoundData& sound) {
    sound.ogg = SoundFile(std::move(ogg));
    Source source{&sound.ogg};
    OggVorbis_File file;
    if (ov_open_callbacks(&source, &file, nullptr, 0, {ReadBytes, SeekBytes, nullptr, TellBytes}) != 0)
        throw AssetFault("is no Ogg Vorbis file");
    const vorbis_info* info = ov_info(&file, -1);
    sound.channels = info->channels, sound.rate = int(info->rate);
    sound.frames = ov_pcm_total(&file, -1);
    ov_clear(&file);
    if (sound.frames <= 0 || sound.rate < 1000 || sound.rate > 192000 || sound.channels < 1 || sound.channels > 2)
        throw AssetFault("holds no sound of one or two channels");
    if (sound.Length() > SoundData::longestDecoded) return;
    std::vector<int16_t> samples(size_t(sound.frames) * size_t(sound.channels));
    // The stream decodes as long as there are no samples; it only borrows the data.
    SoundStream stream(std::shared_ptr<const SoundData>(std::shared_ptr<void>(), &sound), -1, 0, 0);
    sound.frames = int64_t(stream.Read(samples.data(), size_t(sound.frames)));
    samples.resize(size_t(sound.frames) * size_t(sound.channels));
    sound.samples = std::move(samples);
    sound.ogg = {};
}

SoundStream::SoundStream(std::shared_ptr<const SoundData> sound, int64_t loopFrom, int64_t loopTo, int64_t start)
    : sound_(std::move(sound)), from_(loopFrom), to_(loopTo > 0 ? std::min(loopTo, sound_->frames) : sound_->frames) {
    if (from_ >= to_) from_ = -1;
    if (sound_->samples.empty()) decoder_ = std::make_unique<Decoder>(sound_->ogg);
    if (start > 0) Seek(from_ >= 0 && start >= to_ ? from_ + (start - from_) % (to_ - from_) : start);
}
SoundStream::~SoundStream() = default;

void SoundStream::Seek(int64_t frame) {
    at_ = std::min(frame, sound_->frames);
    if (decoder_ && decoder_->good) decoder_->good = ov_pcm_seek(&decoder_->file, at_) == 0;
}

size_t SoundStream::ReadOnce(int16_t* out, size_t frames) {
    const auto channels = size_t(sound_->channels);
    if (!decoder_) {
        std::copy_n(sound_->samples.begin() + ptrdiff_t(size_t(at_) * channels), frames * channels, out);
        return frames;
    }
    if (!decoder_->good) return 0;
    int section = 0;
    long bytes;
    do {  // a hole in damaged data is stepped over
        bytes = ov_read(&decoder_->file, reinterpret_cast<char*>(out), int(frames * channels * 2), 0, 2, 1, &section);
    } while (bytes == OV_HOLE);
    if (bytes < 0) decoder_->good = false;
    return bytes > 0 ? size_t(bytes) / 2 / channels : 0;
}

size_t SoundStream::Read(int16_t* out, size_t frames) {
    size_t done = 0;
    const int64_t end = from_ >= 0 ? to_ : sound_->frames;
    bool wrapped = false;  // twice without a sample between: there is nothing to loop
    while (done < frames) {
        auto wanted = size_t(std::clamp<int64_t>(end - at_, 0, int64_t(frames - done)));
        size_t got = wanted ? ReadOnce(out + done * size_t(sound_->channels), wanted) : 0;
        done += got, at_ += int64_t(got);
        if (got > 0) {
            wrapped = false;
        } else {
            if (from_ < 0 || wrapped) break;
            Seek(from_);
            wrapped = true;
        }
    }
    return done;
}

/// A damaged sound ends early, and its library may search for ever in what is missing: it doesn't get into a game.
static void ConvertSound(ConvertJob& job) {
    try {
        auto sound = std::make_shared<SoundData>();
        ReadSound(job.bytes, *sound);
        if (sound->samples.empty()) {
            std::vector<int16_t> second(size_t(sound->rate * sound->channels));
            SoundStream stream(sound, -1, 0, 0);
            int64_t whole = 0;
            while (size_t got = stream.Read(second.data(), size_t(sound->rate))) whole += int64_t(got);
            if (whole < sound->frames - sound->rate / 2)
                throw AssetFault(Print("is damaged: only {} of its {} seconds can be heard", whole / sound->rate,
                                       sound->frames / sound->rate));
        }
    } catch (const AssetFault& fault) {
        return job.Error(0, fault.what());
    }
    job.Add({job.Name(), "audio", std::move(job.bytes), {}});
}
static const bool converted = AddConverter({".ogg", "audio", ConvertSound});

ASSET_PREPARER("audio", SoundData) {
    ReadSound(std::string(read.bytes.Text()), data);
    if (data.samples.empty() && !read.file.empty()) data.ogg.StayOnDisk(read.file, read.offset);
}
ASSET_READER("audio", SoundAsset) {
    auto* sound = new SoundAsset;
    sound->data = std::static_pointer_cast<SoundData>(read.prepared);
    return sound;
}
DESCRIBE(SoundAsset) {
    type.Base<Asset>();
    type.Name("engine.Sound");
    type.Summary("A recorded sound.");
}
}  // namespace engine
