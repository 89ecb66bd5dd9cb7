/*
 * Blurs a smaller copy of the picture and hands it to the material's last pass together with the
 * sharp one. The focus follows `target` if there is one, otherwise FocusDistance holds.
 * BeginSample, through isStatic and sampled, decides whether ApplyEffect blurs or just copies.
 */
#include "render/effects/depth_of_field_simple.h"

#include <algorithm>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

void DepthOfFieldSimple::BeginSample(bool once) {
    isStatic = once;
    if (once) sampled = false;
}
void DepthOfFieldSimple::WhenCreated() {
    mainCamera = Owner().GetComponent<engine::Camera>();
}
void DepthOfFieldSimple::WhenEnabled() {
    if (mainCamera) mainCamera->depthTextureMode = 1;
}
void DepthOfFieldSimple::WhenDisabled() {
    if (mainCamera) mainCamera->depthTextureMode = 0;
}

void DepthOfFieldSimple::ApplyEffect(engine::Camera& camera, TextureId from, TextureId to) {
    engine::Material* material = Mat.Get();
    if ((isStatic && sampled) || !material || !material->Works()) return Draw(from, to);
    // Set only past the check above, so a picture copied for want of a working material doesn't
    // use up the single sample.
    sampled = true;
    if (engine::Transform* place = target.Get()) {
        engine::vec3 behind = engine::Normalized(place->Position() - camera.GetTransform().Position()) * range;
        // A target 9 units straight ahead, with range 1 and a far plane of 100, gives 10 / 100 =
        // 0.1.
        FocusDistance = camera.WorldToViewport(place->Position() + behind).z / std::max(camera.farPlane, 0.001f);
    }
    engine::gpu::TextureDesc size = *engine::Graphics::Current().Device().Describe(from);
    int divisor = std::max(Quality, 1);
    size.width = std::max(size.width / divisor, 1), size.height = std::max(size.height / divisor, 1);
    size.name.clear();
    static const engine::gpu::Name first{"_FocusFirst"}, second{"_FocusSecond"};
    material->SetFloat("_BlurSize", BlurSize);
    material->SetFloat("_FocusDistance", FocusDistance);
    Commands().GetTemporary(first, size, engine::gpu::Filter::Bilinear);
    Commands().GetTemporary(second, size, engine::gpu::Filter::Bilinear);
    Draw(from, first);
    // Each pair ends in `first`, so the last pass finds the result there after any number of
    // pairs, even 0.
    for (int i = 0; i < std::clamp(interator, 0, 16); ++i)
        Draw(first, second, material, 0), Draw(second, first, material, 1);
    Commands().SetGlobalTexture("_BlurTex", first);
    Draw(from, to, material, 2);
    Commands().ReleaseTemporary(first);
    Commands().ReleaseTemporary(second);
    // The last Draw has already emptied the buffer; without this the releases would wait for the
    // next picture.
    Run();
}

DESCRIBE(DepthOfFieldSimple) {
    using Self = DepthOfFieldSimple;
    type.Base<ImageEffect>();
    type.Summary("Sharp at one distance, blurred before and behind it.");
    type.Fields<&Self::target, &Self::range, &Self::Mat, &Self::BlurSize, &Self::interator, &Self::FocusDistance,
                &Self::FocusRange, &Self::Quality, &Self::isStatic>();
    type.Methods<&Self::BeginSample>();
}
