/*
 * Keeps the list of a world's particle systems, has them emit and move, and turns the ones noted
 * for drawing into instanced draws that equal systems share. `Prepare` lets each active system
 * emit and fills `moving_`, each piece moves one system of it, and `Finish` reports the changed
 * bounds and empties it; `Step` runs these three in a row on the calling thread. For drawing,
 * `Show` gathers systems in `shown_`; `AddItems` sorts them, cuts them into runs of equal key and
 * passes each run to `DrawTogether`, which fills one instance buffer for it. `Allow` keeps the
 * running total `count_` within `most`.
 */
#include "engine/particles/particles.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/base/limit.h"
#include "engine/base/log.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/rendering.h"
#include "engine/particles/particle_instance.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace engine {

/// Instance data on the device, with the geometries that were drawn with it: a picture's corners or a mesh.
struct Particles::Buffer {
    gpu::Owned<gpu::BufferId> data;
    // Counted in particles, not bytes: a power of two, at least 32 once there is a buffer.
    size_t room = 0;
    struct Known {
        gpu::GeometryId mesh;
        gpu::Owned<gpu::GeometryId> geometry;
    };
    // One entry for each mesh drawn with this buffer; an empty mesh id stands for the picture. The
    // geometries name `data` as a stream, so they have to go whenever it is replaced. Being
    // declared after it, they are also destroyed before it.
    std::vector<Known> known;
};

Particles::Particles(World& world) : world_(world) {
    world.Get<Rendering>().AddSource(*this);  // outlives this
    // What `Prepare` returns is the size of `moving_`, and piece i moves entry i. Nothing may
    // change that list until `Finish` has run.
    work_ = world.parallel.Add({.order = ParallelStage::Particles,
                                .prepare = [this] { return Prepare(world_.clock.delta); },
                                .piece = [this](size_t i) { moving_[i]->Move(moving_[i]->frameTime_); },
                                .finish = [this] { Finish(); },
                                .microseconds = 1});
}
Particles::~Particles() {
    // The work's functions hold `this`, so they are taken out before any member goes.
    world_.parallel.Remove(work_);
    if (Rendering* rendering = world_.Made<Rendering>()) rendering->RemoveSource(*this);
    Destroy(plain_.Get());
}

void Particles::Add(ParticleSystem& system) {
    system.place_ = int(systems_.size());
    systems_.push_back(&system);
}
// Leaves a null in the list instead of closing the gap, so that the places of the other systems
// stay right until `Prepare` renumbers them. A place of -1 means that the system isn't listed, so
// a second call does nothing. `shown_` loses it at once, because `AddItems` reads through those
// pointers.
void Particles::Remove(ParticleSystem& system) {
    if (system.place_ < 0) return;
    systems_[size_t(std::exchange(system.place_, -1))] = nullptr;
    holes_ = true;
    std::erase_if(shown_, [&](const Shown& shown) { return shown.system == &system; });
}

// Grants at most what the system's own limit and the world's total leave, and books it in `count_`
// at once, so the caller has to make as many as it is given. With `most` 20000, 19950 alive and
// 100 wanted by an empty system, 50 are allowed and the warning comes. If `maxParticles` was
// lowered below what is alive, `room` is negative and the result 0. The total has no lock: call it
// from one thread.
int Particles::Allow(ParticleSystem& system, int wanted) {
    constexpr int kMost = 10000;
    int here = system.ParticleCount(), room = std::min(system.maxParticles, kMost) - here;
    if (wanted > room && system.maxParticles > kMost && !std::exchange(system.warned_, true))
        Warn("{}: {} particles were asked for; it gets {}. Fewer and larger ones look alike and cost less",
             system.Describe(), std::min(system.maxParticles, here + wanted), kMost);
    int allowed = std::clamp(std::min(wanted, room), 0, std::max(most - count_, 0));
    if (allowed < std::min(wanted, room) && !std::exchange(warned_, true))
        Warn("{}: more than {} particles at once; the others are left out. Stop effects that nobody sees",
             system.Describe(), most);
    count_ += allowed;
    return allowed;
}

