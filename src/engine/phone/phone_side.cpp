/*
 * Plays the phone's activity for the game: checks a call against a table of methods, answers it
 * and queues what the phone calls back. The state belongs to one thread, which the game's thread
 * reaches by handing a job to Do and waiting until Run has done it. Record keeps a call in calls_,
 * and Answer or TakeAnswer then works on the last one kept. Follow holds it as a question for
 * Decide, or has LaterFor choose the event that comes next. Delayed events wait in due_, the
 * others go straight to arrived_, and Arrived hands over what has come by the given time.
 */
#include "engine/phone/phone_side.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/phone/phone.h"
#include "engine/scene/walked_collections.h"

namespace engine {
namespace {

/// A method of the activity: the types of its arguments, for some in several ways, and what it usually answers.
struct PhoneMethod {
    // One string for each accepted argument list, one letter for each argument. The default is a
    // single empty string, so an entry without `ways` accepts exactly the call without arguments.
    std::vector<std::string> ways{""};
    // Used only when no answer was set and AnswerTo has no rule of its own for the method.
    Value answer;
};

// Texts(4) gives "SSSS". The parentheses matter: in braces the count would be taken for a
// character.
std::string Texts(size_t count) {
    return std::string(count, 'S');
}

// The table is built at the first call and is constant after that, so HasMethod and Methods can
// read it without going through the phone's thread.
const std::map<std::string, PhoneMethod, std::less<>>& ActivityMethods() {
    // Stands before the table because the table copies it.
    static const std::vector<std::string> role{Texts(11), Texts(12)};
    static const std::map<std::string, PhoneMethod, std::less<>> methods{
        {"onGetPlatFormID", {.answer = "3"}},
        {"onGetPlatChannelID", {.answer = "1"}},
        {"getIsSDKInit", {}},
        {"onGetModelInfo", {.answer = "linux-phone"}},
        {"onGetIMEIInfo", {}},
        {"onGetCpuInfo", {}},
        {"onGetScreenWidth", {}},
        {"onGetScreenHeight", {}},
        {"onGetAvailableInternalMemorySize", {}},
        {"onGetIpInfo", {.answer = "127.0.0.1"}},
        {"getNotchSize", {.answer = 0}},
        {"getBatteryLevel", {.answer = 57}},
        {"getWifiLevel", {.ways = {"i"}}},
        {"getNetLevel", {.ways = {"i"}}},
        {"getNetWorkType", {.answer = 1}},
        {"getOperatorName", {.answer = "loopback"}},
        {"TryGetBrightness", {}},
        {"TrySetBrightness", {.ways = {"i"}}},
        {"setAppScreenBrightness", {.ways = {"i"}}},
        {"getScreenBrightness", {}},
        {"getSystemVersion", {.answer = "12"}},
        {"isSimulator", {.answer = 0}},
        {"InitAddObserverNetWorkChange", {}},
        {"startGpsLocate", {.ways = {"ll"}, .answer = true}},
        {"stopGpsLocate", {}},
        {"setGpsLocateType", {.ways = {"i"}}},
        {"isGpsEnabled", {.answer = true}},
        {"isLocatePermissionAccess", {.answer = true}},
        {"requestLocatePermission", {}},
        {"openGPS", {}},
        {"copyTextToClipboard", {.ways = {"S"}}},
        {"gotoAppDetailIntent", {.ways = {"S"}}},
        {"savePng", {.ways = {"SS"}}},
        {"RestartApp", {}},
        {"InstallApk", {.ways = {"S"}}},
        {"checkVrakPermissions", {.answer = 1}},
        {"onGetVRAKPermissions", {}},
        {"initSDK", {}},
        {"SDKRegister", {.ways = {"S"}}},
        {"SDKAccountSwitch", {}},
        {"SDKCancelPrivacy", {}},
        {"ToSdkQuitGame", {}},
        {"SDKPrivacy", {}},
        {"checkNeedPermissionState", {}},
        {"onDeleteAccount", {}},
        {"SDKOpenCancellation", {.ways = {"S"}}},
        {"SDKStartChatWeb", {.ways = {"S"}}},
        {"OpenInnerUrl", {.ways = {"S"}}},
        {"customizeEvent", {.ways = {"iS"}}},
        {"LoginGetHttpResult", {.ways = {"S"}}},
        {"onSubmitExtendData", {.ways = {Texts(24)}}},
        {"onLogin", {}},
        {"onClusterSdkLogout", {}},
        {"onUploadRoleInfo", {.ways = {"SS"}}},
        {"onPay", {.ways = {Texts(10)}}},
        {"SDKLogin", {}},
        {"SDKLogout", {}},
        {"onQuoranLogout", {}},
        {"onQuoranExit", {}},
        {"SDKAgreement", {}},
        {"SDKPay", {.ways = {Texts(10), Texts(13)}}},
        {"QrxSDKPay", {.ways = {"SSSiiSSiiSS", "SSSiiSSiiSSS"}}},
        {"BraskSDKPay", {.ways = {Texts(4)}}},
        {"SDKCertification", {}},
        {"validUserCount", {.ways = {"Si"}}},
        {"SDKCreateRole", {.ways = role}},
        {"SDKLoginGame", {.ways = role}},
        {"SDKPlayerInfo", {.ways = role}},
        {"playerExit", {.ways = {Texts(12)}}}};
    return methods;
}

/// The argument as a method of this type gets it; false when it doesn't fit.
bool TakeAs(char type, const Value& given, Value& taken) {
    // The comma expression assigns `taken` only once the type fits. A number is not turned into a
    // text here, nor a text into a number.
    if (type == 'S') return given.IsText() && (taken = given, true);
    if (type == 'b') return std::holds_alternative<bool>(given.any) && (taken = given, true);
    // Whole numbers only: 3.0 is taken as 3, while 3.5 is refused, and so is NaN, which never
    // equals itself.
    if (!given.IsNumber() || given.Number() != std::floor(given.Number())) return false;
    if (type == 'i' && std::abs(given.Number()) > 2147483647.0) return false;
    taken = given.Int();
    return true;
}

// Falls back to "processor" when the file can't be read or has no such line, so there is an answer
// either way.
std::string ProcessorName() {
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("model name")) return std::string(Trim(line.substr(line.find(':') + 1)));
    return "processor";
}

std::string Album(const std::string& set) {
    return set.empty() ? TheFolders().data + "/pictures" : set;
}

/// What was set for the method with as many arguments, or for any of its name.
template <class T>
const T* SetFor(const std::map<std::string, T, std::less<>>& all, const PhoneCall& call) {
    // The key with the count wins over the plain name: a call of SDKPay with 13 arguments looks
    // for "SDKPay/13" first, then for "SDKPay". The pointer leads into the map, so it holds until
    // that entry is erased.
    auto found = all.find(Print("{}/{}", call.method, call.arguments.size()));
    if (found == all.end()) found = all.find(call.method);
    return found == all.end() ? nullptr : &found->second;
}
}  // namespace

