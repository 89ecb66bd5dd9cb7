#pragma once
#include "engine/base/curve.h"
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// Lets a chain of bones swing after the figure's moves: hair, capes, tails. It runs behind the animators, from the
/// pose that they gave. Threads: main thread. Example, in a template:
///     {"type": "engine.SpringBone", "damping": 0.2, "stiffness": 0.1, "gravity": [0, -0.02, 0]}
namespace engine {

class SpringBone : public Component {
public:
    Ref<Transform> root;    // none: its own object
    float updateRate = 60;  // steps a second
    // Each from 0 to 1; the curves scale them along the chain.
    float damping = 0.1f, elasticity = 0.1f, stiffness = 0.1f, inertia = 0, radius = 0;
    Curve dampingAlong, elasticityAlong, stiffnessAlong, inertiaAlong, radiusAlong;
    float endLength = 0;        // of a bone that is thought behind the last one, in parts of the one before
    vec3 endOffset{0};          // or its place, seen from the last one
    vec3 gravity{0}, force{0};  // way a step
    std::vector<Ref<Transform>> exclusions;
    int freezeAxis = 0;  // 1 x, 2 y, 3 z: no swing along it
    bool distantDisable = false;
    Ref<Transform> referenceObject;
    float distanceToObject = 20;

    /// The chain stands still where it is now: after jumps from place to place, and after a new model.
    void ResetParticles();

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    friend struct SpringBones;
    struct Particle {
        Ref<Transform> bone;  // none for the thought end
        int parent = -1;
        float damping = 0, elasticity = 0, stiffness = 0, inertia = 0, way = 0;  // from the root
        vec3 now{0}, before{0}, restPosition{0}, endOffset{0};
        quat restRotation = identity;
    };
    void Build();
    void Add(Transform& bone, int parent, float way);
    void Rest();
    void Swing(float seconds);  // on any thread
    void Step(vec3 moved, float scale);
    void Hold();
    void Show();
    std::vector<Particle> particles_;
    MoveNotes moved_;
    float chainLength_ = 0, owed_ = 0;
    vec3 rootBefore_{0};
    bool built_ = false, asleep_ = false;
    int place_ = -1;
};
}  // namespace engine
