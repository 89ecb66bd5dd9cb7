/*
 * Turns the updaters' reports into a status line, a progress and a download speed, which the
 * launcher screen reads through getters. The base model just logs errors and stores the stage; the
 * UI model keeps texts and numbers. StartDownload has to come before the first download report,
 * because totalSize is what sizes are capped at and divided by. lastSize is also a mark: at 0 the
 * next download report begins a new measurement of the speed. An error takes over the status line
 * until ForgetError or a later text replaces it.
 */
#include "update/updater_model.h"

#include <algorithm>
#include <cmath>

#include "core/game_const.h"
#include "core/utility/format.h"
#include "core/utility/putil_state.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/clock.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"

using ZQ::Const::LauncherText;
using ZQ::Utility::Format;
using ZQ::Utility::PUtilState;

// The names stand in the order of the enum's values, which serve as the index; clamping gives a
// number outside 0 to 3 the nearest name instead of reading past the array.
static const char* ErrorName(UpdaterErrorType type) {
    constexpr const char* names[] = {"WebRequestError", "FileException", "ParseException", "VerifyFault"};
    return names[std::clamp(int(type), 0, 3)];
}
// A key that LANGUAGES lacks gives an empty text, so a missing translation blanks the status line
// and stops nothing.
static std::string TextOrNothing(const char* key) {
    auto& texts = ZQ::Const::GameConst::LANGUAGES;
    auto found = texts.find(key);
    return found == texts.end() ? std::string() : found->second;
}
/// A part of a whole of unknown size counts as nothing.
static float Share(double part, double whole) {
    // 3 of 16 gives 0.1875 and 20 of 16 is held at 1. With a whole of 0 nothing is divided: a part
    // above 0 gives 1, and a part of 0 gives 0.
    return whole > 0 ? float(std::clamp(part / whole, 0.0, 1.0)) : part > 0 ? 1.0f : 0.0f;
}

void UpdaterModel::PushMessage(UpdaterMessage, const engine::Value&) {}
void UpdaterModel::ReportError(UpdaterErrorType type, const std::string& file, const std::string& error) {
    engine::Error("{}: {}\n{}", ErrorName(type), file, error);
}
void UpdaterModel::ChangeStage(UpdaterStage next) {
    stage = next;
}

std::string UpdaterUIModel::importentMessage() const {
    // The flag is asked at each read, so _importentMessage is still kept up underneath and shows
    // as soon as the flag is off.
    return LauncherText(PUtilState::iosIsInShenHe ? PUtilState::getSHLoadingStr() : _importentMessage);
}

// StartDownload sets the total and leaves the text alone; the three messages about new versions
// change nothing here.
void UpdaterUIModel::PushMessage(UpdaterMessage message, const engine::Value& object) {
    if (message == UpdaterMessage::LocalFileVerify)
        _importentMessage = Format(TextOrNothing("MSG_VERTIFY_LOCAL_FILE"), object);
    else if (message == UpdaterMessage::StartDownload)
        totalSize = object.Number();
    else if (message == UpdaterMessage::StartPatch)
        _importentMessage = Format(TextOrNothing("MSG_START_PATCH"));
    else if (message == UpdaterMessage::VerifyFault)
        _importentMessage = Format(TextOrNothing("MSG_VERIFY_FAULT"), object);
}

/// Without folders and query: "list.json" of "http://host/cfg/list.json?v=2". Players needn't read the rest.
static std::string ShortName(const std::string& file) {
    return engine::NameOf(file.substr(0, std::min(file.find('?'), file.find_last_not_of('/') + 1)));
}

void UpdaterUIModel::ReportError(UpdaterErrorType type, const std::string& file, const std::string& error) {
    UpdaterModel::ReportError(type, file, error);
    _message.clear();
    _updateTime.clear();
    // When a second error follows the first, the status line still equals errorLine_, so
    // beforeError_ keeps the text from before both.
    if (_importentMessage != errorLine_) beforeError_ = _importentMessage;
    const std::string name = ShortName(file);
    // The same text goes into both fields, since ForgetError tells by comparing them whether the
    // error is still showing. An empty file name is never searched for in the error.
    _importentMessage = errorLine_ = Format("<color=red>{0}({1}):{2}</color>\n", ErrorName(type), name,
                                            file.empty() ? error : engine::Replace(error, file, name));
}
void UpdaterUIModel::ForgetError() {
    if (_importentMessage == errorLine_) _importentMessage = beforeError_;
}

