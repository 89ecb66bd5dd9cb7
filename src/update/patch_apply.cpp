/*
 * Moves fetched patches from their own folders into the bundle folders and records them in resVer.
 * For each patch ApplyPatchFile checks that the files are there, lets ApplyDiffFiles copy and
 * delete, has UpdateResourcesVersion save the record, and only then deletes the patch folder. That
 * order lets an interrupted run repeat a patch from its folder. Patches of type Pre are recorded
 * only, and their folders wait for the release.
 */
#include <algorithm>

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "update/resources_updater.h"

/// Bringing fetched patches into the bundles of a base package.
namespace ZQ::Mgr {
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;
using Utility::Utils;

engine::Routine ResourcesUpdater::ApplyPatchFile(Patches patches) {
    downloadStage = DownloadStage::Applying;
    bool hasExtra = false;
    for (auto& patch : patches) {
        const bool isExtra = patch.patchType == PatchType::Ex;
        hasExtra = hasExtra || isExtra;
        const std::string bundlesRoot =
            isExtra ? Given(managerHandler)->exBundleRoot() : Given(managerHandler)->patchedBundleRoot();
        const std::string folder = PatchFolder(patch);
        Given(updaterModel)->PushMessage(UpdaterMessage::StartPatch, patch.buildVer);
        if (patch.patchType == PatchType::Pre) {
            Given(updaterModel)->PushMessage(UpdaterMessage::LocalFileVerify, patch.buildVer);
            // No list is passed, so the file lists stay untouched. The entry of type Pre is what
            // SortPatches later looks for when the server releases the patch.
            UpdateResourcesVersion(patch, nullptr, PatchType::Pre);
            co_await engine::NextFrame();
            continue;
        }
        GameLog::Log(folder + Given(updaterHandler)->resDiffFileName());
        const auto diff = ReadDiff(patch);
        if (!diff || !IsWhole(folder, *diff)) {
            // It stays as it is, unrecorded: the next check brings it again.
            GameLog::LogError("the patch " + patch.buildVer + " is not whole and waits for the next update");
            continue;
        }
        if (diff->Count() != 0) {
            engine::Routine apply = ApplyDiffFiles(bundlesRoot, folder, *diff);
            co_await apply;
        }
        Given(updaterModel)->PushMessage(UpdaterMessage::LocalFileVerify, patch.buildVer);
        // Recorded before the folder goes: if the run ends between the two, only a leftover folder
        // remains, not a patch that is neither recorded nor repeatable.
        UpdateResourcesVersion(patch, &*diff, patch.patchType);
        Utils::DeletePath(folder);
        co_await engine::NextFrame();
    }
    if (hasExtra) AppFacade::instance()->SendMessageCommand("APPLY_EX_PATCH_SUC");
    downloadStage = DownloadStage::NotStart;
    // The stage is back at NotStart by now, since InGameStartDownPatch, which the callback may
    // reach, refuses any other. The exchange empties the member first, so the callback can set a
    // new one.
    if (auto after = std::exchange(inGameAfterApply, nullptr)) after();
}

// Looks for presence only; size and digest were dealt with on arrival. An entry without MD5 means
// a deletion and needs no file. It goes through the whole list, so that each absent file is
// logged.
bool ResourcesUpdater::IsWhole(const std::string& patchFolder, const FileList& diff) {
    bool whole = true;
    diff.Each([&](const FileList::View& entry) {
        const std::string file = patchFolder + std::string(entry.name);
        if (entry.md5.value_or("").empty() || engine::FileExists(file)) return;
        GameLog::LogError("file not exist: " + file);
        whole = false;
    });
    return whole;
}

engine::Routine ResourcesUpdater::ApplyDiffFiles(std::string bundlesRoot, std::string patchFolder, FileList diff) {
    Given(updaterModel)->Reset();
    // Progress counts entries, not bytes, and deletions count as well.
    Given(updaterModel)->totalSize = double(diff.Count());
    int32_t applied = 0;
    for (auto& [name, info] : diff.Snapshot()) {
        const std::string target = bundlesRoot + "/" + name, source = patchFolder + name;
        // Copied, and the folder goes only after all is recorded: an apply that was cut off can be done again.
        if (info.md5.value_or("").empty())
            Utils::DeletePath(target);
        else if (!engine::CopyFile(source, target))
            GameLog::LogError("file not exist: " + source);
        Given(updaterModel)->UpdateApplyProgress(++applied);
        // Lets the game go on after every eighth entry: 20 entries pause after the 8th and the
        // 16th.
        if (applied % 8 == 0) co_await engine::FixedStep();
    }
    co_await engine::NextFrame();
}

void ResourcesUpdater::UpdateResourcesVersion(const ResPatchInfo& patch, const FileList* diff, PatchType type) {
    resVer.buildJob = patch.buildJob, resVer.buildVer = patch.buildVer;
    resVer.resVer = patch.resVer, resVer.restempVer = patch.restempVer, resVer.buildResTemp = patch.buildResTemp;
    auto known = std::ranges::find(resVer.patchList, patch.resVer, &ResPatchInfo::resVer);
    if (known != resVer.patchList.end())
        known->patchType = patch.patchType;
    else
        resVer.patchList.push_back(patch);
    if (diff && patch.patchType != PatchType::Pre) {
        // Extra and patched bundles lie in different folders, so each has its own list, which
        // ExistBundle searches.
        FileList& files = type == PatchType::Ex ? resVer.exFiles : resVer.patchFiles;
        for (auto& [name, info] : diff->Snapshot()) {
            if (info.md5.value_or("").empty())
                files.Remove(name);
            else
                files.Set(name, info);
        }
    }
    // The whole record is written after each patch, so patches that were finished before an
    // interruption stay recorded.
    PUtil::SaveStringToFile(Given(updaterHandler)->resInfoFile(), RecordText(resVer));
    PVersion::InitResVersion(resVer);
}
}  // namespace ZQ::Mgr
