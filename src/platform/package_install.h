#pragma once
#include <string>

#include "engine/scene/routine.h"
#include "ui/manager/message_box.h"

/// A newer package of the client itself: told to the player, fetched with its progress in the same box, and handed to
/// the phone's installer. What arrived stays: the next try goes on from there, as long as the server has that version.
/// A part of the game manager. Threads: main thread.
namespace ZQ::Mgr {

class PackageInstall {
public:
    virtual ~PackageInstall() = default;  // so its routines know whose part it is, and end with that
    /// True when the server has a newer one, which the player is then told.
    bool checkNewApk();
    void ShowDownloadMsg();
    /// Asks before the carrier's network is used.
    void ShowNetTypeMsg();
    engine::Routine DownloadAndInstallApk();
    /// The same told by others: whole percents, and the end.
    void ApkDownloadProgressChanged(int32_t percent, int64_t received, int64_t total);
    void ApkDownLoadCompleted(const std::string& error);

    engine::Ref<Panel::MessageBox> installApkUiView;
    engine::Ptr<engine::RoutineRun> installApkCor;

private:
    void Show(engine::Ptr<Panel::MessageBoxInfo> info);
    void Begin();
    void Install();
    static std::string LocalFile();
};
}  // namespace ZQ::Mgr
