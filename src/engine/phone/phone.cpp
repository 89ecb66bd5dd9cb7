#include "engine/phone/phone.h"

#include <algorithm>
#include <fstream>
#include <set>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/phone/device.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

/// What the phone may call. Never look up a method that only a text names.
const std::set<std::string> fromPhone{"OnFunc_SDKInit",
                                      "loginSuccess",
                                      "ZuvologinSuccess",
                                      "OnSDKLogin",
                                      "BraskLoginSuccess",
                                      "QrxLoginSuccess",
                                      "OnFunc_2_YZDL",
                                      "iosLoginSuccess",
                                      "loginFail",
                                      "OnSDKLogout",
                                      "OnBraskSDKLogout",
                                      "OnQuoranlogout_Success",
                                      "OnDruvan_Login_UID",
                                      "OnDruvan_Logout_UID",
                                      "OnBraskSDKCertification_Success",
                                      "sdkGetHttpInfo",
                                      "OnSDKBack",
                                      "ScreenChange",
                                      "paySuccess",
                                      "payFail",
                                      "onSDKOpenUrlDouYin",
                                      "InitIosSDKPlatFromID",
                                      "InitIosSDKChannelID",
                                      "OnLocationChanged",
                                      "AddObserverNetWorkChangeCallBack",
                                      "AndroidNotifyStartWait",
                                      "AndroidNotifyEndWait"};

std::string ProcessorName() {
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("model name")) return std::string(Trim(line.substr(line.find(':') + 1)));
    return "processor";
}

/// Answers that are the same each time. Methods that answer nothing are listed with none.
const std::map<std::string, Value>& PlainAnswers() {
    static const std::map<std::string, Value> answers{{"onGetPlatFormID", "3"},
                                                      {"onGetPlatChannelID", "1"},
                                                      {"onGetModelInfo", "linux-phone"},
                                                      {"onGetIpInfo", "127.0.0.1"},
                                                      {"getNotchSize", 0},
                                                      {"getBatteryLevel", 57},
                                                      {"getNetWorkType", 1},
                                                      {"getOperatorName", "loopback"},
                                                      {"getSystemVersion", "12"},
                                                      {"isSimulator", 0},
                                                      {"startGpsLocate", true},
                                                      {"isGpsEnabled", true},
                                                      {"isLocatePermissionAccess", true},
                                                      {"checkVrakPermissions", 1},
                                                      {"stopGpsLocate", {}},
                                                      {"setGpsLocateType", {}},
                                                      {"initSDK", {}},
                                                      {"SDKRegister", {}},
                                                      {"SDKAccountSwitch", {}},
                                                      {"SDKCancelPrivacy", {}},
                                                      {"ToSdkQuitGame", {}},
                                                      {"SDKPrivacy", {}},
                                                      {"checkNeedPermissionState", {}},
                                                      {"onDeleteAccount", {}},
                                                      {"SDKOpenCancellation", {}},
                                                      {"SDKStartChatWeb", {}},
                                                      {"customizeEvent", {}},
                                                      {"LoginGetHttpResult", {}},
                                                      {"onSubmitExtendData", {}},
                                                      {"onLogin", {}},
                                                      {"onClusterSdkLogout", {}},
                                                      {"onUploadRoleInfo", {}},
                                                      {"onPay", {}},
                                                      {"SDKLogin", {}},
                                                      {"SDKLogout", {}},
                                                      {"onQuoranLogout", {}},
                                                      {"onQuoranExit", {}},
                                                      {"SDKAgreement", {}},
                                                      {"SDKPay", {}},
                                                      {"QrxSDKPay", {}},
                                                      {"BraskSDKPay", {}},
                                                      {"SDKCertification", {}},
                                                      {"validUserCount", {}},
                                                      {"SDKCreateRole", {}},
                                                      {"SDKLoginGame", {}},
                                                      {"SDKPlayerInfo", {}},
                                                      {"playerExit", {}}};
    return answers;
}
}  // namespace

