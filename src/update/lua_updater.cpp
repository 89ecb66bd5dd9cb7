/*
 * Brings the script folder from the package's archive to the server's version and keeps its
 * records on disk in step. The startup routines fill luaVer and localInfo from those records, and
 * CheckLuaUpdate sets the server's list against localInfo to get luaPatchList. LuaUpdateRoutine
 * queues that list, a second routine starts the requests and reports progress, and
 * OnPatchAsyncLoaded books each result. The two routines and the callback meet in IsDone, which
 * stays false while requests wait or run, or while the player is being asked. updaterHandler and
 * updaterModel have to be set before the routines run.
 */
#include "update/lua_updater.h"

#include <algorithm>
#include <cmath>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "platform/game_manager.h"
#include "update/force_success_request.h"
#include "update/one_in_world.h"
#include "update/package_updater.h"
#include "update/start_trial.h"
#include "update/unpack.h"

namespace ZQ::Mgr {
using Const::LuaConst;
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;
using Utility::Utils;

static constexpr const char* unpackingTip = "正在努力解压中，解压不消耗流量";
static constexpr const char* loadingTip = "正在扬帆起航，即将通过海洋之心";

LuaUpdater* LuaUpdater::instance() {
    return OneInWorld<LuaUpdater>();
}
LuaUpdater::LuaUpdater() {
    // The lines of fetched files lie outside the script folder, so replacing that folder doesn't
    // remove them; PreUnZipLua has to delete them itself.
    tmpDownloadResPath =
        Format("{0}/{1}/tmpDownloadLuaFile.json", engine::TheFolders().data, PUtil::getResourceVersionType());
    sourceFolderPath = Format("{0}/{1}/", engine::TheFolders().data, "lua");
    downloadedLuaFilePath = LuaConst::scriptFolder() + ListName();
}
std::string LuaUpdater::ListName() const {
    return PUtil::isUse32ByteCode() ? "lua_files.json" : "lua64_files.json";
}

// --- the package's scripts ------------------------------------------------------------------------------------------

/// Beside the scripts: the digest of the archive that they came from.
static std::string PackageMark(const std::string& folder) {
    // The folder must end with a separator, as nothing is put between it and the name.
    return folder + "package.md5";
}

/// Whether the scripts are something else than the list says, or the list is no list.
bool LuaUpdater::AreDamaged() {
    const std::string folder = LuaConst::scriptFolder();
    try {
        // Parsed here just for the exception: InitLuaLocalInfo takes an unreadable list as an
        // empty one, and with no entries to compare nothing would look broken.
        FileList::Parse(engine::ReadFile(downloadedLuaFilePath).value_or(""), downloadedLuaFilePath);
    } catch (const engine::JsonError& error) {
        GameLog::LogWarning(Format("{0}; the scripts are unpacked anew", error.what()));
        return true;
    }
    // The merge has to come first. A file fetched in the last run has its new digest in the lines
    // beside the list, and against the old digest in the list it would count as damaged.
    MergeDownloadResFile();
    InitLuaLocalInfo();
    std::string broken;
    localInfo.Each([&](const FileList::View& entry) {
        const std::string wanted = entry.Info().Md5ToCheck(), name(entry.name);
        // A file that can't be read is hashed as empty text, so it normally fails the comparison
        // too. Entries without a digest to check are passed over. The last mismatch found is the
        // one named in the log.
        if (!wanted.empty() && engine::Md5Hex(engine::ReadFile(folder + name).value_or("")) != wanted) broken = name;
    });
    if (!broken.empty())
        GameLog::LogWarning(Format("{0}{1} is damaged; the scripts are unpacked anew", folder, broken));
    return !broken.empty();
}

engine::Routine LuaUpdater::PreUnZipLua() {
    // The script folder ends with a separator, which is cut before the suffix is added: "x/lua/"
    // gives "x/lua.new".
    const std::string folder = LuaConst::scriptFolder(), beside = folder.substr(0, folder.size() - 1) + ".new";
    const std::string archive = engine::Replace(Given(updaterHandler)->luaZipBuildInFile(), "file://", "");
    const std::string digest = PUtil::CheckFileExit(archive) ? Utils::GetFileMD5(archive) : "";
    // AreDamaged hashes the listed files, which is slow, so the order of the conditions leaves it
    // to starts that follow a failed one.
    const bool whole = PUtil::CheckFileExit(downloadedLuaFilePath) && !(StartTrial::LastOneFailed() && AreDamaged());
    // An empty digest means that the archive isn't there as a plain file, so it can't be compared,
    // and whole scripts are kept. A missing mark doesn't equal a digest and leads on to the
    // version check.
    if (whole && (digest.empty() || digest == engine::ReadFile(PackageMark(folder)))) co_return;

    // This puts the package's version into luaVer, which HasNewerScripts compares with and which
    // is written as the record further down.
    engine::Routine version = LoadBuildInLuaInfo();
    co_await version;
    // The mark stays as it is on this path, so the next start with the same archive and record
    // comes here again.
    if (whole && HasNewerScripts()) co_return;
    GameLog::Log("不存在文件" + downloadedLuaFilePath + "开始解压内置lua ");
    // Unpacked beside the old ones, which stay until all is there.
    Utils::DeletePath(beside);
    engine::Routine unpack = LoadBuildInLuaZip(beside);
    co_await unpack;
    // The list is unpacked last, so its presence shows that the files before it were written.
    // Without it the old scripts stay untouched.
    if (!PUtil::CheckFileExit(beside + "/" + ListName())) co_return;  // told already
    // Written into the new folder, so that the mark moves into place together with the scripts it
    // belongs to.
    PUtil::SaveStringToFile(PackageMark(beside + "/"), digest);
    Utils::DeletePath(tmpDownloadResPath);  // it speaks of files that go now
    PUtil::SaveStringToFile(Given(updaterHandler)->luaInfoFile(), RecordText(luaVer));
    // If the program ends between this and the move, the list is missing at the next start, which
    // makes whole false and unpacks the archive again.
    Utils::DeletePath(folder);
    if (!engine::MoveFile(beside, folder.substr(0, folder.size() - 1)))
        Given(updaterModel)
            ->ReportError(UpdaterErrorType::FileException, folder, "the unpacked scripts can't be moved there");
}

/// Whether an update brought a later version than the package has.
bool LuaUpdater::HasNewerScripts() const {
    const std::string file = Given(updaterHandler)->luaInfoFile();
    try {
        auto text = engine::ReadFile(file);
        // Needs the package's version in luaVer already. With 7 on record and 5 in the package the
        // answer is true; with equal versions, or no readable record, it is false and the
        // package's scripts win.
        return text && ReadRecord<LuaVersion>(engine::Json::Parse(*text, file)).luaVer > luaVer.luaVer;
    } catch (const engine::JsonError&) {
        return false;
    }
}

engine::Routine LuaUpdater::LoadBuildInLuaInfo() {
    const std::string file = Given(updaterHandler)->luaInfoBuildInFile();
    Fetched<BuildInFileLoader> loader(file);
    co_await loader.arrival;
    // On this way out, as after a parse error, luaVer keeps the value it had before.
    if (!HasCome(loader, file, updaterModel)) co_return;
    try {
        luaVer = ReadRecord<LuaVersion>(engine::Json::Parse(*loader->text(), file));
    } catch (const engine::JsonError& error) {
        Given(updaterModel)->ReportError(UpdaterErrorType::ParseException, file, error.what());
    }
}

// The folder is taken by value because the routine outlives the call: a reference could dangle
// once it has been suspended.
engine::Routine LuaUpdater::LoadBuildInLuaZip(std::string folder) {
    Given(updaterModel)->UpdateLoadingProgress(0, 1, unpackingTip);
    const std::string file = Given(updaterHandler)->luaZipBuildInFile();
    Fetched<BuildInFileLoader> loader(file);
    co_await loader.arrival;
    if (!HasCome(loader, file, updaterModel)) co_return;
    engine::Routine unpack = ExtractZipMemory(*loader->data(), folder);
    co_await unpack;
}

engine::Routine LuaUpdater::ExtractZipMemory(std::string bytes, std::string path) {
    auto unpack = engine::Make<Unpack>(std::move(bytes), "the archive of the scripts", PUtil::luaPS);
    // The lists go last because PreUnZipLua takes their presence as proof of a full unpacking.
    // Both names are given, whichever of them ListName picks on this device.
    unpack->last = {"lua_files.json", "lua64_files.json"};
    unpack->told = [this](size_t done, size_t total) {
        Given(updaterModel)->UpdateLoadingProgress(double(done), double(total), unpackingTip);
    };
    engine::Routine work = unpack->Run(path);
    co_await work;
    // A failure is reported, not thrown, so a caller that has to know the outcome must look at the
    // files, as PreUnZipLua does.
    if (!unpack->error.empty()) Given(updaterModel)->ReportError(UpdaterErrorType::FileException, path, unpack->error);
    co_await engine::NextFrame();
}

engine::Routine LuaUpdater::UnzipLua() {
    const std::string file = Given(updaterHandler)->luaZipBuildInFile();
    try {
        // Unpacks in a single call straight over the present scripts, with no progress shown and
        // without touching the mark, the list's extra lines or the version record.
        PackageUpdater::ExtractZipFile(file, LuaConst::scriptFolder());
    } catch (const std::exception& error) {
        Given(updaterModel)->ReportError(UpdaterErrorType::FileException, file, error.what());
    }
    co_return;
}
engine::Routine LuaUpdater::PreUnZipLua_QuilletWendle() {
    GameLog::Log(Format("不存在文件夹:{0},开始解压内置lua", LuaConst::scriptFolder()));
    // Unlike PreUnZipLua this removes the old scripts before the new ones are there, and it writes
    // neither mark nor version record.
    Utils::DeletePath(LuaConst::scriptFolder());
    engine::Routine unpack = LoadBuildInLuaZip(LuaConst::scriptFolder());
    co_await unpack;
}

// --- records --------------------------------------------------------------------------------------------------------

engine::Routine LuaUpdater::Initialize() {
    const std::string file = Given(updaterHandler)->luaInfoFile();
    bool known = false;
    if (PUtil::CheckFileExit(file)) {
        try {
            luaVer = ReadRecord<LuaVersion>(engine::Json::Parse(PUtil::LoadStringFromFile(file).value_or(""), file));
            known = true;
        } catch (const engine::JsonError& error) {
            GameLog::LogError(error.what());
        }
    }
    if (!known) {
        GameLog::Log("不存在文件" + file + "开始解压内置lua版本");
        engine::Routine version = LoadBuildInLuaInfo();
        co_await version;
        PUtil::SaveStringToFile(file, RecordText(luaVer));
    }
    // The order matters: the merge updates the list on disk, the next call reads that list into
    // localInfo, and the last drops entries whose files don't fit.
    MergeDownloadResFile();
    InitLuaLocalInfo();
    ForgetBrokenFiles();
    GameLog::Log(Format("当前lua版本：{0} 当前lua数量{1}", luaVer.luaVer, localInfo.Count()));
    PVersion::InitLuaVersion(luaVer);
}

/// None when there is no such file; a damaged one is told of and counts as empty.
static std::optional<FileList> ReadList(const std::string& path, const std::string& text, const char* what) {
    // Text that doesn't parse is logged with the given words in front and yields nullopt. The
    // callers decide what that means: an empty list for the main file, emptying the file for the
    // extra lines.
    try {
        return FileList::Parse(text, path);
    } catch (const engine::JsonError& error) {
        GameLog::LogError(std::string(what) + error.what());
        return std::nullopt;
    }
}

void LuaUpdater::InitLuaLocalInfo() {
    localInfo.Clear();
    if (auto text = PUtil::LoadIfThere(downloadedLuaFilePath))
        localInfo = ReadList(downloadedLuaFilePath, *text, "").value_or(FileList());
}
void LuaUpdater::ForgetBrokenFiles() {
    lacksFiles_ = false;
    // Compares sizes, which is cheap enough for each start, where AreDamaged compares digests. The
    // loop runs over a snapshot because entries are removed on the way. A dropped entry no longer
    // matches the server's list, so its file is fetched again.
    for (auto& [name, info] : localInfo.Snapshot())
        if (engine::FileSize(LuaConst::scriptFolder() + name) != info.size) lacksFiles_ |= localInfo.Remove(name);
}

void LuaUpdater::MergeDownloadResFile() {
    auto lines = PUtil::LoadIfThere(tmpDownloadResPath);
    if (!lines || lines->empty()) return;
    // Each line ends with a comma and a line break, and the last pair has to go to make valid
    // JSON: the lines "a":{…}, and "b":{…}, become {"a":{…}, "b":{…}}. The minimum keeps the
    // subtraction from wrapping round when the text has a single character.
    const std::string whole = "{" + lines->substr(0, lines->size() - std::min<size_t>(2, lines->size())) + "}";
    const auto fresh = ReadList(tmpDownloadResPath, whole, "MergeDownloadResFile lua tmp falil ");
    // Emptied so that the same unreadable lines don't come up at each start. The list keeps the
    // older entries for those files, and the comparison with the server finds them again.
    if (!fresh) PUtil::SaveStringToFile(tmpDownloadResPath, "");
    if (!fresh || fresh->Count() == 0) return;
    FileList all;
    if (auto text = PUtil::LoadIfThere(downloadedLuaFilePath))
        all = ReadList(downloadedLuaFilePath, *text, "MergeDownloadResFile  lua file").value_or(FileList());
    // The fetched entries are set over the old ones, as they describe what lies on disk now.
    for (auto& [name, info] : fresh->Snapshot()) all.Set(name, info);
    SaveList(all);
}
/// The lines beside it go only when their content is safe in the list.
void LuaUpdater::SaveList(const FileList& list) {
    if (PUtil::SaveStringToFile(downloadedLuaFilePath, list.Text())) PUtil::SaveStringToFile(tmpDownloadResPath, "");
}

void LuaUpdater::WriteTmpDownLoadFileInfo(const std::string& path, const ResFilesInfo& info) {
    // Enqueue puts a second separator after the folder, and the same one is stripped here:
    // "x/lua//a.lua" becomes "a.lua", the form of name that the lists use.
    const std::string name = engine::Replace(path, LuaConst::scriptFolder() + "/", "");
    localInfo.Set(name, info);
    // Appending a line is cheaper than rewriting the list for each file, and keeps what was
    // fetched if the run is cut off. MergeDownloadResFile relies on the two characters at the end.
    PUtil::AppendStringToFile(tmpDownloadResPath,
                              Format("\"{0}\":{{\"md5\":\"{1}\",\"size\":{2}}},\n", name, info.md5, info.size));
}
void LuaUpdater::SavaLocalInfoJson() {
    SaveList(localInfo);
}
void LuaUpdater::SaveNewBuildVerToFile() {
    // A preload fetches a chosen part of the scripts, so the server's version must not be recorded
    // yet. What it fetched stays in the extra lines until the next merge.
    if (PUtil::isPreLoad) return;
    // The list goes before the version. If the program ends in between, the old version stays on
    // record and leads to one more comparison, which does no harm.
    SavaLocalInfoJson();
    GameLog::Log(Format("SaveNewBuildLuaVerToFile oldLuaVer:{0} newLuaVer:{1}", luaVer.luaVer, PVersion::serverLuaVer));
    luaVer.luaVer = PVersion::luaVer = PVersion::serverLuaVer;
    PUtil::SaveStringToFile(Given(updaterHandler)->luaInfoFile(), RecordText(luaVer));
}

// --- the server's scripts -------------------------------------------------------------------------------------------

engine::Routine LuaUpdater::CheckLuaUpdate() {
    newVersionAvailable = false;
    if (!Given(updaterHandler)->enableUpdater()) co_return;
    luaPatchList.Clear();
    // Equal versions spare the request, unless ForgetBrokenFiles dropped something: then the
    // server's list is needed although the version hasn't changed.
    if (!PUtil::isInSide && PVersion::serverLuaVer == PVersion::luaVer && !Const::GameConst::tmpFlag && !lacksFiles_) {
        co_await engine::NextFrame();
        co_return;
    }
    const std::string address =
        Format("{0}/{1}?v={2}", Given(updaterHandler)->pkgPatchLuaURL(), ListName(), PVersion::serverLuaVer);
    GameLog::Log("----->CheckLuaUpdate():请求lua的json信息:" + address);
    auto make = [address] { return engine::Make<WebRequest>(address, 5); };
    auto read = [this, keep = engine::Ptr(this), address](WebRequest& r) {
        const FileList list = FileList::FromServer(*r.text(), address);
        list.Each([this](const FileList::View& entry) {
            // An entry with the same name and digest is up to date. Files that the server no
            // longer lists are not looked for, and stay on disk.
            if (localInfo.Has(entry.name, entry.md5.value_or(""))) return;
            // In a preload a name is taken when it contains one of the given pieces: "ui/" would
            // let "game/ui/shop.lua" through.
            const bool wanted = !PUtil::isPreLoad || std::ranges::any_of(PUtil::preUpdateLua, [&](auto& piece) {
                return entry.name.find(piece) != entry.name.npos;
            });
            if (wanted) luaPatchList.Set(entry.name, entry.Info());
        });
        newVersionAvailable = luaPatchList.Count() != 0;
        GameLog::Log(Format("lua差异文件数量：{0}, isPreLoad：{1}", luaPatchList.Count(), PUtil::isPreLoad));
        // With nothing to fetch, the server's version is recorded right here, so that the next
        // check can skip the request. In a preload the call does nothing.
        if (!newVersionAvailable) SaveNewBuildVerToFile();
    };
    auto fetched = ForceSuccessRequest::Fetch<WebRequest>(updaterModel, address, make, read);
    co_await fetched;
}

void LuaUpdater::Enqueue(const std::string& name, const ResFilesInfo& info) {
    const std::string address =
        Format("{0}{1}/{2}?v={3}", PUtil::targetLuaInfoPath, PUtil::isUse32ByteCode() ? "luapatch" : "lua64patch", name,
               PVersion::serverLuaVer);
    const std::string path = Format("{0}/{1}", LuaConst::scriptFolder(), name);
    auto patch = engine::Make<PatchRequest>(NewFileRequest(address, path, info, true), info);
    // The callback runs for success and failure alike, and holds the updater and the patch so that
    // both still exist when the answer arrives. Nothing is started here; StartNext takes the patch
    // from the queue.
    patch->request->AddAction(
        [this, keep = engine::Ptr(this), patch, path, address] { OnPatchAsyncLoaded(patch, "", path, address); });
    patchRequestQueue.push_back(patch);
}

engine::Routine LuaUpdater::LuaUpdateRoutine() {
    if (!Given(updaterHandler)->enableUpdater()) co_return;
    downloadedSize = 0;
    int64_t size = 0;
    for (auto& [name, info] : luaPatchList.Snapshot()) {
        Enqueue(name, info);
        size += info.size;
    }
    // Summed in 64 bits and capped, as totalSize has 32: 3,000,000,000 bytes are shown as
    // 2,147,483,647 and don't turn negative.
    totalSize = int32_t(std::min<int64_t>(size, INT32_MAX));
    downloadCount = 0;
    totalCount = int32_t(luaPatchList.Count());
    if (!PUtil::isPreLoad) ReportProgress();
    updateProgressItor = FrameworkFacade::asyncManager()->StartRoutine(UpdateDownloadProgress());
    auto done = [this] { return IsDone(); };
    // Failed files are queued again before IsDone can stay true, so the version below is recorded
    // after each queued file has arrived. With an empty list the wait is over at once.
    co_await engine::Until(done);
    SaveNewBuildVerToFile();
    Given(updaterModel)->ClearProcess();
    if (auto* game = AppFacade::gameManager()) game->UpLoadPlayerInfo(2, 11);
}

void LuaUpdater::ReportProgress() {
    Given(updaterModel)->UpdateLoadingProgress(std::floor(downloadedSize + downloadingSize), totalSize, loadingTip);
}

engine::Routine LuaUpdater::UpdateDownloadProgress() {
    while (!IsDone()) {
        // One call to StartNext per step, so the requests start spread over several steps up to
        // the limit. pr is set here and not by the call in OnPatchAsyncLoaded.
        if (auto started = StartNext(patchRequestQueue, downloadingList, MAX_DOWNLOAD_COUNT)) pr = started;
        // Measured anew before each report: a request that has just finished is already in
        // downloadedSize and must not be counted as running as well.
        downloadingSize = ReceivedBytes(downloadingList);
        ReportProgress();
        co_await engine::FixedStep();
    }
}

void LuaUpdater::OnPatchAsyncLoaded(engine::Ptr<PatchRequest> patchRequest, const std::string&,
                                    const std::string& patchFile, const std::string& fileURL) {
    const ResFilesInfo& info = patchRequest->resFilesInfo;
    // Has to come before StartNext and IsDone, which both look at this list. The patch is passed
    // by value, so it and the info reference outlive the removal.
    std::erase(downloadingList, patchRequest);
    const engine::Ptr<WebRequest> request = patchRequest->request;
    if (request->state() == WebRequest::RequestState::Success) {
        GameLog::Log(Format("热更记录 lua update success, file = {0},大小 = {1}", patchFile, info.size));
        downloadedSize += float(info.size);
        ++downloadCount;
        try {
            WriteTmpDownLoadFileInfo(patchFile, info);
        } catch (const std::exception& error) {
            GameLog::LogException(error);  // a full disk: those that failed are asked about all the same
        }
    } else {
        engine::Error("OnPatchAsyncLoaded Fail:{}==={}", patchFile, request->error());
        Given(updaterModel)->ReportError(UpdaterErrorType::WebRequestError, fileURL, request->error());
        // Kept aside and not queued at once: the others run to their end first, and the player is
        // asked once for all that failed.
        failed_.Set(engine::Replace(patchFile, LuaConst::scriptFolder() + "/", ""), info);
        lastFault_ = request->fault();
    }
    request->Dispose();
    // Fills the free place right away, without waiting for the next step of
    // UpdateDownloadProgress.
    StartNext(patchRequestQueue, downloadingList, MAX_DOWNLOAD_COUNT);
    if (!IsDone() || failed_.Count() == 0) return;
    // With queue and list empty, this flag alone keeps IsDone false. Without it LuaUpdateRoutine
    // would go on and record the server's version although files are missing.
    isAsking_ = true;
    ForceSuccessRequest::AskToReconnect(updaterModel, lastFault_, [this, keep = engine::Ptr(this)] {
        // The set is emptied as it is read, so that files failing again are gathered afresh for
        // the next question.
        for (auto& [name, entry] : std::exchange(failed_, {}).Snapshot()) Enqueue(name, entry);
        isAsking_ = false;
    });
}

// --- the rest -------------------------------------------------------------------------------------------------------

void LuaUpdater::ClearWorkSpace() {
    // With the list gone, the next PreUnZipLua unpacks the package again, and it also deletes the
    // extra lines, which stay here. luaVer and localInfo in memory are not reset.
    Utils::DeletePath(Given(updaterHandler)->luaPatchTempRoot());
    Utils::DeletePath(Given(updaterHandler)->luaInfoFile());
    Utils::DeletePath(LuaConst::scriptFolder());
}
void LuaUpdater::ClearCheckLuaPartRefreshState() {
    // Each member is set to null before its routine is stopped, so a second call finds nothing to
    // stop.
    for (auto* run : {&getInfoTxtCoroutine, &downloadLuaCoroutine})
        if (auto running = std::exchange(*run, nullptr)) running->Stop();
    sourceFolderPath.clear();
    readyPartRefreshArray.clear();
}

static engine::Routine UnpackScripts(LuaUpdater& updater) {
    // The scripts' form of the call takes no folder: it unpacks into the script folder itself, not
    // beside it as PreUnZipLua does.
    return updater.LoadBuildInLuaZip(LuaConst::scriptFolder());
}
static PatchRequests WaitingRequests(LuaUpdater& updater) {
    // A copy as a plain list: scripts can read what waits, but changing the result doesn't change
    // the queue.
    return {updater.patchRequestQueue.begin(), updater.patchRequestQueue.end()};
}
static engine::Routine ExtractScripts(LuaUpdater& updater, const std::string& bytes, const std::string& path) {
    // The path comes from a script, so it goes through this check before the routine is made.
    // Bytes and path are then copied into the routine, which may run on after the caller's strings
    // are gone.
    engine::CheckScriptsPath(path, true);
    return updater.ExtractZipMemory(bytes, path);
}
// What scripts can reach of the updater. patchRequestQueue, LoadBuildInLuaZip and ExtractZipMemory
// go through the three functions above and not straight to the members, so a change of those
// members has to be followed there.
DESCRIBE(LuaUpdater) {
    using L = LuaUpdater;
    type.Base<engine::Counted>();
    type.Summary("Keeps the scripts up to date.");
    type.Constant("MAX_DOWNLOAD_COUNT", L::MAX_DOWNLOAD_COUNT);
    type.StaticProperty<&L::instance>();
    type.Statics<&L::sourceFolderPath, &L::JudgeResFileInDic>();
    type.States<&L::downloadingList, &L::totalSize, &L::downloadCount, &L::totalCount, &L::downloadedSize,
                &L::downloadingSize, &L::downloadedLuaFilePath, &L::tmpDownloadResPath, &L::pr, &L::localInfo,
                &L::luaPatchList, &L::updaterHandler, &L::updaterModel, &L::luaVer, &L::newVersionAvailable,
                &L::serverLuaVer, &L::helperCount, &L::readyPartRefreshArray, &L::filterTagsArray,
                &L::isStartDownloadLua, &L::isDownloadProgressFinished, &L::getInfoTxtCoroutine,
                &L::downloadLuaCoroutine>();
    type.Property<&WaitingRequests>("patchRequestQueue");
    type.Method<&UnpackScripts>("LoadBuildInLuaZip");
    type.Methods<&L::PreUnZipLua, &L::Initialize, &L::CheckLuaUpdate, &L::LuaUpdateRoutine, &L::LoadBuildInLuaInfo,
                 &L::UpdateDownloadProgress, &L::UnzipLua, &L::PreUnZipLua_QuilletWendle, &L::InitLuaLocalInfo,
                 &L::MergeDownloadResFile, &L::SaveNewBuildVerToFile, &L::SavaLocalInfoJson,
                 &L::WriteTmpDownLoadFileInfo, &L::OnPatchAsyncLoaded, &L::IsDone, &L::ClearWorkSpace,
                 &L::ClearCheckLuaPartRefreshState>();
    type.Method<&ExtractScripts>("ExtractZipMemory");
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::LuaUpdater::readyPartRefreshArray);
GROWS(ZQ::Mgr::LuaUpdater::filterTagsArray);
