/*
 * Describes the version records and their enumerations, for scripts as well as for ReadRecord and
 * WriteRecord, which reach the members through these descriptions.
 */
#include "update/resource_version.h"

#include "engine/script/describe.h"

namespace ZQ::Mgr {

DESCRIBE(PatchType) {
    type.Value("Base", PatchType::Base);
    type.Value("Ex", PatchType::Ex);
    type.Value("Pre", PatchType::Pre);
}
DESCRIBE(PatchUpdateType) {
    type.Value("Confirm", PatchUpdateType::Confirm);
    type.Value("Slience", PatchUpdateType::Slience);
    type.Value("Force", PatchUpdateType::Force);
}
// A new member must be added here too, or the JSON functions neither read nor write it.
DESCRIBE(ResPatchInfo) {
    type.Fields<&ResPatchInfo::buildJob, &ResPatchInfo::buildVer, &ResPatchInfo::size, &ResPatchInfo::md5,
                &ResPatchInfo::resVer, &ResPatchInfo::restempVer, &ResPatchInfo::buildResTemp, &ResPatchInfo::patchType,
                &ResPatchInfo::updateType>();
}
DESCRIBE(ResVersion) {
    type.Fields<&ResVersion::buildJob, &ResVersion::buildVer, &ResVersion::resVer, &ResVersion::restempVer,
                &ResVersion::buildResTemp, &ResVersion::patchList, &ResVersion::patchFiles, &ResVersion::exFiles>();
}
}  // namespace ZQ::Mgr
