#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "engine/base/text.h"

/// The engine's log: one stream of levelled lines with listeners.
/// Threads: every function may be called from any thread; listeners run on the caller's thread, one at a time.
/// Example: Warn("{}:{}: no component type \"{}\"; left out", file, line, name);
namespace engine {

enum class LogLevel { Info, Warning, Error, Assert, Exception };

struct LogLine {
    LogLevel level;
    std::string text;
    std::string trace;  // a script's or a report's stack; empty when there is none
    bool mainThread;
    int times = 1;  // equal ones by now, without a pause of two seconds

    /// What comes in each frame is worth the first line, the 10th, the 100th...
    bool IsNews() const;
    /// With the number of times.
    std::string Shown() const;
};

/// Writes one finished line.
void LogWrite(LogLevel level, std::string text, std::string trace = {});

/// `{}` stands for the next value; a format that doesn't fit is printed as it is.
template <class... T>
void Log(std::string_view format, const T&... values) {
    LogWrite(LogLevel::Info, Print(format, values...));
}
template <class... T>
void Warn(std::string_view format, const T&... values) {
    LogWrite(LogLevel::Warning, Print(format, values...));
}
template <class... T>
void Error(std::string_view format, const T&... values) {
    LogWrite(LogLevel::Error, Print(format, values...));
}

/// Listeners get every line in order; the id removes one. A line logged inside a listener goes to standard error only.
int AddLogListener(std::function<void(const LogLine&)> listener);
void RemoveLogListener(int id);

/// Whether lines also go to standard error (they do at first).
void LogToConsole(bool on);

/// Marks the calling thread as the main one, which `mainThread` of a line and `OnMainThread` tell apart.
void MarkMainThread();
bool OnMainThread();

[[noreturn]] void EnsureFailed(const char* file, int line, const char* condition, const std::string& text);
}  // namespace engine

/// Guards what only a mistake of ours can cause, in release builds too: prints a report and ends the program.
/// Never use it on what a script, a file or a peer can cause. Example: ENSURE(i < size, "layer {} of {}", i, size);
#define ENSURE(condition, ...)                                                                       \
    do {                                                                                             \
        if (!(condition)) [[unlikely]]                                                               \
            ::engine::EnsureFailed(__FILE__, __LINE__, #condition, ::engine::Print("" __VA_ARGS__)); \
    } while (false)
