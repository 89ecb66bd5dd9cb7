/*
 * Loads the tiles of a world near the main player and unloads those far away, measured either by
 * distance or by grid cells. Advance chooses, Load asks for the level, Count notes once that it
 * has come, and Unload reverses this. A tile's loaded flag means that it has been asked for, not
 * that it is there. All streamers stand in one shared list, through which tile roots report
 * themselves and a loading screen can ask for progress; asking also drives the streaming on.
 */
#include "scene/streamer.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "engine/base/log.h"
#include "engine/physics/physics.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"

using engine::vec3;

// Zero over the tile, the gap to the nearer edge beside it, and the nearest corner otherwise. For
// a tile from 0 to 100 both ways, with corners at height 0, (130, 50) is 30 away and (103, 104) is
// 5. The height of the point is not counted.
float SceneData::GetDistance(vec3 from) const {
    bool besideX = minX <= from.x && from.x <= maxX, besideZ = minZ <= from.z && from.z <= maxZ;
    float x = std::min(std::abs(from.x - maxX), std::abs(from.x - minX));
    float z = std::min(std::abs(from.z - maxZ), std::abs(from.z - minZ));
    if (besideX) return besideZ ? 0 : z;
    if (besideZ) return x;
    float nearest = 3e38f;
    for (vec3 corner : {TopLeft, TopRight, BottomLeft, BottomRight})
        nearest = std::min(nearest, glm::distance(corner, vec3(from.x, 0, from.z)));
    return nearest;
}

// Of the described fields, collapsed and layerNumber keep their own values.
void SceneCollection::Copy(const SceneCollection& other) {
    path = other.path, names = other.names, sectionID = other.sectionID, areaID = other.areaID;
    sceneData = other.sceneData, symbolSceneData = other.symbolSceneData, baseSceneData = other.baseSceneData;
    xSplitIs = other.xSplitIs, ySplitIs = other.ySplitIs, zSplitIs = other.zSplitIs;
    xSize = other.xSize, ySize = other.ySize, zSize = other.zSize;
    xLimitsx = other.xLimitsx, yLimitsx = other.yLimitsx, zLimitsx = other.zLimitsx;
    xLimitsy = other.xLimitsy, yLimitsy = other.yLimitsy, zLimitsy = other.zLimitsy;
    color = other.color;
}

void SceneSplitInfo::WhenStarted() {
    Streamer::RegisterSceneObject(id, sectionID, areaID, &Owner());
}
void SceneSplitInfo::WhenDestroyed() {
    Streamer::UnRegisterSceneObject(id, sectionID, areaID);
}

// --- all streamers --------------------------------------------------------------------------------------------------

float Streamer::Progress() {
    float sum = 0;
    // Walks a copy, because Advance loads and unloads, and that may add or remove streamers.
    for (auto* streamer : std::vector(streamerList)) {
        // One streamer without a player makes the whole progress 0, since it can't yet know which
        // tiles it needs.
        if (!streamer->FindPlayer()) return 0;
        streamer->Advance();
        sum += streamer->LoadingProgress();
    }
    return streamerList.empty() ? 0 : sum / float(streamerList.size());
}
bool Streamer::IsAllDone() {
    for (auto* streamer : std::vector(streamerList)) {
        if (!streamer->FindPlayer()) return false;
        streamer->Advance();
        if (!streamer->isDone()) return false;
    }
    // With no streamer at all the answer is no, so a caller that asks too early goes on waiting.
    return !streamerList.empty();
}
void Streamer::RegisterSceneObject(int id, int sectionID, int areaID, engine::SceneObject* root) {
    for (auto* streamer : streamerList) {
        const SceneCollection* collection = streamer->sceneCollection.Get();
        // The id alone doesn't settle it: section and area must match too, as several collections
        // may use the same ids.
        if (!collection || collection->sectionID != sectionID || collection->areaID != areaID) continue;
        Tile* tile = streamer->Find(id);
        if (!tile) continue;
        tile->data->sceneRoot = root;
        // The root's arrival counts as loaded even if the request's own callback is still to come;
        // Count ignores the second report.
        streamer->Count(*tile);
    }
}
void Streamer::UnRegisterSceneObject(int id, int sectionID, int areaID) {
    for (auto* streamer : streamerList) {
        const SceneCollection* collection = streamer->sceneCollection.Get();
        if (!collection || collection->sectionID != sectionID || collection->areaID != areaID) continue;
        if (Tile* tile = streamer->Find(id)) tile->data->sceneRoot = nullptr;
    }
}

