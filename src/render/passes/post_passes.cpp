/*
 * Works on the finished picture: darkens it by occlusion and cloud shadows, builds a bloom
 * pyramid, bakes a table of graded colours, finds edges, and leaves one last draw to put the
 * pieces together. The parts meet in shader globals, in the uber material and in
 * `status.bloomRTId`, so bloom, grading and edge smoothing have to run before `UberPass`.
 * Temporary targets that a later pass still reads are held until `FrameCleanup`. The random
 * kernel, the table and the smoothing values outlive a frame and are made anew only when what they
 * come from changes.
 */
#include "render/passes/post_passes.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/scene/world.h"
#include "render/pipeline/render_pipeline_asset.h"
#include "render/pipeline/scriptable_render.h"

using engine::mat4;
using engine::RenderContext;
using engine::vec2;
using engine::vec3;
using engine::vec4;
using engine::gpu::Filter;
using engine::gpu::Format;
using engine::gpu::Name;

// --- ambient occlusion -----------------------------------------------------------------------------------------------

static const Name aoTex{"_AOTex"}, aoBlurRadius{"_BlurRadius"};

void SSAOPass::Excute(RenderContext&, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile || profile->ssaoType == SSAOType::Disabled) return;
    if (profile->ssaoType == SSAOType::LearnOpengl)
        Sampled(status, *profile);
    else
        Horizon(status, *profile);
}
// Each step of the shift halves the size: 1920 by 1080 with a shift of 1 gives 960 by 540. The
// clamp is needed because shifting by a negative count is undefined, and a side never falls below
// one pixel.
void SSAOPass::Allocate(RenderTargetHandle& target, const ContextStatus& status, int shift) {
    auto desc = status.targetDescriptor;
    desc.format = Format::R8;
    desc.samples = 1;
    shift = std::clamp(shift, 0, 12);
    desc.width = std::max(desc.width >> shift, 1), desc.height = std::max(desc.height >> shift, 1);
    target.GetTemporaryRT(*cmd, desc, Filter::Bilinear);
}

// The random points are kept from frame to frame and drawn again only for a new count; fresh ones
// each time would make the shading flicker. The raw occlusion goes to `result_` and is blurred by
// way of `other_`.
void SSAOPass::Sampled(ContextStatus& status, KalvoPipelineEffectProfile& profile) {
    static const Name noise{"_NoiseTex"}, height{"Height"}, width{"Width"}, inverse{"_InverseProjectionMatrix"},
        kernel{"_SampleKernelArray"}, count{"_SampleKernelCount"}, radius{"_SampleKeneralRadius"};
    constexpr int kMost = 128;  // as many as the shader's array has
    int wanted = std::clamp(profile.ssaoSampleKernelCount, 0, kMost);
    if (wanted != profile.ssaoSampleKernelCount && !complained_) {
        complained_ = true;
        engine::Warn("{}: ssaoSampleKernelCount is {}; {} are used", profile.Describe(), profile.ssaoSampleKernelCount,
                     wanted);
    }
    if (int(kernel_.size()) != wanted) {
        kernel_.clear();
        for (int i = 0; i < wanted; ++i) {
            auto part = [](float least) { return engine::TheRandom().Float(least, 1); };
            vec4 sample(part(-1), part(-1), part(0), 1);
            // The square crowds the points towards the centre. With 64 points, number 32 has t =
            // 0.5 and is scaled by 0.01 + 0.99 * 0.25 = 0.2575; number 0 still gets 0.01, so none
            // shrinks to nothing.
            float t = float(i) / float(wanted);
            kernel_.push_back(glm::normalize(sample) * engine::Lerp(0.01f, 1.0f, t * t));
        }
    }
    Allocate(result_, status, profile.ssaoDownSample);
    // The same clamp as in `Allocate`: the size told to the shader has to be that of the target.
    int shift = std::clamp(profile.ssaoDownSample, 0, 12);
    cmd->SetGlobalTexture(noise, profile.ssaoNosie ? engine::TargetId(*profile.ssaoNosie) : engine::TargetId());
    cmd->SetGlobalFloat(height, float(std::max(status.targetDescriptor.height >> shift, 1)));
    cmd->SetGlobalFloat(width, float(std::max(status.targetDescriptor.width >> shift, 1)));
    cmd->SetGlobalMatrix(inverse, glm::inverse(status.projectionMatrix));
    if (!kernel_.empty()) cmd->SetGlobalVectors(kernel, kernel_);
    cmd->SetGlobalFloat(count, float(kernel_.size()));
    cmd->SetGlobalFloat(radius, profile.ssaoSampleKernelRadius);
    auto* material = CoreUtils::ssaoMat();
    Blit(renderer->colorTarget().Identifier(), result_.Identifier(), material, 0);
    Allocate(other_, status, profile.ssaoDownSample);
    Blur(profile.ssaoBlurRadius, material);
    Show(status, profile.ssaoOnlyShowAO, result_, material);
    other_.ReleaseTemporaryRT(*cmd);
}

