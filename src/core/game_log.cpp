/*
 * Passes log lines to the engine while the switch is on, and turns serious lines of the main
 * thread into posts to a server. With reports on, an engine listener hands lines to Report, which
 * filters them and starts SendErrorInfo as a routine on logHost. Nothing is posted until InitLog
 * has made that host and an address is set.
 */
#include "core/game_log.h"

#include <algorithm>

#include "engine/http/http.h"
#include "engine/phone/device.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {
using engine::LogLevel;

void GameLog::Write(LogLevel level, std::string_view msg) {
    if (_enabled) engine::LogWrite(level, std::string(msg));
}
void GameLog::Write(LogLevel level, std::string_view tag, std::string_view msg) {
    if (_enabled) engine::LogWrite(level, engine::Print("{}: {}", tag, msg));
}
void GameLog::LogException(const std::exception& exc) {
    if (_enabled) engine::LogException(exc);
}

void GameLog::SetEnabled(bool enabled) {
    // A mark that stands out where lines begin or end to be missing; otherwise a line like any other.
    const LogLevel level = enabled == _enabled ? LogLevel::Info : LogLevel::Error;
    // Sent straight to the engine, since Write would drop the line while the log is off.
    engine::LogWrite(level, engine::Print("GameLog.enabled==={}", enabled ? "True" : "False"));
    _enabled = enabled;
}

void GameLog::SetSendErrorReport(bool send) {
    if (send == reportOn) return;
    reportOn = send;
    if (send) {
        hook_ = engine::AddLogListener([](const engine::LogLine& line) {
            // lastMsg and idx have no lock, so lines from other threads stay out.
            if (line.mainThread) Report(line);
        });
        systemInfo =
            engine::Print("{} # {} # {}", engine::Device::Model(), engine::Device::Name(), engine::Device::System());
    } else {
        engine::RemoveLogListener(hook_);
        systemInfo.clear();
    }
}

void GameLog::InitLog(bool open, bool upmsg, const std::string& upurl) {
    SetSendErrorReport(upmsg);
    SetEnabled(open);
    SetErrorReportUrl(upurl);
    if (upmsg) Log("开启日志上报");
    if (logHost) return;
    engine::SceneObject* home = engine::World::Current().NewObject("logObj");
    home->KeepAcrossScenes();
    logHost = home->AddComponent<LogHostObject>();
}

void GameLog::Report(const engine::LogLine& line) {
    bool serious = line.level == LogLevel::Error || line.level == LogLevel::Assert || line.level == LogLevel::Exception;
    if (sendUrl.empty() || !serious || !logHost || idx >= MaxNum) return;
    if (std::find(lastMsg.begin(), lastMsg.end(), line.text) != lastMsg.end()) return;
    // lastMsg serves as a ring: the texts with idx 0 to 7 are appended, then idx 8 overwrites slot
    // 0, the oldest, and idx 9 slot 1.
    if (lastMsg.size() < listMax)
        lastMsg.push_back(line.text);
    else
        lastMsg[size_t(idx % listMax)] = line.text;
    ++idx;
    std::string info = engine::Print("\r\n\r\n{}\r\n{}\r\nVersion:{}\r\n{}\r\n{}\r\n{}", systemInfo, playerInfo,
                                     engine::Device::ApplicationVersion(), line.text, line.trace, std::string(51, '-'));
    // The routine goes on after this call has returned, so it must own the text; hence the
    // parameter by value and the move.
    logHost->StartRoutine(SendErrorInfo(std::move(info)));
}

engine::Routine GameLog::SendErrorInfo(std::string info) {
    engine::HttpRequest request(sendUrl, "POST");
    request.form = {{"error_info", info}};
    request.headers = {{"Content-Type", "application/x-www-form-urlencoded;charset=utf-8"}};
    request.totalSeconds = 5;
    auto transfer = engine::Http::Send(request);
    // Capturing by reference works because transfer lives in the routine's frame for as long as
    // the wait lasts.
    auto answered = [&transfer] { return transfer->IsDone(); };
    co_await engine::Until(answered);
    engine::Log("错误日志上传 {}", transfer->Error().empty() ? "success" : transfer->Error());
}

DESCRIBE(LogHostObject) {
    type.Base<engine::Component>();
}
}  // namespace ZQ::Utility

GROWS(ZQ::Utility::GameLog::lastMsg);
