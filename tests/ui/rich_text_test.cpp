/*
 * Feeds markup to a text control and checks what comes out: the laid text, the pooled images, the
 * link keys and the underline quads. Build ties the control's atlas, sprite and click callbacks to
 * lists in the fixture, and must run first, as the helpers go through the pointers it sets. Laid
 * sets a text and runs a frame, after which Shown, Click and the spied mesh tell the result.
 */
#include "ui/controls/rich_text.h"

#include <chrono>

#include "engine/script/describe.h"
#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

/// Keeps the mesh of the graphic beside it.
struct MeshSpy : MeshEffect {
    std::vector<UiVertex> vertices;
    void ModifyMesh(UiMesh& mesh) override { vertices.assign(mesh.Vertices().begin(), mesh.Vertices().end()); }
};
DESCRIBE(MeshSpy) {
    type.Base<MeshEffect>();
}

struct RichTextTest : InterfaceTest {
    RichText* text = nullptr;
    MeshSpy* spy = nullptr;
    std::vector<std::string> atlases, lookups, clicks;
    std::string missing = "?";

    // The callbacks write to this fixture's vectors, which are gone once the base destructor runs,
    // so the object has to be destroyed here. A test may have destroyed it already, hence the
    // check.
    ~RichTextTest() override {  // it still speaks of its atlases
        if (SceneObject* object = root->Find("rich")) DestroyNow(object);
    }
    void Build(float width = 400) {
        SceneObject* object = Box("rich", {100, 100, width, 200});
        text = object->AddComponent<RichText>();
        spy = object->AddComponent<MeshSpy>();
        text->SetFont(ChineseFont());
        text->SetFontSize(20);
        text->customAddAtlas = [this](RichText::Atlas atlas) { atlases.push_back("+" + atlas.value_or("-")); };
        text->customClearAtlas = [this](RichText::Atlas atlas) { atlases.push_back("~" + atlas.value_or("-")); };
        text->customGetSprite = [this](std::string name, RichText::Atlas atlas) -> Sprite* {
            lookups.push_back(atlas.value_or("") + "/" + name);
            if (name == missing) return nullptr;
            auto* sprite = new Sprite;
            sprite->name = name;
            return sprite;
        };
        text->onHrefClick.Add([this](std::string key) { clicks.push_back(key); });
    }
    std::string Laid(const std::string& markup) {
        text->SetText(markup);
        Frame();
        return FromUtf16(text->Generator().Text());
    }
    // A surplus image stays in the pool with a scale of zero, which is what counts as hidden here;
    // "none" is a visible image without a sprite.
    std::vector<std::string> Shown() {
        std::vector<std::string> images;
        for (Image* image : text->GetImagesPool()) {
            vec2 size = image->Rectangle().Size();
            images.push_back(
                image->GetTransform().LocalScale().x == 0
                    ? "hidden"
                    : Print("{} {}x{}", image->GetSprite() ? image->GetSprite()->name : "none", size.x, size.y));
        }
        return images;
    }
    /// The middle of a visible character, on the screen.
    vec2 On(const std::string& character) {
        // The index counts tags left in the laid text too, and find takes the first match. Each
        // character has four vertices, of which 0 and 2 are opposite corners.
        auto laid = text->Generator().Text();
        size_t i = laid.find(ToUtf16(character));
        auto vertices = text->Generator().Vertices();
        vec3 middle = (vertices[i * 4].position + vertices[i * 4 + 2].position) * 0.5f;
        return vec2(text->GetTransform().PointToWorld(middle));
    }
    // A tap beside the links is expected to report an empty key once; no call at all would give "0
    // clicks" and fail.
    std::string Click(const std::string& character) {
        clicks.clear();
        Tap(On(character));
        return clicks.size() == 1 ? clicks[0] : Print("{} clicks", clicks.size());
    }
};

