/*
 * Keeps a queue of bundle files to fetch, decides which of two folders each belongs in, and holds
 * the traffic to a set rate. At start, Init sets the folder paths, and InitTargetResourcesUpdate,
 * which needs them, reads the list of common files, prepares the records and drops entries that
 * the disk doesn't match. Jobs then pass from the queue to a worker thread that begins one
 * transfer at a time. The completion of a transfer writes the record, queues the job again or
 * gives it up, and only then frees the worker. The queue, the set of ended names and the rate
 * samples each have their own lock. The last part offers the class to scripts.
 */
#include "update/target_resources_updater.h"

#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <numeric>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "update/one_in_world.h"
#include "update/patch_request.h"
#include "update/start_trial.h"
#include "update/version_records.h"

namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;

// A steady clock doesn't jump when the system time is set. Only differences between two readings
// mean something.
double TargetResourcesUpdater::Milliseconds() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

TargetResourcesUpdater* TargetResourcesUpdater::Instance() {
    return OneInWorld<TargetResourcesUpdater>();
}
/// A play waits for the world's own; scripts can make others, which end when they let go of them.
struct DownloadsAreBusy {
    explicit DownloadsAreBusy(engine::World& world) {
        // The test asks Instance() at each call and doesn't capture the updater whose constructor
        // led here, which may be a script's own and already gone.
        world.AddBusy([] { return TargetResourcesUpdater::Instance()->downloadStage == DownloadStage::Downloading; });
    }
};
// The records are borrowed from DownloadRecords, not owned, so an updater that a script makes
// works on that instance's records and not on private ones.
TargetResourcesUpdater::TargetResourcesUpdater()
    : otherResourcesSaveInfo(&DownloadRecords::Instance().otherResourcesSaveInfo),
      saResourcesSaveInfo(&DownloadRecords::Instance().saResourcesSaveInfo),
      commonResourcesSaveInfo(&DownloadRecords::Instance().commonResourcesSaveInfo),
      tmpResourcesSaveInfo(&DownloadRecords::Instance().tmpResourcesSaveInfo) {
    engine::World::Current().Get<DownloadsAreBusy>();
}
TargetResourcesUpdater::~TargetResourcesUpdater() {
    // The worker has to end first: it is the one that replaces the client, so after the join the
    // client can be read without a lock and no new transfer can begin.
    OnDestroy();
    if (!client) return;
    client->CancelAsync();
    std::unique_lock guard(lockObject);  // its completion still needs this object
    wake_.wait(guard, [this] { return !inFlight_; });
}

// --- where files belong ---------------------------------------------------------------------------------------------

std::string TargetResourcesUpdater::GetTargetABPath(const std::string& fileName) const {
    // An address ends at "#", and parts of streamed levels are called "plain#4_4".
    const std::string name = engine::Replace(fileName, "#", "%23");
    // The version in the query gives a file a new address with each server version.
    // targetABInfoPath must bring its own slash at the end: with "P/", "plain#4_4" and version 7
    // this gives "P/SmallBundles/plain%234_4?v=7".
    return Format("{0}SmallBundles/{1}?v={2}", PUtil::targetABInfoPath, name, PVersion::serverResVer);
}
std::string TargetResourcesUpdater::GetTargetSourceFolderABPath(const std::string& fileName,
                                                                const std::string& md5) const {
    // The folder hangs on the digest as well as the name. WriteTmpDownLoadFileInfo uses the same
    // test, so both must be given the same digest, or a file would lie in one folder and be
    // recorded for the other.
    return (JudgeIsCommonResources(fileName, md5) ? commonFolderPath : sourceFolderPath) + fileName;
}
bool TargetResourcesUpdater::JudgeIsCommonResources(const std::string& fileName, const std::string& md5) const {
    if (!commonResInfo.Has(fileName, md5)) return false;
    // A listed file still goes to the source folder when saResourcesSaveInfo knows its name with
    // another digest. With the same digest, or when the name is unknown there, it counts as
    // common.
    return !saResourcesSaveInfo->ContainsFile(fileName) || saResourcesSaveInfo->JudgeResFileInDic(fileName, md5);
}
void TargetResourcesUpdater::WriteTmpDownLoadFileInfo(const std::string& fileName, const ResFilesInfo& info) {
    const bool common = JudgeIsCommonResources(fileName, info.md5.value_or(""));
    (common ? commonResourcesSaveInfo : otherResourcesSaveInfo)->WriteTmpInfo(fileName, info);
}
// These are the two records that downloads are written to and forgotten from; saResourcesSaveInfo
// is only read here.
void TargetResourcesUpdater::SavaLocalInfoJson() {
    otherResourcesSaveInfo->SavaLocalInfoJson();
    commonResourcesSaveInfo->SavaLocalInfoJson();
}

