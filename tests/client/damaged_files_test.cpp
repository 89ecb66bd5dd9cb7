#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "engine/phone/phone.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "support/temporary_folder.h"

/// Files of the sample game with random damage: whatever is left of them, the client goes on.
/// More of them: build/test/test_client --gtest_filter='Damaged*' --gtest_shuffle --gtest_repeat=100
namespace engine {

static const char* const damagedValues[] = {"null",       "-1",   "1e308", "-1e-308", "99999999999999999999",
                                            "2147483648", "\"\"", "{}",    "[]",      "true",
                                            "\"../..\"",  "[1]"};

/// Where a value of the JSON text begins and ends, roughly: what stands between two marks.
static std::pair<size_t, size_t> AnyPiece(const std::string& text, std::mt19937& random) {
    size_t at = random() % (text.size() + 1), begin = text.find_first_of(":,[", at);
    if (begin == std::string::npos) return {at, at};
    return {begin + 1, std::min(text.find_first_of(",]}", begin + 1), text.size())};
}
static std::string Damaged(std::string text, std::mt19937& random) {
    for (unsigned faults = 1 + random() % 3; faults > 0; --faults) {
        auto [begin, end] = AnyPiece(text, random);
        auto [from, till] = AnyPiece(text, random);
        switch (random() % 8) {
            case 0:
                text.resize(random() % (text.size() + 1));
                break;  // cut off
            case 1:
                if (!text.empty()) text[random() % text.size()] = char(random());
                break;
            case 2:
                text.erase(begin, end - begin);
                break;
            case 3:
                text.insert(begin, text.substr(from, till - from));
                break;
            case 4:
                text.replace(begin, end - begin, text.substr(from, till - from));
                break;
            default:
                text.replace(begin, end - begin, damagedValues[random() % std::size(damagedValues)]);
        }
    }
    return text;
}

struct DamagedFiles : testing::Test {
    std::mt19937 random{unsigned(1 + testing::UnitTest::GetInstance()->random_seed())};
    size_t complaints = 0;
    int listener = AddLogListener([this](const LogLine& line) { complaints += line.level != LogLevel::Info; });
    DamagedFiles() { LogToConsole(false); }
    ~DamagedFiles() override {
        RemoveLogListener(listener);
        LogToConsole(true);
    }
    template <class F>
    void Each(const std::string& folder, const std::string& ending, int count, F&& use) {
        std::vector<std::string> files = ListFiles(folder);
        std::erase_if(files, [&](auto& file) { return !file.ends_with(ending); });
        ASSERT_FALSE(files.empty()) << folder;
        for (int i = 0; i < count; ++i) {
            const std::string& file = files[size_t(i) % files.size()];
            std::string text = Damaged(ReadFile(folder + "/" + file).value_or(""), random);
            WriteFile("build/damaged.json", text, false);  // what it was, after a crash
            use(file, text);
        }
    }
};

TEST_F(DamagedFiles, TemplatesAndScenesLoadWhatIsLeft) {
    Each("content", ".prefab", 300, [&](const std::string& file, const std::string& text) {
        World world;
        int frames = 0;
        world.At(Stage::AfterFrame, [&] { ++frames; });
        std::vector<Ref<Template>> parts;
        world.findAsset = [&](const std::string& path, const Type& wanted) -> Object* {
            auto part = wanted.IsA(TypeFor<Template>()) ? ReadFile("content/" + path) : std::nullopt;
            if (!part && wanted.IsA(TypeFor<Template>())) part = ReadFile("base/" + path);
            if (!part) return nullptr;
            parts.push_back(Template::FromJson(world, Json::Parse(*part, path, JsonRules::Written), path));
            return parts.back().Get();
        };
        size_t before = complaints;
        try {
            Template* made = Template::FromJson(world, Json::Parse(text, file, JsonRules::Written), file);
            Instantiate(*made->Root(), world.NewObject("canvas", nullptr, true));
            parts.push_back(made);
        } catch (const JsonError&) {
        }
        EXPECT_LE(complaints - before, 300u);
        world.Frame(0.02), world.Frame(0.02);
        EXPECT_EQ(frames, 2);
        for (auto& part : parts) DestroyNow(part.Get());
    });
    struct OneScene : SceneSource {
        std::string text;
        Ptr<SceneRead> Read(const std::string& name) override { return SceneFromText(text, name); }
        bool Has(const std::string&) override { return true; }
    };
    Each("base/scenes", ".scene", 200, [&](const std::string&, const std::string& text) {
        World world;
        auto source = std::make_shared<OneScene>();
        source->text =
            Replace(Replace(text, "ZQ.Utility.Init", "engine.Camera"), "SplashVideo", "engine.Text");  // no launch
        world.AddSceneSource(source);
        auto load = world.LoadScene("one");
        world.Frame(0.02), world.Frame(0.02);
        EXPECT_TRUE(load->Done());
    });
}

TEST_F(DamagedFiles, SettingsAndPreferencesKeepWhatIsLeft) {
    TemporaryFolder folder;
    const std::string file = folder.path + "/preferences.json";
    {
        Preferences store;
        store.Open(file);
        store.Set("number", 7), store.Set("fraction", 1.5f), store.Set("text", "a text"),
            store.Set("bytes", std::string_view("\xFF\xFE", 2));
        store.Save();
    }
    const std::string whole = ReadFile(file).value();
    for (int i = 0; i < 500; ++i) {
        std::string text = Damaged(whole, random);
        WriteFile(file, text, false);
        size_t before = complaints;
        Preferences store;
        store.Open(file);
        EXPECT_LE(complaints - before, 1u) << text;  // one line, whatever is wrong
        store.Set("number", i);
        EXPECT_TRUE(store.Save());
        store.Open(file);
        EXPECT_EQ(store.Int("number"), i);
    }
    Each("tests/play", ".phone.json", 300, [&](const std::string& name, const std::string& text) {
        World world;
        Phone& phone = world.Get<Phone>();
        try {
            phone.Load(Json::Parse(text, name, JsonRules::Written), name);
        } catch (const JsonError&) {
        }
        phone.Call("SDKLogin");
        world.Frame(0.1), world.Frame(100);
    });
    const std::string settings =
        R"({"settingsFile": {"key": "Tq7wXb2LmZ4cRv9P", "vector": "x"}, "fileNames": {"from": "abc", "to": "cba"},
        "scramble": {"0": "ĀāĂă", "1": "Ąą"}, "scripts": {"allowByteCode": false}, "network": {"clientPrivateKey": "a", "serverPublicKey": "b"}})";
    for (int i = 0; i < 300; ++i) {
        try {
            auto read =
                ZQ::Utility::ClientSettings::Read(Json::Parse(Damaged(settings, random), "s", JsonRules::Written), "s");
            EXPECT_EQ(read.aesKey.size() + read.aesIv.size(), 32u);
        } catch (const JsonError&) {
        }
    }
}
}  // namespace engine
