#pragma once
#include "entities/movable_entity.h"

/// What players ride. It hangs below its rider and only plays its animations.
namespace ZQ::Entites {

class EntityMount : public MovableEntity {
public:
    void OnCreateEntity(const LuaTable& table) override;
    void CreateModelView() override;
    virtual void OnMountSkeletonLoaded();
    using MovableEntity::StartMoveAnim;
    /// At the pace of its rider.
    virtual void StartMoveAnim(float moveSpeed);
    void StopMoveAnim() override;
    void PlayJumpAnim();
    void OnJumpEnd() override { SetJumpState(false); }
    bool IsJumping() const override { return AnimatorJumps(); }
};
}  // namespace ZQ::Entites
