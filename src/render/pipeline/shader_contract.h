#pragma once
#include <array>
#include <vector>

#include "engine/graphics/command_buffer.h"
#include "engine/graphics/render_context.h"

/// The names through which the pipeline and the game's shaders meet, and the values set once a frame and once a camera.
/// Values of the engine's own shader globals begin with "eng_".
struct ContextStatus;

struct KeywordStrings {
    static constexpr const char *_InternalLut = "_InternalLut", *_CameraOpaqueTexture = "_CameraOpaqueTexture",
                                *_CameraDepthTexture = "_CameraDepthTexture",
                                *_CharacterShadowMap = "_CharacterShadowMap",
                                *_CharacterShadowMapSize = "_CharacterShadowMapSize",
                                *_WorldToCharacterLight = "_WorldToCharacterLight",
                                *_MainLightShadowmapTexture = "_MainLightShadowmapTexture", *_BlitTex = "_BlitTex",
                                *_ShadowBias = "_ShadowBias", *_LightDirection = "_LightDirection";
    // Pass tags.
    static constexpr const char *ShadowCaster = "ShadowCaster", *UniversalForward = "UniversalForward",
                                *SRPDefaultUnlit = "SRPDefaultUnlit", *ToonOutline = "ToonOutline",
                                *ZPrepass = "ZPrepass", *DistortionMask = "DistortionMask", *Always = "Always",
                                *CharacterShadowCaster = "CharacterShadowCaster";
    // Layers.
    static constexpr const char *UI = "UI", *Ground = "Ground", *HUD = "UIToplogo", *Particle = "Particle";
    // Keywords.
    static constexpr const char *_MAIN_LIGHT_SHADOWS = "_MAIN_LIGHT_SHADOWS",
                                *_MAIN_LIGHT_SHADOWS_CASCADE = "_MAIN_LIGHT_SHADOWS_CASCADE",
                                *_SHADOWS_SOFT = "_SHADOWS_SOFT",
                                *_ADDITIONAL_LIGHTS_VERTEX = "_ADDITIONAL_LIGHTS_VERTEX",
                                *_ADDITIONAL_LIGHTS = "_ADDITIONAL_LIGHTS",
                                *_MIXED_LIGHTING_SHADOWMASK = "_MIXED_LIGHTING_SHADOWMASK",
                                *SHADOWS_SHADOWMASK = "SHADOWS_SHADOWMASK", *SMAA = "SMAA",
                                *BLOOM_ENABLE = "BLOOM_ENABLE", *FXAA = "FXAA",
                                *DISTORTION_ENABLE = "DISTORTION_ENABLE", *COLOR_GRAY = "COLOR_GRAY";
    static constexpr const char* SMAA_QUICK = "SMAA_QUICK";  // of our own: in the uber pass alone
    // Of our own: what lit surfaces needn't work out while no effect uses it.
    static constexpr const char *SHADOW_SPLITS = "SHADOW_SPLITS", *MOVING_SHADOWS = "MOVING_SHADOWS",
                                *FIGURE_SHADOWS = "FIGURE_SHADOWS",
                                *MAIN_LAMP = "MAIN_LAMP",      // a lamp stands in for the sun
                                    *BAKED_SUN = "BAKED_SUN",  // lightmaps have its light, and only shadows are drawn
                                        *COLOR_NEUTRAL = "COLOR_NEUTRAL";  // no grading but the tone curve
};

/// Where figures stand in the order of drawing, and what shows them through walls.
constexpr int kXRayQueue = 2454, kFigureQueue = 2460;

