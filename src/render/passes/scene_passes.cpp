/*
 * Draws the scene itself: shadow maps first, then opaque things, sky and outlines, copies of
 * colour and depth for those who read them, and at last what is transparent. The main light's
 * cascades live in two maps, one for casters that stand still, which is redrawn only where
 * something changed, and one for moving casters, drawn anew each time. The passes share the
 * culling results and pass findings on in `status`, such as the main light's index, the copies
 * wanted and whether anything distorts. State recorded in `cmd` is committed before the context
 * draws with it.
 */
#include "render/passes/scene_passes.h"

#include <algorithm>
#include <bit>
#include <glm/geometric.hpp>
#include <tuple>
#include <utility>

#include "engine/graphics/render_settings.h"
#include "engine/scene/world.h"
#include "render/pipeline/character_shadow_caster.h"
#include "render/pipeline/command_buffer_event.h"
#include "render/pipeline/render_pipeline_asset.h"
#include "render/pipeline/scriptable_render.h"

using engine::mat4;
using engine::RenderContext;
using engine::Sorting;
using engine::vec3;
using engine::vec4;
using engine::gpu::Filter;
using engine::gpu::Name;

// The two meet without a gap: no queue is drawn both as opaque and as transparent, and none falls
// between.
static constexpr int kLastOpaque = 2500, kFirstTransparent = 2501;

static engine::Texture* MakeShadowMap(const char* name, int width, int height, Filter filter) {
    engine::gpu::TextureDesc desc{.width = width,
                                  .height = height,
                                  .format = CoreUtils::shadowFormat,
                                  .filter = filter,
                                  .compare = true,
                                  .name = name};
    return engine::Texture::MakeTarget(desc);
}

// --- main light ------------------------------------------------------------------------------------------------------

void DrawMainLightPass::Prepare() {
    auto& asset = Asset();
    cascades_ = std::clamp(asset.cascadesCount, 1, 4);
    resolution_ = int(asset.MainLightShadowReslution);
    // The cascades stand side by side in one row of square tiles: 2048 with four cascades makes a
    // map of 2048 by 512 with tiles of 512.
    atlas_ = RenderTargetHandle(MakeShadowMap(KeywordStrings::_MainLightShadowmapTexture, resolution_,
                                              resolution_ / cascades_, Filter::Bilinear));
    // Half as fine: it is drawn anew each frame, in a quarter of the memory.
    movingResolution_ = std::max(resolution_ / 2, cascades_);
    moving_ = RenderTargetHandle(
        MakeShadowMap("eng_MovingShadowmap", movingResolution_, movingResolution_ / cascades_, Filter::Bilinear));
    // The new map is empty, so the hashes of what the old one held must go, or cascades would
    // count as drawn.
    drawn_ = {};
    perVertex_ = asset.additionalLightsRenderingMode == LightRenderingMode::PerVertex;
    lightsPerObject_ = asset.additionalLightsRenderingMode == LightRenderingMode::Disabled
                           ? 0
                           : std::clamp(asset.additionalLightsPerObjectLimit, 0, 4);
    CoreUtils::SetKeyword(*cmd, KeywordStrings::_MAIN_LIGHT_SHADOWS, asset.mainLightShadowEnable);
    CoreUtils::SetKeyword(*cmd, KeywordStrings::_MAIN_LIGHT_SHADOWS_CASCADE, asset.mainLightShadowEnable);
    CoreUtils::SetKeyword(*cmd, KeywordStrings::_SHADOWS_SOFT, asset.mainLightShadowEnable && asset.softShadow);
    CoreUtils::SetKeyword(*cmd, KeywordStrings::SHADOW_SPLITS, cascades_ > 1);
}
void DrawMainLightPass::Dispose() {
    atlas_.ReleaseRenderTexture();
    moving_.ReleaseRenderTexture();
}

