/*
 * Turns the scripts' calls about login, payments and roles into calls of methods on the phone's
 * side. The ...ByPlatform members choose by platFormID, reorder the arguments and fill in what a
 * channel wants but the scripts don't supply; the channel's own members then pass the values on
 * through CallActivity or CallActivityIfThere. Nearly all arguments are strings, so the compiler
 * doesn't notice two that are swapped: their order has to be checked by hand at every step. The
 * lists at the end name the members that scripts can call.
 */
#include "platform/channel_dispatch.h"

#include <cmath>
#include <ctime>

#include "core/game_log.h"
#include "engine/scene/clock.h"
#include "engine/script/describe.h"
#include "platform/game_manager.h"

namespace ZQ::Mgr {
using Utility::GameLog;

namespace {
/// How the channels differ from each other, for login, logout and payments.
enum class Sdk { Aggregated, Pelmir, Brask, Zuvo };

// Groups the ids for login and logout. OnPayByPlatform switches on the id itself, because 2, 13
// and -17 share a login but not a way to pay. Ids not named here, 3 and 9999 among them, count as
// Zuvo.
Sdk SdkOf(int platform) {
    switch (platform) {
        case 1:
            return Sdk::Aggregated;
        case 2:
        case 12:
        case 13:
        case -17:
        case -18:
        case -19:
            return Sdk::Pelmir;
        case 4:
            return Sdk::Brask;
        default:
            return Sdk::Zuvo;
    }
}

// Throws a ScriptError that names the field and quotes the text, such as: the amount "abc" is no
// whole number.
int32_t WholeNumber(const char* what, const std::string& text) {
    int32_t number;
    if (!engine::Parse(text, number))
        throw engine::ScriptError(engine::Print("the {} \"{}\" is no whole number", what, text));
    return number;
}

void LogRole(const char* member, const std::string& roleId, const std::string& roleType, const std::string& roleName) {
    GameLog::Log(engine::Print("BRASK {} roleId={},roletype={},roleName={}", member, roleId, roleType, roleName));
}
}  // namespace

// Adds the zone's offset from UTC, daylight saving included, so the result differs from a Unix
// timestamp wherever that offset isn't 0. The clock's milliseconds are rounded for the result but
// cut off for finding the offset: 1,700,000,000,600 at UTC+8 gives 1,700,000,001 + 28,800 =
// 1,700,028,801.
std::string ChannelDispatch::GetTimeStamp() {
    int64_t now = engine::WallClock();
    time_t seconds = time_t(now / 1000);
    tm local{};
    localtime_r(&seconds, &local);
    return engine::Print("{}", (now + 500) / 1000 + local.tm_gmtoff);
}

// --- by platform ----------------------------------------------------------------------------------------------------

void ChannelDispatch::OnLoginByPlatform(Text channel) {
    // The cast relies on every ChannelDispatch being part of a GameManager. Any channel text other
    // than "Auto" skips this check and logs in directly.
    if (channel == "Auto" && static_cast<GameManager*>(this)->MustUpdateFirst()) return;
    switch (SdkOf(platFormID)) {
        case Sdk::Aggregated:
            return OnLogin();
        case Sdk::Pelmir:
            return OnPelmirLogin();
        case Sdk::Brask:
            return OnBraskLogin();
        case Sdk::Zuvo:
            return OnZuvologin();
    }
}

void ChannelDispatch::OnLogoutByPlatform() {
    switch (SdkOf(platFormID)) {
        case Sdk::Aggregated:
            return OnLogout();
        case Sdk::Pelmir:
            return OnPelmirlogout();
        case Sdk::Brask:
            return onBrasklogout();
        case Sdk::Zuvo:
            return onZuvologout();
    }
}

// Works in two steps: channels that take their values as text return from the first switch, the
// rest need four numbers and go through the second. The unnamed parameters are accepted from the
// scripts and not used.
void ChannelDispatch::OnPayByPlatform(Text amount, Text productId, Text productName, Text, Text orderId, Text roleId,
                                      Text roleName, Text serverId, Text serverName, Text usrId, Text vip,
                                      Text roleLevel, Text, Text, Text url, Text, Text, Text, Text appExtends) {
    GameLog::Log(engine::Print("platFormID     {}", platFormID));
    // No number is parsed before this switch, so a level or VIP level that is no number doesn't
    // stop these channels. Of them only id 1 parses anything, the amount, in OnPay.
    switch (platFormID) {
        case 1:
            return OnPay(amount, productId, productName, orderId, roleId, roleName, serverId, serverName, "", url, vip);
        case 3:
        case 9999:
            // The callback URL stays empty, and url travels in both extra fields instead.
            return OnZuvoStartPayDialog(amount, roleName, productId, usrId, serverId, roleId, orderId, "", url, url);
        case 4:
            // OnBraskPay has no parameter for the order, so its id goes along inside the URL:
            // order 77 adds "?cpOrderId=77".
            return OnBraskPay(amount, url + "?cpOrderId=" + orderId, productId, productName);
    }
    // All four are parsed before any of the calls below, so one bad value throws and no payment is
    // started.
    int32_t price = WholeNumber("amount", amount), server = WholeNumber("server", serverId),
            level = WholeNumber("level", roleLevel), vipLevel = WholeNumber("VIP level", vip);
    switch (platFormID) {
        case 2:
        case 12:
            return OnPlimseyZhifu(productId, orderId, url, price, server, roleId, roleName, level, vipLevel,
                                  productName, serverName, appExtends);
        case 13:
            return OnPlimseyCorvuZhifu(productId, orderId, url, price, server, roleId, roleName, level, vipLevel,
                                       productName, serverName, appExtends);
        // Takes -17 to -19 and every id without a case of its own. It is the only one of the three
        // that also gets usrId.
        default:
            return OnPlimseyNewZUVOZhifu(productId, orderId, url, price, server, roleId, roleName, level, vipLevel,
                                         productName, serverName, appExtends, usrId);
    }
}

// Ids without a case report nothing. The scripts supply no account id here, so roleId fills both
// gameUserId and roleId.
void ChannelDispatch::OnCreateRoleByPlatForm(Text serverName, Text roleName, Text serverId, Text roleId, Text roleType,
                                             Text) {
    const std::string now = GetTimeStamp();
    switch (platFormID) {
        case 1:
            return OnUploadRoleInfo(serverName, roleName);
        // Id 3 logs in as Zuvo but reports a new role as id 4 does, with the role type. A new role
        // is sent with rank 1, balance 0 and VIP rank 0, and the same time serves for creation and
        // last rank-up.
        case 3:
        case 4:
            return BraskSDKCreateRole(roleId, serverId, roleId, roleName, roleType, serverName, "1", "0", "", "0", now,
                                      now);
        case 9999: {
            // The game time is cut to whole seconds, so 12.7 is sent as "12"; it takes the place
            // of the rank-up time, while the creation time is "0".
            double gameTime = static_cast<GameManager*>(this)->GameTime();
            return SDKCreateRole(roleId, serverId, roleId, roleName, serverName, "1", "0", "", "0", "0",
                                 engine::Print("{}", int64_t(std::floor(gameTime))));
        }
    }
}

// The scripts pass neither sociaty nor a VIP level here, so the reports carry an empty text and
// "0" for them. Ids 3 and 9999 get fixed texts for the two times, id 4 gets the current time for
// both.
void ChannelDispatch::OnRoleLevelUpByPlatForm(Text serverName, Text roleName, Text roleType, Text level, Text serverId,
                                              Text roleId, Text money, Text) {
    const std::string now = GetTimeStamp();
    if (platFormID == 3 || platFormID == 9999)
        SDKPlayerInfo(roleId, serverId, roleId, roleName, serverName, level, money, "", "0", "0", "-1");
    else if (platFormID == 4)
        BraskSDKPlayerInfo(roleId, serverId, roleId, roleName, roleType, serverName, level, money, "", "0", now, now);
}

// Sends two reports with the same values, the login before the player's details. The scripts give
// vip before sociaty, while the reports take sociaty before vipRank, so the two change places in
// each call.
void ChannelDispatch::OnSetServiceParams(Text, Text sid, Text roleName, Text roleId, Text roleType, Text serverName,
                                         Text level, Text money, Text vip, Text sociaty) {
    const std::string now = GetTimeStamp();
    if (platFormID == 3 || platFormID == 4) {
        BraskSDKLoginGame(roleId, sid, roleId, roleName, roleType, serverName, level, money, sociaty, vip, now, now);
        BraskSDKPlayerInfo(roleId, sid, roleId, roleName, roleType, serverName, level, money, sociaty, vip, now, now);
    } else if (platFormID == 9999) {
        SDKLoginGame(roleId, sid, roleId, roleName, serverName, level, money, sociaty, vip, "0", "-1");
        SDKPlayerInfo(roleId, sid, roleId, roleName, serverName, level, money, sociaty, vip, "0", "-1");
    }
}

void ChannelDispatch::onSetDataWhenRoleExit(Text, Text sid, Text roleName, Text roleId, Text roleType, Text serverName,
                                            Text level, Text money, Text vip, Text sociaty) {
    // Only id 4 has a report for leaving; for the others the call does nothing.
    if (platFormID != 4) return;
    const std::string now = GetTimeStamp();
    BraskSDKRoleExit(roleId, sid, roleId, roleName, roleType, serverName, level, money, sociaty, vip, now, now);
}

void ChannelDispatch::CertificationByPlatForm() {
    if (platFormID == 4) BraskCertificationByPlatForm();
}
void ChannelDispatch::OnvalidUserCount(Text sid, int32_t valid_user_type) {
    if (platFormID == 4) BraskOnvalidUserCount(sid, valid_user_type);
}

// --- the channels' own ----------------------------------------------------------------------------------------------

void ChannelDispatch::OnLogin() {
    CallActivity("onLogin");
}
void ChannelDispatch::OnLogout() {
    CallActivity("onClusterSdkLogout");
}
void ChannelDispatch::OnUploadRoleInfo(Text serverName, Text roleName) {
    CallActivity("onUploadRoleInfo", {serverName, roleName});
}
// The last parameter has no name and isn't sent on; extentData is the last value that leaves.
void ChannelDispatch::OnPay(Text amount, Text productId, Text productName, Text orderId, Text roleId, Text roleName,
                            Text serverId, Text serverName, Text callbackUrl, Text extentData, Text) {
    // The amount comes in whole units and leaves in hundredths: "6" becomes "600". It is widened
    // before the multiplication, because 30,000,000 * 100 = 3,000,000,000 no longer fits into an
    // int32_t.
    std::string hundredths = engine::Print("{}", int64_t(WholeNumber("amount", amount)) * 100);
    CallActivityIfThere("onPay", {hundredths, productId, productName, orderId, roleId, roleName, serverId, serverName,
                                  callbackUrl, extentData});
}

void ChannelDispatch::OnZuvologin() {
    // Set before the call and taken back in onZuvologout. The Brask and Pelmir logins call the
    // same "SDKLogin" but leave this flag alone.
    isClickZUVO = true;
    CallActivity("SDKLogin");
}
void ChannelDispatch::onZuvologout() {
    isClickZUVO = false;
    CallActivity("SDKLogout");
}
void ChannelDispatch::OnZuvoStartPayDialog(Text rmb, Text gameUserName, Text productId, Text sdkUid, Text sid,
                                           Text gameUserId, Text appOrderId, Text appCallbackUrl, Text extra1,
                                           Text extra2) {
    // The order differs from the parameter list: sdkUid moves to second place, and gameUserId
    // comes before sid.
    CallActivity("SDKPay",
                 {rmb, sdkUid, gameUserName, productId, gameUserId, sid, appOrderId, appCallbackUrl, extra1, extra2});
}

// Defines a report whose member name is also the name of the method called, so renaming the member
// would change the call. The second macro of this name adds the role type and a log line, and
// takes the method's name separately, because its members carry a prefix that the called methods
// lack.
#define ROLE_REPORT(member)                                                                                         \
    void ChannelDispatch::member(Text gameUserId, Text serverId, Text roleId, Text roleName, Text serverName,       \
                                 Text rank, Text balance, Text sociaty, Text vipRank, Text roleCreateTime,          \
                                 Text roleRankUpTime) {                                                             \
        CallActivity(#member, {gameUserId, serverId, roleId, roleName, serverName, rank, balance, sociaty, vipRank, \
                               roleCreateTime, roleRankUpTime});                                                    \
    }
