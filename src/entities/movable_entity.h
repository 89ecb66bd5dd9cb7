#pragma once
#include "entities/entity.h"
#include "entities/entity_state.h"

/// An entity that moves: by its motor over the navigation mesh, by the server, by its own animations.
///
/// `serverPos` is the last place and yaw that the server or the scripts gave; the agent takes that yaw when a
/// navigation stops. `ServerMoveTo` puts it there at once; what players shall see walking goes by `NaviTo`.
/// Heights come from the map unless the table says "ignoreMapHeight".
/// Example:
///     wolf->SetMoveSpeed(3);
///     wolf->NaviTo({x, y, z, yaw});
///     if (wolf->InDeadState()) ...
namespace engine {
class NavMeshObstacle;
}
namespace ZQ::Entites {

class MovableEntity : public Entity {
public:
    static constexpr int MOVE_DIR_FORWARD = 1, MOVE_DIR_BACKWARD = 2, MOVE_DIR_LEFT = 3, MOVE_DIR_RIGHT = 4;
    static constexpr float DEF_MOVE_SPEED = 2.5f;
    enum class FlySoundSt : int { None = 0, Normal = 1, Boost = 2 };

    std::string flySound, boostFlySound;
    vec4 serverPos{0};
    vec3 forwardFlySpeed{0};
    float verticalFlySpeed = 0;
    Ref<FwGame::MotorView> motorView;
    // What each step of a walk reads stands together.
    float moveSpeed = 0;
    float normalRunAnimSpeed = 2.5f, walkAnimSpeed = 2.5f, modelScale = 1;  // set by SetRunAnimSpeed
    bool isSwimming = false, isFreeFall = false, isSliding = false, stick = false, forbidFreeFall = false;
    bool isFly = false, isFlyBoost = false, flyForbidMove = false, playerWalk = false;
    Ref<engine::Animator> wingAnim;

private:
    ENTITY_STATE state_ = ENTITY_STATE::NONE;
    std::shared_ptr<EntityState> entityState;  // the same; kept while its own exit or enter replaces it

public:
    float wingBoneDelta = 0, checkHeightOffset = 1;

    engine::Transform* headNode() const override;
    void OnCreateEntity(const LuaTable& table) override;
    void InitPositionAgent() override;
    void RefreshTriggerView();
    void CreateAnimatorView(engine::Animator* animator, bool isAvatar) override;
    void LosePart(const engine::Transform& part) override;

    // --- state; false before the first one ---
    /// Whether it is in that state now; true also for a move that a running skill doesn't let through.
    virtual bool ChangeState(ENTITY_STATE state);
    ENTITY_STATE GetState() const { return state_; }
    bool MoveLocked() const { return GetState() == ENTITY_STATE::LOCKED; }
    bool StickMoving() const { return GetState() == ENTITY_STATE::STICK_MOVE; }
    bool NaviMoving() const { return GetState() == ENTITY_STATE::NAVI_MOVE; }
    bool Chasing() const { return GetState() == ENTITY_STATE::CHASE; }
    bool InDeadState() const { return GetState() == ENTITY_STATE::DEAD; }
    bool NaviAgentActive() const;
    bool Moving() const { return entityState && entityState->Moving(); }

    // --- ground and ways ---
    float GetMapHeight(float x, float y, float z) const;
    float GetPositionHeight(float x, float y, float z) const { return GetMapHeight(x, y, z); }
    vec3 OnGround(vec3 point) const { return {point.x, GetMapHeight(point.x, point.y, point.z), point.z}; }
    void ClientCheckHeight();
    void AdsorbToNavMesh();
    void SetServerPosAngle(float angle) override { serverPos.w = angle; }
    void OnNaviStopped();
    /// Whether it sets out for x, y, z; there it turns to the yaw. Never on a map without a navigation mesh.
    bool NaviTo(Array4 to);
    bool CheckCanMoveTo(vec3 start, vec3 target, std::optional<int> layer);
    /// Corners; nothing when there is no way.
    using Corners = std::optional<std::vector<vec3>>;
    Corners GetNaviPath() const;
    Corners CalculatePath(vec3 target) const;
    Corners CalculatePathByPoint(vec3 start, vec3 target) const;
    /// Length, or -0.1 without a way, -0.2 for one that is none, minus the distance that it ends before the target.
    float CalculatePathDis(float x, float y, float z) const;
    float CalculatePathDisByPoints(float startX, float startY, float startZ, float x, float y, float z,
                                   float maxDistance, bool ignoreHeight) const;
    bool Reachable(vec3 target) const;
    /// The nearest free point round it, beginning at an angle.
    vec3 GetNearestPoint(float angle, float maxDistance, float minDistance, float intervalAngle);
    bool InVisualField() const;