// The sun named in the render settings wins at once, whatever its kind or strength. Otherwise it
// is the brightest directional light, the first one on a tie. 0 is also the answer when nothing
// fits or the list is empty, so callers have to check.
int DrawMainLightPass::FindMainLight(const engine::CullingResults& results) const {
    engine::Light* sun = renderer->context->GetWorld().Get<engine::RenderSettings>().sun.Get();
    int best = 0;
    float brightest = 0;
    for (size_t i = 0; i < results.lights.size(); ++i) {
        engine::Light* light = results.lights[i].light.Get();
        if (light && light == sun) return int(i);
        if (light && light->type == engine::LightType::Directional && light->intensity > brightest)
            best = int(i), brightest = light->intensity;
    }
    return best;
}

void DrawMainLightPass::Excute(RenderContext& context, ContextStatus& status) {
    auto& asset = Asset();
    if (!atlas_.rt) Prepare();
    lights_.softShadow = asset.softShadow;
    status.mainLightIndex = renderer->mainLightIndex = FindMainLight(*status.cullingResults);
    lights_.SetupMainLight(*cmd, status);
    lights_.SetupAdditionalLight(*cmd, status, perVertex_, lightsPerObject_);
    if (asset.mainLightShadowEnable && status.enableShadowMap) {
        DrawCascades(context, status);
    } else {
        // Left on, these would shade the picture with maps that belong to another camera.
        for (auto keyword : {KeywordStrings::_MAIN_LIGHT_SHADOWS, KeywordStrings::_MAIN_LIGHT_SHADOWS_CASCADE,
                             KeywordStrings::_SHADOWS_SOFT})
            CoreUtils::SetKeyword(*cmd, keyword, false);
    }
}

/// Apart: for a picture whose shadows all go into the second map.
bool DrawMainLightPass::Place(ContextStatus& status, int i, bool apart) {
    auto& results = *status.cullingResults;
    // A tile spans 2 units from edge to edge, so 2 * cascades / resolution is one texel: 2 / 256
    // for a map of 1024 with four cascades. The margin is `shadowRim` of these.
    const float margin =
        apart ? 2.0f * engine::CullingResults::shadowRim * float(cascades_) / float(movingResolution_) : 0.15f;
    int main = status.mainLightIndex;
    engine::Light* light = results.lights[size_t(main)].light.Get();
    engine::Bounds casters;
    // The tests stop at the first failure, so `DirectionalShadow`, which fills the matrices and
    // the split, runs only for a light that casts shadows on something. After a failure the caller
    // empties the split.
    return light && light->shadows != engine::LightShadows::None && results.ShadowCasterBounds(main, casters) &&
           results.DirectionalShadow(main, i, cascades_, {Asset().MainLightShadowDistance, 1, 0},
                                     apart ? movingResolution_ : resolution_, light->shadowNearPlane, views_[size_t(i)],
                                     projections_[size_t(i)], splits_[size_t(i)], margin);
}

/// What the passes of its casters need, in a map of this width.
void DrawMainLightPass::BeginCascade(ContextStatus& status, int i, int width) {
    auto& asset = Asset();
    auto& ids = KeywordIds::Get();
    int tile = width / cascades_;
    const mat4 &view = views_[size_t(i)], &projection = projections_[size_t(i)];
    // The projection's first entry is 2 divided by the width it covers, so this is a texel's size
    // in the world: 40 units over 512 texels give 0.078. The biases grow with it, as coarser
    // cascades need more.
    float texel = 2 / projection[0][0] / float(tile);
    cmd->SetGlobalVector(ids._ShadowBiasId,
                         {texel * asset.shadowDepthBias * -2.5f, texel * asset.shadowNormalBias * -2.5f, 0, 0});
    cmd->SetGlobalVector(ids._LightDirectionId,
                         vec4(-status.cullingResults->lights[size_t(status.mainLightIndex)].Forward(), 0));
    cmd->SetViewport({i * tile, 0, tile, tile});
    // A rim of 4 texels is never drawn on and keeps the cleared depth, so soft sampling at a
    // tile's edge meets no shadow of its neighbour. Tile 1 of 512 starts at 512 but is drawn from
    // 516 to 1020.
    cmd->SetScissor({i * tile + 4, 4, tile - 8, tile - 8});
    CoreUtils::SetViewProjectionMatrices(*cmd, view, projection);
    mat4 place(1);
    place[0][0] = float(tile) / float(width);
    place[3][0] = float(i * tile) / float(width);
    // `place` squeezes x into the tile: cascade 2 of 4 gets x * 0.25 + 0.5. Being fractions, these
    // hold for both maps, so a cascade whose still casters were not redrawn gets its matrix from
    // the moving map's turn.
    lights_.worldToShadow[size_t(i)] = place * CoreUtils::GetAdjustedMatrice(projection, view);
}

