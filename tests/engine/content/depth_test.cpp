// Content that nests or refers to itself deeper than any person would write.
#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/content_files.h"
#include "engine/scene/template.h"

namespace engine {

// Keeps the log off the console and collects the lines above Info for the tests to compare. The
// destructor undoes both, since the console setting would otherwise outlast the test.
class DeepContent : public testing::Test {
protected:
    DeepContent() {
        LogToConsole(false);
        listener = AddLogListener([this](const LogLine& line) {
            if (line.level != LogLevel::Info) lines.push_back(line.text);
        });
    }
    ~DeepContent() override {
        RemoveLogListener(listener);
        LogToConsole(true);
    }
    TestFolder folder;
    std::vector<std::string> lines;
    int listener;
};

TEST_F(DeepContent, LongChainsOfReferences) {
    BundleWriter writer;
    std::string error;
    // Each text refers to the next, and the last one to a "100000" that doesn't exist. A loader
    // that called itself once for each reference would be nested 100000 calls deep.
    constexpr int count = 100000;
    for (int i = 0; i < count; ++i) {
        std::string name = std::to_string(i), next = std::to_string(i + 1);
        writer.Add(name, name + ".txt", "text", BytesOf("x"), {{"", next, "text"}});
    }
    ASSERT_TRUE(writer.Write(folder / "a.bundle", error));
    World world;
    Bundle* bundle = Bundle::Open(folder / "a.bundle");
    auto load = bundle->LoadAsync("0", TypeFor<Asset>());
    EXPECT_TRUE(load->GetAsset());
}

TEST_F(DeepContent, LongChainsOfTemplates) {
    BundleWriter writer;
    std::string error;
    constexpr int count = 5000;
    for (int i = 0; i < count; ++i) {
        std::string name = std::to_string(i),
                    text = R"({"name": "x", "children": [{"template": "a/)" + std::to_string(i + 1) + R"(.prefab"}]})";
        writer.Add(name, "a/" + name + ".prefab", "template", BytesOf(text));
    }
    ASSERT_TRUE(writer.Write(folder / "a.bundle", error));
    World world;
    // The outermost template still loads, though the chain below it is cut.
    EXPECT_TRUE(Bundle::Open(folder / "a.bundle")->Load<Template>("0"));
    // Templates 0 to 64 make 65 nested assets, so 64 is the last to be read, and both lines name
    // it.
    EXPECT_THAT(lines, testing::ElementsAre(testing::HasSubstr("a/64.prefab is the last of 65 assets"),
                                            testing::HasSubstr("a/64.prefab")));
}

TEST_F(DeepContent, LongChainsOfBones) {
    std::string nodes;
    // Each node's parent is the one before it: the first has -1, which means none, and no comma in
    // front; the third has 1.
    for (int i = 0; i < 50000; ++i) nodes += Print("{}{\"name\": \"x\", \"parent\": {}}", i ? "," : "", i - 1);
    BundleWriter writer;
    std::string error;
    writer.Add("snake", "a/snake.glb", "model", BytesOf("{\"nodes\": [" + nodes + "]}"));
    ASSERT_TRUE(writer.Write(folder / "a.bundle", error));
    World world;
    auto* snake = Bundle::Open(folder / "a.bundle")->Load<Template>("snake");
    ASSERT_TRUE(snake);
    EXPECT_EQ(snake->Root()->name, "missing template");
    EXPECT_THAT(lines, testing::ElementsAre(testing::HasSubstr("more than 250 deep")));
}
}  // namespace engine
