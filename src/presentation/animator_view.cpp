/*
 * Passes moves, skills, layer weights and freezes on to the animator that InitAnimatorView finds
 * on the same object. That call caches layer numbers and parameter hashes, so it has to come
 * before the others. The flags for death, jumping, running and swimming feed SetDisengageLayer; a
 * skill blanks those two layers and OnSkillAnimEnd brings them back. Gradual weights and timed
 * freezes run as routines, and a request that replaces a running one stops it first.
 */
#include "presentation/animator_view.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::FwGame {

using engine::Animator;

// The parameter set is emptied before the test for an animator, so without one ContainsParameter
// is false for any hash.
void AnimatorView::InitAnimatorView(int64_t) {
    anim = Owner().GetComponent<Animator>();
    animatorParameters.clear();
    if (!anim) return;
    anim->rootMotion = false;
    // Without this layer skills fall back to layer 0. The other layers may stay at -1, which
    // SetDisengageLayer tests for.
    skillLayerAll = std::max(anim->LayerIndex("SkillLayer"), 0);
    disengageIdleLayer = anim->LayerIndex("DisengageIdleLayer");
    disengageRunLayer = anim->LayerIndex("DisengageRunLayer");
    flyBoostLayer = anim->LayerIndex("FlyBoostLayer");
    mountLayer = anim->LayerIndex("MountLayer");
    flyLayer = anim->LayerIndex("FlyLayer");
    for (auto& parameter : anim->Parameters()) animatorParameters.insert(parameter.hash);
}

void AnimatorView::Forget() {
    entityDead = isJumping = isRunning = isSwimming = false;
    skillSpeed = 1;
    cacheSkillName.clear();
}

// False takes back a trigger that is still pending. A hash that the controller lacks is dropped
// before the animator sees it.
void AnimatorView::SetTrigger(int32_t hash, bool value) {
    if (!anim || !ContainsParameter(hash)) return;
    value ? anim->SetTrigger(hash) : anim->ResetTrigger(hash);
}
void AnimatorView::SetBool(int32_t hash, bool value) {
    if (anim && ContainsParameter(hash)) anim->SetBool(hash, value);
}
void AnimatorView::SetFloat(int32_t hash, float value) {
    if (anim && ContainsParameter(hash)) anim->SetFloat(hash, value);
}
void AnimatorView::SetInt(int32_t hash, int32_t value) {
    if (anim && ContainsParameter(hash)) anim->SetInt(hash, value);
}
void AnimatorView::PlayState(const std::string& name) {
    if (anim) anim->Play(name);
}

// --- moves ----------------------------------------------------------------------------------------------------------

void AnimatorView::StartMove(float moveAnimSpeed) {
    // Before the animator is initialized the whole call is skipped, isRunning included, so the
    // flag and the moving parameter change together.
    if (!anim || !anim->Initialized()) return;
    ChangeAnimSpeed(moveAnimSpeed);
    anim->SetBool(ANIM_MOVE, true);
    isRunning = true;
    SetDisengageLayer();
}
void AnimatorView::StopMove() {
    if (!anim || !anim->Initialized()) return;
    ChangeAnimSpeed(1);
    anim->SetBool(ANIM_MOVE, false);
    isRunning = false;
    SetDisengageLayer();
}
void AnimatorView::ChangeAnimSpeed(float speed) {
    // A speed asked for during a freeze is dropped, not kept for later, or a step would set the
    // frozen figure moving again.
    if (anim && !freeze) anim->speed = speed == 0 ? 1 : speed;
}
// At most one of the two layers gets weight 1. Alive, not swimming and running gives idle 0 and
// run 1; standing gives 1 and 0; dead or swimming gives 0 and 0.
void AnimatorView::SetDisengageLayer() {
    if (!anim || disengageIdleLayer == -1 || disengageRunLayer == -1) return;
    bool counts = !entityDead && !isSwimming, moves = isRunning || isJumping;
    anim->SetLayerWeight(disengageIdleLayer, counts && !moves);
    anim->SetLayerWeight(disengageRunLayer, counts && moves);
}

// --- layers ---------------------------------------------------------------------------------------------------------

void AnimatorView::Stop(Run& run) {
    // The handle is emptied before the run is stopped, so whoever looks at it meanwhile finds no
    // run.
    if (auto running = std::exchange(run, nullptr)) running->Stop();
}
float AnimatorView::Weight(int32_t layer) const {
    return anim ? anim->LayerWeight(layer) : 0;
}
void AnimatorView::SetWeight(int32_t layer, Run& blend, float weight) {
    Stop(blend);
    if (anim) anim->SetLayerWeight(layer, weight);
}
// An inactive view can't run a routine, so the weight jumps to the target there.
void AnimatorView::Blend(int32_t layer, Run& blend, float target) {
    Stop(blend);
    if (ActiveAndEnabled())
        blend = StartRoutine(BlendLayer(layer, target));
    else if (anim)
        anim->SetLayerWeight(layer, target);
}
// Each frame covers a fifth of what remains, until less than 0.1 is left. From 0 to 1 that gives
// 0.2, 0.36, 0.488 and so on to 0.914 in the eleventh frame, then 1. A target below the present
// weight skips the loop and is set at once.
engine::Routine AnimatorView::BlendLayer(int32_t layer, float target) {
    float weight = Weight(layer);
    while (anim && weight <= target - 0.1f) {
        weight += (target - weight) * 0.2f;
        anim->SetLayerWeight(layer, weight);
        co_await engine::FrameEnd();
    }
    if (anim) anim->SetLayerWeight(layer, target);
}
void AnimatorView::ChangeFlyBoost(bool boost, Animator* wingAnimator) {
    Stop(changeFlyBoostRoutine);
    if (ActiveAndEnabled()) changeFlyBoostRoutine = StartRoutine(BlendBoost(boost, wingAnimator));
}
// Starts from the present weight, so a boost that is reversed halfway doesn't jump. With 0.3 there
// are int(9.09) = 9 equal steps, one a frame: 1/9 each from 0 up to 1. The count is in frames, so
// the real time follows the frame rate. A time under 0.033 gives no steps and sets the end value
// directly.
engine::Routine AnimatorView::BlendBoost(bool boost, engine::Ref<Animator> wings) {
    if (!anim) co_return;
    auto set = [this, wings](float weight) {
        if (anim) anim->SetLayerWeight(flyBoostLayer, weight);
        if (wings) wings->SetLayerWeight(wingBoostLayer, weight);
    };
    float from = Weight(flyBoostLayer);
    int steps = int(boostLayerTransTime / 0.033f);
    float step = steps > 0 ? (boost ? 1 - from : -from) / float(steps) : 0;
    for (int i = 0; i < steps; ++i) {
        set(from + step * float(i + 1));
        co_await engine::FrameEnd();
    }
    set(boost ? 1 : 0);
}

