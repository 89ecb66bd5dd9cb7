/*
 * Plays camera shakes by clip name when messages ask for them, and copies the local pose of
 * ShakeTarget to Camera whenever UpdateShakePosition is called.
 */
#include "camera/shake_helper.h"

#include "engine/animation/clip_player.h"
#include "engine/script/describe.h"

void ShakeHelper::WhenCreated() {
    anim = Owner().GetComponent<engine::ClipPlayer>();
    cameraTransform = GetTransform().Find("Camera");
    shakeTarget = GetTransform().Find("ShakeTarget");
    // The first helper stays; a later one destroys itself and leaves instance unchanged.
    if (instance && instance != this)
        engine::Destroy(this);
    else
        instance = this;
}
void ShakeHelper::UpdateShakePosition() {
    if (!cameraTransform || !shakeTarget) return;
    cameraTransform->SetLocalPosition(shakeTarget->LocalPosition());
    cameraTransform->SetLocalRotation(shakeTarget->LocalRotation());
}
void ShakeHelper::PlayAnimClip(const std::string& name) {
    if (anim && !name.empty()) anim->PlayNow(name);
}
// Only the target's position goes back to zero, and the camera takes it over at the next
// UpdateShakePosition.
void ShakeHelper::StopTargetAnim() {
    if (anim) anim->Stop();
    if (shakeTarget) shakeTarget->SetLocalPosition(engine::vec3(0));
}

// Keeps the name without playing it; a missing key leaves it empty.
void ShakeHelper::OnSelect(ZQ::Core::IMessage& message) {
    targetAnimName = message.body().Table().Get("camAnimSelectName", "");
    message.SetHandled(true);
}
void ShakeHelper::OnShake(ZQ::Core::IMessage& message) {
    // A body that isn't text plays nothing, but the message still counts as handled.
    if (message.body().IsText()) PlayAnimClip(message.body().Text());
    message.SetHandled(true);
}
const ZQ::Core::MessageTable& ShakeHelper::Handlers() const {
    static const ZQ::Core::MessageTable table{{"CAMERASHAKE_ANIM_SELECT", &ShakeHelper::OnSelect},
                                              {"CAMERA_SHAKE", &ShakeHelper::OnShake}};
    return table;
}

DESCRIBE(ShakeHelper) {
    type.Base<ZQ::Core::UIPage>();
    type.Summary("Shakes the camera of a scene without a player.");
    type.States<&ShakeHelper::targetAnimName>();
}
