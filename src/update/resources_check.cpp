/*
 * Prepares the resources' record at start, unpacks shipped bundles, and finds out what the server
 * has. Initialize loads resVer, from the package's own file if need be; CheckResUpdate then
 * compares it with the server's patches and sorts the new ones into lists, or for other than base
 * packages fills subPackagePatchList. The download and apply routines work from these lists, so
 * the check has to come before them. The helpers for patch folders and diff lists serve the check,
 * the download and the applying alike. The last part gives scripts their access, with path checks
 * in front.
 */
#include <algorithm>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "update/force_success_request.h"
#include "update/one_in_world.h"
#include "update/resources_updater.h"
#include "update/unpack.h"

/// Start of the resources' updater, and what it finds on the server.
namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;
using Utility::Utils;

ResourcesUpdater* ResourcesUpdater::instance() {
    return OneInWorld<ResourcesUpdater>();
}

// --- start ----------------------------------------------------------------------------------------------------------

engine::Routine ResourcesUpdater::Initialize() {
    if (!Given(updaterHandler)->enableUpdater()) {
        // What earlier runs have fetched counts all the same.
        engine::Routine records = TargetResourcesUpdater::Instance()->InitTargetResourcesUpdate();
        co_await records;
        co_return;
    }
    const std::string file = Given(updaterHandler)->resInfoFile();
    // The first round reads an existing record. If it is absent or can't be parsed, one more round
    // clears the work space, copies the package's own record and reads that.
    for (bool again = !PUtil::CheckFileExit(file);; again = true) {
        if (again) {
            // Has to come before the copy, since it deletes the record's file too.
            ClearWorkSpace();
            engine::Routine copy = LoadBuildInResInfo(Given(updaterHandler)->resInfoBuildInFile(), file);
            co_await copy;
            // The copy routine reports a failure to the model only, so the absence of the file is
            // how it shows here.
            if (!PUtil::CheckFileExit(file)) co_return;
        }
        try {
            resVer = ReadRecord<ResVersion>(engine::Json::Parse(PUtil::LoadStringFromFile(file).value_or(""), file));
            break;
        } catch (const engine::JsonError& error) {
            Given(updaterModel)->ReportError(UpdaterErrorType::ParseException, file, error.what());
            if (again) co_return;  // the package's own is no better
        }
    }
    PVersion::InitResVersion(resVer);
    engine::Routine records = TargetResourcesUpdater::Instance()->InitTargetResourcesUpdate();
    co_await records;
}

// Record and files go together. A record that outlived the patched bundles would name patches as
// applied whose files are gone, and SortPatches would not fetch them again.
void ResourcesUpdater::ClearWorkSpace() {
    Utils::DeletePath(Given(updaterHandler)->resPatchTempRoot());
    if (PUtil::isBase) Utils::DeletePath(Given(managerHandler)->patchedBundleRoot());
    Utils::DeletePath(Given(updaterHandler)->resInfoFile());
}

engine::Routine ResourcesUpdater::LoadBuildInResInfo(std::string source, std::string target) {
    Fetched<BuildInFileLoader> loader(source);
    co_await loader.arrival;
    // If the source didn't come, the target isn't written, and Initialize notices that.
    if (HasCome(loader, source, updaterModel)) PUtil::SaveStringToFile(target, *loader->text());
}

// --- bundles that are shipped in one archive ------------------------------------------------------------------------

static const char* UnpackingTip() {
    return PUtil::iosIsInShenHe ? "正在努力解压中" : "正在努力解压中，解压不消耗流量";
}

engine::Routine ResourcesUpdater::PreUnZipbundle() {
    const std::string folder = engine::TheFolders().data + "/" + PUtil::getResourceVersionType() + "/bundles/";
    const std::string manifest = folder + "bundles";
    // The manifest stands for the whole folder: if it is there, unpacking is taken as finished.
    // Otherwise the remains of an earlier attempt are deleted before a new one.
    if (PUtil::CheckFileExit(manifest)) co_return;
    GameLog::Log("不存在文件" + manifest + "开始解压内置bundle ");
    Utils::DeletePath(folder);
    engine::Routine unpack = LoadBuildInBundleZip();
    co_await unpack;
}

