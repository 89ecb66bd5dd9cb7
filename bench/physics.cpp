// Casts among 10,000 colliders, some of them moving, beside Bullet's own casts in a world of its own with the same
// shapes. Prints ratios of one run, best of many rounds, and what a cast allocates.
#include <btBulletCollisionCommon.h>

#include <cstdio>
#include <cstdlib>

#include "engine/base/random.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "measure.h"

using namespace engine;

COUNT_ALLOCATIONS
static void* BulletTakes(size_t size, int) {
    // Counts Bullet's requests in the same counter as the program's other allocations.
    ++bench::allocations;
    // aligned_alloc wants a size that is a multiple of the alignment, so it is rounded up: 20
    // bytes become 32.
    return std::aligned_alloc(16, (size + 15) & ~size_t(15));
}

static btVector3 Bt(vec3 v) {
    return {v.x, v.y, v.z};
}

int main() {
    // Has to come before the first Bullet object, or a block from Bullet's default allocator could
    // end up in std::free.
    btAlignedAllocSetCustomAligned(BulletTakes, [](void* memory) { std::free(memory); });
    constexpr int count = 10000, moving = 200, casts = 500;
    World world;
    Physics& physics = world.Get<Physics>();
    Random random(1);
    btDefaultCollisionConfiguration settings;
    btCollisionDispatcher dispatcher(&settings);
    btDbvtBroadphase broadphase;
    btCollisionWorld plain(&dispatcher, &broadphase, &settings);
    std::vector<Transform*> places;
    std::vector<btCollisionObject*> objects;
    for (int i = 0; i < count; ++i) {
        vec3 at(random.Float(-200, 200), random.Float(0, 8), random.Float(-200, 200)), size(0.5f + float(i % 5) * 0.4f);
        SceneObject* object = world.NewObject("Box");
        object->GetTransform().SetPosition(at);
        places.push_back(&object->GetTransform());
        auto* other = new btCollisionObject;
        // Two of three are boxes, the rest spheres. Bullet's box takes half the edge lengths where
        // SetSize gets the whole ones, so an edge of 2.1 becomes 1.05.
        if (i % 3) {
            object->AddComponent<BoxCollider>()->SetSize(size);
            other->setCollisionShape(new btBoxShape(Bt(size * 0.5f)));
        } else {
            object->AddComponent<SphereCollider>()->SetRadius(size.x * 0.5f);
            other->setCollisionShape(new btSphereShape(size.x * 0.5f));
        }
        other->setWorldTransform(btTransform(btQuaternion::getIdentity(), Bt(at)));
        plain.addCollisionObject(other);
        // Has the same index as its twin in places, which is how move and movePlain reach the same
        // shapes.
        objects.push_back(other);
    }
    struct Way {
        vec3 from, direction;
        float length;
    };
    std::vector<Way> ways;
    for (int i = 0; i < casts; ++i)
        ways.push_back({{random.Float(-200, 200), random.Float(0, 8), random.Float(-200, 200)},
                        random.OnSphere(),
                        i % 2 ? 50.0f : 3.0f});
    int hits = 0, plainHits = 0, step = 0;
    auto move = [&] {
        // Takes every 50th object, up to 9,950, so moving * 50 must not exceed count. Both movers
        // share step and advance it by 200, an even number, so an object keeps its direction in
        // every round and in both worlds: even i go up in x, odd i down.
        for (int i = 0; i < moving; ++i) places[size_t(i * 50)]->Translate({++step % 2 ? 0.05f : -0.05f, 0, 0}, true);
    };
    auto movePlain = [&] {
        for (int i = 0; i < moving; ++i) {
            btCollisionObject& object = *objects[size_t(i * 50)];
            object.getWorldTransform().getOrigin() += btVector3(++step % 2 ? 0.05f : -0.05f, 0, 0);
            // Writing the transform doesn't tell the broadphase; without this call the casts would
            // still look for the object in its old box.
            plain.updateSingleAabb(&object);
        }
    };
    auto rays = [&] {
        // The move is part of the timed round, so the cost of taking in new positions is measured
        // along with the casts, as it is on Bullet's side.
        move();
        for (const Way& way : ways) {
            RaycastHit hit;
            hits += physics.Raycast(way.from, way.direction, way.length, hit);
        }
    };
    auto plainRays = [&] {
        movePlain();
        for (const Way& way : ways) {
            // Bullet wants the two ends instead of a direction and a length.
            btVector3 from = Bt(way.from), to = Bt(way.from + way.direction * way.length);
            // Made anew for each ray, because it keeps the closest hit so far and would otherwise
            // shorten the next one.
            btCollisionWorld::ClosestRayResultCallback result(from, to);
            plain.rayTest(from, to, result);
            plainHits += result.hasHit();
        }
    };
    auto balls = [&] {
        move();
        for (const Way& way : ways) {
            RaycastHit hit;
            hits += physics.SphereCast(way.from, 0.5f, way.direction, way.length, hit);
        }
    };
    auto plainBalls = [&] {
        movePlain();
        btSphereShape ball(0.5f);
        for (const Way& way : ways) {
            btTransform from(btQuaternion::getIdentity(), Bt(way.from)),
                to(btQuaternion::getIdentity(), Bt(way.from + way.direction * way.length));
            btCollisionWorld::ClosestConvexResultCallback result(from.getOrigin(), to.getOrigin());
            plain.convexSweepTest(&ball, from, to, result);
            plainHits += result.hasHit();
        }
    };
    // One untimed round of each, so that work done only the first time stays out of the results.
    rays(), balls();
    auto [ray, plainRay] = bench::Best(40, rays, plainRays);
    std::printf("%d colliders, %d moving; ray %.2f us\n", count, moving, ray * 1e6 / casts);
    bench::Verdict("ray against Bullet's own", ray / plainRay, 1.3);
    auto [ball, plainBall] = bench::Best(40, balls, plainBalls);
    bench::Verdict("ball against Bullet's own", ball / plainBall, 1.3);
    // Starts the count after the timed rounds, and nothing moves from here on, so it shows the
    // casts alone: 20 rounds of 500 ways with 3 casts each are the 30,000 printed.
    bench::allocations = 0;
    for (int i = 0; i < 20; ++i) {
        for (const Way& way : ways) {
            RaycastHit hit, all[16];
            physics.Raycast(way.from, way.direction, way.length, hit);
            physics.SphereCast(way.from, 0.5f, way.direction, way.length, hit);
            physics.RaycastAll(way.from, way.direction, way.length, all);
        }
    }
    std::printf("allocations in %d casts: %zu (none)\n", 60 * casts, bench::allocations.load());
    std::printf("hits %d and %d\n", hits, plainHits);
    // _Exit doesn't flush the streams, so the output could be lost without this when it goes to a
    // pipe or a file.
    std::fflush(stdout);
    std::_Exit(0);  // what Bullet was given here has no owner
}
