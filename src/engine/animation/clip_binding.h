#pragma once
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "engine/content/clip_data.h"
#include "engine/scene/component.h"

/// What all players of clips have in common: where their curves write, and whom their events reach.
namespace engine {

class Transform;

/// What components let clips call. An animation file may come by download: it reaches these operations and no others.
class ClipEventReceiver {
public:
    virtual ~ClipEventReceiver() = default;
    /// False when it has no such operation: the next component on the object is asked.
    virtual bool OnClipEvent(const ClipEvent& event) = 0;
};
/// A mistake in a clip or a controller: told once, however many figures have it.
void WarnOnce(const Object& where, const std::string& text);

/// Offers an event to the object's components. One that no component has an operation for is complained of once.
void SendClipEvent(SceneObject& object, const ClipEvent& event);
/// Events in [from, to), in order of time; with `ending`, those at the clip's end, too.
void EventsBetween(const ClipData& clip, double from, double to, bool ending, std::vector<const ClipEvent*>& events);

/// Calls `loop` with the beginning of each loop that the way from one time to another touches, until it answers false. Of
/// clips that are over in no time a frame sees the first thousand.
template <class F>
void EachLoop(double from, double to, double length, F loop) {
    double start = std::floor(from / length) * length;
    for (int count = 0; start <= to && count < 1000 && loop(start); ++count) start += length;
}

/// A clip's curves with their targets below one object, looked up once.
class ClipBinding {
public:
    /// What a curve finds nothing for is left out with one warning, which names the nearest there is.
    void Bind(SceneObject& root, const ClipData& clip);
    bool Bound(const ClipData& clip) const { return clip_ == &clip; }
    void Clear() { clip_ = nullptr, targets_.clear(); }
    void Write(float seconds);

private:
    struct Target {
        const ClipCurve* curve;
        Ref<Object> object;
        std::function<void(Object&, const float*)> write;
    };
    const ClipData* clip_ = nullptr;
    std::vector<Target> targets_;
};
}  // namespace engine
