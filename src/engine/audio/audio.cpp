/*
 * Runs the sound events of a world from the start of an event to mixed samples. Handles and the
 * mix share one record for each started event: a handle mostly writes its wishes there, and they
 * take effect in the update after the frame. That update moves the playing events on by the clock,
 * drops the stopped ones, works out gain and place, and gives the loudest to the mixer. An event
 * keeps its time whether or not it has a voice, so it can fall silent and come back at the right
 * spot. Components at the end tie listeners and emitters to scene objects.
 */
#include "engine/audio/audio.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "engine/audio/bank.h"
#include "engine/audio/mixer.h"
#include "engine/audio/sound_card.h"
#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {
namespace detail {
/// A started event; lives on in the mix when its last handle has gone.
struct Sounding {
    Ptr<BankEvent> event;
    PlaybackState state = PlaybackState::Stopped;
    std::map<std::string, float, std::less<>> parameters;
    // fade falls from 1 to 0 while the event is stopping and scales its gain, or the strength of a
    // snapshot.
    float volume = 1, pitch = 1, fade = 1;
    double at = 0;       // seconds since the beginning, loops not taken off
    bool fresh = false;  // began in this frame
    bool released = false;
    vec3 place{0};
    Ref<SceneObject> followed;
    // None for an event without a fitting choice; its length then counts as 0.
    std::shared_ptr<const SoundData> sound;

    // Kept from frame to frame, since id, sound and stream are set only when the event becomes
    // heard.
    Voice voice;
    // Whether it had a voice after the last update.
    bool heard = false;
};
}  // namespace detail
using detail::Sounding;

EventNotFound::EventNotFound(std::string_view path, const std::vector<std::string>& known)
    : ScriptError(Print("no bank has the sound event \"{}\"{}", path, DidYouMean(path, known))) {}

struct Audio::Mix {
    // Both maps hold the same events, once by path and once by identifier.
    std::map<std::string, Ptr<BankEvent>, std::less<>> events, byId;
    std::map<std::string, AudioBus, std::less<>> buses;
    // Shares ownership with the handles, so a started event plays on when its handle is gone.
    std::vector<std::shared_ptr<Sounding>> playing;
    // In the order of enabling; the last one is the ears.
    std::vector<Ref<AudioListener>> listeners;
    SoundAhead ahead;
    Mixer mixer;
    SoundCard card{mixer};  // stops before the mixer goes
    std::vector<Voice> voices;
    // Plain pointers, good only within one update, while `playing` holds their owners.
    std::vector<std::pair<float, Sounding*>> audible;
    std::vector<float> samples;
    double owed = 0;  // samples that the clock has passed and the mixer hasn't made
    uint64_t lastVoice = 0;

    float BusGain(std::string_view path);
    // The keys are views into the bus names of events; emptied in each update before the gains are
    // asked for.
    std::vector<std::pair<std::string_view, float>> busGains;  // of this frame
    void Begin(const std::shared_ptr<Sounding>& one);
    void Advance(Sounding& one, float seconds);
    float Gain(const Sounding& one, vec3 place);
    void Update(float seconds);
};

// --- instances ------------------------------------------------------------------------------------------------------

AudioInstance::AudioInstance(std::shared_ptr<Sounding> sounding) : sounding_(std::move(sounding)) {}
AudioInstance::~AudioInstance() {
    // What never ends by itself could never be stopped any more.
    if (sounding_->event->loops || sounding_->event->isSnapshot) Stop(true);
}
// Does nothing once the instance was released and has stopped. Otherwise it starts from the
// beginning, even in the middle of playing.
void AudioInstance::Start() {
    if (!Valid() || !World::Exists()) return;
    if (auto* audio = World::Current().Made<Audio>()) audio->mix_->Begin(sounding_);
}
void AudioInstance::Stop(bool fade) {
    Sounding& one = *sounding_;
    if (one.state == PlaybackState::Stopped) return;
    // Only marks the state. The next update lowers the fade or takes the event out of the list, so
    // a stopped event can still be in it for a while.
    one.state = fade ? PlaybackState::Stopping : PlaybackState::Stopped;
}
void AudioInstance::Release() {
    sounding_->released = true;
}
PlaybackState AudioInstance::State() const {
    return sounding_->state;
}
bool AudioInstance::Valid() const {
    return !sounding_->released || sounding_->state != PlaybackState::Stopped;
}
// The parameter that chooses the sound is read only at the start; those that change volume or
// pitch are read in each update.
void AudioInstance::SetParameter(std::string_view name, float value) {
    auto found = sounding_->parameters.find(name);
    if (found != sounding_->parameters.end())
        found->second = value;
    else
        sounding_->parameters.emplace(name, value);
}
float AudioInstance::Parameter(std::string_view name) const {
    auto found = sounding_->parameters.find(name);
    return found == sounding_->parameters.end() ? 0 : found->second;
}
void AudioInstance::SetVolume(float volume) {
    sounding_->volume = std::max(0.0f, volume);
}
void AudioInstance::SetPosition(vec3 position) {
    sounding_->place = position;
    // Otherwise the next update would overwrite the place with that of the followed object.
    sounding_->followed = nullptr;
}
void AudioInstance::AttachTo(SceneObject* object) {
    sounding_->followed = object;
    // Takes the place at once, so it holds even if the object goes before the next update. Without
    // an object the last place stays.
    if (object) sounding_->place = object->GetTransform().Position();
}
const EventDescription& AudioInstance::Description() const {
    return *sounding_->event;
}

