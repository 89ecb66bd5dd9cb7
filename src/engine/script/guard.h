#pragma once
#include <exception>

#include "engine/base/object.h"
#include "engine/script/script_ref.h"

/// How C++ exceptions leave the functions that Lua calls: as script errors, raised after the handler has ended, so that
/// all destructors run. Scripts' own errors pass through; never write `catch (...)` around calls into Lua without
/// throwing on. Threads: the state's. Example:
///     static int ListScripts(lua_State* L) {
///         return detail::Guarded(L, [L] { return Push(L, names), 1; });
///     }
namespace engine::detail {

/// Pushes the text that scripts see, with the place of their call before it.
void PushError(lua_State* L, const std::exception& error);
/// Raises what was pushed.
int RaisePushed(lua_State* L);

struct Inside {
    explicit Inside(lua_State* L) : before(runningState) { runningState = L; }
    ~Inside() { runningState = before; }
    lua_State* before;
    CallScope scope;
};

template <class Body>
int Guarded(lua_State* L, Body&& body) {
    {
        Inside inside(L);
        try {
            return body();
        } catch (const std::exception& error) {
            PushError(L, error);
        }
    }
    return RaisePushed(L);
}
}  // namespace engine::detail
