/*
 * Moves monsters without the engine's solver: adds what their behaviour asked for, and lets the
 * loose ones fall, stand on slopes and stop at walls. In every second step Move also notes each
 * place in standing_; Meet then compares these places, fills the animators' colliders and stores
 * pushes that the next Move uses up. Rays are cast only now and then, and in between the last
 * plane found by Look serves as the ground. Begin must come first, as it sets the physics, layers
 * and seconds that the others read.
 */
#include "crowd/crowd_bodies.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "crowd/mesh_animator_manager.h"

using namespace engine;

constexpr float wallSlope = 0.64f;  // the height of a normal: steeper than 50 degrees bars the way
constexpr float lookAfter = 0.2f;   // metres
constexpr float stepDown = 0.3f;    // they keep to ground that falls away by less

void CrowdBody::Take(SceneObject& object) {
    rigid = object.GetComponent<Rigidbody>();
    for (CapsuleCollider* found : object.GetComponents<CapsuleCollider>()) {
        found->SetEnabled(false);
        if (!found->IsTrigger() && !capsule) capsule = found;
    }
    if (rigid) rigid->SetEnabled(false);
    if (!capsule) return;
    // A capsule can't be lower than its two caps. With the centre at 0.9 and a height of 1.8 the
    // feet are at 0.
    radius = capsule->Radius(), height = std::max(capsule->Height(), 2 * radius);
    feet = capsule->Center().y - height / 2;
}

/// Place and turn in one move.
void CrowdBodies::Put(MonsterData& data, vec3 before, vec3 at) {
    Transform& place = *data.entityTranform;
    std::optional<quat> turn = std::exchange(data.turn, {});
    if (!turn && at == before) return;
    // Siblings share the parent's inverse, worked out once until another parent comes; Begin drops
    // it, since the parent may have moved between steps.
    if (const Transform* parent = place.Parent(); parent != above_.of)
        above_ = parent ? Above{parent, parent->ToLocal(), glm::conjugate(parent->Rotation())} : Above();
    place.SetLocal(vec3(above_.toLocal * vec4(at, 1)), turn ? above_.back * *turn : place.LocalRotation(),
                   place.LocalScale());
}

void CrowdBodies::Begin(Physics& physics, uint32_t layers, float seconds) {
    physics_ = &physics, layers_ = layers, seconds_ = seconds;
    standing_.clear(), above_ = {};
    meets_ = !meets_;
}
void CrowdBodies::Move(Monster& monster) {
    CrowdBody& body = monster.body;
    MonsterData& data = monster.data;
    const vec3 before = data.entityTranform->Position();
    vec3 at = before + std::exchange(data.way, vec3(0)) + std::exchange(body.pushed, vec3(0));
    // One NaN or infinity makes the sum non-finite, so a single test covers all three.
    if (body.capsule && std::isfinite(at.x + at.y + at.z)) {
        Rigidbody* rigid = body.rigid.Get();
        Rigidbody* loose = rigid && !rigid->IsKinematic() ? rigid : nullptr;
        if (loose) at = Fall(body, *loose, at);
        if (meets_) standing_.push_back({at, body.radius, data.animator->reach, &body, data.animator, loose});
    }
    Put(data, before, at);
}

/// Into rows as wide as the longest reach.
void CrowdBodies::Sort(float reach) {
    // With the same count, last time's order is kept and only the places are read anew, so the
    // insertion pass at the end has little to move. Another count makes the old indices useless,
    // so they are made afresh and fully sorted.
    const bool others = spots_.size() != standing_.size();
    if (others) {
        spots_.resize(standing_.size());
        for (size_t i = 0; i < spots_.size(); ++i) spots_[i].who = uint32_t(i);
    }
    for (Spot& spot : spots_) {
        const vec3& at = standing_[spot.who].at;
        spot.row = std::floor(at.z / std::max(reach, 0.01f)), spot.x = at.x, spot.z = at.z;
    }
    if (others) std::sort(spots_.begin(), spots_.end());
    for (size_t i = 1; i < spots_.size(); ++i)
        for (size_t k = i; k > 0 && spots_[k] < spots_[k - 1]; --k) std::swap(spots_[k], spots_[k - 1]);
}

