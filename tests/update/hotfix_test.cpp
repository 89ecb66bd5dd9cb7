#include "core/utility/settings.h"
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
}
