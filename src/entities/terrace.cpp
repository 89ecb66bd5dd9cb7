/*
 * Moves a platform a little each frame towards its wanted angles, and a ball on it towards the
 * place last synced. The angles come from the table at creation, later from the scripts or, for a
 * boss that may incline, from the phone's acceleration. While the platform still turns, the
 * scripts are called so that they can follow its tilt. The box view below is independent of this:
 * it only passes states to an animator.
 */
#include "entities/terrace.h"

#include <cmath>

#include "engine/animation/animator.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Entites {

using engine::quat;
// Serves as degrees for the platform and as a distance for the ball.
static constexpr float closeEnough = 0.01f;

/// Four zeros stand for no turn.
static quat TurnTowards(const quat& from, const quat& to, float part) {
    // A quaternion of zeros has no direction to blend to. syncBallRotation starts as one, so
    // before the first sync the ball moves without turning.
    return glm::dot(to, to) < 1e-6f ? from : engine::Lerp(from, to, part);
}

void EntityTerrace::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    // Whole degrees only, cut towards zero: 7.9 becomes 7, and -7.9 becomes -7.
    inclineX = std::trunc(GetField("inclineX", 0.0f));
    inclineY = std::trunc(GetField("inclineY", 0.0f));
    tiltLimit = GetField("tiltAngle", 20.0f);
    if (positionAgent) positionAgent->GetTransform().SetLocalEuler({inclineX, 0, inclineY});
}

void EntityTerrace::EachFrame(float seconds) {
    if (!positionAgent) return;
    if (isBoss && canIncline) {
        engine::vec3 tilt = GetWorld().Get<engine::Input>().Acceleration();
        // With a factor of 40 and a limit of 20, an x of 0.25 asks for -10 degrees; beyond 0.5
        // either way the limit holds. tiltLimit must not be negative, as std::clamp needs its
        // bounds in order.
        inclineX = std::clamp(-tilt.x * angleFactor, -tiltLimit, tiltLimit);
        inclineY = std::clamp(tilt.y * angleFactor, -tiltLimit, tiltLimit);
    }
    engine::Transform& agent = positionAgent->GetTransform();
    vec3 wanted(inclineY, 0, inclineX);
    if (glm::distance(agent.LocalEuler(), wanted) > closeEnough) {
        // A share of the way that is left: at speed 3 a frame of 0.02 seconds goes 0.06 of it, so
        // the turn slows down near its end. It comes before the calls, which thus see the new
        // tilt.
        agent.SetLocalRotation(engine::Lerp(agent.LocalRotation(), engine::FromEuler(wanted), seconds * inclineSpeed));
        CallLua("checkPlayerHeight");
        vec3 now = agent.LocalEuler();
        CallLua("updatePlayerTilt", now.x, now.z);
    }
    if (!SyncBall) return;
    engine::Transform& ball = SyncBall->GetTransform();
    if (glm::distance(ball.LocalPosition(), syncBallTarget) <= closeEnough) return;
    float part = seconds * syncBallSpeed;
    ball.SetLocalPosition(engine::Lerp(ball.LocalPosition(), syncBallTarget, part));
    ball.SetLocalRotation(TurnTowards(ball.LocalRotation(), syncBallRotation, part));
}

vec3 EntityTerrace::GetCurrentIncline() const {
    return positionAgent ? positionAgent->GetTransform().LocalEuler() : vec3(0);
}
vec3 EntityTerrace::GetCurrentBallPosition() const {
    return SyncBall ? SyncBall->GetTransform().LocalPosition() : vec3(0);
}
void EntityTerrace::SyncBallPosition(float x, float y, float z, float rx, float ry, float rz, float rw) {
    syncBallTarget = {x, y, z};
    // The quaternion is built with w first, while the scripts hand it over last.
    syncBallRotation = {rw, rx, ry, rz};
}
void EntityTerrace::DisableTempGround() {
    if (SceneObject* ground = GetWorld().Find("Ground")) ground->SetActive(false);
}

void EntityTerraceItem::InitPosition() {
    // A place in the world, not under a parent; without the field it is the origin.
    if (positionAgent) positionAgent->GetTransform().SetPosition(GetField("position", vec3(0)));
}

DESCRIBE(EntityTerrace) {
    type.Base<Entity>();
    type.Summary("A platform that tilts as the scripts or the phone want it.");
    type.States<&EntityTerrace::inclineX, &EntityTerrace::inclineY, &EntityTerrace::SyncBall, &EntityTerrace::isBoss,
                &EntityTerrace::canIncline>();
    type.Methods<&EntityTerrace::GetCurrentIncline, &EntityTerrace::GetCurrentBallPosition,
                 &EntityTerrace::SyncBallPosition, &EntityTerrace::DisableTempGround>();
}
DESCRIBE(EntityTerraceItem) {
    type.Base<Entity>();
    type.Methods<&EntityTerraceItem::InitPosition>();
}
}  // namespace ZQ::Entites

namespace ZQ::FwGame {

void TerraceBoxView::WhenStarted() {
    ani = Owner().GetComponent<engine::Animator>();
}
void TerraceBoxView::SetBroken(bool broken) {
    if (ani) ani->SetBool("isBroken", broken);
}
void TerraceBoxView::SetFallRock() {
    if (ani) ani->SetTrigger("fallRock");
}
void TerraceBoxView::OnFallRecoverEnd() {
    SetBroken(false);
}
// In "fallrock" the animator jumps straight to "normal" and the flag stays as it was; in other
// states only a set flag is cleared.
void TerraceBoxView::ForceRecover() {
    if (!ani) return;
    if (ani->State(0).name == "fallrock")
        ani->Play("normal", 0);
    else if (ani->GetBool("isBroken"))
        SetBroken(false);
}

DESCRIBE(TerraceBoxView) {
    type.Base<Core::UIPage>();
    type.States<&TerraceBoxView::onBoxBroken>();
    type.Methods<&TerraceBoxView::SetBroken, &TerraceBoxView::SetFallRock, &TerraceBoxView::OnFallRecoverEnd,
                 &TerraceBoxView::ForceRecover, &TerraceBoxView::OnBoxBroken>();
}
}  // namespace ZQ::FwGame
