#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "core/utility/putil.h"
#include "core/utility/utils.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "support/temporary_folder.h"

namespace ZQ::Utility {
using testing::ElementsAre;
using testing::HasSubstr;

/// A package and a data folder of its own, the class's state as at the program's start, and the log.
struct PUtilTest : testing::Test {
    PUtilTest() {
        engine::TheFolders() = {folder.path + "/package", folder.path + "/data", folder.path + "/cache"};
        for (auto& path : {engine::TheFolders().package, engine::TheFolders().data}) engine::MakeFolders(path);
        Restart();
        listener = engine::AddLogListener([this](const engine::LogLine& line) { log += line.text + "\n"; });
    }
    ~PUtilTest() override {
        engine::RemoveLogListener(listener);
        ClientSettings::Set({});
        Restart();
        engine::TheFolders() = before;
    }
    static void Restart() {
        PUtil::hasInit = false;
        PUtil::AesKey = ClientSettings().aesKey, PUtil::AesIv = ClientSettings().aesIv;
        PUtil::abOffset = 996, PUtil::resPS = 0, PUtil::luaPS.clear(), PUtil::rdwordb.reset();
        PUtil::myConfigInfo = nullptr, PUtil::myConfigInfoString.reset(), PUtil::flag.reset();
        PUtil::channelId = -1, PUtil::isSimulator = -1, PUtil::apkVersion.clear();
    }
    void WriteSettingsText(const std::string& plain) {
        const ClientSettings& keys = ClientSettings::Get();
        engine::WriteFile(engine::TheFolders().package + "/jmcon",
                          *Utils::AESEncrypt_WithIv(plain, keys.aesKey, keys.aesIv));
    }
    TemporaryFolder folder;
    engine::Folders before = engine::TheFolders();
    std::string log;
    int listener = 0;
};

TEST_F(PUtilTest, SettingsTextsOfEveryLength) {
    const std::string keys = "kkkkkkkkkkkkkkkkvvvvvvvvvvvvvvvv";
    struct Case {
        std::string tail, password;
        uint32_t number, rotation;
        bool opened = true;
    };
    for (auto& [tail, password, number, rotation, opened] : {Case{"7", "", 7, 0},
                                                             {"1234", "", 1234, 0},
                                                             {"pass7", "pass", 7, 7},
                                                             {"pass0996", "pass", 996, 34},
                                                             {"password9", "password", 9, 9},
                                                             {"password37", "password", 37, 0},
                                                             {"", "", 0, 0, false},
                                                             {"12x4", "", 0, 0, false},
                                                             {"password-3", "", 0, 0, false},
                                                             {"password99999999999", "", 0, 0, false}}) {
        Restart();
        WriteSettingsText(keys + tail);
        PUtil::InitInfo();
        EXPECT_TRUE(PUtil::hasInit);
        EXPECT_EQ(PUtil::luaPS, password) << tail;
        EXPECT_EQ(PUtil::abOffset, number) << tail;
        EXPECT_EQ(PUtil::resPS, rotation) << tail;
        EXPECT_EQ(PUtil::AesKey, opened ? "kkkkkkkkkkkkkkkk" : "");
        EXPECT_EQ(PUtil::AesIv, opened ? "vvvvvvvvvvvvvvvv" : "");
        EXPECT_EQ(PUtil::rdwordb.has_value(), !password.empty());
    }
    EXPECT_THAT(log, testing::Not(testing::AnyOf(HasSubstr("kkkk"), HasSubstr("vvvv"), HasSubstr("password9"))));
}

TEST_F(PUtilTest, ADamagedOrMissingSettingsTextCountsAsMissing) {
    for (auto content : {"not base64 !", "Zm9vYmFy", ""}) {
        Restart();
        engine::WriteFile(engine::TheFolders().package + "/jmcon", content);
        PUtil::InitInfo();
        EXPECT_EQ(PUtil::AesKey + PUtil::AesIv + PUtil::luaPS, "");
        EXPECT_EQ(PUtil::AesDecryptString_ForFiles("as it is"), "as it is");
    }
    Restart();
    engine::Delete(engine::TheFolders().package + "/jmcon");
    PUtil::InitInfo();
    EXPECT_EQ(PUtil::abOffset, 0u);
}

TEST_F(PUtilTest, TheBuildsOwnKeyOpensTheSettingsText) {
    auto own =
        engine::Json::Parse(R"({"settingsFile": {"key": "0123456789abcdef", "vector": "fedcba9876543210"}})", "t");
    ClientSettings::Set(ClientSettings::Read(own, "t"));
    WriteSettingsText("kkkkkkkkkkkkkkkkvvvvvvvvvvvvvvvvpass7");
    PUtil::InitInfo();
    EXPECT_EQ(PUtil::luaPS, "pass");
}

TEST_F(PUtilTest, StoredNamesChangeUpToTheFirstPoint) {
    EXPECT_EQ(PUtil::ChangePath("a.txt"), "a.txt");
    EXPECT_THAT(log, HasSubstr("没初始化"));
    WriteSettingsText("kkkkkkkkkkkkkkkkvvvvvvvvvvvvvvvvpass1");
    PUtil::InitInfo();
    const std::string to = ClientSettings().fileNamesTo;
    EXPECT_EQ(PUtil::ChangePath("a_9.a9.txt"), Format("{0}_{1}.a9.txt", to.substr(1, 1), to.substr(0, 1)));
    EXPECT_EQ(PUtil::ChangePath("b"), to.substr(2, 1));
    EXPECT_EQ(PUtil::RestorePath("b"), "b");
}

TEST_F(PUtilTest, DebugToolsFollowTheChannelUnlessToldOtherwise) {
    struct Case {
        int32_t channel, state;
        std::optional<std::string> flag;
        bool debug;
    };
    for (auto& [channel, state, flag, debug] : {Case{9999, 2, {}, false},
                                                {5, 1, {}, true},
                                                {5, 0, {}, false},
                                                {-1, 7, {}, true},
                                                {5, -1, "_kelm", true},
                                                {5, -1, "_test_haiwai", true},
                                                {5, -1, "x", false}}) {
        Restart();
        PUtil::channelId = channel, PUtil::flag = flag;
        if (state >= 0) PUtil::myConfigInfoString = Format("{{\"debugToolState\": {0}, \"waitAndroid\": true}}", state);
        PUtil::InitInfo();
        EXPECT_EQ(PUtil::isDebugServer(), debug) << channel << " " << state;
    }
    Restart();
    PUtil::myConfigInfoString = "no json";
    PUtil::InitInfo();
    EXPECT_FALSE(PUtil::myConfigInfo);
    EXPECT_TRUE(PUtil::hasInit);
}

TEST_F(PUtilTest, VersionsCompareByNumber) {
    for (auto& [version, isNew] : std::vector<std::pair<std::string, bool>>{{"1.0.1", true},
                                                                            {"1.0.0", false},
                                                                            {"0.9.9", false},
                                                                            {"1.0.0.5", false},
                                                                            {"1.0.10", true},
                                                                            {"2.0.0", true},
                                                                            {"", false},
                                                                            {"2.0", false},
                                                                            {"2.x.0", false},
                                                                            {"2..0", false}}) {
        PUtil::apkVersion = version;
        EXPECT_EQ(PUtil::HasNewApk(), isNew) << version;
    }
    // The own one stands in the package.
    PUtil::apkVersion = "1.0.1";
    for (const char* settings : {R"({"version": "1.1.0"})", "{}"}) {
        ClientSettings::Set(ClientSettings::Read(engine::Json::Parse(settings, "t"), "t"));
        PUtil::hasInit = false;
        PUtil::InitInfo();
        EXPECT_EQ(PUtil::GetClientVertion(), settings == std::string("{}") ? "1.0.0" : "1.1.0");
        EXPECT_EQ(PUtil::HasNewApk(), settings == std::string("{}"));
    }
}

TEST_F(PUtilTest, TheDeviceIsAskedThroughThePhone) {
    engine::World world;
    auto& phone = world.Get<engine::Phone>();
    phone.Load(
        engine::Json::Parse(
            R"({"answers": {"isSimulator": 1}, "model": "Meizu PRO 7 Plus", "platform": "iphone", "version": "3.2"})",
            "t"),
        "t");
    EXPECT_TRUE(PUtil::chickIsInSimulator());
    EXPECT_TRUE(PUtil::chickIsInSimulator());
    EXPECT_EQ(phone.Calls().size(), 1u);
    EXPECT_TRUE(PUtil::isApplePlatform());
    EXPECT_EQ(PUtil::GetClientVertion(), "3.2");
    EXPECT_TRUE(PUtil::isOpenAmplify());
    auto routine = PUtil::InitCommonCfg();
    EXPECT_TRUE(routine.Step());
    EXPECT_FALSE(PUtil::isOpenAmplify());
    EXPECT_FALSE(routine.Step());
    PUtil::GameRestart(5);
    EXPECT_EQ(phone.Calls().back().method, "RestartApp");
    EXPECT_EQ(PUtil::getHandleSuffixStrInIOS("a.b", "png") + PUtil::getHandleSuffixStrInIOS("a.", "png") +
                  PUtil::getHandleSuffixStrInIOS("a", "png"),
              "a.ba..pnga.png");
}

TEST_F(PUtilTest, ScriptsReadAndWriteTheState) {
    engine::Interpreter lua;
    auto results = lua.DoString(R"(
        local u = ZQ.Utility.PUtil
        u.apkVersion = "1.2.3"; u.preUpdateLua = {"a", "b"}; u.resVersion = 7
        local before = u.vrak_openid
        u.vrak_openid = "me"; u.flag = nil
        local config = ZQ.Utility.MyConfig(); config.debugToolState = 1; u.myConfigInfo = config
        local told; u.CheckResourceTypeNeedUpdate("", function(yes) told = yes end)
        return before == nil, u.isDebugServer(), told, u.Format("{0}|{1:F1}|{2}", 1, 2.25, true), u.Format("{1}{0}", {"a", "b"}), u.StringBuilder(1, "x", 0.5))");
    EXPECT_THAT(results, ElementsAre(true, true, true, "1|2.3|True", "ba", "1x0.5"));
    EXPECT_EQ(PUtil::apkVersion, "1.2.3");
    EXPECT_THAT(PUtil::preUpdateLua, ElementsAre("a", "b"));
    EXPECT_EQ(PUtil::vrak_openid, "me");
    PUtil::preUpdateLua.clear(), PUtil::vrak_openid.reset(), PUtil::resVersion = 0;
}

TEST_F(PUtilTest, FilesAndFolders) {
    const std::string at = engine::TheFolders().data + "/f";
    EXPECT_FALSE(PUtil::CheckDirectory(at, false));
    EXPECT_FALSE(PUtil::CheckDirectory(at, true));
    EXPECT_TRUE(PUtil::CheckDirectory(at, true));
    EXPECT_EQ(PUtil::GetFileSize(at + "/none"), 0);
    EXPECT_EQ(PUtil::LoadStringFromFile(at + "/none"), std::nullopt);
    PUtil::SaveStringToFile(at + "/a.txt", "中文");
    PUtil::AppendStringToFile(at + "/a.txt", "!");
    EXPECT_EQ(PUtil::LoadStringFromFile(at + "/a.txt"), "中文!");
    EXPECT_EQ(PUtil::GetFileSize(at + "/a.txt"), 7);
    PUtil::SaveBytesToFile(at + "/new/b.bin", std::string_view("\0\1", 2), false);
    EXPECT_FALSE(PUtil::CheckFileExit(at + "/new/b.bin"));
    EXPECT_THAT(log, HasSubstr("Save file " + at + "/new/b.bin Error!"));
    PUtil::SaveBytesToFile(at + "/new/b.bin", std::string_view("\0\1", 2), true);
    EXPECT_EQ(PUtil::GetFileSize(at + "/new/b.bin"), 2);
    EXPECT_ANY_THROW(PUtil::AppendStringToFile(at + "/missing/c", "x"));
    EXPECT_EQ(PUtil::GetExactPathName(at + "/new/b.bin"), at + "/new/b.bin");
    EXPECT_EQ(PUtil::GetExactPathName("/No/Such/Path"), "/No/Such/Path");

    std::filesystem::create_directory_symlink(at, at + "/new/round");
    std::vector<std::string> files;
    PUtil::GetFilesRecursion(at, files);
    EXPECT_THAT(files, ElementsAre(at + "/a.txt", at + "/new/b.bin"));
    EXPECT_ANY_THROW(PUtil::GetFilesRecursion(at + "/none", files));
    EXPECT_ANY_THROW(PUtil::GetTestPicAllName());
    const std::string pictures = engine::TheFolders().package + "/bundles/gui/images/test_pic/";
    for (auto name : {"a.png", "a.png.meta", "b.c.png"}) engine::WriteFile(pictures + name, "");
    EXPECT_THAT(PUtil::GetTestPicAllName(), ElementsAre("a", "b"));
}

TEST_F(PUtilTest, NamesAndKindsOfPaths) {
    for (auto& [path, name] : std::vector<std::pair<std::string, std::string>>{
             {"a\\b\\c.txt", "c"}, {"a/b/c.txt", "a/b/c"}, {"dir.old\\file", "dir"}, {"c", "c"}, {"", ""}})
        EXPECT_EQ(PUtil::GetFileName(path), name) << path;
    for (auto& [path, kind] : std::vector<std::pair<std::string, int>>{
             {"x/gui/a", 2}, {"x/GUI/a", 0}, {"effect/prefabs/ui/level/a", 2}, {"level/a", 1}, {"a", 0}})
        EXPECT_EQ(PUtil::GetAssetType(path), kind) << path;
}

TEST_F(PUtilTest, TextCodecs) {
    EXPECT_EQ(PUtil::UrlEncode("A\n/\xC3\xBF"), "%41%0a%2f%c3%bf");
    EXPECT_GT(std::stoll(PUtil::Guid()), 0);
    EXPECT_NE(PUtil::Guid(), PUtil::Guid());
    std::string text = "中文 text";
    for (int i = 0; i < 1000; ++i) text += std::to_string(i);
    for (auto key : {"", "k", "a longer key"}) {
        EXPECT_EQ(PUtil::SimpleDecodeString(PUtil::SimpleEncodeString(text, key), key), text);
        EXPECT_EQ(PUtil::SimpleDecodeString(PUtil::SimpleEncodeString("", key), key), "");
    }
    EXPECT_ANY_THROW(PUtil::SimpleDecodeString(PUtil::SimpleEncodeString(text, "a"), "b"));
    EXPECT_ANY_THROW(PUtil::SimpleDecodeString("no base64!", ""));
    EXPECT_EQ(PUtil::SimpleDecodeString("eJzLSM3JyQcABiwCFQ==", ""), "hello");  // as another zlib writes it
    EXPECT_EQ(PUtil::switch_ForFiles(Utils::Compress("abc")), "abc");

    std::string scrambled;
    size_t pick = 0;
    for (char c : std::string("http://a0.b:80/[\"x\",9]"))
        for (auto& [character, standIns] : ClientSettings::Get().scramble)
            if (character[0] == c) engine::AppendCodePoint(scrambled, standIns[pick++ % 4]);
    log.clear();
    EXPECT_EQ(PUtil::checkData(scrambled), "http://a0.b:80/[\"x\",9]");
    EXPECT_EQ(PUtil::checkData("Plain-文"), "Plain-文");
    EXPECT_EQ(log, "");
}

}  // namespace ZQ::Utility
