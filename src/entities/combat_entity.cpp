/*
 * Shows a fighter's state on its animator, wings and sounds, and works out where a dash or a blink
 * comes to rest. The state calls hand flags on to animatorView, which may be missing and is tested
 * first. Skill ends go through two private searches that write their result into the target: Dash
 * moves on until it arrives or is held up, Blink tries the straight way, the navigation mesh and
 * then short steps. Scripts reach them through WhereSkillEnds, which turns lists into vectors and
 * back.
 */
#include "entities/combat_entity.h"

#include "camera/movement/move_util.h"
#include "effects/view/effect_view.h"
#include "engine/animation/animator.h"
#include "engine/base/random.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"
#include "presentation/animator_view.h"
#include "presentation/shader_view.h"

namespace ZQ::Entites {

using namespace FwGame;
using Utility::MoveUtil;

// --- fights ---------------------------------------------------------------------------------------------------------

void CombatEntity::OnEnterCombat() {
    inCombat = true;
    if (animatorView) animatorView->OnCombatChanged(true);
}
void CombatEntity::OnLeaveCombat() {
    inCombat = false;
    if (animatorView) animatorView->OnCombatChanged(false);
}
void CombatEntity::OnEnterClientCombat() {
    if (animatorView) animatorView->OnCombatChanged(true);
}
// Client combat changes only what is shown and leaves inCombat alone, so its end falls back to
// that flag: if the server's fight still goes on, the animator stays in combat.
void CombatEntity::OnLeaveClientCombat() {
    if (animatorView) animatorView->OnCombatChanged(inCombat);
}

// The way back to IDLE is taken only from the dead state, so a call with false for somebody alive
// doesn't cut off a move or a skill.
void CombatEntity::UpdateEntityDeadState(bool dead) {
    if (animatorView) {
        animatorView->entityDead = dead;
        animatorView->SetDisengageLayer();
    }
    if (dead)
        ChangeState(ENTITY_STATE::DEAD);
    else if (InDeadState())
        ChangeState(ENTITY_STATE::IDLE);
}
void CombatEntity::UpdateEntitySwimState(bool swimming) {
    if (!animatorView) return;
    animatorView->isSwimming = swimming;
    animatorView->SetDisengageLayer();
}
void CombatEntity::PlayState(const std::string& state) {
    if (animatorView) animatorView->PlayState(state);
}

// The state is tested because something else may have replaced the skill by now: an entity that
// died during it is in DEAD and must not go to IDLE.
void CombatEntity::OnSkillEnd() {
    StopSkillAnimMove();
    if (animatorView) animatorView->OnSkillAnimEnd();
    if (IsSkillState()) ChangeState(ENTITY_STATE::IDLE);
}

void CombatEntity::StopFrameFreeze() {
    if (animatorView) animatorView->StopFrameFreeze();
    if (effectView) effectView->StopFrameFreeze();
}

// --- standing about -------------------------------------------------------------------------------------------------

void CombatEntity::OnEnterIdleAnim() {
    // Stops a routine that is still waiting, or two of them would write speIdle side by side.
    OnExitIdleAnim();
    SetAnimatorFloat("speIdle", 0);
    if (Owner().Active()) specialIdleCoroutine = StartRoutine(SpecialIdle());
}
void CombatEntity::OnExitIdleAnim() {
    if (specialIdleCoroutine) specialIdleCoroutine->Stop();
    specialIdleCoroutine = nullptr;
}
// Waits one interval, then rolls once per interval until a roll falls below the chance; with 5 s
// and 0.4, even rolls between 0 and 1 take 12.5 s on average. The value stays for one more
// interval, then the routine ends, so another special idle needs a new OnEnterIdleAnim. Both
// settings are read afresh each time, so SetSpecialIdle also reaches routines that already run.
engine::Routine CombatEntity::SpecialIdle() {
    co_await engine::Seconds(specialIdleTime);
    while (engine::TheRandom().Float() >= specialIdlePro) co_await engine::Seconds(specialIdleTime);
    SetAnimatorFloat("speIdle", float(engine::TheRandom().Int(1, 3)));
    co_await engine::Seconds(specialIdleTime);
    SetAnimatorFloat("speIdle", 0);
}

// --- moves and flight -----------------------------------------------------------------------------------------------

void CombatEntity::StartMoveAnim() {
    MovableEntity::StartMoveAnim();
    if (!animatorView) return;
    // A larger model covers more ground per cycle, so its animation plays slower: a moveSpeed of 6
    // with an animation speed of 3 gives 2 at scale 1, and 1 at scale 2. A pace of 0 can't be
    // divided by and plays at 1.
    float pace = (playerWalk ? walkAnimSpeed : normalRunAnimSpeed) * modelScale;
    float speed = pace == 0 ? 1 : moveSpeed / pace;
    animatorView->StartMove(speed);
    if (wingAnim) CallLua("setWingAnimSpeed", speed, inCombat);
    CallLua("MonsterMovingEff");
}

void CombatEntity::StartFlyMove(vec3) {
    if (wingAnim) wingAnim->SetBool("flyMoving", true);
    SetAnimatorBool("flyMoving", true);
}
void CombatEntity::StopFlyMove() {
    if (!isFly) return;
    if (wingAnim) wingAnim->SetBool("flyMoving", false);
    SetAnimatorBool("flyMoving", false);
}
void CombatEntity::ChangeBoostAnim(bool boost) {
    if (wingAnim) wingAnim->SetBool("boost", boost);
    if (!animatorView) return;
    SetAnimatorBool("boost", boost);
    animatorView->ChangeFlyBoost(boost, wingAnim.Get());
}
void CombatEntity::ChangeFlyAnimDir(bool wing, bool entity, float weight) {
    // StartFlyMove above ignores its vector, so zero will do; the call is there to turn flyMoving
    // on.
    StartFlyMove(vec3(0));
    if (wing && wingAnim) wingAnim->SetFloat("flyUpDownWeight", weight);
    if (entity) SetAnimatorFloat("flyUpDownWeight", weight);
}

// May be called again and again: flySoundState remembers the kind that was started last, and
// nothing happens while the same kind is wanted.
void CombatEntity::PlayFlySound() {
    FlySoundSt wanted = isFlyBoost ? FlySoundSt::Boost : FlySoundSt::Normal;
    if (flySoundState == wanted) return;
    StopFlySound();
    // Set after StopFlySound, which puts the state back to None; the other way round, the next
    // call would start the sound anew.
    flySoundState = wanted;
    const std::string& sound = isFlyBoost ? boostFlySound : flySound;
    if (!sound.empty()) flySoundId = PlayAudioBind(sound, {}, false);
}
void CombatEntity::StopFlySound() {
    if (flySoundId == 0) return;
    StopAudioById(flySoundId);
    flySoundId = 0;
    flySoundState = FlySoundSt::None;
}

// --- where skills end -----------------------------------------------------------------------------------------------

static vec3 LevelWay(vec3 from, const vec4& to) {
    return {to.x - from.x, 0, to.z - from.z};
}

/// `radius` 0: the body's own shape.
bool CombatEntity::Dash(vec3 at, vec4& target, float radius) {
    constexpr float near = 0.01f, shortest = 0.1f;
    // Without a usable target the dash ends where it starts, with w 0. The comma assigns first and
    // then returns false.
    if (!IsPlace(target)) return target = vec4(at, 0), false;
    // Each round looks at the rest of the way from the place reached so far, with heights left
    // out. The move follows ahead, while direction goes through the check and is what the slope
    // test sees. A round shorter than the radius, or than 0.1 m without one, ends the dash, so it
    // can't creep on in ever smaller moves.
    for (vec3 way = LevelWay(at, target); glm::length(way) > near; way = LevelWay(at, target)) {
        vec3 ahead = engine::Normalized(way), direction = ahead;
        float distance = glm::length(way);
        bool free = radius > 0 ? MoveUtil::CheckCanSkillMoveTo(this, at, radius, distance, direction)
                               : MoveUtil::CheckCanSkillMoveTo(this, at, distance, direction);
        at = OnGround(at + ahead * distance);
        if (!free || distance < (radius > 0 ? radius : shortest) || !MoveUtil::CheckDirSlope(direction))
            return target = vec4(at, target.w), false;
    }
    // The loop may stop up to 0.01 m short, but x and z stay as they were asked for; only the
    // height is looked up.
    target.y = GetPositionHeight(target.x, target.y, target.z);
    return true;
}
bool CombatEntity::GetMoveSkillPos(vec3 start, vec4& target) {
    return Dash(start, target, 0);
}
bool CombatEntity::GetMoveSkillPosMinStopMoveDis(vec3 start, vec4& target, float radius) {
    return Dash(start, target, std::max(radius, 0.01f));  // 0 would touch a slope for ever
}

/// Straight there, else round by the navigation mesh, else as far as steps of 0.6 m get.
bool CombatEntity::Blink(vec3 start, vec4& target, float rayHeight, bool straight) {
    constexpr float step = 0.6f, mostSteps = 10'000;
    if (!IsPlace(target)) return target = vec4(start, 0), false;
    auto free = [&](vec3 from, vec3 direction, float length) {
        return MoveUtil::CheckCanInstantMoveTo(this, from, length, direction, rayHeight) &&
               MoveUtil::CheckDirSlope(direction);
    };
    vec3 way = LevelWay(start, target), direction = engine::Normalized(way);
    float length = glm::length(way);
    bool there = straight && free(start, direction, length);
    if (straight && !there) {
        // The path counts only if its last corner lies within 0.6 m of the target, and that corner
        // then becomes the target. A path that ends farther off leaves the target alone for the
        // steps below.
        Corners corners = CalculatePath(vec3(target));
        if (corners && glm::distance(corners->back(), vec3(target)) < step)
            target = vec4(corners->back(), target.w), there = true;
    }
    if (!there) {
        vec3 at = start;
        // A way of 2 m gives 3 steps: two of 0.6 m and a last one of 0.8 m, which goes to the
        // target itself. The cap bounds the work for far targets; beyond 6 km the last step takes
        // all that is left.
        for (int i = 1, steps = int(std::min(length / step, mostSteps)); i <= steps; ++i) {
            vec3 next = OnGround(i == steps ? vec3(target) : at + direction * step);
            vec3 ahead(next.x - at.x, 0, next.z - at.z);
            // Each step is checked between its two grounded places, and a blocked one leaves the
            // target at the last free place, with w kept.
            if (!free(at, engine::Normalized(ahead), glm::length(ahead))) return target = vec4(at, target.w), false;
            at = next;
        }
    }
    target.y = GetPositionHeight(target.x, target.y, target.z);
    return true;
}
bool CombatEntity::GetInstantMoveSkillPos(vec3 start, vec4& target, float rayHeight) {
    // A wall on the ray rules out the straight way and also the path round it, so Blink goes by
    // steps and ends before the first one that is blocked.
    vec3 way = LevelWay(start, target);
    bool wall = MoveUtil::CheckRayColliderDwall(this, start, glm::length(way), engine::Normalized(way), rayHeight);
    return Blink(start, target, rayHeight, !wall);
}
bool CombatEntity::GetInstantMovePosForDropItem(vec3 start, vec4& target, float rayHeight) {
    return Blink(start, target, rayHeight, true);
}

// --- the dark world -------------------------------------------------------------------------------------------------

void CombatEntity::EnableGlobalDarkWorld(bool enable) {
    ShaderView::EnableGlobalDarkWorld(enable);
}
void CombatEntity::ChangeGlobalDardWorldValue(float value) {
    ShaderView::ChangeGlobalDardWorldValue(value);
}

// --- for scripts: places come and go as lists, and a target that is reached is the caller's own list ----------------

template <auto find, class... A>
static LuaTable WhereSkillEnds(CombatEntity& entity, Array3 start, const LuaTable& target, A... more) {
    // A missing list is an error, but missing numbers in it are read as 0.
    if (!target) throw engine::ScriptError("the target of the skill is missing");
    vec4 end(target.Get(1, 0.0f), target.Get(2, 0.0f), target.Get(3, 0.0f), target.Get(4, 0.0f));
    // A call through the member pointer still picks the override where a search is virtual.
    bool reached = (entity.*find)(start, end, more...);
    // When the target wasn't reached the result goes into a new list, so the caller's own keeps
    // what was asked for.
    LuaTable place = reached ? target : target.Home()->NewTable();
    for (int i = 0; i < 4; ++i) place.Set(i + 1, end[i]);
    return place;
}

DESCRIBE(CombatEntity) {
    using E = CombatEntity;
    type.Base<MovableEntity>();
    type.Summary("An entity that fights.");
    type.State<&E::inCombat>("InCombat");
    type.Methods<&E::OnEnterCombat, &E::OnLeaveCombat, &E::OnEnterClientCombat, &E::OnLeaveClientCombat,
                 &E::UpdateEntityDeadState, &E::UpdateEntitySwimState, &E::PlayState, &E::OnSkillHit,
                 &E::StopFrameFreeze, &E::SetSpecialIdle, &E::OnEnterIdleAnim, &E::OnExitIdleAnim, &E::PlayFlySound,
                 &E::StopFlySound, &E::PlayRagdollDead, &E::EnableGlobalDarkWorld, &E::ChangeGlobalDardWorldValue>();
    // The searches change a vec4 in place, so scripts get the wrapper, under each method's own
    // name.
    type.Method<&WhereSkillEnds<&E::GetMoveSkillPos>>("GetMoveSkillPos");
    type.Method<&WhereSkillEnds<&E::GetMoveSkillPosMinStopMoveDis, float>>("GetMoveSkillPosMinStopMoveDis");
    type.Method<&WhereSkillEnds<&E::GetInstantMoveSkillPos, float>>("GetInstantMoveSkillPos");
    type.Method<&WhereSkillEnds<&E::GetInstantMovePosForDropItem, float>>("GetInstantMovePosForDropItem");
}
}  // namespace ZQ::Entites
