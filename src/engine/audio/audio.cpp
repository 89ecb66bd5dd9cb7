#include "engine/audio/audio.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {
namespace detail {
struct Sounding {};
}  // namespace detail

EventNotFound::EventNotFound(std::string_view path) : ScriptError(Print("no bank has the sound event \"{}\"", path)) {}

AudioInstance::AudioInstance(std::shared_ptr<detail::Sounding> sounding) : sounding_(std::move(sounding)) {}
AudioInstance::~AudioInstance() = default;
void AudioInstance::Start() {}
void AudioInstance::Stop(bool) {}
void AudioInstance::Release() {}
PlaybackState AudioInstance::State() const {
    return PlaybackState::Stopped;
}
bool AudioInstance::Valid() const {
    return false;
}
void AudioInstance::SetParameter(std::string_view, float) {}
float AudioInstance::Parameter(std::string_view) const {
    return 0;
}
void AudioInstance::SetVolume(float) {}
void AudioInstance::SetPosition(vec3) {}
void AudioInstance::AttachTo(SceneObject*) {}
const EventDescription& AudioInstance::Description() const {
    static EventDescription none;
    return none;
}

struct Audio::Mix {};
Audio::Audio(World& world) : world_(world) {}
Audio::~Audio() = default;
Ptr<EventDescription> Audio::Description(std::string_view path) {
    throw EventNotFound(path);
}
Ptr<AudioInstance> Audio::CreateInstance(std::string_view path) {
    throw EventNotFound(path);
}
std::string Audio::IdOf(std::string_view path) {
    throw EventNotFound(path);
}
Ptr<AudioInstance> Audio::CreateInstanceById(std::string_view id) {
    throw EventNotFound(id);
}
void Audio::PlayOneShot(std::string_view path, vec3) {
    throw EventNotFound(path);
}
AudioBus* Audio::Bus(std::string_view) {
    return nullptr;
}
void Audio::LoadBanks() {}

void AudioListener::WhenEnabled() {}
void AudioListener::WhenDisabled() {}

void AudioEmitter::Play() {}
void AudioEmitter::Stop() {}
bool AudioEmitter::IsPlaying() const {
    return false;
}
void AudioEmitter::WhenStarted() {}
void AudioEmitter::WhenEnabled() {}
void AudioEmitter::WhenDisabled() {}
void AudioEmitter::WhenDestroyed() {}
void AudioEmitter::OnTriggerEnter(SceneObject*) {}
void AudioEmitter::OnTriggerExit(SceneObject*) {}
void AudioEmitter::Handle(EmitterTrigger) {}

DESCRIBE(AudioListener) {
    type.Base<Component>();
    type.Summary("The ears: sounds have their places relative to it.");
}
DESCRIBE(AudioEmitter) {
    type.Base<Component>();
    type.Summary("Plays a sound event on its object.");
    type.Fields<&AudioEmitter::event, &AudioEmitter::playEvent, &AudioEmitter::stopEvent>();
    type.Methods<&AudioEmitter::Play, &AudioEmitter::Stop>();
}
}  // namespace engine
