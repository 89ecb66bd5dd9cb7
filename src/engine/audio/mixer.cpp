#include "engine/audio/mixer.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/base/log.h"

namespace engine {
namespace {
constexpr size_t pieceFrames = 1024;  // the library glides to a new gain within one of these
constexpr int queued = 4;             // buffers of a stream; a piece may need several at a high pitch

float Loudness(const Voice& voice) {
    // In front a mono sound reaches each ear with 0.6 of its level, a stereo one with all.
    return voice.gain * (voice.sound->channels == 1 ? 1.5f : 1);
}
}  // namespace

/// One source of the library.
struct Mixer::Channel {
    ALuint source = 0;
    uint64_t id = 0;
    bool used = false, ending = false, begun = false;
    std::shared_ptr<const SoundData> sound;
    std::shared_ptr<SoundAhead::Stream> stream;
    ALuint buffers[queued] = {};
    ALuint idle[queued] = {};  // those that aren't queued
    int idleCount = 0;
    bool dry = false;
    float gain = -1, pitch = -1;  // as the library knows them: each change makes it think
    vec3 place{0};
};

/// The library's calls belong to the context of their thread.
struct Mixer::Context {
    explicit Context(void* context) : before(alcGetThreadContext()) {
        alcSetThreadContext(static_cast<ALCcontext*>(context));
    }
    ~Context() { alcSetThreadContext(before); }
    ALCcontext* before;
};

Mixer::Mixer() : channels_(new std::array<Channel, voices * 2>), piece_(pieceFrames * 2) {
    auto* device = alcLoopbackOpenDeviceSOFT(nullptr);
    if (!device) {
        Warn("there is no sound: OpenAL Soft has no loopback device");
        return;
    }
    const ALCint wanted[] = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT,    ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,           ALC_FREQUENCY,      rate,
                             ALC_MONO_SOURCES,         ALCint(2 * voices), ALC_STEREO_SOURCES,
                             ALCint(2 * voices),       ALC_HRTF_SOFT,      ALC_FALSE,
                             ALC_OUTPUT_LIMITER_SOFT,  ALC_TRUE,           0};
    auto* context = alcCreateContext(device, wanted);
    if (!context) {
        alcCloseDevice(device);
        Warn("there is no sound: OpenAL Soft can't mix stereo at {} Hz", rate);
        return;
    }
    device_ = device, context_ = context;
    Context scope(context_);
    alDistanceModel(AL_NONE);  // events say themselves how far they are heard
    for (Channel& channel : *channels_) {
        alGenSources(1, &channel.source);
        alGenBuffers(queued, channel.buffers);
        alSourcei(channel.source, AL_SOURCE_RELATIVE, AL_TRUE);
        alSourcef(channel.source, AL_MAX_GAIN, 16);
    }
    now_.reserve(voices), done_.reserve(8 * voices);
}

Mixer::~Mixer() {
    if (!device_) return;
    {
        Context scope(context_);
        for (Channel& channel : *channels_) {
            alDeleteSources(1, &channel.source);
            alDeleteBuffers(queued, channel.buffers);
        }
        for (auto& [sound, buffer] : buffers_) alDeleteBuffers(1, &buffer);
    }
    alcDestroyContext(static_cast<ALCcontext*>(context_));
    alcCloseDevice(static_cast<ALCdevice*>(device_));
}

uint32_t Mixer::BufferOf(const std::shared_ptr<const SoundData>& sound) {
    for (auto& [known, buffer] : buffers_)
        if (known == sound) return buffer;
    ALuint buffer = 0;
    alGenBuffers(1, &buffer);
    alBufferData(buffer, sound->channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, sound->samples.data(),
                 ALsizei(sound->samples.size() * 2), sound->rate);
    buffers_.emplace_back(sound, buffer);
    return buffer;
}

void Mixer::Set(const std::vector<Voice>& now) {
    std::vector<std::shared_ptr<void>> done;
    done.reserve(8 * voices);
    std::lock_guard guard(lock_);
    done_.swap(done);  // what the mixing has let go is freed here
    now_.assign(now.begin(), now.begin() + ptrdiff_t(std::min(now.size(), voices)));
    if (!device_) return;
    Context scope(context_);
    for (const Voice& voice : now_)  // copied here, so that the mixing only plays them
        if (!voice.stream) BufferOf(voice.sound);
}

Mixer::Channel* Mixer::Free() {
    for (Channel& channel : *channels_)
        if (!channel.used) return &channel;
    return nullptr;
}

