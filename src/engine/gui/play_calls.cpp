#include "engine/scene/play_calls.h"

#include "engine/gui/gui_layer.h"
#include "engine/gui/text_gui.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

/// `panels(what, row)` for play files: presses something on the developers' panels, if `what` is given, and answers
/// what they show then, as text_gui.h writes it. `panels({field, text})` writes into a field.
namespace engine {

template <class F>
static void BindGuiCall(lua_State* L, const char* name, F) {
    lua_pushcfunction(L, [](lua_State* L) {
        return detail::Guarded(L, [L] { return detail::PushResult(L, F()(Read<Rest>(L, 1))); });
    });
    lua_setglobal(L, name);
}
static TextGui& PlayedGui() {
    return World::Current().Get<GuiLayer>().Text();
}

PLAY_CALLS(lua, world) {
    lua_State* L = lua.State();
    BindGuiCall(L, "guipress", [](const Rest& rest) {
        PlayedGui().Press(rest.values.at(0).Text(), rest.values.at(1).Text());
        return true;
    });
    BindGuiCall(L, "guiwrite", [](const Rest& rest) {
        PlayedGui().Write(rest.values.at(0).Text(), rest.values.at(1).Text());
        return true;
    });
    BindGuiCall(L, "guitext", [](const Rest&) { return PlayedGui().text; });
    BindGuiCall(L, "guimissed", [](const Rest&) { return PlayedGui().missed; });
    lua.DoString(
        "function panels(what, row)\n"
        "  guitext()\n"
        "  if type(what) == 'table' then guiwrite(what[1], what[2]) elseif what then guipress(what, row or '') end\n"
        "  frames(1)\n"
        "  local missed = guimissed()\n"
        "  if missed ~= '' then error('no panel shows ' .. missed .. 'but\\n' .. guitext(), 2) end\n"
        "  frames(1)\n"
        "  return guitext()\n"
        "end",
        "play");
}
}  // namespace engine
