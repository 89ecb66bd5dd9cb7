/*
 * Checks text effects either by handing small meshes straight to ModifyMesh and reading vertex
 * colours, or by letting frames pass and reading positions and pixels. Gradients and burning work
 * on the mesh from Quad. The rolling and scrolling texts use Line and AtCorner, which give a text
 * that does not wrap and a content box whose x starts at 0 and goes negative as the text moves
 * left. Those tests depend on the number and length of their frames.
 */
#include "ui/controls/text_effects.h"

#include "engine/scene/template.h"
#include "engine/ui/interface_test.h"
#include "ui/controls/roll_text.h"

using namespace engine;
using testing::ElementsAre;

struct TextEffectsTest : InterfaceTest {
    static std::vector<int> Colour(const UiMesh& mesh, int i) {
        auto c = mesh.Get(i).color;
        return {c.r, c.g, c.b, c.a};
    }
    static UiMesh Quad(float left, float right) {
        UiMesh mesh;
        // Vertex 0 is the upper left, 1 the upper right, then round to the lower left; the colour
        // and burning checks rely on this order.
        mesh.AppendQuad({{{left, 10, 0}}, {{right, 10, 0}}, {{right, -10, 0}}, {{left, -10, 0}}});
        return mesh;
    }
};

TEST_F(TextEffectsTest, Gradients) {
    Image* image = Picture("image", {0, 0, 100, 100}, {1, 1, 1, 0.5f});
    auto* gradient = image->Owner().AddComponent<GradientText>();
    gradient->SetLeftColor({1, 0, 0, 1}), gradient->SetRightColor({0, 0, 1.5f, 1});
    gradient->SetBottomColor({0, 0.5f, 0, 1});
    EXPECT_EQ(gradient->bottomColor.g, 128);  // 127.5 goes to the even neighbour
    UiMesh mesh = Quad(-50, 50);
    gradient->ModifyMesh(mesh);
    EXPECT_EQ(Colour(mesh, 0), (std::vector{255, 255, 255, 255})) << "no gradient is switched on";
    gradient->UseHorizontal = true;
    mesh = Quad(-50, 50);
    gradient->ModifyMesh(mesh);
    // Alpha comes from the image's 0.5, and 127.5 ends as 127 here. On the next vertex the right
    // colour's blue of 1.5 is capped at 255.
    EXPECT_EQ(Colour(mesh, 0), (std::vector{255, 0, 0, 127}));
    EXPECT_EQ(Colour(mesh, 1), (std::vector{0, 0, 255, 127}));
    mesh = Quad(-50, 0);
    gradient->ModifyMesh(mesh);
    mesh = Quad(10, 110);  // the range begins at 0
    gradient->ModifyMesh(mesh);
    // The left edge at 10 in a range of 0 to 110 is 10/110 of the way: red 255 * 100/110 = 231.8
    // gives 231, blue 23.2 gives 23. A range kept from the mesh before would start at -50 and give
    // another colour.
    EXPECT_EQ(Colour(mesh, 0), (std::vector{231, 0, 23, 127}));
    gradient->UseVertical = true;
    gradient->ModifyMesh(mesh);
    EXPECT_EQ(Colour(mesh, 0), (std::vector{0, 0, 0, 127}));
    // All x are equal, so the horizontal range is zero wide; the call just has to return.
    UiMesh flat = Quad(0, 0);
    gradient->ModifyMesh(flat);
}

TEST_F(TextEffectsTest, Burning) {
    auto* burning = Picture("image", {0, 0, 100, 100})->Owner().AddComponent<TextBurning>();
    auto hidden = [&] {
        // A fresh quad each time, since ModifyMesh changes the mesh it gets and burnt corners
        // would otherwise carry over.
        UiMesh mesh = Quad(0, 10);
        burning->ModifyMesh(mesh);
        std::string all;
        for (int i = 0; i < 4; ++i) all += mesh.Get(i).color.a ? '+' : '-';
        return all;
    };
    EXPECT_EQ(hidden(), "++++");
    burning->speed = 2;
    burning->PlayBurning();
    Frame(0.01);
    EXPECT_EQ(hidden(), "-+++");
    auto seen = [&] { return Screen().At(50, 50)[0] > 0; };
    EXPECT_TRUE(seen());
    for (int i = 0; i < 5; ++i) Frame(0.1);
    EXPECT_EQ(hidden(), "----");
    EXPECT_FALSE(seen()) << "it shows without a change of the graphic";
    // The run has ended, but the corners stay burnt until the component is switched off and on.
    EXPECT_FALSE(burning->burning);
    burning->SetEnabled(false), burning->SetEnabled(true);
    EXPECT_EQ(hidden(), "++++");
}

