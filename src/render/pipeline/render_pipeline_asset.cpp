#include "render/pipeline/render_pipeline_asset.h"

#include "engine/script/describe.h"
#include "render/pipeline/render_pipeline.h"

std::unique_ptr<KalvoRenderPipeline> KalvoRenderPipelineAsset::CreatePipeline() {
    auto pipeline = std::make_unique<KalvoRenderPipeline>(this);
    currentActivePipeline = pipeline.get();
    return pipeline;
}
std::unique_ptr<engine::RenderPipeline> KalvoRenderPipelineAsset::MakePipeline() {
    return CreatePipeline();
}
engine::Shader* KalvoRenderPipelineAsset::defaultShader() const {
    return engine::Shader::Find("Kalvo/Standard/SimplePBR");
}

DESCRIBE(TonemapMode) {
    type.Value("ACES", TonemapMode::ACES);
    type.Value("Neutral", TonemapMode::Neutral);
    type.Value("None", TonemapMode::None);
}
DESCRIBE(MsaaQuality) {
    type.Value("Disabled", MsaaQuality::Disabled);
    type.Value("_2x", MsaaQuality::_2x);
    type.Value("_4x", MsaaQuality::_4x);
    type.Value("_8x", MsaaQuality::_8x);
}
DESCRIBE(DepthBufferBits) {
    type.Value("_0", DepthBufferBits::_0);
    type.Value("_24", DepthBufferBits::_24);
    type.Value("_32", DepthBufferBits::_32);
}
DESCRIBE(ShadowmapBufferBits) {
    type.Value("_0", ShadowmapBufferBits::_0);
    type.Value("_16", ShadowmapBufferBits::_16);
    type.Value("_24", ShadowmapBufferBits::_24);
    type.Value("_32", ShadowmapBufferBits::_32);
}
DESCRIBE(ShadowResolution) {
    type.Value("_256", ShadowResolution::_256);
    type.Value("_512", ShadowResolution::_512);
    type.Value("_1024", ShadowResolution::_1024);
    type.Value("_2048", ShadowResolution::_2048);
    type.Value("_4096", ShadowResolution::_4096);
}
DESCRIBE(LightRenderingMode) {
    type.Value("Disabled", LightRenderingMode::Disabled);
    type.Value("PerPixel", LightRenderingMode::PerPixel);
    type.Value("PerVertex", LightRenderingMode::PerVertex);
}
DESCRIBE(SSAOType) {
    type.Value("Disabled", SSAOType::Disabled);
    type.Value("LearnOpengl", SSAOType::LearnOpengl);
    type.Value("HBAO", SSAOType::HBAO);
}
DESCRIBE(AASetting) {
    type.Value("Disabled", AASetting::Disabled);
    type.Value("FXAA", AASetting::FXAA);
    type.Value("SMAA", AASetting::SMAA);
}
DESCRIBE(AntialiasingQuality) {
    type.Value("Low", AntialiasingQuality::Low);
    type.Value("Medium", AntialiasingQuality::Medium);
    type.Value("High", AntialiasingQuality::High);
}
DESCRIBE(engine::gpu::Format) {
    type.Name("engine.PixelFormat");
    for (int i = 0; i <= int(engine::gpu::Format::D32FS8); ++i)
        type.Value(engine::gpu::NameOf(engine::gpu::Format(i)), engine::gpu::Format(i));
}

#define ASSET_FIELD(name) type.Field<&KalvoRenderPipelineAsset::name>(#name)
DESCRIBE(KalvoRenderPipelineAsset) {
    type.Base<engine::RenderPipelineAsset>();
    type.Summary("Settings of the render pipeline.");
    ASSET_FIELD(isUseKalvoCustomPipeline), ASSET_FIELD(supportsDynamicBatching), ASSET_FIELD(lightsUseLinearIntensity);
    ASSET_FIELD(tonemapMode), ASSET_FIELD(renderTargetFormat), ASSET_FIELD(msaaQuality), ASSET_FIELD(depthBufferBits);
    ASSET_FIELD(defaultDepthTargetFormat), ASSET_FIELD(gammaSpaceUI), ASSET_FIELD(forceReversedZBuffer);
    ASSET_FIELD(colorGradingDontAffectParticleLayer), ASSET_FIELD(renderScale), ASSET_FIELD(renderSceneScale);
    ASSET_FIELD(CharacterShadowReslution), ASSET_FIELD(MainLightShadowReslution),
        ASSET_FIELD(additionalLightsRenderingMode);
    ASSET_FIELD(additionalLightsPerObjectLimit), ASSET_FIELD(lightFalloffSRP), ASSET_FIELD(mainLightShadowEnable);
    ASSET_FIELD(softShadow), ASSET_FIELD(shadowmapBufferBits), ASSET_FIELD(cascadesCount), ASSET_FIELD(shadowDepthBias);
    ASSET_FIELD(shadowNormalBias), ASSET_FIELD(shadowDistance), ASSET_FIELD(MainLightShadowDistance);
    ASSET_FIELD(OpaqueTextureDawnSample), ASSET_FIELD(effectSetting), ASSET_FIELD(UseSrpBatcher),
        ASSET_FIELD(EnablePreZ);
    ASSET_FIELD(QualityEnableSMAA), ASSET_FIELD(QualityEnableBloom), ASSET_FIELD(QualityEnablePSSR);
    ASSET_FIELD(QualityEnableCloudShadow), ASSET_FIELD(QualityEnableDistortion), ASSET_FIELD(debugOverDrawEnable),
        ASSET_FIELD(meshError);
}
#undef ASSET_FIELD
DESCRIBE(ForwardRendererPipeAsset) {
    type.Base<KalvoRenderPipelineAsset>();
}
DESCRIBE(DefaultPipelineAsset) {
    type.Name("engine.DefaultPipeline");
    type.Base<ForwardRendererPipeAsset>();
}

