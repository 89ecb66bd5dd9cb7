#pragma once
#include "core/ui_page.h"

/// Lets a monster fall as a body when it dies: its puppet takes over from the animation, thrown by the blow.
/// The puppet comes with the model; without one nothing happens here. One switch turns such deaths off for all.
/// Example: ragdoll->PlayRagdollDead(0, 10, 0, {"Bip001 Spine", "Bip001 Head"});
namespace engine {
class Puppet;
class PuppetProp;
class PuppetPropHolder;
}  // namespace engine
namespace ZQ::FwGame {

class RagdollView final : public Core::UIPage {
public:
    static inline bool enableRagdoll = true, isRagdollSettingInitialized = false;
    bool isInit = false;
    engine::Ref<engine::Puppet> physicsPuppet;
    struct Held {
        engine::Ref<engine::PuppetPropHolder> holder;
        engine::Ref<engine::PuppetProp> prop;
    };
    std::vector<Held> propList;

    /// When the monster's skeleton has loaded.
    void InitRagdollView();
    /// The force is shared by the bones that are named.
    void PlayRagdollDead(float forceX, float forceY, float forceZ, const std::vector<std::string>& bones);
    void DestroyRagdollView() { ResetRagdoll(); }
    /// Back on its feet, with what it carried.
    void ResetRagdoll();
    void SetRagdollActive(bool active);

    const Core::MessageTable& Handlers() const override;

private:
    void OnDisableRagdoll(Core::IMessage& message);
    engine::Routine Die(engine::vec3 force, std::vector<std::string> bones);
    void CarryProps();
};
}  // namespace ZQ::FwGame