// --- one streamer ---------------------------------------------------------------------------------------------------

float Streamer::LoadingProgress() const {
    // The mean over tiles that have a request, finished ones included. Without any request it is
    // 0, not 1.
    float sum = 0;
    int count = 0;
    for (auto& [id, tile] : scenesArray)
        if (tile.request) sum += tile.request->progress(), ++count;
    return count ? sum / float(count) : 0;
}
Streamer::Tile* Streamer::Find(int id) {
    auto found = scenesArray.find(id);
    return found == scenesArray.end() ? nullptr : &found->second;
}
bool Streamer::FindPlayer() {
    // The transform is kept once found and looked up again only when the reference has become
    // empty.
    if (player) return true;
    auto* mainPlayer = ZQ::Entites::EntityMainPlayer::p.Get();
    if (mainPlayer && mainPlayer->positionAgent) player = &mainPlayer->positionAgent->GetTransform();
    return bool(player);
}

void Streamer::WhenStarted() {
    streamerList.push_back(this);
    if (!sceneCollection) return engine::Error("No scene collection in streamer");
    tilesToLoad = tilesLoaded = 0;
    // Each tile points into the collection's sceneData, so that vector must not grow or be
    // replaced while the streamer lives. Of two entries with the same id the first wins.
    for (auto& data : sceneCollection->sceneData) scenesArray.try_emplace(data.id, Tile{&data, nullptr});
    // Tiles of type 1 are loaded right away, without waiting for a player.
    for (auto& [id, tile] : scenesArray)
        if (tile.data->sceneType == 1) Load(tile);
}

void Streamer::Advance() {
    if (!sceneCollection || !FindPlayer()) return;
    vec3 at = player->Position();
    // The tile mode runs on every call, as it may have queued loads to start. The distance mode is
    // held to positionCheckTime, in real time.
    if (!UseDistance) return StreamByTiles(at);
    double now = GetWorld().clock.realTime;
    if (now - t < double(positionCheckTime)) return;
    t = now;
    StreamByDistance(at);
}

void Streamer::StreamByDistance(vec3 at) {
    std::vector<std::pair<float, Tile*>> wanted;  // the ground below the player comes first
    for (auto& [id, tile] : scenesArray) {
        if (tile.data->sceneType < 1 || tile.data->sceneType > 3) continue;
        float distance = tile.data->sceneType == 1 ? 0 : tile.data->GetDistance(at);
        // Between the two distances nothing changes, which keeps a tile from flickering at the
        // border. With 100 and 150, a tile at 120 stays as it is, loaded or not.
        if (!tile.data->loaded && distance <= float(tile.data->LoadDistance))
            wanted.push_back({distance, &tile});
        else if (tile.data->loaded && distance >= float(tile.data->UnLoadDistance))
            Unload(tile);
    }
    std::stable_sort(wanted.begin(), wanted.end(), [](auto& a, auto& b) { return a.first < b.first; });
    // Runs after the walk, so tiles to be dropped have been given up before new ones are asked
    // for.
    for (auto& [distance, tile] : wanted) Load(*tile);
}

