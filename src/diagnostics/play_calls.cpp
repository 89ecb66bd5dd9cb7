#include "engine/scene/play_calls.h"

#include "engine/base/frame_samples.h"
#include "engine/script/describe.h"
#include "engine/script/guard.h"
#include "engine/script/interpreter.h"

/// `measure()` and `measured(file)` for play files: samples of the frames between them, as a file.
static int BeginMeasuring(lua_State*) {
    engine::FrameSamples::Begin();
    return 0;
}
static int EndMeasuring(lua_State* L) {
    return engine::detail::Guarded(
        L, [L] { return engine::detail::PushResult(L, engine::FrameSamples::End(engine::Read<std::string>(L, 1))); });
}
PLAY_CALLS(lua, world) {
    lua_pushcfunction(lua.State(), &BeginMeasuring);
    lua_setglobal(lua.State(), "measure");
    lua_pushcfunction(lua.State(), &EndMeasuring);
    lua_setglobal(lua.State(), "measured");
}
