/*
 * Copies version records into the static fields of PVersion, where package, scripts, resources and
 * server each have their own group, and prints the installed ones as text. An Init call overwrites
 * its whole group, so a text unset in the record becomes unset here too and nothing of an earlier
 * record lingers. The DESCRIBE blocks list the holder and two of the records for scripts.
 */
#include "update/version_records.h"

#include "core/utility/format.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

// Takes four values of the record and leaves the local ones alone, so the package's own version
// and that of the downloads can be compared.
void PVersion::InitPkgVersion(const Mgr::PkgVersion& ver) {
    pkgBuildJob = ver.buildJob, pkgBuildVer = ver.buildVer;
    clientVer = ver.clientVer, scriptVer = ver.scriptVer;
}
void PVersion::InitLocalPkgVersion(const Mgr::PkgVersion& ver) {
    // localBuildVer repeats the record's buildVer; set both together, or the two disagree.
    localPkgVersion = ver;
    localBuildVer = ver.buildVer;
}
void PVersion::InitLuaVersion(const Mgr::LuaVersion& ver) {
    luaBuildJob = ver.buildJob, luaBuildVer = ver.buildVer, luaEncoder = ver.luaEncoder, luaVer = ver.luaVer;
}
void PVersion::InitResVersion(const Mgr::ResVersion& ver) {
    resBuildJob = ver.buildJob, resBuildVer = ver.buildVer, resVer = ver.resVer, restempVer = ver.restempVer;
}
// The last three lines carry no label: they are build job and build version of the package, the
// scripts and the resources, in this order.
std::string PVersion::GetVersionText() {
    return Format("client:\t{0}\n", clientVer) + Format("code:\t{0}\n", scriptVer) + Format("lua:\t{0}\n", luaVer) +
           Format("res:\t{0}, {1}\n", resVer, restempVer) + Format("{0}:{1}\n", pkgBuildJob, pkgBuildVer) +
           Format("{0}:{1}\n", luaBuildJob, luaBuildVer) + Format("{0}:{1}\n", resBuildJob, resBuildVer);
}

DESCRIBE(PVersion) {
    type.Summary("Which versions are installed, and which the server has.");
    type.Statics<&PVersion::pkgBuildJob, &PVersion::pkgBuildVer, &PVersion::clientVer, &PVersion::scriptVer,
                 &PVersion::luaBuildJob, &PVersion::luaBuildVer, &PVersion::luaEncoder, &PVersion::luaVer,
                 &PVersion::resBuildJob, &PVersion::resBuildVer, &PVersion::resVer, &PVersion::restempVer,
                 &PVersion::serverBuildVer, &PVersion::serverResVer, &PVersion::serverLuaVer, &PVersion::localBuildVer,
                 &PVersion::localPkgVersion, &PVersion::InitPkgVersion, &PVersion::InitLocalPkgVersion,
                 &PVersion::InitServerPkgVersion, &PVersion::InitServerResVersion, &PVersion::InitServerLuaVersion,
                 &PVersion::SetLuaVer, &PVersion::SetResVer, &PVersion::InitLuaVersion, &PVersion::InitResVersion,
                 &PVersion::GetVersionText>();
}
}  // namespace ZQ::Utility

namespace ZQ::Mgr {
DESCRIBE(PkgVersion) {
    type.Fields<&PkgVersion::buildJob, &PkgVersion::buildVer, &PkgVersion::scriptVer, &PkgVersion::clientVer,
                &PkgVersion::cfgVer, &PkgVersion::msgVer, &PkgVersion::patchPath, &PkgVersion::flag,
                &PkgVersion::bundleEncode, &PkgVersion::isBase, &PkgVersion::oldBuildVer>();
}
DESCRIBE(LuaVersion) {
    type.Fields<&LuaVersion::buildJob, &LuaVersion::buildVer, &LuaVersion::luaEncoder, &LuaVersion::luaVer,
                &LuaVersion::luaMD5, &LuaVersion::lua64MD5>();
}
}  // namespace ZQ::Mgr
