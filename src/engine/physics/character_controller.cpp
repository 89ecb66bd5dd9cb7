#include "engine/physics/character_controller.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/physics/detail/inner.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

/// What is moved is the body without its legs: a capsule that begins a step's height above the feet. So steps and
/// slopes up to 60 degrees never touch it, and the feet stand on what lies below its middle. Walls do touch it.
namespace engine {

namespace {
constexpr float skin = 0.02f;  // kept free round the body

struct Walker {
    Physics::Inner& physics;
    btCapsuleShape body;
    Physics::Inner::Filter filter;
    float middle;    // of the body, above the feet
    float lift;      // from the feet to its lower end
    float flattest;  // cosine of the steepest ground
    int touched = CharacterController::Nothing;
    bool grounded = false;

    bool Sweep(vec3 feet, vec3 way, RaycastHit& hit) {
        vec3 at = feet + vec3(0, middle, 0);
        return physics.Nearest({&body, identity, at, way, glm::length(way), filter}, hit);
    }

    /// The round end touches a high step's edge as it touches a slope: heights before and behind tell them apart.
    bool IsSlope(const RaycastHit& touched) {
        vec3 into = Normalized({-touched.normal.x, 0, -touched.normal.z});
        if (into == vec3(0)) return true;
        constexpr float apart = 0.04f;
        float heights[2];
        for (int i = 0; i < 2; ++i) {
            vec3 from = touched.point + into * (i ? apart : -apart) + vec3(0, 0.25f, 0);
            RaycastHit hit;
            if (!physics.Nearest({nullptr, identity, from, {0, -1, 0}, 1, filter}, hit)) return false;
            heights[i] = hit.point.y;
        }
        return heights[1] - heights[0] < 2 * apart * (std::sqrt(1 - flattest * flattest) / flattest + 0.1f);
    }

    /// Along walls, and up what can be walked on.
    vec3 Slide(vec3 feet, vec3 go) {
        const vec3 wish = go;
        for (int round = 0; round < 5; ++round) {
            float all = glm::length(go);
            if (all < 1e-4f) break;
            vec3 direction = go / all;
            RaycastHit hit;
            if (!Sweep(feet, direction * (all + 2 * skin), hit)) return feet + go;
            float against = std::max(-glm::dot(direction, hit.normal), 0.05f);
            float free = std::clamp(hit.distance - skin / against, 0.0f, all);
            feet += direction * free;
            go -= direction * free;
            vec3 normal = hit.normal, wall = Normalized({normal.x, 0, normal.z});
            if (normal.y >= flattest && IsSlope(hit)) {
                go.y = -(normal.x * go.x + normal.z * go.z) / normal.y;
            } else {
                touched |= CharacterController::Sides;
                float into = glm::dot(wall, go);
                if (into < 0) go -= wall * into;
            }
            if (glm::dot(go, wish) <= 0) break;  // else it trembles in corners
        }
        return feet;
    }

    /// What the feet would stand on, looked for from the body's lower end down to `lowest`.
    bool Ground(vec3 feet, float lowest, RaycastHit& hit) {
        float from = feet.y + lift + skin;
        return physics.Nearest({nullptr, identity, {feet.x, from, feet.z}, {0, -1, 0}, from - lowest, filter}, hit);
    }

