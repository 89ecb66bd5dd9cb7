#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/animation/controller.h"
#include "engine/scene/component.h"

/// Moves a figure's bones as a controller says: layers of states, each a clip or a mixture of clips, with transitions
/// that wait for parameters. A .controller file describes it, see controller.h.
/// In a frame: states and events are decided on the main thread, after the per-frame calls; events, entries and exits
/// are told when the figure's states stand; then the bones are computed, for many figures on all cores; root motion is
/// told last. Out of sight states, events and root motion go on, and the bones rest.
/// Names that the controller doesn't have are ignored, as are layers below 0: game code asks for what only some figures
/// have. Threads: main thread.
/// Example:
///     animator->SetController(hero);
///     animator->SetBool("moving", true);
///     animator->Play("skill1", animator->LayerIndex("SkillLayer"), 0.03f);
namespace engine {

class Animator;

/// Components on the animator's object that move the figure by what its clips do at the root. With one of them the
/// animator itself moves nothing.
class RootMotionReceiver {
public:
    virtual ~RootMotionReceiver() = default;
    virtual void OnRootMotion(Animator& animator) = 0;
};

/// Of the state that a layer is in, or fades into.
struct AnimatorStateInfo {
    std::string name;
    float length = 0;  // seconds, at the speed that it plays
    float time = 0;    // in parts of its length; whole numbers count loops
    bool loop = false, fading = false;
};

enum class AnimatorCulling { AlwaysAnimate, RestBones };

class Animator final : public Component {
public:
    Animator();
    ~Animator() override;

    /// Replacing it begins anew: states, parameters, weights. The bones go back to where they were without it.
    void SetController(AnimatorController* controller);
    AnimatorController* Controller() const { return controller_.Get(); }
    /// Has a controller and was active with it.
    bool Initialized() const { return initialized_; }

    // --- parameters, by name or by the name's number ---
    static constexpr int32_t Hash(std::string_view name) { return ParameterHash(name); }
    int ParameterCount() const { return int(Parameters().size()); }
    /// With their kinds and defaults.
    const std::vector<AnimatorParameter>& Parameters() const;
    bool HasParameter(int32_t hash) const { return FindParameter(hash) >= 0; }
    void SetBool(int32_t hash, bool value) { Set(hash, value); }
    void SetBool(std::string_view name, bool value) { Set(Hash(name), value); }
    void SetFloat(int32_t hash, float value) { Set(hash, value); }
    void SetFloat(std::string_view name, float value) { Set(Hash(name), value); }
    void SetInt(int32_t hash, int value) { Set(hash, float(value)); }
    void SetInt(std::string_view name, int value) { Set(Hash(name), float(value)); }
    /// Stays set until a transition uses it up.
    void SetTrigger(int32_t hash) { Set(hash, 1); }
    void SetTrigger(std::string_view name) { Set(Hash(name), 1); }
    void ResetTrigger(int32_t hash) { Set(hash, 0); }
    void ResetTrigger(std::string_view name) { Set(Hash(name), 0); }
    bool GetBool(std::string_view name) const { return Get(name) != 0; }
    float GetFloat(std::string_view name) const { return Get(name); }
    int GetInt(std::string_view name) const { return int(Get(name)); }

    // --- layers ---
    int LayerCount() const;
    int LayerIndex(std::string_view name) const;  // -1 when there is none
    float LayerWeight(int layer) const;           // 0 for none
    void SetLayerWeight(int layer, float weight);

    // --- states ---
    /// At once, without a fade. Layer -1: the first that has the state.
    void Play(std::string_view state, int layer = -1, float normalizedTime = 0);
    /// Fades over so many seconds.
    void CrossFade(std::string_view state, float seconds, int layer = -1, float normalizedTime = 0);
    AnimatorStateInfo State(int layer = 0) const;

    float speed = 1;  // 0 stops time, events and transitions
    AnimatorCulling culling = AnimatorCulling::RestBones;
    bool rootMotion = false;
    /// The way of this frame, in the world.
    vec3 DeltaPosition() const { return deltaPosition_; }

    /// Advances and shows it at once, outside the frame's order: for previews and tests.
    void Update(float seconds);

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend class AnimatorSystem;
    friend struct AnimatorState;
    struct AnimatorState* Prepared();
    void Begin();
    int FindParameter(int32_t hash) const;
    void Set(int32_t hash, float value);
    float Get(std::string_view name) const;
    Ref<AnimatorController> controller_;
    std::unique_ptr<struct AnimatorState> state_;  // none without a controller
    vec3 deltaPosition_{0};
    bool initialized_ = false;
    int place_ = -1;  // in the world's list
};
}  // namespace engine
