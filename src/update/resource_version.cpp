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
DESCRIBE(ResPatchInfo) {
    type.Field<&ResPatchInfo::buildJob>("buildJob");
    type.Field<&ResPatchInfo::buildVer>("buildVer");
    type.Field<&ResPatchInfo::size>("size");
    type.Field<&ResPatchInfo::md5>("md5");
    type.Field<&ResPatchInfo::resVer>("resVer");
    type.Field<&ResPatchInfo::restempVer>("restempVer");
    type.Field<&ResPatchInfo::buildResTemp>("buildResTemp");
    type.Field<&ResPatchInfo::patchType>("patchType");
    type.Field<&ResPatchInfo::updateType>("updateType");
}
DESCRIBE(ResVersion) {
    type.Field<&ResVersion::buildJob>("buildJob");
    type.Field<&ResVersion::buildVer>("buildVer");
    type.Field<&ResVersion::resVer>("resVer");
    type.Field<&ResVersion::restempVer>("restempVer");
    type.Field<&ResVersion::buildResTemp>("buildResTemp");
    type.Field<&ResVersion::patchList>("patchList");
    type.Field<&ResVersion::patchFiles>("patchFiles");
    type.Field<&ResVersion::exFiles>("exFiles");
}
}  // namespace ZQ::Mgr
