/*
 * Loads a theme's room and corridor templates and builds a dungeon out of them. StartLoad reads
 * the settings and queues one task per template; Arrived sorts the results into roomList and tiles
 * and counts them, and the last one starts CreateProceduralDungeon. That has the shared GenDungeon
 * plan the layout, then sets lightmaps, rooms, corridors and navmesh in turn. cellList and
 * roomList go by the same index, so roomList must not change between planning and placing.
 */
#include "scene/dungeon_loader.h"

#include <algorithm>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/graphics/render_settings.h"
#include "engine/navigation/navigation.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {
using FwGame::AssetLoadTask;

// Every combination of two or more sides, spelled in the order N, S, W, E in which
// GetSplitCellTileName builds its names; the two must agree.
const std::vector<std::string> DungeonLoader::tilesType{"N3E3",   "N3S3", "N3S3E3", "N3S3W3", "N3S3W3E3", "N3W3",
                                                        "N3W3E3", "S3E3", "S3W3",   "S3W3E3", "W3E3"};

void DungeonLoader::Initialize() {
    queue = Owner().GetOrAddComponent<FwGame::TaskQueuedScheduler>();
    // Makes an empty entry for each name, by which AddTile tells known tiles from unknown ones.
    for (auto& name : tilesType) tiles[name];
}

void DungeonLoader::StartLoad(const engine::LuaTable& table) {
    if (!queue) Initialize();
    auto number = [&](const char* key, int missing = 0) { return table ? table.Get<int>(key, missing) : missing; };
    // At least 1, since the next line divides by it. Sizes round down: 47 metres at 3 a cell give
    // 15 cells.
    tileSize = std::max(number("tileSize", 3), 1);
    height = number("height") / tileSize, width = number("width") / tileSize;
    entrance = number("entrance"), exit = number("exit");
    roomNum = number("roomNum"), prefabRoomNum = number("prefabRoomNum");
    seed = number("seed");
    sceneName = table ? table.Get<std::string>("sceneName", "") : "";
    // No more rooms than there are templates: roomNum 6 with prefabRoomNum 4 loads 4. expected_ is
    // set before the first Load, because Arrived divides by it and compares with it.
    int rooms = std::clamp(roomNum, 0, std::max(prefabRoomNum, 0));
    expected_ = rooms + int(tilesType.size()), arrived_ = 0;
    std::string folder = "Procedural/" + sceneName;
    for (int i = 0; i < rooms; ++i)
        Load(folder + "/room/" + sceneName + "_room_" + std::to_string(i) + ".prefab", true);
    for (auto& name : tilesType) Load(folder + "/road/" + sceneName + "_" + name + ".prefab", false);
}
void DungeonLoader::Load(const std::string& path, bool room) {
    Ref<DungeonLoader> self = this;
    queue->PushTask(
        engine::Make<AssetLoadTask>(path, &Owner()), [](FwGame::ITaskBody*) { return true; },
        [self, room](FwGame::ITaskBody& task) {
            if (self) self->Arrived(static_cast<AssetLoadTask&>(task), room);
        });
}
void DungeonLoader::Arrived(AssetLoadTask& task, bool room) {
    auto* asset = dynamic_cast<engine::Template*>(task.asset());
    auto* original = asset ? asset->Root() : dynamic_cast<engine::SceneObject*>(task.asset());
    // A failed asset is still counted below; otherwise the last arrival would never come and
    // nothing would be built.
    if (!original)
        engine::Error("{} is missing in the dungeon", task.bundlePath());
    else if (room)
        AddRoom(original);
    else
        AddTile(original);
    // With 4 rooms and 11 tiles, the third arrival gives 3 / 15 = 0.2. This reaches 1 before the
    // dungeon is built, so isDone is the one to wait for.
    progress = float(++arrived_) / float(expected_);
    if (arrived_ == expected_) CreateProceduralDungeon();
}
void DungeonLoader::AddRoom(engine::SceneObject* original) {
    if (auto* info = original->GetComponent<RoomInfo>())
        roomList.push_back(info);
    else
        engine::Error("{} is no room: it has no RoomInfo", original->name);
}
void DungeonLoader::AddTile(engine::SceneObject* original) {
    // "cave_N3S3" becomes "N3S3". Without an underscore, npos + 1 is 0 and the whole name is kept.
    std::string name = original->name.substr(original->name.rfind('_') + 1);
    auto found = tiles.find(name);
    if (found == tiles.end()) return engine::Error("tile type error :{}", name);
    found->second.push_back(original);
}

void DungeonLoader::InstallLightmaps() {
    std::vector<engine::Lightmap> recoveryLM;
    auto* resources = AppFacade::resManager();
    auto load = [&](const std::vector<std::string>& paths, size_t i) -> engine::Texture* {
        if (i >= paths.size() || !resources) return nullptr;
        return resources->DisposeOnChangeSceneAs<engine::Texture>(resources->LoadAsset(paths[i]));
    };
    for (auto& room : roomList) {
        // The list's size before the room's own maps are added is its offset: after a room with 2
        // maps, the next one's map 0 becomes 2.
        room->ApplyLightMap(int(recoveryLM.size()));
        for (size_t i = 0; i < room->lightMapFars.size(); ++i)
            recoveryLM.push_back(engine::Lightmap{load(room->lightMapFars, i), load(room->lightMapNears, i), {}});
    }
    engine::RenderSettings::Current().lightmaps = std::move(recoveryLM);
}

