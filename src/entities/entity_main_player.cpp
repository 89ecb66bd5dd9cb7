/*
 * Makes one entity the local player and connects it with the camera, the input, the music and the
 * screen effects. Creation runs the base first, then ends an earlier player, takes over the static
 * `p`, and hooks up input, camera and trigger listener. The end by the scripts and the end with
 * the scene both undo this through `ReleaseCamera` and `ListenToInput(false)`, which may therefore
 * run twice. Most of the other methods pass a call on to a view or the motor and drop it when that
 * is missing.
 */
#include "entities/entity_main_player.h"

#include "camera/camera_effect_view.h"
#include "camera/camera_view.h"
#include "camera/movement/player_motor_view.h"
#include "camera/movement/trigger_view.h"
#include "core/app_facade.h"
#include "crowd/mesh_animator_manager.h"
#include "effects/view/effect_view.h"
#include "effects/view/screen_effect_view.h"
#include "engine/animation/animator.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/renderer.h"
#include "engine/navigation/nav_agent.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/input_manager.h"
#include "platform/quality_settings.h"
#include "presentation/audio_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/look_at_view.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Entites {

using namespace FwGame;
using engine::Transform;

// Null both without a motor and with one of another class, so each caller tests the result. The
// audio view below works the same way.
PlayerMotorView* EntityMainPlayer::playerMotorView() const {
    return dynamic_cast<PlayerMotorView*>(motorView.Get());
}
PlayerAudioView* EntityMainPlayer::playerAudioView() const {
    return dynamic_cast<PlayerAudioView*>(audioView.Get());
}
LookAtView* EntityMainPlayer::lookAtView() const {
    return modelView ? modelView->GetLookAtView() : nullptr;
}

// --- life -----------------------------------------------------------------------------------------------------------

void EntityMainPlayer::OnCreateEntity(const LuaTable& table) {
    EntityPlayer::OnCreateEntity(table);
    if (!proxy) return;  // its scripts have ended it: the earlier player stays
    // Before the camera is set up, since `OnCameraViewCreated` gives up without a target.
    FindCameraTarget();
    EntityMainPlayer* earlier = p.Get();
    // Must come while `p` is still the earlier one: its `OnDestroyEntity` sends
    // MAIN_PLAYER_DESTROY only if it is `p`. Listeners thus hear of the old player's end before
    // the new one's start. The second test keeps a repeated call from ending the player itself.
    if (earlier && earlier != this) earlier->OnDestroyEntity();
    // Set before the message, so that whoever hears it finds the new player here.
    p = this;
    AppFacade::instance()->SendMessageCommand("MAIN_PLAYER_CREATE", model());
    MeshAnimatorManager::Instance()->Init();  // a crowd may come for him now
    ListenToInput(true);
    // Without this child the player lives on with no camera, and the camera methods below do
    // nothing.
    if (SceneObject* camera = Child(MAIN_CAMERA)) {
        cameraEffectView = camera->GetOrAddComponent<CameraEffectView>();
        cameraEffectView->colorLutEffectSpeed = 1;
        cameraEffectView->Initialize();
        OnCameraViewCreated(camera->GetOrAddComponent<CameraView>());
    }
    if (SceneObject* camera = GetWorld().Find("UICanvas/Camera")) uiCamera = camera->GetComponent<engine::Camera>();
    if (!positionAgent) return;
    auto* listener = positionAgent->GetOrAddComponent<TriggerListener>();
    Ref<EntityMainPlayer> self = this;
    listener->actionTriggerEnter.Add([self](int64_t entityId, int triggerType) {
        // The entity can outlast its script table, so `proxy` is tested as well as `self`.
        if (self && self->proxy) self->CallLua("onTriggerEnter", entityId, triggerType);
    });
    listener->actionTriggerExit.Add([self](int64_t entityId, int triggerType) {
        if (self && self->proxy) self->CallLua("onTriggerExit", entityId, triggerType);
    });
}

