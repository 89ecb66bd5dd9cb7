/*
 * Checks DeviceInfo's static calls against the engine's Phone, whose answers a test can set. The
 * fixture takes the Phone from its own World; a test steers it with Answer or hasActivity, calls
 * DeviceInfo and then looks at the result or at the last recorded call. Covered are the names
 * scripts can reach, the values with an activity, and the fallbacks and exceptions without one.
 */
#include "platform/device_info.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "support/script_surface.h"

namespace ZQ::Utility {

// World must stay above phone: members are initialised in the order of declaration, and the
// reference is taken from the finished world.
struct DeviceInfoTest : testing::Test {
    engine::World world;
    engine::Phone& phone = world.Get<engine::Phone>();
};

TEST_F(DeviceInfoTest, ScriptsReachEveryOperation) {
    EXPECT_THAT(MissingForScripts({{"ZQ.Utility.DeviceInfo",
                                    {"GetNotchSize",
                                     "GetIsRoundedrectangle",
                                     "GetCpuName",
                                     "GetBatteryLife",
                                     "GetWifiLevel",
                                     "GetNetLevel",
                                     "GetNetWorkType",
                                     "GetNewWorkName",
                                     "GetBrightness",
                                     "SetBrightness",
                                     "GetDeviceVersion",
                                     "InitAddObserverNetWork",
                                     "StartLocation",
                                     "StopLocation",
                                     "SetLocateType",
                                     "IsGpsEnabled",
                                     "CopyTextToClipboard",
                                     "IsAppInstalled",
                                     "OpenAppDetailIntent",
                                     "OpenGps",
                                     "IsLocatePermissionAccess",
                                     "RequestLocatePermission",
                                     "GetAsmRequestJsonData",
                                     "SaveScreenShootToLocal",
                                     "GetTotalMemory",
                                     "IsSimulator",
                                     "RestartApp",
                                     "InstallApk",
                                     "CheckVrakPermissions",
                                     "OnGetVRAKPermissions",
                                     "GetSystemVersion",
                                     "setAppScreenBrightness",
                                     "getScreenBrightness",
                                     "OnSDKLogin",
                                     "OnSDKLogout",
                                     "onDeleteAccount",
                                     "OnQudaoZhifu",
                                     "OnSDKCustomizeEvent",
                                     "OnSDKGetHestoral",
                                     "OnSDKGetIsSDKInit"}}}),
                testing::IsEmpty());
}

TEST_F(DeviceInfoTest, Answers) {
    // No answer has been set in this test yet, so the first values come from the phone's own
    // defaults and fail here if those change.
    EXPECT_FLOAT_EQ(DeviceInfo::GetBatteryLife(), 0.57f);
    EXPECT_EQ(DeviceInfo::GetWifiLevel(5), 4);
    EXPECT_EQ(DeviceInfo::GetNetWorkType(), 1);
    DeviceInfo::SetBrightness(90);
    EXPECT_EQ(DeviceInfo::GetBrightness(), 90);
    EXPECT_TRUE(DeviceInfo::StartLocation(1000, 5));
    EXPECT_FALSE(DeviceInfo::IsSimulator());
    // The set answer wins over the 90 written before, and -1 comes through unchanged.
    phone.Answer("TryGetBrightness", -1);
    EXPECT_EQ(DeviceInfo::GetBrightness(), -1);
    // Only the first two parts of a version count: "7.1.2" gives 7.1 and "10.0.1" gives 10.0. A
    // text that doesn't begin with a number, or an empty one, gives 0 instead of an exception.
    for (auto [text, number] :
         {std::pair{"11", 11.0f}, {"7.1.2", 7.1f}, {"10.0.1", 10.0f}, {"8.1", 8.1f}, {"Tiramisu", 0.0f}, {"", 0.0f}}) {
        phone.Answer("getSystemVersion", text);
        EXPECT_FLOAT_EQ(DeviceInfo::GetSystemVersion(), number) << text;
    }
    // An empty package name is replaced by a fixed one before the phone is asked. Look at
    // Calls().back() at once, as the next call to the phone takes that place.
    DeviceInfo::OpenAppDetailIntent("");
    EXPECT_EQ(phone.Calls().back().arguments[0].Text(), "com.brellix.glimora");
    phone.Answer("savePng", engine::Value());
    DeviceInfo::SaveScreenShootToLocal("path", "name");
    // The arguments change places on the way: the method takes path and name, savePng gets name
    // and path.
    EXPECT_EQ(phone.Calls().back().arguments, (std::vector<engine::Value>{"name", "path"}));
}

// There are two kinds of call here. The first ones fall back to a quiet value or do nothing, while
// those in the list at the end throw PhoneError, which their callers have to expect.
TEST_F(DeviceInfoTest, WithoutAnActivity) {
    phone.hasActivity = false;
    EXPECT_EQ(DeviceInfo::GetNotchSize(), 0);
    EXPECT_EQ(DeviceInfo::GetNetWorkType(), 0);
    // Battery, signal levels and brightness answer -1, which can't be mistaken for a real reading
    // of 0.
    EXPECT_EQ(DeviceInfo::GetBatteryLife(), -1);
    EXPECT_EQ(DeviceInfo::GetWifiLevel(5), -1);
    EXPECT_EQ(DeviceInfo::GetNetLevel(5), -1);
    EXPECT_EQ(DeviceInfo::GetBrightness(), -1);
    // The joined text is empty only if both answers are.
    EXPECT_EQ(DeviceInfo::GetNewWorkName() + DeviceInfo::GetCpuName(), "");
    EXPECT_EQ(DeviceInfo::GetSystemVersion(), 0);
    EXPECT_EQ(DeviceInfo::CheckVrakPermissions(), 0);
    EXPECT_FALSE(DeviceInfo::StartLocation(1, 1) || DeviceInfo::IsGpsEnabled() ||
                 DeviceInfo::IsLocatePermissionAccess());
    // These return nothing to compare; the check is that none of them throws.
    DeviceInfo::SetBrightness(1), DeviceInfo::StopLocation(), DeviceInfo::OpenGps("", "", "", ""),
        DeviceInfo::OpenAppDetailIntent("a");
    DeviceInfo::InitAddObserverNetWork();  // belongs to another class of the phone
    // The plus turns each lambda into a plain function pointer. Without it every lambda has its
    // own type and the list has none in common.
    for (void (*call)() :
         {+[] { DeviceInfo::CopyTextToClipboard("a"); }, +[] { DeviceInfo::SaveScreenShootToLocal("a", "b"); },
          +[] { DeviceInfo::IsSimulator(); }, +[] { DeviceInfo::RestartApp(); }, +[] { DeviceInfo::InstallApk("a"); },
          +[] { DeviceInfo::OnGetVRAKPermissions(); }, +[] { DeviceInfo::setAppScreenBrightness(1); },
          +[] { DeviceInfo::getScreenBrightness(); }})
        EXPECT_THROW(call(), engine::PhoneError);
}
}  // namespace ZQ::Utility
