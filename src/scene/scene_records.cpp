#include "scene/scene_records.h"

#include "engine/script/describe.h"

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
                &TemplateLightmapData::lightMapPathes, &TemplateLightmapData::directLightDatas,
                &TemplateLightmapData::lightSettingData>();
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
    type.Fields<&MGrassData::GrassMat, &MGrassData::GrassMesh, &MGrassData::grassList>();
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
