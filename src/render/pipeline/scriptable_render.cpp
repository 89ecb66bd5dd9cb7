/*
 * Draws a frame's cameras one after another into temporary colour and depth targets and brings the
 * picture to the screen or a camera's texture. RenderingSingleCamera culls, sets up matrices and
 * targets, then runs the lists of passes; a full-screen step writes into a backup target, which
 * then trades places with the colour target. A camera laid over a base camera goes on in its
 * targets if rectangle and scale match, so handles, rectangle, scale and flags outlive a single
 * camera. EndFrameRendering must follow the last camera, to show the picture and release the
 * targets.
 */
#include "render/pipeline/scriptable_render.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/log.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/world.h"
#include "render/passes/post_passes.h"
#include "render/passes/scene_passes.h"
#include "render/pipeline/command_buffer_event.h"
#include "render/pipeline/render_pipeline.h"

using engine::CameraClear;
using engine::TargetId;
using engine::gpu::Filter;

ScriptableRender::ScriptableRender() : renderCmd(CommandBufferPool::Get()), asset(KalvoRenderPipeline::asset) {
    CreatePasses();
}
ScriptableRender::~ScriptableRender() {
    Dispose();
}

template <class T>
T& ScriptableRender::AddPass(std::vector<std::unique_ptr<ScriptablePass>>& list, const char* name) {
    auto pass = std::make_unique<T>();
    // Taken before the move into the list, after which `pass` is null; the object itself stays
    // where it is on the heap.
    T& made = *pass;
    pass->name = name;
    list.push_back(std::move(pass));
    return made;
}
// Passes run in the order they are added here, so moving a line changes the frame. Init comes
// last, for all lists at once, and gives each pass this renderer and a command buffer.
void ScriptableRender::CreatePasses() {
    AddPass<DrawMainLightPass>(PrePasses, "DrawMainLightPass");
    AddPass<DrawCharacterShadowPass>(PrePasses, "DrawCharacterShadowPass");
    AddPass<DrawZPrePass>(MainPasses, "DrawZPrePass");
    AddPass<DrawOpaquePass>(MainPasses, "DrawOpaquePass");
    AddPass<DrawAfterOpaquePass>(MainPasses, "DrawAfterOpaquePass");
    AddPass<DrawSkyboxPass>(MainPasses, "DrawSkyboxPass");
    AddPass<DrawOutlinePass>(MainPasses, "DrawOutlinePass");
    AddPass<CopyColorAndDepthPass>(MainPasses, "CopyColorAndDepthPass");
    AddPass<SSAOPass>(MainPasses, "SSAOPass");
    AddPass<CloudShadowPass>(MainPasses, "CloudShadowPass");
    AddPass<DrawTransparentPass>(MainPasses, "DrawTransparentPass");
    AddPass<DrawDistortionMaskPass>(MainPasses, "DrawDistortionMaskPass");
    AddPass<DrawBloomPass>(MainPasses, "DrawBloomPass");
    AddPass<DrawColorAdjustPass>(MainPasses, "DrawColorAdjustPass");
    AddPass<SMAAPass>(MainPasses, "SMAAPass");
    AddPass<UberPass>(MainPasses, "UberPass");
    AddPass<DrawBeforeUIPass>(MainPasses, "DrawBeforeUIPass");
    AddPass<DrawCullingMaskPass>(SpecalCameraPasses, "DrawCullingMaskPass");
    EachPass([&](ScriptablePass& pass) { pass.Init(this); });
}
template <class F>
void ScriptableRender::EachPass(F&& call) {
    for (auto* list : {&PrePasses, &MainPasses, &UIPasses, &SpecalCameraPasses})
        for (auto& pass : *list) call(*pass);
}
// Every pass gets its Dispose call while the others still exist; only then are the lists cleared,
// which sends the passes' buffers back to the pool. A second call, such as the destructor's, finds
// empty lists and a null `renderCmd`, which the pool ignores.
void ScriptableRender::Dispose() {
    EachPass([](ScriptablePass& pass) { pass.Dispose(); });
    for (auto* list : {&PrePasses, &MainPasses, &UIPasses, &SpecalCameraPasses}) list->clear();
    CommandBufferPool::Release(std::move(renderCmd));
}
// Buffers take effect in the order they are committed, not the order they were recorded in.
// Without a context nothing is executed, but the buffer is still emptied if `clear` is set.
void ScriptableRender::CommitCommandBuffer(engine::CommandBuffer& buffer, bool clear) {
    if (context) context->Execute(buffer);
    if (clear) buffer.Clear();
}

