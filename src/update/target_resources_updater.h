#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "assets/web_request.h"
#include "engine/graphics/texture.h"
#include "update/download_record.h"
#include "update/web_client.h"

/// Fetches the sub-packages while people play: numbered sets of bundles that the game doesn't need at its start. The
/// scripts start, pause and watch it; the update of the resources uses its rules of where files belong.
///
///     lists "res_files_N.json"  →  missing files of package N  →  queue  →  worker, one file at a time
///                                                              package N + 1  ←  records  ←
///
/// A file is tried six times. One that never comes whole holds up nothing: after the last package it is asked for again
/// and again, with growing pauses, and the next run plans it anew.
/// Its traffic stays below `needSpeed` kilobytes a second, unless `forceFullSpeed` is set.
/// Threads: everything on the main thread, but for the worker, which only starts transfers, and the two functions that
/// are told of them on the transfer thread. What they share lies behind its lock, or is atomic.
/// Example: TargetResourcesUpdater::Instance()->StartSmallBundlesDownload();
namespace ZQ::Mgr {

enum class DownloadStage { NotStart = 1, Downloading = 2, Pause = 3, Applying = 4 };

/// One file that is to be fetched. Transfers read it on their own thread, so scripts give and get copies.
class ThreadEvent final : public engine::Counted {
public:
    engine::Ptr<ThreadEvent> Copy() const;
    /// Into the log, when something else came than was wanted.
    void TellWrongSize(const engine::HttpTransfer& transfer) const;

    std::atomic<int32_t> dowloadSize = 0;  // bytes so far
    std::string fileUrl, filePath;
    int32_t downloadMaxCount = 5;  // tries that are left after this one
    FileList::Entry fileKVP;
    engine::Ptr<WebClientRe> client;  // of its transfer
};

/// A player's picture that is to be fetched.
class ResPersonInfo final : public engine::Counted {
public:
    std::string openId, headUrl;
};

class TargetResourcesUpdater final : public engine::Counted {
public:
    static TargetResourcesUpdater* Instance();
    TargetResourcesUpdater();
    ~TargetResourcesUpdater() override;

    // --- what scripts watch and set ---
    std::atomic<DownloadStage> downloadStage = DownloadStage::NotStart;
    std::atomic<float> targetTotalSize = 0, targetDownloadSize = 0, targetDownloadingSize = 0;  // bytes
    std::atomic<float> curMaxDownloadSize = 0;  // what was there, and every transfer begun since
    std::atomic<float> needSpeed = 512;         // kilobytes a second
    std::atomic<bool> forceFullSpeed = false;
    // The scripts' own: the client neither reads nor changes them.
    bool toBeStop = false, bSpeedLimit = false;
    int32_t sleepTime = 200;
    float receiveByte = 0, averageReciveByte = 0;
    std::string tmpDownloadResPath, downloadedResFilePath, tmpCommonDownloadResPath, commonDownloadedResFilePath;
    engine::Ptr<ThreadEvent> threadEvent = engine::Make<ThreadEvent>();
    engine::Value state;

    /// In megabytes.
    float GetTargetTotalSize() const { return targetTotalSize / 1048576; }
    float GetTargetDownloadSize() const;

    // --- records and rules: where files belong ---
    ResourcesSaveInfo *const otherResourcesSaveInfo, *const saResourcesSaveInfo, *const commonResourcesSaveInfo,
                                                                                     *const tmpResourcesSaveInfo;
    FileList commonResInfo;  // what belongs in the common folder
    std::string sourceFolderPath, commonFolderPath;
    engine::Routine Init();
    engine::Routine InitTargetResourcesUpdate();
    engine::Routine InitCommonResFile();
    engine::Routine LoadBuildInLuaInfo();
    std::string GetTargetSourceFolderABPath(const std::string& fileName, const std::string& md5) const;
    bool JudgeIsCommonResources(const std::string& fileName, const std::string& md5) const;
    std::string GetTargetABPath(const std::string& fileName) const;
    void WriteTmpDownLoadFileInfo(const std::string& fileName, const ResFilesInfo& info);
    void SavaLocalInfoJson();
    /// Whether the file is there with this digest. One with another digest is forgotten on the way.
    bool JudgeResourcesHadAndClearNull(const std::string& fileName, const std::string& md5);
    /// What of a server's list has to be fetched now.
    FileList ClearAndGetDifFile(const FileList& list);
    void ResetNewVersionState();

