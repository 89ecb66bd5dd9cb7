/*
 * Gives each state of movement its rules and switches entities between them. Small classes say
 * which targets a state refuses and what it stops on entry or exit, createState picks the class
 * for an enum value, and MovableEntity::ChangeState runs the switch. A state holds a reference to
 * its owner and so must not be used after it. Entries and exits call back into the owner and its
 * scripts, which can ask for another change in the middle of one; the order of steps in
 * ChangeState allows for that.
 */
#include "entities/entity_state.h"

#include "camera/movement/motor_view.h"
#include "core/app_facade.h"
#include "engine/script/describe.h"
#include "entities/combat_entity.h"

namespace ZQ::Entites {

namespace {

/// The states differ in what they refuse, whether they count as moving, and what they end.
template <ENTITY_STATE state, bool moving = false>
class StateOf : public EntityState {
public:
    using EntityState::EntityState;
    ENTITY_STATE GetState() const override { return state; }
    bool Moving() const override { return moving; }
};

using EntityStateInit = StateOf<ENTITY_STATE::INIT>;
using EntityStateIdle = StateOf<ENTITY_STATE::IDLE>;

/// Nothing moves it any more, its own animations neither.
template <ENTITY_STATE state>
class Still : public StateOf<state> {
public:
    using StateOf<state>::StateOf;
    void OnEnter() override {
        // The base depends on a template parameter, so its members are found only through this.
        if (this->owner.SkillAnimMove()) this->owner.StopSkillAnimMove();
    }
};

class EntityStateLocked final : public Still<ENTITY_STATE::LOCKED> {
public:
    using Still::Still;
    // Refuses the four ways of moving. Idle, a skill and death can still follow.
    bool CanEnter(ENTITY_STATE target) const override {
        return target != ENTITY_STATE::STICK_MOVE && target != ENTITY_STATE::CLICK_MOVE &&
               target != ENTITY_STATE::NAVI_MOVE && target != ENTITY_STATE::CHASE;
    }
};

class EntityStateDead final : public Still<ENTITY_STATE::DEAD> {
public:
    using Still::Still;
    // The one way out is IDLE, so a revived entity has to pass through it before it can move or
    // use a skill.
    bool CanEnter(ENTITY_STATE target) const override { return target == ENTITY_STATE::IDLE; }
};

class EntityStateStickMove final : public StateOf<ENTITY_STATE::STICK_MOVE, true> {
public:
    using StateOf::StateOf;
    // A click can't take over while the stick is in use, but a move by navigation can.
    bool CanEnter(ENTITY_STATE target) const override { return target != ENTITY_STATE::CLICK_MOVE; }
    void OnExit() override { owner.StopMoveAnim(); }
};

/// On its way over the navigation mesh, which ends with the state.
template <ENTITY_STATE state>
class Navigates final : public StateOf<state, true> {
public:
    using StateOf<state, true>::StateOf;
    void OnExit() override {
        // Stops only a navigation that is under way, and only if there is a motor view to stop it
        // on.
        if (this->owner.NaviAgentActive() && this->owner.motorView) this->owner.motorView->StopNavigation();
    }
};
using EntityStateClickMove = Navigates<ENTITY_STATE::CLICK_MOVE>;
using EntityStateNaviMove = Navigates<ENTITY_STATE::NAVI_MOVE>;
using EntityStateChase = Navigates<ENTITY_STATE::CHASE>;

class EntityStateSkill final : public StateOf<ENTITY_STATE::SKILL> {
public:
    using StateOf::StateOf;
    // A skill starts from standing: whatever move was going on ends first.
    void OnEnter() override { owner.StopMove(); }
    void OnExit() override {
        if (owner.SkillAnimMove()) {
            owner.StopSkillAnimMove();
            // The scripts hear of the move only after the skill's own movement has stopped.
            owner.CallLua("doMoveStart");
        }
        // An owner that is no CombatEntity skips this, but its scripts are still told that the
        // skill ended.
        if (auto* fighter = dynamic_cast<CombatEntity*>(&owner)) fighter->StopSkillAnim();
        owner.CallLua("onSkillEnd", true);
    }
};
}  // namespace

std::shared_ptr<EntityState> EntityState::createState(ENTITY_STATE state, MovableEntity& owner) {
    switch (state) {
        case ENTITY_STATE::INIT:
            return std::make_shared<EntityStateInit>(owner);
        case ENTITY_STATE::IDLE:
            return std::make_shared<EntityStateIdle>(owner);
        case ENTITY_STATE::LOCKED:
            return std::make_shared<EntityStateLocked>(owner);
        case ENTITY_STATE::STICK_MOVE:
            return std::make_shared<EntityStateStickMove>(owner);
        case ENTITY_STATE::CLICK_MOVE:
            return std::make_shared<EntityStateClickMove>(owner);
        case ENTITY_STATE::NAVI_MOVE:
            return std::make_shared<EntityStateNaviMove>(owner);
        case ENTITY_STATE::SKILL:
            return std::make_shared<EntityStateSkill>(owner);
        case ENTITY_STATE::CHASE:
            return std::make_shared<EntityStateChase>(owner);
        case ENTITY_STATE::DEAD:
            return std::make_shared<EntityStateDead>(owner);
        case ENTITY_STATE::NONE:
            // NONE, like a number outside the enum, ends in the null below, which ChangeState
            // answers with false.
            break;
    }
    return nullptr;
}

bool MovableEntity::ChangeState(ENTITY_STATE target) {
    using enum ENTITY_STATE;
    // The local pointer also keeps the old state alive while its own OnExit runs, even if
    // entityState is replaced meanwhile.
    std::shared_ptr<EntityState> left = entityState;  // its exit may ask for yet another state
    if (left && left->GetState() == target) return true;
    if (left && !left->CanEnter(target)) return false;
    // Having no state yet counts as idle, so the main player's first state sends the message too
    // unless it is IDLE.
    if (isMainPlayer() && target != IDLE && (!left || left->GetState() == IDLE))
        AppFacade::instance()->SendMessageCommand("EXIT_IDLE");
    // Made before the old state exits, so a target without a class leaves the old state running.
    std::shared_ptr<EntityState> entered = EntityState::createState(target, *this);
    if (!entered) return false;
    if (left) {
        bool move = target == STICK_MOVE || target == CLICK_MOVE || target == NAVI_MOVE;
        // The scripts may hold on to a running skill. The call then returns with SKILL still
        // current and its exit not run.
        if (move && left->GetState() == SKILL && !CallLua<bool>("checkCanMoveBreakSkill")) return true;
        // The flag is set before OnExit runs. A change asked for inside the exit finds it set and
        // doesn't exit a second time.
        if (!std::exchange(left->left, true)) left->OnExit();
    }
    // Both fields change before OnEnter, so that whatever it calls sees the new state.
    entityState = entered;
    state_ = target;
    entered->OnEnter();
    return true;
}

DESCRIBE(ENTITY_STATE) {
    using enum ENTITY_STATE;
    type.Value("INIT", INIT), type.Value("IDLE", IDLE), type.Value("LOCKED", LOCKED);
    type.Value("STICK_MOVE", STICK_MOVE), type.Value("CLICK_MOVE", CLICK_MOVE), type.Value("NAVI_MOVE", NAVI_MOVE);
    type.Value("SKILL", SKILL), type.Value("CHASE", CHASE), type.Value("DEAD", DEAD), type.Value("NONE", NONE);
}
}  // namespace ZQ::Entites
