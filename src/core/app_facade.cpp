/*
 * Gives the client typed access to the managers in the facade's registry, and turns startup, scene
 * changes and script calls into messages or calls to the script manager. The C++ accessors share
 * one path: a static cache for each class name asks AppFacade::instance() for the manager and
 * keeps the answer until the object is gone or another facade has been constructed. The script
 * properties take no cache and look the name up at each read. Constructing an AppFacade registers
 * the basic commands, which has to happen before StartUp sends its message.
 */
#include "core/app_facade.h"

#include "engine/script/describe.h"

namespace ZQ {
using engine::Instance;
using engine::Value;

namespace {
// Lets the caches notice a new facade: when a second one is constructed this goes from 1 to 2, and
// an entry stamped 1 is looked up again.
int facadesMade = 0;

/// What an accessor remembers of its manager.
struct ManagerCache {
    const char* name;
    // Address of the complete object, to be used only while one of the two holders below is set.
    void* manager = nullptr;
    engine::Ref<engine::Object> object;  // of a manager that can be destroyed
    engine::Ptr<engine::Counted> plain;  // of one that lives as long as it is held
    int facade = 0;

    void* Get() {
        // A lookup that found nothing leaves both holders empty, so a miss isn't remembered and
        // the next call asks again until the manager is there.
        if (facade == facadesMade && (plain || object)) return manager;
        Core::Facade* all = AppFacade::instance();
        Instance* found = all ? all->GetManager(name) : nullptr;
        // The name alone is not enough: something else may have been stored under it.
        if (found && Core::Facade::SimpleName(TypeOf(*found)) != name) found = nullptr;
        // The registry made it from exactly the class of this name, so the whole object is that class.
        manager = dynamic_cast<void*>(found);
        // With nothing found, both casts give null and clear what was remembered of an earlier
        // manager.
        object = dynamic_cast<engine::Object*>(found);
        plain = dynamic_cast<engine::Counted*>(found);
        // Stamped after AppFacade::instance(), which may have constructed the facade just now and
        // raised the count; an earlier reading would force one more lookup.
        facade = facadesMade;
        return manager;
    }
};

template <engine::FixedName name>
void* ManagerNamed() {
    // Each distinct name makes its own function and so its own static cache.
    static ManagerCache cache{name.name};
    return cache.Get();
}
// Returns whatever is stored under the name as a plain Instance; without a cast to the concrete
// class, the cache's check of the name isn't needed.
template <engine::FixedName name>
Instance* ManagerForScripts() {
    Core::Facade* all = AppFacade::instance();
    return all ? all->GetManager(name.name) : nullptr;
}
}  // namespace

// The cast from void* is right only because the cache stores the complete object's address after
// comparing the class name; for a class that is merely declared, the compiler couldn't adjust the
// pointer. The class's identifier becomes the registry key: uiManager looks under "UIManager".
#define MANAGER(Owner, accessor, Space, Class)                     \
    Space::Class* Owner::accessor() {                              \
        return static_cast<Space::Class*>(ManagerNamed<#Class>()); \
    }
MANAGER(FrameworkFacade, asyncManager, Mgr, AsyncRequestManager)
MANAGER(FrameworkFacade, netManager, Network, NetworkManager)
MANAGER(FrameworkFacade, inputManager, Mgr, InputManager)
MANAGER(FrameworkFacade, socketManager, Mgr, SocketManager)
MANAGER(FrameworkFacade, areaManager, Mgr, AreaManager)
MANAGER(FrameworkFacade, perfManager, Mgr, PerformanceManager)
MANAGER(FrameworkFacade, footstepsManager, Mgr, FootstepsManager)
MANAGER(FrameworkFacade, sqliteManager, Mgr, SQliteManager)

MANAGER(AppFacade, luaManager, Mgr, LuaManager)
MANAGER(AppFacade, resManager, Mgr, ResourcesManager)
MANAGER(AppFacade, uiManager, Mgr, UIManager)
MANAGER(AppFacade, gameManager, Mgr, GameManager)
MANAGER(AppFacade, entityManager, Mgr, EntityManager)
MANAGER(AppFacade, renderManager, Mgr, RenderManager)
MANAGER(AppFacade, cutsceneManager, Mgr, CutsceneManager)
MANAGER(AppFacade, audioManager, Mgr, AudioManager)
MANAGER(AppFacade, dropItemManager, Mgr, DropItemManager)
MANAGER(AppFacade, batchManager, Mgr, BatchManager)
MANAGER(AppFacade, spawnPool, engine, SpawnPool)
MANAGER(AppFacade, androidReceiver, Mgr, AndroidReceiver)
MANAGER(AppFacade, sdkManager, Mgr, SDKManager)
#undef MANAGER

// --- the facades ----------------------------------------------------------------------------------------------------

FrameworkFacade::FrameworkFacade() {
    ++facadesMade;
}

void FrameworkFacade::StartUp() {
    // The command runs within the send. Removing it afterwards means that a second StartUp finds
    // no command; if the command throws, the removal isn't reached and the name stays registered.
    SendMessageCommand("START_UP");
    RemoveCommand("START_UP");
}
void FrameworkFacade::EnterScene() {
    SendMessageCommand("ENTER_SCENE");
}
void FrameworkFacade::ChangeScene(const std::string& tgtName) {
    SendMessageCommand("CHANGE_SCENE", tgtName);
}

AppFacade::AppFacade() {
    // The Controller is shared by all facades, so a further AppFacade registers START_UP anew even
    // after StartUp has removed it.
    RegisterBaseCommand();
}

AppFacade* AppFacade::instance() {
    // The slot is still empty while the constructor runs, so nothing in there may call instance():
    // that would construct facades without end.
    if (!Facade::instance()) SetInstance(new AppFacade);
    return dynamic_cast<AppFacade*>(Facade::instance());
}

void AppFacade::RegisterBaseCommand() {
    // A class that FindType doesn't know is registered as null. The name still counts as a command
    // and keeps listeners out, and sending it returns false.
    RegisterCommand("START_UP", engine::FindType("ZQ.Command.StartUpCommand"));
    RegisterCommand("ENTER_SCENE", engine::FindType("ZQ.Command.EnterSceneCommand"));
    RegisterCommand("showFPS", engine::FindType("ZQ.Command.ShowFPSCommand"));
}

void AppFacade::RegisterLuaCommand(const std::vector<std::string>& cmdNames) {
    const engine::Type* command = engine::FindType("ZQ.Command.LuaCommand");
    // All names share one command class, which can tell them apart by the message that Execute
    // receives.
    for (const std::string& name : cmdNames) RegisterCommand(name, command);
}

std::vector<Value> AppFacade::CallLua(std::string_view function, const std::vector<Value>& arguments) {
    Mgr::LuaManager* lua = luaManager();
    return lua ? lua->CallFunction(function, arguments) : std::vector<Value>();
}

// CallLua is overloaded and a template in C++, so scripts get this single signature, with any
// number of arguments and results.
static engine::Rest CallLuaFor(AppFacade& facade, const std::string& function, engine::Rest arguments) {
    return {facade.CallLua(function, arguments.values)};
}
static void SetAppFacade(AppFacade* facade) {
    // Null is accepted too: the slot is then empty and the next AppFacade::instance() fills it
    // with a new facade.
    Core::Facade::SetInstance(facade);
}

DESCRIBE(FrameworkFacade) {
    type.Base<Core::Facade>();
    type.Summary("Scene changes and the framework's managers.");
    type.Methods<&FrameworkFacade::StartUp, &FrameworkFacade::EnterScene, &FrameworkFacade::ChangeScene>();
    // The text must equal the last part of the class's name, for that is the registry's key; a
    // misspelt one compiles and finds nothing.
    type.StaticProperty<&ManagerForScripts<"AsyncRequestManager">>("asyncManager");
    type.StaticProperty<&ManagerForScripts<"NetworkManager">>("netManager");
    type.StaticProperty<&ManagerForScripts<"InputManager">>("inputManager");
    type.StaticProperty<&ManagerForScripts<"SocketManager">>("socketManager");
    type.StaticProperty<&ManagerForScripts<"AreaManager">>("areaManager");
    type.StaticProperty<&ManagerForScripts<"PerformanceManager">>("perfManager");
    type.StaticProperty<&ManagerForScripts<"FootstepsManager">>("footstepsManager");
    type.StaticProperty<&ManagerForScripts<"SQliteManager">>("sqliteManager");
}
DESCRIBE(AppFacade) {
    type.Base<FrameworkFacade>();
    type.Summary("The application's facade: ZQ.AppFacade.instance.");
    type.StaticProperty<&AppFacade::instance, &SetAppFacade>();
    type.Methods<&AppFacade::RegisterLuaCommand>();
    type.Method<&CallLuaFor>("CallLua");
    type.StaticProperty<&ManagerForScripts<"LuaManager">>("luaManager");
    type.StaticProperty<&ManagerForScripts<"ResourcesManager">>("resManager");
    type.StaticProperty<&ManagerForScripts<"UIManager">>("uiManager");
    type.StaticProperty<&ManagerForScripts<"GameManager">>("gameManager");
    type.StaticProperty<&ManagerForScripts<"EntityManager">>("entityManager");
    type.StaticProperty<&ManagerForScripts<"RenderManager">>("renderManager");
    type.StaticProperty<&ManagerForScripts<"CutsceneManager">>("cutsceneManager");
    type.StaticProperty<&ManagerForScripts<"AudioManager">>("audioManager");
    type.StaticProperty<&ManagerForScripts<"DropItemManager">>("dropItemManager");
    type.StaticProperty<&ManagerForScripts<"BatchManager">>("batchManager");
    type.StaticProperty<&ManagerForScripts<"SpawnPool">>("spawnPool");
    type.StaticProperty<&ManagerForScripts<"AndroidReceiver">>("androidReceiver");
    type.StaticProperty<&ManagerForScripts<"SDKManager">>("sdkManager");
}
}  // namespace ZQ
