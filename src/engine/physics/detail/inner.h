#pragma once
#include <BulletCollision/BroadphaseCollision/btDbvt.h>
#include <btBulletCollisionCommon.h>

#include <memory>
#include <unordered_map>

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"

/// Bullet's side of the physics, private to this folder. Bullet keeps the shapes and their tree; its casts are used
/// where they are right: sweeps, with the margins set below. Rays are our own, since Bullet's are off by up to a metre
/// on boxes and hulls.
namespace engine {

inline btVector3 Bt(vec3 v) {
    return {v.x, v.y, v.z};
}
inline btQuaternion Bt(const quat& q) {
    return {q.x, q.y, q.z, q.w};
}
inline vec3 Vec(const btVector3& v) {
    return {v.x(), v.y(), v.z()};
}
inline quat Quat(const btQuaternion& q) {
    return {q.w(), q.x(), q.y(), q.z()};
}

/// A mesh's triangles with their tree, shared by its colliders of every scale.
struct MeshShape {
    explicit MeshShape(const MeshData& data);
    std::vector<vec3> points;
    std::vector<int> indices;
    std::unique_ptr<btTriangleIndexVertexArray> array;
    std::unique_ptr<btBvhTriangleMeshShape> shape;
};
/// The triangles under a scale of the collider's own.
struct PlacedMeshShape final : btScaledBvhTriangleMeshShape {
    PlacedMeshShape(std::shared_ptr<MeshShape> mesh, vec3 scale)
        : btScaledBvhTriangleMeshShape(mesh->shape.get(), Bt(scale)), mesh(std::move(mesh)), scale(scale) {}
    std::shared_ptr<MeshShape> mesh;
    vec3 scale;
};
/// A solid hull; rays ask its planes.
struct HullShape final : btConvexHullShape {
    explicit HullShape(const std::vector<vec3>& points);
    std::vector<vec4> planes;  // outward normal, distance
    vec3 middle{0};
    float inside = 0;  // from the middle to the nearest plane
};
/// One of Bullet's kinds of triangles that it has no shape of its own for. Its "custom" kind means distance fields there.
constexpr int gridShapeType = FAST_CONCAVE_MESH_PROXYTYPE;
/// A height grid, seen from the middle of its box as Bullet wants it.
struct GridShape final : btConcaveShape {
    explicit GridShape(HeightGrid& grid);
    Ref<HeightGrid> grid;
    vec3 middle, half;
    btVector3 scaling{1, 1, 1};

    void getAabb(const btTransform& t, btVector3& min, btVector3& max) const override;
    void processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const override;
    void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setValue(0, 0, 0); }
    void setLocalScaling(const btVector3&) override {}
    const btVector3& getLocalScaling() const override { return scaling; }
    const char* getName() const override { return "grid"; }
    /// Seen from `middle`; the triangles' front only.
    bool Ray(vec3 from, vec3 way, float& fraction, vec3& normal) const;
};

/// What a collider has while it is active.
struct ColliderBody {
    btCollisionObject object;
    std::unique_ptr<btCollisionShape> shape;
    const btCollisionShape* asked = nullptr;  // the shape, or the plain one that it would only wrap
    btDbvtNode* leaf = nullptr;
    vec3 scale{0};
    vec3 position{0};
    quat turn = identity;
    bool moved = true, reshaped = true;
    bool shapeless = false;                    // and the log has said so
    bool moves = false;                        // its triggers are told of: a character, or below a rigid body
    std::unique_ptr<btCollisionObject> still;  // in the world of the rigid bodies
    int place = -1;                            // among all colliders
};

struct Bodies;

struct Physics::Inner {
    explicit Inner(Physics& physics, World& world);
    ~Inner();

    void Add(Collider& collider);
    void Remove(Collider& collider);
    void Moved(Collider& collider);
    /// Brings what moved up to date.
    void Sync();

    struct Filter {
        uint32_t layers = allLayers;
        bool triggers = true;
        const SceneObject* without = nullptr;  // it and all below
        bool touching = false;                 // what is overlapped at the start counts, too, at distance 0
        bool Takes(const Collider& collider) const;
    };
    /// A ray or a sweep to the nearest hit, or to each collider's when `each` is there.
    struct Cast {
        const btConvexShape* shape = nullptr;  // none: a ray
        quat turn = identity;
        vec3 from, direction;
        float length;
        Filter filter;
    };
    bool Nearest(const Cast& cast, RaycastHit& hit);
    int Each(const Cast& cast, std::span<RaycastHit> hits);
    int Overlaps(const btConvexShape& shape, vec3 at, const quat& turn, std::span<Collider*> found,
                 const Filter& filter);
    /// The way out of the deepest overlap; zero when nothing is touched.
    vec3 WayOut(const btConvexShape& shape, vec3 at, const quat& turn, const Filter& filter);

    std::shared_ptr<MeshShape> ShapeOf(Mesh& mesh);
    Filter DefaultFilter(uint32_t layers) const { return {layers, physics.castsHitTriggers}; }

    // --- triggers ---
    void Step();
    struct Pair {
        Ref<Collider> a, b;
        uint64_t Key() const { return uint64_t(a.Slot()) << 32 | b.Slot(); }
    };
    void FindPairs();
    static void Tell(Collider& to, Collider& other, void (TriggerEvents::*call)(Collider&));

    Physics& physics;
    World& world;
    btDbvt tree;
    std::vector<Collider*> all, moved;
    std::vector<const btDbvtNode*> stack;
    std::vector<Pair> pairs, before;
    struct KnownMesh {
        Ref<Mesh> mesh;
        uint32_t version;
        std::weak_ptr<MeshShape> shape;
    };
    std::unordered_map<const Mesh*, KnownMesh> meshes;

    std::unique_ptr<Bodies> bodies;  // made for the first rigid body
    Bodies& TheBodies();

private:
    template <class F>
    void Walk(vec3 from, vec3 way, vec3 half, const float& fraction, F&& leaf);
    template <class F>
    void Touching(const btVector3& min, const btVector3& max, F&& leaf);
    bool CastAt(const Cast& cast, Collider& collider, float& fraction, RaycastHit& hit);
};

/// Whether a shape touches a body, and how deep: `depth` above 0 inside, `way` out of it.
bool Touches(const btConvexShape& shape, const btTransform& at, const ColliderBody& body, float& depth, vec3& way);
/// The nearest point of a convex body; the point itself inside it.
vec3 NearestOn(const ColliderBody& body, vec3 point);
/// A ray against one body; `fraction` comes with the longest part of the way that counts.
bool RayAt(const ColliderBody& body, vec3 from, vec3 way, float& fraction, vec3& normal, int& triangle);
}  // namespace engine