TEST_F(RichTextTest, PicturesStandOnTheirPlaceholders) {
    Build();
    // After the name come frames, size and width factor: 10:3^30^1.5 gives a height of 30 and a
    // width of 30 * 1.5 = 45. An empty size falls back to the font's 20, so face^^2 is 40x20.
    EXPECT_EQ(Laid("a<#emoji/10:3^30^1.5>b<#face^^2><#atlas/>"),
              "a<quad name=emoji/10:3 size=30 width=1.5 />b<quad name=face size=20 width=2 /><quad name=atlas/ size=20 "
              "width=1 />");
    EXPECT_THAT(Shown(), ElementsAre("10 45x30", "face 40x20", "hidden"));
    lookups.resize(5);  // animated ones are looked up again whenever the mesh is
    EXPECT_THAT(lookups, ElementsAre("emoji/10", "emoji/11", "emoji/12", "/face", "atlas/"));
    EXPECT_THAT(atlases, ElementsAre("+emoji", "+-", "+atlas"));
    // Between its neighbours in the line.
    Image* first = text->GetImagesPool()[0];
    vec2 place(first->GetTransform().Position());
    EXPECT_GT(place.x - 22.5f, On("a").x);
    EXPECT_LT(place.x + 22.5f, On("b").x);

    std::vector<std::string> frames;
    for (int i = 0; i < 8; ++i) {
        Frame(0.05);
        // Only changes are kept, so the list shows the three pictures starting over after 12,
        // however many frames each one stays.
        if (frames.empty() || frames.back() != first->GetSprite()->name) frames.push_back(first->GetSprite()->name);
    }
    EXPECT_THAT(frames, ElementsAre("10", "11", "12", "10", "11"));

    // The pool grows to five and does not shrink for the shorter text; the three left over are
    // hidden.
    Laid("<#1> <#2> <#3> <#4> <#5>"), Laid("<#1> <#2>");
    EXPECT_THAT(Shown(), ElementsAre("1 20x20", "2 20x20", "hidden", "hidden", "hidden"));
    missing = "7";
    // A missing sprite leaves its image in place, while a size that is no number gives no picture.
    Laid("<#7> <#x^1*2>");
    EXPECT_THAT(Shown(), ElementsAre("none 20x20", "hidden", "hidden", "hidden", "hidden"));
    lookups.clear();
    // No frame runs here, so the count is that of SetText alone: the huge frame number is cut to
    // 64 lookups.
    text->SetText("<#1:999999999>");
    EXPECT_EQ(lookups.size(), 64u) << "other players write these texts";

    // Pictures on lines that no longer fit are not seen.
    text->Rectangle().SetSize({400, 30});
    Laid("a\nb\n<#8>");
    EXPECT_EQ(Shown()[0], "hidden");
    text->Rectangle().SetSize({400, 200});
    Frame();
    EXPECT_EQ(Shown()[0], "8 20x20");

    atlases.clear();
    DestroyNow(&text->Owner());
    EXPECT_THAT(atlases, ElementsAre("~emoji", "~-", "~atlas"));
}

TEST_F(RichTextTest, LinksAreHitWhereTheyAreSeen) {
    Build(100);  // five characters a line
    EXPECT_EQ(Laid("你 好<uline color=red>下划</uline>线<a=item_1><color=blue>长剑和弓</color></a>后<a=2>末</a>"),
              "你 好下划线<color=blue>长剑和弓</color>后末");
    Save("rich_text_links");
    struct Case {
        const char *character, *key;
    };
    for (auto [character, key] : {Case{"你", ""},
                                  {"划", ""},
                                  {"线", ""},
                                  {"长", "item_1"},
                                  {"剑", "item_1"},
                                  {"和", "item_1"},
                                  {"弓", "item_1"},
                                  {"后", ""},
                                  {"末", "2"}})
        EXPECT_EQ(Click(character), key) << character;
    Laid("<a=y><uline>g,j</uline>x</a>");
    for (const char* character : {"g", "j", "x"}) EXPECT_EQ(Click(character), "y") << character;
}

