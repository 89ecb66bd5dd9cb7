/*
 * Turns an entity name and a script table into a live scene object. CreateEntity settles the final
 * name and passes it to LoadEntityModel, which copies the template of that name, puts the
 * registered component on the copy and hands it the table. CreateLocalEntity goes there directly,
 * so the class must have been entered by an earlier Init. Callers get nothing back: failure shows
 * as a script error, a log entry or a silent return.
 */
#include "entities/entity_manager.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/spare_methods.h"
#include "engine/audio/audio.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/camera.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "entities/entity.h"

namespace ZQ::Mgr {

using engine::LuaTable;
using engine::SceneObject;
using Entites::Entity;
using Utility::GameLog;

void EntityManager::Init() {
    // The flag is set before the table is read, so a later call returns at once even if this one
    // throws; the classes entered by then stay usable.
    if (std::exchange(isInit, true)) return;
    std::string problem;
    LuaManager* lua = AppFacade::luaManager();
    LuaTable types = lua ? lua->GetLuaTable("EntityConfig.entityTypes") : LuaTable();
    types.ForEach([&](lua_State* L, int key, int value) {
        std::string name = engine::Read<std::string>(L, key), type = engine::Read<std::string>(L, value);
        // Only classes derived from Entity are entered, so the cast in GetOrAddComponentByType
        // holds for a component of a registered class.
        const engine::Type* found = engine::FindType(type, false);
        if (found && found->IsA(engine::TypeFor<Entity>()))
            componentTypes[name] = found;
        else if (problem.empty())
            problem = engine::Print("EntityConfig.entityTypes.{}: there is no entity class \"{}\"", name, type);
    });
    if (!problem.empty()) throw engine::ScriptError(problem);
}

void EntityManager::CreateEntity(const std::string& entityName, const LuaTable& proxy) {
    if (entityName.empty() || !proxy) return;
    Framework::ProfilerEx::Scope sample("CreateEntity", entityName);
    Init();
    std::string name = entityName;
    if (name == "Player" && ReadField(proxy, "isMainPlayer", false)) name = "MainPlayer";
    // A creationType of 0, or none at all, leaves the name as "Creation".
    if (int kind = name == "Creation" ? ReadField(proxy, "creationType", 0) : 0) name += std::to_string(kind);
    LoadEntityModel(name, proxy);
}

void EntityManager::CreateLocalEntity(const std::string& entityName, const LuaTable& proxy) {
    LoadEntityModel(entityName, proxy);
}

void EntityManager::LoadEntityModel(const std::string& name, const LuaTable& proxy) {
    // Checked before anything is copied, so an unknown name leaves no object behind.
    if (!componentTypes.count(name))
        throw engine::ScriptError(engine::Print("EntityConfig.entityTypes has no entity \"{}\"", name));
    engine::SpawnPool* pool = AppFacade::spawnPool();
    engine::TemplatePool* templates = nullptr;
    if (pool) {
        templates = ResourcesManager::CopiesOf("adapter/actors/" + name + ".prefab", nullptr,
                                               [&](auto&) { GameLog::LogError("Load dropItem failed! " + name); });
        if (!templates) return;
    }
    // A plain copy: it ends with its entity, and nothing of it is used again.
    SceneObject* object = templates ? engine::Instantiate(*templates->Original(), &pool->Owner()) : nullptr;
    // Also reached without a spawn pool, since `templates` is still null then.
    if (!object) return GameLog::LogError("主角加载失败！");
    Entity* entity = GetOrAddComponentByType(name, object);
    if (name == "MainPlayer") {
        // Set before OnCreateEntity runs, so the new player's camera can already be found here
        // during its creation.
        if (SceneObject* camera = object->Find("MainCamera/MainCamera"))
            mainCamera = camera->GetComponent<engine::Camera>();
        // Sound is heard from where the body stands, not from the camera.
        if (SceneObject* ears = object->Find("PlayerBody")) ears->GetOrAddComponent<engine::AudioListener>();
    }
    try {
        entity->OnCreateEntity(proxy);
    } catch (...) {  // an error of its scripts: nothing stays that is half an entity
        // The error still goes on to the caller after the copy is destroyed.
        engine::Destroy(object);
        throw;
    }
}

Entity* EntityManager::GetOrAddComponentByType(const std::string& entityName, SceneObject* entObj) {
    auto type = componentTypes.find(entityName);
    if (type == componentTypes.end() || !entObj) return nullptr;
    // A component that the template already carries is used as it is; a second one would split the
    // entity's state.
    engine::Component* there = entObj->GetComponent(*type->second);
    if (!there) there = entObj->AddComponent(*type->second);
    return dynamic_cast<Entity*>(there);
}

DESCRIBE(EntityManager) {
    type.Base<Core::UIPage>();
    type.Summary("Makes entities of a name and a script table.");
    type.States<&EntityManager::mainCamera>();
    type.Methods<&EntityManager::Init, &EntityManager::CreateEntity, &EntityManager::CreateLocalEntity>();
    ZQ::Utility::DescribeSpareMethods(type);
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::EntityManager::componentTypes);
