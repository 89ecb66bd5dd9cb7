#pragma once
#include "core/ui_page.h"
#include "engine/animation/animator.h"
#include "engine/animation/clip_binding.h"
#include "engine/graphics/skinned_mesh_renderer.h"

/// What clips and states of an entity's animator call: sounds, steps, weapons drawn and put away, shakes, functions of
/// the entity's script. It lies on the animator's object; its creator sets `entity`.
/// Animation files reach the operations of its table and nothing else.
namespace ZQ::Entites {
class DisplayEntity;
}
namespace ZQ::FwGame {

class AnimatorEventView final : public Core::UIPage, public engine::ClipEventReceiver {
public:
    engine::Ref<Entites::DisplayEntity> entity;
    std::vector<engine::Ref<engine::SkinnedMeshRenderer>> meshes;  // hidden by the last hide event

    void CallLua(const std::string& funcName);
    void PlayAudio(const std::string& path);
    void PlayAudioBind(const std::string& path);
    void PlayFootsteps(const std::string& foot);
    void PlaySpecifiedAudio(const std::string& path);
    void OnJumpBegin() {}
    void OnJumpEnd() {}
    void WithdrawWeapon(int32_t weaponId);
    void EquipWeapon(int32_t weaponId);
    /// Only for the main player; the global one for all entities.
    void CameraShake(const std::string& shake);
    void GlobalCameraShake(const std::string& shake);
    void OnEnterIdle();
    void OnExitIdle();
    void OnEnterShowPoseState();
    void OnEnterShowSpecialState();
    void OnStartMountAnimEnd();
    void OnStopMountAnimEnd();
    void OnLifeSkillAnimEnd();
    void OnLifeSkillGatherSoulAnim();
    void OnHideSkinMeshes();
    void OnShowSkinMeshes();

    bool OnClipEvent(const engine::ClipEvent& event) override;
};
}  // namespace ZQ::FwGame
