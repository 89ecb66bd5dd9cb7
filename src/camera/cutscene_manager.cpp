/*
 * Sets the stage for a cutscene and clears it again, along with the camera, clips, screen flash,
 * sky and screen picture. `StartPreLoad` makes a root and an actor table for each name, and these
 * last until `EndPreLoad`, whatever the running scene does. `StartCutscene` makes the one running
 * root, notes the sky and borrows the player's camera if the mode asks for it; `EndCutscene` gives
 * back what was noted. `cameraTrans` marks the loan: `MoveCamera` and `ShakeCamera` do nothing
 * without it. The tables at the end name what the scripts can use.
 */
#include "camera/cutscene_manager.h"

#include "assets/async_request_manager.h"
#include "assets/resources_manager.h"
#include "camera/camera_effect_view.h"
#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/animation/clip_player.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"
#include "engine/ui/image.h"
#include "platform/game_manager.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Mgr {
using engine::vec3;
using FwGame::CameraEffectView;
using FwGame::CameraView;
using Utility::Format;

static engine::World& World() {
    return engine::World::Current();
}
// Stops the calling script with an error instead of letting a value such as 0/0 reach a transform,
// from where it would spread to whatever is computed from it.
vec3 CutsceneManager::Checked(const Numbers& numbers) {
    if (!FwGame::IsFinite(numbers)) throw engine::ScriptError("one of the three numbers is none (0/0)");
    return numbers;
}

// --- roots -----------------------------------------------------------------------------------------------------------

static engine::SceneObject* NewRoot(const std::string& name) {
    engine::SceneObject* root = World().NewObject(name);
    // The root outlives a change of scene, so it has to be removed through `DestroyRoot`.
    root->KeepAcrossScenes();
    return root;
}
// Takes the reference itself in order to clear it. A root that is already gone is fine.
static void DestroyRoot(engine::Ref<engine::SceneObject>& root) {
    if (root) engine::Destroy(root.Get());
    root = nullptr;
}

void CutsceneManager::StartPreLoad(const std::string& cutsceneName) {
    if (cutsceneName.empty()) return;
    // A second call for the same name keeps the root and the actors that are already waiting
    // there.
    auto [root, isNew] = preCutsceneRoots.try_emplace(cutsceneName);
    if (isNew) {
        root->second = NewRoot(cutsceneName);
        // Avatars are placed relative to this root: one with pos (0, 0, 5) waits at (10000, 10000,
        // 10005).
        root->second->GetTransform().SetPosition(vec3(10000));
    }
    preModelDict.try_emplace(cutsceneName);
}
void CutsceneManager::EndPreLoad(const std::string& cutsceneName) {
    if (auto root = preCutsceneRoots.find(cutsceneName); root != preCutsceneRoots.end()) {
        // Has to come before the entry is erased, as the entry holds the reference to the root.
        // Actors already taken over hang below the stage and have their own entry in `modelDict`,
        // so they stay.
        DestroyRoot(root->second);
        preCutsceneRoots.erase(root);
    }
    preModelDict.erase(cutsceneName);
}

void CutsceneManager::StartCutscene(const std::string&) {
    // Starting again without an end replaces the old root. Entries of its actors may remain in
    // `modelDict`, but `Find` passes over those whose object is gone.
    DestroyRoot(cutsceneRoot);
    cutsceneRoot = NewRoot("CutsceneRoot");
    skybox = engine::RenderSettings::Current().skybox;
    // The mode is read here and nowhere else, so a script sets it before `StartCutscene`; a later
    // change counts from the next start.
    if (cameraMode == PRESET) BorrowCamera();
}
// Can be called without a running scene: the root, the noted sky and the loan are then empty and
// their steps are skipped. Prepared roots and tables are not touched.
void CutsceneManager::EndCutscene(const std::string&) {
    DestroyRoot(cutsceneRoot);
    if (skybox) engine::RenderSettings::Current().skybox = skybox;
    skybox = nullptr;
    ReturnCamera();
    modelDict.clear();
}

// --- the camera ------------------------------------------------------------------------------------------------------

static vec3 PlayerPlace() {
    auto* player = FwGame::Player();
    return player && player->positionAgent ? player->positionAgent->GetTransform().Position() : vec3(0);
}

