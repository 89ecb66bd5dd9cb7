#pragma once
#include "core/facade.h"
#include "core/lua_manager.h"

/// The application's facade: scenes, the managers by type, and calls into the scripts.
/// Managers are found by the name of their class in the registry of types, so that each lives in its own folder; an
/// accessor gives none while the manager isn't there, and finds a new one after it was destroyed.
/// Example:
///     AppFacade::instance()->ChangeScene("login");
///     if (auto* ui = AppFacade::uiManager()) ui->OpenPanel(...);      // include the manager's own header for this
///     bool open = AppFacade::instance()->CallLua<bool>("zq.bag.isOpen", 2);
namespace engine {
class SpawnPool;
}
namespace ZQ::Network {
class NetworkManager;
}
namespace ZQ::Mgr {
class AndroidReceiver;
class AreaManager;
class AsyncRequestManager;
class AudioManager;
class BatchManager;
class CutsceneManager;
class DropItemManager;
class EntityManager;
class FootstepsManager;
class GameManager;
class InputManager;
class PerformanceManager;
class RenderManager;
class ResourcesManager;
class SDKManager;
class SocketManager;
class SQliteManager;
class UIManager;
}  // namespace ZQ::Mgr

namespace ZQ {

class FrameworkFacade : public Core::Facade {
public:
    FrameworkFacade();
    /// Creates the managers, once in a run.
    void StartUp();
    void EnterScene();
    /// The scripts answer it.
    void ChangeScene(const std::string& tgtName);

    static Mgr::AsyncRequestManager* asyncManager();
    static Network::NetworkManager* netManager();
    static Mgr::InputManager* inputManager();
    static Mgr::SocketManager* socketManager();
    static Mgr::AreaManager* areaManager();
    static Mgr::PerformanceManager* perfManager();
    static Mgr::FootstepsManager* footstepsManager();
    static Mgr::SQliteManager* sqliteManager();
};

class AppFacade final : public FrameworkFacade {
public:
    AppFacade();
    /// Made at first use. None when a facade of another class was put in its place.
    static AppFacade* instance();

    void RegisterBaseCommand();
    /// From now on these names reach the scripts and no component.
    void RegisterLuaCommand(const std::vector<std::string>& cmdNames);

    std::vector<engine::Value> CallLua(std::string_view function, const std::vector<engine::Value>& arguments) override;
    /// Nothing, or the empty value, while the scripts don't run, and after their error, which is logged.
    template <class R = void, class... A>
    R CallLua(std::string_view function, const A&... arguments) {
        Mgr::LuaManager* lua = luaManager();
        return lua ? lua->CallFunction<R>(function, arguments...) : R();
    }

    static Mgr::LuaManager* luaManager();
    static Mgr::ResourcesManager* resManager();
    static Mgr::UIManager* uiManager();
    static Mgr::GameManager* gameManager();
    static Mgr::EntityManager* entityManager();
    static Mgr::RenderManager* renderManager();
    static Mgr::CutsceneManager* cutsceneManager();
    static Mgr::AudioManager* audioManager();
    static Mgr::DropItemManager* dropItemManager();
    static Mgr::BatchManager* batchManager();
    static engine::SpawnPool* spawnPool();
    static Mgr::AndroidReceiver* androidReceiver();
    static Mgr::SDKManager* sdkManager();
};
}  // namespace ZQ