Phone::Phone(World& world) : world_(world) {
    Answer("getIsSDKInit", [this](const Rest&) -> Value { return ready_; });
    AddDeviceAnswers();
    world_.At(Stage::Arrivals, [this] { RunDue(); });
}

Phone& Phone::Current() {
    return World::Current().Get<Phone>();
}

void Phone::AddDeviceAnswers() {
    Answer("onGetIMEIInfo", [](const Rest&) -> Value { return Device::Id().substr(0, 16); });
    Answer("onGetCpuInfo", [](const Rest&) -> Value { return ProcessorName(); });
    Answer("onGetScreenWidth",
           [](const Rest&) -> Value { return Print("{}", ReadStaticByName("engine.Screen", "width").Int()); });
    Answer("onGetScreenHeight",
           [](const Rest&) -> Value { return Print("{}", ReadStaticByName("engine.Screen", "height").Int()); });
    Answer("onGetAvailableInternalMemorySize",
           [](const Rest&) -> Value { return Print("{}", FreeSpace(TheFolders().data)); });
    for (const char* method : {"getWifiLevel", "getNetLevel"})  // full strength on the scale that is asked for
        Answer(method, [](const Rest& given) -> Value { return given.values.empty() ? 0 : given.values[0].Int() - 1; });
    for (const char* method : {"TryGetBrightness", "getScreenBrightness"})
        Answer(method, [this](const Rest&) -> Value { return brightness_; });
    for (const char* method : {"TrySetBrightness", "setAppScreenBrightness"}) {
        Answer(method, [this](const Rest& given) -> Value {
            if (!given.values.empty()) brightness_ = int(given.values[0].Int());
            return true;
        });
    }
    Answer("InitAddObserverNetWorkChange", [this](const Rest&) -> Value {
        watched_ = reachability;
        return {};
    });
    Answer("copyTextToClipboard", [](const Rest& given) -> Value {
        if (!given.values.empty()) SetStaticByName("engine.Input", "clipboard", given.values[0].Text());
        return {};
    });
    Answer("savePng", [this](const Rest& given) -> Value {  // name, path
        if (given.values.size() != 2) throw PhoneError("savePng wants a name and a path");
        std::string name = NameOf(given.values[0].Text()), from = given.values[1].Text();
        if (ExtensionOf(name).empty()) name += ".png";
        auto to = SafeJoin(PicturesFolder(), name);
        if (!to || !CopyFile(from, *to)) throw PhoneError(Print("savePng: {} can't be kept as \"{}\"", from, name));
        return {};
    });
    // What a phone shows. Of an address the query stays out of the log: it may hold a login token.
    for (const char* method : {"InstallApk", "OpenInnerUrl", "openGPS", "gotoAppDetailIntent",
                               "requestLocatePermission", "onGetVRAKPermissions"}) {
        Answer(method, [method](const Rest& given) -> Value {
            std::string what = given.values.empty() ? "" : " " + given.values[0].Text();
            Log("{}{}: a real phone would do this now", method, what.substr(0, what.find('?')));
            return {};
        });
    }
    Answer("RestartApp", [this](const Rest&) -> Value {
        restartAsked = true;
        world_.Quit();
        return {};
    });
}

std::string Phone::PicturesFolder() const {
    return settings_["pictures"].Text(TheFolders().data + "/pictures");
}

void Phone::Vibrate() {
    ++vibrations;
    Log("the phone vibrates");
}

void Phone::Answer(const std::string& method, Value value) {
    Answer(method, [value](const Rest&) { return value; });
}
void Phone::Answer(const std::string& method, Callback<Value(Rest)> answer) {
    answers_[method] = std::move(answer);
}

