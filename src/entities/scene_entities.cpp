/*
 * Builds scene entities from the Lua table handed to OnCreateEntity. Each override runs its base
 * version first, then reads its settings through GetField, which supplies a default, and places
 * the position agent. Models, effects or triggers are then attached, though the exact order
 * differs by type. The DESCRIBE blocks at the end register base types, fields and methods with the
 * script layer.
 */
#include "entities/scene_entities.h"

#include "assets/resource_manager.h"
#include "camera/movement/motor_view.h"
#include "camera/movement/trigger_view.h"
#include "core/game_log.h"
#include "engine/animation/clip_player.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "presentation/animator_view.h"
#include "presentation/model_view.h"

namespace ZQ::Entites {

using namespace FwGame;

// --- doors, air doors, guide posts ----------------------------------------------------------------------------------

void PathModelEntity::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    Place();
    // The entity is placed either way, but an owner that is inactive at this moment gets no model
    // from this call.
    if (Owner().Active()) StartRoutine(CreateEntityObject());
}
void PathModelEntity::Place() {
    PlaceAgent(GetField("position", vec4(0)));
}
// Works out the path first: modelPath from the table wins over DefaultPath. With no path or no
// agent it ends without a request. The model is instantiated under the agent's transform, so it
// follows the agent's position and scale.
engine::Routine PathModelEntity::CreateEntityObject() {
    std::string path = DefaultPath();  // asked for in any case
    path = GetField("modelPath", path);
    if (path.empty() || !positionAgent) co_return;
    auto request = Framework::ResourceManager::InstantiateAsync(path, &positionAgent->GetTransform());
    co_await request;
}

void EntityAirDoor::Place() {
    PathModelEntity::Place();
    if (positionAgent) positionAgent->GetTransform().SetLocalScale(GetField("scale", vec3(1)));
}
void EntityDoor::PlayAnimation() {
    // The player is looked up on the owner at each call; without one, the call does nothing.
    if (auto* player = Owner().GetComponent<engine::ClipPlayer>()) player->Play();
}

// --- portals, flags -------------------------------------------------------------------------------------------------

void EntityPortal::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    PlaceAgent(GetField("position", vec4(0)));
    if (positionAgent) positionAgent->GetTransform().SetLocalScale(GetField("scale", vec3(1)));
    // CreateModelView attaches the listener, so it has to come before ChangeModel.
    CreateModelView();
    ChangeModel(proxy);
}
void EntityPortal::CreateModelView() {
    Entity::CreateModelView();
    // The callback captures this, so it must not run once the entity is gone.
    ListenToModel([this] { OnSkeletonLoaded(); }, false);
}

void EntityFlag::OnCreateEntity(const LuaTable& table) {
    MovableEntity::OnCreateEntity(table);
    CreateModelView();
    ChangeModel(proxy);
    PlaceAgent(GetField("position", vec4(0)));
}

// --- walls of triggers ----------------------------------------------------------------------------------------------

void EntityRangeWall::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    vec4 place = GetField("position", vec4(0));
    vec3 size = GetField("size", vec3(0));
    // A missing wall is skipped silently here; CreateWallTrigger reports it later.
    auto put = [](const Ref<SceneObject>& wall, vec3 at, vec3 scale) {
        if (wall) wall->GetTransform().SetLocal(at, engine::identity, scale);
    };
    // Each wall is centred half the size away from the middle. With size {10, 4, 6}, left and
    // right sit at x -5 and 5 with scale {WALL_THICK, 4, 6}, while front and back sit at z 3 and
    // -3 with scale {10, 4, WALL_THICK}.
    put(leftWall, {-size.x / 2, 0, 0}, {WALL_THICK, size.y, size.z});
    put(rightWall, {size.x / 2, 0, 0}, {WALL_THICK, size.y, size.z});
    put(frontWall, {0, 0, size.z / 2}, {size.x, size.y, WALL_THICK});
    put(backWall, {0, 0, -size.z / 2}, {size.x, size.y, WALL_THICK});
    // The walls have local y 0, so the agent is raised by half the height: position y 2 with size
    // y 4 gives 4.
    PlaceAgent({place.x, place.y + size.y / 2, place.z, place.w});
    CreateTriggerView(1);
}
// Makes up to four views, so there is no single one to return and callers get null. WALL_TRIGGER
// goes on the thin axis of each wall; the other axes take 1 because the wall's own scale already
// holds its full extent.
TriggerView* EntityRangeWall::CreateTriggerView(int triggerType) {
    CreateWallTrigger(frontWall.Get(), triggerType, {1, 1, WALL_TRIGGER});
    CreateWallTrigger(backWall.Get(), triggerType, {1, 1, WALL_TRIGGER});
    CreateWallTrigger(leftWall.Get(), triggerType, {WALL_TRIGGER, 1, 1});
    CreateWallTrigger(rightWall.Get(), triggerType, {WALL_TRIGGER, 1, 1});
    return nullptr;
}
void EntityRangeWall::CreateWallTrigger(SceneObject* wall, int triggerType, vec3 size) {
    // Only this side is given up; the remaining walls still get their triggers.
    if (!wall) return engine::Error("{}: its template names no wall for each side", Owner().Describe());
    if (TriggerView* view = CreateTriggerObj(wall, triggerType)) view->CreateBoxTrigger(size, vec3(0));
}

