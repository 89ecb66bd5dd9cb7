#pragma once
#include <memory>
#include <vector>

#include "engine/graphics/draw_item.h"
#include "engine/particles/particle_system.h"

/// All particle systems of a world: moves them at one point of the frame and draws equal ones together.
/// There is a bound for all particles together: what goes beyond it isn't made, and one warning says so. Systems and
/// their ends are as with fewer.
namespace engine {

class Camera;
class World;
struct ParticleInstance;

class Particles final : public ItemSource {
public:
    explicit Particles(World& world);
    ~Particles() override;

    int most = 20000;
    int Count() const { return count_; }
    const std::vector<ParticleSystem*>& Systems() const { return systems_; }

    /// What the frame does with the help of the workers: for benches and tools.
    void Step(float seconds);
    void AddItems(Camera& camera, vec2 pixels, std::vector<DrawItem>& items) override;

    /// Of the last camera.
    struct Counts {
        int systems = 0, particles = 0, draws = 0;
    };
    Counts drawn;

private:
    friend class ParticleSystem;
    struct Buffer;
    struct Shown {
        ParticleSystem* system;
        float distance;
    };
    size_t Prepare(float seconds);
    void Finish();
    void Add(ParticleSystem& system);
    void Remove(ParticleSystem& system);
    /// How many of the wanted ones may still come.
    int Allow(ParticleSystem& system, int wanted);
    void Show(ParticleSystem& system) { shown_.push_back({&system, 0}); }
    void DrawTogether(size_t from, size_t to, vec3 camera, std::vector<DrawItem>& items);
    gpu::GeometryId GeometryOf(Buffer& buffer, gpu::GeometryId mesh);
    Material* PlainMaterial();

    World& world_;
    int work_ = 0;
    std::vector<ParticleSystem*> systems_, moving_;
    int count_ = 0;
    bool holes_ = false, warned_ = false;
    std::vector<Shown> shown_;
    std::vector<ParticleInstance> instances_;
    std::vector<std::unique_ptr<Buffer>> buffers_;  // the first `usedBuffers_` belong to this camera
    size_t usedBuffers_ = 0;
    gpu::Owned<gpu::BufferId> corners_;  // of a picture
    Ref<Material> plain_;
};
}  // namespace engine