/// Whether a camera that draws into a texture, such as a mirror's, finds its shadows in the maps that are there.
bool DrawMainLightPass::ShowsPlaceOf(engine::Camera& camera, const engine::VisibleLight& light) const {
    // The last split stands for them all. The maps fit if they are from this frame or the one
    // before, the light has not turned, and the camera is inside the last split's sphere.
    const engine::ShadowSplit& last = splits_[size_t(cascades_ - 1)];
    return renderer->context->GetWorld().clock.frame - drawnIn_ <= 1 && last.texel > 0 &&
           last.forward == light.Forward() &&
           glm::distance(camera.GetTransform().Position(), vec3(last.sphere)) < last.sphere.w;
}

void DrawMainLightPass::DrawCascades(RenderContext& context, ContextStatus& status) {
    using Casters = RenderContext::Casters;
    static const Name map{KeywordStrings::_MainLightShadowmapTexture}, movingMap{"eng_MovingShadowmap"},
        movingAreas{"eng_MovingShadows"}, places{"_MainLightWorldToShadow"};
    auto& asset = Asset();
    auto& results = *status.cullingResults;
    if (results.lights.empty()) {  // no shadows are left over
        // The matrices are zeroed only the first time, as -10 then stays in place. It also lies
        // too far back for `ShowsPlaceOf` to accept the maps, and the emptied hashes force a
        // redraw once there are lights again.
        if (std::exchange(drawnIn_, -10) >= 0) cmd->SetGlobalMatrices(places, std::array<mat4, 5>{});
        splits_ = {}, drawn_ = {};
        return;
    }
    int tile = resolution_ / cascades_, main = status.mainLightIndex;
    lights_.shadowmapSize = {1.0f / float(resolution_), 1.0f / float(tile), float(resolution_), float(tile)};
    bool reused = status.renderToRt && ShowsPlaceOf(*renderer->camera, results.lights[size_t(main)]);
    // Any other picture's shadows all go into the second map: the first one stays the screen's.
    bool apart = status.renderToRt && !reused;
    // `Place` and `BeginCascade` overwrite these members. A picture drawn apart borrows them and
    // puts the screen's values back at the end.
    auto kept = std::tuple(splits_, views_, projections_, lights_.worldToShadow);
    std::array<bool, 4> there{};
    for (int i = 0; i < cascades_; ++i) {
        size_t at = size_t(i);
        if (reused) continue;
        if (apart) splits_[at] = {};
        // An empty split covers nothing: the next one takes its place.
        there[at] = Place(status, i, apart);
        if (!there[at]) {
            // A hash of 0 has the tile drawn again when the cascade returns. A picture drawn apart
            // leaves it alone, since it never touches the first map.
            splits_[at] = {}, drawn_[at] = apart ? drawn_[at] : 0;
            continue;
        }
        if (apart) continue;
        uint64_t still = context.StillCasters(results, main, splits_[at]);
        const mat4& place = splits_[at].viewProjection;
        // The matrix goes into the hash bit by bit, so a cascade that moved by the least amount is
        // redrawn. If both casters and place are as before, the tile is kept as it is.
        for (int c = 0; c < 4; ++c)
            for (int r = 0; r < 4; ++r) still = (still ^ std::bit_cast<uint32_t>(place[c][r])) * 0x9E3779B97F4A7C15u;
        if (still == drawn_[at]) continue;
        // Has to be asked before the hash is stored. Four zeros mean that the map holds nothing
        // worth keeping: it is then not loaded and is cleared whole. Otherwise it is loaded,
        // because the other tiles are still good.
        bool first = std::ranges::count(drawn_, 0u) == 4;
        drawn_[at] = still;
        cmd->SetCompareSampling(atlas_.Identifier());
        cmd->SetTarget({}, atlas_.Identifier(), {}, {.load = !first});
        if (first) cmd->ClearTarget(true, false);
        BeginCascade(status, i, resolution_);
        // This clear comes after `BeginCascade` so that the scissor confines it to the one tile.
        if (!first) cmd->ClearTarget(true, false);
        Commit();
        context.DrawShadows(results, main, splits_[at], Casters::Still);
        cmd->DisableScissor();
    }
    if (!reused) {
        cmd->SetCompareSampling(moving_.Identifier());
        cmd->SetTarget({}, moving_.Identifier(), {}, {.load = false});
        cmd->ClearTarget(true, false);
        for (int i = 0; i < cascades_; ++i) {
            size_t at = size_t(i);
            // Both values are empty rectangles, with the lower edge beyond the upper one. They
            // stand for a cascade without moving casters.
            movingAreas_[at] = {2, 2, -1, -1}, movingParts_[at] = {2, 2, -2, -2};
            if (!there[at]) continue;
            BeginCascade(status, i, movingResolution_);
            Commit();
            engine::ShadowSplit split = splits_[at];
            // The split was made for the finer map. At half the resolution a texel is twice as
            // large: 2048 / 1024 = 2.
            if (!apart) split.texel *= float(resolution_) / float(movingResolution_);
            vec4 area = context.DrawShadows(results, main, split, apart ? Casters::All : Casters::Moving);
            bool more = !CameraCommandBufferEvent::Buffers(CommandBufferEventType::MainShadow).empty();
            CameraCommandBufferEvent::ExecuteCommandBuffers(*renderer, CommandBufferEventType::MainShadow);
            // Nobody knows where those buffers have drawn, so the whole tile counts as used.
            if (more) area = {-1, -1, 1, 1};
            cmd->DisableScissor();
            if (area.x > area.z) continue;
            // 6 divided by the tile's width is 3 texels, since the tile spans 2 units.
            area += vec4(-6, -6, 6, 6) * float(cascades_) / float(movingResolution_);  // room for the soft edge
            if (!apart) movingParts_[at] = area;
            vec4 place = area * 0.5f + 0.5f;  // in the split's part of the map
            float width = 1 / float(cascades_), left = float(i) * width;
            // The upper edges are stored negated: a point is inside when (x, y, -x, -y) is nowhere
            // below this. In cascade 1 of 4, an area from -0.5 to 0.5 both ways gives {0.3125,
            // 0.25, -0.4375, -0.75}.
            movingAreas_[at] = {left + place.x * width, place.y, -left - place.z * width, -place.w};
        }
        // Slots behind the last cascade are zeroed so that no matrix from before is left in them.
        for (size_t i = size_t(cascades_); i < 5; ++i) lights_.worldToShadow[i] = mat4(0);
    }
    cmd->SetGlobalTexture(map, apart ? moving_.Identifier() : atlas_.Identifier());
    cmd->SetGlobalTexture(movingMap, moving_.Identifier());
    cmd->SetGlobalVectors(movingAreas, apart ? std::array<vec4, 4>{} : movingAreas_);
    lights_.SetupShadow(*cmd, splits_, {}, status, *renderer->camera, asset.shadowDistance);
    // Without a moving caster in any cascade the keyword goes off, and with it the need to read
    // the second map.
    bool moving = !apart && std::ranges::any_of(movingParts_, [](vec4 part) { return part.x < part.z; });
    CoreUtils::SetKeyword(*cmd, KeywordStrings::MOVING_SHADOWS, moving);
    context.NarrowShadows(results, asset.shadowDistance, splits_, apart ? std::array<vec4, 4>{} : movingParts_);
    // `drawnIn_` advances only when the screen's maps were drawn. Reusing them does not make them
    // younger, so `ShowsPlaceOf` turns them down when they get old.
    if (apart)
        std::tie(splits_, views_, projections_, lights_.worldToShadow) = kept;
    else if (!reused)
        drawnIn_ = context.GetWorld().clock.frame;
}