// --- one camera ------------------------------------------------------------------------------------------------------

void ScriptableRender::RenderingSingleCamera(engine::Camera& now, engine::RenderContext& where, ContextStatus& status) {
    // Kept as members because the helpers and the passes' commits reach the context and camera
    // through them.
    context = &where;
    camera = &now;
    Cull(status);
    auto run = [&](auto& passes) {
        for (auto& pass : passes) pass->SetupAndExcute(where, status);
    };
    // These run before the camera's matrices and targets are set up, but after Cull, whose results
    // `status` now points to.
    if (status.rendering3DScene) run(PrePasses);
    LeaveTargets(status);  // not before: when the culling fails, the others' picture is still there
    SetupMatrices(status);
    SetupRenderTarget(status);
    run(MainPasses);
    if (status.renderingSpecialCamera) run(SpecalCameraPasses);
    if (status.renderingUI) run(UIPasses);
    ApplyImageEffects(status);
}

void ScriptableRender::Cull(ContextStatus& status) {
    auto& parameters = status.cullingParameters;
    parameters = engine::CullingParameters::Of(*camera);
    parameters.orthographic = camera->orthographic;
    parameters.maxLights = 32;
    parameters.meshError = asset->meshError;
    // Shadows end at the far plane at the latest: a distance of 60 with a far plane at 40 gives
    // 40. The inner max keeps the upper bound from falling below the lower one, for which
    // std::clamp is undefined.
    parameters.shadowDistance = std::clamp(asset->shadowDistance, 0.0f, std::max(camera->farPlane, 0.0f));
    parameters.pixels = {float(status.targetDescriptor.width), float(status.targetDescriptor.height)};
    context->Cull(parameters, results_);
    // Points to a member that the next camera's Cull fills again, so it holds this camera's
    // results only until then.
    status.cullingResults = &results_;
}

void ScriptableRender::SetupMatrices(ContextStatus& status) {
    context->SetupCamera(*camera);
    PerFrameConstants::SetTimeConstants(renderCmd.get());
    // Executed but not cleared: these commands stay in the buffer and run once more, with the
    // inverse matrices, at the next commit.
    CommitCommandBuffer(*renderCmd, false);
    CoreUtils::SetInvViewProjectionMatrices(*renderCmd, status.viewMatrix, status.projectionMatrix);
}

// --- targets ---------------------------------------------------------------------------------------------------------

void ScriptableRender::BindCameraTargets(int slot) {
    auto& ids = KeywordIds::Get();
    for (int i = 0; i < 2; ++i) {
        colorTargets[i] = RenderTargetHandle(int(ids.ColorTarget(slot * 2 + i).number()));
        colorTargetIds[i] = colorTargets[i].Identifier();
    }
    depthTarget = RenderTargetHandle(int(ids.DepthTarget(slot * 2).number()));
    backupTarget = RenderTargetHandle(int(ids.BackupTarget(slot * 2).number()));
}

engine::gpu::TextureDesc ScriptableRender::ColorDescriptor(const ContextStatus& status) const {
    auto desc = status.targetDescriptor;
    // A picture meant for a texture takes that texture's format; if the device can't describe it,
    // the format in `status` stays.
    if (status.renderToRt && camera->target)
        if (auto* own = context->GetGraphics().Device().Describe(camera->target->Gpu())) desc.format = own->format;
    return desc;
}

engine::gpu::TextureDesc ScriptableRender::DepthDescriptor(const ContextStatus& status) const {
    auto desc = status.targetDescriptor;
    // Without depth bits there is still a depth target: every pass tests against it.
    desc.format = CoreUtils::DepthFormat(std::max(int(asset->depthBufferBits), 1));
    return desc;
}

void ScriptableRender::AllocateTargets(ContextStatus& status, bool onScreen) {
    BindCameraTargets(status.cameraIndex);
    if (onScreen)
        colorTargets[0] = RenderTargetHandle::CameraTarget, colorTargetIds[0] = TargetId::Camera();
    else
        colorTargets[0].GetTemporaryRT(*renderCmd, ColorDescriptor(status), Filter::Bilinear);
    depthTarget.GetTemporaryRT(*renderCmd, DepthDescriptor(status), Filter::Point);
    // Remembered for GoOnInBackup, which has to replace the depth target once the colours have a
    // single sample.
    severalSamples_ = status.targetDescriptor.samples > 1;
}

