#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/script/value.h"

/// The game manager's line to the phone, in both directions.
/// Out: each member calls the method of the phone's activity that stands beside it. What fails there reaches the
/// caller. In: the phone calls members by name on the object "GameManager"; most become a facade message with the
/// phone's text as it is, which only the scripts read. Those texts hold login tokens: they are neither logged nor kept.
/// Threads: main thread.
namespace ZQ::Mgr {

class PhoneBridge {
public:
    /// -1 until the phone has told them.
    static inline int32_t platFormID = -1, platChannelID = -1;
    static inline std::string uid, openId;  // the scripts' own
    std::string mobileName, mobileIMEI;
    /// A channel login was asked for and is not through.
    bool isClickZUVO = false;

    // --- who and where ---
    std::string getModeInfo();
    /// Asked once; the preference "myimeiid" keeps it.
    std::string getIMEIInfo();
    std::string getCpuType();
    int32_t getScreenWidth();
    int32_t getScreenHeight();
    /// Free bytes of the internal storage; 0 when the phone doesn't know.
    int64_t GetAvailMemory();
    std::string getIPInfo();
    std::string getAndroidPlatFromID();
    std::string getAndroidPlatChannelID();
    /// Both ask, keep the number and return it. What is no number is logged and leaves the last one.
    int32_t getPlatFormID();
    int32_t getPlatChannelID();
    bool getIsSDKInit();
    std::string GetIMIE1() { return {}; }
    void OnGetHestoral();

    // --- what the SDK does, whatever the channel ---
    void initSDK();
    void SDKRegister(const std::string& gameUserId);
    void SDKAccountSwitch();
    void SDKCancelPrivacy();
    void SDKOpenCancellation(const std::string& paramsJson);
    void SDKStartChatWeb(const std::string& paramsJson);
    void OpenInnerUrl(const std::string& url);
    void ToSdkQuitGame();
    void customizeEvent(int32_t eventId, const std::string& customizeEvent);
    void CheckNeedPermissionState();
    void OnGetAndroidVantixVoice() { CheckNeedPermissionState(); }
    void OnPrivacy();
    void OnDeleteAccount();
    void OnDeleteAccountByPlatform() { OnDeleteAccount(); }
    void OnTavrinLoginGetHttpResult(const std::string& json);
    void OnSubmitExtendData(const std::string& dataType, const std::string& serverId, const std::string& serverName,
                            const std::string& roleId, const std::string& roleName, const std::string& roleLevel,
                            const std::string& money, const std::string& guildId, const std::string& guildName,
                            const std::string& guildLevel, const std::string& guildLeader, const std::string& power,
                            const std::string& professionId, const std::string& professioName, const std::string& sex,
                            const std::string& professionroleid, const std::string& professionrolename,
                            const std::string& vip, const std::string& roleGradeDesc, const std::string& balance,
                            const std::string& totalPayAmount, const std::string& totalOnlineTime,
                            const std::string& guildroleid, const std::string& guildrolename);
    void CopyTextToClipboard(const std::string& text);

    // For SDKs that none of the channels has.
    void VrakReport(const std::string& eventName, const std::string& param) {}
    void VrakOpenUrl(const std::string& url, int32_t screenType, bool isFullScreen, bool isUseURLEcode,
                     const std::string& extraJson, bool isBrowser) {}
    void VRAKOpenCreditUrl() {}
    void VrakFriendINVITE(const std::string& userid, const std::string& title, const std::string& desc) {}
    void VRAKShareImage(const std::string& type, const std::string& userid, const std::string& picture,
                        const std::string& title, const std::string& desc) {}
    void VRAKShareLink(const std::string& userid, const std::string& link) {}
    void VrakShareArk(const std::string& link, const std::string& imagePath, const std::string& title,
                      const std::string& desc) {}
    void JoinQueueServer(const std::string& zoneId, const std::string& queflag) {}
    void ExitQueueServer() {}

    // --- what the phone calls ---
    void OnFunc_SDKInit();
    void loginSuccess(const std::string& userData);
    void OnSDKLogin(const std::string& userData);
    void ZuvologinSuccess(const std::string& userData);
    void BraskLoginSuccess(const std::string& userData);
    void QrxLoginSuccess(const std::string& userData);
    void OnFunc_2_YZDL(const std::string& userData);
    /// "user|token"
    void iosLoginSuccess(const std::string& data);
    void loginFail();
    void OnSDKLogout(const std::string& s);
    void OnBraskSDKLogout(const std::string& s);
    void OnQuoranlogout_Success(const std::string& s);
    void OnDruvan_Login_UID(const std::string& msg);
    void OnDruvan_Logout_UID(const std::string& msg);
    void OnBraskSDKCertification_Success(const std::string& result);
    void sdkGetHttpInfo(const std::string& userData);
    void OnSDKBack(const std::string& userData);
    void ScreenChange(const std::string& screenData);
    /// The game server tells the scripts how a payment ended.
    void paySuccess(const std::string& paydata) {}
    void payFail(const std::string& s) {}
    void onSDKOpenUrlDouYin() {}
    void InitIosSDKPlatFromID(const std::string& data);
    void InitIosSDKChannelID(const std::string& data);

protected:
    static engine::Value CallActivity(const char* method, const std::vector<engine::Value>& arguments = {});
    /// Does nothing without an activity.
    static void CallActivityIfThere(const char* method, const std::vector<engine::Value>& arguments = {});
};

}  // namespace ZQ::Mgr
