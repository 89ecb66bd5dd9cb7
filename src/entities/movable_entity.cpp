/*
 * Gives an entity its motor, places it on the map and answers questions about ways over the
 * navigation mesh. Creation places the agent first, then adds the motor, and then enters the first
 * state; later calls mostly pass through to that motor and do nothing while it is missing.
 * `serverPos` links the parts: placing and navigation write it, and its yaw is applied when a
 * navigation stops. Path questions share one search, whose corners become a list or a length. The
 * description at the end opens all this to the scripts.
 */
#include "entities/movable_entity.h"

#include "camera/camera_view.h"
#include "camera/movement/move_util.h"
#include "camera/movement/player_motor_view.h"
#include "camera/movement/trigger_view.h"
#include "core/game_log.h"
#include "core/utility/putil_projection.h"
#include "engine/animation/animator.h"
#include "engine/navigation/nav_agent.h"
#include "engine/navigation/navigation.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/combat_entity.h"
#include "launch/start_up.h"
#include "presentation/animator_view.h"
#include "presentation/skeleton_view.h"
#include "scene/map_cfg_mgr.h"

namespace ZQ::Entites {

using namespace FwGame;
using engine::NavPath;
using Utility::MoveUtil;

// --- life -----------------------------------------------------------------------------------------------------------

void MovableEntity::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    if (!proxy) return;  // "registerActor" has ended it
    if (!positionAgent) return Utility::GameLog::LogError("MovableEntity", "MovableEntity's motorView is nil");
    if (isMainPlayer())
        motorView = positionAgent->GetOrAddComponent<PlayerMotorView>();
    else
        motorView = positionAgent->GetOrAddComponent<MotorView>();
    // The motor must know its entity before a speed or a state reaches it.
    motorView->entity = this;
    if (moveSpeed > 0) SetSpeed(moveSpeed);  // set in "registerActor", before there was a motor
    ChangeState(ENTITY_STATE::INIT);
    positionAgent->GetOrAddComponent<TriggerView>()->Initialize(this, -1);
}

void MovableEntity::InitPositionAgent() {
    Entity::InitPositionAgent();
    // x, y, z and the yaw in w. Without a "position" it starts at the origin, where the map's
    // height still applies.
    serverPos = GetField("position", vec4(0));
    if (!GetField("ignoreMapHeight", false)) serverPos.y = GetMapHeight(serverPos.x, serverPos.y, serverPos.z);
    PlaceAgent(serverPos);
    if (positionAgent) positionAgent->GetTransform().SetLocalScale(vec3(GetField("modelScale", 1.0f)));
}

void MovableEntity::RefreshTriggerView() {
    // For an entity whose id in the table has changed: the name of its object and the trigger's
    // data follow. The main player's object keeps its name.
    id = GetField<int64_t>("id");
    if (!GetField("isMainPlayer", false)) Owner().name = std::to_string(id);
    if (positionAgent) positionAgent->GetOrAddComponent<TriggerView>()->Initialize(this, -1);
}

void MovableEntity::CreateAnimatorView(engine::Animator* found, bool isAvatar) {
    if (!found) return;
    // Remembered to see below whether the view really changed. Getting the same view again must
    // not replay the states that it already has.
    AnimatorView* earlier = animatorView.Get();
    if (isAvatar) {
        auto* view = found->Owner().GetOrAddComponent<AvatarAnimatorView>();
        UseAnimatorView(*view);
        // The listener holds a `Ref` and tests it, because the view can call after the entity has
        // ended.
        Ref<MovableEntity> self = this;
        view->RegisterAnimPosChangeListener([self](vec3 delta) {
            if (self) self->AnimPositionChange(delta);
        });
    } else {
        UseAnimatorView(*found->Owner().GetOrAddComponent<MonsterAnimatorView>());
    }
    if (animatorView == earlier) return;
    // What it began before this figure came goes on in it.
    animatorView->entityDead = InDeadState(), animatorView->isSwimming = isSwimming;
    if (isFly) animatorView->SetBool(AnimatorView::IS_FLY, true);
    // Combat belongs to a derived class, hence the cast; other entities skip this.
    if (auto* fighter = dynamic_cast<CombatEntity*>(this); fighter && fighter->inCombat)
        animatorView->OnCombatChanged(true);
}

void MovableEntity::LosePart(const engine::Transform& part) {
    // Checked while the part is still in place, before the base class deals with it, so that no
    // animator of a removed wing is kept.
    if (wingAnim && wingAnim->GetTransform().IsChildOf(&part)) wingAnim = nullptr;
    Entity::LosePart(part);
}