// Stages without a text here, such as LuaUpdating, leave the status line as it was.
void UpdaterUIModel::ChangeStage(UpdaterStage next) {
    lastSize = 0;
    _message.clear();
    if (next == UpdaterStage::UpdaterInitializing) _importentMessage = TextOrNothing("STAGE_INITIALIZING");
    if (next == UpdaterStage::PreLoading) _importentMessage = TextOrNothing("STAGE_PRELOADING");
    if (next == UpdaterStage::PreLoadingFinished) _importentMessage = TextOrNothing("STAGE_PRELOADFINISHED");
}

// totalSize and the status line stay; whoever starts another download has to announce its size
// anew.
void UpdaterUIModel::Reset() {
    _progress = _downloadSpeed = 0;
    lastSize = 0;
}

// The two file counts go into the text alone; progress is reckoned from bytes.
void UpdaterUIModel::UpdateDownloadProgress(double downloaded, int32_t done, int32_t total) {
    showProcess = true;
    // More bytes than announced count as the announced size, so the text never shows more than the
    // total.
    const double size = std::min(downloaded, totalSize);
    const float now = float(engine::Clock::Current().time);
    // The first report has nothing to compare with and just sets the starting point. While the
    // size is still 0 this repeats, so the wait for the first byte doesn't lower the speed.
    if (lastSize == 0) {
        _downloadSpeed = averageSpeed = 0;
        lastSize = size;
        lastTime = now;
    } else if (now - lastTime >= interval) {
        // These are the kilobytes since the last sample, not per second; the division by costTime
        // below makes them so. 3 MB in 1.5 seconds give 3072 here and an average of 2048, shown as
        // "2MB". An interval above 0 keeps costTime from being 0.
        _downloadSpeed = float((size - lastSize) / 1024);
        lastSize = size;
        costTime = now - lastTime;
        averageSpeed = _downloadSpeed / costTime;
        lastTime = now;
    }
    _updateFlag = true;
    // Between samples the old speed would stand, so a finished download sets it to 0 itself.
    if (size >= totalSize) _downloadSpeed = averageSpeed = 0;
    _progress = Share(size, totalSize);
    // During a preload the progress and speed are kept up, but the status line keeps its text.
    if (PUtilState::isPreLoad) return;

    auto sizeText = [](double bytes) {
        // Whole numbers, rounded down: 1572864 bytes show as "1MB", and exactly 1048576 still as
        // "1024KB".
        return bytes > 1048576 ? Format("{0}MB", int64_t(bytes / 1048576)) : Format("{0}KB", int64_t(bytes / 1024));
    };
    // averageSpeed is in kilobytes per second, so 1024 is where megabytes begin.
    const std::string speed = averageSpeed >= 1024 ? Format("{0}MB", int64_t(averageSpeed / 1024))
                              : averageSpeed > 0   ? Format("{0}KB", int64_t(averageSpeed))
                                                   : "0KB";
    _importentMessage = Format(LauncherText("资源更新中 已下载大小{0}/{1} 速度{2}/s 文件个数：{3}/{4}个"),
                               sizeText(size), sizeText(totalSize), speed, done, total);
}

