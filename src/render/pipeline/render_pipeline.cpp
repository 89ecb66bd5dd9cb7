/*
 * Runs a frame from the list of cameras to the submitted context. Render sorts the cameras, draws
 * those without a target first and those with one afterwards, and for each of them RenderCamera
 * builds a fresh status, sets the camera's constants and calls the renderer. The asset is static
 * and shared, and its settings may be missing, so each use checks for null. Formats are chosen
 * once at construction and stored in CoreUtils, before the renderer is created.
 */
#include "render/pipeline/render_pipeline.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/pipeline/camera_post_process.h"
#include "render/pipeline/scriptable_render.h"
#include "render/pipeline/shader_contract.h"

using engine::gpu::Format;

KalvoRenderPipeline::KalvoRenderPipeline(KalvoRenderPipelineAsset* active) {
    // Set before the check, since EnvironmentCheck reads the static asset. Without an asset there
    // is no renderer, and Render returns at once.
    asset = active;
    if (!active) {
        engine::Error("Error! No RenderPipelineAsset Find,Pipeline Creation failed!");
        return;
    }
    EnvironmentCheck();
    renderer = std::make_unique<ScriptableRender>();
    if (OnCreateRenderPipeline) OnCreateRenderPipeline();
}
KalvoRenderPipeline::~KalvoRenderPipeline() {
    Dispose();
}
void KalvoRenderPipeline::Dispose() {
    // The asset may already point to a newer pipeline, whose entry must stay.
    if (asset && asset->currentActivePipeline == this) asset->currentActivePipeline = nullptr;
    // Makes a second call harmless: the destructor calls Dispose again after an explicit one.
    if (!renderer) return;
    renderer->Dispose();
    renderer.reset();
    CoreUtils::DropMaterials();
}

void KalvoRenderPipeline::EnvironmentCheck() {
    auto* settings = asset.Get();
    if (!settings) return;
    // Returns the first supported format in the order given, so the wish of the asset comes before
    // the substitutes.
    auto first = [](std::initializer_list<Format> formats, Format otherwise) {
        for (Format format : formats)
            if (CoreUtils::SupportsRenderTextureFormat(format)) return format;
        return otherwise;
    };
    if (auto* rendering = engine::Rendering::Existing()) {
        rendering->lightsUseLinearIntensity = settings->lightsUseLinearIntensity;
        rendering->useBatcher = settings->UseSrpBatcher;
    }
    CoreUtils::colorFormat = first({settings->renderTargetFormat}, Format::RGBA16F);
    CoreUtils::depthFormat =
        first({settings->defaultDepthTargetFormat, Format::R16, Format::R16F, Format::R32F}, Format::RGBA8);
    // Settings of 0 and 16 bits both lead to D16. If the wanted format is not supported, D24 is
    // tried, and then the depth format chosen just above, which is why that one comes first.
    Format shadow = settings->shadowmapBufferBits <= ShadowmapBufferBits::_16   ? Format::D16
                    : settings->shadowmapBufferBits == ShadowmapBufferBits::_24 ? Format::D24
                                                                                : Format::D32F;
    CoreUtils::shadowFormat = first({shadow, Format::D24}, CoreUtils::depthFormat);
    // At least 1 bit is asked for, so a setting of 0 still checks a real depth format.
    if (!CoreUtils::SupportsRenderTextureFormat(CoreUtils::DepthFormat(std::max(int(settings->depthBufferBits), 1))))
        engine::Error("This pipeline is NOT supported in Current Platform!");
}

// Sorts the caller's list in place by the whole part of the depth: 1.2 and 1.9 count as equal and
// keep their order, while 2.0 comes after both.
void KalvoRenderPipeline::Render(engine::RenderContext& context, std::vector<engine::Camera*>& cameras) {
    if (!renderer) return;
    renderer->context = &context;
    BeginFrame(cameras);
    renderer->cameras = &cameras;
    PerFrameConstants::Update(context.GetWorld());
    // Few cameras, nearly in order; equal ones stay as they were.
    for (size_t i = 1; i < cameras.size(); ++i)
        for (size_t k = i; k > 0 && std::trunc(cameras[k - 1]->depth) > std::trunc(cameras[k]->depth); --k)
            std::swap(cameras[k - 1], cameras[k]);

    renderer->BeginFrame();
    // Holds places in the sorted list, so a postponed camera still gets its own index in the
    // status.
    textureCameras_.clear();
    for (size_t i = 0; i < cameras.size(); ++i) {
        if (cameras[i]->target)
            textureCameras_.push_back(i);
        else
            RenderCamera(context, *cameras[i], int(i));
    }
    // Ends the shared picture of the screen cameras once, and only if there were any. A camera
    // with a texture ends its own in RenderCamera.
    if (textureCameras_.size() < cameras.size()) renderer->EndFrameRendering();
    for (size_t i : textureCameras_) RenderCamera(context, *cameras[i], int(i));
    context.ReleaseTemporaries();
    context.Submit();
    EndFrame(cameras);
    // The pointer refers to the caller's list, which need not outlive this call.
    renderer->cameras = nullptr;
}

