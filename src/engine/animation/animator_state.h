#pragma once
#include <array>
#include <memory>
#include <vector>

#include "engine/animation/animator.h"
#include "engine/animation/rig.h"

/// What an animator with a controller keeps, and how it goes on. Private to this folder.
namespace engine {

/// A state that a layer shows; the newest one fades in over the earlier ones.
struct PlayedState {
    int16_t state = 0;
    double time = 0;  // in parts of its length, loops counted; goes on behind the end of one that doesn't loop
    float fade = 0, faded = 0;  // seconds
};

struct AnimatorLayer {
    static constexpr int most = 5;
    float weight = 1;
    int count = 0;
    std::array<PlayedState, most> plays;
    PlayedState& Newest() { return plays[size_t(count - 1)]; }
    const PlayedState& Newest() const { return plays[size_t(count - 1)]; }
    void Begin(const PlayedState& play);
    void DropCovered();
};

/// What has to be told when a figure's states stand: events of clips, states that began and ended.
struct AnimatorNotice {
    enum Kind : uint8_t { Event, Entered, Left } kind;
    int16_t layer, state;
    const ClipEvent* event;
};

struct AnimatorState {
    AnimatorState(Animator& animator, AnimatorController& controller);
    ~AnimatorState();

    /// Main thread: time, transitions, events.
    void Advance(float seconds, bool withWay);
    void Play(int layer, int16_t state, double time, float fade);
    /// Calls what `notices` hold; the animator may end meanwhile.
    void Tell();

    /// Any thread that alone touches the figure: bones from states.
    void Pose();
    void Posed(bool posed);  // marks the nodes
    void Restore();          // the nodes go back to where they were found

    const ControllerData& Data() const { return controller->data; }
    const ControllerData::State& StateOf(int layer, const PlayedState& play) const {
        return Data().layers[size_t(layer)].states[size_t(play.state)];
    }
    /// How much of each clip a state shows; they sum to 1.
    void Mix(const ControllerData::State& state, float* weights) const;
    /// Seconds, from the clips' lengths as they are mixed; without clips 1.
    float Length(const ControllerData::State& state);
    float Speed(const ControllerData::State& state) const;

    Animator& animator;
    Ref<AnimatorController> controller;
    std::vector<Ref<Transform>> nodes;  // the rig's bones in this figure; filled while the rig is found
    std::shared_ptr<Rig> rig;
    std::vector<float> values;  // of the parameters
    std::vector<AnimatorLayer> layers;
    std::vector<AnimatorNotice> notices;
    vec3 way{0};
    quat wayTurn = identity;
    MoveNotes moved;  // by `Pose`, for the main thread
    mat4 toWorld{1};  // of the animator's object, taken before the parallel stage

private:
    struct Behaved {
        int16_t layer, state;
        std::vector<Ptr<StateBehaviour>> behaviours;
    };
    bool Met(const ControllerData::Transition& transition) const;
    void Advance(int layer, float seconds, bool withWay);
    void Step(int layer, float seconds, bool withWay);
    void AddWay(const BakedClip& clip, double from, double to);
    std::vector<Ptr<StateBehaviour>>& BehavioursOf(int16_t layer, int16_t state);
    std::vector<Behaved> behaved_;
    std::vector<int16_t> used_;    // triggers, by the layer that is walked
    std::vector<int16_t> usedUp_;  // by all of them
};
}  // namespace engine