void Streamer::StreamByTiles(vec3 at) {
    // Floor keeps cells equally wide below zero: with a size of 100, -1 belongs to cell -1, where
    // a plain cast would give 0. A size below 1 counts as 1.
    auto place = [](float way, int size) { return int(std::floor(way / float(std::max(size, 1)))); };
    int x = place(at.x, sceneCollection->xSize), y = place(at.y, sceneCollection->ySize),
        z = place(at.z, sceneCollection->zSize);
    // The tiles are only compared again when the player enters another cell.
    if (x != xPos || y != yPos || z != zPos) {
        xPos = x, yPos = y, zPos = z;
        // Measures in whole cells on each axis. From cell 5 with a range of 2 and no shift, 7 is
        // reached and 8 is not. The shift is used for unloading alone, where it moves the range to
        // one side.
        auto reaches = [&](const SceneData& data, vec3 range, vec3 shift) {
            return std::abs(float(data.posX - x) + shift.x) <= range.x &&
                   std::abs(float(data.posY - y) + shift.y) <= range.y &&
                   std::abs(float(data.posZ - z) + shift.z) <= range.z;
        };
        for (auto& [id, tile] : scenesArray) {
            SceneData& data = *tile.data;
            vec3 limit(data.xDeloadLimit, data.yDeloadLimit, data.zDeloadLimit);
            bool queued = std::ranges::find(scenesToLoad, id) != scenesToLoad.end();
            if (!data.loaded && !queued && reaches(data, loadingRange, vec3(0))) {
                scenesToLoad.push_back(id);
            } else if ((data.loaded || queued) && !reaches(data, deloadingRange, limit)) {
                // A tile still in the queue just leaves it; only one that was asked for needs
                // Unload.
                std::erase(scenesToLoad, id);
                if (data.loaded) Unload(tile);
            }
        }
        auto far = [&](int id) {
            const SceneData& data = *scenesArray.at(id).data;
            // Counts the steps along x and z, so the nearest tiles load first; height plays no
            // part in the order.
            return std::abs(data.posX - x) + std::abs(data.posZ - z);
        };
        std::stable_sort(scenesToLoad.begin(), scenesToLoad.end(), [&](int a, int b) { return far(a) < far(b); });
    }
    // Outside the cell test, so that places freed by finished loads are filled while the player
    // stays in one cell. Load takes a place and Count gives it back.
    while (currentlySceneLoading < maxParalleSceneLoading && !scenesToLoad.empty()) {
        int id = scenesToLoad.front();
        scenesToLoad.erase(scenesToLoad.begin());
        Load(scenesArray.at(id));
    }
}

void Streamer::Load(Tile& tile) {
    // Set when the level is asked for, so a second call before it arrives doesn't ask again.
    if (std::exchange(tile.data->loaded, true)) return;
    ++tilesToLoad, ++currentlySceneLoading;
    tile.counted = false;
    auto* resources = ZQ::AppFacade::resManager();
    tile.request = resources ? resources->LoadLevel(tile.data->sceneName, true) : nullptr;
    // Without a request no callback will come, so the tile is counted here to free its place.
    if (!tile.request) return Count(tile);
    // One that fails, or that has no SceneSplitInfo, must not keep a loading screen waiting.
    engine::Ref<Streamer> self = this;
    // The callback keeps the id instead of the tile's address, because WhenDestroyed may have
    // cleared scenesArray before the request ends.
    int id = tile.data->id;
    tile.request->AddAction([self, id] {
        if (Tile* loaded = self ? self->Find(id) : nullptr) self->Count(*loaded);
    });
}
void Streamer::Count(Tile& tile) {
    // May be reached from the callback, from the tile's root and from Unload; counted lets one of
    // them through for each load, so the counters stay in step.
    if (!tile.data->loaded || std::exchange(tile.counted, true)) return;
    ++tilesLoaded, --currentlySceneLoading;
    // Only notes that the tile under the player came; EachFrame moves the player afterwards, and
    // once even if several such tiles came together.
    if (player && tile.data->GetDistance(player->Position()) == 0) groundCame_ = true;
}
void Streamer::EachFrame(float) {
    Advance();
    if (std::exchange(groundCame_, false)) SetDownPlayer();
}
/// A player who is sent far away is there before the ground: above it or in it.
void Streamer::SetDownPlayer() {
    auto* main = ZQ::Entites::EntityMainPlayer::p.Get();
    // Someone flying or falling is meant to be off the ground and is left there.
    if (!main || !player || main->isFly || main->isFreeFall) return;
    vec3 at = player->Position();
    engine::RaycastHit ground;
    // The higher ray is cast only if the lower one meets nothing. With the player at 10 and the
    // ground at 25, the ray from 13 starts beneath it and the one from 60 finds it.
    for (float above : {3.0f, 50.0f})  // a roof is only of interest to who is below all else
        if (GetWorld().Get<engine::Physics>().Raycast({at.x, at.y + above, at.z}, {0, -1, 0}, 100, ground,
                                                      ZQ::Const::LayerDefine::MapHeightColliderLayers))
            return player->SetPosition({at.x, ground.point.y, at.z});
}
void Streamer::Unload(Tile& tile) {
    // Gives back the place of a tile that is still loading; otherwise it would count against
    // maxParalleSceneLoading for good.
    Count(tile);
    tile.data->loaded = false;
    tile.data->sceneRoot = nullptr;
    auto request = std::exchange(tile.request, nullptr);
    auto* resources = ZQ::AppFacade::resManager();
    if (!resources || !request) return;
    if (request->isDone()) return resources->UnloadLevel(tile.data->sceneName);
    // It arrives all the same, and leaves at once unless it is wanted again.
    engine::Ref<Streamer> self = this;
    int id = tile.data->id;
    // Copied, because the tile's data may be gone when the request ends.
    std::string name = tile.data->sceneName;
    request->AddAction([self, id, name] {
        Tile* again = self ? self->Find(id) : nullptr;
        // Loaded again means that the tile was asked for anew in the meantime, and the level must
        // stay. If the streamer is gone, the level is unloaded.
        if (again && again->data->loaded) return;
        if (auto* manager = ZQ::AppFacade::resManager()) manager->UnloadLevel(name);
    });
}

