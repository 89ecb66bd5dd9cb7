/*
 * Keeps the records of which bundle files each folder holds, in memory and, for the two download
 * folders, on disk. At start each record empties its list and fills it anew from its own source: a
 * main file with appended lines folded in, a list in the package, or the names found in a folder.
 * Afterwards each finished download changes the list and appends a line, until a save writes the
 * whole list and empties the line file.
 */
#include "update/download_record.h"

#include "assets/async_request_manager.h"
#include "assets/web_request.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "engine/base/files.h"
#include "engine/base/log.h"

namespace ZQ::Mgr {
using Utility::PUtil;

// Built on the first call, which C++ makes safe across threads, and kept until the program ends.
DownloadRecords& DownloadRecords::Instance() {
    static DownloadRecords records;
    return records;
}
engine::Routine DownloadRecords::Init() {
    for (ResourcesSaveInfo* record : std::initializer_list<ResourcesSaveInfo*>{
             &otherResourcesSaveInfo, &saResourcesSaveInfo, &commonResourcesSaveInfo, &tmpResourcesSaveInfo}) {
        engine::Routine init = record->InitLocalInfoDic(true);
        co_await init;
    }
}

engine::Routine ResourcesSaveInfo::InitLocalInfoDic(bool) {
    co_await engine::NextFrame();
}

// An entry without an md5 matches no text here, not even an empty one; ContainsFile asks for the
// name alone.
bool ResourcesSaveInfo::JudgeResFileInDic(const std::string& key, const std::string& md5) const {
    return localInfo.Has(key, md5);
}

// A line looks like "a.ab":{"md5":"0f","size":12}, with a comma and a newline at its end.
// MergeDownloadResFile relies on exactly these two closing characters. A missing md5 is written as
// an empty text.
void ResourcesSaveInfo::WriteTmpInfo(const std::string& path, const ResFilesInfo& info) {
    std::lock_guard guard(lockWriteObject);
    localInfo.Set(path, info);
    std::string line = engine::Print("{}:{\"md5\":{},\"size\":{}},\n", engine::Json(path).Compact(),
                                     engine::Json(info.md5.value_or("")).Compact(), info.size);
    if (!engine::AppendFile(tmpFilePath, line)) engine::Error("Save file {} Error!", tmpFilePath);
}

void ResourcesSaveInfo::SavaLocalInfoJson() {
    // The lock covers both writes. A line appended between them would be wiped with the temporary
    // file without being in the main one.
    std::lock_guard guard(lockWriteObject);
    // The lines go only when their content is safe in the main file.
    if (engine::WriteFile(downloadFilePath, localInfo.Text()))
        engine::WriteFile(tmpFilePath, "");
    else
        engine::Error("Save file {} Error!", downloadFilePath);
}

// Works from the two files and leaves localInfo alone, so InitFromFolder has to read the main file
// afterwards.
void ResourcesSaveInfo::MergeDownloadResFile(bool needCover) {
    std::lock_guard guard(lockWriteObject);
    auto lines = PUtil::LoadIfThere(tmpFilePath);
    if (!lines || lines->empty()) return;
    FileList fresh;
    try {
        if (lines->size() < 2) throw engine::JsonError("a line is cut off");
        // Cutting the last comma and newline and adding braces turns the lines into one JSON
        // object. If a name was appended twice, with sizes 5 and 7, the later line wins and 7
        // stays.
        fresh = FileList::Parse("{" + lines->substr(0, lines->size() - 2) + "}", tmpFilePath);
    } catch (const engine::JsonError& error) {
        engine::Error("MergeDownloadResFile ResourcesSaveInfo tmp falil {}", error.what());
        engine::WriteFile(tmpFilePath, "");
        return;
    }
    if (fresh.Count() == 0) return;
    FileList all;
    try {
        // If the main file can't be parsed, the list stays empty and the file is rewritten from
        // the fresh lines alone.
        if (auto text = PUtil::LoadIfThere(downloadFilePath)) all = FileList::Parse(*text, downloadFilePath);
    } catch (const engine::JsonError& error) {
        engine::Error("MergeDownloadResFile ResourcesSaveInfo file{}", error.what());
    }
    for (auto& [name, info] : fresh.Snapshot()) {
        if (needCover)
            all.Set(name, info);
        else
            all.Add(name, info);
    }
    if (engine::WriteFile(downloadFilePath, all.Text()))
        engine::WriteFile(tmpFilePath, "");
    else
        engine::Error("Save file {} Error!", downloadFilePath);
}

// The folder is taken by value because a coroutine keeps its own copy of such a parameter; a
// reference would dangle, as the callers pass a temporary.
engine::Routine ResourcesSaveInfo::InitFromFolder(std::string folder) {
    downloadFilePath = folder + "/downloadResFile.json";
    tmpFilePath = folder + "/tmpDownloadResFile.json";
    MergeDownloadResFile(true);
    localInfo.Clear();
    try {
        if (auto text = PUtil::LoadIfThere(downloadFilePath)) localInfo = FileList::Parse(*text, downloadFilePath);
    } catch (const engine::JsonError& error) {
        engine::Error("{}", error.what());
    }
    co_await engine::NextFrame();
}
engine::Routine OtherResourcesSaveInfo::InitLocalInfoDic(bool) {
    return InitFromFolder(engine::TheFolders().data + "/" + PUtil::getResourceVersionType());
}
engine::Routine CommonResourcesSaveInfo::InitLocalInfoDic(bool) {
    return InitFromFolder(engine::TheFolders().data + "/Common");
}

engine::Routine SAResourcesSaveInfo::InitLocalInfoDic(bool) {
    downloadFilePath = "file://" + engine::TheFolders().package + "/res_files.json";
    // Emptied before any step that can fail, so a missing manager, a failed request or a broken
    // text leaves an empty record and not a stale one.
    localInfo.Clear();
    AsyncRequestManager* manager = FrameworkFacade::asyncManager();
    if (!manager) {
        engine::Error("{} can't be read before START_UP made the request manager", downloadFilePath);
        co_return;
    }
    Fetched<BuildInFileLoader> request(downloadFilePath);
    co_await request.arrival;
    if (!request) {
        Utility::GameLog::LogError(downloadFilePath + "\n" + request->error());
        co_return;
    }
    try {
        localInfo = FileList::Parse(request->text().value_or(""), downloadFilePath);
    } catch (const engine::JsonError& error) {
        Utility::GameLog::LogError(downloadFilePath + "\n" + error.what());
    }
}

engine::Routine TmpResourcesSaveInfo::InitLocalInfoDic(bool) {
    tmpResource = engine::TheFolders().data + "/TMP/bundles/";
    localInfo.Clear();
    if (!engine::FolderExists(tmpResource)) co_return;
    // The files here have no list that describes them, so an entry tells no more than that the
    // name is there.
    for (auto& name : engine::ListFiles(tmpResource)) localInfo.Add(name, ResFilesInfo());
    co_await engine::NextFrame();
}
}  // namespace ZQ::Mgr
