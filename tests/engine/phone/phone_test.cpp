/*
 * Calls a Phone by method name with a list of values and checks the two ways in which it responds:
 * the answer returned at once, and the message that reaches a component in a later frame. Answer
 * and Load replace the default answers, and a call that does not fit throws a PhoneError. Much of
 * what the phone does shows in the log, so several tests listen to it for a while and compare the
 * text. Pictures and payments are written to a temporary folder and read back from there.
 */
#include "engine/phone/phone.h"

#include <gtest/gtest.h>

#include <thread>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "support/temporary_folder.h"

namespace engine {

// Writes down what arrives, in order, so that a test can tell both what came and when.
class SdkListener : public Component {
public:
    std::vector<std::string> heard;
    void OnFunc_SDKInit() { heard.push_back("init"); }
    void loginSuccess(const std::string& data) { heard.push_back(data); }
    void Secret() { heard.push_back("secret"); }
};
DESCRIBE(SdkListener) {
    type.Base<Component>();
    // Secret is described like the other two. If it is not called, that is because the phone does
    // not deliver that name, not because the method cannot be found.
    type.Methods<&SdkListener::OnFunc_SDKInit, &SdkListener::loginSuccess, &SdkListener::Secret>();
}

TEST(PhoneTest, TheChannelChoosesWhatAnswersLater) {
    for (auto [channel, login, logout] : {std::tuple{"3", "ZuvologinSuccess", "OnSDKLogout"},
                                          {"4", "BraskLoginSuccess", "OnBraskSDKLogout"},
                                          {"12", "QrxLoginSuccess", "OnSDKLogout"}}) {
        World world;
        Phone& phone = world.Get<Phone>();
        // Has to come before the calls, since the channel decides under which names they are
        // answered later.
        phone.Answer("onGetPlatFormID", channel);
        std::vector<std::string> warnings;
        int id = AddLogListener([&](const LogLine& line) { warnings.push_back(line.text); });
        phone.Call("SDKLogin");
        phone.Call("SDKLogout");
        // The calls themselves only line up their answers; this frame delivers them, in the order
        // of the calls.
        world.Frame(0.1);
        RemoveLogListener(id);
        ASSERT_EQ(warnings.size(), 2u);  // each call finds no receiver, and the phone says which it was
        EXPECT_NE(warnings[0].find(login), std::string::npos) << warnings[0];
        EXPECT_NE(warnings[1].find(logout), std::string::npos) << warnings[1];
    }
}

TEST(PhoneTest, EveryCallHasItsUsualAnswer) {
    World world;
    world.Frame(0);
    Phone& phone = world.Get<Phone>();
    struct Case {
        const char* method;
        std::vector<Value> arguments;
        Value answer;
    };
    // All cases share one phone, so their order counts: the brightness is 128 until
    // TrySetBrightness makes it 40, which getScreenBrightness then reports.
    for (auto& [method, arguments, answer] : std::vector<Case>{{"onGetPlatFormID", {}, "3"},
                                                               {"onGetPlatChannelID", {}, "1"},
                                                               {"getIsSDKInit", {}, false},
                                                               {"onGetModelInfo", {}, "linux-phone"},
                                                               {"onGetScreenWidth", {}, "1334"},
                                                               {"onGetScreenHeight", {}, "750"},
                                                               {"onGetIpInfo", {}, "127.0.0.1"},
                                                               {"getNotchSize", {}, 0},
                                                               {"getBatteryLevel", {}, 57},
                                                               {"getWifiLevel", {5}, 4},
                                                               {"getNetLevel", {3}, 2},
                                                               {"getNetWorkType", {}, 1},
                                                               {"getOperatorName", {}, "loopback"},
                                                               {"TryGetBrightness", {}, 128},
                                                               {"TrySetBrightness", {40}, true},
                                                               {"getScreenBrightness", {}, 40},
                                                               {"getSystemVersion", {}, "12"},
                                                               {"isSimulator", {}, 0},
                                                               {"startGpsLocate", {1000, 5}, true},
                                                               {"isGpsEnabled", {}, true},
                                                               {"isLocatePermissionAccess", {}, true},
                                                               {"checkVrakPermissions", {}, 1}}) {
        EXPECT_EQ(phone.Call(method, arguments), answer) << method;
    }
    std::string id = phone.Call("onGetIMEIInfo").Text();
    EXPECT_FALSE(id.empty());
    // The identifier has to stay the same from one call to the next.
    EXPECT_EQ(phone.Call("onGetIMEIInfo").Text(), id);
    EXPECT_FALSE(phone.Call("onGetCpuInfo").Text().empty());
    phone.Call("copyTextToClipboard", {"copied"});
    // Read by name, the way a script would, to show that the copied text ends up in the clipboard
    // field of engine.Input.
    EXPECT_EQ(ReadStaticByName("engine.Input", "clipboard").Text(), "copied");
    // The rest answers nothing; what a phone would show stands in the log, but no login token does.
    std::string log;
    // Starts listening only now, so the log below holds nothing of the calls above. No frame
    // follows either, so later answers, such as the one to initSDK, do not show up in it.
    int listener = AddLogListener([&](const LogLine& line) { log += line.text + "\n"; });
    for (const char* method : {"InitAddObserverNetWorkChange", "stopGpsLocate", "initSDK", "SDKAccountSwitch",
                               "onGetVRAKPermissions", "openGPS"})
        phone.Call(method);
    // The log keeps the address up to the question mark and drops the rest, and the token with it.
    phone.Call("OpenInnerUrl", {"http://shop/?token=secret"});
    RemoveLogListener(listener);
    EXPECT_EQ(log,
              "onGetVRAKPermissions: a real phone would do this now\nopenGPS: a real phone would do this now\n"
              "OpenInnerUrl http://shop/: a real phone would do this now\n");
}

TEST(PhoneTest, AFileWithMistakesAnswersWhatItCan) {
    World world;
    Phone& phone = world.Get<Phone>();
    std::string log;
    int listener = AddLogListener([&](const LogLine& line) { log += line.text + "\n"; });
    phone.Load(Json::Parse(R"({"answer": {}, "reachability": "moble",
        "answers": {"getNotchSize": 40, "onGetPlatFromID": "4"},
        "later": {"SDKLogin": {"method": "logFail"}, "onLogn": {}}})",
                           "p"),
               "p.json");
    // A list cannot be used at all, yet it takes nothing away: the 40 loaded from the file before
    // still answers at the end.
    phone.Load(Json::Parse("[]", "q"), "q.json");
    RemoveLogListener(listener);
    EXPECT_EQ(log,
              "p.json:1: a phone file has no \"answer\" (did you mean \"answers\"?); left out\n"
              "p.json:2: the game never asks the phone for \"onGetPlatFromID\" (did you mean \"onGetPlatFormID\"?); "
              "left out\n"
              "p.json:3: the phone never calls \"logFail\" (did you mean \"loginFail\"?); left out\n"
              "p.json:3: the game never asks the phone for \"onLogn\" (did you mean \"onLogin\"?); left out\n"
              "p.json:1: no reachability \"moble\" (did you mean \"mobile\"?); left out\n"
              "q.json:1: a phone file is written in braces, not as a list; the defaults answer\n");
    EXPECT_EQ(phone.Call("getNotchSize").Int(), 40);
}

