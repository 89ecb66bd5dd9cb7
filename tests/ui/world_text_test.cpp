#include "engine/base/text.h"
#include "engine/graphics/sprite_renderer.h"
#include "engine/ui/interface_test.h"
#include "ui/world_text/fill_sprites.h"
#include "ui/world_text/multi_label.h"
#include "ui/world_text/sprite_damage_label.h"

using namespace engine;
using testing::ElementsAre;

TEST(BetterList, KeepsItsStoreForTheNextFill) {
    CSBetterList<int> list;
    for (int i : {3, 1, 2}) list.Add(i);
    list.Clear();
    list.Add(7);
    EXPECT_EQ(list.Count(), 1);
    EXPECT_EQ(list[1], 1) << "of the first fill";
    EXPECT_EQ(list.GetUselessData(), 1);
    EXPECT_THROW(list[3], std::out_of_range);
    EXPECT_THROW(list[-1], std::out_of_range);
    list.Insert(0, std::vector{5, 6});
    list.Insert(-1, 9);
    EXPECT_THAT(std::vector(list.buffer.begin(), list.buffer.begin() + list.size), ElementsAre(5, 6, 7, 9));
    EXPECT_TRUE(list.RemoveWithNotSetDefault(6));
    EXPECT_EQ(list.GetUselessData(), 6);
    EXPECT_TRUE(list.Remove(5));
    EXPECT_EQ(list.GetUselessData(), 0);
    EXPECT_FALSE(list.Remove(5));
    for (int i : {4, 8, 1}) list.Add(i);
    list.Sort([](int a, int b) { return a - b; });
    list.MoveToFront(4);
    EXPECT_THAT(std::vector(list.buffer.begin(), list.buffer.begin() + list.size), ElementsAre(9, 1, 4, 7, 8));
    CSBetterList<int> some;
    EXPECT_EQ(list.GetRange(-2, 4, some).Count(), 2);
    int seen = 0;
    for (int i : list) seen += i ? 1 : 0, list.RemoveRange(1);
    EXPECT_EQ(seen, 1) << "a list cut short ends the walk";
    list.Clear(), list.Trim();
    EXPECT_EQ(list.Pop(), 0);
}

struct WorldTextTest : InterfaceTest {
    Font* font = ChineseFont();
    CSLabel* Label(const std::string& text) {
        auto* label = world.NewObject("label")->AddComponent<CSLabel>();
        label->font = font, label->mfontSize = 32;
        label->SetText(text);
        return label;
    }
    static const MeshData& MeshOf(Component& label) {
        return label.Owner().GetComponent<MeshRenderer>()->GetMesh()->data;
    }
};

TEST_F(WorldTextTest, AnOutlineLiesBehindItsText) {
    CSLabel* label = Label("ab<color=#ff8000>one</color>c");
    label->SetIsoutLine(true), label->SetOutlineDelta({2, 1}), label->SetOutColor({0, 0, 0, 1});
    Frame();
    const MeshData& mesh = MeshOf(*label);
    ASSERT_EQ(mesh.positions.size(), 60u);
    EXPECT_EQ(mesh.indices.size(), 90u);
    EXPECT_EQ(mesh.colours[47], vec4(0, 0, 0, 1));
    EXPECT_EQ(mesh.colours[48], vec4(1, 128 / 255.0f, 0, 1));
    EXPECT_EQ(vec2(mesh.positions[0]) - vec2(mesh.positions[48]), vec2(2, 1));

    label->SetIsoutLine(false), label->SetText("A\\nBB");
    label->anchor = 1;
    Frame();
    ASSERT_EQ(mesh.positions.size(), 12u);
    EXPECT_EQ(label->row, 2);
    EXPECT_EQ(mesh.positions[0].y - mesh.positions[4].y, label->rowHeight) << "rows go down";
    CSLabel* copy = Instantiate(label->Owner())->GetComponent<CSLabel>();
    copy->SetText("longer");
    Frame();
    EXPECT_EQ(mesh.positions.size(), 12u) << "a copy has a mesh of its own";
}

TEST_F(WorldTextTest, FollowsItsFontsTexture) {
    font->Glyphs().atlasLimit = 512;
    std::vector<CSLabel*> labels;
    for (int i = 0; i < 40; ++i) labels.push_back(Label("x"));
    // 4,000 characters in all, of which the texture holds little more than one screen.
    constexpr int length = 4;
    for (int screen = 0; screen < 25; ++screen) {
        for (size_t i = 0; i < labels.size(); ++i) {
            std::string text;
            for (int c = 0; c < length; ++c)
                AppendCodePoint(text, char32_t(0x4e00 + (screen * int(labels.size()) + int(i)) * length + c));
            labels[i]->SetText(text);
        }
        Frame();
        for (CSLabel* label : labels) {
            for (size_t at = 0, quad = 0; quad < length; ++quad) {
                const Glyph& glyph = font->Glyphs().Get(NextCodePoint(label->mRealText, at), 32);
                ASSERT_TRUE(glyph.drawn) << label->mRealText;
                ASSERT_EQ(MeshOf(*label).uv0[quad * 4], glyph.TopLeft()) << label->mRealText << " on screen " << screen;
            }
        }
    }
}