bool TargetResourcesUpdater::JudgeResourcesHadAndClearNull(const std::string& fileName, const std::string& md5) {
    for (auto* record : {otherResourcesSaveInfo, commonResourcesSaveInfo}) {
        // The first match ends the search, so a later record keeps its entry even if that is
        // outdated. If the first record has another digest and the second the right one, the first
        // entry may be forgotten and the answer is still true.
        if (record->JudgeResFileInDic(fileName, md5)) return true;
        if (PUtil::isRemoveLocalMd5Diff) record->RemoveLocalInfo(fileName);
    }
    return saResourcesSaveInfo->JudgeResFileInDic(fileName, md5);
}

engine::Routine TargetResourcesUpdater::Init() {
    const std::string& data = engine::TheFolders().data;
    // A path that was set before, as scripts can do, is kept. It must end in a slash, since file
    // names are appended to it directly.
    if (sourceFolderPath.empty())
        sourceFolderPath = Format("{0}/{1}/{2}", data, PUtil::getResourceVersionType(), "bundles/");
    if (commonFolderPath.empty()) commonFolderPath = Format("{0}/{1}/{2}", data, "Common", "bundles/");
    engine::MakeFolders(sourceFolderPath);
    engine::MakeFolders(commonFolderPath);
    // This wait also makes the function a coroutine; without it the body would be a plain function
    // that returns nothing.
    co_await engine::NextFrame();
}

engine::Routine TargetResourcesUpdater::InitTargetResourcesUpdate() {
    // The flag is set before the first wait, so a second call returns at once even while the first
    // still runs. Its end doesn't prove that the records are ready.
    if (std::exchange(isInit, true)) co_return;
    engine::Routine common = InitCommonResFile();
    co_await common;
    engine::Routine records = DownloadRecords::Instance().Init();
    co_await records;
    // This walks the record's list, so it has to come after the records' Init.
    engine::Routine own = ForgetBrokenFiles(*otherResourcesSaveInfo, sourceFolderPath);
    co_await own;
    engine::Routine shared = ForgetBrokenFiles(*commonResourcesSaveInfo, commonFolderPath);
    co_await shared;
}

/// After a power cut a record may be newer than the disk. After a start that failed all content is read.
engine::Routine TargetResourcesUpdater::ForgetBrokenFiles(ResourcesSaveInfo& record, std::string folder) {
    const bool thorough = StartTrial::LastOneFailed();
    int64_t read = 0;  // since the last frame
    // A copy is walked because RemoveLocalInfo changes the list inside the loop, and other code
    // may change it during the waits for a frame.
    const std::vector<FileList::Entry> all = record.localInfo.Snapshot();
    for (auto& [name, info] : all) {
        // An empty digest, after a normal start or when the entry has none to check, leaves the
        // size as the only test.
        const std::string wanted = thorough ? info.Md5ToCheck() : "";
        bool whole = engine::FileSize(folder + name) == info.size;
        if (whole && !wanted.empty()) {
            // A file that can't be read counts as empty and is judged by the digest of no bytes.
            whole = engine::Md5Hex(engine::ReadFile(folder + name).value_or("")) == wanted;
            read += info.size;
        }
        if (!whole) {
            engine::Warn("{}{} is not what was downloaded; it will be fetched again", folder, name);
            record.RemoveLocalInfo(name);
            lacksFiles = true;
        }
        // The shift binds before the comparison, so the limit is 16 MiB. With files of 10 MiB the
        // second brings the sum to 20 and a frame passes. Without digests nothing is read, and the
        // whole list is done in one frame.
        if (read < 16 << 20) continue;
        read = 0;
        co_await engine::NextFrame();
    }
}

