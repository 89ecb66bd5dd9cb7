#pragma once
#include <vector>

#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/texture.h"
#include "engine/scene/asset.h"

/// Ground without ground meshes: one flat mesh follows the player in whole metres, and its shader lifts it by a height
/// map, "Terrain_HeightMap". Threads: main thread.
namespace DynamicTerrain {

class HeightMapData : public engine::Asset {
public:
    engine::Ref<engine::Texture> heightMap;
    float heightScale = 4.1f, heightOffset = 0;
    /// Two columns further right than asked: so the map's painter has always read it.
    float GetHeight(int x, int y) const;
};

class TerrainData : public engine::Asset {
public:
    engine::vec2 mapSize{256}, bloackSize{48}, viewSize{32};  // whole numbers
    engine::Ref<engine::Material> mat;
    std::vector<engine::vec4> mainTex_STs;
    engine::Ref<HeightMapData> heightMapData;
    engine::Ref<engine::Texture> lightMap;
};

/// The mesh that follows, one for the whole run.
class DynamicTerrain : public engine::Counted {
public:
    static DynamicTerrain& Instance();
    engine::Ref<engine::Transform> mDetector;
    engine::Rect triggerRect;  // of x and z: as long as the player is inside, the mesh stays
    float mTerrainHeight = 0, heightScale = 4.1f;

    /// Only the first call counts, until the world ends.
    void Init(int blockWidth, int blockHeight, int viewWidth, int viewHeight);
    void Show(bool on);
    void RefreshTerrain(const TerrainData& data);
    void Detect();
    void Update() { Detect(); }
    engine::SceneObject* TerrainObject() const { return terrain.Get(); }
    void Destroy();

private:
    engine::Ref<engine::SceneObject> terrain;
    engine::Ref<engine::MeshRenderer> mMeshRenderer;
    int blockWidth_ = 0, blockHeight_ = 0;
};
/// One block of a map's ground as a mesh of its own; its shader lifts it. For authors: nothing in the running game asks
/// for it.
class TerrainMesh : public engine::Counted {
public:
    TerrainMesh(const TerrainData* data, engine::vec2 blockSize) : data(data), blockSize(blockSize) {}
    engine::Ref<engine::SceneObject> terrain;
    engine::Ref<engine::Mesh> mesh;
    engine::Ref<const TerrainData> data;
    engine::vec2 blockSize;  // whole metres
    /// The object becomes the block with its lower corner at this place on the map.
    void InitMesh(engine::vec2 coordinate, engine::SceneObject& object);
    void RefreshMesh(engine::vec2 coordinate);
};
/// Marks a scene whose ground follows the player.
class DynamicTerrainBridge : public engine::Component {};
/// Of w x h squares of a metre, from the origin on.
engine::MeshData GridMesh(int w, int h);
}  // namespace DynamicTerrain

namespace DynamicScenes {

/// Drives the following ground for a streaming host.
class DynamicTerrainBase : public engine::Asset {
public:
    int blockWidth = 48, blockHeight = 48, viewWidth = 32, viewHight = 32;
    engine::Ref<engine::Transform> Detector;
    virtual void Init(const DynamicTerrain::TerrainData* data);
    virtual void Dispose();
    virtual void Update();
};
class DynamicTerrainController : public DynamicTerrainBase {};
}  // namespace DynamicScenes
