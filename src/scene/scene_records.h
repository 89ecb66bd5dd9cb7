#pragma once
#include <string>
#include <vector>

#include "engine/graphics/light.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/render_settings.h"
#include "engine/physics/height_grid.h"
#include "engine/scene/asset.h"
#include "engine/scene/component.h"
#include "scene/global_scene_data.h"

/// Plain records that scenes and templates carry. Those of light are copied onto lights and render settings member by
/// member, by name. Threads: main thread.

/// For the light below "root/light/mainlight" that is called so.
struct DirectLightData {
    std::string name;
    engine::LightType type = engine::LightType::Directional;
    engine::Color color{0, 0, 0, 0};
    float intensity = 0;
    engine::LightBaking lightmapBakeType = engine::LightBaking::Realtime;
    float bounceIntensity = 0;
};

struct LightSettingData {
    engine::Color ambientLight{0, 0, 0, 0};
    float ambientIntensity = 0;
    engine::Color ambientGroundColor{0, 0, 0, 0}, ambientEquatorColor{0, 0, 0, 0}, ambientSkyColor{0, 0, 0, 0};
    int ambientMode = 0;
    float fogDensity = 0;
    engine::Color fogColor{0, 0, 0, 0};
    engine::FogMode fogMode = engine::FogMode::Linear;
    float fogEndDistance = 0, fogStartDistance = 0;
    bool fog = false;
};

/// The baked light of a scene, "level/NAME/NAME_lightmap.asset".
class TemplateLightmapData : public engine::Asset {
public:
    std::vector<std::string> mRendererNames;
    std::vector<engine::vec4> mRendererScaleOffsets;
    std::vector<std::string> lightMapPathes;  // textures beside it, by name
    SerializeGlobalSceneData globalSceneData;
    std::vector<DirectLightData> directLightDatas;
    LightSettingData lightSettingData;
};

/// A cone of light: its radii, its length, and how finely it is made.
class FXLightbeamSettings : public engine::Asset {
public:
    float RadiusTop = 1, RadiusBottom = 5, Length = 10;
    int Subdivisions = 25, SubdivisionsHeight = 6;
};

struct CustomLightmapData {
    engine::Ref<engine::MeshRenderer> render;
    int lightmapIndex = 0;
    engine::vec4 lightmapScaleOffset{0};
};
struct CustomLightmapInfo {
    std::vector<CustomLightmapData> lightDataInfo;
};

struct GrassConfig {
    int id = 0;  // 0: no grass there
    engine::vec4 pos{0};
    engine::Color color{0, 0, 0, 0};
    engine::vec4 Attribute{0};
};
/// Grass of a map: the cell (x, z) is at x * 256 + z.
class MGrassData : public engine::Asset {
public:
    engine::Ref<engine::Material> GrassMat;
    engine::Ref<engine::Mesh> GrassMesh;
    std::vector<GrassConfig> grassList;
    /// Where the list is empty, it is made of a map's heights and a picture of 256 x 256: its colour, and in alpha how
    /// high it grows.
    engine::Ref<engine::HeightGrid> grid;
    engine::Ref<engine::Texture> picture;
    void Complete();
};

struct SmokeData {
    engine::vec3 pos{0};
    float scale = 0;
    engine::Color color{0, 0, 0, 0};
};
struct SmokeStruct {
    int cellIndex = 0;
    std::vector<SmokeData> smokeList;
};
class SmokeEffectData : public engine::Asset {
public:
    engine::vec2 mapSize{0}, blockSize{0}, stepSize{0};  // whole numbers
    std::vector<SmokeStruct> smokeList;
};

/// Marks the water of a scene for who paints it.
class SceneTerrainWaterPainter : public engine::Component {};
