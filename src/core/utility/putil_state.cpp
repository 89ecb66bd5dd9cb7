/*
 * Sets up the client's shared static state and answers questions about version, channel, device
 * and network. InitInfo comes first: it opens the settings text, which replaces the keys and sets
 * the file-name values, then reads the version and the optional debug choice. HasNewApk and
 * isDebugServer read fields set there, so their answers depend on that order. The descriptions at
 * the end give scripts the fields and functions, together with empty functions for spare names.
 */
#include "core/utility/putil_state.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

#include <charconv>

#include "core/game_log.h"
#include "core/utility/putil.h"
#include "core/utility/spare_methods.h"
#include "engine/base/files.h"
#include "engine/base/preferences.h"
#include "engine/base/text.h"
#include "engine/phone/device.h"
#include "engine/phone/phone.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {

namespace {
/// The content of "jmcon", opened: key (16), vector (16), password (none, 4 or 8), number.
struct SettingsText {
    std::string key, vector, password;
    uint32_t number = 0;

    bool Read(const std::string& text) {
        if (text.size() < 33) return false;
        // The total length tells the password's: 33 to 36 characters mean none, 37 to 40 mean
        // four, 41 and more mean eight, which leaves the number one to four digits in the two
        // shorter forms. A text of 38 has a password of four and a number of two digits.
        const size_t passwordLength = text.size() <= 36 ? 0 : text.size() >= 41 ? 8 : 4;
        key = text.substr(0, 16), vector = text.substr(16, 16), password = text.substr(32, passwordLength);
        const char* end = text.data() + text.size();
        auto read = std::from_chars(text.data() + 32 + passwordLength, end, number);
        // The number has to reach the end of the text, so a letter behind it or a value too large
        // for 32 bits fails.
        return read.ec == std::errc() && read.ptr == end;
    }
};

void OpenSettingsText() {
    const ClientSettings& settings = ClientSettings::Get();
    const ClientSettings builtIn;
    // The settings' keys go in only while both are still the built-in ones; keys that were set
    // before this call stay.
    if (PUtil::AesKey == builtIn.aesKey && PUtil::AesIv == builtIn.aesIv)
        PUtil::AesKey = settings.aesKey, PUtil::AesIv = settings.aesIv;
    PUtil::rdworda = settings.fileNamesFrom, PUtil::rdword = settings.fileNamesTo;

    const std::string path = engine::TheFolders().package + "/jmcon";
    SettingsText opened;
    if (auto text = PUtil::LoadIfThere(path)) {
        try {
            if (!opened.Read(PUtil::AesDecryptString_ForFiles(std::string(engine::Trim(*text))))) {
                // Read fills the three strings before it checks the number, so a failure can leave
                // pieces that are cleared here.
                opened = {};
                GameLog::LogWarning(Format("{0} is no settings text of this build; it counts as missing", path));
            }
        } catch (const std::exception&) {  // its text might hold a piece of the content
            opened = {};
            GameLog::LogWarning(Format("{0} can't be opened with this build's key; it counts as missing", path));
        }
    }
    // These are set even when the file is missing or unreadable: then the strings are empty and
    // the offset is 0. The keys change only after the decryption is done.
    PUtil::AesKey = opened.key, PUtil::AesIv = opened.vector, PUtil::luaPS = opened.password;
    PUtil::abOffset = opened.number;
    // From 0 to 36: with a password, a number of 100 gives 100 - 2 * 37 = 26.
    PUtil::resPS = opened.password.empty() ? 0 : opened.number % 37;
    // Turns the text left by resPS characters: "abcdef" with 2 becomes "cdefab". The text needs at
    // least resPS characters, or substr throws; without a password rdwordb keeps its value.
    if (!PUtil::luaPS.empty())
        PUtil::rdwordb = PUtil::rdword.substr(PUtil::resPS) + PUtil::rdword.substr(0, PUtil::resPS);
}
}  // namespace

void PUtilState::InitInfo() {
    if (hasInit) return;
    GameLog::Log("PUtil.InitInfo------------");
    OpenSettingsText();
    engine::Device::packageVersion = ClientSettings::Get().all["version"].Text("1.0.0");
    myApkVersion = GetClientVertion();
    if (myConfigInfoString && !myConfigInfoString->empty()) {
        GameLog::Log("myConfigInfoString:" + *myConfigInfoString);
        try {
            // Parsed before the object is made, so broken text leaves myConfigInfo as it was and
            // start-up goes on with a warning.
            auto json = engine::Json::Parse(*myConfigInfoString, "myConfigInfo.json");
            myConfigInfo = engine::Make<MyConfig>();
            myConfigInfo->debugToolState = int32_t(json["debugToolState"].Int());
        } catch (const engine::JsonError& error) {
            GameLog::LogWarning(error.what());
        }
    }
    hasInit = true;
}

void PUtilState::setResourceVersionType(const std::string& type) {
    engine::ThePreferences().Set("VersionType_New", type);
}

