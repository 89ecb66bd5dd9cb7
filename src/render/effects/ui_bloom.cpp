/*
 * Catches what modelCamera draws in mainRT, builds the glow from a chain of ever smaller textures
 * and writes picture and glow to secRT. WhenStarted hooks BeforeModel and Bloom to the camera, so
 * the work happens round its rendering and not in ApplyEffect. The material and the screen size
 * are static and shared by all instances.
 */
#include "render/effects/ui_bloom.h"

#include <algorithm>

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/effects/taa.h"
#include "render/reflections/ui_inverted.h"

using engine::gpu::Filter;
using engine::gpu::Format;
using engine::gpu::Name;

void UIBloom::WhenStarted() {
    auto& graphics = engine::Graphics::Current();
    width = graphics.Width(), height = graphics.Height();
    if (!modelCamera) modelCamera = Owner().GetComponent<engine::Camera>();
    mainRT = engine::Texture::MakeTarget(
        {.width = width, .height = height, .format = Format::R11G11B10F, .name = "UI Main Texture"});
    secRT = engine::Texture::MakeTarget(
        {.width = width, .height = height, .format = Format::RGBA8, .name = "UI Sec Texture"});
    if (!material) material = engine::Material::Make("Hidden/UIBloom");
    inited = true;
    // Even without a camera both textures exist by now, so `inited` is already set for
    // WhenDestroyed.
    if (!modelCamera) return;
    if (!UIInverted::isSecondPanel) {
        auto* smooth = modelCamera->Owner().AddComponent<TAA>();
        smooth->isInUI = true, smooth->uiRT = secRT;
    }
    engine::Ref<UIBloom> self(this);
    // The listeners aren't taken off the camera again, hence the check of `self` at each call.
    modelCamera->beforeRender.Add([self](engine::Camera*) {
        if (self && self->ActiveAndEnabled()) self->BeforeModel();
    });
    modelCamera->afterRender.Add([self](engine::Camera*) {
        if (self && self->ActiveAndEnabled()) self->Bloom();
    });
}
void UIBloom::WhenDestroyed() {
    if (!inited) return;
    engine::Destroy(mainRT.Get()), engine::Destroy(secRT.Get());
    modelCamera = nullptr;
}

void UIBloom::BeforeModel() {
    auto& device = engine::Graphics::Current().Device();
    device.Discard(mainRT->Gpu()), device.Discard(secRT->Gpu());
    modelCamera->target = mainRT;
}

void UIBloom::Bloom() {
    modelCamera->target = nullptr;
    static const Name down[BLOOM_COUNT] = {"_UIDown0", "_UIDown1", "_UIDown2", "_UIDown3", "_UIDown4"},
                      up[BLOOM_COUNT] = {"_UIUp0", "_UIUp1", "_UIUp2", "_UIUp3", "_UIUp4"}, previous{"_PrevBloomTex"};
    // Set at each call because other instances write their own numbers to the same material.
    material->SetFloat("_BloomIntensity", intensity);
    material->SetFloat("_BloomThreshold", threshold);
    // With threshold 1.5 and KNEE 0.5 this is {1, 1, 0.5, 0}.
    material->SetVector("_Curve", {threshold - KNEE, 2 * KNEE, 0.25f / KNEE, 0});
    auto& commands = Commands();
    // Halves per level: a screen of 1920 by 1080 starts at 960 by 540 and ends at 60 by 33.
    for (int k = 0; k < BLOOM_COUNT; ++k)
        for (Name name : {down[k], up[k]})
            commands.GetTemporary(name,
                                  {.width = std::max(width >> (k + 1), 1),
                                   .height = std::max(height >> (k + 1), 1),
                                   .format = Format::R11G11B10F},
                                  Filter::Bilinear);
    Draw(*mainRT, down[0], material.Get(), 0);
    for (int k = 0; k + 1 < BLOOM_COUNT; ++k) Draw(down[k], down[k + 1], material.Get(), 1);
    for (int k = BLOOM_COUNT - 2; k >= 0; --k) {
        // The smallest level has no drawn up picture, so k = 3 takes down[4]; from there each step
        // builds on the one before, until up[0] holds the whole glow.
        commands.SetGlobalTexture(previous, k == BLOOM_COUNT - 2 ? down[k + 1] : up[k + 1]);
        Draw(down[k], up[k], material.Get(), 2);
    }
    commands.SetGlobalTexture("_BloomTexture", up[0]);
    Draw(*mainRT, *secRT, material.Get(), 3);
    if (UIInverted::isSecondPanel) UIInverted::bg = secRT;
    for (int k = 0; k < BLOOM_COUNT; ++k) commands.ReleaseTemporary(down[k]), commands.ReleaseTemporary(up[k]);
    // Sends the releases, which came after the last Draw.
    Run();
}

DESCRIBE(UIBloom) {
    using Self = UIBloom;
    type.Base<ImageEffect>();
    type.Summary("The glow of figures on panels.");
    type.Fields<&Self::modelCamera, &Self::intensity, &Self::threshold, &Self::sizeScale>();
    type.States<&Self::mainRT, &Self::secRT>();
}
