#pragma once
#include <vector>

#include "engine/scene/world.h"

/// For components that set the same shader values: the one that was enabled last holds, and when it goes, the one before
/// it holds again.
///     void Fog::WhenEnabled() { LastEnabled<Fog>::Add(*this); Publish(); }
///     void Fog::WhenDisabled() { if (Fog* other = LastEnabled<Fog>::Remove(*this)) other->Publish(); }
template <class T>
class LastEnabled {
public:
    explicit LastEnabled(engine::World&) {}
    static void Add(T& one) { one.GetWorld().template Get<LastEnabled>().all_.push_back(&one); }
    /// Answers the one that holds from now on.
    static T* Remove(T& one) {
        auto& all = one.GetWorld().template Get<LastEnabled>().all_;
        std::erase(all, &one);
        return all.empty() ? nullptr : all.back();
    }

private:
    std::vector<T*> all_;
};