    // --- its motor's colliders ---
    void SetCapsuleRadius(float radius);
    void SetCapsuleHeight(float height);
    void SetBoxSize(vec3 size);
    void SetNavMeshObstacleSize(vec3 size);
    void SetNavMeshObstacleCenter(vec3 center);
    void SetNavMeshObstacleEnable(bool enable);
    void EnableCollider(bool enable, int colliderType);  // 1 capsule, 2 box
    void FaceToTarget(Array3 point);
    void SetAngularSpeed(float degrees);
    bool IsFaceTo(Array3 point) const;
    void SetLayer(int layer);
    void OpenNavMeshObstacleCarve();
    void CloseNavMeshObstacleCarve();
    engine::NavMeshObstacle* GetNavMeshObstacle() const;

    // --- moves ---
    /// Stands there at once.
    void ServerMoveTo(float x, float y, float z, float yaw);
    void NoStateChangeMove(float x, float y, float z, float yaw);
    virtual void ChaseTo(float x, float y, float z, float yaw);
    void ForceSyncServerPos(Array4 place);
    /// Puts it there; a navigation goes on from there.
    virtual void ForceSyncPosition(Array4 place);
    virtual void ForceSyncPosition2(float x, float y, float z, float yaw);
    void SkillSyncPosition(Array4 place) override;
    void SkillSyncPosition2(float x, float y, float z, float yaw) override;
    void LockMove(bool lock);
    void StopMove() override;
    virtual bool StickInputing() const { return false; }

    // --- moves that an animation carries ---
    void StartSkillAnimMove(bool moveSkill) override;
    void StopSkillAnimMove() override;
    bool SkillAnimMove() const;
    void AnimPositionChange(vec3 delta);

    // --- speeds ---
    void SetSpeed(float speed);
    void SetMoveSpeed(float speed);
    void ResetSpeed() override { SetSpeed(moveSpeed); }
    void SetRunAnimSpeed(float normalSpeed, float combatSpeed, float scale);
    bool getIsRunning() const;

    // --- animations of moving, riding, flying ---
    virtual void StartMoveAnim();
    virtual void StopMoveAnim();
    virtual void StartFlyMove(vec3 delta) {}
    virtual void StopFlyMove() {}
    virtual void ChangeBoostAnim(bool boost) {}
    virtual void ChangeFlyAnimDir(bool wing, bool entity, float weight) {}
    void StartMount();
    void StopMount();
    void PlayStartMountAnim();
    void PlayStopMountAnim();
    void OnStartMountAnimEnd() { CallLua("OnStartMountAnimEnd"); }
    void OnStopMountAnimEnd() { CallLua("OnStopMountAnimEnd"); }
    virtual void ChangeFlyState(bool fly);
    virtual void ChangeBoostState(bool boost);
    void InitWingBone(engine::Transform* bone);

    // --- swimming and jumping ---
    void CheckSwim(float x, float y, float z);
    void UpdateSwim();
    void CheckFreeFall(float x, float y, float z, float length) {}
    void UpdateFreeFall() {}
    /// Of those whose animator jumps: players and mounts.
    void SetJumpState(bool jumping);
    virtual float GetJumpHeight() const { return 0; }
    virtual void OnJumpEnd() {}
    void ShowMonsterDeadEffect();

protected:
    /// The animator's view, when it is the one of avatars.
    FwGame::AvatarAnimatorView* Avatar() const;
    void TellFlight(const char* message);

    bool AnimatorJumps() const;
};
}  // namespace ZQ::Entites
