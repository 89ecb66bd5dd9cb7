#pragma once
#include "entities/combat_entity.h"

/// A player's character, the local one too: it jumps, rides a mount, works at a craft, has a face and a badge.
namespace ZQ::Entites {

class EntityMount;

class EntityPlayer : public CombatEntity {
public:
    vec3 jumpStartNaviSpeed{0};  // level way that a jump keeps
    float jumpSpeed = 0, jumpGravity = 0, jumpHeight = 0;
    int mountHangkey = 0;  // 0 standing, 1 running
    Ref<EntityMount> mount;

    void OnCreateEntity(const LuaTable& table) override;
    void CreateModelView() override;
    virtual void OnPlayerSkeletonLoaded();
    void OnSkeletonUnload() override;
    void EachFrame(float seconds) override;

    /// Upward speed, and what takes it away each second.
    void PlayJump(float speed, float gravity);
    void OnJumpEnd() override { SetJumpState(false); }
    bool IsJumping() const override { return AnimatorJumps(); }
    float GetJumpHeight() const override { return jumpHeight; }

    void HangMount(const LuaTable& mountProxy);
    void ChangeMountHang(int key);
    void UnHangMount(const LuaTable& mountProxy);

    void BreakLifeSkill();
    void StopLifeSkill();
    void OnLifeSkillAnimEnd() { CallLua("OnLifeSkillAnimEnd"); }
    void OnLifeSkillGatherSoulAnim() { CallLua("OnLifeSkillGatherSoulAnim"); }
    void SetFacialInfo(const LuaTable& info);
    void ShowUnionIdentification();
    void DestryUnionModel();

    bool StickInputing() const override;
    void StartMoveAnim() override;
    void StopMoveAnim() override;
    void StartFlyMove(vec3 delta) override;
    void StopFlyMove() override;
    void StopSkillAnim() override;
    void BreakSkillAnim() override;
    void OnSkillEnd() override;
    /// Stands where the table says after the scripts have changed the map.
    void OnEnterSpace();
    /// Where it comes back to life: a bone, or the agent without a skeleton.
    engine::Transform* rebornNode() const;

private:
    void UpdateJump(float seconds);
    void RestoreLayers();
    void MountMoves(bool moving);
    bool modelBegun_ = false;
};
}  // namespace ZQ::Entites