void SSAOPass::Horizon(ContextStatus& status, KalvoPipelineEffectProfile& profile) {
    static const Name radius{"_Radius"}, bias{"_AngleBias"}, intensity{"_AOIntensity"}, most{"_MaxRadiusPixels"},
        toView{"_ScreenToView"};
    Allocate(result_, status, profile.hbaoDownSample);
    float t = std::tan(glm::radians(renderer->camera->fieldOfView) / 2), height = status.pixelRect.height;
    // The floor keeps the division by the squared radius below away from zero.
    float reach = std::max(profile.hbaoRadius, 0.0001f);
    // `height / (2 * t)` is how many pixels one unit covers at distance 1: at 60 degrees and 1080
    // lines, 1080 / 1.155 = 935. A reach of 1 then gives 935 * 0.25 = 234 and -1.
    cmd->SetGlobalVector(radius, {reach * 0.5f * (height / (2 * t)) * 0.5f, -1 / (reach * reach), 0, 0});
    cmd->SetGlobalFloat(bias, profile.hbaoBias);
    cmd->SetGlobalFloat(intensity, profile.hbaoIntensity);
    cmd->SetGlobalFloat(most, profile.hbaoMaxRadiusPixels);
    float u = t * status.pixelRect.width / std::max(height, 1.0f);
    auto* material = CoreUtils::hbaoMat();
    material->SetVector(toView, {2 * u, -2 * u, -u, u});
    Blit(renderer->colorTarget().Identifier(), result_.Identifier(), material, 0);
    Allocate(other_, status, profile.hbaoDownSample);
    Blur(profile.ssaoBlurRadius, material);
    Show(status, profile.ssaoOnlyShowAO, result_, material);
    other_.ReleaseTemporaryRT(*cmd);
}

/// Along x, then along y.
void SSAOPass::Blur(float radius, engine::Material* material) {
    // Commands run in order, so each draw sees the direction set just before it. After the second
    // one the outcome is back in `result_`, where `Show` expects it.
    cmd->SetGlobalVector(aoBlurRadius, {radius, 0, 0, 0});
    Blit(result_.Identifier(), other_.Identifier(), material, 1);
    cmd->SetGlobalVector(aoBlurRadius, {0, radius, 0, 0});
    Blit(other_.Identifier(), result_.Identifier(), material, 1);
}

// Both occlusion materials have to keep to one numbering: pass 0 works the occlusion out, 1 blurs
// it, 2 lays it over the picture and 3 shows it alone.
void SSAOPass::Show(ContextStatus& status, bool onlyOcclusion, const RenderTargetHandle& occlusion,
                    engine::Material* material) {
    cmd->SetGlobalTexture(aoTex, occlusion.Identifier());
    Commit();
    if (onlyOcclusion) {
        Blit(occlusion.Identifier(), renderer->colorTarget().Identifier(), material, 3);  // a plain copy would be red
        // The blit above went straight into the picture, past the renderer, so the renderer's
        // targets are bound again for whoever draws next.
        renderer->ReSetRenderTarget(false, false);
    } else {
        renderer->FullScreenBlit(status, material, 2);
    }
}
void SSAOPass::FrameCleanup() {
    result_.ReleaseTemporaryRT(*cmd);
    other_.ReleaseTemporaryRT(*cmd);
}

