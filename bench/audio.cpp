// What the event layer costs on top of OpenAL Soft: 64 effects through it, and 64 sources by hand.
#define AL_ALEXT_PROTOTYPES
#include "engine/audio/audio.h"

#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <cmath>

#include "engine/audio/bank.h"
#include "engine/audio/mixer.h"
#include "engine/scene/world.h"
#include "measure.h"

using namespace engine;

// Compares the time of 64 sounds played in two ways: as event instances that a world frame moves
// on, and as bare OpenAL sources on a loopback device, which renders on request. Both sets lie on
// a grid of eight by eight, and a round covers 800 sample frames on either side. The bare context
// must be current on this thread before the al calls that fill it.
int main() {
    constexpr int count = 64, frames = 800;  // a sixtieth of a second
    auto sound = std::make_shared<SoundData>();
    sound->frames = 48000 * 600;  // none ends
    for (int64_t i = 0; i < sound->frames; ++i) sound->samples.push_back(int16_t(900 * std::sin(0.05 * double(i))));

    World world;
    auto& audio = world.Get<Audio>();
    auto event = Make<BankEvent>();
    event->path = event->id = "event:/A";
    event->is3D = true;
    event->choices.push_back({0, {sound}});
    audio.AddEvent(event);
    std::vector<Ptr<AudioInstance>> all;
    for (int i = 0; i < count; ++i) {
        all.push_back(audio.CreateInstance("event:/A"));
        all.back()->SetPosition({float(i % 8), 0, float(i / 8)});
        all.back()->Start();
    }

    auto* device = alcLoopbackOpenDeviceSOFT(nullptr);
    // Pairs of name and value, ended by 0. Stereo floats here fix the size of out below: two
    // numbers for each of 800 frames, 1600 together.
    const ALCint wanted[] = {ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_FREQUENCY,
                             Mixer::rate,
                             ALC_HRTF_SOFT,
                             ALC_FALSE,
                             ALC_OUTPUT_LIMITER_SOFT,
                             ALC_TRUE,
                             0};
    auto* context = alcCreateContext(device, wanted);
    alcSetThreadContext(context);
    ALuint buffer, sources[count];
    alGenBuffers(1, &buffer);
    // The size is in bytes, two for each 16-bit sample.
    alBufferData(buffer, AL_FORMAT_MONO16, sound->samples.data(), ALsizei(sound->samples.size() * 2), 48000);
    alGenSources(count, sources);
    for (int i = 0; i < count; ++i) {
        alSourcei(sources[i], AL_BUFFER, ALint(buffer));
        alSource3f(sources[i], AL_POSITION, float(i % 8), 0, float(i / 8));
        alSourcePlay(sources[i]);
    }
    std::vector<float> out(2 * frames);
    auto [ours, bare] = bench::Best(
        200, [&] { world.Frame(double(frames) / Mixer::rate); },
        [&] {
            // world.Frame may have left another context on this thread, so the bare one is set
            // again in each round.
            alcSetThreadContext(context);
            alcRenderSamplesSOFT(device, out.data(), frames);
        });
    std::printf("64 effects: %.0f us a frame, the mixer alone %.0f us\n", ours * 1e6, bare * 1e6);
    bench::Verdict("against OpenAL Soft alone", ours / bare, 1.3);
}