ROLE_REPORT(SDKCreateRole)
ROLE_REPORT(SDKLoginGame)
ROLE_REPORT(SDKPlayerInfo)
#undef ROLE_REPORT

#define ROLE_REPORT(member, method)                                                                                 \
    void ChannelDispatch::member(Text gameUserId, Text serverId, Text roleId, Text roleName, Text roleType,         \
                                 Text serverName, Text rank, Text balance, Text sociaty, Text vipRank,              \
                                 Text roleCreateTime, Text roleRankUpTime) {                                        \
        LogRole(#member, roleId, roleType, roleName);                                                               \
        CallActivity(method, {gameUserId, serverId, roleId, roleName, roleType, serverName, rank, balance, sociaty, \
                              vipRank, roleCreateTime, roleRankUpTime});                                            \
    }
ROLE_REPORT(BraskSDKCreateRole, "SDKCreateRole")
ROLE_REPORT(BraskSDKLoginGame, "SDKLoginGame")
ROLE_REPORT(BraskSDKPlayerInfo, "SDKPlayerInfo")
ROLE_REPORT(BraskSDKRoleExit, "playerExit")
#undef ROLE_REPORT

void ChannelDispatch::OnBraskLogin() {
    CallActivity("SDKLogin");
}
void ChannelDispatch::onBrasklogout() {
    CallActivity("SDKLogout");
}
void ChannelDispatch::OnBraskPay(Text amount, Text extentData, Text productId, Text productName) {
    GameLog::Log(engine::Print("OnBraskPay{}---{}---{}---{}", amount, extentData, productId, productName));
    // The amount goes out just as the scripts gave it, neither parsed nor turned into hundredths
    // as in OnPay.
    CallActivityIfThere("BraskSDKPay", {amount, extentData, productId, productName});
}
void ChannelDispatch::BraskCertificationByPlatForm() {
    GameLog::Log("OnSDKCertification");
    CallActivityIfThere("SDKCertification");
}
void ChannelDispatch::BraskOnvalidUserCount(Text sid, int32_t valid_user_type) {
    // valid_user_type is passed as a number, not as text.
    CallActivity("validUserCount", {sid, valid_user_type});
}

void ChannelDispatch::OnPelmirLogin() {
    CallActivity("SDKLogin");
}
void ChannelDispatch::OnPelmirlogout() {
    CallActivity("onQuoranLogout");
}
// No ...ByPlatform member leads here or to OnPelmirExit; scripts reach both directly through the
// lists at the end.
void ChannelDispatch::OnPelmirAgreement() {
    CallActivity("SDKAgreement");
}
void ChannelDispatch::OnPelmirExit() {
    CallActivity("onQuoranExit");
}

// The last parameter, appExtends, is dropped: this call of "QrxSDKPay" has 11 arguments, that of
// OnPlimseyCorvuZhifu has 12 with appExtends at the end. Amount, server, level and VIP level go as
// numbers, and the amount is not multiplied.
void ChannelDispatch::OnPlimseyZhifu(Text productId, Text orderId, Text extentData, int32_t amount, int32_t serverId,
                                     Text roleId, Text roleName, int32_t roleLevel, int32_t vip, Text productName,
                                     Text serverName, Text) {
    CallActivity("QrxSDKPay", {productId, orderId, extentData, amount, serverId, roleId, roleName, roleLevel, vip,
                               productName, serverName});
}
void ChannelDispatch::OnPlimseyCorvuZhifu(Text productId, Text orderId, Text extentData, int32_t amount,
                                          int32_t serverId, Text roleId, Text roleName, int32_t roleLevel, int32_t vip,
                                          Text productName, Text serverName, Text appExtends) {
    CallActivity("QrxSDKPay", {productId, orderId, extentData, amount, serverId, roleId, roleName, roleLevel, vip,
                               productName, serverName, appExtends});
}
void ChannelDispatch::OnPlimseyNewZUVOZhifu(Text productId, Text orderId, Text extentData, int32_t amount,
                                            int32_t serverId, Text roleId, Text roleName, int32_t roleLevel,
                                            int32_t vip, Text productName, Text serverName, Text appExtends,
                                            Text sdkUid) {
    // Here "SDKPay" gets 13 arguments, all of them text, so the four numbers that OnPayByPlatform
    // parsed are written out again. OnZuvoStartPayDialog calls a method of the same name with 10
    // arguments in another order, so a change to one call doesn't carry over to the other.
    auto text = [](int32_t number) { return engine::Print("{}", number); };
    CallActivity("SDKPay", {productId, orderId, extentData, text(amount), text(serverId), roleId, roleName,
                            text(roleLevel), text(vip), productName, serverName, appExtends, sdkUid});
}

// The members are described as GameManager's, which inherits them. The private ones, such as
// OnBraskLogin and OnBraskPay, are not listed, so scripts get to them only by way of the
// ...ByPlatform members.
DESCRIBE(GameManager) {
    type.Methods<&GameManager::OnLoginByPlatform, &GameManager::OnLogoutByPlatform, &GameManager::OnPayByPlatform,
                 &GameManager::OnCreateRoleByPlatForm, &GameManager::OnRoleLevelUpByPlatForm,
                 &GameManager::OnSetServiceParams, &GameManager::onSetDataWhenRoleExit,
                 &GameManager::CertificationByPlatForm, &GameManager::OnvalidUserCount>();

    // The channels' own members are open to scripts as well; called directly, they act whatever
    // platFormID is.
    type.Methods<&GameManager::OnLogin, &GameManager::OnLogout, &GameManager::OnUploadRoleInfo,
                 &GameManager::OnRoleLevelUp, &GameManager::OnPay, &GameManager::OnZuvologin,
                 &GameManager::onZuvologout, &GameManager::OnZuvoStartPayDialog, &GameManager::SDKCreateRole,
                 &GameManager::SDKLoginGame, &GameManager::SDKPlayerInfo, &GameManager::onBrasklogout,
                 &GameManager::BraskSDKCreateRole, &GameManager::BraskSDKLoginGame, &GameManager::BraskSDKPlayerInfo,
                 &GameManager::BraskSDKRoleExit, &GameManager::OnPelmirLogin, &GameManager::OnPelmirlogout,
                 &GameManager::OnPelmirAgreement, &GameManager::OnPelmirExit>();
}

}  // namespace ZQ::Mgr