engine::Routine ResourcesUpdater::LoadBuildInBundleZip() {
    // Reading the archive fills the first half of the bar; ExtractZipMemory goes on from the
    // middle.
    Given(updaterModel)->UpdateLoadingProgress(1, 2, UnpackingTip());
    const std::string file = Utils::streamingAssetsUrl() + "/bundles.zip";
    Fetched<BuildInFileLoader> loader(file);
    co_await loader.arrival;
    if (!HasCome(loader, file, updaterModel)) co_return;
    // The target is the parent of the bundles folder, because the names in the archive begin with
    // "bundles/" themselves.
    engine::Routine unpack =
        ExtractZipMemory(*loader->data(), engine::TheFolders().data + "/" + PUtil::getResourceVersionType() + "/");
    co_await unpack;
}

// Takes the bytes by value and moves them on, so the archive lives as long as the unpacking,
// whatever becomes of the caller's copy.
engine::Routine ResourcesUpdater::ExtractZipMemory(std::string bytes, std::string folder) {
    GameLog::Log("ExtractZipMemory path=" + folder);
    Given(updaterModel)->UpdateLoadingProgress(1, 2, UnpackingTip());
    auto unpack = engine::Make<Unpack>(std::move(bytes), "bundles.zip");
    // The manifests are named as last because PreUnZipbundle trusts their presence: an unpack that
    // was cut off must not leave one behind.
    unpack->last = {"bundles", "bundles/bundles"};
    unpack->told = [this](size_t done, size_t total) {
        // Maps the work to the second half of the bar. Of 10 entries, none done gives 5 of 10,
        // three done give 6 by whole-number division, and all done give 10.
        Given(updaterModel)->UpdateLoadingProgress(double((done + total) / 2), double(total), UnpackingTip());
    };
    engine::Routine work = unpack->Run(folder);
    co_await work;
    // Errors are reported to the model and not thrown, so a caller that awaits this goes on in
    // either case.
    if (!unpack->error.empty())
        Given(updaterModel)->ReportError(UpdaterErrorType::FileException, folder, unpack->error);
}

// --- what the server has --------------------------------------------------------------------------------------------

engine::Routine ResourcesUpdater::CheckResUpdate() {
    if (!Given(updaterHandler)->enableUpdater()) co_return;
    if (!PUtil::isBase) {
        engine::Routine check = ChecSubkResUpdate();
        co_await check;
    } else {
        const std::string address = Given(updaterHandler)->resPatchListURL();
        // Passed as a function, so that each attempt can have a new request. It holds its own copy
        // of the address.
        auto make = [address] {
            return engine::Make<WebRequest>(address + "?v=" + std::to_string(PVersion::serverResVer),
                                            _waitContinuedTime);
        };
        auto fetched = ForceSuccessRequest::Fetch<WebRequest>(
            updaterModel, address, make, [this, keep = engine::Ptr(this), address](WebRequest& request) {
                // Reading and sorting happen as the answer arrives, so the lists are filled when
                // the wait below is over. The captured pointer keeps the updater alive until then.
                SortPatches(ReadPatches(*request.text(), address));
            });
        co_await fetched;
    }
    // Comes after the sorting, which clears activePatchList. The entry names the build that
    // PVersion holds for the resources, and its patchType stays 0; being neither Ex nor Pre, it is
    // applied to the patched bundle folder.
    if (PUtil::isOldPlayerInNewPackcage && PUtil::isBase) {
        ResPatchInfo own;
        own.buildJob = PVersion::resBuildJob.value_or("");
        own.buildVer = PVersion::resBuildVer.value_or("");
        activePatchList.push_back(own);
        GameLog::Log("OldPlayerInNewPackcage!");
    }
    isSubNewVersion = subPackagePatchList.Count() != 0;
    // Extra patches and new preloads don't count as a new version: if the server lists just one
    // unknown patch of type Pre, this is false and needPreDownload is true.
    newVersionAvailable = !preloadedPatchList.empty() || !activePatchList.empty() || isSubNewVersion;
    needPreDownload = !preloadPatchList.empty();
    GameLog::Log(
        Format("7.isbase:{0},resVer:{1},configUrl:{2},_activePatchList.Count:{3},_preloadedPatchList.Count:{4}"
               ",_preloadPatchList.Count:{5},_subPackagePatchList.Count:{6}",
               PUtil::isBase, "", PUtil::configUrl, activePatchList.size(), preloadedPatchList.size(),
               preloadPatchList.size(), subPackagePatchList.Count()));
}