engine::Transform* MovableEntity::headNode() const {
    // A skeleton view without a head node gives null; the base class is asked only if there is no
    // skeleton view.
    return skeletonView ? skeletonView->headNode.Get() : Entity::headNode();
}

// --- ground ---------------------------------------------------------------------------------------------------------

float MovableEntity::GetMapHeight(float x, float y, float z) const {
    auto* map = dynamic_cast<MapCfgMgr*>(GlobalGenerator::mapCfgMgr.Get());
    // Without a map the height that was asked about comes back, so callers such as `OnGround`
    // leave the point where it is.
    return map ? map->GetHeight(x, y, z) : y;
}

void MovableEntity::ClientCheckHeight() {
    // Under the stick the height is left alone.
    if (!StickMoving() && positionAgent) positionAgent->GetTransform().SetPosition(OnGround(GetClientPos()));
}

void MovableEntity::AdsorbToNavMesh() {
    if (!motorView) return;
    // The search has no limit of distance, so an entity far off the mesh can jump a long way.
    // Without a hit it stays.
    engine::NavMeshHit nearest = motorView->SamplePositionOnNavMesh(GetClientPos(), INFINITY);
    if (nearest.hit) positionAgent->GetTransform().SetPosition(nearest.position);
}

// --- ways -----------------------------------------------------------------------------------------------------------

bool MovableEntity::NaviAgentActive() const {
    // The three states in which the entity follows a way of the navigation agent, as opposed to
    // the stick or the server.
    ENTITY_STATE state = GetState();
    return state == ENTITY_STATE::CLICK_MOVE || state == ENTITY_STATE::NAVI_MOVE || state == ENTITY_STATE::CHASE;
}

void MovableEntity::OnNaviStopped() {
    // Only the yaw is kept; any tilt is set to zero.
    if (positionAgent) positionAgent->GetTransform().SetEuler({0, serverPos.w, 0});
}

bool MovableEntity::NaviTo(Array4 to) {
    if (!GetWorld().Get<engine::Navigation>().HasMesh() || !IsPlace(to)) return false;
    // The state comes before the target: if the change is refused, `serverPos` keeps its earlier
    // place and yaw.
    if (!ChangeState(ENTITY_STATE::NAVI_MOVE)) return false;
    if (!motorView || !motorView->Owner().Active()) return false;
    serverPos = to;
    return motorView->NaviToPosition(vec3(serverPos));
}

// Free only if the whole way can be gone in a straight line. The helper may change direction and
// distance, so copies of the wanted values are compared with the result: of 5 units, 4.995 still
// passes, while 4.9 or a way turned aside doesn't.
bool MovableEntity::CheckCanMoveTo(vec3 start, vec3 target, std::optional<int> layer) {
    float length = glm::length(target - start), distance = length;
    vec3 wanted = engine::Normalized(target - start), direction = wanted;
    std::optional<uint32_t> mask;
    // The `& 31` keeps the shift within the 32 bits of the mask. Without a layer the helper gets
    // no mask.
    if (layer) mask = 1u << (uint32_t(*layer) & 31);
    return MoveUtil::CheckCanMoveTo(this, length, direction, distance, mask) && length - distance <= 0.01f &&
           engine::Near(direction, wanted);
}

MovableEntity::Corners MovableEntity::GetNaviPath() const {
    engine::NavMeshAgent* agent = motorView ? motorView->NavAgent() : nullptr;
    // Only the way that the agent is on now; nothing is searched here, unlike in `CalculatePath`.
    return agent && agent->HasPath() ? Corners(agent->Corners()) : std::nullopt;
}
MovableEntity::Corners MovableEntity::CalculatePath(vec3 target) const {
    return CalculatePathByPoint(GetClientPos(), target);
}
MovableEntity::Corners MovableEntity::CalculatePathByPoint(vec3 start, vec3 target) const {
    NavPath path;
    engine::Navigation::Current().FindPath(start, target, path);
    return path.corners.empty() ? std::nullopt : Corners(std::move(path.corners));
}
float MovableEntity::CalculatePathDis(float x, float y, float z) const {
    vec3 from = GetClientPos();
    // With no upper limit the result is negative only for a way that is missing or ends too early.
    return CalculatePathDisByPoints(from.x, from.y, from.z, x, y, z, INFINITY, false);
}
// The sign tells success: a length from 0 up is a usable way, a negative value names the reason or
// the gap.
float MovableEntity::CalculatePathDisByPoints(float startX, float startY, float startZ, float x, float y, float z,
                                              float maxDistance, bool ignoreHeight) const {
    constexpr float reached = 0.6f;
    Corners way = CalculatePathByPoint({startX, startY, startZ}, {x, y, z});
    if (!way) return -0.1f;
    const std::vector<vec3>& corners = *way;
    if (corners.size() < 2) return -0.2f;
    // With `ignoreHeight` the target takes the height of the last corner, so that only the
    // horizontal gap counts.
    vec3 target(x, ignoreHeight ? corners.back().y : y, z);
    float missing = glm::distance(target, corners.back());
    // A way that ends 2 units short gives -2. A gap of up to 0.6 counts as arrived and is not
    // added to the length.
    if (missing > reached) return -missing;
    float length = 0;
    for (size_t i = 1; i < corners.size(); ++i) {
        length += glm::distance(corners[i - 1], corners[i]);
        // Stops as soon as the limit is passed: pieces of 6 and 5 with a limit of 10 give -10,
        // whatever follows.
        if (length > maxDistance) return -maxDistance;
    }
    return length;
}

