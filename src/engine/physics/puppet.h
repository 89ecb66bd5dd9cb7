#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/physics/rigid_body.h"

/// A figure's second body: rigid pieces with joints, one for each bone that is named, which can take over from the
/// animation. Made when it is initialised. In files:
///     {"type": "engine.Puppet", "bones": ["Bip001 Pelvis", "Bip001 Spine1", "Bip001 Head"], "thickness": 0.3}
/// Each piece reaches from its bone to the bones further down, and is an object of the bone's name; all lie on a layer
/// whose objects pass through each other. Threads: main thread.
/// Example:
///     puppet->SetMode(PuppetMode::Active), puppet->SetState(PuppetState::Dead);   // falls
namespace engine {

enum class PuppetMode { Active, Kinematic, Disabled };
enum class PuppetState { Alive, Dead, Frozen };  // frozen: dead, and rigid once it lies still

struct PuppetMuscle {
    Ref<Transform> bone;
    Ref<Rigidbody> rigidbody;
    Ref<CharacterJoint> joint;  // none at the first
};

class Puppet : public Component {
public:
    std::vector<std::string> bones;  // parents first
    float thickness = 0.1f;          // of its pieces
    float mass = 40;                 // of all together
    float give = 35;                 // degrees that a joint turns to each side
    int layer = 30;

    void Initialize();
    bool Initialized() const { return initialized_; }
    PuppetMuscle* FindMuscle(const std::string& bone);

    /// Active and not alive, it falls and the bones follow; else the bones lead, and Disabled it isn't there at all.
    PuppetMode Mode() const { return mode_; }
    void SetMode(PuppetMode mode);
    PuppetState State() const { return state_; }
    void SetState(PuppetState state);
    /// Alive and disabled, with the bones as they were before it fell.
    void Restore();

    std::function<void()> afterMuscles;  // each frame, when the bones have followed

    void EachLateFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    bool Falls() const { return mode_ == PuppetMode::Active && state_ != PuppetState::Alive; }
    void Changed();
    void AddMuscle(Transform& bone, float share);
    struct Place {
        Ref<Transform> bone;
        vec3 position;
        quat rotation;
    };
    std::vector<PuppetMuscle> muscles_;
    std::vector<Place> before_;
    Ref<SceneObject> pieces_;
    PuppetMode mode_ = PuppetMode::Disabled;
    PuppetState state_ = PuppetState::Alive;
    bool initialized_ = false, fell_ = false, still_ = false;
};

/// What a figure carries and can drop.
class PuppetProp : public Component {
public:
    std::string bone;  // it goes with this piece
    bool Held() const { return held_; }

private:
    friend class PuppetPropHolder;
    bool held_ = false;
    vec3 position_{0};
    quat rotation_ = identity;
    Ref<Transform> parent_;
};

/// The hand, or whatever holds a prop.
class PuppetPropHolder : public Component {
public:
    /// What lies below it at first.
    PuppetProp* Prop();
    /// None lets go: it falls where it is. Another one is taken back to where it belongs.
    void SetProp(PuppetProp* prop);

private:
    Ref<PuppetProp> prop_;
    bool looked_ = false;
};
}  // namespace engine
