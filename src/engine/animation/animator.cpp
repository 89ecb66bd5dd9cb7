/*
 * Moves figures by their controllers, frame by frame. An enabled Animator is listed in the
 * AnimatorSystem, which first advances every listed state in turn, then chooses the figures that
 * count in this frame, poses them in parallel pieces and at last poses those that hang on other
 * figures. The Animator itself passes parameters, weights and state changes on to its
 * AnimatorState, which Prepared makes on demand and SetController drops. The functions at the end
 * serve the scripts and warn about unknown parameters.
 */
#include "engine/animation/animator.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/animation/animator_state.h"
#include "engine/animation/clip_binding.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/base/workers.h"
#include "engine/graphics/culling.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

/// The animators that are switched on. First each decides on the main thread, then all that are seen get their poses.
class AnimatorSystem {
public:
    explicit AnimatorSystem(World& world) : world_(world) {
        stage_ = world.At(Stage::Animators, [this] { Decide(); });
        work_ = world.parallel.Add({.order = ParallelStage::Figures,
                                    .prepare = [this] { return Choose(); },
                                    .piece =
                                        [this](size_t i) {
                                            // Moves made while posing are gathered in the figure's
                                            // own list, so the pieces don't share one; Finish
                                            // passes them on when all are done.
                                            MoveNotes::Hold hold(shown_[i]->moved);
                                            shown_[i]->Pose();
                                        },
                                    .finish = [this] { Finish(); },
                                    .microseconds = 2});
    }
    // Both registrations hold a pointer to this system, so they have to go with it.
    ~AnimatorSystem() { world_.RemoveAt(stage_), world_.parallel.Remove(work_); }

    void Add(Animator& animator) {
        animator.place_ = int(animators_.size());
        animators_.push_back(&animator);
    }
    // Leaves a hole instead of closing the gap, because an event may switch an animator off while
    // Decide walks the list. After that place_ is -1, so a second call does nothing.
    void Remove(Animator& animator) {
        if (animator.place_ < 0) return;
        animators_[size_t(animator.place_)] = nullptr;
        animator.place_ = -1;
        holes_ = true;
    }
    static void Advance(Animator& animator, float seconds) {
        AnimatorState* state = animator.Prepared();
        if (!state) return;
        state->Advance(seconds * animator.speed, animator.rootMotion);
        // Copied before Tell, because what it sets off may destroy the animator or change its
        // controller, and the state would go with it.
        vec3 way = state->way;
        quat turn = state->wayTurn;
        Ref<Animator> alive = &animator;
        state->Tell();
        if (alive && animator.rootMotion) Move(animator, way, turn);
    }

private:
    void Decide() {
        // Threads that sleep need as long to get up as this takes.
        constexpr size_t crowd = 100;
        // Choose hasn't run yet in this frame, so shown_ still holds the figures of the last one,
        // which serve as an estimate.
        if (shown_.size() > crowd) Workers::Shared().StayAwake(true);
        // By index and with the size read anew, as an event may enable another animator and make
        // the list grow; that one then still gets its turn in this walk.
        for (size_t i = 0; i < animators_.size(); ++i)
            if (animators_[i]) Advance(*animators_[i], world_.clock.delta);
        if (!std::exchange(holes_, false)) return;
        // The order stays and the places are numbered anew: of A, a hole and C, A and C remain,
        // and C's place goes from 2 to 1.
        std::erase(animators_, nullptr);
        for (size_t i = 0; i < animators_.size(); ++i) animators_[i]->place_ = int(i);
    }

    static void Move(Animator& animator, vec3 way, const quat& turn) {
        Transform& place = animator.GetTransform();
        // Set even when nothing moves, so that nobody reads the way of an earlier frame.
        animator.deltaPosition_ = place.VectorToWorld(way);
        if (way == vec3(0) && turn == identity) return;
        bool told = false;
        Ref<Animator> alive = &animator;
        // A receiver may change the components or destroy the animator, so both are looked at
        // again before each step.
        for (size_t i = 0; alive && i < animator.Owner().Components().size(); ++i)
            if (auto* receiver = dynamic_cast<RootMotionReceiver*>(animator.Owner().Components()[i]))
                told = true, receiver->OnRootMotion(animator);
        // Receivers take over the whole movement; moving the figure here as well would count it
        // twice.
        if (told) return;
        place.SetPosition(place.Position() + animator.deltaPosition_);
        // Multiplied from the right, so the turn is about the figure's own axes and not the
        // world's.
        place.SetRotation(place.Rotation() * turn);
    }