bool MovableEntity::Reachable(vec3 target) const {
    engine::NavMeshAgent* agent = motorView ? motorView->NavAgent() : nullptr;
    if (!agent) return false;
    bool enabled = agent->Enabled();
    // The agent is switched on just for the question and put back afterwards, so that asking
    // doesn't change how the entity moves.
    agent->SetEnabled(true);
    NavPath path;
    bool found = agent->CalculatePath(target, path);
    agent->SetEnabled(enabled);
    return found;
}

vec3 MovableEntity::GetNearestPoint(float angle, float maxDistance, float minDistance, float intervalAngle) {
    if (!positionAgent) return vec3(0);
    const engine::Transform& agent = positionAgent->GetTransform();
    // The step is at least 1 degree and keeps its sign, which sets the way of turning: 0.2 becomes
    // 1, -0.2 becomes -1, and -30 stays. A step of 0 becomes 1, without which the loop would never
    // end.
    const float step = std::copysign(std::max(std::abs(intervalAngle), 1.0f), intervalAngle);  // 360 tries are enough
    // With a step of 30 it tries 12 directions, from 0 to 330, and the first that fits is taken.
    for (float turned = 0; std::abs(turned) < 360; turned += step) {
        // The angle counts from where the agent looks, round the vertical axis.
        vec3 direction = engine::AngleAxis(angle + turned, {0, 1, 0}) * agent.Forward();
        float distance = maxDistance;
        // The helper may shorten the distance; a direction with no more than `minDistance` free is
        // passed over.
        if (MoveUtil::CheckCanMoveTo(this, maxDistance, direction, distance) && distance > minDistance)
            return OnGround(agent.Position() + direction * distance);
    }
    // No direction was free enough: its own place, which callers can't tell from a point that was
    // found.
    return agent.Position();
}

bool MovableEntity::InVisualField() const {
    engine::Camera* camera = CameraView::worldCamera.Get();
    auto seen = [&](const engine::Transform* node) {
        return node && Utility::PUtilProjection::InVisualField(node->Position(), camera);
    };
    // Either point is enough, so a tall figure whose feet are out of view still counts by its
    // head.
    return (positionAgent && seen(&positionAgent->GetTransform())) ||
           (skeletonView && seen(skeletonView->headNode.Get()));
}

// --- its motor's colliders ------------------------------------------------------------------------------------------

void MovableEntity::SetCapsuleRadius(float radius) {
    if (motorView) motorView->SetCapsuleRadius(radius);
}
void MovableEntity::SetCapsuleHeight(float height) {
    if (motorView) motorView->SetCapsuleHeight(height);
}
void MovableEntity::SetBoxSize(vec3 size) {
    if (motorView) motorView->SetBoxSize(size);
}
void MovableEntity::SetNavMeshObstacleSize(vec3 size) {
    if (motorView) motorView->SetNavMeshObstacleSize(size);
}
void MovableEntity::SetNavMeshObstacleCenter(vec3 center) {
    if (motorView) motorView->SetNavMeshObstacleCenter(center);
}
void MovableEntity::SetNavMeshObstacleEnable(bool enable) {
    if (motorView) motorView->SetNavMeshObstacleEnable(enable);
}
void MovableEntity::EnableCollider(bool enable, int colliderType) {
    if (!motorView) return;
    // Switching off either collider also switches off the obstacle; switching on doesn't bring it
    // back. That takes `SetNavMeshObstacleEnable`.
    if (!enable) motorView->SetNavMeshObstacleEnable(false);
    if (colliderType == 2) motorView->EnableBox(enable);
    if (colliderType == 1) motorView->EnableCapsule(enable);
}
void MovableEntity::FaceToTarget(Array3 point) {
    // The 0 fills the place of the yaw, since `IsPlace` takes four values. A point that fails the
    // test leaves the facing as it is.
    if (motorView && IsPlace(vec4(point, 0))) motorView->FaceToTarget({point.x, point.y, point.z});
}
void MovableEntity::SetAngularSpeed(float degrees) {
    if (motorView) motorView->SetAngularSpeed(degrees);
}
bool MovableEntity::IsFaceTo(Array3 point) const {
    return motorView && motorView->IsFaceTo(point);
}
void MovableEntity::SetLayer(int layer) {
    if (motorView) motorView->SetLayer(layer);
}
void MovableEntity::OpenNavMeshObstacleCarve() {
    // The motor only supplies the routine; the entity runs it, and only while it is active and
    // enabled.
    if (motorView && ActiveAndEnabled()) StartRoutine(motorView->OpenNavMeshObstacleCarve());
}
void MovableEntity::CloseNavMeshObstacleCarve() {
    if (motorView && ActiveAndEnabled()) StartRoutine(motorView->CloseNavMeshObstacleCarve());
}
engine::NavMeshObstacle* MovableEntity::GetNavMeshObstacle() const {
    return motorView ? motorView->GetNavMeshObstacle() : nullptr;
}

