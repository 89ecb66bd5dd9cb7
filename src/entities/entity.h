#pragma once
#include "core/game_const.h"
#include "entities/display_entity.h"

/// What the game server knows: an entity with an id, made with its script table by the entity manager.
/// Each class adds its step to `OnCreateEntity` after its base's; `registerActor(entity)` is how the scripts get hold
/// of it.
namespace engine {
class ClipAsset;
}
namespace ZQ::Entites {

class Entity : public DisplayEntity {
public:
    LuaTable server;             // its functions are called by CallServerFunc
    bool isAvatarModel = false;  // for monsters that are dressed like players
    Ref<engine::Animator> ani;   // the first one below, once the skeleton is there

    /// Where the head is; the agent without one.
    virtual engine::Transform* headNode() const { return positionAgent ? &positionAgent->GetTransform() : nullptr; }
    virtual void OnCreateEntity(const LuaTable& table);
    /// The scripts hand a living entity a new table.
    virtual void OnInheritEntity(const LuaTable& table);
    void OnDestroyEntity() override;
    /// `server[funcName](...)`, without the table.
    void CallServerFunc(const std::string& funcName, const std::vector<engine::Value>& objs);

    virtual void CreateModelView();
    void OnSkeletonLoaded();
    void OnModelChangeLoaded() override;
    virtual void CreateAnimatorView(engine::Animator* animator, bool isAvatar);
    engine::ClipAsset* GetJumpMoveClip(const std::string& name) const;

    virtual FwGame::TriggerView* CreateTriggerObj(SceneObject* parent, int triggerType);
    virtual FwGame::TriggerView* CreateTriggerView(int triggerType);
    virtual void DestroyTriggerView() {}

    virtual void SetAgentPosition(Array4 pos);
    virtual void SetServerPosAngle(float angle) {}
    /// Turns it about the vertical axis only.
    virtual void SetAgentLookAt(Array4 pos);

    virtual bool IsJumping() const { return false; }

    // --- what its movement is checked against, as layer masks ---
    int GetMoveColliderLayer() const { return Const::LayerDefine::MoveColliderLayers; }
    int GetMoveSkillLayer() const { return Const::LayerDefine::MoveSkillCheckLayers; }
    int GetNotMoveWall() const { return Const::LayerDefine::NotMoveWallLayers; }
    int GetMapHeightColliderLayer() const { return Const::LayerDefine::MapHeightColliderLayers; }

protected:
    /// Model, effects and sounds, as most classes want them.
    void CreateViews();
    /// Whether numbers can name it. One that they can't, as after 0/0, is told, and the entity stays where it is.
    bool IsPlace(vec4 place) const;
    void ReadIds();
    /// Stands the agent exactly there, whatever the ground does.
    void PlaceAgent(vec4 place);
    /// `skeletonLoaded` after each new skeleton; `OnModelChangeLoaded` when all its parts are there, if `parts`.
    void ListenToModel(std::function<void()> skeletonLoaded, bool parts = true);
    /// The first animator of the loaded skeleton gets its views. False while there is no skeleton.
    bool TakeSkeletonAnimator(bool isAvatar);
    FwGame::TriggerView* MakeTriggerObj(SceneObject* parent, int triggerType, int layer);
};
}  // namespace ZQ::Entites
