#include "core/game_const.h"
#include "core/utility/settings.h"
#include "engine/content/bundle_file.h"
#include "engine/script/interpreter.h"
#include "ui/controls/button.h"
#include "update/hot_fix.h"
#include "update/hotfix_manager.h"
#include "update/update_world.h"

using testing::HasSubstr;
using ZQ::Utility::ClientSettings;

class Patches : public ZQ::Mgr::UpdateWorld {
protected:
    Patches() {
        ClientSettings settings;
        settings.all.Set("patchKey", keys.open);
        ClientSettings::Set(settings);
        engine::ThePreferences().Set("store_apkVersion", "1.0.0");
    }
    ~Patches() override { ClientSettings::Set({}); }
    std::string Patch(const std::string& text) {
        engine::Json file;
        file.Set("patch", text);
        file.Set("signature", engine::Base64Encode(*engine::Sign(text, keys.secret)));
        return file.Compact();
    }
    void Store(const std::string& name, const std::string& bytes) {
        engine::WriteFile(engine::TheFolders().data + "/STAB/menda/" + name, bytes);
    }
    const engine::SigningKeys keys = engine::NewSigningKeys();
};

TEST_F(Patches, FillSpareMethodsAtTheNextStart) {
    const std::string good = Patch(R"({"ZQ.Utility.PUtil.SpareFuncB": "local text, n = ...; patched = text .. n"})");
    Store("good.patch.bytes", good);
    Store("damaged.patch.bytes", engine::Replace(good, "SpareFuncB\\", "SpareFuncA\\"));
    Store("foreign.patch.bytes", Patch(R"({"ZQ.Utility.PUtil.HasNewApk": "return true"})"));
    Store("Patches.txt", "damaged\nmissing\n../../evil\nforeign\ngood\n");
    game.StartScripts();
    game.Logged();
    Run(HotfixManager::PreFix());
    const auto log = game.Logged(engine::LogLevel::Error);
    ASSERT_EQ(log.size(), 2u);
    EXPECT_THAT(log[0], HasSubstr("isn't signed"));
    EXPECT_THAT(log[1], HasSubstr("no spare method ZQ.Utility.PUtil.HasNewApk"));
    game.Lua().DoString("ZQ.Utility.PUtil.SpareFuncA() ZQ.Utility.PUtil.SpareFuncB('x', 7)");
    EXPECT_EQ(game.Lua().DoString("return patched")[0].Text(), "x7");
}

TEST_F(Patches, AnotherPackageLineBeginsAnew) {
    engine::WriteFile(engine::TheFolders().data + "/STAB/bundles/a", "x");
    auto& preferences = engine::ThePreferences();
    preferences.Set("store_apkVersion", "0.9");
    preferences.Set("own", 1);
    Run(HotfixManager::PreFix());
    EXPECT_FALSE(preferences.Has("own"));
    EXPECT_EQ(preferences.Text("store_apkVersion"), "1.0.0");
    EXPECT_EQ(Data("STAB/bundles/a"), "-");
}

class FirstStart : public Patches {
protected:
    using HotFix = ZQ::Utility::HotFix;
    FirstStart() {
        settings.all.Set("patchKey", keys.open);
        settings.all.Set("firstStart",
                         engine::Json::Parse(R"({"password": "12", "whiteList": ["10.0.0.7"]})", "settings"));
        ClientSettings::Set(settings);
        HotFix::assembly.clear();
        Shipped("version.json", R"({"buildJob":"","flag":""})");
        Shipped("glimoraandroid", first);
        Shipped("files.txt", engine::Md5Hex(first) + "|9|\r\nmore");
        Web("cfg/update/stab.json", R"({"androidMainUrl":")" + server.Address() + R"(/","appVersion":"7"})");
        host_ = game.world.NewObject("Host");
    }
    std::string Bundle(const std::string& number) {
        engine::BundleWriter writer;
        const std::string patch = Patch(R"({"ZQ.Utility.PUtil.SpareFuncA": "return )" + number + "\"}");
        writer.Add("code", "code.txt", "text", engine::BytesOf(patch));
        return writer.Finish();
    }
    const std::string first = Bundle("1"), second = Bundle("2");
    void Start() { Run(HotFix::Instance()->OnExtractResource(host_)); }
    ClientSettings settings;
    engine::SceneObject* host_;
};

