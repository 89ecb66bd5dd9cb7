/*
 * Queues the files that the patches' lists name and that aren't on disk yet, and sees them through
 * to the end. Two routines share the queue: DownloadPatchFile fills it and waits for IsDone, while
 * UpdateDownloadProgress starts requests and reports progress. Each request ends in
 * OnPatchAsyncLoaded, which counts it or notes it in failed_; once nothing runs any more, the
 * player is asked and the failed files are queued anew. The in-game and extra downloads wrap the
 * same routine in a Paused and go on to applying through afterDownload.
 */
#include <algorithm>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/utility/putil.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "platform/game_manager.h"
#include "update/force_success_request.h"
#include "update/resources_updater.h"

/// Fetching the patches of a base package, eight files at a time, each patch into a folder of its own.
namespace ZQ::Mgr {
using Utility::PUtil;

void ResourcesUpdater::Paused::Start() {
    // The handle is kept for Stop. Starting again after a stop goes on with the same routine.
    run = FrameworkFacade::asyncManager()->StartRoutine(routine);
}
void ResourcesUpdater::Paused::Stop() {
    if (run) run->Stop();
}

engine::Routine ResourcesUpdater::ResUpdateRoutine() {
    if (!Given(updaterHandler)->enableUpdater()) co_return;
    if (PUtil::isBase) {
        engine::Routine download = DownloadPatchFile(activePatchList, PatchType::Base);
        co_await download;
        engine::Routine apply = ApplyPatchFile(activePatchList);
        co_await apply;
        // Nothing is fetched for these: ResPreloadRoutine left their files in the patch folders,
        // and ApplyPatchFile passes over a patch that isn't whole.
        engine::Routine release = ApplyPatchFile(preloadedPatchList);
        co_await release;
    } else {
        engine::Routine download = DownloadSubPackageFile();
        co_await download;
    }
    if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, 12);
}
engine::Routine ResourcesUpdater::ResPreloadRoutine() {
    if (!Given(updaterHandler)->enableUpdater()) co_return;
    engine::Routine download = DownloadPatchFile(preloadPatchList, PatchType::Pre);
    co_await download;
    // For patches of type Pre this only records them; the files stay in their folders until the
    // release.
    engine::Routine apply = ApplyPatchFile(preloadPatchList);
    co_await apply;
}

// Only the address gets the escaped name, so "a#b" is asked for as "a%23b" but stored as "a#b".
void ResourcesUpdater::Enqueue(const ResPatchInfo& patch, const std::string& name, const ResFilesInfo& info) {
    const bool fromPackage = PUtil::isOldPlayerInNewPackcage && !PUtil::isBase;
    const std::string asked = engine::Replace(name, "#", "%23");  // where an address would end
    const std::string address = fromPackage ? Given(updaterHandler)->GetTargetPatchFileURL(asked)
                                            : Given(updaterHandler)->GetPatchFileURL(patch, asked);
    // PatchFolder ends with a slash already, so version "7" below "t" gives "t/7//a".
    // OnPatchAsyncLoaded cuts off the same five characters to get the name back; change both
    // together.
    const std::string path = PatchFolder(patch) + "/" + name;
    auto file = engine::Make<PatchRequest>(NewFileRequest(address, path, info, IsCode(name)), info);
    file->request->AddAction([this, keep = engine::Ptr(this), file, patch, path, address] {
        OnPatchAsyncLoaded(file, patch.buildVer, path, address);
    });
    patchRequestQueue.push_back(file);
}

// Takes the patches by value, because the routine lives on over many frames while the member lists
// may be cleared by another check.
engine::Routine ResourcesUpdater::DownloadPatchFile(Patches patches, PatchType type) {
    totalSize = 0, downloadedSize = 0, downloadCount = 0;
    downloadStage = DownloadStage::Downloading;
    double size = 0;
    for (auto& patch : patches) {
        // What a patch changes is asked once; a cut off download goes on with the list that it has.
        if (!ReadDiff(patch)) {
            engine::Routine lists = InitPatchDiff({patch});
            co_await lists;
        }
        // Whatever lies in the folder counts as fetched, since a request puts its file there only
        // when it has come whole. This is how a cut off download resumes. FilesBelow sorts, as the
        // binary search needs.
        const auto present = FilesBelow(PatchFolder(patch));
        // If the list couldn't be had, nothing is queued for this patch, and ApplyPatchFile later
        // leaves it unrecorded.
        const auto diff = ReadDiff(patch).value_or(FileList());
        for (auto& [name, info] : diff.Snapshot()) {
            // Without a digest it goes: there is nothing to fetch.
            if (info.md5.value_or("").empty() || std::ranges::binary_search(present, name)) continue;
            size += info.size;
            Enqueue(patch, name, info);
        }
    }
    // A double beyond the range of int32_t must not be converted, so 3000000000 bytes become
    // 2147483647 here; the model is given the full size.
    totalSize = int32_t(std::min(size, double(INT32_MAX)));
    totalCount = int32_t(patchRequestQueue.size());
    Given(updaterModel)->PushMessage(UpdaterMessage::StartDownload, size);
    ReportDownload();
    updateProgressItor.routine = UpdateDownloadProgress();
    // This routine is the one that starts requests. Without it a filled queue would never empty
    // and the loop below would wait forever.
    updateProgressItor.Start();
    while (!IsDone()) co_await engine::NextFrame();  // one that is paused and goes on has forgotten what it waited for
    // Set before the callback, which may start applying or another download and with it a new
    // stage.
    downloadStage = DownloadStage::NotStart;
    Given(updaterModel)->ClearProcess();
    if (auto after = std::exchange(afterDownload, nullptr)) after(patches, type);  // may begin the next one
}

