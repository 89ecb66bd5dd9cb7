/*
 * Lets chains of bones lag behind their figure and swing, by moving points instead of bones and
 * then turning the bones towards the points. Enabled chains stand in a list of the world; Prepare
 * builds new ones, leaves out distant ones and picks those that get a piece of the parallel work.
 * Swing puts the bones at rest, moves the points in Step, corrects them in Hold and turns the
 * bones in Show. The points of a chain are stored parents first, and these passes rely on that
 * order.
 */
#include "engine/animation/spring_bone.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/graphics/camera.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

/// All chains that swing, each a piece of its own in the parallel stage, behind the figures.
struct SpringBones {
    explicit SpringBones(World& world) : world(world) {
        work = world.parallel.Add({.order = ParallelStage::SwingingBones,
                                   .prepare = [this] { return Prepare(); },
                                   .piece =
                                       [this](size_t i) {
                                           // Each piece holds its notes in its own bone's moved_;
                                           // they are told in one loop after the pieces are done.
                                           MoveNotes::Hold hold(now[i]->moved_);
                                           now[i]->Swing(this->world.clock.delta);
                                       },
                                   .finish =
                                       [this] {
                                           for (SpringBone* bone : now) bone->moved_.Tell();
                                       },
                                   .microseconds = 3});
    }
    // The callbacks above capture this object, so they have to go before it does.
    ~SpringBones() { world.parallel.Remove(work); }
    size_t Prepare() {
        now.clear();
        std::erase(all, nullptr);
        for (size_t i = 0; i < all.size(); ++i) {
            SpringBone& bone = *all[i];
            // Dropping the empty slots has shifted the others, and WhenDisabled finds its slot by
            // this number.
            bone.place_ = int(i);
            if (!bone.built_) bone.Build();
            Transform* top = bone.root.Get();
            if (!top || bone.particles_.empty()) continue;
            if (bone.distantDisable) {
                // The reference object goes before the main camera. With neither there is no
                // distance to measure, and the chain swings.
                Camera* camera = bone.referenceObject ? nullptr : Camera::Main();
                Transform* from = camera ? &camera->GetTransform() : bone.referenceObject.Get();
                bool far = from && glm::distance(from->Position(), top->Position()) > bone.distanceToObject;
                if (far) {
                    bone.asleep_ = true;
                    continue;
                }
                // While it slept the figure went on, so the old points are stale; without the
                // reset the chain would whip across that distance.
                if (std::exchange(bone.asleep_, false)) bone.ResetParticles();
            }
            if (Transform* parent = top->Parent()) parent->ToWorld();  // threads only read above the chain
            now.push_back(&bone);
        }
        return now.size();
    }
    World& world;
    int work;
    // `all` has the enabled chains and may hold nulls until the next Prepare; `now` has those that
    // swing this time, and its index is the number of the piece.
    std::vector<SpringBone*> all, now;
};

void SpringBone::WhenEnabled() {
    auto& bones = GetWorld().Get<SpringBones>().all;
    place_ = int(bones.size());
    bones.push_back(this);
    ResetParticles();
}
void SpringBone::WhenDisabled() {
    auto& bones = GetWorld().Get<SpringBones>().all;
    // The slot is emptied and not erased, so that the numbers of the other chains stay right.
    if (size_t(place_) < bones.size() && bones[size_t(place_)] == this) bones[size_t(place_)] = nullptr;
    Rest();
}

// --- the chain ------------------------------------------------------------------------------------------------------

