/*
 * Keeps a flat grid mesh under the player and hands shaders the data that raise it into ground. A
 * host calls DynamicTerrainBase::Init with a map's data and then Update, which passes its Detector
 * to the one shared DynamicTerrain and lets Detect move the mesh. Init also sets or clears the
 * global height and light maps. The shared object outlives its hosts: Dispose hides it, and a
 * later Init with data shows it again. TerrainMesh builds single blocks from the same GridMesh.
 */
#include "scene/dynamic_terrain.h"

#include <cmath>

#include "core/game_const.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace DynamicTerrain {
using engine::vec3;

// Red 0.5 with scale 4 and offset 1 gives 3; without a map the result is the offset alone.
float HeightMapData::GetHeight(int x, int y) const {
    return (heightMap ? heightMap->GetPixel(x + 2, y).r * heightScale : 0) + heightOffset;
}

DynamicTerrain& DynamicTerrain::Instance() {
    static engine::Ptr<DynamicTerrain> instance = engine::Make<DynamicTerrain>();
    return *instance;
}

// Rows run along x and columns along z, so h is the extent in x and w that in z. A row holds w + 1
// points, the stride of the indices: with w = 2 and h = 1, the square at c = 1 has a = 1 and b =
// 5, giving the triangles 1, 5, 4 and 1, 2, 5.
engine::MeshData GridMesh(int w, int h) {
    engine::MeshData data;
    for (int i = 0; i <= h; ++i)
        for (int j = 0; j <= w; ++j) data.positions.push_back({i, 0, j});
    for (int r = 0; r < h; ++r) {
        for (int c = 0; c < w; ++c) {
            auto a = uint32_t((w + 1) * r + c), b = uint32_t((w + 1) * (r + 1) + c + 1);
            data.indices.insert(data.indices.end(), {a, b, b - 1, a, a + 1, b});
        }
    }
    return data;
}

void DynamicTerrain::Init(int blockWidth, int blockHeight, int viewWidth, int viewHeight) {
    if (terrain) return;
    blockWidth_ = std::max(blockWidth, 1), blockHeight_ = std::max(blockHeight, 1);
    engine::Mesh* mesh = engine::Mesh::Make("DynamicTerrain", GridMesh(blockWidth_, blockHeight_));
    terrain = engine::World::Current().NewObject("DynamicTerrain");
    terrain->KeepAcrossScenes();
    mMeshRenderer = terrain->AddComponent<engine::MeshRenderer>();
    mMeshRenderer->SetMesh(mesh);
    terrain->GetTransform().SetPosition(vec3(10000));
    terrain->GetTransform().SetLocalScale({1, heightScale, 1});
    // The corner far off makes the first Detect with a player at ordinary coordinates move the
    // mesh. The size is the slack between block and view: 48 - 32 leaves 16 metres, 8 each way
    // once it is centred.
    triggerRect = {-10000, -10000, float(blockWidth - viewWidth), float(blockHeight - viewHeight)};
    Detect();
}
void DynamicTerrain::Show(bool on) {
    if (terrain) terrain->SetActive(on);
}
void DynamicTerrain::RefreshTerrain(const TerrainData& data) {
    if (!terrain) return;
    // Kept in the field because Detect writes the whole position anew and would otherwise lose the
    // height.
    mTerrainHeight = data.heightMapData ? data.heightMapData->heightOffset : 0;
    vec3 at = terrain->GetTransform().Position();
    terrain->GetTransform().SetPosition({at.x, mTerrainHeight, at.z});
    mMeshRenderer->SetSharedMaterial(data.mat.Get());
    if (data.mat) data.mat->values.SetVectors("_MainTex_STs", data.mainTex_STs);
}
void DynamicTerrain::Detect() {
    if (!mDetector || !terrain) return;
    vec3 at = mDetector->Position();
    const engine::Rect& stay = triggerRect;
    if (at.x >= stay.x && at.x <= stay.x + stay.width && at.z >= stay.y && at.z <= stay.y + stay.height) return;
    // The stay area is centred on the player again: 16 wide with x = 100.5, it spans 92.5 to
    // 108.5, and a block of 48 starts at 100 - 24 = 76. Whole metres keep the grid's points on the
    // same world places from one move to the next.
    triggerRect.x = at.x - stay.width / 2, triggerRect.y = at.z - stay.height / 2;
    terrain->GetTransform().SetPosition(
        {std::trunc(at.x) - float(blockWidth_ / 2), mTerrainHeight, std::trunc(at.z) - float(blockHeight_ / 2)});
}
void DynamicTerrain::Destroy() {
    mDetector = nullptr;
    if (terrain) engine::Destroy(terrain.Get());
}

