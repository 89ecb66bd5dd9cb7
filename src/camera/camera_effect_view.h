#pragma once
#include <string>

#include "core/ui_page.h"
#include "engine/graphics/camera.h"

/// What the player's camera adds to its own picture: a short jitter when something hits, a radial blur that clips
/// drive, a wave over the screen; and where the player is, for materials that answer to it ("_MainPlayerPosition",
/// "_MoveAtten"). Stands beside `CameraView`, the camera below it.
/// Example: facade->SendMessageCommand("CAMERA_SHAKE", "hit"); facade->SendMessageCommand("SHOW_SCREEN_EFF_WAVE");
/// Threads: main thread.
class CustomRenderTarget;
class ScreenWave;
namespace GlimoraEffects {
class RadialBlurFX;
}
namespace engine {
class ClipPlayer;
}
namespace ZQ::FwGame {

class CameraEffectView : public Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using Table = engine::LuaTable;
    Ref<engine::Camera> targetCamera;
    Ref<engine::ClipPlayer> cameraEffectAnim;
    bool editorMode = false;
    Ref<CustomRenderTarget> renderTarget;
    Ref<ScreenWave> screenWave;
    float colorLutEffectSpeed = 0;
    bool isShake = false;
    float shakeLv = 3, shakeFps = 45, shakeTime = 0.2f, frameTime = 0.03f, shakeDelta = 0.005f;
    engine::Rect changeRect{0, 0, 1, 1};
    float moveAtten = 0;
    Ref<engine::Transform> playerRoot;
    Ref<GlimoraEffects::RadialBlurFX> radialBlur;

    void Initialize();
    void SetQuality(int quality);
    void PlayRadialBlurLoop(const std::string& key);
    void KillRadialBlurLoop();
    engine::Routine LoadLutTexture(std::string path, engine::Component* effect, std::optional<bool> enable);

    // Asked for by scripts and by the player; they need nothing but the answer.
    void SetCameraPlugin(const Table& data) {}
    void BackupColorLutData() {}
    void RestoreColorLutData() {}
    void SetColorGradingData(const Table& data) {}
    void SetBloomData(const Table& data) {}
    void ColorBlendTo(engine::Texture* texture, float time) {}
    void ResetColorGrading() {}
    void SetSpecialCameraData(const Table& data) {}
    void ResetSpecialCameraData() {}
    void ReSizeScreen() {}
    void InitSceneData() {}
    void PlayRadialBlur(const std::string& key) {}
    void KillRadialBlur() {}
    void SetDepthOfField(engine::Object* focus, std::optional<bool> enable = {}) {}
    void PlayColorLutEffect(const std::string& key, const std::string& path, float time) {}
    void KillColorLutEffect() {}
    void PlayColorLutEffectLoop(const std::string& key, const std::string& path) {}
    void KillColorLutEffectLoop() {}

    const Core::MessageTable& Handlers() const override;
    void EachFrame(float seconds) override;

private:
    void Shake(float seconds);
    void OnLoadingEnds();
    void OnWave();
    void OnShake() { isShake = true; }
    void TakeOver(Core::IMessage& message) { message.SetHandled(true); }
    void Ignore() {}
};
}  // namespace ZQ::FwGame
