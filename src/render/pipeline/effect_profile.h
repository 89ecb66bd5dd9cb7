/*
 * Holds the settings of post effects as plain fields with defaults, grouped by effect, and no
 * logic of its own. When a camera's status is made, the camera's own profile is taken if it has
 * one, otherwise the pipeline asset's, and passes get it as a pointer that may be null. The fields
 * and enum values are described by name in render_pipeline_asset.cpp, so an addition here needs an
 * entry there too.
 */
#pragma once
#include "engine/graphics/material.h"
#include "engine/graphics/texture.h"
#include "engine/scene/asset.h"
#include "render/pipeline/color_curves.h"

/// Post effects of cameras: the pipeline asset has one for all, and a `CameraPostProcess` may bring another for its
/// own.
enum class SSAOType { Disabled = 0, LearnOpengl = 1, HBAO = 2 };
enum class AASetting { Disabled = 0, FXAA = 1, SMAA = 2 };
enum class AntialiasingQuality { Low = 0, Medium = 1, High = 2 };

class KalvoPipelineEffectProfile : public engine::Asset {
public:
    bool bloomEnable = true;
    // Threshold and intensity are copied into the status of each camera, where the camera's own
    // component may replace them; the profile itself stays unchanged.
    float bloomThreshold = 0.9f;
    float bloomIntensity = 1;
    engine::vec4 bloomWeights{1};
    engine::vec4 bloomScale{0};
    float bloomScatter = 1;
    engine::Color bloomTint;

    bool distortionEnable = true, distortionInView = true;
    float distortStrength = 0.01f;

    bool sunShaftEnable = true;
    float sunShaftIntensity = 0.5f;
    int sunShaftSampleStep = 20, sunShaftDownSample = 2;
    engine::Color sunShaftColor;

    SSAOType ssaoType = SSAOType::Disabled;
    engine::Ref<engine::Texture> ssaoNosie;
    float ssaoSampleKernelRadius = 0.16f;
    int ssaoSampleKernelCount = 64, ssaoDownSample = 0;
    float ssaoBlurRadius = 2;
    bool ssaoOnlyShowAO = false;
    float hbaoRadius = 0.5f, hbaoMaxRadiusPixels = 128;
    int hbaoDownSample = 0;
    float hbaoBias = 0, hbaoIntensity = 1;

    bool cloudShadowEnable = false;
    engine::Ref<engine::Texture> cloudShadowTex;
    engine::vec2 cloudShadowUVSpeed{0}, cloudShadowUVTiling{0};
    float cloudShadowIntensity = 1;
    int cloudShadowDownSample = 0;
    engine::Color cloudShadowColor{0, 0, 0, 1};

    float exposure = 0;
    engine::vec4 lift{0}, gamma{0}, gain{0}, offset{0};
    // Each vector above has its own switch, so a vector can keep its value while it is switched
    // off.
    bool useLift = false, useGamma = false, useGain = false, useOffset = false;
    ColorCurves colorCurves;

    bool isGrassOpen = true, isSceneGray = false;

    bool planeSSREnable = false;
    engine::Ref<engine::Shader> pssrComputeShader;
    float planeHeightOfPSSR = 0;
    engine::Color bgColorOfPSSR{0, 0, 0, 1};
    bool fixZFight = true;

    AASetting aaSetting = AASetting::Disabled;
    engine::Ref<engine::Texture> smaaAreaTex, smaaSearchTex;
    AntialiasingQuality antialiasingQuality = AntialiasingQuality::Low;
};
// Adds nothing to its base; it exists as a type of its own and is described as one.
class PostProcessingAsset : public KalvoPipelineEffectProfile {};
