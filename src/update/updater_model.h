#pragma once
#include <string>

#include "engine/base/object.h"
#include "engine/script/value.h"

/// What the updaters tell, and what the launcher makes of it. The updaters never touch the screen: they report to a
/// model, which turns the reports into texts and a progress that the screen reads every frame. Threads: main thread.
/// Example:
///     model->UpdateLoadingProgress(3, 16, "扬帆起航...");
///     model->ReportError(UpdaterErrorType::ParseException, file, error.what());      // a red line on the screen
namespace ZQ::Mgr {
class InitSceneUIManager;
}

enum class UpdaterStage {
    UpdaterInitializing,
    LuaUpdating,
    ResUpdating,
    Finished,
    PreLoading,
    PreLoadingFinished,
};
enum class UpdaterMessage {
    NewPkgVersion,
    NewLuaVersion,
    NewResVersion,
    LocalFileVerify,
    StartDownload,
    StartPatch,
    VerifyFault,
};
enum class UpdaterErrorType { WebRequestError, FileException, ParseException, VerifyFault };

class UpdaterModel : public engine::Counted {
public:
    UpdaterStage stage = UpdaterStage::UpdaterInitializing;
    virtual void PushMessage(UpdaterMessage message, const engine::Value& object);
    virtual void ReportError(UpdaterErrorType type, const std::string& file, const std::string& error);
    virtual void ChangeStage(UpdaterStage stage);
};

/// The launcher screen's.
class UpdaterUIModel final : public UpdaterModel {
public:
    engine::Ref<ZQ::Mgr::InitSceneUIManager> initSceneUIManager;

    double totalSize = 0;  // of the download in bytes, or the number of files to apply
    std::string version;   // the scripts' own
    float lastTime = 0;    // of the last sample of the speed
    double lastSize = 0;   // 0: no sample yet
    float interval = 1;    // seconds between two samples
    float averageSpeed = 0, costTime = 0;
    float luaSizeInTotal = 4;
    bool luaUpdaterAvailable = false, resUpdaterAvailable = false;
    bool showProcess = false;  // a download runs: the screen shows a percentage

    std::string importentMessage() const;  // the status line; a fixed one in review mode
    const std::string& message() const { return _message; }
    float progress() const { return _progress; }
    bool updateFlag() const { return _updateFlag; }
    const std::string& updateTime() const { return _updateTime; }
    const std::string& downloadTimeStr() const { return _downloadTimeStr; }
    const std::string& downloadSpeedStr() const { return _downloadSpeedStr; }
    float downloadSpeed() const { return _downloadSpeed; }

    void PushMessage(UpdaterMessage message, const engine::Value& object) override;
    void ReportError(UpdaterErrorType type, const std::string& file, const std::string& error) override;
    /// The player has answered: the status line is again what it was before the error, unless it has changed since.
    void ForgetError();
    void ChangeStage(UpdaterStage stage) override;
    void Reset();
    void UpdateDownloadProgress(double downloaded, int32_t done, int32_t total);
    void UpdateLoadingProgress(double current, double total, const std::string& tips);
    void ClearProcess();
    void UpdateProgress(float value);
    void UpdateApplyProgress(int32_t applied);
    void UpdateSVCProgress(float value);

private:
    std::string _importentMessage, _message, _updateTime, _downloadTimeStr, _downloadSpeedStr;
    std::string errorLine_, beforeError_;
    float _progress = 0, _downloadSpeed = 0;  // in kilobytes
    bool _updateFlag = false;
};
