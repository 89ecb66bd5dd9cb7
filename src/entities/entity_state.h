#pragma once
#include <memory>

/// How an entity moves at the moment. `MovableEntity::ChangeState` is the only road from one state to another: it asks
/// the current one, lets it exit while it is still current, and enters the new one when that is current.
namespace ZQ::Entites {

class MovableEntity;

enum class ENTITY_STATE : int {
    INIT = 0,
    IDLE = 1,
    LOCKED = 2,
    STICK_MOVE = 3,
    CLICK_MOVE = 4,
    NAVI_MOVE = 5,  // every move that the server asks for, too
    SKILL = 6,
    CHASE = 7,
    DEAD = 8,
    NONE = 999,
};

class EntityState {
public:
    explicit EntityState(MovableEntity& owner) : owner(owner) {}
    virtual ~EntityState() = default;
    virtual bool CanEnter(ENTITY_STATE target) const { return true; }
    virtual ENTITY_STATE GetState() const = 0;
    virtual void OnEnter() {}
    virtual void OnExit() {}
    virtual bool Moving() const { return false; }
    bool left = false;  // its exit runs once, even when that asks for yet another state

    /// None for what is no state.
    static std::shared_ptr<EntityState> createState(ENTITY_STATE state, MovableEntity& owner);

protected:
    MovableEntity& owner;
};
}  // namespace ZQ::Entites