void KalvoRenderPipeline::RenderCamera(engine::RenderContext& context, engine::Camera& camera, int index) {
    if (camera.Alive()) BeginCamera(camera);
    if (!camera.Alive()) return;     // by a listener, in an earlier camera's turn or just now
    bool onScreen = !camera.target;  // its parts may just have given it a texture
    // An error is caught here so that the steps after it still run: EndCamera has to follow
    // BeginCamera even if drawing failed.
    try {
        ContextStatus status = CreateContextStatus(camera, index, onScreen);
        SetupPerCameraConstants(camera, status);
        renderer->RenderingSingleCamera(camera, context, status);
    } catch (const std::exception& error) {
        engine::Rendering::Current().Report(camera, error);
    }
    if (!onScreen) renderer->EndFrameRendering();
    EndCamera(camera);
}

void KalvoRenderPipeline::SetupPerCameraConstants(engine::Camera& camera, const ContextStatus& status) {
    PerCameraConstants::Update(camera, status);
}

ContextStatus KalvoRenderPipeline::CreateContextStatus(engine::Camera& camera, int index, bool onScreen) {
    auto* settings = asset.Get();
    CameraPostProcess* own = nullptr;
    // own stays null for a camera without such a component, so every use below tests it.
    PostProcessManager::instance().GetCameraPostProcess(&camera, own);
    KeywordIds& ids = KeywordIds::Get();
    uint32_t mask = uint32_t(camera.cullingMask);

    ContextStatus status;
    status.cameraIndex = index;
    status.needReBuildLut = true;
    // The first camera on the screen begins a picture even if it clears nothing, as there is none
    // before it to draw over.
    status.isBaseCamera = !onScreen || index == 0 || camera.clear == engine::CameraClear::Skybox ||
                          camera.clear == engine::CameraClear::SolidColor;
    status.rendering3DScene = mask & ids.exceptUILayer;
    status.renderingUI = mask & ids.uiLayer;
    status.copyColorRt = own && own->needColorCopy;
    status.copyDepth = (own && own->needDepth) || camera.depthTextureMode & 1;
    status.enableShadowMap = !own || !own->disableShadowMap;
    status.renderToRt = bool(camera.target);
    // Only a screen camera that sees no interface layer uses the scene scale. One that draws to a
    // texture, or sees the interface too, uses the general scale.
    status.renderScale = !settings                         ? 1
                         : onScreen && !status.renderingUI ? settings->renderSceneScale
                                                           : settings->renderScale;
    status.pixelRect = camera.PixelRect();
    status.viewMatrix = camera.View();
    status.projectionMatrix = camera.Projection();
    status.effectSetting = own && own->profile ? own->profile.Get()
                           : settings          ? settings->effectSetting.Get()
                                               : nullptr;
    // Without a profile the values stay 0. The camera's component comes last and gets the
    // profile's values to start from.
    if (auto* profile = status.effectSetting) status.bloom = {profile->bloomThreshold, profile->bloomIntensity};
    if (own) status.bloom = own->Bloom(status.bloom);
    // The size is cut to whole pixels: a width of 1001 at scale 0.75 is 750.75 and becomes 750.
    status.targetDescriptor = CoreUtils::CreateRenderTextureDescriptor(
        int(status.renderScale * status.pixelRect.width), int(status.renderScale * status.pixelRect.height), 0,
        settings ? int(settings->msaaQuality) : 1);
    // Comes last so that the callback sees every value. The descriptor is already made by then, so
    // a changed renderScale does not resize it.
    if (OnCreateContexCallBack) OnCreateContexCallBack(status, camera);
    return status;
}
