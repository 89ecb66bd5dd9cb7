#pragma once
#include "core/game_log.h"
#include "engine/base/text.h"

/// The framework's log for this folder: lines are only put together while it is on.
namespace ZQ::Network {

template <class... T>
void LogLine(std::string_view format, const T&... values) {
    if (Utility::GameLog::enabled()) Utility::GameLog::Log(engine::Print(format, values...));
}
template <class... T>
void LogFault(std::string_view format, const T&... values) {
    if (Utility::GameLog::enabled()) Utility::GameLog::LogError(engine::Print(format, values...));
}

}  // namespace ZQ::Network
