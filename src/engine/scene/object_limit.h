#pragma once
#include "engine/base/text.h"
#include "engine/script/script_ref.h"

namespace engine {

/// To be asked before objects are made. Copies that make copies double with each frame: their maker gets an error while
/// there is memory left.
inline void EnsureFewObjects() {
    constexpr size_t most = 1'000'000;  // with their components
    if (LiveObjectCount() < most) return;
    throw ScriptError(
        Print("there are {} objects already, and no more are made: something makes them without end", most));
}
}  // namespace engine