// --- clouds ----------------------------------------------------------------------------------------------------------

void CloudShadowPass::Excute(RenderContext& context, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile || !profile->cloudShadowEnable) return;
    static const Name corners{"_FrustumCornersRay"}, cloud{"_CloudTex"}, intensity{"_CloudShadowIntensity"},
        color{"_ShadowColor"}, factor{"_CloudFactor"}, result{"_CloudShadowTex"};
    auto desc = status.targetDescriptor;
    int shift = std::clamp(profile->cloudShadowDownSample, 0, 12);
    desc.format = Format::R8;
    desc.samples = 1;
    desc.width = std::max(desc.width >> shift, 1), desc.height = std::max(desc.height >> shift, 1);
    mask_.GetTemporaryRT(*cmd, desc, Filter::Bilinear);

    auto& camera = *renderer->camera;
    float near = std::max(camera.nearPlane, 0.001f), h = near * std::tan(glm::radians(camera.fieldOfView) / 2);
    vec3 right = camera.GetTransform().Right() * (h * camera.Aspect()), up = camera.GetTransform().Up() * h,
         ahead = camera.GetTransform().Forward() * near;
    // The four corners are equally far away, so one scale serves them all. It turns a normalized
    // corner into the corner divided by `near`, a ray that advances by 1 along the view; times a
    // distance along the view it is the offset from the camera. A corner 0.45 away with `near` at
    // 0.3 gives 1.5.
    float scale = glm::length(ahead + up - right) / near;
    auto ray = [&](vec3 corner) { return vec4(engine::Normalized(corner) * scale, 0); };
    mat4 rows(1);
    // Bottom left, bottom right, top right, top left. glm's index picks a column, so the rays
    // become rows only by the transpose below.
    rows[0] = ray(ahead - up - right), rows[1] = ray(ahead + right - up), rows[2] = ray(ahead + right + up),
    rows[3] = ray(ahead + up - right);
    cmd->SetGlobalMatrix(corners, glm::transpose(rows));
    // Without a picture the sky is clear.
    cmd->SetGlobalTexture(cloud, profile->cloudShadowTex ? profile->cloudShadowTex->Gpu()
                                                         : engine::Graphics::Current().Shaders().Plain(
                                                               engine::gpu::TextureKind::Flat, "black"));
    cmd->SetGlobalFloat(intensity, profile->cloudShadowIntensity);
    cmd->SetGlobalColor(color, profile->cloudShadowColor);
    // The texture repeats: whole turns are dropped before they cost precision.
    double time = context.GetWorld().clock.time;
    // The product is taken in double: 36000.5 seconds at a speed of 0.1 make 3600.05, of which
    // 0.05 stays. A negative speed leaves a negative rest, and the repeating texture reads -0.05
    // like 0.95.
    auto drift = [&](float speed) { return float(std::fmod(time * double(speed), 1.0)); };
    cmd->SetGlobalVector(factor, {drift(profile->cloudShadowUVSpeed.x), drift(profile->cloudShadowUVSpeed.y),
                                  profile->cloudShadowUVTiling.x, profile->cloudShadowUVTiling.y});
    Blit(renderer->colorTarget().Identifier(), mask_.Identifier(), CoreUtils::cloudShaodwMat(), 0);
    cmd->SetGlobalTexture(result, mask_.Identifier());
    Commit();
    renderer->FullScreenBlit(status, CoreUtils::cloudShaodwMat(), 1);
}
void CloudShadowPass::FrameCleanup() {
    mask_.ReleaseTemporaryRT(*cmd);
}

// --- bloom -----------------------------------------------------------------------------------------------------------

static const Name postTint{"_Tint"};

// Takes the brightness out of the tint and leaves its hue; the strength travels apart, in the
// fourth component of `_Tint`. A grey of 0.5 is 0.214 in linear light and becomes white. Black has
// no luminance to divide by and counts as white.
vec3 DrawBloomPass::NormalizedTint(engine::Color tint) {
    vec4 linear = ColorUtils::SrgbToLinear({tint.r, tint.g, tint.b, 1});
    float luminance = ColorUtils::Luminance(linear);
    return luminance > 0 ? vec3(linear) / luminance : vec3(1);
}