void CutsceneManager::BorrowCamera() {
    auto* player = FwGame::Player();
    CameraView* rig = player ? player->cameraView.Get() : nullptr;
    if (!rig) return;
    if (auto* main = engine::Camera::Main()) lastCullingMask = main->cullingMask;
    // Shaking and the rig's own work end before its place is read; a place noted in mid-shake
    // would be given back with the shake in it.
    rig->StopShake();
    rig->SetEnabled(false);
    cameraTrans = &rig->GetTransform();
    originCameraPos = cameraTrans->Position();
    originCameraRot = cameraTrans->Rotation();
    // The offset from the player, kept beside the absolute place because `ReturnCamera` may need
    // either one.
    fromPlayer_ = originCameraPos - PlayerPlace();
    cutsceneCamera = rig->targetCamera;
    if (cutsceneCamera) originCameraFov = cutsceneCamera->fieldOfView;
}
/// Whatever `cameraMode` says by now. A rig that has stopped following rides on the player, who may have moved.
void CutsceneManager::ReturnCamera() {
    if (cameraTrans) {
        auto* rig = cameraTrans->Owner().GetOrAddComponent<CameraView>();
        // Say the player stood at (10, 0, 10) and the camera at (10, 8, 4), an offset of (0, 8,
        // -6). If he is at (20, 0, 10) by now, a rig that has stopped following goes to (20, 8,
        // 4), any other back to (10, 8, 4).
        cameraTrans->SetPosition(rig->isStopCal ? PlayerPlace() + fromPlayer_ : originCameraPos);
        cameraTrans->SetRotation(originCameraRot);
        // The counterpart of `LendClips` in `ShakeCamera`; the clips go back before the rig is
        // enabled again.
        rig->TakeClipsBack();
        rig->SetEnabled(true);
        if (rig->targetCamera) rig->targetCamera->fieldOfView = originCameraFov;
        if (auto* main = engine::Camera::Main()) main->cullingMask = lastCullingMask;
    }
    // Ends the loan, so a second return can't move the camera back to an old place.
    cameraTrans = nullptr;
    cutsceneCamera = nullptr;
}

void CutsceneManager::MoveCamera(const Numbers& pos, const Numbers& rot, float fov) {
    if (!cameraTrans) return;
    cameraTrans->SetPosition(Checked(pos));
    cameraTrans->SetEuler(Checked(rot));
    // A `fov` outside the open range from 0 to 180 leaves the angle as it is: 40 is set, 0 and 180
    // are not. The move above happens in either case.
    if (cutsceneCamera && fov > 0 && fov < 180) cutsceneCamera->fieldOfView = fov;
}
void CutsceneManager::ShakeCamera(bool start, const std::string& anim) {
    if (!cameraTrans || anim.empty()) return;
    engine::ClipPlayer& player = cameraTrans->Owner().GetOrAddComponent<CameraView>()->LendClips();
    // The clip was added under `anim`, so the script stops it with the same name that it started
    // it with.
    if (!start) return player.RemoveClip(anim);
    if (auto* clip = LoadClip(Format(PATH_FORMAT_CAMERACLIP, anim))) {
        player.AddClip(clip, anim);
        player.Play(anim);
    }
}

static CameraEffectView* Effects() {
    auto* player = FwGame::Player();
    // Goes through the player and not through `cameraTrans`, so blur and colour work even while no
    // camera is borrowed.
    return player && player->cameraView ? player->cameraView->Owner().GetComponent<CameraEffectView>() : nullptr;
}
void CutsceneManager::CameraBlur(bool start, const std::string& anim) {
    // Passing false for `start` does nothing; a blur is ended by `StopCameraBlur`.
    if (auto* effects = Effects(); effects && start && !anim.empty()) effects->PlayRadialBlur(anim);
}
void CutsceneManager::StopCameraBlur() {
    if (auto* effects = Effects()) effects->KillRadialBlur();
}
void CutsceneManager::CameraColorLutEffect(bool start, const std::string& anim, const std::string& imageName,
                                           float duration) {
    auto* effects = Effects();
    if (!effects || anim.empty() || imageName.empty()) return;
    if (!start) return effects->RestoreColorLutData();
    // The backup comes before the effect changes anything, because `RestoreColorLutData` is what
    // the stopping call relies on.
    effects->BackupColorLutData();
    effects->PlayColorLutEffect(anim, imageName, duration);
}

// --- clips -----------------------------------------------------------------------------------------------------------

