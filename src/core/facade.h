#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/controller.h"
#include "engine/scene/scene_object.h"
#include "engine/script/type.h"

/// The one place from which messages are sent, and the registry of managers.
/// Managers are kept by the simple name of their class; component managers live on the object "GameManager".
/// Threads: sending from any; managers on the main thread.
/// Example:
///     Facade::instance()->SendMessageCommand("ON_BAG_OPEN", 2);
///     Facade::instance()->AddManager(engine::FindType("ZQ.Mgr.AreaManager"));
namespace ZQ::Core {

class Facade : public engine::Counted {
public:
    Facade();

    /// None before the application's facade is made (core/app_facade.h).
    static Facade* instance();
    static void SetInstance(Facade* facade);

    /// The persistent object of the component managers, looked up by name when it is not known or was destroyed.
    engine::SceneObject* gameManager();

    void RegisterCommand(std::string_view commandName, const engine::Type* commandType);
    void RemoveCommand(std::string_view commandName);
    bool HasCommand(std::string_view commandName);

    /// True when any listener got it.
    bool SendMessageCommand(std::string_view message, engine::Value body = {});
    /// With a raw body that the receivers read before this returns.
    bool SendMessageCommand(std::string_view message, void* pbody, int bodysize, int cmdid);
    /// For scripts that don't want the message back.
    bool LuaSendMessageCommand(std::string_view message, engine::Value body = {});

    /// The first one under a name stays. A component type is attached to the game manager's object, whatever `obj` is.
    /// Throws when there is no such object yet.
    void AddManager(const engine::Type* type, engine::Instance* obj = nullptr);
    /// Destroys a component manager; its scene object stays.
    void RemoveManager(const engine::Type* type);
    /// None when it was never added, or destroyed since.
    engine::Instance* GetManager(std::string_view typeName);
    template <class T>
    T* GetManager() {
        return dynamic_cast<T*>(GetManager(SimpleName(engine::TypeFor<T>())));
    }

    /// Calls a script function by its dotted name; the application's facade does it.
    virtual std::vector<engine::Value> CallLua(std::string_view function, const std::vector<engine::Value>& arguments);

    /// "GameManager" of "ZQ.Mgr.GameManager".
    static std::string_view SimpleName(const engine::Type& type);
    /// The described class of a manager by its simple name; none for a name that a script made up.
    static const engine::Type* ManagerType(std::string_view simpleName);
    /// The same for the client's own names: a misspelt one stops with a report.
    static const engine::Type& OwnManagerType(std::string_view simpleName);

private:
    struct Kept {
        engine::Ref<engine::Object> object;
        engine::Ptr<engine::Counted> counted;
        engine::Instance* Get() const;
    };
    engine::Ref<engine::SceneObject> gameMgrObject;
    Controller& controller;
    std::map<std::string, Kept, std::less<>> managerDict;
};
}  // namespace ZQ::Core
