#pragma once
#include "engine/graphics/device/types.h"
#include "engine/graphics/rendering.h"
#include "render/pipeline/effect_profile.h"

/// The pipeline's authored settings. Fields that nothing reads stay in the asset's format.
/// Example: KalvoRenderPipeline::asset->renderSceneScale = 0.7f;   // the scene gets coarser from the next frame on
class KalvoRenderPipeline;

enum class TonemapMode { ACES = 0, Neutral = 1, None = 2 };
enum class MsaaQuality { Disabled = 1, _2x = 2, _4x = 4, _8x = 8 };
enum class DepthBufferBits { _0 = 0, _24 = 24, _32 = 32 };
enum class ShadowmapBufferBits { _0 = 0, _16 = 16, _24 = 24, _32 = 32 };
enum class ShadowResolution { _256 = 256, _512 = 512, _1024 = 1024, _2048 = 2048, _4096 = 4096 };
enum class LightRenderingMode { Disabled = 0, PerPixel = 1, PerVertex = 2 };

class KalvoRenderPipelineAsset : public engine::RenderPipelineAsset {
public:
    bool isUseKalvoCustomPipeline = true;
    KalvoRenderPipeline* currentActivePipeline = nullptr;
    bool supportsDynamicBatching = true;
    bool lightsUseLinearIntensity = true;
    TonemapMode tonemapMode = TonemapMode::None;
    engine::gpu::Format renderTargetFormat = engine::gpu::Format::R11G11B10F;
    MsaaQuality msaaQuality = MsaaQuality::Disabled;
    DepthBufferBits depthBufferBits = DepthBufferBits::_32;
    engine::gpu::Format defaultDepthTargetFormat = engine::gpu::Format::R16F;
    bool gammaSpaceUI = true;
    bool forceReversedZBuffer = false;
    bool colorGradingDontAffectParticleLayer = true;
    float renderScale = 1;       // cameras that draw the interface or into a texture
    float renderSceneScale = 1;  // the others
    ShadowResolution CharacterShadowReslution = ShadowResolution::_1024;
    ShadowResolution MainLightShadowReslution = ShadowResolution::_4096;
    LightRenderingMode additionalLightsRenderingMode = LightRenderingMode::PerPixel;
    int additionalLightsPerObjectLimit = 4;
    bool lightFalloffSRP = true;
    bool mainLightShadowEnable = true;
    bool softShadow = true;
    ShadowmapBufferBits shadowmapBufferBits = ShadowmapBufferBits::_16;
    int cascadesCount = 1;
    float shadowDepthBias = 0;
    float shadowNormalBias = 0;
    float shadowDistance = 60;
    float MainLightShadowDistance = 0.15f;  // where the first of several cascades ends, as a part of `shadowDistance`
    float OpaqueTextureDawnSample = 0.5f;
    engine::Ref<KalvoPipelineEffectProfile> effectSetting;
    bool UseSrpBatcher = true;
    bool EnablePreZ = false;
    bool QualityEnableSMAA = true;
    bool QualityEnableBloom = true;
    bool QualityEnablePSSR = true;
    bool QualityEnableCloudShadow = true;
    bool QualityEnableDistortion = true;
    bool debugOverDrawEnable = false;

    std::unique_ptr<engine::RenderPipeline> MakePipeline() override;
    std::unique_ptr<KalvoRenderPipeline> CreatePipeline();
    engine::Shader* defaultShader() const;
};
class ForwardRendererPipeAsset : public KalvoRenderPipelineAsset {};

/// What a world draws with when its content brings no asset: our shaders need a little bias and depth copies that are
/// exact (half floats are half a metre off at 20 metres), and a software driver a smaller shadow map and formats that
/// it packs and unpacks quickly.
class DefaultPipelineAsset : public ForwardRendererPipeAsset {
public:
    DefaultPipelineAsset() {
        shadowDepthBias = 0.5f, shadowNormalBias = 0.3f;
        MainLightShadowReslution = ShadowResolution::_2048;
        shadowDistance = 40;
        renderTargetFormat = engine::gpu::Format::R11G11B10F;
        depthBufferBits = DepthBufferBits::_24;
        defaultDepthTargetFormat = engine::gpu::Format::R32F;
    }
};

/// For authoring only.
class KalvoRenderPipelineEditorResources : public engine::Asset {
public:
    engine::Ref<engine::Shader> terrainDetailLitPS, terrainDetailGrassPS, terrainDetailGrassBillboardPS;
    engine::Ref<engine::Material> terrainLit, simpleLit;
};
class KalvoRenderPipelineEditorResourcesAsset : public KalvoRenderPipelineEditorResources {};
