#include "engine/physics/physics.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/physics/character_controller.h"
#include "engine/physics/detail/bodies.h"
#include "engine/physics/detail/inner.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

Physics::Physics(World& world) : inner_(std::make_unique<Inner>(*this, world)) {
    std::fill(std::begin(meets_), std::end(meets_), allLayers);
}
/// Asked for with each cast: found anew only when another world has become the current one.
static Physics* lately = nullptr;
Physics::~Physics() {
    if (lately == this) lately = nullptr;
}
Physics& Physics::Current() {
    World& world = World::Current();
    if (!lately || &lately->inner_->world != &world) lately = &world.Get<Physics>();
    return *lately;
}
void Physics::SetLayersMeet(int a, int b, bool meet) {
    for (auto [from, to] : {std::pair(a & 31, b & 31), {b & 31, a & 31}})
        meets_[from] = meet ? meets_[from] | 1u << to : meets_[from] & ~(1u << to);
}

Physics::Inner::Inner(Physics& physics, World& world) : physics(physics), world(world) {
    world.At(Stage::Physics, [this] { Step(); });
}
Physics::Inner::~Inner() {
    for (Collider* collider : all) collider->body_.reset();
}

// --- colliders in the tree ------------------------------------------------------------------------------------------

void Physics::Inner::Add(Collider& collider) {
    collider.body_ = std::make_unique<ColliderBody>();
    collider.body_->place = int(all.size());
    collider.body_->moves = dynamic_cast<CharacterController*>(&collider) || BodyOf(collider.Owner());
    all.push_back(&collider);
    moved.push_back(&collider);
}
void Physics::Inner::Remove(Collider& collider) {
    ColliderBody& body = *collider.body_;
    if (bodies) bodies->Forget(collider);
    if (body.leaf) tree.remove(body.leaf);
    all.back()->body_->place = body.place;
    all[size_t(body.place)] = all.back();
    all.pop_back();
    if (body.moved) std::erase(moved, &collider);
    collider.body_.reset();
}
void Physics::Inner::Moved(Collider& collider) {
    if (std::exchange(collider.body_->moved, true)) return;
    moved.push_back(&collider);
}

void Physics::Inner::Sync() {
    if (moved.empty()) return;
    for (Collider* collider : moved) {
        ColliderBody& body = *collider->body_;
        body.moved = false;
        const Transform& place = collider->GetTransform();
        vec3 scale = Abs(place.WorldScale());
        if (body.reshaped || glm::any(glm::greaterThan(Abs(scale - body.scale), scale * 1e-4f))) {
            if (bodies) bodies->Forget(*collider);
            body.reshaped = false;
            body.scale = scale;
            bool there = std::isfinite(scale.x + scale.y + scale.z) && std::min({scale.x, scale.y, scale.z}) > 1e-5f;
            body.shape = there ? collider->MakeShape(scale) : nullptr;
            if (!body.shape && !std::exchange(body.shapeless, true))
                Warn(
                    "{}: a collider without size is never touched: give it one, and a scale above 0 (it has {}, {}, "
                    "{})",
                    collider->Describe(), scale.x, scale.y, scale.z);
            body.asked = body.shape.get();
            body.object.setCollisionShape(body.shape.get());
            if (body.shape && body.shape->getShapeType() == SCALED_TRIANGLE_MESH_SHAPE_PROXYTYPE &&
                glm::length(scale - vec3(1)) < 1e-5f)
                body.asked = static_cast<PlacedMeshShape&>(*body.shape).getChildShape();
        }
        body.turn = place.Rotation() * collider->ShapeTurn();
        body.position = place.PointToWorld(collider->ShapeCenter());
        if (body.shape && body.shape->getShapeType() == gridShapeType) {
            body.turn = identity;  // a map's ground is neither turned nor scaled
            body.position = place.Position() + collider->ShapeCenter();
        }
        bool sound = std::isfinite(body.position.x + body.position.y + body.position.z) &&
                     std::abs(glm::dot(body.turn, body.turn) - 1) < 0.01f;
        if (!body.shape || !sound) {
            if (body.leaf) tree.remove(std::exchange(body.leaf, nullptr));
            if (bodies) bodies->Follow(*collider);
            continue;
        }
        btTransform at(Bt(body.turn), Bt(body.position));
        body.object.setWorldTransform(at);
        btVector3 min, max;
        body.shape->getAabb(at, min, max);
        btDbvtVolume volume = btDbvtVolume::FromMM(min, max);
        if (!body.leaf)
            body.leaf = tree.insert(volume, collider);
        else
            tree.update(body.leaf, volume, 0.1f);  // a little room, so that small moves change nothing
        if (bodies) bodies->Follow(*collider);
    }
    tree.optimizeIncremental(1 + int(moved.size()) / 8);
    moved.clear();
}

