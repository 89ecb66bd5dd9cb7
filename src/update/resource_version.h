#pragma once
#include <string>
#include <vector>

#include "update/file_list.h"

/// The records of resource versions and patches, as "res_info.json" and the server's "patch_list.json" hold them.
/// Example: ResVersion version = ReadRecord<ResVersion>(engine::Json::Parse(text, path));
namespace ZQ::Mgr {

enum class PatchType { Base = 1, Ex = 2, Pre = 3 };  // at launch; in the background or in game; ahead of its release
enum class PatchUpdateType { Confirm = 1, Slience = 2, Force = 3 };

struct ResPatchInfo {
    std::string buildJob, buildVer;  // buildVer names its folders
    double size = 0;                 // bytes still to download
    std::string md5;
    int32_t resVer = 0, restempVer = 0;
    bool buildResTemp = false;
    PatchType patchType{};  // 0 when it wasn't said
    PatchUpdateType updateType{};
};

struct ResVersion {
    std::string buildJob, buildVer;
    int32_t resVer = 0, restempVer = 0;
    bool buildResTemp = false;
    std::vector<ResPatchInfo> patchList;  // applied or downloaded ahead
    FileList patchFiles, exFiles;         // what patches put into the patched and the extra bundle folder
};

/// Enumerations as numbers; missing members keep their defaults.
template <class T>
T ReadRecord(const engine::Json& json) {
    engine::References references;
    references.enumNames = false;
    T record;
    engine::FieldsFromJson(engine::TypeFor<T>(), json, &record, references);
    return record;
}
template <class T>
engine::Json WriteRecord(const T& record) {
    engine::References references;
    references.enumNames = false;
    return engine::FieldsToJson(engine::TypeFor<T>(), &record, references);
}
}  // namespace ZQ::Mgr
