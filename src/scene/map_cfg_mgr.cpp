#include "scene/map_cfg_mgr.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/rendering.h"
#include "engine/navigation/navigation.h"
#include "engine/physics/collider.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "launch/start_up.h"

namespace ZQ {

using Framework::ResourceManager;
using Utility::GameLog;

// --- entering -------------------------------------------------------------------------------------------------------

void MapCfgMgr::Init() {
    isInit = false;
    sceneName = GetWorld().ActiveScene().name;
    if (engine::SpawnPool* pool = AppFacade::spawnPool()) pool->ClearUnused();
    GameLog::Log("进入地图------------" + sceneName);
    if (!MakeMap()) return InitCallBack();
    isInit = true;
    GameLog::Log("检测首次进入地图加载-----------------------");
    CheckIsFirstLoad();
}

/// Data, root, ground; false when one of them is missing.
bool MapCfgMgr::MakeMap() {
    mapData = dynamic_cast<MapCfgData*>(GlobalGenerator::mapData.Get());
    if (!mapData) return GameLog::Log("没找到地形数据,不初始化--" + sceneName), false;
    mapData->Complete();
    for (engine::SceneObject* top : GetWorld().ActiveScene().Roots())
        if (top->name == "root") mapRoot = &top->GetTransform();
    if (!mapRoot) return GameLog::Log("没找到地形根节点 root--" + sceneName), false;

    auto request = ResourceManager::LoadAsset("Art/NewSceneRes/common/mapTerrain.prefab",
                                              &engine::TypeFor<engine::SceneObject>(), -1);
    terrainTemplate_ = request;
    if (engine::SceneObject* original = request ? request->sceneObject() : nullptr)
        mapTerrain = engine::Instantiate(*original, &Owner());
    if (!mapTerrain) return GameLog::LogError("没找到地形预制体-----------------------"), false;
    DressTerrain(*mapTerrain);

    taskQueue = Owner().GetOrAddComponent<FwGame::TaskQueuedScheduler>();
    taskQueue->maxTaskCount = 10;
    if (mapConfigs.empty()) mapConfigs = mapData->mapConfig;
    return true;
}

void MapCfgMgr::DressTerrain(engine::SceneObject& terrain) {
    auto* renderer = terrain.GetComponentBelow<engine::Renderer>(true);
    if (renderer && !mapData->materials.empty()) {
        renderer->SetSharedMaterials(mapData->materials);
    } else if (renderer) {
        std::string path = engine::Print("Art/NewSceneRes/{}/Materials/{}_terrain.mat", sceneName, sceneName);
        auto request = ResourceManager::LoadAsset(path, &engine::TypeFor<engine::Material>(), -1);
        terrainMaterial_ = request;
        if (request && request->asset()) renderer->SetSharedMaterial(dynamic_cast<engine::Material*>(request->asset()));
    }
    terrainAutoBuild = terrain.GetOrAddComponent<TerrainAutoBuild>();
    terrainAutoBuild->heightMap = mapData->heightMap;
    terrainAutoBuild->heightParams = mapData->heightParams;
    terrainAutoBuild->ApplyHeight();
}

void MapCfgMgr::CheckIsFirstLoad() {
    if (!isFirst || taskQueue->GetTaskCount() > 0) return;
    GameLog::Log("地图初始化完成-----------------------" + sceneName);
    isFirst = false;
    UpdateMapMesh();
    InitCallBack();
}
void MapCfgMgr::InitCallBack() {
    GameLog::Log(isInit ? "当前地图有高度图----1111" : "当前地图无高度图----2222");
    GetWorld().Get<engine::Graphics>().globals.SetFloat("_useHeightMap", isInit ? 1 : 0);
    enterGameAction();
}

void MapCfgMgr::WhenDestroyed() {
    isInit = false;
    if (taskQueue) taskQueue->StopAllTask();
    // The instances go for good: none may lie in a pool and be handed out again.
    for (auto& [config, task] : std::exchange(loadedTemplate, {})) {
        if (task->modelObj()) engine::DestroyNow(task->modelObj());
        task->Destroy();
    }
    showList.clear(), waitingLoadTemplate.clear(), mapConfigs.clear();
    if (mapTerrain) engine::Destroy(mapTerrain.Get());
    mapRoot = nullptr, mapTerrain = nullptr;
    if (GlobalGenerator::mapCfgMgr && GlobalGenerator::mapCfgMgr != this) return;  // the next map's are there already
    GlobalGenerator::mapData = nullptr;
}

// --- heights --------------------------------------------------------------------------------------------------------

float MapCfgMgr::GetHeight(float x, float y, float z) {
    const MapCfgData* map = isInit ? mapData.Get() : nullptr;
    constexpr int side = MapCfgData::side, last = side - 1;
    if (!map || map->terrainHeight.size() != size_t(side * side)) return NoInitGetMapHeight(x, y, z);
    // As floats first: a place that is no number has no whole one.
    if (!(x >= 0 && x < float(last + 1) && z >= 0 && z < float(last + 1))) return y;
    int cx = int(x), cz = int(z);
    const MapHeightInfo* here = &map->terrainHeight[size_t(cx + side * cz)];
    if (cx == last || cz == last) return here->height;
    float ox = x - float(cx), oz = z - float(cz);
    float near = engine::Lerp(here[0].height, here[side].height, oz);
    float far = engine::Lerp(here[1].height, here[side + 1].height, oz);
    return engine::Lerp(near, far, ox) + 0.01f;
}

float MapCfgMgr::NoInitGetMapHeight(float x, float y, float z) {
    engine::RaycastHit below;
    if (CheckDownRayCast({x, checkHeightOffset + 0.2f + y + 2, z}, below, 50)) return below.point.y;
    engine::NavMeshHit near;
    if (GetWorld().Get<engine::Navigation>().NearestPoint({x, y + 2, z}, 50, near)) return near.position.y;
    return y;
}
bool MapCfgMgr::CheckDownRayCast(vec3 position, engine::RaycastHit& hit, float rayLength) {
    auto& physics = GetWorld().Get<engine::Physics>();
    constexpr uint32_t ground = Const::LayerDefine::MapHeightColliderLayers;
    return physics.SphereCast(position, 0.2f, {0, -1, 0}, rayLength, hit, ground) ||
           physics.Raycast(position, {0, -1, 0}, rayLength, hit, ground);
}

// --- what is shown --------------------------------------------------------------------------------------------------

const Core::MessageTable& MapCfgMgr::Handlers() const {
    static const Core::MessageTable table{{"UPDATE_CAMERA_POS", &MapCfgMgr::OnCameraMoved}};
    return table;
}
void MapCfgMgr::OnMessage(Core::IMessage& message) {
    if (isInit) UIPage::OnMessage(message);
}
void MapCfgMgr::OnCameraMoved(Core::IMessage& message) {
    SetShowPos(message.body().Table().Get("pos", engine::vec4(0)));
}

void MapCfgMgr::SetShowPos(engine::vec4 pos) {
    vec3 place(pos.x, 0, pos.z);
    auto* player = Entites::EntityMainPlayer::p.Get();
    bool known = std::isfinite(pos.x) && std::isfinite(pos.z) && (pos.x != 0 || pos.z != 0);
    if (!known && player && player->positionRoot) {
        vec3 at = player->positionRoot->GetTransform().Position();
        place = {at.x, 0, at.z};
    }
    if (!(glm::distance(curPos, place) >= updateDis)) return;
    direct = engine::Normalized(place - curPos) * offDis;
    curPos = place;
    targetPos = place + direct;
    UpdateMapMesh();
    updateObjDis();
}

/// In whole metres, halves to the even one: the grid's points stay on the heights'.
void MapCfgMgr::UpdateMapMesh() {
    if (mapTerrain)
        mapTerrain->GetTransform().SetPosition({std::nearbyint(targetPos.x), 0, std::nearbyint(targetPos.z)});
}

bool MapCfgMgr::IsShown(const MapConfig& config) const {
    return std::find(showList.begin(), showList.end(), &config) != showList.end();
}
void MapCfgMgr::updateObjDis() {
    waitingLoadTemplate.clear();
    for (MapConfig& config : mapConfigs) {
        config.distance = glm::distance(targetPos, config.pos);
        if (config.distance <= showRange && !IsShown(config)) waitingLoadTemplate.push_back(&config);
    }
    std::stable_sort(waitingLoadTemplate.begin(), waitingLoadTemplate.end(),
                     [](const MapConfig* a, const MapConfig* b) { return a->distance < b->distance; });
    if (downRoutine) downRoutine->Stop();
    downRoutine = StartRoutine(CheckMapObj());
}

void MapCfgMgr::HideFar() {
    for (size_t i = showList.size(); i-- > 0;)
        if (showList[i]->distance > showRange) DelMapObj(*showList[i]);
}
engine::Routine MapCfgMgr::CheckMapObj() {
    HideFar();
    // The nearest one in the first frame, eight more in each following one.
    for (size_t i = 0, count = waitingLoadTemplate.size(); i < count; ++i) {
        LoadMapObj(*waitingLoadTemplate[i]);
        if (i % 8 == 0) co_await engine::FrameEnd();
    }
    downRoutine = nullptr;
    co_await engine::NextFrame();
}
void MapCfgMgr::UpdateMapObj() {
    HideFar();
    for (size_t i = 0, count = waitingLoadTemplate.size(); i < count; ++i) LoadMapObj(*waitingLoadTemplate[i]);
}

void MapCfgMgr::LoadMapObj(MapConfig& config) {
    showList.push_back(&config);
    auto& task = loadedTemplate[&config];
    if (task) {
        if (task->modelObj()) task->modelObj()->SetActive(true);
        return;
    }
    task = engine::Make<MapObjectLoadTask>(sceneName, config);
    engine::Ref<MapCfgMgr> self = this;
    taskQueue->PushTask(task, nullptr, [self](FwGame::ITaskBody& body) {
        if (self) self->OnLoadedEnd(static_cast<MapObjectLoadTask&>(body));
    });
}
void MapCfgMgr::DelMapObj(MapConfig& config) {
    std::erase(showList, &config);
    auto task = loadedTemplate.find(&config);
    if (task != loadedTemplate.end() && task->second->modelObj()) task->second->modelObj()->SetActive(false);
}
void MapCfgMgr::OnLoadedEnd(MapObjectLoadTask& task) {
    engine::SceneObject* made = task.modelObj();
    if (!made || !task.mapConfig) return GameLog::Log("资源加载失败-------------------");
    const MapConfig& config = *task.mapConfig;
    engine::Transform* parent = mapRoot ? mapRoot->Find(config.objPath) : nullptr;
    made->name = config.name;
    engine::Transform& place = made->GetTransform();
    place.SetParent(parent, false);
    place.SetLocalPosition(config.pos);
    place.SetLocalRotation(config.rotation);
    place.SetLocalScale(config.scale);
    made->SetActive(IsShown(config));
}
void MapCfgMgr::MapObjectLoadTask::Destroy() {
    mapConfig = nullptr;
    TemplateLoadTask::Destroy();
}

// --- the ground's picture -------------------------------------------------------------------------------------------

void TerrainAutoBuild::ApplyHeight() {
    auto& globals = GetWorld().Get<engine::Graphics>().globals;
    if (heightMap) globals.SetTexture("_heightMap", heightMap->Gpu());
    globals.SetVector("_heightMinMax", heightParams);
}
void TerrainAutoBuild::WhenStarted() {
    ApplyHeight();
    auto* renderer = Owner().GetComponentBelow<engine::Renderer>(true);
    mat = renderer ? renderer->SharedMaterial() : nullptr;
    if (mat) mat->SetFloat("_HEIGHT_MAP_ON", 1);
}

void TerrainDepthPrePass::Init() {
    meshs.clear(), mats.clear();
    for (auto& terrain : terrains) {
        meshs.push_back(terrain ? terrain->GetMesh() : nullptr);
        mats.push_back(terrain ? terrain->GetTransform().ToWorld() : engine::mat4(1));
    }
    count = int(terrains.size());
}
void TerrainDepthPrePass::WhenStarted() {
    layer = ZQ::Const::LayerDefine::LAYER_GROUND;
}
void TerrainDepthPrePass::EachFrame(float) {
    engine::Camera* camera = engine::Camera::Main();
    size_t drawn = std::min({size_t(std::max(0, count)), meshs.size(), mats.size()});
    for (size_t i = 0; camera && depthPrepass && i < drawn; ++i)
        if (meshs[i])
            GetWorld().Get<engine::Rendering>().DrawNow(*meshs[i], depthPrepass.Get(), mats[i], layer, 0, nullptr,
                                                        camera);
}
void TerrainDepthPrePass::WhenDestroyed() {
    depthPrepass = nullptr;
    terrains.clear(), meshs.clear(), mats.clear();
}

DESCRIBE(MapCfgMgr) {
    type.Base<Core::UIPage>();
    type.Summary("Makes a running map of the scene's configuration, and knows the ground's height.");
    type.States<&MapCfgMgr::enterGameAction, &MapCfgMgr::isInit, &MapCfgMgr::updateDis, &MapCfgMgr::offDis,
                &MapCfgMgr::showRange, &MapCfgMgr::checkHeightOffset, &MapCfgMgr::sceneName, &MapCfgMgr::mapData,
                &MapCfgMgr::mapRoot, &MapCfgMgr::mapTerrain>();
    type.Methods<&MapCfgMgr::Init, &MapCfgMgr::GetHeight, &MapCfgMgr::NoInitGetMapHeight, &MapCfgMgr::SetShowPos,
                 &MapCfgMgr::UpdateMapObj, &MapCfgMgr::ShownCount>();
}
DESCRIBE(TerrainAutoBuild) {
    type.Base<engine::Component>();
    type.Summary("Gives the ground's shaders the map's heights.");
    type.Fields<&TerrainAutoBuild::heightMap, &TerrainAutoBuild::heightParams>();
    type.States<&TerrainAutoBuild::mat>();
    type.Methods<&TerrainAutoBuild::ApplyHeight>();
}
/// Files write sixteen numbers for each place, column by column.
static std::vector<float> GetPlaces(const TerrainDepthPrePass& pass) {
    std::vector<float> numbers;
    for (const engine::mat4& place : pass.mats) numbers.insert(numbers.end(), &place[0][0], &place[0][0] + 16);
    return numbers;
}
static void SetPlaces(TerrainDepthPrePass& pass, const std::vector<float>& numbers) {
    pass.mats.resize(numbers.size() / 16);
    for (size_t i = 0; i < pass.mats.size() * 16; ++i) pass.mats[i / 16][int(i / 4 % 4)][int(i % 4)] = numbers[i];
}
DESCRIBE(TerrainDepthPrePass) {
    type.Base<engine::Component>();
    type.Summary("Draws ground meshes ahead of everything else.");
    type.Fields<&TerrainDepthPrePass::depthPrepass, &TerrainDepthPrePass::terrains, &TerrainDepthPrePass::meshs,
                &TerrainDepthPrePass::count>();
    type.SavedProperty<&GetPlaces, &SetPlaces>("mats");
    type.Methods<&TerrainDepthPrePass::Init>();
}
}  // namespace ZQ

GROWS(ZQ::MapCfgMgr::mapConfigs);
GROWS(ZQ::MapCfgMgr::showList);
GROWS(ZQ::MapCfgMgr::waitingLoadTemplate);
GROWS(ZQ::MapCfgMgr::loadedTemplate);
GROWS(ZQ::TerrainDepthPrePass::terrains);
GROWS(ZQ::TerrainDepthPrePass::meshs);
GROWS(ZQ::TerrainDepthPrePass::mats);
