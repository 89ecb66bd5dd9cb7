#pragma once
#include "assets/load_task.h"
#include "entities/combat_entity.h"

/// The creatures: full monsters, light ones that are their own object, and the invisible leaders of packs.
namespace engine {
class Mesh;
}
namespace ZQ::FwGame {
class BoneTree;
}
namespace ZQ::Entites {

class EntityMonster : public CombatEntity {
public:
    Ref<FwGame::RagdollView> ragdollView;

    void OnCreateEntity(const LuaTable& table) override;
    /// Waits for "delayDestruction" and its last effects, shrunk to nothing meanwhile.
    void OnDestroyEntity() override;
    void WhenDisabled() override;
    void CreateModelView() override;
    virtual void OnMonsterSkeletonLoaded();
    void OnEnterCombat() override;
    /// A dead one dissolves so that it is gone after "delayDie".
    void UpdateEntityDeadState(bool dead) override;
    void PlayRagdollDead(Array3 force, const std::vector<std::string>& bones) override;

    void PlayStone(int duration, bool revert);
    void PlayDissolveInvisible();
    void RevertDissolveInvisible();
    /// The animator's states "Idle" and "SpecialAct" report themselves.
    void EnterState(const std::string& state, float progress, float length);
    void ExitState(const std::string& state);

private:
    void DestroyEntity();
    engine::Routine DelayDestoryEntity(float delay);
    engine::Routine DelayPlayDissolve();
    engine::Ptr<engine::RoutineRun> dissolveCoroutine, delayDestroyCoroutine;
};

/// A creature of the scene: no model, no states, its bones are its own object's nodes. Scripts call `OnCreateEntity`
/// on the component; the entity manager makes a full monster of it.
class EntityGrassMonster : public EntityMonster {
public:
    Ref<engine::Transform> cameraTarget, rebornNode, skeletonRoot;
    std::vector<Ref<engine::Transform>> hitBones;

    /// What scripts call "OnCreateEntity": the light creation.
    void Bind(const LuaTable& table);
    void OnInheritEntity(const LuaTable& table) override { Bind(table); }
    void InitBones(engine::Transform* root);
    /// Only the component goes.
    void OnDestroyEntity() override;
    engine::Transform* headNode() const override;
    engine::Transform* GetBone(const std::string& name) const override;
    engine::Transform* GetNearestHitPosition(vec3 point) const override;
    bool IsFaceTo(Array3 point) const;
    void SetLayer(int layer);

    // --- what it doesn't do ---
    bool ChangeState(ENTITY_STATE) override { return true; }
    bool GetMoveSkillPos(vec3, vec4&) override { return true; }
    bool GetInstantMoveSkillPos(vec3, vec4&, float) override { return true; }
    FwGame::TriggerView* CreateTriggerView(int) override { return nullptr; }
    FwGame::TriggerView* CreateTriggerObj(SceneObject*, int) override { return nullptr; }
    void CreateModelView() override {}
    void CreateAnimatorView(engine::Animator*, bool) override {}
    void OnMonsterSkeletonLoaded() override {}
    void OnModelChangeLoaded() override {}
    void UpdateEntityDeadState(bool) override {}
    void UpdateEntitySwimState(bool) override {}
    void StartMoveAnim() override {}
    void StopSkillAnimMove() override {}
    void OnEnterIdleAnim() override {}
    void StartBitten(DisplayEntity*, const std::string&) override {}
    void SkillSyncPosition(Array4) override {}
    void SkillSyncPosition2(float, float, float, float) override {}
    void ForceSyncPosition(Array4) override {}
    void ForceSyncPosition2(float, float, float, float) override {}
    void ChaseTo(float, float, float, float) override {}
    void ChangeFlyState(bool) override {}
    void ChangeBoostState(bool) override {}
    void SetAgentPosition(Array4) override {}
    void SetAgentLookAt(Array4) override {}
    void PlayStone(int, bool) {}
    void PlayDissolveInvisible() {}
    void RevertDissolveInvisible() {}

private:
    Ref<engine::Transform> _headNode;
    std::shared_ptr<FwGame::BoneTree> boneTree;
};

/// Where a pack is going. Shows itself only to developers: `zq.configs.clientDebug`.
class EntityMonsterLeader : public MovableEntity {
public:
    void OnCreateEntity(const LuaTable& table) override;
    const Core::MessageTable& Handlers() const override;
    void WhenEnded() override;

private:
    void ShowMarker();
    Ref<SceneObject> model;
    engine::Ptr<Framework::BaseRequest> green;  // its material
    Ref<engine::Mesh> sphere_;
};
}  // namespace ZQ::Entites