std::shared_ptr<MeshShape> Physics::Inner::ShapeOf(Mesh& mesh) {
    KnownMesh& known = meshes[&mesh];
    auto shape = known.shape.lock();
    if (shape && known.mesh == &mesh && known.version == mesh.Version()) return shape;
    shape = std::make_shared<MeshShape>(mesh.data);
    known = {&mesh, mesh.Version(), shape};
    return shape;
}

// --- casts ----------------------------------------------------------------------------------------------------------

bool Physics::Inner::Filter::Takes(const Collider& collider) const {
    const SceneObject* object = &collider.Owner();
    if (!(layers >> object->Layer() & 1) || (!triggers && collider.IsTrigger())) return false;
    for (; without && object; object = object->Parent())
        if (object == without) return false;
    return true;
}

/// Leaves whose box the way of a box meets before `fraction`, which may fall meanwhile; nearer ones first, roughly.
template <class F>
void Physics::Inner::Walk(vec3 from, vec3 way, vec3 half, const float& fraction, F&& leaf) {
    if (!tree.m_root) return;
    vec3 inverse;
    for (int i = 0; i < 3; ++i) inverse[i] = way[i] == 0 ? 1e18f : 1 / way[i];
    stack.clear();
    stack.push_back(tree.m_root);
    while (!stack.empty()) {
        const btDbvtNode* node = stack.back();
        stack.pop_back();
        vec3 a = (Vec(node->volume.Mins()) - half - from) * inverse;
        vec3 b = (Vec(node->volume.Maxs()) + half - from) * inverse;
        vec3 in = glm::min(a, b), out = glm::max(a, b);
        float enter = std::max({in.x, in.y, in.z, 0.0f}), leave = std::min({out.x, out.y, out.z, fraction});
        if (enter > leave) continue;
        if (node->isleaf()) {
            leaf(*static_cast<Collider*>(node->data));
            continue;
        }
        const btDbvtNode *near = node->childs[0], *far = node->childs[1];
        if (glm::dot(Vec(near->volume.Center() - far->volume.Center()), way) > 0) std::swap(near, far);
        stack.push_back(far);
        stack.push_back(near);
    }
}
template <class F>
void Physics::Inner::Touching(const btVector3& min, const btVector3& max, F&& leaf) {
    if (!tree.m_root) return;
    btDbvtVolume box = btDbvtVolume::FromMM(min, max);
    stack.clear();
    stack.push_back(tree.m_root);
    while (!stack.empty()) {
        const btDbvtNode* node = stack.back();
        stack.pop_back();
        if (!Intersect(node->volume, box)) continue;
        if (node->isleaf()) {
            leaf(*static_cast<Collider*>(node->data));
        } else {
            stack.push_back(node->childs[0]);
            stack.push_back(node->childs[1]);
        }
    }
}

namespace {
struct SweepResult final : btCollisionWorld::ConvexResultCallback {
    vec3 point{0}, normal{0};
    int triangle = -1;
    btScalar addSingleResult(btCollisionWorld::LocalConvexResult& result, bool inWorld) override {
        m_closestHitFraction = result.m_hitFraction;
        normal = Vec(inWorld ? result.m_hitNormalLocal
                             : result.m_hitCollisionObject->getWorldTransform().getBasis() * result.m_hitNormalLocal);
        point = Vec(result.m_hitPointLocal);
        triangle = result.m_localShapeInfo ? result.m_localShapeInfo->m_triangleIndex : -1;
        return result.m_hitFraction;
    }
};
}  // namespace

