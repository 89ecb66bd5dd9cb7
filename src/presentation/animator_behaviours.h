#pragma once
#include "engine/animation/controller.h"
#include "engine/scene/component.h"

/// What states of a controller do when they begin and end; a controller file lists them at the state:
///     "behaviours": [{"type": "ZQ.FwGame.AnimStateEvent", "enterFunc": "OnHideSkinMeshes"}]
namespace ZQ::Entites {
class EntityMonster;
}
namespace ZQ::FwGame {

class AnimatorEventView;

/// Calls an operation of the event view, by the names that clip events have, and a function of the entity's script.
class AnimStateEvent final : public engine::StateBehaviour {
public:
    std::string exitFunc, enterFunc, exitLuaFunc, enterLuaFunc;
    void WhenEntered(engine::Animator& animator, const engine::StateMoment& state) override;
    void WhenLeft(engine::Animator& animator, const engine::StateMoment& state) override;
};

/// Tells a monster which of its idle acts begins and ends.
class NPCActionEvent final : public engine::StateBehaviour {
public:
    float idlePro = 0;
    engine::Ref<engine::Component> monsterComponent;
    void WhenEntered(engine::Animator& animator, const engine::StateMoment& state) override;
    void WhenLeft(engine::Animator& animator, const engine::StateMoment& state) override;
};

class SpecialIdleEvent final : public engine::StateBehaviour {
public:
    engine::Ref<AnimatorEventView> animatorEventViewComponent;
    void WhenEntered(engine::Animator& animator, const engine::StateMoment& state) override;
    void WhenLeft(engine::Animator& animator, const engine::StateMoment& state) override;
};

/// Marks the end of skill animations in controllers; it does nothing.
class SkillAnimEndEvent final : public engine::StateBehaviour {};
}  // namespace ZQ::FwGame
