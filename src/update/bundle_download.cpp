/*
 * Downloads the listed bundles a few at a time and saves the new version numbers when no job is
 * left. One routine fills the queue, a second starts transfers from it and adds up progress, and
 * each transfer reports its end through a callback. Queue, running jobs, failures, counters and
 * the list of live transfers are shared across threads, so lockObject guards them. Code that
 * already holds it takes it again, for instance through IsDoneSubPack, so it has to be a recursive
 * lock.
 */
#include <algorithm>
#include <chrono>
#include <thread>

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "engine/base/log.h"
#include "update/force_success_request.h"
#include "update/resources_updater.h"

/// Fetching single bundles into their place. The transfers end on their own thread.
namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;

// Turns each entry of the patch list into a job and then sleeps until the progress routine ends.
// That one ends only with no failure open, so the version is not saved while a failed job still
// waits for an answer.
engine::Routine ResourcesUpdater::DownloadSubPackageFile() {
    downloadStage = DownloadStage::Downloading;
    double size = 0;
    {
        std::lock_guard guard(lockObject);
        downloadedSize = downloadingSize = 0;
        places_ = TargetResourcesUpdater::Instance();
        for (auto& [name, info] : subPackagePatchList.Snapshot()) {
            auto job = engine::Make<ThreadEvent>();
            job->fileUrl = places_->GetTargetABPath(name);
            job->filePath = places_->GetTargetSourceFolderABPath(name, info.md5.value_or(""));
            job->fileKVP = {name, info};
            downloadSubPackList.push_back(job);
            size += info.size;
        }
        // Converting a double beyond the int32_t range is undefined, so the sum is capped first.
        // For 3000000000 bytes totalSize becomes 2147483647, while the StartDownload message still
        // carries the full sum.
        totalSize = int32_t(std::min(size, double(INT32_MAX)));
        downloadCount = 0;
        totalCount = int32_t(downloadSubPackList.size());
    }
    Given(updaterModel)->PushMessage(UpdaterMessage::StartDownload, size);
    ReportDownload();
    updateProgressItor.routine = UpdateDownloadProgressSubPack();
    updateProgressItor.Start();
    auto run = updateProgressItor.run;
    co_await run;
    SaveNewBuildVerToFile();
    downloadStage = DownloadStage::NotStart;
    Given(updaterModel)->ClearProcess();
}

// Works in rounds: jobs run until queue and table are both empty, then the failures of the round
// are put to the question together. Jobs that come back through the closures in failed_ make up
// the next round.
engine::Routine ResourcesUpdater::UpdateDownloadProgressSubPack() {
    for (;;) {
        {
            std::lock_guard guard(lockObject);
            while (int32_t(downloadingSubPackList.size()) < MAX_DOWNLOAD_COUNT && !downloadSubPackList.empty()) {
                const engine::Ptr<ThreadEvent> job = downloadSubPackList.front();
                downloadSubPackList.pop_front();
                // A retried job is the same object and still holds the bytes of its last attempt,
                // which would otherwise count as progress again.
                job->dowloadSize = 0;
                // The emplace refuses a name that is already running, so a name never has two
                // transfers at once; the refused job is not queued again.
                if (downloadingSubPackList.emplace(job->fileKVP.first, job).second) StartWebClientDownLoad(job);
            }
            downloadingSize = 0;
            for (auto& [name, job] : downloadingSubPackList) downloadingSize += float(job->dowloadSize.load());
            ReportDownload();
            if (IsDoneSubPack()) {
                if (failedSubPackList_.empty()) co_return;
                Given(updaterModel)
                    ->ReportError(UpdaterErrorType::WebRequestError, failedSubPackList_[0]->fileUrl, lastFailure_);
                for (auto& job : failedSubPackList_)
                    failed_.push_back([this, job] { downloadSubPackList.push_back(job); });
                failedSubPackList_.clear();
                AskAboutFailures();
            }
        }
        // The lock's scope has ended before this wait. Held across it, the lock would keep
        // finished transfers from reporting.
        co_await engine::FixedStep();
        auto answered = [this] { return !isAsking_; };
        co_await engine::Until(answered);
    }
}
bool ResourcesUpdater::IsDoneSubPack() const {
    std::lock_guard guard(lockObject);
    return downloadSubPackList.empty() && downloadingSubPackList.empty();
}

// Hands out copies made under the lock, so the caller can read them while the originals go on
// changing.
std::vector<engine::Ptr<ThreadEvent>> ResourcesUpdater::WaitingBundles() const {
    std::lock_guard guard(lockObject);
    std::vector<engine::Ptr<ThreadEvent>> copies;
    for (auto& job : downloadSubPackList) copies.push_back(job->Copy());
    return copies;
}
std::map<std::string, engine::Ptr<ThreadEvent>> ResourcesUpdater::RunningBundles() const {
    std::lock_guard guard(lockObject);
    std::map<std::string, engine::Ptr<ThreadEvent>> copies;
    for (auto& [name, job] : downloadingSubPackList) copies[name] = job->Copy();
    return copies;
}

