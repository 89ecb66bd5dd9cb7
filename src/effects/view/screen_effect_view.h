#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/base/maths.h"
#include "engine/graphics/material.h"

/// The main player's full-screen effects, in two layers. The basic layer holds one effect until it is stopped; in the
/// additive layer an effect of equal or higher priority takes the place of the one before. Both fade in and out.
/// Example, from scripts:
///     player:PlayScreenEffect("hurt", { effect = "hurt", path = "screen/hurt", mountType = 5, priority = 2,
///                                       fadeinTime = 0.1, fadeoutTime = 0.4, lastTime = 0.6 })
namespace ZQ::FwGame {

class EffectView;

/// Fades the "_TintColor" of all materials in its tree.
class EffectFade final : public engine::Component {
public:
    bool isPlaying = false;
    float amount = 1, from = 0, to = 1;
    float growth = 0;  // 1 / duration
    float progress = 0;
    std::function<void()> onFinished;

    void Play(float from, float to, float duration, std::function<void()> onFinished = nullptr);
    void ResetFade();
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    void Sample();
    struct Tinted {
        engine::Ref<engine::Material> material;
        engine::Color color;
    };
    std::vector<Tinted> materials;  // taken at the first sample
};

class ScreenEffectView final : public Core::UIPage {
public:
    static constexpr const char* TAG = "ScreenEffectView";
    struct ScreenEffectData {
        std::string key;
        engine::Ref<EffectFade> fadeCtrl;
        int priority = 0;
        float fadeInTime = 0, fadeOutTime = 0, lastTime = 0;
        engine::Ptr<engine::RoutineRun> wait;
    };
    engine::Ref<EffectView> effectView;
    std::optional<ScreenEffectData> basicLayer, additiveLayer;

    void Initialize();
    /// Whether it took a layer.
    bool PlayEffect(const std::string& key, const engine::LuaTable& description);
    void StopEffect(const std::string& key);
    void KillEffect(const std::string& key);
    void KillAllEffect();

private:
    using Layer = std::optional<ScreenEffectData> ScreenEffectView::*;
    void Stop(Layer layer);
    void Kill(Layer layer);
    engine::Routine StopLater(std::string key, float seconds);
};
}  // namespace ZQ::FwGame
