// The camera at a boss's death: the interface goes, time almost stands, the world darkens, and the camera plays a clip
// beside the boss. What it changed comes back in `EndCameraShow`, whatever has ended meanwhile.
#include "assets/resources_manager.h"
#include "camera/camera_view.h"
#include "core/app_facade.h"
#include "engine/animation/clip_player.h"
#include "engine/animation/spring_bone.h"
#include "engine/graphics/camera.h"
#include "engine/scene/world.h"
#include "entities/entity_main_player.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Entites {

using engine::Transform;
static constexpr const char* showClip = "BossDeath";  // its own name could be that of a shake

// What the show must put back, and its routine. The pose is local, so it fits again under the
// camera's parent even if that has moved meanwhile.
struct EntityMainPlayer::CameraShow {
    Ref<FwGame::CameraView> camera;
    vec3 position;
    engine::quat rotation;
    float fieldOfView;
    engine::Ptr<engine::RoutineRun> run;
};

void EntityMainPlayer::SwitchSpringBone(bool on) {
    for (auto* bone : Owner().GetComponentsBelow<engine::SpringBone>(true)) bone->SetEnabled(on);
}

// Does nothing without a camera view, an active owner and a monster that has its agent. The order
// matters: the pose and the field of view are saved before the view is switched off and the camera
// is moved.
void EntityMainPlayer::SetCameraShow(Entity* monster, const LuaTable& show) {
    if (!cameraView || !Owner().Active() || !monster || !monster->positionAgent) return;
    EndCameraShow();  // a second one begins from what was before the first
    Transform& camera = cameraView->GetTransform();
    float fieldOfView = cameraView->targetCamera ? cameraView->targetCamera->fieldOfView : 0;
    cameraShow_ = std::make_shared<CameraShow>(
        CameraShow{cameraView, camera.LocalPosition(), camera.LocalRotation(), fieldOfView, {}});
    cameraView->SetEnabled(false);
    if (auto* ui = AppFacade::uiManager()) ui->HideAllUI();
    SwitchSpringBone(false);
    camera.SetPosition(monster->GetClientPos() +
                       vec3(ReadField(show, "x", 0.0f), ReadField(show, "y", 0.0f), ReadField(show, "z", 0.0f)));
    auto run = StartRoutine(ShowBossDeadCamera(show));
    // The routine may have ended the show before `StartRoutine` returns; then there is no state
    // left to hold it.
    if (cameraShow_) cameraShow_->run = run;
}

// The table is taken by value because the routine goes on reading it after its waits, when the
// caller's reference may be gone.
engine::Routine EntityMainPlayer::ShowBossDeadCamera(LuaTable show) {
    // A share of its own: `EndCameraShow` empties the member, and the state must outlive that.
    auto state = cameraShow_;
    // The lower bound keeps `1 / timeScale` finite: the default 0.001 plays the clip at speed
    // 1000, the bound 0.0001 at 10000.
    float clipLength = 0, timeScale = std::max(ReadField(show, "timeScale", 0.001f), 0.0001f);
    std::string anim = ReadField(show, "anim", "");
    auto* resources = AppFacade::resManager();
    if (!anim.empty() && state->camera->Owner().GetComponent<engine::ClipPlayer>() && resources) {
        auto request = resources->LoadAssetAsync(anim, &engine::TypeFor<engine::ClipAsset>());
        co_await request;
        auto* clip = resources->DisposeOnChangeSceneAs<engine::ClipAsset>(request);
        // Asked again, since the camera may have gone while the clip was loading.
        if (clip && state->camera) {
            clipLength = clip->Length();
            engine::ClipPlayer& player = state->camera->LendClips();
            player.AddClip(clip, showClip);
            player.SetSpeed(1 / timeScale, showClip);  // the show runs in real time
            player.Play(showClip);
        }
    }
    engine::Clock& clock = GetWorld().clock;
    // Taken after the loading, so that a slow load doesn't shorten the darkening.
    double start = clock.realTime;
    clock.timeScale = timeScale;
    float dark = ReadField(show, "darkValue", 1.0f), falls = ReadField(show, "darkTime1", 1.0f),
          stays = falls + ReadField(show, "darkTime2", 1.0f), ends = stays + ReadField(show, "darkTime3", 1.0f);
    EnableGlobalDarkWorld(true);
    // With the times 1, 1, 1 and a dark value of 0.2, the value falls to 0.6 at 0.5 s, stays at
    // 0.2 from 1 s to 2 s, and is left alone until 3 s. A first time of 0 goes straight to the
    // dark value, without the division.
    for (float t = 0; t < ends; t = float(clock.realTime - start)) {
        if (t < stays) ChangeGlobalDardWorldValue(t < falls ? engine::Lerp(1.0f, dark, t / falls) : dark);
        co_await engine::FrameEnd();
    }
    // A clip of 5 s after 3 s of darkening waits 2 s more, in real time because the world's clock
    // almost stands.
    if (clipLength > ends) co_await engine::RealSeconds(clipLength - ends);
    EndCameraShow();
    CallLua("resetScreenEffect");
}

// Taking the state out first makes a second call do nothing.
void EntityMainPlayer::EndCameraShow() {
    auto show = std::exchange(cameraShow_, nullptr);
    if (!show) return;
    if (auto run = std::exchange(show->run, nullptr)) run->Stop();
    SwitchSpringBone(true);
    GetWorld().clock.timeScale = 1;
    if (auto* ui = AppFacade::uiManager()) ui->RestoreAllUI();
    EnableGlobalDarkWorld(false);
    // What doesn't depend on the camera has come back by now, so a lost camera can't leave the
    // world dark or slow.
    if (!show->camera) return;
    Transform& camera = show->camera->GetTransform();
    camera.SetLocalPosition(show->position);
    camera.SetLocalRotation(show->rotation);
    if (show->camera->targetCamera) show->camera->targetCamera->fieldOfView = show->fieldOfView;
    if (auto* clips = camera.Owner().GetComponent<engine::ClipPlayer>()) clips->RemoveClip(showClip);
    show->camera->TakeClipsBack();
    show->camera->SetEnabled(true);
}
}  // namespace ZQ::Entites
