#pragma once
#include <cmath>

#include "engine/graphics/mesh.h"
#include "engine/physics/height_grid.h"
#include "engine/physics/physics.h"
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// The solid shapes of scene objects; one object may have several. Their sizes follow the object's scale.
/// In files:
///     {"type": "BoxCollider", "size": [2, 1, 2], "center": [0, 0.5, 0]}
///     {"type": "MeshCollider", "mesh": "models/town/rock_big.glb:rock_big"}
/// A collider without size, or on an object with a scale of 0, touches nothing.
/// Threads: main thread.
class btCollisionShape;

namespace engine {

/// Sizes have no sign. (GLM's own isn't inlined everywhere.)
inline vec3 Abs(vec3 v) {
    return {std::abs(v.x), std::abs(v.y), std::abs(v.z)};
}

/// Triangles in the world, as navigation meshes are baked from them. Fronts as in MeshData.
struct TriangleSoup {
    std::vector<vec3> points;
    std::vector<int> triangles;  // three for each
    void Add(vec3 a, vec3 b, vec3 c);
};

struct ColliderBody;  // Bullet's side

class Collider : public Component, private MoveWatcher {
public:
    Collider();
    ~Collider() override;
    bool IsTrigger() const { return trigger_; }
    void SetTrigger(bool trigger);
    /// In the world.
    Bounds GetBounds();
    /// The nearest point of the shape, or the point itself when it lies inside; of a mesh, of its bounds.
    vec3 ClosestPoint(vec3 point);
    /// Its surface in the world; round shapes as 12 sides.
    virtual void AddTriangles(TriangleSoup& soup) const = 0;

    void WhenEnabled() override;
    void WhenDisabled() override;

protected:
    /// Made for the scale that the object has now; none when there is nothing to touch.
    virtual std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) = 0;
    virtual vec3 ShapeCenter() const { return vec3(0); }
    /// From the shape's own space into the object's.
    virtual quat ShapeTurn() const { return identity; }
    void ShapeChanged();

private:
    friend struct Physics::Inner;
    friend struct Bodies;
    void PlaceMoved() override;
    bool trigger_ = false;
    std::unique_ptr<ColliderBody> body_;  // while it is active and enabled
};

class BoxCollider : public Collider {
public:
    vec3 Center() const { return center_; }
    void SetCenter(vec3 center);
    vec3 Size() const { return size_; }
    void SetSize(vec3 size);
    void AddTriangles(TriangleSoup& soup) const override;

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;
    vec3 ShapeCenter() const override { return center_; }

private:
    vec3 center_{0}, size_{1};
};

class SphereCollider : public Collider {
public:
    vec3 Center() const { return center_; }
    void SetCenter(vec3 center);
    float Radius() const { return radius_; }
    void SetRadius(float radius);
    void AddTriangles(TriangleSoup& soup) const override;

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;
    vec3 ShapeCenter() const override { return center_; }

private:
    vec3 center_{0};
    float radius_ = 0.5f;
};

/// `height` reaches from end to end, the round ends included.
class CapsuleCollider : public Collider {
public:
    vec3 Center() const { return center_; }
    void SetCenter(vec3 center);
    float Radius() const { return radius_; }
    void SetRadius(float radius);
    float Height() const { return height_; }
    void SetHeight(float height);
    /// Along 0 x, 1 y, 2 z.
    int Direction() const { return direction_; }
    void SetDirection(int direction);
    void AddTriangles(TriangleSoup& soup) const override;

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;
    vec3 ShapeCenter() const override { return center_; }
    quat ShapeTurn() const override;

private:
    vec3 center_{0};
    float radius_ = 0.5f, height_ = 1;
    int direction_ = 1;
};

/// A mesh's triangles, from their front only; shared by all colliders that have the mesh. A convex one is solid.
class MeshCollider : public Collider {
public:
    /// Without one, that of the object's MeshRenderer.
    Mesh* GetMesh() const;
    void SetMesh(Mesh* mesh);
    bool IsConvex() const { return convex_; }
    void SetConvex(bool convex);
    void AddTriangles(TriangleSoup& soup) const override;

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;

private:
    Ref<Mesh> mesh_;
    bool convex_ = false;
};

/// The ground of a map: a height grid whose corner lies at the object. Turns and scales of the object don't count.
class GroundCollider : public Collider {
public:
    HeightGrid* Grid() const { return grid_.Get(); }
    void SetGrid(HeightGrid* grid);
    void AddTriangles(TriangleSoup& soup) const override;

protected:
    std::unique_ptr<btCollisionShape> MakeShape(vec3 scale) override;
    vec3 ShapeCenter() const override;

private:
    Ref<HeightGrid> grid_;
};
}  // namespace engine
