/*
 * Plays full-screen effects in two layers and fades them by the alpha of their materials.
 * PlayEffect decides whether the layer can be taken, has the EffectView create the effect, starts
 * the fade in and, if the effect has a limited time, a routine that stops it later. StopEffect
 * fades out first and KillEffect doesn't wait, but both end in Kill, which empties the layer and
 * stops the effect.
 */
#include "effects/view/screen_effect_view.h"

#include "core/game_log.h"
#include "effects/view/effect_view.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"

namespace ZQ::FwGame {

// --- fading ----------------------------------------------------------------------------------------------------------

static const engine::gpu::Name kTint{"_TintColor"};

void EffectFade::Sample() {
    // The colours are noted once, before the first change, so each sample starts from the original
    // alpha: 0.8 at amount 0.5 is 0.4, however often it is set.
    if (materials.empty())
        for (auto* renderer : Owner().GetComponentsBelow<engine::Renderer>())
            for (auto& material : renderer->OwnMaterials())
                if (material && material->HasProperty("_TintColor"))
                    materials.push_back({material, material->GetColor(kTint)});
    for (auto& [material, color] : materials)
        if (material) material->SetColor(kTint, {color.r, color.g, color.b, color.a * amount});
}
void EffectFade::Play(float first, float last, float duration, std::function<void()> call) {
    from = first, to = last;
    // Without a duration the end is reached at once, and the call runs before Play returns; this
    // also avoids dividing by zero below.
    if (duration <= 0) {
        amount = to;
        isPlaying = false;
        Sample();
        if (call) call();
        return;
    }
    // A fade that is still running loses its call here without having run it.
    onFinished = std::move(call);
    amount = from;
    Sample();
    isPlaying = true, growth = 1 / duration, progress = 0;
}
void EffectFade::EachFrame(float seconds) {
    if (!isPlaying) return;
    progress += seconds * growth;
    amount = engine::Lerp(from, to, progress);
    Sample();
    if (progress <= 1) return;
    isPlaying = false;
    // Taken out before it runs, because the call may lead to ResetFade, which clears onFinished,
    // or start a new fade with a call of its own.
    if (auto call = std::exchange(onFinished, nullptr)) call();
}
// Stops without running the call; amount stays at what the fade had reached.
void EffectFade::ResetFade() {
    onFinished = nullptr;
    isPlaying = false, progress = 1;
    Sample();
}

/// The next effect that gets this instance has its own colours.
void EffectFade::WhenDisabled() {
    for (auto& [material, color] : materials)
        if (material) material->SetColor(kTint, color);
}

// --- layers ----------------------------------------------------------------------------------------------------------

void ScreenEffectView::Initialize() {
    effectView = Owner().GetOrAddComponent<EffectView>();
}

bool ScreenEffectView::PlayEffect(const std::string& key, const engine::LuaTable& description) {
    constexpr int kBasic = -1;
    int priority = ReadField(description, "priority", 0);
    Layer layer = priority == kBasic ? &ScreenEffectView::basicLayer : &ScreenEffectView::additiveLayer;
    // While priority 2 plays in the additive layer, 1 is refused, and 2 or 3 takes its place. The
    // old effect goes before the new one is made, since Kill stops by key and both may have the
    // same one.
    if (this->*layer) {
        if (priority == kBasic || (this->*layer)->priority > priority) return false;
        Kill(layer);
    }
    engine::Transform* instance = effectView ? effectView->PlayEffect(key, description) : nullptr;
    if (!instance) return Utility::GameLog::LogError(TAG, "Invalid screen effect! " + key), false;
    ScreenEffectData data{.key = key, .priority = priority};
    data.fadeCtrl = instance->Owner().GetOrAddComponent<EffectFade>();
    data.fadeInTime = ReadField(description, "fadeinTime", 0.0f);
    data.fadeOutTime = ReadField(description, "fadeoutTime", 0.0f);
    data.lastTime = ReadField(description, "lastTime", 0.0f);
    data.fadeCtrl->Play(0, 1, data.fadeInTime);
    // The time counts from the end of the fade in: 0.1 and 0.6 start the fade out after 0.7
    // seconds. With a lastTime of 0 the effect stays until it is stopped or replaced.
    if (data.lastTime > 0 && Owner().Active())
        data.wait = StartRoutine(StopLater(key, data.lastTime + data.fadeInTime));
    this->*layer = std::move(data);
    return true;
}
// The key is taken by value, as the routine outlives the caller's string.
engine::Routine ScreenEffectView::StopLater(std::string key, float seconds) {
    co_await engine::Seconds(seconds);
    // Stopping may destroy the layer's data, and its hold on this routine with it, while the
    // routine still runs; so that hold is given up first.
    for (Layer layer : {&ScreenEffectView::basicLayer, &ScreenEffectView::additiveLayer})
        if (this->*layer && (this->*layer)->key == key) (this->*layer)->wait = nullptr;
    StopEffect(key);
}

void ScreenEffectView::Stop(Layer layer) {
    EffectFade* fade = (this->*layer)->fadeCtrl.Get();
    if (!fade) return Kill(layer);
    // The view may be gone when the fade ends. If another effect took the layer meanwhile, Kill
    // has already dropped this call through ResetFade, so the newcomer stays.
    fade->Play(1, 0, (this->*layer)->fadeOutTime, [view = engine::Ref<ScreenEffectView>(this), layer] {
        if (view && view.Get()->*layer) view->Kill(layer);
    });
}
void ScreenEffectView::Kill(Layer layer) {
    // Moved out first, so the layer is already empty while the effect is being stopped, and the
    // key lives on until the end.
    ScreenEffectData data = std::move(*(this->*layer));
    (this->*layer).reset();
    if (data.fadeCtrl) data.fadeCtrl->ResetFade();
    if (effectView) effectView->StopEffect(data.key);
}
void ScreenEffectView::StopEffect(const std::string& key) {
    if (basicLayer && basicLayer->key == key) Stop(&ScreenEffectView::basicLayer);
    if (additiveLayer && additiveLayer->key == key) Stop(&ScreenEffectView::additiveLayer);
}
void ScreenEffectView::KillEffect(const std::string& key) {
    if (basicLayer && basicLayer->key == key) Kill(&ScreenEffectView::basicLayer);
    if (additiveLayer && additiveLayer->key == key) Kill(&ScreenEffectView::additiveLayer);
}
void ScreenEffectView::KillAllEffect() {
    if (basicLayer) Kill(&ScreenEffectView::basicLayer);
    if (additiveLayer) Kill(&ScreenEffectView::additiveLayer);
}

DESCRIBE(EffectFade) {
    type.Name("EffectFade");
    type.Base<engine::Component>();
}
DESCRIBE(ScreenEffectView) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::EffectFade::materials);
