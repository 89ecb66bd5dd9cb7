#pragma once
#include "assets/bundle_request.h"
#include "assets/resource_manager.h"
#include "engine/script/interpreter.h"
#include "scene/dungeon_loader.h"

/// Scenes that are not there yet when they have loaded: dungeons that are built then, and worlds whose first tiles are
/// still to come. Scripts ask the resources manager: `LoadProceduralLevel(name, table, additive)`,
/// `StreamLoadLevel(name, additive)`. Threads: main thread.
namespace ZQ::Mgr {

class ProceduralLevelTask final : public Framework::SceneTask {
public:
    static Ptr<ProceduralLevelTask> Create(const std::string& path, Framework::LoadSceneMode mode,
                                           engine::LuaTable table);
    engine::LuaTable table;
    Ref<DungeonLoader> dungeonLoader;
    float progress() const override;
    engine::Routine OnLoadSceneAsync() override;
};

class StreamLevelTask final : public Framework::SceneTask {
public:
    static Ptr<StreamLevelTask> Create(const std::string& path, Framework::LoadSceneMode mode);
    float progress() const override;
    engine::Routine OnLoadSceneAsync() override;
};

class ProceduralLevelRequest final : public LevelRequest {
public:
    explicit ProceduralLevelRequest(engine::LuaTable table) : table(std::move(table)) {}
    ProceduralLevelRequest(Ptr<BundleRequest> bundle, std::string level, engine::LuaTable table, bool additive)
        : LevelRequest(std::move(bundle), std::move(level), additive), table(std::move(table)) {}
    static Ptr<ProceduralLevelRequest> ProceduralCreateEmptyRequest(Ptr<engine::SceneLoad> operation,
                                                                    engine::LuaTable table);
    void Init(engine::LuaTable description) { table = std::move(description); }
    engine::LuaTable table;
    Ref<DungeonLoader> dungeonLoader;
    bool isDone() override;
    float progress() override;
    void UpdateProcessAsset() override;
};

class StreamLevelRequest final : public LevelRequest {
public:
    using LevelRequest::LevelRequest;
    static Ptr<StreamLevelRequest> StreamCreateEmptyRequest(Ptr<engine::SceneLoad> operation);
    bool isDone() override;
    float progress() override;
};
}  // namespace ZQ::Mgr