// --- figures ---------------------------------------------------------------------------------------------------------

void DrawCharacterShadowPass::Excute(RenderContext& context, ContextStatus& status) {
    CharacterShadowCaster* caster = CharacterShadowCaster::current.Get();
    bool on = caster && caster->ActiveAndEnabled();
    // Without a caster the last map stays published; nothing is shaded by it any more.
    if (on || map_.rt) CoreUtils::SetKeyword(*cmd, KeywordStrings::FIGURE_SHADOWS, on);
    if (!on) return;
    static const Name sizeName{KeywordStrings::_CharacterShadowMapSize}, mapName{KeywordStrings::_CharacterShadowMap},
        toLight{KeywordStrings::_WorldToCharacterLight};
    if (!map_.rt) {
        size_ = int(Asset().CharacterShadowReslution);
        map_ = RenderTargetHandle(MakeShadowMap(KeywordStrings::_CharacterShadowMap, size_, size_, Filter::Point));
        cmd->SetGlobalVector(sizeName, {1.0f / float(size_), 1.0f / float(size_), float(size_), float(size_)});
    }
    cmd->SetCompareSampling(map_.Identifier());
    cmd->SetGlobalTexture(mapName, map_.Identifier());
    mat4 view = caster->GetViewMatrice(), projection = caster->GetProjMatrice();
    CoreUtils::SetViewProjectionMatrices(*cmd, view, projection);
    cmd->SetGlobalMatrix(toLight, CoreUtils::GetAdjustedMatrice(projection, view));
    cmd->SetTarget({}, map_.Identifier(), {}, {.load = false});
    cmd->ClearTarget(true, false);
    cmd->SetViewport({0, 0, size_, size_});
    // The same untouched rim as in the cascades: what lies at or beyond the map's edge finds the
    // cleared depth.
    cmd->SetScissor({4, 4, size_ - 8, size_ - 8});
    Commit();
    context.DrawRenderers(
        *status.cullingResults,
        CreateDrawingSetting({KeywordStrings::CharacterShadowCaster, KeywordStrings::ShadowCaster}, Sorting::None),
        {0, kLastOpaque, renderer->camera->cullingMask});
    cmd->DisableScissor();
}
void DrawCharacterShadowPass::Dispose() {
    map_.ReleaseRenderTexture();
}

