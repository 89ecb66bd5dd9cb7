#pragma once
#include <mutex>
#include <string>

#include "engine/scene/routine.h"
#include "update/file_list.h"

/// Which bundle files lie in which folder. The path policy of the resources manager goes by these records and never by
/// what merely lies on the disk; the downloaders write them.
///
///     record   folder                       written by the client
///     version  data/STAB/bundles            yes: downloadResFile.json, and tmpDownloadResFile.json for what came since
///     common   data/Common/bundles          the same
///     package  package/bundles              no: res_files.json
///     tmp      data/TMP/bundles             no: whatever lies there counts
///
/// A finished download costs one appended line; `SavaLocalInfoJson` writes the whole record. After a crash the next
/// start folds the lines in. Threads: `WriteTmpInfo`, the saves and the questions from any; `InitLocalInfoDic` on the
/// main thread, before all others. Example:
///     co_await record.InitLocalInfoDic(true);
///     if (!record.JudgeResFileInDic(name, md5)) Download(name);
namespace ZQ::Mgr {

class ResourcesSaveInfo : public engine::Counted {
public:
    FileList localInfo;

    /// Reads the record anew. The base waits one frame.
    virtual engine::Routine InitLocalInfoDic(bool needCover);
    bool ContainsFile(const std::string& key) const { return localInfo.Has(key); }
    bool JudgeResFileInDic(const std::string& key, const std::string& md5) const;
    /// From memory alone.
    void RemoveLocalInfo(const std::string& key) { localInfo.Remove(key); }
    void WriteTmpInfo(const std::string& path, const ResFilesInfo& info);
    void SavaLocalInfoJson();
    /// Folds the appended lines into the main file; with `needCover` they replace older entries.
    void MergeDownloadResFile(bool needCover);

    const std::string& MainFile() const { return downloadFilePath; }
    const std::string& TemporaryFile() const { return tmpFilePath; }

protected:
    void Unheld() override {}  // its owner has it as a member
    engine::Routine InitFromFolder(std::string folder);
    std::string tmpFilePath, downloadFilePath;
    std::mutex lockWriteObject;
};

class OtherResourcesSaveInfo final : public ResourcesSaveInfo {
public:
    engine::Routine InitLocalInfoDic(bool needCover) override;
};
class CommonResourcesSaveInfo final : public ResourcesSaveInfo {
public:
    engine::Routine InitLocalInfoDic(bool needCover) override;
};
class SAResourcesSaveInfo final : public ResourcesSaveInfo {
public:
    engine::Routine InitLocalInfoDic(bool needCover) override;
};
class TmpResourcesSaveInfo final : public ResourcesSaveInfo {
public:
    engine::Routine InitLocalInfoDic(bool needCover) override;
    const std::string& Folder() const { return tmpResource; }

private:
    std::string tmpResource;
};

/// The four of this run. The sub-package downloader owns their upkeep and offers them under its own names; the path
/// policy reads them here.
struct DownloadRecords {
    OtherResourcesSaveInfo otherResourcesSaveInfo;
    SAResourcesSaveInfo saResourcesSaveInfo;
    CommonResourcesSaveInfo commonResourcesSaveInfo;
    TmpResourcesSaveInfo tmpResourcesSaveInfo;

    static DownloadRecords& Instance();
    /// All four, one after the other.
    engine::Routine Init();
};
}  // namespace ZQ::Mgr
