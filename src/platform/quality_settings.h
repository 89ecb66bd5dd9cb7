#pragma once
#include <cstdint>

class Bloom;
class MobileBloom;
class Ocean;

/// The graphics options of the settings screens. Each call looks its target up anew; without it getters give 0 or false
/// and setters do nothing, so that the scripts may call them in any scene.
/// Threads: main thread.
/// Example: QualitySettingsHelper::SetShaderLOD2Distance(60);      // kept in the preferences
namespace ZQ::Utility {

class QualitySettingsHelper {
public:
    static int32_t GetMainCameraDepthMode();
    static void SetMainCameraDepthMode(int32_t depthMode);

    static Bloom* CheckBloom();
    static bool GetBloomHighQuality();
    static void SetBloomHighQuality(bool isOn);
    static bool GetBloomAddMode();
    static void SetBloomAddMode(bool isOn);
    static bool GetBloomHDRMode();
    static void SetBloomHDRMode(bool isOn);
    static int32_t GetBloomBlurIterations();
    static void SetBloomBlurIterations(int32_t value);

    static Ocean* CheckOcean();
    static int32_t GetOceanBlendMode();
    static void SetOceanBlendMode(int32_t blendMode);
    /// Of the first grid; set for all.
    static int32_t GetOceanShaderMode();
    static void SetOceanShaderMode(int32_t reflectQuality);
    static int32_t GetOceanReflectQuality();
    static void SetOceanReflectQuality(int32_t reflectQuality);
    static bool GetOceanEnabled();
    static void SetOceanEnabled(bool isOn);

    /// Where materials take a simpler form, and up to where things receive shadows.
    static float GetShaderLOD1Distance();
    static void SetShaderLOD1Distance(float value);
    static float GetShaderLOD2Distance();
    static void SetShaderLOD2Distance(float value);
    static float GetShadowReciveDistance();
    static void SetShadowReciveDistance(float value);

    /// Thresholds go from 0 to 1.5 (alpha: 1), intensities to 10, modes to 5. What lies outside is ignored.
    static MobileBloom* CheckMobileBloom();
    static float GetMBloomDefaultThreshold();
    static void SetMBloomDefaultThreshold(float threshold);
    static float GetMBloomDefaultIntensity();
    static void SetMBloomDefaultIntensity(float intensity);
    static float GetMBloomEffectThreshold();
    static void SetMBloomEffectThreshold(float threshold);
    static float GetMBloomEffectIntensity();
    static void SetMBloomEffectIntensity(float intensity);
    static float GetMBloomBgThreshold();
    static void SetMBloomBgThreshold(float threshold);
    static float GetMBloomBgIntensity();
    static void SetMBloomBgIntensity(float intensity);
    static float GetMBloomCharThreshold();
    static void SetMBloomCharThreshold(float threshold);
    static float GetMBloomCharIntensity();
    static void SetMBloomCharIntensity(float intensity);
    static float GetMBloomAlphaThreshold();
    static void SetMBloomAlphaThreshold(float threshold);
    static int32_t GetMBloomDisplayMode();
    static void SetMBloomDisplayMode(int32_t mode);
};

/// From best to worst.
enum class QualityLevel : int32_t { VeryHigh = 1, High = 2, Middle = 3, Low = 4, VeryLow = 5 };

/// The render quality that the camera's effects chose, for all passes.
class RenderQuality {
public:
    static inline QualityLevel GlobalQualityLevel = QualityLevel::High;
};

}  // namespace ZQ::Utility
