// An entity's sounds: handed on to its audio view.
#include "core/app_facade.h"
#include "engine/scene/world.h"
#include "entities/display_entity.h"

namespace ZQ::Entites {

using engine::Value;
static constexpr int entitySound = 1;  // the kind of what sounds bound to it

void DisplayEntity::AddAudioView(std::string_view name) {
    const engine::Type* type = engine::FindType(name);
    if (audioView || !type || !positionAgent) return;
    audioView = positionAgent->GetComponent(*type);
    if (!audioView) audioView = positionAgent->AddComponent(*type);
}
Value DisplayEntity::Sound(const char* operation, const std::vector<Value>& arguments) const {
    return audioView ? engine::CallByName(*audioView, operation, arguments) : Value();
}

void DisplayEntity::CreateAudioView() {
    AddAudioView("ZQ.FwGame.AudioView");
}
int DisplayEntity::PlayAudio(const std::string& audio, const LuaTable& audioParams, bool loop) {
    return PlayAudioBind(audio, audioParams, loop);
}
int DisplayEntity::PlayAudioBind(const std::string& audio, const LuaTable& audioParams, bool loop) {
    return int(Sound("PlayAudioBind", {audio, model(), audioParams, loop, entitySound}).Int(-1));
}
int DisplayEntity::PlayAudioAt(const std::string& audio, vec3 at, const LuaTable& audioParams, bool loop, int cd,
                               int triggerId, int soundtype) {
    return int(Sound("PlayAudioAt", {audio, at.x, at.y, at.z, audioParams, loop, cd, triggerId, soundtype}).Int(-1));
}
void DisplayEntity::StopPlayerMoving(const std::string& audio) {
    Sound("PlayerMoving", {audio});
}
void DisplayEntity::PlayerWalkAudio(const std::string& audio, bool loop, float cd, const LuaTable& audioParams) {
    Sound("PlayerWalk", {audio, model(), loop, cd, audioParams});
}
void DisplayEntity::StopMusic() {
    Sound("StopAllMusic");
}
void DisplayEntity::StoppingInjured() {
    Sound("StoppingInjuredAudio");
}
void DisplayEntity::PlayingInjured(const std::string& audio) {
    Sound("PlayingInjuredAudio", {audio, model()});
}
void DisplayEntity::PlayLevel(const std::string& audio) {
    Sound("IsPlayUpLevel", {audio, model()});
}
void DisplayEntity::StopAudioById(int audioId) {
    Sound("StopAudio", {audioId});
}
void DisplayEntity::PlaySpecifiedAudio(const std::string& audio) {
    PlayAudioAt(audio, GetClientPos(), {}, false, 0, 0, 0);
}

void DisplayEntity::PlayFootsteps(const std::string& foot) {
    if (!audioView || !positionAgent) return;
    vec3 at = GetClientPos();
    LuaTable step = Core::Facade::AskManager("FootstepsManager", "getFootstepInfo", {at.x, at.z}).Table();
    if (!step) return;
    LuaTable parameters = step.Home()->NewTable();
    parameters.Set("Surface", ReadField(step, "surface", 0.0f));
    PlayAudioAt(ReadField(step, "sound", ""), at, parameters, false, 0, 0, 0);
    onPlaySteps(foot);
}
}  // namespace ZQ::Entites
