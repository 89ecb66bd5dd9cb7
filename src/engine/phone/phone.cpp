/*
 * Plays the phone's side towards the game: it answers the calls that the game makes and delivers
 * events back to components. `Load` fills settings, prepared answers and later events from a file,
 * most of them into `side_`. `Call` prefers an answer given as code in `answers_` and otherwise
 * asks `side_`. In the other direction `TakeEvents`, bound to the arrivals stage, collects what is
 * due and `Deliver` calls each component that has a method of that name. Only names in `fromPhone`
 * get through.
 */
#include "engine/phone/phone.h"

#include <algorithm>
#include <set>

#include "engine/base/log.h"
#include "engine/phone/device.h"
#include "engine/scene/walked_collections.h"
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
}  // namespace

Phone::Phone(World& world) : world_(world) {
    // Set first, so that an answer from a file loaded later can take the place of one of these.
    AddDeviceAnswers();
    world_.At(Stage::Arrivals, [this] { TakeEvents(); });
}

Phone& Phone::Current() {
    return World::Current().Get<Phone>();
}

/// What the game's own window and program tell and do.
void Phone::AddDeviceAnswers() {
    Answer("onGetIMEIInfo", [](const Rest&) -> Value { return Device::Id().substr(0, 16); });
    // The size goes out as text, not as a number.
    Answer("onGetScreenWidth",
           [](const Rest&) -> Value { return Print("{}", ReadStaticByName("engine.Screen", "width").Int()); });
    Answer("onGetScreenHeight",
           [](const Rest&) -> Value { return Print("{}", ReadStaticByName("engine.Screen", "height").Int()); });
    Answer("InitAddObserverNetWorkChange", [this](const Rest&) -> Value {
        // Watching starts from the present state, so the first event comes with the next change
        // and not at once. -1 means that nobody watches.
        watched_ = reachability;
        return {};
    });
    Answer("copyTextToClipboard", [](const Rest& given) -> Value {
        SetStaticByName("engine.Input", "clipboard", given.values[0].Text());
        return {};
    });
    Answer("RestartApp", [this](const Rest&) -> Value {
        // Quitting alone looks the same for both cases; the flag tells that a new start was
        // wanted.
        restartAsked = true;
        world_.Quit();
        return {};
    });
}

void Phone::Vibrate() {
    ++vibrations;
    Log("the phone vibrates");
}

// A fixed answer removes the code under the same name, as `Call` would otherwise find that first.
// Code kept for a number of arguments, such as "name/2", stays and still goes before it.
void Phone::Answer(const std::string& method, Value value) {
    answers_.erase(method);
    side_.SetAnswer(method, value);
}
void Phone::Answer(const std::string& method, Callback<Value(Rest)> answer) {
    answers_[method] = std::move(answer);
}

// Without an activity it throws before anything is recorded. Code for the exact number of
// arguments goes before code for the name alone: `RestartApp` without arguments is looked up as
// "RestartApp/0", then as "RestartApp", where it is found. `side_` is told the answer in that case
// too, together with the time.
Value Phone::Call(const std::string& method, const std::vector<Value>& arguments) {
    // This one belongs to a class of its own, which is always there.
    if (!hasActivity && method != "InitAddObserverNetWorkChange")
        throw PhoneError(Print("{}: the phone has no activity", method));
    side_.Record(method, arguments);
    auto own = answers_.find(Print("{}/{}", method, arguments.size()));
    if (own == answers_.end()) own = answers_.find(method);
    if (own == answers_.end()) return side_.Answer(world_.clock.realTime);
    Value answer = own->second(Rest{arguments});
    side_.TakeAnswer(world_.clock.realTime, answer);
    return answer;
}
// For callers that can do without an answer: with no activity they get an empty value instead of
// the exception, even for the one method that `Call` lets through.
Value Phone::CallIfThere(const std::string& method, const std::vector<Value>& arguments) {
    return hasActivity ? Call(method, arguments) : Value();
}
void Phone::Decide(bool yes) {
    side_.Decide(world_.clock.realTime, yes);
}