void CrowdBodies::Meet() {
    if (!meets_) return;
    std::erase_if(standing_, [](const Standing& one) { return !one.animator; });  // removed since
    float reach = 0, thickest = 0;
    for (const Standing& one : standing_) {
        one.animator->colliders.clear();
        thickest = std::max(thickest, one.radius);
        reach = std::max({reach, one.reach, one.radius});
    }
    // No pair that matters is farther apart than this: a longest reach of 1.5 and a thickest
    // radius of 0.4 give 1.9. With rows this wide, neighbours are in the same row or the next one.
    reach += thickest;
    Sort(reach);
    size_t next = 0;  // the first in the next row who may be near
    for (size_t i = 0; i < spots_.size(); ++i) {
        const Spot& spot = spots_[i];
        auto near = [&](size_t k, float row) {
            return k < spots_.size() && spots_[k].row == row && spots_[k].x - spot.x <= reach;
        };
        auto meet = [&](const Spot& other) {  // most of them are too far away in the other direction
            const float x = other.x - spot.x, z = other.z - spot.z;
            if (x * x + z * z < reach * reach) Meet(standing_[spot.who], standing_[other.who]);
        };
        // Only later ones in this row and those in the row ahead are tried, so each pair meets
        // once. As spots_ is sorted, the start in the row ahead never has to go back.
        for (size_t k = i + 1; near(k, spot.row); ++k) meet(spots_[k]);
        while (next < spots_.size() && spots_[next] < Spot{spot.row + 1, spot.x - reach, 0, 0}) ++next;
        for (size_t k = next; near(k, spot.row + 1); ++k) meet(spots_[k]);
    }
}

/// Whose body reaches into whose trigger, and who stands in whom.
void CrowdBodies::Meet(Standing& one, Standing& other) {
    vec3 way = other.at - one.at;
    const float square = glm::dot(way, way);
    auto reaches = [&](const Standing& who, const Standing& whom) {
        const float far = who.reach + whom.radius;
        return square < far * far;
    };
    if (reaches(one, other)) one.animator->colliders.push_back(other.at);
    if (reaches(other, one)) other.animator->colliders.push_back(one.at);
    // A finger's breadth is let be: a crowd that stands close comes to rest.
    const float room = one.radius + other.radius, close = room - 0.02f;
    if (square >= close * close || (!one.loose && !other.loose)) return;
    way.y = 0;  // who lands on another one slides off
    const float distance = glm::length(way);
    const auto angle = float(&one - standing_.data());
    // On the very same spot there is no direction, so the index of the first one serves as an
    // angle.
    vec3 apart = distance > 1e-3f ? way / distance : vec3(std::cos(angle), 0, std::sin(angle));
    apart *= room - distance;
    const float a = one.loose ? std::max(one.loose->mass, 1e-3f) : 0;
    const float b = other.loose ? std::max(other.loose->mass, 1e-3f) : 0;
    // The lighter one yields more: with masses 60 and 20 the first moves by a quarter, the other
    // by three quarters.
    const float share = !one.loose ? 0 : !other.loose ? 1 : b / (a + b);
    one.at -= apart * share, one.body->pushed -= apart * share;
    other.at += apart * (1 - share), other.body->pushed += apart * (1 - share);
}

