#include "engine/audio/sound_ahead.h"

#include <algorithm>

namespace engine {
namespace {
constexpr int64_t ringFrames = 1 << 16, fillFrames = 1 << 12;
}

SoundAhead::Stream::Stream(SoundAhead& ahead, std::shared_ptr<const SoundData> sound, int64_t from, int64_t to,
                           int64_t start)
    : ahead_(ahead), sound_(std::move(sound)), from_(from), to_(to), start_(start) {
    if (sound_->samples.empty())
        ring_.resize(size_t(ringFrames * sound_->channels));
    else
        source_ = std::make_unique<SoundStream>(sound_, from_, to_, start_);
}

/// One piece more; false when there is no room, or nothing left.
bool SoundAhead::Stream::Fill() {
    const int64_t written = written_;
    if (ended_ || written + fillFrames - read_ > ringFrames) return false;
    if (!source_) source_ = std::make_unique<SoundStream>(sound_, from_, to_, start_);
    auto got = int64_t(source_->Read(&ring_[size_t(written % ringFrames * sound_->channels)], size_t(fillFrames)));
    written_ = written + got;
    ended_ = got < fillFrames;
    ++fills_;
    fills_.notify_all();
    return true;
}

size_t SoundAhead::Stream::Read(int16_t* out, size_t frames, bool wait) {
    if (ring_.empty()) {
        size_t got = source_->Read(out, frames);
        ended_ = got < frames;
        return got;
    }
    const int64_t at = read_;
    int64_t there;
    for (;;) {
        const uint32_t fills = fills_;
        const bool ended = ended_;
        there = written_ - at;
        if (ended || there >= int64_t(frames)) break;
        ahead_.Wake();
        if (!wait) return 0;
        fills_.wait(fills);
    }
    const auto got = std::min(there, int64_t(frames));
    const int64_t channels = sound_->channels, first = std::min(got, ringFrames - at % ringFrames);
    std::copy_n(&ring_[size_t(at % ringFrames * channels)], first * channels, out);
    std::copy_n(ring_.data(), (got - first) * channels, out + first * channels);
    read_ = at + got;
    if (there - got < ringFrames / 2) ahead_.Wake();
    return size_t(got);
}
bool SoundAhead::Stream::Over() const {
    return ended_ && (ring_.empty() || read_ == written_);
}

SoundAhead::SoundAhead() : thread_([this] { Run(); }) {}
SoundAhead::~SoundAhead() {
    stop_ = true;
    Wake();
    thread_.join();
}

std::shared_ptr<SoundAhead::Stream> SoundAhead::Open(std::shared_ptr<const SoundData> sound, int64_t loopFrom,
                                                     int64_t loopTo, int64_t start) {
    std::shared_ptr<Stream> stream(new Stream(*this, std::move(sound), loopFrom, loopTo, start));
    if (stream->ring_.empty()) return stream;
    {
        std::lock_guard guard(lock_);
        streams_.push_back(stream);
    }
    Wake();
    return stream;
}

void SoundAhead::Wake() {
    ++calls_;
    calls_.notify_one();
}

void SoundAhead::Run() {
    std::vector<std::shared_ptr<Stream>> open;
    while (!stop_) {
        const uint32_t calls = calls_;
        {
            std::lock_guard guard(lock_);
            std::erase_if(streams_, [](auto& stream) { return stream.expired(); });
            for (auto& stream : streams_)
                if (auto one = stream.lock()) open.push_back(std::move(one));
        }
        bool more = false;
        for (auto& stream : open) more |= stream->Fill();  // by turns: none runs dry while another fills up
        open.clear();                                      // the last to hold one frees it here
        if (!more) calls_.wait(calls);
    }
}
}  // namespace engine