void EntityMainPlayer::OnDestroyEntity() {
    // Before the base's end, because the release still has to reach the motor to take the camera
    // view from it.
    ReleaseCamera();
    ListenToInput(false);
    // Once, and not for one that its scripts end before it is the player: listeners would take the present one for
    // gone.
    if (proxy && p == this) AppFacade::instance()->SendMessageCommand("MAIN_PLAYER_DESTROY");
    // While the scripts can still hear which triggers the player leaves by its end.
    if (positionAgent) engine::DestroyNow(positionAgent->GetComponent<TriggerListener>());
    EntityPlayer::OnDestroyEntity();
}

/// Also for one that ends with its scene, without a word of the scripts.
void EntityMainPlayer::WhenDestroyed() {
    EndCameraShow();
    // After `OnDestroyEntity` this is the second pass: `cameraView` is null by then and the
    // release returns at once.
    ReleaseCamera();
    ListenToInput(false);
    EntityPlayer::WhenDestroyed();
}
void EntityMainPlayer::WhenDisabled() {
    // Only the camera show ends here; the camera and the input stay attached until the player
    // itself ends.
    EndCameraShow();
    EntityPlayer::WhenDisabled();
}

void EntityMainPlayer::ListenToInput(bool listen) {
    Mgr::InputManager* input = AppFacade::inputManager();
    if (!input) return;
    // The handlers are made once and kept, because `Remove` has to be given the same callback as
    // `Add`; a lambda made anew would not match. `worldTaps_` is set last and stands for all
    // three.
    if (!worldTaps_) {
        Ref<EntityMainPlayer> self = this;
        stickMoves_ = [self](vec2 pan) {
            // The motor is looked up at each move of the stick, not captured, so a motor that is
            // replaced later gets the input without new listening.
            if (auto* motor = self ? self->playerMotorView() : nullptr) motor->HandleStickMove(pan);
        };
        flyDrags_ = [self](vec2 pan) {
            if (auto* motor = self ? self->playerMotorView() : nullptr) motor->HandleFlyRotate(pan);
        };
        worldTaps_ = [self](vec2 at) {
            if (self) self->OnClickGameWorld(at);
        };
    }
    auto set = [listen](const engine::Event<vec2>& event, const engine::Callback<void(vec2)>& handler) {
        listen ? event.Add(handler) : event.Remove(handler);
    };
    set(input->eventInGameNaviMove, stickMoves_);
    set(input->eventInGameNaviClick, worldTaps_);
    set(input->eventInGameFlyDirectionDrag, flyDrags_);
}

// --- views ----------------------------------------------------------------------------------------------------------

void EntityMainPlayer::CreateEffectView() {
    EntityPlayer::CreateEffectView();
    // The screen effects sit on the base's effect object; without that, their methods stay without
    // effect.
    if (!effectView) return;
    screenEffectView = effectView->Owner().GetOrAddComponent<ScreenEffectView>();
    screenEffectView->Initialize();
}
void EntityMainPlayer::CreateAudioView() {
    // Replaces the base's step and doesn't call it: the music methods need this class of view, and
    // one of another kind would make `playerAudioView` null. An existing view is kept.
    if (audioView || !positionAgent) return;
    auto* view = positionAgent->AddComponent<PlayerAudioView>();
    audioView = view;
    Ref<EntityMainPlayer> self = this;
    view->actionBGMStopped = [self] {
        if (self) self->OnBGMStopped();
    };
}
TriggerView* EntityMainPlayer::CreateTriggerObj(SceneObject* parent, int triggerType) {
    // Differs from the base only in the layer of a newly made trigger.
    return MakeTriggerObj(parent, triggerType, 19);
}
void EntityMainPlayer::OnPlayerSkeletonLoaded() {
    Transform* target = skeletonView ? skeletonView->cameraTarget.Get() : nullptr;
    // A skeleton without a camera target leaves the camera looking where it did. `LosePart` undoes
    // this when the skeleton goes.
    if (cameraView && target) cameraView->lookAtTransform = target;
    EntityPlayer::OnPlayerSkeletonLoaded();
}

