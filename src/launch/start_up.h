#pragma once
#include <string>

#include "engine/graphics/texture.h"
#include "engine/scene/component.h"

/// How a scene starts the game. Each scene file holds one `ZQ.Utility.Init`; inside its created call everything
/// happens:
///   Init → GlobalGenerator → in the first scene of the run: the object "GameManager", the log, "START_UP"
///                          → in the scene "Init": "ENTER_SCENE" at once, which begins the launch
///                          → in every other scene: the map first, then "ENTER_SCENE", which attaches a SceneView
///                          → in a scene that was added to another: "ENTER_SCENE" at once
namespace ZQ::Core {

class StartUp : public engine::Component {
public:
    /// That of the scene that started last.
    static engine::Ref<StartUp> instance;
    static constexpr const char* gameMgrName = "GameManager";

    virtual bool IsInitScene() { return false; }
    void WhenCreated() override;

protected:
    virtual void OnGameStartUp() {}
    virtual void OnEnterScene() {}
    virtual void OnEnterAddtiveScene() {}
};
}  // namespace ZQ::Core

namespace ZQ {

class MapCfgMgr;

class GlobalGenerator final : public Core::StartUp {
public:
    static constexpr const char* START_SCENE = "Init";
    /// The scene's map configuration, and who makes the map of it.
    static engine::Ref<engine::Object> mapData;
    static engine::Ref<MapCfgMgr> mapCfgMgr;

    /// Where error reports go, and the second address that the game manager uses: settings that are never logged.
    static std::string ErrorReportAddress();
    static std::string ERROR_REPORT_URL();
    /// Reports are on unless the client talks to a debug server; asked again once its platform is known.
    static void DecideErrorReports();

    bool IsInitScene() override;
    void WhenDestroyed() override;

protected:
    void OnGameStartUp() override;
    void OnEnterScene() override;
    void OnEnterAddtiveScene() override;
};
}  // namespace ZQ

namespace ZQ::Utility {

class Init final : public engine::Component {
public:
    engine::Ref<engine::Asset> mapData;
    /// Whether the three values below are set for all shaders, as "_DissolveTex", "_DissolveSpeed" and "_EdgeWidth".
    /// That is all: they are for the game's own shaders.
    bool IsDissolve = false;
    engine::Ref<engine::Texture> dissolve;
    float dissolveSpeed = 0.5f, edgeWidth = 0.05f;
    void WhenCreated() override;
};
}  // namespace ZQ::Utility

/// Loads and unloads the level that is named as its object.
class DynamicScene final : public engine::Component {
public:
    std::string goName;
    void WhenCreated() override;
    void DnamicScene(const std::string& name, bool bo);
    void UnloadDnamicScene(const std::string& name);
};
