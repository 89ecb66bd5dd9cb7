/*
 * Holds two independent helpers for effects. DelayPlay gathers the animators, particle systems and
 * renderers below it, then runs a routine that switches them off, waits and switches them on.
 * FaceToCamera picks the main camera at its start and turns its object late in each frame, in one
 * of three ways.
 */
#include "render/scenery/placement.h"

#include "engine/animation/animator.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

using engine::vec3;

namespace ZQ::Tools {

void DelayPlay::WhenEnabled() {
    // Gathered at the first enabling only: what is added below later is not held back, and what
    // has gone since is passed over in Show.
    if (!std::exchange(initialized, true)) {
        for (auto* one : Owner().GetComponentsBelow<engine::Animator>(true)) _as.emplace_back(one);
        for (auto* one : Owner().GetComponentsBelow<engine::ParticleSystem>(true)) _ps.emplace_back(one);
        for (auto* one : Owner().GetComponentsBelow<engine::Renderer>(true)) _rs.emplace_back(one);
    }
    StartRoutine(Play());
}
void DelayPlay::WhenDisabled() {
    // Stopped during the wait, everything stays switched off; the next enabling begins the whole
    // delay again.
    StopRoutines();
}
engine::Routine DelayPlay::Play() {
    Show(false);
    co_await engine::Seconds(delayTime);
    Show(true);
}
void DelayPlay::Show(bool on) {
    for (auto& one : _as)
        if (one) one->SetEnabled(on);
    for (auto& one : _rs)
        if (one) one->SetEnabled(on);
    // Particle systems are renderers: those that were just switched on begin to play.
    for (auto& one : _ps)
        if (one && on)
            one->Play();
        else if (one)
            one->Stop(true);
}

void FaceToCamera::WhenStarted() {
    // Looked up once, so a camera that becomes the main one later is not noticed here. Without a
    // transform to look at, EachLateFrame leaves the object as it is.
    target = engine::Camera::Main();
    if (target) targetTrans = &target->GetTransform();
    cachedTrans = &GetTransform();
}
void FaceToCamera::EachLateFrame(float) {
    if (!targetTrans) return;
    vec3 way = targetTrans->Position() - GetTransform().Position();
    if (faceType == RenderMode::Billboard)
        GetTransform().LookAt(targetTrans->Position());
    else if (faceType == RenderMode::HorizontalBillboard)
        GetTransform().SetForward({0, 1, 0});
    else if (faceType == RenderMode::VerticalBillboard && way.x * way.x + way.z * way.z > 1e-8f)
        GetTransform().SetForward(engine::Normalized({way.x, 0, way.z}));
}

DESCRIBE(DelayPlay) {
    type.Base<engine::Component>();
    type.Summary("Holds all below it back for a while.");
    type.Fields<&DelayPlay::delayTime>();
    type.States<&DelayPlay::initialized>();
}
DESCRIBE(FaceToCamera::RenderMode) {
    using Mode = FaceToCamera::RenderMode;
    type.Value("Billboard", Mode::Billboard);
    type.Value("HorizontalBillboard", Mode::HorizontalBillboard);
    type.Value("VerticalBillboard", Mode::VerticalBillboard);
}
DESCRIBE(FaceToCamera) {
    type.Base<engine::Component>();
    type.Summary("Turns its object to the main camera.");
    type.Fields<&FaceToCamera::faceType>();
    type.States<&FaceToCamera::target, &FaceToCamera::targetTrans>();
}
}  // namespace ZQ::Tools

GROWS(ZQ::Tools::DelayPlay::_as);
GROWS(ZQ::Tools::DelayPlay::_ps);
GROWS(ZQ::Tools::DelayPlay::_rs);
