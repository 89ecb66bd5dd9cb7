/*
 * Supplies the global values that shaders read and the helpers that passes share: names, layer
 * masks, materials, texture descriptions and matrices. The frame update writes straight into the
 * global property table and stores the time vectors, so it must run before anything sends those
 * again. The camera update then overwrites its own globals for each camera, from a status whose
 * rect, scale and view matrix must already be filled in.
 */
#include "render/pipeline/shader_contract.h"

#include <cmath>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "render/pipeline/context_status.h"
#include "render/pipeline/render_pipeline.h"

using engine::mat4;
using engine::vec2;
using engine::vec3;
using engine::vec4;
using engine::gpu::Name;

KeywordIds& KeywordIds::Get() {
    static KeywordIds ids;
    return ids;
}
KeywordIds::KeywordIds() {
    // A name without a layer gives an empty mask, because a shift by a negative number is
    // undefined. Layer 5 gives 1u << 5 = 32.
    auto mask = [](const char* name) {
        const int number = engine::LayerNumber(name);
        return number < 0 ? 0u : 1u << number;
    };
    uiLayer = mask(KeywordStrings::UI);
    // With no UI layer the mask above is 0, and this one then takes in every layer.
    exceptUILayer = ~uiLayer;
    hudLayer = mask(KeywordStrings::HUD);
    particleLayer = mask(KeywordStrings::Particle);
    groundLayer = mask(KeywordStrings::Ground);
}
// Fills the list up to the slot asked for: slot 2 of an empty list makes the names ending in 0, 1
// and 2. The slot must not be negative. The name is returned by value, so later growth of the list
// can't leave a caller with a dangling reference.
Name KeywordIds::Slot(std::vector<Name>& names, const char* prefix, int slot) {
    while (int(names.size()) <= slot) names.push_back(engine::Print("{}{}", prefix, names.size()));
    return names[size_t(slot)];
}

// --- constants -------------------------------------------------------------------------------------------------------

/// Sets values at once, not through a buffer.
struct Now {
    engine::Graphics& graphics;
    void SetVector(Name name, const vec4& value) const { Told(name).SetVector(name, value); }
    void SetMatrix(Name name, const mat4& value) const { Told(name).SetMatrix(name, value); }
    // Both setters go through here, so a device that marks commands also notes the values that no
    // command buffer carries.
    engine::gpu::PropertyTable& Told(Name name) const {
        auto& device = graphics.Device();
        if (device.markCommands) device.Mark("set " + name.text());
        return graphics.globals;
    }
};

void PerFrameConstants::Update(engine::World& world) {
    Now globals{world.Get<engine::Graphics>()};
    auto& settings = world.Get<engine::RenderSettings>();
    static const Name glossy{"_GlossyEnvironmentColor"}, subtractive{"_SubtractiveShadowColor"};
    // The two colours start in different spaces, hence the two conversions: the probe's term is
    // linear, the shadow colour is sRGB.
    globals.SetVector(glossy, ColorUtils::ConvertLinearToActiveColorSpace(
                                  vec4(settings.AmbientProbe()[0] * settings.reflectionIntensity, 1)));
    auto& shadow = settings.subtractiveShadowColor;
    globals.SetVector(subtractive, ColorUtils::ConvertSRGBToActiveColorSpace({shadow.r, shadow.g, shadow.b, 1}));

    // Read once and kept, so that each later call of SetTimeConstants in this frame sends the same
    // times.
    times_ = engine::ShaderTimes(world.clock);
    SetTimeConstants(nullptr);
}
void PerFrameConstants::SetTimeConstants(engine::CommandBuffer* buffer) {
    for (size_t i = 0; i < times_.size(); ++i) {
        const auto& names = engine::ShaderTimeNames();
        if (buffer)
            buffer->SetGlobalVector(names[i], times_[i]);
        else
            Now{engine::Graphics::Current()}.SetVector(names[i], times_[i]);
    }
}

