#pragma once
#include <atomic>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/log.h"
#include "engine/scene/component.h"

/// The framework's log, with one switch for all of it, and the error reports.
/// While reports are on, each error, assertion and exception of the main thread is posted to the endpoint as the form
/// field "error_info": the last eight texts are not repeated, and a run sends at most a hundred.
/// Threads: logging from any; everything else on the main thread.
/// Example:
///     GameLog::Log("9.luaUpdater.newVersionAvailable:True");
///     GameLog::LogError("UIManager", "no panel \"bag\"");      // with a tag
namespace ZQ::Utility {

/// Carries the posts of the error reports.
class LogHostObject : public engine::Component {};

class GameLog {
public:
    static void Log(std::string_view msg) { Write(engine::LogLevel::Info, msg); }
    static void LogWarning(std::string_view msg) { Write(engine::LogLevel::Warning, msg); }
    static void LogError(std::string_view msg) { Write(engine::LogLevel::Error, msg); }
    static void Log(std::string_view tag, std::string_view msg) { Write(engine::LogLevel::Info, tag, msg); }
    static void LogWarning(std::string_view tag, std::string_view msg) { Write(engine::LogLevel::Warning, tag, msg); }
    static void LogError(std::string_view tag, std::string_view msg) { Write(engine::LogLevel::Error, tag, msg); }
    /// With the scripts' stack when it is a script's error.
    static void LogException(const std::exception& exc);

    static bool enabled() { return _enabled; }
    static void SetEnabled(bool enabled);
    static void SetErrorReportUrl(const std::string& url) { sendUrl = url; }
    static bool sendErrorReport() { return reportOn; }
    static void SetSendErrorReport(bool send);
    /// At the start, and again when the reporting changes.
    static void InitLog(bool open, bool upmsg, const std::string& upurl);

    static inline std::string playerInfo = "Unknown player";

private:
    static void Write(engine::LogLevel level, std::string_view msg);
    static void Write(engine::LogLevel level, std::string_view tag, std::string_view msg);
    static void Report(const engine::LogLine& line);
    static engine::Routine SendErrorInfo(std::string info);

    static inline std::atomic<bool> _enabled = true;
    static inline bool reportOn = false;
    static inline int hook_ = 0;
    static inline std::string sendUrl, systemInfo;
    static inline engine::Ref<LogHostObject> logHost;
    static inline std::vector<std::string> lastMsg;
    static inline int idx = 0;
    static constexpr int listMax = 8, MaxNum = 100;
};
}  // namespace ZQ::Utility