void SpringBone::Build() {
    built_ = true;
    particles_.clear();
    chainLength_ = 0;
    if (!root) root = &GetTransform();
    // Has to come before the loop below, which needs the length of the whole chain.
    Add(*root, -1, 0);
    auto along = [&](const Curve& curve, float part) { return curve.keys.empty() ? 1 : curve.Evaluate(part); };
    for (Particle& particle : particles_) {
        // How far along the chain the point lies, from 0 at the root to 1 at the furthest tip.
        // Three bones 1 apart give 0, 0.5 and 1. A curve without keys leaves the number as it is:
        // damping 0.2 with a curve of 0.5 there gives 0.1.
        float part = chainLength_ > 0 ? particle.way / chainLength_ : 0;
        particle.damping = std::clamp(damping * along(dampingAlong, part), 0.0f, 1.0f);
        particle.elasticity = std::clamp(elasticity * along(elasticityAlong, part), 0.0f, 1.0f);
        particle.stiffness = std::clamp(stiffness * along(stiffnessAlong, part), 0.0f, 1.0f);
        particle.inertia = std::clamp(inertia * along(inertiaAlong, part), 0.0f, 1.0f);
    }
}
void SpringBone::Add(Transform& bone, int parent, float way) {
    // Ends the whole branch, not just this bone.
    if (std::ranges::find(exclusions, &bone) != exclusions.end()) return;
    // Kept as a number because the calls below grow the vector, which would leave a reference
    // dangling.
    auto number = int(particles_.size());
    Particle particle;
    particle.bone = &bone, particle.parent = parent, particle.way = way;
    particle.restPosition = bone.LocalPosition(), particle.restRotation = bone.LocalRotation();
    particle.now = particle.before = bone.Position();
    particles_.push_back(particle);
    chainLength_ = std::max(chainLength_, way);
    for (int i = 0; i < bone.ChildCount(); ++i) {
        Transform& child = *bone.Child(i);
        if (child.Owner().name.starts_with("HP")) continue;  // what hangs there doesn't swing on its own
        Add(child, number, way + glm::distance(bone.Position(), child.Position()));
    }
    // Nothing was added after this bone, so it is a tip. It needs a point beyond it, or Show would
    // have nothing to turn it towards.
    if (int(particles_.size()) > number + 1 || (endLength <= 0 && endOffset == vec3(0))) return;
    Particle end;
    end.parent = number;
    // endLength stretches the bone's own offset from its parent: at (0, 0.2, 0) with 0.5 the end
    // lies at (0, 0.1, 0) in the bone's space.
    end.endOffset = endLength > 0 ? bone.LocalPosition() * endLength : endOffset;
    end.now = end.before = bone.PointToWorld(end.endOffset);
    end.way = way + glm::distance(end.now, bone.Position());
    chainLength_ = std::max(chainLength_, end.way);
    particles_.push_back(end);
}

void SpringBone::ResetParticles() {
    // Comes first, so that the points are taken from the bones at rest and not from the last
    // swing. Equal `now` and `before` mean no speed.
    Rest();
    for (Particle& particle : particles_) {
        Transform* bone = particle.bone.Get();
        Transform* above = particle.parent < 0 ? nullptr : particles_[size_t(particle.parent)].bone.Get();
        if (bone)
            particle.now = particle.before = bone->Position();
        else if (above)
            particle.now = particle.before = above->PointToWorld(particle.endOffset);
    }
    owed_ = 0;
    if (root) rootBefore_ = root->Position();
}
/// Bones that no clip moves would keep yesterday's swing.
void SpringBone::Rest() {
    for (Particle& particle : particles_)
        if (Transform* bone = particle.bone.Get(); bone && !bone->Posed())
            bone->SetLocalPosition(particle.restPosition), bone->SetLocalRotation(particle.restRotation);
}

// --- swinging -------------------------------------------------------------------------------------------------------

void SpringBone::Swing(float seconds) {
    if (seconds <= 0) return;
    // Show turns bones from where they are, so without this the turns of bones that no clip moves
    // would add up from frame to frame.
    Rest();
    vec3 place = root->Position(), moved = place - rootBefore_;
    rootBefore_ = place;
    float scale = glm::length(vec3(root->ToWorld()[1]));
    // With scale 1 and a chain of 0.5, a move of more than 3.5 in one frame counts as a jump. The
    // points go along whole, with their speeds, and the move gives no swing.
    if (glm::length(moved) > 3 * scale + chainLength_) {  // it was put somewhere else
        for (Particle& particle : particles_) particle.now += moved, particle.before += moved;
        moved = vec3(0);
    }
    int steps = 1;
    if (updateRate > 0) {
        // Parts of a step are saved up: at a rate of 60, frames of 1/144 s owe 0.42, 0.83 and
        // 1.25, so the third one steps and 0.25 stays. A frame of 0.1 s owes 6, takes 3 steps and
        // carries over 1, so a slow frame can't pile up work.
        owed_ += seconds * updateRate;
        steps = std::min(int(owed_), 3);
        owed_ = std::min(owed_ - float(steps), 1.0f);
    }
    for (int i = 0; i < steps; ++i) {
        // The figure's move is spent in the first step; given to each, it would count several
        // times.
        Step(i == 0 ? moved : vec3(0), scale);
        Hold();
    }
    if (steps == 0)
        for (Particle& particle : particles_)
            if (particle.parent >= 0) particle.now += moved, particle.before += moved;
    Hold();
    Show();
}