size_t Particles::Prepare(float seconds) {
    // Has to come first: the loops below read through each entry and can't meet a null.
    if (std::exchange(holes_, false)) {
        std::erase(systems_, nullptr);
        for (size_t i = 0; i < systems_.size(); ++i) systems_[i]->place_ = int(i);
    }
    // `Allow` only adds to the total; counting afresh takes off the particles that have died
    // since.
    count_ = 0;
    for (ParticleSystem* system : systems_) count_ += system->ParticleCount();
    moving_.clear();
    for (ParticleSystem* system : systems_) {
        // A stopped system still passes while it has particles, so that they live out their time.
        if (!system->playing_ && !system->ParticleCount()) continue;
        Limit(system->playbackSpeed, 100.0f, "ParticleSystem.playbackSpeed");
        // A negative speed counts as 0, so time can stand still but not run backwards.
        system->EmitFor(seconds * std::max(system->playbackSpeed, 0.0f));
        if (system->ParticleCount()) moving_.push_back(system);
    }
    return moving_.size();
}
// Must follow the moves, since the bounds depend on where the particles are now. Emptying the list
// matters too: `Remove` doesn't look into `moving_`, so a pointer left there could outlast its
// system.
void Particles::Finish() {
    for (ParticleSystem* system : moving_) system->BoundsChanged();
    moving_.clear();
}
void Particles::Step(float seconds) {
    Prepare(seconds);
    for (ParticleSystem* system : moving_) system->Move(system->frameTime_);
    Finish();
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void SortFarthestFirst(std::span<ParticleInstance> particles, const vec3& camera) {
    // A radix sort of 32-bit keys, then one copy in the order found. The squared distance sorts
    // like the distance and needs no root. Its bits are subtracted from 0xFFFF so that far comes
    // first: 4.0 gives 0x8100 and the key half 0x7EFF, 1.0 gives 0x7F00 and 0x80FF, so 4.0 stands
    // before 1.0.
    size_t count = particles.size();
    if (count < 2) return;
    static thread_local std::vector<uint32_t> keys, other;
    static thread_local std::vector<ParticleInstance> copy;
    // The upper half of a positive float sorts like the float: half a per cent of the distance is told apart. The place
    // in the lower half says which one it was.
    ENSURE(count <= 65536, "{} particles in one system", count);
    keys.resize(count), other.resize(count);
    for (size_t i = 0; i < count; ++i) {
        vec3 away = particles[i].position - camera;
        keys[i] = (0xFFFFu - (std::bit_cast<uint32_t>(glm::dot(away, away)) >> 15 & 0xFFFF)) << 16 | uint32_t(i);
    }
    // Lower byte first, then the upper one; this works because each pass keeps the order of equal
    // bytes. The index half needs no pass: the keys start out in its order, so particles with
    // equal distance keep theirs.
    for (int shift : {16, 24}) {
        uint32_t places[256] = {};
        for (uint32_t key : keys) ++places[key >> shift & 255];
        uint32_t sum = 0;
        // Turns the counts into the first place of each byte value: 2, 0, 3 become 0, 2, 2.
        for (uint32_t& place : places) sum += std::exchange(place, sum);
        for (uint32_t key : keys) other[places[key >> shift & 255]++] = key;
        keys.swap(other);
    }
    copy.assign(particles.begin(), particles.end());
    for (size_t i = 0; i < count; ++i) particles[i] = copy[keys[i] & 0xFFFF];
}

void Particles::AddItems(Camera& camera, vec2, std::vector<DrawItem>& items) {
    drawn = {};
    // The buffers are handed out from the first again for each camera.
    usedBuffers_ = 0;
    if (shown_.empty()) return;
    vec3 eye = camera.GetTransform().Position(), forward = camera.GetTransform().Forward();
    for (Shown& shown : shown_) {
        const Bounds& box = shown.system->GetBounds();
        // Depth along the view, not the straight distance: for a centre 3 to the side and 4 ahead
        // it is 4. Behind the camera it is 0.
        shown.distance = box.IsEmpty() ? 0 : std::max(glm::dot(box.Center() - eye, forward), 0.0f);
    }
    // Equal ones side by side, the farthest first. Order 0 is that of things in the scene: there distance alone counts.
    auto key = [](const Shown& shown) {
        const ParticleSystem& s = *shown.system;
        const Material* material = s.SharedMaterial();
        const Mesh* mesh = s.mesh.Get();
        // Values of its own can't be shared, as a draw takes them from its first system only.
        // `place_ + 1` is above 0 for a listed system, so such a key never equals a shared one.
        bool alone = s.sortingOrder == 0 || s.HasValues();
        return std::tuple(s.sortingLayer, s.sortingOrder, s.Owner().Layer(), s.renderingLayers,
                          material ? material->Slot() : 0, mesh ? mesh->Slot() : 0, alone ? s.place_ + 1 : 0);
    };
    // The last comparison by place also puts double entries of one system side by side, which
    // `std::unique` below relies on.
    std::sort(shown_.begin(), shown_.end(), [&](const Shown& a, const Shown& b) {
        auto ka = key(a), kb = key(b);
        return ka != kb                   ? ka < kb
               : a.distance != b.distance ? a.distance > b.distance
                                          : a.system->place_ < b.system->place_;
    });
    // What throws shadows was asked once more for them.
    shown_.erase(
        std::unique(shown_.begin(), shown_.end(), [](const Shown& a, const Shown& b) { return a.system == b.system; }),
        shown_.end());
    // Each run covers `from` up to but not including `to`. Three systems of equal key and a fourth
    // of another give 0 to 3 and 3 to 4.
    for (size_t from = 0, to; from < shown_.size(); from = to) {
        for (to = from + 1; to < shown_.size() && key(shown_[to]) == key(shown_[from]);) ++to;
        DrawTogether(from, to, eye, items);
    }
    drawn.systems = int(shown_.size());
    shown_.clear();
}

Material* Particles::PlainMaterial() {
    if (!plain_) {
        plain_ = Material::Make("SRP/Effect/Particle");
        plain_->name = "particles";
    }
    return plain_.Get();
}

// Writes the particles of a run into one buffer and adds one item for it. Layers, orders, material
// and mesh can be read from the first system because the key made them equal, and its distance is
// the largest of the run. Nothing is added if no particle was written, or if the mesh has no
// geometry or no part; of a mesh only part 0 is drawn.
void Particles::DrawTogether(size_t from, size_t to, vec3 eye, std::vector<DrawItem>& items) {
    instances_.clear();
    for (size_t i = from; i < to; ++i) shown_[i].system->Write(instances_, eye);
    if (instances_.empty()) return;
    ParticleSystem& first = *shown_[from].system;
    Mesh* mesh = first.mesh.Get();
    uint32_t begin = 0, count = 4;
    gpu::GeometryId shape;
    if (mesh) {
        shape = mesh->Gpu();
        if (!shape || !mesh->SubMeshCount()) return;
        begin = mesh->Part(0).firstIndex, count = mesh->Part(0).indexCount;
    }
    size_t used = instances_.size();
    if (usedBuffers_ == buffers_.size()) buffers_.push_back(std::make_unique<Buffer>());
    Buffer& buffer = *buffers_[usedBuffers_++];
    gpu::Device& device = world_.Get<Graphics>().Device();
    // The whole buffer is rewritten, so that draws under way keep the old contents without a wait.
    size_t room = std::max(std::bit_ceil(used), size_t(32));
    // 100 particles need room for 128. A buffer of 1024 is still kept for them, but at 64 or fewer
    // it is replaced by a smaller one; the gap between the two limits avoids a new buffer at each
    // small change.
    if (buffer.room < room || buffer.room > room * 8) {
        buffer.known.clear();
        buffer.data = {
            device, device.CreateBuffer({gpu::BufferKind::Vertex, room * sizeof(ParticleInstance), true, "particles"})};
        buffer.room = room;
    }
    // Fills up to the whole buffer for the upload; `copies` stays at `used`, so the filling isn't
    // drawn.
    instances_.resize(buffer.room);
    device.UpdateBuffer(buffer.data, 0, instances_.data(), buffer.room * sizeof(ParticleInstance));

    DrawItem& item = items.emplace_back();
    item.geometry = GeometryOf(buffer, shape);
    item.first = begin, item.count = count, item.copies = uint32_t(used);
    item.topology = mesh ? gpu::Topology::Triangles : gpu::Topology::TriangleStrip;
    item.material = first.SharedMaterial() ? first.SharedMaterial() : PlainMaterial();
    if (first.HasValues()) item.values = &first.Values();
    item.layer = first.Owner().Layer();
    item.renderingLayers = first.renderingLayers;
    item.sortingLayer = first.sortingLayer, item.sortingOrder = first.sortingOrder;
    item.distance = shown_[from].distance;
    drawn.particles += int(used);
    ++drawn.draws;
}

gpu::GeometryId Particles::GeometryOf(Buffer& buffer, gpu::GeometryId mesh) {
    for (auto& known : buffer.known)
        if (known.mesh == mesh) return known.geometry;
    gpu::Device& device = world_.Get<Graphics>().Device();
    using S = gpu::Semantic;
    using F = gpu::Scalar;
    gpu::GeometryDesc desc;
    if (const gpu::GeometryDesc* shape = mesh ? device.Describe(mesh) : nullptr) {
        desc = *shape;
        // Other attributes of the mesh are dropped; its Uv2 and Uv3 would clash with those of the
        // instance data added below.
        std::erase_if(desc.attributes, [](const gpu::Attribute& a) {
            return a.semantic != S::Position && a.semantic != S::Normal && a.semantic != S::Color &&
                   a.semantic != S::Uv0;
        });
    } else {
        struct Corner {
            vec2 position, uv;
        };
        static const Corner corners[4] = {
            {{-0.5f, -0.5f}, {0, 0}}, {{-0.5f, 0.5f}, {0, 1}}, {{0.5f, -0.5f}, {1, 0}}, {{0.5f, 0.5f}, {1, 1}}};
        if (!corners_) corners_ = {device, device.CreateBuffer({gpu::BufferKind::Vertex, sizeof(corners)}, corners)};
        desc.attributes = {{S::Position, 2, F::Float, 0}, {S::Uv0, 2, F::Float, 8}};
        desc.streams = {{corners_, sizeof(Corner)}};
    }
    // Taken before the push, so it is the index of the instance stream: 1 for a picture, whose
    // corners are stream 0.
    auto stream = uint8_t(desc.streams.size());
    desc.streams.push_back({buffer.data, sizeof(ParticleInstance), true});
    desc.attributes.insert(desc.attributes.end(),
                           {{S::Custom0, 4, F::Float, offsetof(ParticleInstance, position), stream},
                            {S::Custom1, 4, F::Half, offsetof(ParticleInstance, color), stream},
                            {S::Uv2, 4, F::Float, offsetof(ParticleInstance, direction), stream},
                            {S::Uv3, 4, F::ShortNormal, offsetof(ParticleInstance, kind), stream}});
    desc.name = "particles";
    buffer.known.push_back({mesh, {device, device.CreateGeometry(desc)}});
    return buffer.known.back().geometry;
}
}  // namespace engine

GROWS(engine::Particles::systems_);
GROWS(engine::Particles::moving_);
GROWS(engine::Particles::shown_);
GROWS(engine::Particles::instances_);
GROWS(engine::Particles::buffers_);