// --- single blocks --------------------------------------------------------------------------------------------------

void TerrainMesh::InitMesh(engine::vec2 coordinate, engine::SceneObject& object) {
    // The y size goes in first because GridMesh lays its w along z.
    engine::MeshData block = GridMesh(std::max(int(blockSize.y), 1), std::max(int(blockSize.x), 1));
    // Counted from the block's own corner: a point at x = 64 gets 0.25.
    for (vec3 point : block.positions) block.uv0.push_back(engine::vec2(point.x, point.z) / 256.0f);
    terrain = &object;
    mesh = engine::Mesh::Make("TerrainMesh", std::move(block));
    object.SetLayer(ZQ::Const::LayerDefine::LAYER_GROUND);
    auto* renderer = object.GetOrAddComponent<engine::MeshRenderer>();
    renderer->SetMesh(mesh.Get());
    engine::Material* mat = data ? data->mat.Get() : nullptr;
    renderer->SetSharedMaterial(mat);
    const HeightMapData* heights = data ? data->heightMapData.Get() : nullptr;
    if (mat)
        mat->SetVector("_MapSize",
                       {data->mapSize, heights ? heights->heightScale : 0, heights ? heights->heightOffset : 0});
    RefreshMesh(coordinate);
}
void TerrainMesh::RefreshMesh(engine::vec2 coordinate) {
    if (!terrain) return;
    terrain->GetTransform().SetPosition({coordinate.x, 0, coordinate.y});
    if (data && data->mat) data->mat->SetVector("_Offset", {coordinate, 1, 1});
}

DESCRIBE(DynamicTerrainBridge) {
    type.Base<engine::Component>();
}
DESCRIBE(HeightMapData) {
    type.Base<engine::Asset>();
    type.Fields<&HeightMapData::heightMap, &HeightMapData::heightScale, &HeightMapData::heightOffset>();
    type.Methods<&HeightMapData::GetHeight>();
}
DESCRIBE(TerrainData) {
    type.Base<engine::Asset>();
    type.Fields<&TerrainData::mapSize, &TerrainData::bloackSize, &TerrainData::viewSize, &TerrainData::mat,
                &TerrainData::mainTex_STs, &TerrainData::heightMapData, &TerrainData::lightMap>();
}
}  // namespace DynamicTerrain

namespace DynamicScenes {
using Follower = DynamicTerrain::DynamicTerrain;

void DynamicTerrainBase::Init(const DynamicTerrain::TerrainData* data) {
    Follower& follower = Follower::Instance();
    follower.Init(blockWidth, blockHeight, viewWidth, viewHight);
    follower.Show(data != nullptr);
    auto& globals = engine::Graphics::Current().globals;
    // Removed first, so that data without a height map or light map does not show those of the map
    // before.
    globals.Remove("Terrain_HeightMap"), globals.Remove("_Terrain_AmbientTex");
    globals.SetFloat("Terrain_HeightOffset", 0);
    if (!data) return;
    follower.RefreshTerrain(*data);
    if (auto* heights = data->heightMapData.Get()) {
        if (heights->heightMap) globals.SetTexture("Terrain_HeightMap", heights->heightMap->Gpu());
        globals.SetFloat("Terrain_HeightOffset", heights->heightOffset);
    }
    if (data->lightMap) globals.SetTexture("_Terrain_AmbientTex", data->lightMap->Gpu());
    globals.SetFloat("_GlobalAmbientIntensity", 1);
}
void DynamicTerrainBase::Update() {
    // Handed over on every update, so a Detector that the host has changed counts at once.
    Follower::Instance().mDetector = Detector;
    Follower::Instance().Detect();
}
void DynamicTerrainBase::Dispose() {
    Detector = nullptr;
    Follower::Instance().mDetector = nullptr;
    Follower::Instance().Show(false);
}

DESCRIBE(DynamicTerrainBase) {
    type.Name("DynamicScene.DynamicTerrainBase");
    type.Base<engine::Asset>();
    type.Fields<&DynamicTerrainBase::blockWidth, &DynamicTerrainBase::blockHeight, &DynamicTerrainBase::viewWidth,
                &DynamicTerrainBase::viewHight>();
    type.States<&DynamicTerrainBase::Detector>();
}
DESCRIBE(DynamicTerrainController) {
    type.Name("DynamicScene.DynamicTerrainController");
    type.Base<DynamicTerrainBase>();
}
}  // namespace DynamicScenes
