/*
 * Looks up mixer buses by path to mute or scale them, and starts single sounds without keeping
 * hold of them. Both bus methods go through FindBus and do nothing when it returns null.
 */
#include "presentation/audio_manager.h"

#include <algorithm>

#include "core/game_log.h"
#include "engine/audio/audio.h"
#include "engine/base/text.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

// The set only limits the warning to one for each path. The lookup itself is repeated on every
// call, so a bus that turns up later is still found.
engine::AudioBus* AudioManager::FindBus(const std::string& path) {
    auto& audio = GetWorld().Get<engine::Audio>();
    engine::AudioBus* found = audio.Bus(path);
    if (!found && missing_.insert(path).second)
        Utility::GameLog::LogWarning("找不到" + path + engine::DidYouMean(path, audio.BusNames()));
    return found;
}
void AudioManager::MuteAudio(bool isMute, const std::string& bus) {
    if (auto* found = FindBus(bus)) found->mute = isMute;
}
void AudioManager::SetAudioVolume(float volume, const std::string& bus) {
    // Negative volumes become 0, but nothing caps the top: -0.5 gives 0 and 1.5 stays 1.5.
    if (auto* found = FindBus(bus)) found->volume = std::max(0.0f, volume);
}
void AudioManager::PlayOneShot(const std::string& audioEvent) {
    GetWorld().Get<engine::Audio>().PlayOneShot(audioEvent);
}
void AudioManager::OnMessage(Core::IMessage& message) {
    message.SetHandled(false);
}

DESCRIBE(AudioManager) {
    type.Base<Core::UIPage>();
    type.Summary("The buses of the mix, and sounds that belong to no entity.");
    type.Methods<&AudioManager::MuteAudio, &AudioManager::SetAudioVolume, &AudioManager::PlayOneShot,
                 &AudioManager::OnMessage>();
    type.States<&AudioManager::msgList>();
    type.Statics<&AudioManager::musicMute, &AudioManager::soundMute, &AudioManager::audioVolume>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::AudioManager::msgList);
GROWS(ZQ::Mgr::AudioManager::missing_);
