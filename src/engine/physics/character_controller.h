#pragma once
#include "engine/physics/collider.h"

/// The body of who walks: an upright capsule that is moved by displacements and never passes through anything.
///
///     controller->Move({0.05f, 0, 0.02f});          // at once; the transform is there when the call returns
///
/// It slides along walls, climbs steps up to `stepOffset` and ground up to `slopeLimit`, and comes out of what it was
/// put into. Its feet end at the height that was asked for, unless something solid lies higher there: so who knows the
/// ground's height hands the way to it, and who doesn't lets it fall by a negative y.
/// What bars its way: colliders that are no triggers, on layers that meet its own, and not on its object or below.
namespace engine {

class CharacterController : public Collider {
public:
    /// What it touched: bits.
    enum Touch { Nothing = 0, Sides = 1, Above = 2, Below = 4 };
    int Move(vec3 way);
    /// Whether the last move ended on something solid.
    bool IsGrounded() const { return grounded_; }
    vec3 Velocity() const { return velocity_; }  // of the last move

    float stepOffset = 0.4f, slopeLimit = 60;  // metres; degrees
    uint32_t layers = allLayers;               // that bar its way, of those that meet its own

    vec3 Center() const { return center_; }
    void SetCenter(vec3 center);
    float Radius() const { return radius_; }
    void SetRadius(float radius);
    float Height() const { return height_; }
    void SetHeight(float height);
    void AddTriangles(TriangleSoup&) const override {}  // people are no ground

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;
    vec3 ShapeCenter() const override { return center_; }

private:
    vec3 center_{0, 1, 0}, velocity_{0};
    float radius_ = 0.35f, height_ = 2;
    bool grounded_ = false;
};
}  // namespace engine