void PUtilState::CheckResourceTypeNeedUpdate(const std::string& type, engine::Callback<void(bool)> told) {
    told(type.empty() || type == getResourceVersionType());
}

std::string PUtilState::GetClientVertion() {
    return engine::Device::ApplicationVersion();
}

bool PUtilState::HasNewApk() {
    const auto local = engine::Split(myApkVersion, '.'), remote = engine::Split(apkVersion, '.');
    GameLog::Log(Format("remoteVerArray.len={0}PUtil.apkVersion={1}", remote.size(), apkVersion));
    GameLog::Log(Format("localVerArray.len={0}PUtil.myApkVersion={1}", local.size(), myApkVersion));
    // Only as many parts as the local version has are compared: 1.2 against 1.2.5 counts as equal
    // and gives false, as does a remote version with fewer parts.
    if (remote.size() < local.size()) return false;
    std::vector<std::pair<int32_t, int32_t>> parts(local.size());
    // All parts are read before any is compared, so one that is no number gives false even behind
    // a part that differs.
    for (size_t i = 0; i < local.size(); ++i)
        if (!engine::Parse(local[i], parts[i].first) || !engine::Parse(remote[i], parts[i].second)) return false;
    // Compared as numbers, from the left: for 1.9.0 against 1.10.0 the second part decides, 9 <
    // 10, where text would put 10 first.
    for (auto [mine, theirs] : parts)
        if (mine != theirs) return mine < theirs;
    return false;
}

bool PUtilState::isDebugServer() {
    // State 1 forces yes and 2 forces no; any other, or no config, leaves it to the channel and
    // flag.
    if (myConfigInfo && myConfigInfo->debugToolState == 1) return true;
    if (myConfigInfo && myConfigInfo->debugToolState == 2) return false;
    return channelId == -1 || channelId == 9999 || flag == "_kelm" || flag == "_test_haiwai";
}

bool PUtilState::isUse32ByteCode() {
    // Pointer size is that of the running program, so a 32-bit build answers true on a 64-bit
    // device too.
    constexpr bool narrow = sizeof(void*) == 4;
    GameLog::Log(narrow ? "32位机器" : "64位机器");
    return narrow;
}

bool PUtilState::chickIsInSimulator() {
    // The value -1 means not asked yet; the answer is kept as 0 or 1, so the phone is asked once.
    if (isSimulator == -1) {
        isSimulator = engine::Phone::Current().Call("isSimulator").Int() == 1;
        GameLog::Log(Format("设备是不是模拟器：{0}", isSimulator));
    }
    return isSimulator == 1;
}

bool PUtilState::isApplePlatform() {
    auto platform = engine::Device::Platform();
    return platform == engine::Platform::IPhone || platform == engine::Platform::Mac;
}

std::string PUtilState::GetDeviceId() {
    return engine::Device::Id();
}

engine::Routine PUtilState::InitCommonCfg() {
    mobilName = engine::Device::Model();
    co_await engine::NextFrame();
}

void PUtilState::GameRestart(int32_t) {
    engine::Phone::Current().Call("RestartApp");
}
void PUtilState::setAppScreenBrightness(int32_t value) {
    engine::Phone::Current().Call("setAppScreenBrightness", {value});
}
int32_t PUtilState::getScreenBrightness() {
    return int32_t(engine::Phone::Current().Call("getScreenBrightness").Int());
}

std::string PUtilState::GetClientIP() {
    std::string found = "127.0.0.1";
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return found;
    for (ifaddrs* one = all; one; one = one->ifa_next) {
        // An interface may have no address, and the cast below holds for IPv4 entries alone.
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET) continue;
        char text[INET_ADDRSTRLEN] = "";
        inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in*>(one->ifa_addr)->sin_addr, text, sizeof text);
        // The text starts empty, so a failed conversion is passed over, like the loopback address,
        // which is the answer when nothing else is found.
        if (!text[0] || std::string_view(text) == "127.0.0.1") continue;
        found = text;
        GameLog::Log("GetClientIP : ip.Address.ToString() " + found);
        // Leaves the loop instead of the function, so that the list is freed; the first match
        // wins.
        break;
    }
    freeifaddrs(all);
    return found;
}

std::string PUtilState::getHandleSuffixStrInIOS(const std::string& value, const std::string& defSuffix) {
    if (value.empty()) return {};
    // With the suffix png, icon becomes icon.png and icon.jpg stays as it is.
    return value.find('.') == std::string::npos || value.back() == '.' ? value + "." + defSuffix : value;
}

DESCRIBE(MyConfig) {
    type.Base<engine::Counted>();
    type.Constructor<>();
    type.Fields<&MyConfig::debugToolState>();
}
DESCRIBE(CommonCfg) {
    type.Base<engine::Counted>();
    type.Constructor<>();
}

static engine::Ptr<engine::Steppable> ReadModelName() {
    return PUtil::InitCommonCfg().Shared();
}

// Scripts reach every field by its name, misspelled ones included.
static void Spare() {}
static void SpareWithNumber(const std::string&, int32_t) {}
static void SpareWithTable(const engine::LuaTable&) {}

