/*
 * Moves, places, turns, delays or slows down parts of an effect. What is done in WhenEnabled
 * happens anew at each enabling, what is done in WhenStarted happens once, and lasting motion is
 * worked out in EachFrame. ParticleFly and MotionTransform also read the clock through Now, while
 * the delays are left to CallLater. The components share no state with each other.
 */
#include "effects/components/motion.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "effects/components/sorting.h"
#include "effects/parts.h"
#include "engine/animation/clip_player.h"
#include "engine/base/random.h"
#include "engine/physics/physics.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using effects::Now;
using effects::Show;
using engine::TheRandom;
using engine::vec3;

void ParticleFly::WhenCreated() {
    particleSys = Owner().GetComponent<engine::ParticleSystem>();
}
void ParticleFly::CalTargetPosition() {
    // Worked out again in each frame of the flight, so a moving target is followed. Without a
    // transform, targetPosition keeps what it was last given.
    if (targetTransform) targetPosition = GetTransform().PointToLocal(targetTransform->Position());
}
void ParticleFly::EachFrame(float seconds) {
    // Forgetting the start here makes the delay count afresh the next time the system plays.
    if (!particleSys || !particleSys->IsPlaying()) return particleStartTime.reset();
    if (!particleStartTime) particleStartTime = Now(*this);
    if (Now(*this) - *particleStartTime <= double(delay)) return;
    CalTargetPosition();
    if (!targetPosition) return;
    vec3 goal = *targetPosition + positionOffset;
    // The particles' positions are in world space in this case, so the goal has to be as well
    // before the two are subtracted. The offset was added earlier and therefore turns and scales
    // with this object.
    if (particleSys->inWorld) goal = GetTransform().PointToWorld(goal);
    particleSys->GetParticles(particles);
    for (auto& particle : particles) {
        if (particle.life <= 0) continue;
        // Its own velocity would otherwise carry the particle on besides the step made here.
        particle.velocity = vec3(0);
        vec3 way = goal - particle.position;
        float step = speed * seconds;
        // A particle closer than one step lands on the goal and ends, so it can't shoot past and
        // swing back. At speed 10 and 0.02 s a step is 0.2: from 0.5 away it goes to 0.3, then
        // 0.1, then arrives.
        if (glm::length(way) >= step)
            particle.position += engine::Normalized(way) * step;
        else
            particle.position = goal, particle.life = -1;
    }
    // The loop changed only the list, so it has to be handed back to the system.
    particleSys->SetParticles(particles);
}

void EffectAlterOffset::WhenEnabled() {
    if (!effectTra) return;
    vec3 place = effectTra->LocalPosition();
    // Replaces z instead of adding to it, so repeated enablings don't let the object wander off.
    effectTra->SetLocalPosition({place.x, place.y, TheRandom().Float(forwardOffsetMin, forwardOffsetMax)});
}

void EffectHeightOnGround::WhenEnabled() {
    GetTransform().SetLocalPosition(offsetPos);
}
void EffectHeightOnGround::EachFrame(float) {
    constexpr float kAnyLength = 100000;
    vec3 place = GetTransform().Position();
    engine::RaycastHit hit;
    // Starting above the object also finds ground that has risen over it. At height 3 with
    // rawHeight 5 the ray starts at 8; ground at 1 and an offset of 0.2 put the object at 1.2.
    // Without a hit it stays where it is. The mask with 31 keeps the shift within the 32 bits.
    if (GetWorld().Get<engine::Physics>().Raycast(place + vec3(0, rawHeight, 0), {0, -1, 0}, kAnyLength, hit,
                                                  1u << (ground & 31)))
        GetTransform().SetPosition({place.x, hit.point.y + offsetPos.y, place.z});
}

void DelayEx::WhenEnabled() {
    if (Owner().Children().empty()) return;
    if (!hold) hold = Owner().Children()[0];
    Show(hold, false);
    // A call left from an earlier enabling would show the object too soon.
    CancelCalls();
    CallLater(delayTime, [this] { DelayFunc(); });
}
void DelayEx::DelayFunc() {
    if (!hold) return;
    hold->SetActive(true);
    if (auto* scroll = hold->GetComponent<UVAnimation>()) scroll->SetEnabled(true);
}
void DelayEx::WhenDisabled() {
    Show(hold, false);
}