/// Before a camera takes new targets: the picture so far goes to the screen when the new one won't cover it, and the
/// old targets are given back.
void ScriptableRender::LeaveTargets(const ContextStatus& next) {
    if (!TargetsReady()) return;
    const engine::Rect &now = next.pixelRect, &old = lastRect_;
    bool sameRect = now == old;
    // A camera laid over the same rectangle goes on in the current targets.
    if (!next.isBaseCamera && sameRect) return;
    // Two base cameras side by side on a 1920 pixel wide screen: the old one has x 0 and width
    // 960, the new one x 960. 960 <= 0 fails, so the left picture must be shown before its target
    // goes.
    bool covers = now.x <= old.x && now.y <= old.y && now.x + now.width >= old.x + old.width &&
                  now.y + now.height >= old.y + old.height;
    if (!next.isBaseCamera || next.renderToRt || !covers) {
        ShowPicture();
        screenHasPicture_ = true;
    }
    // Recorded after ShowPicture's blit, which still reads the colour target.
    ReleaseTargets();
    CommitCommandBuffer(*renderCmd, true);
    // So are the copies of its colours and depths: they say nothing about the next picture.
    EachPass([](ScriptablePass& pass) { pass.EndFrameRendering(); });
}
void ScriptableRender::ReleaseTargets() {
    depthTarget.ReleaseTemporaryRT(*renderCmd);
    backupTarget.ReleaseTemporaryRT(*renderCmd);
    colorTargets[0].ReleaseTemporaryRT(*renderCmd);
    colorTargets[1].ReleaseTemporaryRT(*renderCmd);
}

/// Pixel by pixel.
bool ScriptableRender::CoversScreen(const ContextStatus& status) const {
    auto& graphics = context->GetGraphics();
    int width = graphics.Width(), height = graphics.Height();
    // Both the rectangle and the resolution must match. On a 1920x1080 screen a camera with
    // targets of 1344x756 fails, even if its rectangle fills the screen, because its picture has
    // to be scaled.
    return !status.renderToRt && status.pixelRect == engine::Rect{0, 0, float(width), float(height)} &&
           status.targetDescriptor.width == width && status.targetDescriptor.height == height;
}

/// A camera with a texture of its own draws into that at once, unless it sees itself in it.
bool ScriptableRender::DrawsInPlace(const ContextStatus& status) const {
    engine::gpu::TextureId own = status.renderToRt && camera->target ? camera->target->Gpu() : engine::gpu::TextureId();
    auto* desc = own ? context->GetGraphics().Device().Describe(own) : nullptr;
    const auto& wanted = status.targetDescriptor;
    // Needs the results of Cull: a texture that is seen in the picture can't be read and drawn
    // into at the same time.
    return desc && wanted.samples <= 1 && desc->samples <= 1 && desc->width == wanted.width &&
           desc->height == wanted.height &&
           status.pixelRect == engine::Rect{0, 0, float(desc->width), float(desc->height)} &&
           !context->Shows(results_, own);
}

void ScriptableRender::SetupRenderTarget(ContextStatus& status) {
    depthDropped_ = false;
    if (status.isBaseCamera) graded_ = false;
    // A camera over another needs new targets if there are none or if its scale differs, for
    // example an interface at scale 1 over a scene at 0.7.
    bool other = !status.isBaseCamera && (!TargetsReady() || status.renderScale != LastScale);
    bool begins = status.isBaseCamera;
    if (status.isBaseCamera) {
        AllocateTargets(status, DrawsInPlace(status));
    } else if (other) {
        // The picture so far goes on at this camera's resolution.
        RenderTargetHandle old = colorTargets[0];
        depthTarget.ReleaseTemporaryRT(*renderCmd);
        backupTarget.ReleaseTemporaryRT(*renderCmd);
        // A graded picture can go on directly on the screen if sizes match, unless it is there
        // already: then source and destination would be the same.
        AllocateTargets(status, graded_ && old.isActive && old.id != -1 && CoversScreen(status));
        if (old.isActive) {
            renderCmd->SetGlobalTexture(KeywordIds::Get().blitTexId, old.Identifier());
            renderCmd->Blit(old.Identifier(), colorTargetIds[0], CoreUtils::blitMat(), 0, {.load = false});
            old.ReleaseTemporaryRT(*renderCmd);
        } else if (screenHasPicture_) {
            // LeaveTargets has shown the earlier picture and released its target, so it is fetched
            // back from the screen.
            renderCmd->Copy(TargetId::Camera(), colorTargetIds[0]);
        } else {
            begins = true;  // a camera with a texture was the first, or the first one failed
        }
    }
    LastScale = status.renderScale;
    lastRect_ = status.pixelRect;
    engine::vec4 background(0);
    bool noSky = camera->clear == CameraClear::Skybox && !context->GetWorld().Get<engine::RenderSettings>().skybox;
    // New targets hold no usable depths, so `other` and `begins` clear them even for a camera that
    // clears nothing. `other` leaves the colours alone, because the earlier picture has just been
    // copied in. A skybox camera in a world without a skybox clears its colours, as nothing else
    // would fill the background.
    bool clearDepth = camera->clear != CameraClear::Nothing || other || begins, clearColor = begins || noSky;
    if (camera->clear == CameraClear::SolidColor) {
        auto& c = camera->background;
        background = ColorUtils::SrgbToLinear({c.r, c.g, c.b, c.a});
        clearColor = true;
    }
    ReSetRenderTarget(clearDepth, clearColor, background);
}