// --- geometry --------------------------------------------------------------------------------------------------------

void DrawZPrePass::Excute(RenderContext& context, ContextStatus& status) {
    if (!Asset().EnablePreZ) return;
    context.DrawRenderers(*status.cullingResults, CreateDrawingSetting({KeywordStrings::ZPrepass}, Sorting::Opaque),
                          {0, kLastOpaque, renderer->camera->cullingMask});
}
static bool NeedsWhatIsBehind(const engine::Material& figure) {
    static const Name mixed{"_DstBlend"}, stencil{"_StencilComp"};
    // A destination factor other than 0 mixes in the colour that is already there, and a real
    // stencil test depends on what was marked before. Neither gives the right picture when drawn
    // first.
    auto compare = engine::gpu::Compare(int(figure.GetFloat(stencil)));
    return figure.GetFloat(mixed) != 0 ||
           (compare != engine::gpu::Compare::Off && compare != engine::gpu::Compare::Always);
}
void DrawOpaquePass::Excute(RenderContext& context, ContextStatus& status) {
    CameraCommandBufferEvent::ExecuteInstancingBeforeOpaqueCMD(*renderer);
    auto settings = CreateDrawingSetting(
        {KeywordStrings::UniversalForward, KeywordStrings::SRPDefaultUnlit, KeywordStrings::Always}, Sorting::Opaque,
        CoreUtils::GetPerObjectLightFlags(status.additionalLightsCount));
    auto& results = *status.cullingResults;
    auto draw = [&](int from, int to) {
        context.DrawRenderers(results, settings, {from, to, renderer->camera->cullingMask});
    };
    // Figures come first: no light is worked out for the ground that they hide. Unless one of them needs what is drawn
    // before it: an X-ray, a material that is mixed with what is behind it or that shows only inside a stencil.
    for (size_t i = 0; i < results.set.info.size(); ++i) {
        // `info` and `items` run in step. One needy figure is enough to draw the whole range in
        // its usual order.
        int queue = results.set.info[i].queue;
        const engine::Material* material = results.set.items[i].material;
        if (queue == kXRayQueue || (queue == kFigureQueue && material && NeedsWhatIsBehind(*material)))
            return draw(0, kLastOpaque);
    }
    // The three ranges cover 0 to 2500 exactly once, with both ends counted, so nothing is drawn
    // twice or left out.
    draw(kFigureQueue, kFigureQueue);
    draw(0, kFigureQueue - 1);
    draw(kFigureQueue + 1, kLastOpaque);
}
void DrawAfterOpaquePass::Excute(RenderContext&, ContextStatus&) {
    CameraCommandBufferEvent::ExecuteCommandBuffers(*renderer, CommandBufferEventType::AfterOpaque);
    CameraCommandBufferEvent::ExecuteInstancingAfterOpaqueCMD(*renderer);
}
void DrawSkyboxPass::Excute(RenderContext& context, ContextStatus&) {
    renderer->ReSetRenderTarget(false, false);
    if (renderer->camera->clear == engine::CameraClear::Skybox) context.DrawSkybox(*renderer->camera);
}
void DrawOutlinePass::Excute(RenderContext& context, ContextStatus& status) {
    context.DrawRenderers(*status.cullingResults, CreateDrawingSetting({KeywordStrings::ToonOutline}, Sorting::None),
                          {0, kLastOpaque, renderer->camera->cullingMask});
}