TEST(PhoneTest, PicturesAreKeptUnderTheirBareName) {
    TemporaryFolder folder;
    World world;
    Phone& phone = world.Get<Phone>();
    phone.Load(Json::Parse(Print("{\"pictures\": \"{}\"}", folder.path + "/pictures"), "p"), "p");
    WriteFile(folder.path + "/shot", "picture");
    // The folders in the given name are dropped and ".png" is added, so the picture lands in the
    // pictures folder and not two levels above it.
    phone.Call("savePng", {"../../boss", folder.path + "/shot"});
    EXPECT_EQ(ReadFile(folder.path + "/pictures/boss.png"), "picture");
    // A picture that cannot be read is an error for the caller, not an answer of false.
    EXPECT_THROW(phone.Call("savePng", {"boss", folder.path + "/missing"}), PhoneError);
}

TEST(PhoneTest, CallsArriveWithTheirTypes) {
    World world;
    Phone& phone = world.Get<Phone>();
    const std::vector<Value> ten(10, "6"), thirteen(13, "7");
    // The number after the slash picks one form of the method by its count of arguments, so the
    // call with ten stays without an answer.
    phone.Answer("SDKPay/13", "thirteen");
    EXPECT_EQ(phone.Call("SDKPay", thirteen).Text(), "thirteen");
    EXPECT_TRUE(phone.Call("SDKPay", ten).IsNone());
    // A script has only floating point numbers. 7.0 is whole and passes as an int, "i" in the
    // types below.
    phone.Call("customizeEvent", {7.0, "seven"});  // as a script sends it
    // Too large for 32 bits, but this method takes longs, and the 5 is widened to one as well.
    phone.Call("startGpsLocate", {int64_t(5000000000), 5});
    // Hands over the calls recorded so far and empties the list, which the last check of this test
    // relies on.
    auto calls = phone.TakeCalls();
    ASSERT_EQ(calls.size(), 4u);
    EXPECT_EQ(calls[0].types + " " + calls[1].types, "SSSSSSSSSSSSS SSSSSSSSSS");
    EXPECT_EQ(calls[2].types + calls[2].Text(), "iScustomizeEvent(7, \"seven\")");
    EXPECT_EQ(calls[3].types, "ll");
    struct Case {
        const char* method;
        std::vector<Value> arguments;
    };
    // One misfit each: three arguments where ten or thirteen are known, a number for a text, a
    // number too large for an int, one that is not whole, and an argument too many.
    for (auto& [method, arguments] : std::vector<Case>{{"SDKPay", {"6", "Hero", 3}},
                                                       {"SDKRegister", {7}},
                                                       {"setGpsLocateType", {int64_t(5000000000)}},
                                                       {"setGpsLocateType", {1.5}},
                                                       {"initSDK", {"more"}}})
        EXPECT_THROW(phone.Call(method, arguments), PhoneError) << method;
    // Calls that were refused are not recorded.
    EXPECT_TRUE(phone.Calls().empty());
}