void DrawBloomPass::Excute(RenderContext&, ContextStatus& status) {
    auto* profile = status.effectSetting;
    // Cleared before the test, so that a run that draws nothing leaves no target for `UberPass` to
    // read.
    status.bloomRTId = {};
    if (!profile || !profile->bloomEnable || !Asset().QualityEnableBloom || !CoreUtils::bloomMat()->Works()) return;
    static const Name params{"_Params"}, weights{"_Weights"};
    float threshold = engine::gpu::SrgbToLinear(status.bloom.x), knee = threshold * 0.5f;
    auto desc = status.targetDescriptor;
    desc.samples = 1;
    // What would shine at half the picture's size is the picture itself: see the uber shader.
    desc.width = std::max(desc.width / 4, 1), desc.height = std::max(desc.height / 4, 1);
    levels_[0].GetTemporaryRT(*cmd, desc, Filter::Bilinear);
    int top = 0;
    for (int k = 1; k <= 4; ++k) {
        // Each level is sized from the one before it, and a higher scale shrinks it more. From 480
        // by 270 a scale of 0.5 gives a factor of 0.745, hence 357 by 201.
        float factor = engine::Lerp(0.99f, 0.5f, profile->bloomScale[k - 1]);
        desc.width = int(factor * float(desc.width)), desc.height = int(factor * float(desc.height));
        // The first level that is too small or has no weight ends the chain. Later ones are left
        // out whatever their weights, since each is made from its forerunner.
        if (desc.width < 2 || desc.height < 2 || profile->bloomWeights[k - 1] <= 0) break;
        levels_[top = k].GetTemporaryRT(*cmd, desc, Filter::Bilinear);
    }
    cmd->SetGlobalVector(params, {profile->bloomScatter, 65472, threshold, knee});
    cmd->SetGlobalVector(postTint, vec4(NormalizedTint(profile->bloomTint), status.bloom.y));
    cmd->SetGlobalVector(weights, profile->bloomWeights);
    auto* material = CoreUtils::bloomMat();
    Blit(renderer->colorTarget().Identifier(), levels_[0].Identifier(), material, 0);
    for (int k = 1; k <= top; ++k) Blit(levels_[k - 1].Identifier(), levels_[k].Identifier(), material, k);
    // The way back starts at the smallest level: 4 into 3, 3 into 2, and so on until everything
    // has reached level 0. When `top` is 0, both loops do nothing.
    for (int k = top; k >= 1; --k) Blit(levels_[k].Identifier(), levels_[k - 1].Identifier(), material, 5);
    status.bloomRTId = levels_[0].Identifier();
}
void DrawBloomPass::FrameCleanup() {
    for (auto& level : levels_) level.ReleaseTemporaryRT(*cmd);
}

// --- grading ---------------------------------------------------------------------------------------------------------

void DrawColorAdjustPass::Excute(RenderContext&, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile) return;
    static const Name scaleOffset{"_LutScaleOffset"}, table{KeywordStrings::_InternalLut};
    // 1024 by 32 is a cube of 32 steps a side, laid out flat as 32 squares in a row.
    if (!own_) {
        own_ = engine::Texture::MakeTarget(
            {.width = 1024, .height = 32, .format = CoreUtils::colorFormat, .name = KeywordStrings::_InternalLut});
        lut = RenderTargetHandle(own_.Get());
        bakedFrom_ = 0;
    }
    size_t wanted = ColorGradingLutBuilder::Fingerprint(*profile, Asset().tonemapMode);
    if (status.needReBuildLut && wanted != bakedFrom_) {
        // Noted before it is known whether the shader works: a broken one is not tried again until
        // a setting changes.
        bakedFrom_ = wanted;
        auto* material = CoreUtils::lutBuilderMat();
        ColorGradingLutBuilder::Build(*material, *profile, Asset().tonemapMode);
        baked_ = material->Works();
        neutral_ = baked_ && ColorGradingLutBuilder::IsNeutral(*profile);
        if (baked_) cmd->Blit({}, engine::TargetId(*own_), material, 0);
        Commit();
        renderer->ReSetRenderTarget(false, false);
    }
    // With neutral settings the uber shader works out the tone curve itself. Otherwise both curves
    // are off there, because the table already contains the curve and it would be applied twice.
    ColorGradingLutBuilder::ChooseCurve(*CoreUtils::uberMat(), neutral_ ? Asset().tonemapMode : TonemapMode::None);
    CoreUtils::uberMat()->EnableKeyword(KeywordStrings::COLOR_NEUTRAL, neutral_);
    cmd->SetGlobalTexture(table, engine::TargetId(*own_));
    // The third component is the last step of the 32, or 0 when there is no table. Exposure counts
    // in stops, so 1 doubles the light; it is applied outside the table, and changing it bakes
    // nothing.
    cmd->SetGlobalVector(scaleOffset, {1.0f / 1024, 1.0f / 32, baked_ ? 31 : 0, std::exp2(profile->exposure)});
}
// All instances share `lut`. It is emptied only while it still points at this one's table, not
// when a newer instance has put its own there.
void DrawColorAdjustPass::Dispose() {
    if (lut.rt == own_) lut = {};
    DestroyNow(own_.Get());
}