/// The copies are made for those who read them: a phone pays dearly for leaving the picture and coming back.
void CopyColorAndDepthPass::Excute(RenderContext& context, ContextStatus& status) {
    const char *color = KeywordStrings::_CameraOpaqueTexture, *depth = KeywordStrings::_CameraDepthTexture;
    const auto* profile = status.effectSetting;
    const bool forAll = renderer->HasImageEffects() ||
                        (profile && (profile->ssaoType != SSAOType::Disabled || profile->cloudShadowEnable));
    // Effects over the whole picture need the copies whatever the objects read. Without them a
    // copy that was asked for is made only if something transparent in view reads it; one not
    // asked for stays off.
    if (!forAll) {
        status.copyColorRt = status.copyColorRt && context.Reads(*status.cullingResults, color, kFirstTransparent);
        // What only asks for the depth behind its own pixel needs no copy where the chip tells it; see behind.glsl.
        const bool onTheSpot = context.GetGraphics().Device().capabilities().targetDepth;
        status.copyDepth = status.copyDepth && context.Reads(*status.cullingResults, depth, kFirstTransparent,
                                                             onTheSpot ? "gl_LastFragDepthARM" : "");
    }
    if (status.copyColorRt) {
        auto desc = status.targetDescriptor;
        desc.width = std::max(int(float(desc.width) * Asset().OpaqueTextureDawnSample), 1);
        desc.height = std::max(int(float(desc.height) * Asset().OpaqueTextureDawnSample), 1);
        desc.samples = 1;
        color_.GetTemporaryRT(*cmd, desc, Filter::Bilinear);
        Blit(renderer->colorTarget().Identifier(), color_.Identifier());
        cmd->SetGlobalTexture(Name::FromNumber(uint32_t(color_.id)), color_.Identifier());
    }
    if (status.copyDepth && CoreUtils::copyDepthMat()->Works()) {
        auto desc = status.targetDescriptor;
        desc.format = CoreUtils::depthFormat;
        desc.samples = 1;
        if (!forAll) {  // shores and soft edges of smoke need half the screen's size, and no more
            // Half of the camera's rectangle, not of the target, which may be smaller already: a
            // rectangle 1920 wide asks for 960, and a target of 800 stays at 800.
            desc.width = std::clamp(int(status.pixelRect.width) / 2, 1, desc.width);
            desc.height = std::clamp(int(status.pixelRect.height) / 2, 1, desc.height);
        }
        // Not filtered: a mean of a near and a far depth would be a surface that does not exist.
        depth_.GetTemporaryRT(*cmd, desc, Filter::Point);
        Blit(renderer->depthTarget.Identifier(), depth_.Identifier(), CoreUtils::copyDepthMat());
        cmd->SetGlobalTexture(Name::FromNumber(uint32_t(depth_.id)), depth_.Identifier());
    }
    if (status.copyColorRt || status.copyDepth) {
        Commit();
        renderer->ReSetRenderTarget(false, false);
    }
}
void CopyColorAndDepthPass::FrameCleanup() {
    depth_.ReleaseTemporaryRT(*cmd);
    color_.ReleaseTemporaryRT(*cmd);
}