/// Until the next skeleton is there, the camera looks at the template's own target.
void EntityMainPlayer::LosePart(const Transform& part) {
    if (cameraView)
        for (auto* target : {&cameraView->lookAtTransform, &cameraView->originLookAtTransform})
            if (*target && (*target)->IsChildOf(&part)) *target = cameraTarget;
    EntityPlayer::LosePart(part);
}

void EntityMainPlayer::FindCameraTarget() {
    // Repeated calls cost nothing once it is found, so several methods call this first. While it
    // is missing, each call searches and reports again.
    if (cameraTarget || !positionAgent) return;
    SceneObject* target = positionAgent->Find(CAMERA_TARGET_NAME);
    if (!target)
        return engine::Error("{}: its template needs a \"{}\" below the agent for the camera", Owner().Describe(),
                             CAMERA_TARGET_NAME);
    cameraTarget = &target->GetTransform();
}

void EntityMainPlayer::OnCameraViewCreated(CameraView* view) {
    FindCameraTarget();
    if (!view || !cameraTarget) return;
    cameraView = view;
    view->Init(cameraTarget.Get());
    Ref<EntityMainPlayer> self = this;
    // Kept as members so that `ReleaseCamera` can remove exactly these two.
    enterCloseShot_ = [self] {
        if (self) self->OnCloseShot(true);
    };
    leaveCloseShot_ = [self] {
        if (self) self->OnCloseShot(false);
    };
    view->OnEnterCloseShot.Add(enterCloseShot_);
    view->OnLeaveCloseShot.Add(leaveCloseShot_);
    // Takes the place of whatever camera was set. `ReleaseCamera` compares with this value later,
    // to clear only its own.
    CameraView::worldCamera = view->targetCamera;
    if (auto* ui = AppFacade::uiManager()) ui->SetWorldCamera(view->targetCamera.Get());
    if (auto* motor = playerMotorView()) motor->SetCameraView(view);
    // Put off, so the camera may have been released in the meantime; `ChangeCameraPos` tests for
    // that.
    CallLater(6, [this] { ChangeCameraPos(); });
}
/// An agent moves the player after the frame's calls: the resting camera comes along before anything is drawn.
struct CameraRide {
    // The constructor is all there is to it: it hooks `Follow` into the world's stage. It keeps no
    // player, as `Follow` asks `p` each time and so serves a later player too.
    explicit CameraRide(engine::World& world) { world.At(engine::Stage::NavigationWrite, Follow, 1); }
    static void Follow() {
        auto* player = EntityMainPlayer::p.Get();
        // The hook isn't removed with the player, and the model may not be there yet, so every
        // link is tested.
        if (!player || !player->positionRoot || !player->effectView || !player->effectView->modelRoot) return;
        // Only the position is copied. The camera hangs below `positionRoot`, so it moves with the
        // player but doesn't turn with him.
        player->positionRoot->GetTransform().SetPosition(player->effectView->modelRoot->Position());
    }
};
void EntityMainPlayer::ChangeCameraPos() {
    if (!cameraView || !positionRoot) return;
    cameraView->Owner().SetParent(positionRoot.Get());
    cameraView->StopCal();
    // Called for its effect: asking the world for the ride is what sets up the following, and the
    // result isn't needed.
    GetWorld().Get<CameraRide>();
}
void EntityMainPlayer::ReleaseCamera() {
    // `cameraView` is cleared as the last step, which turns any further call into nothing. The
    // steps before it still need the view for its events and its camera.
    if (!cameraView) return;
    cameraView->OnEnterCloseShot.Remove(enterCloseShot_);
    cameraView->OnLeaveCloseShot.Remove(leaveCloseShot_);
    if (CameraView::worldCamera == cameraView->targetCamera) {  // else a new player has taken over
        CameraView::worldCamera = nullptr;
        if (auto* ui = AppFacade::uiManager()) ui->SetWorldCamera(nullptr);
    }
    if (auto* motor = playerMotorView()) motor->SetCameraView(nullptr);
    cameraView = nullptr;
}

