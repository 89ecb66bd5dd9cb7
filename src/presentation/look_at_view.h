#pragma once
#include <limits>

#include "core/ui_page.h"
#include "engine/animation/animator.h"
#include "engine/graphics/camera.h"

/// Turns head and eyes to the camera in a close shot, or to the selected target nearby.
/// The head follows by two parameters of the animator's layer "LookAtLayer".
/// Example: view->SetLookAtTarget(&monster->GetTransform(), 120, 8);
namespace ZQ::FwGame {

class LookAtView final : public Core::UIPage {
public:
    int64_t entityId = 0;
    engine::Ref<engine::Animator> anim;
    int32_t lookAtLayer = -1;
    engine::Ref<engine::Transform> lookTo, lookFrom;  // in this frame; the head
    float lookAtSmoothTime = 0.2f, resetSmoothTime = 0.5f, angleThreshold = 120;
    float eyeballRotateDelta = 80, eyeballPitch = 8, eyeballPitchOffset = -0.15f, eyeballYaw = 20;
    std::vector<engine::vec3> defaultEyeballsAngles;
    engine::vec3 lookDirCurrent{0, 0, 1}, lookDirTarget{0, 0, 1}, lookDirVelocity{0};  // in its own space
    engine::Ref<engine::Camera> targetCamera;
    std::vector<engine::Ref<engine::Transform>> eyeballs;
    bool inCameraCloseShot = false;
    float lookAtCameraAngle = 120;
    engine::Ref<engine::Transform> targetSelected;
    float lookAtTargetRange2 = std::numeric_limits<float>::infinity(), lookAtTargetAngle = 120;

    void Initialize(int64_t id) { entityId = id; }
    void SetAnimator(engine::Animator* animator);
    void SetEyeballs(engine::SceneObject* eyeballObject);
    void ResetEyeballLookAt();
    void SetLookAtCamera(engine::Camera* camera, float angle, float range);
    void SetLookAtTarget(engine::Transform* target, float angle, float range);
    void OnDestroyView() { ResetEyeballLookAt(); }

    void EachFrame(float seconds) override;

private:
    void ChooseTarget();
    void TurnEyes(float seconds);
};
}  // namespace ZQ::FwGame
