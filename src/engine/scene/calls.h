#pragma once
#include "engine/scene/component.h"

/// Calls of the life cycle, each guarded: an error is logged with the object's path. Private to this folder.
namespace engine {

struct ComponentCalls {
    template <class... A, class... B> static void Guarded(Component& component, void (Component::*call)(A...), B... arguments) {
        CallScope scope;
        try {
            (component.*call)(arguments...);
        } catch (const std::exception& error) {
            Report(component, error);
        }
    }
    static void Report(const Component& component, const std::exception& error);

    static void Wake(Component& component);    // created, then enabled, as far as it is due
    static void Sleep(Component& component);   // disabled
    static void EndCalls(Component& component);
};
}  // namespace engine
