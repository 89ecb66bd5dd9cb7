/*
 * Plays one wave per enabling. Init must come first, since it hands over the partners and leaves
 * the component off; enabling then restarts the clock, and ApplyEffect advances it with each
 * picture until timeDuration is reached. While the wave is on, renderToTexute is set on the shared
 * framework object.
 */
#include "render/effects/screen_wave.h"

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "render/effects/custom_render_target.h"
#include "render/effects/image_effect_frame_work.h"

void ScreenWave::Init(CustomRenderTarget* renderTarget, GlobalImageEffectFrameWork* frameWork) {
    customRenderTarget = renderTarget;
    imageEffectFrameWork = frameWork;
    inited = true;
    SetEnabled(false);
}
void ScreenWave::WhenEnabled() {
    if (!inited) return;
    timeNow = 0;
    wavePower = waveStr.Evaluate(0);
    if (!material) material = engine::Material::Make("Hidden/ScreenWave");
    if (imageEffectFrameWork) imageEffectFrameWork->renderToTexute = true;
}
void ScreenWave::WhenDisabled() {
    if (imageEffectFrameWork) imageEffectFrameWork->renderToTexute = false;
}
void ScreenWave::WhenDestroyed() {
    if (material) engine::Destroy(material.Get());
}

void ScreenWave::ApplyEffect(engine::Camera&, TextureId from, TextureId to) {
    timeNow += GetWorld().clock.delta;
    // The closing picture is still copied, so `to` gets its content. A timeDuration of 0 ends here
    // as well, before anything is divided by it.
    if (!(timeNow < timeDuration) || !material || !customRenderTarget) {
        Draw(from, to);
        return SetEnabled(false);
    }
    wavePower = waveStr.Evaluate(timeNow);
    material->SetTexture("_WaveTex", waveTexture.Get());
    material->SetTexture("_BlurTex", blurTexture.Get());
    material->SetFloat("_WaveStr", wavePower);
    // With timeDuration 2, half a second in sends 0.25 here, while the curve above is read at 0.5
    // seconds.
    material->SetFloat("_WaveTime", timeNow / timeDuration);
    Draw(*customRenderTarget->TakePicture(from), to, material.Get());
}

DESCRIBE(ScreenWave) {
    using Self = ScreenWave;
    type.Base<ImageEffect>();
    type.Summary("A wave that runs over the player's picture.");
    type.Fields<&Self::waveTexture, &Self::blurTexture, &Self::timeDuration, &Self::waveStr>();
}