void UpdaterUIModel::UpdateLoadingProgress(double current, double total, const std::string& tips) {
    showProcess = false;
    _importentMessage = tips;
    _updateFlag = true;
    _progress = Share(current, total);
}
void UpdaterUIModel::ClearProcess() {
    _updateFlag = false;
    _downloadTimeStr.clear();
}
void UpdaterUIModel::UpdateProgress(float value) {
    // Capped at the top alone: 1.2 becomes 1, while a value below 0 is stored as given.
    _progress = std::min(1.0f, value);
}
void UpdaterUIModel::UpdateApplyProgress(int32_t applied) {
    _updateFlag = false;
    _message.clear();
    // Here totalSize must be the number of files and no longer the bytes from StartDownload: 50 of
    // 200 files give 0.25.
    _progress = Share(applied, totalSize);
}
void UpdaterUIModel::UpdateSVCProgress(float value) {
    _importentMessage = "即将开始你的征程，为了战士的荣耀";
    UpdateProgress(value);
}

DESCRIBE(UpdaterStage) {
    type.Value("UpdaterInitializing", UpdaterStage::UpdaterInitializing);
    type.Value("LuaUpdating", UpdaterStage::LuaUpdating);
    type.Value("ResUpdating", UpdaterStage::ResUpdating);
    type.Value("Finished", UpdaterStage::Finished);
    type.Value("PreLoading", UpdaterStage::PreLoading);
    type.Value("PreLoadingFinished", UpdaterStage::PreLoadingFinished);
}
DESCRIBE(UpdaterMessage) {
    type.Value("NewPkgVersion", UpdaterMessage::NewPkgVersion);
    type.Value("NewLuaVersion", UpdaterMessage::NewLuaVersion);
    type.Value("NewResVersion", UpdaterMessage::NewResVersion);
    type.Value("LocalFileVerify", UpdaterMessage::LocalFileVerify);
    type.Value("StartDownload", UpdaterMessage::StartDownload);
    type.Value("StartPatch", UpdaterMessage::StartPatch);
    type.Value("VerifyFault", UpdaterMessage::VerifyFault);
}
DESCRIBE(UpdaterErrorType) {
    type.Value("WebRequestError", UpdaterErrorType::WebRequestError);
    type.Value("FileException", UpdaterErrorType::FileException);
    type.Value("ParseException", UpdaterErrorType::ParseException);
    type.Value("VerifyFault", UpdaterErrorType::VerifyFault);
}
DESCRIBE(UpdaterModel) {
    type.Base<engine::Counted>();
    type.Summary("What the updaters tell about their work; this one only logs errors.");
    type.Constructor<>();
    type.States<&UpdaterModel::stage>();
    type.Methods<&UpdaterModel::PushMessage, &UpdaterModel::ReportError, &UpdaterModel::ChangeStage>();
}
// PushMessage, ReportError and ChangeStage are described with the base and reach the overrides
// here, as they are virtual.
DESCRIBE(UpdaterUIModel) {
    type.Base<UpdaterModel>();
    type.Summary("Texts and progress of the launcher screen.");
    type.Constructor<>();
    type.States<&UpdaterUIModel::initSceneUIManager, &UpdaterUIModel::totalSize, &UpdaterUIModel::version,
                &UpdaterUIModel::lastTime, &UpdaterUIModel::lastSize, &UpdaterUIModel::interval,
                &UpdaterUIModel::averageSpeed, &UpdaterUIModel::costTime, &UpdaterUIModel::luaSizeInTotal,
                &UpdaterUIModel::luaUpdaterAvailable, &UpdaterUIModel::resUpdaterAvailable,
                &UpdaterUIModel::showProcess>();
    type.Properties<&UpdaterUIModel::importentMessage, &UpdaterUIModel::message, &UpdaterUIModel::progress,
                    &UpdaterUIModel::updateFlag, &UpdaterUIModel::updateTime, &UpdaterUIModel::downloadTimeStr,
                    &UpdaterUIModel::downloadSpeedStr, &UpdaterUIModel::downloadSpeed>();
    type.Methods<&UpdaterUIModel::Reset, &UpdaterUIModel::UpdateDownloadProgress,
                 &UpdaterUIModel::UpdateLoadingProgress, &UpdaterUIModel::ClearProcess, &UpdaterUIModel::UpdateProgress,
                 &UpdaterUIModel::UpdateApplyProgress, &UpdaterUIModel::UpdateSVCProgress>();
}