    /// Those whose bones count in this frame. Who hangs on another figure waits for that one's bones.
    size_t Choose() {
        shown_.clear(), hung_.clear(), views_.clear();
        if (animators_.empty()) return 0;
        Rendering* rendering = Rendering::Existing();
        if (rendering)
            for (Camera* camera : rendering->Cameras())
                if (camera)
                    views_.push_back({Frustum(camera->Projection() * camera->View()), uint32_t(camera->cullingMask)});
        for (Animator* animator : animators_) {
            AnimatorState* state = animator && animator->controller_ ? animator->state_.get() : nullptr;
            // Only figures set to RestBones are left out when no camera sees them. Decide has
            // advanced them all the same, so they come back into view at the right time of their
            // clip.
            if (!state || (animator->culling == AnimatorCulling::RestBones && !Seen(*animator, *state))) continue;
            bool hangs = false;
            // Looks up the tree for a transform that another figure moves, as for a rider on a
            // mount's bone. Such a figure gets no parallel piece, since the bone may not have its
            // new place yet.
            for (Transform* above = animator->GetTransform().Parent(); above && !hangs; above = above->Parent())
                hangs = above->Posed();
            if (hangs)
                hung_.push_back(state);
            else
                state->toWorld = animator->GetTransform().ToWorld(), shown_.push_back(state);
        }
        return shown_.size();
    }
    /// By a sphere that holds every pose; wider than the view, as cameras go on moving in this frame and shadows reach
    /// in.
    bool Seen(Animator& animator, AnimatorState& state) const {
        // Without a camera there is nothing to judge by, so every figure counts as seen.
        if (views_.empty()) return true;
        constexpr float around = 3;
        const mat4& toWorld = animator.GetTransform().ToWorld();
        vec3 middle(toWorld * vec4(state.rig->Middle(), 1));
        // The length of the upright axis stands for the scale: a reach of 2 at scale 1.5 gives 3,
        // and with the margin 6.
        float radius = state.rig->Reach() * glm::length(vec3(toWorld[1])) + around;
        // One bit for each layer, so layer 3 is 8; a camera counts only if its mask has that bit.
        uint32_t layer = 1u << animator.Owner().Layer();
        return std::ranges::any_of(
            views_, [&](const View& view) { return (view.layers & layer) && view.frustum.Intersects(middle, radius); });
    }
    void Finish() {
        // The shown figures come first: only then do the bones that others hang on have their
        // places, and toWorld can be read for those.
        for (AnimatorState* state : shown_) state->moved.Tell();
        for (AnimatorState* state : hung_) state->toWorld = state->animator.GetTransform().ToWorld(), state->Pose();
    }

    struct View {
        Frustum frustum;
        uint32_t layers;
    };
    World& world_;
    int stage_, work_;
    std::vector<Animator*> animators_;  // in order of enabling; none where one went
    std::vector<AnimatorState*> shown_, hung_;
    std::vector<View> views_;
    bool holes_ = false;
};

Animator::Animator() = default;
Animator::~Animator() = default;

// --- controller -----------------------------------------------------------------------------------------------------

void Animator::SetController(AnimatorController* controller) {
    // These calls need the old state, so they come before it is dropped. If the animator isn't
    // active, no new state is begun here; WhenEnabled does that later.
    if (state_) state_->Posed(false), state_->Restore(), state_.reset();
    controller_ = controller;
    initialized_ = false;
    if (ActiveAndEnabled()) Begin();
}
/// Made when it is needed: while a copy is being put together, its bones aren't there yet.
AnimatorState* Animator::Prepared() {
    // SetController may come back here through Begin, but state_ is gone by then, so it ends after
    // one round.
    if (state_ && !controller_) SetController(nullptr);  // its bundle was unloaded
    // A controller without layers, a missing owner or a prototype gives no state, so callers have
    // to expect null and do nothing.
    if (!state_ && controller_ && !controller_->data.layers.empty() && OwnerOrNone() && !Owner().IsPrototype())
        state_ = std::make_unique<AnimatorState>(*this, *controller_);
    return state_.get();
}
void Animator::Begin() {
    if (!Prepared()) return;
    state_->Posed(true);
    initialized_ = true;
}
void Animator::WhenEnabled() {
    GetWorld().Get<AnimatorSystem>().Add(*this);
    Begin();
}
void Animator::WhenDisabled() {
    GetWorld().Get<AnimatorSystem>().Remove(*this);
    // The state itself is kept, so the animator goes on from there when it is enabled again.
    if (state_) state_->Posed(false);
}
// Takes one step by hand and poses at once, whether or not a camera sees the figure. Events in
// Advance may destroy the animator or take its state, hence the second check; toWorld is read
// afterwards because root motion may have moved the figure.
void Animator::Update(float seconds) {
    if (!Prepared()) return;
    Ref<Animator> alive = this;
    AnimatorSystem::Advance(*this, seconds);
    if (!alive || !state_) return;
    state_->toWorld = GetTransform().ToWorld();
    state_->Pose();
}