struct RollTextTest : InterfaceTest {
    Text* Line(SceneObject* object) {
        auto* text = object->AddComponent<Text>();
        text->SetFont(ChineseFont()), text->SetFontSize(20), text->SetHorizontalOverflow(HorizontalOverflow::Overflow);
        return text;
    }
    static void AtCorner(SceneObject* object) {
        RectTransform& rect = *object->Rectangle();
        rect.SetPivot({0, 1}), rect.SetAnchorMin({0, 1}), rect.SetAnchorMax({0, 1}), rect.SetAnchoredPosition(vec2(0));
    }
};

TEST_F(RollTextTest, NoticesRollWaitAndBeginAgain) {
    SceneObject* view = &Picture("view", {0, 0, 100, 30}, {0, 0, 0, 1})->Owner();
    view->SetActive(false);
    auto* scroll = view->AddComponent<ScrollView>();
    SceneObject* content = Box("content", {0, 0, 100, 30}, view);
    AtCorner(content);
    Text* text = Line(content);
    content->AddComponent<SizeFitter>();
    scroll->content = content->Rectangle(), scroll->movementType = MovementType::Unrestricted;
    auto* roll = view->AddComponent<UIRollText>();
    roll->isAutoRoll = true;
    view->SetActive(true);
    auto place = [&] { return std::round(content->Rectangle()->AnchoredPosition().x); };
    auto wait = [&](float seconds) {
        for (int i = 0; i < int(seconds * 10 + 0.5f); ++i) Frame(0.1);
        return place();
    };
    text->SetText("一二三四五六七八九十");  // 200 wide: 100 too much
    roll->SetContentFit(true);
    EXPECT_EQ(text->GetColor().a, 0);
    Frame(0.001), Frame(0.001);
    EXPECT_EQ(text->GetColor().a, 1);
    // The places fit a start after about 2 seconds at roughly 50 units a second: near -50 at 3
    // seconds, -100 by 5, back at 0 by 6.5 and on the way again by 8.5. The tolerance of 6 leaves
    // room for one frame of 0.1, which is 5 units.
    EXPECT_EQ(wait(1.8f), 0);
    EXPECT_NEAR(wait(1.2f), -50, 6);
    EXPECT_EQ(wait(2), -100);
    EXPECT_NEAR(wait(1.5f), 0, 1);
    EXPECT_LT(wait(2), -5);
    roll->SetContentFit(false);  // the same text: it rolls on
    EXPECT_LT(place(), -5);
    roll->OnUILuaHide();
    EXPECT_EQ(place(), 0);
    EXPECT_EQ(wait(5), 0);
    roll->OnUILuaShow();
    text->SetText("短");
    roll->SetContentFit(true);
    EXPECT_EQ(wait(5), 0);
    EXPECT_FALSE(scroll->horizontal);
}

TEST_F(RollTextTest, TickersGoThereAndBack) {
    SceneObject* model = Box("ticker", {0, 0, 100, 30});
    // The names matter: the copy is found below by the path Viewport/Content and then Text.
    SceneObject *viewport = Box("Viewport", {0, 0, 100, 30}, model),
                *content = Box("Content", {0, 0, 100, 30}, viewport), *inner = Box("Text", {0, 0, 100, 30}, content);
    AtCorner(content);
    Line(inner);
    Text* text = Line(Box("line", {100, 100, 100, 30}));
    auto* ticker = text->Owner().AddComponent<UIScrollText>();
    ticker->go = model;
    text->SetText("短");
    Frame(), Frame();
    EXPECT_TRUE(text->Enabled());
    text->SetText("一二三四五六七八九十");
    Frame();
    EXPECT_FALSE(text->Enabled());
    RectTransform* moving = text->Owner().Find("common_scroll_text/Viewport/Content")->Rectangle();
    Text* copy = moving->Owner().Find("Text")->GetComponent<Text>();
    EXPECT_EQ(copy->GetText(), text->GetText());
    // The places fit 0.4 a frame: with the Frame above these are ten, so -4. The 300 below would
    // make 120 more, but the text stops at -100, and they last just 0.3 seconds, too short to use
    // up the pause.
    for (int i = 0; i < 9; ++i) Frame(0.001);
    EXPECT_NEAR(moving->AnchoredPosition().x, -4, 0.01f) << "a step a frame";
    for (int i = 0; i < 300; ++i) Frame(0.001);
    EXPECT_NEAR(moving->AnchoredPosition().x, -100, 1);
    Frame(0.3), Frame(0.3), Frame(0.3), Frame(0.3);
    for (int i = 0; i < 50; ++i) Frame(0.001);
    EXPECT_NEAR(moving->AnchoredPosition().x, -80, 1) << "after the pause it comes back";
    text->SetText("短");
    Frame();
    EXPECT_TRUE(text->Enabled());
    EXPECT_FALSE(copy->Enabled());
}