// Texts get quotation marks, so that the text "3" can be told from the number 3.
std::string PhoneCall::Text() const {
    std::string all;
    for (auto& argument : arguments) {
        const bool text = argument.IsText();
        all += (all.empty() ? "" : ", ") + (text ? '"' + argument.Text() + '"' : argument.Show());
    }
    return method + "(" + all + ")";
}

// Picks order, product and amount by their positions, which differ by method and, for SDKPay, by
// argument count. It relies on Record having matched the arguments to one of the method's ways;
// otherwise the indexes could run past the end. Empty for calls that are no payment.
std::optional<PhonePayment> PhoneCall::Payment() const {
    // `parts` is how many units of the given amount make one of the result: onPay passes 100, so
    // 600 becomes 6. The order is cut after the last "cpOrderId=", ten characters long:
    // "a=1&cpOrderId=77" leaves "77".
    auto read = [this](size_t order, size_t product, size_t amount, double parts = 1) {
        PhonePayment payment{arguments[order].Text(), arguments[product].Text(), arguments[amount].Number() / parts};
        // One channel has the order inside a longer text.
        if (size_t at = payment.order.rfind("cpOrderId="); at != std::string::npos) payment.order.erase(0, at + 10);
        return payment;
    };
    if (method == "SDKPay" && arguments.size() == 10) return read(6, 3, 0);
    if (method == "SDKPay" || method == "QrxSDKPay") return read(1, 9, 3);
    if (method == "onPay") return read(3, 2, 0, 100);
    if (method == "BraskSDKPay") return read(1, 3, 0);
    return {};
}