// --- parameters -----------------------------------------------------------------------------------------------------

const std::vector<AnimatorParameter>& Animator::Parameters() const {
    static const std::vector<AnimatorParameter> none;
    return controller_ ? controller_->data.parameters : none;
}
int Animator::FindParameter(int32_t hash) const {
    auto& all = Parameters();
    for (size_t i = 0; i < all.size(); ++i)
        if (all[i].hash == hash) return int(i);
    return -1;
}
// The state's values stand in the order of the controller's parameters, so one index fits both.
// Making the state here lets a value be set before the first frame; an unknown hash is ignored.
void Animator::Set(int32_t hash, float value) {
    int place = FindParameter(hash);
    if (place >= 0 && Prepared()) state_->values[size_t(place)] = value;
}
// Doesn't make a state, so it gives 0 until there is one, as it does for an unknown name.
float Animator::Get(std::string_view name) const {
    int place = FindParameter(Hash(name));
    return place >= 0 && state_ ? state_->values[size_t(place)] : 0;
}

// --- layers and states ----------------------------------------------------------------------------------------------

int Animator::LayerCount() const {
    return state_ && controller_ ? int(state_->layers.size()) : 0;
}
int Animator::LayerIndex(std::string_view name) const {
    if (controller_)
        for (size_t i = 0; i < controller_->data.layers.size(); ++i)
            if (controller_->data.layers[i].name == name) return int(i);
    return -1;
}
float Animator::LayerWeight(int layer) const {
    return layer >= 0 && layer < LayerCount() ? state_->layers[size_t(layer)].weight : 0;
}
void Animator::SetLayerWeight(int layer, float weight) {
    // Prepared has to come first: before there is a state, LayerCount is 0 and no layer would
    // pass.
    if (Prepared() && layer >= 0 && layer < LayerCount())
        state_->layers[size_t(layer)].weight = std::clamp(weight, 0.0f, 1.0f);
}
void Animator::CrossFade(std::string_view name, float seconds, int layer, float normalizedTime) {
    Prepared();
    // A negative layer searches from layer 0 upwards and the first that has the state plays it;
    // otherwise only the given layer is looked at.
    for (int i = std::max(layer, 0); i < LayerCount() && (layer < 0 || i == layer); ++i) {
        const auto& states = controller_->data.layers[size_t(i)].states;
        auto found = std::ranges::find(states, name, &ControllerData::State::name);
        if (found != states.end())
            return state_->Play(i, int16_t(found - states.begin()), double(normalizedTime), seconds);
    }
    // Reached only when no state was found. The names come from all layers, so the hint can also
    // point to a state on another layer than the one asked for.
    std::vector<std::string> states;
    if (controller_)
        for (auto& one : controller_->data.layers)
            for (auto& state : one.states) states.push_back(state.name);
    if (!states.empty())
        WarnOnce(*this, Print("{} has no state \"{}\"{}{}; it goes on as before", controller_->Describe(), name,
                              layer < 0 ? "" : Print(" on layer {}", layer), DidYouMean(name, states)));
}
void Animator::Play(std::string_view state, int layer, float normalizedTime) {
    CrossFade(state, 0, layer, normalizedTime);
}
AnimatorStateInfo Animator::State(int layer) const {
    AnimatorStateInfo info;
    if (layer < 0 || layer >= LayerCount()) return info;
    // During a fade this describes the state that is being faded to.
    const AnimatorLayer& played = state_->layers[size_t(layer)];
    const auto& state = state_->StateOf(layer, played.Newest());
    float speed = state_->Speed(state) * this->speed;
    info.name = state.name;
    // The length in seconds as played: 3 at a state speed of 1.5 and an animator speed of 2 gives
    // 1. Standing still or running backwards, it is the plain length, which avoids dividing by
    // zero.
    info.length = state_->Length(state) / (speed > 0 ? speed : 1);
    info.time = float(played.Newest().time);
    // A state may blend several clips; one that loops is enough.
    info.loop = std::ranges::any_of(state.pieces, [&](auto& piece) {
        const BakedClip* clip = state_->rig->Clip(piece.clip);
        return clip && clip->loop;
    });
    info.fading = played.count > 1;
    return info;
}

