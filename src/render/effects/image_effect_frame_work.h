#pragma once
#include <string>

#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"

/// How far a scene is drawn, kept for its files.
struct ConfigSpecialData {
    float farclip = 0, fogstart = 0, fogend = 0;
};

/// On the player's camera: whether an effect reads the finished picture as a texture. The other fields are kept for files
/// and scripts; nothing in the client reads them.
class GlobalImageEffectFrameWork final : public engine::Component {
public:
    static inline engine::Ref<GlobalImageEffectFrameWork> Instance;
    bool renderToTexute = false;

    engine::Ref<engine::Component> Config;  // the scene's GlobalSceneData
    ConfigSpecialData data;
    std::string GlobalImageEffect, ReverseDepth;
    engine::Ref<engine::Shader> shader;
    engine::Ref<engine::Material> material, reverseMaterial;
    engine::Ref<engine::Camera> mainCamera, shadowMappingCamera;
    engine::Ref<engine::Component> renderTarget;     // the camera's CustomRenderTarget
    engine::Ref<engine::Object> reverseDepthBuffer;  // a list of drawing commands
    bool autoInit = false, isStarted = false, useReverseDepth = false;

    void WhenCreated() override { Instance = this; }
};
