#pragma once
#include <span>
#include <string>
#include <vector>

#include "engine/base/curve.h"
#include "engine/base/random.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/renderer.h"
#include "engine/particles/particle_arrays.h"

/// Many short-lived pictures or small meshes that fly: sparks, smoke, leaves.
/// Where two numbers are given, each particle takes one between them. Its space is that of its object, y up; with
/// `inWorld` particles stay behind when the object moves. In a template:
///
///     {"type": "engine.ParticleSystem", "materials": ["effect/materials/puff.mat"], "sortingOrder": 20,
///      "bursts": [{"count": 9}], "life": [0.4, 0.65], "size": [1, 1.4], "sizes": [[0, 0.5], [0.2, 1], [1, 0.3]],
///      "colors": "f0682a:1.2 d0502c 8a4a48", "shape": "Sphere", "radius": 0.25, "speed": [2, 4.5], "drag": 6}
///
/// It plays from enabling on, once or for ever. All of a world's systems are moved together, after the animators;
/// changes of its fields count from then on. Systems with the same material and the same sorting order other than 0 are
/// drawn together. Its materials' shaders place the corners with `EffectVertex` (base/shader/include/effect.glsl).
/// Threads: main thread.
namespace engine {

class SkinnedMeshRenderer;
struct ParticleInstance;

class ParticleSystem : public Renderer {
public:
    /// Where they begin and where `speed` leads them: away from the middle, along the surface's normal, or upwards from
    /// Point, Box and Line.
    enum class Shape { Point, Sphere, Cone, Ring, Box, Line, Mesh, SkinnedMesh };
    /// How a picture lies: towards the camera; along its flight; standing, turned about the upright axis only; in the
    /// x-z plane. Meshes have their y along the flight.
    enum class Facing { Camera, Flight, Upright, Flat };
    struct Burst {
        float time = 0;  // after the beginning of a round
        int count = 10;
        int most = 0;  // above `count`: a number between the two
        int cycles = 1;
        float interval = 0.1f;
    };
    /// A living particle as other components see it.
    struct Particle {
        vec3 position{0}, velocity{0};
        float life = 0;  // seconds left; below 0 it is taken away
    };

    // --- when ---
    float duration = 1;  // of a round
    bool looping = false;
    float delay = 0;
    bool prewarm = false;  // begins as if it had played for long
    float playbackSpeed = 1;
    float rate = 0;       // a second
    float rateByWay = 0;  // a metre that the object moves
    std::vector<Burst> bursts;
    int maxParticles = 1000;

    // --- how they begin ---
    Shape shape = Shape::Point;
    float radius = 0.25f;
    float thickness = 0;  // of Sphere, Cone and Ring: 0 only at the radius, 1 everywhere inside
    float angle = 25;     // of Cone: degrees from its axis, which is upright
    float arc = 360;      // of Ring: degrees, the middle of them ahead
    float rise = 0;       // of Ring: degrees that their way leans up from the ring's plane
    vec3 box{1};          // of Box; of Line only x
    Ref<Mesh> shapeMesh;
    Ref<SkinnedMeshRenderer> skin;
    vec2 life{1, 1};
    vec2 speed{0, 0};             // below 0 the other way
    vec3 push{0}, pushSpread{0};  // added to the speed, up to the spread to either side
    vec2 size{1, 1};
    vec2 turn{0, 0}, spin{0, 0};  // degrees; a second
    bool spinBothWays = true;

    // --- on their way ---
    float gravity = 0;  // metres a second, each second, downwards; below 0 they rise
    float drag = 0;
    float noise = 0, noiseFrequency = 1;
    bool gather = false;
    float orbit = 0;  // degrees a second around the upright axis
    bool inWorld = false;

    // --- how they look ---
    Facing facing = Facing::Camera;
    float length = 1;    // times the size, along the flight or upwards
    float stretch = 0;   // more length for each metre a second
    float additive = 0;  // 0 covers what is behind, 1 only adds light
    float lit = 0;       // 1: takes the scene's light, 0 shines by itself
    int tilesX = 1, tilesY = 1;
    float pictures = 1;   // rounds through the tiles in a life; 0: one by chance
    Ref<Mesh> mesh;       // instead of a picture
    float behind = 0;     // metres that it steps back from the camera: behind a figure that stands in it
    bool sorted = false;  // the farthest first: for smoke that covers

    /// Over life. Brightness above 1 glows.
    const Gradient& Colors() const { return colors_; }
    void SetColors(const Gradient& colors) { colors_ = colors, tablesFit_ = false; }
    /// One by chance for each particle, times the colour over life.
    const Gradient& StartColors() const { return startColors_; }
    void SetStartColors(const Gradient& colors) { startColors_ = colors, tablesFit_ = false; }
    const Curve& Alpha() const { return alpha_; }
    void SetAlpha(const Curve& alpha) { alpha_ = alpha, tablesFit_ = false; }
    const Curve& Sizes() const { return sizes_; }  // over life, times the size
    void SetSizes(const Curve& sizes) { sizes_ = sizes, tablesFit_ = false; }

    void Play();
    /// No new ones come; those that are there live on, unless they are cleared.
    void Stop(bool clear = false);
    void Clear();
    /// From `Play` on until the last particle of a single round is gone, or until `Stop`.
    bool IsPlaying() const { return playing_; }
    /// At once, wherever it is in its round.
    void Emit(int count);

    int ParticleCount() const { return int(particles_.Count()); }
    /// In the space in which it simulates. What is written back has to be in the order in which it was read.
    void GetParticles(std::vector<Particle>& particles) const;
    void SetParticles(std::span<const Particle> particles);

    void AddItems(const vec3& cameraPosition, std::vector<DrawItem>& items) override;
    void WhenEnabled() override;
    void WhenDisabled() override;

    ParticleSystem();

protected:
    Bounds LocalBounds() override;
    bool BoundsInWorld() const override { return inWorld; }

private:
    friend class Particles;
    /// Makes new ones for the next `seconds`; main thread.
    void EmitFor(float seconds);
    void Prewarm();
    void EmitBursts(float from, float to, float late);
    /// `early`, `late`: how long ago the first and the last of them came.
    void EmitMany(int count, float early, float late);
    void Begin(vec3& place, vec3& way);
    void BeginOnMesh(const Mesh& mesh, const SkinnedMeshRenderer* skinned, vec3& place, vec3& way);
    /// Moves all of them; any thread.
    void Move(float seconds);
    void MakeTables();
    void Write(std::vector<ParticleInstance>& out, const vec3& camera);

    Gradient colors_, startColors_;
    Curve alpha_, sizes_;
    bool tablesFit_ = false;
    std::vector<uint64_t> colorTable_;  // linear, four halves, 256 over life for each start colour
    std::vector<float> sizeTable_;
    float largest_ = 1;  // in it

    ParticleArrays particles_;
    Random random_;
    bool playing_ = false, emitting_ = false, warned_ = false, fresh_ = true;
    float time_ = 0;       // in its round; below 0 during the delay
    float owed_ = 0;       // parts of a particle
    float frameTime_ = 0;  // scaled, of the frame under way
    vec3 lastPlace_{0};
    mat4 toWorld_{1};
    Bounds box_;
    ParticleForces forces_;
    int place_ = -1;  // in the world's list
};
}  // namespace engine
