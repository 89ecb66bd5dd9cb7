#pragma once
#include <vector>

#include "engine/animation/animator.h"
#include "engine/graphics/camera.h"
#include "engine/particles/particle_system.h"
#include "engine/scene/routine.h"

/// Small helpers on effects: one that waits, and one that looks at the camera. Threads: main thread.
namespace ZQ::Tools {

/// Each time it is enabled, all below it is held back for `delayTime` seconds.
class DelayPlay final : public engine::Component {
public:
    float delayTime = 0;
    bool initialized = false;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    engine::Routine Play();
    void Show(bool on);
    std::vector<engine::Ref<engine::Animator>> _as;
    std::vector<engine::Ref<engine::ParticleSystem>> _ps;
    std::vector<engine::Ref<engine::Renderer>> _rs;
};

/// Turns its object to the main camera.
class FaceToCamera final : public engine::Component {
public:
    enum class RenderMode { Billboard = 0, HorizontalBillboard = 1, VerticalBillboard = 2 };
    RenderMode faceType = RenderMode::Billboard;
    engine::Ref<engine::Camera> target;
    engine::Ref<engine::Transform> targetTrans, cachedTrans;

    void WhenStarted() override;
    void EachLateFrame(float seconds) override;
};
}  // namespace ZQ::Tools