#define PROFILE_FIELD(name) type.Field<&KalvoPipelineEffectProfile::name>(#name)
DESCRIBE(KalvoPipelineEffectProfile) {
    type.Base<engine::Asset>();
    type.Summary("Post effects of a camera.");
    PROFILE_FIELD(bloomEnable), PROFILE_FIELD(bloomThreshold), PROFILE_FIELD(bloomIntensity),
        PROFILE_FIELD(bloomWeights);
    PROFILE_FIELD(bloomScale), PROFILE_FIELD(bloomScatter), PROFILE_FIELD(bloomTint), PROFILE_FIELD(distortionEnable);
    PROFILE_FIELD(distortionInView), PROFILE_FIELD(distortStrength), PROFILE_FIELD(sunShaftEnable),
        PROFILE_FIELD(sunShaftIntensity);
    PROFILE_FIELD(sunShaftSampleStep), PROFILE_FIELD(sunShaftDownSample), PROFILE_FIELD(sunShaftColor),
        PROFILE_FIELD(ssaoType);
    PROFILE_FIELD(ssaoNosie), PROFILE_FIELD(ssaoSampleKernelRadius), PROFILE_FIELD(ssaoSampleKernelCount);
    PROFILE_FIELD(ssaoDownSample), PROFILE_FIELD(ssaoBlurRadius), PROFILE_FIELD(ssaoOnlyShowAO),
        PROFILE_FIELD(hbaoRadius);
    PROFILE_FIELD(hbaoMaxRadiusPixels), PROFILE_FIELD(hbaoDownSample), PROFILE_FIELD(hbaoBias),
        PROFILE_FIELD(hbaoIntensity);
    PROFILE_FIELD(cloudShadowEnable), PROFILE_FIELD(cloudShadowTex), PROFILE_FIELD(cloudShadowUVSpeed),
        PROFILE_FIELD(cloudShadowUVTiling);
    PROFILE_FIELD(cloudShadowIntensity), PROFILE_FIELD(cloudShadowDownSample), PROFILE_FIELD(cloudShadowColor),
        PROFILE_FIELD(exposure);
    PROFILE_FIELD(lift), PROFILE_FIELD(useLift), PROFILE_FIELD(gamma), PROFILE_FIELD(useGamma), PROFILE_FIELD(gain),
        PROFILE_FIELD(useGain);
    PROFILE_FIELD(offset), PROFILE_FIELD(useOffset), PROFILE_FIELD(colorCurves), PROFILE_FIELD(isGrassOpen),
        PROFILE_FIELD(isSceneGray);
    PROFILE_FIELD(planeSSREnable), PROFILE_FIELD(pssrComputeShader), PROFILE_FIELD(planeHeightOfPSSR),
        PROFILE_FIELD(bgColorOfPSSR);
    PROFILE_FIELD(fixZFight), PROFILE_FIELD(aaSetting), PROFILE_FIELD(smaaAreaTex), PROFILE_FIELD(smaaSearchTex),
        PROFILE_FIELD(antialiasingQuality);
}
#undef PROFILE_FIELD
DESCRIBE(PostProcessingAsset) {
    type.Base<KalvoPipelineEffectProfile>();
}

DESCRIBE(KalvoRenderPipelineEditorResources) {
    type.Base<engine::Asset>();
    type.Fields<&KalvoRenderPipelineEditorResources::terrainDetailLitPS,
                &KalvoRenderPipelineEditorResources::terrainDetailGrassPS,
                &KalvoRenderPipelineEditorResources::terrainDetailGrassBillboardPS,
                &KalvoRenderPipelineEditorResources::terrainLit, &KalvoRenderPipelineEditorResources::simpleLit>();
}
DESCRIBE(KalvoRenderPipelineEditorResourcesAsset) {
    type.Base<KalvoRenderPipelineEditorResources>();
}
