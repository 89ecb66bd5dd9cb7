/*
 * Turns the game's questions into calls by name on the current phone object and converts the
 * answers to C++ types. The Try methods set a default and tell whether there was an activity to
 * ask; the Get methods stand on them and fold a failure into one plain value. Nothing is kept
 * between two calls. Method names travel as strings, so a misspelt one shows only at run time.
 */
#include "platform/device_info.h"

#include "core/game_log.h"
#include "engine/base/log.h"
#include "engine/phone/phone.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"

namespace ZQ::Utility {
using engine::Phone;
using engine::Value;

static Value AskPhone(const char* method, const std::vector<Value>& arguments = {}) {
    return Phone::Current().Call(method, arguments);
}
static Value AskIfThere(const char* method, const std::vector<Value>& arguments = {}) {
    return Phone::Current().CallIfThere(method, arguments);
}
// Looks for the activity before it calls. Without one the phone isn't asked and value stays as the
// caller left it, which is why the callers put their default in first.
static bool TryNumber(const char* method, int32_t& value, const std::vector<Value>& arguments = {}) {
    if (!Phone::Current().hasActivity) return false;
    value = int32_t(AskPhone(method, arguments).Int());
    return true;
}
// Other than TryNumber, this asks first and looks at the activity afterwards, so value is
// overwritten in both cases. True with an empty text means that there was an activity but no name
// came back.
static bool TryText(const char* method, std::string& value) {
    value = AskIfThere(method).Text();
    return Phone::Current().hasActivity;
}

bool DeviceInfo::TryGetNotchSize(int32_t& size) {
    size = 0;
    if (!TryNumber("getNotchSize", size)) return false;
    GameLog::Log(engine::Print("调用了安卓的getNotchSize，size={}", size));
    return true;
}
bool DeviceInfo::TryGetBatteryLife(float& life) {
    life = -1;
    // May stay without a value: it is read only after TryNumber has returned true, and then it has
    // been set.
    int32_t percent;
    if (!TryNumber("getBatteryLevel", percent)) return false;
    // 85 percent becomes 0.85. The conversion stands before the division, since dividing whole
    // numbers would give 0 for anything below 100.
    life = float(percent) / 100;
    return true;
}
bool DeviceInfo::TryGetBrightness(int32_t& value) {
    // The comma sets the default first and then yields the result of the question. An answer of -1
    // counts as a failure, too, so true comes with a usable value.
    return value = -1, TryNumber("TryGetBrightness", value) && value != -1;
}
bool DeviceInfo::TrySetBrightness(int32_t value) {
    return AskIfThere("TrySetBrightness", {value}).Bool();
}
bool DeviceInfo::TryGetWifiLevel(int32_t numLevels, int32_t& level) {
    // numLevels goes to the phone as it is; the phone's answer isn't checked against it here.
    return level = -1, TryNumber("getWifiLevel", level, {numLevels});
}
bool DeviceInfo::TryGetNetLevel(int32_t numLevels, int32_t& level) {
    return level = -1, TryNumber("getNetLevel", level, {numLevels});
}
bool DeviceInfo::TryGetNetType(int32_t& type) {
    return type = -1, TryNumber("getNetWorkType", type);
}
bool DeviceInfo::TryGetNetName(std::string& name) {
    return TryText("getOperatorName", name);
}
bool DeviceInfo::TryGetCpuName(std::string& name) {
    return TryText("onGetCpuInfo", name);
}

// The local has no start value in this and the following Get methods. That holds because the Try
// method sets its output before it can return false.
int32_t DeviceInfo::GetNotchSize() {
    int32_t size;
    return TryGetNotchSize(size) ? size : 0;
}
std::string DeviceInfo::GetCpuName() {
    std::string name;
    return TryGetCpuName(name) ? name : "";
}
float DeviceInfo::GetBatteryLife() {
    float life;
    return TryGetBatteryLife(life) ? life : -1;
}
int32_t DeviceInfo::GetWifiLevel(int32_t numLevels) {
    int32_t level;
    return TryGetWifiLevel(numLevels, level) ? level : -1;
}
int32_t DeviceInfo::GetNetLevel(int32_t numLevels) {
    int32_t level;
    return TryGetNetLevel(numLevels, level) ? level : -1;
}
int32_t DeviceInfo::GetNetWorkType() {
    int32_t type;
    // The Try method leaves -1 when there is no activity; callers of this one get 0 instead.
    return TryGetNetType(type) ? type : 0;
}
std::string DeviceInfo::GetNewWorkName() {
    std::string name;
    return TryGetNetName(name) ? name : "";
}
int32_t DeviceInfo::GetBrightness() {
    int32_t value;
    // A missing activity and a phone that doesn't know its brightness both end as -1 here;
    // TryGetBrightness doesn't part them either.
    return TryGetBrightness(value) ? value : -1;
}
void DeviceInfo::SetBrightness(int32_t value) {
    // The phone's answer is dropped. A caller who needs to know whether it worked has to use
    // TrySetBrightness.
    TrySetBrightness(value);
}
void DeviceInfo::setAppScreenBrightness(int32_t birghtessValue) {
    AskPhone("setAppScreenBrightness", {birghtessValue});
}
int32_t DeviceInfo::getScreenBrightness() {
    return int32_t(AskPhone("getScreenBrightness").Int());
}

// Keeps the first two parts, because a text with two dots is no number. "8.1.0" has its dots at 1
// and 3, so the first three characters remain and give 8.1. "13" has no dot and is parsed whole;
// in "7.1" the second search finds nothing and the whole text stays.
float DeviceInfo::GetSystemVersion() {
    std::string version = AskIfThere("getSystemVersion").Text();
    auto dot = version.find('.');
    if (dot != std::string::npos) version = version.substr(0, version.find('.', dot + 1));
    // Set beforehand because the result of Parse isn't looked at: this 0 is the answer for a text
    // that is no number.
    float number = 0;
    engine::Parse(version, number);
    return number;
}
bool DeviceInfo::IsSimulator() {
    // The phone answers with a number, not a truth value; anything but 1 counts as a real phone.
    return AskPhone("isSimulator").Int() == 1;
}

void DeviceInfo::InitAddObserverNetWork() {
    AskPhone("InitAddObserverNetWorkChange");
}
bool DeviceInfo::StartLocation(int64_t minTime, int64_t minDistance) {
    return AskIfThere("startGpsLocate", {minTime, minDistance}).Bool();
}
void DeviceInfo::StopLocation() {
    AskIfThere("stopGpsLocate");
}
void DeviceInfo::SetLocateType(int32_t type) {
    AskIfThere("setGpsLocateType", {type});
}
bool DeviceInfo::IsGpsEnabled() {
    return AskIfThere("isGpsEnabled").Bool();
}
// The four texts have no names because they aren't passed on: the phone's method is called without
// arguments.
void DeviceInfo::OpenGps(const std::string&, const std::string&, const std::string&, const std::string&) {
    AskIfThere("openGPS");
}
bool DeviceInfo::IsLocatePermissionAccess() {
    return AskIfThere("isLocatePermissionAccess").Bool();
}
void DeviceInfo::RequestLocatePermission() {
    AskIfThere("requestLocatePermission");
}
int32_t DeviceInfo::CheckVrakPermissions() {
    return int32_t(AskIfThere("checkVrakPermissions").Int());
}
void DeviceInfo::OnGetVRAKPermissions() {
    AskPhone("onGetVRAKPermissions");
}

void DeviceInfo::CopyTextToClipboard(const std::string& text) {
    AskPhone("copyTextToClipboard", {text});
}
void DeviceInfo::OpenAppDetailIntent(const std::string& pkgName) {
    // The name is written out here, so it has to follow when the game's package is renamed.
    AskIfThere("gotoAppDetailIntent", {pkgName.empty() ? "com.brellix.glimora" : pkgName});
}
void DeviceInfo::SaveScreenShootToLocal(const std::string& picPath, const std::string& picName) {
    // When the path is refused, nothing is saved and the caller isn't told.
    if (engine::ScriptsMayUse(picPath, false)) AskPhone("savePng", {picName, picPath});  // it wants the name first
}
void DeviceInfo::RestartApp() {
    AskPhone("RestartApp");
}
void DeviceInfo::InstallApk(const std::string& apkPath) {
    // Logged before the call, so the path is in the log even when the call throws.
    engine::Log("installapk,path={}", apkPath);
    AskPhone("InstallApk", {apkPath});
}

DESCRIBE(DeviceInfo) {
    type.Summary("Questions to the phone, and small things that it does for the game.");
    // The Try methods are left out on purpose of this list's form: scripts get one return value
    // from the Get methods, not an output parameter.
    type.Statics<&DeviceInfo::GetNotchSize, &DeviceInfo::GetIsRoundedrectangle, &DeviceInfo::GetCpuName,
                 &DeviceInfo::GetBatteryLife, &DeviceInfo::GetWifiLevel, &DeviceInfo::GetNetLevel,
                 &DeviceInfo::GetNetWorkType, &DeviceInfo::GetNewWorkName, &DeviceInfo::GetBrightness,
                 &DeviceInfo::SetBrightness, &DeviceInfo::GetDeviceVersion, &DeviceInfo::InitAddObserverNetWork,
                 &DeviceInfo::StartLocation, &DeviceInfo::StopLocation, &DeviceInfo::SetLocateType,
                 &DeviceInfo::IsGpsEnabled, &DeviceInfo::CopyTextToClipboard, &DeviceInfo::IsAppInstalled,
                 &DeviceInfo::OpenAppDetailIntent, &DeviceInfo::OpenGps, &DeviceInfo::IsLocatePermissionAccess,
                 &DeviceInfo::RequestLocatePermission, &DeviceInfo::GetAsmRequestJsonData,
                 &DeviceInfo::SaveScreenShootToLocal, &DeviceInfo::GetTotalMemory, &DeviceInfo::IsSimulator,
                 &DeviceInfo::RestartApp, &DeviceInfo::InstallApk, &DeviceInfo::CheckVrakPermissions,
                 &DeviceInfo::OnGetVRAKPermissions, &DeviceInfo::GetSystemVersion, &DeviceInfo::setAppScreenBrightness,
                 &DeviceInfo::getScreenBrightness, &DeviceInfo::OnSDKLogin, &DeviceInfo::OnSDKLogout,
                 &DeviceInfo::onDeleteAccount, &DeviceInfo::OnQudaoZhifu, &DeviceInfo::OnSDKCustomizeEvent,
                 &DeviceInfo::OnSDKGetHestoral, &DeviceInfo::OnSDKGetIsSDKInit>();
}

}  // namespace ZQ::Utility
