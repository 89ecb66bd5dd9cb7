#include "presentation/audio_manager.h"

#include "engine/audio/audio.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {

void AudioManager::MuteAudio(bool isMute, const std::string& bus) {
    if (auto* found = GetWorld().Get<engine::Audio>().Bus(bus)) found->mute = isMute;
}
void AudioManager::SetAudioVolume(float volume, const std::string& bus) {
    if (auto* found = GetWorld().Get<engine::Audio>().Bus(bus)) found->volume = volume;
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
