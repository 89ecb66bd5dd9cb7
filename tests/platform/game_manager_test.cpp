/*
 * Runs GameManager between a phone, Lua scripts and a clock that the tests control, and checks
 * what it passes from one to the other. The manager is made only when a test asks for it, so that
 * the phone's answers can be set first; its creation reads the device and starts the SDK. Calls
 * from the phone come out as messages in the next frame, where a recorder page hears them, and
 * calls to the phone are collected as text. The static platform and channel ids decide which SDK
 * calls are made, and they outlive a test.
 */
#include "platform/game_manager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/putil_state.h"
#include "engine/base/preferences.h"
#include "engine/graphics/render_settings.h"
#include "engine/phone/phone.h"
#include "engine/script/describe.h"
#include "launch/init_scene_entry.h"
#include "support/game_test.h"
#include "support/script_surface.h"

namespace ZQ::Mgr {
using engine::Phone;
using engine::Value;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Utility::PUtilState;

/// Texts in quotes, numbers and booleans bare: the phone tells them apart.
static std::string Written(const Value& value) {
    // Quotes inside a text are not escaped, so a JSON body is compared just as it was sent. An
    // empty value leaves the brackets bare, as in SDK_LOGIN_FAIL().
    return value.IsText() ? '"' + value.Text() + '"' : value.IsNone() ? "" : value.Show();
}

/// Keeps what is sent, as `NAME(body)`.
class MessageRecorder : public Core::UIPage {
public:
    std::vector<std::string> heard;
    std::vector<std::string> messages() override {
        return {"SDK_LOGIN_SUCCESS", "SDK_LOGIN_FAIL",         "SDK_LOGOUT_SUCCESS", "SDK_LOGIN_UID",
                "SDK_LOGOUT_UID",    "SDK_CERTIFICATION_BACK", "SDK_GET_HTTP_INFO",  "SDK_RETURN_BACK",
                "SCREEN_CHANGE",     "REFRASH_INTERNET_STATE", "APPLICATION_FOCUS",  "TOGGLE_BACKBROUND",
                "APPLICATION_PAUSE", "APPLICATION_QUIT"};
    }
    void OnMessage(Core::IMessage& message) override {
        // The body is turned into text at once, so nothing here depends on the message after the
        // call returns.
        heard.push_back(message.name() + "(" + Written(message.body()) + ")");
    }
};
DESCRIBE(MessageRecorder) {
    type.Base<Core::UIPage>();
}

struct GameManagerTest : testing::Test {
    // The ids are statics and keep their values from test to test. Without this reset, the channel
    // chosen by one test would pick the SDK calls of the next.
    GameManagerTest() {
        GameManager::platFormID = GameManager::platChannelID = -1;
        PUtilState::platformId = PUtilState::channelId = -1;
        PUtilState::vrak_channelid = 0;
        // Preferences are reached through a global as well, so values stored by an earlier test
        // have to go before the manager is made.
        engine::ThePreferences().DeleteAll();
        recorder = game.world.NewObject("Recorder")->AddComponent<MessageRecorder>();
    }
    // The first call creates the manager and later calls return the same one. Set every phone
    // answer that creation should see before it.
    GameManager& Manager() {
        if (!manager) manager = dynamic_cast<GameManager*>(game.Add("ZQ.Mgr.GameManager"));
        return *manager;
    }
    // Reading also empties the record, so each check sees only what came since the last one. Tests
    // call it without using the result to drop old messages.
    std::vector<std::string> Heard() { return std::exchange(recorder->heard, {}); }
    /// What the phone was asked since the last time.
    std::vector<std::string> Asked() {
        std::vector<std::string> all;
        // TakeCalls empties the phone's record, so a second look shows new calls only.
        for (auto& asked : phone.TakeCalls()) {
            std::string text;
            for (auto& argument : asked.arguments) text += (text.empty() ? "" : ",") + Written(argument);
            all.push_back(asked.method + "(" + text + ")");
        }
        return all;
    }
    // Puts the manager into a local in front of the text, so that snippets can name it directly.
    // Only the first result comes back, and a snippet without a return gives an empty Value.
    Value Run(const std::string& text) {
        auto results = game.Lua().DoString("local manager = ZQ.AppFacade.gameManager " + text);
        return results.empty() ? Value() : results[0];
    }