// --- description ----------------------------------------------------------------------------------------------------

static void PlayFor(Animator& animator, const std::string& state, std::optional<int> layer, std::optional<float> time) {
    animator.Play(state, layer.value_or(-1), time.value_or(0));
}
static void CrossFadeFor(Animator& animator, const std::string& state, float seconds, std::optional<int> layer,
                         std::optional<float> time) {
    animator.CrossFade(state, seconds, layer.value_or(-1), time.value_or(0));
}
// Without a layer this asks about layer 0, while Play and CrossFade search them all.
static std::string StateName(Animator& animator, std::optional<int> layer) {
    return animator.State(layer.value_or(0)).name;
}
/// Who switches off what isn't there has what it wants.
static void CheckParameter(const Animator& animator, std::string_view name, bool matters) {
    if (!matters || animator.HasParameter(Animator::Hash(name))) return;
    if (!animator.Controller())
        return WarnOnce(animator, Print("there is no controller, so its parameter \"{}\" changes nothing", name));
    std::vector<std::string> names;
    for (auto& parameter : animator.Parameters()) names.push_back(parameter.name);
    WarnOnce(animator, Print("{} has no parameter \"{}\"{}; nothing changes", animator.Controller()->Describe(), name,
                             DidYouMean(name, names)));
}
static void SetBoolOf(Animator& animator, const std::string& name, bool value) {
    CheckParameter(animator, name, value);
    animator.SetBool(name, value);
}
static void SetFloatOf(Animator& animator, const std::string& name, float value) {
    CheckParameter(animator, name, value != 0);
    animator.SetFloat(name, value);
}
static void SetIntOf(Animator& animator, const std::string& name, int value) {
    CheckParameter(animator, name, value != 0);
    animator.SetInt(name, value);
}
static void SetTriggerOf(Animator& animator, const std::string& name) {
    // A trigger has no value that means off, so an unknown name always matters.
    CheckParameter(animator, name, true);
    animator.SetTrigger(name);
}
static int HashOf(const std::string& name) {
    return Animator::Hash(name);
}
DESCRIBE(AnimatorCulling) {
    type.Value("AlwaysAnimate", AnimatorCulling::AlwaysAnimate);
    type.Value("RestBones", AnimatorCulling::RestBones);
}
DESCRIBE(Animator) {
    type.Base<Component>();
    type.Summary("Moves a figure's bones as a controller says.");
    type.SavedProperty<&Animator::Controller, &Animator::SetController>("controller");
    type.Fields<&Animator::speed, &Animator::culling, &Animator::rootMotion>();
    // Scripts get these wrappers for the sake of the warning; a direct call of SetBool from C++
    // goes without the check.
    type.Method<&SetBoolOf>("SetBool");
    type.Method<&SetFloatOf>("SetFloat");
    type.Method<&SetIntOf>("SetInt");
    type.Method<&SetTriggerOf>("SetTrigger");
    // The cast picks the overload that takes a name.
    type.Method<(void(Animator::*)(std::string_view)) & Animator::ResetTrigger>("ResetTrigger");
    type.Methods<&Animator::GetBool, &Animator::GetFloat, &Animator::GetInt, &Animator::LayerIndex,
                 &Animator::LayerWeight, &Animator::SetLayerWeight, &Animator::Update>();
    type.Method<&PlayFor>("Play");
    type.Method<&CrossFadeFor>("CrossFade");
    type.Method<&StateName>("State");
    type.Static<&HashOf>("Hash");
    type.Property<&Animator::Initialized>("initialized");
    type.Property<&Animator::ParameterCount>("parameterCount");
    type.Property<&Animator::LayerCount>("layerCount");
    type.Property<&Animator::DeltaPosition>("deltaPosition");
}
}  // namespace engine
