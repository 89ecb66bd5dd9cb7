#pragma once
#include <vector>

#include "engine/base/maths.h"

/// The fog over the ground, which several components may set: seen is what was set last, and when that one ends, the one
/// before it. One without any thickness hides no other. Threads: main thread.
/// Example: world.Get<HeightFog>().Set(*this, color, HeightFog::Between(0, 3)); ... Remove(*this) when it is disabled.
namespace engine {
class Component;
class World;
}  // namespace engine

class HeightFog {
public:
    explicit HeightFog(engine::World&) {}
    /// What shaders read: full below `full`, none above `none`.
    static engine::vec4 Between(float full, float none);

    void Set(const engine::Component& owner, const engine::Color& color, engine::vec4 params);
    void Remove(const engine::Component& owner);

private:
    struct Fog {
        const engine::Component* owner;
        engine::vec4 color, params;
    };
    void Publish() const;
    std::vector<Fog> all_;
};
