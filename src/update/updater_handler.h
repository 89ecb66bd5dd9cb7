#pragma once
#include <optional>
#include <string>
#include <vector>

#include "assets/web_request.h"
#include "engine/scene/routine.h"
#include "engine/script/script_ref.h"
#include "update/updater_model.h"
#include "update/version_records.h"

/// Where the game's updates come from. At the launch, and again before each update in the game, `Initialize` goes the
/// way from the package to the server's configuration:
///
///     package "version.json", "update.txt"  →  vercfg.json: which folder  →  FOLDER.json: the configuration
///                                           →  perhaps a replacement of it  →  PUtil, PVersion and the addresses here
///
/// Afterwards it tells the updaters their files and addresses. A file "update_temp.json" in the data folder takes the
/// place of the server's answer. Threads: main thread.
/// Errors: without "update.txt" updating is off, and the game starts with what it has. A server that doesn't answer, or
/// with something else, is asked again as often as the player wants.
namespace ZQ::Mgr {
class InitSceneUIManager;

/// What the launch gives an updater; scripts may ask one that has nothing yet, and get an error.
template <class T>
T* Given(const engine::Ptr<T>& part) {
    if (!part) throw engine::ScriptError("an updater works only when the launch has prepared it");
    return part.Get();
}

/// Whether it has come; else the launcher says why not.
template <class R, class M>
bool HasCome(const Fetched<R>& fetched, const std::string& address, const engine::Ptr<M>& launcher) {
    if (!fetched) Given(launcher)->ReportError(UpdaterErrorType::WebRequestError, address, fetched->error());
    return bool(fetched);
}

/// The updaters' view of it.
class IUpdaterHandler : public engine::Counted {
public:
    virtual bool enableUpdater() const = 0;
    virtual std::string pkgDownloadURL() const = 0;
    virtual std::string pkgPatchURL() const = 0;
    virtual std::string pkgVerFile() const = 0;
    virtual std::string pkgVerBuildInFile() const = 0;
    virtual std::string pkgVerURL() const = 0;
    virtual std::string luaInfoFile() const = 0;
    virtual std::string luaInfoBuildInFile() const = 0;
    virtual std::string luaZipBuildInFile() const = 0;
    virtual std::string luaPatchTempRoot() const = 0;
    virtual std::string resPatchListURL() const = 0;
    virtual std::string resInfoFile() const = 0;
    virtual std::string resFilesBuildInFile() const = 0;
    virtual std::string resInfoBuildInFile() const = 0;
    virtual std::string resPatchTempRoot() const = 0;
    virtual std::string resDiffFileName() const = 0;
    virtual std::string serverListFile() const = 0;
    virtual std::string serverListBuildInFile() const = 0;
    virtual std::string serverListURL() const = 0;
    virtual int32_t serverListSwitch() const = 0;
    virtual std::string pkgPatchLuaURL() const = 0;
    /// Sets the patch addresses, from the server's build version or else the newest one that is known.
    virtual void InitPackageVersion() = 0;
    virtual std::string GetLuaPatchFileURL(const LuaVersion& ver) const = 0;
    virtual std::string GetResPatchFileURL(const ResPatchInfo& patchInfo) const = 0;
    virtual std::string GetPatchFileURL(const ResPatchInfo& patchInfo, const std::string& filePath) const = 0;
    virtual std::string GetTargetPatchFileURL(const std::string& filePath) const = 0;
};

/// Settings of the publisher's own services, which this client doesn't use.
struct QuilletWendleConfig {
    uint32_t quillet_ChannelId = 0, wendle_ChannelId = 0;
    std::string quillet_url, wendle_url;
};
}  // namespace ZQ::Mgr

namespace Orvane::Manager {

/// The server's configuration, read by the names of its fields.
struct UpdaterConfig {
    bool isRC = false, enableUpdater = false, isRemoveLocalMd5Diff = true;
    std::optional<std::string> serverListURL;
    std::string serverListURL2;
    int32_t serverListSwitch = 1;
    std::optional<std::string> noticeUrl;
    bool isInside = false;
    std::string appVersion;  // the build on the server
    int32_t resVersion = 0, luaVersion = 0;
    std::string noticeVer, tipUrl, tipVer;
    bool isOpenCheckAndroidUdid = false;
    std::string configUrl, webGameUrl, redirectUrl;
    int32_t smallPkgCount = 0;
    std::string androidMainUrl, loginUrl, getipUrl;
    int32_t KPChannelId = -1, JVChannelId = -1;
    bool servNavType = false;
    std::string KPtribeUrl;
    int32_t serverMapTreeId = 1, vrakVarnetTest = 0, vrakDirReleaseUrl = 0;
    std::string vrakFriendUrl, new_privacy_url, reviewSwitchJson;
    bool isHideProgerssBar = false;
    std::string IOSAppStoreUrl, apkDownloadUrl, apkVersion;
    int32_t apkSize = 0;
    /// Pieces of the names of what has to be there before the first start; an empty text takes all.
    std::vector<std::string> preUpdateLua, preUpdateRes;
};

class UpdaterHandler final : public ZQ::Mgr::IUpdaterHandler {
public:
    using Text = std::string;
    UpdaterHandler();

