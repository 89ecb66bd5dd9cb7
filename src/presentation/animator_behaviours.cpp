/*
 * Carries the beginning and end of animator states over to the entity that is animated.
 * AnimStateEvent and SpecialIdleEvent go through the AnimatorEventView on the animator's own
 * object, NPCActionEvent straight to a monster. The latter two keep what they found on entry in a
 * field, and leaving uses it without a new search.
 */
#include "presentation/animator_behaviours.h"

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"
#include "entities/entity_monster.h"
#include "presentation/animator_event_view.h"

namespace ZQ::FwGame {

using engine::Animator;
using engine::StateMoment;

// The names are independent: an empty one is skipped, and with both set the view's operation runs
// before the script function. A name outside the view's table has no effect, as the result of
// OnClipEvent is dropped.
static void CallReceiver(Animator& animator, const std::string& function, const std::string& luaFunction) {
    engine::Ref<AnimatorEventView> view = animator.Owner().GetComponent<AnimatorEventView>();
    if (view && !function.empty()) view->OnClipEvent({0, function, "", 0});
    if (view && !luaFunction.empty()) view->CallLua(luaFunction);
}
void AnimStateEvent::WhenEntered(Animator& animator, const StateMoment&) {
    CallReceiver(animator, enterFunc, enterLuaFunc);
}
void AnimStateEvent::WhenLeft(Animator& animator, const StateMoment&) {
    CallReceiver(animator, exitFunc, exitLuaFunc);
}

// Entry and exit both take the act from here, so that they agree: "idle_p" gives "Idle", while
// "idle_2" would give "SpecialAct".
static const char* ActOf(const StateMoment& state) {
    return state.name == "idle_p" ? "Idle" : "SpecialAct";
}
void NPCActionEvent::WhenEntered(Animator& animator, const StateMoment& state) {
    auto* monster = animator.Owner().GetComponentAbove<Entites::EntityMonster>();
    monsterComponent = monster;
    if (monster) monster->EnterState(ActOf(state), idlePro, state.length);
}
void NPCActionEvent::WhenLeft(Animator&, const StateMoment& state) {
    // The cast gives null when entry found no monster, and then there is nothing to end.
    if (auto* monster = dynamic_cast<Entites::EntityMonster*>(monsterComponent.Get())) monster->ExitState(ActOf(state));
}

void SpecialIdleEvent::WhenEntered(Animator& animator, const StateMoment&) {
    animatorEventViewComponent = animator.Owner().GetComponent<AnimatorEventView>();
    if (animatorEventViewComponent) animatorEventViewComponent->OnEnterIdle();
}
void SpecialIdleEvent::WhenLeft(Animator&, const StateMoment&) {
    if (animatorEventViewComponent) animatorEventViewComponent->OnExitIdle();
}

DESCRIBE(AnimStateEvent) {
    type.Base<engine::StateBehaviour>();
    type.Fields<&AnimStateEvent::exitFunc, &AnimStateEvent::enterFunc, &AnimStateEvent::exitLuaFunc,
                &AnimStateEvent::enterLuaFunc>();
}
DESCRIBE(NPCActionEvent) {
    type.Base<engine::StateBehaviour>();
    type.Fields<&NPCActionEvent::idlePro>();
}
DESCRIBE(SpecialIdleEvent) {
    type.Base<engine::StateBehaviour>();
}
DESCRIBE(SkillAnimEndEvent) {
    type.Base<engine::StateBehaviour>();
}
}  // namespace ZQ::FwGame
