/*
 * Reads and changes graphics options where they live: on components of the main camera, on the
 * ocean in the world, or in the preferences. The component is looked up anew on each call and no
 * pointer is kept, so a change of scene or camera needs no care here. When it is missing, getters
 * give zero or false and setters do nothing. The distances are stored as preferences instead and
 * outlast the scene. The end of the code lists the options for the scripts as pairs of Get and
 * Set.
 */
#include "platform/quality_settings.h"

#include "core/utility/prefs_util.h"
#include "engine/graphics/camera.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "presentation/shader_view.h"
#include "scene/image_effects.h"

namespace ZQ::Utility {

namespace {
template <class T>
T* OnMainCamera() {
    // There may be no main camera, for instance between scenes; callers then get the same null as
    // for a camera without this component.
    engine::Camera* camera = engine::Camera::Main();
    return camera ? camera->Owner().GetComponent<T>() : nullptr;
}
template <class T, class F>
F Read(T* owner, F T::*field) {
    // F() is zero for numbers, so a missing owner can't be told from a field that really is 0.
    return owner ? owner->*field : F();
}
template <class T, class F>
void Write(T* owner, F T::*field, F value) {
    if (owner) owner->*field = value;
}
/// Both ends count; NaN doesn't.
template <class F>
void WriteMobileBloom(F MobileBloom::*field, F value, F highest) {
    // A value out of range is dropped, not clamped: with a highest of 1.5, 1.5 is written, while
    // 1.6 leaves the old value in place and the caller isn't told.
    if (value >= 0 && value <= highest) Write(QualitySettingsHelper::CheckMobileBloom(), field, value);
}

void KeepDistance(const char* key, float value) {
    // Stored before the call below, so that whatever it reads from the preferences is already the
    // new value.
    PrefsUtil::SetFloat(key, value);
    FwGame::ShaderView::InitLODQuality(false);
}
}  // namespace

int32_t QualitySettingsHelper::GetMainCameraDepthMode() {
    return Read(engine::Camera::Main(), &engine::Camera::depthTextureMode);
}
void QualitySettingsHelper::SetMainCameraDepthMode(int32_t depthMode) {
    Write(engine::Camera::Main(), &engine::Camera::depthTextureMode, depthMode);
}

Bloom* QualitySettingsHelper::CheckBloom() {
    return OnMainCamera<Bloom>();
}
bool QualitySettingsHelper::GetBloomHighQuality() {
    // Without a bloom Read gives 0, which isn't 1, so the option shows as off.
    return Read(CheckBloom(), &Bloom::quality) == 1;
}
void QualitySettingsHelper::SetBloomHighQuality(bool isOn) {
    Write(CheckBloom(), &Bloom::quality, isOn ? 1 : 0);
}
bool QualitySettingsHelper::GetBloomAddMode() {
    return Read(CheckBloom(), &Bloom::screenBlendMode) == 1;
}
void QualitySettingsHelper::SetBloomAddMode(bool isOn) {
    Write(CheckBloom(), &Bloom::screenBlendMode, isOn ? 1 : 0);
}
bool QualitySettingsHelper::GetBloomHDRMode() {
    return Read(CheckBloom(), &Bloom::hdr) == 1;
}
void QualitySettingsHelper::SetBloomHDRMode(bool isOn) {
    // Off is written as 2, not as 0 like in the two switches above. The getter takes only 1 for
    // on, so 0 and 2 both read as off.
    Write(CheckBloom(), &Bloom::hdr, isOn ? 1 : 2);
}
int32_t QualitySettingsHelper::GetBloomBlurIterations() {
    return Read(CheckBloom(), &Bloom::bloomBlurIterations);
}
void QualitySettingsHelper::SetBloomBlurIterations(int32_t value) {
    Write(CheckBloom(), &Bloom::bloomBlurIterations, value);
}

Ocean* QualitySettingsHelper::CheckOcean() {
    return engine::World::Current().FindComponent<Ocean>(true);
}
static int32_t ReadFirstGrid(int OceanGrid::*field) {
    Ocean* ocean = QualitySettingsHelper::CheckOcean();
    // A missing ocean and an ocean without grids both end in an empty list, so one check covers
    // them before grids[0] is used.
    auto grids = ocean ? ocean->Grids() : std::vector<OceanGrid*>();
    // The first grid speaks for all, which holds as long as the field is changed through
    // WriteGrids, since that gives every grid the same value.
    return grids.empty() ? 0 : grids[0]->*field;
}
static void WriteGrids(int OceanGrid::*field, int32_t value) {
    if (Ocean* ocean = QualitySettingsHelper::CheckOcean())
        for (OceanGrid* grid : ocean->Grids()) grid->*field = value;
}
int32_t QualitySettingsHelper::GetOceanBlendMode() {
    return Read(CheckOcean(), &Ocean::environmentBlendMode);
}
void QualitySettingsHelper::SetOceanBlendMode(int32_t blendMode) {
    Write(CheckOcean(), &Ocean::environmentBlendMode, blendMode);
}
int32_t QualitySettingsHelper::GetOceanShaderMode() {
    return ReadFirstGrid(&OceanGrid::waveShaderMode);
}
void QualitySettingsHelper::SetOceanShaderMode(int32_t mode) {
    WriteGrids(&OceanGrid::waveShaderMode, mode);
}
int32_t QualitySettingsHelper::GetOceanReflectQuality() {
    return ReadFirstGrid(&OceanGrid::reflectionQuality);
}
void QualitySettingsHelper::SetOceanReflectQuality(int32_t quality) {
    WriteGrids(&OceanGrid::reflectionQuality, quality);
}
bool QualitySettingsHelper::GetOceanEnabled() {
    Ocean* ocean = CheckOcean();
    // An ocean that exists but is switched off gives false, just like no ocean at all.
    return ocean && ocean->Owner().Active();
}
void QualitySettingsHelper::SetOceanEnabled(bool isOn) {
    // Switches the whole object that owns the ocean, so its other components go with it.
    if (Ocean* ocean = CheckOcean()) ocean->Owner().SetActive(isOn);
}

// Players' stored settings hang on these exact texts. A changed key would leave the old value
// unread and bring back the default.
static constexpr const char *lod1Key = "MATERIAL_LOD1_DISTANCE", *lod2Key = "MATERIAL_LOD2_DISTANCE",
                            *shadowKey = "QUALITY_SHADOW_RECIVE_DISTANCE";
float QualitySettingsHelper::GetShaderLOD1Distance() {
    // The default of 15 is only returned, not stored, so changing it here reaches everyone who
    // never set this distance.
    return PrefsUtil::GetFloat(lod1Key, 15);
}
void QualitySettingsHelper::SetShaderLOD1Distance(float value) {
    KeepDistance(lod1Key, value);
}
float QualitySettingsHelper::GetShaderLOD2Distance() {
    return PrefsUtil::GetFloat(lod2Key, 40);
}
void QualitySettingsHelper::SetShaderLOD2Distance(float value) {
    KeepDistance(lod2Key, value);
}
float QualitySettingsHelper::GetShadowReciveDistance() {
    return PrefsUtil::GetFloat(shadowKey, 10);
}
void QualitySettingsHelper::SetShadowReciveDistance(float value) {
    KeepDistance(shadowKey, value);
}

MobileBloom* QualitySettingsHelper::CheckMobileBloom() {
    return OnMainCamera<MobileBloom>();
}
// Makes the getter and the setter of one field. The type is given to WriteMobileBloom explicitly
// because the limit may be written as a whole number: with a float field and a highest of 10,
// deduction would find both float and int for F and fail to compile.
#define MOBILE_BLOOM(name, type, field, highest)                     \
    type QualitySettingsHelper::GetMBloom##name() {                  \
        return Read(CheckMobileBloom(), &MobileBloom::field);        \
    }                                                                \
    void QualitySettingsHelper::SetMBloom##name(type value) {        \
        WriteMobileBloom<type>(&MobileBloom::field, value, highest); \
    }