/// What the SDKs of the channels call back, by what the game asked of them.
const Phone::Later* Phone::LaterFor(const std::string& method) {
    if (auto given = later_.find(method); given != later_.end()) return &given->second;
    static const std::string player = R"({"uid":"player","token":"stand-in"})";
    static const Later initialised{"OnFunc_SDKInit"}, aggregated{"loginSuccess", player, true},
        login{"ZuvologinSuccess", player, true}, loginOf4{"BraskLoginSuccess", player, true},
        loginOf2{"QrxLoginSuccess", player, true}, logout{"OnSDKLogout", "", true},
        logoutOf4{"OnBraskSDKLogout", "", true}, logoutOf2{"OnQuoranlogout_Success", "", true},
        certified{"OnBraskSDKCertification_Success", "1", true}, place{"OnLocationChanged", "31.2304,121.4737", true};
    if (method == "initSDK") return &initialised;
    if (method == "onLogin") return &aggregated;
    if (method == "onClusterSdkLogout") return &logout;
    if (method == "onQuoranLogout") return &logoutOf2;
    if (method == "SDKCertification") return &certified;
    if (method == "startGpsLocate") return &place;
    if (method != "SDKLogin" && method != "SDKLogout") return nullptr;
    int64_t channel = AnswerTo("onGetPlatFormID", {}).Int();
    if (method == "SDKLogout") return channel == 4 ? &logoutOf4 : &logout;
    return channel == 4 ? &loginOf4 : channel == 2 || channel == 12 || channel == 13 ? &loginOf2 : &login;
}

Value Phone::Call(const std::string& method, const std::vector<Value>& arguments) {
    // This one belongs to a class of its own, which is always there.
    if (!hasActivity && method != "InitAddObserverNetWorkChange")
        throw PhoneError(Print("{}: the phone has no activity", method));
    calls.push_back({method, arguments});
    Value answer = AnswerTo(method, arguments);
    if (person && RefusalOf(method))
        questions_.push_back(calls.back());
    else if (const Later* later = LaterFor(method); later && !later->method.empty())
        due_.push_back({world_.clock.realTime + double(later->after), *later});
    return answer;
}

/// What the phone calls when the player says no; none for what a player isn't asked.
const Phone::Later* Phone::RefusalOf(const std::string& method) {
    static const Later login{"loginFail"}, pay{"payFail", "refused", true}, permission;
    static const std::map<std::string, const Later*> refusals{{"SDKLogin", &login},
                                                              {"onLogin", &login},
                                                              {"SDKPay", &pay},
                                                              {"QrxSDKPay", &pay},
                                                              {"BraskSDKPay", &pay},
                                                              {"onPay", &pay},
                                                              {"onGetVRAKPermissions", &permission},
                                                              {"requestLocatePermission", &permission}};
    auto found = refusals.find(method);
    return found == refusals.end() ? nullptr : found->second;
}

void Phone::Decide(bool yes) {
    if (questions_.empty()) return;
    const std::string method = questions_.front().method;
    questions_.erase(questions_.begin());
    const Later* refusal = RefusalOf(method);
    static const Later paid{"paySuccess", "paid", true};
    const Later* answer = !yes ? refusal : refusal->method == "payFail" ? &paid : LaterFor(method);
    if (method == "onGetVRAKPermissions") Answer("checkVrakPermissions", yes ? 1 : 0);
    if (method == "requestLocatePermission") Answer("isLocatePermissionAccess", yes);
    if (answer && !answer->method.empty()) due_.push_back({world_.clock.realTime, *answer});
}

std::string Phone::Asked::Text() const {
    std::string all;
    for (auto& argument : arguments) {
        const bool text = argument.IsText();
        all += (all.empty() ? "" : ", ") + (text ? '"' + argument.Text() + '"' : argument.Show());
    }
    return method + "(" + all + ")";
}

Value Phone::CallIfThere(const std::string& method, const std::vector<Value>& arguments) {
    return hasActivity ? Call(method, arguments) : Value();
}

Value Phone::AnswerTo(const std::string& method, const std::vector<Value>& arguments) {
    if (auto answer = answers_.find(method); answer != answers_.end()) return answer->second(Rest{arguments});
    auto& plain = PlainAnswers();
    if (auto answer = plain.find(method); answer != plain.end()) return answer->second;
    throw PhoneError(Print("the phone's activity has no method {}", method));
}

