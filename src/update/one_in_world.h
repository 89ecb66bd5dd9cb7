#pragma once
#include "engine/scene/world.h"

/// The single updaters of a run: made at first use, one for each world.
namespace ZQ::Mgr {

template <class T>
T* OneInWorld() {
    struct Kept {
        explicit Kept(engine::World&) {}
        const engine::Ptr<T> one = engine::Make<T>();
    };
    return engine::World::Current().Get<Kept>().one.Get();
}
}  // namespace ZQ::Mgr