DESCRIBE(MovableEntity) {
    using E = MovableEntity;
    type.Base<Entity>();
    type.Summary("An entity that walks, rides, flies and swims.");
    type.States<&E::isSwimming, &E::isSliding, &E::checkHeightOffset, &E::forbidFreeFall, &E::isFly,
                &E::forwardFlySpeed, &E::verticalFlySpeed, &E::isFlyBoost, &E::wingAnim, &E::flyForbidMove,
                &E::wingBoneDelta, &E::isFreeFall>();
    type.State<&E::playerWalk>("PlayerWalk");
    // The scripts may use the motor but not replace it, because its link back to the entity is set
    // in `OnCreateEntity`.
    type.State<&E::motorView>().readOnly = true;
    type.Methods<&E::ChangeState, &E::MoveLocked, &E::StickMoving, &E::NaviMoving, &E::Chasing, &E::InDeadState,
                 &E::NaviAgentActive, &E::Moving, &E::RefreshTriggerView>();
    type.Methods<&E::GetMapHeight, &E::GetPositionHeight, &E::ClientCheckHeight, &E::AdsorbToNavMesh, &E::OnNaviStopped,
                 &E::NaviTo, &E::CheckCanMoveTo, &E::GetNaviPath, &E::CalculatePath, &E::CalculatePathByPoint,
                 &E::CalculatePathDis, &E::CalculatePathDisByPoints, &E::Reachable, &E::GetNearestPoint,
                 &E::InVisualField>();
    type.Methods<&E::SetCapsuleRadius, &E::SetCapsuleHeight, &E::SetBoxSize, &E::SetNavMeshObstacleSize,
                 &E::SetNavMeshObstacleCenter, &E::SetNavMeshObstacleEnable, &E::EnableCollider, &E::FaceToTarget,
                 &E::SetAngularSpeed, &E::IsFaceTo, &E::SetLayer, &E::OpenNavMeshObstacleCarve,
                 &E::CloseNavMeshObstacleCarve, &E::GetNavMeshObstacle>();
    // Virtual ones such as `ChaseTo` are listed once, here: a call through a member pointer
    // reaches the override of the derived class.
    type.Methods<&E::ServerMoveTo, &E::NoStateChangeMove, &E::ChaseTo, &E::ForceSyncServerPos, &E::ForceSyncPosition,
                 &E::ForceSyncPosition2, &E::LockMove, &E::StickInputing, &E::SkillAnimMove, &E::AnimPositionChange,
                 &E::SetSpeed, &E::SetMoveSpeed, &E::SetRunAnimSpeed, &E::getIsRunning>();
    // The cast picks the overload without parameters by its type.
    type.Method<static_cast<void (E::*)()>(&E::StartMoveAnim)>("StartMoveAnim");
    type.Methods<&E::StopMoveAnim, &E::StartFlyMove, &E::StopFlyMove, &E::ChangeBoostAnim, &E::ChangeFlyAnimDir,
                 &E::StartMount, &E::StopMount, &E::PlayStartMountAnim, &E::PlayStopMountAnim, &E::OnStartMountAnimEnd,
                 &E::OnStopMountAnimEnd, &E::ChangeFlyState, &E::ChangeBoostState, &E::InitWingBone, &E::CheckSwim,
                 &E::CheckFreeFall, &E::IsJumping, &E::GetJumpHeight, &E::OnJumpEnd, &E::ShowMonsterDeadEffect>();
}
}  // namespace ZQ::Entites
