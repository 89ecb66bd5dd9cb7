#pragma once
#include <string>
#include <vector>

#include "update/patch_request.h"
#include "update/updater_handler.h"
#include "update/updater_model.h"

/// Keeps the scripts up to date: unpacks those of the package, compares with the server's list, fetches what changed.
///
///     PreUnZipLua  →  Initialize  →  CheckLuaUpdate: luaPatchList, newVersionAvailable  →  LuaUpdateRoutine
///
/// Beside the scripts lies the list of what is there, written last; a fetched file is recorded at once in a line of a
/// file beside it, which the next start folds in. Another package's scripts take the place of those that are there,
/// unless an update has brought a later version. So they do after a start that failed, when files are no longer what the
/// list says; what an update had brought is then fetched again.
/// Threads: main thread. Errors: go to the model, and so to the launcher's screen; the player is asked to try again.
namespace ZQ::Mgr {

class LuaUpdater final : public engine::Counted {
public:
    static constexpr int32_t MAX_DOWNLOAD_COUNT = 16;
    static constexpr float _waitContinuedTime = 5;  // seconds without a byte that end a request
    static LuaUpdater* instance();
    LuaUpdater();

    PatchRequestQueue patchRequestQueue;
    PatchRequests downloadingList;
    int32_t totalSize = 0, downloadCount = 0, totalCount = 0;  // bytes of this run, its files
    float downloadedSize = 0, downloadingSize = 0;             // bytes of finished files, and of running ones
    std::string downloadedLuaFilePath, tmpDownloadResPath;
    engine::Ptr<PatchRequest> pr;  // the last one that was started
    FileList localInfo, luaPatchList;
    engine::Ptr<IUpdaterHandler> updaterHandler;
    engine::Ptr<UpdaterUIModel> updaterModel;
    static inline std::string sourceFolderPath;
    LuaVersion luaVer;
    bool newVersionAvailable = false;
    std::optional<LuaVersion> serverLuaVer;

    // The scripts' own, for refreshing a part of themselves.
    int32_t helperCount = 0;
    std::vector<std::string> readyPartRefreshArray, filterTagsArray{"\n"};
    bool isStartDownloadLua = false, isDownloadProgressFinished = false;
    engine::Ptr<engine::RoutineRun> getInfoTxtCoroutine, downloadLuaCoroutine;

    engine::Routine PreUnZipLua();
    engine::Routine Initialize();
    engine::Routine CheckLuaUpdate();
    engine::Routine LuaUpdateRoutine();
    engine::Routine LoadBuildInLuaInfo();
    /// Unpacks the package's archive below the folder.
    engine::Routine LoadBuildInLuaZip(std::string folder);
    engine::Routine ExtractZipMemory(std::string bytes, std::string path);
    engine::Routine UpdateDownloadProgress();
    engine::Routine UnzipLua();
    engine::Routine PreUnZipLua_QuilletWendle();

    void InitLuaLocalInfo();
    void MergeDownloadResFile();
    void SaveNewBuildVerToFile();
    void SavaLocalInfoJson();
    void WriteTmpDownLoadFileInfo(const std::string& path, const ResFilesInfo& info);
    void OnPatchAsyncLoaded(engine::Ptr<PatchRequest> patchRequest, const std::string& buildVer,
                            const std::string& patchFile, const std::string& fileURL);
    static bool JudgeResFileInDic(const FileList& dic, const std::string& key, const ResFilesInfo& file) {
        return dic.Has(key, file.md5.value_or(""));
    }
    bool IsDone() const { return downloadingList.empty() && patchRequestQueue.empty() && !isAsking_; }
    void ClearWorkSpace();
    void ClearCheckLuaPartRefreshState();

private:
    std::string ListName() const;
    void Enqueue(const std::string& name, const ResFilesInfo& info);
    void ReportProgress();
    void ForgetBrokenFiles();
    bool HasNewerScripts() const;
    void SaveList(const FileList& list);
    bool AreDamaged();

    engine::Ptr<engine::RoutineRun> updateProgressItor;
    FileList failed_;  // of this run, after all tries
    engine::HttpFault lastFault_ = engine::HttpFault::None;
    bool isAsking_ = false;    // the player, whether to try them again
    bool lacksFiles_ = false;  // that were fetched once: the server's list is wanted whatever its version is
};
}  // namespace ZQ::Mgr
