#pragma once
#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "assets/resources_manager.h"
#include "update/patch_request.h"
#include "update/target_resources_updater.h"
#include "update/updater_handler.h"
#include "update/updater_model.h"

/// Keeps the bundles up to date. There are two kinds of packages:
///
///     base package    whole patches from "patch_list.json": fetched into a folder each, applied, recorded
///     any other       single bundles from "res_files_diff_info.json", straight into their place
///
///     Initialize  →  CheckResUpdate: newVersionAvailable  →  ResUpdateRoutine
///
/// Patches come in three sorts: of the base, at the launch; `Pre`, fetched ahead and applied when the server releases
/// them; `Ex`, in the background or when the scripts ask for them.
/// What is applied or fetched is recorded last, so that whatever was cut off is done again.
/// Threads: main thread, but for single bundles: their transfers end on a thread of their own and share the tables
/// behind `lockObject`. Errors: go to the model; the player is asked to try again.
namespace ZQ::Mgr {

class ResourcesUpdater final : public engine::Counted {
public:
    using Patches = std::vector<ResPatchInfo>;
    using PatchesDone = engine::Callback<void(const Patches&, PatchType)>;
    static constexpr int32_t MAX_DOWNLOAD_COUNT = 8;
    static constexpr float _waitContinuedTime = 5;
    static ResourcesUpdater* instance();
    ~ResourcesUpdater() override;

    engine::Ptr<IResourcesManagerHandler> managerHandler;
    engine::Ptr<IUpdaterHandler> updaterHandler;
    engine::Ptr<UpdaterUIModel> updaterModel;
    ResVersion resVer;
    bool newVersionAvailable = false, needPreDownload = false, isSubNewVersion = false;
    /// To be applied; fetched earlier and released now; to be fetched ahead; extra ones.
    Patches activePatchList, preloadedPatchList, preloadPatchList, exPatchList;
    FileList subPackagePatchList;  // bundles to fetch
    PatchesDone afterDownload;
    std::optional<FileList> buildFiles;  // the scripts' own
    int32_t totalSize = 0, downloadCount = 0, totalCount = 0;
    float downloadedSize = 0, downloadingSize = 0;
    PatchUpdateType updateType = PatchUpdateType::Slience;
    DownloadStage downloadStage = DownloadStage::NotStart;
    engine::Callback<void()> inGameAfterApply;

    // --- state and check: resources_check.cpp ---
    engine::Routine Initialize();
    engine::Routine PreUnZipbundle();
    engine::Routine LoadBuildInBundleZip();
    engine::Routine ExtractZipMemory(std::string bytes, std::string folder);
    engine::Routine LoadBuildInResInfo(std::string source, std::string target);
    engine::Routine CheckResUpdate();
    engine::Routine ChecSubkResUpdate();
    engine::Routine InitPatchDiff(Patches patches);
    engine::Routine InitResFileInfo();
    void ClearWorkSpace();
    void CalculateDownLoadSize(Patches& patches);
    float GetExResSize();
    int32_t CalculateSUbPackageDownLoadSize();
    bool ExistBundle(const std::string& name) const;

    // --- whole patches: patch_download.cpp ---
    engine::Routine ResUpdateRoutine();
    engine::Routine ResPreloadRoutine();
    engine::Routine DownloadPatchFile(Patches patches, PatchType type);
    engine::Routine UpdateDownloadProgress();
    engine::Routine DownloadExBackground();
    void OnPatchAsyncLoaded(engine::Ptr<PatchRequest> patchRequest, const std::string& buildVer,
                            const std::string& patchFile, const std::string& fileURL);
    bool IsDone() const { return downloadingList.empty() && patchRequestQueue.empty() && !isAsking_; }
    void DownloadExRes();
    void StopDownloadExRes() { PauseDownload(downloadExItor); }
    void ContinueDownloadExRes() { ContinueDownload(downloadExItor); }
    void AfterDownloadEx(const Patches& patches, PatchType type);
    void InGameStartDownPatch(const Patches& patches, PatchType type);
    void InGameStopDownPatch() { PauseDownload(inGameLoadPatchItor); }
    void InGameContinueDownPatch() { ContinueDownload(inGameLoadPatchItor); }
    void InGameOverDownPatch(const Patches& patches, PatchType type);
    void InGameOverApplyExPatch();

    // --- applying them: patch_apply.cpp ---
    engine::Routine ApplyPatchFile(Patches patches);
    engine::Routine ApplyDiffFiles(std::string bundlesRoot, std::string patchFolder, FileList diff);
    void UpdateResourcesVersion(const ResPatchInfo& patch, const FileList* diff, PatchType type);

    // --- single bundles: bundle_download.cpp ---
    engine::Routine DownloadSubPackageFile();
    engine::Routine UpdateDownloadProgressSubPack();
    void StartWebClientDownLoad(engine::Ptr<ThreadEvent> job);
    bool IsDoneSubPack() const;
    /// For scripts: what is under way and what waits, of patches and of single bundles.
    PatchRequests RunningPatchFiles() const { return downloadingList; }
    PatchRequests WaitingPatchFiles() const { return {patchRequestQueue.begin(), patchRequestQueue.end()}; }
    std::vector<engine::Ptr<ThreadEvent>> WaitingBundles() const;
    std::map<std::string, engine::Ptr<ThreadEvent>> RunningBundles() const;
    void SaveNewBuildVerToFile();

private:
    /// A routine that can rest: stopped, and started again where it was.
    struct Paused {
        engine::Routine routine;
        engine::Ptr<engine::RoutineRun> run;
        explicit operator bool() const { return bool(routine); }
        void Start();
        void Stop();
    };
    std::string PatchFolder(const ResPatchInfo& patch) const;
    std::optional<FileList> ReadDiff(const ResPatchInfo& patch) const;
    /// Bytes of a patch that are not in its folder yet.
    double MissingSize(const ResPatchInfo& patch) const;
    static std::vector<std::string> FilesBelow(const std::string& folder);
    static bool IsWhole(const std::string& patchFolder, const FileList& diff);
    std::string DiffAddress(const ResPatchInfo& patch) const;
    static Patches ReadPatches(const std::string& text, const std::string& address);
    void SortPatches(const Patches& server);
    void Enqueue(const ResPatchInfo& patch, const std::string& name, const ResFilesInfo& info);
    void ReportDownload();
    void PauseDownload(Paused& download);
    void ContinueDownload(Paused& download);
    void DownLoadCompleted(ThreadEvent& job, const WebClientRe::Result& result);
    void AskAboutFailures();

    PatchRequestQueue patchRequestQueue;
    PatchRequests downloadingList;
    Paused downloadExItor, inGameLoadPatchItor, updateProgressItor;
    std::vector<std::function<void()>> failed_;  // each queues its file again
    bool isAsking_ = false;                      // the player, whether to do so

    static inline std::recursive_mutex lockObject;  // guards what the transfers of single bundles share:
    std::deque<engine::Ptr<ThreadEvent>> downloadSubPackList;
    std::map<std::string, engine::Ptr<ThreadEvent>> downloadingSubPackList;
    std::vector<engine::Ptr<ThreadEvent>> failedSubPackList_;
    std::vector<engine::Ptr<WebClientRe>> transfers_;  // under way: each tells this object of its end
    std::string lastFailure_;
    engine::HttpFault lastFault_ = engine::HttpFault::None;
    TargetResourcesUpdater* places_ = nullptr;  // where files belong, also for the transfers' thread
};
}  // namespace ZQ::Mgr