    // --- the plan: sub_package_plan.cpp ---
    std::map<std::string, FileList> serverJsonInfoDic;
    std::map<std::string, float> packcageTotalSizeDic, packcageDownloadSizeDic;
    FileList realDiffInfo;  // of the current package what is missing
    engine::Callback<void()> afterDownload;
    int32_t reRequestNum = 10;
    bool isInit = false;
    bool lacksFiles = false;  // that were fetched once: the server's list is wanted whatever its version is
    void StartSmallBundlesDownload();
    void StopSmallBundleDownload();
    void RestartDownload();
    void clearSmallBundlesChche();
    void clearTargetCoroutine();
    void OnDownloadFinished();
    void InitBaseSubData(const std::string& text, const std::string& jsonName);
    void DoSetBaseInfo();
    int32_t GetDownloadSize(const FileList& list) const;
    void EarlierCalculateTotalSize() {}

    // --- the worker ---
    void EnqueueThreadEvent(const std::string& fileName, const ResFilesInfo& info, int32_t retries);
    void ReTryDownload(const std::string& fileName, const ResFilesInfo& info, int32_t retries) {
        EnqueueThreadEvent(fileName, info, retries);
    }
    void AddEvent(engine::Ptr<ThreadEvent> job);
    /// Empties the queue; a transfer that is under way goes on.
    void Stop();
    bool IsFileDownload(const std::string& fileName) const;
    /// Ends the worker; a later start makes a new one.
    void OnDestroy();
    bool HasWorker() const { return thread.joinable(); }

    /// Told of each piece that arrives, at a time in milliseconds. The answer is the pause in seconds that keeps the
    /// transfer below its rate.
    double ProgressChanged(int64_t received, double now);
    void ResetSpeed(double now);
    static double Milliseconds();  // of the machine's steady clock
    size_t SpeedSamples() const;

    // --- players' pictures: head_pictures.cpp ---
    std::string headLoadFilePath, headLoadFilePathJson;
    void SavaHeadLocalInfo(const std::vector<engine::Value>& ids, const std::vector<engine::Value>& addresses);
    void DownHeadPicture();
    void DownHeadPictueToLocal(engine::Ptr<ResPersonInfo> job, const std::string& path);
    /// None when there is no such picture. It is a square of this size.
    engine::Texture* LoadOneImage(const std::string& id, int32_t size);
    std::string GetImageByte(const std::string& path);
    void DelayLoadHead();

private:
    engine::Routine StartDownLoadFile();
    engine::Routine StartDownloadFailedABs();
    engine::Routine AgainRequest(std::string jsonName);
    void RequestList(const std::string& jsonName);
    void OnSubJsonAsyncLoaded(WebRequest& request, const std::string& jsonName);
    engine::Routine ForgetBrokenFiles(ResourcesSaveInfo& record, std::string folder);

    void OnUpdate();
    void DownloadOneFile(engine::Ptr<ThreadEvent> job);
    void OneFileDownLoadCompleted(ThreadEvent& job, const WebClientRe::Result& result);
    void GiveUp(const ThreadEvent& job);
    void MarkEnded(const std::string& fileName);
    void OneHeadFileDownLoadCompleted(engine::Ptr<ResPersonInfo> job, const std::string& error);

    engine::Ptr<engine::RoutineRun> targetRun_;
    engine::Routine targetCoroutine;  // goes on where it was stopped

    FileList downloadFailList;  // given up for now

    std::thread thread;
    engine::Ptr<WebClientRe> client;  // of the last transfer
    std::mutex lockObject;            // guards the four below
    std::condition_variable wake_;
    std::deque<engine::Ptr<ThreadEvent>> events;
    bool inFlight_ = false, ending_ = false;

    mutable std::mutex lock_curDownloadFileList_;
    std::set<std::string> curDownloadFileList;  // ended for good: finished, or given up

    mutable std::mutex lock_speed_;  // guards the four below
    float lastReceiveByte = 0;       // megabytes at the last sample
    double lastReceiveTick = 0;      // milliseconds
    std::deque<float> downLoadBytes, downLoadTicks;

    std::deque<engine::Ptr<ResPersonInfo>> needDownHead;
    std::map<std::string, std::string> downHeadDictJson;  // address of each picture that is there
};
}  // namespace ZQ::Mgr
