#include "support/script_surface.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <iterator>
#include <sstream>

/// What the scripts call by name must be there under exactly these names.
namespace ZQ::Utility {

static std::vector<std::string> MissingMembers(const char* type, std::string_view members) {
    std::istringstream words{std::string(members)};
    return MissingForScripts({{type, {std::istream_iterator<std::string>(words), {}}}});
}

TEST(ScriptSurface, UtilityClasses) {
    using testing::IsEmpty;
    EXPECT_THAT(MissingMembers("ZQ.Utility.PUtil", R"(
AesKey AesIv abOffset luaPS resPS hasInit rdword rdworda rdwordb myConfigInfoString myConfigInfo myApkVersion
curResFolder isBase checkServerBuildVersionIsNew isOldPlayerInNewPackcage buildVer apkVersion apkDownloadUrl apkSize appVersion
serverConfigVer tipUrl tipVer noticeVer noticeUrl resVersion luaVersion enableUpdater isRemoveLocalMd5Diff downloadCheckMD5
isDllUpdate isPreLoad isHideProgerssBar iosIsInShenHe preUpdateLua preUpdateRes smallPkgCount targetABInfoPath targetLuaInfoPath
isSmallABDownloadFinished targetABDownloadIndex targetSubpackcageJsonGetDone isAvailMemEnoughForTargetABs configUrl webGameUrl
isInSide myIp getipUrl flag reviewSwitchJson new_privacy_url iosVersionCode IOSAppStoreUrl IOSLocalConfigData isConnectServer
servNavType serverMapTreeId isHestoral_FormDAZ platformId channelId KPChannelId JVChannelId vrak_channelid vrak_session_id
vrak_session_type vrak_pf vrak_pfKey vrak_openkey vrak_openid vrak_paytoken vrak_user_name vrakFriendUrl vrak_gameCenter_login
vrak_install_channel vrak_reg_channel vrakDirReleaseUrl vrakRegChannel vrak_pitcute loginUrl imieUrl1 imieUrl2 mobileIMEI
androidUdid isOpenCheckAndroidUdid mobilName isSimulator NET_TYPE_INSIDE NET_TYPE_OUTSIDE net_type commonCfg
InitInfo getResourceVersionType setResourceVersionType CheckResourceTypeNeedUpdate GetClientVertion HasNewApk isDebugServer
isUse32ByteCode chickIsInSimulator isApplePlatform GetDeviceId InitCommonCfg isOpenAmplify getSHLoadingStr GetTmpFlag
CheckHaveTmpFlag GameRestart setAppScreenBrightness getScreenBrightness GetClientIP getHandleSuffixStrInIOS InitFontTexture LuaDispose
SpareFuncA SpareFuncA1 SpareFuncA2 SpareFuncA3 SpareFuncA4 SpareFuncA5 SpareFuncB SpareFuncB1 SpareFuncB2 SpareFuncB3 SpareFuncB4
SpareFuncB5 SpareFuncC SpareFuncC1 SpareFuncC2 SpareFuncC3 SpareFuncC4 SpareFuncC5
GetLuaRootPath CheckFileExit CheckDirectory GetExactPathName LoadStringFromFile SaveBytesToFile SaveStringToFile AppendStringToFile
GetFileSize ChangePath RestorePath AesDecryptString_ForFiles switch_ForFiles SetVisible SetActive ClearMemory ForceClearAll
ForceUnloadUnusedAssetsAndGC ForceLuaGC ForceClearAllWhiteOutsideAssetTask ForceClearAllWhiteOutsideBundleTask ClearPreviewAnimation
Format StringBuilder UrlEncode Guid SimpleEncodeString SimpleDecodeString checkData
FindByName FindChildByName GetChildrenDict FindChildNoGC FindComponent FindComponentNoGC GetComponentByType WorldToUI
WorldToUICalculateAngel WorldToUICalculateAngelNGC InVisualField InVisualFieldNOGC GetLocalPositionXYZ SetLocalPositionXYZ
GetSizeDeltaXY GetTransformUpXYZ GetTransformRightXYZ GetRotationXYZW SetRotationXYZW GetLocalScaleXYZ SetLocalScaleXYZ
GetInverseTransformDirectionXY UpdateRectTransform AddChild AddChildKeepRectTransformData SetParent DestroyChildren SetObjActive
SetRecursively SetLayerRecursively SetAnchorPosition QuitGame DrawLine DrawFanShapedLine GetFileName GetFilesRecursion
GetTestPicAllName GetAssetType CalTextureMemory InitSentiveWords FilterWithChar FilterWithStr CheckSensitiveWord DumpLuaTable)"),
                IsEmpty());
    EXPECT_THAT(
        MissingMembers("ZQ.Utility.PrefsUtil",
                       "SetInt SetBool SetFloat SetString SetObject GetInt GetBool GetFloat GetString GetObject"),
        IsEmpty());
    EXPECT_THAT(MissingMembers("ZQ.Utility.ParseUtil", "ToJson ToXML LoadFromXML"), IsEmpty());
    EXPECT_THAT(MissingMembers("ZQ.Utility.RectTransformEx",
                               R"(GetPivot SetPivot GetSizeDelta SetSizeDelta GetRectSize GetAnchoredPosition
SetAnchoredPosition GetAnchorMin SetAnchorMin GetAnchorMax SetAnchorMax)"),
                IsEmpty());
    EXPECT_THAT(MissingMembers("ZQ.Utility.TransformEx",
                               R"(GetSizeDelta SetSizeDelta GetLocalPosition SetLocalPosition SetLocalRotation
GetPosition SetPosition GetLocalEulerAngles SetLocalEulerAngles GetEulerAngles SetEulerAngles GetLocalScale SetLocalScale GetLossyScale
LookAtPos FindRecursive GetChildObject ChangeLayersRecursively ResetValue)"),
                IsEmpty());
    EXPECT_THAT(MissingFromList(R"(
ZQ.Utility.Utils: ActiveSceneName GetMD5 GetFileMD5 Base64ToString ReadXmlFile Compress Decompress DecompressLuaString
    GetMessageLength GetMessageCode AESEncrypt_WithIv AESDecrypt_WithIv AesEncrypt AesDecrypt RsaEncrypt RsaDecrypt
ZQ.Utility.CustomWaitUntil: () AddAction Start Update isDone target enumerator)"),
                IsEmpty());
    EXPECT_THAT(MissingMembers("ZQ.Utility.AnimationData", "curve"), IsEmpty());
}

}  // namespace ZQ::Utility
