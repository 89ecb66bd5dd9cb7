/*
 * Creates the pipeline for its asset and describes the asset types, the effect profiles and their
 * enums by name. Each description pairs a string with an enum value, or lists fields as pointers
 * to members. Such a list is kept by hand: a renamed field stops the build, but a new one that is
 * not added here goes unnoticed. Types that only derive from another name their base and list no
 * fields of their own.
 */
#include "render/pipeline/render_pipeline_asset.h"

#include "engine/script/describe.h"
#include "render/pipeline/render_pipeline.h"

// The constructor already makes this asset the shared one and chooses the formats. Ownership goes
// to the caller; the asset keeps a plain pointer, which the pipeline's Dispose sets back to null
// if it still points to that pipeline.
std::unique_ptr<KalvoRenderPipeline> KalvoRenderPipelineAsset::CreatePipeline() {
    auto pipeline = std::make_unique<KalvoRenderPipeline>(this);
    currentActivePipeline = pipeline.get();
    return pipeline;
}
// The same creation behind the engine's general interface, so currentActivePipeline is set on this
// way too.
std::unique_ptr<engine::RenderPipeline> KalvoRenderPipelineAsset::MakePipeline() {
    return CreatePipeline();
}
// Looked up by its name at each call and not kept, so the string must match the shader's name
// exactly.
engine::Shader* KalvoRenderPipelineAsset::defaultShader() const {
    return engine::Shader::Find("Kalvo/Standard/SimplePBR");
}

// The strings are what the values are known by outside C++, so renaming one affects whatever
// refers to it by name, even though the code still compiles.
DESCRIBE(TonemapMode) {
    type.Value("ACES", TonemapMode::ACES);
    type.Value("Neutral", TonemapMode::Neutral);
    type.Value("None", TonemapMode::None);
}
// The names keep the underscore of the C++ values, which cannot begin with a digit.
// CreateContextStatus passes the value on as a plain integer, so the numbers behind the names
// matter as well.
DESCRIBE(MsaaQuality) {
    type.Value("Disabled", MsaaQuality::Disabled);
    type.Value("_2x", MsaaQuality::_2x);
    type.Value("_4x", MsaaQuality::_4x);
    type.Value("_8x", MsaaQuality::_8x);
}
// The number behind the value is used too: EnvironmentCheck turns it into an integer to find a
// depth format, with 0 raised to 1.
DESCRIBE(DepthBufferBits) {
    type.Value("_0", DepthBufferBits::_0);
    type.Value("_24", DepthBufferBits::_24);
    type.Value("_32", DepthBufferBits::_32);
}
// _0 and _16 are separate settings here, but EnvironmentCheck picks the same D16 shadow format for
// both.
DESCRIBE(ShadowmapBufferBits) {
    type.Value("_0", ShadowmapBufferBits::_0);
    type.Value("_16", ShadowmapBufferBits::_16);
    type.Value("_24", ShadowmapBufferBits::_24);
    type.Value("_32", ShadowmapBufferBits::_32);
}
// The values are listed one by one, so a further size in the enum needs its own line here.
DESCRIBE(ShadowResolution) {
    type.Value("_256", ShadowResolution::_256);
    type.Value("_512", ShadowResolution::_512);
    type.Value("_1024", ShadowResolution::_1024);
    type.Value("_2048", ShadowResolution::_2048);
    type.Value("_4096", ShadowResolution::_4096);
}
// Two ways of lighting and a way to have none; SetupAdditionalLight knows the two as its perVertex
// flag.
DESCRIBE(LightRenderingMode) {
    type.Value("Disabled", LightRenderingMode::Disabled);
    type.Value("PerPixel", LightRenderingMode::PerPixel);
    type.Value("PerVertex", LightRenderingMode::PerVertex);
}
// This enum and the next two are declared beside the effect profile, but described here with the
// pipeline's own, ahead of the profile that uses them.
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
// Formats are not listed by hand but counted from 0 up to and including D32FS8, with their names
// taken from NameOf. This needs the enum to run without gaps, and a format added after D32FS8
// would be left out until the bound is moved.
DESCRIBE(engine::gpu::Format) {
    type.Name("engine.PixelFormat");
    for (int i = 0; i <= int(engine::gpu::Format::D32FS8); ++i)
        type.Value(engine::gpu::NameOf(engine::gpu::Format(i)), engine::gpu::Format(i));
}