void ResourcesUpdater::ReportDownload() {
    Given(updaterModel)
        ->UpdateDownloadProgress(double(downloadingSize) + double(downloadedSize), downloadCount, totalCount);
}

engine::Routine ResourcesUpdater::UpdateDownloadProgress() {
    while (!IsDone()) {
        StartNext(patchRequestQueue, downloadingList, MAX_DOWNLOAD_COUNT);
        // Counted afresh at each step. A finished file has left the list and is in downloadedSize
        // instead, so its bytes aren't counted twice: 75 of the running ones and 200 finished make
        // 275.
        downloadingSize = ReceivedBytes(downloadingList);
        ReportDownload();
        co_await engine::FixedStep();
    }
}

void ResourcesUpdater::OnPatchAsyncLoaded(engine::Ptr<PatchRequest> patchRequest, const std::string& buildVer,
                                          const std::string& patchFile, const std::string& fileURL) {
    // Out of the list first, so that its place is free and IsDone below no longer sees it. The
    // pointer was passed by value and keeps the request alive.
    std::erase(downloadingList, patchRequest);
    const engine::Ptr<WebRequest> request = patchRequest->request;
    if (request->state() == WebRequest::RequestState::Success) {
        downloadedSize += float(patchRequest->resFilesInfo.size);
        ++downloadCount;
    } else {
        Given(updaterModel)->ReportError(UpdaterErrorType::WebRequestError, fileURL, request->error());
        lastFault_ = request->fault();
        ResPatchInfo patch;
        // The build version is all that PatchFolder needs to find the prefix of the path.
        patch.buildVer = buildVer;
        const std::string name = patchFile.substr((PatchFolder(patch) + "/").size());
        // Kept for later instead of being queued at once, so that many failures lead to a single
        // question when the rest has ended.
        failed_.push_back([this, patch, name, info = patchRequest->resFilesInfo] { Enqueue(patch, name, info); });
    }
    // Only after the state, error and fault have been read.
    request->Dispose();
    if (IsDone()) AskAboutFailures();
}

void ResourcesUpdater::AskAboutFailures() {
    if (failed_.empty()) return;
    isAsking_ = true;
    ForceSuccessRequest::AskToReconnect(updaterModel, lastFault_, [this, keep = engine::Ptr(this)] {
        // The list is emptied before the files are queued again, so failures of the next round
        // gather in a fresh one. The flag falls once all are back in the queue.
        for (auto& again : std::exchange(failed_, {})) again();
        isAsking_ = false;
    });
}

// --- what the scripts start and pause -------------------------------------------------------------------------------

void ResourcesUpdater::PauseDownload(Paused& download) {
    // Both routines stop, the waiting one and the one that starts requests. Requests under way
    // aren't stopped here, and their results still reach OnPatchAsyncLoaded, but no further ones
    // begin.
    if (!download || !updateProgressItor) return;
    downloadStage = DownloadStage::Pause;
    download.Stop();
    updateProgressItor.Stop();
}
void ResourcesUpdater::ContinueDownload(Paused& download) {
    if (!download || !updateProgressItor) return;
    downloadStage = DownloadStage::Downloading;
    download.Start();
    updateProgressItor.Start();
}

engine::Routine ResourcesUpdater::DownloadExBackground() {
    engine::Routine download = DownloadPatchFile(exPatchList, PatchType::Ex);
    co_await download;
    engine::Routine apply = ApplyPatchFile(exPatchList);
    co_await apply;
}
void ResourcesUpdater::DownloadExRes() {
    // Must be set before the start, because DownloadPatchFile takes it out at its end. Applying
    // then runs as a routine of its own, which can't be paused.
    afterDownload = [this](const Patches& patches, PatchType type) { AfterDownloadEx(patches, type); };
    Given(updaterModel)->Reset();
    downloadExItor.routine = DownloadPatchFile(exPatchList, PatchType::Ex);
    downloadExItor.Start();
}
void ResourcesUpdater::AfterDownloadEx(const Patches& patches, PatchType) {
    AppFacade::instance()->SendMessageCommand("DOWNLOAD_EX_SUC");
    downloadExItor = updateProgressItor = {};
    FrameworkFacade::asyncManager()->StartRoutine(ApplyPatchFile(patches));
}

void ResourcesUpdater::InGameStartDownPatch(const Patches& patches, PatchType type) {
    // A paused download goes on with its own patches; the ones given now are ignored. In any stage
    // but NotStart the call has no effect.
    if (downloadStage == DownloadStage::Pause) return InGameContinueDownPatch();
    if (downloadStage != DownloadStage::NotStart || !IsDone()) return;
    afterDownload = [this](const Patches& loaded, PatchType kind) { InGameOverDownPatch(loaded, kind); };
    inGameLoadPatchItor.routine = DownloadPatchFile(patches, type);
    inGameLoadPatchItor.Start();
}
void ResourcesUpdater::InGameOverDownPatch(const Patches& patches, PatchType type) {
    inGameAfterApply = nullptr;
    // Extra patches are followed by the preloads once they are applied. Those end here with type
    // Pre, which sets no callback, so the chain stops.
    if (type == PatchType::Ex) inGameAfterApply = [this] { InGameOverApplyExPatch(); };
    inGameLoadPatchItor = updateProgressItor = {};
    FrameworkFacade::asyncManager()->StartRoutine(ApplyPatchFile(patches));
}
void ResourcesUpdater::InGameOverApplyExPatch() {
    InGameStartDownPatch(preloadPatchList, PatchType::Pre);
}
}  // namespace ZQ::Mgr