void SpringBone::Step(vec3 moved, float scale) {
    vec3 pull = (gravity + force) * scale;
    for (Particle& particle : particles_) {
        if (particle.parent < 0) {
            particle.before = particle.now;
            particle.now = root->Position();
            continue;
        }
        // Speed is the way since the last step, so damping and pull work per step and not per
        // second. `along` goes into both points and so doesn't become speed. With now 1, before
        // 0.9, damping 0.2 and along 0.2, they become 1.28 and 1.2, which leaves a speed of 0.08.
        vec3 speed = particle.now - particle.before, along = moved * particle.inertia;
        particle.before = particle.now + along;
        particle.now += speed * (1 - particle.damping) + pull + along;
    }
}

/// Keeps lengths, and draws towards the pose that the figure gives.
void SpringBone::Hold() {
    for (size_t i = 0; i < particles_.size(); ++i) {
        Particle& particle = particles_[i];
        if (particle.parent < 0) continue;
        Particle& above = particles_[size_t(particle.parent)];
        Transform* upper = above.bone.Get();
        if (!upper) continue;
        // As if the bones above were turned as they are, and this one were at rest.
        mat4 frame = upper->ToWorld();
        Transform* bone = particle.bone.Get();
        vec3 offset = bone ? bone->LocalPosition() : particle.endOffset;
        // The 0 leaves out the position of the upper bone, since its swung point takes that place.
        // Turn and scale are still those of the pose, because Show runs after the last Hold.
        vec3 way = vec3(frame * vec4(offset, 0));
        vec3 rest = above.now + way;
        float length = glm::length(way);
        particle.now += (rest - particle.now) * particle.elasticity;
        if (particle.stiffness > 0) {
            vec3 off = rest - particle.now;
            // Stiffness limits how far the point may be from rest. A length of 0.2 with stiffness
            // 0.75 allows 0.1; with 1 it allows nothing. `far` is above 0 wherever it divides, as
            // `most` isn't negative.
            float far = glm::length(off), most = length * (1 - particle.stiffness) * 2;
            if (far > most) particle.now += off * ((far - most) / far);
        }
        if (freezeAxis >= 1 && freezeAxis <= 3) {
            // Takes away the part along the chosen axis of the upper bone, 1 to 3 for x to z, so
            // the point stays in the plane through the one above.
            vec3 normal = Normalized(vec3(frame[freezeAxis - 1]));
            particle.now -= normal * glm::dot(normal, particle.now - above.now);
        }
        // Comes last because the corrections above change the distance. A point right on the one
        // above has no direction and is left there.
        vec3 between = particle.now - above.now;
        float now = glm::length(between);
        if (now > 1e-6f) particle.now = above.now + between * (length / now);
    }
}

/// Turns each bone so that it points to where the next one swung.
void SpringBone::Show() {
    // Point 0 is the root, which has none above it.
    for (size_t i = 1; i < particles_.size(); ++i) {
        Particle& particle = particles_[i];
        Particle& above = particles_[size_t(particle.parent)];
        Transform* upper = above.bone.Get();
        if (!upper) continue;
        Transform* bone = particle.bone.Get();
        vec3 offset = bone ? bone->LocalPosition() : particle.endOffset;
        if (upper->ChildCount() <= 1 || !bone) {  // one that carries several can't point to all of them
            // The bones above were turned earlier in this loop, so `from` already contains their
            // turns and only the rest of the way is added. Vectors near zero give no direction and
            // turn nothing.
            vec3 from = upper->VectorToWorld(offset), to = particle.now - above.now;
            if (glm::length(from) > 1e-6f && glm::length(to) > 1e-6f)
                upper->SetRotation(FromTo(from, to) * upper->Rotation());
        }
    }
}

DESCRIBE(SpringBone) {
    using S = SpringBone;
    type.Base<Component>();
    type.Summary("Lets a chain of bones swing after the figure's moves.");
    type.Fields<&S::root, &S::updateRate, &S::damping, &S::elasticity, &S::stiffness, &S::inertia, &S::radius,
                &S::dampingAlong, &S::elasticityAlong, &S::stiffnessAlong, &S::inertiaAlong, &S::radiusAlong,
                &S::endLength, &S::endOffset, &S::gravity, &S::force, &S::exclusions, &S::freezeAxis,
                &S::distantDisable, &S::referenceObject, &S::distanceToObject>();
    type.Methods<&S::ResetParticles>();
}
}  // namespace engine

GROWS(engine::SpringBone::exclusions);
GROWS(engine::SpringBone::particles_);