void Mixer::Begin(Channel& channel, const Voice& voice) {
    channel.used = true, channel.ending = channel.begun = channel.dry = false;
    channel.gain = channel.pitch = -1, channel.place = vec3(NAN);
    channel.id = voice.id, channel.sound = voice.sound, channel.stream = voice.stream;
    std::copy_n(channel.buffers, queued, channel.idle);
    channel.idleCount = queued;
    if (!voice.stream) {
        alSourcei(channel.source, AL_BUFFER, ALint(BufferOf(voice.sound)));
        if (voice.at > 0) alSourcef(channel.source, AL_SEC_OFFSET, float(voice.at));
    }
}

void Mixer::Apply(Channel& channel, const Voice& voice) {
    // What begins inside a wave would click: one piece in silence, then the glide.
    const bool quiet = !channel.begun && voice.at > 0;
    const float gain = quiet ? 0 : Loudness(voice), pitch = std::clamp(voice.pitch, 0.25f, 4.0f);
    const vec3 place = voice.placed ? voice.place : vec3(0);
    if (gain != channel.gain) alSourcef(channel.source, AL_GAIN, channel.gain = gain);
    if (pitch != channel.pitch) alSourcef(channel.source, AL_PITCH, channel.pitch = pitch);
    if (place == channel.place) return;
    channel.place = place;
    alSource3f(channel.source, AL_POSITION, place.x, place.y, -place.z);
    // As wide as it is far, or a sound from the side would reach one ear only.
    alSourcef(channel.source, AL_SOURCE_RADIUS, glm::length(place));
}

/// Keeps the stream's buffers full, and begins to play it once there is something.
void Mixer::Feed(Channel& channel, bool wait) {
    ALint processed = 0;
    alGetSourcei(channel.source, AL_BUFFERS_PROCESSED, &processed);
    if (processed > 0) {
        alSourceUnqueueBuffers(channel.source, processed, channel.idle + channel.idleCount);
        channel.idleCount += processed;
    }
    bool filled = false;
    while (channel.idleCount > 0 && !channel.dry) {
        size_t got = channel.stream->Read(piece_.data(), pieceFrames, wait);
        channel.dry = channel.stream->Over();
        if (got == 0) break;
        ALuint buffer = channel.idle[--channel.idleCount];
        alBufferData(buffer, channel.sound->channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, piece_.data(),
                     ALsizei(got * size_t(channel.sound->channels) * 2), channel.sound->rate);
        alSourceQueueBuffers(channel.source, 1, &buffer);
        filled = true;
    }
    if (!filled) return;
    ALint state = 0;
    alGetSourcei(channel.source, AL_SOURCE_STATE, &state);
    if (state != AL_PLAYING) alSourcePlay(channel.source);
    channel.begun = true;
}

void Mixer::End(Channel& channel) {
    alSourceStop(channel.source);
    alSourcei(channel.source, AL_BUFFER, 0);
    done_.push_back(std::const_pointer_cast<SoundData>(std::move(channel.sound)));
    if (channel.stream) done_.push_back(std::move(channel.stream));
    channel.stream = nullptr, channel.sound = nullptr;
    channel.used = false;
}

void Mixer::MixPiece(float* out, size_t frames, bool wait) {
    for (Channel& channel : *channels_) {
        if (!channel.used) continue;
        if (channel.ending) {
            End(channel);
        } else if (std::none_of(now_.begin(), now_.end(), [&](auto& voice) { return voice.id == channel.id; })) {
            channel.ending = true;
            alSourcef(channel.source, AL_GAIN, 0);
        }
    }
    for (const Voice& voice : now_) {
        Channel* channel = nullptr;
        for (Channel& each : *channels_)
            if (each.used && !each.ending && each.id == voice.id) channel = &each;
        const bool isNew = !channel;
        if (isNew && !(channel = Free())) continue;
        if (isNew) Begin(*channel, voice);
        Apply(*channel, voice);
        if (channel->stream)
            Feed(*channel, wait);
        else if (isNew)
            alSourcePlay(channel->source), channel->begun = true;
    }
    alcRenderSamplesSOFT(static_cast<ALCdevice*>(device_), out, ALCsizei(frames));
}

void Mixer::Mix(float* out, size_t frames, bool wait) {
    std::lock_guard guard(lock_);
    if (device_) {
        Context scope(context_);
        for (size_t at = 0; at < frames; at += pieceFrames)
            MixPiece(out + 2 * at, std::min(pieceFrames, frames - at), wait);
    } else {
        std::memset(out, 0, frames * 2 * sizeof(float));
    }
    if (onMixed_) onMixed_(out, frames);
}

void Mixer::Listen(std::function<void(const float*, size_t)> onMixed) {
    std::lock_guard guard(lock_);
    onMixed_ = std::move(onMixed);
}
}  // namespace engine