ResourcesUpdater::Patches ResourcesUpdater::ReadPatches(const std::string& text, const std::string& address) {
    GameLog::Log("loader.text--->:" + text);
    const engine::Json list = engine::Json::Parse(text, address);
    // An answer that parses but is no array is treated like broken JSON, instead of passing for an
    // empty list that would mean "nothing new".
    if (!list.IsArray()) throw engine::JsonError("No valid data.");
    Patches patches;
    for (auto& patch : list) {
        patches.push_back(ReadRecord<ResPatchInfo>(patch));
        // The build version becomes the name of a folder that is written to and later deleted
        // whole, so a name that could lead elsewhere must not get through. Just that entry is
        // dropped; the others stay.
        if (IsSafeFileName(patches.back().buildVer)) continue;
        GameLog::LogWarning(Format("{0}: \"{1}\" can't name a patch", address, patches.back().buildVer));
        patches.pop_back();
    }
    return patches;
}

// Splits the server's patches by what resVer knows of them. Unknown ones go by their type into the
// active, preload or extra list, and a type of 0 goes into none. Known ones are done with, except
// those that were downloaded ahead and are now released.
void ResourcesUpdater::SortPatches(const Patches& server) {
    for (auto* list : {&activePatchList, &preloadedPatchList, &preloadPatchList, &exPatchList}) list->clear();
    for (auto& patch : server) {
        auto known = std::ranges::find(resVer.patchList, patch.buildVer, &ResPatchInfo::buildVer);
        if (known != resVer.patchList.end()) {
            // Recorded as Pre, but the server now gives another type: the files are here and only
            // need applying. The server's entry is pushed, since its new type decides the bundle
            // folder.
            if (known->patchType == PatchType::Pre && patch.patchType != PatchType::Pre)
                preloadedPatchList.push_back(patch);
            // Also skips the update type below, so patches that are already recorded can't make
            // the update a forced one.
            continue;
        }
        if (patch.patchType == PatchType::Base) activePatchList.push_back(patch);
        if (patch.patchType == PatchType::Pre) preloadPatchList.push_back(patch);
        if (patch.patchType == PatchType::Ex) exPatchList.push_back(patch);
        // Keeps the strongest demand whatever the order: Force replaces anything, and Confirm
        // anything but Force. So Confirm, Force and Confirm in a row end as Force.
        if (patch.updateType == PatchUpdateType::Force ||
            (patch.updateType == PatchUpdateType::Confirm && updateType != PatchUpdateType::Force))
            updateType = patch.updateType;
    }
}

engine::Routine ResourcesUpdater::ChecSubkResUpdate() {
    // Cleared before the early return, so that a skipped check leaves no old list and
    // CheckResUpdate sees no new version.
    subPackagePatchList.Clear();
    // The request is spared only if nothing speaks for it. A single one is enough to go on: a
    // differing server version, a new package, files that are lacking, or one of the two flags.
    if (!PUtil::isInSide && PVersion::serverResVer == PVersion::resVer && !Const::GameConst::tmpFlag &&
        !PUtil::checkServerBuildVersionIsNew && !TargetResourcesUpdater::Instance()->lacksFiles)
        co_return;
    const std::string address =
        Format("{0}/res_files_diff_info.json?v={1}", Given(updaterHandler)->pkgPatchURL(), PVersion::serverResVer);
    const std::string local =
        engine::TheFolders().data + "/" + PUtil::getResourceVersionType() + "/res_files_diff_info.json";
    GameLog::Log("----->ChecSubkResUpdate():请求res_files_diff_info的json信息:" + address + ",写入本地:" + local);
    auto make = [address, local] { return engine::Make<WebClientReRequest>(address, local); };
    // The answer was saved to the local file, so it is read from there and not from the request.
    auto read = [this, keep = engine::Ptr(this), address, local](WebClientReRequest&) {
        const FileList list = FileList::FromServer(PUtil::LoadStringFromFile(local).value_or(""), address);
        GameLog::Log("-------读取本地res_files_diff_info文件,并释放文件");
        subPackagePatchList = TargetResourcesUpdater::Instance()->ClearAndGetDifFile(list);
        // With nothing to fetch, the new build version is recorded right away.
        if (subPackagePatchList.Count() == 0) SaveNewBuildVerToFile();
    };
    auto fetched = ForceSuccessRequest::Fetch<WebClientReRequest>(updaterModel, address, make, read);
    co_await fetched;
}

// --- lists of patches -----------------------------------------------------------------------------------------------

std::string ResourcesUpdater::PatchFolder(const ResPatchInfo& patch) const {
    // Ends with a slash, so callers append a file name directly. The build version alone decides
    // the folder, which lets a preloaded patch be found again after its release.
    return Given(updaterHandler)->resPatchTempRoot() + "/" + patch.buildVer + "/";
}
std::string ResourcesUpdater::DiffAddress(const ResPatchInfo& patch) const {
    // The same condition as in Enqueue: the list and the files that it names must come from the
    // same place.
    if (PUtil::isOldPlayerInNewPackcage && !PUtil::isBase) {
        GameLog::Log("InitPatchDiff,res_files_diff_info.json");
        return PUtil::targetABInfoPath + "res_files_diff_info.json";
    }
    return Given(updaterHandler)->GetPatchFileURL(patch, Given(updaterHandler)->resDiffFileName());
}