/// Lowers `fraction`, of the cast's length, when the collider is hit before it.
bool Physics::Inner::CastAt(const Cast& cast, Collider& collider, float& fraction, RaycastHit& hit) {
    ColliderBody& body = *collider.body_;
    vec3 way = cast.direction * cast.length;
    if (!cast.shape) {
        if (!RayAt(body, cast.from, way, fraction, hit.normal, hit.triangle)) return false;
        hit.point = cast.from + way * fraction;
    } else {
        btTransform from(Bt(cast.turn), Bt(cast.from)), to(Bt(cast.turn), Bt(cast.from + way));
        SweepResult result;
        result.m_closestHitFraction = fraction;
        btCollisionWorld::objectQuerySingle(cast.shape, from, to, &body.object, body.asked,
                                            body.object.getWorldTransform(), result, 0);
        if (!result.hasHit() || result.m_closestHitFraction >= fraction) return false;
        if (!cast.filter.touching && (result.m_closestHitFraction <= 0 || !body.shape->isConvex())) {
            float depth = 1e-3f;
            vec3 out{0};
            if (Touches(*cast.shape, from, body, depth, out) && depth > 1e-3f) return false;
        }
        fraction = std::max(result.m_closestHitFraction, 0.0f);
        hit.point = result.point, hit.normal = result.normal, hit.triangle = result.triangle;
    }
    hit.distance = fraction * cast.length;
    hit.collider = &collider;
    return true;
}

/// How far a shape reaches along the axes.
static vec3 Reach(const btConvexShape* shape, const quat& turn) {
    if (!shape) return vec3(0);
    btVector3 min, max;
    shape->getAabb(btTransform(Bt(turn)), min, max);
    return glm::max(-Vec(min), Vec(max)) + 1e-3f;
}
/// Gives the direction its length of 1; false when nothing can be hit.
static bool Sound(Physics::Inner::Cast& cast) {
    float length = glm::length(cast.direction);
    if (!(length > 1e-10f) || !(cast.length > 0) || !std::isfinite(length + cast.from.x + cast.from.y + cast.from.z))
        return false;
    cast.direction /= length;
    cast.length = std::min(cast.length, 1e6f);
    return true;
}

bool Physics::Inner::Nearest(const Cast& asked, RaycastHit& hit) {
    Cast cast = asked;
    if (!Sound(cast)) return false;
    Sync();
    float fraction = 1;
    bool any = false;
    Walk(cast.from, cast.direction * cast.length, Reach(cast.shape, cast.turn), fraction, [&](Collider& collider) {
        if (cast.filter.Takes(collider)) any |= CastAt(cast, collider, fraction, hit);
    });
    return any;
}
int Physics::Inner::Each(const Cast& asked, std::span<RaycastHit> hits) {
    Cast cast = asked;
    if (!Sound(cast)) return 0;
    Sync();
    size_t count = 0;
    const float whole = 1;
    Walk(cast.from, cast.direction * cast.length, Reach(cast.shape, cast.turn), whole, [&](Collider& collider) {
        float fraction = 1;
        if (count < hits.size() && cast.filter.Takes(collider) && CastAt(cast, collider, fraction, hits[count]))
            ++count;
    });
    return int(count);
}
int Physics::Inner::Overlaps(const btConvexShape& shape, vec3 at, const quat& turn, std::span<Collider*> found,
                             const Filter& filter) {
    Sync();
    size_t count = 0;
    btTransform place(Bt(turn), Bt(at));
    btVector3 min, max;
    shape.getAabb(place, min, max);
    Touching(min, max, [&](Collider& collider) {
        if (count >= found.size() || !filter.Takes(collider)) return;
        float depth = 0;
        vec3 way;
        if (Touches(shape, place, *collider.body_, depth, way)) found[count++] = &collider;
    });
    return int(count);
}
vec3 Physics::Inner::WayOut(const btConvexShape& shape, vec3 at, const quat& turn, const Filter& filter) {
    Sync();
    btTransform place(Bt(turn), Bt(at));
    btVector3 min, max;
    shape.getAabb(place, min, max);
    float depth = 0;
    vec3 way{0};
    Touching(min, max, [&](Collider& collider) {
        if (filter.Takes(collider)) Touches(shape, place, *collider.body_, depth, way);
    });
    return way;
}

// --- the questions --------------------------------------------------------------------------------------------------

namespace {
/// Bullet's margins on query shapes as the sweeps want them.
struct ThinBox {
    explicit ThinBox(vec3 half) : shape(Bt(glm::max(Abs(half), 0.002f))) { shape.setMargin(0.001f); }
    btBoxShape shape;
};
/// A capsule between two points: Bullet's own stands along y.
struct StandingCapsule {
    StandingCapsule(vec3 a, vec3 b, float radius)
        : shape(std::max(radius, 1e-4f), glm::distance(a, b)), middle((a + b) * 0.5f), turn(FromTo({0, 1, 0}, b - a)) {}
    btCapsuleShape shape;
    vec3 middle;
    quat turn;
};
}  // namespace

