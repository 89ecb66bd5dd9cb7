/*
 * Blends each picture with the last result kept in prevRT. For a scene camera BeforeRender shifts
 * the projection, AfterRender takes the shift back and ApplyEffect blends; for the interface
 * AfterRender does all the work on uiRT. Both ways meet in Resolve, where `init` tells whether
 * prevRT can be used yet.
 */
#include "render/effects/taa.h"

#include <glm/matrix.hpp>

#include "engine/script/describe.h"
#include "render/effects/image_effect_frame_work.h"

static void Flag(const TAA& taa, bool on) {
    if (!taa.isInUI && GlobalImageEffectFrameWork::Instance) GlobalImageEffectFrameWork::Instance->renderToTexute = on;
}
void TAA::WhenEnabled() {
    init = false;
    if (!material) material = engine::Material::Make("Hidden/TAA");
    material->EnableKeyword("USE_DEPTH", !isInUI);
    Flag(*this, true);
}
void TAA::WhenDisabled() {
    Flag(*this, false);
}
void TAA::WhenDestroyed() {
    for (auto* texture : {prevRT.Get(), result_.Get()})
        if (texture) engine::Destroy(texture);
    if (material) engine::Destroy(material.Get());
}

/// Evenly spread numbers between 0 and 1.
static float Halton(int i, int base) {
    // Mirrors the digits of i behind the point: 3 in base 2 gives 0.5 + 0.25 = 0.75.
    float part = 1, sum = 0;
    for (; i; i /= base) part /= float(base), sum += part * float(i % base);
    return sum;
}
void TAA::BeforeRender(engine::Camera& camera) {
    if (isInUI) return;
    jitterIndex = (jitterIndex + 1) % 8;
    auto& graphics = engine::Graphics::Current();
    engine::mat4 projection = camera.Projection();
    // The index starts at 1 because Halton gives 0 for 0. For jitterIndex 1 the shift is (0.25 -
    // 0.5) / width.
    projection[2][0] += (Halton(jitterIndex + 1, 2) - 0.5f) / float(graphics.Width());
    projection[2][1] += (Halton(jitterIndex + 1, 3) - 0.5f) / float(graphics.Height());
    camera.SetProjection(projection);
}
void TAA::AfterRender(engine::Camera& camera) {
    if (!isInUI) return camera.ResetProjection();
    if (!uiRT) return;
    Fit(result_, uiRT->Width(), uiRT->Height(), "TAA result");
    // A pass can't read the texture it draws to, so the picture goes through result_ and back.
    Resolve(*uiRT, *result_);
    Draw(*result_, *uiRT);
}
void TAA::ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) {
    engine::mat4 now = camera.Projection() * camera.View();
    // Leads from this frame's clip space through the world to the last frame's; prevVP may be
    // replaced only afterwards.
    Commands().SetGlobalMatrix("_CombinedVP", prevVP * glm::inverse(now));
    prevVP = now;
    Resolve(from, to);
}

void TAA::Resolve(engine::TargetId from, engine::TargetId to) {
    auto& graphics = engine::Graphics::Current();
    if (Fit(prevRT, isInUI ? uiRT->Width() : graphics.Width(), isInUI ? uiRT->Height() : graphics.Height(),
            "TAA prevRT"))
        init = false;
    // Without a usable history the picture stands in for its own, so nothing stale is blended in.
    Commands().SetGlobalTexture("_PrevTexture", init ? engine::TargetId(*prevRT) : from);
    init = true;
    Draw(from, to, material.Get());
    Draw(to, *prevRT);
}
/// True when it was made anew.
bool TAA::Fit(engine::Ref<engine::Texture>& texture, int width, int height, const char* name) {
    if (texture && texture->Width() == width && texture->Height() == height) return false;
    if (texture) engine::Destroy(texture.Get());
    texture = engine::Texture::MakeTarget(
        {.width = width, .height = height, .format = engine::gpu::Format::RGBA8, .name = name});
    return true;
}

DESCRIBE(TAA) {
    type.Base<ImageEffect>();
    type.Summary("Smooth edges over time.");
    type.Fields<&TAA::isInUI, &TAA::uiRT>();
}
