/*
 * Jitters the camera's viewport, switches the radial blur and the screen wave on and off, and
 * publishes the player's position and a movement value as global shader values. Initialize has to
 * find the camera first; without one, the effect methods fall through their null checks and do
 * nothing. Messages reach private handlers through the table from Handlers, and a handler may only
 * set a flag: a shake request sets isShake, and the next EachFrame acts on it through Shake.
 */
#include "camera/camera_effect_view.h"

#include "core/app_facade.h"
#include "core/utility/prefs_util.h"
#include "engine/animation/clip_player.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "platform/quality_settings.h"
#include "render/effects/custom_render_target.h"
#include "render/effects/image_effect_frame_work.h"
#include "render/effects/radial_blur.h"
#include "render/effects/screen_wave.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::FwGame {
using Utility::QualityLevel;
using Utility::RenderQuality;

void CameraEffectView::Initialize() {
    changeRect = {0, 0, 1, 1};
    targetCamera = Owner().GetComponentBelow<engine::Camera>(true);
    if (!targetCamera) return engine::Warn("{}: no camera below it; it has no effects", Owner().Describe());
    engine::SceneObject& camera = targetCamera->Owner();
    cameraEffectAnim = camera.GetComponent<engine::ClipPlayer>();
    targetCamera->nearPlane = 0.5f;
    // Set before the render target may be added below, so that a new one already finds the flag in
    // place.
    CustomRenderTarget::useHDR = RenderQuality::GlobalQualityLevel < QualityLevel::Low;
    renderTarget = CustomRenderTarget::Instance;
    // An existing instance is shared; one is added to the camera only when there is none.
    if (!renderTarget) renderTarget = camera.AddComponent<CustomRenderTarget>();
    if (!radialBlur) radialBlur = camera.GetComponent<GlimoraEffects::RadialBlurFX>();
    if (!screenWave) screenWave = camera.GetComponent<ScreenWave>();
    if (screenWave) screenWave->Init(renderTarget.Get(), camera.GetOrAddComponent<GlobalImageEffectFrameWork>());
}
void CameraEffectView::SetQuality(int quality) {
    // Initialize reads this level once for useHDR, so a level set later does not change that flag
    // here. The number is cast without a range check.
    RenderQuality::GlobalQualityLevel = QualityLevel(quality);
}

// --- jitter ----------------------------------------------------------------------------------------------------------

void CameraEffectView::Shake(float seconds) {
    // A request during a running shake sets a flag that is already set, so it neither prolongs nor
    // restarts the shake.
    if (!isShake || shakeTime <= 0) return;
    shakeTime -= seconds;
    // The last step puts back the full picture and the starting values for the next shake, then
    // goes on to write the viewport once more. frameTime starts at 0.03, above 1/45 = 0.022, so a
    // new shake moves the picture on its first frame.
    if (shakeTime <= 0) {
        changeRect = {0, 0, 1, 1};
        isShake = false;
        shakeTime = 0.2f;
        frameTime = 0.03f;
        shakeDelta = 0.005f;
    } else {
        frameTime += seconds;
        // Between two jitters the viewport stays as it is; at 45 per second a new one is due after
        // about 0.022 seconds.
        if (1 / shakeFps >= frameTime) return;
        frameTime = 0;
        // With shakeLv 3 and shakeDelta 0.005, a random 0 gives -0.005 and a random 1 gives 0.01.
        auto edge = [this] { return shakeDelta * (shakeLv * engine::TheRandom().Float() - 1); };
        float left = edge(), bottom = edge();
        changeRect = {left, bottom, 1 - left, 1 - bottom};  // the right and upper edges stay
    }
    if (targetCamera) targetCamera->viewport = changeRect;
}

void CameraEffectView::EachFrame(float seconds) {
    // Comes before the player check, so that a shake also runs out while there is no player.
    Shake(seconds);
    auto* player = Entites::EntityMainPlayer::p.Get();
    if (!player) return;
    // Looked up only while playerRoot is empty.
    if (!playerRoot && player->positionRoot) playerRoot = &player->positionRoot->GetTransform();
    if (player->positionAgent && player->positionAgent->GetTransform().Changed()) {
        // Movement lifts the value to 1, and the step below takes 2 per second off it, so it
        // reaches 0 half a second after the last movement. The changed mark must be cleared, or
        // the value would stay up.
        moveAtten = 1;
        player->positionAgent->GetTransform().ClearChanged();
    }
    moveAtten = std::clamp(moveAtten - 2 * seconds, 0.0f, 1.0f);
    auto& globals = engine::Graphics::Current().globals;
    globals.SetFloat("_MoveAtten", moveAtten);
    if (playerRoot) globals.SetVector("_MainPlayerPosition", engine::vec4(playerRoot->Position(), 0));
}

