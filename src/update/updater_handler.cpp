/*
 * Finds out where the game's updates are and passes the result to the rest of the client.
 * Initialize reads the package's version record and base address, then a configuration from a
 * local file or the server, perhaps replaced by a redirected one. TakeConfig stores a
 * configuration and copies its common part to PUtil; TakeFinal then sets PVersion, the updating
 * switch and the server list address. InitPackageVersion has to come after that, since it builds
 * the patch addresses from those versions and the configuration.
 */
#include "update/updater_handler.h"

#include <ctime>

#include "assets/async_request_manager.h"
#include "assets/web_request.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "engine/scene/clock.h"
#include "engine/scene/convert_routine.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"
#include "update/force_success_request.h"

namespace Orvane::Manager {
using ZQ::FrameworkFacade;
using ZQ::Mgr::BuildInFileLoader;
using ZQ::Utility::Format;
using ZQ::Utility::GameLog;
using ZQ::Utility::PUtil;
using ZQ::Utility::PVersion;

// --- files ----------------------------------------------------------------------------------------------------------

UpdaterHandler::UpdaterHandler() {
    const std::string package = ZQ::Utility::Utils::streamingAssetsUrl();
    const auto& folders = engine::TheFolders();
    _quilletWendleChannelFile = package + "/quillet_wendle_config.json";
    _pkgVerBuildInFile = package + "/version.json";
    _luaInfoBuildInFile = package + "/lua_info.json";
    _luaZipBuildInFile = package + "/lua.zip";
    _lua64ZipBuildInFile = package + "/lua64.zip";
    _luaPatchTempPath = folders.cache + "/patch/lua/";
    _lua64PatchTempPath = folders.cache + "/patch/lua64/";
    _resInfoBuildInFile = package + "/res_info.json";
    _resPatchTempPath = folders.data + "/patch/res/";
    _servListInfoFile = folders.data + "/server_list_info.json";
    _servListInfoBuildInFile = package + "/server_list_info.json";
    _resFilesBuildInFile = package + "/res_files.json";
    SetLocalFiles();
}
// The folder is named after the resource version type, so these three paths change together. They
// are fixed at the moment of the call, so a change of the type needs another call.
void UpdaterHandler::SetLocalFiles() {
    const std::string folder = engine::TheFolders().data + "/" + PUtil::getResourceVersionType();
    _pkgVerFile = folder + "/version.json";
    _luaInfoFile = folder + "/lua_info.json";
    _resInfoFile = folder + "/res_info.json";
}
// Asks the same question as luaPatchTempRoot, so archive and patch folder agree: 32-bit bytecode
// gives lua.zip with patch/lua/, otherwise lua64.zip with patch/lua64/.
std::string UpdaterHandler::luaZipBuildInFile() const {
    return PUtil::isUse32ByteCode() ? _luaZipBuildInFile : _lua64ZipBuildInFile;
}
std::string UpdaterHandler::luaPatchTempRoot() const {
    return PUtil::isUse32ByteCode() ? _luaPatchTempPath : _lua64PatchTempPath;
}

// --- addresses ------------------------------------------------------------------------------------------------------

/// The server's folder of this client. It outlives restarts; the server's word counts only while there is none.
static std::string RemoteFolder() {
    std::string folder = engine::ThePreferences().Text("VersionType_New", PUtil::curResFolder);
    engine::Log("---getResourceVersionType_Remote----={},default_folder={}", folder, PUtil::curResFolder);
    return folder;
}
std::string UpdaterHandler::pkgVerURL() const {
    const std::string folder = RemoteFolder();
    return config ? config->androidMainUrl + folder + "/_new_glimora.json" : "";
}
// Sets all patch addresses together and gives PUtil copies of the two roots, so changing a member
// alone would leave PUtil on the old one.
void UpdaterHandler::InitPackageVersion() {
    std::string build;
    // The first non-empty version wins. With no server version, a local 1.3 and a package 1.2,
    // build is 1.3 and the patch root ends in 1.3/patchinfo/.
    for (const auto& known : {PVersion::serverBuildVer, PVersion::localBuildVer, PVersion::pkgBuildVer})
        if (build.empty()) build = known.value_or("");
    const std::string base = (config ? config->androidMainUrl : "") + RemoteFolder() + "/" + build;
    _pkgPatchURL = base + "/patchinfo/";
    _pkgPatchLuaURL = base + "/patchlua/";
    GameLog::Log("6.开始升级pkgPatchURL:" + _pkgPatchURL + " pkgPatchLuaURL:" + _pkgPatchLuaURL);
    _resPatchListURL = _pkgPatchURL + "patch_list.json";
    PUtil::targetABInfoPath = _pkgPatchURL;
    PUtil::targetLuaInfoPath = _pkgPatchLuaURL;
}
std::string UpdaterHandler::GetLuaPatchFileURL(const ZQ::Mgr::LuaVersion& ver) const {
    return Format("{0}/{1}.lua.zip", _pkgPatchURL, ver.buildVer);
}
std::string UpdaterHandler::GetResPatchFileURL(const ZQ::Mgr::ResPatchInfo& patchInfo) const {
    return Format("{0}/{1}.res.zip", _pkgPatchURL, patchInfo.buildVer);
}
std::string UpdaterHandler::GetPatchFileURL(const ZQ::Mgr::ResPatchInfo& patchInfo, const std::string& filePath) const {
    return Format("{0}/res_{1}/{2}", _pkgPatchURL, patchInfo.buildVer, filePath);
}
// Needs no build version of its own, because _pkgPatchURL already contains the one
// InitPackageVersion picked.
std::string UpdaterHandler::GetTargetPatchFileURL(const std::string& filePath) const {
    return Format("{0}/{1}/{2}", _pkgPatchURL, "SmallBundles", filePath);
}
static std::string LocalTime(const char* format) {
    const time_t now = time_t(engine::WallClock() / 1000);
    std::tm local{};
    localtime_r(&now, &local);
    char text[32];
    // strftime returns the length without the closing zero and has run before the string is built,
    // whichever argument is evaluated first. A text too long for the buffer would give 0 and so an
    // empty string.
    return std::string(text, std::strftime(text, sizeof text, format, &local));
}
std::string UpdaterHandler::Stamp() {
    return LocalTime("%Y%M%d%I%M%S");
}
std::string UpdaterHandler::TimeOfDay() {
    return LocalTime("%H:%M:%S");
}

// --- the way to the configuration -----------------------------------------------------------------------------------

engine::Routine UpdaterHandler::LoadBuildInPkgInfo() {
    ZQ::Mgr::Fetched<BuildInFileLoader> loader(_pkgVerBuildInFile);
    co_await loader.arrival;
    // Emptied before the result is looked at, so a failed load or bad JSON leaves default values,
    // not those of an earlier call. Neither failure reaches the caller.
    pkgVer = {};
    if (!loader) {
        GameLog::LogError(_pkgVerBuildInFile, loader->error());
        co_return;
    }
    try {
        pkgVer = ZQ::Mgr::ReadRecord<ZQ::Mgr::PkgVersion>(engine::Json::Parse(*loader->text(), _pkgVerBuildInFile));
        GameLog::Log("1.LoadBuildInPkgInfo pkgVerBuildInFile :" + _pkgVerBuildInFile +
                     " pkgVer.patchPath:" + pkgVer.patchPath.value_or(""));
    } catch (const engine::JsonError& error) {
        GameLog::LogError(_pkgVerBuildInFile, error.what());
    }
}

engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> UpdaterHandler::FetchJson(const std::string& address,
                                                                       std::function<void(const engine::Json&)> use) {
    // Holds its own copy of the address, because it may be called after FetchJson has returned.
    // Each call makes a new loader.
    auto make = [address] { return engine::Make<BuildInFileLoader>(address); };
    return ForceSuccessRequest::Fetch<BuildInFileLoader>(
        updaterModel, address, make, [=](BuildInFileLoader& done) { use(ReadObject(*done.text(), address)); });
}
/// What comes in place of a configuration is often a page.
engine::Json UpdaterHandler::ReadObject(const std::string& text, const std::string& source) {
    engine::Json json = engine::Json::Parse(text, source);
    // Valid JSON isn't enough: an array such as [1] parses but has no named fields. The error type
    // is that of a parse failure, so one handler covers both.
    if (!json.IsObject()) throw engine::JsonError(source + ": this is no configuration");
    return json;
}

void UpdaterHandler::TakeConfig(const engine::Json& json) {
    // If ReadRecord throws, the assignment doesn't happen: the previous config stays and
    // TakeCommon doesn't run. Otherwise the whole record is replaced, with nothing merged from the
    // one before.
    config = ZQ::Mgr::ReadRecord<UpdaterConfig>(json);
    TakeCommon();
}

static void TakeFolderChoice(const engine::Json& choice) {
    // The default comes first, then a matching entry replaces it. With version_folder
    // "1.0=old|1.1=new", client 1.1 gets "new" and client 1.2 keeps the default. The loop has no
    // early exit, so the later of two entries for one version wins.
    PUtil::curResFolder = choice["default_folder"].Text();
    for (const std::string& entry : engine::Split(choice["version_folder"].Text(), '|')) {
        const auto parts = engine::Split(entry, '=');
        if (parts.size() > 1 && parts[0] == PUtil::GetClientVertion()) PUtil::curResFolder = parts[1];
    }
}

engine::Routine UpdaterHandler::Initialize(ZQ::Mgr::InitSceneUIManager*) {
    // Clears what an earlier run left, so a run that ends without a configuration leaves updating
    // off even if it was on before.
    config.reset();
    _enableUpdater = PUtil::enableUpdater = false;  // until a configuration says otherwise
    engine::Routine versions = LoadBuildInPkgInfo();
    co_await versions;
    PUtil::flag = pkgVer.flag;

    const std::string baseFile = ZQ::Utility::Utils::streamingAssetsUrl() + "/update.txt";
    ZQ::Mgr::Fetched<BuildInFileLoader> baseLoader(baseFile);
    co_await baseLoader.arrival;
    if (!baseLoader) {
        GameLog::LogError(baseFile + "\n" + baseLoader->error());
        co_return;
    }
    const std::string base = *baseLoader->text();

    const std::string ownFile = engine::TheFolders().data + "/update_temp.json";
    // A local configuration ends the search whether or not it can be read: no server request or
    // redirect follows. If it can't be parsed, config stays empty and updating off. update.txt has
    // to load before this point is reached.
    if (PUtil::CheckFileExit(ownFile)) {
        try {
            TakeConfig(ReadObject(PUtil::LoadStringFromFile(ownFile).value_or(""), ownFile));
            TakeFinal();
        } catch (const engine::JsonError& error) {
            GameLog::LogError(ownFile + "\n" + error.what());
        }
        co_return;
    }

    std::string address = engine::ToLower(base + "update.json?v=" + Stamp());
    if (!pkgVer.buildJob.value_or("").empty()) {
        // tmpFlag goes before the package's flag, and with neither the suffix is empty. A flag of
        // _a leads to update_android_a/vercfg.json under the base address.
        const std::string channel =
            base + "update_android" + ZQ::Const::GameConst::tmpFlag.value_or(pkgVer.flag.value_or(""));
        const std::string choice = engine::ToLower(channel + "/vercfg.json?v=" + Stamp());
        GameLog::Log(Format("2.serCfgUrl={0}", choice));
        auto chosen = FetchJson(choice, &TakeFolderChoice);
        co_await chosen;
        if (engine::ThePreferences().Text("VersionType_New").empty()) {
            engine::Log("setResourceVersionType：{}", PUtil::curResFolder);
            PUtil::setResourceVersionType(PUtil::curResFolder);
            engine::ThePreferences().Save();
            co_await engine::Seconds(0.5f);
        }
        SetLocalFiles();
        // RemoteFolder is asked only now because TakeFolderChoice has just set the fallback it
        // uses when nothing is saved. The whole address is put in lower case, so a folder Beta
        // asks for beta.json.
        address = engine::ToLower(channel + "/" + RemoteFolder() + ".json?v=" + Stamp());
        GameLog::Log(Format("2.1.updateUrl:{0}", address));
    }
    // keep is a counted reference: the handler can't be destroyed while the request still holds
    // this callback, which writes to it.
    auto fetched = FetchJson(address, [this, keep = engine::Ptr(this)](const engine::Json& json) {
        TakeConfig(json);
        PUtil::preUpdateLua = config->preUpdateLua;
        PUtil::preUpdateRes = config->preUpdateRes;
        GameLog::Log(Format("前置强制更新数量 luaCount：{0}, resCount：{1}", PUtil::preUpdateLua.size(),
                            PUtil::preUpdateRes.size()));
    });
    co_await fetched;
    // The wait can end without a configuration, and everything below reads config.
    if (!config) co_return;

    const std::string version = PUtil::GetClientVertion();
    GameLog::Log(Format("3.是否重定向，Application.version:{0},config.appVersion：{1}，config.redirectUrl：{2} ",
                        version, config->appVersion, config->redirectUrl));
    // Only the client version named in the configuration is redirected. With appVersion 1.4,
    // client 1.4 fetches the second configuration, while client 1.5 stays with the first.
    if (!config->appVersion.empty() && config->appVersion == version && !config->redirectUrl.empty()) {
        engine::Routine redirect = RedirectUrlInfo(config->redirectUrl);
        co_await redirect;
    }
    TakeFinal();
}

// Takes the address by value, so the routine keeps its own text when TakeConfig replaces the
// config that the argument was read from.
engine::Routine UpdaterHandler::RedirectUrlInfo(std::string redirectUrl) {
    const std::string address = redirectUrl + "?v=" + Stamp();
    GameLog::Log("RedirectUrl Start ---" + address);
    auto fetched = FetchJson(address, [this, keep = engine::Ptr(this)](const engine::Json& json) {
        TakeConfig(json);
        _enableUpdater = PUtil::enableUpdater = config->enableUpdater;
        _serverListURL = config->serverListURL.value_or("");
    });
    co_await fetched;
}

/// What every configuration gives to the client's state, wherever it came from.
void UpdaterHandler::TakeCommon() {
    PUtil::isInSide = config->isInside;
    // TakeFinal copies these three from PUtil to PVersion, so a configuration has to pass through
    // here first.
    PUtil::appVersion = config->appVersion;
    PUtil::luaVersion = config->luaVersion;
    PUtil::resVersion = config->resVersion;
    PUtil::tipUrl = config->tipUrl;
    PUtil::tipVer = config->tipVer;
    PUtil::noticeVer = config->noticeVer;
    PUtil::isOpenCheckAndroidUdid = config->isOpenCheckAndroidUdid;
    PUtil::configUrl = config->configUrl;
    PUtil::webGameUrl = config->webGameUrl;
    PUtil::smallPkgCount = config->smallPkgCount;
    PUtil::loginUrl = config->loginUrl;
    PUtil::getipUrl = config->getipUrl;
    PUtil::KPChannelId = config->KPChannelId;
    PUtil::JVChannelId = config->JVChannelId;
    PUtil::vrakDirReleaseUrl = config->vrakDirReleaseUrl;
    PUtil::serverMapTreeId = config->serverMapTreeId;
    PUtil::vrakFriendUrl = config->vrakFriendUrl;
    PUtil::isRemoveLocalMd5Diff = config->isRemoveLocalMd5Diff;
}

// Reads config without a check, so one must have been taken. Initialize calls it after the
// redirect, so the values come from the configuration that was taken last.
void UpdaterHandler::TakeFinal() {
    PVersion::serverBuildVer = PUtil::appVersion;
    PVersion::serverLuaVer = PUtil::luaVersion;
    PVersion::serverResVer = PUtil::resVersion;
    _enableUpdater = PUtil::enableUpdater = config->enableUpdater;
    _serverListSwitch = config->serverListSwitch;
    // Switch 1, the default, picks serverListURL, or an empty text if that is absent; any other
    // number picks serverListURL2.
    _serverListURL = _serverListSwitch == 1 ? config->serverListURL.value_or("") : config->serverListURL2;
    PUtil::servNavType = config->servNavType;
    PUtil::new_privacy_url = config->new_privacy_url;
    PUtil::reviewSwitchJson = config->reviewSwitchJson;
    PUtil::isHideProgerssBar = config->isHideProgerssBar;
    PUtil::apkDownloadUrl = config->apkDownloadUrl;
    PUtil::apkVersion = config->apkVersion;
    PUtil::apkSize = config->apkSize;
    GameLog::Log(Format("4.enableUpdater:{0},serverListURL：{1},appVersion {2},LuaVersion {3},resVersion {4} ",
                        config->enableUpdater, config->serverListURL, config->appVersion, config->luaVersion,
                        config->resVersion));
    GameLog::Log(Format("4.1.loginUrl:{0},getipUrl：{1} ", config->loginUrl, config->getipUrl));
}

// --- the publisher's own services -----------------------------------------------------------------------------------

engine::Routine UpdaterHandler::Initialize_Wendle(ZQ::Mgr::InitSceneUIManager*) {
    co_await engine::NextFrame();
}
// Does only the first step of Initialize, the version record and its flag. It asks no server, and
// config stays as it was.
engine::Routine UpdaterHandler::PreLoadBuildInPkgInfoForWendle() {
    GameLog::Log("wendleLog", " PreLoadBuildInPkgInfoForWendle called");
    engine::Routine versions = LoadBuildInPkgInfo();
    co_await versions;
    PUtil::flag = pkgVer.flag;
    engine::Routine channel = LoadQuilletWendleChannelData();
    co_await channel;
}
engine::Routine UpdaterHandler::LoadQuilletWendleChannelData() {
    // This statement makes the empty body a coroutine; without it the function would end without
    // returning its Routine.
    co_return;
}

DESCRIBE(UpdaterConfig) {
    type.Name("Orvane.Manager.UpdaterHandler.UpdaterConfig");
    using C = UpdaterConfig;
    // The server's JSON is read by these names, so renaming a member also changes the key it is
    // read from.
    type.Fields<&C::isRC, &C::enableUpdater, &C::isRemoveLocalMd5Diff, &C::serverListURL, &C::serverListURL2,
                &C::serverListSwitch, &C::noticeUrl, &C::isInside, &C::appVersion, &C::resVersion, &C::luaVersion,
                &C::noticeVer, &C::tipUrl, &C::tipVer, &C::isOpenCheckAndroidUdid, &C::configUrl, &C::webGameUrl,
                &C::redirectUrl, &C::smallPkgCount, &C::androidMainUrl, &C::loginUrl, &C::getipUrl, &C::KPChannelId,
                &C::JVChannelId, &C::servNavType, &C::KPtribeUrl, &C::serverMapTreeId, &C::vrakVarnetTest,
                &C::vrakDirReleaseUrl, &C::vrakFriendUrl, &C::new_privacy_url, &C::reviewSwitchJson,
                &C::isHideProgerssBar, &C::IOSAppStoreUrl, &C::apkDownloadUrl, &C::apkVersion, &C::apkSize,
                &C::preUpdateLua, &C::preUpdateRes>();
}
DESCRIBE(UpdaterHandler) {
    type.Base<ZQ::Mgr::IUpdaterHandler>();
    type.Summary("Where the game's updates come from: the server's configuration, files and addresses.");
    type.Constructor<>();
    using H = UpdaterHandler;
    type.States<&H::pkgVer, &H::config>();
    // The member needs its underscore because enableUpdater is already the getter's name in the
    // class; scripts see the plain name.
    type.State<&H::_enableUpdater>("enableUpdater");
    type.State<&H::_pkgDownloadURL>("pkgDownloadURL");
    type.State<&H::_pkgPatchURL>("pkgPatchURL");
    type.State<&H::_pkgPatchLuaURL>("pkgPatchLuaURL");
    type.State<&H::_resPatchListURL>("resPatchListURL");
    type.State<&H::_serverListURL>("serverListURL");
    type.State<&H::_serverListSwitch>("serverListSwitch");
    type.Properties<&H::quilletWendleChannelFile>();
    type.Methods<&H::Initialize, &H::LoadBuildInPkgInfo, &H::RedirectUrlInfo, &H::Initialize_Wendle,
                 &H::PreLoadBuildInPkgInfoForWendle, &H::LoadQuilletWendleChannelData>();
}
}  // namespace Orvane::Manager

