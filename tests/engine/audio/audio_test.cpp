/*
 * Plays generated tones and music files through the engine's audio and measures what comes out.
 * The fixture listens to the mixed stereo samples and gathers them while the world runs its
 * frames; loudness, gaps and jumps are then computed from them. Some tests use SDL's dummy and
 * disk drivers to see how the sound holds up when frames are long or the card goes. Others feed
 * damaged files to the converter and the decoder, and two complete worlds are compared sample by
 * sample.
 */
#include "engine/audio/audio.h"

#include <SDL.h>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "engine/audio/bank.h"
#include "engine/audio/mixer.h"
#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/content/asset_reader.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_file.h"
#include "engine/content/converters.h"
#include "engine/physics/character_controller.h"
#include "engine/scene/scene_object.h"
#include "support/temporary_folder.h"

namespace engine {

struct AudioTest : testing::Test {
    AudioTest() : audio(world.Get<Audio>()) {
        audio.Listen(
            [this](const float* samples, size_t frames) { heard.insert(heard.end(), samples, samples + 2 * frames); });
    }
    /// A tone of `seconds`, 0.25 loud.
    BankEvent& Tone(const char* path, float seconds, float hertz = 440) {
        auto sound = std::make_shared<SoundData>();
        sound->frames = int64_t(seconds * 48000);
        // As a 16-bit sample, 8192 of 32768 is the promised loudness of 0.25.
        for (int64_t i = 0; i < sound->frames; ++i)
            sound->samples.push_back(int16_t(8192 * std::sin(6.2831853 * hertz * double(i) / 48000)));
        auto event = Make<BankEvent>();
        event->path = event->id = path;
        event->choices.push_back({0, {sound}});
        // The audio gets the same object that is returned, so tests can still set loops, volume or
        // bus after this.
        audio.AddEvent(event);
        return *event;
    }
    void Frames(int count, double seconds = 0.02) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
    /// How loud the next tenth of a second is, left and right.
    vec2 Loudness() {
        // Takes the root of the mean square, which for a steady tone is 0.707 of its amplitude.
        // Samples alternate left and right. Measuring moves the world on by five frames, so time
        // passes for the sounds as well.
        heard.clear();
        Frames(5);
        double sums[2] = {};
        for (size_t i = 0; i < heard.size(); ++i) sums[i % 2] += double(heard[i]) * double(heard[i]);
        // When nothing was heard, the count of 1 avoids a division by zero.
        auto count = double(std::max<size_t>(1, heard.size() / 2));
        return {std::sqrt(sums[0] / count), std::sqrt(sums[1] / count)};
    }
    /// The longest silence in what was heard, once it has begun, in samples.
    size_t LongestGap() const {
        size_t from = 0, silent = 0, longest = 0;
        while (from < heard.size() && std::abs(heard[from]) < 1e-4f) ++from;
        for (size_t i = from; i < heard.size(); ++i) {
            // Counts the samples of both channels, so the limit of 100 used below is 50 moments,
            // about a millisecond. Silence at the end counts too.
            silent = std::abs(heard[i]) < 1e-4f ? silent + 1 : 0;
            longest = std::max(longest, silent);
        }
        return longest;
    }
    World world;
    Audio& audio;
    std::vector<float> heard;
};

TEST_F(AudioTest, StatesFollowTheSoundsLength) {
    Tone("event:/A", 0.5f);
    auto one = audio.CreateInstance("event:/A");
    EXPECT_EQ(one->State(), PlaybackState::Stopped);
    one->Start();
    EXPECT_EQ(one->State(), PlaybackState::Starting);
    Frames(20);
    EXPECT_EQ(one->State(), PlaybackState::Playing);
    Frames(10);
    EXPECT_EQ(one->State(), PlaybackState::Stopped);
    one->Start();  // again
    Frames(2);
    one->Stop(true);
    EXPECT_EQ(one->State(), PlaybackState::Stopping);
    Frames(20);
    EXPECT_EQ(one->State(), PlaybackState::Stopped);
    one->Release();
    one->Start();
    EXPECT_EQ(one->State(), PlaybackState::Stopped);
    EXPECT_FALSE(one->Valid());
    EXPECT_THROW(audio.CreateInstance("event:/B"), EventNotFound);
    EXPECT_THROW(audio.PlayOneShot("event:/B"), EventNotFound);
}

TEST_F(AudioTest, LoopsEndWithTheirLastHandle) {
    Tone("event:/A", 0.1f).loops = true;
    auto one = audio.CreateInstance("event:/A");
    one->Start();
    Frames(50);
    EXPECT_NEAR(Loudness().x, 0.25 * 0.707 * 1.5 * 0.6, 0.05);
    // The loop would go on without end; giving up the only handle is what stops it.
    one = nullptr;
    Frames(30);
    EXPECT_LT(Loudness().x, 1e-4);
}

TEST_F(AudioTest, BusesPlacesAndParametersScaleTheMix) {
    BankEvent& event = Tone("event:/Placed", 60);
    event.is3D = true, event.near = 1, event.far = 20;
    // Wind scales the volume from 1 at 0 down to 0.5 at 10, which halves the loudness measured
    // below.
    event.changes.push_back({"wind", false, {{0, 1}, {10, 0.5f}}});
    SceneObject* ears = world.NewObject("ears");
    ears->AddComponent<AudioListener>();
    SceneObject* bird = world.NewObject("bird");
    bird->GetTransform().SetPosition({0, 0, 5});
    auto one = audio.CreateInstance("event:/Placed");
    one->AttachTo(bird);
    one->Start();
    Frames(3);
    const float near = Loudness().x;
    EXPECT_GT(near, 0.01f);
    one->SetParameter("wind", 10);
    Frames(3);
    EXPECT_NEAR(Loudness().x, near / 2, near / 20);
    bird->GetTransform().SetPosition({6, 0, 0});
    Frames(3);
    vec2 side = Loudness();
    EXPECT_GT(side.y, 1.5f * side.x) << "what stands on the right is heard there";
    EXPECT_GT(side.x, 0.1f * side.y);
    // Turning the listener round brings the bird from its right to its left.
    ears->GetTransform().SetLocalEuler({0, 180, 0});
    Frames(3);
    side = Loudness();
    EXPECT_GT(side.x, 1.5f * side.y);
    // This is farther than the event's 20, so it is silent, yet its time keeps running.
    bird->GetTransform().SetPosition({25, 0, 0});
    Frames(3);
    EXPECT_LT(Loudness().y, 1e-4);
    EXPECT_EQ(one->State(), PlaybackState::Playing) << "unheard ones go on";
}

TEST_F(AudioTest, NothingClicks) {
    // A cut inside a slow wave makes a step many times larger than the wave's own.
    Tone("event:/A", 3, 110).loops = true;
    auto one = audio.CreateInstance("event:/A");
    heard.clear();
    one->Start();
    Frames(20);
    one->SetVolume(0.3f);
    Frames(10);
    one->SetVolume(1);
    Frames(10);
    one->Stop(false);
    Frames(10);
    float largest = 0;
    // Compares samples two apart, because those belong to the same channel.
    for (size_t i = 2; i < heard.size(); ++i) largest = std::max(largest, std::abs(heard[i] - heard[i - 2]));
    // The steepest step of the wave itself is its amplitude times 2 pi times pitch over rate, here
    // 0.375 * 6.3 * 110 / 48000 or about 0.0054. Three times that, 0.016, is still far below the
    // jump of a cut near the wave's peak.
    EXPECT_LT(largest, 0.25f * 1.5f * 110 * 6.3f / 48000 * 3);
}

TEST_F(AudioTest, OfAThousandTheLoudestAreHeard) {
    Tone("event:/Soft", 1).volume = 0.001f;
    Tone("event:/Loud", 1);
    std::vector<Ptr<AudioInstance>> all;
    for (int i = 0; i < 1000; ++i) {
        // The loud one starts almost last, so it can only be heard if the choice goes by loudness
        // and not by order.
        all.push_back(audio.CreateInstance(i == 990 ? "event:/Loud" : "event:/Soft"));
        all.back()->Start();
    }
    Frames(3);
    EXPECT_GT(Loudness().x, 0.1f);
    Frames(60);
    for (auto& one : all) EXPECT_EQ(one->State(), PlaybackState::Stopped);
}

TEST_F(AudioTest, LongFramesLeaveNoGapOnASoundCard) {
    // SDL reads the driver's name when its audio starts, so audio that is already running has to
    // be ended first.
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    Tone("event:/A", 0.5f, 110).loops = true;
    auto one = audio.CreateInstance("event:/A");
    // Written by the card's thread and read by this one.
    std::atomic<size_t> taken{0};
    audio.Listen([&](const float* samples, size_t frames) {
        heard.insert(heard.end(), samples, samples + 2 * frames);
        taken += frames;
    });
    audio.UseSoundCard();
    one->Start();
    world.Frame(0.02);
    for (size_t i = 1; i <= 4; ++i) {  // no frame comes until the card has taken 0.3 s more
        // Waits about ten seconds at the least before giving up, so that a card that takes nothing
        // makes the check fail instead of hanging.
        for (int waited = 0; taken < i * 14400 && waited < 10000; ++waited)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        world.Frame(0.3);
    }
    // The listener is taken away first, so that the list isn't added to while it is read.
    audio.Listen(nullptr);
    EXPECT_GE(taken, 4 * 14400u) << "the card's own thread mixes";
    EXPECT_LT(LongestGap(), 100u);
}

TEST_F(AudioTest, MusicGoesOnWhenTheCardGoesAndComesBack) {
    // SDL's "disk" card writes into a pipe: when its reader goes, the card has gone.
    TemporaryFolder folder;
    const std::string pipe = folder.path + "/card", other = folder.path + "/other card";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // Opened before the card opens its end, because opening a pipe for writing normally waits
    // until there is a reader.
    int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
    // Writing to a pipe without a reader would otherwise kill the process.
    std::signal(SIGPIPE, SIG_IGN);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", pipe.c_str(), 1);

    Tone("event:/A", 0.5f, 110).loops = true;
    auto one = audio.CreateInstance("event:/A");
    audio.UseSoundCard();
    one->Start();
    std::atomic<size_t> played{0};
    auto frames = [&](int count) {
        for (int i = 0; i < count; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            char bytes[1 << 16];
            // Emptying the pipe keeps the card from blocking on a full one. Once the reader is -1
            // there is nothing left to empty.
            if (ssize_t got = reader < 0 ? 0 : read(reader, bytes, sizeof(bytes)); got > 0) played += size_t(got);
            world.Frame(0.02);
        }
    };
    frames(25);
    EXPECT_GT(played, 8 * 9600u) << "the card plays";
    // Set before the reader closes, so that the next search for a card finds a file that can be
    // written.
    setenv("SDL_DISKAUDIOFILE", other.c_str(), 1);
    close(std::exchange(reader, -1));
    // 150 frames of 20 ms take at least 3 seconds, enough for one search.
    frames(150);  // it is looked for again every two seconds
    audio.Listen(nullptr);
    EXPECT_LT(LongestGap(), 100u);
    EXPECT_GT(heard.size(), 2 * 48000 * 2u);
    struct stat back {};
    EXPECT_TRUE(stat(other.c_str(), &back) == 0 && back.st_size > 8 * 9600) << "the other card plays";
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

TEST_F(AudioTest, MusicIsReadFromTheDiskWhileItPlays) {
    TemporaryFolder folder;
    BundleWriter writer;
    std::string error, ogg = ReadFile("content/sounds/music_fight.ogg").value_or("");
    writer.Add("music_fight", "sounds/music_fight.ogg", "audio", BytesOf(ogg));
    ASSERT_TRUE(writer.Write(folder.path + "/a.bundle", error)) << error;
    Bundle* bundle = Bundle::Open(folder.path + "/a.bundle");
    auto sound = bundle->Load<SoundAsset>("music_fight")->data;
    EXPECT_TRUE(sound->samples.empty() && sound->ogg.size() == 0) << "it needs no memory";
    // The sound must stay readable after its bundle has gone.
    bundle->Unload(true);

    // The loop closes without a gap, and two thirds of a second after its end it sounds as after its beginning.
    SoundAhead ahead;
    const int64_t third = sound->rate / 3;
    // Starts a third of a second before the end and reads a full second, so the last two thirds
    // come from after the jump to 0 and must equal the beginning. The factor 2 in the buffers is
    // for stereo.
    auto loop = ahead.Open(sound, 0, 0, sound->frames - third);
    std::vector<int16_t> round(size_t(3 * third * 2)), first(size_t(2 * third * 2));
    EXPECT_EQ(loop->Read(round.data(), size_t(3 * third), true), size_t(3 * third));
    EXPECT_EQ(ahead.Open(sound, -1, 0, 0)->Read(first.data(), size_t(2 * third), true), size_t(2 * third));
    EXPECT_TRUE(std::equal(first.begin(), first.end(), round.begin() + third * 2));
    EXPECT_FALSE(loop->Over());
    auto rest = ahead.Open(sound, -1, 0, sound->frames - 100);
    // Without a loop only the 100 frames that are left come back, though 1024 were asked for.
    EXPECT_EQ(rest->Read(round.data(), 1024, true), 100u);
    EXPECT_TRUE(rest->Over());
}

/// Found by made-up input: a packet that the decoder can't go on after, a length that the file doesn't have, 100 MHz.
TEST_F(AudioTest, DamagedSoundsAreToldByTheBuild) {
    for (const auto& [file, fault] :
         {std::pair("tests/engine/audio/damaged/length.ogg", "a.ogg: is damaged: only 2 of"),
          {"tests/engine/audio/damaged/packet.ogg", "a.ogg: is damaged: only 0 of"},
          {"tests/engine/audio/damaged/rate.ogg", "a.ogg: holds no sound"},
          {"tests/engine/audio/audio_test.cpp", "a.ogg: is no Ogg Vorbis file"},
          {"content/sounds/music_fight.ogg", ""}}) {
        // The path stays "a.ogg" for each input, so even a source file reaches the sound
        // converter. An empty fault means that no error is expected.
        ConvertJob job{.path = "a.ogg", .bytes = ReadFile(file).value()};
        ConverterOf("a.ogg")->convert(job);
        EXPECT_EQ(job.errors.size(), *fault ? 1u : 0u) << file;
        EXPECT_THAT(job.errors.empty() ? "" : job.errors[0], testing::StartsWith(fault));
    }
}
TEST_F(AudioTest, DamagedSoundsEndAndTheClientGoesOn) {
    for (const char* name : {"packet", "length", "rate"}) {
        auto sound = std::make_shared<SoundData>();
        try {
            ReadSound(ReadFile(Print("tests/engine/audio/damaged/{}.ogg", name)).value(), *sound);
        } catch (const AssetFault&) {
            continue;
        }
        const int64_t rate = sound->rate;
        // The ranges are the whole sound, a loop of ten frames after the first second, and the
        // last ten frames. Twenty seconds are read of each, from the start and from the last
        // second; getting through without a crash or an endless loop is the whole check.
        for (auto [from, to] : {std::pair<int64_t, int64_t>(0, 0), {rate, rate + 10}, {sound->frames - 10, 0}})
            for (int64_t start : {int64_t(0), sound->frames - rate}) {
                std::vector<int16_t> samples(size_t(rate * sound->channels));
                SoundStream stream(sound, from, to, start);
                for (int second = 0; second < 20; ++second) stream.Read(samples.data(), size_t(rate));
            }
    }
    // And a bus with a typing error.
    Tone("event:/Mistyped", 1).bus = "Bus:/Music";
    auto one = audio.CreateInstance("event:/Mistyped");
    one->Start();
    Frames(3);
    EXPECT_GT(Loudness().x, 0.1f);
}

TEST_F(AudioTest, EmittersHearWhoEntersTheirTrigger) {
    Tone("event:/Bell", 60);
    SceneObject* door = world.NewObject("Door");
    auto* region = door->AddComponent<BoxCollider>();
    region->SetSize({4, 4, 4}), region->SetTrigger(true);
    auto* emitter = door->AddComponent<AudioEmitter>();
    emitter->event = "event:/Bell";
    emitter->playEvent = EmitterTrigger::TriggerEnter, emitter->stopEvent = EmitterTrigger::TriggerExit;
    auto* guest = world.NewObject("Guest")->AddComponent<CharacterController>();
    // The box reaches 2 to each side of the door, so 10 is outside and 0 inside.
    for (float x : {10.0f, 0.0f, 10.0f}) {
        guest->GetTransform().SetPosition({x, 0, 0});
        Frames(30);
        EXPECT_EQ(emitter->IsPlaying(), x == 0) << x;
    }
}

TEST_F(AudioTest, RunsAreEqualToTheByte) {
    std::vector<float> runs[2];
    for (auto& run : runs) {
        World other;
        auto& its = other.Get<Audio>();
        auto event = Make<BankEvent>(*static_cast<BankEvent*>(&Tone("event:/A", 0.7f)));
        // The pitch is free between 0.9 and 1.1, so equal runs also need equal choices in both
        // worlds.
        event->lowPitch = 0.9f, event->highPitch = 1.1f;
        its.AddEvent(event);
        its.Listen(
            [&run](const float* samples, size_t frames) { run.insert(run.end(), samples, samples + 2 * frames); });
        for (int i = 0; i < 60; ++i) {
            // Starts nine tones of 0.7 seconds within one second, so that they overlap in the mix.
            if (i % 7 == 0) its.PlayOneShot("event:/A", {float(i), 0, 0});
            other.Frame(0.0167);
        }
    }
    EXPECT_GT(runs[0].size(), 90000u);
    EXPECT_TRUE(runs[0] == runs[1]);
}
}  // namespace engine
