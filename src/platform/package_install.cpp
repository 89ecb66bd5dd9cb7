#include "platform/package_install.h"

#include <algorithm>

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/http/http.h"
#include "platform/device_info.h"
#include "platform/game_manager.h"
#include "platform/init_scene_ui_manager.h"

namespace ZQ::Mgr {
using Panel::MessageBoxInfo;
using Utility::DeviceInfo;
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;
using Utility::PUtil;

static constexpr const char* title = "提示";
static constexpr const char* loading = "新版本安装包下载中\n请勿关闭游戏...";
static constexpr const char* versionPreference = "apkDownload_v";  // whose file is being fetched

std::string PackageInstall::LocalFile() {
    return Format("{0}/keldrumvan.apk", engine::TheFolders().data);
}

bool PackageInstall::checkNewApk() {
    if (!PUtil::enableUpdater || !PUtil::HasNewApk()) return false;
    ShowDownloadMsg();
    return true;
}

void PackageInstall::Show(engine::Ptr<MessageBoxInfo> info) {
    if (installApkUiView)
        installApkUiView->SetMessageBoxInfo(std::move(info));
    else
        installApkUiView = InitSceneUIManager::NewBox(std::move(info));
}
void PackageInstall::ShowDownloadMsg() {
    Panel::UIAction load = [this](Core::UIView*) { DeviceInfo::GetNetWorkType() == 1 ? Begin() : ShowNetTypeMsg(); };
    Show(MessageBoxInfo::GetMessageInfo(title, "检测到全新版本, 请下载并安装新版本后再进行游戏", "点击下载", load,
                                        nullptr));
}
void PackageInstall::ShowNetTypeMsg() {
    Panel::UIAction back = [this](Core::UIView*) { ShowDownloadMsg(); }, load = [this](Core::UIView*) { Begin(); };
    const std::string text =
        Format(Const::LauncherText("检测到当前网络不是wifi\n是否继续下载(下载将消耗{0}MB流量)"), PUtil::apkSize);
    Show(MessageBoxInfo::GetMessageInfo(title, text, "取消", back, "下载", load, nullptr));
}

void PackageInstall::Begin() {
    if (installApkCor && !installApkCor->Done()) return;
    if (installApkUiView) installApkUiView->ShowHideBtn(false);
    installApkCor = AppFacade::gameManager()->StartRoutine(DownloadAndInstallApk());
}

engine::Routine PackageInstall::DownloadAndInstallApk() {
    const std::string address = PUtil::apkDownloadUrl, file = LocalFile();
    GameLog::Log("apk下载地址:" + address + ",保存路径：" + file);
    const std::string known = PrefsUtil::GetString(versionPreference, "UNKNOW");
    GameLog::Log("apkDownload_v=" + known + ",PUtil.apkVersion=" + PUtil::apkVersion);
    if (known != PUtil::apkVersion && PUtil::CheckFileExit(file)) {
        GameLog::Log("不是断点续传,删除本地apk");
        engine::Delete(file);
    }
    PrefsUtil::SetString(versionPreference, PUtil::apkVersion);

    auto head = engine::Http::Send(engine::HttpRequest(address, "HEAD"));
    auto asked = engine::Http::Arrival(head);
    co_await asked;
    int64_t total = 0;
    if (!head->Error().empty() || !engine::Parse(head->Header("Content-Length"), total) || total <= 0) {
        GameLog::LogError("获取下载的文件大小失败");
        ShowDownloadMsg();  // the player may try again
        co_return;
    }
    if (engine::FileSize(file) > total) engine::Delete(file);  // no beginning of this package
    const int64_t offset = engine::FileSize(file);
    if (offset < total) {
        engine::HttpRequest request(address);
        request.saveTo = file;
        request.append = true;
        request.rangeFrom = offset;
        request.answerSeconds = request.stallSeconds = 30;
        auto load = engine::Http::Send(std::move(request));
        for (bool done = false; !done;) {
            done = load->IsDone();  // told once more when all is there
            const double there = double(load->Received() + offset);
            if (installApkUiView) {
                installApkUiView->RefreshContenet(
                    Format("{0}{1:N2}%", Const::LauncherText(loading), there / double(total) * 100));
                installApkUiView->SetProgressBarInfo(
                    float(there / double(total)),
                    Format("{0:N2}MB/{1:N2}MB", there / 1048576, double(total) / 1048576));
            }
            if (!done) co_await engine::NextFrame();
        }
        if (load->Error().empty() && engine::FileSize(file) != total) engine::Delete(file);
        if (!load->Error().empty() || engine::FileSize(file) != total) {
            GameLog::LogError("下载失败" + load->Error());
            ShowDownloadMsg();
            co_return;
        }
    }
    Install();
}

void PackageInstall::Install() {
    GameLog::Log("强更下载成功, 拉起安装");
    if (installApkUiView) installApkUiView->RefreshContenet("下载成功,正在安装(此过程不消耗流量)");
    DeviceInfo::InstallApk(LocalFile());
}

void PackageInstall::ApkDownloadProgressChanged(int32_t percent, int64_t received, int64_t total) {
    if (!installApkUiView) return;
    installApkUiView->RefreshContenet(percent > 0 ? Format("{0}{1}%", Const::LauncherText(loading), percent) : loading);
    installApkUiView->SetProgressBarInfo(
        std::min(1.0f, float(percent) / 100),
        Format("{0:N2}MB/{1:N2}MB", double(received) / 1048576, double(total) / 1048576));
}
void PackageInstall::ApkDownLoadCompleted(const std::string& error) {
    if (error.empty()) return Install();
    GameLog::LogError("下载失败" + error);
}
}  // namespace ZQ::Mgr
