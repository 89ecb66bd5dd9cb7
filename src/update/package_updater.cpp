/*
 * Compares the package that runs now with the record a former run left on disk, and unpacks
 * archives for scripts. Initialize publishes the given version in PVersion and PUtil, reads or
 * renews the local record, and on a change drops the lists by which a base package knows its
 * updates. It has to finish before ResourcesUpdater::Initialize, which takes the absence of
 * resInfoFile as its sign to start from the package's own record. Both updaterHandler and
 * updaterModel must be set before either routine runs.
 */
#include "update/package_updater.h"

#include "assets/async_request_manager.h"
#include "assets/web_request.h"
#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/archive.h"
#include "engine/scene/convert_routine.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "update/one_in_world.h"
#include "update/target_resources_updater.h"

namespace ZQ::Mgr {
using Utility::Format;
using Utility::GameLog;
using Utility::PUtil;
using Utility::PVersion;
using Utility::Utils;

PackageUpdater* PackageUpdater::instance() {
    return OneInWorld<PackageUpdater>();
}

engine::Routine PackageUpdater::Initialize(PkgVersion given) {
    pkgVer = given;
    PVersion::InitPkgVersion(given);
    PUtil::isBase = given.isBase;
    GameLog::Log(
        Format("5.PUtil.isBase:{0},buildJob:{1},buildVer:{2},clientVer:{3},scriptVer:{4},cfgVer:{5},msgVer:{6}"
               ",patchPath:{7},flag:{8},bundleEncode:{9}",
               given.isBase, given.buildJob, given.buildVer, given.clientVer, given.scriptVer, given.cfgVer,
               given.msgVer, given.patchPath, given.flag, given.bundleEncode));
    if (!Given(updaterHandler)->enableUpdater()) co_return;

    const std::string file = Given(updaterHandler)->pkgVerFile();
    bool changed = !PUtil::CheckFileExit(file);
    GameLog::Log(Format(" updaterHandler.pkgVerFile:{0} bool:{1}", file, !changed));
    PkgVersion local;
    // At most two rounds: a missing file is written first and then read, while one that can't be
    // parsed is reported, overwritten with the given version and read once more.
    for (bool again = changed;; again = true) {
        if (again) PUtil::SaveStringToFile(file, RecordText(given));
        try {
            local = ReadRecord<PkgVersion>(engine::Json::Parse(PUtil::LoadStringFromFile(file).value_or(""), file));
            break;
        } catch (const engine::JsonError& error) {
            Given(updaterModel)->ReportError(UpdaterErrorType::ParseException, file, error.what());
            if (again) co_return;  // the disk doesn't keep what is written
            changed = true;
        }
    }
    GameLog::Log(Format(" updaterHandler.pkgVerFile localVer:{0} buildVer:{1} buildinBuildVer:{1}", local.buildVer,
                        given.buildVer));
    // The stored oldBuildVer tells which package ran last: with "12" in the record and "13" given,
    // changed turns true even though the file was readable.
    if (local.oldBuildVer != given.buildVer) changed = true;
    local.oldBuildVer = given.buildVer;
    PVersion::InitLocalPkgVersion(local);
    PUtil::checkServerBuildVersionIsNew = PVersion::serverBuildVer != PVersion::localBuildVer || changed;
    GameLog::Log(
        Format(" updaterHandler.pkgVerFile serverlVer:{0} buildVerChanged:{1}"
               "PUtil.checkServerBuildVersionIsNew :{2}",
               PVersion::serverBuildVer, changed, PUtil::checkServerBuildVersionIsNew));
    // Without its resInfoFile, ResourcesUpdater::Initialize clears the patch folders and copies
    // the built-in record again. Other packages keep their lists.
    if (changed && PUtil::isBase) {
        Utils::DeletePath(Given(updaterHandler)->luaInfoFile());
        Utils::DeletePath(Given(updaterHandler)->resInfoFile());
        TargetResourcesUpdater::Instance()->ResetNewVersionState();
    }
    Given(updaterHandler)->InitPackageVersion();
}

engine::Routine PackageUpdater::LoadBuildInPkgInfo() {
    const std::string file = Given(updaterHandler)->pkgVerBuildInFile();
    Fetched<BuildInFileLoader> loader(file);
    co_await loader.arrival;
    if (!HasCome(loader, file, updaterModel)) co_return;
    // An empty record comes first, so after a parse error pkgVer holds defaults instead of the
    // previous version. If the file didn't arrive, the old value stays.
    pkgVer = PkgVersion();
    try {
        pkgVer = ReadRecord<PkgVersion>(engine::Json::Parse(*loader->text(), file));
    } catch (const engine::JsonError& error) {
        Given(updaterModel)->ReportError(UpdaterErrorType::ParseException, file, error.what());
    }
}

// Answers true or throws, never false. The reader is passed along with the result of opening it
// because the error text for either step comes from it.
static bool Extract(engine::ZipReader& zip, bool opened, const std::string& path) {
    if (!opened || !zip.ExtractAll(path)) throw engine::ScriptError(zip.Error());
    return true;
}
bool PackageUpdater::ExtractZipMemory(const std::string& bytes, const std::string& path) {
    // The path comes from a script and is checked before the archive is opened; the flag is true
    // for a place that is written, false for a file that is only read.
    engine::CheckScriptsPath(path, true);
    engine::ZipReader zip;
    return Extract(zip, zip.OpenMemory(bytes, "the archive"), path);
}
bool PackageUpdater::ExtractZipFile(const std::string& file, const std::string& path) {
    engine::CheckScriptsPath(file, false);
    engine::CheckScriptsPath(path, true);
    engine::ZipReader zip;
    return Extract(zip, zip.OpenFile(file), path);
}

DESCRIBE(PackageUpdater) {
    type.Base<engine::Counted>();
    type.Summary("Notices that another package was installed.");
    type.StaticProperty<&PackageUpdater::instance>();
    type.States<&PackageUpdater::updaterHandler, &PackageUpdater::updaterModel, &PackageUpdater::pkgVer>();
    type.Methods<&PackageUpdater::Initialize, &PackageUpdater::LoadBuildInPkgInfo, &PackageUpdater::Reset>();
    type.Statics<&PackageUpdater::ExtractZipMemory, &PackageUpdater::ExtractZipFile>();
}
}  // namespace ZQ::Mgr
