#pragma once
#include "core/controller.h"

namespace ZQ::Command {

/// All names that the scripts registered: zq.onMessageOld(name, body), and zq.onMessageNew(name, address, size,
/// command) for packets, whose bytes the scripts may read until they return. Nothing happens before the scripts run,
/// nor with what they sent by `LuaSendMessageCommand`. Their errors are logged.
class LuaCommand final : public Core::ICommand {
public:
    void Execute(Core::IMessage& message) override;
};
}  // namespace ZQ::Command
