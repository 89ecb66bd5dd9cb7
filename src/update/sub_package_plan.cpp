#include <algorithm>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/phone/phone.h"
#include "platform/game_manager.h"
#include "update/patch_request.h"
#include "update/target_resources_updater.h"
#include "update/version_records.h"

/// Which sub-package comes next, and what of it is missing.
namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;
using Utility::PUtil;
using Utility::PVersion;

static constexpr const char* indexPreference = "TargetPackcgeMaxIndex";  // the highest one that is complete

static std::string ListName(int32_t index) {
    return Format("res_files_{0}.json", index);
}

// --- filters --------------------------------------------------------------------------------------------------------

FileList TargetResourcesUpdater::ClearAndGetDifFile(const FileList& list) {
    const int32_t complete = PrefsUtil::GetInt(indexPreference);
    FileList missing;
    for (auto& [name, info] : list.Snapshot()) {
        std::vector<std::string> parts = engine::Split(info.md5.value_or(""), '|');
        std::erase(parts, "");
        if (parts.empty()) continue;  // gone on the server
        int32_t package = 0;
        if (parts.size() > 1 && !engine::Parse(parts[1], package)) {
            GameLog::LogError(Format("{0}: \"{1}\" is no number of a sub-package", name, parts[1]));
            continue;
        }
        if (complete < package) continue;  // comes with its package
        if (JudgeResourcesHadAndClearNull(name, parts[0])) continue;
        const bool wanted = !PUtil::isPreLoad || std::ranges::any_of(PUtil::preUpdateRes, [&name = name](auto& piece) {
            return name.find(piece) != std::string::npos;
        });
        if (wanted) missing.Set(name, {parts[0], info.size});
    }
    GameLog::Log(
        Format("TargetResourcesUpdater ClearAndGetDifFile subIndex:{0} dic.count:{1}", complete, missing.Count()));
    return missing;
}

void TargetResourcesUpdater::ResetNewVersionState() {
    if (!PUtil::isBase) return;
    for (int32_t i = 1; i <= PUtil::smallPkgCount; ++i)
        Utility::Utils::DeletePath(engine::TheFolders().data + "/" + ListName(i));
    PrefsUtil::SetInt(indexPreference, 0);
}

int32_t TargetResourcesUpdater::GetDownloadSize(const FileList& list) const {
    int64_t size = 0;
    list.Each([&](const FileList::View& entry) { size += entry.size; });
    return int32_t(std::min<int64_t>(size, INT32_MAX));
}

// --- lists ----------------------------------------------------------------------------------------------------------

void TargetResourcesUpdater::RequestList(const std::string& jsonName) {
    const std::string address = Format("{0}{1}?v={2}", PUtil::targetABInfoPath, jsonName, PVersion::serverResVer);
    auto request = engine::Make<WebRequest>(address, 5);
    request->AddAction([alive = engine::Ptr<TargetResourcesUpdater>(this), request, jsonName] {
        alive->OnSubJsonAsyncLoaded(*request, jsonName);
    });
    request->Start();
    GameLog::Log("分包json下载, 下载好了再下载分包资源: url=" + address);
}

void TargetResourcesUpdater::OnSubJsonAsyncLoaded(WebRequest& request, const std::string& jsonName) {
    const bool arrived = request.state() == WebRequest::RequestState::Success;
    const std::string text = request.text().value_or("");
    request.Dispose();
    if (!arrived) {
        FrameworkFacade::asyncManager()->StartRoutine(AgainRequest(jsonName));
        return;
    }
    InitBaseSubData(text, jsonName);
    if (int32_t(serverJsonInfoDic.size()) != PUtil::smallPkgCount) return;
    DoSetBaseInfo();
    PUtil::targetSubpackcageJsonGetDone = true;
    double size = 0;
    for (auto& [name, bytes] : packcageTotalSizeDic) size += double(bytes);
    if (auto* game = AppFacade::gameManager(); game && double(game->GetAvailMemory()) < size) {
        GameLog::LogError("TargetResourcesUpdater Subpackcage Need extra Space!");
        PUtil::isAvailMemEnoughForTargetABs = false;
    }
    StartSmallBundlesDownload();
}

engine::Routine TargetResourcesUpdater::AgainRequest(std::string jsonName) {
    co_await engine::Seconds(1);
    if (engine::Phone::Current().reachability != 0) --reRequestNum;
    if (reRequestNum <= 0) co_return;
    GameLog::Log("TargetResourcesUpdater OnSubJsonAsyncLoaded download fail jsonName:" + PUtil::targetABInfoPath +
                 jsonName);
    RequestList(jsonName);
}