// --- the mix --------------------------------------------------------------------------------------------------------

/// Between two points in a straight line, beyond the ends as at the ends.
static float ValueAt(const std::vector<vec2>& points, float x) {
    // Needs at least one point, and the points in rising order of x.
    if (x <= points.front().x) return points.front().y;
    // The first point to the right of x ends the stretch, so its width is never 0. With (0, 1) and
    // (10, 0), x = 2.5 lies a quarter along and gives 0.75.
    for (size_t i = 1; i < points.size(); ++i)
        if (x < points[i].x)
            return glm::mix(points[i - 1].y, points[i].y, (x - points[i - 1].x) / (points[i].x - points[i - 1].x));
    return points.back().y;
}

void Audio::Mix::Begin(const std::shared_ptr<Sounding>& one) {
    // The chance below comes only from how often this event has begun, so the same order of starts
    // gives the same sounds and pitches.
    BankEvent& event = *one->event;
    // Chance of its own, which the game's other dice and other events never notice.
    uint64_t chance = (++event.begun * 0x9E3779B97F4A7C15u) >> 32;
    one->sound = nullptr;
    const BankEvent::Choice* nearest = nullptr;
    auto by = one->parameters.find(event.by);
    float wanted = by == one->parameters.end() ? 0 : by->second;
    // The nearest value wins, and of two equally near the earlier one. With choices 0, 1 and 2, a
    // wanted 1.4 takes 1 and a wanted 0.5 takes 0. A parameter that was never set counts as 0.
    for (auto& choice : event.choices)
        if (!nearest || std::abs(choice.value - wanted) < std::abs(nearest->value - wanted)) nearest = &choice;
    if (nearest && !nearest->sounds.empty()) one->sound = nearest->sounds[chance % nearest->sounds.size()];
    // Bits 8 to 15 of the chance, as a part from 0 to 1. A byte of 51 gives 0.2, which between 0.9
    // and 1.1 is a pitch of 0.94.
    one->pitch = glm::mix(event.lowPitch, event.highPitch, float(chance >> 8 & 0xFF) / 255);
    // Clearing `heard` makes the next update give it a new voice that reads from the beginning.
    one->at = 0, one->fade = 1, one->fresh = true, one->heard = false;
    one->state = PlaybackState::Starting;
    // A restarted event may still be in the list; twice in it, it would advance twice a frame.
    if (std::ranges::find(playing, one) == playing.end()) playing.push_back(one);
}

void Audio::Mix::Advance(Sounding& one, float seconds) {
    const BankEvent& event = *one.event;
    if (SceneObject* object = one.followed.Get()) one.place = object->GetTransform().Position();
    // The frame in which it began doesn't count as played time: the first update leaves it at 0
    // and Starting, the second makes it Playing.
    if (one.fresh) {
        one.fresh = false;
    } else {
        // Time within the sound, not on the clock: at pitch 2, half a second moves it on by one.
        one.at += double(seconds) * double(one.pitch);
        if (one.state == PlaybackState::Starting) one.state = PlaybackState::Playing;
    }
    // The fade falls only while stopping. With a fade of 0.5 seconds and frames of 0.1 it loses
    // 0.2 each time and is over after about five.
    if (one.state == PlaybackState::Stopping && (one.fade -= seconds / event.fade) <= 0)
        one.state = PlaybackState::Stopped;
    const float length = one.sound ? one.sound->Length() : 0;
    // Loops and snapshots end only by a stop. An event without a sound has length 0 and ends in
    // its second update, as Starting is let through.
    if (!event.loops && !event.isSnapshot && one.state != PlaybackState::Starting && one.at >= length)
        one.state = PlaybackState::Stopped;
}

