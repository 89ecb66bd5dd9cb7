/*
 * Declares the light values that are kept between the setup calls of a camera and sent to the
 * shaders from there. SetupMainLight comes before SetupShadow, which uses its mixed lighting
 * state.
 */
#pragma once
#include <array>

#include "render/pipeline/context_status.h"
#include "render/pipeline/shader_contract.h"

/// Visible lights as the forward shaders read them: the main light, up to 32 others, and the main light's shadow.
enum class MixedLightingSetup { None = 0, ShadowMask = 1, Subtractive = 2 };

class LightConstants {
public:
    // Sizes the arrays below and also limits how many lights the index map may refer to.
    static constexpr int kMostLights = 32;
    bool softShadow = true;
    // shadowmapSize, like worldToShadow, is only read by SetupShadow, so the caller fills both
    // before that call.
    engine::vec4 lightDirection{0}, shadowParam{0}, shadowmapSize{0};
    engine::vec4 mainLightPosition{0, 0, 1, 0}, mainLightColor{0, 0, 0, 1};
    std::array<engine::mat4, 5> worldToShadow{};  // the fifth takes no shadow
    std::array<engine::vec4, kMostLights> additionalLightPositions{}, additionalLightColors{},
        additionalLightAttenuations{}, additionalLightSpotDirs{}, additionalLightOcclusionProbes{};
    MixedLightingSetup mixedLightingSetup = MixedLightingSetup::None;

    void SetupMainLight(engine::CommandBuffer& cmd, ContextStatus& status);
    void SetupAdditionalLight(engine::CommandBuffer& cmd, ContextStatus& status, bool perVertex, int perObjectLimit);
    void SetupShadow(engine::CommandBuffer& cmd, const std::array<engine::ShadowSplit, 4>& splits,
                     const engine::gpu::TextureDesc& map, const ContextStatus& status, engine::Camera& camera,
                     float shadowDistance);

private:
    int SetupPerObjectLightIndices(ContextStatus& status, int mainLight);
};