void EntityMainPlayer::OnCloseShot(bool inside) {
    inCameraCloseShot = inside;
    // Shadows are only switched off on leaving; entering doesn't touch them.
    if (!inside) ReceiveShadow(false);
    if (auto* look = lookAtView()) look->inCameraCloseShot = inside;
    // The depth of field gets this player as its subject inside and null outside.
    if (cameraEffectView) cameraEffectView->SetDepthOfField(inside ? this : nullptr, true);
    // Last, so that the scripts find the flag and the views already changed.
    CallLua(inside ? "onEnterCloseShot" : "onExitCloseShot");
}

// --- moves ----------------------------------------------------------------------------------------------------------

void EntityMainPlayer::StartMoveAnim() {
    // Set at each start and not just once, so that an animator that came with a new skeleton gets
    // it too; and before the base, which starts the movement.
    SetAnimatorBool("isMainPlayer", true);
    EntityPlayer::StartMoveAnim();
}
void EntityMainPlayer::OnJumpEnd() {
    EntityPlayer::OnJumpEnd();
    // The scripts hear of it after the base has finished the jump, so they may begin the next
    // move.
    CallLua("onJumpEnd");
}
void EntityMainPlayer::OnLeaveSpace() {
    // Only switches the agent off; nothing in this class's move methods switches it on again.
    if (engine::NavMeshAgent* agent = motorView ? motorView->NavAgent() : nullptr) agent->SetEnabled(false);
}
void EntityMainPlayer::CheckInitState() {
    if (!p) return;
    vec3 at = p->GetClientPos();
    CheckSwim(at.x, at.y, at.z);
}
void EntityMainPlayer::SetSpeedOffset(vec2 offset) {
    // Without a player motor the offset is lost; it isn't kept for a later one. The same goes for
    // the calls that follow.
    if (auto* motor = playerMotorView()) motor->SetSpeedOffset(offset);
}
void EntityMainPlayer::ResetMotorMove() {
    if (auto* motor = playerMotorView()) motor->ResetStickPan();
}
void EntityMainPlayer::StopNavi() {
    if (auto* motor = playerMotorView()) motor->StopNavi();
}
void EntityMainPlayer::SetRotateBeforeRoll() {
    if (motorView) motorView->SetRotate();
}
float EntityMainPlayer::GetFaceTo() const {
    return GetCurrentPosition().w;
}
void EntityMainPlayer::SetFaceTo(float yaw) {
    if (!positionAgent) return;
    Transform& agent = positionAgent->GetTransform();
    // Pitch and roll are read and written back, so only the yaw changes, unlike in `PlaceAgent`,
    // which sets them to zero.
    vec3 angles = agent.Euler();
    agent.SetEuler({angles.x, yaw, angles.z});
}
void EntityMainPlayer::DeltaFaceTo(float delta) {
    // The sum isn't wrapped: 350 and 20 ask for 370, not 10.
    SetFaceTo(GetFaceTo() + delta);
}

// --- what it sees and hears -----------------------------------------------------------------------------------------

