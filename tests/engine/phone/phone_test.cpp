#include "engine/phone/phone.h"

#include <gtest/gtest.h>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "support/temporary_folder.h"

namespace engine {

class SdkListener : public Component {
public:
    std::vector<std::string> heard;
    void OnFunc_SDKInit() { heard.push_back("init"); }
    void loginSuccess(const std::string& data) { heard.push_back(data); }
    void Secret() { heard.push_back("secret"); }
};
DESCRIBE(SdkListener) {
    type.Base<Component>();
    type.Method<&SdkListener::OnFunc_SDKInit>("OnFunc_SDKInit");
    type.Method<&SdkListener::loginSuccess>("loginSuccess");
    type.Method<&SdkListener::Secret>("Secret");
}

TEST(PhoneTest, TheChannelChoosesWhatAnswersLater) {
    for (auto [channel, login, logout] : {std::tuple{"3", "ZuvologinSuccess", "OnSDKLogout"}, {"4", "BraskLoginSuccess", "OnBraskSDKLogout"},
                                          {"12", "QrxLoginSuccess", "OnSDKLogout"}}) {
        World world;
        Phone& phone = world.Get<Phone>();
        phone.Answer("onGetPlatFormID", channel);
        std::vector<std::string> warnings;
        int id = AddLogListener([&](const LogLine& line) { warnings.push_back(line.text); });
        phone.Call("SDKLogin");
        phone.Call("SDKLogout");
        world.Frame(0.1);
        RemoveLogListener(id);
        ASSERT_EQ(warnings.size(), 2u);   // each call finds nobody, and the phone says which it was
        EXPECT_NE(warnings[0].find(login), std::string::npos) << warnings[0];
        EXPECT_NE(warnings[1].find(logout), std::string::npos) << warnings[1];
    }
}

TEST(PhoneTest, PicturesAreKeptUnderTheirBareName) {
    TemporaryFolder folder;
    World world;
    Phone& phone = world.Get<Phone>();
    phone.Load(Json::Parse(Print("{\"pictures\": \"{}\"}", folder.path + "/pictures"), "p"), "p");
    WriteFile(folder.path + "/shot", "picture");
    phone.Call("savePng", {"../../boss", folder.path + "/shot"});
    EXPECT_EQ(ReadFile(folder.path + "/pictures/boss.png"), "picture");
    EXPECT_THROW(phone.Call("savePng", {"boss", folder.path + "/missing"}), PhoneError);
}

TEST(PhoneTest, AnswersLaterAndReachesOnlyListedNames) {
    World world;
    Phone& phone = world.Get<Phone>();
    auto* listener = world.NewObject("GameManager")->AddComponent<SdkListener>();
    EXPECT_FALSE(phone.Call("getIsSDKInit").Bool(true));
    phone.Call("initSDK");
    EXPECT_TRUE(listener->heard.empty());   // never inside the call
    phone.Receive("loginSuccess", "data");
    phone.Receive("Secret");
    world.Frame(0.1);
    EXPECT_EQ(listener->heard, (std::vector<std::string>{"init", "data"}));
    EXPECT_THROW(phone.Call("formatDisk"), PhoneError);
    phone.Load(Json::Parse(R"({"answers": {"onGetPlatFormID": "13"}, "later": {"onLogin": {"method": "loginSuccess", "text": "x", "after": 1}}})", "p"), "p");
    EXPECT_EQ(phone.Call("onGetPlatFormID").Text(), "13");
    phone.Call("onLogin");
    world.Frame(0.5);
    EXPECT_EQ(listener->heard.size(), 2u);
    world.Frame(0.6);
    EXPECT_EQ(listener->heard.back(), "x");
    phone.hasActivity = false;
    EXPECT_THROW(phone.Call("initSDK"), PhoneError);
}
}  // namespace engine