// Multiplies the gains of the bus and of all buses above it, and keeps the product for the frame.
// Volumes of 0.5 for Steps, 0.8 for Effects and 1 for the root give 0.4.
float Audio::Mix::BusGain(std::string_view path) {
    for (auto& [known, gain] : busGains)
        if (known == path) return gain;
    const std::string_view whole = path;  // of an event, which outlives the frame
    float gain = 1;
    for (;;) {  // "bus:/Effects/Steps", "bus:/Effects", "bus:/"
        if (auto bus = buses.find(path); bus != buses.end()) gain *= bus->second.mute ? 0 : bus->second.volume;
        // A snapshot comes in over its event's fade time and goes out with its own fade. For a
        // target of 0.25, half a second into a fade of 2 seconds, the factor is 0.8125.
        for (auto& one : playing)
            if (one->event->isSnapshot && one->state != PlaybackState::Stopped)
                if (auto found = one->event->snapshot.find(std::string(path)); found != one->event->snapshot.end())
                    gain *=
                        glm::mix(1.0f, found->second, one->fade * std::min(1.0f, float(one->at) / one->event->fade));
        const auto slash = path.rfind('/');
        if (slash == path.npos || slash + 1 == path.size()) {
            busGains.emplace_back(whole, gain);
            return gain;
        }
        // The root keeps its slash, at index 4: "bus:/Effects" becomes "bus:/" and not "bus:",
        // which would miss the root's entry.
        path = path.substr(0, slash == 4 ? 5 : slash);
    }
}

// `place` is seen from the ears, so its length is the distance.
float Audio::Mix::Gain(const Sounding& one, vec3 place) {
    const BankEvent& event = *one.event;
    float gain = event.volume * one.volume * one.fade * BusGain(event.bus);
    for (auto& change : event.changes) {
        auto found = one.parameters.find(change.parameter);
        // Unlike at the choice of the sound, a parameter that was never set is left out here, not
        // taken as 0. Changes of pitch are applied in Update.
        if (!change.pitch && found != one.parameters.end()) gain *= ValueAt(change.points, found->second);
    }
    const float distance = glm::length(place);
    if (!event.is3D || distance <= event.near) return gain;
    // Past this line the distance lies between near and far, so the divisions below can't be by 0.
    // With near 2 and far 10, a distance of 4 gives 0.5 * 0.75 = 0.375.
    if (distance >= event.far) return 0;
    // As in the open, and never cut off at the end.
    return gain * event.near / distance * (1 - (distance - event.near) / (event.far - event.near));
}