void EntityMainPlayer::SetCameraConfig() {
    auto* ui = AppFacade::uiManager();
    // Without a UI manager this is false too, so the vertical place is used.
    bool turns = ui && ui->ScreenAutoRotation();
    SetCameraPosition(GetField<LuaTable>(turns ? "cameraPos" : "verticalCameraPos"),
                      GetField("changeCameraConfigImmediate", true));
}
void EntityMainPlayer::SetCameraPosition(const LuaTable& place, bool immediately) {
    if (!cameraView) return;
    // Starts from where the camera is heading, so fields missing from the table keep their value:
    // with a target of (1, 2, 3, 4), a table with only y = 5 gives (1, 5, 3, 4).
    vec4 to = cameraView->GetCameraTargetPosition();
    to = {ReadField(place, "x", to.x), ReadField(place, "y", to.y), ReadField(place, "z", to.z),
          ReadField(place, "w", to.w)};
    if (immediately)
        cameraView->SetCameraPositionImmediately(to.x, to.y, to.z, to.w);
    else
        cameraView->SetCameraPosition(to.x, to.y, to.z, to.w);
}
// Zero also stands for no camera, so the caller can't tell that from a camera with zero angles.
vec3 EntityMainPlayer::GetCameraRatationAngle() const {
    return cameraView ? cameraView->GetCameraRotationAngle() : vec3(0);
}
void EntityMainPlayer::SetMainPlayerRightPosVec3(vec3 offset) {
    if (cameraView) cameraView->setOffset(offset.x, offset.y, offset.z);
}
void EntityMainPlayer::SetCameraCullingMask(bool nothing) {
    engine::Camera* camera = cameraView ? cameraView->Owner().GetComponentBelow<engine::Camera>(true) : nullptr;
    if (!camera) return;
    // Works through the far plane, not a mask: at 1 nearly everything lies beyond it, at 2000 the
    // world is back. Only the way back sets the effects' quality again, from the global level.
    camera->farPlane = nothing ? 1.0f : 2000.0f;
    if (!nothing) SetCameraEffectViewQuality(int(Utility::RenderQuality::GlobalQualityLevel));
}
void EntityMainPlayer::SetLookAtCamera(bool on, float angle, float range) {
    FindCameraTarget();
    auto* look = lookAtView();
    // Switching off passes a null camera, but needs `cameraView` as well: without one, an earlier
    // setting stays.
    if (look && cameraView) look->SetLookAtCamera(on ? cameraView->targetCamera.Get() : nullptr, angle, range);
}
void EntityMainPlayer::SetLookAtTarget(Transform* target, float angle, float range) {
    // Needs no camera, unlike the method above, and passes a null target on as it is.
    if (auto* look = lookAtView()) look->SetLookAtTarget(target, angle, range);
}
void EntityMainPlayer::SetCameraPluginData(const LuaTable& data) {
    // This view is set in `OnCreateEntity` when a camera is found; calls before that are dropped.
    // `ReleaseCamera` doesn't clear it, so these methods don't depend on `cameraView`.
    if (cameraEffectView) cameraEffectView->SetCameraPlugin(data);
}
void EntityMainPlayer::ColorBlendTo(engine::Texture* lut, float seconds) {
    if (cameraEffectView) cameraEffectView->ColorBlendTo(lut, seconds);
}
void EntityMainPlayer::ResetColorGrading() {
    if (cameraEffectView) cameraEffectView->ResetColorGrading();
}
void EntityMainPlayer::SetSpecialCameraData(const LuaTable& data) {
    if (cameraEffectView) cameraEffectView->SetSpecialCameraData(data);
}
void EntityMainPlayer::ResetSpecialCameraData() {
    if (cameraEffectView) cameraEffectView->ResetSpecialCameraData();
}
void EntityMainPlayer::SetCameraEffectViewQuality(int quality) {
    if (cameraEffectView) cameraEffectView->SetQuality(quality);
}
void EntityMainPlayer::PlayTransparent(bool on) {
    if (shaderView) shaderView->PlayTransparent(on);
}

void EntityMainPlayer::PlayBGM(const std::string& music, const LuaTable& parameters) {
    if (auto* view = playerAudioView()) view->PlayBGMusic(music, parameters);
}
bool EntityMainPlayer::StopBGM() {
    auto* view = playerAudioView();
    // False also when there is no player audio view, so it doesn't prove that music was playing.
    return view && view->StopBGMusic();
}
void EntityMainPlayer::KillBGM() {
    if (auto* view = playerAudioView()) view->KillBGMusic();
}
bool EntityMainPlayer::IsBGMPlaying() const {
    auto* view = playerAudioView();
    return view && view->isBGMPlaying();
}
void EntityMainPlayer::SetAudioBoundHeight(int audioId, float height) {
    if (auto* view = playerAudioView()) view->SetAudioBoundHeight(audioId, height);
}
void EntityMainPlayer::PlayScreenEffect(const std::string& key, const LuaTable& effect) {
    // The key is what `StopScreenEffect` and `KillScreenEffect` take to name the effect again.
    if (screenEffectView) screenEffectView->PlayEffect(key, effect);
}
void EntityMainPlayer::StopScreenEffect(const std::string& key) {
    if (screenEffectView) screenEffectView->StopEffect(key);
}
void EntityMainPlayer::KillScreenEffect(const std::string& key) {
    if (screenEffectView) screenEffectView->KillEffect(key);
}

