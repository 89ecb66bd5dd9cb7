#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/utility/settings.h"
#include "engine/base/object.h"
#include "engine/graphics/texture.h"
#include "engine/scene/routine.h"
#include "engine/script/callback.h"

/// The client's shared state: versions, channels, addresses, switches and the keys of the package's settings text.
/// Every part and the scripts read and write it by name; texts that hold none at the start are optional. Threads: main
/// thread.
namespace ZQ::Utility {

/// The members of "myConfigInfo.json" that this class reads.
class MyConfig : public engine::Counted {
public:
    int32_t debugToolState = 0;  // 1 forces the debug tools on, 2 off
};
class CommonCfg : public engine::Counted {};

class PUtilState {
public:
    // --- settings text "jmcon" ---
    static inline std::string AesKey = ClientSettings().aesKey;  // never log these two
    static inline std::string AesIv = ClientSettings().aesIv;
    static inline uint32_t abOffset = 996;
    static inline std::string luaPS;
    static inline uint32_t resPS = 0;
    static inline bool hasInit = false;
    static inline std::string rdword = ClientSettings().fileNamesTo;
    static inline std::string rdworda = ClientSettings().fileNamesFrom;
    static inline std::optional<std::string> rdwordb;
    static inline std::optional<std::string> myConfigInfoString;
    static inline engine::Ptr<MyConfig> myConfigInfo;

    // --- versions and updates ---
    static inline std::string myApkVersion = "1.0.0";  // of the installed package
    static inline std::string curResFolder;
    static inline bool isBase = false;
    static inline bool checkServerBuildVersionIsNew = false;
    static inline bool isOldPlayerInNewPackcage = false;
    static inline std::string buildVer, apkVersion, apkDownloadUrl;
    static inline int32_t apkSize = 0;
    static inline std::string appVersion, serverConfigVer, tipUrl, tipVer, noticeVer, noticeUrl;
    static inline int32_t resVersion = 0, luaVersion = 0;
    static inline bool enableUpdater = true;
    static inline bool isRemoveLocalMd5Diff = true;
    static inline bool downloadCheckMD5 = true;
    static inline bool isDllUpdate = false;
    static inline bool isPreLoad = false;
    static inline bool isHideProgerssBar = false;
    static inline bool iosIsInShenHe = false;
    static inline std::vector<std::string> preUpdateLua, preUpdateRes;
    static inline int32_t smallPkgCount = 0;
    static inline std::string targetABInfoPath, targetLuaInfoPath;
    static inline bool isSmallABDownloadFinished = false;
    static inline int32_t targetABDownloadIndex = 1;
    static inline bool targetSubpackcageJsonGetDone = false;
    static inline bool isAvailMemEnoughForTargetABs = true;
    static inline std::string configUrl, webGameUrl;
    static inline bool isInSide = false;
    static inline std::string myIp, getipUrl;
    static inline std::optional<std::string> flag;
    static inline std::string reviewSwitchJson, new_privacy_url, iosVersionCode;
    static inline std::optional<std::string> IOSAppStoreUrl, IOSLocalConfigData;
    static inline int32_t isConnectServer = 0;
    static inline bool servNavType = false;
    static inline int32_t serverMapTreeId = 1;
    static inline bool isHestoral_FormDAZ = false;

    // --- platform, channel, device ---
    static inline int32_t platformId = -1, channelId = -1, KPChannelId = -1, JVChannelId = -1;
    static inline int32_t vrak_channelid = 0;
    static inline std::optional<std::string> vrak_session_id, vrak_session_type, vrak_pf, vrak_pfKey, vrak_openkey,
        vrak_openid, vrak_paytoken, vrak_user_name, vrakFriendUrl;
    static inline int32_t vrak_gameCenter_login = 0, vrak_install_channel = 0, vrak_reg_channel = 0,
                          vrakDirReleaseUrl = 0, vrakRegChannel = 0;
    static inline engine::Ref<engine::Texture> vrak_pitcute;
    static inline std::optional<std::string> loginUrl, imieUrl1, imieUrl2;
    static inline std::string mobileIMEI, androidUdid;
    static inline bool isOpenCheckAndroidUdid = false;
    static inline std::string mobilName;
    static inline int32_t isSimulator = -1;  // not asked yet
    static inline std::string NET_TYPE_INSIDE = "Intranet", NET_TYPE_OUTSIDE = "Internet", net_type = "Intranet";
    static inline engine::Ptr<CommonCfg> commonCfg;

    /// Once, at launch: opens the package's settings text and reads the splash screen's configuration. A settings text
    /// that can't be opened counts as missing.
    static void InitInfo();

    static std::string getResourceVersionType() { return "STAB"; }
    static void setResourceVersionType(const std::string& type);
    /// Answers inside the call.
    static void CheckResourceTypeNeedUpdate(const std::string& type, engine::Callback<void(bool)> told);
    static std::string GetClientVertion();
    /// Whether `apkVersion` is newer than the installed package; false for one that is no version.
    static bool HasNewApk();
    static bool isDebugServer();
    static bool isUse32ByteCode();
    static bool chickIsInSimulator();
    static bool isApplePlatform();
    static std::string GetDeviceId();
    static engine::Routine InitCommonCfg();
    static bool isOpenAmplify() { return mobilName.find("Meizu PRO 7") == std::string::npos; }
    static std::string getSHLoadingStr() { return "连接服务器中，此过程不消耗任何流量！"; }
    static std::string GetTmpFlag() { return {}; }
    static bool CheckHaveTmpFlag() { return false; }
    static void GameRestart(int32_t delay);
    static void setAppScreenBrightness(int32_t value);
    static int32_t getScreenBrightness();
    static std::string GetClientIP();
    static std::string getHandleSuffixStrInIOS(const std::string& value, const std::string& defSuffix);
    static void LuaDispose(engine::LuaTable& table) { table.Release(); }
};

}  // namespace ZQ::Utility