// "SDKPay/13" is split at the slash, and 13 must be the length of one of the method's ways.
// "SDKPay/11" is therefore false, while plain "SDKPay" only has to be in the table.
bool PhoneSide::HasMethod(const std::string& method) {
    auto& methods = ActivityMethods();
    const size_t slash = method.find('/');
    auto found = methods.find(method.substr(0, slash));
    if (found == methods.end() || slash == std::string::npos) return found != methods.end();
    int32_t count = -1;
    return Parse(method.substr(slash + 1), count) &&
           std::ranges::any_of(found->second.ways, [&](auto& way) { return int32_t(way.size()) == count; });
}
std::vector<std::string> PhoneSide::Methods() {
    std::vector<std::string> names;
    for (auto& method : ActivityMethods()) names.push_back(method.first);
    return names;
}

// --- the thread -----------------------------------------------------------------------------------------------------

PhoneSide::PhoneSide() : thread_([this] { Run(); }) {}
// `ending_` is set under the lock so that Run can't miss it between testing its condition and
// falling asleep. The lock must be free again before the join, since Run needs it to wake up.
PhoneSide::~PhoneSide() {
    {
        std::lock_guard hold(lock_);
        ending_ = true;
    }
    wake_.notify_one();
    thread_.join();
}

// Holds lock_ except while it waits, so also while a job runs. A job must therefore not call Do,
// or a method that uses it: it would wait for its own thread.
void PhoneSide::Run() {
    std::unique_lock hold(lock_);
    for (;;) {
        wake_.wait(hold, [this] { return work_ || ending_; });
        // Reached without work only when ending. A job that is already posted is still done first.
        if (!work_) return;
        try {
            (*work_)();
        } catch (...) {  // the game's thread throws it on
            failure_ = std::current_exception();
        }
        // This is the sign that Do waits for, so it comes after the job has finished and its
        // failure is stored.
        work_ = nullptr;
        done_.notify_one();
    }
}
// Only the address of `work` is passed on. That holds because this doesn't return before Run has
// cleared work_, and it also lets jobs capture the caller's locals by reference. There is room for
// one job at a time, so calls must not overlap.
void PhoneSide::Do(const std::function<void()>& work) const {
    std::unique_lock hold(lock_);
    work_ = &work;
    wake_.notify_one();
    done_.wait(hold, [this] { return !work_; });
    // The exchange empties failure_, or the next job would seem to have failed as well.
    if (auto failure = std::exchange(failure_, nullptr)) std::rethrow_exception(failure);
}

// --- calls from the game --------------------------------------------------------------------------------------------

void PhoneSide::Record(const std::string& method, const std::vector<Value>& arguments) {
    // Tries the ways in turn and keeps the call with the first that fits in count and types. A
    // refused call isn't recorded, so calls_ then still ends with an earlier one.
    Do([&] {
        auto found = ActivityMethods().find(method);
        if (found == ActivityMethods().end()) throw PhoneError("the phone's activity has no method " + method);
        for (const std::string& way : found->second.ways) {
            if (way.size() != arguments.size()) continue;
            // Built afresh for each way, so values taken for a way that failed halfway are
            // dropped.
            PhoneCall call{method, std::vector<Value>(way.size()), way};
            size_t fitting = 0;
            while (fitting < way.size() && TakeAs(way[fitting], arguments[fitting], call.arguments[fitting])) ++fitting;
            if (fitting < way.size()) continue;
            calls_.push_back(std::move(call));
            return;
        }
        // The values stay out of the text: they may be secret.
        std::string given;
        for (auto& value : arguments) given += value.IsText() ? 'S' : value.IsNumber() ? 'i' : '?';
        throw PhoneError(Print("the phone's activity has no {}({}), but {}({}); S is a text, i and l are whole numbers",
                               method, given, method, Join(found->second.ways, ") and (")));
    });
}