static FileList WithoutPackageNumbers(const FileList& list) {
    FileList plain;
    list.Each([&](const FileList::View& entry) {
        ResFilesInfo info = entry.Info();
        // Cuts the digest at its first bar, but a bar at the very start belongs to it: "abc|3"
        // becomes "abc", "|abc|3" becomes "|abc", and "abc" stays whole. Doing it twice changes
        // nothing more.
        if (info.md5) info.md5 = info.md5->substr(0, info.md5->find('|', info.md5->starts_with('|')));
        plain.Set(entry.name, info);
    });
    return plain;
}

engine::Routine TargetResourcesUpdater::InitCommonResFile() {
    const std::string file = engine::TheFolders().data + "/Common/res_files_diff_info.json";
    // The copy in the data folder goes before the one in the package. If no list can be had,
    // commonResInfo stays as it was; while it is empty no file counts as common, and all go to the
    // source folder.
    if (PUtil::CheckFileExit(file)) {
        try {
            commonResInfo = FileList::Parse(PUtil::LoadStringFromFile(file).value_or(""), file);
        } catch (const engine::JsonError& error) {
            engine::Error("{}", error.what());
        }
    } else {
        engine::Routine copy = LoadBuildInLuaInfo();
        co_await copy;
    }
    commonResInfo = WithoutPackageNumbers(commonResInfo);
}
engine::Routine TargetResourcesUpdater::LoadBuildInLuaInfo() {
    Fetched<BuildInFileLoader> loader("file://" + engine::TheFolders().package + "/res_files_diff_info.json");
    co_await loader.arrival;
    if (!loader) co_return;
    // Once this copy exists, InitCommonResFile reads it and no longer comes here.
    PUtil::SaveStringToFile(engine::TheFolders().data + "/Common/res_files_diff_info.json", *loader->text());
    try {
        commonResInfo = FileList::Parse(*loader->text(), loader->path());
    } catch (const engine::JsonError& error) {
        engine::Error("{}", error.what());
    }
}

engine::Ptr<ThreadEvent> ThreadEvent::Copy() const {
    // The byte count and the client are left out: they belong to the transfer of the original, and
    // the copy starts without one.
    auto copy = engine::Make<ThreadEvent>();
    copy->fileUrl = fileUrl, copy->filePath = filePath;
    copy->downloadMaxCount = downloadMaxCount;
    copy->fileKVP = fileKVP;
    return copy;
}

void ThreadEvent::TellWrongSize(const engine::HttpTransfer& transfer) const {
    if (transfer.Fault() != engine::HttpFault::Content) return;
    GameLog::Log(Format("TargetResourcesUpdater download file {0} md5 error,server md5 id {1},local md5 is {2}",
                        fileKVP.first, fileKVP.second.size, transfer.Received()));
}

// --- the queue ------------------------------------------------------------------------------------------------------

void TargetResourcesUpdater::EnqueueThreadEvent(const std::string& fileName, const ResFilesInfo& info,
                                                int32_t retries) {
    auto job = engine::Make<ThreadEvent>();
    job->fileUrl = GetTargetABPath(fileName);
    // The folder is chosen now and stays with the job through all its tries.
    job->filePath = GetTargetSourceFolderABPath(fileName, info.md5.value_or(""));
    job->fileKVP = {fileName, info};
    job->downloadMaxCount = retries;
    AddEvent(job);
}
void TargetResourcesUpdater::AddEvent(engine::Ptr<ThreadEvent> job) {
    // Jobs from scripts bring paths of their own, so the path is checked before the job can reach
    // the worker.
    if (job) engine::CheckScriptsPath(job->filePath, true);
    std::lock_guard guard(lockObject);
    // Jobs that failed come back through here too, and wait behind the files already queued.
    events.push_back(std::move(job));
}
void TargetResourcesUpdater::Stop() {
    std::lock_guard guard(lockObject);
    // The job of a running transfer isn't in the queue, and comes back to it if that transfer
    // fails with tries left.
    events.clear();
}
bool TargetResourcesUpdater::IsFileDownload(const std::string& fileName) const {
    std::lock_guard guard(lock_curDownloadFileList_);
    // True also for a file that was given up; whether the file is there is for the records to say.
    return curDownloadFileList.count(fileName) != 0;
}
void TargetResourcesUpdater::MarkEnded(const std::string& fileName) {
    std::lock_guard guard(lock_curDownloadFileList_);
    curDownloadFileList.insert(fileName);
}