void Audio::Mix::Update(float seconds) {
    // All events advance before any gain is asked for, because a snapshot's time and fade act on
    // the buses of the others.
    for (size_t i = 0; i < playing.size(); ++i) Advance(*playing[i], seconds);
    std::erase_if(playing, [](auto& one) { return one->state == PlaybackState::Stopped; });
    std::erase_if(listeners, [](auto& listener) { return !listener; });
    const Transform* ears = listeners.empty() ? nullptr : &listeners.back()->GetTransform();

    audible.clear(), busGains.clear();
    for (auto& one : playing) {
        if (!one->sound) continue;
        one->voice.place = vec3(0);
        if (one->event->is3D) {
            vec3 way = one->place - (ears ? ears->Position() : vec3(0));
            // The conjugate of a unit rotation is its inverse and turns the way into the
            // listener's own axes. Without a listener, places count from the world's origin.
            one->voice.place = ears ? glm::conjugate(ears->Rotation()) * way : way;
        }
        float gain = Gain(*one, one->voice.place);
        one->voice.gain = gain;
        if (gain > 0.0005f) audible.emplace_back(gain, one.get());
    }
    if (audible.size() > Mixer::voices) {
        // One that is heard keeps its voice against an equal one.
        auto rank = [](auto& entry) { return entry.first * (entry.second->heard ? 1.1f : 1); };
        // Only the front part needs order. A heard event of gain 0.5 ranks as 0.55: it stays ahead
        // of a new one of 0.53, but not of 0.6. This keeps voices from changing hands at small
        // differences.
        std::ranges::partial_sort(audible, audible.begin() + Mixer::voices,
                                  [&](auto& a, auto& b) { return rank(a) > rank(b); });
        // Gain 0 marks the losers as unheard below, so they get a new voice when they return.
        for (size_t i = Mixer::voices; i < audible.size(); ++i) audible[i].second->voice.gain = 0;
        audible.resize(Mixer::voices);
    }
    voices.clear();
    for (auto& [gain, one] : audible) {
        Voice& voice = one->voice;
        const BankEvent& event = *one->event;
        if (!one->heard) {
            const SoundData& sound = *one->sound;
            // Starts at the event's present time, not at 0: one that was silent for three seconds
            // comes back as if it had played on.
            voice.id = ++lastVoice, voice.sound = one->sound, voice.at = one->at, voice.stream = nullptr;
            auto frame = [&sound](double at) { return int64_t(at * sound.rate); };
            // Loops, and sounds whose samples aren't held in memory, are read through a stream.
            // Times become frames: 1.5 seconds at a rate of 48,000 is frame 72,000.
            if (event.loops || one->sound->samples.empty())
                voice.stream = ahead.Open(one->sound, event.loops ? frame(event.loopFrom) : -1, frame(event.loopTo),
                                          frame(one->at));
        }
        voice.placed = event.is3D;
        // Begins anew from the event's pitch each frame; the voice is kept, so the factors would
        // otherwise pile up.
        voice.pitch = one->pitch;
        for (auto& change : event.changes) {
            auto found = one->parameters.find(change.parameter);
            if (change.pitch && found != one->parameters.end()) voice.pitch *= ValueAt(change.points, found->second);
        }
        voices.push_back(voice);
    }
    // Must follow the loop above, which still needs the last update's answer, and must use the
    // same bound as the choice of audible events.
    for (auto& one : playing) one->heard = one->sound && one->voice.gain > 0.0005f;
    mixer.Set(voices);

    // At most half a second is owed, so a long stall isn't made up in full. The part of a sample
    // left over goes to the next frame: 800.7 gives 800 now and keeps 0.7.
    owed = std::min(owed + double(seconds) * Mixer::rate, double(Mixer::rate) / 2);
    auto frames = size_t(owed);
    owed -= double(frames);
    // The debt is already lowered here, so none gathers while the card does the mixing.
    if (card.Mixes(seconds)) return;
    // Two values for each frame, left and right.
    samples.resize(frames * 2);
    mixer.Mix(samples.data(), frames, !card.Wanted());  // without loudspeakers no sample is lost, and runs are equal
}

// --- the world's sound ----------------------------------------------------------------------------------------------

Audio::Audio(World& world) : mix_(std::make_unique<Mix>()), world_(world) {
    // Waits for the end of the frame, so the places and parameters set during it count together.
    // It goes by the real time of the clock.
    world.At(Stage::AfterFrame, [this] { mix_->Update(world_.clock.realDelta); });
    LoadBanks();
}
// Stands here because Mix must be complete where its owner is destroyed.
Audio::~Audio() = default;

void Audio::LoadBanks() {
    auto& bundles = world_.Get<Bundles>();
    for (Bundle* bundle : std::vector(bundles.All())) {
        for (Asset* asset : bundle->LoadAll(TypeFor<BankAsset>())) {
            auto* bank = dynamic_cast<BankAsset*>(asset);
            if (!bank) continue;
            for (auto& [path, volume] : bank->buses)  // one that the settings changed stays as it is
                if (!mix_->buses.count(path)) mix_->buses[path].volume = volume;
            for (auto& event : bank->events) AddEvent(event);
        }
    }
}

void Audio::AddEvent(const Ptr<BankEvent>& event) {
    // A newer event takes the path for later instances; those already made hold the event they
    // began with.
    mix_->events[event->path] = mix_->byId[event->id] = event;
}