engine::vec3 DungeonLoader::RoomPlace(int room) const {
    const auto& cells = GenDungeon::Instance().cellList;
    if (room < 0 || size_t(room) >= cells.size()) return engine::vec3(0);
    const GenDungeon::Cell& cell = cells[size_t(room)];
    // Corridor tiles sit at multiples of tileSize, hence the - 1: a room 3 wide at x 6 has its
    // middle at 7, or 21 metres with tileSize 3.
    return engine::vec3(float(cell.w - 1) * 0.5f + float(cell.x), 0, float(cell.h - 1) * 0.5f + float(cell.y)) *
           float(tileSize);
}

/// Opens the exits to which a corridor leads, and shuts the others.
static void SetDoors(engine::SceneObject& room, const RoomInfo& info, const GenDungeon::Cell& cell) {
    const auto& names = GenDungeon::Instance().tileNames;
    auto set = [&](const std::string& side, int exit, int x, int y) {
        if (exit == -1) return;
        // These are the cells from which Join digs, and a tile name there means that a corridor
        // arrives. An exit outside the grid counts as unused and is shut.
        bool inside = y >= 0 && size_t(y) < names.size() && x >= 0 && size_t(x) < names[size_t(y)].size();
        bool used = inside && !names[size_t(y)][size_t(x)].empty();
        if (auto* open = room.Find(side + " open")) open->SetActive(used);
        if (auto* shut = room.Find(side + " shut")) shut->SetActive(!used);
    };
    set("south", info.southX, cell.x + info.southX - 1, cell.y - 1);
    set("north", info.northX, cell.x + info.northX - 1, cell.y + cell.h);
    set("west", info.westZ, cell.x - 1, cell.y + info.westZ - 1);
    set("east", info.eastZ, cell.x + cell.w, cell.y + info.eastZ - 1);
}
void DungeonLoader::PlaceRooms() {
    const auto& cells = GenDungeon::Instance().cellList;
    // There may be fewer cells than rooms in roomList if some didn't fit; those placed are its
    // first ones.
    for (size_t i = 0; i < cells.size(); ++i) {
        if (!roomList[i]) continue;
        engine::SceneObject* room = engine::Instantiate(roomList[i]->Owner(), &Owner());
        room->GetTransform().SetLocalPosition(RoomPlace(int(i)));
        SetDoors(*room, *roomList[i], cells[i]);
    }
}
void DungeonLoader::PlaceCorridors() {
    const auto& names = GenDungeon::Instance().tileNames;
    for (size_t y = 0; y < names.size(); ++y) {
        for (size_t x = 0; x < names[y].size(); ++x) {
            const std::string& name = names[y][x];
            if (name.empty()) continue;
            const auto& choices = tiles[name];
            if (choices.empty()) {
                engine::Error("no tile name:{}", name);
                continue;
            }
            auto& original = choices[size_t(engine::TheRandom().Int(0, int(choices.size())))];
            if (original)
                engine::Instantiate(*original, &Owner())
                    ->GetTransform()
                    .SetLocalPosition(engine::vec3(float(x), 0, float(y)) * float(tileSize));
        }
    }
}

void DungeonLoader::CreateProceduralDungeon() {
    GenDungeon& plan = GenDungeon::Instance();
    plan.Init(height, width);
    uint64_t afterwards = engine::TheRandom().Next();  // who knows the seed should foresee nothing but the dungeon
    // AddFixedRoom and PlaceCorridors both draw from the generator, so both must stay between the
    // two calls of Seed for a seed to fix the whole dungeon.
    if (seed) engine::TheRandom().Seed(uint64_t(seed));
    plan.AddFixedRoom(roomList);
    // Comes before PlaceRooms, because it sets the lightmap values on the templates that are
    // instantiated there.
    InstallLightmaps();
    PlaceRooms();
    PlaceCorridors();
    if (seed) engine::TheRandom().Seed(afterwards);
    // Comes after the placing, so that rooms and corridors are there when the navmesh is built.
    auto* surface = GetWorld().NewObject("navmesh")->AddComponent<engine::NavMeshSurface>();
    surface->wholeScene = true;
    surface->Build();
    progress = 1;
    isDone = true;
}

DESCRIBE(DungeonLoader) {
    type.Base<engine::Component>();
    type.Summary("Builds a dungeon that differs each time.");
    type.States<&DungeonLoader::tileSize, &DungeonLoader::height, &DungeonLoader::width, &DungeonLoader::entrance,
                &DungeonLoader::exit, &DungeonLoader::sceneName, &DungeonLoader::seed, &DungeonLoader::progress,
                &DungeonLoader::isDone>();
    type.Methods<&DungeonLoader::Initialize, &DungeonLoader::StartLoad, &DungeonLoader::RoomPlace>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::DungeonLoader::tilesType);
GROWS(ZQ::Mgr::DungeonLoader::tiles);
GROWS(ZQ::Mgr::DungeonLoader::roomList);