void ScriptableRender::ReSetRenderTarget(bool clearDepth, bool clearColor, engine::vec4 background) {
    // What is about to be cleared isn't loaded first. With both flags false this just binds the
    // targets again, which is needed after each blit or effect that drew elsewhere.
    renderCmd->SetTarget(colorTargetIds[0], depthTarget.Identifier(), {.load = !clearColor}, {.load = !clearDepth});
    renderCmd->ClearTarget(clearDepth, clearColor, background);
    if (const engine::Rect& part = camera->wanted; part != engine::Rect{0, 0, 1, 1}) {
        const engine::vec2 size = results_.parameters.pixels;
        // The start is rounded down and the end up, so pixels that are partly inside are drawn.
        // With a width of 101, x 0.5 and width 0.25, x becomes 50, the end ceil(75.75) = 76 and
        // the scissor 26 wide.
        const int x = int(part.x * size.x), y = int(part.y * size.y);
        renderCmd->SetScissor({x, y, int(std::ceil((part.x + part.width) * size.x)) - x,
                               int(std::ceil((part.y + part.height) * size.y)) - y});
    }
    CommitCommandBuffer(*renderCmd, true);
}

/// The other target has the picture now. It has one sample a pixel, so from here on everything has.
void ScriptableRender::GoOnInBackup(const ContextStatus& status) {
    // The former colour target becomes the backup, ready to be written by the next full-screen
    // step. The identifier must follow, as ReSetRenderTarget binds by it.
    std::swap(colorTargets[0], backupTarget);
    colorTargetIds[0] = colorTargets[0].Identifier();
    // Only the first step after drawing with several samples goes on from here; the exchange
    // resets the flag.
    if (!std::exchange(severalSamples_, false)) return;
    // This is the old multisampled colour target. Left active, it would be kept by the next
    // GetTemporaryRT in spite of the single sample asked for there.
    backupTarget.ReleaseTemporaryRT(*renderCmd);
    RenderTargetHandle single(int(KeywordIds::Get().DepthTarget(status.cameraIndex * 2 + 1).number()));
    auto desc = DepthDescriptor(status);
    desc.samples = 1;
    single.GetTemporaryRT(*renderCmd, desc, Filter::Point);
    // Colour and depth must have the same number of samples to be bound together, so the depths
    // move to a second target with its own name. After DropDepth there is nothing worth copying.
    if (!depthDropped_) renderCmd->Copy(depthTarget.Identifier(), single.Identifier());
    depthTarget.ReleaseTemporaryRT(*renderCmd);
    depthTarget = single;
}

void ScriptableRender::FullScreenBlit(ContextStatus& status, engine::Material* material, int pass, bool graded) {
    auto desc = ColorDescriptor(status);
    desc.samples = 1;
    if (graded && !status.renderToRt) {
        // GetTemporaryRT leaves an active target as it is, so the backup has to go before the
        // format can change.
        backupTarget.ReleaseTemporaryRT(*renderCmd);
        desc.format = engine::gpu::Format::SRGB8_A8;
        // Two cameras that lie over one another may both be graded: the second one's picture is there already.
        if (CoversScreen(status) && colorTargets[0].id != -1) backupTarget = RenderTargetHandle::CameraTarget;
    }
    backupTarget.GetTemporaryRT(*renderCmd, desc, Filter::Bilinear);
    renderCmd->SetGlobalTexture(KeywordIds::Get().blitTexId, colorTargetIds[0]);
    renderCmd->Blit(colorTargetIds[0], backupTarget.Identifier(), material ? material : CoreUtils::blitMat(), pass,
                    {.load = false});
    GoOnInBackup(status);
    // Stays set until the next base camera; SetupRenderTarget uses it to let a later camera draw
    // on the screen directly.
    graded_ |= graded;
    ReSetRenderTarget(false, false);
}