// Needs a successful Record before it and no TakeCalls in between, since it reads the last element
// of calls_. The answer is worked out first: if that throws, nothing follows the call and no
// payment is booked.
Value PhoneSide::Answer(double time) {
    Value answer;
    Do([&] {
        const PhoneCall call = calls_.back();
        answer = AnswerTo(call);
        Follow(time, call);
    });
    return answer;
}
void PhoneSide::TakeAnswer(double time, const Value& answer) {
    Do([&] {
        const PhoneCall call = calls_.back();
        if (call.method == "onGetPlatFormID") answers_[call.method] = answer;  // chooses who answers a login
        Follow(time, call);
    });
}

Value PhoneSide::AnswerTo(const PhoneCall& call) {
    // An answer that was set replaces the whole behaviour below: with one for savePng no picture
    // is copied, and with one for TrySetBrightness the brightness stays as it is.
    if (const Value* answer = SetFor(answers_, call)) return *answer;
    const std::string& method = call.method;
    auto& given = call.arguments;
    if (method == "getIsSDKInit") return ready_;
    if (method == "onGetCpuInfo") return ProcessorName();
    if (method == "onGetAvailableInternalMemorySize") return Print("{}", FreeSpace(TheFolders().data));
    // Full strength on the scale that is asked for.
    if (method == "getWifiLevel" || method == "getNetLevel") return given[0].Int() - 1;
    if (method == "TryGetBrightness" || method == "getScreenBrightness") return brightness_;
    if (method == "TrySetBrightness" || method == "setAppScreenBrightness") {
        brightness_ = int(given[0].Int());
        return true;
    }
    if (method == "savePng") {
        // The first argument gives the picture's name, the second the file to copy. Without an
        // extension "hero" is kept as "hero.png". A failure is thrown in this thread and reaches
        // the game's thread through Do.
        std::string name = NameOf(given[0].Text()), from = given[1].Text();
        if (ExtensionOf(name).empty()) name += ".png";
        auto to = SafeJoin(Album(pictures_), name);
        if (!to || !CopyFile(from, *to)) throw PhoneError(Print("savePng: {} can't be kept as \"{}\"", from, name));
        return {};
    }
    // What a phone shows. Of an address the query stays out of the log: it may hold a login token.
    for (const char* shown : {"InstallApk", "OpenInnerUrl", "openGPS", "gotoAppDetailIntent", "requestLocatePermission",
                              "onGetVRAKPermissions"}) {
        if (method != shown) continue;
        std::string what = given.empty() ? "" : " " + given[0].Text();
        Log("{}{}: a real phone would do this now", method, what.substr(0, what.find('?')));
    }
    // The lookup can't miss, because Record lets only methods of this table into calls_.
    return ActivityMethods().find(method)->second.answer;
}

// --- calls to the game ----------------------------------------------------------------------------------------------

