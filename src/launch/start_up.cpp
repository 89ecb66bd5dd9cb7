/*
 * Carries a scene from its `Init` component into the game. `Init` publishes the map data and adds
 * a `GlobalGenerator`, whose inherited created call sets up the game if that hasn't happened yet
 * and then enters the scene by one of two hooks. In profiler mode the game facade isn't started,
 * and a profiler level is loaded instead. `DynamicScene` stands apart and asks the resource
 * manager for levels.
 */
#include "launch/start_up.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/putil_state.h"
#include "diagnostics/content_profiling.h"
#include "engine/base/preferences.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "platform/game_manager.h"
#include "scene/map_cfg_mgr.h"

namespace ZQ::Core {

engine::Ref<StartUp> StartUp::instance;

// The "GameManager" object marks that the game has been set up: it outlives scene changes, so
// later scenes skip `OnGameStartUp`. It is created before that hook runs, so the hook can already
// find it.
void StartUp::WhenCreated() {
    instance = this;
    engine::World& world = GetWorld();
    if (!world.Find(gameMgrName)) {
        world.NewObject(gameMgrName)->KeepAcrossScenes();
        OnGameStartUp();
    }
    if (world.Scenes().size() == 1)
        OnEnterScene();
    else
        OnEnterAddtiveScene();
}

DESCRIBE(StartUp) {
    type.Base<engine::Component>();
    type.Statics<&StartUp::instance>();
}
}  // namespace ZQ::Core

namespace ZQ {
using engine::Value;
using Utility::GameLog;

engine::Ref<engine::Object> GlobalGenerator::mapData;
engine::Ref<MapCfgMgr> GlobalGenerator::mapCfgMgr;

// Compares the scene of the topmost ancestor, case-sensitively; without a scene the answer is
// false.
bool GlobalGenerator::IsInitScene() {
    const engine::SceneObject* top = &Owner();
    while (top->Parent()) top = top->Parent();
    engine::Scene* scene = top->GetScene();
    return scene && scene->name == START_SCENE;
}

using Profiler::CustomProfilerManager;  // its mode takes the place of the game

// An address set on the game manager wins; the client settings count only while that one is empty.
std::string GlobalGenerator::ErrorReportAddress() {
    std::string given = Mgr::GameManager::errorReportUrl;
    return given.empty() ? Utility::ClientSettings::Get().all["errorReport"]["address"].Text() : given;
}
std::string GlobalGenerator::ERROR_REPORT_URL() {
    return Utility::ClientSettings::Get().all["errorReport"]["second"].Text();
}
void GlobalGenerator::DecideErrorReports() {
    GameLog::SetErrorReportUrl(ErrorReportAddress());
    GameLog::SetSendErrorReport(!Utility::PUtilState::isDebugServer());
}

// The log is set up first, so that reading the profiler configuration can already use it.
void GlobalGenerator::OnGameStartUp() {
    GameLog::Log("设置打印日志");
    GameLog::InitLog(true, !Utility::PUtilState::isDebugServer(), ErrorReportAddress());
    CustomProfilerManager::ReadConfig();
    if (!CustomProfilerManager::IsProfiler()) AppFacade::instance()->StartUp();
}

// Once profiling is under way, the first branch is skipped and a scene is entered like any other.
void GlobalGenerator::OnEnterScene() {
    if (CustomProfilerManager::IsProfiler() && !Profiler::ProfilerStart::isProfiling) {
        CustomProfilerManager::InitResManager();
        if (auto* resources = CustomProfilerManager::resManager.Get()) resources->LoadLevel("profiler", false);
        return;
    }
    if (IsInitScene()) return AppFacade::instance()->EnterScene();
    mapCfgMgr = Owner().GetOrAddComponent<MapCfgMgr>();
    // Set before `Init`, so that the action is in place whenever the map is ready, even if that is
    // during the call.
    mapCfgMgr->enterGameAction = [] { AppFacade::instance()->EnterScene(); };
    mapCfgMgr->Init();
}

void GlobalGenerator::OnEnterAddtiveScene() {
    AppFacade::instance()->EnterScene();
}

void GlobalGenerator::WhenDestroyed() {
    if (auto* game = AppFacade::gameManager()) game->CloseLoading(true);
}

DESCRIBE(GlobalGenerator) {
    type.Base<Core::StartUp>();
    type.Statics<&GlobalGenerator::mapData, &GlobalGenerator::mapCfgMgr>();
}
}  // namespace ZQ

namespace ZQ::Utility {

void Init::WhenCreated() {
    engine::World& world = GetWorld();
    auto& graphics = world.Get<engine::Graphics>();
    if (engine::SceneObject* logo = world.Find("InitLogo")) {
        // 1920x1080 gives 1.78 and so 1; 1024x768 gives 1.33 and so 0. The lower bound of 1
        // prevents a division by zero.
        bool wide = float(graphics.Width()) / float(std::max(1, graphics.Height())) >= 1.6f;
        if (auto* scaler = logo->GetComponent<engine::CanvasScaler>()) scaler->matchWidthOrHeight = wide ? 1 : 0;
    }
    // Must come before `AddComponent`, which runs the whole scene start and with it the map
    // set-up.
    GlobalGenerator::mapData = mapData.Get();
    Owner().AddComponent<GlobalGenerator>();
    // Without the switch or the texture, the shader globals keep whatever an earlier scene set.
    if (!IsDissolve || !dissolve) return;
    graphics.globals.SetTexture("_DissolveTex", dissolve->Gpu());
    graphics.globals.SetFloat("_DissolveSpeed", dissolveSpeed);
    graphics.globals.SetFloat("_EdgeWidth", edgeWidth);
    GameLog::Log("该地图开启溶解------");
}

DESCRIBE(Init) {
    type.Base<engine::Component>();
    type.Summary("Starts the game from a scene; one in each scene file.");
    type.Fields<&Init::mapData, &Init::IsDissolve, &Init::dissolve, &Init::dissolveSpeed, &Init::edgeWidth>();
}
}  // namespace ZQ::Utility

// The name is taken once, so renaming the object later doesn't change which level is loaded or
// unloaded.
void DynamicScene::WhenCreated() {
    goName = Owner().name;
}
// The name passed in is ignored here and in the unloading below; both use `goName`, and do nothing
// while there is no resource manager.
void DynamicScene::DnamicScene(const std::string&, bool bo) {
    if (auto* resources = ZQ::AppFacade::resManager()) resources->LoadLevel(goName, bo);
}
void DynamicScene::UnloadDnamicScene(const std::string&) {
    if (auto* resources = ZQ::AppFacade::resManager()) resources->UnloadLevel(goName);
}

DESCRIBE(DynamicScene) {
    type.Base<engine::Component>();
    type.States<&DynamicScene::goName>();
    type.Methods<&DynamicScene::DnamicScene, &DynamicScene::UnloadDnamicScene>();
}
