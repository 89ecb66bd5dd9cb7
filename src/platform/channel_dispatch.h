#pragma once
#include "platform/phone_bridge.h"

/// Login, logout, payments and role reports for the distribution channel that the package was made for.
/// The scripts call the members named ...ByPlatform and never pick a channel: its id (`platFormID`) does.
///
///     id             login            logout             pay                          role reports
///     1              OnLogin          OnLogout           OnPay                        creation
///     2, 12          OnPelmirLogin    OnPelmirlogout     OnPlimseyZhifu
///     13             OnPelmirLogin    OnPelmirlogout     OnPlimseyCorvuZhifu
///     -17 to -19     OnPelmirLogin    OnPelmirlogout     OnPlimseyNewZUVOZhifu
///     3              OnZuvologin      onZuvologout       OnZuvoStartPayDialog         with role type; level-up without
///     4              OnBraskLogin     onBrasklogout      OnBraskPay                   with role type, exit too
///     9999, for tests OnZuvologin     onZuvologout       OnZuvoStartPayDialog         without role type
///     others         OnZuvologin      onZuvologout       OnPlimseyNewZUVOZhifu
///
/// The answers come back through PhoneBridge. How a payment ended only the game server tells.
/// Errors: what should be a number and isn't raises an error before anything is sent.
/// Threads: main thread.
namespace ZQ::Mgr {

class ChannelDispatch : public PhoneBridge {
public:
    using Text = const std::string&;

    // --- what the scripts call ---
    /// "Auto" stops when a newer package or a restart has to come first.
    void OnLoginByPlatform(Text channel);
    void OnLogoutByPlatform();
    void OnPayByPlatform(Text amount, Text productId, Text productName, Text productDes, Text orderId, Text roleId,
                         Text roleName, Text serverId, Text serverName, Text usrId, Text vip, Text roleLevel,
                         Text serverIp, Text port, Text url, Text isVrakItem, Text url_params, Text zoneId,
                         Text appExtends);
    void OnCreateRoleByPlatForm(Text serverName, Text roleName, Text serverId, Text roleId, Text roleType, Text sex);
    void OnRoleLevelUpByPlatForm(Text serverName, Text roleName, Text roleType, Text level, Text serverId, Text roleId,
                                 Text money, Text sex);
    /// The role has entered the game.
    void OnSetServiceParams(Text uid, Text sid, Text roleName, Text roleId, Text roleType, Text serverName, Text level,
                            Text money, Text vip, Text sociaty);
    void onSetDataWhenRoleExit(Text uid, Text sid, Text roleName, Text roleId, Text roleType, Text serverName,
                               Text level, Text money, Text vip, Text sociaty);
    void CertificationByPlatForm();
    void OnvalidUserCount(Text sid, int32_t valid_user_type);
    /// Seconds since 1970 by the local clock.
    static std::string GetTimeStamp();

    // --- the channels' own ---
    void OnLogin();
    void OnLogout();
    void OnUploadRoleInfo(Text serverName, Text roleName);
    void OnRoleLevelUp(Text serverName, Text roleName, Text level) {}
    void OnPay(Text amount, Text productId, Text productName, Text orderId, Text roleId, Text roleName, Text serverId,
               Text serverName, Text callbackUrl, Text extentData, Text usrId);

    void OnZuvologin();
    void onZuvologout();
    void OnZuvoStartPayDialog(Text rmb, Text gameUserName, Text productId, Text sdkUid, Text sid, Text gameUserId,
                              Text appOrderId, Text appCallbackUrl, Text extra1, Text extra2);
    void SDKCreateRole(Text gameUserId, Text serverId, Text roleId, Text roleName, Text serverName, Text rank,
                       Text balance, Text sociaty, Text vipRank, Text roleCreateTime, Text roleRankUpTime);
    void SDKLoginGame(Text gameUserId, Text serverId, Text roleId, Text roleName, Text serverName, Text rank,
                      Text balance, Text sociaty, Text vipRank, Text roleCreateTime, Text roleRankUpTime);
    void SDKPlayerInfo(Text gameUserId, Text serverId, Text roleId, Text roleName, Text serverName, Text rank,
                       Text balance, Text sociaty, Text vipRank, Text roleCreateTime, Text roleRankUpTime);

    void onBrasklogout();
    void BraskSDKCreateRole(Text gameUserId, Text serverId, Text roleId, Text roleName, Text roleType, Text serverName,
                            Text rank, Text balance, Text sociaty, Text vipRank, Text roleCreateTime,
                            Text roleRankUpTime);
    void BraskSDKLoginGame(Text gameUserId, Text serverId, Text roleId, Text roleName, Text roleType, Text serverName,
                           Text rank, Text balance, Text sociaty, Text vipRank, Text roleCreateTime,
                           Text roleRankUpTime);
    void BraskSDKPlayerInfo(Text gameUserId, Text serverId, Text roleId, Text roleName, Text roleType, Text serverName,
                            Text rank, Text balance, Text sociaty, Text vipRank, Text roleCreateTime,
                            Text roleRankUpTime);
    void BraskSDKRoleExit(Text gameUserId, Text serverId, Text roleId, Text roleName, Text roleType, Text serverName,
                          Text rank, Text balance, Text sociaty, Text vipRank, Text roleCreateTime,
                          Text roleRankUpTime);

    void OnPelmirLogin();
    void OnPelmirlogout();
    void OnPelmirAgreement();
    void OnPelmirExit();

private:
    // Reached by way of the members above only.
    void OnBraskLogin();
    void OnBraskPay(Text amount, Text extentData, Text productId, Text productName);
    void BraskCertificationByPlatForm();
    void BraskOnvalidUserCount(Text sid, int32_t valid_user_type);
    void OnPlimseyZhifu(Text productId, Text orderId, Text extentData, int32_t amount, int32_t serverId, Text roleId,
                        Text roleName, int32_t roleLevel, int32_t vip, Text productName, Text serverName,
                        Text appExtends);
    void OnPlimseyCorvuZhifu(Text productId, Text orderId, Text extentData, int32_t amount, int32_t serverId,
                             Text roleId, Text roleName, int32_t roleLevel, int32_t vip, Text productName,
                             Text serverName, Text appExtends);
    void OnPlimseyNewZUVOZhifu(Text productId, Text orderId, Text extentData, int32_t amount, int32_t serverId,
                               Text roleId, Text roleName, int32_t roleLevel, int32_t vip, Text productName,
                               Text serverName, Text appExtends, Text sdkUid);
};

}  // namespace ZQ::Mgr