TEST_F(RichTextTest, UnderlinesRunBelowTheirText) {
    Build(100);
    size_t before = 0;
    auto lines = [&](const std::string& markup) {  // rows of underscores: left, right, colour
        // Each UTF-16 unit of the laid text has four vertices; what the mesh holds beyond them is
        // underline.
        before = size_t(ToUtf16(Laid(markup)).size()) * 4;
        std::vector<std::string> rows;
        float y = 1e9f;
        for (size_t v = before; v < spy->vertices.size(); v += 4) {
            const UiVertex* quad = &spy->vertices[v];
            if (quad[0].position.y != y)
                rows.push_back(
                    Print("{} {} {} {}", quad[0].color.r, quad[0].color.g, quad[0].color.b, quad[0].color.a));
            y = quad[0].position.y;
        }
        return rows;
    };
    EXPECT_THAT(lines("普通"), IsEmpty());
    EXPECT_THAT(lines("<uline color=#00FF00>下划</uline>线"), ElementsAre("0 255 0 255"));
    auto glyphs = text->Generator().Vertices();
    EXPECT_FLOAT_EQ(spy->vertices[before].position.x, glyphs[3].position.x);
    // The same term is added on both sides, so this compares the underline's right end with the
    // right edge of the second character.
    EXPECT_FLOAT_EQ(spy->vertices.back().position.x + spy->vertices[spy->vertices.size() - 2].position.x,
                    spy->vertices.back().position.x + glyphs[5].position.x);
    EXPECT_LE(spy->vertices[before].position.y, glyphs[3].position.y);
    // At five characters a line the six underlined ones split into four and two, which makes two
    // rows.
    EXPECT_THAT(lines("字<uline>一二三四五六</uline>"), ElementsAre("255 255 255 255", "255 255 255 255"));
    EXPECT_THAT(lines("一二三四五<uline color=#GG0000>六</uline>"), ElementsAre("255 255 255 255"));

    struct Color_ {
        const char* text;
        std::optional<glm::u8vec4> color;
    };
    // "Red" is not taken as a name: the letters after the first are read as hex, 0xED = 237, and
    // the channels without digits become 255.
    for (auto& [name, color] : std::vector<Color_>{{"yellow", {{255, 235, 4, 255}}},
                                                   {"#FF8000", {{255, 128, 0, 255}}},
                                                   {"#FF800080", {{255, 128, 0, 128}}},
                                                   {"Red", {{237, 255, 255, 255}}},
                                                   {"#1", {}},
                                                   {"", {}}})
        EXPECT_EQ(RichText::HexToColor(name), color) << name;
}

TEST_F(RichTextTest, TagsThatAreOnlyOpenedCostNoTime) {
    Build();
    auto start = std::chrono::steady_clock::now();
    // 60000 openings of "<uline>" are 420000 characters; a search to the end from each would take
    // some 12 billion steps.
    for (const char* tag : {"<uline>", "<a=k>", "<#"}) {
        std::string many;
        for (int i = 0; i < 60000; ++i) many += tag;
        text->SetText(many);
    }
    text->SetText("");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10)) << "each one looks through the rest";
}

TEST_F(RichTextTest, ACallbackMaySetTheTextAnew) {
    Build();
    text->customGetSprite = [this](std::string name, RichText::Atlas) -> Sprite* {
        // Only "old" sets the text, so the nested call comes to an end. The outer one must then
        // give up, or "other" and "third" would add images.
        if (name == "old") text->SetText("<#new> <#more>");
        auto* sprite = new Sprite;
        sprite->name = name;
        return sprite;
    };
    Laid("<#old> <#other> <#third>");
    EXPECT_EQ(text->GetText(), "<#new> <#more>");
    EXPECT_THAT(Shown(), ElementsAre("new 20x20", "more 20x20"));
}
