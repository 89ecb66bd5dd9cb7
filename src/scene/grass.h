#pragma once
#include <array>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"
#include "engine/graphics/texture.h"
#include "scene/dynamic_terrain.h"
#include "scene/scene_records.h"

/// Grass round the main player: a window of cells, a metre each, drawn with one call after everything opaque. The list
/// of what grows is made anew when the player has moved 3 m, and begins once it is 3 m from the world's origin.
/// Switched off and on again, it is back at once.
/// Threads: main thread.
/// Example, in a scene:
///     {"type": "GPUInstancingGrass", "grassData": "level/valley/grass.asset", "xnum": 40, "ynum": 40, "IsIndirect": true}
class GPUInstancingGrass : public engine::Component {
public:
    static constexpr int cells = 256;  // of a map, along each side
    engine::Ref<MGrassData> grassData;
    engine::Ref<engine::Material> GameGrassMat;  // of the plain mode; none: the asset's
    engine::Ref<engine::Texture> LightMapTex;
    float LightMapIntensity = 0.8f;
    int xnum = 25, ynum = 25;  // cells of the window
    /// Draws from a buffer on the device instead of from arrays, and all cells instead of two of three.
    bool IsIndirect = false;
    engine::Ref<engine::Camera> cullingCamera;
    engine::Ref<engine::SceneObject> mainCamera;
    engine::Ref<engine::Transform> mainPlayerTran;
    engine::vec3 pos{0};  // of the last list

    void SetCulling();
    void DrawGrass();
    /// Only what the camera sees goes to the device; once a frame, after the camera has moved.
    void SendSeen();
    void DrawGrass2();
    void ClearCmdbuffer();
    /// For counters and tests: what the last list holds.
    int BladeCount() const { return count_; }

    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void EachLateFrame(float seconds) override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override { ClearCmdbuffer(); }

private:
    template <class F>
    void EachCell(bool all, F&& visit) const;
    void Show(engine::CommandBuffer* buffer);

    bool _IsIndirect = false;
    bool cleared_ = false;  // it grows again as soon as it can, also round a player who stands still
    int count_ = 0;
    engine::Ref<engine::Camera> shownTo_;
    engine::CommandBuffer cmdBuffer{"GPUInstancingGrass"};
    engine::gpu::Owned<engine::gpu::BufferId> mPositionBuffer, mArgsBuffer;
    size_t room_ = 0;  // of the position buffer
    engine::mat4 seenFrom_{0};
    int stage_ = 0;
    std::vector<engine::vec4> renderPos, seen_, colors, Attribute;
    std::vector<engine::mat4> Matrices;
    engine::gpu::PropertyTable propertyBlock;
};

/// What grows where, as painters of maps keep it. Nothing in the running game asks it.
namespace GpuGrass {

struct PassConfig {
    engine::Ref<engine::Material> mat;
    engine::Ref<engine::Texture> passMap;  // red: grass
};
struct WidthConfig {
    int width = 1, weight = 0;
};

class GrassData : public engine::Asset {
public:
    engine::vec2 mapSize{0}, blockSize{0};  // whole numbers
    engine::vec3 rotation{0, -45, 0};
    float YScale = 1;
    engine::Ref<DynamicTerrain::HeightMapData> heightMapConfig;
    std::vector<float> UVoffset;
    std::vector<PassConfig> passConfigs;
    std::vector<WidthConfig> widthPool;
    int widthWeightSum = 0;

    void Init();
    bool ShouldDrawGrass(int pass, int x, int y) const;
    float GetHeight(int x, int y) const;
    float RandomUV() const;
    int RandomWidth(int pass, engine::vec2 cell, engine::Rect rect) const;
    std::vector<engine::Ref<engine::Material>> GetGrassMaterials() const;
};
}  // namespace GpuGrass