bool ColorGradingLutBuilder::IsNeutral(const KalvoPipelineEffectProfile& p) {
    return !p.useLift && !p.useGamma && !p.useGain && !p.colorCurves.activeFlag;
}
// Both keywords are set on each call, so that the curve chosen before goes off; `None` leaves
// neither on.
void ColorGradingLutBuilder::ChooseCurve(engine::Material& material, TonemapMode tonemap) {
    material.EnableKeyword("_TONEMAP_ACES", tonemap == TonemapMode::ACES);
    material.EnableKeyword("_TONEMAP_NEUTRAL", tonemap == TonemapMode::Neutral);
}
size_t ColorGradingLutBuilder::Fingerprint(KalvoPipelineEffectProfile& p, TonemapMode tonemap) {
    size_t hash = 1469598103934665603u;
    auto add = [&](float value) { hash = (hash ^ std::hash<float>()(value)) * 1099511628211u; };
    // A group that is off adds only its switch: moving a disabled lift bakes nothing.
    auto vector = [&](bool on, vec4 v) {
        add(on);
        for (int i = 0; on && i < 4; ++i) add(v[i]);
    };
    add(float(tonemap) + 1);
    vector(p.useLift, p.lift), vector(p.useGamma, p.gamma), vector(p.useGain, p.gain);
    auto& c = p.colorCurves;
    for (TextureCurve* curve :
         {&c.Master(), &c.Red(), &c.Green(), &c.Blue(), &c.HueVsHue(), &c.HueVsSat(), &c.SatVsSat(), &c.LumVsSat()}) {
        add(curve->m_ZeroValue);
        for (auto& key : curve->m_Curve.keys) add(key.time), add(key.value), add(key.inTangent), add(key.outTangent);
    }
    // The lowest bit keeps the hash from being 0, which `bakedFrom_` uses for a table never baked.
    return hash | 1;
}