    /// Brings the feet to a height, as far as ground and ceiling let them.
    vec3 Stand(vec3 feet, float wanted) {
        RaycastHit hit;
        if (wanted > feet.y) {
            float up = wanted - feet.y;
            if (Sweep(feet, {0, up + skin, 0}, hit)) {
                touched |= CharacterController::Above;
                up = std::clamp(hit.distance - skin, 0.0f, up);
            }
            feet.y += up;
        }
        float lower = std::min(wanted, feet.y);
        grounded = Ground(feet, lower - 0.05f, hit);
        if (grounded) touched |= CharacterController::Below;
        feet.y = grounded ? std::max(lower, hit.point.y) : lower;
        return feet;
    }
};
}  // namespace

void CharacterController::SetCenter(vec3 center) {
    center_ = center, ShapeChanged();
}
void CharacterController::SetRadius(float radius) {
    radius_ = radius, ShapeChanged();
}
void CharacterController::SetHeight(float height) {
    height_ = height, ShapeChanged();
}
std::unique_ptr<btCollisionShape> CharacterController::MakeShape(vec3 scale) {
    float radius = radius_ * std::max(scale.x, scale.z);
    float straight = std::max(0.0f, height_ * scale.y - 2 * radius);
    return radius > 1e-5f && radius < 1e3f ? std::make_unique<btCapsuleShape>(radius, straight) : nullptr;
}

int CharacterController::Move(vec3 way) {
    velocity_ = vec3(0);
    if (!ActiveAndEnabled() || !std::isfinite(way.x + way.y + way.z)) return Nothing;
    Transform& place = GetTransform();
    Physics& physics = GetWorld().Get<Physics>();
    vec3 scale = Abs(place.WorldScale());
    float radius = radius_ * std::max(scale.x, scale.z), height = std::max(height_ * scale.y, 2 * radius);
    float lift = std::clamp(stepOffset, 0.0f, height - 2 * radius);
    if (!(radius > 1e-5f)) {
        place.SetPosition(place.Position() + way);
        return Nothing;
    }
    Walker walker{physics.inner(),
                  btCapsuleShape(radius, height - lift - 2 * radius),
                  {layers & physics.LayersMeeting(Owner().Layer()), false, &Owner(), true},
                  (height + lift) * 0.5f,
                  lift,
                  std::cos(glm::radians(slopeLimit))};
    const vec3 start = place.PointToWorld(center_) - vec3(0, height * 0.5f, 0);
    vec3 feet = start;

    // Out of what it was put into, or what came over it.
    for (int round = 0; round < 8; ++round) {
        vec3 out = walker.physics.WayOut(walker.body, feet + vec3(0, walker.middle, 0), identity, walker.filter);
        float deep = glm::length(out);
        if (deep < 1e-3f) break;
        feet += out * ((deep + skin * 0.5f) / deep);
    }

    // In pieces that are shorter than the body is wide, so that the feet follow the ground.
    vec3 level(way.x, 0, way.z);
    int pieces = std::clamp(int(std::ceil(glm::length(level) / radius)), 1, 1000);
    for (int i = 1; i <= pieces; ++i) {
        float wanted = start.y + way.y * float(i) / float(pieces);
        vec3 before = feet, go = level / float(pieces);
        feet = walker.Slide(feet, go);
        RaycastHit hit;
        // Ground that is too steep is a wall, too.
        if (walker.Ground(feet, before.y + 0.01f, hit) && hit.normal.y < walker.flattest) {
            walker.touched |= Sides;
            vec3 wall = Normalized({hit.normal.x, 0, hit.normal.z});
            go -= wall * std::min(glm::dot(wall, go), 0.0f);
            feet = walker.Slide(before, go);
            if (walker.Ground(feet, before.y + 0.01f, hit) && hit.normal.y < walker.flattest) feet = before;
        }
        feet = walker.Stand(feet, wanted);
    }
    grounded_ = walker.grounded;
    place.SetPosition(place.Position() + feet - start);
    float seconds = GetWorld().clock.delta;
    if (seconds > 0) velocity_ = (feet - start) / seconds;
    return walker.touched;
}

DESCRIBE(CharacterController) {
    type.Base<Collider>();
    type.Summary("The body of who walks: slides along walls, climbs steps and slopes.");
    type.SavedProperty<&CharacterController::Center, &CharacterController::SetCenter>("center");
    type.SavedProperty<&CharacterController::Radius, &CharacterController::SetRadius>("radius");
    type.SavedProperty<&CharacterController::Height, &CharacterController::SetHeight>("height");
    type.Fields<&CharacterController::stepOffset, &CharacterController::slopeLimit, &CharacterController::layers>();
    type.Property<&CharacterController::IsGrounded>("isGrounded");
    type.Property<&CharacterController::Velocity>("velocity");
    type.Methods<&CharacterController::Move>();
}
}  // namespace engine