TEST_F(FirstStart, BringsItsCodeUpToDate) {
    Web("STAB/7/androiddll/files.txt", engine::Md5Hex(first) + "|");
    Start();
    EXPECT_THAT(HotFix::assembly, HasSubstr("return 1"));
    EXPECT_TRUE(host_->GetComponent(*engine::FindType("ZQ.GlobalGenerator")));
    EXPECT_EQ(server.Count("/STAB/7/androiddll/glimoraandroid"), 0) << "it is the same";

    Web("STAB/7/androiddll/files.txt", engine::Md5Hex(second) + "|");
    Web("STAB/7/androiddll/glimoraandroid", "damaged");
    HotFix::assembly.clear();
    Start();
    EXPECT_EQ(HotFix::assembly, "");
    EXPECT_EQ(Data("STAB/Glimora/glimoraandroid"), first);
    Web("STAB/7/androiddll/glimoraandroid", second);
    Start();
    EXPECT_THAT(HotFix::assembly, HasSubstr("return 2"));
    EXPECT_EQ(Data("STAB/Glimora/files.txt"), engine::Md5Hex(second) + "|");
}

TEST_F(FirstStart, KnownPeopleChooseAFlag) {
    Shipped("sdkInfo.json", R"({"getipUrl":")" + server.Address() + R"(/ip"})");
    server.Script("/ip", {.body = "10.0.0.7"});
    auto below = [&](const char* name, engine::SceneObject* parent) { return game.world.NewObject(name, parent); };
    auto* panel = below("CheatPanel", below("InitLogo", nullptr));
    auto *area = below("ButtonArea", panel), *list = below("FlagArea", panel);
    for (const char* name : {"UpBtn", "DownBtn", "LeftBtn", "RightBtn"}) below(name, area);
    below("tmpBtn", list);
    auto* menu = HotFix::Instance();
    auto run = host->StartRoutine(menu->TrySwitchTmpFlagStage(host_));
    for (int i = 0; i < 3000 && !area->Find("UpBtn")->GetComponent<UIButton>(); ++i) {
        game.Frames(1, 0.001);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    auto press = [&](const char* name) { area->Find(name)->GetComponent<UIButton>()->actionClick(); };
    press("UpBtn"), press("LeftBtn"), press("DownBtn");
    EXPECT_FALSE(menu->isShowCheatFlagArea) << "a wrong one begins it anew";
    press("UpBtn"), press("DownBtn");
    ASSERT_EQ(list->Children().size(), 7u);
    game.Frames(5);
    EXPECT_FALSE(run->Done());
    list->Children()[3]->GetComponent<UIButton>()->actionClick();
    EXPECT_EQ(std::exchange(ZQ::Const::GameConst::tmpFlag, std::nullopt), "_zuvo");
    game.Frames(5);
    EXPECT_TRUE(run->Done());
}

TEST(MembersByName, AreFoundOrNot) {
    GameTest game;
    engine::SceneObject* object = game.world.NewObject("Boss");
    using ZQ::Utility::HotFix;
    EXPECT_TRUE(HotFix::InvokeComponent(object, "SetActive", {false}));
    EXPECT_FALSE(object->Active());
    EXPECT_FALSE(HotFix::InvokeComponent(object, "Fly"));
    EXPECT_FALSE(HotFix::InvokeComponent(nullptr, "SetActive"));
    EXPECT_EQ(HotFix::GetPropertyValue("name", object), "Boss");
    EXPECT_TRUE(HotFix::SetPropertyValue("name", "7", object));
    EXPECT_EQ(object->name, "7");
    EXPECT_FALSE(HotFix::SetPropertyValue("layer", "high", object));
    // Scripts: plain objects, too.
    engine::Interpreter lua;
    EXPECT_EQ(lua.DoString(R"(
        local H = ZQ.Utility.HotFix
        H.SetPropertyValue("maxWaitTime", "9", H.Instance)
        return H.GetPropertyValue("maxWaitTime", H.Instance), H.InvokeComponent(H.Instance, "CheckCanSwitchFlag"),
               H.InvokeComponent(nil, "Fly"), pcall(H.GetPropertyValue, "x", 7))")[0],
              engine::Value("9"));
}