vec3 CrowdBodies::Fall(CrowdBody& body, Rigidbody& loose, vec3 at) {
    vec3 velocity = loose.Velocity();
    if (loose.useGravity) velocity += physics_->gravity * seconds_;
    velocity *= std::max(0.0f, 1 - loose.drag * seconds_);
    at += velocity * seconds_;
    vec2 way(at.x - body.looked.x, at.z - body.looked.z);
    // In the air or at a wall it looks in each step; otherwise after 0.2 metres, or at the latest
    // in the 25th step.
    if (!body.grounded || body.barred || --body.patience <= 0 || glm::dot(way, way) > lookAfter * lookAfter)
        Look(body, at, velocity);
    bool stood = std::exchange(body.stands, false);
    if (body.grounded) {
        vec3 from = at - body.ground;
        // Height of the plane at this spot: with the normal (0, 0.8, 0.6), one metre further in z
        // lies 0.75 lower. Look never leaves slope.y below wallSlope, so this can't divide by
        // zero.
        float height = body.ground.y - (from.x * body.slope.x + from.z * body.slope.z) / body.slope.y - body.feet;
        // Who stood is held to ground up to stepDown below it, or it would hop downhill; an upward
        // velocity lets it go.
        body.stands = at.y <= height || (stood && velocity.y <= 0 && at.y < height + stepDown);
        if (body.stands) {
            at.y = height;
            velocity = vec3(velocity.x, 0, velocity.z) * std::max(0.0f, 1 - 10 * seconds_);  // rubs on the ground
            if (glm::dot(velocity, velocity) < 1e-4f) velocity = vec3(0);
        }
    }
    loose.SetVelocity(velocity);
    return at;
}

/// For walls on its way since the last look, and for the ground.
void CrowdBodies::Look(CrowdBody& body, vec3& at, vec3& velocity) {
    // Put back at the end, so there must be no return in between.
    bool triggers = std::exchange(physics_->castsHitTriggers, false);
    vec3 middle(0, body.feet + body.height / 2, 0), way = at - body.looked;
    float length = glm::length(way);
    bool known = body.patience >= 0 && length < 2;  // else a script put it there
    RaycastHit hit;
    auto wall = [&](vec3 from, vec3 to, float far) {
        return physics_->Raycast(from + middle, to, far, hit, layers_) && std::abs(hit.normal.y) < wallSlope;
    };
    // On its way, the one that it leans on, and those that it passes closely.
    vec3 side(way.z, 0, -way.x);
    float near = body.radius + lookAfter;
    // Stops at the first ray that hits, so that hit describes the wall used below.
    body.barred = known && (wall(body.looked, way, length + near) || wall(at, -body.wall, near) ||
                            wall(at, side, near) || wall(at, -side, near));
    body.wall = body.barred ? glm::normalize(vec3(hit.normal.x, 0, hit.normal.z)) : vec3(0);
    if (body.barred) {
        // Out to its radius: with a radius of 0.4, a distance of 0.1 from the wall moves it by
        // 0.3. Only the part of the velocity that points into the wall is taken away, so it slides
        // along.
        at += body.wall * std::max(0.0f, body.radius - glm::dot(at + middle - hit.point, body.wall));
        velocity -= body.wall * std::min(0.0f, glm::dot(velocity, body.wall));
        way = at - body.looked;
        if (wall(body.looked, way, glm::length(way)))  // in a corner it stays where it was
            at.x = body.looked.x, at.z = body.looked.z;
    }
    // The ray starts higher by what it fell since the last look, so a fast fall can't skip a
    // floor, and it ends half a metre below the feet.
    float fallen = std::max(0.0f, body.looked.y - at.y);
    vec3 above = at + vec3(0, body.feet + body.height + (known ? fallen : 0), 0);
    body.grounded = physics_->Raycast(above, {0, -1, 0}, above.y - at.y - body.feet + 0.5f, hit, layers_);
    if (body.grounded) {
        body.ground = hit.point, body.slope = hit.normal;
        if (hit.normal.y < wallSlope) {  // too steep to stand on
            // Level, because Fall divides by its y. The monster slides off a little and looks
            // again in the next step.
            body.slope = {0, 1, 0};
            at += vec3(hit.normal.x, 0, hit.normal.z) * 0.1f;
            body.barred = true;
        }
    }
    body.looked = at;
    body.patience = 25;
    physics_->castsHitTriggers = triggers;
}