Ptr<EventDescription> Audio::Description(std::string_view path) {
    auto found = mix_->events.find(path);
    if (found == mix_->events.end()) {
        std::vector<std::string> known;
        for (auto& [name, event] : mix_->events) known.push_back(name);
        throw EventNotFound(path, known);
    }
    return found->second;
}
std::string Audio::IdOf(std::string_view path) {
    return Description(path)->id;
}
// The new instance is stopped and not yet in the mix. The cast relies on the descriptions handed
// in being bank events, as those in both maps are.
Ptr<AudioInstance> Audio::Create(const Ptr<EventDescription>& event) {
    auto sounding = std::make_shared<Sounding>();
    sounding->event = Ptr<BankEvent>(static_cast<BankEvent*>(event.Get()));
    return Ptr<AudioInstance>(new AudioInstance(std::move(sounding)));
}
Ptr<AudioInstance> Audio::CreateInstance(std::string_view path) {
    return Create(Description(path));
}
Ptr<AudioInstance> Audio::CreateInstanceById(std::string_view id) {
    auto found = mix_->byId.find(id);
    if (found == mix_->byId.end()) throw EventNotFound(id);
    return Create(found->second);
}
void Audio::PlayOneShot(std::string_view path, vec3 position) {
    Ptr<AudioInstance> instance = CreateInstance(path);
    instance->SetPosition(position);
    instance->Start();
    // Only after the start: a released instance that is stopped is no longer valid, and Start
    // would do nothing. The handle goes at the end of this function, so a loop or snapshot begins
    // to fade out there.
    instance->Release();
}

AudioBus* Audio::Bus(std::string_view path) {
    auto found = mix_->buses.find(path);
    // The entry stays at its address when more buses are added. Changes to it are heard from the
    // next update.
    return found == mix_->buses.end() ? nullptr : &found->second;
}

std::vector<std::string> Audio::BusNames() const {
    std::vector<std::string> names;
    for (auto& [path, bus] : mix_->buses) names.push_back(path);
    return names;
}

void Audio::UseSoundCard() {
    mix_->card.Use();
}
void Audio::Listen(std::function<void(const float*, size_t)> onMixed) {
    // What varies begins anew: two recordings of the same are equal, whatever was heard before them.
    for (auto& [path, event] : mix_->events) event->begun = 0;
    mix_->mixer.Listen(std::move(onMixed));
}

// --- components -----------------------------------------------------------------------------------------------------

void AudioListener::WhenEnabled() {
    GetWorld().Get<Audio>().mix_->listeners.push_back(this);
}
void AudioListener::WhenDisabled() {
    // When the newest listener goes, the one enabled before it becomes the ears again.
    if (auto* audio = GetWorld().Made<Audio>()) std::erase(audio->mix_->listeners, Ref<AudioListener>(this));
}

void AudioEmitter::Play() {
    try {
        // Made at the first play and kept, so later plays start the same instance again. After an
        // unknown path there is still none, and the next play tries anew.
        if (!instance_) instance_ = GetWorld().Get<Audio>().CreateInstance(event);
        instance_->AttachTo(&Owner());
        instance_->Start();
    } catch (const EventNotFound& error) {
        Warn("{}: {}", Describe(), error.what());
    }
}
void AudioEmitter::Stop() {
    if (instance_) instance_->Stop(true);
}
bool AudioEmitter::IsPlaying() const {
    // An event that is fading out still counts as playing.
    return instance_ && instance_->State() != PlaybackState::Stopped;
}
void AudioEmitter::Handle(EmitterTrigger happened) {
    // Both are checked, playing first: if one trigger is set for both, the event starts and at
    // once begins to fade.
    if (happened == playEvent) Play();
    if (happened == stopEvent) Stop();
}
void AudioEmitter::WhenStarted() {
    Handle(EmitterTrigger::ObjectStart);
}
void AudioEmitter::WhenEnabled() {
    Handle(EmitterTrigger::ObjectEnable);
}
void AudioEmitter::WhenDisabled() {
    Handle(EmitterTrigger::ObjectDisable);
}
void AudioEmitter::WhenDestroyed() {
    // A sound started here can outlast the emitter: the mix holds it, and its place was taken when
    // it was attached.
    Handle(EmitterTrigger::ObjectDestroy);
}

DESCRIBE(AudioListener) {
    type.Base<Component>();
    type.Summary("The ears: sounds have their places relative to it.");
}
DESCRIBE(AudioEmitter) {
    type.Base<Component>();
    type.Summary("Plays a sound event on its object.");
    type.Fields<&AudioEmitter::event, &AudioEmitter::playEvent, &AudioEmitter::stopEvent>();
    type.Methods<&AudioEmitter::Play, &AudioEmitter::Stop, &AudioEmitter::IsPlaying>();
}
}  // namespace engine
