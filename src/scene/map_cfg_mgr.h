#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "assets/task_queue.h"
#include "core/ui_page.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/physics/physics.h"
#include "engine/script/callback.h"
#include "scene/map_cfg_data.h"

/// Makes a running map of the scene's configuration: the ground under the camera, its heights, and the small objects
/// round the player, nearest first over several frames.
/// Entities and effects ask it for heights:
///     if (auto* map = GlobalGenerator::mapCfgMgr.Get()) y = map->GetHeight(x, y, z);
/// The scripts move what is shown by the message "UPDATE_CAMERA_POS" {pos = {x, y, z, w}}.
/// Threads: main thread.
namespace ZQ {

class TerrainAutoBuild;

class MapCfgMgr final : public Core::UIPage {
public:
    using vec3 = engine::vec3;

    /// Once, right after it was added and `enterGameAction` set, which is called inside on every way through.
    void Init();
    /// Of the ground at world (x, z); `y`, the caller's own height, where the map ends. Without a map's grid the
    /// colliders below are asked, then the navigation mesh.
    float GetHeight(float x, float y, float z);
    float NoInitGetMapHeight(float x, float y, float z);
    bool CheckDownRayCast(vec3 position, engine::RaycastHit& hit, float rayLength);

    engine::Callback<void()> enterGameAction;
    bool isInit = false;
    float updateDis = 2, offDis = 3;  // the least move that counts; how far ahead it looks
    float showRange = 16;             // of map objects
    float checkHeightOffset = 1;
    std::string sceneName;
    engine::Ref<MapCfgData> mapData;
    engine::Ref<engine::Transform> mapRoot;
    engine::Ref<engine::SceneObject> mapTerrain;
    engine::Ref<TerrainAutoBuild> terrainAutoBuild;

    void SetShowPos(engine::vec4 pos);
    /// Hides and shows all that is due in one call.
    void UpdateMapObj();
    /// For counters and tests.
    size_t ShownCount() const { return showList.size(); }

    const Core::MessageTable& Handlers() const override;
    void OnMessage(Core::IMessage& message) override;
    void WhenDestroyed() override;

private:
    class MapObjectLoadTask final : public FwGame::TemplateLoadTask {
    public:
        MapObjectLoadTask(std::string scene, MapConfig& config)
            : TemplateLoadTask(config.templatePath, config.name, nullptr),
              sceneName(std::move(scene)),
              mapConfig(&config) {}
        std::string sceneName;
        MapConfig* mapConfig;
        void Destroy() override;
    };

    bool MakeMap();
    void DressTerrain(engine::SceneObject& terrain);
    void CheckIsFirstLoad();
    void InitCallBack();
    void OnCameraMoved(Core::IMessage& message);
    void UpdateMapMesh();
    void updateObjDis();
    engine::Routine CheckMapObj();
    void HideFar();
    void LoadMapObj(MapConfig& config);
    void DelMapObj(MapConfig& config);
    void OnLoadedEnd(MapObjectLoadTask& task);
    bool IsShown(const MapConfig& config) const;

    bool isFirst = true;
    engine::Ptr<engine::RoutineRun> downRoutine;
    std::vector<MapConfig> mapConfigs;                      // copied once: a script may replace the asset's list
    std::vector<MapConfig*> showList, waitingLoadTemplate;  // of them
    std::unordered_map<MapConfig*, engine::Ptr<MapObjectLoadTask>> loadedTemplate;
    vec3 curPos{0}, direct{0}, targetPos{0};
    engine::Ref<FwGame::TaskQueuedScheduler> taskQueue;
    engine::Ptr<engine::Counted> terrainTemplate_, terrainMaterial_;  // keep them loaded
};

/// Gives the ground's shaders the map's heights. It sits on the ground's object.
class TerrainAutoBuild : public engine::Component {
public:
    engine::Ref<engine::Texture> heightMap;
    engine::vec4 heightParams{0, 4.1f, 0, 0};
    engine::Ref<engine::Material> mat;
    void ApplyHeight();
    void WhenStarted() override;
};

/// Draws ground meshes ahead of everything else, so that what they hide costs nothing.
class TerrainDepthPrePass : public engine::Component {
public:
    engine::Ref<engine::Material> depthPrepass;
    std::vector<engine::Ref<engine::MeshRenderer>> terrains;
    std::vector<engine::Ref<engine::Mesh>> meshs;
    std::vector<engine::mat4> mats;
    int count = 0, layer = 0;
    /// Fills the lists from `terrains`.
    void Init();
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;
};
}  // namespace ZQ
