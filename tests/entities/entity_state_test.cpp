/*
 * Checks the rules by which a combat entity changes its state: which changes are refused, when
 * scripts are asked or told, and what happens if a callback changes the state again. Each test
 * drives ChangeState directly and compares its answer, the state afterwards and the calls noted in
 * `said`. The last test covers the message that the main player sends and other entities don't.
 */
#include <gmock/gmock.h>

#include "core/app_facade.h"
#include "entity_test.h"

namespace ZQ::Entites {

using enum ENTITY_STATE;

TEST(EntityState, RefusesWhatTheOldStateDoesNotAllow) {
    EntityTest test;
    auto* wolf = test.Make<CombatEntity>("{ id = 1 }");
    // Each row names a starting state and the targets it refuses; the loop expects every other
    // target to be accepted, the starting state itself included.
    const struct {
        ENTITY_STATE from;
        std::vector<ENTITY_STATE> refused;
    } rules[] = {{IDLE, {}},
                 {LOCKED, {STICK_MOVE, CLICK_MOVE, NAVI_MOVE, CHASE}},
                 {STICK_MOVE, {CLICK_MOVE}},
                 {DEAD, {INIT, LOCKED, STICK_MOVE, CLICK_MOVE, NAVI_MOVE, SKILL, CHASE}}};
    for (const auto& rule : rules)
        for (ENTITY_STATE to : {INIT, IDLE, LOCKED, STICK_MOVE, CLICK_MOVE, NAVI_MOVE, SKILL, CHASE, DEAD}) {
            // No row refuses IDLE, so even a wolf left DEAD by the previous pair can be brought
            // back to a common start.
            wolf->ChangeState(IDLE);
            ASSERT_TRUE(wolf->ChangeState(rule.from));
            bool refused = std::find(rule.refused.begin(), rule.refused.end(), to) != rule.refused.end();
            EXPECT_EQ(wolf->ChangeState(to), !refused) << int(rule.from) << " to " << int(to);
            EXPECT_EQ(wolf->GetState(), refused ? rule.from : to);
        }
    EXPECT_FALSE(wolf->ChangeState(NONE));
}

TEST(EntityState, AsksTheScriptsBeforeAMoveBreaksASkill) {
    EntityTest test;
    auto* wolf =
        test.Make<CombatEntity>("{ id = 1, onSkillEnd = note('end'), checkCanMoveBreakSkill = note('may', false) }");
    wolf->EnterSkillState();
    // ChangeState returns true although the script's `false` keeps the skill going, so a true
    // answer doesn't prove that the state has changed. Callers who need to know must look at the
    // state.
    EXPECT_TRUE(wolf->ChangeState(NAVI_MOVE));  // taken, and nothing happens
    EXPECT_TRUE(wolf->IsSkillState());
    EXPECT_EQ(test.Said(), "may()");
    EXPECT_TRUE(wolf->ChangeState(CHASE));  // isn't asked for
    EXPECT_EQ(test.Said(), "end(true)");
    EXPECT_TRUE(wolf->Chasing() && wolf->Moving() && wolf->NaviAgentActive());
}

TEST(EntityState, SurvivesAChangeFromWithinItsEnd) {
    EntityTest test;
    // onSkillEnd asks for DEAD while ChangeState(IDLE) is still under way. The callback may run
    // only once, or `said` would hold more than one "end ".
    auto* wolf = test.Make<CombatEntity>(
        "{ id = 1, registerActor = function(self, e) self.e = e end, onSkillEnd = function(self) said = said .. 'end ' "
        "self.e:ChangeState(ZQ.Entites.ENTITY_STATE.DEAD) end }");
    wolf->EnterSkillState();
    wolf->ChangeState(IDLE);
    EXPECT_EQ(wolf->GetState(), IDLE);  // who asked first has the last word
    EXPECT_EQ(test.Said(), "end ");
}

TEST(EntityState, OnlyTheMainPlayerTellsThatItLeavesIdle) {
    EntityTest test;
    test.game.Lua().DoString("function zq.onMessageOld(name) said = said .. name end");
    // The message is registered by name so that it is passed on to the Lua handler above, which
    // writes it into `said`.
    test.game.Facade().RegisterLuaCommand({"EXIT_IDLE"});
    auto* wolf = test.Make<CombatEntity>("{ id = 1 }");
    wolf->ChangeState(IDLE), wolf->ChangeState(CHASE);
    EXPECT_EQ(test.Said(), "");
    auto* me = test.Object<EntityMainPlayer>();
    me->ChangeState(INIT);
    EXPECT_EQ(test.Said(), "EXIT_IDLE");
    me->ChangeState(IDLE);
    EXPECT_EQ(test.Said(), "");
    // Staying in IDLE sends nothing. NONE is refused and the state remains IDLE, yet the message
    // has already gone out, so hearing it doesn't mean that the player has left IDLE.
    me->ChangeState(IDLE), me->ChangeState(NONE);  // told before it is refused
    EXPECT_EQ(test.Said(), "EXIT_IDLE");
    EXPECT_EQ(me->GetState(), IDLE);
}
}  // namespace ZQ::Entites