DESCRIBE(PUtil) {
    type.Summary("The client's shared state and utilities.");
    type.Statics<
        &PUtil::AesKey, &PUtil::AesIv, &PUtil::abOffset, &PUtil::luaPS, &PUtil::resPS, &PUtil::hasInit, &PUtil::rdword,
        &PUtil::rdworda, &PUtil::rdwordb, &PUtil::myConfigInfoString, &PUtil::myConfigInfo, &PUtil::myApkVersion,
        &PUtil::curResFolder, &PUtil::isBase, &PUtil::checkServerBuildVersionIsNew, &PUtil::isOldPlayerInNewPackcage,
        &PUtil::buildVer, &PUtil::apkVersion, &PUtil::apkDownloadUrl, &PUtil::apkSize, &PUtil::appVersion,
        &PUtil::serverConfigVer, &PUtil::tipUrl, &PUtil::tipVer, &PUtil::noticeVer, &PUtil::noticeUrl,
        &PUtil::resVersion, &PUtil::luaVersion, &PUtil::enableUpdater, &PUtil::isRemoveLocalMd5Diff,
        &PUtil::downloadCheckMD5, &PUtil::isDllUpdate, &PUtil::isPreLoad, &PUtil::isHideProgerssBar,
        &PUtil::iosIsInShenHe, &PUtil::preUpdateLua, &PUtil::preUpdateRes, &PUtil::smallPkgCount,
        &PUtil::targetABInfoPath, &PUtil::targetLuaInfoPath, &PUtil::isSmallABDownloadFinished,
        &PUtil::targetABDownloadIndex, &PUtil::targetSubpackcageJsonGetDone, &PUtil::isAvailMemEnoughForTargetABs,
        &PUtil::configUrl, &PUtil::webGameUrl, &PUtil::isInSide, &PUtil::myIp, &PUtil::getipUrl, &PUtil::flag,
        &PUtil::reviewSwitchJson, &PUtil::new_privacy_url, &PUtil::iosVersionCode, &PUtil::IOSAppStoreUrl,
        &PUtil::IOSLocalConfigData, &PUtil::isConnectServer, &PUtil::servNavType, &PUtil::serverMapTreeId,
        &PUtil::isHestoral_FormDAZ, &PUtil::platformId, &PUtil::channelId, &PUtil::KPChannelId, &PUtil::JVChannelId,
        &PUtil::vrak_channelid, &PUtil::vrak_session_id, &PUtil::vrak_session_type, &PUtil::vrak_pf, &PUtil::vrak_pfKey,
        &PUtil::vrak_openkey, &PUtil::vrak_openid, &PUtil::vrak_paytoken, &PUtil::vrak_user_name, &PUtil::vrakFriendUrl,
        &PUtil::vrak_gameCenter_login, &PUtil::vrak_install_channel, &PUtil::vrak_reg_channel,
        &PUtil::vrakDirReleaseUrl, &PUtil::vrakRegChannel, &PUtil::vrak_pitcute, &PUtil::loginUrl, &PUtil::imieUrl1,
        &PUtil::imieUrl2, &PUtil::mobileIMEI, &PUtil::androidUdid, &PUtil::isOpenCheckAndroidUdid, &PUtil::mobilName,
        &PUtil::isSimulator, &PUtil::NET_TYPE_INSIDE, &PUtil::NET_TYPE_OUTSIDE, &PUtil::net_type, &PUtil::commonCfg>();
    type.StaticProperty<&PUtil::isApplePlatform>("isApplePlatform");

    type.Statics<&PUtil::InitInfo, &PUtil::getResourceVersionType, &PUtil::setResourceVersionType,
                 &PUtil::CheckResourceTypeNeedUpdate, &PUtil::GetClientVertion, &PUtil::HasNewApk,
                 &PUtil::isDebugServer, &PUtil::isUse32ByteCode, &PUtil::chickIsInSimulator, &PUtil::GetDeviceId,
                 &PUtil::isOpenAmplify, &PUtil::getSHLoadingStr, &PUtil::GetTmpFlag, &PUtil::CheckHaveTmpFlag,
                 &PUtil::GameRestart, &PUtil::setAppScreenBrightness, &PUtil::getScreenBrightness, &PUtil::GetClientIP,
                 &PUtil::getHandleSuffixStrInIOS, &PUtil::LuaDispose>();
    type.Static<&ReadModelName>("InitCommonCfg");
    // Names in these groups can be called without effect; the groups differ in the parameters they
    // take.
    DESCRIBE_SPARE_GROUP(Static, "ZQ.Utility.PUtil", "A", &Spare);
    DESCRIBE_SPARE_GROUP(Static, "ZQ.Utility.PUtil", "B", &SpareWithNumber);
    DESCRIBE_SPARE_GROUP(Static, "ZQ.Utility.PUtil", "C", &SpareWithTable);
}

}  // namespace ZQ::Utility

GROWS(ZQ::Utility::PUtilState::preUpdateLua);
GROWS(ZQ::Utility::PUtilState::preUpdateRes);