bool Physics::Raycast(vec3 from, vec3 direction, float length, RaycastHit& hit, uint32_t layers) {
    return inner_->Nearest({nullptr, identity, from, direction, length, inner_->DefaultFilter(layers)}, hit);
}
bool Physics::Raycast(vec3 from, vec3 direction, float length, uint32_t layers) {
    RaycastHit hit;
    return Raycast(from, direction, length, hit, layers);
}
bool Physics::SphereCast(vec3 from, float radius, vec3 direction, float length, RaycastHit& hit, uint32_t layers) {
    btSphereShape shape(std::max(radius, 1e-4f));
    return inner_->Nearest({&shape, identity, from, direction, length, inner_->DefaultFilter(layers)}, hit);
}
bool Physics::CapsuleCast(vec3 a, vec3 b, float radius, vec3 direction, float length, RaycastHit& hit,
                          uint32_t layers) {
    StandingCapsule capsule(a, b, radius);
    return inner_->Nearest(
        {&capsule.shape, capsule.turn, capsule.middle, direction, length, inner_->DefaultFilter(layers)}, hit);
}

int Physics::RaycastAll(vec3 from, vec3 direction, float length, std::span<RaycastHit> hits, uint32_t layers) {
    return inner_->Each({nullptr, identity, from, direction, length, inner_->DefaultFilter(layers)}, hits);
}

int Physics::OverlapSphere(vec3 middle, float radius, std::span<Collider*> found, uint32_t layers) {
    btSphereShape shape(std::max(radius, 1e-4f));
    return inner_->Overlaps(shape, middle, identity, found, inner_->DefaultFilter(layers));
}
int Physics::OverlapCapsule(vec3 a, vec3 b, float radius, std::span<Collider*> found, uint32_t layers) {
    StandingCapsule capsule(a, b, radius);
    return inner_->Overlaps(capsule.shape, capsule.middle, capsule.turn, found, inner_->DefaultFilter(layers));
}
int Physics::OverlapBox(vec3 middle, vec3 halfSize, const quat& turn, std::span<Collider*> found, uint32_t layers) {
    return inner_->Overlaps(ThinBox(halfSize).shape, middle, turn, found, inner_->DefaultFilter(layers));
}

vec2 RaycastHit::TextureCoordinate() const {
    auto* mesh = dynamic_cast<MeshCollider*>(collider.Get());
    const Mesh* shown = mesh ? mesh->GetMesh() : nullptr;
    if (!shown || triangle < 0 || size_t(triangle) * 3 + 2 >= shown->data.indices.size()) return vec2(0);
    const MeshData& data = shown->data;
    const uint32_t* corner = &data.indices[size_t(triangle) * 3];
    if (data.uv0.size() != data.positions.size()) return vec2(0);
    vec3 a = data.positions[corner[0]], ab = data.positions[corner[1]] - a, ac = data.positions[corner[2]] - a;
    vec3 at = mesh->GetTransform().PointToLocal(point) - a;
    float bb = glm::dot(ab, ab), bc = glm::dot(ab, ac), cc = glm::dot(ac, ac);
    float pb = glm::dot(at, ab), pc = glm::dot(at, ac), all = bb * cc - bc * bc;
    if (all == 0) return data.uv0[corner[0]];
    float v = (cc * pb - bc * pc) / all, w = (bb * pc - bc * pb) / all;
    return data.uv0[corner[0]] * (1 - v - w) + data.uv0[corner[1]] * v + data.uv0[corner[2]] * w;
}

// --- triggers -------------------------------------------------------------------------------------------------------

void Physics::Inner::FindPairs() {
    pairs.clear();
    Sync();
    for (Collider* mover : all) {
        ColliderBody& body = *mover->body_;
        if (!body.moves || !body.leaf) continue;
        uint32_t layers = physics.LayersMeeting(mover->Owner().Layer());
        bool convex = body.shape->isConvex();
        btVector3 min, max;
        body.shape->getAabb(body.object.getWorldTransform(), min, max);
        Touching(min, max, [&](Collider& other) {
            ColliderBody& its = *other.body_;
            if (&other == mover || !(mover->IsTrigger() || other.IsTrigger())) return;
            if (its.moves && its.place < body.place) return;  // it finds this one itself
            if (!(layers >> other.Owner().Layer() & 1) || &other.Owner() == &mover->Owner()) return;
            if (!convex && !its.shape->isConvex()) return;
            float depth = 0;
            vec3 way;
            const ColliderBody &solid = convex ? body : its, &rest = convex ? its : body;
            if (Touches(static_cast<const btConvexShape&>(*solid.shape), solid.object.getWorldTransform(), rest, depth,
                        way))
                pairs.push_back({mover, &other});
        });
    }
}