/// What the SDKs of the channels call back, by what the game asked of them.
const PhoneSide::Later* PhoneSide::LaterFor(const PhoneCall& call) const {
    // What SetLater gave goes before the usual event. One with an empty method name silences the
    // phone for this call, as CallLater then does nothing.
    if (const Later* given = SetFor(later_, call)) return given;
    static const std::string player = R"({"uid":"player","token":"stand-in"})";
    static const Later initialised{{"OnFunc_SDKInit"}}, aggregated{{"loginSuccess", player, true}},
        login{{"ZuvologinSuccess", player, true}}, loginOf4{{"BraskLoginSuccess", player, true}},
        loginOf2{{"QrxLoginSuccess", player, true}}, logout{{"OnSDKLogout", "", true}},
        logoutOf4{{"OnBraskSDKLogout", "", true}}, logoutOf2{{"OnQuoranlogout_Success", "", true}},
        certified{{"OnBraskSDKCertification_Success", "1", true}},
        place{{"OnLocationChanged", "31.2304,121.4737", true}}, paid{{"paySuccess", "paid", true}};
    const std::string& method = call.method;
    if (method == "initSDK") return &initialised;
    if (method == "onLogin") return &aggregated;
    if (method == "onClusterSdkLogout") return &logout;
    if (method == "onQuoranLogout") return &logoutOf2;
    if (method == "SDKCertification") return &certified;
    if (method == "startGpsLocate") return &place;
    if (call.Payment()) return &paid;
    if (method != "SDKLogin" && method != "SDKLogout") return nullptr;
    auto set = answers_.find("onGetPlatFormID");
    // Without a stored answer the channel is 3, the same as the table answers for onGetPlatFormID.
    const int64_t channel = set == answers_.end() ? 3 : set->second.Int();
    if (method == "SDKLogout") return channel == 4 ? &logoutOf4 : &logout;
    // Channel 4 has its own login event, channels 2, 12 and 13 share one, and the rest get
    // `login`. Channel 12, for example, leads to QrxLoginSuccess.
    return channel == 4 ? &loginOf4 : channel == 2 || channel == 12 || channel == 13 ? &loginOf2 : &login;
}