void Streamer::WhenDestroyed() {
    std::erase(streamerList, this);
    // The tiles point into the collection, so they are only unloaded while it is there. A request
    // still under way unloads its level by itself when it ends.
    for (auto& [id, tile] : scenesArray)
        if (tile.data->loaded && sceneCollection) Unload(tile);
    scenesArray.clear();
    tilesToLoad = tilesLoaded = 0;
}

DESCRIBE(SceneData) {
    type.Fields<&SceneData::id, &SceneData::sceneType, &SceneData::TopLeft, &SceneData::TopRight,
                &SceneData::BottomLeft, &SceneData::BottomRight, &SceneData::LoadDistance, &SceneData::UnLoadDistance,
                &SceneData::maxX, &SceneData::minX, &SceneData::maxZ, &SceneData::minZ, &SceneData::posX,
                &SceneData::posY, &SceneData::posZ, &SceneData::xDeloadLimit, &SceneData::yDeloadLimit,
                &SceneData::zDeloadLimit, &SceneData::posXLimitMove, &SceneData::posYLimitMove,
                &SceneData::posZLimitMove, &SceneData::t, &SceneData::sceneName, &SceneData::scenePath>();
    // What the streamer writes at run time is listed apart from the fields that say what the tile
    // is.
    type.States<&SceneData::sceneRoot, &SceneData::loaded>();
}
DESCRIBE(SceneCollection) {
    type.Base<engine::Component>();
    type.Summary("The tiles of a world.");
    type.Fields<&SceneCollection::path, &SceneCollection::names, &SceneCollection::sectionID, &SceneCollection::areaID,
                &SceneCollection::sceneData, &SceneCollection::symbolSceneData, &SceneCollection::baseSceneData,
                &SceneCollection::xSplitIs, &SceneCollection::ySplitIs, &SceneCollection::zSplitIs,
                &SceneCollection::xSize, &SceneCollection::ySize, &SceneCollection::zSize, &SceneCollection::xLimitsx,
                &SceneCollection::yLimitsx, &SceneCollection::zLimitsx, &SceneCollection::xLimitsy,
                &SceneCollection::yLimitsy, &SceneCollection::zLimitsy, &SceneCollection::collapsed,
                &SceneCollection::layerNumber, &SceneCollection::color>();
}
DESCRIBE(SceneSplitterSettings) {
    type.Base<engine::Component>();
}
DESCRIBE(StreamScenePreview) {
    type.Base<engine::Component>();
    type.Methods<&StreamScenePreview::CreatePreview>();
}
DESCRIBE(SceneSplitInfo) {
    type.Base<engine::Component>();
    type.Summary("On the root of a tile: which one it is.");
    type.Fields<&SceneSplitInfo::id, &SceneSplitInfo::sectionID, &SceneSplitInfo::areaID>();
}
DESCRIBE(Streamer) {
    type.Base<engine::Component>();
    type.Summary("Loads the tiles of a world round the main player.");
    type.Fields<&Streamer::sceneCollection, &Streamer::positionCheckTime, &Streamer::UseDistance,
                &Streamer::loadingRange, &Streamer::deloadingRange, &Streamer::maxParalleSceneLoading>();
    type.States<&Streamer::player, &Streamer::tilesToLoad, &Streamer::tilesLoaded>();
    type.Properties<&Streamer::isDone>();
    type.Statics<&Streamer::Progress, &Streamer::IsAllDone>();
}

GROWS(SceneCollection::names);
GROWS(SceneCollection::sceneData);
GROWS(SceneCollection::symbolSceneData);
GROWS(Streamer::streamerList);
GROWS(Streamer::scenesArray);
GROWS(Streamer::scenesToLoad);