// --- the worker's thread --------------------------------------------------------------------------------------------

void TargetResourcesUpdater::OnUpdate() {
    ::setpriority(PRIO_PROCESS, id_t(::gettid()), 5);  // the game goes first
    std::unique_lock guard(lockObject);
    // Only ending_ cuts the wait short; a notification from a completion leaves it going. So the
    // queue is looked at every 100 ms, AddEvent needn't notify, and at most about ten files a
    // second are begun.
    while (!wake_.wait_for(guard, std::chrono::milliseconds(100), [this] { return ending_; })) {
        if (downloadStage != DownloadStage::Downloading || events.empty() || inFlight_) continue;
        const engine::Ptr<ThreadEvent> job = events.front();
        events.pop_front();
        engine::Log("1.队列事件总数 events：{} evParams.filePath:{}", events.size(), job->filePath);
        // Must be set before the lock is released. A completion could otherwise clear it first,
        // and it would then stay true with nothing under way, so that the worker never took
        // another job.
        inFlight_ = true;
        guard.unlock();  // the transfer may end before it has begun
        DownloadOneFile(job);
        guard.lock();
    }
}

void TargetResourcesUpdater::OnDestroy() {
    {
        std::lock_guard guard(lockObject);
        // Stays true after the join, so a worker made later would end at once unless this is
        // cleared first.
        ending_ = true;
    }
    wake_.notify_all();
    // Without a worker, or after an earlier call, there is nothing to join, so repeated calls do
    // no harm. The lock is already released here, because the worker needs it to leave its wait.
    if (!thread.joinable()) return;
    thread.join();
    engine::Log("关闭下载线程-------------999");
}

void TargetResourcesUpdater::DownloadOneFile(engine::Ptr<ThreadEvent> job) {
    // The earlier client can be replaced because inFlight_ was false when the job was taken: its
    // completion has run.
    client = engine::Make<WebClientRe>(20000);
    engine::Log("2.下载一个文件 new WebClientRe，evParams.filePath：{}", job->filePath);
    const ResFilesInfo& info = job->fileKVP.second;
    if (PUtil::downloadCheckMD5) client->wantedSize = info.size;
    client->wantedMd5 = IsCode(job->fileKVP.first) ? info.Md5ToCheck() : "";
    // Both callbacks hold a bare pointer to this object. The destructor's wait for inFlight_ keeps
    // it alive until the completion is through.
    client->DownloadProgressChanged = [this](const engine::Ptr<engine::Counted>&, int64_t received) {
        return ProgressChanged(received, Milliseconds());
    };
    client->DownloadFileCompleted = [this](const WebClientRe::Result& result) {
        // The user state is the job handed to DownloadFileAsync below, so the cast fits.
        OneFileDownLoadCompleted(static_cast<ThreadEvent&>(*result.userState), result);
    };
    // Raised before the transfer begins, because GetTargetDownloadSize never reports more than
    // this. Each new try adds the size again: a file of 3 MB tried twice raises it by 6 MB.
    curMaxDownloadSize = curMaxDownloadSize + float(info.size);
    client->DownloadFileAsync(job->fileUrl, job->filePath, job);
}

