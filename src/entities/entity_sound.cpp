// An entity's sounds: handed on to its audio view.
#include "core/app_facade.h"
#include "entities/display_entity.h"
#include "entities/footsteps_manager.h"
#include "presentation/audio_view.h"

namespace ZQ::Entites {

static constexpr int entitySound = 1;  // the kind of what sounds bound to it

void DisplayEntity::CreateAudioView() {
    // Makes the view once and needs the agent to carry it. Called without an agent it does nothing
    // and can be called again later.
    if (!audioView && positionAgent) audioView = positionAgent->GetOrAddComponent<FwGame::AudioView>();
}
static engine::Transform* PlaceOf(const Ref<SceneObject>& object) {
    return object ? &object->GetTransform() : nullptr;
}

int DisplayEntity::PlayAudio(const std::string& audio, const LuaTable& audioParams, bool loop) {
    return PlayAudioBind(audio, audioParams, loop);
}
int DisplayEntity::PlayAudioBind(const std::string& audio, const LuaTable& audioParams, bool loop) {
    // The sound is bound to the agent's transform. The result is -1 when there is no audio view,
    // here as in PlayAudioAt.
    return audioView ? audioView->PlayAudioBind(audio, PlaceOf(positionAgent), audioParams, loop, entitySound) : -1;
}
int DisplayEntity::PlayAudioAt(const std::string& audio, vec3 at, const LuaTable& audioParams, bool loop, int cd,
                               int triggerId, int soundtype) {
    return audioView ? audioView->PlayAudioAt(audio, at.x, at.y, at.z, audioParams, loop, cd, triggerId, soundtype)
                     : -1;
}
void DisplayEntity::StopPlayerMoving(const std::string& audio) {
    if (audioView) audioView->PlayerMoving(audio);
}
void DisplayEntity::PlayerWalkAudio(const std::string& audio, bool loop, float cd, const LuaTable& audioParams) {
    if (audioView) audioView->PlayerWalk(audio, PlaceOf(positionAgent), loop, cd, audioParams);
}
void DisplayEntity::StopMusic() {
    if (audioView) audioView->StopAllMusic();
}
void DisplayEntity::StoppingInjured() {
    if (audioView) audioView->StoppingInjuredAudio();
}
void DisplayEntity::PlayingInjured(const std::string& audio) {
    if (audioView) audioView->PlayingInjuredAudio(audio, PlaceOf(positionAgent));
}
void DisplayEntity::PlayLevel(const std::string& audio) {
    if (audioView) audioView->IsPlayUpLevel(audio, PlaceOf(positionAgent));
}
void DisplayEntity::StopAudioById(int audioId) {
    // Takes the number that a play method returned; without an audio view there is nothing to
    // stop.
    if (audioView) audioView->StopAudio(audioId);
}
void DisplayEntity::PlaySpecifiedAudio(const std::string& audio) {
    // Hands over the coordinates of this moment instead of the agent's transform, which
    // PlayAudioBind uses.
    PlayAudioAt(audio, GetClientPos(), {}, false, 0, 0, 0);
}

void DisplayEntity::PlayFootsteps(const std::string& foot) {
    Mgr::FootstepsManager* ground = AppFacade::footstepsManager();
    // Steps need both a view to sound through and a manager that knows the ground.
    if (!audioView || !ground) return;
    vec3 at = GetClientPos();
    Mgr::FootstepsManager::Footsteps* step = ground->getFootstepInfo(at.x, at.z);
    // Ground without a record is silent, and onPlaySteps is not told of the step either.
    if (!step) return;
    // The record holds one sound and a number for the surface. The number travels as the Surface
    // parameter, so one event can sound different on grass and on stone.
    audioView->PlayAudioAt(step->sound, at.x, at.y, at.z, FwGame::AudioParameters{{"Surface", step->surface}}, false,
                           0);
    onPlaySteps(foot);
}
}  // namespace ZQ::Entites