// The last number is the highest value taken; the lowest is 0 throughout.
// SetMBloomDefaultIntensity(12) therefore changes nothing, and its getter goes on giving the old
// intensity.
MOBILE_BLOOM(DefaultThreshold, float, threshold, 1.5f)
MOBILE_BLOOM(DefaultIntensity, float, intensity, 10)
MOBILE_BLOOM(EffectThreshold, float, thresholdEF, 1.5f)
MOBILE_BLOOM(EffectIntensity, float, intensityEF, 10)
MOBILE_BLOOM(BgThreshold, float, thresholdBg, 1.5f)
MOBILE_BLOOM(BgIntensity, float, intensityBg, 10)
MOBILE_BLOOM(CharThreshold, float, thresholdChar, 1.5f)
MOBILE_BLOOM(CharIntensity, float, intensityChar, 10)
MOBILE_BLOOM(AlphaThreshold, float, alphaThreshold, 1)
MOBILE_BLOOM(DisplayMode, int32_t, displayMode, 5)
#undef MOBILE_BLOOM

#define KNOB(name)                                               \
    type.Static<&QualitySettingsHelper::Get##name>("Get" #name), \
        type.Static<&QualitySettingsHelper::Set##name>("Set" #name)
DESCRIBE(QualitySettingsHelper) {
    type.Summary("The graphics options of the settings screens.");
    // KNOB builds both script names from the one word, here GetMainCameraDepthMode and
    // SetMainCameraDepthMode, so both functions must exist under exactly these names.
    KNOB(MainCameraDepthMode);
    type.Statics<&QualitySettingsHelper::CheckBloom>();
    // Each KNOB is a single comma expression, which is why several can stand in one statement.
    KNOB(BloomHighQuality), KNOB(BloomAddMode), KNOB(BloomHDRMode), KNOB(BloomBlurIterations);
    type.Statics<&QualitySettingsHelper::CheckOcean>();
    KNOB(OceanBlendMode), KNOB(OceanShaderMode), KNOB(OceanReflectQuality), KNOB(OceanEnabled);
    KNOB(ShaderLOD1Distance), KNOB(ShaderLOD2Distance), KNOB(ShadowReciveDistance);
    type.Statics<&QualitySettingsHelper::CheckMobileBloom>();
    // These functions come from MOBILE_BLOOM, so a search for their full names finds no
    // definition.
    KNOB(MBloomDefaultThreshold), KNOB(MBloomDefaultIntensity), KNOB(MBloomEffectThreshold),
        KNOB(MBloomEffectIntensity);
    KNOB(MBloomBgThreshold), KNOB(MBloomBgIntensity), KNOB(MBloomCharThreshold), KNOB(MBloomCharIntensity);
    KNOB(MBloomAlphaThreshold), KNOB(MBloomDisplayMode);
}
#undef KNOB

DESCRIBE(QualityLevel) {
    // The names are given as texts of their own, so renaming an enumerator in C++ doesn't change
    // what is described here.
    type.Value("VeryHigh", QualityLevel::VeryHigh);
    type.Value("High", QualityLevel::High);
    type.Value("Middle", QualityLevel::Middle);
    type.Value("Low", QualityLevel::Low);
    type.Value("VeryLow", QualityLevel::VeryLow);
}
DESCRIBE(RenderQuality) {
    type.Summary("The render quality of the whole client.");
    type.Statics<&RenderQuality::GlobalQualityLevel>();
}

}  // namespace ZQ::Utility
