/*
 * Lets a figure fall under physics when it dies and sets it upright again for reuse.
 * InitRagdollView must run first: it notes the held props, finds the puppet and leaves it disabled
 * and alive. PlayRagdollDead then starts the routine Die, which switches the puppet on, pushes the
 * named bones and at last lets go of the props. ResetRagdoll undoes all this from the noted list.
 * The static enableRagdoll gates new falls for every view at once.
 */
#include "presentation/ragdoll_view.h"

#include "core/app_facade.h"
#include "engine/animation/animator.h"
#include "engine/physics/puppet.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/script_fields.h"
#include "platform/game_manager.h"

namespace ZQ::FwGame {

using engine::Puppet;
using engine::PuppetMode;
using engine::PuppetState;

void RagdollView::InitRagdollView() {
    // Without a game manager the setting stays unread, and the next call tries again.
    if (auto* manager = isRagdollSettingInitialized ? nullptr : AppFacade::gameManager()) {
        enableRagdoll = !ReadField(manager->gameConfig(), "disableRagdoll", false);
        isRagdollSettingInitialized = true;
    }
    // Noted once only, since Die empties the holders and a later pass would lose what ResetRagdoll
    // must give back.
    if (!std::exchange(isInit, true))
        for (auto* holder : Owner().GetComponentsBelow<engine::PuppetPropHolder>(true))
            propList.push_back({holder, holder->Prop()});
    if (!physicsPuppet) physicsPuppet = Owner().GetComponentBelow<Puppet>(true);
    Puppet* puppet = physicsPuppet.Get();
    if (!puppet) return;
    puppet->Owner().SetActive(true);
    puppet->Initialize();
    puppet->SetMode(PuppetMode::Disabled), puppet->SetState(PuppetState::Alive);
    puppet->afterMuscles = [view = engine::Ref<RagdollView>(this)] {
        if (view) view->CarryProps();
    };
    if (auto* animator = puppet->Owner().GetComponentBelow<engine::Animator>())
        animator->culling = engine::AnimatorCulling::AlwaysAnimate;
}
/// Held things go with their pieces.
void RagdollView::CarryProps() {
    for (Held& held : propList) {
        // A prop that is no longer held, or whose bone has no muscle, stays where it is.
        auto* muscle = held.prop && held.prop->Held() ? physicsPuppet->FindMuscle(held.prop->bone) : nullptr;
        if (!muscle) continue;
        engine::Transform& piece = muscle->rigidbody->GetTransform();
        held.prop->GetTransform().SetPosition(piece.Position());
        held.prop->GetTransform().SetRotation(piece.Rotation());
    }
}

void RagdollView::PlayRagdollDead(float forceX, float forceY, float forceZ, const std::vector<std::string>& bones) {
    if (enableRagdoll && Owner().ActiveSelf()) StartRoutine(Die({forceX, forceY, forceZ}, bones));
}
engine::Routine RagdollView::Die(engine::vec3 force, std::vector<std::string> bones) {
    if (physicsPuppet) physicsPuppet->SetMode(PuppetMode::Active), physicsPuppet->SetState(PuppetState::Frozen);
    co_await engine::NextFrame();
    // The push is shared out by the number of names: (0, 6, 0) over two bones gives each (0, 3,
    // 0), whatever its mass. The share of a bone that isn't found is lost; an empty list pushes
    // nothing and never divides.
    for (const std::string& bone : bones)
        if (auto* muscle = physicsPuppet ? physicsPuppet->FindMuscle(bone) : nullptr)
            muscle->rigidbody->AddForce(force / float(bones.size()), engine::ForceMode::VelocityChange);
    co_await engine::Seconds(0.1f);
    for (Held& held : propList)
        if (held.holder) held.holder->SetProp(nullptr);
}

void RagdollView::ResetRagdoll() {
    // Must come first, or a Die still waiting would take the props away again after they were
    // given back.
    StopRoutines();
    if (!physicsPuppet || !physicsPuppet->Initialized()) return;
    for (Held& held : propList)
        if (held.holder) held.holder->SetProp(held.prop.Get());
    physicsPuppet->Restore();
}
void RagdollView::SetRagdollActive(bool active) {
    enableRagdoll = active;
    ResetRagdoll();
}

const Core::MessageTable& RagdollView::Handlers() const {
    static const Core::MessageTable table{{"disableRagdoll", &RagdollView::OnDisableRagdoll}};
    return table;
}
void RagdollView::OnDisableRagdoll(Core::IMessage& message) {
    message.SetHandled(false);
    // The body says "disable", so true turns falls off. Either value also resets this view's
    // puppet.
    SetRagdollActive(!message.body().Bool());
}

DESCRIBE(RagdollView) {
    type.Base<Core::UIPage>();
    type.Summary("Lets a monster fall as a body when it dies.");
    type.Fields<&RagdollView::physicsPuppet>();
    type.Statics<&RagdollView::enableRagdoll>();
    type.Methods<&RagdollView::InitRagdollView, &RagdollView::PlayRagdollDead, &RagdollView::DestroyRagdollView,
                 &RagdollView::ResetRagdoll, &RagdollView::SetRagdollActive>();
}
}  // namespace ZQ::FwGame

GROWS(ZQ::FwGame::RagdollView::propList);
