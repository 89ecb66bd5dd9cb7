#pragma once
#include <unordered_map>
#include <vector>

#include "assets/task_queue.h"
#include "core/ui_page.h"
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

    /// Once, right after it was added and `enterGameAction` set; that is called inside, on every way through.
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

    const Core::MessageTable& Handlers() const override;
    void OnMessage(Core::IMessage& message) override;
    void WhenDestroyed() override;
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
}  // namespace ZQ