engine::ClipAsset* CutsceneManager::LoadClip(const std::string& path) {
    auto* resources = AppFacade::resManager();
    if (!resources) return nullptr;
    // Ties the clip to the current scene, so scripts must not keep it beyond the next change of
    // scene.
    return resources->DisposeOnChangeSceneAs<engine::ClipAsset>(
        resources->LoadAsset(path, &engine::TypeFor<engine::ClipAsset>()));
}
// Gives the loaded asset the name that the script asked for. A failed load is logged with that
// name and the calling function, and null is returned.
engine::ClipAsset* CutsceneManager::LoadNamedClip(const char* format, const std::string& name, const char* who) {
    engine::ClipAsset* clip = LoadClip(Format(format, name));
    if (clip)
        clip->name = name;
    else
        Utility::GameLog::LogError(name + "\n" + who + " NULL");
    return clip;
}
engine::ClipAsset* CutsceneManager::GetCinematicClip(const std::string& name) {
    return LoadNamedClip(PATH_FORMAT_CINEMATICCLIP, name, "GetCinematicClip");
}
engine::ClipAsset* CutsceneManager::GetModelMoveClip(const std::string& name) {
    return LoadNamedClip(PATH_FORMAT_MODELMOVE_CLIP, name, "GetModelMoveClip");
}
engine::ClipAsset* CutsceneManager::GetCharacterClip(int skeleton, const std::string& name, const std::string& file) {
    // The skeleton's number goes into the path twice: 12 with file "_run" gives
    // "Character/12/ani/12_run.fbx". Unlike the two getters above, this one neither renames the
    // clip nor logs a failure.
    return LoadClip(Format(PATH_FORMAT_CHARACTERCLIP, skeleton, file.empty() ? name : file));
}

// --- screen and sky --------------------------------------------------------------------------------------------------

void CutsceneManager::ScreenFlash(int maskType, float time) {
    // Once the prefab is loaded it is kept in `maskObj` and later flashes start at once; before
    // that, the flash waits for the load.
    if (maskObj) return ShowMask(maskType, time);
    if (auto* game = AppFacade::gameManager()) game->StartRoutine(LoadMask(maskType, time));
}
engine::Routine CutsceneManager::LoadMask(int maskType, float time) {
    // The routine is suspended during the load, and this keeps the manager alive until it goes on.
    engine::Ptr<CutsceneManager> keep(this);
    auto* resources = AppFacade::resManager();
    if (!resources) co_return;
    maskRequest_ = resources->LoadAssetAsync(maskPath);
    co_await maskRequest_;
    // After a failed load this is empty; `ShowMask` then returns, and the next flash tries to load
    // again.
    maskObj = maskRequest_->sceneObject();
    ShowMask(maskType, time);
}
/// Half the time to full strength, half the time back.
void CutsceneManager::ShowMask(int maskType, float time) {
    auto* ui = AppFacade::uiManager();
    // Written as `!(time > 0)` so that a time that is not a number is refused too, which `time <=
    // 0` would let through.
    if (!maskObj || !ui || !ui->uiRootCanvas() || !(time > 0)) return;
    auto* layer = ui->GetLayerParent("Loading");
    Object* mask = engine::Instantiate(*maskObj, layer ? &layer->Owner() : &ui->uiRootCanvas()->Owner());
    auto* image = mask->GetComponent<engine::Image>();
    if (!image) return engine::Destroy(mask);
    float c = maskType == 1 ? 0.02f : 1;
    // Starts fully transparent, so the tween runs from alpha 0 up to 1.
    image->SetColor({c, c, c, 0});
    engine::Ref<Object> shown(mask);
    // The UI can destroy the mask during the flash. The tween therefore holds references that turn
    // empty, and `SetAlive` ends it once the image is gone.
    engine::Ref<engine::Image> fading(image);
    // A time of 0.6 makes a tween of 0.3 seconds that runs twice, the second time backwards.
    // `OnComplete` comes after both runs, when the mask is transparent again.
    World()
        .Get<engine::WorldTweens>()
        .To<float>([fading] { return fading->Alpha(); }, [fading](float alpha) { fading->SetAlpha(alpha); }, 1,
                   time * 0.5f)
        .SetAlive([fading] { return bool(fading); })
        .SetLoops(2, engine::LoopType::Yoyo)
        .SetUpdate(engine::UpdateTiming::Normal, true)  // a slow game doesn't stay dark
        .OnComplete([shown] {
            if (shown) engine::Destroy(shown.Get());
        });
}