void TargetResourcesUpdater::InitBaseSubData(const std::string& text, const std::string& jsonName) {
    if (serverJsonInfoDic.count(jsonName)) return;
    const FileList list = FileList::FromServer(text, jsonName);
    float present = 0;
    int32_t count = 0;
    for (auto& [name, info] : list.Snapshot())
        if (JudgeResourcesHadAndClearNull(name, info.md5.value_or(""))) present += float(info.size), ++count;
    packcageTotalSizeDic[jsonName] = float(GetDownloadSize(list));
    packcageDownloadSizeDic[jsonName] = present;
    serverJsonInfoDic[jsonName] = list;
    GameLog::Log(Format("targetResourceUpdate jsonName:{0} realLocalDic.counr:{1} serverJsonInfoDic[jsonName].count{2}",
                        jsonName, count, list.Count()));
}

void TargetResourcesUpdater::DoSetBaseInfo() {
    if (PUtil::smallPkgCount < PUtil::targetABDownloadIndex) return;
    const std::string name = ListName(PUtil::targetABDownloadIndex);
    const auto held = serverJsonInfoDic.find(name);
    static const FileList none;
    const FileList& list = held == serverJsonInfoDic.end() ? none : held->second;
    if (auto size = packcageTotalSizeDic.find(name); size != packcageTotalSizeDic.end()) targetTotalSize = size->second;
    if (auto size = packcageDownloadSizeDic.find(name); size != packcageDownloadSizeDic.end()) {
        targetDownloadingSize = 0;
        targetDownloadSize = size->second;
        curMaxDownloadSize = size->second;
    }
    realDiffInfo.Clear();
    for (auto& [file, info] : list.Snapshot())
        if (!JudgeResourcesHadAndClearNull(file, info.md5.value_or(""))) realDiffInfo.Set(file, info);
    GameLog::Log(Format("TargetResourcesUpdater getdiffinfo jsonName:{0} realDiffInfo.counr:{1} diffInfo.count{2}",
                        name, realDiffInfo.Count(), list.Count()));
}

// --- start, pause, end ----------------------------------------------------------------------------------------------

void TargetResourcesUpdater::StartSmallBundlesDownload() {
    GameLog::Log(Format("targetSubpackcageJsonGetDone={0}, serverJsonInfoDic.Count={1}, PUtil.smallPkgCount={2}",
                        PUtil::targetSubpackcageJsonGetDone, serverJsonInfoDic.size(), PUtil::smallPkgCount));
    if (!PUtil::targetSubpackcageJsonGetDone && PUtil::enableUpdater &&
        int32_t(serverJsonInfoDic.size()) != PUtil::smallPkgCount) {
        for (int32_t i = 1; i <= PUtil::smallPkgCount; ++i) RequestList(ListName(i));
        return;
    }
    if (PUtil::smallPkgCount < PUtil::targetABDownloadIndex)
        return engine::Log("TargetResourcesUpdater StartSmallBundlesDownload 已下载完成");
    if (downloadStage == DownloadStage::Downloading)
        return engine::Log("TargetResourcesUpdater StartSmallBundlesDownload 重复开启下载");
    if (!HasWorker()) {
        ResetSpeed(Milliseconds());
        ending_ = false;
        thread = std::thread([this] { OnUpdate(); });
    }
    if (!targetCoroutine) targetCoroutine = StartDownLoadFile();
    if (!afterDownload) afterDownload = [this] { OnDownloadFinished(); };
    downloadStage = DownloadStage::Downloading;
    if (targetRun_) targetRun_->Stop();  // one that rests because the disk was full
    targetRun_ = FrameworkFacade::asyncManager()->StartRoutine(targetCoroutine);
}