// The order of the fields here is independent of their order in the class. Most of the values are
// settings that passes read; the formats, the bit depths and the batcher switch are read by
// EnvironmentCheck when a pipeline is constructed, so a later change to them takes effect with the
// next such check.
DESCRIBE(KalvoRenderPipelineAsset) {
    type.Base<engine::RenderPipelineAsset>();
    type.Summary("Settings of the render pipeline.");
    type.Fields<&KalvoRenderPipelineAsset::isUseKalvoCustomPipeline, &KalvoRenderPipelineAsset::supportsDynamicBatching,
                &KalvoRenderPipelineAsset::lightsUseLinearIntensity, &KalvoRenderPipelineAsset::tonemapMode,
                &KalvoRenderPipelineAsset::renderTargetFormat, &KalvoRenderPipelineAsset::msaaQuality,
                &KalvoRenderPipelineAsset::depthBufferBits, &KalvoRenderPipelineAsset::defaultDepthTargetFormat,
                &KalvoRenderPipelineAsset::gammaSpaceUI, &KalvoRenderPipelineAsset::forceReversedZBuffer,
                &KalvoRenderPipelineAsset::colorGradingDontAffectParticleLayer, &KalvoRenderPipelineAsset::renderScale,
                &KalvoRenderPipelineAsset::renderSceneScale, &KalvoRenderPipelineAsset::CharacterShadowReslution,
                &KalvoRenderPipelineAsset::MainLightShadowReslution,
                &KalvoRenderPipelineAsset::additionalLightsRenderingMode,
                &KalvoRenderPipelineAsset::additionalLightsPerObjectLimit, &KalvoRenderPipelineAsset::lightFalloffSRP,
                &KalvoRenderPipelineAsset::mainLightShadowEnable, &KalvoRenderPipelineAsset::softShadow,
                &KalvoRenderPipelineAsset::shadowmapBufferBits, &KalvoRenderPipelineAsset::cascadesCount,
                &KalvoRenderPipelineAsset::shadowDepthBias, &KalvoRenderPipelineAsset::shadowNormalBias,
                &KalvoRenderPipelineAsset::shadowDistance, &KalvoRenderPipelineAsset::MainLightShadowDistance,
                &KalvoRenderPipelineAsset::OpaqueTextureDawnSample, &KalvoRenderPipelineAsset::effectSetting,
                &KalvoRenderPipelineAsset::UseSrpBatcher, &KalvoRenderPipelineAsset::EnablePreZ,
                &KalvoRenderPipelineAsset::QualityEnableSMAA, &KalvoRenderPipelineAsset::QualityEnableBloom,
                &KalvoRenderPipelineAsset::QualityEnablePSSR, &KalvoRenderPipelineAsset::QualityEnableCloudShadow,
                &KalvoRenderPipelineAsset::QualityEnableDistortion, &KalvoRenderPipelineAsset::debugOverDrawEnable,
                &KalvoRenderPipelineAsset::meshError>();
}
DESCRIBE(ForwardRendererPipeAsset) {
    type.Base<KalvoRenderPipelineAsset>();
}
// Has a name of its own instead of the C++ one, and reaches the pipeline asset's description
// through two steps: ForwardRendererPipeAsset and then KalvoRenderPipelineAsset.
DESCRIBE(DefaultPipelineAsset) {
    type.Name("engine.DefaultPipeline");
    type.Base<ForwardRendererPipeAsset>();
}

