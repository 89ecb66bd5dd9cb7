/*
 * Gives birth to particles over time, lets them fly and turns them into instances for the shaders.
 * In each step `EmitFor` comes before `Move`: it works out the forces that `Move` uses, and sets
 * new particles back so that the move brings them to where they belong. `EmitFor` cuts the frame
 * at the ends of rounds and hands bursts and steady flow to `EmitMany`, which asks `Begin` for a
 * place and a direction in the object's space. Places are kept in the world or in the object's
 * space, as `inWorld` says. `Write` reads colors and sizes from tables that `MakeTables` fills
 * when they are out of date.
 */
#include "engine/particles/particle_system.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/packing.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/graphics/device/property_table.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/particles/particle_instance.h"
#include "engine/particles/particles.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/convert_gradient.h"
#include "engine/script/describe.h"

namespace engine {
using P = ParticleArrays;

ParticleSystem::ParticleSystem() : random_(1) {
    castShadows = receiveShadows = false;
}
void ParticleSystem::WhenEnabled() {
    Renderer::WhenEnabled();
    GetWorld().Get<Particles>().Add(*this);
    Play();
}
void ParticleSystem::WhenDisabled() {
    Stop(true);
    GetWorld().Get<Particles>().Remove(*this);
    Renderer::WhenDisabled();
}

// --- playing ---------------------------------------------------------------------------------------------------------

void ParticleSystem::Play() {
    // A new seed each time, so that two systems with equal settings don't look alike.
    random_.Seed(TheRandom().Next());
    playing_ = emitting_ = true;
    // Below 0 while the delay runs; the flow starts at 0.
    time_ = -std::max(delay, 0.0f);
    owed_ = 0;
    // The first `EmitFor` takes the place from the object then, since it may still be moved after
    // this call.
    fresh_ = true;
}
// Plays the longest life in 20 steps, so that a looping system starts out full; with a `life.y` of
// 4 each step is 0.2 s. Starting at time 0 it skips the delay. `fresh_` must be false by now, or
// the inner `EmitFor` would call this again without end.
void ParticleSystem::Prewarm() {
    constexpr int kSteps = 20;
    time_ = 0;
    for (int i = 0; i < kSteps; ++i) {
        EmitFor(life.y / kSteps);
        Move(life.y / kSteps);
    }
}
void ParticleSystem::Stop(bool clear) {
    playing_ = emitting_ = false;
    if (clear) Clear();
}
void ParticleSystem::Clear() {
    particles_.Clear();
    BoundsChanged();
}
// Works without `Play`. With a frame time of 0 and the last place set to the present one,
// `EmitMany` neither sets the new ones back nor spreads them along a way.
void ParticleSystem::Emit(int count) {
    toWorld_ = GetTransform().ToWorld();
    lastPlace_ = vec3(toWorld_[3]);
    frameTime_ = 0;
    EmitMany(count, 0, 0);
}

void ParticleSystem::EmitFor(float seconds) {
    toWorld_ = GetTransform().ToWorld();
    vec3 place(toWorld_[3]);
    if (std::exchange(fresh_, false)) {  // its player has placed it by now
        lastPlace_ = place;
        if (prewarm && looping) Prewarm();
    }
    frameTime_ = seconds;
    if (emitting_ && seconds > 0) {
        const float round = std::max(duration, 0.01f);
        float rest = std::min(seconds, 100 * round);  // after a long pause nothing of earlier rounds is left
        // One turn for each round that the frame touches. With a round of 1 s, at 0.9 and a frame
        // of 0.3, the first covers 0.9 to 1 and ended 0.2 ago (`late`), the second 0 to 0.2 with
        // `late` at 0. Without `looping` the first end of a round stops it.
        while (rest > 0 && emitting_) {
            float from = time_, to = std::min(time_ + rest, round), late = rest - (to - from);
            EmitBursts(from, to, late);
            float flowing = to - std::max(from, 0.0f);  // not during the delay
            if (flowing > 0) {
                // The part of the object's way that falls to this slice, taking its speed as even
                // over the frame.
                float way = glm::distance(place, lastPlace_) * flowing / seconds;
                float more = rate * flowing + rateByWay * way, before = owed_;
                owed_ += more;
                // The fraction stays owed, so low rates come out right over many frames: 0.3 owed
                // and 2.5 more make 2 now and leave 0.8. The upper limit keeps the cast within an
                // `int`.
                int count = int(std::min(owed_, 1e6f));
                owed_ -= float(count);
                // Each comes at the moment at which the sum reaches its number.
                auto ago = [&](int number) { return late + flowing * (1 - (float(number) - before) / more); };
                // `count` above 0 also keeps `ago` from dividing by a `more` of 0. In the example
                // above, with 0.25 s of flow and `late` at 0, the first came 0.18 s ago and the
                // second 0.08 s ago.
                if (count > 0) EmitMany(count, ago(1), ago(count));
            }
            rest = late, time_ = to;
            if (to < round) break;
            time_ = 0;
            emitting_ = looping;
        }
    }
    lastPlace_ = place;
    // Emission may be over while the last ones still fly; playing ends on the first call that
    // finds none left.
    if (!emitting_ && !particles_.Count()) playing_ = false;

    // Gravity points down in the world, so for particles kept in the object's space the object's
    // rotation is taken back out. On an object rolled over by 180 degrees it points up in that
    // space.
    quat upright = inWorld ? identity : glm::conjugate(GetTransform().Rotation());
    forces_ = {.gravity = upright * vec3(0, -gravity, 0),
               .drag = drag,
               .noise = noise,
               .noiseFrequency = noiseFrequency,
               .gather = gather,
               .orbit = orbit * pi / 180,
               .center = inWorld ? place : vec3(0)};
}
// Takes bursts from `from` up to but not including `to`, so one that lies on the border of two
// slices fires once. One at or after the end of the round never fires, as `to` doesn't go beyond
// it.
void ParticleSystem::EmitBursts(float from, float to, float late) {
    for (const Burst& burst : bursts) {
        // At 0 cycles a burst still fires once; the upper limit bounds the loop.
        int cycles = std::clamp(burst.cycles, 1, 10000);
        for (int i = 0; i < cycles; ++i) {
            float at = burst.time + float(i) * burst.interval;
            if (at >= to) break;
            if (at < from) continue;
            // `most` counts only when it is above `count`. Its limit keeps the + 1 from
            // overflowing.
            int count =
                burst.most > burst.count ? random_.Int(burst.count, std::min(burst.most, 1 << 20) + 1) : burst.count;
            // Both times are the same, as a burst comes all at one moment.
            EmitMany(count, late + to - at, late + to - at);
        }
    }
}

// `early` and `late` say how many seconds before the end of the frame the first and the last were
// born; those between are spread evenly. `toWorld_`, `lastPlace_` and `frameTime_` must be set
// before, as `Emit` and `EmitFor` do.
void ParticleSystem::EmitMany(int count, float early, float late) {
    count = GetWorld().Get<Particles>().Allow(*this, count);
    // A negative count would turn into a huge `size_t` below.
    if (count <= 0) return;
    size_t first = particles_.Add(size_t(count));
    vec3 place(toWorld_[3]), moved = place - lastPlace_;
    for (size_t n = 0; n < size_t(count); ++n) {
        size_t i = first + n;
        // For a single one the divisor is 1 instead of 0, and it gets `early`.
        float ago = early + (late - early) * float(n) / float(std::max(count - 1, 1));
        // In a frame of 0.1 s one born 0.03 s ago starts 0.07 s of flight back and with 0.07 s
        // more to live. After the step it has flown for 0.03 s and has lived as long.
        float ahead = std::max(frameTime_ - ago, 0.0f);  // the step that follows moves it by the whole frame
        vec3 at(0), way(0, 1, 0);
        Begin(at, way);
        // One that stands still has its direction all the same.
        const float fast = random_.Float(speed.x, speed.y);
        // The tiny speed is there for `Write`, which takes the direction from the speed.
        way = way * (std::abs(fast) < 1e-4f ? 1e-4f : fast) + push;
        if (pushSpread != vec3(0))
            way += pushSpread * vec3(random_.Float(-1, 1), random_.Float(-1, 1), random_.Float(-1, 1));
        if (inWorld) {
            at = vec3(toWorld_ * vec4(at, 1));
            // Back to where the object was at the birth, so a fast one leaves an even trail and
            // not a clump a frame. In the object's space this isn't needed, as particles there go
            // along with it.
            if (frameTime_ > 0) at -= moved * (ago / frameTime_);
            // With 0 as the fourth number the object's position stays out, but its rotation and
            // scale act on the speed.
            way = vec3(toWorld_ * vec4(way, 0));
        }
        at -= way * ahead;
        // Above 0, so that the rate of 1 / life stays finite.
        float seconds = std::max(random_.Float(life.x, life.y), 0.001f);
        particles_[P::X][i] = at.x, particles_[P::Y][i] = at.y, particles_[P::Z][i] = at.z;
        particles_[P::SpeedX][i] = way.x, particles_[P::SpeedY][i] = way.y, particles_[P::SpeedZ][i] = way.z;
        particles_[P::Left][i] = seconds + ahead, particles_[P::Rate][i] = 1 / seconds;
        particles_[P::Size][i] = random_.Float(size.x, size.y);
        particles_[P::Angle][i] = random_.Float(turn.x, turn.y) * pi / 180;
        float turning = random_.Float(spin.x, spin.y) * pi / 180;
        // `&` binds tighter than `&&`: the lowest bit of a random number turns about half of them
        // the other way.
        particles_[P::Spin][i] = spinBothWays && random_.Next() & 1 ? -turning : turning;
        particles_[P::Chance][i] = random_.Float();
    }
}

// Place and direction in the object's space. The caller sets both beforehand to the origin and
// straight up, and a shape that leaves one alone keeps that.
void ParticleSystem::Begin(vec3& place, vec3& way) {
    // `power` is 2 for an area and 3 for a volume; the root makes up for the greater room farther
    // out. With a thickness of 0.5 and a power of 2, draws run from 0.25 to 1, which gives 0.5 to
    // 1 of the radius. A thickness of 0 leaves just the edge.
    auto inside = [&](float power) {  // evenly over the area or the volume between the inner and the outer edge
        float inner = std::pow(1 - std::clamp(thickness, 0.0f, 1.0f), power);
        return radius * std::pow(random_.Float(inner, 1), 1 / power);
    };
    switch (shape) {
        case Shape::Point:
            return;
        case Shape::Sphere:
            way = random_.OnSphere();
            place = way * inside(3);
            return;
        case Shape::Cone: {
            // An even draw of the height spreads directions evenly over the cap of a sphere; an
            // even draw of the angle would crowd them at the tip. The angle counts from the axis:
            // 90 is half a sphere, 180 a whole one.
            float low = std::cos(std::clamp(angle, 0.0f, 180.0f) * pi / 180), y = random_.Float(low, 1);
            float around = random_.Float(0, 2 * pi), flat = std::sqrt(std::max(1 - y * y, 0.0f));
            way = {flat * std::sin(around), y, flat * std::cos(around)};
            place = way * inside(3);
            return;
        }
        case Shape::Ring: {
            // `arc` is the whole opening, centered on +z, so half of it in radians is arc * pi /
            // 360. A `rise` of 90 sends all straight up.
            float half = arc * pi / 360, around = random_.Float(-half, half), up = rise * pi / 180;
            vec3 out(std::sin(around), 0, std::cos(around));
            place = out * inside(2);
            way = out * std::cos(up) + vec3(0, std::sin(up), 0);
            return;
        }
        case Shape::Box:
            // `box` holds whole edge lengths, hence the half.
            place = box * 0.5f * vec3(random_.Float(-1, 1), random_.Float(-1, 1), random_.Float(-1, 1));
            return;
        case Shape::Line:
            place = {box.x * random_.Float(-0.5f, 0.5f), 0, 0};
            return;
        case Shape::Mesh:
            if (Mesh* from = shapeMesh.Get()) BeginOnMesh(*from, nullptr, place, way);
            return;
        case Shape::SkinnedMesh:
            if (SkinnedMeshRenderer* from = skin.Get(); from && from->GetMesh())
                BeginOnMesh(*from->GetMesh(), from, place, way);
            return;
    }
}

/// On a random triangle; of a skinned mesh where its bones have taken it, worked out for three vertices alone.
void ParticleSystem::BeginOnMesh(const Mesh& mesh, const SkinnedMeshRenderer* skinned, vec3& place, vec3& way) {
    const MeshData& data = mesh.data;
    if (data.indices.size() < 3) return;
    // Each triangle is as likely as the next whatever its area, so finely divided parts of a mesh
    // get more particles.
    size_t triangle = size_t(random_.Int(0, int(data.indices.size() / 3))) * 3;
    float a = random_.Float(), b = random_.Float();
    // Folds the outer half of the square back into the triangle, which keeps the spread even: 0.7
    // and 0.6 become 0.3 and 0.4, and the first corner gets the remaining 0.3.
    if (a + b > 1) a = 1 - a, b = 1 - b;
    vec3 corners[3];
    for (size_t c = 0; c < 3; ++c) {
        uint32_t vertex = data.indices[triangle + c];
        corners[c] = data.positions[vertex];
        // A vertex without bone weights stays as the mesh has it.
        if (!skinned || vertex >= data.boneWeights.size()) continue;
        const BoneWeights& weights = data.boneWeights[vertex];
        vec3 moved(0);
        for (int k = 0; k < 4; ++k) {
            if (weights.weight[k] <= 0) continue;
            size_t bone = weights.bone[k];
            Transform* at = bone < skinned->bones.size() ? skinned->bones[bone].Get() : nullptr;
            // For a bone that is gone the root bone stands in, or the renderer's own object when
            // there is none.
            if (!at) at = skinned->rootBone ? skinned->rootBone.Get() : &skinned->GetTransform();
            moved += vec3(at->ToWorld() * (data.bindPoses[bone] * vec4(corners[c], 1))) * weights.weight[k];
        }
        corners[c] = moved;
    }
    place = corners[0] * (1 - a - b) + corners[1] * a + corners[2] * b;
    way = Normalized(glm::cross(corners[1] - corners[0], corners[2] - corners[0]));
    if (!skinned) return;
    // The bones gave places in the world, but `EmitMany` expects the object's space and may apply
    // `toWorld_` again itself.
    mat4 back = glm::inverse(toWorld_);
    place = vec3(back * vec4(place, 1)), way = Normalized(vec3(back * vec4(way, 0)));
}

void ParticleSystem::Move(float seconds) {
    if (!particles_.Count()) return;
    particles_.Move(forces_, seconds);
    // Before the bounds, as `GetBounds` counts dead ones too and would keep the box too large.
    particles_.DropDead();
    box_ = particles_.GetBounds();
}

void ParticleSystem::GetParticles(std::vector<Particle>& out) const {
    out.clear();
    for (size_t i = 0; i < particles_.Count(); ++i)
        out.push_back({{particles_[P::X][i], particles_[P::Y][i], particles_[P::Z][i]},
                       {particles_[P::SpeedX][i], particles_[P::SpeedY][i], particles_[P::SpeedZ][i]},
                       particles_[P::Left][i]});
}
// Changes the first ones in the order of `GetParticles` and adds none; surplus entries are
// ignored. The rate stays, so `life` also moves a particle within its color and size curves: one
// born with 2 s and set to 1 looks half spent. `DropDead` shifts places, so an index is no lasting
// name for a particle.
void ParticleSystem::SetParticles(std::span<const Particle> from) {
    for (size_t i = 0; i < std::min(from.size(), particles_.Count()); ++i) {
        const Particle& p = from[i];
        particles_[P::X][i] = p.position.x, particles_[P::Y][i] = p.position.y, particles_[P::Z][i] = p.position.z;
        particles_[P::SpeedX][i] = p.velocity.x, particles_[P::SpeedY][i] = p.velocity.y;
        particles_[P::SpeedZ][i] = p.velocity.z, particles_[P::Left][i] = p.life;
    }
}

// --- looks -----------------------------------------------------------------------------------------------------------

Bounds ParticleSystem::LocalBounds() {
    // `box_` may be out of date without particles, as `Move` returns early then, so it isn't read
    // here.
    if (!particles_.Count()) return inWorld ? Bounds{lastPlace_, lastPlace_} : Bounds();
    float largest = std::max(size.x, size.y) * largest_;
    // The length is reckoned with the stretch at a speed of 10.
    float reach = largest * std::max(1.0f, length + stretch * 10);
    // The box is in world space here, but sizes are in the object's, so its scale has to be put
    // in.
    if (inWorld) reach *= glm::length(vec3(toWorld_[0]));
    if (mesh) reach *= 2;
    return {box_.min - reach, box_.max + reach};
}
// Adds no draw item of its own, but reports the system to `Particles`.
void ParticleSystem::AddItems(const vec3&, std::vector<DrawItem>&) {
    if (particles_.Count()) GetWorld().Get<Particles>().Show(*this);
}

constexpr size_t kSteps = 256, kStarts = 8;

// Curves are sampled once at 256 ages, so that `Write` only looks up. Colors lie in blocks of 256
// for each start color; without start colors there is a single block.
void ParticleSystem::MakeTables() {
    if (std::exchange(tablesFit_, true)) return;
    size_t starts = startColors_.colors.empty() && startColors_.alphas.empty() ? 1 : kStarts;
    colorTable_.resize(starts * kSteps);
    sizeTable_.resize(kSteps);
    largest_ = 0;
    for (size_t i = 0; i < kSteps; ++i) {
        float t = float(i) / float(kSteps - 1);
        sizeTable_[i] = sizes_.keys.empty() ? 1 : sizes_.Evaluate(t);
        // `LocalBounds` needs the largest value of the curve.
        largest_ = std::max(largest_, std::abs(sizeTable_[i]));
        Color color = colors_.Evaluate(t);
        color.a *= alpha_.keys.empty() ? 1 : alpha_.Evaluate(t);
        for (size_t s = 0; s < starts; ++s) {
            // Samples at the middle of each eighth, from 0.0625 to 0.9375.
            Color start = starts > 1 ? startColors_.Evaluate((float(s) + 0.5f) / float(starts)) : Color();
            // Color channels are made linear before they are multiplied; alpha is multiplied as it
            // is.
            vec4 linear(gpu::SrgbToLinear(color.r) * gpu::SrgbToLinear(start.r),
                        gpu::SrgbToLinear(color.g) * gpu::SrgbToLinear(start.g),
                        gpu::SrgbToLinear(color.b) * gpu::SrgbToLinear(start.b), color.a * start.a);
            colorTable_[s * kSteps + i] = glm::packHalf4x16(linear);
        }
    }
}

// Appends to what `out` already holds. It makes room for all at first and cuts off at the end what
// the skipped dead ones didn't use.
void ParticleSystem::Write(std::vector<ParticleInstance>& out, const vec3& camera) {
    MakeTables();
    size_t first = out.size(), count = particles_.Count();
    out.resize(first + count);
    ParticleInstance* to = out.data() + first;
    const float *x = particles_[P::X], *y = particles_[P::Y], *z = particles_[P::Z], *left = particles_[P::Left],
                *rate = particles_[P::Rate], *sizes = particles_[P::Size], *angles = particles_[P::Angle],
                *chance = particles_[P::Chance], *vx = particles_[P::SpeedX], *vy = particles_[P::SpeedY],
                *vz = particles_[P::SpeedZ];
    bool many = colorTable_.size() > kSteps, flying = mesh || facing == Facing::Flight || facing == Facing::Flat;
    // At the place where the object is now, which may have moved since.
    mat4 place = inWorld ? mat4(1) : GetTransform().ToWorld();
    float scale = glm::length(vec3(GetTransform().ToWorld()[0]));
    int tiles = std::max(tilesX * tilesY, 1);
    // The lower three bits hold the kind and those above how much it is lit: a mesh at 0.5 gives 5
    // | 127 << 3 = 1021.
    auto kind = uint16_t((mesh ? 5 : int(facing) + 1) | int(std::clamp(lit, 0.0f, 1.0f) * 255) << 3);
    // Columns and rows are stored less 1, so that 16 fits into four bits. 4 by 2 gives 3 << 8 | 1
    // << 12.
    auto grid = uint16_t((std::clamp(tilesX, 1, 16) - 1) << 8 | (std::clamp(tilesY, 1, 16) - 1) << 12);
    auto glow = uint16_t(std::clamp(additive, 0.0f, 1.0f) * 255);
    for (size_t i = 0; i < count; ++i) {
        if (!(left[i] > 0)) continue;
        // Until its first move a new one may have more than its whole life left, which the clamp
        // turns into age 0.
        float t = std::clamp(1 - left[i] * rate[i], 0.0f, 1.0f);
        auto step = size_t(t * float(kSteps - 1));
        ParticleInstance& one = *to++;
        vec3 at = vec3(place[0]) * x[i] + vec3(place[1]) * y[i] + vec3(place[2]) * z[i] + vec3(place[3]);
        // Level with the ground, away from the camera for values above 0; the height stays.
        if (behind != 0) at += Normalized(vec3(at.x - camera.x, 0, at.z - camera.z)) * behind;
        one.position = at;
        one.size = sizes[i] * sizeTable_[step] * scale;
        // Slightly less than 8, so that a chance of 1 still falls into the last block, 7.
        one.color = colorTable_[(many ? size_t(chance[i] * (float(kStarts) - 0.01f)) * kSteps : 0) + step];
        one.direction = vec3(0, 1, 0);
        float long_ = length;
        if (flying) {
            // Without the object's position, as this is a speed. It isn't brought to length 1, and
            // its length is what `stretch` goes by.
            vec3 way = vec3(place[0]) * vx[i] + vec3(place[1]) * vy[i] + vec3(place[2]) * vz[i];
            one.direction = way;
            if (stretch > 0) long_ += stretch * glm::length(way);
        }
        one.angle = angles[i];
        one.kind = kind;
        // With `pictures` the flipbook runs that many times in a life: 8 tiles, twice, at 0.75 of
        // it gives 12 % 8 = 4. Otherwise the chance picks one tile for life, and 0.999 keeps a
        // chance of 1 within the tiles.
        int frame = pictures > 0 ? int(t * pictures * float(tiles)) % tiles : int(chance[i] * float(tiles) * 0.999f);
        // The frame has the lower eight bits; a larger one would spill into the columns.
        one.frame = uint16_t(grid | std::min(frame, 255));
        one.glow = glow;
        // 255 * 256 still fits into 16 bits. A length of 1.5 becomes 384.
        one.length = uint16_t(std::clamp(long_, 0.0f, 255.0f) * 256);
    }
    out.resize(size_t(to - out.data()));
    // Sorts this system's own ones only; those that were in `out` before stay where they are.
    if (sorted) SortFarthestFirst(std::span(out).subspan(first), camera);
}

// --- description -----------------------------------------------------------------------------------------------------

DESCRIBE(ParticleSystem::Shape) {
    using Shape = ParticleSystem::Shape;
    type.Value("Point", Shape::Point);
    type.Value("Sphere", Shape::Sphere);
    type.Value("Cone", Shape::Cone);
    type.Value("Ring", Shape::Ring);
    type.Value("Box", Shape::Box);
    type.Value("Line", Shape::Line);
    type.Value("Mesh", Shape::Mesh);
    type.Value("SkinnedMesh", Shape::SkinnedMesh);
}
DESCRIBE(ParticleSystem::Facing) {
    using Facing = ParticleSystem::Facing;
    type.Value("Camera", Facing::Camera);
    type.Value("Flight", Facing::Flight);
    type.Value("Upright", Facing::Upright);
    type.Value("Flat", Facing::Flat);
}
DESCRIBE(ParticleSystem::Burst) {
    using Burst = ParticleSystem::Burst;
    type.Fields<&Burst::time, &Burst::count, &Burst::most, &Burst::cycles, &Burst::interval>();
}
DESCRIBE(ParticleSystem::Particle) {
    using Particle = ParticleSystem::Particle;
    type.Fields<&Particle::position, &Particle::velocity, &Particle::life>();
}
// Lets scripts leave out the argument; the living particles then stay.
static void StopParticles(ParticleSystem& system, std::optional<bool> clear) {
    system.Stop(clear.value_or(false));
}
DESCRIBE(ParticleSystem) {
    type.Base<Renderer>();
    type.Summary("Many short-lived pictures or small meshes that fly: sparks, smoke, leaves.");
    type.Fields<&ParticleSystem::duration, &ParticleSystem::looping, &ParticleSystem::delay, &ParticleSystem::prewarm,
                &ParticleSystem::playbackSpeed, &ParticleSystem::rate, &ParticleSystem::rateByWay,
                &ParticleSystem::bursts, &ParticleSystem::maxParticles>();
    type.Fields<&ParticleSystem::shape, &ParticleSystem::radius, &ParticleSystem::thickness, &ParticleSystem::angle,
                &ParticleSystem::arc, &ParticleSystem::rise, &ParticleSystem::box, &ParticleSystem::shapeMesh,
                &ParticleSystem::skin, &ParticleSystem::life, &ParticleSystem::speed, &ParticleSystem::push,
                &ParticleSystem::pushSpread, &ParticleSystem::size, &ParticleSystem::turn, &ParticleSystem::spin,
                &ParticleSystem::spinBothWays>();
    type.Fields<&ParticleSystem::gravity, &ParticleSystem::drag, &ParticleSystem::noise,
                &ParticleSystem::noiseFrequency, &ParticleSystem::gather, &ParticleSystem::orbit,
                &ParticleSystem::inWorld>();
    type.Fields<&ParticleSystem::facing, &ParticleSystem::length, &ParticleSystem::stretch, &ParticleSystem::additive,
                &ParticleSystem::lit, &ParticleSystem::tilesX, &ParticleSystem::tilesY, &ParticleSystem::pictures,
                &ParticleSystem::mesh, &ParticleSystem::behind, &ParticleSystem::sorted>();
    // These four are the curves behind the tables of `MakeTables`, which reads them again only
    // once `tablesFit_` is false.
    type.SavedProperty<&ParticleSystem::Colors, &ParticleSystem::SetColors>("colors");
    type.SavedProperty<&ParticleSystem::StartColors, &ParticleSystem::SetStartColors>("startColors");
    type.SavedProperty<&ParticleSystem::Alpha, &ParticleSystem::SetAlpha>("alpha");
    type.SavedProperty<&ParticleSystem::Sizes, &ParticleSystem::SetSizes>("sizes");
    type.Property<&ParticleSystem::IsPlaying>("isPlaying");
    type.Property<&ParticleSystem::ParticleCount>("particleCount");
    type.Methods<&ParticleSystem::Play, &ParticleSystem::Clear, &ParticleSystem::Emit>();
    type.Method<&StopParticles>("Stop");
}
}  // namespace engine

GROWS(engine::ParticleSystem::bursts);
GROWS(engine::ParticleSystem::colorTable_);
GROWS(engine::ParticleSystem::sizeTable_);