namespace ZQ::Mgr {
DESCRIBE(QuilletWendleConfig) {
    type.Fields<&QuilletWendleConfig::quillet_ChannelId, &QuilletWendleConfig::wendle_ChannelId,
                &QuilletWendleConfig::quillet_url, &QuilletWendleConfig::wendle_url>();
}
DESCRIBE(IUpdaterHandler) {
    type.Base<engine::Counted>();
    using H = IUpdaterHandler;
    // These are pointers to virtual functions, so a call through them on an UpdaterHandler reaches
    // its overrides.
    type.Properties<&H::enableUpdater, &H::pkgDownloadURL, &H::pkgPatchURL, &H::pkgVerFile, &H::pkgVerBuildInFile,
                    &H::pkgVerURL, &H::luaInfoFile, &H::luaInfoBuildInFile, &H::luaZipBuildInFile, &H::luaPatchTempRoot,
                    &H::resPatchListURL, &H::resInfoFile, &H::resFilesBuildInFile, &H::resInfoBuildInFile,
                    &H::resPatchTempRoot, &H::resDiffFileName, &H::serverListFile, &H::serverListBuildInFile,
                    &H::serverListURL, &H::serverListSwitch, &H::pkgPatchLuaURL>();
    // A script has to call InitPackageVersion before the four address methods, since they build on
    // the patch root it sets.
    type.Methods<&H::InitPackageVersion, &H::GetLuaPatchFileURL, &H::GetResPatchFileURL, &H::GetPatchFileURL,
                 &H::GetTargetPatchFileURL>();
}
}  // namespace ZQ::Mgr
