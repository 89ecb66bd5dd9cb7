#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/base/json.h"
#include "engine/phone/phone_side.h"
#include "engine/script/callback.h"

/// The phone under the game: its activity is called by method name and calls back by method name.
/// On this system a counterpart plays it, in a thread of its own (phone_side.h). It answers, in this order, from what a
/// test or play file set with `Answer`, from the file given with --phone, and as phones usually do. What a real phone
/// answers later is answered later here, too: `initSDK` by OnFunc_SDKInit, `SDKLogin` by a successful login, by the
/// names that the channel's SDK has for them (the channel is what onGetPlatFormID answers). Delays count on the game's
/// clock, so that play files run alike each time.
///
/// A method has fixed arguments; a call with others is refused. "SDKPay/13" names the one of several with 13 of them.
/// Calls from the phone reach only the names listed in phone.cpp, on components that describe such a method, on the
/// main thread, in a later frame. Everything else is refused with a warning. Threads: main thread, but for `Receive`.
/// Errors: `Call` raises PhoneError; what a receiver throws is logged. Example:
///     std::string model = phone.Call("onGetModelInfo").Text();
///     phone.Receive("loginSuccess", data);          // as the phone would do it; from any thread
namespace engine {

class World;

class Phone {
public:
    explicit Phone(World& world);
    /// That of the current world.
    static Phone& Current();

    /// Raises PhoneError when there is no activity, or none of its methods has this name and these arguments.
    Value Call(const std::string& method, const std::vector<Value>& arguments = {});
    /// The same for what may go without an answer: none where there is no activity.
    Value CallIfThere(const std::string& method, const std::vector<Value>& arguments = {});

    /// A call from the phone, with one text or none.
    void Receive(const std::string& method) { side_.Receive({method}); }
    void Receive(const std::string& method, const std::string& text) { side_.Receive({method, text, true}); }

    // --- what tests, play files and the phone file set ---
    bool hasActivity = true;
    void Answer(const std::string& method, Value value);
    /// Runs on the main thread, where the play file lives.
    void Answer(const std::string& method, Callback<Value(Rest)> answer);
    /// {"answers": {"onGetPlatFormID": "3"}, "later": {"SDKLogin": {"method": "loginFail", "after": 0.5}},
    ///  "reachability": "none" | "mobile" | "local", "pictures": "FOLDER", "payments": "FILE",
    ///  "sensors": {"acceleration": [0, -1, 0], "attitude": [0, 90, 0], "heading": 90}, "charging": true}
    /// `later`: what follows a call after some seconds. A phone has the sensors that are named: what it measures, in g
    /// and degrees. device.h and engine/input/screen.h read further members. Loaded again, members change one by one.
    void Load(const Json& file, const std::string& path);
    const Json& Settings() const { return settings_; }

    /// All since the start, as they arrived at the phone; or since the last `TakeCalls`.
    std::vector<PhoneCall> Calls() const { return side_.Calls(); }
    std::vector<PhoneCall> TakeCalls() { return side_.TakeCalls(); }

    const PhoneSide& Side() const { return side_; }

    /// With a player at the phone, logins, payments and permissions wait for a yes or a no.
    void SetPerson(bool there) { side_.SetPerson(there); }
    std::vector<PhoneCall> Questions() const { return side_.Asks() ? side_.Questions() : std::vector<PhoneCall>(); }
    /// The oldest question's answer.
    void Decide(bool yes);

    /// 0 none, 1 the carrier's network, 2 a local one. Once InitAddObserverNetWorkChange was called, the phone tells of
    /// changes with AddObserverNetWorkChangeCallBack.
    int reachability = 2;

    std::string PicturesFolder() const { return side_.PicturesFolder(); }
    /// Shakes the phone once.
    void Vibrate();
    int vibrations = 0;
    /// Set with the game's end by RestartApp: the program starts itself again.
    bool restartAsked = false;

private:
    void Deliver(const PhoneEvent& event);
    void TakeEvents();
    void AddDeviceAnswers();

    World& world_;
    std::map<std::string, Callback<Value(Rest)>> answers_;
    int watched_ = -1;  // the reachability told last; -1: not asked for
    Json settings_;
    PhoneSide side_;
};
}  // namespace engine