// --- radial blur -----------------------------------------------------------------------------------------------------

void CameraEffectView::PlayRadialBlurLoop(const std::string& key) {
    // An unknown clip leaves both the blur and the running animation alone.
    if (!cameraEffectAnim || !cameraEffectAnim->GetClip(key)) return;
    // The player's stored setting decides whether the blur shows; a missing one counts as 1, which
    // is on. The clip plays either way.
    if (radialBlur) radialBlur->SetEnabled(Utility::PrefsUtil::GetInt("qualityEffect", 1) == 1);
    cameraEffectAnim->PlayNow(key);
}
void CameraEffectView::KillRadialBlurLoop() {
    if (radialBlur) radialBlur->SetEnabled(false);
    if (cameraEffectAnim) cameraEffectAnim->Stop();
}
engine::Routine CameraEffectView::LoadLutTexture(std::string, engine::Component*, std::optional<bool>) {
    co_await engine::NextFrame();
}

// --- messages --------------------------------------------------------------------------------------------------------

void CameraEffectView::OnLoadingEnds() {
    if (auto* ui = AppFacade::uiManager()) ui->ShowChildCanvasAfterLoading();
}
void CameraEffectView::OnWave() {
    if (screenWave) screenWave->SetEnabled(true);
}
const Core::MessageTable& CameraEffectView::Handlers() const {
    using Self = CameraEffectView;
    // Built once and shared by all views. TakeOver marks its message as handled, while Ignore
    // leaves the message untouched.
    static const Core::MessageTable table{
        {"HIDE_LOADING_PANEL_PREPARE", &Self::OnLoadingEnds},
        {"CAMERA_RADIAL_BLUR", &Self::TakeOver},
        {"CAMERA_RADIAL_BLUR_LOOP", &Self::TakeOver},
        {"CAMERA_RADIAL_BLUR_STOP", &Self::TakeOver},
        {"SHOW_SCREEN_EFF_WAVE", &Self::OnWave},
        {"ENTER_BOSS_ROOM", &Self::Ignore},
        {"EXIT_BOSS_ROOM", &Self::Ignore},
        {"MAIN_PLAYER_BORN", &Self::Ignore},
        {"MAIN_PLAYER_DEAD", &Self::Ignore},
        {"SWITCH_DEPTH_OF_FILED_TARGET", &Self::Ignore},
        {"ENTER_NERA_PREVIOUS_TWO", &Self::Ignore},
        {"OUT_NEAR_PREVIOUS_TWO", &Self::Ignore},
        {"DISABLE_BLOOM", &Self::Ignore},
        {"DISABLE_CMD_SHOT", &Self::Ignore},
        {"CAMERA_SHAKE", &Self::OnShake},
    };
    return table;
}

static engine::Ptr<engine::Steppable> LoadLut(CameraEffectView& view, const std::string& path,
                                              engine::Component* effect, std::optional<bool> enable) {
    // Scripts get the routine as a shared Steppable, which is why this wrapper is registered under
    // the method's name.
    return view.LoadLutTexture(path, effect, enable).Shared();
}
DESCRIBE(CameraEffectView) {
    using Self = CameraEffectView;
    type.Base<Core::UIPage>();
    type.Summary("What the player's camera adds to its picture.");
    type.Fields<&Self::screenWave, &Self::radialBlur>();
    type.States<&Self::editorMode, &Self::colorLutEffectSpeed, &Self::isShake, &Self::shakeLv, &Self::shakeFps>();
    type.Properties<&Self::messages>();
    type.Methods<&Self::Initialize, &Self::SetQuality, &Self::PlayRadialBlurLoop, &Self::KillRadialBlurLoop,
                 &Self::SetCameraPlugin, &Self::BackupColorLutData, &Self::RestoreColorLutData,
                 &Self::SetColorGradingData, &Self::SetBloomData, &Self::ColorBlendTo, &Self::ResetColorGrading,
                 &Self::SetSpecialCameraData, &Self::ResetSpecialCameraData, &Self::ReSizeScreen, &Self::InitSceneData,
                 &Self::PlayRadialBlur, &Self::KillRadialBlur, &Self::SetDepthOfField, &Self::PlayColorLutEffect,
                 &Self::KillColorLutEffect, &Self::PlayColorLutEffectLoop, &Self::KillColorLutEffectLoop>();
    type.Method<&LoadLut>("LoadLutTexture");
}
}  // namespace ZQ::FwGame
