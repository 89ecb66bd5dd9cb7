#pragma once
#include <map>
#include <string>
#include <vector>

#include "assets/load_task.h"
#include "engine/base/maths.h"
#include "engine/scene/scene_object.h"

/// Worlds too large for one scene: tiles, scenes of their own, that are loaded round the main player and unloaded
/// behind it. A scene holds a SceneCollection with its tiles and a Streamer that names it; the root of each tile has a
/// SceneSplitInfo with the tile's id. Threads: main thread.
struct SceneData {
    int id = 0;
    int sceneType = 2;  // 1: there at any distance; 2 and 3: by distance; others aren't streamed
    engine::vec3 TopLeft{0}, TopRight{0}, BottomLeft{0}, BottomRight{0};
    int LoadDistance = 165, UnLoadDistance = 193;
    float maxX = 0, minX = 0, maxZ = 0, minZ = 0;
    int posX = 0, posY = 0, posZ = 0;  // the tile's place in the grid
    int xDeloadLimit = 0, yDeloadLimit = 0, zDeloadLimit = 0;
    float posXLimitMove = 0, posYLimitMove = 0, posZLimitMove = 0;  // kept for authors, as the next one
    engine::Rect t;
    std::string sceneName, scenePath;

    // Of the running game.
    engine::Ref<engine::SceneObject> sceneRoot;
    bool loaded = false;
    /// On the level, from a place to the tile; inside it 0.
    float GetDistance(engine::vec3 from) const;
};

class SceneCollection : public engine::Component {
public:
    std::string path;
    std::vector<std::string> names;
    int sectionID = 0, areaID = 0;
    std::vector<SceneData> sceneData, symbolSceneData;
    SceneData baseSceneData;
    bool xSplitIs = true, ySplitIs = false, zSplitIs = true;
    int xSize = 60, ySize = 60, zSize = 60;  // of a tile
    // The first and the last tile along each axis; none yet.
    int xLimitsx = kNone, yLimitsx = kNone, zLimitsx = kNone;
    int xLimitsy = ~kNone, yLimitsy = ~kNone, zLimitsy = ~kNone;
    // How authors see it.
    bool collapsed = true;
    int layerNumber = 0;
    engine::Color color{1, 0, 0, 1};
    void Copy(const SceneCollection& other);

private:
    static constexpr int kNone = 0x7fffffff;
};

/// For authors, who split a scene into tiles and look at them: the running game does nothing with these.
class SceneSplitterSettings : public engine::Component {};
class StreamScenePreview : public engine::Component {
public:
    void CreatePreview() {}
};

class SceneSplitInfo : public engine::Component {
public:
    int id = 0, sectionID = 0, areaID = 0;
    void WhenStarted() override;
    void WhenDestroyed() override;
};

struct StreamerUtility {
    static inline const std::vector<engine::Ref<engine::SceneObject>> nullObjects;
    static int GetPosID(int x, int y, int z) { return int(uint32_t(x) << 12 | (uint32_t(z) & 0xfff)); }
};

class Streamer : public engine::Component {
public:
    engine::Ref<SceneCollection> sceneCollection;
    float positionCheckTime = 0.1f;  // seconds between two looks, by distance
    bool UseDistance = true;         // by distance, or by the ranges of tiles below
    engine::vec3 loadingRange{3}, deloadingRange{3};
    int maxParalleSceneLoading = 1;
    engine::Ref<engine::Transform> player;
    int tilesToLoad = 0x7fffffff, tilesLoaded = 0;

    bool isDone() const { return tilesLoaded >= tilesToLoad; }
    float LoadingProgress() const;
    /// Of all that live; asking moves them on, so that a loading screen may wait for it. Neither without a main player.
    static float Progress();
    static bool IsAllDone();
    static void RegisterSceneObject(int id, int sectionID, int areaID, engine::SceneObject* root);
    static void UnRegisterSceneObject(int id, int sectionID, int areaID);
    static bool AnyAlive() { return !streamerList.empty(); }

    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    struct Tile {
        SceneData* data;
        engine::Ptr<Framework::BaseRequest> request;
        bool counted = false;  // as loaded
    };
    void Advance();
    bool FindPlayer();
    void StreamByDistance(engine::vec3 at);
    void StreamByTiles(engine::vec3 at);
    void Load(Tile& tile);
    void Unload(Tile& tile);
    void Count(Tile& tile);
    void SetDownPlayer();
    Tile* Find(int id);

    static inline std::vector<Streamer*> streamerList;
    std::map<int, Tile> scenesArray;
    std::vector<int> scenesToLoad;
    double t = -1e9;
    bool groundCame_ = false;  // below the player
    int xPos = -0x7fffffff, yPos = 0, zPos = 0, currentlySceneLoading = 0;
};
