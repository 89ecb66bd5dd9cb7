// What moving, sorting and writing 50,000 particles costs beside a plain loop over structs with the same sums, and how
// many draws twenty equal effects take.
#include "engine/particles/particles.h"

#include <benchmark/benchmark.h>

#include <glm/geometric.hpp>

#include "engine/graphics/camera.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/line_renderer.h"
#include "engine/graphics/rendering.h"
#include "engine/particles/particle_instance.h"
#include "engine/scene/world.h"
#include "measure.h"

COUNT_ALLOCATIONS

using namespace engine;
constexpr size_t kCount = 50000;

// Laid out as one struct per particle. MovePlain never touches size, rate and chance, but they
// widen the step from one particle to the next, and so the memory the loop has to walk through.
struct PlainParticle {
    vec3 position, velocity;
    float left, angle, spin, size, rate, chance;
};
static void MovePlain(std::vector<PlainParticle>& all, vec3 gravity, float drag, float seconds) {
    // The factor is the same for all particles, so it is worked out once: drag 1 over 1e-4 s keeps
    // about 0.9999 of the speed.
    float keep = std::exp(-drag * seconds);
    for (PlainParticle& p : all) {
        p.velocity = p.velocity * keep + gravity * seconds;
        // Uses the velocity just changed above; swapping the two lines would give other sums.
        p.position += p.velocity * seconds;
        p.angle += p.spin * seconds;
        p.left -= seconds;
    }
}

static void Moving() {
    ParticleArrays ours;
    ours.Add(kCount);
    std::vector<PlainParticle> plain(kCount);
    Random random(7);
    for (size_t i = 0; i < kCount; ++i) {
        // The fixed seed gives the same particles in each run. With 1e6 seconds left and steps of
        // 1e-4 s none comes near its end, so the number to move stays the same.
        plain[i] = {random.InSphere(), random.InSphere() * 5.0f, 1e6f, 0, random.Float(), 1, 1e-6f, random.Float()};
        ours[ParticleArrays::X][i] = plain[i].position.x, ours[ParticleArrays::SpeedX][i] = plain[i].velocity.x;
        ours[ParticleArrays::SpeedY][i] = plain[i].velocity.y, ours[ParticleArrays::SpeedZ][i] = plain[i].velocity.z;
        ours[ParticleArrays::Left][i] = 1e6f, ours[ParticleArrays::Spin][i] = plain[i].spin;
    }
    ParticleForces forces{.gravity = {0, -9, 0}, .drag = 1};
    size_t before = bench::allocations;
    auto [mine, loop] = bench::Best(
        400, [&] { ours.Move(forces, 1e-4f); },
        [&] {
            MovePlain(plain, {0, -9, 0}, 1, 1e-4f);
        });
    bench::Verdict("moving 50,000 particles against a plain loop over structs", mine / loop, 0.3);
    std::printf("  allocations meanwhile: %zu\n", bench::allocations - before);

    std::vector<ParticleInstance> instances(kCount);
    for (auto& one : instances) one.position = random.InSphere() * 20.0f;
    std::vector<ParticleInstance> shuffled = instances;
    double sorting = bench::Best(50, [&] {
        // Each round starts from the unsorted copy, since sorting a list already in order would be
        // another task. The copying is therefore part of the time, which is printed as a multiple
        // of the plain loop's.
        instances = shuffled;
        SortFarthestFirst(instances, {0, 0, -30});
    });
    std::printf("%-64s %.2f x\n", "sorting them by distance, with one copy of all", sorting / loop);
}

/// A world with effects of eight layers each, seen by a camera that draws nothing.
struct Fight {
    World world;
    Fight(int effects) {
        world.Get<Graphics>().Open(std::make_unique<gpu::RecordingDevice>(false), 640, 360);
        auto* camera = world.NewObject("camera")->AddComponent<Camera>();
        camera->GetTransform().SetPosition({0, 2, -20});
        std::vector<Material*> materials;
        // One material per layer, shared by all effects. Together with the equal sorting order
        // below, this is what allows the same layer of many effects to be drawn in one go.
        for (int i = 0; i < 8; ++i) materials.push_back(Material::Make("SRP/Effect/Particle"));
        for (int i = 0; i < effects; ++i) {
            SceneObject* effect = world.NewObject("effect");
            effect->GetTransform().SetPosition({float(i % 5) - 2, 0, float(i) / 5});
            for (int layer = 0; layer < 8; ++layer) {
                SceneObject* object = world.NewObject("layer", effect);
                // The object stays inactive until its components, material and order are set, so
                // it doesn't start with half its settings.
                object->SetActive(false);
                if (layer == 7) {
                    auto* line = object->AddComponent<LineRenderer>();
                    line->inWorld = false;
                    line->SetPoints({{0, 0, 0}, {0, 1, 0}, {0, 2, 1}});
                } else {
                    auto* system = object->AddComponent<ParticleSystem>();
                    // 100 a second, each living one second, make about 100 live particles in a
                    // system.
                    system->rate = 100, system->looping = true, system->life = {1, 1}, system->speed = {1, 2};
                    system->shape = ParticleSystem::Shape::Sphere;
                }
                auto* renderer = object->GetComponent<Renderer>();
                renderer->SetSharedMaterial(materials[size_t(layer)]);
                renderer->sortingOrder = 10 + layer;
                object->SetActive(true);
            }
        }
        // Three seconds, three times a particle's life, so the number of particles has settled
        // before anything is measured.
        for (int i = 0; i < 90; ++i) world.Frame(1 / 30.0);
    }
    double Draws() {
        auto& device = world.Get<Graphics>().Device();
        // Clears what the warm-up frames drew, so the counter holds exactly one frame afterwards.
        device.ResetCounters();
        world.Frame(1 / 30.0);
        return double(device.counters.draws);
    }
};

int main() {
    Moving();
    // The draws of a world without effects are taken off both sides, which leaves those of the
    // effects alone.
    double none = Fight(0).Draws(), one = Fight(1).Draws() - none;
    Fight twenty(20);
    // If nothing were shared, twenty effects would take 20 times the draws of one; if every layer
    // were drawn together, the ratio would be 1.
    bench::Verdict("draws of twenty equal effects against one", (twenty.Draws() - none) / one, 2);
    auto& particles = twenty.world.Get<Particles>();
    size_t before = bench::allocations;
    for (int i = 0; i < 30; ++i) particles.Step(1 / 30.0f);
    std::printf("%d particles of %zu systems: %zu allocations in 30 steps\n", particles.Count(),
                particles.Systems().size(), bench::allocations - before);
    // Steps the particles directly, without the rest of the frame. The time comes back in seconds,
    // hence the 1000 below.
    double step = bench::Best(50, [&] { particles.Step(1 / 300.0f); });
    std::printf("  one step %.3f ms, all of it on the main thread\n", step * 1000);
}
