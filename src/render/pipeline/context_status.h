#pragma once
#include "engine/graphics/command_buffer.h"
#include "engine/graphics/culling.h"
#include "render/pipeline/effect_profile.h"

/// What the passes know of the camera that is drawn. Made anew for each camera each frame; passes may write into it for
/// those after them.
struct ContextStatus {
    int cameraIndex = 0;  // in the sorted cameras of the frame
    bool needReBuildLut = true;
    bool isBaseCamera = true;      // begins a picture of its own
    bool rendering3DScene = true;  // sees a layer that isn't the interface's
    bool renderingUI = false;
    bool renderingSpecialCamera = false;
    bool copyColorRt = false, copyDepth = false;
    bool enableShadowMap = true;
    bool distorts = false;  // something that is seen bends the picture behind it
    bool renderToRt = false;
    float renderScale = 1;
    engine::Rect pixelRect;
    int mainLightIndex = 0, additionalLightsCount = 0;
    engine::mat4 viewMatrix{1}, projectionMatrix{1};
    engine::CullingResults* cullingResults = nullptr;  // the renderer's
    KalvoPipelineEffectProfile* effectSetting = nullptr;
    engine::vec2 bloom{0};  // threshold and intensity: the profile's, or those of a place
    engine::CullingParameters cullingParameters;
    engine::gpu::TextureDesc targetDescriptor;
    engine::TargetId bloomRTId, sunShaftRtId;
};