/// What the phone calls when the player says no; none for what a player isn't asked.
const PhoneSide::Later* PhoneSide::RefusalOf(const std::string& method) {
    // `permission` has no event: a refused permission calls nothing back. Its address still
    // matters, because a result that isn't null marks the method as one the player is asked about.
    static const Later login{{"loginFail"}}, pay{{"payFail", "refused", true}}, permission;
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

void PhoneSide::Follow(double time, const PhoneCall& call) {
    // With a player there, the call is only put aside. Nothing is booked or called back before
    // Decide.
    if (person_ && RefusalOf(call.method)) {
        questions_.push_back(call);
        // A copy of the count that Asks can read without waking the phone's thread. It has to be
        // renewed whenever questions_ changes.
        asks_.store(int(questions_.size()), std::memory_order_release);
    } else if (const Later* later = LaterFor(call)) {
        // Booked before the event is queued, so the line is in the book by the time the game hears
        // of the payment. With a delay it is still booked at once.
        Book(call, later->event.method == "paySuccess");
        CallLater(time, *later);
    }
}
void PhoneSide::Book(const PhoneCall& call, bool paid) const {
    // Empty for logins and the like, so callers may pass any call.
    const auto payment = call.Payment();
    if (!payment) return;
    Json line = Json::Object();
    line.Set("order", payment->order);
    line.Set("amount", payment->amount);
    line.Set("paid", paid);
    const std::string file = payments_.empty() ? TheFolders().data + "/payments" : payments_;
    if (!AppendFile(file, line.Compact() + "\n")) Error("the phone can't book a payment in {}", file);
}
void PhoneSide::CallLater(double time, const Later& later) {
    if (later.event.method.empty()) return;
    // Without a delay the event skips due_ and is there for the next Arrived.
    if (later.seconds <= 0) return Receive(later.event);
    // At clock 12 with a delay of 0.5 this is due at 12.5. due_ stays unsorted here; Arrived sorts
    // it.
    due_.push_back({time + double(later.seconds), later.event});
    // Only ever lowered here, so that it keeps the earliest time in due_. Arrived raises it again.
    next_ = std::min(next_.load(), due_.back().time);
}

void PhoneSide::Decide(double time, bool yes) {
    Do([&] {
        if (questions_.empty()) return;
        // Copied, because the erase below would leave a reference to the front dangling.
        const PhoneCall call = questions_.front();
        questions_.erase(questions_.begin());
        asks_.store(int(questions_.size()), std::memory_order_release);
        const Later* refusal = RefusalOf(call.method);
        const Later* answer = yes ? LaterFor(call) : refusal;
        Book(call, yes);
        // Kept as set answers, so that later checks of the permission tell what the player
        // decided. They replace answers set before.
        if (call.method == "onGetVRAKPermissions") answers_["checkVrakPermissions"] = yes ? 1 : 0;
        if (call.method == "requestLocatePermission") answers_["isLocatePermissionAccess"] = yes;
        // Only the event is passed on, without its delay: the player's decision has already taken
        // the time.
        if (answer) CallLater(time, {answer->event});
    });
}

// Has a lock of its own, apart from lock_, so that jobs in the phone's thread can call it too.
void PhoneSide::Receive(PhoneEvent event) {
    std::lock_guard hold(arrivals_);
    arrived_.push_back(std::move(event));
}
std::vector<PhoneEvent> PhoneSide::Arrived(double time) {
    // Spares the phone's thread a job while nothing is due.
    if (next_ <= time) {
        Do([&] {
            // Stable, so events due at the same time keep the order in which they were booked.
            std::ranges::stable_sort(due_, {}, &Due::time);
            size_t now = 0;
            while (now < due_.size() && due_[now].time <= time) Receive(due_[now++].event);
            due_.erase(due_.begin(), due_.begin() + ptrdiff_t(now));
            // With events at 12.5 and 13, a call at 12.6 delivers the first and leaves 13 here.
            // Infinity means that nothing waits.
            next_ = due_.empty() ? std::numeric_limits<double>::infinity() : due_.front().time;
        });
    }
    // Taken only after the job above, which locks it in Receive; held earlier, the two threads
    // would wait for each other.
    std::lock_guard hold(arrivals_);
    return std::exchange(arrived_, {});
}

// --- settings and records -------------------------------------------------------------------------------------------

void PhoneSide::SetAnswer(const std::string& method, const Value& answer) {
    Do([&] { answers_[method] = answer; });
}
void PhoneSide::SetLater(const std::string& method, const PhoneEvent& event, float seconds) {
    Do([&] { later_[method] = {event, seconds}; });
}
void PhoneSide::SetPictures(const std::string& folder) {
    Do([&] { pictures_ = folder; });
}
std::string PhoneSide::PicturesFolder() const {
    std::string folder;
    Do([&] { folder = Album(pictures_); });
    return folder;
}
void PhoneSide::SetPayments(const std::string& file) {
    Do([&] { payments_ = file; });
}
void PhoneSide::SetReady() {
    Do([&] { ready_ = true; });
}
// Questions already waiting stay when the player leaves, and still need Decide.
void PhoneSide::SetPerson(bool there) {
    Do([&] { person_ = there; });
}
std::vector<PhoneCall> PhoneSide::Calls() const {
    std::vector<PhoneCall> all;
    Do([&] { all = calls_; });
    return all;
}
std::vector<PhoneCall> PhoneSide::TakeCalls() {
    std::vector<PhoneCall> all;
    // Leaves calls_ empty, so a call must have been answered before its record is taken.
    Do([&] { all.swap(calls_); });
    return all;
}
std::vector<PhoneCall> PhoneSide::Questions() const {
    std::vector<PhoneCall> all;
    Do([&] { all = questions_; });
    return all;
}
}  // namespace engine

/// The phone's thread changes them only while the main one waits.
template <>
const void* engine::walked::OwnerOf<engine::PhoneSide>(Component*) {
    // Null while there is no world, or no phone in it.
    auto* phone = World::Exists() ? World::Current().Made<Phone>() : nullptr;
    return phone ? &phone->Side() : nullptr;
}
GROWS(engine::PhoneSide::calls_);
GROWS(engine::PhoneSide::questions_);
GROWS(engine::PhoneSide::answers_);
GROWS(engine::PhoneSide::later_);
GROWS(engine::PhoneSide::due_);
GROWS(engine::PhoneSide::arrived_);