// --- skills ---------------------------------------------------------------------------------------------------------

void AnimatorView::PlaySkillAnim(const std::string& name, float transitionDuration, float speed, bool isTrigger) {
    if (skillLayerAll == 0 && name == "empty") return BreakSkillAnim();
    if (!anim) return;
    // A break that is still pending could end the new skill as soon as it begins.
    SetTrigger(SKILL_BREAK_TRIGGER, false);
    if (disengageIdleLayer != -1 && disengageRunLayer != -1) {
        anim->SetLayerWeight(disengageIdleLayer, 0);
        anim->SetLayerWeight(disengageRunLayer, 0);
    }
    PlayAnimation(name, skillLayerAll, transitionDuration, speed, isTrigger);
}
void AnimatorView::PlayAnimation(const std::string& name, int32_t layer, float, float speed, bool isTrigger) {
    cacheSkillName.clear();
    skillSpeed = speed;
    if (!anim) return;
    anim->SetFloat("skillSpeed", speed);
    if (isTrigger) {
        anim->SetTrigger(name);
        // Kept only for triggers, because StopSkillAnim must take back one that the animator
        // hasn't used yet.
        cacheSkillName = name;
    } else {
        anim->Play(name, layer, 0.03f);
    }
}
void AnimatorView::BreakSkillAnim() {
    PlayAnimation("empty", skillLayerAll, 0, 1, false);
}
void AnimatorView::StopSkillAnim() {
    if (!cacheSkillName.empty() && anim) anim->ResetTrigger(cacheSkillName);
    cacheSkillName.clear();
    SetTrigger(SKILL_BREAK_TRIGGER, false);
    SetTrigger(SKILL_BREAK_TRIGGER, true);
}
void AnimatorView::OnSkillAnimEnd() {
    if (skillSpeed != 1) {
        skillSpeed = 1;
        ChangeAnimSpeed(1);
    }
    SetDisengageLayer();
}

// --- the freeze of a hit --------------------------------------------------------------------------------------------

bool AnimatorView::FrameFreeze(float duration) {
    if (!ActiveAndEnabled()) return true;
    // A freeze until 10.5 ignores a request at 10.2 for 0.1, which would end at 10.3, but gives
    // way to one for 0.4, which ends at 10.6.
    if (frameFreezeRoutine && GetWorld().clock.realTime + double(duration) < freezeEndTime) return true;
    Stop(frameFreezeRoutine);
    frameFreezeRoutine = StartRoutine(FreezeFor(duration));
    return true;
}
engine::Routine AnimatorView::FreezeFor(float duration) {
    if (anim) anim->speed = 0;
    freeze = true;
    freezeEndTime = GetWorld().clock.realTime + double(duration);
    co_await engine::Seconds(duration);
    // Has to stay the last step, since it stops the very run that is executing it.
    StopFrameFreeze();
}
void AnimatorView::StartFrameFreeze() {
    if (!ActiveAndEnabled()) return;
    freeze = true;
    // These 3 seconds end nothing by themselves. They only make FrameFreeze ignore shorter
    // requests while a timed run is still under way.
    freezeEndTime = GetWorld().clock.realTime + 3;
    if (anim) anim->speed = 0;
}
void AnimatorView::StopFrameFreeze() {
    Stop(frameFreezeRoutine);  // or it would end the next freeze
    freezeEndTime = 0;
    freeze = false;
    if (anim) anim->speed = 1;
}
void AnimatorView::WhenDisabled() {
    if (freeze) StopFrameFreeze();  // its routine ends with the object's activity
}

// --- avatars --------------------------------------------------------------------------------------------------------

void AvatarAnimatorView::InitAnimatorView(int64_t entityId) {
    AnimatorView::InitAnimatorView(entityId);
    // Clears the flag together with the animator's root motion, so both agree after each new
    // binding.
    EnableAnimMove(false);
}
void AvatarAnimatorView::EnableAnimMove(bool enable) {
    enableAnimMove = enable;
    if (anim) anim->rootMotion = enable;
}
void AvatarAnimatorView::OnRootMotion(Animator& animator) {
    if (enableAnimMove && anim && positionChangeEvent) positionChangeEvent(animator.DeltaPosition());
}

DESCRIBE(AnimatorView) {
    type.Base<Core::UIPage>();
}
DESCRIBE(AvatarAnimatorView) {
    type.Base<AnimatorView>();
}
DESCRIBE(MonsterAnimatorView) {
    type.Base<AnimatorView>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::AnimatorView::animatorParameters);
