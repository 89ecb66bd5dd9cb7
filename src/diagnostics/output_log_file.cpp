#include "diagnostics/output_log_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <ctime>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/http/http.h"
#include "engine/phone/device.h"
#include "engine/scene/convert_routine.h"
#include "engine/script/describe.h"

using engine::LogLevel;
using ZQ::Utility::Format;
using ZQ::Utility::GameLog;

static std::string LocalTime(time_t time, const char* form) {
    tm local{};
    localtime_r(&time, &local);
    char text[32];
    return {text, std::strftime(text, sizeof text, form, &local)};
}

/// Nothing of a line is lost when the program ends right after it.
static bool WriteAll(int file, std::string_view text) {
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        text.remove_prefix(size_t(written));
    }
    return true;
}

engine::Ptr<OutputLogFile> OutputLogFile::instance() {
    static engine::Ptr<OutputLogFile> one = engine::Make<OutputLogFile>();
    return one;
}

std::string OutputLogFile::GetName(int type) {
    static const std::string day = LocalTime(time(nullptr), "%Y%m%d");  // of the whole run
    const char* kind = type == last ? "last_" : type == current ? (isTemp ? "temp_" : "") : nullptr;
    return kind ? engine::Print("{}/log/outLog_{}{}.log", engine::TheFolders().data, kind, day) : std::string();
}

// --- recording ------------------------------------------------------------------------------------------------------

/// Both ends of a record stand in it, whatever the game's own parts may tell (GameLog).
void OutputLogFile::SetRecordLogFile(bool record) {
    if (record == isRecord) return;
    if (record) {
        isRecord = Start();
        if (isRecord) engine::Log("Start record log file.");
    } else {
        isRecord = false;
        engine::Log("Stop record log file.");
        Stop();
    }
}

bool OutputLogFile::Start() {
    const std::string path = GetName(current);
    engine::MakeFolders(engine::FolderOf(path));
    file = open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644);
    const std::string mark = engine::FileSize(path) == 0 ? "\xEF\xBB\xBF" : "";
    const std::string system =
        engine::Print("{} # {} # {}", engine::Device::Model(), engine::Device::Name(), engine::Device::System());
    if (file < 0 || !WriteAll(file, mark + "System Info： " + system + "\n")) {
        GameLog::Log(Format("{0}: {1}", path, std::strerror(errno)));
        Stop();
        return false;
    }
    lastLine_.clear();
    hook_ = engine::AddLogListener(&OutputLog);
    return true;
}

void OutputLogFile::Stop() {
    engine::RemoveLogListener(hook_);
    if (file >= 0) close(file);
    file = -1;
}

void OutputLogFile::OutputLog(const engine::LogLine& line) {
    const char* type = line.level == LogLevel::Info        ? "] [Log] : "
                       : line.level == LogLevel::Error     ? "] [Error] : "
                       : line.level == LogLevel::Exception ? "] [Exception] : "
                                                           : nullptr;
    if (!line.mainThread || !type || strcasestr(line.text.c_str(), "sending message header failed")) return;
    static time_t second = 0;
    static std::string stamp, text;
    text.assign(type).append(line.text);
    times_ = text == lastLine_ ? times_ + 1 : 1;
    lastLine_ = text;
    if (times_ > 10) {
        engine::LogLine again{.level = line.level, .text = text, .mainThread = true, .times = times_};
        if (!again.IsNews()) return;
        text = again.Shown();
    }
    if (const time_t now = time(nullptr); now != second) stamp = LocalTime(second = now, "[%m/%d/%Y %H:%M:%S");
    text.insert(0, stamp) += '\n';
    if (line.level == LogLevel::Error && !line.trace.empty()) text.append(line.trace) += '\n';
    if (WriteAll(file, text)) return;
    // A full disk: the game goes on without its record.
    const std::string reason = std::strerror(errno);
    isRecord = false;
    Stop();
    engine::Warn("{}: {}; the log is no longer recorded", GetName(current), reason);
}

void OutputLogFile::TempToCurrent() {
    const std::string temporary = GetName(current);
    if (!isTemp) return;
    isTemp = false;
    if (!engine::FileExists(temporary)) return GameLog::Log("Cant find file: " + temporary);
    const std::string now = GetName(current), before = GetName(last);
    const bool record = isRecord;
    bool good = !engine::FileExists(now) || engine::MoveFile(now, before);
    if (good && record) SetRecordLogFile(false);
    good = good && (record ? engine::MoveFile(temporary, now) : engine::Delete(temporary));
    if (good) return SetRecordLogFile(record);
    const std::string reason = std::strerror(errno);
    SetRecordLogFile(false);
    GameLog::Log(Format("{0}: {1}", temporary, reason));
}

// --- sending --------------------------------------------------------------------------------------------------------

void OutputLogFile::StartUploadFile(int type) {
    if (auto* host = ZQ::FrameworkFacade::asyncManager()) host->StartRoutine(UploadFile(type));
}

engine::Routine OutputLogFile::UploadFile(int type) {
    const std::string path = GetName(type);
    if (path.empty()) {
        GameLog::Log("Log file type error");
        co_return;
    }
    const auto bytes = engine::ReadFile(path);
    if (!bytes) {
        GameLog::Log("Cant find file：" + path);
        co_return;
    }
    const std::string address = url.empty() ? ZQ::Utility::ClientSettings::Get().all["logs"]["address"].Text() : url;
    if (address.empty()) {
        GameLog::Log("Log flie upload failed: the settings name no address");
        co_return;
    }
    const std::string name = Format("Log_{0}_{1}.log", playerGBID, LocalTime(time(nullptr), "%m_%d_%Y_%H_%M_%S"));
    engine::HttpRequest request(address, "POST");
    request.stallSeconds = 30;
    request.parts = {{.name = "file", .data = *bytes, .fileName = name, .type = "application/octet-stream"}};
    const auto transfer = engine::Http::Send(std::move(request));
    auto arrival = engine::Http::Arrival(transfer);
    co_await arrival;
    GameLog::Log(transfer->Error().empty() ? Format("Log file upload complete: {0}", name)
                                           : "Log flie upload failed: " + transfer->Error());
}

DESCRIBE(OutputLogFile) {
    type.Summary("Copies the run's log into files, and sends them when asked.");
    type.Constant("last", OutputLogFile::last);
    type.Constant("current", OutputLogFile::current);
    type.StaticProperty<&OutputLogFile::instance>("instance");
    type.StaticProperty<&OutputLogFile::recordLogFile, &OutputLogFile::SetRecordLogFile>("recordLogFile");
    type.Statics<&OutputLogFile::playerGBID, &OutputLogFile::url, &OutputLogFile::TempToCurrent,
                 &OutputLogFile::GetName>();
    type.Methods<&OutputLogFile::StartUploadFile>();
}
