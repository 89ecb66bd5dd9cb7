#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/maths.h"
#include "engine/physics/physics.h"
#include "engine/scene/asset.h"
#include "engine/scene/component.h"
#include "engine/scene/world.h"

/// Sound events: what plays is described in banks and started by the path of an event.
///
///     auto& audio = world.Get<Audio>();
///     Ptr<AudioInstance> steps = audio.CreateInstance("event:/Fx/Character/CharacterFootSteps/Boots");
///     steps->SetParameter("Surface", 2);
///     steps->AttachTo(&figure);             // follows it
///     steps->Start(), steps->Release();     // plays to its end, and is gone
///
/// Banks are readable files that travel in bundles, see bank.h. Events, buses and instances live
/// by the frame's clock: with or without a sound card, heard or not. What can't be heard, or finds no free voice, goes
/// on silently; the loudest `Audio::voices` are heard. Threads: main thread. Errors: an unknown path raises
/// EventNotFound; a missing or damaged sound file gives one warning and silence. Operations on an instance that is over
/// do nothing.
namespace engine {

struct EventNotFound : ScriptError {
    EventNotFound(std::string_view path, const std::vector<std::string>& known = {});
};

enum class PlaybackState : int { Playing = 0, Sustaining = 1, Stopped = 2, Starting = 3, Stopping = 4 };

class Audio;
class BankEvent;
namespace detail {
struct Sounding;
}  // namespace detail

/// What a bank says of an event.
class EventDescription : public Counted {
public:
    std::string path, id;     // "event:/Fx/Door", and its identifier, which stays when the path changes
    bool is3D = false;        // has a place in the world
    bool isSnapshot = false;  // changes the mix while it plays
    float length = 0;         // seconds of its longest sound; of a loop: of one round
    std::vector<std::string> parameters;
};

/// One playing, or waiting, event.
class AudioInstance : public Counted {
public:
    ~AudioInstance() override;
    /// Begins, also again after the end.
    void Start();
    void Stop(bool fade = true);
    /// It goes by itself once it has stopped; until then it can be used on.
    void Release();
    PlaybackState State() const;
    bool Valid() const;  // false once it was released and has stopped
    void SetParameter(std::string_view name, float value);
    float Parameter(std::string_view name) const;
    void SetVolume(float volume);
    void SetPosition(vec3 position);
    /// Follows the object from now on; stays where it was when the object goes.
    void AttachTo(SceneObject* object);
    const EventDescription& Description() const;

private:
    friend class Audio;
    explicit AudioInstance(std::shared_ptr<detail::Sounding> sounding);
    std::shared_ptr<detail::Sounding> sounding_;
};

class AudioBus {
public:
    bool mute = false;
    float volume = 1;
};

/// The world's sound: banks, buses, and all that plays.
class Audio {
public:
    static constexpr int voices = 64;

    explicit Audio(World& world);
    ~Audio();

    /// Raises EventNotFound.
    Ptr<EventDescription> Description(std::string_view path);
    Ptr<AudioInstance> CreateInstance(std::string_view path);
    std::string IdOf(std::string_view path);
    Ptr<AudioInstance> CreateInstanceById(std::string_view id);
    void PlayOneShot(std::string_view path, vec3 position = vec3(0));

    /// "bus:/Music"; none when no bank has it.
    AudioBus* Bus(std::string_view path);
    std::vector<std::string> BusNames() const;

    /// Takes over all banks that the open bundles hold; events that play go on.
    void LoadBanks();
    /// One more, or a newer one of its path.
    void AddEvent(const Ptr<BankEvent>& event);
    /// Plays on the machine's loudspeakers from now on; otherwise the samples are mixed and dropped.
    void UseSoundCard();
    /// Is handed each mix, left and right by turns, 48,000 a second, on the thread that mixes. None ends it.
    void Listen(std::function<void(const float* samples, size_t frames)> onMixed);

private:
    friend class AudioInstance;
    friend class AudioListener;
    struct Mix;
    Ptr<AudioInstance> Create(const Ptr<EventDescription>& event);
    std::unique_ptr<Mix> mix_;
    World& world_;
};

/// The ears: sounds have their places relative to it. Of several the newest counts.
class AudioListener : public Component {
public:
    void WhenEnabled() override;
    void WhenDisabled() override;
};

enum class EmitterTrigger : int {
    None,
    ObjectStart,
    ObjectDestroy,
    TriggerEnter,
    TriggerExit,
    TriggerEnter2D,
    TriggerExit2D,
    CollisionEnter,
    CollisionExit,
    CollisionEnter2D,
    CollisionExit2D,
    ObjectEnable,
    ObjectDisable,
};

/// Plays an event on its object, for scene files.
class AudioEmitter : public Component, public TriggerEvents {
public:
    std::string event;
    EmitterTrigger playEvent = EmitterTrigger::None, stopEvent = EmitterTrigger::None;

    void Play();
    void Stop();
    bool IsPlaying() const;

    void WhenStarted() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;
    void WhenTriggerEntered(Collider&) override { Handle(EmitterTrigger::TriggerEnter); }
    void WhenTriggerExited(Collider&) override { Handle(EmitterTrigger::TriggerExit); }

private:
    void Handle(EmitterTrigger happened);
    Ptr<AudioInstance> instance_;
};
}  // namespace engine
