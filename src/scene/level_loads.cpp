#include "scene/level_loads.h"

#include "assets/async_request_manager.h"
#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "scene/streamer.h"

namespace ZQ::Mgr {
using Framework::LoadSceneMode;

/// In the scene that has just loaded. None, with an error, when it has no place for a dungeon.
static DungeonLoader* BeginDungeon(const engine::LuaTable& table) {
    engine::SceneObject* object = engine::World::Current().Find("DungeonLoader");
    if (!object) {
        engine::Error("the level has no object \"DungeonLoader\": no dungeon is built");
        return nullptr;
    }
    auto* loader = object->GetOrAddComponent<DungeonLoader>();
    loader->Initialize();
    loader->StartLoad(table);
    return loader;
}

// --- tasks of the loader --------------------------------------------------------------------------------------------

Ptr<ProceduralLevelTask> ProceduralLevelTask::Create(const std::string& path, LoadSceneMode mode,
                                                     engine::LuaTable table) {
    auto task = engine::Make<ProceduralLevelTask>();
    task->path = path, task->mode = mode, task->table = std::move(table);
    return task;
}
float ProceduralLevelTask::progress() const {
    return isDone() ? 1 : 0.7f * SceneTask::progress() + (dungeonLoader ? 0.3f * dungeonLoader->progress : 0);
}
engine::Routine ProceduralLevelTask::OnLoadSceneAsync() {
    co_await engine::NextFrame();
    dungeonLoader = BeginDungeon(table);
    while (dungeonLoader && !dungeonLoader->isDone) co_await engine::NextFrame();
}

Ptr<StreamLevelTask> StreamLevelTask::Create(const std::string& path, LoadSceneMode mode) {
    auto task = engine::Make<StreamLevelTask>();
    task->path = path, task->mode = mode;
    return task;
}
float StreamLevelTask::progress() const {
    return isDone() ? 1 : Streamer::Progress();
}
engine::Routine StreamLevelTask::OnLoadSceneAsync() {
    co_await engine::NextFrame();
    co_await engine::NextFrame();  // the streamer has started
    if (!Streamer::AnyAlive()) engine::Warn("{} has no streamer: nothing of it streams", path);
    while (Streamer::AnyAlive() && !Streamer::IsAllDone()) co_await engine::NextFrame();
}

static std::string LevelBundle(ResourcesManager& manager, const std::string& levelName) {
    if (!manager.handler) throw engine::ScriptError("nobody has told yet where levels lie");
    return manager.handler->GetLevelBundleName(levelName);
}
static Ptr<BaseRequest> LoadProceduralLevel(ResourcesManager& manager, const std::string& levelName,
                                            engine::LuaTable table, bool isAdditive) {
    if (levelName.empty() || !manager.handler) return manager.LoadLevel(levelName, isAdditive);  // complains
    auto mode = isAdditive ? LoadSceneMode::Additive : LoadSceneMode::Single;
    return manager.BeginLevel(ProceduralLevelTask::Create(LevelBundle(manager, levelName), mode, std::move(table)),
                              isAdditive);
}
static Ptr<BaseRequest> StreamLoadLevel(ResourcesManager& manager, const std::string& levelName, bool isAdditive) {
    if (levelName.empty() || !manager.handler) return manager.LoadLevel(levelName, isAdditive);
    auto mode = isAdditive ? LoadSceneMode::Additive : LoadSceneMode::Single;
    return manager.BeginLevel(StreamLevelTask::Create(LevelBundle(manager, levelName), mode), isAdditive);
}

// --- requests of the scripts ----------------------------------------------------------------------------------------

template <class T>
static Ptr<T> Registered(Ptr<T> request) {
    if (auto* manager = FrameworkFacade::asyncManager()) manager->HoldRequest(request.Get());
    return request;
}

Ptr<ProceduralLevelRequest> ProceduralLevelRequest::ProceduralCreateEmptyRequest(Ptr<engine::SceneLoad> operation,
                                                                                 engine::LuaTable table) {
    auto request = engine::Make<ProceduralLevelRequest>(std::move(table));
    request->_asyncOperation = std::move(operation);
    request->_state = RequestState::ProcessingAsset;
    return Registered(request);
}
bool ProceduralLevelRequest::isDone() {
    return _state == RequestState::Error || (dungeonLoader && dungeonLoader->isDone);
}
float ProceduralLevelRequest::progress() {
    return 0.7f * LevelRequest::progress() + (dungeonLoader ? 0.3f * dungeonLoader->progress : 0);
}
void ProceduralLevelRequest::UpdateProcessAsset() {
    if (dungeonLoader) return;
    if (!_asyncOperation) return Fail("AsyncOperation is null!");
    if (!_asyncOperation->Done()) return;
    if (!_asyncOperation->error.empty()) return Fail(_asyncOperation->error);
    dungeonLoader = BeginDungeon(table);
    if (!dungeonLoader) Fail("no DungeonLoader in " + _assetName);
}

Ptr<StreamLevelRequest> StreamLevelRequest::StreamCreateEmptyRequest(Ptr<engine::SceneLoad> operation) {
    auto request = engine::Make<StreamLevelRequest>();
    request->_asyncOperation = std::move(operation);
    request->_state = RequestState::ProcessingAsset;
    return Registered(request);
}
bool StreamLevelRequest::isDone() {
    return _state == RequestState::Error || Streamer::IsAllDone();
}
float StreamLevelRequest::progress() {
    return Streamer::Progress();
}

DESCRIBE(ResourcesManager) {
    type.Method<&LoadProceduralLevel>("LoadProceduralLevel");
    type.Method<&StreamLoadLevel>("StreamLoadLevel");
}
DESCRIBE(ProceduralLevelRequest) {
    type.Base<LevelRequest>();
    type.Constructor<engine::LuaTable>();
    type.Constructor<Ptr<BundleRequest>, std::string, engine::LuaTable, bool>();
    type.Methods<&ProceduralLevelRequest::Init>();
    type.Statics<&ProceduralLevelRequest::ProceduralCreateEmptyRequest>();
}
DESCRIBE(StreamLevelRequest) {
    type.Base<LevelRequest>();
    type.Constructor<Ptr<BundleRequest>, std::string, bool>();
    type.Statics<&StreamLevelRequest::StreamCreateEmptyRequest>();
}
}  // namespace ZQ::Mgr
