/*
 * Keeps an object's sounds in lists and lets EachFrame settle what becomes of them: an ended sound
 * is dropped, or begun again after a pause if it loops. The Play methods create an instance, set
 * its parameters and hand it to AddAudio, whose id StopAudio and GetAudioDataById take later.
 * While drunkery holds a path, the earlier sounds wait in audiosTaven. PlayerAudioView adds
 * background music and a height parameter; AudioPlayer forwards to a view on its own object. An
 * unknown event leaves an entry without an instance, which the helpers accept.
 */
#include "presentation/audio_view.h"

#include <algorithm>
#include <cmath>

#include "core/game_log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"

namespace ZQ::FwGame {
using engine::AudioInstance;
using engine::LuaTable;
using engine::PlaybackState;
using engine::Ptr;
using engine::Transform;
using engine::vec3;
using Entites::EntityMainPlayer;

namespace {
// A missing instance counts as ended, and so does one that is still fading out. EachFrame may
// therefore drop or restart a sound before its fade is over.
bool HasEnded(const AudioInstance* instance) {
    PlaybackState state = instance ? instance->State() : PlaybackState::Stopped;
    return state == PlaybackState::Stopped || state == PlaybackState::Stopping;
}
bool HasEnded(const AudioView::AudioBase& entry) {
    return HasEnded(entry.instance.Get());
}
void Begin(const AudioView::AudioBase& entry) {
    if (entry.instance) entry.instance->Start();
}
void Silence(const AudioView::AudioBase& entry, bool fade) {
    if (entry.instance) entry.instance->Stop(fade);
}

// Each key of the table is read as a parameter name and its value as a float.
void Apply(AudioInstance* instance, const LuaTable& parameters) {
    if (!instance) return;
    parameters.ForEach([&](lua_State* L, int key, int value) {
        instance->SetParameter(engine::Read<std::string>(L, key), engine::Read<float>(L, value));
    });
}
void Apply(AudioInstance* instance, const AudioParameters& parameters) {
    if (!instance) return;
    for (auto& [name, value] : parameters) instance->SetParameter(name, value);
}

void LogMissing(const std::string& path) {
    Utility::GameLog::LogError("EventNotFoundException " + path);
}

/// None for an event that no bank has.
Ptr<AudioInstance> CreateAt(const std::string& path, vec3 place) {
    auto& audio = engine::World::Current().Get<engine::Audio>();
    Ptr<AudioInstance> made;
    try {
        made = audio.CreateInstance(path);
        // Only a 3D event gets a place. The instance is returned unstarted, so that callers can
        // set parameters first.
        if (made->Description().is3D) made->SetPosition(place);
    } catch (const std::exception&) {
        LogMissing(path);
    }
    return made;
}
Ptr<AudioInstance> CreateBound(const std::string& path, Transform* transform) {
    // A missing transform is the caller's mistake and raises an error, unlike a missing event,
    // which is only logged and gives null.
    if (!transform) throw engine::ScriptError("a bound sound wants a transform: " + path);
    Ptr<AudioInstance> made = CreateAt(path, transform->Position());
    if (made) made->AttachTo(&transform->Owner());
    return made;
}
}  // namespace

/// A loop that runs already takes the new instance and keeps its id.
int32_t AudioView::AddAudio(const std::string& path, Ptr<AudioInstance> instance, bool loop, float cd,
                            int32_t triggerId, int32_t soundType) {
    if (loop) {
        for (auto& entry : audios) {
            // Path, trigger id and sound type must all agree. StopAudio clears loop, so a stopped
            // entry is never taken over and the same sound gets a new id.
            if (entry->key != path || !entry->loop || entry->audioIdtrigger != triggerId ||
                entry->soundType != soundType)
                continue;
            Silence(*entry, true);
            // The pause in endtime is left as it is, so an instance that hasn't been started waits
            // out the rest of it.
            entry->instance = std::move(instance);
            entry->cdtime = cd;
            return entry->audioId;
        }
    }
    auto entry = std::make_shared<AudioData>();
    entry->key = path, entry->instance = std::move(instance);
    entry->audioId = ++audioCount, entry->audioIdtrigger = triggerId, entry->soundType = soundType;
    entry->loop = loop, entry->cdtime = cd;
    audios.push_back(std::move(entry));
    return audioCount;
}

// With a path in drunkery, each entry not yet stopped is noted in audiosTaven, then all are
// silenced and lose their loop. EachFrame soon removes them from audios, and the shared pointers
// in audiosTaven keep them alive. Once drunkery is empty, the noted entries return to audios with
// their old ids.
void AudioView::ApplyTavernRule() {
    if (!drunkery.empty()) {
        for (auto& entry : audios) {
            if (!entry->stopped && std::ranges::find(audiosTaven, entry) == audiosTaven.end())
                audiosTaven.push_back(entry);
            Silence(*entry, false);
            entry->loop = false;
        }
    } else if (!audiosTaven.empty()) {
        for (auto& entry : audiosTaven)
            if (std::ranges::find(audios, entry) == audios.end()) audios.push_back(entry);
        audiosTaven.clear();
        // Only loop is set here; EachFrame finds these entries ended and begins them. Stopped
        // entries and the walking sound's path stay out.
        for (auto& entry : audios) entry->loop = !entry->stopped && entry->key != audioplayerString;
    }
}

int32_t AudioView::PlayAudioAt(const std::string& path, float x, float y, float z, const LuaTable& luaParams, bool loop,
                               int32_t cd, int32_t triggerId, int32_t soundType) {
    // Type 2 silences the other sounds of this view. Any other type empties drunkery and so brings
    // them back.
    drunkery = soundType == 2 ? path : "";
    // Must come before AddAudio, or the new sound would be silenced along with the old ones.
    ApplyTavernRule();
    Ptr<AudioInstance> made = CreateAt(path, {x, y, z});
    Apply(made.Get(), luaParams);
    audiotriggerId = triggerId;
    // A loop isn't started here: EachFrame begins it once no pause is left.
    if (!loop && made) made->Start();
    return AddAudio(path, std::move(made), loop, float(cd), triggerId, soundType);
}

int32_t AudioView::PlayAudioAt(const std::string& path, float, float, float, const AudioParameters& floatParams,
                               bool loop, int32_t cd) {
    // Plays at the place of the view's own object and, unlike the overload above, starts loops at
    // once and leaves drunkery alone.
    Ptr<AudioInstance> made = CreateAt(path, GetTransform().Position());
    Apply(made.Get(), floatParams);
    if (made) made->Start();
    return AddAudio(path, std::move(made), loop, float(cd), 0, 0);
}

// The instance is attached to the transform's object and started at once, loop or not. With a
// pause of 0, a loop begins again in the first frame that finds it ended.
int32_t AudioView::PlayAudioBind(const std::string& path, Transform* transform, const LuaTable& luaParams, bool loop,
                                 int32_t soundType) {
    Ptr<AudioInstance> made = CreateBound(path, transform);
    Apply(made.Get(), luaParams);
    if (made) made->Start();
    return AddAudio(path, std::move(made), loop, 0, 0, soundType);
}
int32_t AudioView::PlayAudioBind(const std::string& path, Transform* transform, const AudioParameters& floatParams,
                                 bool loop) {
    Ptr<AudioInstance> made = CreateBound(path, transform);
    Apply(made.Get(), floatParams);
    if (made) made->Start();
    return AddAudio(path, std::move(made), loop, 0, 0, 0);
}

// All walking entries share this one instance. While it plays, a call gets it back unchanged,
// whatever path, transform or parameters it passes; only after its end is a new one made.
Ptr<AudioInstance> AudioView::WalkingInstance(const std::string& path, Transform* transform,
                                              const LuaTable& parameters) {
    if (HasEnded(audioplayerInstance.Get())) {
        audioplayerInstance = CreateBound(path, transform);
        Apply(audioplayerInstance.Get(), parameters);
    }
    return audioplayerInstance;
}

void AudioView::PlayerWalk(const std::string& path, Transform* transform, bool loop, float cd,
                           const LuaTable& luaParams) {
    audioplayerString = path;
    AudioMove entry;
    // Nothing is started here. EachFrame begins the entry, and it needs the stored transform and
    // parameters to make later instances.
    entry.key = path, entry.instance = WalkingInstance(path, transform, luaParams);
    entry.audioParams = luaParams, entry.loop = loop, entry.tran = transform, entry.cdtime = cd;
    audiomove.push_back(std::move(entry));
}

int32_t AudioView::PlayerMoving(const std::string& path) {
    if (isPlayerMoving(audioplayerInstance.Get()) || path == audioplayerString)
        for (AudioMove& entry : audiomove) entry.loop = false, Silence(entry, false);
    return 0;
}

// Injured sounds may overlap, since each call adds its own entry. EachFrame drops them as they
// end.
void AudioView::PlayingInjuredAudio(const std::string& path, Transform* transform) {
    audioInjured.push_back({{path, CreateBound(path, transform)}});
    Begin(audioInjured.back());
}
void AudioView::StoppingInjuredAudio() {
    for (AudioInjured& entry : audioInjured) Silence(entry, true);
    audioInjured.clear();
}

void AudioView::IsPlayUpLevel(const std::string& path, Transform* transform) {
    // The entry is made once and stays until the view is disabled. Later calls with its path
    // restart the same instance, but only after it has ended.
    if (audioLevel.empty()) audioLevel.push_back({{path, CreateBound(path, transform)}});
    auto silent = std::ranges::find_if(audioLevel, [&](auto& entry) { return entry.key == path && HasEnded(entry); });
    if (silent != audioLevel.end()) Begin(*silent);
}

int32_t AudioView::StopAudio(int32_t id) {
    if (audios.empty()) return 0;
    // An id equal to the last trigger id counts as a trigger. If that is 7, StopAudio(7) fades out
    // every entry with trigger 7; otherwise it cuts off the one sound whose own id is 7.
    const bool byTrigger = id == audiotriggerId;
    for (auto& entry : audios) {
        if ((byTrigger ? entry->audioIdtrigger : entry->audioId) != id) continue;
        Silence(*entry, byTrigger);
        entry->loop = false, entry->stopped = true;
    }
    if (!byTrigger) {
        // Without this the tavern rule would later put the stopped sound back into audios.
        std::erase_if(audiosTaven, [&](auto& entry) { return entry->audioId == id; });
    } else if (!drunkery.empty()) {
        drunkery.clear();
        // Runs after the loop above, because it reads the stopped marks to decide what may loop
        // again.
        ApplyTavernRule();
    }
    return 0;
}

void AudioView::StopAllMusic() {
    // The stopped mark keeps ApplyTavernRule from turning loop back on.
    for (auto& entry : audios) Silence(*entry, true), entry->loop = false, entry->stopped = true;
}

// The list owns the entry and EachFrame may erase it, so don't keep the pointer beyond the frame.
AudioView::AudioData* AudioView::GetAudioDataById(int32_t id) {
    for (size_t i = audios.size(); i-- > 0;)
        if (audios[i]->audioId == id) return audios[i].get();
    return nullptr;
}
AudioInstance* AudioView::GetEventById(int32_t id) {
    AudioData* entry = GetAudioDataById(id);
    // Tells an unknown id from an entry whose event was missing: both return null, but only the
    // second sets isInstance to true.
    isInstance = entry != nullptr;
    return entry ? entry->instance.Get() : nullptr;
}
bool AudioView::isPlaying(const AudioInstance* instance) const {
    return !HasEnded(instance);
}
Ptr<engine::EventDescription> AudioView::GetDescription(const std::string& path) {
    return GetWorld().Get<engine::Audio>().Description(path);
}
bool AudioView::CheckIs3D(const std::string& path) {
    return GetDescription(path)->is3D;
}
bool AudioView::CheckIsSnapshot(const std::string& path) {
    return GetDescription(path)->isSnapshot;
}

void AudioView::EachFrame(float seconds) {
    // Goes backwards, so that erasing an entry doesn't shift those still to be visited.
    for (size_t i = audios.size(); i-- > 0;) {
        AudioData& entry = *audios[i];
        // The pause counts only after the sound has ended. With cdtime 2 and frames of 0.5
        // seconds, four frames bring endtime to 0 and the fifth begins the sound again.
        if (!HasEnded(entry)) continue;
        if (!entry.loop)
            audios.erase(audios.begin() + ptrdiff_t(i));
        else if (entry.endtime > 0)
            entry.endtime -= seconds;
        else
            Begin(entry), entry.endtime = entry.cdtime;
    }
    for (size_t i = 0; i < audiomove.size(); ++i) {
        AudioMove& entry = audiomove[i];
        if (!HasEnded(entry)) continue;
        // A looping entry also goes when its transform no longer exists, as there is nothing left
        // to attach a new instance to.
        if (!entry.loop || !entry.tran) {
            audiomove.erase(audiomove.begin() + ptrdiff_t(i));
        } else if (entry.endtime > 0) {
            entry.endtime -= seconds;
        } else {
            entry.instance = WalkingInstance(entry.key, entry.tran.Get(), entry.audioParams);
            Begin(entry);
            entry.endtime = entry.cdtime;
        }
    }
    std::erase_if(audioInjured, [](auto& entry) { return HasEnded(entry); });
}

void AudioView::WhenDisabled() {
    // What can't end by itself ends with its last holder.
    audios.clear(), audiosTaven.clear(), audioLevel.clear(), audioInjured.clear(), audiomove.clear();
    audioplayerInstance = nullptr;
}

// --- the main player ------------------------------------------------------------------------------------------------

void PlayerAudioView::PlayBGMusic(const std::string& path, const LuaTable& luaParams) {
    // The same path again only updates the parameters, so the music doesn't start over.
    if (path != curPath) {
        StopBGMusic();
        auto& audio = GetWorld().Get<engine::Audio>();
        try {
            bgMusic = audio.CreateInstanceById(audio.IdOf(path));
            bgMusic->Start();
        } catch (const engine::EventNotFound&) {
            LogMissing(path);
        }
        // Set even when the event is missing, so repeated calls log it once. An error of another
        // kind leaves before this line, and the next call tries again.
        curPath = path;
    }
    Apply(bgMusic.Get(), luaParams);
}
bool PlayerAudioView::StopBGMusic() {
    if (bgMusic) bgMusic->Stop(true);
    bgMusic = nullptr;
    curPath.clear();
    return true;
}
void PlayerAudioView::KillBGMusic() {
    if (bgMusic) bgMusic->Stop(false);
    bgMusic = nullptr;
    curPath.clear();
}
bool PlayerAudioView::isBGMPlaying() const {
    // Reads the state that EachFrame stored last, so a change made since then shows only after the
    // next frame.
    return bgmPlaybackState != PlaybackState::Stopped && bgmPlaybackState != PlaybackState::Stopping;
}

void PlayerAudioView::SetAudioBoundHeight(int32_t id, float sourceHeight) {
    AudioData* entry = GetAudioDataById(id);
    // 3D sounds and snapshots are refused; the height parameter is for flat sounds, which have no
    // place of their own.
    if (!entry || CheckIs3D(entry->key) || CheckIsSnapshot(entry->key)) return;
    entry->boundHeight = true;
    entry->height = sourceHeight;
}

void PlayerAudioView::EachFrame(float seconds) {
    // Comes first, so that entries that have ended for good are gone before heights are sent.
    AudioView::EachFrame(seconds);
    bgmPlaybackState = bgMusic ? bgMusic->State() : PlaybackState::Stopped;
    if (bgMusic && HasEnded(bgMusic.Get())) {
        if (actionBGMStopped) {
            // The music is forgotten before the callback, which may then start the same path again
            // through PlayBGMusic. Without a callback the music simply repeats.
            bgMusic = nullptr;
            curPath.clear();
            actionBGMStopped();
        } else {
            bgMusic->Start();
        }
    }
    auto* player = EntityMainPlayer::p.Get();
    if (!player) return;
    const float playerHeight = player->GetTransform().Position().y;
    for (auto& entry : audios) {
        const float height = playerHeight - entry->height;
        // Sends a height only when it differs by more than 2 from the one sent last. With a source
        // at 10 and 5 already sent, a player at 16.5 gives 6.5 and changes nothing; at 17.5 the
        // value 7.5 is sent.
        if (!entry->boundHeight || !entry->instance || std::abs(height - entry->curHeightOffset) <= 2) continue;
        entry->curHeightOffset = height;
        entry->instance->SetParameter("height", height);
    }
}

void PlayerAudioView::WhenDestroyed() {
    KillBGMusic();
    AudioView::WhenDestroyed();
}

// --- for any object -------------------------------------------------------------------------------------------------

AudioView* AudioPlayer::View() {
    // Takes the view that is already on the object, if there is one, so ids and lists are shared
    // with its other users.
    if (!_audioView) _audioView = Owner().GetOrAddComponent<AudioView>();
    return _audioView.Get();
}
int32_t AudioPlayer::PlayAudio(const std::string& path, const LuaTable& luaParams, bool loop) {
    vec3 place = GetTransform().Position();
    return PlayAudioAt(path, place.x, place.y, place.z, luaParams, loop, 0, 0);
}
int32_t AudioPlayer::PlayAudioAt(const std::string& path, float x, float y, float z, const LuaTable& luaParams,
                                 bool loop, int32_t cd, int32_t triggerId) {
    AudioView* view = View();
    // -1 means that there was no view to play on; an unknown event still gets an ordinary id.
    return view ? view->PlayAudioAt(path, x, y, z, luaParams, loop, cd, triggerId, 0) : -1;
}
int32_t AudioPlayer::PlayAudioBind(const std::string& path, const LuaTable& luaParams, bool loop) {
    AudioView* view = View();
    return view ? view->PlayAudioBind(path, &GetTransform(), luaParams, loop, 1) : -1;
}
void AudioPlayer::StopAudioById(int32_t id) {
    if (AudioView* view = View()) view->StopAudio(id);
}

void StudioData::WhenCreated() {
    auto* emitter = Owner().GetOrAddComponent<engine::AudioEmitter>();
    bool enabled = emitter->Enabled();
    // Switched off while its fields change, so that it can't act on an event or trigger that is
    // only half set. One that was off before stays off.
    emitter->SetEnabled(false);
    emitter->event = Event;
    emitter->playEvent = engine::EmitterTrigger(playEvent);
    emitter->stopEvent = engine::EmitterTrigger(stopEvent);
    emitter->SetEnabled(enabled);  // which it may wait for
}

DESCRIBE(AudioView) {
    type.Base<Core::UIPage>();
    type.Summary("The sounds of one entity.");
    // The casts pick the overloads that take a LuaTable; those with AudioParameters are not
    // described.
    type.Method<static_cast<int32_t (AudioView::*)(const std::string&, float, float, float, const LuaTable&, bool,
                                                   int32_t, int32_t, int32_t)>(&AudioView::PlayAudioAt)>("PlayAudioAt");
    type.Method<static_cast<int32_t (AudioView::*)(const std::string&, Transform*, const LuaTable&, bool, int32_t)>(
        &AudioView::PlayAudioBind)>("PlayAudioBind");
    type.Methods<&AudioView::PlayerWalk, &AudioView::PlayerMoving, &AudioView::PlayingInjuredAudio,
                 &AudioView::StoppingInjuredAudio, &AudioView::IsPlayUpLevel, &AudioView::StopAudio,
                 &AudioView::StopAllMusic, &AudioView::InitAudio, &AudioView::CheckIs3D, &AudioView::CheckIsSnapshot>();
}
DESCRIBE(PlayerAudioView) {
    type.Base<AudioView>();
    type.Summary("The main player's sounds, with the background music.");
    type.Methods<&PlayerAudioView::PlayBGMusic, &PlayerAudioView::StopBGMusic, &PlayerAudioView::KillBGMusic,
                 &PlayerAudioView::SetAudioBoundHeight>();
    type.Properties<&PlayerAudioView::isBGMPlaying>();
}
DESCRIBE(AudioPlayer) {
    type.Base<engine::Component>();
    type.Summary("Sounds of any object, panels included.");
    type.Methods<&AudioPlayer::PlayAudio, &AudioPlayer::PlayAudioAt, &AudioPlayer::PlayAudioBind,
                 &AudioPlayer::StopAudioById>();
}
DESCRIBE(StudioData) {
    type.Base<engine::Component>();
    type.Summary("Puts an emitter of a sound event on its object.");
    type.Fields<&StudioData::Event, &StudioData::playEvent, &StudioData::stopEvent>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::AudioView::audios);
GROWS(ZQ::FwGame::AudioView::audiosTaven);
GROWS(ZQ::FwGame::AudioView::audioLevel);
GROWS(ZQ::FwGame::AudioView::audioInjured);
GROWS(ZQ::FwGame::AudioView::audiomove);
