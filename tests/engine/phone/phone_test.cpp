#include "engine/phone/phone.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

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
