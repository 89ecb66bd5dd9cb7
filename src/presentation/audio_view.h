#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/audio/audio.h"

/// The sounds of one entity: at points, bound to a transform, steps, hurts, level-ups, and tavern music that puts the
/// others aside while it plays. Each frame it starts loops again after their cool-down and drops what has finished.
/// Threads: main thread. Errors: an unknown event is logged and plays as silence; queries for descriptions raise
/// EventNotFound.
/// Example: int id = view->PlayAudioAt("event:/Fx/Fountain", 3, 0, 7, {}, true, 0, 0, 0);  view->StopAudio(id);
namespace ZQ::FwGame {

using AudioParameters = std::map<std::string, float>;

class AudioView : public Core::UIPage {
public:
    struct AudioBase {
        std::string key;
        engine::Ptr<engine::AudioInstance> instance;
    };
    struct AudioData : AudioBase {
        int32_t audioId = 0, audioIdtrigger = 0;
        int32_t soundType = 0;  // 2: tavern music
        bool boundHeight = false;
        float height = 0, curHeightOffset = 0;
        bool loop = false;
        float cdtime = 0, endtime = 0;
        bool stopped = false;  // by a call: it doesn't come back when the tavern music ends
    };
    struct AudioLevel : AudioBase {};
    struct AudioInjured : AudioBase {};
    struct AudioMove : AudioBase {
        engine::LuaTable audioParams;
        bool loop = false;
        engine::Ref<engine::Transform> tran;
        float cdtime = 0, endtime = 0;
    };

    /// All of these answer the sound's id.
    int32_t PlayAudioAt(const std::string& path, float x, float y, float z, const engine::LuaTable& luaParams,
                        bool loop, int32_t cd, int32_t triggerId, int32_t soundType);
    /// At the view's own position.
    int32_t PlayAudioAt(const std::string& path, float x, float y, float z, const AudioParameters& floatParams,
                        bool loop, int32_t cd);
    int32_t PlayAudioBind(const std::string& path, engine::Transform* transform, const engine::LuaTable& luaParams,
                          bool loop, int32_t soundType);
    int32_t PlayAudioBind(const std::string& path, engine::Transform* transform, const AudioParameters& floatParams,
                          bool loop);
    void PlayerWalk(const std::string& path, engine::Transform* transform, bool loop, float cd,
                    const engine::LuaTable& luaParams);
    int32_t PlayerMoving(const std::string& path);
    void PlayingInjuredAudio(const std::string& path, engine::Transform* transform);
    void StoppingInjuredAudio();
    void IsPlayUpLevel(const std::string& path, engine::Transform* transform);
    /// By trigger id or by the id that the start answered; always 0, the success of the sound layer.
    int32_t StopAudio(int32_t id);
    void StopAllMusic();
    void InitAudio() {}

    AudioData* GetAudioDataById(int32_t id);
    engine::AudioInstance* GetEventById(int32_t id);
    bool isPlaying(const engine::AudioInstance* instance) const;
    bool isPlayerMoving(const engine::AudioInstance* instance) const { return isPlaying(instance); }
    engine::Ptr<engine::EventDescription> GetDescription(const std::string& path);
    bool CheckIs3D(const std::string& path);
    bool CheckIsSnapshot(const std::string& path);

    void EachFrame(float seconds) override;
    void WhenDisabled() override;

    bool isInstance = true;
    int32_t audiotriggerId = 0;
    engine::Ptr<engine::AudioInstance> audioplayerInstance;
    std::string audioplayerString, drunkery;
    int32_t audioCount = 0;
    // Entries are shared: tavern music puts the running ones aside while the poll drops them from the first list.
    std::vector<std::shared_ptr<AudioData>> audios, audiosTaven;
    std::vector<AudioLevel> audioLevel;
    std::vector<AudioInjured> audioInjured;
    std::vector<AudioMove> audiomove;

private:
    int32_t AddAudio(const std::string& path, engine::Ptr<engine::AudioInstance> instance, bool loop, float cd,
                     int32_t triggerId, int32_t soundType);
    void ApplyTavernRule();
    /// The one that plays; after its end a new one.
    engine::Ptr<engine::AudioInstance> WalkingInstance(const std::string& path, engine::Transform* transform,
                                                       const engine::LuaTable& parameters);
};

/// The main player's: background music, and sounds that know how high the player stands.
class PlayerAudioView : public AudioView {
public:
    void PlayBGMusic(const std::string& path, const engine::LuaTable& luaParams);
    bool StopBGMusic();
    void KillBGMusic();
    bool isBGMPlaying() const;
    void SetAudioBoundHeight(int32_t id, float sourceHeight);

    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

    engine::Ptr<engine::AudioInstance> bgMusic;
    std::string curPath;
    engine::PlaybackState bgmPlaybackState = engine::PlaybackState::Stopped;
    /// Called once when the music has ended by itself; without it the music begins again.
    std::function<void()> actionBGMStopped;
};

/// The same services for any object, panels included.
class AudioPlayer : public engine::Component {
public:
    int32_t PlayAudio(const std::string& path, const engine::LuaTable& luaParams, bool loop);
    int32_t PlayAudioAt(const std::string& path, float x, float y, float z, const engine::LuaTable& luaParams,
                        bool loop, int32_t cd, int32_t triggerId);
    int32_t PlayAudioBind(const std::string& path, const engine::LuaTable& luaParams, bool loop);
    void StopAudioById(int32_t id);

    engine::Ref<AudioView> _audioView;

private:
    AudioView* View();
};

/// Puts an emitter on its object.
class StudioData : public engine::Component {
public:
    std::string Event;
    int32_t playEvent = 0, stopEvent = 0;  // values of engine::EmitterTrigger
    void WhenCreated() override;
};
}  // namespace ZQ::FwGame