void Physics::Inner::Tell(Collider& to, Collider& other, void (TriggerEvents::*call)(Collider&)) {
    Ref<Collider> keep = &to, with = &other;
    auto components = to.Owner().Components();  // they may add others
    for (Component* component : components) {
        if (!keep || !with) return;
        auto* hears = dynamic_cast<TriggerEvents*>(component);
        if (!hears) continue;
        try {
            (hears->*call)(other);
        } catch (const std::exception& error) {
            LogException(error, component->Describe());
        }
    }
}

void Physics::Inner::Step() {
    if (bodies) bodies->Step(world.clock.fixedDelta);
    if (all.empty() && pairs.empty()) return;
    CallScope scope;
    std::swap(pairs, before);
    FindPairs();
    auto order = [](const Pair& a, const Pair& b) { return a.Key() < b.Key(); };
    std::sort(pairs.begin(), pairs.end(), order);
    // The calls may destroy anything: both lists stay as they are until all is told.
    std::vector<Pair> now = pairs;
    for (const Pair& pair : before) {
        if (std::binary_search(now.begin(), now.end(), pair, order)) continue;
        Collider *a = pair.a.Get(), *b = pair.b.Get();
        if (!a || !b || !a->body_ || !b->body_) continue;  // one is gone: the other was told by nothing that left
        Tell(*a, *b, &TriggerEvents::WhenTriggerExited);
        if (pair.a && pair.b) Tell(*b, *a, &TriggerEvents::WhenTriggerExited);
    }
    for (const Pair& pair : now) {
        bool stays = std::binary_search(before.begin(), before.end(), pair, order);
        auto call = stays ? &TriggerEvents::EachTriggerStep : &TriggerEvents::WhenTriggerEntered;
        if (pair.a && pair.b) Tell(*pair.a, *pair.b, call);
        if (pair.a && pair.b) Tell(*pair.b, *pair.a, call);
    }
}

// --- for scripts ----------------------------------------------------------------------------------------------------

static std::optional<RaycastHit> ScriptRaycast(vec3 from, vec3 direction, float length,
                                               std::optional<uint32_t> layers) {
    RaycastHit hit;
    if (!Physics::Current().Raycast(from, direction, length, hit, layers.value_or(allLayers))) return {};
    return hit;
}
static std::optional<RaycastHit> ScriptSphereCast(vec3 from, float radius, vec3 direction, float length,
                                                  std::optional<uint32_t> layers) {
    RaycastHit hit;
    if (!Physics::Current().SphereCast(from, radius, direction, length, hit, layers.value_or(allLayers))) return {};
    return hit;
}
static std::vector<Collider*> ScriptOverlapSphere(vec3 middle, float radius, std::optional<uint32_t> layers) {
    Collider* found[256];
    int count = Physics::Current().OverlapSphere(middle, radius, found, layers.value_or(allLayers));
    return {found, found + count};
}

DESCRIBE(RaycastHit) {
    type.Fields<&RaycastHit::point, &RaycastHit::normal, &RaycastHit::distance, &RaycastHit::collider>();
}
DESCRIBE(Physics) {
    type.Summary("Questions to the colliders of the world. Layers are a bit each; without them all are asked.");
    type.Static<&ScriptRaycast>("Raycast");
    type.Static<&ScriptSphereCast>("SphereCast");
    type.Static<&ScriptOverlapSphere>("OverlapSphere");
}
}  // namespace engine

template <>
const void* engine::walked::OwnerOf<engine::Physics::Inner>(Component*) {
    auto* made = World::Exists() ? World::Current().Made<Physics>() : nullptr;
    return made ? &made->inner() : nullptr;
}
GROWS(engine::Physics::Inner::all);
GROWS(engine::Physics::Inner::moved);
GROWS(engine::Physics::Inner::stack);
GROWS(engine::Physics::Inner::pairs);
GROWS(engine::Physics::Inner::before);
GROWS(engine::Physics::Inner::meshes);
