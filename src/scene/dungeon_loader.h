#pragma once
#include <map>
#include <string>
#include <vector>

#include "assets/task_queue.h"
#include "engine/script/interpreter.h"
#include "scene/dungeon_layout.h"

/// Builds a dungeon in a scene that has only an object "DungeonLoader": loads the templates of a theme, lays them out
/// anew each time, and bakes the ground to walk on. What fails to load is counted, so that it always ends.
///     Procedural/THEME/room/THEME_room_0.prefab ...      with RoomInfo; the first has an exit to the north only
///     Procedural/THEME/road/THEME_N3S3.prefab ...        the corridors, by their openings
/// A room may have children "north open" and "north shut" (south, west, east): the one is there when a corridor leads
/// to that exit, the other when none does. Threads: main thread.
namespace ZQ::Mgr {

using engine::Ref;

class DungeonLoader : public engine::Component {
public:
    static const std::vector<std::string> tilesType;
    Ref<FwGame::TaskQueuedScheduler> queue;
    std::map<std::string, std::vector<Ref<engine::SceneObject>>> tiles;
    std::vector<Ref<RoomInfo>> roomList;
    int tileSize = 3, height = 0, width = 0;  // metres of a cell; cells
    int entrance = 0, exit = 0, roomNum = 0, prefabRoomNum = 0;
    std::string sceneName;  // the theme
    int seed = 0;           // people with the same one see the same dungeon; 0: another one each time
    float progress = 0;
    bool isDone = false;

    void Initialize();
    /// {tileSize = 3, height = 45, width = 45, roomNum = 4, prefabRoomNum = 4, sceneName = "cave"}; sizes in metres. A
    /// `seed` may be there, too.
    void StartLoad(const engine::LuaTable& table);
    void CreateProceduralDungeon();
    /// The middle of a room's floor.
    engine::vec3 RoomPlace(int room) const;

private:
    void Load(const std::string& path, bool room);
    void Arrived(FwGame::AssetLoadTask& task, bool room);
    void AddRoom(engine::SceneObject* original);
    void AddTile(engine::SceneObject* original);
    void InstallLightmaps();
    void PlaceRooms();
    void PlaceCorridors();
    int expected_ = 0, arrived_ = 0;
};
}  // namespace ZQ::Mgr
