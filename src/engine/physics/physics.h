#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/maths.h"
#include "engine/base/object.h"

/// Questions to the world's colliders: casts, overlaps, and who entered whose trigger.
///
///     Physics& physics = GetWorld().Get<Physics>();
///     RaycastHit hit;
///     if (physics.Raycast(eye, down, 50, hit, 1u << 10)) feet = hit.point;
///     RaycastHit all[30];                                   // unordered; what doesn't fit is dropped
///     int count = physics.RaycastAll(eye, towards, 20, all, roofs);
///
/// Casts see every collider where its transform is now, triggers included unless `castsHitTriggers` is off. They
/// allocate nothing. Directions need no length of 1; a zero direction or length hits nothing. `distance` is the way
/// that the shape's middle travels until it touches; normals point out of what was hit. What a shape overlaps at its
/// start is not reported, and neither is the back of a triangle.
/// Layers: a bit for each, `1u << layer`. Threads: main thread.
namespace engine {

class Collider;
class World;

constexpr uint32_t allLayers = ~0u;

struct RaycastHit {
    vec3 point{0}, normal{0, 1, 0};
    float distance = 0;
    Ref<Collider> collider;
    int triangle = -1;  // of a mesh collider's mesh
    /// Of the mesh where a ray met it; (0, 0) on all other shapes.
    vec2 TextureCoordinate() const;
};

/// Hears of triggers: a component that also derives from it is told in the fixed step, on both sides, with the other
/// side's collider. One of the two must be a trigger, and one must move: a character controller, or below a rigid body.
/// No call comes when a collider is disabled or destroyed while it is inside.
class TriggerEvents {
public:
    virtual ~TriggerEvents() = default;
    virtual void WhenTriggerEntered(Collider& other) {}
    virtual void EachTriggerStep(Collider& other) {}
    virtual void WhenTriggerExited(Collider& other) {}
};

class Physics {
public:
    explicit Physics(World& world);
    ~Physics();
    static Physics& Current();

    // --- casts: the nearest hit, or whether there is one ---
    bool Raycast(vec3 from, vec3 direction, float length, RaycastHit& hit, uint32_t layers = allLayers);
    bool Raycast(vec3 from, vec3 direction, float length, uint32_t layers = allLayers);
    bool SphereCast(vec3 from, float radius, vec3 direction, float length, RaycastHit& hit,
                    uint32_t layers = allLayers);
    /// Between the middles of its two round ends.
    bool CapsuleCast(vec3 a, vec3 b, float radius, vec3 direction, float length, RaycastHit& hit,
                     uint32_t layers = allLayers);

    // --- each collider's nearest hit, into the caller's buffer; the number of those found there ---
    int RaycastAll(vec3 from, vec3 direction, float length, std::span<RaycastHit> hits, uint32_t layers = allLayers);

    // --- what touches a shape, into the caller's buffer ---
    int OverlapSphere(vec3 middle, float radius, std::span<Collider*> found, uint32_t layers = allLayers);
    int OverlapCapsule(vec3 a, vec3 b, float radius, std::span<Collider*> found, uint32_t layers = allLayers);
    int OverlapBox(vec3 middle, vec3 halfSize, const quat& turn, std::span<Collider*> found,
                   uint32_t layers = allLayers);

    bool castsHitTriggers = true;
    vec3 gravity{0, -9.81f, 0};  // of rigid bodies

    /// Whether objects of two layers bar one another's way and tell of triggers; all do at first.
    void SetLayersMeet(int a, int b, bool meet);
    /// A bit for each layer that meets this one.
    uint32_t LayersMeeting(int layer) const { return meets_[layer & 31]; }

    struct Inner;  // Bullet's side; private to this folder
    Inner& inner() { return *inner_; }

private:
    uint32_t meets_[32];
    std::unique_ptr<Inner> inner_;
};
}  // namespace engine
