#pragma once

/// Calls for play files (docs/play.md): Lua files that drive the real client. Each folder adds those whose ground it
/// lays:
///
///     PLAY_CALLS(lua, world) {
///         lua.Globals().Set("bundles", ...);                     // or
///         lua.DoString("function tap(what) press(what) frames(1) release() frames(1) end", "play");
///     }
///
/// Calls that let frames pass are written in Lua over `frames(n)`; C++ ones return within the frame.
namespace engine {

class Interpreter;
class World;

struct PlayCalls {
    using Add = void (*)(Interpreter& lua, World& world);
    explicit PlayCalls(Add add) : add(add), next(first) { first = this; }
    Add add;
    PlayCalls* next;
    static inline PlayCalls* first = nullptr;
};
}  // namespace engine

#define PLAY_CALLS_JOIN2(a, b) a##b
#define PLAY_CALLS_JOIN(a, b) PLAY_CALLS_JOIN2(a, b)
#define PLAY_CALLS_NUMBERED(lua, world, number)                                                               \
    static void PLAY_CALLS_JOIN(AddPlayCalls_, number)(::engine::Interpreter & lua, ::engine::World & world); \
    static ::engine::PlayCalls PLAY_CALLS_JOIN(playCalls_, number){&PLAY_CALLS_JOIN(AddPlayCalls_, number)};  \
    static void PLAY_CALLS_JOIN(AddPlayCalls_, number)([[maybe_unused]] ::engine::Interpreter & lua,          \
                                                       [[maybe_unused]] ::engine::World & world)
#define PLAY_CALLS(lua, world) PLAY_CALLS_NUMBERED(lua, world, __COUNTER__)
