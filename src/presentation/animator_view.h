#pragma once
#include <set>

#include "core/ui_page.h"
#include "engine/animation/animator.h"
#include "engine/script/callback.h"

/// The entity's one road to its animator: moves, fights, flight, mounts, skills and the short freeze of a hit.
/// It lies on the animator's object; `InitAnimatorView` binds it again after the controller has changed.
/// Parameters go by the numbers below. Without an animator every operation does nothing.
/// Example: view->StartMove(1.2f);  view->SetTrigger(AnimatorView::SWIM, true);
namespace ZQ::FwGame {

class AnimatorView : public Core::UIPage {
public:
    static constexpr int32_t IS_MAIN_PLAYER = engine::ParameterHash("isMainPlayer"),
                             ANIM_MOVE = engine::ParameterHash("moving"),
                             ANIM_IN_COMBAT = engine::ParameterHash("inCombat"),
                             SPE_IDLE = engine::ParameterHash("speIdle"), FREE_FALL = engine::ParameterHash("freeFall"),
                             FREE_FALL_END = engine::ParameterHash("freeFallEnd"), SWIM = engine::ParameterHash("swim"),
                             SWIM_END = engine::ParameterHash("swim_end"), IS_FLY = engine::ParameterHash("isFly"),
                             FLY_MOVE_DIR = engine::ParameterHash("flyDir"), BOOST = engine::ParameterHash("boost"),
                             FLY_MOVING = engine::ParameterHash("flyMoving"),
                             FLY_START = engine::ParameterHash("flyStart"),
                             NO_FLY_START = engine::ParameterHash("noFlyStart"),
                             FLY_START_READY = engine::ParameterHash("flyStartReady"),
                             FLY_UPDOWN_WEIGHT = engine::ParameterHash("flyUpDownWeight"),
                             SKILL_BREAK_TRIGGER = engine::ParameterHash("skill_break"),
                             IS_MOUNT = engine::ParameterHash("isMount"),
                             START_MOUNT = engine::ParameterHash("startMount"),
                             STOP_MOUNT = engine::ParameterHash("stopMount");

    engine::Ref<engine::Animator> anim;
    int32_t skillLayerAll = 0, hitLayer = 0, disengageIdleLayer = -1, disengageRunLayer = -1, flyBoostLayer = -1,
            wingBoostLayer = 1, mountLayer = -1, flyLayer = -1;
    float skillSpeed = 1;
    bool freeze = false;
    double freezeEndTime = 0;    // in real seconds since the start; 0 for none
    std::string cacheSkillName;  // the last skill that was begun by a trigger
    float boostLayerTransTime = 0.3f;
    bool entityDead = false, isJumping = false, isRunning = false, isSwimming = false;
    std::set<int32_t> animatorParameters;

    virtual void InitAnimatorView(int64_t entityId);
    /// Forgets what the figure did that had this model from the pool before.
    void Forget();
    bool ContainsParameter(int32_t hash) const { return animatorParameters.count(hash) > 0; }
    void SetTrigger(int32_t hash, bool value);
    void SetBool(int32_t hash, bool value);
    void SetFloat(int32_t hash, float value);
    void SetInt(int32_t hash, int32_t value);
    void PlayState(const std::string& name);

    void StartMove(float moveAnimSpeed);
    void StopMove();
    /// 0 means 1: only a freeze stands still.
    void ChangeAnimSpeed(float speed);
    void OnCombatChanged(bool inCombat) { SetBool(ANIM_IN_COMBAT, inCombat); }
    /// Which of the two layers for moves out of a fight counts: call it after a change of the four flags.
    void SetDisengageLayer();

    void SetFlyLayerWeight(float weight) { SetWeight(flyLayer, flyBlend_, weight); }
    float GetFlyLayerWeight() const { return Weight(flyLayer); }
    void SetMountLayerWeight(float weight) { SetWeight(mountLayer, mountBlend_, weight); }
    float GetMountLayerWeight() const { return Weight(mountLayer); }
    /// Upwards over some frames, downwards at once. The last request for a layer counts.
    void LerpFlyLayerWeight(float target) { Blend(flyLayer, flyBlend_, target); }
    void LerpMountLayerWeight(float target) { Blend(mountLayer, mountBlend_, target); }
    void ChangeFlyBoost(bool boost, engine::Animator* wingAnimator);

    void PlaySkillAnim(const std::string& name, float transitionDuration, float speed, bool isTrigger);
    void PlayAnimation(const std::string& name, int32_t layer, float transitionDuration, float speed, bool isTrigger);
    void BreakSkillAnim();
    void StopSkillAnim();
    void OnSkillAnimEnd();

    /// Stands still for so long; a longer one that runs goes on.
    bool FrameFreeze(float duration);
    /// Until `StopFrameFreeze`, or until the end of a timed one.
    void StartFrameFreeze();
    void StopFrameFreeze();

    void WhenDisabled() override;

private:
    using Run = engine::Ptr<engine::RoutineRun>;
    static void Stop(Run& run);
    float Weight(int32_t layer) const;
    void SetWeight(int32_t layer, Run& blend, float weight);
    void Blend(int32_t layer, Run& blend, float target);
    engine::Routine BlendLayer(int32_t layer, float target);
    engine::Routine BlendBoost(bool boost, engine::Ref<engine::Animator> wings);
    engine::Routine FreezeFor(float duration);
    Run frameFreezeRoutine, changeFlyBoostRoutine, flyBlend_, mountBlend_;
};

/// Of avatars: hands the way of an animation to the entity while a skill is moved by it.
class AvatarAnimatorView final : public AnimatorView, public engine::RootMotionReceiver {
public:
    engine::Callback<void(engine::vec3)> positionChangeEvent;
    bool enableAnimMove = false;

    void InitAnimatorView(int64_t entityId) override;
    void EnableAnimMove(bool enable);
    void RegisterAnimPosChangeListener(engine::Callback<void(engine::vec3)> listener) {
        positionChangeEvent = std::move(listener);
    }
    bool AnimMove() const { return enableAnimMove; }
    void OnRootMotion(engine::Animator& animator) override;
};

class MonsterAnimatorView final : public AnimatorView {};
}  // namespace ZQ::FwGame
