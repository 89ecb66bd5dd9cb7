#pragma once
#include "core/ui_page.h"
#include "engine/navigation/nav_agent.h"
#include "engine/physics/collider.h"

/// Moves its entity over the navigation mesh, turns it towards points, and owns its physical shape. It sits on the
/// entity's position agent, with the navigation agent and obstacle that the template brought.
/// The entity sets `entity` right after adding it. Threads: main thread.
/// Example: if (motor->NaviToPosition(target)) ...            // starts in the next frame
namespace ZQ::Entites {
class MovableEntity;
}

namespace ZQ::FwGame {

class MotorView : public Core::UIPage {
public:
    using vec3 = engine::vec3;

    // What each step reads, hundreds of times a frame, comes first.
    engine::Ref<Entites::MovableEntity> entity;

protected:
    engine::Ref<engine::NavMeshAgent> navAgent;
    bool needRotate = false;

private:
    bool navAgentMoved = false;  // false while a new destination waits for its path
    bool isLerpRoate = false;
    int reSetNavDestCount = 0;  // uses of the one-time grace for an early arrival
    vec3 navDest_{0};

public:
    float angularSpeed = 600;  // degrees a second of the smooth turn
    float navStopSpeed = 10;   // an arrived agent is stopped below this speed squared
    bool isOpenNavMeshObstacle = false;

    // --- moving ---
    /// True when a start was scheduled; it walks from the next frame on.
    virtual bool NaviToPosition(vec3 pos);
    virtual void StopNavigation();
    float speed() const { return _speed; }
    void SetSpeed(float speed);
    vec3 navDest() const { return navDest_; }
    vec3 faceDest() const { return faceDest_; }
    virtual engine::NavMeshHit SamplePositionOnNavMesh(vec3 pos, float maxDist);
    virtual void InitNaviAgent();
    virtual void ResetNavAgent();
    virtual void CleanStuck();
    virtual bool StickInputing() { return false; }
    virtual void SetRotate() {}
    virtual void onNaviStopped();
    engine::NavMeshAgent* NavAgent() const { return navAgent.Get(); }

    // --- turning ---
    void FaceToTarget(const std::vector<float>& pos);
    bool IsFaceTo(vec3 pos);
    void SetAngularSpeed(float speed) { angularSpeed = speed; }
    void StopFaceTo() { needRotate = false; }

    // --- its shape ---
    /// Made at the first call.
    engine::CapsuleCollider* capsuleCollider();
    engine::BoxCollider* boxCollider();
    void SetCapsuleRadius(float radius);
    void SetCapsuleHeight(float height);
    void EnableCapsule(bool on);
    void EnableBox(bool on);
    void SetBoxSize(vec3 size);
    void SetLayer(int layer);
    void SetNavMeshObstacleSize(vec3 size);
    void SetNavMeshObstacleCenter(vec3 center);
    void SetNavMeshObstacleEnable(bool on);
    engine::NavMeshObstacle* GetNavMeshObstacle() const { return navObs.Get(); }
    /// For the caller to run.
    engine::Routine OpenNavMeshObstacleCarve();
    engine::Routine CloseNavMeshObstacleCarve();

    void WhenCreated() override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;

protected:
    void StepNavigation();
    void StepTurn(float seconds);
    void AgentMode();     // the obstacle off, the agent on
    void ObstacleMode();  // the other way round

    float _speed = 5;
    engine::Ref<engine::NavMeshObstacle> navObs;

private:
    bool StartAgent();
    void EndMove();
    engine::Routine CloseObstacleThenNavigate();
    engine::Routine OpenObstacle();

    vec3 faceDest_{0}, naviPos{0};
    engine::Ref<engine::CapsuleCollider> _capsuleCollider;
    engine::Ref<engine::BoxCollider> _boxCollider;
    engine::Ptr<engine::RoutineRun> starting_, opening_;
};
}  // namespace ZQ::FwGame
