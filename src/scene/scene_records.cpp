/*
 * Turns a height grid and a picture into the cells of a grass map, and lists the members of the
 * plain scene records for the describing layer. Complete is the one routine that computes
 * something: it reads the picture pixel by pixel and writes one GrassConfig per cell. The DESCRIBE
 * blocks hold no state of their own; they name members and, for assets and components, the base
 * type.
 */
#include "scene/scene_records.h"

#include <cmath>

#include "engine/graphics/device/property_table.h"
#include "engine/script/describe.h"

void MGrassData::Complete() {
    // A list that already has cells is kept, so a second call changes nothing. Without a grid or a
    // picture the list stays empty and a later call can still fill it.
    if (!grassList.empty() || !grid || !picture) return;
    constexpr int side = 256;
    grassList.resize(side * side);
    for (int x = 0; x < side; ++x) {
        for (int z = 0; z < side; ++z) {
            engine::Color color = picture->GetPixel(x, z);
            // The cell keeps the defaults that resize gave it; its id 0 marks it as bare.
            if (color.a <= 0) continue;
            // Out of line, each by its own bit.
            float a = float(std::sin(x * 12.9898 + z * 78.233)), b = float(std::sin(x * 39.425 + z * 11.135));
            // The sines lie in -1 to 1, so the blade stands 0.1 to 0.9 into its cell and can't
            // cross into the next. They depend on x and z alone, which gives the same map the same
            // grass each time.
            float px = float(x) + 0.5f + a * 0.4f, pz = float(z) + 0.5f + b * 0.4f;
            using engine::gpu::SrgbToLinear;
            // Cell (2, 3) lands at 2 * 256 + 3 = 515. Alpha becomes the height in pos.w, varied by
            // up to a quarter either way, so the stored colour gets a plain 1 instead.
            grassList[size_t(x * side + z)] = {1,
                                               {px, grid->At(px, pz), pz, color.a * (1 + 0.25f * b)},
                                               {SrgbToLinear(color.r), SrgbToLinear(color.g), SrgbToLinear(color.b), 1},
                                               {0, 0, 1 + 0.2f * a, 0}};
        }
    }
}

DESCRIBE(DirectLightData) {
    type.Fields<&DirectLightData::name, &DirectLightData::type, &DirectLightData::color, &DirectLightData::intensity,
                &DirectLightData::lightmapBakeType, &DirectLightData::bounceIntensity>();
}
DESCRIBE(LightSettingData) {
    type.Fields<&LightSettingData::ambientLight, &LightSettingData::ambientIntensity,
                &LightSettingData::ambientGroundColor, &LightSettingData::ambientEquatorColor,
                &LightSettingData::ambientSkyColor, &LightSettingData::ambientMode, &LightSettingData::fogDensity,
                &LightSettingData::fogColor, &LightSettingData::fogMode, &LightSettingData::fogEndDistance,
                &LightSettingData::fogStartDistance, &LightSettingData::fog>();
}
DESCRIBE(TemplateLightmapData) {
    type.Base<engine::Asset>();
    type.Fields<&TemplateLightmapData::mRendererNames, &TemplateLightmapData::mRendererScaleOffsets,
                &TemplateLightmapData::lightMapPathes, &TemplateLightmapData::globalSceneData,
                &TemplateLightmapData::directLightDatas, &TemplateLightmapData::lightSettingData>();
}
DESCRIBE(FXLightbeamSettings) {
    type.Base<engine::Asset>();
    type.Fields<&FXLightbeamSettings::RadiusTop, &FXLightbeamSettings::RadiusBottom, &FXLightbeamSettings::Length,
                &FXLightbeamSettings::Subdivisions, &FXLightbeamSettings::SubdivisionsHeight>();
}
DESCRIBE(CustomLightmapData) {
    type.Fields<&CustomLightmapData::render, &CustomLightmapData::lightmapIndex,
                &CustomLightmapData::lightmapScaleOffset>();
}
DESCRIBE(CustomLightmapInfo) {
    type.Fields<&CustomLightmapInfo::lightDataInfo>();
}
DESCRIBE(GrassConfig) {
    type.Fields<&GrassConfig::id, &GrassConfig::pos, &GrassConfig::color, &GrassConfig::Attribute>();
}
DESCRIBE(MGrassData) {
    type.Base<engine::Asset>();
    type.Fields<&MGrassData::GrassMat, &MGrassData::GrassMesh, &MGrassData::grassList, &MGrassData::grid,
                &MGrassData::picture>();
}
DESCRIBE(SmokeData) {
    type.Fields<&SmokeData::pos, &SmokeData::scale, &SmokeData::color>();
}
DESCRIBE(SmokeStruct) {
    type.Fields<&SmokeStruct::cellIndex, &SmokeStruct::smokeList>();
}
DESCRIBE(SmokeEffectData) {
    type.Base<engine::Asset>();
    type.Fields<&SmokeEffectData::mapSize, &SmokeEffectData::blockSize, &SmokeEffectData::stepSize,
                &SmokeEffectData::smokeList>();
}
DESCRIBE(SceneTerrainWaterPainter) {
    type.Base<engine::Component>();
}