void CutsceneManager::ChangeSkyBox(const std::string& path) {
    auto* resources = AppFacade::resManager();
    if (!resources) return;
    // If the load fails, the present sky stays. The sky from before is noted in `StartCutscene`,
    // not here, so a change made outside a scene isn't undone.
    if (auto* sky = resources->DisposeOnChangeSceneAs<engine::Material>(resources->LoadAsset(path)))
        engine::RenderSettings::Current().skybox = sky;
}

static void ShowCapture(engine::Texture* picture) {
    AppFacade::instance()->SendMessageCommand("CUTSCENE_SHOWCAPTURE", picture);
}
void CutsceneManager::CaptureScreen(bool start) {
    if (!start) return void(AppFacade::instance()->SendMessageCommand("CUTSCENE_SHOWCAPTURE"));
    auto* game = AppFacade::gameManager();
    auto* host = AppFacade::asyncManager();
    // The game manager makes the picture and the async manager runs the routine, so both have to
    // be there. The picture arrives later through `ShowCapture`.
    if (game && host) host->StartRoutine(game->CaptureScreen(&ShowCapture));
}

DESCRIBE(CutsceneManager) {
    using Self = CutsceneManager;
    type.Base<engine::Counted>();
    type.Summary("The stage for scenes that the scripts play in the running world.");
    type.Constructor<>();
    type.Constant("PATH_FORMAT_CINEMATICCLIP", Self::PATH_FORMAT_CINEMATICCLIP);
    type.Constant("PATH_FORMAT_MODELMOVE_CLIP", Self::PATH_FORMAT_MODELMOVE_CLIP);
    type.Constant("PATH_FORMAT_CHARACTERCLIP", Self::PATH_FORMAT_CHARACTERCLIP);
    type.Constant("PATH_FORMAT_CHARACTER_CLIP_NAME", Self::PATH_FORMAT_CHARACTER_CLIP_NAME);
    type.Constant("ROOT_NAME", Self::ROOT_NAME);
    // These are the fields that scripts get by name; the actor tables and the noted camera values
    // stay out of the list.
    type.States<&Self::skybox, &Self::cutsceneRoot, &Self::preCutsceneRoots, &Self::cameraMode>();
    // A method that scripts are to call needs its entry here as well as its declaration.
    type.Methods<&Self::StartPreLoad, &Self::EndPreLoad, &Self::StartCutscene, &Self::EndCutscene,
                 &Self::CloneMainPlayer, &Self::LoadModel, &Self::LoadAvatar, &Self::LoadAvatarAsync,
                 &Self::CopyNpcModel, &Self::SetEntityVisible, &Self::MoveModelStart, &Self::MoveModelLoop,
                 &Self::GetCurrentPos, &Self::GetCurrentRot, &Self::RotateModel, &Self::ModelPlayAnim,
                 &Self::SetModelVisible, &Self::SetCamera, &Self::MoveCamera, &Self::ShakeCamera, &Self::CameraBlur,
                 &Self::StopCameraBlur, &Self::CameraColorLutEffect, &Self::GetCinematicClip, &Self::GetModelMoveClip,
                 &Self::GetCharacterClip, &Self::PlayEffect, &Self::StopEffect, &Self::PlaySceneEffectView,
                 &Self::ScreenFlash, &Self::ChangeSkyBox, &Self::CaptureScreen, &Self::HideMainPlayer,
                 &Self::HideOtherPlayers, &Self::HideAllPlayers, &Self::HideAllNPC, &Self::RestoreMainPlayer,
                 &Self::RestoreOtherPlayers, &Self::RestoreAllPlayers, &Self::RestoreAllNPC, &Self::HideLayer,
                 &Self::ShowLayer>();
}
// `cameraMode` is a plain int, so scripts can set the number itself. Any value but `PRESET` leaves
// the camera alone.
DESCRIBE(CutsceneManager::CutsceneCameraMode) {
    type.Value("PLAYER", CutsceneManager::PLAYER);
    type.Value("PRESET", CutsceneManager::PRESET);
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::CutsceneManager::preCutsceneRoots);
GROWS(ZQ::Mgr::CutsceneManager::preModelDict);