engine::Routine ResourcesUpdater::InitPatchDiff(Patches patches) {
    for (auto& patch : patches) {
        const std::string address = DiffAddress(patch);
        Fetched<WebRequest> request(address, _waitContinuedTime);
        co_await request.arrival;
        // Stops at the first list that doesn't come; the patches after it get none in this call.
        // Where several are wanted independently, call it for one at a time, as DownloadPatchFile
        // does.
        if (!HasCome(request, address, updaterModel)) co_return;
        GameLog::Log("8.patchFolderPath: " + PatchFolder(patch));
        PUtil::SaveBytesToFile(PatchFolder(patch) + Given(updaterHandler)->resDiffFileName(), *request->text(), true);
    }
}

/// None when it is missing, empty or no list.
std::optional<FileList> ResourcesUpdater::ReadDiff(const ResPatchInfo& patch) const {
    const std::string file = PatchFolder(patch) + Given(updaterHandler)->resDiffFileName();
    const auto text = PUtil::LoadStringFromFile(file);
    // An empty file counts as no list, which makes DownloadPatchFile ask for it again. A list that
    // is valid but has no entries is a different case: there is nothing to change, and the patch
    // can be recorded.
    if (!text || text->empty()) return std::nullopt;
    try {
        return FileList::FromServer(*text, file);
    } catch (const engine::JsonError& error) {
        GameLog::LogError("diffInfoFile-----:" + file + "--------e.Message---:" + error.what());
        return std::nullopt;
    }
}

std::vector<std::string> ResourcesUpdater::FilesBelow(const std::string& folder) {
    std::vector<std::string> names = engine::ListFiles(folder);
    // Brings the names into one form, so "UI\Main.ab" becomes "ui/main.ab". Sorting has to follow,
    // because the rewriting can change the order and the callers use a binary search.
    for (auto& name : names) name = engine::ToLower(engine::Replace(name, "\\", "/"));
    std::ranges::sort(names);
    return names;
}
// Adds up what the list names and the folder doesn't have, so files from an earlier attempt no
// longer count. Without a readable list the answer is 0, which does not mean that the patch is
// complete.
double ResourcesUpdater::MissingSize(const ResPatchInfo& patch) const {
    const auto present = FilesBelow(PatchFolder(patch));
    double size = 0;
    if (auto diff = ReadDiff(patch))
        diff->Each([&](const FileList::View& entry) {
            if (!std::ranges::binary_search(present, entry.name)) size += entry.size;
        });
    return size;
}
void ResourcesUpdater::CalculateDownLoadSize(Patches& patches) {
    for (auto& patch : patches) {
        GameLog::Log(Format("调用方法CalculateDownLoadSize,diffFile:{0}",
                            PatchFolder(patch) + Given(updaterHandler)->resDiffFileName()));
        // Replaces the size that came with the server's entry by what is still to be fetched.
        patch.size = MissingSize(patch);
    }
}
float ResourcesUpdater::GetExResSize() {
    double size = 0;
    for (auto& patch : exPatchList) size += MissingSize(patch);
    // From bytes to mebibytes: 5242880 become 5.
    return float(size / 1048576);
}
int32_t ResourcesUpdater::CalculateSUbPackageDownLoadSize() {
    // Sets the member as well as answering, so calling it changes the total that is shown.
    return totalSize = TargetResourcesUpdater::Instance()->GetDownloadSize(subPackagePatchList);
}
bool ResourcesUpdater::ExistBundle(const std::string& name) const {
    // As long as buildFiles isn't set, every name counts as existing. After that a bundle may come
    // from the package, the patches or the extra patches.
    return !buildFiles || buildFiles->Has(name) || resVer.patchFiles.Has(name) || resVer.exFiles.Has(name);
}
engine::Routine ResourcesUpdater::InitResFileInfo() {
    co_return;
}

// --- for scripts ----------------------------------------------------------------------------------------------------

