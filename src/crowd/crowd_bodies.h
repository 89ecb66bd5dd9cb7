#pragma once
#include <memory>
#include <vector>

#include "engine/physics/rigid_body.h"

/// What the crowd's monsters are to one another and to the ground: upright capsules that fall, follow slopes, stop at
/// walls and push each other aside. Hundreds of the engine's rigid bodies that are moved by hand in every step cost ten
/// times as much, so theirs stay disabled and only say how a monster is: kinematic or not, its gravity, drag, mass and
/// velocity (forces work, too). The colliders are disabled as well; a tap switches them on for its ray.
/// Threads: main thread.

struct Monster;
class MAnimator;
class MonsterData;

/// One monster's share.
struct CrowdBody {
    /// Of an instance of a model: its solid capsule and its rigid body.
    void Take(engine::SceneObject& object);
    engine::Ref<engine::CapsuleCollider> capsule;
    engine::Ref<engine::Rigidbody> rigid;
    float radius = 0, height = 0, feet = 0;  // `feet` from the object up
    engine::vec3 pushed{0};                  // by others, for its next step
    // What it knows of its surroundings; it looks again after a short way.
    engine::vec3 looked{0};                  // nothing barred its way up to here
    engine::vec3 ground{0}, slope{0, 1, 0};  // a point below it, and which way is up there
    bool grounded = false, stands = false, barred = false;
    engine::vec3 wall{0};  // away from the one beside it
    int patience = -1;     // steps until it looks again though it hasn't moved; below 0: it never did
};

/// A step: `Begin`, `Move` for each after its behaviour, `Meet`. Makes no call that could remove one.
class CrowdBodies {
public:
    /// `layers` bar their way.
    void Begin(engine::Physics& physics, uint32_t layers, float seconds);
    void Move(Monster& monster);
    /// Tells the animators who is in reach, and who stands in whom is pushed in the next step.
    void Meet();

private:
    struct Standing {
        engine::vec3 at;
        float radius, reach;
        CrowdBody* body;
        engine::Ref<MAnimator> animator;
        engine::Rigidbody* loose;  // none: only its behaviour moves it
    };
    void Put(MonsterData& data, engine::vec3 before, engine::vec3 at);
    void Sort(float reach);
    void Meet(Standing& one, Standing& other);
    engine::vec3 Fall(CrowdBody& body, engine::Rigidbody& loose, engine::vec3 at);
    void Look(CrowdBody& body, engine::vec3& at, engine::vec3& velocity);
    engine::Physics* physics_ = nullptr;  // during a step
    uint32_t layers_ = 0;
    float seconds_ = 0;
    bool meets_ = false;              // in every second step, which is often enough
    std::vector<Standing> standing_;  // kept for the next step, as the next one is
    struct Spot {
        float row, x, z;
        uint32_t who;  // in standing_
        bool operator<(const Spot& other) const { return row != other.row ? row < other.row : x < other.x; }
    };
    std::vector<Spot> spots_;  // sorted; that hardly changes between steps
    struct Above {
        const engine::Transform* of = nullptr;
        engine::mat4 toLocal{1};
        engine::quat back = engine::identity;
    };
    Above above_;  // the object that they lie below
};
