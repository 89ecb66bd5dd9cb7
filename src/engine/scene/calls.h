#pragma once
#include "engine/scene/component.h"

/// Calls of the life cycle, each guarded: its error is logged with the object's path. Private to this folder.
namespace engine {

struct ComponentCalls {
    /// The operations that a component's class has of its own; the empty ones of the base are not called.
    enum : uint16_t {
        Known = 1,
        Created = 2,
        Enabled = 4,
        Started = 8,
        EachFrame = 16,
        EachLateFrame = 32,
        EachFixedStep = 64,
        Disabled = 128,
        Destroyed = 256,
        Ended = 512,
        Told = 1024,  // focus, pause and quitting
        Regular = EachFrame | EachLateFrame | EachFixedStep
    };
    static uint16_t Own(Component& component) {
        return component.calls_ ? component.calls_ : component.calls_ = FindOwn(component);
    }
    static uint16_t FindOwn(const Component& component);

    template <class F>
    static void Attempt(const Component& component, F&& call) {
        CallScope scope;
        try {
            call();
        } catch (const std::exception& error) {
            Report(component, error);
        }
    }
    template <class... A, class... B>
    static void Guarded(Component& component, void (Component::*call)(A...), B... arguments) {
        Attempt(component, [&] { (component.*call)(arguments...); });
    }
    static void Report(const Component& component, const std::exception& error);

    static void Wake(Component& component);   // created, then enabled, as far as it is due
    static inline bool asleep = false;        // no component wakes: a scene couldn't be cleared otherwise
    static void Sleep(Component& component);  // disabled
    static void EndCalls(Component& component);
    static void TellEnd(Component& component);
};
}  // namespace engine
