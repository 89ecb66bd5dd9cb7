#pragma once
#include <set>
#include <string>
#include <vector>

#include "core/ui_page.h"

/// Mutes and scales buses, and plays single sounds that belong to no entity.
/// Threads: main thread. Errors: a bus that no bank has is logged once and changes nothing; an unknown event raises
/// EventNotFound. Example: AppFacade::audioManager()->SetAudioVolume(0.5f, "bus:/Music");
namespace engine {
class AudioBus;
}
namespace ZQ::Mgr {

class AudioManager : public Core::UIPage {
public:
    static inline bool musicMute = false, soundMute = false;
    static inline float audioVolume = 1;
    std::vector<std::string> msgList{"MSG_SETTING_INITIALIZED", "backGroundMusic", "gameSoundEffect", "characterVoice"};

    void MuteAudio(bool isMute, const std::string& bus);
    void SetAudioVolume(float volume, const std::string& bus);
    void PlayOneShot(const std::string& audioEvent);

    std::vector<std::string> messages() override { return msgList; }
    /// Leaves all of them to other receivers.
    void OnMessage(Core::IMessage& message) override;

private:
    engine::AudioBus* FindBus(const std::string& path);
    std::set<std::string> missing_;  // buses that have been asked for in vain
};
}  // namespace ZQ::Mgr
