#pragma once
#include "entities/combat_entity.h"

/// What the scripts put into the scene: doors, portals, walls of triggers, flags, and what skills leave behind.
/// They stand exactly where their table says.
namespace ZQ::Entites {

/// One model, from a path, under the agent. It is loaded once, when the object is active at its creation.
class PathModelEntity : public Entity {
public:
    void OnCreateEntity(const LuaTable& table) override;

protected:
    virtual void Place();
    /// The path that counts without "modelPath"; asked for in any case.
    virtual std::string DefaultPath() { return {}; }

private:
    engine::Routine CreateEntityObject();
};

class EntityDoor : public PathModelEntity {
public:
    /// For events of the door's animations.
    void PlayAnimation();
};

class EntityAirDoor : public PathModelEntity {
protected:
    void Place() override;
    std::string DefaultPath() override { return CallLua<std::string>("defaultAirDoorPath"); }
};

class EntityGuidePost : public PathModelEntity {
protected:
    std::string DefaultPath() override { return CallLua<std::string>("defaultGuidePostPath"); }
};

class EntityPortal : public Entity {
public:
    void OnCreateEntity(const LuaTable& table) override;
    void CreateModelView() override;
};

/// Four walls of triggers round a rectangle; the template names them.
class EntityRangeWall : public Entity {
public:
    static constexpr float WALL_THICK = 0.5f, WALL_TRIGGER = 4;
    Ref<SceneObject> frontWall, backWall, leftWall, rightWall;

    void OnCreateEntity(const LuaTable& table) override;
    FwGame::TriggerView* CreateTriggerView(int triggerType) override;

private:
    void CreateWallTrigger(SceneObject* wall, int triggerType, vec3 size);
};

/// A model that only this client knows, with colliders that the scripts set.
class EntityClientEntity : public Entity {
public:
    Ref<FwGame::MotorView> motorView;

    void OnCreateEntity(const LuaTable& table) override;
    void CreateModelView() override;
    void EnableCollider(bool enable, int colliderType);  // 1 capsule, 2 box
};

class EntityFlag : public MovableEntity {
public:
    void OnCreateEntity(const LuaTable& table) override;
};

/// A skill's object that shows only effects: the scripts start them in `doSkillEffect`.
class EntityCreation : public MovableEntity {
public:
    void OnCreateEntity(const LuaTable& table) override;
};

/// A skill's object with a model, which can be hit.
class EntityCreationColl : public CombatEntity {
public:
    void OnCreateEntity(const LuaTable& table) override;
};
}  // namespace ZQ::Entites