// --- models of this client only -------------------------------------------------------------------------------------

void EntityClientEntity::OnCreateEntity(const LuaTable& table) {
    Entity::OnCreateEntity(table);
    if (positionAgent) motorView = positionAgent->GetOrAddComponent<MotorView>();
    // The motor comes from the agent, so this return also covers a missing agent. The lines below
    // rely on that and use positionAgent untested.
    if (!motorView) return Utility::GameLog::LogError("EntityClientEntity", "EntityClientEntity's motorView is nil");
    PlaceAgent(GetField("position", vec4(0)));
    positionAgent->GetTransform().SetLocalScale(vec3(GetField("modelScale", 1.0f)));
    CreateViews();
}
void EntityClientEntity::CreateModelView() {
    Entity::CreateModelView();
    ListenToModel(
        [this] {
            // OnSkeletonLoaded runs only if TakeSkeletonAnimator succeeds, whereas EntityPortal
            // calls it unconditionally.
            if (TakeSkeletonAnimator(modelView->isAvatarModel)) OnSkeletonLoaded();
        },
        false);
}
// Type 1 is the capsule and type 2 the box; other values do nothing. Enabling one shape leaves the
// other as it was.
void EntityClientEntity::EnableCollider(bool enable, int colliderType) {
    if (!motorView) return;
    if (colliderType == 2) motorView->EnableBox(enable);
    if (colliderType == 1) motorView->EnableCapsule(enable);
}
/// The rest of what scripts say of its shape goes to its motor.
template <auto operation, class A>
static void OnMotor(EntityClientEntity& entity, A argument) {
    // Without a motor, as after an early return from OnCreateEntity, the call is dropped silently.
    if (entity.motorView) (entity.motorView.Get()->*operation)(argument);
}
// Lets scripts pass three plain numbers: SetBoxSize with 1, 2, 3 reaches the motor as vec3(1, 2,
// 3).
template <auto operation>
static void WithPoint(EntityClientEntity& entity, float x, float y, float z) {
    OnMotor<operation>(entity, vec3(x, y, z));
}

// --- what skills make -----------------------------------------------------------------------------------------------

void EntityCreation::OnCreateEntity(const LuaTable& table) {
    MovableEntity::OnCreateEntity(table);
    serverPos = GetField("position", vec4(0));
    PlaceAgent(serverPos);
    CreateEffectView();
    // Called last, so the script hook runs with the entity placed and CreateEffectView already
    // called.
    CallLua("doSkillEffect");
}

void EntityCreationColl::OnCreateEntity(const LuaTable& table) {
    CombatEntity::OnCreateEntity(table);
    stick = true;
    serverPos = GetField("position", vec4(0));
    PlaceAgent(serverPos);
    CreateModelView();
    ChangeModel(proxy);
    CreateEffectView();
}

DESCRIBE(PathModelEntity) {
    type.Base<Entity>();
}
DESCRIBE(EntityDoor) {
    type.Base<PathModelEntity>();
    type.Methods<&EntityDoor::PlayAnimation>();
}
DESCRIBE(EntityAirDoor) {
    type.Base<PathModelEntity>();
}
DESCRIBE(EntityGuidePost) {
    type.Base<PathModelEntity>();
}
DESCRIBE(EntityPortal) {
    type.Base<Entity>();
}
DESCRIBE(EntityRangeWall) {
    type.Base<Entity>();
    type.Summary("Four walls of triggers; its template carries it and names them.");
    type.Fields<&EntityRangeWall::frontWall, &EntityRangeWall::backWall, &EntityRangeWall::leftWall,
                &EntityRangeWall::rightWall>();
}
DESCRIBE(EntityClientEntity) {
    using E = EntityClientEntity;
    type.Base<Entity>();
    type.State<&E::motorView>().readOnly = true;
    // These are template instances with no script-friendly name of their own, so each name is
    // given as text and must match what scripts call.
    type.Method<&OnMotor<&MotorView::SetCapsuleRadius, float>>("SetCapsuleRadius");
    type.Method<&OnMotor<&MotorView::SetCapsuleHeight, float>>("SetCapsuleHeight");
    type.Method<&WithPoint<&MotorView::SetBoxSize>>("SetBoxSize");
    type.Method<&WithPoint<&MotorView::SetNavMeshObstacleSize>>("SetNavMeshObstacleSize");
    type.Method<&WithPoint<&MotorView::SetNavMeshObstacleCenter>>("SetNavMeshObstacleCenter");
    type.Method<&OnMotor<&MotorView::SetNavMeshObstacleEnable, bool>>("SetNavMeshObstacleEnable");
    type.Method<&OnMotor<&MotorView::SetLayer, int>>("SetLayer");
    type.Methods<&E::EnableCollider>();
}
DESCRIBE(EntityFlag) {
    type.Base<MovableEntity>();
}
DESCRIBE(EntityCreation) {
    type.Base<MovableEntity>();
}
DESCRIBE(EntityCreationColl) {
    type.Base<CombatEntity>();
}
}  // namespace ZQ::Entites