void TargetResourcesUpdater::OneFileDownLoadCompleted(ThreadEvent& job, const WebClientRe::Result& result) {
    // Cleared before the whole size is added below, or the bytes of this file would count twice
    // for a moment.
    targetDownloadingSize = 0;
    const auto& [name, info] = job.fileKVP;
    const auto fault = result.transfer.Fault();
    if (result.cancelled) {
        GameLog::Log("TargetResourcesUpdater DownLoadCancelled " + job.fileUrl);
    } else if (!result.error.empty()) {
        engine::Log("TargetResourcesUpdater DownLoadFail:\n{}\n{}", job.fileUrl, result.error);
        job.TellWrongSize(result.transfer);
    }
    // The fault alone decides what becomes of the job; the branches above only write to the log.
    if (fault == engine::HttpFault::None) {
        targetDownloadSize = targetDownloadSize + float(info.size);
        // Recorded before the name is marked as ended, so that whoever sees the mark finds the
        // record.
        WriteTmpDownLoadFileInfo(name, info);
        MarkEnded(name);
    } else if (fault == engine::HttpFault::File) {
        // More tries would fill the log, not the disk: the package rests until a script starts it again.
        GameLog::LogError("the sub-packages rest: " + result.error);
        // Changed before the job goes back, so the worker leaves it in the queue. This failure
        // costs the job none of its tries.
        downloadStage = DownloadStage::NotStart;
        AddEvent(&job);
    } else if (job.downloadMaxCount > 0) {
        // With 1 try left, the first failure sets it to 0 and queues the job again; the second
        // finds 0 and gives up. A job made with 5 thus gets six transfers.
        --job.downloadMaxCount;
        AddEvent(&job);
    } else {
        GiveUp(job);
    }
    // The lock can't be taken earlier, since AddEvent above takes it too and it isn't recursive.
    // Clearing inFlight_ has to be the last step: from then on the worker may replace the client,
    // or the destructor may finish.
    std::lock_guard guard(lockObject);
    inFlight_ = false;
    wake_.notify_all();
}

/// Counted as done, and not recorded.
void TargetResourcesUpdater::GiveUp(const ThreadEvent& job) {
    downloadFailList.Set(job.fileKVP.first, job.fileKVP.second);
    targetDownloadSize = targetDownloadSize + float(job.fileKVP.second.size);
    GameLog::LogError("超过失败重新下载写入次数，下载失败:" + job.fileUrl);
    MarkEnded(job.fileKVP.first);
}

// --- the rate -------------------------------------------------------------------------------------------------------

float TargetResourcesUpdater::GetTargetDownloadSize() const {
    // With 3 MB finished, 2 MB arriving and a limit of 4 MB the answer is 4.
    return std::min(targetDownloadSize + targetDownloadingSize, curMaxDownloadSize.load()) / 1048576;
}

double TargetResourcesUpdater::ProgressChanged(int64_t received, double now) {
    // Stored first, because GetTargetDownloadSize below counts it in.
    targetDownloadingSize = float(received);
    if (forceFullSpeed) return 0;
    const float downloaded = GetTargetDownloadSize();
    std::lock_guard guard(lock_speed_);
    // The first report after a reset only sets the base, so what was fetched before isn't charged
    // to the window.
    if (lastReceiveByte <= 0) lastReceiveByte = downloaded;
    const float sum = std::accumulate(downLoadBytes.begin(), downLoadBytes.end(), 0.0f);
    // Half a second at the wanted rate for each sample of the window, this one included.
    const float budget = needSpeed * float(downLoadBytes.size() + 1) / 1024 * 0.5f;
    // At 512 KB/s and with an empty window the budget is 0.25 MB, so from a base of 10 MB nothing
    // happens up to 10.25. If that sample came to 0.3 MB, the next budget is 0.5, and the next
    // limit is 10.3 + 0.5 - 0.3 = 10.5: what was too much is taken back.
    if (downloaded <= budget - sum + lastReceiveByte) return 0;
    // Fills the sample up to half a second: 200 ms after the last mark the pause is 300. After 700
    // ms it would be -200, and before the mark it would exceed 500; both become 0.
    double pause = 500 - (now - lastReceiveTick);
    if (pause > 0 && pause < 500)
        GameLog::Log(Format("XXXXX分包下载,速度太快了，线程睡眠{0}毫秒", int32_t(pause)));
    else
        pause = 0;
    downLoadTicks.push_back(float((now + pause - lastReceiveTick) / 1000));
    downLoadBytes.push_back(downloaded - lastReceiveByte);
    // The mark is set to the end of the pause, so the next sample doesn't take the time slept for
    // time of transfer. This relies on the caller really pausing.
    lastReceiveTick = now + pause;
    lastReceiveByte = downloaded;
    // Both lists are pushed, trimmed and cleared together, so they stay equally long. They keep at
    // most 19 samples, and the one in progress makes the budget's window 20.
    if (downLoadTicks.size() >= 20) downLoadTicks.pop_front();
    if (downLoadBytes.size() >= 20) downLoadBytes.pop_front();
    return pause / 1000;
}
void TargetResourcesUpdater::ResetSpeed(double now) {
    std::lock_guard guard(lock_speed_);
    lastReceiveByte = 0;
    // The time must come from the same clock as the one given to ProgressChanged, or the first
    // pause is wrong.
    lastReceiveTick = now;
    downLoadBytes.clear();
    downLoadTicks.clear();
}
size_t TargetResourcesUpdater::SpeedSamples() const {
    std::lock_guard guard(lock_speed_);
    return downLoadBytes.size();
}