/// Names as numbers and layers as masks, found once.
class KeywordIds {
public:
    static KeywordIds& Get();
    engine::gpu::Name blitTexId{KeywordStrings::_BlitTex}, _ShadowBiasId{KeywordStrings::_ShadowBias},
        _LightDirectionId{KeywordStrings::_LightDirection};
    uint32_t uiLayer, exceptUILayer, hudLayer, particleLayer, groundLayer;
    /// "__ColorTarget7" and so on; made when they are first asked for, so there is one for every camera.
    engine::gpu::Name ColorTarget(int slot) { return Slot(_ColorTargets, "__ColorTarget", slot); }
    engine::gpu::Name BackupTarget(int slot) { return Slot(_BackupTargets, "__BackupTarget", slot); }
    engine::gpu::Name DepthTarget(int slot) { return Slot(_DepthTargets, "__DepthTarget", slot); }

private:
    KeywordIds();
    static engine::gpu::Name Slot(std::vector<engine::gpu::Name>& names, const char* prefix, int slot);
    std::vector<engine::gpu::Name> _ColorTargets, _BackupTargets, _DepthTargets;
};

/// Once a frame, before any camera.
class PerFrameConstants {
public:
    static void Update(engine::World& world);
    /// The time vectors of this frame, through the buffer or, without one, at once.
    static void SetTimeConstants(engine::CommandBuffer* buffer);

private:
    static inline std::array<engine::vec4, 5> times_;
};

class PerCameraConstants {
public:
    static void Update(engine::Camera& camera, const ContextStatus& status);
};

/// Shared materials, formats and matrices. The materials live until the pipeline ends.
class CoreUtils {
public:
    static inline engine::gpu::Format colorFormat = engine::gpu::Format::R11G11B10F;
    static inline engine::gpu::Format depthFormat = engine::gpu::Format::R16;
    static inline engine::gpu::Format shadowFormat = engine::gpu::Format::D16;

    static engine::Material* lutBuilderMat() { return Shared(0, "Kalvo/Standard/LutBuilder"); }
    static engine::Material* blitMat() { return Shared(1, "Kalvo/Standard/Blit"); }
    static engine::Material* copyDepthMat() { return Shared(2, "Kalvo/Standard/CopyDepth"); }
    static engine::Material* bloomMat() { return Shared(3, "Kalvo/Standard/Bloom"); }
    static engine::Material* ssaoMat() { return Shared(4, "Kalvo/Standard/SSAO"); }
    static engine::Material* hbaoMat() { return Shared(5, "Kalvo/Standard/HBAO"); }
    static engine::Material* cloudShaodwMat() { return Shared(6, "Kalvo/Standard/CloudShadow"); }
    static engine::Material* uberMat() { return Shared(7, "Kalvo/Standard/Uber"); }
    static engine::Material* smaaMat() { return Shared(8, "Hidden/Custom/SMAA"); }
    static void DropMaterials();
    /// A miss is logged once.
    static bool SupportsRenderTextureFormat(engine::gpu::Format format);
    /// World to texture space (0 to 1) of a shadow map.
    static engine::mat4 GetAdjustedMatrice(engine::mat4 projection, const engine::mat4& view, bool flip = false);
    static uint32_t GetPerObjectLightFlags(int extraLights) { return engine::kLitObjects; }
    static engine::gpu::TextureDesc CreateRenderTextureDescriptor(int width, int height, int depthBits, int samples,
                                                                  bool sRGB = false, bool bindMultisampled = false,
                                                                  bool dynamicScale = false, bool memoryless = false);
    static engine::gpu::Format DepthFormat(int bits);
    static void SetViewProjectionMatrices(engine::CommandBuffer& buffer, const engine::mat4& view,
                                          const engine::mat4& projection, bool flip = false, bool inverse = false) {
        buffer.SetViewProjection(view, projection);
    }
    static void SetInvViewProjectionMatrices(engine::CommandBuffer& buffer, const engine::mat4& view,
                                             const engine::mat4& projection);
    static void SetKeyword(engine::CommandBuffer& buffer, engine::gpu::Name keyword, bool on) {
        buffer.EnableKeyword(keyword, on);
    }

private:
    static engine::Material* Shared(int which, const char* shader);
    static inline engine::Ref<engine::Material> materials_[9];
};
