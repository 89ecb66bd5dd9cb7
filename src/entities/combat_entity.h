#pragma once
#include "entities/movable_entity.h"

/// An entity that fights: the combat flag, skills, the pause of a blow, being bitten, flight, and where a dash or a
/// blink ends. The scripts decide; this class shows it.
namespace ZQ::Entites {

class CombatEntity : public MovableEntity {
public:
    bool inCombat = false;  // the server's
    static inline float specialIdleTime = 5, specialIdlePro = 0.4f;

    virtual void OnEnterCombat();
    void OnLeaveCombat();
    void OnEnterClientCombat();
    void OnLeaveClientCombat();
    virtual void UpdateEntityDeadState(bool dead);
    virtual void UpdateEntitySwimState(bool swimming);
    void PlayState(const std::string& state);
    bool IsSkillState() const { return GetState() == ENTITY_STATE::SKILL; }

    void EnterSkillState() override { ChangeState(ENTITY_STATE::SKILL); }
    void OnSkillEnd() override;
    void OnSkillHit(const std::string& extra) { CallLua("onSkillHit", extra); }
    void StopFrameFreeze();

    /// Seconds between the rolls, and the chance of each, for all fighters.
    void SetSpecialIdle(float interval, float chance) { specialIdleTime = interval, specialIdlePro = chance; }
    virtual void OnEnterIdleAnim();
    void OnExitIdleAnim();

    void StartMoveAnim() override;
    void StartFlyMove(vec3 delta) override;
    void StopFlyMove() override;
    void ChangeBoostAnim(bool boost) override;
    void ChangeFlyAnimDir(bool wing, bool entity, float weight) override;
    void PlayFlySound();
    void StopFlySound();
    virtual void PlayRagdollDead(Array3 force, const std::vector<std::string>& bones) {}

    // --- where skills end; true: `target` was reached and now stands on the ground, false: it is where they stop ---
    virtual bool GetMoveSkillPos(vec3 start, vec4& target);
    bool GetMoveSkillPosMinStopMoveDis(vec3 start, vec4& target, float radius);
    virtual bool GetInstantMoveSkillPos(vec3 start, vec4& target, float rayHeight);
    bool GetInstantMovePosForDropItem(vec3 start, vec4& target, float rayHeight);

    /// For everything that is drawn.
    void EnableGlobalDarkWorld(bool enable);
    void ChangeGlobalDardWorldValue(float value);

private:
    engine::Routine SpecialIdle();
    bool Dash(vec3 start, vec4& target, float radius);
    bool Blink(vec3 start, vec4& target, float rayHeight, bool straight);
    engine::Ptr<engine::RoutineRun> specialIdleCoroutine;
    int flySoundId = 0;
    FlySoundSt flySoundState = FlySoundSt::None;
};
}  // namespace ZQ::Entites