// Lets scripts pass two plain numbers instead of a vector; as a free function it takes the player
// as its first argument.
static void SetSpeedOffsetXY(EntityMainPlayer& player, float x, float y) {
    player.SetSpeedOffset({x, y});
}
DESCRIBE(EntityMainPlayer) {
    using E = EntityMainPlayer;
    type.Base<EntityPlayer>();
    type.Summary("The local player: camera, stick, taps, flight, music.");
    type.Statics<&E::p>();
    type.States<&E::forbidCameraAutoRotate, &E::flyMoving, &E::flyVertBtnSt, &E::cameraTarget, &E::uiCamera,
                &E::limitRecta, &E::limitRectb, &E::limitRectc>();
    // Scripts may read it but not set it: handlers, the world camera and the motor hang on this
    // view, and an assignment would bypass `OnCameraViewCreated` and `ReleaseCamera`, which keep
    // them in step.
    type.State<&E::cameraView>().readOnly = true;
    type.Methods<&E::OnLeaveSpace, &E::CheckInitState, &E::SetCameraConfig, &E::SetCameraPosition,
                 &E::GetCameraRatationAngle, &E::SetCameraCullingMask, &E::SetCameraShow, &E::SetLookAtCamera,
                 &E::SetLookAtTarget, &E::GetCameraPluginData, &E::SetCameraPluginData, &E::ColorBlendTo,
                 &E::ResetColorGrading, &E::SetSpecialCameraData, &E::ResetSpecialCameraData,
                 &E::SetCameraEffectViewQuality, &E::PlayTransparent>();
    type.Methods<&E::SetSpeedOffset>();
    // Has the same name as the entry before it, so scripts see one method with two forms: a
    // vector, or x and y.
    type.Method<&SetSpeedOffsetXY>("SetSpeedOffset");
    type.Methods<&E::ResetMotorMove, &E::StopNavi, &E::SetRotateBeforeRoll, &E::GetFaceTo, &E::SetFaceTo,
                 &E::DeltaFaceTo, &E::playerSchool, &E::SkillId, &E::SkillIcon, &E::SkillName, &E::SkillDescribe,
                 &E::SkillNt, &E::SkillEnable>();
    // The cast picks one overload; `&E::DevTeleport` alone would be ambiguous. Each form needs its
    // own entry, as with the offset methods below.
    type.Method<static_cast<void (E::*)(int, float, float, float)>(&E::DevTeleport)>("DevTeleport");
    type.Method<static_cast<void (E::*)(float, float, float)>(&E::DevTeleport)>("DevTeleport");
    type.Method<static_cast<void (E::*)(vec3)>(&E::SetMainPlayerRightPosVec3)>("SetMainPlayerRightPosVec3");
    type.Method<static_cast<void (E::*)(float, float, float)>(&E::SetMainPlayerRightPosVec3)>(
        "SetMainPlayerRightPosVec3");
    type.Methods<&E::PlayBGM, &E::StopBGM, &E::KillBGM, &E::IsBGMPlaying, &E::OnBGMStopped, &E::SetAudioBoundHeight,
                 &E::PlayScreenEffect, &E::StopScreenEffect, &E::KillScreenEffect>();
    type.Methods<&E::SetFlyMode, &E::SetAutoForward, &E::IsAutoFly, &E::IsAutoFlyForwad, &E::IsInGyroFly,
                 &E::IsInForwardFly, &E::HasRotateStartCamera, &E::OnFlyUpDown, &E::InitFlyParams, &E::InitFlyMaxY,
                 &E::SetFlyProperty, &E::SetFlySound>();
}
}  // namespace ZQ::Entites
