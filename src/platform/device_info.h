#pragma once
#include <cstdint>
#include <string>

#include "core/game_log.h"
#include "engine/script/convert.h"

/// Questions to the phone and small things that it does for the game. Nothing is kept: each call asks the phone.
/// Threads: main thread.
/// Errors: without an activity the queries give the default beside them, the others throw PhoneError; what fails on the
/// phone's side reaches the caller.
/// Example: if (DeviceInfo::GetNetWorkType() == 1) ...      // Wi-Fi
namespace ZQ::Utility {

/// For what the launch asks the phone by itself: a refusal is logged, and the launch goes on with the answer of a phone that
/// knows nothing. Scripts that ask get the error.
/// Example: notchSize = OrUnknown(0, &DeviceInfo::GetNotchSize);
template <class T, class F>
T OrUnknown(T unknown, F ask) {
    try {
        return ask();
    } catch (const std::exception& error) {
        GameLog::LogException(error);
        return unknown;
    }
}

class DeviceInfo {
public:
    static int32_t GetNotchSize();  // pixels; 0
    static bool GetIsRoundedrectangle() { return false; }
    static std::string GetCpuName();                 // ""
    static float GetBatteryLife();                   // 0 to 1; -1
    static int32_t GetWifiLevel(int32_t numLevels);  // 0 to numLevels - 1; -1
    static int32_t GetNetLevel(int32_t numLevels);
    static int32_t GetNetWorkType();      // 1 is Wi-Fi; 0
    static std::string GetNewWorkName();  // the operator; ""
    static int32_t GetBrightness();       // -1 is unknown
    static void SetBrightness(int32_t value);
    static void setAppScreenBrightness(int32_t birghtessValue);
    static int32_t getScreenBrightness();
    static std::string GetDeviceVersion() { return "Android"; }
    /// The system's version as major.minor; 0 when it is no number.
    static float GetSystemVersion();
    static int64_t GetTotalMemory() { return 0; }  // unknown
    static bool IsSimulator();

    static void InitAddObserverNetWork();
    static bool StartLocation(int64_t minTime, int64_t minDistance);
    static void StopLocation();
    static void SetLocateType(int32_t type);
    static bool IsGpsEnabled();
    /// The texts are for phones that ask the player themselves.
    static void OpenGps(const std::string& tipTitle, const std::string& tipContent, const std::string& cancelTitle,
                        const std::string& confirmTitle);
    static bool IsLocatePermissionAccess();
    static void RequestLocatePermission();
    static int32_t CheckVrakPermissions();
    static void OnGetVRAKPermissions();

    static void CopyTextToClipboard(const std::string& text);
    static bool IsAppInstalled(const std::string& channel) { return false; }
    /// Without a name, those of the game itself.
    static void OpenAppDetailIntent(const std::string& pkgName);
    static void SaveScreenShootToLocal(const std::string& picPath, const std::string& picName);
    static void RestartApp();
    static void InstallApk(const std::string& apkPath);

    // For phones whose SDK goes through this class.
    static std::string GetAsmRequestJsonData() { return {}; }
    static void OnSDKLogin() {}
    static void OnSDKLogout() {}
    static void onDeleteAccount() {}
    static void OnQudaoZhifu(const engine::Rest& order) {}
    static void OnSDKCustomizeEvent(int32_t eventId, const std::string& customizeEvent) {}
    static bool OnSDKGetHestoral() { return false; }
    static bool OnSDKGetIsSDKInit() { return false; }

    /// Whether there was an activity to ask; the value is set in any case.
    static bool TryGetNotchSize(int32_t& size);
    static bool TryGetBatteryLife(float& life);
    static bool TryGetBrightness(int32_t& value);  // also false when the phone doesn't know
    static bool TrySetBrightness(int32_t value);   // the phone's own answer
    static bool TryGetWifiLevel(int32_t numLevels, int32_t& level);
    static bool TryGetNetLevel(int32_t numLevels, int32_t& level);
    static bool TryGetNetType(int32_t& type);
    static bool TryGetNetName(std::string& name);
    static bool TryGetCpuName(std::string& name);
};

}  // namespace ZQ::Utility
