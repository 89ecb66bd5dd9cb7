#pragma once
#include <string>

#include "engine/base/log.h"

/// Where the whole log would be too much for who sits at the terminal.
/// Threads: any.
/// Example: LogToFile("run-data/client.log"); TellTerminal(LogLevel::Info, "There is no sound card.");
namespace engine {

/// From now on standard error is this file, to which everything is added, other libraries' words too. On the terminal stay
/// warnings, errors and what is told. Without a name all is as before. False when the file can't be opened.
bool LogToFile(const std::string& file);

/// A line of the log that stays on the terminal, whatever its level.
void TellTerminal(LogLevel level, std::string text);
}  // namespace engine
