#include "engine/physics/detail/body_world.h"

#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>

#include <algorithm>

namespace engine {

namespace {
/// The largest ball in the middle of a solid shape, in the shape's space.
struct Core {
    btVector3 middle{0, 0, 0};
    float radius = 0;
};
Core CoreOf(const btCollisionShape& shape) {
    switch (shape.getShapeType()) {
        case BOX_SHAPE_PROXYTYPE: {
            const btVector3 half = static_cast<const btBoxShape&>(shape).getHalfExtentsWithMargin();
            return {{0, 0, 0}, half[half.minAxis()]};
        }
        case SPHERE_SHAPE_PROXYTYPE:
            return {{0, 0, 0}, static_cast<const btSphereShape&>(shape).getRadius()};
        case CAPSULE_SHAPE_PROXYTYPE:
            return {{0, 0, 0}, static_cast<const btCapsuleShape&>(shape).getRadius()};
        case CONVEX_HULL_SHAPE_PROXYTYPE: {
            auto& hull = static_cast<const HullShape&>(shape);
            return {Bt(hull.middle), hull.inside};
        }
        default:
            return {};
    }
}

/// Whether a point lies over a triangle, not beside it.
bool IsOver(const btTriangleShape& triangle, const btVector3& normal, const btVector3& point) {
    const btVector3* corner = triangle.m_vertices1;
    for (int i = 0; i < 3; ++i)
        if (normal.dot((corner[(i + 1) % 3] - corner[i]).cross(point - corner[i])) < 0) return false;
    return true;
}

/// So far behind a triangle, in parts of its core's radius, a shape hasn't sunk into it: it has come from there.
constexpr float sunkAtMost = 0.25f;

/// Whether a core has sunk into a triangle from its front, so that only the back bars its way out. All in the ground's
/// space; the normal is that of the contact.
bool HasSunkIn(const btCollisionShape& ground, int triangle, const btVector3& normal, const btVector3& middle,
               float radius) {
    if (ground.getShapeType() == gridShapeType) return normal.y() < 0;
    if (ground.getShapeType() != SCALED_TRIANGLE_MESH_SHAPE_PROXYTYPE) return false;
    auto& placed = static_cast<const PlacedMeshShape&>(ground);
    const int* corner = &placed.mesh->indices[size_t(triangle) * 3];
    auto at = [&](int i) { return Bt(placed.mesh->points[size_t(corner[i])] * placed.scale); };
    const btVector3 front = (at(1) - at(0)).cross(at(2) - at(0));
    return front.dot(normal) < 0 && front.dot(middle - at(0)) > -sunkAtMost * radius * front.length();
}

/// Bullet pushes a shape out of a triangle by the shortest way. For one that has sunk in by half that may be the wrong
/// way: it comes out in front, unless it has come from behind.
bool PushBack(btManifoldPoint& point, const btCollisionObjectWrapper* solid, int, int,
              const btCollisionObjectWrapper* ground, int, int) {
    if (point.getDistance() >= 0 || ground->getCollisionShape()->getShapeType() != TRIANGLE_SHAPE_PROXYTYPE ||
        !solid->getCollisionShape()->isConvex())
        return false;
    auto& triangle = *static_cast<const btTriangleShape*>(ground->getCollisionShape());
    auto& shape = *static_cast<const btConvexShape*>(solid->getCollisionShape());
    const btTransform &at = solid->getWorldTransform(), &there = ground->getWorldTransform();
    btVector3 front;
    triangle.calcNormal(front);
    const btVector3 normal = there.getBasis() * front;
    if (normal.dot(point.m_normalWorldOnB) > -0.1f) return false;
    const Core core = CoreOf(shape);
    const btVector3 middle = at * core.middle, corner = there * triangle.m_vertices1[0];
    if (normal.dot(middle - corner) < -sunkAtMost * core.radius) return false;
    if (IsOver(triangle, front, there.invXform(middle))) {
        // Straight below its middle, where it doesn't turn the shape.
        const btVector3 lowest = at * shape.localGetSupportingVertex(-normal * at.getBasis());
        point.m_positionWorldOnA = middle + normal * normal.dot(lowest - middle);
        point.setDistance(std::min(normal.dot(lowest - corner), 0.0f));
    }
    point.m_normalWorldOnB = normal;
    point.m_positionWorldOnB = point.m_positionWorldOnA - normal * point.getDistance();
    point.m_localPointA = solid->getCollisionObject()->getWorldTransform().invXform(point.m_positionWorldOnA);
    point.m_localPointB = ground->getCollisionObject()->getWorldTransform().invXform(point.m_positionWorldOnB);
    return true;
}
}  // namespace

BodyWorld::BodyWorld(btDispatcher* dispatcher, btBroadphaseInterface* pairs, btConstraintSolver* solver,
                     btCollisionConfiguration* settings)
    : btDiscreteDynamicsWorld(dispatcher, pairs, solver, settings) {
    gContactAddedCallback = PushBack;  // asked for what has the flag of custom materials: ground and meshes
}

/// Of a core's radius: what rests on the ground has some room below.
static constexpr float part = 0.75f;

struct BodyWorld::Stop final : btCollisionWorld::ClosestConvexResultCallback {
    Stop(const btRigidBody& body, const btVector3& from, const btVector3& to, float radius)
        : ClosestConvexResultCallback(from, to), body(body), radius(radius) {
        m_collisionFilterGroup = body.getBroadphaseProxy()->m_collisionFilterGroup;
        m_collisionFilterMask = body.getBroadphaseProxy()->m_collisionFilterMask;
    }
    /// Only what the solver can't push away; what a joint holds to the body lets it through.
    bool needsCollision(btBroadphaseProxy* proxy) const override {
        auto* other = static_cast<const btCollisionObject*>(proxy->m_clientObject);
        return other->isStaticOrKinematicObject() && ClosestConvexResultCallback::needsCollision(proxy) &&
               body.checkCollideWith(other);
    }
    btScalar addSingleResult(btCollisionWorld::LocalConvexResult& hit, bool inWorld) override {
        const btMatrix3x3& turn = hit.m_hitCollisionObject->getWorldTransform().getBasis();
        const btVector3 normal = inWorld ? hit.m_hitNormalLocal * turn : hit.m_hitNormalLocal;
        if (hit.m_hitFraction <= 0 && hit.m_localShapeInfo &&
            HasSunkIn(*hit.m_hitCollisionObject->getCollisionShape(), hit.m_localShapeInfo->m_triangleIndex, normal,
                      hit.m_hitCollisionObject->getWorldTransform().invXform(m_convexFromWorld), radius / part))
            return m_closestHitFraction;  // it may come out
        return ClosestConvexResultCallback::addSingleResult(hit, inWorld);
    }
    btVector3 Way() const { return m_convexToWorld - m_convexFromWorld; }
    const btRigidBody& body;
    float radius;
};

/// Calls `stopped` for each solid shape of a body whose core doesn't get through from one place to the next. False, and
/// nothing is looked at, when all cores move by so small a part of their radius that it can't bring them through anything.
template <class F>
bool BodyWorld::LookAhead(btRigidBody& body, const btTransform& now, const btTransform& next, F&& stopped) {
    constexpr float nothing = 0.1f;
    auto& whole = *static_cast<const btCompoundShape*>(body.getCollisionShape());
    auto each = [&](auto&& visit) {
        for (int i = 0; i < whole.getNumChildShapes(); ++i) {
            const Core core = CoreOf(*whole.getChildShape(i));
            const btVector3 middle = whole.getChildTransform(i) * core.middle;
            visit(now * middle, next * middle, core.radius);
        }
    };
    bool moves = false;
    each([&](const btVector3& from, const btVector3& to, float radius) {
        moves |= (to - from).length2() > radius * radius * nothing * nothing;
    });
    if (!moves) return false;
    each([&](const btVector3& from, const btVector3& to, float radius) {
        btSphereShape ball(radius * part);
        Stop stop(body, from, to, ball.getRadius());
        const btQuaternion straight = btQuaternion::getIdentity();
        convexSweepTest(&ball, btTransform(straight, from), btTransform(straight, to), stop);
        if (stop.hasHit()) stopped(stop);
    });
    return true;
}

/// As Bullet does it for bodies of one shape: a contact that lets the core come as near as it is far away.
void BodyWorld::AddContact(btRigidBody& body, const Stop& stop) {
    const btCollisionObject& other = *stop.m_hitCollisionObject;
    const btVector3 &normal = stop.m_hitNormalWorld, way = stop.Way() * stop.m_closestHitFraction;
    const btVector3 here = stop.m_convexFromWorld - normal * stop.radius, there = here + way;
    btPersistentManifold* contacts = m_dispatcher1->getNewManifold(&body, &other);
    m_predictiveManifolds.push_back(contacts);
    btManifoldPoint point(body.getWorldTransform().invXform(here), other.getWorldTransform().invXform(there), normal,
                          -way.dot(normal));
    point.m_positionWorldOnA = here, point.m_positionWorldOnB = there;
    point.m_combinedFriction = body.getFriction() * other.getFriction();
    contacts->addManifoldPoint(point, true);
}

void BodyWorld::createPredictiveContacts(btScalar seconds) {
    releasePredictiveContacts();
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody& body = *m_nonStaticRigidBodies[i];
        if (!body.isActive() || body.isStaticOrKinematicObject()) continue;
        btTransform next;
        body.predictIntegratedTransform(seconds, next);
        LookAhead(body, body.getWorldTransform(), next, [&](const Stop& stop) { AddContact(body, stop); });
    }
}

void BodyWorld::integrateTransforms(btScalar seconds) {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        auto& body = static_cast<SolidBody&>(*m_nonStaticRigidBodies[i]);
        if (!body.isActive() || body.isStaticOrKinematicObject()) continue;
        btTransform next;
        body.predictIntegratedTransform(seconds, next);
        // It turns all the same: one that stands on its edge must be able to fall over.
        float free = 1;
        btVector3 back(0, 0, 0);
        const bool looked = LookAhead(body, body.checked, next, [&](const Stop& stop) {
            if (stop.m_closestHitFraction >= free) return;
            free = stop.m_closestHitFraction;
            back = stop.Way() * (free - 1);
        });
        next.setOrigin(next.getOrigin() + back);
        if (looked) body.checked = next;  // else the small steps add up
        body.proceedToTransform(next);
    }
}
}  // namespace engine