void MotionTransform::WhenStarted() {
    // The call has to come even while the object is inactive, since it is what activates it again.
    // lifeTime counts from the same moment: with a delay of 1 and a lifetime of 3 the object shows
    // for 2 s.
    if (delayTime > 0) {
        Owner().SetActive(false);
        CallLater(delayTime, [this] { DelayedShow(); });
    }
    if (lifeTime > 0) CallLater(lifeTime, [this] { DelayedDestroy(); });
}
void MotionTransform::EachFrame(float seconds) {
    auto& place = GetTransform();
    if (moveSpeed != vec3(0)) place.Translate(moveSpeed * seconds);
    if (rotateSpeed != vec3(0)) place.Rotate(rotateSpeed * seconds);
    // Comes last and sets the whole local position, so it overrides moveSpeed and swings about the
    // parent's origin. At frequency 5 a full swing takes 2 pi / 5, about 1.26 s. The product is
    // taken in double because a float would grow coarse as the clock runs on.
    if (sinRange != vec3(0)) place.SetLocalPosition(sinRange * float(std::sin(Now(*this) * double(frequency))));
}

void SceneObjectAnimationControl::UpdateAnimationSpeed(engine::Component* anim, float speed) {
    // The cast gives null for another kind of component and for null itself, so WhenStarted may
    // pass on a player that it didn't find.
    if (auto* player = dynamic_cast<engine::ClipPlayer*>(anim)) player->SetSpeed(speed);
}
void SceneObjectAnimationControl::WhenStarted() {
    UpdateAnimationSpeed(Owner().GetComponent<engine::ClipPlayer>(), speed);
}

void Framework::EffectRandomRotate::WhenEnabled() {
    // Starts from the present turn so that axes not chosen keep theirs.
    vec3 turn = GetTransform().Euler();
    if (isRandomX) turn.x = TheRandom().Float(-180, 180);
    if (isRandomY) turn.y = TheRandom().Float(-180, 180);
    if (isRandomZ) turn.z = TheRandom().Float(-180, 180);
    GetTransform().SetEuler(turn);
}

DESCRIBE(ParticleFly) {
    type.Base<engine::Component>();
    type.Fields<&ParticleFly::positionOffset, &ParticleFly::speed, &ParticleFly::delay>();
    type.States<&ParticleFly::targetTransform>();
}
DESCRIBE(EffectAlterOffset) {
    using T = EffectAlterOffset;
    type.Base<engine::Component>();
    type.Fields<&T::effectTra, &T::forwardOffsetMin, &T::forwardOffsetMax>();
}
DESCRIBE(EffectHeightOnGround) {
    using T = EffectHeightOnGround;
    type.Base<engine::Component>();
    type.Fields<&T::ground, &T::rawHeight, &T::offsetPos>();
}
DESCRIBE(DelayEx) {
    type.Base<engine::Component>();
    type.Fields<&DelayEx::delayTime, &DelayEx::hold>();
    type.Methods<&DelayEx::DelayFunc>();
}
DESCRIBE(MotionTransform) {
    using T = MotionTransform;
    type.Base<engine::Component>();
    type.Fields<&T::delayTime, &T::lifeTime, &T::moveSpeed, &T::rotateSpeed, &T::sinRange, &T::frequency>();
    type.Methods<&T::DelayedShow, &T::DelayedDestroy>();
}
DESCRIBE(SceneObjectAnimationControl) {
    type.Base<engine::Component>();
    type.Fields<&SceneObjectAnimationControl::speed>();
}
namespace Framework {
DESCRIBE(EffectRandomRotate) {
    using T = EffectRandomRotate;
    type.Base<engine::Component>();
    type.Fields<&T::isRandomX, &T::isRandomY, &T::isRandomZ>();
}
}  // namespace Framework

GROWS(ParticleFly::particles);