void PerCameraConstants::Update(engine::Camera& camera, const ContextStatus& status) {
    Now globals{camera.GetWorld().Get<engine::Graphics>()};
    // An empty rect counts as one pixel, which keeps the divisions below defined.
    float w = std::max(status.pixelRect.width, 1.0f), h = std::max(status.pixelRect.height, 1.0f),
          s = status.renderScale;
    float n = camera.nearPlane, f = camera.farPlane;
    static const Name scaled{"_ScaledScreenParams"}, position{"_WorldSpaceCameraPos"}, screen{"_ScreenParams"},
        zBuffer{"_ZBufferParams"}, projection{"_ProjectionParams"}, orthographic{"eng_OrthoParams"},
        toCamera{"eng_WorldToCamera"}, toWorld{"eng_CameraToWorld"};
    float sw = std::max(s * w, 1.0f), sh = std::max(s * h, 1.0f);
    // The last two parts are 1 plus the size of a pixel. A rect of 1920 x 1080 at scale 0.5 gives
    // {960, 540, 1 + 1/960, 1 + 1/540}.
    globals.SetVector(scaled, {sw, sh, 1 + 1 / sw, 1 + 1 / sh});
    globals.SetVector(position, vec4(camera.GetTransform().Position(), 1));
    globals.SetVector(screen, {w, h, 1 + 1 / w, 1 + 1 / h});
    // A plane at zero gets an inverse of 0 instead of an infinite one, which would spoil the
    // vectors below.
    float invN = std::abs(n) < 1e-6f ? 0 : 1 / n, invF = std::abs(f) < 1e-6f ? 0 : 1 / f;
    // Turns a depth d, 0 at the near plane and 1 at the far one, into a distance by 1 / (z d + w).
    // Near 0.5 and far 100 give z = -1.99 and w = 2, so d = 0 yields 0.5 and d = 1 yields 100.
    globals.SetVector(zBuffer, {1 - f * invN, f * invN, (1 - f * invN) * invF, f * invN * invF});
    globals.SetVector(projection, {1, n, f, invF});
    globals.SetVector(orthographic,
                      {w / h * camera.orthographicSize, camera.orthographicSize, 0, camera.orthographic ? 1 : 0});
    // Multiplied from the left, this negates only the z row of the view. The inverse is taken from
    // the flipped matrix, so that the two globals undo each other.
    mat4 flip(1);
    flip[2][2] = -1;
    mat4 worldToCamera = flip * status.viewMatrix;
    globals.SetMatrix(toCamera, worldToCamera);
    globals.SetMatrix(toWorld, glm::inverse(worldToCamera));
}

// --- shared ----------------------------------------------------------------------------------------------------------

engine::Material* CoreUtils::Shared(int which, const char* shader) {
    auto& material = materials_[which];
    // Made at the first request and then shared, so properties that one pass sets are still there
    // for the next user.
    if (!material) material = engine::Material::Make(shader);
    return material.Get();
}
void CoreUtils::DropMaterials() {
    for (auto& material : materials_) DestroyNow(material.Get());
}

bool CoreUtils::SupportsRenderTextureFormat(engine::gpu::Format format) {
    return engine::Graphics::Current().Device().Renderable(format);
}

mat4 CoreUtils::GetAdjustedMatrice(mat4 projection, const mat4& view, bool) {
    auto* asset = KalvoRenderPipeline::asset.Get();
    // Only the z row changes sign. This has to come before the step to texture space, whose offset
    // must not be negated.
    if (asset && asset->forceReversedZBuffer)
        for (int column = 0; column < 4; ++column) projection[column][2] = -projection[column][2];
    // The diagonal halves and the last column adds a half, so -1 becomes 0 and 1 stays 1. That
    // column also puts w back to 1.
    mat4 toTexture(0.5f);
    toTexture[3] = {0.5f, 0.5f, 0.5f, 1};
    return toTexture * projection * view;
}

engine::gpu::Format CoreUtils::DepthFormat(int bits) {
    using F = engine::gpu::Format;
    // 0 bits give no depth, 16 and 24 share D24S8, and 32 gives D32FS8.
    return bits <= 0 ? F::None : bits <= 24 ? F::D24S8 : F::D32FS8;
}
engine::gpu::TextureDesc CoreUtils::CreateRenderTextureDescriptor(int width, int height, int depthBits, int samples,
                                                                  bool sRGB, bool, bool, bool) {
    engine::gpu::TextureDesc desc{.width = std::max(width, 1), .height = std::max(height, 1)};
    // A description is for depth or for colour: with any depth bits, `sRGB` has no effect.
    desc.format = depthBits > 0 ? DepthFormat(depthBits) : sRGB ? engine::gpu::Format::SRGB8_A8 : colorFormat;
    desc.samples = samples > 1 ? engine::Graphics::Current().Device().ClampSamples(samples) : 1;
    return desc;
}

void CoreUtils::SetInvViewProjectionMatrices(engine::CommandBuffer& buffer, const mat4& view, const mat4& projection) {
    static const Name names[] = {"eng_InverseView", "eng_InverseProjection", "eng_InverseViewProjection"};
    mat4 inverseView = glm::inverse(view), inverseProjection = glm::inverse(projection);
    buffer.SetGlobalMatrix(names[0], inverseView);
    buffer.SetGlobalMatrix(names[1], inverseProjection);
    // The inverse of projection * view is the product of the inverses in reverse order, which
    // saves a third inversion.
    buffer.SetGlobalMatrix(names[2], inverseView * inverseProjection);
}
