#pragma once
#include <btBulletDynamicsCommon.h>

#include "engine/physics/detail/inner.h"

/// The world of the rigid bodies, in which nothing falls through the ground or a thin wall. Bullet looks ahead for bodies
/// of a single convex shape only, and ours are compounds. So here each solid shape has a core, a ball in its middle:
/// before a step the solver is told what the core would run into, after it the core stops there, and ground that a shape
/// has sunk into pushes it out in front. Private to this folder.
namespace engine {

struct SolidBody final : btRigidBody {
    using btRigidBody::btRigidBody;
    void SetPlace(const btTransform& place) { setWorldTransform(checked = place); }
    btTransform checked;  // up to there nothing has barred its way
};

class BodyWorld final : public btDiscreteDynamicsWorld {
public:
    BodyWorld(btDispatcher* dispatcher, btBroadphaseInterface* pairs, btConstraintSolver* solver,
              btCollisionConfiguration* settings);

protected:
    void createPredictiveContacts(btScalar seconds) override;
    void integrateTransforms(btScalar seconds) override;

private:
    struct Stop;  // what bars a core's way
    template <class F>
    bool LookAhead(btRigidBody& body, const btTransform& now, const btTransform& next, F&& stopped);
    void AddContact(btRigidBody& body, const Stop& stop);
};
}  // namespace engine