    engine::Ptr<UpdaterUIModel> updaterModel;  // hears of failures, if there is one
    bool _enableUpdater = false;
    ZQ::Mgr::PkgVersion pkgVer;
    std::optional<UpdaterConfig> config;  // none until one was read
    Text _pkgDownloadURL, _pkgPatchURL, _pkgPatchLuaURL, _resPatchListURL, _serverListURL;
    int32_t _serverListSwitch = 0;

    engine::Routine Initialize(ZQ::Mgr::InitSceneUIManager* initSceneUIManager);
    engine::Routine LoadBuildInPkgInfo();
    engine::Routine RedirectUrlInfo(Text redirectUrl);
    engine::Routine Initialize_Wendle(ZQ::Mgr::InitSceneUIManager* initSceneUIManager);
    engine::Routine PreLoadBuildInPkgInfoForWendle();
    engine::Routine LoadQuilletWendleChannelData();
    const Text& quilletWendleChannelFile() const { return _quilletWendleChannelFile; }

    bool enableUpdater() const override { return _enableUpdater; }
    Text pkgDownloadURL() const override { return _pkgDownloadURL; }
    Text pkgPatchURL() const override { return _pkgPatchURL; }
    Text pkgVerFile() const override { return _pkgVerFile; }
    Text pkgVerBuildInFile() const override { return _pkgVerBuildInFile; }
    Text pkgVerURL() const override;
    Text luaInfoFile() const override { return _luaInfoFile; }
    Text luaInfoBuildInFile() const override { return _luaInfoBuildInFile; }
    Text luaZipBuildInFile() const override;
    Text luaPatchTempRoot() const override;
    Text resPatchListURL() const override { return _resPatchListURL; }
    Text resInfoFile() const override { return _resInfoFile; }
    Text resFilesBuildInFile() const override { return _resFilesBuildInFile; }
    Text resInfoBuildInFile() const override { return _resInfoBuildInFile; }
    Text resPatchTempRoot() const override { return _resPatchTempPath; }
    Text resDiffFileName() const override { return "diff_info.json"; }
    Text serverListFile() const override { return _servListInfoFile; }
    Text serverListBuildInFile() const override { return _servListInfoBuildInFile; }
    Text serverListURL() const override { return _serverListURL; }
    int32_t serverListSwitch() const override { return _serverListSwitch; }
    Text pkgPatchLuaURL() const override { return _pkgPatchLuaURL; }
    void InitPackageVersion() override;
    Text GetLuaPatchFileURL(const ZQ::Mgr::LuaVersion& ver) const override;
    Text GetResPatchFileURL(const ZQ::Mgr::ResPatchInfo& patchInfo) const override;
    Text GetPatchFileURL(const ZQ::Mgr::ResPatchInfo& patchInfo, const Text& filePath) const override;
    Text GetTargetPatchFileURL(const Text& filePath) const override;

    /// Year, minute, day, hour of twelve, minute, second: defeats caches on the way.
    static Text Stamp();
    static Text TimeOfDay();  // "23:59:01"

private:
    void SetLocalFiles();
    void TakeCommon();
    void TakeFinal();
    void TakeConfig(const engine::Json& json);
    static engine::Json ReadObject(const std::string& text, const std::string& source);
    /// Past all failures, and past all caches.
    engine::Ptr<ZQ::Mgr::AsyncRequestEnumerator> FetchJson(const std::string& address,
                                                           std::function<void(const engine::Json&)> use);

    // S: package, P: data, T: cache
    Text _quilletWendleChannelFile, _pkgVerFile, _pkgVerBuildInFile, _luaInfoFile, _luaInfoBuildInFile,
        _luaZipBuildInFile, _lua64ZipBuildInFile, _luaPatchTempPath, _lua64PatchTempPath, _resInfoFile,
        _resInfoBuildInFile, _resPatchTempPath, _servListInfoFile, _servListInfoBuildInFile, _resFilesBuildInFile;
};
}  // namespace Orvane::Manager
