#pragma once
#include "engine/scene/routine.h"
#include "engine/script/convert.h"

/// Routines as results of described methods: scripts wait for them, or start them on a component.
template <>
struct engine::Convert<engine::Routine> {
    static const char* Name() { return "routine"; }
    static void Push(lua_State* L, const Routine& routine) {
        Convert<Ptr<Steppable>>::Push(L, routine.KeepOwner().Shared());
    }
};
