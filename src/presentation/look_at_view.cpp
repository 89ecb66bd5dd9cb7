#include "presentation/look_at_view.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

using engine::Transform;
using engine::vec3;

static constexpr vec3 ahead(0, 0, 1);

void LookAtView::SetAnimator(engine::Animator* animator) {
    anim = animator;
    if (!animator) return;
    lookAtLayer = animator->LayerIndex("LookAtLayer");
    // The head comes with the model: the nearest to it that the skeleton has. An earlier one may be somebody else's.
    if (!lookFrom || !lookFrom->IsChildOf(&GetTransform()))
        if (auto* head = animator->Owner().FindBelow("Bip001 Head")) lookFrom = &head->GetTransform();
}
void LookAtView::SetEyeballs(engine::SceneObject* eyeballObject) {
    ResetEyeballLookAt();
    eyeballs.clear(), defaultEyeballsAngles.clear();
    if (!eyeballObject) return;
    for (auto* renderer : eyeballObject->GetComponentsBelow<engine::MeshRenderer>(true))
        if (Transform* eye = renderer->GetTransform().Parent()) {
            eyeballs.push_back(eye);
            defaultEyeballsAngles.push_back(eye->LocalEuler());
        }
}
void LookAtView::ResetEyeballLookAt() {
    for (size_t i = 0; i < eyeballs.size(); ++i)
        if (eyeballs[i]) eyeballs[i]->SetLocalEuler(defaultEyeballsAngles[i]);
}
void LookAtView::SetLookAtCamera(engine::Camera* camera, float angle, float) {
    targetCamera = camera;
    lookAtCameraAngle = angle;
}
void LookAtView::SetLookAtTarget(Transform* target, float angle, float range) {
    targetSelected = target;
    lookAtTargetRange2 = range * range;
    lookAtTargetAngle = angle;
}

void LookAtView::ChooseTarget() {
    lookTo = nullptr;
    if (targetCamera && inCameraCloseShot) {
        lookTo = &targetCamera->GetTransform();
        angleThreshold = lookAtCameraAngle;
    } else if (targetSelected) {
        vec3 way = targetSelected->Position() - lookFrom->Position();
        if (glm::dot(way, way) >= lookAtTargetRange2) return;
        lookTo = targetSelected;
        angleThreshold = lookAtTargetAngle;
    }
}

void LookAtView::EachFrame(float seconds) {
    if (!anim || lookAtLayer < 0 || !lookFrom) return;
    ChooseTarget();
    bool follows = bool(lookTo);
    if (follows) {
        lookDirTarget = engine::Normalized(GetTransform().DirectionToLocal(lookTo->Position() - lookFrom->Position()));
        if (!inCameraCloseShot) lookDirTarget.y = 0;
        follows = engine::Angle(lookDirTarget, ahead) < angleThreshold;
    }
    if (!follows) lookDirTarget = ahead;
    lookDirCurrent =
        engine::SmoothDamp(lookDirCurrent, lookDirTarget, lookDirVelocity, follows ? lookAtSmoothTime : resetSmoothTime,
                           std::numeric_limits<float>::infinity(), seconds);
    vec3 across = engine::ProjectOnPlane(lookDirCurrent, ahead);
    float around = engine::Angle(across, vec3(0, -1, 0));
    anim->SetFloat("lookAt_around", across.x > across.z ? 360 - around : around);
    anim->SetFloat("lookAt_weight", engine::Angle(lookDirCurrent, ahead));
    TurnEyes(seconds);
}

void LookAtView::TurnEyes(float seconds) {
    if (!lookTo) return ResetEyeballLookAt();
    for (auto& eye : eyeballs) {
        if (!eye) continue;
        vec3 aim = lookTo->Position() - eye->Position() + vec3(0, eyeballPitchOffset, 0);
        // Upright in the head, which may be tilted.
        engine::quat wanted = engine::LookRotation(aim, eye->Parent() ? eye->Parent()->Up() : vec3(0, 1, 0));
        eye->SetRotation(engine::RotateTowards(eye->Rotation(), wanted, eyeballRotateDelta * seconds));
        vec3 angles = eye->LocalEuler();
        angles.x =
            angles.x < 180 ? std::clamp(angles.x, -1.0f, eyeballYaw) : std::clamp(angles.x, 360 - eyeballYaw, 361.0f);
        angles.y = std::clamp(angles.y, 180 - eyeballPitch, 180 + eyeballPitch);
        eye->SetLocalEuler(angles);
    }
}

DESCRIBE(LookAtView) {
    type.Base<Core::UIPage>();
    type.Summary("Turns head and eyes to the camera or to a target.");
    type.Fields<&LookAtView::lookFrom, &LookAtView::lookAtSmoothTime, &LookAtView::resetSmoothTime,
                &LookAtView::eyeballRotateDelta, &LookAtView::eyeballPitch, &LookAtView::eyeballPitchOffset,
                &LookAtView::eyeballYaw>();
    type.States<&LookAtView::inCameraCloseShot, &LookAtView::targetCamera, &LookAtView::targetSelected>();
    type.Methods<&LookAtView::Initialize, &LookAtView::SetAnimator, &LookAtView::SetEyeballs,
                 &LookAtView::ResetEyeballLookAt, &LookAtView::SetLookAtCamera, &LookAtView::SetLookAtTarget,
                 &LookAtView::OnDestroyView>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::LookAtView::defaultEyeballsAngles);
GROWS(ZQ::FwGame::LookAtView::eyeballs);