static ResourcesUpdater::Patches WithSizes(ResourcesUpdater& updater, ResourcesUpdater::Patches patches) {
    // Works on a copy and returns it: a script has to use the returned list, as the one it passed
    // isn't changed.
    updater.CalculateDownLoadSize(patches);
    return patches;
}
static void RecordPatch(ResourcesUpdater& updater, const ResPatchInfo& patch, const std::optional<FileList>& diff,
                        PatchType type) {
    // The optional becomes a pointer that is valid during the call only, which is enough because
    // UpdateResourcesVersion doesn't keep it.
    updater.UpdateResourcesVersion(patch, diff ? &*diff : nullptr, type);
}
static engine::Routine ExtractBundles(ResourcesUpdater& updater, const std::string& bytes, const std::string& folder) {
    // This wrapper is a plain function and no coroutine, so a refused path shows at the call and
    // not when the routine is awaited. The routine takes its arguments by value and doesn't depend
    // on these references.
    engine::CheckScriptsPath(folder, true);
    return updater.ExtractZipMemory(bytes, folder);
}
static engine::Routine ApplyDiff(ResourcesUpdater& updater, const std::string& bundlesRoot,
                                 const std::string& patchFolder, const FileList& diff) {
    // The bundle folder is written to and the patch folder only read, hence the different flags.
    engine::CheckScriptsPath(bundlesRoot, true);
    engine::CheckScriptsPath(patchFolder, false);
    return updater.ApplyDiffFiles(bundlesRoot, patchFolder, diff);
}
static void FetchScriptsFile(ResourcesUpdater& updater, const ThreadEvent& job) {
    updater.StartWebClientDownLoad(job.Copy());
}
DESCRIBE(ResourcesUpdater) {
    using R = ResourcesUpdater;
    type.Base<engine::Counted>();
    type.Summary("Keeps the bundles up to date.");
    type.Constant("MAX_DOWNLOAD_COUNT", R::MAX_DOWNLOAD_COUNT);
    type.StaticProperty<&R::instance>();
    type.States<&R::managerHandler, &R::updaterHandler, &R::updaterModel, &R::resVer, &R::newVersionAvailable,
                &R::needPreDownload, &R::isSubNewVersion, &R::activePatchList, &R::preloadedPatchList,
                &R::preloadPatchList, &R::exPatchList, &R::subPackagePatchList, &R::buildFiles, &R::totalSize,
                &R::downloadCount, &R::totalCount, &R::downloadedSize, &R::downloadingSize, &R::updateType,
                &R::downloadStage, &R::inGameAfterApply, &R::afterDownload>();
    type.Methods<&R::Initialize, &R::PreUnZipbundle, &R::LoadBuildInBundleZip, &R::LoadBuildInResInfo,
                 &R::CheckResUpdate, &R::ChecSubkResUpdate, &R::InitPatchDiff, &R::InitResFileInfo, &R::ClearWorkSpace,
                 &R::GetExResSize, &R::CalculateSUbPackageDownLoadSize, &R::ExistBundle, &R::ResUpdateRoutine,
                 &R::ResPreloadRoutine, &R::DownloadPatchFile, &R::UpdateDownloadProgress, &R::DownloadExBackground,
                 &R::IsDone, &R::DownloadExRes, &R::StopDownloadExRes, &R::ContinueDownloadExRes,
                 &R::InGameStartDownPatch, &R::InGameStopDownPatch, &R::InGameContinueDownPatch,
                 &R::InGameOverDownPatch, &R::InGameOverApplyExPatch, &R::ApplyPatchFile, &R::DownloadSubPackageFile,
                 &R::UpdateDownloadProgressSubPack, &R::IsDoneSubPack, &R::SaveNewBuildVerToFile,
                 &R::AfterDownloadEx>();
    // From here on, scripts reach wrappers under the members' names. Binding the members directly
    // would pass by the path checks in ExtractBundles and ApplyDiff.
    type.Method<&FetchScriptsFile>("StartWebClientDownLoad");
    type.Method<&RecordPatch>("UpdateResourcesVersion");
    type.Method<&ExtractBundles>("ExtractZipMemory");
    type.Method<&ApplyDiff>("ApplyDiffFiles");
    type.Property<&R::RunningPatchFiles>("downloadingList");
    type.Property<&R::WaitingPatchFiles>("patchRequestQueue");
    type.Property<&R::RunningBundles>("downloadingSubPackList");
    type.Property<&R::WaitingBundles>("downloadSubPackList");
    type.Method<&WithSizes>("CalculateDownLoadSize");
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::ResourcesUpdater::failed_);
GROWS(ZQ::Mgr::ResourcesUpdater::downloadSubPackList);
GROWS(ZQ::Mgr::ResourcesUpdater::downloadingSubPackList);
GROWS(ZQ::Mgr::ResourcesUpdater::failedSubPackList_);
GROWS(ZQ::Mgr::ResourcesUpdater::transfers_);
