#pragma once
#include "core/controller.h"
#include "engine/base/object.h"

/// What the application itself does for a message. Each is made anew for every message.
namespace ZQ::Core {
class FrameCounter;
}

namespace ZQ::Command {

/// "START_UP": makes the managers, in their order.
class StartUpCommand final : public Core::ICommand {
public:
    void Execute(Core::IMessage& message) override;
};

/// "ENTER_SCENE": the launch in the init scene, the scripts' scene view in every other one.
class EnterSceneCommand final : public Core::ICommand {
public:
    void Execute(Core::IMessage& message) override;
};

/// "showFPS": 0 hides the counter, 1 shows it, any other number with the device's data. Throws for what is no number.
class ShowFPSCommand final : public Core::ICommand {
public:
    void Execute(Core::IMessage& message) override;
    static engine::Ref<Core::FrameCounter> counter;
};
}  // namespace ZQ::Command
