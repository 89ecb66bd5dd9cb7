#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "engine/animation/clip_player.h"

/// Clips move the object "ShakeTarget"; the camera follows its way, less the further away it is.
namespace ZQ::FwGame {

void CameraView::UpdateShake() {
    if (forbidShake || !shakeTarget || !cameraTransform || !cameraData) return;
    float scale = cameraData->shakeScaleCurve.Evaluate(currentDistance);
    vec3 way = shakeTarget->LocalPosition() * scale;
    if (playerBody) {
        // Half as authored, half as the player's body stands to the view; a shake keeps its side.
        float turn = playerEuler - GetTransform().LocalEuler().y;
        vec3 side = engine::FromEuler({0, turn, 0}) * vec3(way.x, 0, 0);
        float x = way.x * 0.5f;
        if (side.x != 0) x = way.x * side.x > 0 ? x + side.x * 0.5f : side.x * 0.5f - x;
        way = {x, way.y, way.z + side.z};
    }
    cameraTransform->SetLocalPosition(way + rightPopVec3);
    cameraTransform->SetLocalRotation(engine::Lerp(engine::identity, shakeTarget->LocalRotation(), scale));
}
void CameraView::setOffset(float x, float y, float z) {
    rightPopVec3 = {x, y, z};
    UpdateShake();
}

void CameraView::OnShake(Core::IMessage& message) {
    if (!Enabled()) return;
    message.SetHandled(true);
    std::string clip = message.body().IsText() ? message.body().Text() : "";
    if (clip.empty() || !shakeAni) return;
    SetPlayerEuler();
    engine::ClipAsset* found = shakeAni->GetClip(clip);
    if (!found) return;
    shakeAni->Play(clip);
    SortPlatesLater(found->Length());
}
void CameraView::OnShakeStop(Core::IMessage& message) {
    message.SetHandled(true);
    if (shakeAni) shakeAni->Stop();
}

void CameraView::StopShake() {
    if (cameraTransform) {
        cameraTransform->SetLocalPosition(vec3(0));
        cameraTransform->SetLocalRotation(engine::identity);
    }
    forbidShake = true;
}
engine::ClipPlayer& CameraView::LendClips() {
    auto* clips = Owner().GetOrAddComponent<engine::ClipPlayer>();
    clips->SetEnabled(true);
    return *clips;
}
void CameraView::TakeClipsBack() {
    if (auto* clips = Owner().GetComponent<engine::ClipPlayer>()) {
        clips->Stop();
        clips->SetEnabled(!isStopCal);
    }
    if (shakeTarget) shakeTarget->SetLocal(vec3(0), engine::identity, vec3(1));
    StopShake();
    ResumeShake();
    UpdateShake();
}
void CameraView::SetPlayerBody() {
    auto* player = Player();
    Object* body = player ? player->Child("PlayerBody") : nullptr;
    playerBody = body ? &body->GetTransform() : nullptr;
}
void CameraView::SetPlayerEuler() {
    if (!playerBody) SetPlayerBody();
    if (playerBody) playerEuler = playerBody->LocalEuler().y;
}
}  // namespace ZQ::FwGame