void DrawTransparentPass::Excute(RenderContext& context, ContextStatus& status) {
    CameraCommandBufferEvent::ExecuteBeforeTransparent(*renderer);
    renderer->ReSetRenderTarget(false, false);
    // The layer left out here is the one that `DrawBeforeUIPass` draws; together the two masks
    // cover the camera's layers once.
    uint32_t mask = uint32_t(renderer->camera->cullingMask) & ~KeywordIds::Get().hudLayer;
    if (mask)
        context.DrawRenderers(
            *status.cullingResults,
            CreateDrawingSetting({KeywordStrings::UniversalForward, KeywordStrings::SRPDefaultUnlit},
                                 Sorting::Transparent, CoreUtils::GetPerObjectLightFlags(status.additionalLightsCount)),
            {kFirstTransparent, 5000, int(mask)});
    renderer->DropDepth(status);
}

void DrawDistortionMaskPass::Excute(RenderContext& context, ContextStatus& status) {
    auto* profile = status.effectSetting;
    if (!profile || !profile->distortionEnable || !profile->distortionInView || !Asset().QualityEnableDistortion ||
        !context.Shows(*status.cullingResults, KeywordStrings::DistortionMask))
        return;
    // `UberPass` turns its distortion on by this, so it is set only once something in view is
    // known to draw into the mask.
    status.distorts = true;
    static const Name strength{"_DistortStrength"}, texture{"_DistortionMaskTex"};
    auto desc = status.targetDescriptor;
    desc.width = desc.height = 256;
    desc.samples = 1;
    desc.format = engine::gpu::Format::RGBA8;
    mask_.GetTemporaryRT(*cmd, desc, Filter::Bilinear);
    cmd->SetTarget(mask_.Identifier(), {}, {.load = false});
    cmd->ClearTarget(false, true);
    cmd->SetGlobalFloat(strength, profile->distortStrength);
    Commit();
    context.DrawRenderers(*status.cullingResults,
                          CreateDrawingSetting({KeywordStrings::DistortionMask}, Sorting::Transparent), {});
    // Bound only after the draws, so that the mask is not read while it is being drawn into.
    cmd->SetGlobalTexture(texture, mask_.Identifier());
}
void DrawDistortionMaskPass::FrameCleanup() {
    mask_.ReleaseTemporaryRT(*cmd);
}

void DrawBeforeUIPass::Excute(RenderContext& context, ContextStatus& status) {
    uint32_t mask = uint32_t(renderer->camera->cullingMask) & KeywordIds::Get().hudLayer;
    // A camera that does not show this layer also skips the buffers meant for before the UI.
    if (!mask) return;
    context.DrawRenderers(
        *status.cullingResults,
        CreateDrawingSetting({KeywordStrings::UniversalForward, KeywordStrings::SRPDefaultUnlit}, Sorting::Transparent,
                             CoreUtils::GetPerObjectLightFlags(status.additionalLightsCount)),
        {kFirstTransparent, 5000, int(mask)});
    CameraCommandBufferEvent::ExecuteCommandBuffers(*renderer, CommandBufferEventType::BeforeUI);
}

void DrawCullingMaskPass::Excute(RenderContext& context, ContextStatus& status) {
    if (!renderer->camera->cullingMask) return;
    auto settings = CreateDrawingSetting({KeywordStrings::UniversalForward, KeywordStrings::SRPDefaultUnlit},
                                         Sorting::Transparent, engine::kLitObjects);
    if (OnRenderCullMaskPass) OnRenderCullMaskPass(status, settings, *renderer->camera);
    context.DrawRenderers(*status.cullingResults, settings, {0, kLastOpaque, renderer->camera->cullingMask});
}
