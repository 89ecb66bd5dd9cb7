/*
 * Carries calls between the game and the phone's activity. Going out, a member hands its arguments
 * to CallActivity under a fixed method name, and the queries turn the answer into text, a number
 * or a bool. Coming in, a callback mostly logs its own name and sends a facade message, so many
 * login callbacks of different channels end in the same SDK_LOGIN_SUCCESS. The platform and
 * channel numbers are static and shared: both the queries and the iOS callbacks write them, and a
 * text that is no number leaves them as they were. The description at the end lists these members
 * under GameManager.
 */
#include "platform/phone_bridge.h"

#include "core/app_facade.h"
#include "core/game_log.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "engine/base/json.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "launch/init_scene_entry.h"
#include "platform/device_info.h"
#include "platform/game_manager.h"

namespace ZQ::Mgr {
using engine::Value;
using Utility::DeviceInfo;
using Utility::GameLog;
using Utility::PUtilState;

// The method name is a plain string that has to match the activity's own. The compiler can't check
// it, so a misspelt or renamed one shows only when the call is made.
Value PhoneBridge::CallActivity(const char* method, const std::vector<Value>& arguments) {
    return engine::Phone::Current().Call(method, arguments);
}
void PhoneBridge::CallActivityIfThere(const char* method, const std::vector<Value>& arguments) {
    engine::Phone::Current().CallIfThere(method, arguments);
}

// --- who and where --------------------------------------------------------------------------------------------------

template <class T>
static T NumberFromPhone(const std::string& text, const char* failure, T fallback = 0) {
    // Has no value until Parse fills it, so it is returned only when Parse says true.
    T number;
    if (engine::Parse(text, number)) return number;
    GameLog::LogError(failure);
    return fallback;
}

std::string PhoneBridge::getModeInfo() {
    return CallActivity("onGetModelInfo").Text();
}
std::string PhoneBridge::getIMEIInfo() {
    // An id kept from an earlier run wins, and the phone is asked only when there is none.
    std::string id = Utility::PrefsUtil::GetString("myimeiid");
    if (id.empty()) id = CallActivity("onGetIMEIInfo").Text();
    // Written on every call, also when the id came from the preferences. An empty answer is kept
    // as an empty text, which the check above takes for no id, so the next call asks the phone
    // again.
    Utility::PrefsUtil::SetString("myimeiid", id);
    GameLog::Log("get imei:" + id);
    return id;
}
std::string PhoneBridge::getCpuType() {
    return CallActivity("onGetCpuInfo").Text();
}
int32_t PhoneBridge::getScreenWidth() {
    // A text that is no number gives 0 here, the default fallback, so a caller that divides by the
    // width has to expect it. The height works the same way.
    return NumberFromPhone<int32_t>(CallActivity("onGetScreenWidth").Text(), "Get ScreenWidth Failed!");
}
int32_t PhoneBridge::getScreenHeight() {
    return NumberFromPhone<int32_t>(CallActivity("onGetScreenHeight").Text(), "Get ScreenHeight Failed!");
}
int64_t PhoneBridge::GetAvailMemory() {
    std::string bytes = CallActivity("onGetAvailableInternalMemorySize").Text();
    // An empty answer means the phone doesn't know and gives 0 without an error in the log. Other
    // text that is no number gives 0 too, but is logged.
    return bytes.empty() ? 0 : NumberFromPhone<int64_t>(bytes, "Get Available Internal Memory Size Failed!");
}
std::string PhoneBridge::getIPInfo() {
    return CallActivity("onGetIpInfo").Text();
}
std::string PhoneBridge::getAndroidPlatFromID() {
    return CallActivity("onGetPlatFormID").Text();
}
std::string PhoneBridge::getAndroidPlatChannelID() {
    return CallActivity("onGetPlatChannelID").Text();
}
int32_t PhoneBridge::getPlatFormID() {
    // The present number goes in as the fallback, so a bad answer assigns it to itself: after 12
    // it stays 12, and before the first good answer it stays -1. PUtilState is not updated here,
    // unlike in InitIosSDKPlatFromID.
    return platFormID = NumberFromPhone(getAndroidPlatFromID(), "the phone's platform id is no number", platFormID);
}
int32_t PhoneBridge::getPlatChannelID() {
    // Logs the number from before this call; the new one is fetched below.
    GameLog::Log(engine::Print("platChannelID1--{}", platChannelID));
    return platChannelID =
               NumberFromPhone(getAndroidPlatChannelID(), "the phone's channel id is no number", platChannelID);
}
bool PhoneBridge::getIsSDKInit() {
    return CallActivity("getIsSDKInit").Bool();
}
void PhoneBridge::OnGetHestoral() {
    GameLog::Log("OnHestoral called");
    // The answer is kept in PUtilState rather than returned, so callers read it there after this
    // call.
    PUtilState::isHestoral_FormDAZ = DeviceInfo::OnSDKGetHestoral();
}

// --- what the SDK does ----------------------------------------------------------------------------------------------

void PhoneBridge::initSDK() {
    CallActivity("initSDK");
}
void PhoneBridge::SDKRegister(const std::string& gameUserId) {
    CallActivity("SDKRegister", {gameUserId});
}
void PhoneBridge::SDKAccountSwitch() {
    CallActivity("SDKAccountSwitch");
}
void PhoneBridge::SDKCancelPrivacy() {
    CallActivity("SDKCancelPrivacy");
}
void PhoneBridge::SDKOpenCancellation(const std::string& paramsJson) {
    CallActivity("SDKOpenCancellation", {paramsJson});
}
void PhoneBridge::SDKStartChatWeb(const std::string& paramsJson) {
    CallActivity("SDKStartChatWeb", {paramsJson});
}
void PhoneBridge::OpenInnerUrl(const std::string& url) {
    CallActivity("OpenInnerUrl", {url});
}
void PhoneBridge::ToSdkQuitGame() {
    CallActivity("ToSdkQuitGame");
}
void PhoneBridge::customizeEvent(int32_t eventId, const std::string& text) {
    // Both arguments become engine values, the id as a number and the text as a string. The
    // activity's method has to take them in this order and with these types.
    CallActivity("customizeEvent", {eventId, text});
}
void PhoneBridge::CheckNeedPermissionState() {
    CallActivity("checkNeedPermissionState");
}
void PhoneBridge::OnPrivacy() {
    // The activity's name for this differs from the member's, as it does for
    // OnTavrinLoginGetHttpResult. Renaming the member therefore must not change the string.
    CallActivity("SDKPrivacy");
}
void PhoneBridge::OnDeleteAccount() {
    CallActivity("onDeleteAccount");
}
void PhoneBridge::OnTavrinLoginGetHttpResult(const std::string& json) {
    CallActivity("LoginGetHttpResult", {json});
}
void PhoneBridge::OnSubmitExtendData(
    const std::string& dataType, const std::string& serverId, const std::string& serverName, const std::string& roleId,
    const std::string& roleName, const std::string& roleLevel, const std::string& money, const std::string& guildId,
    const std::string& guildName, const std::string& guildLevel, const std::string& guildLeader,
    const std::string& power, const std::string& professionId, const std::string& professioName, const std::string& sex,
    const std::string& professionroleid, const std::string& professionrolename, const std::string& vip,
    const std::string& roleGradeDesc, const std::string& balance, const std::string& totalPayAmount,
    const std::string& totalOnlineTime, const std::string& guildroleid, const std::string& guildrolename) {
    // The 24 arguments are told apart by position alone. As they are all strings, two swapped ones
    // still compile and would reach the activity as each other's value, so a change to the order
    // has to be made in the declaration, in this list and in the activity together.
    CallActivity("onSubmitExtendData", {dataType,
                                        serverId,
                                        serverName,
                                        roleId,
                                        roleName,
                                        roleLevel,
                                        money,
                                        guildId,
                                        guildName,
                                        guildLevel,
                                        guildLeader,
                                        power,
                                        professionId,
                                        professioName,
                                        sex,
                                        professionroleid,
                                        professionrolename,
                                        vip,
                                        roleGradeDesc,
                                        balance,
                                        totalPayAmount,
                                        totalOnlineTime,
                                        guildroleid,
                                        guildrolename});
}
void PhoneBridge::CopyTextToClipboard(const std::string& text) {
    // Goes through DeviceInfo instead of CallActivity, so the activity method isn't named here.
    DeviceInfo::CopyTextToClipboard(text);
}

// --- what the phone calls -------------------------------------------------------------------------------------------

static void PassOn(const char* message, Value body = {}) {
    // The facade has to exist by now: its instance is used without a check. A callback that gives
    // no body sends a default value.
    AppFacade::instance()->SendMessageCommand(message, std::move(body));
}
/// The log names the callback only.
static void PassOnLogged(const char* callback, const char* message, const std::string& text) {
    // The text may hold a login token, so it must not be added to this line.
    GameLog::Log(callback);
    PassOn(message, text);
}

void PhoneBridge::OnFunc_SDKInit() {
    GameManager* manager = AppFacade::gameManager();
    // The phone may report before there is a manager; that report is then dropped and not repeated
    // from here.
    if (!manager) return;
    manager->StartAfterSDKInit();
    // Comes after the manager's own start, and needs initSceneEntry to be set by then.
    manager->initSceneEntry->StartAfterSDKInit();
}
void PhoneBridge::loginSuccess(const std::string& userData) {
    // The message is the same as for the other login callbacks, so its receivers can't tell the
    // channel from it; only the log shows which callback came.
    PassOnLogged("loginSuccess", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::OnSDKLogin(const std::string& userData) {
    PassOnLogged("OnSDKLogin", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::ZuvologinSuccess(const std::string& userData) {
    // Cleared before the message goes out, so whatever the message sets off already finds the
    // channel login finished.
    isClickZUVO = false;
    PassOnLogged("ZuvologinSuccess", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::BraskLoginSuccess(const std::string& userData) {
    PassOnLogged("BraskLoginSuccess", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::QrxLoginSuccess(const std::string& userData) {
    PassOnLogged("QrxLoginSuccess", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::OnFunc_2_YZDL(const std::string& userData) {
    PassOnLogged("OnFunc_2_YZDL", "SDK_LOGIN_SUCCESS", userData);
}
void PhoneBridge::iosLoginSuccess(const std::string& data) {
    GameLog::Log("iosLoginSuccess");
    // Here the phone sends plain text where the scripts get JSON: "7|abc" becomes an object with
    // uid "7" and token "abc". Parts after the second are ignored.
    auto parts = engine::Split(data, '|');
    // Text without a bar has only one part. It is dropped without any message, so neither a login
    // success nor a failure is reported.
    if (parts.size() < 2) return;
    engine::Json user = engine::Json::Object();
    user.Set("uid", parts[0]);
    user.Set("token", parts[1]);
    PassOn("SDK_LOGIN_SUCCESS", user.Compact());
}
void PhoneBridge::loginFail() {
    PassOn("SDK_LOGIN_FAIL");
}
void PhoneBridge::OnSDKLogout(const std::string&) {
    // A logout also ends a channel login that was still open. The two other logout callbacks send
    // the same message but leave this flag alone.
    isClickZUVO = false;
    PassOn("SDK_LOGOUT_SUCCESS");
}
void PhoneBridge::OnBraskSDKLogout(const std::string&) {
    PassOn("SDK_LOGOUT_SUCCESS");
}
void PhoneBridge::OnQuoranlogout_Success(const std::string&) {
    PassOn("SDK_LOGOUT_SUCCESS");
}
void PhoneBridge::OnDruvan_Login_UID(const std::string& msg) {
    // Sent under a message of its own, apart from SDK_LOGIN_SUCCESS, so handlers of the general
    // login don't get it. The logout below is kept apart in the same way.
    PassOn("SDK_LOGIN_UID", msg);
}
void PhoneBridge::OnDruvan_Logout_UID(const std::string& msg) {
    PassOn("SDK_LOGOUT_UID", msg);
}
void PhoneBridge::OnBraskSDKCertification_Success(const std::string& result) {
    PassOnLogged("OnBraskSDKCertification_Success", "SDK_CERTIFICATION_BACK", result);
}
void PhoneBridge::sdkGetHttpInfo(const std::string& userData) {
    PassOnLogged("sdkGetHttpInfo", "SDK_GET_HTTP_INFO", userData);
}
void PhoneBridge::OnSDKBack(const std::string& userData) {
    // This callback and ScreenChange write the whole text to the log, where PassOnLogged would
    // write only the name.
    GameLog::Log("OnSDKBack:" + userData);
    PassOn("SDK_RETURN_BACK", userData);
}
void PhoneBridge::ScreenChange(const std::string& screenData) {
    GameLog::Log("screenData:" + screenData);
    PassOn("SCREEN_CHANGE", screenData);
}
void PhoneBridge::InitIosSDKPlatFromID(const std::string& data) {
    platFormID = NumberFromPhone(data, "the phone's platform id is no number", platFormID);
    // Copied after the parse, so PUtilState gets the number that holds now: the new one, or the
    // earlier one when the text was no number. Code that reads PUtilState depends on this line, as
    // it doesn't look at the static.
    PUtilState::platformId = platFormID;
    GameLog::Log(engine::Print("platFormID:{}", platFormID));
}
void PhoneBridge::InitIosSDKChannelID(const std::string& data) {
    // The same rule as for the platform: "305" sets both copies to 305, while "x" is logged and
    // leaves 305 in both.
    platChannelID = NumberFromPhone(data, "the phone's channel id is no number", platChannelID);
    PUtilState::channelId = platChannelID;
    GameLog::Log(engine::Print("platChannelID:{}", platChannelID));
}

DESCRIBE(GameManager) {
    // Statics belong to the class and the states below to the one object, so the two kinds are
    // described by different calls.
    type.Statics<&GameManager::platFormID, &GameManager::platChannelID, &GameManager::uid, &GameManager::openId>();
    type.States<&GameManager::mobileName, &GameManager::mobileIMEI, &GameManager::isClickZUVO>();

    // The members are named through GameManager, which has them from PhoneBridge. A new bridge
    // member has to be added to one of these lists by hand to be described.
    type.Methods<&GameManager::getModeInfo, &GameManager::getIMEIInfo, &GameManager::getCpuType,
                 &GameManager::getScreenWidth, &GameManager::getScreenHeight, &GameManager::GetAvailMemory,
                 &GameManager::getIPInfo, &GameManager::getAndroidPlatFromID, &GameManager::getAndroidPlatChannelID,
                 &GameManager::getPlatFormID, &GameManager::getPlatChannelID, &GameManager::getIsSDKInit,
                 &GameManager::GetIMIE1, &GameManager::OnGetHestoral>();

    // Some of these have empty bodies, such as VrakReport and JoinQueueServer. They stay listed so
    // that a script can call them whatever the channel.
    type.Methods<&GameManager::initSDK, &GameManager::SDKRegister, &GameManager::SDKAccountSwitch,
                 &GameManager::SDKCancelPrivacy, &GameManager::SDKOpenCancellation, &GameManager::SDKStartChatWeb,
                 &GameManager::OpenInnerUrl, &GameManager::ToSdkQuitGame, &GameManager::customizeEvent,
                 &GameManager::CheckNeedPermissionState, &GameManager::OnGetAndroidVantixVoice, &GameManager::OnPrivacy,
                 &GameManager::OnDeleteAccount, &GameManager::OnDeleteAccountByPlatform,
                 &GameManager::OnTavrinLoginGetHttpResult, &GameManager::OnSubmitExtendData,
                 &GameManager::CopyTextToClipboard, &GameManager::VrakReport, &GameManager::VrakOpenUrl,
                 &GameManager::VRAKOpenCreditUrl, &GameManager::VrakFriendINVITE, &GameManager::VRAKShareImage,
                 &GameManager::VRAKShareLink, &GameManager::VrakShareArk, &GameManager::JoinQueueServer,
                 &GameManager::ExitQueueServer>();

    // The phone calls these by name, so the spelling of each is part of the agreement with the
    // phone and can't be tidied on this side alone.
    type.Methods<
        &GameManager::OnFunc_SDKInit, &GameManager::loginSuccess, &GameManager::OnSDKLogin,
        &GameManager::ZuvologinSuccess, &GameManager::BraskLoginSuccess, &GameManager::QrxLoginSuccess,
        &GameManager::OnFunc_2_YZDL, &GameManager::iosLoginSuccess, &GameManager::loginFail, &GameManager::OnSDKLogout,
        &GameManager::OnBraskSDKLogout, &GameManager::OnQuoranlogout_Success, &GameManager::OnDruvan_Login_UID,
        &GameManager::OnDruvan_Logout_UID, &GameManager::OnBraskSDKCertification_Success, &GameManager::sdkGetHttpInfo,
        &GameManager::OnSDKBack, &GameManager::ScreenChange, &GameManager::paySuccess, &GameManager::payFail,
        &GameManager::onSDKOpenUrlDouYin, &GameManager::InitIosSDKPlatFromID, &GameManager::InitIosSDKChannelID>();
}

}  // namespace ZQ::Mgr
