/*
 * Runs creatures from creation to their end. A full monster gets its ragdoll once the skeleton is
 * there; its death starts a delayed dissolve, and its destruction may wait in a second routine,
 * with the two routine handles deciding what a repeated call does. The light monster skips models
 * and routines and looks up bones on its own object. The leader is a place with a marker that can
 * be switched on and off.
 */
#include "entities/entity_monster.h"

#include "assets/resources_manager.h"
#include "camera/movement/motor_view.h"
#include "camera/movement/trigger_view.h"
#include "core/app_facade.h"
#include "effects/view/effect_view.h"
#include "engine/animation/animator.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/collider.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/game_manager.h"
#include "presentation/common_shader_view.h"
#include "presentation/model_view.h"
#include "presentation/ragdoll_view.h"
#include "presentation/skeleton_view.h"

namespace ZQ::Entites {

using namespace FwGame;

// --- monsters -------------------------------------------------------------------------------------------------------

void EntityMonster::OnCreateEntity(const LuaTable& table) {
    CombatEntity::OnCreateEntity(table);
    stick = GetField("stick", false);
    CreateViews();
}

void EntityMonster::CreateModelView() {
    Entity::CreateModelView();
    // The call is virtual, so a subclass can replace what happens once the model is there.
    ListenToModel([this] { OnMonsterSkeletonLoaded(); });
}
void EntityMonster::OnMonsterSkeletonLoaded() {
    // Without an animator to take, the monster gets neither a ragdoll nor the OnSkeletonLoaded
    // step.
    if (!TakeSkeletonAnimator(isAvatarModel)) return;
    // A skeleton root that already has a ragdoll view keeps it. This comes before
    // OnSkeletonLoaded, so the ragdoll is ready by then.
    ragdollView = modelView->skeletonView->skeletonRoot->Owner().GetOrAddComponent<RagdollView>();
    ragdollView->InitRagdollView();
    OnSkeletonLoaded();
}

void EntityMonster::OnEnterCombat() {
    CombatEntity::OnEnterCombat();
    // The present speed is the fallback, so a monster without "moveSpeedB" keeps its pace in
    // combat.
    if (motorView) motorView->SetSpeed(GetField("moveSpeedB", motorView->speed()));
}
void EntityMonster::PlayRagdollDead(Array3 force, const std::vector<std::string>& bones) {
    if (ragdollView) ragdollView->PlayRagdollDead(force.x, force.y, force.z, bones);
}

void EntityMonster::PlayStone(int duration, bool revert) {
    if (shaderView) shaderView->PlayDissolve(float(duration), revert);
}
void EntityMonster::PlayDissolveInvisible() {
    if (shaderView) shaderView->PlayDissolve(GetField("dissolveDuration", 1.0f), false);
}
void EntityMonster::RevertDissolveInvisible() {
    if (shaderView) shaderView->PlayDissolve(GetField("dissolveDuration", 1.0f), true);
}
void EntityMonster::EnterState(const std::string& state, float progress, float length) {
    CallLua("enterState", state, progress, length);
}
void EntityMonster::ExitState(const std::string& state) {
    CallLua("exitState", state);
}

// --- its end --------------------------------------------------------------------------------------------------------

void EntityMonster::UpdateEntityDeadState(bool dead) {
    // Asked before the base call, because afterwards the old state could no longer be told from
    // the new one.
    if (!dead && InDeadState() && ragdollView) ragdollView->ResetRagdoll();  // on its feet again
    CombatEntity::UpdateEntityDeadState(dead);
    // Done() is needed as well as the handle, because the Stop below leaves the handle set.
    bool dissolves = dissolveCoroutine && !dissolveCoroutine->Done();
    // Dead with a dissolve running, or alive with none, needs nothing. What remains is alive with
    // one running, which is stopped, or dead with none, which starts one.
    if (dead == dissolves) return;  // told again: its time runs from its death on
    if (dissolves) return dissolveCoroutine->Stop();
    if (shaderView && Owner().Active()) dissolveCoroutine = StartRoutine(DelayPlayDissolve());
}
engine::Routine EntityMonster::DelayPlayDissolve() {
    float duration = GetField("dissolveDuration", 1.0f);
    // "delayDie" is in milliseconds, "dissolveDuration" in seconds. With 3000 and 1 the wait is 3
    // - 1 = 2 seconds, and the dissolve fills the third.
    co_await engine::Seconds(GetField("delayDie", 1.0f) / 1000 - duration);
    // Looked up again, since the view may have gone during the wait.
    if (shaderView) shaderView->PlayDissolve(duration, false);
    dissolveCoroutine = nullptr;
}

/// The wait for its end ends, too, when its object becomes inactive; nobody would ask for it again.
void EntityMonster::WhenDisabled() {
    if (delayDestroyCoroutine) engine::Destroy(&Owner());
    CombatEntity::WhenDisabled();
}
void EntityMonster::OnDestroyEntity() {
    if (delayDestroyCoroutine) return;  // on its way
    float delay = 0;
    // The longer of the two wins: a "delayDestruction" of 500 gives 0.5 seconds, but an effect
    // with 2 seconds to go makes it 2. Without an effect view the delay stays 0 and the monster
    // goes at once.
    if (effectView)
        delay = std::max(GetField("delayDestruction", 0.0f) / 1000, effectView->GetShowEffectMaxDurationTime());
    if (delay <= 0 || !Owner().Active()) return DestroyEntity();
    // A delay above 0 proves that effectView exists. The effects must move before the routine
    // starts, as it shrinks the position agent and everything below it.
    effectView->SetShowEffectParentToPositionRoot();
    delayDestroyCoroutine = StartRoutine(DelayDestoryEntity(delay));
}
engine::Routine EntityMonster::DelayDestoryEntity(float delay) {
    if (positionAgent) {  // out of sight and reach; its effects play on
        for (auto* collider : positionAgent->GetComponentsBelow<engine::Collider>()) collider->SetEnabled(false);
        // Scaled to nothing rather than made inactive, because an inactive object would end the
        // routine that is waiting here.
        positionAgent->GetTransform().SetLocalScale(vec3(0));
    }
    co_await engine::Seconds(delay);
    DestroyEntity();
}
void EntityMonster::DestroyEntity() {
    if (ragdollView) ragdollView->DestroyRagdollView();
    // Stopped before the shader view is cleared, so that no dissolve starts on it afterwards.
    if (dissolveCoroutine) dissolveCoroutine->Stop();
    dissolveCoroutine = nullptr;
    if (shaderView) shaderView->ClearShaderView();
    // The base version is named outright: this class's own OnDestroyEntity would return at once
    // while delayDestroyCoroutine is set.
    CombatEntity::OnDestroyEntity();
}

// --- light monsters -------------------------------------------------------------------------------------------------

void EntityGrassMonster::Bind(const LuaTable& table) {
    // Comes first, as the fields below are read from it. The creation of the base classes isn't
    // run, so what this creature needs from it is set up here.
    proxy = table;
    stick = GetField("stick", false);
    id = GetField<int64_t>("id");
    // Root and agent are the same object here, so moving one moves the other.
    positionRoot = positionAgent = &Owner();
    CreateAudioView();
    CreateEffectView();
    InitBones(&Owner().GetTransform());
}

void EntityGrassMonster::InitBones(engine::Transform* root) {
    skeletonRoot = root;
    boneTree = std::make_shared<BoneTree>();
    // With a null root the tree stays empty and the loop below finds no bones.
    if (root) SkeletonBoneInfoHelper::GetBoneTree(*root, *boneTree);
    for (auto& [name, node] : boneTree->Bones()) {
        // The fixed names below are compared only for bones that start with "HP".
        if (!name.starts_with("HP")) continue;
        if (name == SkeletonView::HEAD_NODE_NAME)
            _headNode = node;
        else if (name == SkeletonView::CAMERA_TARGET_NAME)
            cameraTarget = node;
        else if (name == SkeletonView::REBORN_BONE)
            rebornNode = node;
        else if (name.ends_with("hit"))
            hitBones.push_back(node);
        else if (name == SkeletonView::WING_BONE)
            InitWingBone(node.Get());
    }
}

void EntityGrassMonster::OnDestroyEntity() {
    // The object outlives the component, so the effect view made in Bind has to be taken off it
    // separately.
    DestroyEffectView();
    engine::Destroy(this);
}
engine::Transform* EntityGrassMonster::headNode() const {
    // A creature without a head bone falls back on what the base class finds.
    return _headNode ? _headNode.Get() : EntityMonster::headNode();
}
engine::Transform* EntityGrassMonster::GetBone(const std::string& name) const {
    return boneTree ? boneTree->Find(name) : nullptr;
}
engine::Transform* EntityGrassMonster::GetNearestHitPosition(vec3 point) const {
    engine::Transform* nearest = nullptr;
    float least = INFINITY;
    for (auto& bone : hitBones) {
        if (!bone) continue;
        // Squared lengths are enough to compare: distances 3 and 4 become 9 and 16, in the same
        // order. Bones that are gone are skipped, a tie keeps the earlier one, and with none left
        // the result is null.
        vec3 way = bone->Position() - point;
        if (glm::dot(way, way) < least) least = glm::dot(way, way), nearest = bone.Get();
    }
    return nearest;
}
bool EntityGrassMonster::IsFaceTo(Array3 point) const {
    const engine::Transform& place = GetTransform();
    vec3 way(point.x - place.LocalPosition().x, 0, point.z - place.LocalPosition().z);
    // Height is left out of the direction. A point at its own place counts as faced, since a zero
    // vector has no direction to compare. With the point straight along z, a yaw of 4 degrees
    // passes and 6 doesn't.
    return engine::Near(way, vec3(0)) || engine::Angle(place.LocalRotation(), engine::LookRotation(way)) <= 5;
}
void EntityGrassMonster::SetLayer(int layer) {
    Owner().SetLayer(layer);
}

// --- leaders --------------------------------------------------------------------------------------------------------

void EntityMonsterLeader::OnCreateEntity(const LuaTable& table) {
    MovableEntity::OnCreateEntity(table);
    // A table without "position" puts the leader at the origin.
    PlaceAgent(GetField("position", vec4(0)));
    ShowMarker();
}
const Core::MessageTable& EntityMonsterLeader::Handlers() const {
    static const Core::MessageTable table{{"clientDebug", &EntityMonsterLeader::ShowMarker}};
    return table;
}

void EntityMonsterLeader::ShowMarker() {
    auto* game = AppFacade::gameManager();
    bool shown = game && ReadField(game->gameConfig(), "clientDebug", false);
    // Runs at creation and again on each "clientDebug" message. The balls are built the first time
    // they are to be shown; after that only their visibility changes.
    if (!model && shown && positionAgent) {
        model = GetWorld().NewObject(std::to_string(id), positionAgent.Get());
        auto* resources = AppFacade::resManager();
        if (resources) green = resources->LoadAsset("Shader/Materials/SimpleGreen.mat");
        // One mesh serves both balls, and this entity owns it until WhenEnded.
        sphere_ = engine::Mesh::Make("marker", engine::SphereMesh(0.5f));
        for (float ahead : {0.0f, 1.0f}) {  // the small ball shows where it looks
            SceneObject* ball = GetWorld().NewObject("Sphere", model.Get());
            ball->GetTransform().SetLocalPosition({0, 0, ahead});
            // The ball at 0 keeps its radius of 0.5; the one at 1 shrinks to 0.3 and so spans 0.7
            // to 1.3 ahead, clear of the first.
            ball->GetTransform().SetLocalScale(vec3(ahead > 0 ? 0.6f : 1.0f));
            auto* renderer = ball->AddComponent<engine::MeshRenderer>();
            renderer->SetMesh(sphere_.Get());
            if (green) renderer->SetSharedMaterial(dynamic_cast<engine::Material*>(green->res()));
        }
    }
    if (model) model->SetActive(shown);
}

void EntityMonsterLeader::WhenEnded() {
    // Made by hand and not a part of the marker's object, so it has to be destroyed separately.
    engine::Destroy(sphere_.Get());
    MovableEntity::WhenEnded();
}

DESCRIBE(EntityMonster) {
    using E = EntityMonster;
    type.Base<CombatEntity>();
    type.Summary("A creature with a model of its own.");
    type.Methods<&E::PlayStone, &E::PlayDissolveInvisible, &E::RevertDissolveInvisible, &E::EnterState,
                 &E::ExitState>();
}
DESCRIBE(EntityGrassMonster) {
    using E = EntityGrassMonster;
    type.Base<EntityMonster>();
    type.Summary("A creature that is its own object, without model, states and animator view.");
    type.States<&E::cameraTarget, &E::rebornNode, &E::skeletonRoot>();
    type.Method<&E::Bind>("OnCreateEntity");
    // PlayStone and the two dissolve methods aren't virtual; listing them again leads scripts to
    // the empty versions of this class.
    type.Methods<&E::InitBones, &E::IsFaceTo, &E::SetLayer, &E::PlayStone, &E::PlayDissolveInvisible,
                 &E::RevertDissolveInvisible, &E::CreateModelView, &E::CreateAnimatorView, &E::CreateTriggerObj,
                 &E::OnMonsterSkeletonLoaded, &E::OnModelChangeLoaded>();
}
DESCRIBE(EntityMonsterLeader) {
    type.Base<MovableEntity>();
}
}  // namespace ZQ::Entites

GROWS(ZQ::Entites::EntityGrassMonster::hitBones);