// Covers every field of the profile, with each grading switch next to the vector it belongs to,
// unlike in the class, where the vectors and the switches are declared apart. For a new effect,
// both its switch and its values have to be added.
DESCRIBE(KalvoPipelineEffectProfile) {
    type.Base<engine::Asset>();
    type.Summary("Post effects of a camera.");
    type.Fields<&KalvoPipelineEffectProfile::bloomEnable, &KalvoPipelineEffectProfile::bloomThreshold,
                &KalvoPipelineEffectProfile::bloomIntensity, &KalvoPipelineEffectProfile::bloomWeights,
                &KalvoPipelineEffectProfile::bloomScale, &KalvoPipelineEffectProfile::bloomScatter,
                &KalvoPipelineEffectProfile::bloomTint, &KalvoPipelineEffectProfile::distortionEnable,
                &KalvoPipelineEffectProfile::distortionInView, &KalvoPipelineEffectProfile::distortStrength,
                &KalvoPipelineEffectProfile::sunShaftEnable, &KalvoPipelineEffectProfile::sunShaftIntensity,
                &KalvoPipelineEffectProfile::sunShaftSampleStep, &KalvoPipelineEffectProfile::sunShaftDownSample,
                &KalvoPipelineEffectProfile::sunShaftColor, &KalvoPipelineEffectProfile::ssaoType,
                &KalvoPipelineEffectProfile::ssaoNosie, &KalvoPipelineEffectProfile::ssaoSampleKernelRadius,
                &KalvoPipelineEffectProfile::ssaoSampleKernelCount, &KalvoPipelineEffectProfile::ssaoDownSample,
                &KalvoPipelineEffectProfile::ssaoBlurRadius, &KalvoPipelineEffectProfile::ssaoOnlyShowAO,
                &KalvoPipelineEffectProfile::hbaoRadius, &KalvoPipelineEffectProfile::hbaoMaxRadiusPixels,
                &KalvoPipelineEffectProfile::hbaoDownSample, &KalvoPipelineEffectProfile::hbaoBias,
                &KalvoPipelineEffectProfile::hbaoIntensity, &KalvoPipelineEffectProfile::cloudShadowEnable,
                &KalvoPipelineEffectProfile::cloudShadowTex, &KalvoPipelineEffectProfile::cloudShadowUVSpeed,
                &KalvoPipelineEffectProfile::cloudShadowUVTiling, &KalvoPipelineEffectProfile::cloudShadowIntensity,
                &KalvoPipelineEffectProfile::cloudShadowDownSample, &KalvoPipelineEffectProfile::cloudShadowColor,
                &KalvoPipelineEffectProfile::exposure, &KalvoPipelineEffectProfile::lift,
                &KalvoPipelineEffectProfile::useLift, &KalvoPipelineEffectProfile::gamma,
                &KalvoPipelineEffectProfile::useGamma, &KalvoPipelineEffectProfile::gain,
                &KalvoPipelineEffectProfile::useGain, &KalvoPipelineEffectProfile::offset,
                &KalvoPipelineEffectProfile::useOffset, &KalvoPipelineEffectProfile::colorCurves,
                &KalvoPipelineEffectProfile::isGrassOpen, &KalvoPipelineEffectProfile::isSceneGray,
                &KalvoPipelineEffectProfile::planeSSREnable, &KalvoPipelineEffectProfile::pssrComputeShader,
                &KalvoPipelineEffectProfile::planeHeightOfPSSR, &KalvoPipelineEffectProfile::bgColorOfPSSR,
                &KalvoPipelineEffectProfile::fixZFight, &KalvoPipelineEffectProfile::aaSetting,
                &KalvoPipelineEffectProfile::smaaAreaTex, &KalvoPipelineEffectProfile::smaaSearchTex,
                &KalvoPipelineEffectProfile::antialiasingQuality>();
}
// Described separately although it adds no fields, so that the type can be told from its base by
// name.
DESCRIBE(PostProcessingAsset) {
    type.Base<KalvoPipelineEffectProfile>();
}

// A plain asset with five fields and no link to the pipeline asset's description.
DESCRIBE(KalvoRenderPipelineEditorResources) {
    type.Base<engine::Asset>();
    type.Fields<&KalvoRenderPipelineEditorResources::terrainDetailLitPS,
                &KalvoRenderPipelineEditorResources::terrainDetailGrassPS,
                &KalvoRenderPipelineEditorResources::terrainDetailGrassBillboardPS,
                &KalvoRenderPipelineEditorResources::terrainLit, &KalvoRenderPipelineEditorResources::simpleLit>();
}
// Repeats the pattern of the types above: a derived type that contributes only itself, so changes
// to the fields belong in the description of its base.
DESCRIBE(KalvoRenderPipelineEditorResourcesAsset) {
    type.Base<KalvoRenderPipelineEditorResources>();
}