TEST(PhoneTest, PaymentsAreBooked) {
    TemporaryFolder folder;
    World world;
    Phone& phone = world.Get<Phone>();
    const std::string book = folder.path + "/payments";
    // An answer of payFail turns the payment of that one method into a failed one, which is still
    // booked.
    phone.Load(
        Json::Parse(Print("{\"payments\": \"{}\", \"later\": {\"QrxSDKPay\": {\"method\": \"payFail\"}}}", book), "p"),
        "p");
    // Each way of paying has its own order of arguments. Here the amount comes first and the
    // order's name seventh.
    phone.Call("SDKPay", {"6", "u", "Hero", "item", "role", "1", "first", "", "", ""});
    // This one counts in hundredths, so 600 is booked as 6.
    phone.Call("onPay", {"600", "item", "Sword", "second", "role", "Hero", "1", "Town", "", ""});
    // The order's name is taken out of a query string, from behind "cpOrderId=".
    phone.Call("BraskSDKPay", {"6", "?cpOrderId=third", "item", "Sword"});
    phone.Call("QrxSDKPay", {"item", "fourth", "", 6, 1, "role", "Hero", 1, 0, "Sword", "Town"});
    // No frame has run, so payments are booked within the call. The book gains one line of JSON
    // for each, in the order of the calls.
    EXPECT_EQ(ReadFile(book), R"({"order":"first","amount":6,"paid":true}
{"order":"second","amount":6,"paid":true}
{"order":"third","amount":6,"paid":true}
{"order":"fourth","amount":6,"paid":false}
)");
}

TEST(PhoneTest, AnswersLaterAndReachesOnlyListedNames) {
    World world;
    Phone& phone = world.Get<Phone>();
    auto* listener = world.NewObject("GameManager")->AddComponent<SdkListener>();
    EXPECT_FALSE(phone.Call("getIsSDKInit").Bool(true));
    phone.Call("initSDK");
    EXPECT_TRUE(listener->heard.empty());  // never inside the call
    // Messages may come from another thread. The join makes sure that this one is waiting before
    // the frame runs, and behind the answer to initSDK.
    std::thread([&] { phone.Receive("loginSuccess", "data"); }).join();
    phone.Receive("Secret");
    world.Frame(0.1);
    EXPECT_EQ(listener->heard, (std::vector<std::string>{"init", "data"}));
    EXPECT_THROW(phone.Call("formatDisk"), PhoneError);
    // Loading a file changes a phone already in use. The answer to onLogin is now due one second
    // after the call.
    phone.Load(
        Json::Parse(
            R"({"answers": {"onGetPlatFormID": "13"}, "later": {"onLogin": {"method": "loginSuccess", "text": "x", "after": 1}}})",
            "p"),
        "p");
    EXPECT_EQ(phone.Call("onGetPlatFormID").Text(), "13");
    phone.Call("onLogin");
    world.Frame(0.5);
    // Half a second has passed, so nothing new has come. The next 0.6 s make it 1.1 s and bring
    // the answer.
    EXPECT_EQ(listener->heard.size(), 2u);
    world.Frame(0.6);
    EXPECT_EQ(listener->heard.back(), "x");
    // Without an activity even initSDK fails, although the same call went through above.
    phone.hasActivity = false;
    EXPECT_THROW(phone.Call("initSDK"), PhoneError);
}
}  // namespace engine