void ResourcesUpdater::StartWebClientDownLoad(engine::Ptr<ThreadEvent> job) {
    const ResFilesInfo& info = job->fileKVP.second;
    job->client = engine::Make<WebClientRe>(10000);
    WebClientRe& client = *job->client;
    client.retries = 4;
    if (PUtil::downloadCheckMD5) client.wantedSize = info.size;
    // Md5ToCheck gives an empty text unless the list holds a complete digest.
    if (IsCode(job->fileKVP.first)) client.wantedMd5 = info.Md5ToCheck();
    // The job arrives as userState, so nothing is captured. The count is written without the lock,
    // and the progress loop reads it with load().
    client.DownloadProgressChanged = [](const engine::Ptr<engine::Counted>& userState, int64_t received) {
        static_cast<ThreadEvent&>(*userState).dowloadSize = int32_t(received);
        return 0.0;
    };
    // The raw pointer only finds the entry in transfers_; a counted one inside the client's own
    // callback would keep the client alive in a ring. The erase comes last, because an empty list
    // lets the destructor finish.
    client.DownloadFileCompleted = [this, transfer = &client](const WebClientRe::Result& result) {
        std::lock_guard guard(lockObject);
        DownLoadCompleted(static_cast<ThreadEvent&>(*result.userState), result);
        std::erase(transfers_, transfer);
    };
    // Otherwise a quick transfer could run its erase before push_back, and the destructor would
    // wait forever for the entry left behind.
    std::lock_guard guard(lockObject);  // its end waits until it is listed
    places_ = TargetResourcesUpdater::Instance();
    client.DownloadFileAsync(job->fileUrl, job->filePath, job);
    transfers_.push_back(job->client);
}

void ResourcesUpdater::DownLoadCompleted(ThreadEvent& job, const WebClientRe::Result& result) {
    // Erasing the table entry may drop a reference to the job, and name and info point into that
    // job, so this pointer holds it until the method returns.
    const engine::Ptr<ThreadEvent> alive(&job);
    const auto& [name, info] = job.fileKVP;
    std::lock_guard guard(lockObject);
    downloadingSubPackList.erase(name);
    if (result.cancelled) return GameLog::Log("DownLoadCancelled " + job.fileUrl);
    if (!result.error.empty()) {
        GameLog::Log("UpdateResource DownLoadCompleted  下载失败" + job.fileUrl + " error " + result.error);
        job.TellWrongSize(result.transfer);
        // A 404 is not retried: it counts towards progress like a finished file, but no record is
        // written for it.
        if (result.transfer.Status() != 404) {
            failedSubPackList_.push_back(alive);
            lastFailure_ = result.error;
            lastFault_ = result.transfer.Fault();
            return;
        }
        GameLog::Log("UpdateResource DownLoadCompleted  资源服上不存在的bundle:\n" + job.fileUrl);
    } else {
        places_->WriteTmpDownLoadFileInfo(name, info);
        if (IsCode(name)) PUtil::isDllUpdate = true;
        GameLog::Log(Format("热更记录 resources update success file = {0}，路径 = {1}, 文件大小 = {2}", name,
                            job.filePath, info.size));
    }
    ++downloadCount;
    downloadedSize += float(info.size);
}

ResourcesUpdater::~ResourcesUpdater() {
    // Transfers that are still under way end without this object only after it has heard of them.
    std::unique_lock guard(lockObject);
    // Each completion callback uses this object and needs the lock to unlist its transfer, so the
    // lock is released for the sleep; keeping it would make the loop endless.
    while (!transfers_.empty()) {
        for (auto& transfer : transfers_) transfer->CancelAsync();
        guard.unlock();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        guard.lock();
    }
}

void ResourcesUpdater::SaveNewBuildVerToFile() {
    if (PUtil::isPreLoad) return;
    TargetResourcesUpdater::Instance()->SavaLocalInfoJson();
    // Logged before the assignment below, which overwrites the old number. The version file is
    // written after the bundle records, so a stop in between leaves the old version on disk.
    GameLog::Log(Format("SaveNewBuildVerToFile oldresver:{0} newresver:{1}", resVer.resVer, PVersion::serverResVer));
    resVer.resVer = PVersion::resVer = PVersion::serverResVer;
    PUtil::SaveStringToFile(Given(updaterHandler)->resInfoFile(), RecordText(resVer));
    if (!PVersion::localPkgVersion) return;
    PkgVersion& local = *PVersion::localPkgVersion;
    GameLog::Log(
        Format("SaveNewBuildVerToFile oldbuildVer:{0} newbuildver:{1}", local.buildVer, PVersion::serverBuildVer));
    local.buildVer = PVersion::serverBuildVer;
    PUtil::SaveStringToFile(Given(updaterHandler)->pkgVerFile(), RecordText(local));
}
}  // namespace ZQ::Mgr