void Phone::Load(const Json& file, const std::string& path) {
    auto unknown = [&](const Json& at, const char* what, const std::string& name,
                       const std::vector<std::string>& known) {
        Warn("{}:{}: {} \"{}\"{}; left out", path, std::max(at.line, 1), what, name, DidYouMean(name, known));
    };
    if (!file.IsObject())
        return Warn("{}:1: a phone file is written in braces, not as {}; the defaults answer", path, file.KindName());
    settings_ = file;
    static const std::vector<std::string> members{"answers",  "later",   "reachability", "orientation", "pictures",
                                                  "memory",   "model",   "name",         "system",      "id",
                                                  "platform", "version", "application",  "comment"};
    for (auto& [name, value] : file.Members())
        if (std::find(members.begin(), members.end(), name) == members.end())
            unknown(value, "a phone file has no", name, members);

    std::vector<std::string> methods;
    for (auto& answer : answers_) methods.push_back(answer.first);
    for (auto& answer : PlainAnswers()) methods.push_back(answer.first);
    auto asked = [&](const Json& at, const std::string& method) {
        bool known = std::find(methods.begin(), methods.end(), method) != methods.end();
        if (!known) unknown(at, "the game never asks the phone for", method, methods);
        return known;
    };
    References references;
    for (auto& [method, answer] : file["answers"].Members()) {
        if (!asked(answer, method)) continue;
        Value value;
        Convert<Value>::FromJson(answer, value, references);
        Answer(method, value);
    }
    for (auto& [method, call] : file["later"].Members()) {
        if (!asked(call, method)) continue;
        std::string name = call["method"].Text();
        if (!name.empty() && !fromPhone.count(name)) {
            unknown(call, "the phone never calls", name, {fromPhone.begin(), fromPhone.end()});
            continue;
        }
        later_[method] = {name, call["text"].Text(), call.Has("text"), call["after"].Float()};
    }
    const std::vector<std::string> nets{"none", "mobile", "local"};  // as numbered
    std::string net = file["reachability"].Text("local");
    auto found = std::find(nets.begin(), nets.end(), net);
    if (found != nets.end())
        reachability = int(found - nets.begin());
    else
        unknown(file["reachability"], "no reachability", net, nets);
}

void Phone::Receive(const std::string& method) {
    world_.Queue([this, method] { Deliver(method, nullptr); });
}
void Phone::Receive(const std::string& method, const std::string& text) {
    world_.Queue([this, method, text] { Deliver(method, &text); });
}

void Phone::RunDue() {
    if (watched_ != -1 && watched_ != reachability) {
        watched_ = reachability;
        Deliver("AddObserverNetWorkChangeCallBack", nullptr);
    }
    auto now = std::exchange(due_, {});
    for (auto& due : now) {
        if (due.time > world_.clock.realTime)
            due_.push_back(due);
        else
            Deliver(due.call.method, due.call.hasText ? &due.call.text : nullptr);
    }
}

void Phone::Deliver(const std::string& method, const std::string* text) {
    if (!fromPhone.count(method)) return Warn("the phone called \"{}\", which it may not", method);
    if (method == "OnFunc_SDKInit") ready_ = true;
    std::vector<Ref<Component>> receivers;
    world_.EachRoot([&](SceneObject& root) {
        root.Walk(
            [&](SceneObject& object) {
                for (Component* component : object.Components())
                    if (!TypeOf(*component).FindMethods(method).empty()) receivers.push_back(component);
                return false;
            },
            false);
        return false;
    });
    if (receivers.empty()) Warn("the phone called {}, but nobody listens yet", method);
    for (auto& receiver : receivers) {
        if (!receiver) continue;
        try {
            // Some receivers take the text, some don't.
            bool takes = text && TypeOf(*receiver).FindMethods(method)[0]->parameters != 0;
            CallByName(*receiver, method, takes ? std::vector<Value>{*text} : std::vector<Value>());
        } catch (const std::exception& error) {
            LogException(error, method + " from the phone");
        }
    }
}
}  // namespace engine
