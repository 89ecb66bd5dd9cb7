#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/base/json.h"
#include "engine/script/callback.h"

/// The phone under the game: its activity is called by method name and calls back by method name.
/// On this system a stand-in plays it. It answers, in this order, from what a test or play file set with `Answer`, from
/// the file given with --phone, and from the defaults in phone.cpp. Calls that a real phone answers later are answered
/// later here, too: `initSDK` by OnFunc_SDKInit, `SDKLogin` by a successful login, by the names that the channel's SDK
/// has for them (the channel is what onGetPlatFormID answers). Nothing that it is handed is ever executed.
///
/// `person` says that a player sits at the phone and answers what a player would be asked.
///
/// Calls from the phone reach only the names listed in phone.cpp, on components that describe such a method, on the
/// main thread, in a later frame. Everything else is refused with a warning. Threads: main thread, but for `Receive`.
/// Errors: `Call` raises PhoneError; what a receiver throws is logged. Example:
///     std::string model = phone.Call("onGetModelInfo").Text();
///     phone.Receive("loginSuccess", data);          // as the phone would do it; from any thread
namespace engine {

class World;

/// The phone's side failed, or there is no activity to call.
struct PhoneError : std::runtime_error {
    using runtime_error::runtime_error;
};

class Phone {
public:
    explicit Phone(World& world);
    /// That of the current world.
    static Phone& Current();

    /// Raises PhoneError when there is no activity, or none of its methods has this name.
    Value Call(const std::string& method, const std::vector<Value>& arguments = {});
    /// The same for what may go without an answer: none where there is no activity.
    Value CallIfThere(const std::string& method, const std::vector<Value>& arguments = {});

    /// A call from the phone, with one text or none.
    void Receive(const std::string& method);
    void Receive(const std::string& method, const std::string& text);

    // --- the stand-in ---
    bool hasActivity = true;
    void Answer(const std::string& method, Value value);
    void Answer(const std::string& method, Callback<Value(Rest)> answer);
    /// {"answers": {"onGetPlatFormID": "3"}, "later": {"SDKLogin": {"method": "loginFail", "after": 0.5}},
    ///  "reachability": "none" | "mobile" | "local", "pictures": "FOLDER"}: answers, and what follows a call after some
    /// seconds. device.h and engine/input/screen.h read further members.
    void Load(const Json& file, const std::string& path);
    const Json& Settings() const { return settings_; }

    struct Asked {
        std::string method;
        std::vector<Value> arguments;
        /// As a person reads it: SDKPay("6", "Hero", 3).
        std::string Text() const;
    };
    std::vector<Asked> calls;  // all since the start

    /// With a person at the phone, logins, payments and permissions wait here for a yes or a no.
    bool person = false;
    const std::vector<Asked>& Questions() const { return questions_; }
    /// The oldest question's answer.
    void Decide(bool yes);

    /// 0 none, 1 the carrier's network, 2 a local one. Once InitAddObserverNetWorkChange was called, the phone tells of
    /// changes with AddObserverNetWorkChangeCallBack.
    int reachability = 2;

    /// Shakes the phone once.
    void Vibrate();
    int vibrations = 0;
    /// Where the phone keeps pictures: "pictures" in the file, else a folder of the game's data.
    std::string PicturesFolder() const;
    /// Set with the game's end by RestartApp: the program starts itself again.
    bool restartAsked = false;

private:
    struct Later {
        std::string method, text;
        bool hasText = false;
        float after = 0;
    };
    struct Due {
        double time;
        Later call;
    };
    void Deliver(const std::string& method, const std::string* text);
    void RunDue();
    void AddDeviceAnswers();
    Value AnswerTo(const std::string& method, const std::vector<Value>& arguments);
    const Later* LaterFor(const std::string& method);
    static const Later* RefusalOf(const std::string& method);

    World& world_;
    std::map<std::string, Callback<Value(Rest)>> answers_;
    std::map<std::string, Later> later_;
    std::vector<Due> due_;
    std::vector<Asked> questions_;
    bool ready_ = false;  // OnFunc_SDKInit is out
    int watched_ = -1;    // the reachability told last; -1: not asked for
    int brightness_ = 128;
    Json settings_;
};
}  // namespace engine