    // The game comes first because phone is bound to its world, and the constructor body already
    // needs that world for the recorder.
    GameTest game;
    Phone& phone = game.world.Get<Phone>();
    GameManager* manager = nullptr;
    MessageRecorder* recorder;
};

TEST_F(GameManagerTest, ScriptsReachEveryMember) {
    EXPECT_THAT(
        MissingForScripts(
            {{"ZQ.Mgr.GameManager",
              {"gameConfig", "gameSetting", "messages", "screenScale", "errorReportUrl", "networkReachability",
               "nextTime", "grapTime", "_renderTexture", "_tex", "mobileName", "mobileIMEI", "platFormID",
               "platChannelID", "uid", "openId", "notchSize", "IsRoundedrectangle", "fogLerpTime", "tFogLerp",
               "resUpdater", "tarResUpdater", "lastStatus", "isCodeEncrypt", "initSceneEntry", "gameFps",
               "renderSettings", "ligthList", "SCENE_POSTFIX", "isFocus", "isClickZUVO", "waitForSeconds", "camera",
               "_platform", "_loginname", "_rolenum", "_serverid", "_channelId", "GameTime", "CloseLoading",
               "InitPlatformInfo", "UpLoadPlayerInfo", "getPlatFormID", "GetAvailMemory", "ResetPlatformInfo",
               "getIsSDKInit", "CheckUpdateRes", "AddObserverNetWorkChangeCallBack", "OnMessage", "OnApplicationFocus",
               "UpdateFPS", "UpdateFogSetting", "RegisterPlayerInfo", "RegisterPlayerGBID", "UploadLog",
               "CallUploadFile", "PerformanceTest",
               // the phone
               "getModeInfo", "getIMEIInfo", "getCpuType", "getScreenWidth", "getScreenHeight", "getIPInfo",
               "getAndroidPlatFromID", "getAndroidPlatChannelID", "GetIMIE1", "getPlatChannelID",
               "InitIosSDKPlatFromID", "InitIosSDKChannelID", "initSDK", "SDKRegister", "SDKAccountSwitch",
               "SDKCancelPrivacy", "SDKOpenCancellation", "SDKStartChatWeb", "OpenInnerUrl", "ToSdkQuitGame",
               "customizeEvent", "CheckNeedPermissionState", "OnGetAndroidVantixVoice", "OnPrivacy", "OnDeleteAccount",
               "OnDeleteAccountByPlatform", "OnTavrinLoginGetHttpResult", "OnSubmitExtendData", "CopyTextToClipboard",
               "VrakReport", "VrakOpenUrl", "VRAKOpenCreditUrl", "VrakFriendINVITE", "VRAKShareImage", "VRAKShareLink",
               "VrakShareArk", "JoinQueueServer", "ExitQueueServer",
               // the channels
               "OnLoginByPlatform", "OnLogoutByPlatform", "OnPayByPlatform", "OnCreateRoleByPlatForm",
               "OnRoleLevelUpByPlatForm", "OnSetServiceParams", "onSetDataWhenRoleExit", "CertificationByPlatForm",
               "OnvalidUserCount", "OnLogin", "OnLogout", "OnUploadRoleInfo", "OnRoleLevelUp", "OnPay", "OnZuvologin",
               "onZuvologout", "OnZuvoStartPayDialog", "SDKCreateRole", "SDKLoginGame", "SDKPlayerInfo",
               "onBrasklogout", "BraskSDKCreateRole", "BraskSDKLoginGame", "BraskSDKPlayerInfo", "BraskSDKRoleExit",
               "OnPelmirLogin", "OnPelmirlogout", "OnPelmirAgreement", "OnPelmirExit"}}}),
        IsEmpty());
}

TEST_F(GameManagerTest, CreationReadsThePhoneAndStartsTheSdk) {
    // The channel arrives as text and is stored as the number 77. Both answers are read during
    // creation, so setting them after Manager() would be too late.
    phone.Answer("onGetPlatChannelID", "77");
    phone.Answer("getNotchSize", 44);
    Manager();
    EXPECT_EQ(PUtilState::platformId, 3);
    EXPECT_EQ(PUtilState::channelId, 77);
    EXPECT_EQ(manager->mobileName, "linux-phone");
    EXPECT_EQ(manager->notchSize, 44);
    EXPECT_FALSE(manager->mobileIMEI.empty());
    EXPECT_EQ(PUtilState::mobileIMEI, manager->mobileIMEI);
    EXPECT_EQ(Const::GameConst::originScreenWidth, 1334);
    EXPECT_THAT(Asked(), testing::Contains("initSDK()"));
    // Drops what creation logged; the count of one further down is then the bad id alone.
    game.Logged();

    // The stored identifier spares the question.
    EXPECT_EQ(manager->getIMEIInfo(), manager->mobileIMEI);
    // The check for initSDK above took all earlier calls, so an empty list proves that getIMEIInfo
    // didn't ask the phone.
    EXPECT_THAT(Asked(), IsEmpty());

    // Ids that are no numbers are told and change nothing.
    phone.Answer("onGetPlatFormID", "none");
    EXPECT_EQ(manager->getPlatFormID(), 3);
    EXPECT_EQ(game.Logged().size(), 1u);
    // The first size needs more than 32 bits. Both unreadable answers give 0, but the log holds a
    // single line for the two.
    for (auto [answer, bytes] : {std::pair{"123456789012", 123456789012}, {"", 0}, {"lots", 0}}) {
        phone.Answer("onGetAvailableInternalMemorySize", answer);
        EXPECT_EQ(manager->GetAvailMemory(), bytes);
    }
    EXPECT_THAT(game.Logged(), ElementsAre("Get Available Internal Memory Size Failed!"));
}

TEST_F(GameManagerTest, TheSdkAnswerStartsTheLaunchOnce) {
    // Makes the phone answer initSDK with a call of OnFunc_SDKInit one second later, which leaves
    // time to look at the state in between.
    phone.Load(engine::Json::Parse(R"({"later": {"initSDK": {"method": "OnFunc_SDKInit", "after": 1}}})", "phone"),
               "phone");
    Manager();
    // The entry is handed over before the answer comes, so the manager has to start this one. The
    // count at the end shows that it didn't add another.
    auto* entry = manager->Owner().AddComponent<SceneEntry::InitSceneEntry>();
    manager->initSceneEntry = entry;
    // Five frames of 0.1 s end at 0.5 s, before the answer. The seven that follow reach 1.2 s,
    // just after it.
    game.Frames(5, 0.1);
    EXPECT_FALSE(manager->getIsSDKInit());
    EXPECT_FALSE(entry->hasRunStartAfterSDKInit);
    game.Frames(7, 0.1);
    EXPECT_TRUE(manager->getIsSDKInit());
    EXPECT_TRUE(entry->hasRunStartAfterSDKInit);
    EXPECT_EQ(manager->Owner().GetComponents<SceneEntry::InitSceneEntry>().size(), 1u);
}

TEST_F(GameManagerTest, TheSdkAnswerMakesTheLaunchWhereThereIsNone) {
    Manager();
    // Nobody has set initSceneEntry here, so the manager has to make the entry itself once the SDK
    // has answered.
    game.Frames(2);
    ASSERT_TRUE(manager->initSceneEntry);
    EXPECT_TRUE(manager->initSceneEntry->hasRunStartAfterSDKInit);
}

TEST_F(GameManagerTest, APhoneThatRefusesItsSdkHoldsNobodyUp) {
    // An answer may also be a function, which runs when the phone is asked. This one throws, and
    // the exception must not get out of the manager's creation.
    phone.Answer("initSDK", [](const engine::Rest&) -> engine::Value { throw engine::PhoneError("no such SDK"); });
    Manager();
    // The launch is not started inside creation even when the SDK fails; it follows within the
    // next frames.
    EXPECT_FALSE(manager->initSceneEntry);
    game.Frames(2);
    ASSERT_TRUE(manager->initSceneEntry);
    EXPECT_TRUE(manager->initSceneEntry->hasRunStartAfterSDKInit);
}

TEST_F(GameManagerTest, CallsFromThePhoneBecomeMessages) {
    Manager();
    game.Frames(1);
    struct Case {
        const char *method, *text, *message;
    };
    // Several SDKs report the same event under their own method names, and scripts should see one
    // message for it. An empty third text means that no message is sent. iosLoginSuccess splits
    // its text at the bars: the first part becomes uid, with its quote escaped, the second token,
    // and the rest is dropped; without a bar nothing is sent. The logout calls drop their text.
    for (auto [method, text, message] : std::vector<Case>{
             {"loginSuccess", "a|b", "SDK_LOGIN_SUCCESS(\"a|b\")"},
             {"OnSDKLogin", "u", "SDK_LOGIN_SUCCESS(\"u\")"},
             {"ZuvologinSuccess", "u", "SDK_LOGIN_SUCCESS(\"u\")"},
             {"BraskLoginSuccess", "u", "SDK_LOGIN_SUCCESS(\"u\")"},
             {"QrxLoginSuccess", "u", "SDK_LOGIN_SUCCESS(\"u\")"},
             {"OnFunc_2_YZDL", "u", "SDK_LOGIN_SUCCESS(\"u\")"},
             {"iosLoginSuccess", "me\"|secret|x", "SDK_LOGIN_SUCCESS(\"{\"uid\":\"me\\\"\",\"token\":\"secret\"}\")"},
             {"iosLoginSuccess", "alone", ""},
             {"loginFail", nullptr, "SDK_LOGIN_FAIL()"},
             {"OnSDKLogout", "", "SDK_LOGOUT_SUCCESS()"},
             {"OnBraskSDKLogout", "x", "SDK_LOGOUT_SUCCESS()"},
             {"OnQuoranlogout_Success", "x", "SDK_LOGOUT_SUCCESS()"},
             {"OnDruvan_Login_UID", "7", "SDK_LOGIN_UID(\"7\")"},
             {"OnDruvan_Logout_UID", "7", "SDK_LOGOUT_UID(\"7\")"},
             {"OnBraskSDKCertification_Success", "1", "SDK_CERTIFICATION_BACK(\"1\")"},
             {"sdkGetHttpInfo", "{}", "SDK_GET_HTTP_INFO(\"{}\")"},
             {"OnSDKBack", "b", "SDK_RETURN_BACK(\"b\")"},
             {"ScreenChange", "s", "SCREEN_CHANGE(\"s\")"},
             {"paySuccess", "p", ""},
             {"payFail", "p", ""},
             {"onSDKOpenUrlDouYin", nullptr, ""},
             {"InitIosSDKPlatFromID", "12", ""},
             {"InitIosSDKChannelID", "13", ""}}) {
        // Messages and log lines of the case before would otherwise be counted for this one.
        Heard();
        game.Logged(engine::LogLevel::Info);
        // A null text stands for a call without an argument, which is not the same as an empty
        // text.
        text ? phone.Receive(method, text) : phone.Receive(method);
        EXPECT_THAT(Heard(), IsEmpty()) << method << " came inside the phone's own call";
        // What the phone sent is worked off in this frame, so the message is heard only now.
        game.Frames(1);
        EXPECT_EQ(engine::Join(Heard(), " "), message) << method;
        // The token may go out in the message but must not show up in the log, even at Info level.
        EXPECT_THAT(game.Logged(engine::LogLevel::Info), testing::Each(testing::Not(HasSubstr("secret"))));
    }
    // The last two cases send no message; their effect is on the ids, stored as numbers.
    EXPECT_EQ(PUtilState::platformId, 12);
    EXPECT_EQ(PUtilState::channelId, 13);
}

TEST_F(GameManagerTest, ScriptsCallTheSdk) {
    game.StartScripts();
    Manager();
    // Drops the calls made by creation, so that the first case sees only its own.
    Asked();
    // The name on the phone often differs from the one scripts use, as OnPrivacy ends in
    // SDKPrivacy. customizeEvent keeps its 7 a number, while OnSubmitExtendData turns all 24
    // arguments into texts. GetIMIE1 doesn't ask the phone at all.
    for (auto [call, asked] : std::vector<std::pair<std::string, std::string>>{
             {"SDKRegister('9')", "SDKRegister(\"9\")"},
             {"SDKAccountSwitch()", "SDKAccountSwitch()"},
             {"SDKCancelPrivacy()", "SDKCancelPrivacy()"},
             {"SDKOpenCancellation('{}')", "SDKOpenCancellation(\"{}\")"},
             {"SDKStartChatWeb('{}')", "SDKStartChatWeb(\"{}\")"},
             {"OpenInnerUrl('u')", "OpenInnerUrl(\"u\")"},
             {"ToSdkQuitGame()", "ToSdkQuitGame()"},
             {"customizeEvent(7, 'seven')", "customizeEvent(7,\"seven\")"},
             {"OnGetAndroidVantixVoice()", "checkNeedPermissionState()"},
             {"OnPrivacy()", "SDKPrivacy()"},
             {"OnDeleteAccountByPlatform()", "onDeleteAccount()"},
             {"OnTavrinLoginGetHttpResult('{}')", "LoginGetHttpResult(\"{}\")"},
             {"CopyTextToClipboard('c')", "copyTextToClipboard(\"c\")"},
             {"GetIMIE1()", ""},
             {"OnSubmitExtendData(1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21,22,23,24)",
              "onSubmitExtendData(\"1\",\"2\",\"3\",\"4\",\"5\",\"6\",\"7\",\"8\",\"9\",\"10\",\"11\",\"12\",\"13\","
              "\"14\",\"15\",\"16\","
              "\"17\",\"18\",\"19\",\"20\",\"21\",\"22\",\"23\",\"24\")"}}) {
        Run("manager:" + call);
        EXPECT_EQ(engine::Join(Asked(), " "), asked) << call;
    }
    // What the phone can't do reaches the script.
    phone.hasActivity = false;
    // The exception has to pass through Lua to the caller and must not be swallowed on the way.
    EXPECT_ANY_THROW(Run("manager:OnPrivacy()"));
}

TEST_F(GameManagerTest, ServerTimeGoesOnFromTheLastMessage) {
    // The message carries a table with the time as its first element, the form in which the
    // manager reads it.
    game.StartScripts("function Tell(t) ZQ.AppFacade.instance:SendMessageCommand('onGetServerTime', {t}) end");
    Manager();
    game.Frames(3, 0.5);
    EXPECT_DOUBLE_EQ(manager->GameTime(), 1.5);  // before the first one: since the start
    game.Lua().CallFunction("Tell", 5000);
    EXPECT_DOUBLE_EQ(manager->GameTime(), 5000);
    // With the time scale at 0 the two half seconds still count, from 5000 to 5001. Server time
    // must go on while the game stands still.
    game.world.clock.timeScale = 0;
    game.Frames(2, 0.5);
    EXPECT_DOUBLE_EQ(manager->GameTime(), 5001);
    game.Facade().SendMessageCommand("resetServerTime");
    EXPECT_DOUBLE_EQ(manager->GameTime(), 5001);
    game.Lua().CallFunction("Tell", 1700000000.25);
    // The quarter second survives beside ten digits, which a float could not hold.
    EXPECT_DOUBLE_EQ(manager->GameTime(), 1700000000.25);
}

TEST_F(GameManagerTest, ReachabilityIsToldOnChangeEveryThreeSeconds) {
    Manager();
    phone.Call("InitAddObserverNetWorkChange");  // its own word comes first
    std::vector<int> frames;                     // in which it was told, a quarter of a second each
    // Reachability is changed before the frame runs, so the same frame can already see it. At 0.25
    // s a frame, 12 frames make 3 s, the distance between 1, 13 and 25.
    for (int frame = 1; frame <= 28; ++frame) {
        if (frame == 15) phone.reachability = 1;
        if (frame == 17) phone.reachability = 0;  // no change for who looks now and then
        if (frame == 3) phone.reachability = 0;
        if (frame == 4) phone.reachability = 1;
        if (frame == 9) phone.reachability = 0;
        game.Frames(1, 0.25);
        for (auto& message : Heard())
            if (message == "REFRASH_INTERNET_STATE()") frames.push_back(frame);
    }
    EXPECT_THAT(frames, ElementsAre(1, 13, 25));  // the changes before 3 s, seen as one
    EXPECT_EQ(manager->networkReachability, 0);
}

TEST_F(GameManagerTest, FocusPauseAndQuit) {
    Manager();
    game.Frames(1);
    Heard(), Asked();
    // Pause and focus are told apart: each pause is announced by a toggle message first, while a
    // focus change sends only its own message.
    game.world.SetPaused(true);
    game.world.SetFocused(false);
    game.world.SetPaused(false);
    game.world.SetFocused(true);
    EXPECT_THAT(Heard(),
                ElementsAre("TOGGLE_BACKBROUND(true)", "APPLICATION_PAUSE(true)", "APPLICATION_FOCUS(false)",
                            "TOGGLE_BACKBROUND(false)", "APPLICATION_PAUSE(false)", "APPLICATION_FOCUS(true)"));
    // No login is under way yet, so coming back makes no call to the phone.
    EXPECT_THAT(Asked(), IsEmpty());

    // Back from a login that the player left: it is asked for again, on channel 3 only.
    for (int channel : {3, 4}) {
        GameManager::platFormID = channel;
        // Opens a login that nobody answers; its own SDK call is dropped by the next line, so only
        // the one made on return is counted.
        manager->OnZuvologin();
        Asked();
        game.world.SetFocused(false);
        game.world.SetFocused(true);
        EXPECT_EQ(Asked().size(), channel == 3 ? 1u : 0u);
    }
    // The loop ended on channel 4, where coming back asks nothing anyway. Only on channel 3 does
    // the empty list below show that the success call closed the login.
    GameManager::platFormID = 3;
    phone.Receive("ZuvologinSuccess", "u");
    // The success call takes effect in this frame; without it the login would still count as open
    // when the focus returns.
    game.Frames(1);
    game.world.SetFocused(false);
    game.world.SetFocused(true);
    EXPECT_THAT(Asked(), IsEmpty());

    Heard();
    // Quitting does two things: it tells the pages and logs out of the SDK.
    manager->OnApplicationQuit();
    EXPECT_THAT(Heard(), ElementsAre("APPLICATION_QUIT()"));
    EXPECT_THAT(Asked(), ElementsAre("SDKLogout()"));

    // The manager must still reach the pages when the static instance is gone, so it can't look it
    // up for each message.
    Core::Facade::SetInstance(nullptr);  // as a script may do
    game.world.SetFocused(false);
    EXPECT_THAT(Heard(), ElementsAre("APPLICATION_FOCUS(false)"));
}

TEST_F(GameManagerTest, FogBlendsToTheScriptsFog) {
    game.StartScripts();
    Manager();
    auto& render = engine::RenderSettings::Current();
    // The blend starts from the current render settings, so these values are what the numbers
    // below are worked out from.
    render.fog = true, render.fogMode = engine::FogMode::Linear, render.fogColor = {0, 0, 0, 1}, render.fogStart = 0,
    render.fogEnd = 100;
    Run("manager.fogLerpTime = 1 manager:UpdateFogSetting({fogON = true, fogMode = 1, startDist = 10, endDist = 300, "
        "fogColor = {r = 1, g = 0.5, b = 0, a = 1}})");
    game.Frames(1, 0.25);
    // The weight is the time passed divided by fogLerpTime, applied to the distance still left.
    // After 0.25 s it is 100 + 200 * 0.25 = 150, after 0.5 s it is 150 + 150 * 0.5 = 225, and at 1
    // s the weight is 1 and the target is reached.
    EXPECT_FLOAT_EQ(render.fogEnd, 150);
    game.Frames(1, 0.25);  // from where it is: faster than in a straight line
    EXPECT_FLOAT_EQ(render.fogEnd, 225);
    game.Frames(3, 0.25);
    EXPECT_FLOAT_EQ(render.fogEnd, 300);
    EXPECT_FLOAT_EQ(render.fogColor.r, 1);
    // Once finished, the blend must stop writing, or it would undo what others set later.
    render.fogEnd = 7;
    game.Frames(1, 0.25);
    EXPECT_FLOAT_EQ(render.fogEnd, 7);  // the blend is over
}

TEST_F(GameManagerTest, SettingsAreAskedUntilTheyAreThere) {
    game.StartScripts();
    Manager();
    // The scripts have no settings yet. This empty result must not be kept, since the same call
    // has to find the table a line later.
    EXPECT_FALSE(manager->gameConfig());
    game.Lua().DoString("zq = {configs = {a = 1}, settings = {b = 2}}");
    EXPECT_EQ(manager->gameConfig().Get("a", 0), 1);
    EXPECT_EQ(Run("return manager.gameSetting.b").Int(), 2);
    // Channels 1 and 2 have areas of their own; 0 and 5 both end in 992.
    for (auto [channel, area] : {std::pair{1, 990}, {2, 991}, {0, 992}, {5, 992}}) {
        PUtilState::vrak_channelid = channel;
        EXPECT_EQ(manager->GetAreaId(), area);
    }
    EXPECT_GT(manager->GetLuaMemory(), 1024);
}

TEST_F(GameManagerTest, ItsEndClosesTheScripts) {
    game.StartScripts();
    Manager();
    // A handle into the Lua state, which turns false when that state is closed. It shows that
    // destroying the manager really ends the scripts.
    engine::LuaTable kept = game.Lua().lua()->NewTable();
    DestroyNow(manager);
    EXPECT_FALSE(kept);
    EXPECT_FALSE(LuaResManager::initialized);
}

// --- channels -------------------------------------------------------------------------------------------------------

TEST_F(GameManagerTest, TheChannelChoosesTheSdk) {
    game.StartScripts();
    Manager();
    const std::string pay =
        "manager:OnPayByPlatform('6','item','Sword','d','order','role','Hero','11','Town','user','2','30','ip','1','"
        "url','0','p','z','ext')";
    const std::string enter = "manager:OnSetServiceParams('u','11','Hero','role','1','Town','30','5','2','guild')";
    // Both lists have the same order. The first keeps numbers as numbers; the second writes
    // everything as text and adds the extra text and the user.
    const std::string paid = "\"item\",\"order\",\"url\",6,11,\"role\",\"Hero\",30,2,\"Sword\",\"Town\"";
    const std::string paidTexts =
        "\"item\",\"order\",\"url\",\"6\",\"11\",\"role\",\"Hero\",\"30\",\"2\",\"Sword\",\"Town\",\"ext\",\"user\"";
    struct Case {
        int id;
        std::string login, logout, pay, enter;
    };
    const std::string zuvoPay =
        "SDKPay(\"6\",\"user\",\"Hero\",\"item\",\"role\",\"11\",\"order\",\"\",\"url\",\"url\")";
    // The figures in brackets are numbers of arguments, not values.
    const std::string twelve = "SDKLoginGame(12) SDKPlayerInfo(12)", eleven = "SDKLoginGame(11) SDKPlayerInfo(11)";
    // Ids don't fall into one grouping for all calls: -17 logs in and out like 2 but pays like 5,
    // and 13 adds the extra text to the payment of 2 and 12. Channel 1 turns the amount 6 into
    // "600", and channel 4 hangs the order onto the url.
    for (const Case& row : std::vector<Case>{
             {1, "onLogin()", "onClusterSdkLogout()",
              "onPay(\"600\",\"item\",\"Sword\",\"order\",\"role\",\"Hero\",\"11\",\"Town\",\"\",\"url\")", ""},
             {2, "SDKLogin()", "onQuoranLogout()", "QrxSDKPay(" + paid + ")", ""},
             {12, "SDKLogin()", "onQuoranLogout()", "QrxSDKPay(" + paid + ")", ""},
             {13, "SDKLogin()", "onQuoranLogout()", "QrxSDKPay(" + paid + ",\"ext\")", ""},
             {-17, "SDKLogin()", "onQuoranLogout()", "SDKPay(" + paidTexts + ")", ""},
             {3, "SDKLogin()", "SDKLogout()", zuvoPay, twelve},
             {4, "SDKLogin()", "SDKLogout()", "BraskSDKPay(\"6\",\"url?cpOrderId=order\",\"item\",\"Sword\")", twelve},
             {9999, "SDKLogin()", "SDKLogout()", zuvoPay, eleven},
             {5, "SDKLogin()", "SDKLogout()", "SDKPay(" + paidTexts + ")", ""}}) {
        GameManager::platFormID = row.id;
        Asked();
        Run("manager:OnLoginByPlatform('Auto')");
        EXPECT_EQ(engine::Join(Asked(), " "), row.login) << row.id;
        Run("manager:OnLogoutByPlatform()");
        EXPECT_EQ(engine::Join(Asked(), " "), row.logout) << row.id;
        // Logging out has to leave isClickZUVO false on every channel of the table.
        EXPECT_FALSE(manager->isClickZUVO);
        Run(pay);
        EXPECT_EQ(engine::Join(Asked(), " "), row.pay) << row.id;
        Run(enter);
        std::string reports;
        // Only the name and the number of arguments are compared here; RoleReports checks the
        // contents of such reports.
        for (auto& asked : phone.TakeCalls())
            reports += engine::Print("{}{}({})", reports.empty() ? "" : " ", asked.method, asked.arguments.size());
        EXPECT_EQ(reports, row.enter) << row.id;
    }
}

TEST_F(GameManagerTest, RoleReports) {
    game.StartScripts();
    Manager();
    // Stops the clock so that all time stamps are equal. It has to come before the expected stamp
    // is computed in the next line.
    engine::SetWallClock([] { return int64_t(1700000000600); });
    const std::string now = '"' + ChannelDispatch::GetTimeStamp() + '"';
    const std::string create = "manager:OnCreateRoleByPlatForm('Town','Hero','11','role','1','0')";
    const std::string level = "manager:OnRoleLevelUpByPlatForm('Town','Hero','1','31','11','role','5','0')";
    const std::string leave = "manager:onSetDataWhenRoleExit('u','11','Hero','role','1','Town','31','5','2','guild')";
    const std::string who = "\"role\",\"11\",\"role\",\"Hero\",";
    const std::string twelve =
        "SDKCreateRole(" + who + "\"1\",\"Town\",\"1\",\"0\",\"\",\"0\"," + now + "," + now + ")";
    const std::string level11 = "SDKPlayerInfo(" + who + "\"Town\",\"31\",\"5\",\"\",\"0\",\"0\",\"-1\")";
    // Gives the manager a server time. The creation report of 9999 ends in "77", so the fraction
    // is cut off and not rounded.
    manager->OnMessage(*engine::Make<Core::Message>("onGetServerTime", game.Lua().DoString("return {77.9}")[0]));
    // Channel 3 shares its creation report with 4 but its level report with 9999, so a change for
    // one event can't be carried over to the others. An empty text means that the channel reports
    // nothing for that event.
    for (auto [id, call, expected] : std::vector<std::tuple<int, std::string, std::string>>{
             {1, create, "onUploadRoleInfo(\"Town\",\"Hero\")"},
             {3, create, twelve},
             {4, create, twelve},
             {9999, create, "SDKCreateRole(" + who + "\"Town\",\"1\",\"0\",\"\",\"0\",\"0\",\"77\")"},
             {2, create, ""},
             {3, level, level11},
             {9999, level, level11},
             {4, level, "SDKPlayerInfo(" + who + "\"1\",\"Town\",\"31\",\"5\",\"\",\"0\"," + now + "," + now + ")"},
             {1, level, ""},
             {4, leave, "playerExit(" + who + "\"1\",\"Town\",\"31\",\"5\",\"guild\",\"2\"," + now + "," + now + ")"},
             {3, leave, ""},
             {4, "manager:CertificationByPlatForm()", "SDKCertification()"},
             {3, "manager:CertificationByPlatForm()", ""},
             {4, "manager:OnvalidUserCount('s', 2)", "validUserCount(\"s\",2)"}}) {
        GameManager::platFormID = id;
        Asked();
        Run(call);
        EXPECT_EQ(engine::Join(Asked(), " "), expected) << id << " " << call;
    }
    // The clock is set globally and has to be given back, or later tests would go on with the
    // fixed time.
    engine::SetWallClock(nullptr);
}

TEST_F(GameManagerTest, PaymentsThatCantBe) {
    game.StartScripts();
    Manager();
    const auto pay = [&](const char* amount) {
        // Only the amount varies; the other arguments are fillers, many of them empty.
        Run(engine::Print(
            "manager:OnPayByPlatform('{}','i','n','d','o','r','h','1','t','u','2','3','','','','','','','')", amount));
    };
    // On these channels the amount has to be a whole number. "6.5" throws before the phone is
    // called, so no payment goes out with a wrong sum.
    for (int id : {1, 2, 13, 5}) {
        GameManager::platFormID = id;
        Asked();
        EXPECT_ANY_THROW(pay("6.5")) << id;
        EXPECT_THAT(Asked(), IsEmpty());
    }
    GameManager::platFormID = 1;
    pay("30000000");  // more than 32 bits hold, in hundredths
    // 30000000 * 100 is 3000000000, above the signed 32-bit limit of 2147483647, so the sum has to
    // be worked out in a wider type.
    EXPECT_EQ(phone.Calls().back().arguments[0].Text(), "3000000000");
    Asked();
    // Without an activity this payment is dropped quietly, unlike OnPrivacy, which throws.
    phone.hasActivity = false;
    EXPECT_NO_THROW(pay("6"));
    EXPECT_THAT(Asked(), IsEmpty());
}

TEST_F(GameManagerTest, ANewerPackageComesBeforeTheAutomaticLogin) {
    Manager();
    GameManager::platFormID = 3;
    // A package version is known now, so the "Auto" login turns to the question about it first.
    // The exception comes from there, and SDKLogin is not called. The login with an empty text
    // skips the question.
    PUtilState::apkVersion = "1.0.1";
    Asked();
    EXPECT_ANY_THROW(manager->OnLoginByPlatform("Auto"));  // there is nothing here to show the question with
    EXPECT_THAT(Asked(), IsEmpty());
    manager->OnLoginByPlatform("");
    EXPECT_THAT(Asked(), ElementsAre("SDKLogin()"));
    // The fixture doesn't reset this static, so the test has to clear it itself.
    PUtilState::apkVersion = "";
}
}  // namespace ZQ::Mgr