engine::Routine TargetResourcesUpdater::StartDownLoadFile() {
    co_await engine::FrameEnd();
    if (PUtil::targetABDownloadIndex != 1) DoSetBaseInfo();
    ResetSpeed(Milliseconds());
    const std::vector<FileList::Entry> missing = realDiffInfo.Snapshot();
    for (auto& [name, info] : missing) {
        EnqueueThreadEvent(name, info, 5);
        do co_await engine::FrameEnd();
        while (!IsFileDownload(name));
    }
    co_await engine::FrameEnd();
    if (downloadFailList.Count() != 0)
        GameLog::Log(Format("TargetResourcesUpdater 分包下载失败Total Download Fail Count: {0} Current Index: {1}",
                            downloadFailList.Count(), PUtil::targetABDownloadIndex));
    {
        std::lock_guard guard(lock_curDownloadFileList_);
        curDownloadFileList.clear();
    }
    realDiffInfo.Clear();
    targetDownloadSize = targetDownloadingSize = curMaxDownloadSize = 0;
    SavaLocalInfoJson();

    int32_t& index = PUtil::targetABDownloadIndex;
    if (index < PUtil::smallPkgCount) {
        if (std::min(PUtil::smallPkgCount, PrefsUtil::GetInt(indexPreference)) < index)
            PrefsUtil::SetInt(indexPreference, index);
        ++index;
        DoSetBaseInfo();
    } else {
        Stop();
        OnDestroy();
        packcageTotalSizeDic.clear(), packcageDownloadSizeDic.clear(), serverJsonInfoDic.clear();
        PrefsUtil::SetInt(indexPreference, index);
        ++index;
        PUtil::isSmallABDownloadFinished = true;
        FrameworkFacade::asyncManager()->StartRoutine(StartDownloadFailedABs());
    }
    downloadStage = DownloadStage::NotStart;
    if (auto after = std::exchange(afterDownload, nullptr)) after();
    engine::Log("TargetResourcesUpdater subpacket download finish {}", index);
    if (auto* game = AppFacade::gameManager(); game && PUtil::smallPkgCount + 1 >= index)
        game->UpLoadPlayerInfo(2, index + 103);
    if (PUtil::smallPkgCount >= index) StartSmallBundlesDownload();
}

engine::Routine TargetResourcesUpdater::StartDownloadFailedABs() {
    const engine::Ptr<TargetResourcesUpdater> alive(this);
    size_t told = 0;
    for (float pause = 1; downloadFailList.Count() != 0; pause = std::min(pause * 2, 64.0f)) {
        if (const size_t left = downloadFailList.Count(); std::exchange(told, left) != left)
            GameLog::Log(Format("TargetResourcesUpdater Subpackge Failed ABs ReDownload Start Count:{0}",
                                downloadFailList.Count()));
        for (auto& [name, info] : downloadFailList.Snapshot()) {
            const std::string path = GetTargetSourceFolderABPath(name, info.md5.value_or(""));
            auto request = NewFileRequest(GetTargetABPath(name), path, info, IsCode(name));
            auto arrival = FrameworkFacade::asyncManager()->StartRequest(request.Get());
            co_await arrival;
            if (request->state() == WebRequest::RequestState::Success) {
                WriteTmpDownLoadFileInfo(name, info);
                downloadFailList.Remove(name);
            } else {
                GameLog::Log(Format("TargetResourcesUpdater DownLoadFailABCompleted 下载失败{0} error {1}", name,
                                    request->error()));
            }
            request->Dispose();
            co_await engine::Seconds(pause);
        }
    }
    SavaLocalInfoJson();
}

void TargetResourcesUpdater::clearTargetCoroutine() {
    if (auto run = std::exchange(targetRun_, nullptr)) run->Stop();
    targetCoroutine = {};
}
void TargetResourcesUpdater::OnDownloadFinished() {
    if (!targetCoroutine) return;
    downloadStage = DownloadStage::NotStart;
    clearTargetCoroutine();
}
void TargetResourcesUpdater::StopSmallBundleDownload() {
    if (downloadStage == DownloadStage::Downloading && HasWorker()) {
        downloadStage = DownloadStage::NotStart;
        if (targetRun_) targetRun_->Stop();  // and goes on from there
    }
    engine::Log("停止分包下载-------------999");
}
void TargetResourcesUpdater::clearSmallBundlesChche() {
    GameLog::Log("clearSmallBundlesChche");
    PUtil::targetSubpackcageJsonGetDone = false;
    serverJsonInfoDic.clear(), packcageTotalSizeDic.clear(), packcageDownloadSizeDic.clear();
    if (!targetCoroutine) return;
    GameLog::Log("clear targetCoroutine");
    clearTargetCoroutine();
}
void TargetResourcesUpdater::RestartDownload() {
    StopSmallBundleDownload();
    Stop();
    clearSmallBundlesChche();
    try {
        StartSmallBundlesDownload();
    } catch (const std::exception& error) {
        engine::Log("{}", error.what());
    }
}
}  // namespace ZQ::Mgr