// Takes over a phone file piece by piece. A wrong entry brings a warning with its line and the
// rest still counts; only a file that isn't an object is refused whole, before anything has
// changed.
void Phone::Load(const Json& file, const std::string& path) {
    auto unknown = [&](const Json& at, const char* what, const std::string& name,
                       const std::vector<std::string>& known) {
        Warn("{}:{}: {} \"{}\"{}; left out", path, std::max(at.line, 1), what, name, DidYouMean(name, known));
    };
    if (!file.IsObject())
        return Warn("{}:1: a phone file is written in braces, not as {}; the defaults answer", path, file.KindName());
    for (auto& [name, value] : file.Members()) settings_.Set(name, value);
    // A setting that is read elsewhere, as "installs" is by `Device::CanInstall`, has to stand
    // here too, or files that give it bring a warning.
    static const std::vector<std::string> members{
        "answers", "later",    "reachability", "orientation", "pictures",       "memory",   "model",
        "name",    "system",   "id",           "platform",    "version",        "payments", "application",
        "sensors", "charging", "dpi",          "language",    "graphicsMemory", "installs", "comment"};
    for (auto& [name, value] : file.Members())
        if (std::find(members.begin(), members.end(), name) == members.end())
            unknown(value, "a phone file has no", name, members);

    auto asked = [&](const Json& at, const std::string& method) {
        const bool known = PhoneSide::HasMethod(method);
        if (!known) unknown(at, "the game never asks the phone for", method, PhoneSide::Methods());
        return known;
    };
    if (file.Has("payments")) side_.SetPayments(file["payments"].Text());
    if (file.Has("pictures")) side_.SetPictures(file["pictures"].Text());
    References references;
    for (auto& [method, answer] : file["answers"].Members()) {
        if (!asked(answer, method)) continue;
        Value value;
        Convert<Value>::FromJson(answer, value, references);
        // Replaces the code from `AddDeviceAnswers` if the method has one there.
        Answer(method, value);
    }
    for (auto& [method, call] : file["later"].Members()) {
        if (!asked(call, method)) continue;
        std::string name = call["method"].Text();
        // An entry without a method name passes. Others are checked here already, where the
        // warning can name the line; `Deliver` checks again when the event comes.
        if (!name.empty() && !fromPhone.count(name)) {
            unknown(call, "the phone never calls", name, {fromPhone.begin(), fromPhone.end()});
            continue;
        }
        // Whether there was a text is kept apart from the text, so an empty one still counts as
        // given.
        side_.SetLater(method, {name, call["text"].Text(), call.Has("text")}, call["after"].Float());
    }
    if (!file.Has("reachability")) return;
    // The place in the list is the number: "none" 0, "mobile" 1, "local" 2. An unknown word leaves
    // the old value.
    const std::vector<std::string> nets{"none", "mobile", "local"};  // as numbered
    std::string net = file["reachability"].Text();
    auto found = std::find(nets.begin(), nets.end(), net);
    if (found != nets.end())
        reachability = int(found - nets.begin());
    else
        unknown(file["reachability"], "no reachability", net, nets);
}

void Phone::TakeEvents() {
    // Compares states, not changes: going from 2 to 0 and back to 2 between two looks brings no
    // event. The new state is noted before delivery, so each change is told once.
    if (watched_ != -1 && watched_ != reachability) {
        watched_ = reachability;
        Deliver({"AddObserverNetWorkChangeCallBack"});
    }
    for (auto& event : side_.Arrived(world_.clock.realTime)) Deliver(event);
}

// Finds all receivers first and calls them afterwards, because a called method may change the
// objects that the walk is passing through. A receiver that is gone by its turn is skipped, which
// is why references are kept and not bare pointers.
void Phone::Deliver(const PhoneEvent& event) {
    const std::string& method = event.method;
    // This check has to stay before the search by name; without it any method of any component
    // could be called by an event's text.
    if (!fromPhone.count(method)) return Warn("the phone called \"{}\", which it may not", method);
    // Done before the receivers run, so that what they ask already meets a ready phone, and done
    // even if nobody listens.
    if (method == "OnFunc_SDKInit") side_.SetReady();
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
    if (receivers.empty()) Warn("the phone called {}, but no component listens yet", method);
    for (auto& receiver : receivers) {
        if (!receiver) continue;
        // Caught for each receiver, so that one that fails keeps neither the others nor the
        // following events from arriving.
        try {
            // Some receivers take the text, some don't.
            bool takes = event.hasText && TypeOf(*receiver).FindMethods(method)[0]->parameters != 0;
            // The first method of that name decides: with no parameters it is called without the
            // text, even if the event has one.
            CallByName(*receiver, method, takes ? std::vector<Value>{event.text} : std::vector<Value>());
        } catch (const std::exception& error) {
            LogException(error, method + " from the phone");
        }
    }
}
}  // namespace engine

GROWS(engine::Phone::answers_);