TEST_F(WorldTextTest, LinesAreCopiesOfOneLabel) {
    CSLabel* line = Label("");
    auto* text = world.NewObject("text")->AddComponent<CSMultiLabel>();
    text->template_ = line;
    text->SetText("one\ntwo\nthree");
    ASSERT_EQ(text->labelList.size(), 3u);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(text->labelList[size_t(i)]->GetTransform().LocalPosition().y, float(20 - 20 * i));
    DestroyNow(&text->labelList[0]->Owner());
    text->SetText("alone");
    EXPECT_EQ(text->labelList[0]->GetTransform().LocalPosition().y, 10);
    EXPECT_EQ(text->labelList[2]->Text(), "") << "kept for the next text";

    text->SetText("wolves\nahead");
    auto* copy = Instantiate(text->Owner())->GetComponent<CSMultiLabel>();
    copy->SetText("all is\nwell");
    Frame();
    std::vector<std::string> shown;
    for (CSLabel* label : copy->Owner().GetComponentsBelow<CSLabel>())
        if (!label->Text().empty()) shown.push_back(label->Text());
    EXPECT_THAT(shown, testing::UnorderedElementsAre("all is", "well")) << "and nothing of the original";
}

TEST_F(WorldTextTest, ANumberFliesAndGoesBackToItsPool) {
    auto* atlas = new CSSpriteAtlasChar;
    atlas->picture = Texture::Make(30, 10), atlas->characters = "123", atlas->pixelsPerUnit = 1;
    atlas->picture->name = "digits";
    auto* styles = new CSDamageStyleConfig;
    styles->styles.push_back({.atlas = atlas,
                              .AlphaCurve = Curve::Line(0, 1, 1, 0),
                              .ScaleCurve = Curve::Constant(2),
                              .MoveCurve = Curve::Line(0, 0, 1, 100),
                              .InitScale = 1,
                              .DurationTime = 1});
    auto* label = world.NewObject("number")->AddComponent<CSSpriteDamageLabel>();
    label->mat = Material::Make("UI/DamageText"), label->style = styles, label->mAnchor = 0, label->spaceX = 2;
    int back = 0;
    auto before =
        std::exchange(CSSpriteDamageLabel::Recycle, [&](SceneObject* object) { ++back, object->SetActive(false); });
    label->StartPlay(1, "9", vec3(0), 1, 0, 1, 0);
    EXPECT_FALSE(label->playing) << "there is no such style";
    label->StartPlay(0, "1?23", vec3(0, 1, 0), 1, 0.5f, 1, 0);
    Frame();
    EXPECT_EQ(label->totalWidth, 34);
    const MeshData& mesh = MeshOf(*label);
    EXPECT_EQ(mesh.positions[0], vec3(-17, 5, 0));
    EXPECT_EQ(mesh.positions[4], mesh.positions[7]) << "what has no picture shows nothing";
    for (int i = 0; i < 12; ++i) Frame();
    EXPECT_NEAR(label->GetTransform().LocalPosition().y, 1.24f, 0.03f);
    EXPECT_EQ(label->GetTransform().LocalScale(), vec3(2));
    for (int i = 0; i < 30; ++i) Frame();
    EXPECT_EQ(back, 1) << "half a second earlier than its style says";
    CSSpriteDamageLabel::Recycle = before;
}

TEST_F(WorldTextTest, BarsKeepTheirLeftEdge) {
    auto* object = world.NewObject("bar");
    auto* sprite = object->AddComponent<SpriteRenderer>();
    auto* bar = object->AddComponent<CSSpriteRenderFill>();
    EXPECT_TRUE(sprite->Tiled());
    bar->originSize = {2, 0.2f};
    bar->SetFillAmount(0.5f);
    EXPECT_EQ(sprite->Size(), vec2(1, 0.2f));
    EXPECT_EQ(object->GetTransform().LocalPosition().x, -0.5f);

    auto* cut = world.NewObject("cut")->AddComponent<CSFillSprite>();
    cut->mat = Material::Make("UI/Default"), cut->mPicture = Texture::Make(128, 16);
    cut->SetFillAmount(0.25f);
    EXPECT_EQ(MeshOf(*cut).positions[2], vec3(32, 16, 0));
    EXPECT_EQ(MeshOf(*cut).uv0[2], vec2(0.25f, 1));
}