// Only lift, gamma, gain, the colour curves and the tone curve come from outside. The shader's
// other inputs have no setting in the profile and get fixed values here.
void ColorGradingLutBuilder::Build(engine::Material& m, KalvoPipelineEffectProfile& p, TonemapMode tonemap) {
    static const Name params{"_Lut_Params"}, balance{"_ColorBalance"}, filter{"_ColorFilter"}, red{"_ChannelMixerRed"},
        green{"_ChannelMixerGreen"}, blue{"_ChannelMixerBlue"}, hueSatCon{"_HueSatCon"}, lift{"_Lift"}, gamma{"_Gamma"},
        gain{"_Gain"}, shadows{"_Shadows"}, midtones{"_Midtones"}, highlights{"_Highlights"}, limits{"_ShaHiLimits"},
        splitShadows{"_SplitShadows"}, splitHighlights{"_SplitHighlights"};
    // Taking off half a texel and stretching by 32 / 31 makes the steps reach both ends: the last
    // row's centre, 31.5 / 32, less 0.5 / 32 is 31 / 32, and times 32 / 31 it is 1.
    m.SetVector(params, {32, 0.5f / 1024, 0.5f / 32, 32.0f / 31});
    m.SetVector(balance, vec4(ColorUtils::ColorBalanceToLMSCoeffs(0, 0), 0));
    m.SetVector(filter, vec4(1));
    m.SetVector(red, {1, 0, 0, 0});
    m.SetVector(green, {0, 1, 0, 0});
    m.SetVector(blue, {0, 0, 1, 0});
    m.SetVector(hueSatCon, {0, 1, 1, 0});
    const vec4 neutral(1, 1, 1, 0);
    auto tones = ColorUtils::PrepareLiftGammaGain(p.useLift ? p.lift : neutral, p.useGamma ? p.gamma : neutral,
                                                  p.useGain ? p.gain : neutral);
    m.SetVector(lift, tones.a), m.SetVector(gamma, tones.b), m.SetVector(gain, tones.c);
    auto parts = ColorUtils::PrepareShadowsMidtonesHighlights(neutral, neutral, neutral);
    m.SetVector(shadows, parts.a), m.SetVector(midtones, parts.b), m.SetVector(highlights, parts.c);
    m.SetVector(limits, {0, 0.3f, 0.55f, 1});
    auto split = ColorUtils::PrepareSplitToning({0.5f, 0.5f, 0.5f, 1}, {0.5f, 0.5f, 0.5f, 1}, 0);
    m.SetVector(splitShadows, split.a), m.SetVector(splitHighlights, split.b);
    auto& c = p.colorCurves;
    std::pair<const char*, TextureCurve*> curves[] = {
        {"_CurveMaster", &c.Master()},     {"_CurveRed", &c.Red()},           {"_CurveGreen", &c.Green()},
        {"_CurveBlue", &c.Blue()},         {"_CurveHueVsHue", &c.HueVsHue()}, {"_CurveHueVsSat", &c.HueVsSat()},
        {"_CurveLumVsSat", &c.LumVsSat()}, {"_CurveSatVsSat", &c.SatVsSat()}};
    for (auto& [name, curve] : curves) {
        curve->SetDirty();  // scripts may have changed its keys
        m.SetTexture(name, curve->GetTexture());
    }
    ChooseCurve(m, tonemap);
}

// --- edges -----------------------------------------------------------------------------------------------------------

/// Whether the last full-screen shader knows this way of smoothing, which spares passes over the picture.
static bool Knows(engine::Material& uber, const char* keyword) {
    const auto& keywords = uber.GpuShader().file().keywords;
    return std::ranges::find(keywords, Name(keyword)) != keywords.end();
}
/// All but the finest smoothing is done in one pass, with the grading.
static bool SmoothsAtOnce(const KalvoPipelineEffectProfile& profile) {
    // `SMAAPass` and `UberPass` both ask this and have to get the same answer: otherwise the
    // picture would be smoothed twice or not at all.
    return profile.antialiasingQuality != AntialiasingQuality::High &&
           Knows(*CoreUtils::uberMat(), KeywordStrings::SMAA_QUICK);
}

