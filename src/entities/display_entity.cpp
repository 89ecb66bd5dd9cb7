/*
 * Builds and takes down what an entity shows in the world: its place, its model with skeleton and
 * shaders, its animator and its effects. Init makes them in order, since the model hangs below
 * positionAgent and the later views are taken from the model. After that, events drive the work: a
 * loaded skeleton brings the shader and animator views, and an unloaded one first lets go of
 * effects and bodies that hang on it. News goes on to the scripts through callbacks and the proxy
 * table, which may be missing. The last part gives all this to scripts.
 */
#include "entities/display_entity.h"

#include "camera/camera_effect_view.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/spare_methods.h"
#include "core/utility/transform_ex.h"
#include "effects/components/xifengci_lei.h"
#include "effects/view/effect_view.h"
#include "effects/view/range_views.h"
#include "engine/animation/animator.h"
#include "engine/graphics/renderer.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "entities/entity.h"
#include "presentation/animator_event_view.h"
#include "presentation/animator_loader.h"
#include "presentation/animator_view.h"
#include "presentation/common_shader_view.h"
#include "presentation/equip_model_loader.h"
#include "presentation/model_view.h"
#include "presentation/skeleton_view.h"

namespace ZQ::Entites {

using namespace FwGame;

// Only logs, so a call without a script table is reported and the game goes on.
void DisplayEntity::NoProxy() const {
    Utility::GameLog::Log("Error when call func CallLua, proxy is null! obj:" + Owner().name);
}
SceneObject* DisplayEntity::Child(std::string_view path) const {
    return Owner().Find(path);
}
// Null for no entity as well as for one without an agent, so callers need a single test.
engine::Transform* AgentOf(const DisplayEntity* entity) {
    return entity && entity->positionAgent ? &entity->positionAgent->GetTransform() : nullptr;
}
void DisplayEntity::TakeLayer(SceneObject& object) const {
    object.SetLayer(Owner().Layer());
}

// --- life -----------------------------------------------------------------------------------------------------------

void DisplayEntity::Init(std::optional<bool> isUI) {
    // Only the first call counts: a later one with another isUI changes nothing, and a start that
    // fails for want of an agent isn't tried again.
    if (init) return;
    init = true, isUIModel = isUI.value_or(false);
    if (SceneObject* camera = Child("MainCamera")) {
        auto* effects = camera->GetOrAddComponent<CameraEffectView>();
        effects->colorLutEffectSpeed = 1;
        effects->Initialize();
    }
    InitPositionAgent();
    // Without an agent there is no model or effect view, which is why the methods below test their
    // views before use.
    if (!positionAgent) return;
    CreateModelView(0, nullptr);
    CreateAudioView();
    // Read from the model view, so CreateModelView has to come first.
    skeletonView = modelView->skeletonView;
    modelView->CreateFacialView();
    modelView->SetEyeballRandomMoveActive(true);
    // The callbacks hold a Ref and test it, so an event that comes after the entity is gone does
    // nothing.
    Ref<DisplayEntity> self = this;
    modelView->eventFinishTask.Add([self] {
        if (self) self->OnModelChangeLoaded();
    });
    // CreateModelView has added its own listener to this event, which hangs the effects again;
    // this one sets up the views.
    modelView->eventSkeletonLoaded.Add([self] {
        if (self) self->OnSkeletonLoaded();
    });
    CreateEffectView();
}

void DisplayEntity::InitPositionAgent() {
    const auto& children = Owner().Children();
    // Taken before positionRoot is made, which would otherwise become the first child of an empty
    // owner and pass for the agent.
    positionAgent = children.empty() ? nullptr : children.front();
    if (!positionAgent)
        engine::Error("{}: its template has no child, which would be the entity's place in the world",
                      Owner().Describe());
    positionRoot = GetWorld().NewObject("positionRoot", &Owner());
}

void DisplayEntity::OnDestroyEntity() {
    // Dropped first, because the effects destroyed below report to onDestroyEffect, which then
    // finds no table and leaves the scripts alone.
    proxy = {};
    DestroyModelView();
    DestroyEffectView();
    // The copy hangs on a bone of the other entity, so destroying the owner wouldn't take it
    // along.
    engine::Destroy(bodyCopy.Get());  // who dies in a mouth doesn't stay there
    engine::Destroy(&Owner());
}

// --- the model ------------------------------------------------------------------------------------------------------

void DisplayEntity::CreateModelView(int64_t entityId, Entity* server) {
    // Put together asleep, so that no view hears messages before all are there.
    SceneObject* root = GetWorld().NewObject("ModelRoot", positionAgent.Get());
    root->SetActive(false);
    // A new object doesn't get the owner's layer by itself here; the UI animator is treated the
    // same way in OnSkeletonLoaded.
    TakeLayer(*root);
    auto* view = root->AddComponent<ModelView>();
    root->AddComponent<TaskQueuedScheduler>();
    root->AddComponent<SkeletonView>();
    root->AddComponent<CommonShaderView>();
    root->AddComponent<AnimatorLoader>();
    root->SetActive(true);
    modelView = view;
    Ref<DisplayEntity> self = this;
    view->eventSkeletonUnload.Add([self] {
        // While the model view itself is dying there is nothing to rescue. This test also lets
        // OnSkeletonUnload use modelView without one of its own.
        if (self && self->modelView && !self->modelView->Dying()) self->OnSkeletonUnload();
    });
    view->eventSkeletonLoaded.Add([self] {
        // During Init the skeleton may be ready before CreateEffectView has run, so the effect
        // view is tested.
        if (self && self->effectView) self->effectView->HangAgain();
    });
    // The loader for equipment is in place before Initialize starts the view.
    view->equipsModel = engine::Make<EquipModelLoader>(root, &root->GetTransform(), view);
    view->Initialize(entityId, &root->GetTransform(), server);
}

void DisplayEntity::CreateShaderView() {
    if (!modelView) return;
    shaderView = modelView->shaderView;
    // Needs the script table for isNpc. A table without that field counts as no NPC, so the last
    // argument is then true.
    if (proxy && shaderView) shaderView->InitShaderView(id, !GetField("isNpc", false));
}

void DisplayEntity::OnSkeletonLoaded() {
    // Each link is tested, as the event may find the model or its skeleton gone.
    if (!modelView || !modelView->skeletonView || !modelView->skeletonView->skeletonRoot) return;
    CreateShaderView();
    // Only a UI model looks for its animator here; for others this method leaves animator and
    // animatorView as they are.
    if (isUIModel) {
        animator = modelView->skeletonView->skeletonRoot->Owner().GetComponentBelow<engine::Animator>(true);
        if (animator) {
            TakeLayer(animator->Owner());
            UseAnimatorView(*animator->Owner().GetOrAddComponent<AnimatorView>());
        }
    }
    // Comes last, so that scripts find the shader and animator views ready when they are told.
    onSkeletonLoaded();
}

void DisplayEntity::UseAnimatorView(AnimatorView& view) {
    // Only a view that is new to this entity has to forget what it held; using the current one
    // again keeps its state.
    if (animatorView != &view) view.Forget();
    view.InitAnimatorView(id);
    refreshAnimatorView(&view);
    animatorEventView = view.Owner().GetOrAddComponent<AnimatorEventView>();
    // Lets the event view, which sits on the animator's object, find its way back to this entity.
    animatorEventView->entity = this;
}

void DisplayEntity::OnSkeletonUnload() {
    // Effects and bitten bodies are taken off while the skeleton is still there; afterwards the
    // pointers into it are dropped.
    if (auto* skeleton = modelView->skeletonView->skeletonRoot.Get()) LosePart(*skeleton);
    animatorView = nullptr, animator = nullptr;
}
// The loop finds bodies by the name ModelRoot, which CreateModelView gives and StartBitten looks
// for as well, so the three must agree. Each body taken off is no longer found below the part, and
// so the loop ends; one that keeps its parent would be found for ever, hence the break.
void DisplayEntity::LosePart(const engine::Transform& part) {
    if (effectView) effectView->LeavePart(part);
    // The copy of whom it has bitten stays where it is.
    for (SceneObject* body; (body = part.Owner().FindBelow("ModelRoot"));) {
        body->SetParent(nullptr);
        if (body->Parent()) break;  // it is being destroyed itself
    }
}

void DisplayEntity::OnModelChangeLoaded() {
    // Shadows are switched off before the scripts hear of the model, so a script that wants them
    // can turn them on in its callback.
    if (modelView) modelView->ReceiveShadow(false);
    onModelLoaded();
}

void DisplayEntity::DestroyModelView() {
    // The model root and modelView itself stay; in OnDestroyEntity they go with the owner.
    if (modelView) modelView->DestroyAllModel();
}

// --- effects --------------------------------------------------------------------------------------------------------

void DisplayEntity::BindEffectView(SceneObject* modelRoot) {
    // The caller makes sure that effectView is there. Bones are looked up through callbacks when
    // an effect asks, not stored, so a changed skeleton or weapon is found, and an entity that is
    // gone gives null.
    Ref<DisplayEntity> self = this;
    effectView->InitEffect(
        modelRoot ? &modelRoot->GetTransform() : nullptr, positionRoot ? &positionRoot->GetTransform() : nullptr,
        [self](const std::string& bone) { return self ? self->GetBone(bone) : nullptr; },
        [self](int equipId, const std::string& bone) {
            return self ? self->GetWeaponBoneByEquipId(equipId, bone) : nullptr;
        });
}

void DisplayEntity::CreateEffectView() {
    if (effectView) return;
    effectView = Owner().GetOrAddComponent<EffectView>();
    // At first effects hang on the agent; refreshEffectView later moves them to the object of the
    // skeleton view.
    BindEffectView(positionAgent.Get());
    Ref<DisplayEntity> self = this;
    effectView->onDestroyEffect = [self](const std::string& key, int64_t instanceId) {
        if (self) self->onDestroyEffect(key, instanceId);
    };
}

void DisplayEntity::refreshEffectView() {
    // Without a skeleton view the model root is null, while positionRoot is passed on as before.
    if (effectView) BindEffectView(skeletonView ? &skeletonView->Owner() : nullptr);
}

void DisplayEntity::DestroyEffectView() {
    if (!effectView) return;
    // Comes before the view is destroyed, while it can still clean up its effects. Clearing the
    // pointer afterwards makes the tests elsewhere skip it.
    effectView->DestroyAllEffect();
    engine::Destroy(effectView.Get());
    effectView = nullptr;
}

void DisplayEntity::onLoadedEffect(const std::string& key, int64_t instanceId) {
    // Tested here because effects may finish loading or end when there is no table, which is no
    // error worth logging.
    if (proxy) CallLua("onLoadedEffect", key, instanceId);
}
void DisplayEntity::onDestroyEffect(const std::string& key, int64_t instanceId) {
    if (proxy) CallLua("onDestroyEffect", key, instanceId);
}

// --- bitten ---------------------------------------------------------------------------------------------------------

void DisplayEntity::StartBitten(DisplayEntity* other, const std::string& boneName) {
    // The bone belongs to the one who bites, and own below is the bone of the same name in the one
    // bitten. If the biter's bone or the shown model is missing, nothing changes at all.
    engine::Transform* bone = other && other->skeletonView ? other->skeletonView->GetBone(boneName) : nullptr;
    SceneObject* shown = Owner().FindBelow("ModelRoot");
    if (!bone || !shown) return;
    engine::Transform* own = skeletonView ? skeletonView->GetBone(boneName) : nullptr;
    bodyCopy = engine::Instantiate(*shown, &bone->Owner());
    // With the tints that its renderers have for themselves.
    auto worn = shown->GetComponentsBelow<engine::Renderer>(true);
    auto copies = bodyCopy->GetComponentsBelow<engine::Renderer>(true);
    // Renderers are paired by their order in both trees, and the shorter list sets the end.
    for (size_t i = 0; i < std::min(worn.size(), copies.size()); ++i) copies[i]->Values() = worn[i]->Values();
    engine::Transform& place = bodyCopy->GetTransform();
    // Puts the copy's root as far from the biter's bone as the entity stands from its own. With
    // the entity at height 0 and its bone at 1.5, the root goes to -1.5, so that on an unturned
    // bone of scale 1 the two bones meet. Without such a bone the root sits on the biter's.
    place.SetLocalPosition(own ? GetClientPos() - own->Position() : vec3(0));
    place.SetLocalRotation(engine::identity);
    Utility::TransformEx::ChangeLayersRecursively(place, Const::LayerDefine::LAYER_NPC);
    // Others are hidden as a whole while the copy stands in for them. The main player stays
    // active, and the camera gets an anchor that belongs to the copy and goes with it.
    if (!isMainPlayer()) return Owner().SetActive(false);
    SceneObject* anchor = GetWorld().NewObject("CameraAnchor", bodyCopy.Get());
    AppFacade::instance()->SendMessageCommand("CAMERA_BITE_START", &anchor->GetTransform());
}

// Gives the place where the copy was, read before it is destroyed, or zeros if there is none. The
// camera message or the waking of the owner comes in both cases.
Array3 DisplayEntity::StopBitten() {
    vec3 at(0);
    if (bodyCopy) {
        at = bodyCopy->GetTransform().Position();
        engine::Destroy(bodyCopy.Get());
        bodyCopy = nullptr;
    }
    if (isMainPlayer())
        AppFacade::instance()->SendMessageCommand("CAMERA_BITE_END");
    else
        Owner().SetActive(true);
    return at;
}

void DisplayEntity::OnEnterShowPoseState() {
    AppFacade::instance()->SendMessageCommand("ENTER_SHOW_POSE_STATE");
}
void DisplayEntity::OnEnterShowSpecialState() {
    AppFacade::instance()->SendMessageCommand("ENTER_SHOW_SPECIAL_STATE");
}

// CallLua takes varying arguments in C++; this is one plain form of it that can be described, with
// a name and nothing more.
static void CallLuaByName(DisplayEntity& entity, const std::string& function) {
    entity.CallLua(function);
}
// Names the signature of one overload, since the bare name of an overloaded method doesn't say
// which is meant.
template <class... A>
using Call = void (DisplayEntity::*)(A...);
using Text = const std::string&;

DESCRIBE(DisplayEntity) {
    using E = DisplayEntity;
    type.Base<Core::UIPage>();
    type.Summary("What stands in the world: its script table, its place and its views.");
    type.States<&E::onPlaySteps, &E::onModelLoaded, &E::onSkeletonLoaded, &E::proxy, &E::isShowCameraEffect,
                &E::animator, &E::lRPaintRangeView, &E::positionAgent, &E::positionRoot, &E::animatorView,
                &E::skeletonView, &E::animatorEventView>();
    // Scripts may read the number and the model view but not replace them, unlike the states
    // above.
    type.State<&E::id>().readOnly = true;
    type.State<&E::modelView>().readOnly = true;
    type.Statics<&E::CHARACTER_CREATE_SKILL_UPDATE>();
    type.Properties<&E::isMainPlayer, &E::model, &E::equipModelLoader>();
    type.Method<&CallLuaByName>("CallLua");
    type.Methods<&E::onLoadedEffect, &E::onDestroyEffect, &E::Init, &E::InitPositionAgent, &E::OnDestroyEntity,
                 &E::DestroyModelView, &E::DestroyEffectView, &E::refreshEffectView, &E::refreshAnimatorView>();
    type.Methods<&E::ChangeModel, &E::GetModelID, &E::ChangeEquips, &E::SkillChangeEquipInfo,
                 &E::SkillChangeEquipSpecialMountPoint, &E::GetEquipWeaponObj, &E::PlayWeaponSkillAnim,
                 &E::JudgeHaveWeaponAnimator, &E::BreakWeaponSkillAnim, &E::StopWeaponSkillAnim,
                 &E::SetWeaponAnimTrigger, &E::SetWeaponAnimBool, &E::SetWeaponAnimFloat, &E::SetWeaponAnimInt,
                 &E::ChangeEquipState, &E::SetEquipVisible, &E::SetModelVisible, &E::GetWeaponBoneByEquipId,
                 &E::GetPartObjs, &E::EnableShadow, &E::ReceiveShadow, &E::EnableXRay, &E::EnableKeyWord,
                 &E::AddOtherMat, &E::RemoveOtherMat, &E::ResetModelColor, &E::RestModelColor,
                 &E::RegisterXiFengCiLeiMesh, &E::SetRendererTypeMask, &E::GetRendererTypeMask>();
    type.Method<Call<float, float, float, float>(&E::ChangeModelColor)>("ChangeModelColor");
    type.Method<Call<>(&E::ChangeModelColor)>("ChangeModelColor");
    type.Methods<&E::PlaySkillAnim, &E::PlayAction, &E::StopSkillAnim, &E::BreakSkillAnim, &E::SetFlyLayerWeight,
                 &E::SetMountLayerWeight, &E::ChangeAnimSpeed, &E::HasAnimTrigger, &E::StartFrameFreeze,
                 &E::FrameFreeze>();
    // Each setter is described twice under one name, for a parameter given as text and as a
    // number. The trigger has a second name, SetAnimTrigger, for the same two overloads.
    type.Method<Call<Text, bool>(&E::SetAnimatorTrigger)>("SetAnimatorTrigger");
    type.Method<Call<int, bool>(&E::SetAnimatorTrigger)>("SetAnimatorTrigger");
    type.Method<Call<Text, bool>(&E::SetAnimatorTrigger)>("SetAnimTrigger");
    type.Method<Call<int, bool>(&E::SetAnimatorTrigger)>("SetAnimTrigger");
    type.Method<Call<Text, bool>(&E::SetAnimatorBool)>("SetAnimatorBool");
    type.Method<Call<int, bool>(&E::SetAnimatorBool)>("SetAnimatorBool");
    type.Method<Call<Text, float>(&E::SetAnimatorFloat)>("SetAnimatorFloat");
    type.Method<Call<int, float>(&E::SetAnimatorFloat)>("SetAnimatorFloat");
    type.Method<Call<Text, int>(&E::SetAnimatorInt)>("SetAnimatorInt");
    type.Method<Call<int, int>(&E::SetAnimatorInt)>("SetAnimatorInt");
    type.Methods<&E::SetEffectRenderLevel, &E::PlayEffect, &E::StopEffect, &E::StopEffectById, &E::HideEffect,
                 &E::ShowEffect, &E::GetEffect, &E::GetEffectByKey, &E::UpdateParticlesFlyInfo, &E::DestroyAllEffect,
                 &E::DrawCircleSolid>();
    type.Methods<&E::PlayAudio, &E::PlayAudioBind, &E::PlayAudioAt, &E::StopPlayerMoving, &E::PlayerWalkAudio,
                 &E::StopMusic, &E::StoppingInjured, &E::PlayingInjured, &E::PlayLevel, &E::StopAudioById,
                 &E::PlaySpecifiedAudio, &E::PlayFootsteps>();
    type.Methods<&E::GetBone, &E::GetNearestHitPosition, &E::GetNearestHitByPos, &E::GetClientPos, &E::GetClientPosXYZ,
                 &E::GetClientForward, &E::GetCurrentPosition, &E::GetCurrentPositionXYZ, &E::GetBoneOffset,
                 &E::GetBonePos, &E::GetLocalToWorldOffset, &E::GetHitHeight>();
    type.Methods<&E::SkillSyncPosition, &E::SkillSyncPosition2, &E::EnterSkillState, &E::StopMove, &E::ResetSpeed,
                 &E::OnSkillEnd, &E::OnBreakSkill, &E::ClientAnimMove, &E::SetClientAnimMove, &E::StartSkillAnimMove,
                 &E::StopSkillAnimMove, &E::StartBitten, &E::StopBitten, &E::OnEnterShowPoseState,
                 &E::OnEnterShowSpecialState>();
    ZQ::Utility::DescribeSpareMethods(type);
}
}  // namespace ZQ::Entites
