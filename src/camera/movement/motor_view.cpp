/*
 * Walks an entity over the navigation mesh, turns it towards a point and shapes its colliders.
 * NaviToPosition schedules a start; a frame later the agent is on and gets its destination, and
 * the frame step then applies the agent's next place until arrival or a barrier ends the move.
 * Agent and obstacle take turns, since an obstacle can cut the mesh where its own entity stands. A
 * new move cancels the run that opens the obstacle, and a stop cancels a start still waiting.
 */
#include "camera/movement/motor_view.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "camera/movement/move_util.h"
#include "core/game_const.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"
#include "entities/movable_entity.h"

namespace ZQ::FwGame {

using engine::Near;
using Entites::ENTITY_STATE;
using Entites::MovableEntity;

void MotorView::WhenCreated() {
    navAgent = Owner().GetComponent<engine::NavMeshAgent>();
    navObs = Owner().GetComponent<engine::NavMeshObstacle>();
}
void MotorView::WhenStarted() {
    if (!starting_) StopNavigation();  // who was sent off as soon as it was made goes
}
void MotorView::EachFrame(float seconds) {
    StepNavigation();
    StepTurn(seconds);
}

// --- over the navigation mesh ---------------------------------------------------------------------------------------

void MotorView::AgentMode() {
    if (navObs) navObs->SetEnabled(false);
    if (navAgent) navAgent->SetEnabled(true);
}
void MotorView::ObstacleMode() {
    if (navAgent) navAgent->SetEnabled(false);
    if (navObs) navObs->SetEnabled(true);
}
void MotorView::InitNaviAgent() {
    if (!navAgent) navAgent = Owner().GetComponent<engine::NavMeshAgent>();
    AgentMode();
}
void MotorView::ResetNavAgent() {
    if (!navAgent) return;
    navAgent->SetEnabled(false);
    AgentMode();
}
void MotorView::CleanStuck() {
    if (!navAgent) return;
    vec3 velocity = navAgent->Velocity();
    // Purely vertical speed, such as (0, -2, 0), counts as stuck and drops the path; an agent at
    // rest keeps it.
    if (velocity.y != 0 && velocity.x == 0 && velocity.z == 0) navAgent->ResetPath();
}
void MotorView::SetSpeed(float speed) {
    if (navAgent) navAgent->speed = _speed = speed;
}
engine::NavMeshHit MotorView::SamplePositionOnNavMesh(vec3 pos, float maxDist) {
    engine::NavMeshHit hit;
    GetWorld().Get<engine::Navigation>().NearestPoint(pos, maxDist, hit);
    return hit;
}

// Asking has an effect: an entity whose agent isn't active yet is put into NAVI_MOVE here, and may
// refuse.
static bool MayNavigate(MovableEntity& entity) {
    return entity.Enabled() && (entity.NaviAgentActive() || entity.ChangeState(ENTITY_STATE::NAVI_MOVE));
}
static void StopRun(engine::Ptr<engine::RoutineRun>& run) {
    if (run) run->Stop();
    run = nullptr;
}

bool MotorView::NaviToPosition(vec3 pos) {
    naviPos = pos;
    // A turn in progress ends even if the move is then refused.
    needRotate = false;
    if (!entity) return false;
    if (MayNavigate(*entity)) {
        // An obstacle that was still to come up would end the new move at once.
        StopRun(opening_);
        StopRun(starting_);
        // Two calls within a frame leave one start, and it walks to the later position, because
        // StartAgent reads naviPos only when it runs.
        starting_ = StartRoutine(CloseObstacleThenNavigate());
        return true;
    }
    if (navAgent) navAgent->SetEnabled(false);
    return false;
}
engine::Routine MotorView::CloseObstacleThenNavigate() {
    if (navObs) navObs->SetEnabled(false);
    co_await engine::NextFrame();  // the mesh must be whole again where the entity stands
    AgentMode();
    StartAgent();
}
bool MotorView::StartAgent() {
    if (!entity) return false;
    // A frame has passed since NaviToPosition asked, so the state is checked again. Without mesh
    // or link underfoot the agent goes off and no destination is set.
    if (!MayNavigate(*entity) || !navAgent || !(navAgent->IsOnNavMesh() || navAgent->IsOnOffMeshLink())) {
        if (navAgent) navAgent->SetEnabled(false);
        return false;
    }
    entity->StartMoveAnim();
    if (!entity || !navAgent) return false;  // a script has ended it
    navAgent->isStopped = false;
    navAgent->updatePosition = !entity->IsJumping();
    bool goes = navAgent->SetDestination(naviPos);
    reSetNavDestCount = 0;
    // An accepted destination leaves this false, and StepNavigation waits for HasPath; a refused
    // one sets it true, so that the steps don't wait for a path that won't come.
    navAgentMoved = !goes;
    navDest_ = naviPos;
    CleanStuck();
    if (entity->isMainPlayer()) facade()->SendMessageCommand("CAMERA_NAVI_ROTATE");
    return goes;
}

void MotorView::StepNavigation() {
    if (!navAgent || !navAgent->ActiveAndEnabled() || !entity || !entity->NaviAgentActive()) return;
    if (!entity->ActiveAndEnabled()) return;
    engine::NavMeshAgent& agent = *navAgent;
    engine::Transform& place = GetTransform();
    vec3 at = place.Position();
    // Who jumps goes on over the mesh: the way is the agent's, the height the jump's.
    const bool jumps = entity->IsJumping();
    agent.updatePosition = !jumps;
    // A jumper at height 1.5 whose agent goes to (4, 0.2, 7) is put at (4, 1.5, 7).
    auto nextPlace = [&] {
        vec3 next = agent.NextPosition();
        return jumps ? vec3(next.x, at.y, next.z) : next;
    };
    entity->CheckSwim(at.x, at.y, at.z);
    if (!entity) return;  // a script has ended it, here and below
    if (!navAgentMoved) {
        navAgentMoved = agent.HasPath();
        return;
    }
    if (agent.PathPending() || !agent.IsOnNavMesh()) return;
    if (entity->isFly)
        entity->StartFlyMove(vec3(0));
    else
        entity->StartMoveAnim();
    if (!entity) return;

    float straight = glm::distance(navDest_, at), left = agent.RemainingDistance();
    // The remaining distance can read 0 though the goal is far off. With stoppingDistance 0.5,
    // straight 8 and left 0, the first such step is skipped and counted; if the next one reads the
    // same, it is taken as an arrival.
    if (reSetNavDestCount <= 0 && straight > agent.stoppingDistance && left <= agent.stoppingDistance) {
        ++reSetNavDestCount;
        return;
    }
    if (left <= agent.stoppingDistance || straight <= agent.stoppingDistance) {
        vec3 velocity = agent.Velocity();
        // Within reach, a fast agent glides on until it slows down: at the default limit of 10,
        // velocity (3, 0, 1) gives 10 and still moves, (3, 0, 0) gives 9 and ends.
        if (agent.HasPath() && glm::dot(velocity, velocity) >= navStopSpeed)
            place.SetPosition(nextPlace());
        else
            EndMove();
        return;
    }
    vec3 next = nextPlace(), delta = next - place.Position(), direction = engine::Normalized(delta);
    vec3 free = direction;
    float length = glm::length(delta), distance = length;
    constexpr uint32_t barriers = 1u << Const::LayerDefine::LAYER_DYNAMIC_WALL;
    // Only an unhindered step is taken; one shortened by more than a centimetre, or bent, ends the
    // move. A step of 0.10 with a wall 0.07 ahead comes back as 0.05 and so ends it.
    if (Utility::MoveUtil::CheckCanMoveTo(entity.Get(), length, free, distance, barriers) &&
        length - distance <= 0.01f && Near(free, direction))
        place.SetPosition(next);
    else
        EndMove();
}
void MotorView::EndMove() {
    if (starting_ && !starting_->Done()) return;  // the next way begins in a moment, and would end with this one
    entity->ChangeState(ENTITY_STATE::IDLE);
    StopNavigation();
    navAgentMoved = false;
    reSetNavDestCount = 0;
}

void MotorView::StopNavigation() {
    StopRun(starting_);  // a start that was scheduled in this frame
    if (navAgent) navAgent->updatePosition = false;
    if (entity) entity->StopMoveAnim();
    // An agent that is already off skips this part, so a second stop in a row doesn't report to
    // the entity again.
    if (navAgent && navAgent->ActiveAndEnabled()) {
        if (entity && entity->isMainPlayer() && entity->positionAgent &&
            glm::distance(navDest_, entity->positionAgent->GetTransform().Position()) > 1)
            facade()->SendMessageCommand("CAMERA_NAVI_ROTATE_STOP");
        if (navAgent->IsOnNavMesh()) navAgent->ResetPath();
        navAgent->SetEnabled(false);
        onNaviStopped();
    }
    if (isOpenNavMeshObstacle && Owner().Active()) {
        StopRun(opening_);
        opening_ = StartRoutine(OpenObstacle());
    }
}
void MotorView::onNaviStopped() {
    if (entity) entity->OnNaviStopped();
}

engine::Routine MotorView::OpenObstacle() {
    // The obstacle comes up a frame after the stop, and ObstacleMode is applied once more a frame
    // later; a new move cancels the run.
    co_await engine::NextFrame();
    ObstacleMode();
    co_await OpenNavMeshObstacleCarve();
}
engine::Routine MotorView::OpenNavMeshObstacleCarve() {
    co_await engine::NextFrame();
    ObstacleMode();
}
engine::Routine MotorView::CloseNavMeshObstacleCarve() {
    if (navObs) navObs->SetCarving(false);
    co_await engine::NextFrame();
}

// --- turning --------------------------------------------------------------------------------------------------------

void MotorView::FaceToTarget(const std::vector<float>& pos) {
    // The list is x, y, z, and the height is dropped to keep turns level. Shorter lists leave a
    // turn in progress as it was.
    if (pos.size() < 3) return;
    if (entity) isLerpRoate = entity->GetField("isLerpRoate", false);
    needRotate = true;
    faceDest_ = {pos[0], 0, pos[2]};
}
/// From the motor's place to a point, on the level.
static engine::vec3 WayTo(const engine::Transform& place, engine::vec3 point) {
    return {point.x - place.LocalPosition().x, 0, point.z - place.LocalPosition().z};
}
bool MotorView::IsFaceTo(vec3 pos) {
    vec3 way = WayTo(GetTransform(), pos);
    // A point at its own place has no direction and counts as faced; otherwise up to 5 degrees off
    // will do.
    return Near(way, vec3(0)) || engine::Angle(GetTransform().LocalRotation(), engine::LookRotation(way)) <= 5;
}
void MotorView::StepTurn(float seconds) {
    if (!needRotate) return;
    engine::Transform& place = GetTransform();
    vec3 way = WayTo(place, faceDest_);
    engine::quat turn = engine::LookRotation(way);
    if (Near(way, vec3(0)) || engine::Angle(place.LocalRotation(), turn) < 0.1f) {
        needRotate = false;
        return;
    }
    // At 600 degrees a second and 0.02 s a frame a smooth turn gains 12 degrees, so 90 take 8
    // frames; otherwise one frame does it.
    place.SetRotation(isLerpRoate ? engine::RotateTowards(place.Rotation(), turn, angularSpeed * seconds) : turn);
}

// --- its shape ------------------------------------------------------------------------------------------------------

constexpr engine::vec3 defaultColliderCenter{0, 1, 0};

engine::CapsuleCollider* MotorView::capsuleCollider() {
    if (_capsuleCollider) return _capsuleCollider.Get();
    _capsuleCollider = Owner().GetOrAddComponent<engine::CapsuleCollider>();
    // The defaults are also written over a collider that the owner already had. A height of 2
    // around a centre at 1 puts the bottom at 0, on the ground.
    _capsuleCollider->SetCenter(defaultColliderCenter);
    _capsuleCollider->SetRadius(0.5f);
    _capsuleCollider->SetHeight(2);
    return _capsuleCollider.Get();
}
engine::BoxCollider* MotorView::boxCollider() {
    if (_boxCollider) return _boxCollider.Get();
    _boxCollider = Owner().GetOrAddComponent<engine::BoxCollider>();
    _boxCollider->SetCenter(defaultColliderCenter);
    return _boxCollider.Get();
}
/// What stands on the ground has its middle at half its height.
static engine::vec3 Standing(engine::vec3 center, float height) {
    // A height of 1.8 gives a centre at 0.9; sideways offsets stay.
    return {center.x, height * 0.5f, center.z};
}
void MotorView::SetCapsuleRadius(float radius) {
    capsuleCollider()->SetRadius(radius);
}
void MotorView::SetCapsuleHeight(float height) {
    capsuleCollider()->SetHeight(height);
    _capsuleCollider->SetCenter(Standing(_capsuleCollider->Center(), height));
}
void MotorView::EnableCapsule(bool on) {
    capsuleCollider()->SetEnabled(on);
}
void MotorView::EnableBox(bool on) {
    boxCollider()->SetEnabled(on);
}
void MotorView::SetBoxSize(vec3 size) {
    boxCollider()->SetSize(size);
    _boxCollider->SetCenter(Standing(_boxCollider->Center(), size.y));
}
void MotorView::SetLayer(int layer) {
    Owner().SetLayer(layer);
}
void MotorView::SetNavMeshObstacleSize(vec3 size) {
    if (!navObs) return;
    navObs->SetSize(size);
    navObs->SetCenter(Standing(navObs->Center(), size.y));
}
void MotorView::SetNavMeshObstacleCenter(vec3 center) {
    if (navObs) navObs->SetCenter(center);
}
void MotorView::SetNavMeshObstacleEnable(bool on) {
    if (!navObs) return;
    // The flag outlasts this call: StopNavigation reads it to decide whether the obstacle comes up
    // after a move. Without an obstacle it stays unchanged.
    isOpenNavMeshObstacle = on;
    if (!on) StopRun(opening_);  // or it would come up again in the next frames
    if (navObs->Enabled() != on) navObs->SetEnabled(on);
}

DESCRIBE(MotorView) {
    type.Base<Core::UIPage>();
    type.Summary("Moves its entity over the navigation mesh, and owns its shape.");
    type.States<&MotorView::entity, &MotorView::angularSpeed, &MotorView::navStopSpeed,
                &MotorView::isOpenNavMeshObstacle>();
    // Writes go through SetSpeed, so that the agent gets the new value as well.
    type.Property<&MotorView::speed, &MotorView::SetSpeed>("speed");
    type.Properties<&MotorView::navDest, &MotorView::faceDest>();
    type.Methods<&MotorView::InitNaviAgent, &MotorView::ResetNavAgent, &MotorView::StopFaceTo>();
}
}  // namespace ZQ::FwGame