// Takes one of three ways, by what the uber shader knows. If it can smooth at once, it only gets
// the limits. If it knows `SMAA`, edges and weights are drawn here and it does the blending. If it
// knows neither, the blending is drawn here too.
void SMAAPass::Excute(RenderContext&, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile || profile->aaSetting != AASetting::SMAA || !Asset().QualityEnableSMAA) return;
    static const Name diagonals{"USE_DIAG_SEARCH"}, corners{"USE_CORNER_DETECTION"}, metrics{"_Metrics"},
        params1{"_Params1"}, params2{"_Params2"}, area{"_AreaTex"}, search{"_SearchTex"}, blend{"_BlendTex"};
    if (profile->antialiasingQuality != quality_) {
        quality_ = profile->antialiasingQuality;
        diagonals_ = corners_ = quality_ == AntialiasingQuality::High;
        threshold_ = quality_ == AntialiasingQuality::Low ? 0.15f : 0.1f;
        steps_ = quality_ == AntialiasingQuality::High ? 16 : quality_ == AntialiasingQuality::Medium ? 8 : 4;
        if (quality_ == AntialiasingQuality::High) diagonalSteps_ = 8, rounding_ = 25;
    }
    const vec4 howFar(threshold_, 0.01f, float(steps_), float(diagonalSteps_));
    if (SmoothsAtOnce(*profile)) {
        CoreUtils::uberMat()->SetVector(params1, howFar);
        return;
    }
    CoreUtils::SetKeyword(*cmd, diagonals, diagonals_);
    CoreUtils::SetKeyword(*cmd, corners, corners_);
    auto desc = status.targetDescriptor;
    desc.format = Format::RG8;
    desc.samples = 1;
    edges_.GetTemporaryRT(*cmd, desc, Filter::Bilinear);
    desc.format = Format::RGBA8;
    blend_.GetTemporaryRT(*cmd, desc, Filter::Bilinear);
    auto* material = CoreUtils::smaaMat();
    float w = float(desc.width), h = float(desc.height);
    material->SetVector(metrics, {1 / w, 1 / h, w, h});
    material->SetVector(params1, howFar);
    material->SetVector(params2, {float(rounding_), 2, 0, 0});
    material->SetTexture(area, profile->smaaAreaTex.Get());
    material->SetTexture(search, profile->smaaSearchTex.Get());
    SetRenderTarget(edges_.Identifier(), false, true);
    Blit(renderer->colorTarget().Identifier(), edges_.Identifier(), material, 0);
    SetRenderTarget(blend_.Identifier(), false, true);
    Blit(edges_.Identifier(), blend_.Identifier(), material, 1);
    cmd->SetGlobalTexture(blend, blend_.Identifier());
    // The edges have served once the weights are drawn. The weights have to last until the picture
    // has been blended with them.
    edges_.ReleaseTemporaryRT(*cmd);
    Commit();
    // The uber pass, which comes next, smooths as it grades.
    if (!Knows(*CoreUtils::uberMat(), KeywordStrings::SMAA)) renderer->FullScreenBlit(status, material, 2);
}
void SMAAPass::FrameCleanup() {
    edges_.ReleaseTemporaryRT(*cmd);
    blend_.ReleaseTemporaryRT(*cmd);
}

// --- the rest --------------------------------------------------------------------------------------------------------

void UberPass::Excute(RenderContext&, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile) return;
    static const Name fxaa{KeywordStrings::FXAA}, bloomOn{KeywordStrings::BLOOM_ENABLE},
        distortionOn{KeywordStrings::DISTORTION_ENABLE}, grayOn{KeywordStrings::COLOR_GRAY},
        smaaOn{KeywordStrings::SMAA}, quickOn{KeywordStrings::SMAA_QUICK}, bloomTex{"_BloomTex"};
    // The keywords are set on or off in each run, since one left alone would stay as the last
    // camera had it.
    CoreUtils::SetKeyword(*cmd, fxaa, profile->aaSetting == AASetting::FXAA);
    // The target shows that bloom was really drawn: the settings alone would also hold when its
    // shader does not work.
    bool bloom = profile->bloomEnable && Asset().QualityEnableBloom && status.bloomRTId;
    CoreUtils::SetKeyword(*cmd, bloomOn, bloom);
    if (bloom) {
        cmd->SetGlobalVector(postTint, vec4(DrawBloomPass::NormalizedTint(profile->bloomTint), status.bloom.y));
        cmd->SetGlobalTexture(bloomTex, status.bloomRTId);
    }
    bool distortion = profile->distortionEnable && profile->distortionInView && Asset().QualityEnableDistortion;
    CoreUtils::SetKeyword(*cmd, distortionOn, distortion && status.distorts);
    CoreUtils::SetKeyword(*cmd, grayOn, profile->isSceneGray);
    bool smaa = profile->aaSetting == AASetting::SMAA && Asset().QualityEnableSMAA;
    const bool quick = smaa && SmoothsAtOnce(*profile);
    CoreUtils::SetKeyword(*cmd, smaaOn, smaa && !quick);
    CoreUtils::SetKeyword(*cmd, quickOn, quick);
    if (!bloom && !distortion && !profile->isSceneGray && profile->aaSetting != AASetting::FXAA && !smaa) return;
    Commit();
    renderer->FullScreenBlit(status, CoreUtils::uberMat(), 0, true);
}
