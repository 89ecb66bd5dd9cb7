/*
 * Passes a message on to the scripts through one of two functions, each looked up at its first use
 * and kept; a function that isn't found is looked up again with the next message.
 */
#include "core/lua_command.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/lua_manager.h"
#include "engine/script/convert.h"
#include "engine/script/describe.h"
#include "engine/script/pb/pb.h"

namespace ZQ::Command {

void LuaCommand::Execute(Core::IMessage& note) {
    static engine::LuaFunction onMessageOld, onMessageNew;
    if (!Mgr::LuaResManager::initialized || note.callFromLua()) return;
    auto* message = dynamic_cast<Core::Message*>(&note);
    Mgr::LuaManager* lua = AppFacade::luaManager();
    if (!message || !lua) return;
    // -1 marks a value body; a size of 0 is still a packet.
    bool raw = message->bodySize() != -1;
    engine::LuaFunction& function = raw ? onMessageNew : onMessageOld;
    if (!function) function = lua->GetFunction(raw ? "zq.onMessageNew" : "zq.onMessageOld");
    if (!function) return;
    try {
        if (!raw) return function.Call(message->name(), message->body());
        // Declared outside the `if` so that it lasts through the call; it ends with the block,
        // also when the script throws.
        std::optional<engine::LentRange> lent;
        if (message->lent())
            lent.emplace(lua->lua()->State(), message->pbody(), size_t(std::max(0, message->bodySize())));
        function.Call(message->name(), message->pbody(), message->bodySize(), message->cmdId());
    } catch (const engine::ScriptError& error) {
        Utility::GameLog::LogException(error);
    }
}

DESCRIBE(LuaCommand) {
    type.Base<Core::ICommand>();
}
}  // namespace ZQ::Command
