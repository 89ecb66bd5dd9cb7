#pragma once
#include "engine/navigation/navigation.h"
#include "engine/scene/component.h"

/// Walks its object over the navigation mesh to a destination, round obstacles and other agents.
///
///     agent->SetDestination({12, 0, 40});
///     ... agent->HasPath() && agent->RemainingDistance() <= agent->stoppingDistance ...
///
/// Each frame it proposes its next position before the frame calls, and writes it to the transform after them, unless
/// `updatePosition` is off or it was disabled meanwhile. Enabling binds it to the mesh where its object stands now.
/// Threads: main thread.
namespace engine {

class NavMeshAgent : public Component {
    friend struct Navigation::Inner;
    int place_ = -1;  // among the navigation's agents
    // From here to `avoidancePriority` all that it does each frame: one cache line.
    bool hasPath_ = false, pending_ = false, onMesh_ = false;
    NavPathState pathState_ = NavPathState::Invalid;
    vec3 velocity_{0}, next_{0};
    float left_ = -1;  // of the path; below 0 while its end is out of sight

public:
    float radius = 0.4f, height = 1.8f;
    float speed = 3.5f, acceleration = 24, angularSpeed = 600;  // metres and degrees a second
    float stoppingDistance = 0.04f;
    bool updatePosition = true, updateRotation = true;
    bool isStopped = false;  // stands still, but keeps its path
    bool avoidance = true;
    /// Others give way to those with lower numbers, 0 to 99.
    int avoidancePriority = 50;
    int areaMask = allAreas;
    bool autoTraverseOffMeshLink = true;

    /// False off the mesh. An unreachable goal gives a path to the nearest reachable point.
    bool SetDestination(vec3 destination);
    vec3 Destination() const { return destination_; }
    void ResetPath();
    bool HasPath() const { return hasPath_; }
    /// The path is searched for; it is there within the next frames.
    bool PathPending() const { return pending_; }
    /// The corners still ahead.
    std::vector<vec3> Corners() const;
    /// Along the path; 0 without one.
    float RemainingDistance() const;
    vec3 Velocity() const { return velocity_; }
    vec3 NextPosition() const;
    bool IsOnNavMesh() const { return onMesh_; }
    bool IsOnOffMeshLink() const { return false; }  // our meshes have no links yet
    /// Puts it elsewhere on the mesh, without a way between.
    bool Warp(vec3 position);
    /// Without moving: the path from where it stands.
    bool CalculatePath(vec3 to, NavPath& path);

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    vec3 destination_{0};
};

enum class NavObstacleShape { Capsule, Box };

/// What agents walk round. With `carving` it also cuts its shape out of the mesh, so that paths lead round it.
class NavMeshObstacle : public Component {
public:
    NavObstacleShape shape = NavObstacleShape::Box;
    vec3 Center() const { return center_; }
    void SetCenter(vec3 center);
    /// Of a capsule: twice the radius, the height, twice the radius.
    vec3 Size() const { return size_; }
    void SetSize(vec3 size);
    bool Carving() const { return carving_; }
    void SetCarving(bool carving);

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend struct Navigation::Inner;
    vec3 center_{0}, size_{1};
    bool carving_ = false, changed_ = false;
    int place_ = -1;
};
}  // namespace engine