// Throws away the depths once nothing will test against them; the target stays allocated and
// bound. It returns early, keeping them, if this camera still has something to draw on the hud
// layer or if the next camera on the screen relies on them.
void ScriptableRender::DropDepth(const ContextStatus& status) {
    auto& ids = KeywordIds::Get();
    uint32_t hud = uint32_t(camera->cullingMask) & ids.hudLayer;
    if (hud && (!CameraCommandBufferEvent::Buffers(CommandBufferEventType::BeforeUI).empty() ||
                std::ranges::any_of(results_.set.items,
                                    [&](const engine::DrawItem& item) { return hud >> (item.layer & 31) & 1; })))
        return;
    for (size_t i = size_t(status.cameraIndex) + 1; !status.renderToRt && cameras && i < cameras->size(); ++i) {
        // Cameras with a texture don't touch the screen's targets and are skipped. The first one
        // without a texture decides: if it clears nothing it may go on with these depths,
        // otherwise it clears them itself and later cameras don't matter.
        if ((*cameras)[i]->target) continue;
        if ((*cameras)[i]->clear == CameraClear::Nothing) return;
        break;
    }
    depthDropped_ = true;
    context->GetGraphics().Device().Discard(context->Resolve(depthTarget.Identifier()));
}

// Tests the same three conditions as ApplyImageEffects, and the two must stay alike.
bool ScriptableRender::HasImageEffects() const {
    return std::ranges::any_of(camera->Owner().Components(), [](engine::Component* component) {
        auto* part = dynamic_cast<engine::CameraPart*>(component);
        return part && component->ActiveAndEnabled() && part->HasEffect();
    });
}

/// The enabled effects beside the camera work on its finished picture, in order of components.
void ScriptableRender::ApplyImageEffects(ContextStatus& status) {
    auto& components = camera->Owner().Components();
    for (size_t i = 0; i < components.size(); ++i) {
        auto* part = dynamic_cast<engine::CameraPart*>(components[i]);
        if (!part || !components[i]->ActiveAndEnabled() || !part->HasEffect()) continue;
        auto desc = ColorDescriptor(status);
        desc.samples = 1;
        backupTarget.GetTemporaryRT(*renderCmd, desc, Filter::Bilinear);
        // The effect gets resolved textures instead of this buffer, so the backup's allocation and
        // all earlier drawing must be executed first.
        CommitCommandBuffer(*renderCmd, true);
        try {
            part->ApplyEffect(*camera, context->Resolve(colorTargetIds[0]),
                              context->Resolve(backupTarget.Identifier()));
            // Reached only if the effect didn't throw. After a failure the targets don't trade
            // places, and the next effect starts from the last good picture.
            GoOnInBackup(status);
        } catch (const std::exception& error) {
            engine::Rendering::Current().Report(*components[i], error);
        }
        ReSetRenderTarget(false, false);
    }
}

// --- the picture's end -----------------------------------------------------------------------------------------------

void ScriptableRender::ShowPicture() {
    if (colorTargets[0].id == -1) return;  // it is there
    auto* target = context->GetGraphics().Device().Describe(context->Resolve(TargetId::Camera()));
    const bool covers = target && lastRect_ == engine::Rect{0, 0, float(target->width), float(target->height)};
    renderCmd->SetGlobalTexture(KeywordIds::Get().blitTexId, colorTargetIds[0]);
    // A picture that doesn't fill the target loads what is there: a camera on the left half must
    // not lose the right half drawn by another.
    renderCmd->Blit(colorTargetIds[0], TargetId::Camera(), CoreUtils::blitMat(), 0, {.load = !covers});
}
void ScriptableRender::EndFrameRendering() {
    if (TargetsReady()) {
        ShowPicture();
        engine::Camera* drawn = context->GetCamera();
        // A picture drawn into a camera's own texture isn't on the screen, so the flag isn't set
        // for it.
        if (!drawn || !drawn->target) screenHasPicture_ = true;
    }
    // The passes' buffers come first: they let go of what they read, then the picture is shown.
    EachPass([](ScriptablePass& pass) { pass.EndFrameRendering(); });
    ReleaseTargets();
    CommitCommandBuffer(*renderCmd, true);
}
