#pragma once
#include <string>
#include <unordered_map>

#include "core/ui_page.h"

/// Makes entities for the scripts: the class from `EntityConfig.entityTypes`, the object from the template
/// adapter/actors/<name>.prefab, which is loaded once. It keeps no list of them: the scripts do, and destroy them with
/// their own `OnDestroyEntity`.
/// Example (Lua):
///     ZQ.AppFacade.entityManager:CreateEntity("Monster", { id = 7, modelId = 30001, position = { 2, 0, 5, 90 },
///                                                          registerActor = function(self, e) self.eModel = e end })
namespace engine {
class Camera;
}
namespace ZQ::Entites {
class Entity;
}
namespace ZQ::Mgr {

class EntityManager final : public Core::UIPage {
public:
    engine::Ref<engine::Camera> mainCamera;  // of the main player made last

    /// Reads the scripts' table of classes, once. Throws when a class is unknown, after entering all others.
    void Init();
    /// "Player" with isMainPlayer becomes "MainPlayer", "Creation" with a creationType "Creation3".
    void CreateEntity(const std::string& entityName, const engine::LuaTable& proxy);
    /// The name as it is, with the classes that are known already.
    void CreateLocalEntity(const std::string& entityName, const engine::LuaTable& proxy);
    Entites::Entity* GetOrAddComponentByType(const std::string& entityName, engine::SceneObject* entObj);

private:
    void LoadEntityModel(const std::string& name, const engine::LuaTable& proxy);
    std::unordered_map<std::string, const engine::Type*> componentTypes;
    bool isInit = false;
};
}  // namespace ZQ::Mgr
