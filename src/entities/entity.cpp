/*
 * Binds an entity to its script table and builds what shows it in the world. Creation stores the
 * table, makes the agent, reads the ids and only then registers with the scripts; inheriting puts
 * a new table on a living entity and announces it again. The views hang on the agent, so most
 * methods do nothing without one. Model loading comes back through events, which lead to the
 * animator setup and to the scripts' `onModelLoaded` and `onModelChangeLoaded`.
 */
#include "entities/entity.h"

#include <cmath>

#include "assets/resources_manager.h"
#include "camera/movement/trigger_view.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/animation/animator.h"
#include "engine/content/asset_kinds.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "presentation/animator_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"

namespace ZQ::Entites {

using namespace FwGame;

// Both callers set `proxy` before this and call `registerActor` after it, so the scripts meet an
// entity whose id is already filled in.
void Entity::ReadIds() {
    id = GetField<int64_t>("id");
    server = GetField<LuaTable>("server");
}

void Entity::OnCreateEntity(const LuaTable& table) {
    proxy = table;
    InitPositionAgent();
    ReadIds();
    CallLua("registerActor", this);
    // An entity without the field counts as another's and is named by its id; the main player
    // keeps the name it has.
    if (!GetField("isMainPlayer", false)) Owner().name = std::to_string(id);
}

void Entity::OnInheritEntity(const LuaTable& table) {
    proxy = table;
    ReadIds();
    CallLua("registerActor", this);
    // Called at once, not on an event: a skeleton that is already loaded gives no new report, and
    // the new table would never hear of it.
    CallLua("onModelLoaded", this);
    Owner().name = std::to_string(id);
    // The model view was given the id when it was made, so it has to follow the change.
    if (modelView) modelView->SetEntityId(id);
}

void Entity::OnDestroyEntity() {
    DestroyTriggerView();
    DisplayEntity::OnDestroyEntity();
}

// Without a server table the call is dropped silently; a missing function is logged by name.
// `Rest` spreads the list, so two values arrive as two arguments.
void Entity::CallServerFunc(const std::string& funcName, const std::vector<engine::Value>& objs) {
    if (!server) return;
    auto function = server.Get<engine::LuaFunction>(funcName);
    if (!function) return Utility::GameLog::LogWarning("Entity call unknown server func " + funcName);
    function.Call(engine::Rest{objs});
}

// --- views ----------------------------------------------------------------------------------------------------------

void Entity::CreateViews() {
    CreateModelView();
    ChangeModel(proxy);
    CreateEffectView();
    CreateAudioView();
}

// Needs the agent and the id, so it belongs after the steps of `OnCreateEntity` that make them.
void Entity::CreateModelView() {
    if (!positionAgent) return;
    DisplayEntity::CreateModelView(id, this);
    skeletonView = modelView->skeletonView;
    CreateShaderView();
}

// Call it after the model view is made, and once for each view: without one nothing is remembered,
// and a second call adds second handlers. The handlers test `self` because the event may fire
// after the entity is gone.
void Entity::ListenToModel(std::function<void()> skeletonLoaded, bool parts) {
    if (!modelView) return;
    Ref<Entity> self = this;
    modelView->eventSkeletonLoaded.Add([self, skeletonLoaded] {
        if (self) skeletonLoaded();
    });
    if (!parts) return;
    modelView->eventFinishTask.Add([self] {
        if (self) self->OnModelChangeLoaded();
    });
}

// True says that the skeleton is there, not that it has an animator: without one `animator`
// becomes null and no view is made.
bool Entity::TakeSkeletonAnimator(bool isAvatar) {
    if (!modelView || !modelView->skeletonView || !modelView->skeletonView->skeletonRoot) return false;
    animator = modelView->skeletonView->skeletonRoot->Owner().GetComponentBelow<engine::Animator>(true);
    if (animator) CreateAnimatorView(animator.Get(), isAvatar);
    return true;
}

void Entity::OnSkeletonLoaded() {
    ani = Owner().GetComponentBelow<engine::Animator>(true);
    // A frozen view keeps its speed; setting 1 here would start it moving again.
    if (ani && !(animatorView && animatorView->freeze)) ani->speed = 1;
    CallLua("onModelLoaded");
}

void Entity::OnModelChangeLoaded() {
    DisplayEntity::OnModelChangeLoaded();
    // A finished task may leave others running, so the scripts hear only when none is left.
    if (modelView && modelView->IsAllTaskFinished()) CallLua("onModelChangeLoaded");
}

void Entity::CreateAnimatorView(engine::Animator* found, bool) {
    if (found) UseAnimatorView(*found->Owner().GetOrAddComponent<AnimatorView>());
}

// The name goes in without folder or ending: "leap" loads "Adapter/Ani/JumpMove/leap.anim". Null
// without a resource manager.
engine::ClipAsset* Entity::GetJumpMoveClip(const std::string& name) const {
    auto* resources = AppFacade::resManager();
    if (!resources) return nullptr;
    return resources->DisposeOnChangeSceneAs<engine::ClipAsset>(
        resources->LoadAsset("Adapter/Ani/JumpMove/" + name + ".anim"));
}

// --- triggers -------------------------------------------------------------------------------------------------------

TriggerView* Entity::CreateTriggerObj(SceneObject* parent, int triggerType) {
    return MakeTriggerObj(parent, triggerType, 23);
}

TriggerView* Entity::MakeTriggerObj(SceneObject* parent, int triggerType, int layer) {
    // One trigger per parent: a child that is already there comes back as it is, and the type and
    // layer asked for are ignored. Without a parent there is no search, so each call makes a new
    // object.
    if (SceneObject* there = parent ? parent->Find("Trigger") : nullptr) return there->GetComponent<TriggerView>();
    SceneObject* object = GetWorld().NewObject("Trigger", parent);
    object->SetLayer(layer);
    auto* view = object->AddComponent<TriggerView>();
    view->Initialize(this, triggerType);
    return view;
}

TriggerView* Entity::CreateTriggerView(int triggerType) {
    return CreateTriggerObj(positionAgent.Get(), triggerType);
}

// --- place ----------------------------------------------------------------------------------------------------------

bool Entity::IsPlace(vec4 place) const {
    // One test covers four numbers: a NaN or an infinity in any of them stays in the sum, and
    // opposite infinities add up to NaN.
    if (std::isfinite(place.x + place.y + place.z + place.w)) return true;
    engine::Error("{}: {}, {}, {} with the yaw {} is no place; it stays where it is", Owner().Describe(), place.x,
                  place.y, place.z, place.w);
    return false;
}

// Doesn't check the numbers; `SetAgentPosition` does that first. Pitch and roll become zero.
void Entity::PlaceAgent(vec4 place) {
    if (!positionAgent) return;
    engine::Transform& agent = positionAgent->GetTransform();
    agent.SetPosition(vec3(place));
    agent.SetEuler({0, place.w, 0});
}

void Entity::SetAgentPosition(Array4 place) {
    if (IsPlace(place)) PlaceAgent(place);
}

void Entity::SetAgentLookAt(Array4 point) {
    if (!positionAgent || !IsPlace(point)) return;
    engine::Transform& agent = positionAgent->GetTransform();
    // The agent's own height replaces the point's: from height 5 towards a point at height 9 it
    // looks level, at 5.
    agent.LookAt({point.x, agent.Position().y, point.z});
    SetServerPosAngle(agent.Euler().y);
}

DESCRIBE(Entity) {
    using E = Entity;
    type.Base<DisplayEntity>();
    type.Summary("An entity that the game server knows.");
    type.Properties<&E::headNode>();
    // Virtual methods still dispatch through these pointers, so a script's call reaches the
    // override of the entity's class.
    type.Methods<&E::OnCreateEntity, &E::OnInheritEntity, &E::CallServerFunc, &E::GetJumpMoveClip,
                 &E::CreateTriggerView, &E::SetAgentPosition, &E::SetServerPosAngle, &E::SetAgentLookAt>();
    type.Methods<&E::GetMoveColliderLayer, &E::GetMoveSkillLayer, &E::GetNotMoveWall, &E::GetMapHeightColliderLayer>();
}
}  // namespace ZQ::Entites
