#pragma once
#include "engine/scene/world.h"

/// What a run has one of, such as its updaters: made at first use, and gone with its world.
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