// --- for scripts ----------------------------------------------------------------------------------------------------

template <auto member>
static auto Load(TargetResourcesUpdater& updater) {
    return (updater.*member).load();
}
// The value's type is taken from load(), float for an atomic float, so one template serves every
// atomic member.
template <auto member>
static void Store(TargetResourcesUpdater& updater,
                  const decltype((std::declval<TargetResourcesUpdater&>().*member).load())& value) {
    updater.*member = value;
}
DESCRIBE(DownloadStage) {
    type.Value("NotStart", DownloadStage::NotStart);
    type.Value("Downloading", DownloadStage::Downloading);
    type.Value("Pause", DownloadStage::Pause);
    type.Value("Applying", DownloadStage::Applying);
}
DESCRIBE(ThreadEvent) {
    type.Base<engine::Counted>();
    type.Constructor<>();
    // The byte count and the client aren't offered, as they belong to the running transfer.
    type.States<&ThreadEvent::fileUrl, &ThreadEvent::filePath, &ThreadEvent::downloadMaxCount, &ThreadEvent::fileKVP>();
}
DESCRIBE(ResPersonInfo) {
    type.Base<engine::Counted>();
    type.Constructor<>();
    type.States<&ResPersonInfo::openId, &ResPersonInfo::headUrl>();
}
DESCRIBE(ResourcesSaveInfo) {
    type.Base<engine::Counted>();
    type.Summary("A record of which bundle files lie in one folder.");
    type.States<&ResourcesSaveInfo::localInfo>();
    type.Methods<&ResourcesSaveInfo::ContainsFile, &ResourcesSaveInfo::JudgeResFileInDic,
                 &ResourcesSaveInfo::RemoveLocalInfo, &ResourcesSaveInfo::WriteTmpInfo,
                 &ResourcesSaveInfo::SavaLocalInfoJson, &ResourcesSaveInfo::MergeDownloadResFile>();
}
static void AddScriptsEvent(TargetResourcesUpdater& updater, const ThreadEvent& job) {
    // Without the copy a script could change the job's strings while a transfer reads them.
    updater.AddEvent(job.Copy());
}
template <auto member>
static ResourcesSaveInfo* Record(TargetResourcesUpdater& updater) {
    return updater.*member;
}
DESCRIBE(TargetResourcesUpdater) {
    using T = TargetResourcesUpdater;
    type.Base<engine::Counted>();
    type.Summary("Fetches the sub-packages while people play.");
    type.StaticProperty<&T::Instance>();
    // Members that other threads use go through Load and Store. The plain ones under States have
    // no such protection and are for the main thread.
    type.Property<&Load<&T::downloadStage>, &Store<&T::downloadStage>>("downloadStage");
    type.Property<&Load<&T::targetTotalSize>, &Store<&T::targetTotalSize>>("targetTotalSize");
    type.Property<&Load<&T::targetDownloadSize>, &Store<&T::targetDownloadSize>>("targetDownloadSize");
    type.Property<&Load<&T::targetDownloadingSize>, &Store<&T::targetDownloadingSize>>("targetDownloadingSize");
    type.Property<&Load<&T::curMaxDownloadSize>, &Store<&T::curMaxDownloadSize>>("curMaxDownloadSize");
    type.Property<&Load<&T::needSpeed>, &Store<&T::needSpeed>>("needSpeed");
    type.Property<&Load<&T::forceFullSpeed>, &Store<&T::forceFullSpeed>>("forceFullSpeed");
    // The records have no setter: the pointers are constant, though scripts can change what they
    // point to.
    type.Property<&Record<&T::otherResourcesSaveInfo>>("otherResourcesSaveInfo");
    type.Property<&Record<&T::saResourcesSaveInfo>>("saResourcesSaveInfo");
    type.Property<&Record<&T::commonResourcesSaveInfo>>("commonResourcesSaveInfo");
    type.Property<&Record<&T::tmpResourcesSaveInfo>>("tmpResourcesSaveInfo");
    type.States<&T::commonResInfo, &T::sourceFolderPath, &T::commonFolderPath, &T::serverJsonInfoDic,
                &T::packcageTotalSizeDic, &T::packcageDownloadSizeDic, &T::realDiffInfo, &T::afterDownload,
                &T::reRequestNum, &T::isInit, &T::headLoadFilePath, &T::headLoadFilePathJson, &T::toBeStop,
                &T::bSpeedLimit, &T::sleepTime, &T::receiveByte, &T::averageReciveByte, &T::tmpDownloadResPath,
                &T::downloadedResFilePath, &T::tmpCommonDownloadResPath, &T::commonDownloadedResFilePath,
                &T::threadEvent, &T::state>();
    type.Methods<
        &T::GetTargetTotalSize, &T::GetTargetDownloadSize, &T::Init, &T::InitTargetResourcesUpdate,
        &T::InitCommonResFile, &T::LoadBuildInLuaInfo, &T::GetTargetSourceFolderABPath, &T::JudgeIsCommonResources,
        &T::GetTargetABPath, &T::WriteTmpDownLoadFileInfo, &T::SavaLocalInfoJson, &T::JudgeResourcesHadAndClearNull,
        &T::ClearAndGetDifFile, &T::ResetNewVersionState, &T::StartSmallBundlesDownload, &T::StopSmallBundleDownload,
        &T::RestartDownload, &T::clearSmallBundlesChche, &T::clearTargetCoroutine, &T::OnDownloadFinished,
        &T::InitBaseSubData, &T::DoSetBaseInfo, &T::GetDownloadSize, &T::EarlierCalculateTotalSize,
        &T::EnqueueThreadEvent, &T::ReTryDownload, &T::Stop, &T::IsFileDownload, &T::OnDestroy, &T::SavaHeadLocalInfo,
        &T::DownHeadPicture, &T::DownHeadPictueToLocal, &T::LoadOneImage, &T::GetImageByte, &T::DelayLoadHead>();
    // Kept out of the list above because scripts get the version that copies the job.
    type.Method<&AddScriptsEvent>("AddEvent");
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::TargetResourcesUpdater::serverJsonInfoDic);
GROWS(ZQ::Mgr::TargetResourcesUpdater::packcageTotalSizeDic);
GROWS(ZQ::Mgr::TargetResourcesUpdater::packcageDownloadSizeDic);
GROWS(ZQ::Mgr::TargetResourcesUpdater::events);
GROWS(ZQ::Mgr::TargetResourcesUpdater::curDownloadFileList);
GROWS(ZQ::Mgr::TargetResourcesUpdater::downLoadBytes);
GROWS(ZQ::Mgr::TargetResourcesUpdater::downLoadTicks);
GROWS(ZQ::Mgr::TargetResourcesUpdater::needDownHead);
GROWS(ZQ::Mgr::TargetResourcesUpdater::downHeadDictJson);
